/*
 * Makes pens and brushes and draws lines, rectangles, frames and single pixels on device contexts
 * with cairo. Pen lines and the inside of Rectangle pass through Draw, which paints at once or, in
 * the mode R2_XORPEN, hands the shape to MixShape; FillRect, and FrameRect and DrawEdge on top of
 * it, paint whatever the mode is. GetPixel and SetPixel go to the image's memory instead. LineTo
 * starts at the position that MoveToEx or an earlier LineTo left in the context's state.
 */
#include <functional>

#include "platform/drawing/objects.h"
#include "platform/drawing/theme.h"

namespace {

using Painter = std::function<void(cairo_t*)>;

// The shape is drawn hard-edged into a mask, and the pixels under it are combined with the colour bit by bit.
void MixShape(DeviceContext& device, COLORREF color, const Painter& paint) {
    double left, top, right, bottom;
    cairo_clip_extents(device.cairo(), &left, &top, &right, &bottom);
    RECT area{static_cast<LONG>(left), static_cast<LONG>(top), static_cast<LONG>(right),
              static_cast<LONG>(bottom)};
    if (IsEmpty(area)) return;

    // The mask is sized in pixels while painters count in units: at scale 2 an area 10 units wide
    // gets 20 pixels, and the device scale below makes up for it.
    RECT place = device.toPixels(area);
    const CairoSurface mask = NewImage(CAIRO_FORMAT_A8, Width(place), Height(place));
    cairo_surface_set_device_scale(mask.get(), device.scale(), device.scale());
    std::unique_ptr<cairo_t, decltype(&cairo_destroy)> cairo(cairo_create(mask.get()), &cairo_destroy);
    // Without smoothing a mask byte is either 0 or full. With it, a pixel only touched at its edge
    // would be flipped as a whole by the test below.
    cairo_set_antialias(cairo.get(), CAIRO_ANTIALIAS_NONE);
    cairo_translate(cairo.get(), -area.left, -area.top);
    paint(cairo.get());
    // Cairo may hold drawing back, so it must finish before the bytes are read directly.
    cairo_surface_flush(mask.get());

    const BYTE* shape = cairo_image_surface_get_data(mask.get());
    int stride = cairo_image_surface_get_stride(mask.get());
    Pixels pixels(device.surface());
    for (const RECT& part : device.visibleParts(area)) {
        for (LONG y = part.top; y < part.bottom; y++) {
            // Shifted back by place.left so that the image's own x is the index: with place.left
            // 100, x 103 reads byte 3 of the mask's row.
            const BYTE* covered = shape + (y - place.top) * stride - place.left;
            std::uint32_t* row = pixels.row(y);
            for (LONG x = part.left; x < part.right; x++) {
                // Each pixel in the shape is flipped once, even where its lines cross, and drawing
                // the same shape again brings the old picture back.
                if (covered[x]) row[x] ^= PixelOf(color);
            }
        }
    }
}

// The painter must draw on the cairo it is given, as that may be the mask's. Saving around it
// keeps its line width, dashes and colour out of later drawing.
void Draw(DeviceContext& device, COLORREF color, const Painter& paint) {
    if (device.state.mix == R2_XORPEN) return MixShape(device, color, paint);
    cairo_save(device.cairo());
    device.setColor(color);
    paint(device.cairo());
    cairo_restore(device.cairo());
}

// Whole pixels from one point up to, not including, the other.
void FillSegment(cairo_t* cairo, POINT from, POINT to) {
    if (from.y == to.y) {
        // The start is painted and the end is not, in both directions: from x 2 to 5 fills 2, 3,
        // 4, and from 5 to 2 fills 3, 4, 5. Equal points fill nothing.
        LONG left = from.x <= to.x ? from.x : to.x + 1;
        cairo_rectangle(cairo, left, from.y, std::abs(to.x - from.x), 1);
    } else {
        LONG top = from.y <= to.y ? from.y : to.y + 1;
        cairo_rectangle(cairo, from.x, top, 1, std::abs(to.y - from.y));
    }
}

bool IsStraight(std::span<const POINT> points) {
    for (std::size_t i = 1; i < points.size(); i++) {
        if (points[i].x != points[i - 1].x && points[i].y != points[i - 1].y) return false;
    }
    return true;
}

void StrokeLines(DeviceContext& device, std::span<const POINT> points) {
    const LOGPEN& pen = device.state.pen.object->look;
    if (pen.lopnStyle == PS_NULL || points.size() < 2) return;
    LONG width = std::max<LONG>(pen.lopnWidth.x, 1);
    constexpr double dots[] = {2, 2};
    const bool isDotted = pen.lopnStyle == PS_DOT;

    // Thin straight lines are filled as whole pixels, which keeps them sharp and leaves out the
    // last point.
    if (width == 1 && !isDotted && IsStraight(points)) {
        return Draw(device, pen.lopnColor, [&](cairo_t* cairo) {
            for (std::size_t i = 1; i < points.size(); i++) FillSegment(cairo, points[i - 1], points[i]);
            cairo_fill(cairo);
        });
    }
    Draw(device, pen.lopnColor, [&](cairo_t* cairo) {
        // An odd width is centred on the half: width 1 at x 5 runs along 5.5 and covers exactly 5
        // to 6. Width 2 along 5 covers 4 to 6.
        double middle = width % 2 ? 0.5 : 0;
        // With the path empty, the first cairo_line_to only sets the starting point instead of
        // drawing from an old one.
        cairo_new_path(cairo);
        for (POINT point : points) cairo_line_to(cairo, point.x + middle, point.y + middle);
        cairo_set_line_width(cairo, width);
        if (isDotted) cairo_set_dash(cairo, dots, std::size(dots), 0);
        cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
        // Round ends make a dash longer by half the width on both sides and would eat into the
        // gaps, so dotted lines get flat ends.
        cairo_set_line_cap(cairo, width > 1 && !isDotted ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_BUTT);
        cairo_stroke(cairo);
    });
}

void FillArea(cairo_t* cairo, const RECT& area) {
    cairo_rectangle(cairo, area.left, area.top, Width(area), Height(area));
    cairo_fill(cairo);
}

}  // namespace

