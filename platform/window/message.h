// Message queues, one a thread, and timers.
//
// SendMessage to a window of another thread waits until that thread has answered. A thread that waits for
// messages, or for an answer of its own, serves what others send to it meanwhile.
#pragma once

#include <functional>

#include "platform/types.h"
#include "platform/window/window_messages.h"

class Waitable;

struct MSG {
    HWND hwnd = 0;
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
    DWORD time = 0;
    POINT pt = {};
};

inline constexpr UINT PM_NOREMOVE = 0;
inline constexpr UINT PM_REMOVE = 1;
inline constexpr HWND HWND_BROADCAST = 0xFFFF;  // all top-level windows

// Order: sent messages are served first, then posted ones, WM_QUIT, painting, timers. With a window given,
// only messages for it and its children come; with numbers given, only those from `first` to `last` (0, 0:
// all).
BOOL GetMessage(MSG* message, HWND window, UINT first, UINT last);  // FALSE at WM_QUIT, -1 for a bad window
BOOL PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove);
BOOL TranslateMessage(const MSG* message);  // keys to characters
LRESULT DispatchMessage(const MSG* message);

LRESULT SendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

inline constexpr UINT SMTO_NORMAL = 0x0000;
inline constexpr UINT SMTO_BLOCK = 0x0001;  // serve nothing meanwhile
inline constexpr UINT SMTO_ABORTIFHUNG = 0x0002;
// 0 when the time (ms) runs out, with the last error ERROR_TIMEOUT.
LRESULT SendMessageTimeout(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT flags, UINT timeout,
                           DWORD_PTR* result);
BOOL SendNotifyMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
BOOL InSendMessage();

BOOL PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
BOOL PostThreadMessage(DWORD threadId, UINT message, WPARAM wParam, LPARAM lParam);
void PostQuitMessage(int exitCode);

// The same name gives the same number (0xC000 to 0xFFFF) in the whole process.
UINT RegisterWindowMessage(const char* name);

DWORD GetMessageTime();

// --- Timers ---

using TIMERPROC = void (*)(HWND window, UINT message, UINT_PTR timer, DWORD time);

// Without a window the system chooses the number and `callback` is called by DispatchMessage. Set again: the
// time starts anew. Timers fire while the thread turns any message loop, a modal one too.
UINT_PTR SetTimer(HWND window, UINT_PTR timer, UINT milliseconds, TIMERPROC callback);
BOOL KillTimer(HWND window, UINT_PTR timer);

// --- Waits for handles and messages ---

inline constexpr DWORD QS_ALLINPUT = 0x04FF;
// WAIT_OBJECT_0 + index of a signalled handle, WAIT_OBJECT_0 + count when a message has come, or
// WAIT_TIMEOUT.
DWORD MsgWaitForMultipleObjects(DWORD count, const HANDLE* handles, BOOL all, DWORD milliseconds, DWORD mask);

// --- Calls to a thread, windows or not ---

// The thread runs the call when it would serve sent messages. Nothing happens when it has ended.
void SendCall(DWORD threadId, std::function<void()> call);
// Serves what others send meanwhile. The way to wait for a thread that may be calling this one.
void WaitForAnswer(Waitable& answer);
void WaitForAnswer(HANDLE object);

// --- Hooks ---

inline constexpr int WH_GETMESSAGE = 3;
inline constexpr int HC_ACTION = 0;
inline constexpr int MSGF_DIALOGBOX = 0;

using HOOKPROC = LRESULT (*)(int code, WPARAM wParam, LPARAM lParam);

// WH_GETMESSAGE of one thread: sees each message that GetMessage or PeekMessage hands out. Other kinds give
// 0.
HHOOK SetWindowsHookEx(int kind, HOOKPROC procedure, HINSTANCE module, DWORD threadId);
BOOL UnhookWindowsHookEx(HHOOK hook);
LRESULT CallNextHookEx(HHOOK hook, int code, WPARAM wParam, LPARAM lParam);
