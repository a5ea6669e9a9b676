// What the runtime and the dialogs find by name.
#include "drivers/ostrel/fulmar/driver.h"
#include "drivers/ostrel/callbacks.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<FulmarDriverC>();
}

const ModuleExport moduleExports[] = {KIT_EXPORTS, OSTREL_DIALOG_EXPORTS};
const std::size_t moduleExportCount = std::size(moduleExports);
