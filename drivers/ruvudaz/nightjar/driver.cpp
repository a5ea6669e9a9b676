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

ExportTable ModuleExports() {
    return {
        KitExports(),
        {"SETDIALOG_start", SetupStart},
        {"DLG_CUSTOMCOLOR_start", ToneStart},
        {"DLG_CUSTOMCOLOR_exit", ToneEnd<InnerExit>},
        {"DLG_CUSTOMCOLOR_exitcancel", ToneEnd<InnerCancel>},
        {"GAMMADIALOG_exit", InnerExit},
        {"GAMMADIALOG_exitcancel", InnerCancel},
        {"AREADIALOG_exit", InnerExit},
        {"AREADIALOG_exitcancel", InnerCancel},
        {"MOREDIALOGEX_exit", InnerExit},
        {"MOREDIALOGEX_exitcancel", InnerCancel},
        {"MyDefaultFunc", SDKDefaultFunc},
        {"CustomGammaDefault", CustomGammaDefault},
    };
}
