/*
 * Shows a part of a packed bitmap and lets the mouse enlarge, shrink and move it. Clicks, drags
 * and fitting all end in GoTo, which keeps the centre within the bitmap, stores the place and
 * copies it to the twin. Painting works out from that place alone which dots to stretch onto the
 * screen. The bitmap's memory is used directly, so it has to stay valid while it's shown.
 */
#include "options/otter/image_view.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "options/shared/library_files.h"
#include "platform/drawing/bitmap_rows.h"

namespace {

constexpr double smallestZoom = 0.01, largestZoom = 100;

// Where its visible part stays inside; a bitmap that is smaller stands in the middle.
double KeepInside(double centre, double visible, double size) {
    // With 1000 dots of which 400 are visible, a centre of 100 becomes 200. The first case also
    // keeps std::clamp from getting a lower bound above the upper one, which is undefined.
    return visible >= size ? size / 2 : std::clamp(centre, visible / 2, size - visible / 2);
}

}  // namespace

void ImageView::Register() {
    static constexpr ControlClass classes[] = {DescribeControl<ImageView>("OTTER_IMAGE")};
    static const ModuleControls controls(ThisLibrary(), classes);
}

ImageView& ImageView::In(HWND dialog, int control) {
    return *std::static_pointer_cast<ImageView>(
        std::static_pointer_cast<Control>(ControlState(GetDlgItem(dialog, control))));
}

SIZE ImageView::Size() const {
    if (!bitmap_) return {0, 0};
    const auto& header = *static_cast<const BITMAPINFOHEADER*>(bitmap_);
    return {header.biWidth, std::abs(header.biHeight)};
}

void ImageView::Show(const void* bitmap, bool fits) {
    bitmap_ = bitmap;
    if (fits) Fit();
    redraw();
}

void ImageView::resized() {
    if (fits_) Fit();
}

void ImageView::Fit() {
    const SIZE size = Size();
    const RECT area = client();
    if (!bitmap_ || IsEmpty(area)) return;
    // The larger ratio lets both directions fit: 1000 x 500 dots in 200 x 200 pixels give max(5,
    // 2.5) = 5 dots for each pixel.
    GoTo({std::max(1.0 * size.cx / Width(area), 1.0 * size.cy / Height(area)), size.cx / 2.0, size.cy / 2.0});
    // This has to follow GoTo, which clears the mark in both views.
    fits_ = true;
    if (twin_) twin_->fits_ = true;
}

void ImageView::GoTo(Place place) {
    const SIZE size = Size();
    const RECT area = client();
    place.x = KeepInside(place.x, Width(area) * place.zoom, size.cx);
    place.y = KeepInside(place.y, Height(area) * place.zoom, size.cy);
    place_ = place;
    fits_ = false;
    redraw();
    if (!twin_) return;
    // The twin's members are set directly; calling its GoTo would come back here without end when
    // each is the other's twin.
    twin_->place_ = place;
    twin_->fits_ = false;
    twin_->redraw();
}

// --- The mouse ---

void ImageView::released(const MouseEvent& event) {
    if (!std::exchange(isPressed_, false) || !bitmap_ || isDragged_) return;
    const RECT area = client();
    const double zoom = place_.zoom > smallestZoom ? place_.zoom / 2 : place_.zoom;
    // The clicked dot becomes the centre, measured with the old zoom: at 2 dots a pixel, a click
    // 50 pixels right of the middle moves it by 100 dots.
    GoTo({zoom, place_.x + (event.at.x - Width(area) / 2.0) * place_.zoom,
          place_.y + (event.at.y - Height(area) / 2.0) * place_.zoom});
}

void ImageView::dragged(const MouseEvent& event) {
    if (!isDragged_) return;
    GoTo({place_.zoom, place_.x - (event.at.x - dragged_.x) * place_.zoom,
          place_.y - (event.at.y - dragged_.y) * place_.zoom});
    // The next movement counts from here, since the centre has already moved this far.
    dragged_ = event.at;
}

LRESULT ImageView::answer(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_RBUTTONDOWN:
        case WM_RBUTTONDBLCLK:
            isDragged_ = bitmap_ != nullptr;
            dragStart_ = dragged_ = Unpacked(lParam);
            capture();
            return 0;
        case WM_RBUTTONUP: EndDrag(Unpacked(lParam)); return 0;
        default: return Control::answer(message, wParam, lParam);
    }
}

// A short way is a click.
void ImageView::EndDrag(POINT at) {
    constexpr int click = 10;
    // The mouse was captured even without a bitmap, so it's released before the early return.
    release();
    if (!std::exchange(isDragged_, false)) return;
    const bool isClick = std::abs(at.x - dragStart_.x) < click && std::abs(at.y - dragStart_.y) < click;
    if (isClick && place_.zoom < largestZoom) GoTo({place_.zoom * 2, place_.x, place_.y});
    command(BN_CLICKED);
}

// --- Drawing ---

void ImageView::paint(HDC dc) {
    const RECT area = client();
    FillRect(dc, &area, static_cast<HBRUSH>(COLOR_BTNFACE + 1));
    if (!bitmap_) return;
    const auto& info = *static_cast<const BITMAPINFO*>(bitmap_);
    const BITMAPINFOHEADER& header = info.bmiHeader;
    const BYTE* bits =
        static_cast<const BYTE*>(bitmap_) + header.biSize + DibColors(header) * sizeof(RGBQUAD);

    // All dots that can be seen, those at the edges in part.
    const SIZE size = Size();
    const double left = place_.x - Width(area) / 2.0 * place_.zoom,
                 top = place_.y - Height(area) / 2.0 * place_.zoom;
    const int fromX = std::max(static_cast<int>(std::floor(left)), 0),
              fromY = std::max(static_cast<int>(std::floor(top)), 0),
              endX = std::min<int>(static_cast<int>(std::ceil(left + Width(area) * place_.zoom)), size.cx),
              endY = std::min<int>(static_cast<int>(std::ceil(top + Height(area) * place_.zoom)), size.cy);
    const auto onScreen = [&](int place, double start) {
        return static_cast<int>(std::lround((place - start) / place_.zoom));
    };
    const int x = onScreen(fromX, left), y = onScreen(fromY, top);
    // Rows of a bottom-up bitmap are counted from the bottom: for rows 0 to 16 of 64, that's 64 -
    // 16 = 48.
    const int firstRow = header.biHeight > 0 ? size.cy - endY : fromY;  // as they lie in memory
    SetStretchBltMode(dc, place_.zoom > 1 ? HALFTONE : COLORONCOLOR);
    StretchDIBits(dc, x, y, onScreen(endX, left) - x, onScreen(endY, top) - y, fromX, firstRow, endX - fromX,
                  endY - fromY, bits, &info, DIB_RGB_COLORS, SRCCOPY);
}
