// What dialogs do beside showing settings.
#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/maker_files.h"
#include "kit/entry.h"
#include "platform/window/dialog.h"
#include "platform/window/window.h"
#include "runtime/lw1.h"

// Supplies the callbacks that dialogs reach by name. ModuleExports joins them with the tables of
// the kit and the preference dialogs, so the strings there must match those that dialogs use. The
// start callbacks get their dialog's window as LPARAM, set texts or hide controls, and return 0.
// Where one needs more than the base class offers, it casts the driver to CurlewDriverC and so
// must be called with no other kind.
static LRESULT AboutStart(SDKDriverBaseC* driver, LPARAM dialog) {
    constexpr int scannerText = 1077, countText = 1078;
    auto& curlew = static_cast<CurlewDriverC&>(*driver);
    const auto& [product, version] = curlew.Features().name;
    const auto show = [&](int control, const std::string& text) {
        SetDlgItemText(static_cast<HWND>(dialog), control, text.c_str());
    };
    if (!driver->State().started)
        show(scannerText, Localised("%s Version unknown", {product}));
    else if (curlew.Device().IsNoDevice())
        show(scannerText, Localised("%s simulation mode", {product}));
    else
        show(scannerText, Localised("%s Version %s", {product, version}));
    // Empty before the start, in simulation, during a scan or after a failed read; the dialog
    // opens all the same and says unknown.
    const std::optional<int> count = curlew.GetTotalCount();
    show(countText, count ? Localised("Total Scanning Count :  %d", {*count})
                          : Localised("Total Scanning Count :  unknown"));
    return 0;
}

static LRESULT ExtendedStart(SDKDriverBaseC* driver, LPARAM dialog) {
    const bool scans = driver->State().dialogFlags & DialogShowsPreview;
    SetDlgItemText(static_cast<HWND>(dialog), IDOK, Localised(scans ? "Scan" : "OK").c_str());
    return 0;
}

static LRESULT ExtendedAreaStart(SDKDriverBaseC* driver, LPARAM dialog) {
    constexpr int previewButton = 1203;
    if (!(driver->State().dialogFlags & DialogShowsPreview))
        ShowWindow(GetDlgItem(static_cast<HWND>(dialog), previewButton), SW_HIDE);
    return 0;
}

static LRESULT ShowHelp(SDKDriverBaseC* driver, LPARAM window) {
    // The other panel's help goes first, then the KT57 file for the runtime's language. If neither
    // is found, nothing opens and the answer is still 0.
    std::string file = static_cast<CurlewDriverC&>(*driver).OtherPanel().FindHelpFile();
    if (file.empty()) file = brisca::FindHelpFile("KT57", LW1_GetLanguageId());
    if (!file.empty()) WinHelp(static_cast<HWND>(window), file.c_str(), HELP_FINDER, 0);
    return 0;
}

static LRESULT OpenToneFile(SDKDriverBaseC* driver, LPARAM window) {
    return static_cast<CurlewDriverC&>(*driver).ReadToneFile(nullptr, GetParent(static_cast<HWND>(window)));
}

// The driver leaves the runtime its language.
static int SetLocaleEnable() {
    return 0;
}

ExportTable ModuleExports() {
    return {
        KitExports(),
        brisca::PreferenceDialogs(),
        {"ABOUTDIALOG_start", AboutStart},
        {"AREADIALOGEX_start", ExtendedAreaStart},
        {"EXTENDEDDIALOG_start", ExtendedStart},
        {"SDKHelpFunc", ShowHelp},
        {"SDKOpenGammaFunc", OpenToneFile},
        {"SetLocaleEnable", SetLocaleEnable},
    };
}
