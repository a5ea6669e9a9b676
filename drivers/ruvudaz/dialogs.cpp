// What the dialogs do beside showing settings. Some of their settings stand for others that applications
// know: they are brought in line when a dialog opens, and taken over at OK. With Shift held, OK and Cancel in an inner
// dialog close the one around it too.
#include <algorithm>

#include "drivers/ruvudaz/driver.h"
#include "drivers/ruvudaz/scan_type.h"
#include "drivers/ruvudaz/settings.h"
#include "drivers/ruvudaz/settings_tone.h"
#include "kit/dialogs/button_functions.h"
#include "platform/system/meanwhile.h"
#include "platform/window/dialog.h"

namespace {

struct Pair {
    int setting;
    int interface;
};
constexpr Pair imprintDirections[] = {{1, 1}, {2, 3}, {5, 2}, {6, 4}};

// What has no partner leaves the other setting as it is.
void Carry(SDKTagBaseC& from, int Pair::*key, SDKTagBaseC& to, int Pair::*value,
           std::span<const Pair> pairs) {
    const auto pair = std::ranges::find(pairs, from.GetLong(), key);
    if (pair != pairs.end()) to.SetLong(0, (*pair).*value);
}

int InterfaceModeOf(RuvudazDriverC& driver) {
    switch (driver.GetImageType()) {
        case GreyImage: return driver.GetTagLong(tag::BitsPerSample) == 4 ? 260 : 264;
        case ColourImage: return 776;
        default: break;
    }
    const Meanwhile outsideDialogs(driver.State().dialogRunning, false);
    const TagLong mode = driver.GetTagLong("DTCSelection");
    return mode >= 1 && mode <= 9 && !driver.GetTagLong("UseAdvancedDTC") ? rules::processedMode
                                                                          : blackAndWhite;
}

}  // namespace

void Shorten(HWND window, int units) {
    const HWND dialog = GetParent(window) ? GetParent(window) : window;
    RECT area, line{0, 0, 0, units};
    GetWindowRect(window, &area);
    MapDialogRect(dialog, &line);
    SetWindowPos(window, 0, 0, 0, area.right - area.left, area.bottom - area.top - line.bottom,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// ---- The scanner's settings

void ShowSettingsInDialog(RuvudazDriverC& driver) {
    driver.GetTagByName("Window").SetLong(0, 0);
    const bool isAdvanced = [&] {
        const Meanwhile outsideDialogs(driver.State().dialogRunning, false);
        return driver.GetTagLong("DTCSelection") == rules::advancedMode;
    }();
    if (isAdvanced)
        driver.GetTagByName("UseAdvancedDTC").SetCellLong(0, 1);  // the back may have another mode
    SDKTagBaseC& dither = driver.GetTag(tag::Dither);  // each mode has its own: the application's goes along
    const std::string chosen = dither.GetCellAscii();
    driver.GetTagByName("UIMode").SetLong(0, InterfaceModeOf(driver));
    dither.SetCellAscii(chosen);
    ShowScanType(driver);

    const UnrestrictedSettings also(driver);  // those of the imprinter while it is off
    Carry(driver.GetTagByName("EndorserOrientation"), &Pair::setting,
          driver.GetTagByName("EndorserSelection"), &Pair::interface, imprintDirections);
}

static LRESULT SetupStart(SDKDriverBaseC* driver, LPARAM) {
    ShowSettingsInDialog(Ruvudaz(driver));
    return 0;
}

static LRESULT SetupExit(SDKDriverBaseC* driver, LPARAM) {
    rules::FollowModeOfDialog(*driver);
    const UnrestrictedSettings also(*driver);
    Carry(driver->GetTagByName("EndorserSelection"), &Pair::interface,
          driver->GetTagByName("EndorserOrientation"), &Pair::setting, imprintDirections);
    return 0;
}

static LRESULT MoreStart(SDKDriverBaseC* driver, LPARAM dialog) {
    driver->State().openDialogs |= MoreDialog;
    return SetupStart(driver, dialog);
}

static LRESULT MoreExit(SDKDriverBaseC* driver, LPARAM dialog) {
    SetupExit(driver, dialog);
    driver->State().openDialogs &= ~MoreDialog;
    return InnerExit(driver, dialog);
}

static LRESULT MoreCancel(SDKDriverBaseC* driver, LPARAM dialog) {
    driver->State().openDialogs &= ~MoreDialog;
    return InnerCancel(driver, dialog);
}

static LRESULT MoreExStart(SDKDriverBaseC* driver, LPARAM dialog) {
    constexpr int flatbedSpeed = 1351, lineHeight = 15;
    const HWND window = static_cast<HWND>(dialog);
    if (GetDlgItem(window, flatbedSpeed) && !Ruvudaz(driver).Model().hasFlatbed) Shorten(window, lineHeight);
    const TagLong minutes = driver->GetTagLong("SleepTimer");
    driver->GetTagByName("EnableSleepTimer").SetLong(0, minutes != 0);
    driver->GetTagByName("UISleepTimer").SetLong(0, minutes);
    return 0;
}

static LRESULT MoreExExit(SDKDriverBaseC* driver, LPARAM dialog) {
    driver->GetTagByName("SleepTimer").SetLong(0, driver->GetTagLong("UISleepTimer"));
    return InnerExit(driver, dialog);
}

// ---- Buttons

static LRESULT MyDefaultFunc(SDKDriverBaseC* driver, LPARAM) {
    driver->ResetTags(0);
    driver->UpdateControls(true);
    return 0;
}

ExportTable RuvudazDialogs() {
    return {
        ImprinterDialogs(),
        ProcessingDialogs(),
        ProfileDialogs(),
        JpegDialogs(),
        {"SETDIALOG_start", SetupStart},
        {"SETDIALOG_exit", SetupExit},
        {"MOREDIALOG_start", MoreStart},
        {"MOREDIALOG_exit", MoreExit},
        {"MOREDIALOG_exitcancel", MoreCancel},
        {"MOREDIALOGEX_start", MoreExStart},
        {"MOREDIALOGEX_exit", MoreExExit},
        {"MOREDIALOGEX_exitcancel", InnerCancel},
        {"DLG_CUSTOMCOLOR_exit", InnerExit},
        {"DLG_CUSTOMCOLOR_exitcancel", InnerCancel},
        {"CustomGammaDefault", CustomGammaDefault},
        {"DLG_DROPOUT_exit", InnerExit},
        {"DLG_DROPOUT_exitcancel", InnerCancel},
        {"GAMMADIALOG_exit", InnerExit},
        {"GAMMADIALOG_exitcancel", InnerCancel},
        {"MyDefaultFunc", MyDefaultFunc},
    };
}
