// An enlarged part of the page: scroll bars move it, and a rectangle drawn with the left button is enlarged
// by the right one.
#include <algorithm>

#include "kit/dialogs/choice_items.h"
#include "kit/preview/image.h"
#include "kit/preview/preview.h"
#include "kit/preview/zoom.h"
#include "platform/window/input.h"

namespace {

// The tag that keeps the zoom as a step, in the sense of ZoomedSize.
constexpr int zoomTag = 5780;
constexpr int lastPosition = 100;  // of the scroll bars, which begin at 1

// Each change ends in ApplyZoom, which works out the page's width on screen, sets the scroll bars
// and asks for the matching piece of the page. The zoom itself is kept in the driver's setting and
// the position in the scroll bars; this class only remembers the last width and the rectangle.
// Without a callback there is no page, and neither zooming nor drawing does anything.
class SDKUpdateImgC final : public PreviewImage {
  public:
    using PreviewImage::PreviewImage;

    void Refresh() override;
    void PressKey(int key) override;
    // Escape is claimed only while there is a rectangle.
    bool NeedsKey(int key) const override { return key == VK_ESCAPE && area_; }

  private:
    const char* ClassName() const override { return "SDKUpdateImg"; }
    void OnOpened() override;
    bool IsDragging() const override { return isDrawing_; }
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

    void ApplyZoom(const std::optional<RECT>& enlarged);
    POINT ScrollTo(const std::optional<RECT>& enlarged, const ZoomView& zoom, int zoomedBefore);
    void Scroll(int bar, int request, int thumb);
    void ScrollByWheel(int distance);
    void Draw(POINT point);
    void EnlargeArea();
    void UpdatePreview();

