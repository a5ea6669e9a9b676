// What the runtime and the dialogs find by name.
#include "drivers/brisca/curlew/dialogs.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<CurlewDriverC>();
}

// The driver leaves the runtime its language.
static int SetLocaleEnable() {
    return 0;
}

const ModuleExport moduleExports[] = {
    KIT_EXPORTS,
    PREFERENCE_EXPORTS,
    {"_ABOUTDIALOG_start@8", 0, ExportedFunction(&AboutStart)},
    {"_AREADIALOGEX_start@8", 0, ExportedFunction(&ExtendedAreaStart)},
    {"_EXTENDEDDIALOG_start@8", 0, ExportedFunction(&ExtendedStart)},
    {"SDKHelpFunc", 0, ExportedFunction(&ShowHelp)},
    {"SDKOpenGammaFunc", 0, ExportedFunction(&OpenToneFile)},
    {"SetLocaleEnable", 0, ExportedFunction(&SetLocaleEnable)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
