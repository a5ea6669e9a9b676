#include "platform/window/menu.h"

#include <gtest/gtest.h>

#include <cstring>

#include "platform/drawing/gdi.h"
#include "platform/system/memory.h"
#include "platform/window/clipboard.h"
#include "platform/window/desktop.h"
#include "platform/window/notify_window.h"
#include "platform/window/testing.h"

namespace {

TEST(Menu, KeepsItemsWithTheirData) {
    const HMENU menu = CreatePopupMenu();
    const HMENU more = CreatePopupMenu();
    AppendMenu(menu, MF_STRING, 100, "First");
    AppendMenu(menu, MF_POPUP, more, "More");
    AppendMenu(more, MF_STRING, 101, "Second");
    EXPECT_TRUE(DeleteMenu(menu, 101, MF_BYCOMMAND));  // found inside the pop-up
    EXPECT_FALSE(DeleteMenu(menu, 101, MF_BYCOMMAND));

    ModalScript script;
    script.chooseMenuItem(100);
    EXPECT_EQ(TrackPopupMenu(menu, TPM_RETURNCMD, 0, 0, 0, 0, nullptr), 100);
    EXPECT_EQ(TrackPopupMenu(menu, TPM_RETURNCMD, 0, 0, 0, 0, nullptr), 0);
    DestroyMenu(menu);
    EXPECT_FALSE(IsMenu(more));
}

TEST(Clipboard, OwnsWhatItIsGiven) {
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 8);
    std::strcpy(static_cast<char*>(GlobalLock(block)), "Batch 7");
    GlobalUnlock(block);
    EXPECT_EQ(SetClipboardData(CF_TEXT, block), 0u);  // it isn't open
    ASSERT_TRUE(OpenClipboard(0));
    EmptyClipboard();
    EXPECT_EQ(SetClipboardData(CF_TEXT, block), block);
    CloseClipboard();
    ASSERT_TRUE(OpenClipboard(0));
    EXPECT_STREQ(static_cast<const char*>(GlobalLock(GetClipboardData(CF_TEXT))), "Batch 7");
    GlobalUnlock(block);
    EmptyClipboard();
    EXPECT_FALSE(IsClipboardFormatAvailable(CF_TEXT));
    EXPECT_EQ(GlobalSize(block), 0u);
    CloseClipboard();
}

TEST(Desktop, KeepsNotificationIcons) {
    const HWND window = CreateWindow("STATIC", "", WS_POPUP, 0, 0, 10, 10, 0, 0, 0, nullptr);
    NOTIFYICONDATA icon{.hWnd = window, .uID = 1, .uFlags = NIF_TIP, .szTip = "Scanning"};
    EXPECT_FALSE(Shell_NotifyIcon(NIM_MODIFY, &icon));
    EXPECT_TRUE(Shell_NotifyIcon(NIM_ADD, &icon));
    EXPECT_STREQ(FindNotifyIcon(window, 1)->szTip, "Scanning");

    icon = {.hWnd = window,
            .uID = 1,
            .uFlags = NIF_MESSAGE | NIF_ICON | NIF_INFO,
            .uCallbackMessage = WM_USER,
            .hIcon = LoadIcon(0, IDI_INFORMATION),
            .szInfo = "The installation goes on while its window is hidden.",
            .szInfoTitle = "Scanning",
            .dwInfoFlags = 2};
    EXPECT_TRUE(Shell_NotifyIcon(NIM_MODIFY, &icon));
    UpdateNotifyWindow(icon, 0);  // as with a display
    const HWND shown = FindNotifyWindow(window, 1);
    SaveWindowPicture(shown, testing::TempDir() + "notify.png");
    SendMessage(shown, WM_LBUTTONDOWN, MK_LBUTTON, 0);
    MSG message;
    ASSERT_TRUE(PeekMessage(&message, window, WM_USER, WM_USER, PM_REMOVE));
    EXPECT_EQ(message.lParam, static_cast<LPARAM>(WM_LBUTTONDOWN));
    EXPECT_TRUE(Shell_NotifyIcon(NIM_DELETE, &icon));
    UpdateNotifyWindow(icon, 0);
    EXPECT_FALSE(IsWindow(shown));
    DestroyWindow(window);
}

}  // namespace
