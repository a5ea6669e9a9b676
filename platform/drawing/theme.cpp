/*
 * Supplies the system colours with their brushes, and draws with cairo the shapes that controls
 * are built from. Apart from DrawSelection, which goes through FillRect, the shapes are drawn
 * through a Brushwork that saves the cairo state when made and restores it when it goes, so a
 * function may turn the axes or return early. Where a Look is given it picks the colours, and
 * disabled outranks the other states. The brushes are the one thing kept between calls, and a
 * mutex guards them.
 */
#include "platform/drawing/theme.h"

#include <cairo.h>

#include <array>
#include <map>
#include <mutex>

#include "platform/drawing/objects.h"
#include "platform/system/lasting.h"

namespace {

// Indexed by the COLOR_ numbers, so the order of the rows is the meaning. A row left out would
// shift those after it and leave black at the end, without an error from the compiler.
constexpr std::array<COLORREF, COLOR_INFOBK + 1> systemColors = {
    RGB(0xE9, 0xEC, 0xEF),  // scroll bar
    RGB(0x5B, 0x6B, 0x7B),  // background
    RGB(0xFF, 0xFF, 0xFF),  // active caption
    RGB(0xF3, 0xF4, 0xF6),  // inactive caption
    RGB(0xFF, 0xFF, 0xFF),  // menu
    RGB(0xFF, 0xFF, 0xFF),  // window
    RGB(0x8A, 0x94, 0x9F),  // window frame
    RGB(0x1E, 0x24, 0x2B),  // menu text
    RGB(0x1E, 0x24, 0x2B),  // window text
    RGB(0x1E, 0x24, 0x2B),  // caption text
    RGB(0xC8, 0xCE, 0xD5),  // active border
    RGB(0xDD, 0xE1, 0xE6),  // inactive border
    RGB(0x9A, 0xA4, 0xAF),  // application workspace
    theme::Accent,          // highlight
    RGB(0xFF, 0xFF, 0xFF),  // highlight text
    RGB(0xF3, 0xF4, 0xF6),  // button face
    RGB(0xA9, 0xB2, 0xBC),  // button shadow
    RGB(0x93, 0x9B, 0xA4),  // grey text
    RGB(0x1E, 0x24, 0x2B),  // button text
    RGB(0x6A, 0x74, 0x7F),  // inactive caption text
    RGB(0xFF, 0xFF, 0xFF),  // button highlight
    RGB(0x7B, 0x86, 0x92),  // dark shadow
    RGB(0xE2, 0xE6, 0xEA),  // light
    RGB(0x1E, 0x24, 0x2B),  // tool tip text
    RGB(0xFF, 0xFE, 0xF4),  // tool tip
};

// Draws in device coordinates and leaves the context as it was.
class Brushwork {
  public:
    explicit Brushwork(HDC dc) : cairo_(CairoContext(dc)), device_(FindDevice(dc)) { cairo_save(cairo_); }
    ~Brushwork() { cairo_restore(cairo_); }
    Brushwork(const Brushwork&) = delete;
    Brushwork& operator=(const Brushwork&) = delete;

    operator cairo_t*() const { return cairo_; }
    RECT place(const RECT& logical) const { return Ordered(logical); }
    // Uses up the current path, as stroke does, so the next shape starts from an empty one.
    void fill(COLORREF color) const {
        SetCairoColor(cairo_, color);
        cairo_fill(cairo_);
    }
    void stroke(COLORREF color, double width = 1) const {
        SetCairoColor(cairo_, color);
        cairo_set_line_width(cairo_, width);
        cairo_stroke(cairo_);
    }

