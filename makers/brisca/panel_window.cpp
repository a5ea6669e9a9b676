#include "makers/brisca/panel_window.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "makers/brisca/quorlpanel_items.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/drawing/rectangles.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/painting.h"

namespace {

constexpr struct {
    int item;
    const char* text;
} texts[] = {{PANEL_BRIGHTNESS_TEXT, "Brightness:"},
             {PANEL_OWN_BACK, "Bac&k:"},
             {PANEL_CONTRAST_TEXT, "Contrast:"},
             {PANEL_PRESCAN, "Show sheets &first"},
             {PANEL_COUNT, "Only &count sheets"},
             {PANEL_START, "&Start"},
             {PANEL_STOP, "S&top"},
             {PANEL_NEW_BATCH, "&New batch"},
             {PANEL_SIDES, "&Both sides"},
             {PANEL_RESOLUTION_TEXT, "Resolution:"},
             {PANEL_IMAGE_TEXT, "Image:"},
             {PANEL_PAGE_SIZE_TEXT, "Page size:"},
             {PANEL_OTHER_SIDE, "Show the &other side"},
             {PANEL_UNDO, "Start &without changes"}};

constexpr struct {
    int item, setting;
} sliders[] = {
    {PANEL_BRIGHTNESS, 1282}, {PANEL_BACK_BRIGHTNESS, PanelBackBrightness}, {PANEL_CONTRAST, 1281}};

constexpr struct {
    int item, setting;
    LONG off, on;
} boxes[] = {{PANEL_SIDES, 1300, 3, 4}, {PANEL_OWN_BACK, PanelOwnBack, 0, 1}, {PANEL_PRESCAN, 1807, 0, 1}};

constexpr struct {
    int item, setting;
} lists[] = {
    {PANEL_IMAGE, PanelImageKind}, {PANEL_PAGE_SIZE, PanelPageSize}, {PANEL_RESOLUTION, PanelResolution}};

}  // namespace

