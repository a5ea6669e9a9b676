// Installs products from their packages, and keeps the list of what is installed.
#pragma once

#include <functional>
#include <optional>

#include "installer/script/host.h"
#include "installer/script/messages.h"
#include "installer/script/trace_log.h"
#include "installer/script/worker.h"
#include "installer/setup/packages/folder_lock.h"

namespace installer {

// Shows a message box with `style` and gives its button. Called on the worker's thread; 0 when nobody is
// there to ask.
using AskUser = std::function<int(const std::string& text, UINT style)>;

// A run that was broken off, by whatever, is undone or finished before anything else is told or done.
class SetupPackages : public Packages {
  public:
    SetupPackages(const Messages& messages, Progress& progress, TraceLog& log, AskUser ask);

    ~SetupPackages() override;

    int ProductState(const std::string& productCode) override;
    bool ProductHasPackageCode(const std::string& product, const std::string& package) override;
    bool IsInArchive(const std::string& package, const Texts& statements, const std::string& archive,
                     const std::string& password) override;
    void KeepOthersOut(std::stop_token stop) override;
    void LetOthersIn() override;
    PackageOutcome RunMsiInstall(const PackageRun& run, PackageError& error, std::stop_token stop) override;
    std::vector<Assembly> ListAssemblies(const std::string& package) override;

  private:
    const Messages& messages_;
    Progress& progress_;
    TraceLog& log_;
    AskUser ask_;
    std::optional<FolderLock> changes_;
};

}  // namespace installer
