#include "options/otter/preview.h"

#include <algorithm>

#include "options/otter/resource.h"
#include "options/shared/languages.h"
#include "platform/drawing/gdi.h"
#include "platform/window/input.h"

namespace {

constexpr DWORD kinds[] = {FrontColour, FrontGrey, FrontBlackAndWhite};

ParvexPreviewInfo FindSheets(const Driver& driver) {
    ParvexPreviewInfo info;
    return driver.Exchange(SD_RSOD_INFO, 0, GET_VAL, &info) ? ParvexPreviewInfo{} : info;
}

}  // namespace

PreviewWindow::PreviewWindow(const Driver& driver, ebvLog& log)
    : OptionDialog(DIALOG_PREVIEW), driver_(driver), log_(log) {
    Bind({{PREVIEW_IMAGE, &image_}, {PREVIEW_KIND, &kind_}});
}

bool PreviewWindow::IsOffered(const Driver& driver) {
    const ParvexPreviewInfo info = FindSheets(driver);
    return info.last > 0 && info.last >= info.first;
}

void PreviewWindow::Open(HWND owner, const ImageOptions& options) {
    options_ = options;
    if (Window()) {
        SetForegroundWindow(Window());
    } else if (!OptionDialog::Open(owner)) {
        return;
    }
    ShowWindow(Window(), SW_SHOW);
    Process();
}

void PreviewWindow::Follow(const ImageOptions& options) {
    if (!Window()) return;
    options_ = options;
    Process();
}

void PreviewWindow::OnOpen() {
    const ParvexPreviewInfo info = FindSheets(driver_);
    first_ = info.first;
    std::vector<std::string> images;
    for (LONG sheet = info.first; sheet <= info.last; ++sheet)
        for (const UINT side : {TEXT_PREVIEW_FRONT, TEXT_PREVIEW_BACK}) images.push_back(Text(side, {sheet}));
    SetChoices(PREVIEW_IMAGE, images);
    SetChoices(PREVIEW_KIND,
               {Text(TEXT_COLOUR_IMAGE), Text(TEXT_GREY_IMAGE), Text(TEXT_BLACK_AND_WHITE_IMAGE)});
    Arrange();
}

// The host has the options only as long as it works on the images.
void PreviewWindow::Process() {
    const std::size_t side = image_ % 2;
    ImageOptions wanted = options_, before;
    before.Exchange(driver_, GET_VAL, log_);
    wanted.images |= kinds[kind_] << (side ? backImages : 0);
    wanted.Exchange(driver_, SET_VAL, log_);
    images_ = {};
    driver_.Set(SD_RSOD_IMG_NO, first_ + image_ / 2);
    if (driver_.Exchange(SD_RSOD_PROCESS, 0, PREVIEW_OPEN, &images_) ||
        driver_.Exchange(SD_RSOD_PROCESS, 0, PREVIEW_PROCESS, &images_))
        images_ = {};

    // Tables can be set only while they are in use.
    ImageOptions tables = before;
    for (std::size_t i = 0; i < tables.sides.size(); ++i)
        for (LONG SideOptions::*use :
             {&SideOptions::usesColourGamma, &SideOptions::usesColourFilter, &SideOptions::usesKFactors,
              &SideOptions::usesGreyFilter, &SideOptions::usesGreyGamma})
            tables.sides[i].*use = wanted.sides[i].*use;
    tables.Exchange(driver_, SET_VAL, log_);
    before.Exchange(driver_, SET_VAL, log_);
    for (const int view : {PREVIEW_BEFORE, PREVIEW_AFTER}) InvalidateRect(Item(view), nullptr, FALSE);
}

void PreviewWindow::OnChange(int) {
    Process();
}

void PreviewWindow::OnClick(int control) {
    if (control == PREVIEW_BEFORE || control == PREVIEW_AFTER) Magnify(control);
}

