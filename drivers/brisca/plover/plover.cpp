// What the runtime and the dialogs find by name.
#include "drivers/brisca/plover/dialogs.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<PloverDriverC>();
}

// The driver may switch the runtime to its own language.
static int SetLocaleEnable() {
    return 1;
}

const ModuleExport moduleExports[] = {KIT_EXPORTS,
                                      PLOVER_DIALOG_EXPORTS,
                                      PREFERENCE_EXPORTS,
                                      {"SetLocaleEnable", 0, ExportedFunction(&SetLocaleEnable)}};
const std::size_t moduleExportCount = std::size(moduleExports);
