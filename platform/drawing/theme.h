// How everything looks: the colours, and the few shapes that all controls are put together from.
#pragma once

#include "platform/drawing/gdi.h"

// Colours that have no system number.
namespace theme {
inline constexpr COLORREF Accent = RGB(0x1F, 0x6F, 0xB5);
inline constexpr COLORREF AccentDark = RGB(0x17, 0x57, 0x90);
inline constexpr COLORREF AccentPale = RGB(0xE3, 0xEF, 0xF9);
inline constexpr COLORREF Border = RGB(0xA9, 0xB2, 0xBC);
inline constexpr COLORREF BorderPale = RGB(0xD3, 0xD8, 0xDE);
inline constexpr COLORREF ButtonTop = RGB(0xFD, 0xFD, 0xFE);
inline constexpr COLORREF ButtonPressed = RGB(0xD3, 0xE3, 0xF2);
inline constexpr COLORREF Thumb = RGB(0xBC, 0xC4, 0xCD);
inline constexpr COLORREF ThumbHot = RGB(0x97, 0xA2, 0xAE);
}  // namespace theme

struct Look {
    bool disabled = false;
    bool pressed = false;
    bool hot = false;  // the mouse is over it
    bool focused = false;
    bool chosen = false;  // the button that Enter presses, the thumb that is dragged
};

enum class Arrow { Up, Down, Left, Right };
enum class Mark { Empty, Checked, Mixed };

inline constexpr int MarkSize = 13;  // of check boxes and radio buttons

void DrawButtonFace(HDC dc, const RECT& place, Look look);
void DrawFieldFrame(HDC dc, const RECT& place, Look look);  // the one-pixel frame of edits and lists
void DrawCheck(HDC dc, const RECT& place, Mark mark, Look look);
void DrawRadio(HDC dc, const RECT& place, Mark mark, Look look);
void DrawArrow(HDC dc, const RECT& place, Arrow arrow, Look look);  // in the middle
void DrawRounded(HDC dc, const RECT& place, double radius, COLORREF fill, COLORREF border);
void DrawEllipse(HDC dc, const RECT& place, COLORREF fill, COLORREF border);
void DrawSelection(HDC dc, const RECT& place, bool active);  // behind a chosen row
void DrawFocus(HDC dc, const RECT& place);                   // around what the keyboard acts on
