// What the runtime and the dialogs find by name.
#include "drivers/jacana/driver.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<JacanaDriverC>();
}

static LRESULT ReplaceInk(SDKDriverBaseC* driver, LPARAM) {
    // The cast holds because CreateDriver above makes a JacanaDriverC.
    static_cast<JacanaDriverC&>(*driver).ResetInkCounter();
    return 0;
}

const ModuleExport moduleExports[] = {
    KIT_EXPORTS,
    {"StaticEndorserInkFunc", 0, ExportedFunction(&ReplaceInk)},
};
// Taken from the array itself, so a new row needs no other change.
const std::size_t moduleExportCount = std::size(moduleExports);
