// The door through which the system finds simulated scanners.
#include <cstdlib>
#include <cstring>
#include <stdexcept>

#include "platform/scsi/scanners.h"
#include "platform/system/debug.h"
#include "platform/system/module.h"
#include "sim/simulator.h"

// Programs that run under umockdev's wrapper meet scanners where the kernel has them (kernel/kernel.cpp).
static bool IsInKernel(const AttachedScanner& scanner, const std::shared_ptr<sim::Scanner>& device) {
    // The wrapper shows itself only by its library's name in LD_PRELOAD. Without it the module is
    // never loaded and the scanner is opened in this process.
    const char* const preloaded = std::getenv("LD_PRELOAD");
    if (!preloaded || !std::strstr(preloaded, "umockdev")) return false;
    // Being static, the module and its export are looked up once, and a failed lookup is kept for
    // later calls too.
    static const HMODULE kernel = LoadLibrary(sim::kernelModule);
    static const auto connect =
        kernel ? FindExport<sim::ConnectToKernelFunction>(kernel, sim::kernelExport) : nullptr;
    // Without the export the answer is true as well, so the caller gets no device.
    return !connect || connect(scanner, device);
}

static std::shared_ptr<ScsiUnit> OpenSimulatedScanner(const AttachedScanner& scanner) {
    try {
        const auto device = sim::FindScanner(scanner.name);
        // Null stands both for a name that FindScanner doesn't know and for a device met through
        // the kernel.
        return device && IsInKernel(scanner, device) ? nullptr : device;
    } catch (const std::invalid_argument& sheet) {
        OutputDebugString(
            (scanner.name + " in scanners.ini: there is no paper \"" + sheet.what() + "\"\n").c_str());
        return nullptr;
    }
}

ExportTable ModuleExports() {
    return {{simulatorExport, static_cast<OpenSimulatedScannerFunction*>(OpenSimulatedScanner)}};
}
