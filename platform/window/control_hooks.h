// Between windows and controls: for platform/window and platform/controls alone.
#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "platform/types.h"

struct MSG;

// --- Written by platform/controls ---

// Registers BUTTON, EDIT, STATIC, LISTBOX, COMBOBOX, SCROLLBAR and the common controls with RegisterClass and
// CS_GLOBALCLASS. Called once, before the first class is looked up.
void RegisterControlClasses();

// Scroll bars in the frame of a window with WS_HSCROLL or WS_VSCROLL. `bar` is SB_HORZ (0) or SB_VERT (1),
// `place` and `point` are in window coordinates. Their positions (SetScrollInfo...) are kept by the controls.
void PaintFrameScrollBar(HWND window, int bar, HDC dc, const RECT& place);
void PressFrameScrollBar(HWND window, int bar, const RECT& place, POINT point);

// --- Written by platform/window ---

// What a control keeps for one window; let go after WM_NCDESTROY. Only for the window's own thread.
std::shared_ptr<void>& ControlState(HWND window);
// The same for the scroll bars in the frame of any window.
std::shared_ptr<void>& ScrollState(HWND window);

// Lays the frame out anew after a change of scroll bars or borders: WM_NCCALCSIZE, WM_SIZE, painting.
void FrameChanged(HWND window);

// Where lists, menus and tips of a window may open: on the monitor at this point or the nearest one, or in that window where
// programs can't place any.
RECT ScreenAt(POINT point, HWND owner);
// Moved into it where it would stick out; its upper left corner goes first.
RECT KeptInside(const RECT& area, const RECT& place);

// The one that the user reads, for the few texts of windows and controls themselves.
const char* InUsersLanguage(const char* english, const char* german);

// For a loop inside another one: false at WM_QUIT, which is left for the loop around.
bool GetInnerMessage(MSG& message);

// The letter that reaches a control or menu item: the one after a single "&", small; 0 when there is none.
char32_t AccessKey(std::string_view text);
bool HasAccessKey(std::string_view text, WPARAM character);  // WM_CHAR, small or capital

// Disables the dialog's owner and turns messages until EndDialog, whose result it answers. The caller
// destroys the dialog.
INT_PTR RunModalDialog(HWND dialog);

// Turns messages as a modal dialog does, until `isOver` or EndDialog says so. The dialog stays as it is: for
// pages that give way to the next one. False at once where nobody can answer (no display, no script).
bool TurnDialogMessages(HWND dialog, const std::function<bool()>& isOver);
