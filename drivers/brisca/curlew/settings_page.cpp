// The page: its size as applications see it, which has the margins in it.
#include <cstdio>

#include "drivers/brisca/curlew/settings.h"
#include "drivers/brisca/trace.h"

using namespace choice;

namespace rules {

bool FindsSize(SDKTagBaseC& tag) {
    return IsOn<"DetectPageSizeEx">(tag) || tag.Other("PageSize").GetAscii() == "Auto-detection";
}
TagLong FetchFindsSize(SDKTagBaseC& tag, int) {
    return FindsSize(tag);
}

// ---- Size

static int MarginDots(SDKTagBaseC& tag) {
    return Dots(tag.Other("MarginLength").GetLong(), tag.Other("XResolution").GetRat());
}

// The picture begins where the margin does: left of the page and above it. Who writes back what he has read changes nothing.
static TagLong MarginBefore(SDKTagBaseC& position) {
    return Driver(position).Habits().seesPositionWithoutMargin || FindsSize(position) ? 0
                                                                                      : MarginDots(position);
}

template <Axis axis>
SDKChoiceBaseC PositionsWithMargin(SDKTagBaseC& tag) {
    const SDKChoiceBaseC without = StandardChoice(tag);
    const TagLong margin = MarginBefore(tag);
    return Range(without.GetLongItem(RangeMinimum) - margin, without.GetLongItem(RangeMaximum) - margin, 1,
                 without.GetDefaultLong() - margin);
}
template SDKChoiceBaseC PositionsWithMargin<Horizontal>(SDKTagBaseC&);
template SDKChoiceBaseC PositionsWithMargin<Vertical>(SDKTagBaseC&);

template <Axis axis>
TagLong FetchPositionWithMargin(SDKTagBaseC& tag, int element) {
    return StandardFetch(tag, element) - MarginBefore(tag);
}
template TagLong FetchPositionWithMargin<Horizontal>(SDKTagBaseC&, int);
template TagLong FetchPositionWithMargin<Vertical>(SDKTagBaseC&, int);

template <Axis axis>
void StorePositionWithMargin(SDKTagBaseC& tag, int element, TagLong value) {
    StandardStore(tag, element, value + MarginBefore(tag));
}
template void StorePositionWithMargin<Horizontal>(SDKTagBaseC&, int, TagLong);
template void StorePositionWithMargin<Vertical>(SDKTagBaseC&, int, TagLong);

template <Axis axis>
SDKChoiceBaseC DeliveredDots(SDKTagBaseC& tag) {
    if (FindsSize(tag)) return One(Driver(tag).GetDeliveredDots(axis));  // nobody knows yet: at most that
    const SDKChoiceBaseC without = StandardChoice(tag);  // it counts from the position that is told
    const int margins = 2 * MarginDots(tag);
    const TagLong least = std::max<TagLong>(without.GetLongItem(RangeMinimum) + margins, 1);
    const TagLong most = std::min<TagLong>(without.GetLongItem(RangeMaximum) - MarginBefore(tag) + margins,
                                           Driver(tag).GetMostDots(axis));
    return Range(least, most, 1, most);
}
template SDKChoiceBaseC DeliveredDots<Horizontal>(SDKTagBaseC&);
template SDKChoiceBaseC DeliveredDots<Vertical>(SDKTagBaseC&);

template <Axis axis>
TagLong FetchDeliveredDots(SDKTagBaseC& tag, int) {
    CurlewDriverC& driver = Driver(tag);
    if (!driver.Habits().seesWholePage || driver.IsInPage() || driver.UsesScanCopy())
        return driver.GetDeliveredDots(axis);
    const PageDimensions page = GetPageDimensions(driver, true);
    const int margins = IsOn<"Deskew">(tag) ? 0 : 2 * MarginDots(tag);
    const TagLong dots =
        ((axis == Horizontal ? page.width : page.length) * driver.GetResolution()).Whole() + margins;
    brisca::Log("Actual %s = %d", {tag.GetName(), dots});
    return dots;
}
template TagLong FetchDeliveredDots<Horizontal>(SDKTagBaseC&, int);
template TagLong FetchDeliveredDots<Vertical>(SDKTagBaseC&, int);

template <Axis axis>
void StoreDeliveredDots(SDKTagBaseC& tag, int element, TagLong value) {
    if (FindsSize(tag)) return;
    const HostHabits& habits = Driver(tag).Habits();
    const int margins = 2 * MarginDots(tag);
    const bool isWithoutMargin = habits.setsSizeWithoutMargin || (habits.setsSizeWithinMargin && margins > 0);
    const TagLong size = value - (isWithoutMargin ? 0 : margins);
    brisca::Log("%s.SetLong(%d)", {tag.GetName(), size});
    if (habits.setsLargerSizes && size > StandardChoice(tag).GetLongItem(RangeMaximum))
        tag.Other("PageSize").SetAscii("Scanner's Maximum");
    StandardStore(tag, element, size);
}
template void StoreDeliveredDots<Horizontal>(SDKTagBaseC&, int, TagLong);
template void StoreDeliveredDots<Vertical>(SDKTagBaseC&, int, TagLong);

// ---- Margin

SDKChoiceBaseC Margins(SDKTagBaseC& tag) {
    return Driver(tag).Habits().hasNoMargin ? One(0) : Range(-10, 10, 1, 0);
}

TagLong FetchHasMargin(SDKTagBaseC& tag, int) {
    return IsOn<"MarginLength">(tag);
}

void StoreHasMargin(SDKTagBaseC& tag, int element, TagLong value) {
    if (!value) tag.Other("MarginLength").SetLong(element, 0);
}

std::string MarginText(SDKTagBaseC& tag, TagLong millimetres) {
    const double inches = static_cast<double>(millimetres) / 25.4;
    const auto show = [](const char* format, double value) {
        char text[32];
        std::snprintf(text, sizeof(text), format, value);
        return std::string(text);
    };
    switch (tag.Other("Units").GetLong()) {
        case UnitDots: return show("%.0f", inches * tag.Other("XResolution").GetRat().ToDouble());
        case UnitInches: return show("%4.2f\"", inches);
        case UnitCentimetres: return show("%3.1fcm", inches * 2.54);
        case UnitPoints: return show("%5.3fpt", inches * 72);
        default: return std::to_string(millimetres) + "mm";
    }
}

// ---- Resolution and speed in one list

namespace {
constexpr struct { int resolution, speed; } speeds[] = {{100, 0}, {200, 0}, {240, 0}, {300, 0}, {300, 1}};
}  // namespace

SDKChoiceBaseC Speeds(SDKTagBaseC& tag) {
    return IsColour(tag) ? List({0, 1, 2, 3}, 1) : List({0, 1, 2, 3, 4}, 1);
}

TagLong FetchResolution(SDKTagBaseC& tag, int) {
    const TagLong resolution = tag.Other("XResolution").GetRat().Whole();
    const bool isFast = IsOn<"ScanningSpeed">(tag) && !IsColour(tag);
    for (TagLong row = 0; row < std::ssize(speeds); ++row)
        if (speeds[row].resolution == resolution && (resolution != 300 || speeds[row].speed == isFast))
            return row;
    return 1;
}

void StoreResolution(SDKTagBaseC& tag, int, TagLong value) {
    if (value < 0 || value >= std::ssize(speeds)) return;
    tag.Other("XResolution").SetRat(0, speeds[value].resolution);
    if (speeds[value].resolution == 300) tag.Other("ScanningSpeed").SetLong(0, speeds[value].speed);
}

void StoreXResolution(SDKTagBaseC& tag, int element, SDKRatC value) {
    const WithoutOldAffects keepsArea(tag.GetDriver());
    if (value != tag.GetRat()) StandardStore(tag, element, value);
}

std::string ResolutionText(SDKTagBaseC&, SDKRatC value) {
    return Localised("%d dpi", {value.Whole()});
}

}  // namespace rules
