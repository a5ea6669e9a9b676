// What the runtime and the dialogs find by name.
#include "drivers/ostrel/godwit/callbacks.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<GodwitDriverC>();
}

const ModuleExport moduleExports[] = {KIT_EXPORTS,
                                      OSTREL_DIALOG_EXPORTS,
                                      FEEDER_DIALOG_EXPORTS,
                                      {"_CalibrateImageChain@8", 0, ExportedFunction(&CalibrateImageChain)}};
const std::size_t moduleExportCount = std::size(moduleExports);
