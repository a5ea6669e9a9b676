// What dialogs do beside showing settings.
#include "drivers/brisca/plover/dialogs.h"
#include "drivers/brisca/maker_files.h"
#include "kit/entry.h"
#include "platform/controls/controls.h"
#include "platform/window/dialog.h"
#include "platform/window/window.h"
#include "runtime/lw1.h"

namespace {

// What dialogs pass along is a window: the dialog itself for the start functions, the button that
// was pressed for ScanPreviewAgain.
HWND Window(LPARAM dialog) {
    return static_cast<HWND>(dialog);
}

// The application opened the dialogs to change settings. One that scans by them brings a preview, too.
bool IsForSettingsOnly(SDKDriverBaseC* driver) {
    return !(driver->State().dialogFlags & DialogShowsPreview);
}

// Called by Windows for each child window, with the action as a function pointer in the LPARAM.
// Returning TRUE carries on with the search, so a dialog may have several such buttons.
BOOL ForEachPreviewButton(HWND window, LPARAM action) {
    char name[32] = "";
    GetClassName(window, name, sizeof(name));
    if (std::string_view(name) == "SDKPreviewButton") reinterpret_cast<void (*)(HWND)>(action)(window);
    return TRUE;
}

void WithPreviewButtons(HWND dialog, void (*action)(HWND)) {
    // Finds children of children as well, and returns only when all have been visited.
    EnumChildWindows(dialog, ForEachPreviewButton, reinterpret_cast<LPARAM>(action));
}

}  // namespace

static LRESULT AboutStart(SDKDriverBaseC* driver, LPARAM dialog) {
    const ScannerFeatures& scanner = Plover(driver).Features();
    const auto show = [&](int control, const std::string& text) {
        // An empty text means that the scanner didn't tell, and shows as "Unknown". Without a
        // device the version gives way to the note on simulation.
        SetDlgItemText(Window(dialog), control, text.empty() ? Localised("Unknown").c_str() : text.c_str());
    };
    show(1070, scanner.product);
    show(1046, Plover(driver).Device().IsNoDevice() ? Localised("Simulation Mode") : scanner.version);
    return 0;
}

static LRESULT ExtendedStart(SDKDriverBaseC* driver, LPARAM dialog) {
    if (driver->GetTagLong("PanelMode")) Plover(driver).Panel().Open();
    // The same button ends the dialog in both cases; its text tells whether a scan follows.
    SetDlgItemText(Window(dialog), IDOK, Localised(IsForSettingsOnly(driver) ? "OK" : "Scan").c_str());
    return 0;
}

static LRESULT ExtendedAreaStart(SDKDriverBaseC* driver, LPARAM dialog) {
    if (IsForSettingsOnly(driver))
        WithPreviewButtons(Window(dialog), [](HWND button) { ShowWindow(button, SW_HIDE); });
    return 0;
}

static LRESULT ScanPreviewAgain(SDKDriverBaseC*, LPARAM button) {
    // The callback gets the button that was pressed, so the preview is looked for from its parent.
    // The click goes to the first window inside the preview button, and SendMessage returns when
    // it has been dealt with.
    WithPreviewButtons(GetParent(Window(button)),
                       [](HWND preview) { SendMessage(GetWindow(preview, GW_CHILD), BM_CLICK, 0, 0); });
    return 0;
}

LRESULT ShowHelp(SDKDriverBaseC*, LPARAM window) {
    const std::string file = brisca::FindHelpFile("plover", LW1_GetLanguageId());
    // Without a help file nothing opens, and that isn't reported as an error.
    if (!file.empty()) WinHelp(Window(window), file.c_str(), HELP_FINDER, 0);
    return 0;
}

// The driver may switch the runtime to its own language.
static int SetLocaleEnable() {
    return 1;
}

ExportTable ModuleExports() {
    // Dialogs reach a function only by its text here, so a new callback needs a line in this table
    // or in one of those it takes in. The _start entries carry the name of their dialog in front.
    return {
        KitExports(),
        brisca::PreferenceDialogs(),
        PageSizeDialogs(),
        ImprinterDialogs(),
        ToneDialogs(),
        MaintenanceDialogs(),
        {"ABOUTDIALOG_start", AboutStart},
        {"EXTENDEDDIALOG_start", ExtendedStart},
        {"EXTENDEDAREADIALOG_start", ExtendedAreaStart},
        {"SDKHelpFunc", ShowHelp},
        {"SDKRescanFunc", ScanPreviewAgain},
        {"SetLocaleEnable", SetLocaleEnable},
    };
}