bool PreviewWindow::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    if (message == WM_SIZE) return Arrange(), true;
    if (message == WM_GETMINMAXINFO) {
        reinterpret_cast<MINMAXINFO*>(lParam)->ptMinTrackSize = {450, 350};
        return true;
    }
    if (message != WM_DRAWITEM) return false;
    const ParvexPreview::Side& side = images_.sides[image_ % 2];
    const void* processed[] = {side.colour, side.grey, side.blackAndWhite};
    Draw(lParam, wParam == PREVIEW_BEFORE ? side.scanned : processed[kind_]);
    return true;
}

void PreviewWindow::Arrange() {
    constexpr int bar = 35, gap = 5, lineHeight = 25;
    RECT area;
    GetClientRect(Window(), &area);
    const int half = area.right / 2, top = area.bottom - bar + gap;
    const auto place = [&](int control, int x, int y, int width, int height) {
        SetWindowPos(Item(control), 0, x, y, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
        InvalidateRect(Item(control), nullptr, FALSE);
    };
    place(PREVIEW_BEFORE, 0, 0, half, area.bottom - bar);
    place(PREVIEW_AFTER, half, 0, area.right - half, area.bottom - bar);
    place(PREVIEW_IMAGE, gap, top, half - 2 * gap, lineHeight);
    place(PREVIEW_KIND, half + gap, top, half - 2 * gap, lineHeight);
}

// --- Views ---

void PreviewWindow::Draw(LPARAM drawItem, const void* bitmap) const {
    const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(drawItem);
    FillRect(item.hDC, &item.rcItem, static_cast<HBRUSH>(COLOR_BTNFACE + 1));
    if (!bitmap) return;
    const auto& info = *static_cast<const BITMAPINFO*>(bitmap);
    const BITMAPINFOHEADER& header = info.bmiHeader;
    const std::size_t colours = header.biBitCount <= 8 ? std::size_t{1} << header.biBitCount : 0;
    const BYTE* bits = static_cast<const BYTE*>(bitmap) + header.biSize + colours * sizeof(RGBQUAD);

    const int width = item.rcItem.right - item.rcItem.left, height = item.rcItem.bottom - item.rcItem.top;
    const double scale =
        std::min(1.0 * width / header.biWidth, 1.0 * height / header.biHeight) * magnification_;
    const int shownWidth = std::min(header.biWidth, static_cast<LONG>(width / scale)),
              shownHeight = std::min(header.biHeight, static_cast<LONG>(height / scale));
    const int x = std::clamp(static_cast<int>(centreX_ * header.biWidth) - shownWidth / 2, 0,
                             header.biWidth - shownWidth),
              y = std::clamp(static_cast<int>((1 - centreY_) * header.biHeight) - shownHeight / 2, 0,
                             header.biHeight - shownHeight);  // from below
    const int drawnWidth = static_cast<int>(shownWidth * scale),
              drawnHeight = static_cast<int>(shownHeight * scale);
    SetStretchBltMode(item.hDC, HALFTONE);
    StretchDIBits(item.hDC, item.rcItem.left + (width - drawnWidth) / 2,
                  item.rcItem.top + (height - drawnHeight) / 2, drawnWidth, drawnHeight, x, y, shownWidth,
                  shownHeight, bits, &info, DIB_RGB_COLORS, SRCCOPY);
}

// Around the place of the click; after the largest comes the whole page again.
void PreviewWindow::Magnify(int view) {
    constexpr int largest = 8;
    RECT area;
    GetClientRect(Item(view), &area);
    POINT point;
    GetCursorPos(&point);
    ScreenToClient(Item(view), &point);
    centreX_ = std::clamp(centreX_ + (1.0 * point.x / area.right - 0.5) / magnification_, 0.0, 1.0);
    centreY_ = std::clamp(centreY_ + (1.0 * point.y / area.bottom - 0.5) / magnification_, 0.0, 1.0);
    magnification_ = magnification_ == largest ? 1 : 2 * magnification_;
    if (magnification_ == 1) centreX_ = centreY_ = 0.5;
    for (const int each : {PREVIEW_BEFORE, PREVIEW_AFTER}) InvalidateRect(Item(each), nullptr, FALSE);
}
