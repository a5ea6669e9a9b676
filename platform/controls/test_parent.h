// For tests of controls: they are used as a person would, by mouse and keys, and asked as a program would;
// what their parent hears is written down.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/window/testing.h"

// A window with controls in it, that remembers what they tell.
class Parent {
  public:
    Parent() {
        WNDCLASS record;
        record.lpfnWndProc = &Receive;
        record.lpszClassName = "ControlsTest";
        record.hbrBackground = COLOR_BTNFACE + 1;
        RegisterClass(&record);
        current = this;
        window = CreateWindow("ControlsTest", "", WS_POPUP | WS_VISIBLE, 50, 50, 600, 500, 0, 0, 0, nullptr);
    }
    ~Parent() {
        current = nullptr;
        DestroyWindow(window);
    }

    HWND add(const char* className, const char* text, DWORD style, int id, RECT place = {10, 10, 160, 110}) {
        return CreateWindow(className, text, WS_CHILD | WS_VISIBLE | style, place.left, place.top,
                            place.right - place.left, place.bottom - place.top, window,
                            static_cast<HMENU>(id), 0, nullptr);
    }

    // "notification" of all controls since the last call.
    std::vector<int> heard() { return std::exchange(codes, {}); }

    HWND window = 0;
    std::vector<int> codes;
    std::function<LRESULT(const NMHDR&)> onNotify;
    std::function<LRESULT(UINT, WPARAM, LPARAM)> onMessage;

  private:
    static LRESULT Receive(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (current && message == WM_COMMAND) current->codes.push_back(HIWORD(wParam));
        if (current && (message == WM_HSCROLL || message == WM_VSCROLL))
            current->codes.push_back(LOWORD(wParam));
        if (current && message == WM_NOTIFY) {
            const NMHDR& event = *reinterpret_cast<const NMHDR*>(lParam);
            current->codes.push_back(static_cast<int>(event.code));
            if (current->onNotify) return current->onNotify(event);
        }
        if (current && current->onMessage) {
            if (LRESULT answer = current->onMessage(message, wParam, lParam)) return answer;
        }
        return DefWindowProc(window, message, wParam, lParam);
    }
    static inline Parent* current = nullptr;
};

inline LRESULT Send(HWND window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0) {
    return SendMessage(window, message, wParam, lParam);
}

inline LRESULT SendText(HWND window, UINT message, const char* text, WPARAM wParam = 0) {
    return SendMessage(window, message, wParam, reinterpret_cast<LPARAM>(text));
}

inline void Mouse(HWND window, UINT message, int x, int y, WPARAM keys = 0) {
    SendMessage(window, message, keys, MAKELPARAM(static_cast<DWORD>(x), static_cast<DWORD>(y)));
}
