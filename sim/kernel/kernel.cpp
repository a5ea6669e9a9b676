// Plugs simulated scanners into the kernel that umockdev plays, where they are found like real ones.
#include <cstdlib>
#include <filesystem>
#include <map>

#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/text.h"
#include "sim/kernel/ports.h"
#include "sim/simulator.h"

namespace sim {

namespace {

class Kernel {
  public:
    Kernel() {
        static const std::string folder = [this] {
            const std::unique_ptr<gchar, void (*)(gpointer)> path(umockdev_testbed_get_root_dir(testbed_),
                                                                  g_free);
            return std::string(path.get());
        }();
        on_exit([](int, void*) { std::filesystem::remove_all(folder); }, nullptr);
    }

    // Plugs the scanner in or out, as it is. False: it isn't one for the kernel.
    bool Connect(const std::string& name, const std::shared_ptr<Scanner>& scanner) {
        const std::string connection = ReadIniText(name.c_str(), "Connection", "", scannersFile);
        const auto address = ParseScannerAddress(connection);
        if (!address) return false;
        std::unique_ptr<DeviceFile>& port = ports_[name];
        if (!scanner->IsPluggedIn())
            port.reset();
        else if (!port)
            port = PlugIntoScsi(testbed_, scanner, *address, MostAtOnce(name));
        return true;
    }

  private:
    static std::size_t MostAtOnce(const std::string& name) {
        constexpr int usual = 0x80000;
        return GetPrivateProfileInt(name.c_str(), "MostAtOnce", usual, scannersFile);
    }

    UMockdevTestbed* const testbed_ = umockdev_testbed_new();
    std::map<std::string, std::unique_ptr<DeviceFile>> ports_;
};

}  // namespace

static bool ConnectToKernel(const std::string& name, const std::shared_ptr<Scanner>& scanner) {
    static Kernel kernel;
    return kernel.Connect(name, scanner);
}

}  // namespace sim

const ModuleExport moduleExports[] = {
    {sim::kernelExport, 0, ExportedFunction<sim::ConnectToKernelFunction>(sim::ConnectToKernel)}};
const std::size_t moduleExportCount = std::size(moduleExports);
