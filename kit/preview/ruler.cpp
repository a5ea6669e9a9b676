/*
 * Draws a ruler beside the preview's image and moves dashed lines over it without painting it
 * anew. Paint fills the background, draws the frame and the scale, and puts the lines on top last.
 * The scale follows from the page, the size of the image and the driver's unit; the one last drawn
 * is kept, and Refresh asks for a new painting only when it differs. The lines are drawn with XOR,
 * so the positions kept in the members must match what is on the screen.
 */
#include "kit/preview/ruler.h"

#include <string>

#include "kit/dialogs/drawing.h"
#include "kit/preview/preview.h"
#include "kit/preview/ruler_scale.h"

// The shape alone tells the two rulers apart; a square one counts as the side ruler.
bool SDKRulerC::IsHorizontal() const {
    const SIZE size = GetSize();
    return size.cx > size.cy;
}

SDKRulerC::Scale SDKRulerC::GetScale() const {
    const PageScale& page = preview_.Scale();
    const SIZE image = preview_.ImageSize();
    const bool isHorizontal = IsHorizontal();
    // Pixels of the image to a dot of the page: 425 pixels for 1700 dots give 0.25, and at 200
    // dots to the inch that makes 50 pixels to an inch.
    const double perDot = isHorizontal ? double(image.cx) / page.page.cx : double(image.cy) / page.page.cy;
    const double perInch = perDot * (isHorizontal ? page.xResolution : page.yResolution).ToDouble();
    const int unit = static_cast<int>(preview_.Driver().GetTagLong("Units"));
    return {unit, PixelsPerUnit(unit, perInch, perDot), GetSize()};
}

void SDKRulerC::Refresh() {
    if (GetScale() != shown_) InvalidateRect(window_, nullptr, FALSE);
}

LRESULT SDKRulerC::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    // Paint covers the whole window, so erasing it first would only make it flicker.
    if (message == WM_ERASEBKGND) return TRUE;
    if (message != WM_PAINT) return PreviewPart::OnMessage(message, wParam, lParam);
    Paint();
    return 0;
}

// ---- The scale

void SDKRulerC::Paint() {
    const WindowPaint dc(window_);
    // Kept before drawing, so that Refresh compares with exactly what is on the screen.
    shown_ = GetScale();
    const RECT all{0, 0, shown_.size.cx, shown_.size.cy};
    FillRect(dc, &all, GetSysColorBrush(COLOR_BTNFACE));
    DrawFrame(dc, shown_.size);
    DrawScale(dc, shown_);
    // The background has wiped out the old lines, so drawing each one once makes the screen agree
    // with the members again.
    for (const int line : {crosshair_, marks_[0], marks_[1]}) DrawDashes(dc, line);
}

void SDKRulerC::DrawFrame(HDC dc, SIZE size) const {
    const bool isHorizontal = IsHorizontal();
    const RECT outer = isHorizontal ? RECT{0, 0, size.cx, 1} : RECT{0, 0, 1, size.cy};
    const RECT inner =
        isHorizontal ? RECT{0, size.cy - 1, size.cx, size.cy} : RECT{size.cx - 1, 0, size.cx, size.cy};
    FillRect(dc, &outer, GetStockObject(WHITE_BRUSH));
    FillRect(dc, &inner, GdiObject(CreateSolidBrush(RGB(64, 64, 64))));
}

void SDKRulerC::DrawScale(HDC dc, const Scale& scale) const {
    const int inner =
        (IsHorizontal() ? scale.size.cy : scale.size.cx) - 2;  // where the lines begin: beside the frame
    const SelectedObject font(dc, GetStockObject(ANSI_VAR_FONT));
    const SelectedObject pen(dc, GetStockObject(BLACK_PEN));
    SetBkMode(dc, TRANSPARENT);
    const int length = IsHorizontal() ? scale.size.cx : scale.size.cy;
    for (const RulerLine& line : GetRulerLines(scale.unit, scale.pixels, 0, length)) {
        if (line.label) DrawLabel(dc, line.position, *line.label);
        // The line at 0 would fall on the end of the ruler, so only its number is drawn.
        if (line.position == 0) continue;
        const POINT from = IsHorizontal() ? POINT{line.position, inner} : POINT{inner, line.position};
        MoveToEx(dc, from.x, from.y, nullptr);
        // Lines grow away from the image: in a ruler 24 pixels high they begin at 22, and one of
        // height 16 runs towards 6.
        IsHorizontal() ? LineTo(dc, from.x, inner - line.height) : LineTo(dc, inner - line.height, from.y);
    }
}

// Digits stand close together, on the side ruler below each other.
void SDKRulerC::DrawLabel(HDC dc, int position, int value) const {
    TEXTMETRIC metrics;
    GetTextMetrics(dc, &metrics);
    const std::string digits = std::to_string(value);
    const int step = IsHorizontal() ? 6 : metrics.tmHeight - 3;
    const int room = (IsHorizontal() ? GetSize().cx : GetSize().cy) - position;
    if (room < step * static_cast<int>(digits.size())) return;  // half a number would be another one
    int at = position + 1;
    for (const char digit : digits) {
        // A 1 is narrow and moves on by 4 pixels instead of 6. For 110 at position 40 the digits
        // are drawn at 41, 45 and 50.
        if (IsHorizontal()) {
            TextOut(dc, at + (digit != '1'), 0, &digit, 1);
            at += digit == '1' ? 4 : step;
        } else {
            TextOut(dc, 3, at - 1, &digit, 1);
            at += step;
        }
    }
}

// ---- Lines that move

void SDKRulerC::SetCrosshair(std::optional<POINT> point) {
    // A pointer at pixel 0 gives -1 too, which is the same as no line.
    MoveLine(crosshair_, !point ? none : (IsHorizontal() ? point->x : point->y) - 1);
}

void SDKRulerC::SetMarks(const RECT& area) {
    MoveLine(marks_[0], IsHorizontal() ? area.left : area.top);
    MoveLine(marks_[1], IsHorizontal() ? area.right : area.bottom);
}

// The old line has to be removed before its position is overwritten, as drawing it again is what
// removes it.
void SDKRulerC::MoveLine(int& line, int position) {
    if (line == position) return;
    const HDC dc = GetDC(window_);
    DrawDashes(dc, line);
    line = position;
    DrawDashes(dc, line);
    ReleaseDC(window_, dc);
}

void SDKRulerC::DrawDashes(HDC dc, int position) const {
    const SIZE size = GetSize();
    // Positions outside the ruler, none among them, draw nothing, and so there is nothing to
    // remove later either.
    if (position < 0 || position >= (IsHorizontal() ? size.cx : size.cy)) return;
    const GdiObject dashes(CreatePen(PS_DOT, 1, RGB(255, 255, 255)));
    const SelectedObject pen(dc, dashes);
    const int before = SetROP2(dc, R2_XORPEN);
    // The gaps between the dashes must stay untouched, or they would be changed as well.
    SetBkMode(dc, TRANSPARENT);
    MoveToEx(dc, IsHorizontal() ? position : 0, IsHorizontal() ? 0 : position, nullptr);
    IsHorizontal() ? LineTo(dc, position, size.cy - 2) : LineTo(dc, size.cx - 2, position);
    SetROP2(dc, before);
}