// --- Pens and brushes ---

HPEN CreatePen(int style, int width, COLORREF color) {
    return AddHandle(std::make_shared<Pen>(LOGPEN{static_cast<UINT>(style), {width, 0}, color}));
}

HBRUSH CreateSolidBrush(COLORREF color) {
    return AddHandle(std::make_shared<Brush>(LOGBRUSH{BS_SOLID, color, 0}));
}

bool BrushColor(HBRUSH brush, COLORREF* color) {
    // Small numbers are a system colour plus one, so 6 asks for colour 5. They are tested before
    // any lookup as a handle.
    if (brush > 0 && brush <= static_cast<HBRUSH>(COLOR_INFOBK) + 1) {
        *color = GetSysColor(static_cast<int>(brush) - 1);
        return true;
    }
    auto found = FindHandle<Brush>(brush);
    if (!found || found->hollow()) return false;
    *color = found->look.lbColor;
    return true;
}

// --- Lines ---

BOOL MoveToEx(HDC dc, int x, int y, POINT* before) {
    auto device = FindDevice(dc);
    if (!device) return FALSE;
    if (before) *before = device->state.position;
    device->state.position = {x, y};
    return TRUE;
}

BOOL LineTo(HDC dc, int x, int y) {
    auto device = FindDevice(dc);
    if (!device) return FALSE;
    POINT line[] = {device->state.position, {x, y}};
    StrokeLines(*device, line);
    device->state.position = {x, y};
    return TRUE;
}

BOOL Polyline(HDC dc, const POINT* points, int count) {
    auto device = FindDevice(dc);
    if (!device || !points || count < 2) return FALSE;
    StrokeLines(*device, {points, static_cast<std::size_t>(count)});
    return TRUE;
}

BOOL Rectangle(HDC dc, int left, int top, int right, int bottom) {
    auto device = FindDevice(dc);
    if (!device) return FALSE;
    RECT area = Ordered(RECT{left, top, right, bottom});
    if (IsEmpty(area)) return TRUE;
    const Brush& brush = *device->state.brush.object;
    if (!brush.hollow()) {
        Draw(*device, brush.look.lbColor, [&](cairo_t* cairo) { FillArea(cairo, area); });
    }
    // Right and bottom lie outside the area: for 0, 0, 10, 5 the outline runs through x 9 and y 4.
    // The inside was filled first, so the pen ends up on top of it.
    LONG r = area.right - 1, b = area.bottom - 1;
    POINT around[] = {{area.left, area.top}, {r, area.top}, {r, b}, {area.left, b}, {area.left, area.top}};
    StrokeLines(*device, around);
    return TRUE;
}

COLORREF GetPixel(HDC dc, int x, int y) {
    auto device = FindDevice(dc);
    if (!device) return CLR_INVALID;
    auto parts = device->visibleParts({x, y, x + 1, y + 1});
    if (parts.empty()) return CLR_INVALID;
    return ColorOf(Pixels(device->surface()).row(parts[0].top)[parts[0].left]);
}

COLORREF SetPixel(HDC dc, int x, int y, COLORREF color) {
    auto device = FindDevice(dc);
    if (!device) return CLR_INVALID;
    auto parts = device->visibleParts({x, y, x + 1, y + 1});
    if (parts.empty()) return CLR_INVALID;
    Pixels pixels(device->surface());
    // At a larger scale one unit is a block of pixels, 2 by 2 at scale 2, so whole rows of it are
    // filled.
    for (LONG row = parts[0].top; row < parts[0].bottom; row++)
        std::fill_n(pixels.row(row) + parts[0].left, Width(parts[0]), PixelOf(color));
    return color;
}

