/*
 * Ties the picture of the page to the callback that answers the page requests. Open sees to a
 * callback first, asks it about the preview, and then creates the window; the destructor sends the
 * closing request before it removes a callback, and removes only one that this image installed.
 * DrawPage has the callback paint into a picture in memory and copies that to the screen, which
 * lets a drag use the same picture again.
 */
#include "kit/preview/image.h"

#include "kit/preview/preview.h"
#include "kit/preview/zoom.h"
#include "platform/window/input.h"
#include "runtime/lw1.h"

void PreviewImage::Open(const RECT& area) {
    SDKDriverBaseC& driver = Driver();
    if (!driver.HasCallback()) installedCallback_ = driver.InstallPreviewCallback();
    // A refusal doesn't stop the window: it is created all the same, and without a callback
    // DrawPage fills it with a plain colour.
    if (Ask(PageRequest::Open, 0, 0) < 0) driver.ForgetCallback();
    Create(ClassName(), 0, area);
    OnOpened();
}

PreviewImage::~PreviewImage() {
    if (window_) Ask(PageRequest::Close, 0, 0);
    if (installedCallback_) Driver().RemovePreviewCallback();
}

SDKDriverBaseC& PreviewImage::Driver() const {
    return preview_.Driver();
}

// ---- The page

LRESULT PreviewImage::Ask(PageRequest request, WORD value, LPARAM parameter) const {
    return Driver().AskCallback(PageRequestOf(request, value), parameter);
}

Rational PreviewImage::GetRatio(WORD value) const {
    // What the caller gets when the callback writes nothing.
    Rational answer{0, 0};
    Ask(PageRequest::GetValue, value, reinterpret_cast<LPARAM>(&answer));
    return answer;
}

void PreviewImage::SetZoom(DWORD shownWidth) const {
    Ask(PageRequest::SetValue, PageZoom, PackZoom(shownWidth, static_cast<DWORD>(preview_.Scale().page.cx)));
    Ask(PageRequest::SetValue, view::Quality, 4);
    Ask(PageRequest::SetValue, view::Fit, 1);
}

void PreviewImage::DrawPage(HDC dc) {
    const SIZE size = GetSize();
    const bool isCurrent = page_ && page_->Size() == size && IsDragging();
    if (!isCurrent) {
        if (!page_ || page_->Size() != size) page_.emplace(size);
        PagePaint request{.dc = *page_, .area = {0, 0, size.cx, size.cy}};
        const bool hasCallback = Driver().HasCallback();
        if (!hasCallback || Ask(PageRequest::Paint, 0, reinterpret_cast<LPARAM>(&request)) != 0) {
            FillRect(*page_, &request.area,
                     hasCallback ? GetStockObject(GRAY_BRUSH) : GetSysColorBrush(COLOR_APPWORKSPACE));
        }
    }
    BitBlt(dc, 0, 0, size.cx, size.cy, *page_, 0, 0, SRCCOPY);
}

void PreviewImage::DrawFocus(HDC dc) const {
    if (GetFocus() != preview_.Window()) return;
    const SIZE size = GetSize();
    const RECT all{0, 0, size.cx, size.cy};
    FrameRect(dc, &all, GetSysColorBrush(COLOR_HIGHLIGHT));
}

bool PreviewImage::IsUndo(int key) {
    const auto isWith = [&](int letter, int modifier) { return key == letter && GetKeyState(modifier) < 0; };
    return key == VK_ESCAPE || isWith('Z', VK_CONTROL) || isWith(VK_BACK, VK_MENU);
}

LRESULT PreviewImage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    // DrawPage covers the whole window, so erasing it first would only make it flicker.
    if (message == WM_ERASEBKGND) return TRUE;
    return PreviewPart::OnMessage(message, wParam, lParam);
}
