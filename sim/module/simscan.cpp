// The door through which the system finds simulated scanners.
#include <stdexcept>

#include "platform/scsi/scanners.h"
#include "platform/system/debug.h"
#include "platform/system/module.h"
#include "sim/simulator.h"

static std::shared_ptr<ScsiUnit> OpenSimulatedScanner(const std::string& name) {
    try {
        return sim::FindScanner(name);
    } catch (const std::invalid_argument& sheet) {
        OutputDebugString((name + " in scanners.ini: there is no paper \"" + sheet.what() + "\"\n").c_str());
        return nullptr;
    }
}

const ModuleExport moduleExports[] = {
    {simulatorExport, 0, ExportedFunction<OpenSimulatedScannerFunction>(OpenSimulatedScanner)}};
const std::size_t moduleExportCount = std::size(moduleExports);
