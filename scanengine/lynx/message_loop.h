// Waits of threads that have windows or objects which others use.
#pragma once

#include <climits>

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

// Turns the message loop until the object is signalled.
inline void WaitWithMessages(HANDLE object) {
    while (MsgWaitForMultipleObjects(1, &object, FALSE, INFINITE, QS_ALLINPUT) == WAIT_OBJECT_0 + 1) {
        DispatchWaitingMessages();
    }
}
