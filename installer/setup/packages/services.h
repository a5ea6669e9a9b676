// Services: units of systemd. Those of the product run from its installation to its removal; others it starts, stops or
// deletes. Where files change that one may have open, it runs with the new ones afterwards. All are as they were when the run
// fails.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "installer/setup/packages/products.h"

namespace installer {

// Letters, digits and a few signs, as systemd has them.
bool IsServiceName(const std::string& name);
std::string ServiceFolder();  // for the units of new ones, with its closing slash
struct Service {
    std::string description, program, arguments;
    std::string account;  // of root's services; empty: root itself
    std::string earlier;  // what must run before: names with blanks between them
};
std::string ServiceText(const Service& service);

class ServiceChanges {
  public:
    using Tell = std::function<void(const std::string& problem)>;
    ServiceChanges(const InstalledProduct& before, const InstalledProduct& after,
                   const std::vector<ServiceControl>& controls, bool isRemoval, Tell tell);
    ~ServiceChanges();
    ServiceChanges(const ServiceChanges&) = delete;
    ServiceChanges& operator=(const ServiceChanges&) = delete;

    void Stop();   // before files change that they may have open
    void Start();  // once all is in its place
    void Finish() { undo_.clear(); }

  private:
    bool Do(const std::string& command, const std::string& service, const std::string& opposite);

    void StopOther(const std::string& service);
    void StartOther(const std::string& service);

    const InstalledProduct& before_;
    const Texts old_, new_, kept_;  // the product's own: which stop, which it makes, and all that it has
    Texts restarted_;
    const std::vector<ServiceControl>& controls_;
    const bool isRemoval_;
    const Tell tell_;
    Texts undo_;  // commands
};

}  // namespace installer
