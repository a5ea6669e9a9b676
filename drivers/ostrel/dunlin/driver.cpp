// What the runtime and the dialogs find by name.
#include "drivers/ostrel/dunlin/callbacks.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<DunlinDriverC>();
}

const ModuleExport moduleExports[] = {KIT_EXPORTS, OSTREL_DIALOG_EXPORTS, DUNLIN_DIALOG_EXPORTS};
const std::size_t moduleExportCount = std::size(moduleExports);
