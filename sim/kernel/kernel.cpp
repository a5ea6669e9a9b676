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
    bool Connect(const AttachedScanner& scanner, const std::shared_ptr<Scanner>& device) {
        if (scanner.bus == ScannerBus::Network) return false;
        const std::string port = "1-" + std::to_string(ports_.size() + 1);
        Port& place = ports_.try_emplace(scanner.name, port).first->second;
        if (!device->IsPluggedIn())
            place.file.reset();
        else if (!place.file)
            place.file = scanner.bus == ScannerBus::Scsi
                             ? PlugIntoScsi(testbed_, device, scanner.address, MostAtOnce(scanner.name))
                             : PlugIntoUsb(testbed_, device, Describe(scanner, place.name));
        return true;
    }

  private:
    static std::size_t MostAtOnce(const std::string& name) {
        constexpr int usual = 0x80000;
        return GetPrivateProfileInt(name.c_str(), "MostAtOnce", usual, scannersFile);
    }

    // The section's name tells the maker and the model.
    static UsbDevice Describe(const AttachedScanner& scanner, const std::string& port) {
        UsbDevice device = scanner.usb.value_or(UsbDevice{.vendor = 0xF0FF});
        const std::size_t blank = std::min(scanner.name.find(' '), scanner.name.size());
        device.port = port;
        device.isFast = scanner.highSpeed;
        device.maker = scanner.name.substr(0, blank);
        device.name = scanner.name.substr(std::min(blank + 1, scanner.name.size()));
        device.Describe();
        return device;
    }

    struct Port {
        std::string name;  // on USB
        std::unique_ptr<DeviceFile> file{};
    };
    UMockdevTestbed* const testbed_ = umockdev_testbed_new();
    std::map<std::string, Port> ports_;  // by scanner
};

}  // namespace

static bool ConnectToKernel(const AttachedScanner& scanner, const std::shared_ptr<Scanner>& device) {
    static Kernel kernel;
    return kernel.Connect(scanner, device);
}

}  // namespace sim

const ModuleExport moduleExports[] = {
    {sim::kernelExport, 0, ExportedFunction<sim::ConnectToKernelFunction>(sim::ConnectToKernel)}};
const std::size_t moduleExportCount = std::size(moduleExports);
