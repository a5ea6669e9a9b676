// The clipboard: one for the process, and shared with other programs where there is a display.
#pragma once

#include "platform/types.h"

inline constexpr UINT CF_TEXT = 1;
inline constexpr UINT CF_BITMAP = 2;
inline constexpr UINT CF_DIB = 8;
inline constexpr UINT CF_UNICODETEXT = 13;

BOOL OpenClipboard(HWND owner);  // FALSE while another thread has it open
BOOL CloseClipboard();
BOOL EmptyClipboard();
HANDLE SetClipboardData(UINT format, HGLOBAL block);  // the system owns the block afterwards
HANDLE GetClipboardData(UINT format);
BOOL IsClipboardFormatAvailable(UINT format);