  private:
    cairo_t* cairo_;
    std::shared_ptr<DeviceContext> device_;
};

// Cairo's y axis points down, so growing angles run clockwise: from the top right corner round to
// the top left. cairo_arc itself adds the straight sides between the corners.
void AddRounded(cairo_t* cairo, double left, double top, double right, double bottom, double radius) {
    constexpr double quarter = 1.5707963267948966;
    // Without this a current point left from before would be joined to the first corner by a line.
    cairo_new_sub_path(cairo);
    cairo_arc(cairo, right - radius, top + radius, radius, -quarter, 0);
    cairo_arc(cairo, right - radius, bottom - radius, radius, 0, quarter);
    cairo_arc(cairo, left + radius, bottom - radius, radius, quarter, 2 * quarter);
    cairo_arc(cairo, left + radius, top + radius, radius, 2 * quarter, 3 * quarter);
    cairo_close_path(cairo);
}

// Expects a rectangle that has been through brush.place. The half pixel puts the line on pixel
// centres: for a width of 10 the path runs from 0.5 to 9.5, and the one-pixel border covers
// exactly the first and the last column.
void DrawRoundedIn(const Brushwork& brush, const RECT& r, double radius, COLORREF fill, COLORREF border) {
    AddRounded(brush, r.left + 0.5, r.top + 0.5, r.right - 0.5, r.bottom - 0.5, radius);
    SetCairoColor(brush, fill);
    // Keeps the path for the border, which is drawn second so that it covers the edge of the
    // filling.
    cairo_fill_preserve(brush);
    brush.stroke(border);
}

// Centres the mark: in a place 20 wide it starts 3 pixels in. A place smaller than the mark
// doesn't shrink it; it sticks out on both sides or just on the right and bottom.
RECT MarkPlace(const RECT& place) {
    LONG left = place.left + (Width(place) - MarkSize) / 2;
    LONG top = place.top + (Height(place) - MarkSize) / 2;
    return {left, top, left + MarkSize, top + MarkSize};
}

COLORREF MarkBorder(Look look) {
    if (look.disabled) return theme::BorderPale;
    return look.hot || look.pressed ? theme::Accent : GetSysColor(COLOR_3DDKSHADOW);
}

COLORREF MarkGround(Look look) {
    if (look.disabled) return GetSysColor(COLOR_BTNFACE);
    return look.pressed ? theme::ButtonPressed : GetSysColor(COLOR_WINDOW);
}

}  // namespace

// Black for a number outside the table.
COLORREF GetSysColor(int index) {
    return index >= 0 && index < static_cast<int>(systemColors.size()) ? systemColors[index] : 0;
}

// Makes each brush on first use and hands out the same handle from then on, so callers share it. A
// number outside the table gives 0.
HBRUSH GetSysColorBrush(int index) {
    static std::mutex lock;
    static Lasting<std::map<int, HBRUSH>> brushes;
    if (index < 0 || index >= static_cast<int>(systemColors.size())) return 0;
    std::lock_guard guard(lock);
    // A new entry starts as 0, which is how the first use is told from later ones. Being a
    // reference, it also takes the new handle.
    HBRUSH& brush = (*brushes)[index];
    if (!brush) {
        auto object = std::make_shared<Brush>(LOGBRUSH{BS_SOLID, systemColors[index], 0});
        // Set before AddHandle, so that the handle never stands for a brush without the mark.
        object->permanent = true;
        brush = AddHandle(object);
    }
    return brush;
}

void DrawRounded(HDC dc, const RECT& place, double radius, COLORREF fill, COLORREF border) {
    Brushwork brush(dc);
    DrawRoundedIn(brush, brush.place(place), radius, fill, border);
}

// Stretches a unit circle. An area of 21 by 11 gives halves of 10.5 and 5.5 and so radii of 10 and
// 5, which leaves half a pixel for the line.
void DrawEllipse(HDC dc, const RECT& area, COLORREF fill, COLORREF border) {
    constexpr double round = 6.283185307179586;
    const Brushwork brush(dc);
    const RECT place = brush.place(area);
    const double halfWidth = (place.right - place.left) / 2.0, halfHeight = (place.bottom - place.top) / 2.0;
    // From here on both scales are above zero; cairo refuses a scale of zero and would put the
    // context into an error state.
    if (halfWidth <= 0.5 || halfHeight <= 0.5) return;
    cairo_save(brush);
    cairo_translate(brush, place.left + halfWidth, place.top + halfHeight);
    cairo_scale(brush, halfWidth - 0.5, halfHeight - 0.5);
    cairo_new_sub_path(brush);
    cairo_arc(brush, 0, 0, 1, 0, round);
    // The path outlives the restore, because cairo doesn't count it among the saved state.
    cairo_restore(brush);  // before the line, which is as wide all round
    SetCairoColor(brush, fill);
    cairo_fill_preserve(brush);
    brush.stroke(border);
}

// The first state that applies wins, so a pressed button looks the same with or without the mouse
// over it. Chosen and focused change only the border.
void DrawButtonFace(HDC dc, const RECT& place, Look look) {
    COLORREF fill = theme::ButtonTop;
    COLORREF border = theme::Border;
    if (look.disabled) {
        fill = GetSysColor(COLOR_BTNFACE);
        border = theme::BorderPale;
    } else if (look.pressed) {
        fill = theme::ButtonPressed;
        border = theme::AccentDark;
    } else if (look.hot) {
        fill = theme::AccentPale;
        border = theme::Accent;
    } else if (look.chosen || look.focused) {
        border = theme::Accent;
    }
    DrawRounded(dc, place, 3, fill, border);
}