void PanelWindow::Open(HWND window) {
    window_ = window;
    SetWindowText(window, owner.name.c_str());
    for (const auto& [item, text] : texts)
        if (Has(item)) SetDlgItemText(window, item, Translated(text).c_str());
    for (const auto& [item, setting] : sliders)
        SendDlgItemMessage(window, item, TBM_SETRANGE, FALSE, MAKELONG(1, 255));

    RECT frame, inside, controls, view;
    GetWindowRect(window, &frame);
    GetClientRect(window, &inside);
    GetClientRect(GetDlgItem(window, PANEL_CONTROLS), &controls);
    GetClientRect(GetDlgItem(window, PANEL_SHEET), &view);
    large_ = {Width(frame), Height(frame)};
    small_ = {large_.cx - Width(inside) + Width(controls), large_.cy - Height(inside) + Height(controls)};
    view_ = {Width(view), Height(view)};
    SetWindowPos(window, 0, 0, 0, small_.cx, small_.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    RestorePlace();
    Refresh();
}

void PanelWindow::Close() {
    RECT place;
    if (GetWindowRect(window_, &place)) {
        WritePlace("Left", place.left);
        WritePlace("Top", place.top);
    }
    buttons |= PanelStop;  // whoever still waits for one
    DestroyWindow(window_);
}

// ---- What it shows

void PanelWindow::Refresh() {
    const int now = state;
    const bool isWaiting = now == PanelWaiting, isReady = now == PanelReady;
    const bool counts = countsOnly && isReady;
    const char* status = isShowing   ? "This is the next sheet. Change how it looks, then press Start."
                         : isWaiting ? "Put in the next sheets, then press Start."
                         : now == PanelScanning ? "Scanning ..."
                         : counts               ? "Put in sheets, then press Start to count them."
                         : isReady              ? "Ready."
                                                : "The scanner is busy.";
    SetDlgItemText(window_, PANEL_STATUS, Translated(status).c_str());
    const std::string count = counts ? FillIn(Translated("Sheets: %d"), {sheets_})
                                     : FillIn(Translated("Pages: %d"), {pages.load()});
    SetDlgItemText(window_, PANEL_PAGES, count.c_str());
    Enable(PANEL_COUNT, isReady && !isCounting_);
    Enable(PANEL_START, isWaiting || (isReady && !isCounting_));
    Enable(PANEL_STOP, isWaiting || now == PanelScanning || isCounting_);
    Enable(PANEL_NEW_BATCH, isWaiting || now == PanelScanning);
    RefreshSettings();
    RefreshSheet();
}

void PanelWindow::RefreshSettings() const {
    for (const auto& [item, setting] : sliders) {
        if (!Has(item)) continue;
        const LONG highest = owner.Ask(PanelOffersSetting, setting),
                   value = owner.Ask(PanelReadSetting, setting);
        if (highest > 0) SendDlgItemMessage(window_, item, TBM_SETRANGE, FALSE, MAKELONG(1, highest));
        const auto middle = (SendDlgItemMessage(window_, item, TBM_GETRANGEMAX, 0, 0) + 1) / 2;
        SendDlgItemMessage(window_, item, TBM_SETPOS, TRUE, value > 0 ? value : middle);
        Enable(item, highest > 0);
    }
    for (const auto& [item, setting, off, on] : boxes) {
        if (!Has(item)) continue;
        const LONG highest = owner.Ask(PanelOffersSetting, setting);
        Enable(item, highest != 0);
        if (highest < 0) continue;  // the driver has no such setting, so it is the panel's own
        const bool isOn = owner.Ask(PanelReadSetting, setting) == on;
        SendDlgItemMessage(window_, item, BM_SETCHECK, isOn ? BST_CHECKED : BST_UNCHECKED, 0);
    }
    for (const auto& [item, setting] : lists)
        if (Has(item)) RefreshList(item, setting);
}

// What can be chosen depends on other settings.
void PanelWindow::RefreshList(int item, int setting) const {
    SendDlgItemMessage(window_, item, CB_RESETCONTENT, 0, 0);
    char text[256] = "";
    for (int place = 0; owner.Ask(PanelListItem, setting, place, text) > 0; ++place)
        SendDlgItemMessage(window_, item, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text));
    SendDlgItemMessage(window_, item, CB_SETCURSEL, static_cast<WPARAM>(owner.Ask(PanelReadSetting, setting)),
                       0);
    Enable(item, owner.Ask(PanelOffersSetting, setting) > 0);
}

void PanelWindow::RefreshSheet() {
    if (isShowing != isLarge_) ChangeSize(isShowing);
    isSeen = isLarge_;
    Enable(PANEL_OTHER_SIDE, isLarge_ && sides > 1);
    Enable(PANEL_UNDO, isLarge_);
    const std::lock_guard alone(lock_);
    if (next_.empty()) return;
    GdiObject picture(CreateBitmap(view_.cx, view_.cy, 1, 32, next_.data()));
    SendDlgItemMessage(window_, PANEL_SHEET, STM_SETIMAGE, IMAGE_BITMAP, HGDIOBJ{picture});
    shown_ = std::move(picture);
    next_.clear();
}

// It stays on the screen.
void PanelWindow::ChangeSize(bool isLarge) {
    isLarge_ = isLarge;
    if (isLarge) owner.Ask(PanelRecordSettings);
    const SIZE size = isLarge ? large_ : small_;
    RECT place;
    GetWindowRect(window_, &place);
    const LONG left = std::clamp<LONG>(GetSystemMetrics(SM_CXSCREEN) - size.cx, 0, place.left);
    const LONG top = std::clamp<LONG>(GetSystemMetrics(SM_CYSCREEN) - size.cy, 0, place.top);
    SetWindowPos(window_, 0, left, top, size.cx, size.cy, SWP_NOZORDER | SWP_NOACTIVATE);
    SendDlgItemMessage(window_, PANEL_OTHER_SIDE, BM_SETCHECK, BST_UNCHECKED, 0);
}

namespace {

// The rows of a packed bitmap, from the top.
class BitmapRows {
  public:
    explicit BitmapRows(const BITMAPINFO* page)
        : header_(page->bmiHeader),
          colours_(page->bmiColors),
          rows_(reinterpret_cast<const BYTE*>(page) + sizeof(header_) +
                (header_.biBitCount <= 8 ? sizeof(RGBQUAD) << header_.biBitCount : 0)) {}

