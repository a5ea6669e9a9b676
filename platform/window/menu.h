// Pop-up and system menus.
#pragma once

#include "platform/types.h"

inline constexpr UINT MF_BYCOMMAND = 0x0000;
inline constexpr UINT MF_BYPOSITION = 0x0400;
inline constexpr UINT MF_STRING = 0x0000;
inline constexpr UINT MF_ENABLED = 0x0000;
inline constexpr UINT MF_GRAYED = 0x0001;
inline constexpr UINT MF_DISABLED = 0x0002;
inline constexpr UINT MF_CHECKED = 0x0008;
inline constexpr UINT MF_POPUP = 0x0010;
inline constexpr UINT MF_SEPARATOR = 0x0800;

inline constexpr UINT TPM_CENTERALIGN = 0x0004;
inline constexpr UINT TPM_RIGHTALIGN = 0x0008;
inline constexpr UINT TPM_BOTTOMALIGN = 0x0020;
inline constexpr UINT TPM_RETURNCMD = 0x0100;
inline constexpr UINT TPM_RIGHTBUTTON = 0x0002;

HMENU CreateMenu();
HMENU CreatePopupMenu();
BOOL DestroyMenu(HMENU menu);  // pop-ups in it go too
BOOL IsMenu(HMENU menu);
BOOL AppendMenu(HMENU menu, UINT flags, UINT_PTR id, const char* text);
BOOL DeleteMenu(HMENU menu, UINT item, UINT flags);
BOOL SetMenuItemPicture(HMENU menu, UINT item, HBITMAP picture);  // before the text; stays the caller's
BOOL EnableMenuItem(HMENU menu, UINT item, UINT flags);           // the state before, or -1
UINT GetMenuState(HMENU menu, UINT item, UINT flags);

// The window's own copy of the system menu (Restore, Move, Size, Minimize, Maximize, Close); `revert` drops
// it.
HMENU GetSystemMenu(HWND window, BOOL revert);

// Shows the menu until an item is chosen or it is dismissed. With TPM_RETURNCMD returns the item's id, 0 when
// dismissed; else WM_COMMAND is posted to the window.
BOOL TrackPopupMenu(HMENU menu, UINT flags, int x, int y, int reserved, HWND window, const RECT* rect);
