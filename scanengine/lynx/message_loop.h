// Waits of threads that have windows or objects which others use.
#pragma once

#include <climits>
#include <functional>
#include <optional>

#include "platform/system/sync.h"
#include "platform/window/message.h"

// Handles messages that wait now, `most` of them at most.
inline void DispatchWaitingMessages(int most = INT_MAX) {
    MSG message;
    while (most-- > 0 && PeekMessage(&message, 0, 0, 0, PM_REMOVE)) {
        TranslateMessage(&message);
        DispatchMessage(&message);
    }
}

// Turns the message loop until the object is signalled. A program that shall end meanwhile is told again when its own
// loop goes on; `onQuit` makes sure that this is soon.
inline void WaitWithMessages(HANDLE object, const std::function<void()>& onQuit) {
    std::optional<int> exitCode;
    while (MsgWaitForMultipleObjects(1, &object, FALSE, INFINITE, QS_ALLINPUT) == WAIT_OBJECT_0 + 1) {
        for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);) {
            if (message.message == WM_QUIT) {
                exitCode = static_cast<int>(message.wParam);
                onQuit();
            }
            TranslateMessage(&message);
            DispatchMessage(&message);
        }
    }
    if (exitCode) PostQuitMessage(*exitCode);
}