    RGBQUAD At(int x, int y) const {
        const std::size_t rowBytes =
            (static_cast<std::size_t>(header_.biWidth) * header_.biBitCount + 31) / 32 * 4;
        const BYTE* row = rows_ + static_cast<std::size_t>(header_.biHeight - 1 - y) * rowBytes;
        switch (header_.biBitCount) {
            case 1: return colours_[row[x / 8] >> (7 - x % 8) & 1];
            case 8: return colours_[row[x]];
            default: return {row[3 * x], row[3 * x + 1], row[3 * x + 2], 0};
        }
    }
    // The mean of these dots, as the screen takes it.
    std::uint32_t Mean(int left, int top, int right, int bottom) const {
        std::uint32_t blue = 0, green = 0, red = 0;
        for (int y = top; y < bottom; ++y) {
            for (int x = left; x < right; ++x) {
                const RGBQUAD dot = At(x, y);
                blue += dot.rgbBlue;
                green += dot.rgbGreen;
                red += dot.rgbRed;
            }
        }
        const auto count = static_cast<std::uint32_t>((right - left) * (bottom - top));
        return blue / count | green / count << 8 | red / count << 16;
    }

  private:
    const BITMAPINFOHEADER& header_;
    const RGBQUAD* const colours_;
    const BYTE* const rows_;
};

}  // namespace

// Reduced at once: pages are much larger than the window.
void PanelWindow::TakePicture(const BITMAPINFO* page) {
    const int pageWidth = page->bmiHeader.biWidth, pageHeight = page->bmiHeader.biHeight;
    if (pageWidth < 1 || pageHeight < 1) return;
    const double scale =
        std::min(static_cast<double>(view_.cx) / pageWidth, static_cast<double>(view_.cy) / pageHeight);
    const int width = std::max(static_cast<int>(pageWidth * scale), 1);
    const int height = std::max(static_cast<int>(pageHeight * scale), 1);
    const COLORREF ground = GetSysColor(COLOR_APPWORKSPACE);
    std::vector<std::uint32_t> dots(
        static_cast<std::size_t>(view_.cx) * static_cast<std::size_t>(view_.cy),
        GetBValue(ground) | std::uint32_t{GetGValue(ground)} << 8 | std::uint32_t{GetRValue(ground)} << 16);
    const BitmapRows rows(page);
    const auto from = [](int at, int size, int pageSize) {
        return static_cast<int>(std::int64_t{at} * pageSize / size);
    };
    for (int y = 0; y < height; ++y) {
        const int top = from(y, height, pageHeight),
                  bottom = std::max(from(y + 1, height, pageHeight), top + 1);
        std::uint32_t* row = &dots[static_cast<std::size_t>(((view_.cy - height) / 2 + y) * view_.cx +
                                                            (view_.cx - width) / 2)];
        for (int x = 0; x < width; ++x) {
            const int left = from(x, width, pageWidth);
            row[x] = rows.Mean(left, top, std::max(from(x + 1, width, pageWidth), left + 1), bottom);
        }
    }
    const std::lock_guard alone(lock_);
    next_ = std::move(dots);
}

// ---- What the operator does

void PanelWindow::OnItem(int item, int news) {
    for (const auto& [box, setting, off, on] : boxes) {
        if (item != box) continue;
        if (item == PANEL_PRESCAN) showsFirst = IsChecked(item);
        return Write(setting, IsChecked(item) ? on : off);
    }
    for (const auto& [list, setting] : lists) {
        const LRESULT chosen = item == list ? SendDlgItemMessage(window_, item, CB_GETCURSEL, 0, 0) : -1;
        if (chosen >= 0 && news == CBN_SELCHANGE) return Write(setting, static_cast<LONG>(chosen));
    }
    switch (item) {
        case PANEL_COUNT: countsOnly = IsChecked(item); return Refresh();
        case PANEL_START:
            if (state != PanelReady) return static_cast<void>(buttons |= PanelStart);
            if (!countsOnly) return static_cast<void>(owner.Ask(PanelStartScan));
            sheets_ = 0;
            return Count(true);
        case PANEL_STOP: isCounting_ ? Count(false) : static_cast<void>(buttons |= PanelStop); return;
        case PANEL_NEW_BATCH: buttons |= PanelNewBatch; return;
        case PANEL_UNDO:
            if (!isShowing) return;
            owner.Ask(PanelRestoreSettings, 1);
            buttons |= PanelUndo;
            return;
        case PANEL_OTHER_SIDE:
            side = IsChecked(item);
            isOutdated = true;
            return;
    }
}

