// What the runtime and the dialogs find by name. With Shift held, OK and Cancel in an inner dialog close the one around it
// too.
#include "drivers/nightjar/driver.h"

#include "drivers/ruvudaz/scan_type.h"
#include "drivers/ruvudaz/settings_tone.h"
#include "kit/entry.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() {
    return std::make_unique<NightjarDriverC>();
}

static LRESULT SetupStart(SDKDriverBaseC* driver, LPARAM) {
    ShowScanType(*driver);
    return 0;
}

const ModuleExport moduleExports[] = {
    KIT_EXPORTS,
    {"_SETDIALOG_start@8", 0, ExportedFunction(&SetupStart)},
    {"_DLG_CUSTOMCOLOR_exit@8", 0, ExportedFunction(&InnerExit)},
    {"_DLG_CUSTOMCOLOR_exitcancel@8", 0, ExportedFunction(&InnerCancel)},
    {"_GAMMADIALOG_exit@8", 0, ExportedFunction(&InnerExit)},
    {"_GAMMADIALOG_exitcancel@8", 0, ExportedFunction(&InnerCancel)},
    {"_AREADIALOG_exit@8", 0, ExportedFunction(&InnerExit)},
    {"_AREADIALOG_exitcancel@8", 0, ExportedFunction(&InnerCancel)},
    {"_MOREDIALOGEX_exit@8", 0, ExportedFunction(&InnerExit)},
    {"_MOREDIALOGEX_exitcancel@8", 0, ExportedFunction(&InnerCancel)},
    {"_MyDefaultFunc@8", 0, ExportedFunction(&SDKDefaultFunc)},
    {"CustomGammaDefault", 0, ExportedFunction(&CustomGammaDefault)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
