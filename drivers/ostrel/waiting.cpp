#include "drivers/ostrel/waiting.h"

#include "platform/system/sync.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/message.h"

void ServeWindows(int milliseconds) {
    constexpr DWORD nap = 20;
    for (const Deadline deadline(static_cast<DWORD>(milliseconds));;) {
        for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);) {
            if (const HWND active = GetActiveWindow(); active && IsDialogMessage(active, &message)) continue;
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
        if (deadline.Passed()) return;
        Sleep(nap);
    }
}