// --- Areas ---

int FillRect(HDC dc, const RECT* rect, HBRUSH brush) {
    auto device = FindDevice(dc);
    COLORREF color;
    // A hollow brush fails here too, which makes FrameRect stop at its first strip.
    if (!device || !rect || !BrushColor(brush, &color)) return 0;
    device->setColor(color);
    FillArea(device->cairo(), Ordered(*rect));
    return 1;
}

int FrameRect(HDC dc, const RECT* rect, HBRUSH brush) {
    if (!rect) return 0;
    RECT top = *rect, bottom = *rect, left = *rect, right = *rect;
    top.bottom = top.top + 1;
    bottom.top = bottom.bottom - 1;
    left.right = left.left + 1;
    right.left = right.right - 1;
    return FillRect(dc, &top, brush) && FillRect(dc, &bottom, brush) && FillRect(dc, &left, brush) &&
           FillRect(dc, &right, brush);
}

BOOL DrawEdge(HDC dc, RECT* rect, UINT edge, UINT flags) {
    if (!FindDevice(dc) || !rect) return FALSE;
    RECT inside = *rect;
    auto ring = [&](int upperLeft, int lowerRight) {
        auto side = [&](UINT which, RECT strip, int color) {
            if (flags & which) FillRect(dc, &strip, GetSysColorBrush(color));
        };
        // Bottom and right come first, so top and left win the corners they share.
        side(BF_BOTTOM, {inside.left, inside.bottom - 1, inside.right, inside.bottom}, lowerRight);
        side(BF_RIGHT, {inside.right - 1, inside.top, inside.right, inside.bottom}, lowerRight);
        side(BF_TOP, {inside.left, inside.top, inside.right, inside.top + 1}, upperLeft);
        side(BF_LEFT, {inside.left, inside.top, inside.left + 1, inside.bottom}, upperLeft);
        // Only sides that were asked for move inward; the next ring or the middle then starts
        // there. Two full rings turn 0, 0, 20, 10 into 2, 2, 18, 8.
        inside.left += (flags & BF_LEFT) != 0;
        inside.top += (flags & BF_TOP) != 0;
        inside.right -= (flags & BF_RIGHT) != 0;
        inside.bottom -= (flags & BF_BOTTOM) != 0;
    };
    if (edge & BDR_RAISEDOUTER) ring(COLOR_3DLIGHT, COLOR_BTNSHADOW);
    if (edge & BDR_SUNKENOUTER) ring(COLOR_BTNSHADOW, COLOR_BTNHIGHLIGHT);
    if (edge & BDR_RAISEDINNER) ring(COLOR_BTNHIGHLIGHT, COLOR_3DLIGHT);
    if (edge & BDR_SUNKENINNER) ring(COLOR_3DLIGHT, COLOR_BTNFACE);
    if (flags & BF_MIDDLE) FillRect(dc, &inside, GetSysColorBrush(COLOR_BTNFACE));
    if (flags & BF_ADJUST) *rect = inside;
    return TRUE;
}

BOOL DrawFrameControl(HDC dc, RECT* rect, UINT type, UINT state) {
    if (!FindDevice(dc) || !rect) return FALSE;
    Look look{.disabled = (state & DFCS_INACTIVE) != 0,
              .pressed = (state & DFCS_PUSHED) != 0,
              .hot = (state & DFCS_HOT) != 0};
    if (type == DFC_SCROLL) {
        static constexpr Arrow arrows[] = {Arrow::Up,    Arrow::Down, Arrow::Left,
                                           Arrow::Right, Arrow::Down, Arrow::Down};
        // The low four bits pick the arrow; values from 6 up have none and fail before anything is
        // drawn.
        UINT kind = state & 0xF;
        if (kind >= std::size(arrows)) return FALSE;
        DrawButtonFace(dc, *rect, look);
        DrawArrow(dc, *rect, arrows[kind], look);
        return TRUE;
    }
    if (type != DFC_BUTTON) return FALSE;
    Mark mark = state & DFCS_CHECKED ? Mark::Checked : Mark::Empty;
    switch (state & 0x1F) {
        case DFCS_BUTTONPUSH: DrawButtonFace(dc, *rect, look); return TRUE;
        case DFCS_BUTTONRADIO: DrawRadio(dc, *rect, mark, look); return TRUE;
        case DFCS_BUTTON3STATE:
            DrawCheck(dc, *rect, mark == Mark::Checked ? Mark::Mixed : mark, look);
            return TRUE;
        default: DrawCheck(dc, *rect, mark, look); return TRUE;
    }
}
