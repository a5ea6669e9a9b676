#include "options/shared/number_box.h"

#include <algorithm>
#include <cmath>

#include "platform/controls/controls.h"
#include "platform/system/fill_in.h"
#include "platform/system/meanwhile.h"
#include "platform/system/numbers.h"
#include "platform/window/dialog.h"

namespace {

constexpr LONG one = 100;  // in hundredths
constexpr int largestPlace = 999, middle = 500;

}  // namespace

void NumberBox::Attach(HWND dialog, int bar, int field, Range range) {
    bar_ = GetDlgItem(dialog, bar);
    field_ = GetDlgItem(dialog, field);
    range_ = range;
    if (range.smallest < 0)
        SetWindowLongPtr(field_, GWL_STYLE, GetWindowLongPtr(field_, GWL_STYLE) & ~INT_PTR{ES_NUMBER});
    SetScrollRange(bar_, SB_CTL, PlaceOf(range.smallest), PlaceOf(range.largest), TRUE);
}

void NumberBox::Set(LONG value) {
    const Meanwhile writing(isWriting_, true);
    value_ = std::clamp(value, range_.smallest, std::max(range_.smallest, range_.largest));
    SetWindowText(field_, AsText(value_).c_str());
    ShowPlace();
}

bool NumberBox::Receive(UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND control = static_cast<HWND>(lParam);
    if (message == WM_HSCROLL && control == bar_)
        return Scroll(LOWORD(wParam), static_cast<short>(HIWORD(wParam)));
    if (message != WM_COMMAND || control != field_ || isWriting_) return false;
    return HIWORD(wParam) == EN_CHANGE ? TakeText() : HIWORD(wParam) == EN_KILLFOCUS && TidyText();
}

bool NumberBox::Scroll(WORD request, int position) {
    const LONG before = value_;
    switch (request) {
        case SB_LINELEFT: Set(value_ - 1); break;
        case SB_LINERIGHT: Set(value_ + 1); break;
        case SB_PAGELEFT: Set(PageFrom(value_, -1)); break;
        case SB_PAGERIGHT: Set(PageFrom(value_, 1)); break;
        case SB_THUMBPOSITION:
        case SB_THUMBTRACK: Set(ValueAt(position)); break;
        default: break;
    }
    return value_ != before;
}

// While somebody types, the text is put right only where it's too large: behind a small number there may come more digits.
bool NumberBox::TakeText() {
    std::string text = WindowText(field_);
    std::ranges::replace(text, ',', '.');
    const double number = ReadNumber(text) * (range_.isHundredths ? one : 1);
    if (range_.isHundredths && (number < range_.smallest || number > range_.largest)) return false;
    const double inside = std::clamp<double>(number, range_.smallest, range_.largest);
    const LONG before = std::exchange(value_, static_cast<LONG>(std::lround(inside)));
    if (number > inside) {
        const Meanwhile writing(isWriting_, true);
        DWORD start = 0, end = 0;
        SendMessage(field_, EM_GETSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
        SetWindowText(field_, AsText(value_).c_str());
        SendMessage(field_, EM_SETSEL, start, end);
    }
    ShowPlace();
    return value_ != before;
}

// When the user leaves it, in place of what was left unfinished.
bool NumberBox::TidyText() {
    std::string text = WindowText(field_);
    std::ranges::replace(text, ',', '.');
    const double number = ReadNumber(text) * one;
    const bool isBad =
        range_.isHundredths && !range_.keepsLast && (number < range_.smallest || number > range_.largest);
    const LONG before = value_;
    Set(isBad ? one : value_);
    return value_ != before;
}

LONG NumberBox::PageFrom(LONG value, int direction) const {
    if (!range_.isHundredths)
        return value + direction * std::max((range_.largest - range_.smallest) / range_.pages, 1);
    const bool isBelowOne = value < one || (value == one && direction < 0);
    const LONG next = value + direction * (isBelowOne ? 10 : 100);
    return value != one && (value < one) != (next < one) ? one : next;
}

std::string NumberBox::AsText(LONG value) const {
    std::string text = range_.isHundredths ? FillIn("%.2f", {value / double{one}}) : std::to_string(value);
    std::ranges::replace(text, '.', range_.decimalSign);
    return text;
}

// --- The bar's places: hundredths have one half below 1.00 and one above ---

int NumberBox::PlaceOf(LONG value) const {
    if (!range_.isHundredths) return static_cast<int>(value);
    if (value <= one) return static_cast<int>(value * middle / one);
    return static_cast<int>(
        std::lround(middle + (value - one) * double{largestPlace - middle} / (largestPlace - one)));
}

LONG NumberBox::ValueAt(int place) const {
    if (!range_.isHundredths) return place;
    if (place <= middle) return std::max<LONG>(place * one / middle, 1);
    return static_cast<LONG>(
        std::lround(one + (place - middle) * double{largestPlace - one} / (largestPlace - middle)));
}

void NumberBox::ShowPlace() const {
    SetScrollPos(bar_, SB_CTL, PlaceOf(value_), TRUE);
}