    std::optional<RECT> area_;  // to be enlarged
    POINT drawnFrom_;
    bool isDrawing_ = false;
    int zoomed_ = 1;  // the page's width as it was last shown
};

void SDKUpdateImgC::OnOpened() {
    ShowScrollBar(window_, SB_BOTH, TRUE);
    for (const int bar : {SB_HORZ, SB_VERT}) SetScrollRange(window_, bar, 1, lastPosition, FALSE);
    EnableScrollBar(window_, SB_BOTH, ESB_DISABLE_BOTH);  // until there is a page
}

void SDKUpdateImgC::Refresh() {
    // A new zoom or position in the middle of drawing would leave the rectangle on another piece
    // of the page.
    if (isDrawing_) return;
    ApplyZoom(std::nullopt);
    Repaint();
}

// With a rectangle, the page grows by as much as the rectangle has to grow to fill the view: a
// page 400 wide in a view of 400, with 150 marked, becomes 400 * 400 / 150 = 1066. Otherwise the
// width comes from the setting's step.
void SDKUpdateImgC::ApplyZoom(const std::optional<RECT>& enlarged) {
    if (!Driver().HasCallback()) return;
    const PageScale& scale = preview_.Scale();
    const int width = GetSize().cx;
    ZoomView zoom;
    zoom.base = WidthAtScan(width, GetRatio(tag::XResolution), scale.xResolution);
    zoom.image = {GetNumber(tag::ImageWidth), GetNumber(tag::ImageLength)};
    zoom.scanWidth = scale.page.cx;

    const std::int64_t size = enlarged
                                  ? std::int64_t{zoomed_} * width / std::max<LONG>(Width(*enlarged), 1)
                                  : ZoomedSize(static_cast<int>(Driver().GetTagLong(zoomTag)), zoom.base);
    // Clamped while still 64 bits wide, so the cast can't overflow, and at least 1 because
    // ZoomView divides by it.
    zoom.zoomed = static_cast<int>(std::clamp<std::int64_t>(size, 1, mostZoomed));
    SDKTagBaseC* step = Driver().FindTag(zoomTag);
    // The step is coarser than the width: 1066 over a base of 400 is stored as 3, which stands for
    // 1000. The Refresh that follows in EnlargeArea takes the width from this step.
    if (enlarged && step) step->SetLong(0, ZoomStep(zoom.zoomed, zoom.base));

    // ScrollTo needs the old width, as the rectangle was drawn at that size; the exchange hands it
    // over while storing the new one.
    const POINT origin = zoom.Origin(ScrollTo(enlarged, zoom, std::exchange(zoomed_, zoom.zoomed)));
    SetZoom(static_cast<DWORD>(zoom.zoomed));
    Ask(PageRequest::SetValue, tag::XPosition, origin.x);
    Ask(PageRequest::SetValue, tag::YPosition, origin.y);
}

POINT SDKUpdateImgC::ScrollTo(const std::optional<RECT>& enlarged, const ZoomView& zoom, int zoomedBefore) {
    // At 100 percent or more the whole page is visible, and both bars go back to 1.
    const bool scrolls = zoom.Percent() < 100;
    for (const int bar : {SB_HORZ, SB_VERT}) {
        SCROLLINFO info{.fMask = SIF_PAGE, .nPage = static_cast<UINT>(zoom.Percent())};
        scrolls ? SetScrollInfo(window_, bar, &info, TRUE) : SetScrollPos(window_, bar, 1, TRUE);
    }
    EnableScrollBar(window_, SB_BOTH, scrolls ? ESB_ENABLE_BOTH : ESB_DISABLE_BOTH);
    if (scrolls && enlarged) {
        const SIZE size = GetSize();
        // Of the page's width, this view showed `zoom.base` in `zoomedBefore`. What lies before the rectangle is to the
        // nearest percent, as fine as the scroll bars are.
        const std::int64_t whole = std::int64_t{size.cx} * zoomedBefore;
        const auto forward = [&](int bar, std::int64_t distance) {
            // Adding half of `whole` rounds to the nearest percent. With a view, base and old
            // width of 400, a rectangle 100 pixels in gives 25, which moves a bar from 1 to 26.
            const std::int64_t percent = (distance * zoom.base * 100 + whole / 2) / whole;
            const std::int64_t to = GetScrollPos(window_, bar) + percent;
            SetScrollPos(window_, bar, static_cast<int>(std::min<std::int64_t>(to, lastPosition)), TRUE);
        };
        forward(SB_HORZ, enlarged->left);
        // `forward` measures against the view's width, so a height is first turned into the same
        // share of the width: 250 of 500 down becomes 200 of 400.
        forward(SB_VERT, std::int64_t{enlarged->top} * size.cx / size.cy);
    }
    return {GetScrollPos(window_, SB_HORZ), GetScrollPos(window_, SB_VERT)};
}

void SDKUpdateImgC::Scroll(int bar, int request, int thumb) {
    SCROLLINFO info{.fMask = SIF_PAGE | SIF_POS};
    GetScrollInfo(window_, bar, &info);
    // StepThrough counts from 0 and the scroll bars from 1, hence the 1 taken off here and added
    // again below.
    const ScrollStep step{
        .request = request, .thumb = thumb - 1, .page = std::max(static_cast<int>(info.nPage), 1)};
    const int position = 1 + StepThrough(info.nPos - 1, lastPosition, step);
    if (position == info.nPos) return;
    SetScrollPos(window_, bar, position, TRUE);
    UpdatePreview();
}

void SDKUpdateImgC::ScrollByWheel(int distance) {
    constexpr int notch = 120, percent = 5;  // of the page
    // Multiplied before dividing, so parts of a notch count too: a distance of 40 moves by 1, a
    // full notch of 120 by 5. Turning forward is positive and leads up the page.
    const int position = GetScrollPos(window_, SB_VERT) - distance * percent / notch;
    Scroll(SB_VERT, SB_THUMBPOSITION, std::clamp(position, 1, lastPosition));
}

void SDKUpdateImgC::Draw(POINT point) {
    if (!isDrawing_) return;
    area_ = Between(drawnFrom_, point, GetSize());
    Repaint();
}

void SDKUpdateImgC::EnlargeArea() {
    if (!area_ || isDrawing_) return;
    // The exchange empties `area_` first, so the rectangle is no longer there when the enlarged
    // page is painted.
    ApplyZoom(std::exchange(area_, std::nullopt));
    UpdatePreview();
}

void SDKUpdateImgC::UpdatePreview() {
    Refresh();
    ++Driver().previewChange;
    Driver().UpdateControls(false);
}

void SDKUpdateImgC::PressKey(int key) {
    switch (key) {
        case VK_LEFT: return Scroll(SB_HORZ, SB_PAGEUP, 0);
        case VK_RIGHT: return Scroll(SB_HORZ, SB_PAGEDOWN, 0);
        case VK_UP: return Scroll(SB_VERT, SB_PAGEUP, 0);
        case VK_DOWN: return Scroll(SB_VERT, SB_PAGEDOWN, 0);
    }
    if (key != VK_DELETE && !IsUndo(key)) return;
    area_.reset();
    // The flag is cleared before ReleaseCapture, which sends WM_CAPTURECHANGED to this window at
    // once; the handler then finds no drawing to end.
    if (std::exchange(isDrawing_, false)) ReleaseCapture();
    Repaint();
}

LRESULT SDKUpdateImgC::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_PAINT: {
            const WindowPaint dc(window_);
            DrawPage(dc);
            if (area_) FrameRect(dc, &*area_, GetStockObject(BLACK_BRUSH));
            DrawFocus(dc);
            return 0;
        }
        case WM_LBUTTONDOWN:
            SetFocus(preview_.Window());
            if (!Driver().HasCallback()) return 0;
            // An earlier rectangle stays until the first movement replaces it.
            isDrawing_ = true;
            drawnFrom_ = Unpacked(lParam);
            SetCapture(window_);
            return 0;
        case WM_MOUSEMOVE: return Draw(Unpacked(lParam)), 0;
        case WM_LBUTTONUP:
        case WM_CAPTURECHANGED:
            // Losing the capture ends the drawing just as letting go does. ReleaseCapture comes
            // back here as WM_CAPTURECHANGED, but by then the flag is false and it isn't called
            // again.
            if (std::exchange(isDrawing_, false) && message == WM_LBUTTONUP) ReleaseCapture();
            if (area_ && (Width(*area_) == 0 || Height(*area_) == 0)) area_.reset();
            return Repaint(), 0;
        case WM_RBUTTONDOWN: return EnlargeArea(), 0;
        // The distance is signed: -120 arrives as 65416 and needs the cast to become negative
        // again.
        case WM_MOUSEWHEEL: return ScrollByWheel(static_cast<std::int16_t>(HIWORD(wParam))), 0;
        case WM_HSCROLL: return Scroll(SB_HORZ, LOWORD(wParam), HIWORD(wParam)), 0;
        case WM_VSCROLL: return Scroll(SB_VERT, LOWORD(wParam), HIWORD(wParam)), 0;
        default: return PreviewImage::OnMessage(message, wParam, lParam);
    }
}

}  // namespace

std::shared_ptr<PreviewImage> MakeUpdateImage(SDKPreviewC& preview) {
    return std::make_shared<SDKUpdateImgC>(preview);
}
