// What the runtime and the dialogs find by name. With Shift held, OK and Cancel in an inner dialog close the one around it
// too.
#include "drivers/ruvudaz/nightjar/driver.h"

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

// ---- The tone curve's dialog: rules of the settings may look whether it is open

constexpr unsigned toneDialog = 1;

static LRESULT ToneStart(SDKDriverBaseC* driver, LPARAM) {
    driver->State().openDialogs |= toneDialog;
    return 0;
}

template <auto close>
LRESULT ToneEnd(SDKDriverBaseC* driver, LPARAM dialog) {
    driver->State().openDialogs &= ~toneDialog;
    return close(driver, dialog);
}

const ModuleExport moduleExports[] = {
    KIT_EXPORTS,
    {"_SETDIALOG_start@8", 0, ExportedFunction(&SetupStart)},
    {"_DLG_CUSTOMCOLOR_start@8", 0, ExportedFunction(&ToneStart)},
    {"_DLG_CUSTOMCOLOR_exit@8", 0, ExportedFunction(&ToneEnd<InnerExit>)},
    {"_DLG_CUSTOMCOLOR_exitcancel@8", 0, ExportedFunction(&ToneEnd<InnerCancel>)},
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
