// Plugs simulated scanners into the kernel that umockdev plays, where they are found like real ones.
#include <cstdlib>
#include <filesystem>
#include <map>

#include "platform/system/ini.h"
#include "platform/system/lasting.h"
#include "platform/system/module.h"
#include "platform/system/text.h"
#include "sim/kernel/ports.h"
#include "sim/simulator.h"

namespace sim {

namespace {

// Keeps one Port for each scanner name and makes its device file come and go with the scanner's
// plug. Connect registers, Update does the plugging, and both take the lock themselves.
class Kernel {
  public:
    Kernel() {
        const std::unique_ptr<gchar, void (*)(gpointer)> path(umockdev_testbed_get_root_dir(testbed_),
                                                              g_free);
        folder_ = path.get();
        // on_exit takes a plain function, so the lambda captures nothing and gets the folder as an
        // argument. The string therefore has to be there still when the process ends.
        on_exit([](int, void* folder) { std::filesystem::remove_all(*static_cast<std::string*>(folder)); },
                &folder_);
    }

    // False: it isn't one for the kernel.
    bool Connect(const AttachedScanner& scanner, const std::shared_ptr<Scanner>& device) {
        if (scanner.bus == ScannerBus::Network) return false;
        std::unique_lock lock(lock_);
        // The first scanner gets "1-1", the second "1-2". Ports aren't removed again, so a number
        // isn't given twice. It is the default for the "Port" setting.
        const std::string place = "1-" + std::to_string(ports_.size() + 1);
        // A name that is known already keeps its first scanner and device, and gets no second
        // listener.
        const auto [port, isNew] = ports_.try_emplace(scanner.name, Port{place, scanner, device});
        // Update takes this lock too, and it isn't recursive.
        lock.unlock();
        // The reference stays good while others are added, as a map doesn't move its entries. The
        // listener comes before the first Update, so that a plug moved in between isn't missed.
        if (isNew) device->WhenPlugged([this, &port = port->second] { Update(port); });
        Update(port->second);
        return true;
    }

  private:
    // Whoever may not open it meets umockdev behind it all the same.
    void Close(const std::string& path) const {
        using std::filesystem::perms;
        // The device file itself refuses, while umockdev's counterpart below "/ioctl" is open to
        // everyone. The root folder can be passed through by others, but not listed.
        permissions(std::filesystem::path(folder_ + path), perms::none);
        permissions(std::filesystem::path(folder_ + "/ioctl" + path), perms::all);
        permissions(std::filesystem::path(folder_),
                    perms::owner_all | perms::group_exec | perms::others_exec);
    }

    static std::size_t MostAtOnce(const std::string& name) {
        // 524288 bytes, unless the scanner's section says otherwise.
        constexpr int usual = 0x80000;
        return GetPrivateProfileInt(name.c_str(), "MostAtOnce", usual, scannersFile);
    }

    // The section's name tells the maker and the model.
    static UsbDevice Describe(const AttachedScanner& scanner, const std::string& port) {
        UsbDevice device = scanner.usb.value_or(UsbDevice{.vendor = 0xF0FF});
        // "Acme Scan 10" gives the maker "Acme" and the name "Scan 10". Without a blank the whole
        // is the maker and the name is empty; the second min keeps substr from starting past the
        // end, where it would throw.
        const std::size_t blank = std::min(scanner.name.find(' '), scanner.name.size());
        device.port = port;
        device.isFast = scanner.highSpeed;
        device.maker = scanner.name.substr(0, blank);
        device.name = scanner.name.substr(std::min(blank + 1, scanner.name.size()));
        device.Describe();
        return device;
    }

    struct Port {
        std::string place;  // on USB
        AttachedScanner scanner;
        std::shared_ptr<Scanner> device;
        std::unique_ptr<DeviceFile> file{};  // while it is plugged in
    };

    // Brings the file into line with the plug and does nothing if they agree, so it may be called
    // once too often. The lock is held throughout, which keeps two callers from plugging in the
    // same scanner twice and also guards the counters in PlugIntoScsi and PlugIntoUsb.
    void Update(Port& port) {
        const std::lock_guard lock(lock_);
        const bool isThere = port.device->IsPluggedIn();
        if (isThere == (port.file != nullptr)) return;
        port.file.reset();
        if (!isThere) return;
        const std::string& name = port.scanner.name;
        port.file = port.scanner.bus == ScannerBus::Scsi
                        ? PlugIntoScsi(testbed_, port.device, port.scanner, MostAtOnce(name))
                        : PlugIntoUsb(testbed_, port.device,
                                      Describe(port.scanner,
                                               ReadIniText(name.c_str(), "Port", port.place, scannersFile)));
        if (GetPrivateProfileInt(name.c_str(), "Closed", 0, scannersFile)) Close(port.file->Path());
    }

    UMockdevTestbed* const testbed_ = umockdev_testbed_new();
    std::string folder_;  // where the emulated files lie
    std::mutex lock_;
    std::map<std::string, Port> ports_;  // by scanner
};

}  // namespace

static bool ConnectToKernel(const AttachedScanner& scanner, const std::shared_ptr<Scanner>& device) {
    // Made at the first call and shared by all scanners, so they meet in one testbed.
    static Lasting<Kernel> kernel;
    return kernel->Connect(scanner, device);
}

}  // namespace sim

ExportTable ModuleExports() {
    // The cast doesn't compile if the function no longer has the signature that is exported.
    return {{sim::kernelExport, static_cast<sim::ConnectToKernelFunction*>(sim::ConnectToKernel)}};
}
