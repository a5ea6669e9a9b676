// The test driver's area dialog: what is drawn on the preview and what is typed are the same area.
#include <gtest/gtest.h>

#include "platform/system/ini.h"
#include "platform/window/testing.h"
#include "runtime/lw1.h"

namespace {

// Numbers of the controls in the two dialogs that the test goes through.
constexpr int areaButton = 1042, width = 1203, left = 1207, preview = 1220;
constexpr LPARAM showsRestricted = 0x02;  // and no picture of the application's

TEST(AreaDialog, ShowsTheAreaAsNumbersAndOnThePage) {
    // Must be stored before the driver opens: ChosenScanner reads both from the section with the
    // driver's name.
    WritePrivateProfileString("testdriver", "Model", "ts-20", "setscan.ini");
    WritePrivateProfileString("testdriver", "Connection", "None", "setscan.ini");
    ModuleRecord driver;
    ASSERT_GE(LW1_OpenModule(0, "testdriver", &driver), 0);
    ASSERT_EQ(LW1_LinkModule(&driver, 0, LPARAM{0}), 0);

    ModalScript user;
    user.onDialog([&](HWND settings) {
        // The script for the inner dialog is set before the click that opens it, because that
        // click doesn't return while the dialog is open.
        user.onDialog([](HWND dialog) {
            const HWND page = FindWindowEx(GetDlgItem(dialog, preview), 0, "SDKPrevImg", nullptr);
            RECT client;
            GetClientRect(page, &client);
            const auto at = [&](int x, int y) {  // tenths of the page
                return MAKELPARAM(static_cast<DWORD>(client.right * x / 10),
                                  static_cast<DWORD>(client.bottom * y / 10));
            };
            // The text goes to the field inside the control, not to the control itself.
            const HWND typed = GetWindow(GetDlgItem(dialog, width), GW_CHILD);
            SetFocus(typed);
            SendMessage(typed, WM_SETTEXT, 0, reinterpret_cast<LPARAM>("4 1/4"));
            SendMessage(page, WM_LBUTTONDOWN, MK_LBUTTON,
                        at(2, 5));  // takes the focus, so that the width is stored
            // From 2 to 7 tenths at the same height: a drag by half the page, straight to the
            // right.
            SendMessage(page, WM_MOUSEMOVE, MK_LBUTTON, at(7, 5));
            SendMessage(page, WM_LBUTTONUP, 0, at(7, 5));
            RunWaitingMessages();
            // On a page 8 1/2 inches wide, half is 4 1/4; the typed width of 4 1/4 then just fits
            // beside it.
            EXPECT_EQ(WindowText(GetWindow(GetDlgItem(dialog, left), GW_CHILD)), "4 1/4\"");
            SaveWindowPicture(dialog, testing::TempDir() + "area_dialog.png");
            PressKey(GetFocus(), VK_RETURN);
            EXPECT_FALSE(IsWindowVisible(dialog));
        });
        ClickControl(GetWindow(GetDlgItem(settings, areaButton), GW_CHILD));
        // Ends the outer dialog too, so that the Send below can return.
        ClickControl(GetDlgItem(settings, IDOK));
    });
    EXPECT_EQ(driver.Send(message::ShowSetupDialog, 0, showsRestricted), 0);
    LW1_CloseModule(&driver);
}

}  // namespace
