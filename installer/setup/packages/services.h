// Services: units of systemd. Those of the product run from its installation to its removal; others it starts, stops or
// deletes. All are as they were when the run fails.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "installer/setup/packages/products.h"

namespace installer {

// Letters, digits and a few signs, as systemd has them.
bool IsServiceName(const std::string& name);
std::string ServiceFolder();  // for the units of new ones, with its closing slash
std::string ServiceText(const std::string& description, const std::string& program,
                        const std::string& arguments);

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
    const Texts old_, new_;  // the product's own
    const std::vector<ServiceControl>& controls_;
    const bool isRemoval_;
    const Tell tell_;
    Texts undo_;  // commands
};

}  // namespace installer
