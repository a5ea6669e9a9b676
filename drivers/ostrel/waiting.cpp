#include "drivers/ostrel/waiting.h"

#include <optional>

#include "platform/system/sync.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/message.h"

void ServeWindows(int milliseconds) {
    constexpr DWORD nap = 20;
    std::optional<int> end;  // of the program: its own loop takes it
    for (const Deadline deadline(static_cast<DWORD>(milliseconds));;) {
        for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);) {
            if (message.message == WM_QUIT) end = static_cast<int>(message.wParam);
            if (const HWND active = GetActiveWindow(); active && IsDialogMessage(active, &message)) continue;
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
        if (deadline.Passed()) break;
        Sleep(nap);
    }
    if (end) PostQuitMessage(*end);
}
