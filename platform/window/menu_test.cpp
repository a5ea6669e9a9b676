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
    MENUITEMINFO info;
    info.fMask = MIIM_DATA;
    info.dwItemData = reinterpret_cast<UINT_PTR>(&info);
    EXPECT_TRUE(SetMenuItemInfo(menu, 101, FALSE, &info));  // found inside the pop-up
    info.dwItemData = 0;
    EXPECT_TRUE(GetMenuItemInfo(more, 0, TRUE, &info));
    EXPECT_EQ(info.dwItemData, reinterpret_cast<UINT_PTR>(&info));
    EXPECT_TRUE(DeleteMenu(menu, 101, MF_BYCOMMAND));
    EXPECT_EQ(GetMenuItemCount(more), 0);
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

TEST(Desktop, HandsOverDroppedFilesAndKeepsIcons) {
    const HWND window = CreateWindow("STATIC", "", WS_POPUP, 0, 0, 10, 10, 0, 0, 0, nullptr);
    EXPECT_FALSE(DropFiles(window, {"/home/anna/page.tif"}));
    DragAcceptFiles(window, TRUE);
    EXPECT_TRUE(DropFiles(window, {"/home/anna/page.tif"}));
    MSG message;
    ASSERT_TRUE(PeekMessage(&message, window, WM_DROPFILES, WM_DROPFILES, PM_REMOVE));
    const HDROP drop = static_cast<HDROP>(message.wParam);
    char name[MAX_PATH];
    EXPECT_EQ(DragQueryFile(drop, 0xFFFFFFFF, nullptr, 0), 1u);
    DragQueryFile(drop, 0, name, sizeof name);
    EXPECT_STREQ(name, "Z:\\home\\anna\\page.tif");
    DragFinish(drop);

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
            .szInfoTitle = "Scanning"};
    EXPECT_TRUE(Shell_NotifyIcon(NIM_MODIFY, &icon));
    UpdateNotifyWindow(icon, 0);  // as with a display
    const HWND shown = FindNotifyWindow(window, 1);
    SaveWindowPicture(shown, testing::TempDir() + "notify.png");
    SendMessage(shown, WM_LBUTTONDOWN, MK_LBUTTON, 0);
    ASSERT_TRUE(PeekMessage(&message, window, WM_USER, WM_USER, PM_REMOVE));
    EXPECT_EQ(message.lParam, static_cast<LPARAM>(WM_LBUTTONDOWN));
    EXPECT_TRUE(Shell_NotifyIcon(NIM_DELETE, &icon));
    UpdateNotifyWindow(icon, 0);
    EXPECT_FALSE(IsWindow(shown));
    DestroyWindow(window);
}

}  // namespace
