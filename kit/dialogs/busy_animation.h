// A window that shows a few pictures in turn, as long as the scanner is busy.
#pragma once

#include "platform/window/window.h"

inline constexpr char busyAnimationClass[] = "QelAnimateCtrlNew";

// wParam: the number of pictures, lParam: an array of pointers to them. Each is a packed bitmap: header,
// colours, rows. They stay the caller's and must live until the window has others or is gone.
inline constexpr UINT showFramesMessage = 1084;

LRESULT BusyAnimationProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
