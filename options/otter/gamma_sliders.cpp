/*
 * Connects bars and fields with the gamma values and black level of one side's tables. Show copies
 * from the tables into the boxes, Compute goes the other way and makes the tables anew. Receive
 * passes on window messages and computes as soon as a box has changed. Attach has to come before
 * all of these, as it gives the boxes their controls and ranges.
 */
#include "options/otter/gamma_sliders.h"

#include <cmath>

#include "options/otter/driver.h"
#include "options/otter/resource.h"
#include "options/shared/languages.h"
#include "platform/window/dialog.h"

GammaSliders::GammaSliders(GammaConfiguration::Side& side, GammaImages images, const Rows& rows)
    : side_(side), images_(images), rows_(rows) {}

GammaTable& GammaSliders::TableOf(std::size_t row) {
    // Row 0 is red, which is colour 1, hence the offset. For grey images each row leads to the
    // same table.
    return side_.tables[images_ == GammaImages::Grey ? std::size_t{GammaConfiguration::All}
                                                     : GammaConfiguration::Red + row];
}

void GammaSliders::Attach(HWND dialog) {
    dialog_ = dialog;
    // The box counts in hundredths, so 1 to 999 stands for gamma 0.01 to 9.99.
    const NumberBox::Range gamma{
        .smallest = 1, .largest = 999, .isHundredths = true, .decimalSign = Text(TEXT_DECIMAL_SIGN)[0]};
    const NumberBox::Range blackLevel{.smallest = 0, .largest = 100, .pages = 8};
    for (std::size_t i = 0; i < rowCount; ++i)
        boxes_[i].Attach(dialog, rows_[i].bar, rows_[i].field, i == BlackLevel ? blackLevel : gamma);
}

void GammaSliders::Show() {
    // Rounded, since a cast would cut: 0.29 * 100 is slightly below 29 and would show as 0.28.
    for (std::size_t i = First; i <= Blue; ++i)
        boxes_[i].Set(static_cast<LONG>(std::lround(TableOf(i).gamma * 100)));
    boxes_[BlackLevel].Set(static_cast<LONG>(TableOf(First).blackLevel));
}

void GammaSliders::Arrange(bool isFunction) {
    const bool isGrey = images_ == GammaImages::Grey, isSplit = isFunction && side_.splitColours && !isGrey;
    for (std::size_t i = 0; i < rowCount; ++i) {
        // The first row and the black level are there in each mode, though disabled unless it's a
        // function.
        const bool isThere = isSplit || i == First || i == BlackLevel;
        for (const int control : {rows_[i].label, rows_[i].bar, rows_[i].field}) {
            ShowWindow(GetDlgItem(dialog_, control), isThere ? SW_SHOW : SW_HIDE);
            if (control != rows_[i].label) EnableWindow(GetDlgItem(dialog_, control), isFunction);
        }
    }
    SetDlgItemText(dialog_, rows_[First].label,
                   Text(isGrey    ? TEXT_GREY
                        : isSplit ? TEXT_RED
                                  : TEXT_ALL)
                       .c_str());
}

void GammaSliders::TellTables() {
    constexpr DWORD sliderLines = 0x400;
    constexpr const char* lines[] = {"R %lf %lf %i", "G %lf %lf %i", "B %lf %lf %i"};
    for (std::size_t i = First; i <= Blue; ++i) {
        const GammaTable& table = TableOf(i);
        LibraryLog().Write(sliderLines, lines[i], {table.gamma, table.blackLevel, table.variant});
    }
}

bool GammaSliders::Receive(UINT message, WPARAM wParam, LPARAM lParam) {
    // Logged when the bar is let go, not for each step while it moves.
    if (message == WM_HSCROLL && LOWORD(wParam) == SB_ENDSCROLL) TellTables();
    for (NumberBox& box : boxes_) {
        if (!box.Receive(message, wParam, lParam)) continue;
        Compute();
        return true;
    }
    return false;
}

void GammaSliders::Reset() {
    // 100 hundredths are gamma 1, which with black level 0 changes nothing.
    for (std::size_t i = 0; i < rowCount; ++i) boxes_[i].Set(i == BlackLevel ? 0 : 100);
    Compute();
}

void GammaSliders::Compute() {
    constexpr LONG stretched = 4;
    const bool isSplit = side_.splitColours && images_ == GammaImages::Colour;
    // The hidden boxes follow the first, so all three tables get its value, and splitting the
    // colours later starts from there.
    if (!isSplit)
        for (const RowNumber row : {Green, Blue}) boxes_[row].Set(boxes_[First].Get());
    // Grey images have one table, which the other rows would only compute again.
    const std::size_t last = images_ == GammaImages::Grey ? First : Blue;
    for (std::size_t i = First; i <= last; ++i)
        TableOf(i).ComputeFunction(boxes_[i].Get() / 100.0, boxes_[BlackLevel].Get(), stretched);
}