// Control alone starts what waits for the operator, and Shift alone stops it. With another key they belong to that one.
void PanelWindow::OnKey(UINT message, WPARAM key) {
    constexpr int noneOfThem = -1;
    const int button = key == VK_CONTROL ? PanelStart : key == VK_SHIFT ? PanelStop : 0;
    const bool hasAlt = message == WM_SYSKEYDOWN && button;  // which was there before
    if (message == WM_KEYDOWN || message == WM_SYSKEYDOWN)
        loneKey_ = hasAlt || (loneKey_ && loneKey_ != button) ? noneOfThem : button;
    const bool isUp = message == WM_KEYUP || message == WM_SYSKEYUP;
    if (isUp && button && std::exchange(loneKey_, 0) == button && state == PanelWaiting) buttons |= button;
}

void PanelWindow::OnSlider(HWND slider) {
    const auto* moved = std::ranges::find(sliders, GetDlgCtrlID(slider), [](auto& row) { return row.item; });
    if (moved != std::end(sliders))
        Write(moved->setting, static_cast<LONG>(SendMessage(slider, TBM_GETPOS, 0, 0)));
}

void PanelWindow::Write(int setting, LONG value) {
    owner.Ask(PanelWriteSetting, setting, value);
    isOutdated = true;
}

// Sheet by sheet, so that the operator can stop it.
void PanelWindow::Count(bool goesOn) {
    constexpr UINT_PTR timer = 1;
    constexpr UINT breath = 10;  // milliseconds
    isCounting_ = goesOn;
    goesOn ? static_cast<void>(SetTimer(window_, timer, breath, nullptr))
           : static_cast<void>(KillTimer(window_, timer));
    Refresh();
}

void PanelWindow::CountSheet() {
    if (!isCounting_) return;
    const bool isThere = owner.Ask(PanelCountSheet) > 0;
    sheets_ += isThere;
    Count(isThere);
}

// Nobody could answer a scan that waits, once the panel is out of sight.
void PanelWindow::OnCloseButton() {
    if (isCounting_) Count(false);
    countsOnly = false;
    SendDlgItemMessage(window_, PANEL_COUNT, BM_SETCHECK, BST_UNCHECKED, 0);
    if (state != PanelReady) buttons |= PanelStop;
    ShowWindow(window_, SW_HIDE);
}

// ---- Its controls and its place

std::string PanelWindow::Translated(const char* english) const {
    char text[256] = "";
    std::strncpy(text, english, sizeof(text) - 1);
    owner.Ask(PanelTranslate, 0, 0, text);
    return text;
}

bool PanelWindow::Has(int item) const {
    return GetDlgItem(window_, item) != 0;
}

void PanelWindow::Enable(int item, bool enable) const {
    EnableWindow(GetDlgItem(window_, item), enable);
}

bool PanelWindow::IsChecked(int item) const {
    return SendDlgItemMessage(window_, item, BM_GETCHECK, 0, 0) == BST_CHECKED;
}

void PanelWindow::RestorePlace() const {
    constexpr int none = -1;
    const auto read = [&](const char* key) {
        return static_cast<int>(GetPrivateProfileInt("Panel", key, none, settings_.c_str()));
    };
    if (const int left = read("Left"), top = read("Top"); left != none && top != none)
        SetWindowPos(window_, 0, left, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void PanelWindow::WritePlace(const char* key, LONG value) const {
    WritePrivateProfileString("Panel", key, std::to_string(std::max(value, LONG{0})).c_str(),
                              settings_.c_str());
}
