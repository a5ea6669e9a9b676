// Windows of other programs: those of the same user that work in the same root folder. For platform/window
// alone.
//
// A program that has windows listens at a socket of its own, ROOT/shared/windows/PROCESS, where others find
// and call them. Here such a window is a handle that knows the program. What other programs may send is
// limited to messages whose parameters are plain numbers, and to WM_COPYDATA, which brings its data along: an
// address means nothing to another program.
//
// A program that is stopped or too busy to answer still has the windows that were seen before, and finds what
// was posted to them when it goes on.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/types.h"

void OfferWindows();  // from now on others find this program's windows

HWND FindElsewhere(const char* className, const char* title);
std::vector<HWND> WindowsElsewhere();

struct WindowElsewhere {
    DWORD process = 0;
    DWORD thread = 0;
    std::string className;
    std::string text;
};
std::optional<WindowElsewhere> DescribeElsewhere(HWND window);  // no value when there is no such window

// No value when the window is none of another program's (ERROR_INVALID_WINDOW_HANDLE), the message isn't for
// others (ERROR_ACCESS_DENIED) or the time runs out (ERROR_TIMEOUT). Messages to the calling thread are
// served meanwhile.
std::optional<LRESULT> SendElsewhere(HWND window, UINT message, WPARAM wParam, LPARAM lParam, DWORD timeout);
bool PostElsewhere(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
bool ShowElsewhere(HWND window, int command);