void DrawFieldFrame(HDC dc, const RECT& place, Look look) {
    Brushwork brush(dc);
    RECT r = brush.place(place);
    // One less than the full size, as the line reaches half a pixel beyond the path on each side.
    // Only the frame is drawn; what is inside stays.
    cairo_rectangle(brush, r.left + 0.5, r.top + 0.5, Width(r) - 1, Height(r) - 1);
    brush.stroke(look.disabled ? theme::BorderPale : look.focused ? theme::Accent : theme::Border);
}

void DrawCheck(HDC dc, const RECT& place, Mark mark, Look look) {
    Brushwork brush(dc);
    RECT r = MarkPlace(brush.place(place));
    COLORREF ink = look.disabled ? GetSysColor(COLOR_GRAYTEXT) : theme::Accent;
    // An enabled checked box is filled with the accent colour, so the tick has to change to the
    // window colour. A disabled one keeps the pale box and gets a grey tick.
    if (mark == Mark::Checked && !look.disabled) {
        DrawRoundedIn(brush, r, 2, look.pressed ? theme::AccentDark : ink,
                      look.pressed ? theme::AccentDark : ink);
        ink = GetSysColor(COLOR_WINDOW);
    } else {
        DrawRoundedIn(brush, r, 2, MarkGround(look), MarkBorder(look));
    }
    if (mark == Mark::Mixed) {
        // Whole pixels, since this is filled and not stroked: a square of 13 - 6 = 7 with 3 free
        // on each side.
        cairo_rectangle(brush, r.left + 3, r.top + 3, MarkSize - 6, MarkSize - 6);
        brush.fill(ink);
    } else if (mark == Mark::Checked) {
        cairo_move_to(brush, r.left + 3.2, r.top + 6.6);
        cairo_line_to(brush, r.left + 5.6, r.top + 9.2);
        cairo_line_to(brush, r.left + 9.9, r.top + 3.8);
        brush.stroke(ink, 1.8);
    }
}

void DrawRadio(HDC dc, const RECT& place, Mark mark, Look look) {
    Brushwork brush(dc);
    RECT r = MarkPlace(brush.place(place));
    double x = r.left + MarkSize / 2.0, y = r.top + MarkSize / 2.0;
    COLORREF ink = look.disabled ? GetSysColor(COLOR_GRAYTEXT) : theme::Accent;
    auto circle = [&](double radius) { cairo_arc(brush, x, y, radius, 0, 6.283185307179586); };
    // A radius of 6 around the middle at 6.5, so the ring's line stays within the 13 pixels.
    circle(MarkSize / 2.0 - 0.5);
    SetCairoColor(brush, MarkGround(look));
    cairo_fill_preserve(brush);
    brush.stroke(mark == Mark::Checked && !look.disabled ? ink : MarkBorder(look));
    // Mixed goes on and gets the same dot as Checked, though not the accent ring.
    if (mark == Mark::Empty) return;
    circle(3.2);
    brush.fill(ink);
}

void DrawArrow(HDC dc, const RECT& place, Arrow arrow, Look look) {
    Brushwork brush(dc);
    RECT r = brush.place(place);
    // Moving before turning makes the arrow turn about the middle of the place.
    cairo_translate(brush, r.left + Width(r) / 2.0, r.top + Height(r) / 2.0);
    // In the order of Arrow: Up, Down, Left, Right. A quarter turn is clockwise and takes "down"
    // to "left".
    constexpr double turns[] = {2, 0, 1, 3};  // quarters from "down"
    cairo_rotate(brush, turns[static_cast<int>(arrow)] * 1.5707963267948966);
    // A third of the shorter side, but at most 3.5: a side of 9 gives 3, one of 17 gives 3.5.
    double size = std::min<double>(3.5, std::min(Width(r), Height(r)) / 3.0);
    cairo_move_to(brush, -size, -size / 2);
    cairo_line_to(brush, 0, size / 2);
    cairo_line_to(brush, size, -size / 2);
    brush.stroke(look.disabled ? GetSysColor(COLOR_GRAYTEXT) : RGB(0x45, 0x4F, 0x5A), 1.5);
}

void DrawSelection(HDC dc, const RECT& place, bool active) {
    FillRect(dc, &place, GetSysColorBrush(active ? COLOR_HIGHLIGHT : COLOR_3DLIGHT));
}

void DrawFocus(HDC dc, const RECT& place) {
    Brushwork brush(dc);
    RECT r = brush.place(place);
    AddRounded(brush, r.left + 0.5, r.top + 0.5, r.right - 0.5, r.bottom - 0.5, 2);
    brush.stroke(theme::Accent);
}
