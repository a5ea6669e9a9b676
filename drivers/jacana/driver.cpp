// What the runtime and the dialogs find by name.
#include "drivers/jacana/callbacks.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<JacanaDriverC>();
}

const ModuleExport moduleExports[] = {KIT_EXPORTS, JACANA_DIALOG_EXPORTS};
const std::size_t moduleExportCount = std::size(moduleExports);
