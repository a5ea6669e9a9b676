// The clipboard: one for the process, and shared with other programs where there is a display.
#pragma once

#include "platform/types.h"

inline constexpr UINT CF_TEXT = 1;

BOOL OpenClipboard(HWND owner);  // FALSE while another thread has it open
BOOL CloseClipboard();
BOOL EmptyClipboard();
HANDLE SetClipboardData(UINT format, HGLOBAL block);  // the system owns the block afterwards
HANDLE GetClipboardData(UINT format);
BOOL IsClipboardFormatAvailable(UINT format);
