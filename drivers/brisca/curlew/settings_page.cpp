// The page: its size as applications see it, which has the margins in it.
#include "drivers/brisca/curlew/settings.h"
#include "drivers/brisca/trace.h"

using namespace choice;
using namespace rules;

namespace {

// DetectPageSize has no value of its own: it reads as on as soon as FindsSize does, so also when
// DetectPageSizeEx is off and PageSize is "Auto-detection".
TagLong FetchFindsSize(SDKTagBaseC& tag, int) {
    return FindsSize(tag);
}

// ---- Size

int MarginDots(SDKTagBaseC& tag) {
    // MarginLength counts in millimetres, as MarginText shows, and may be negative. The dots come
    // out negative then, and what is added below becomes a subtraction.
    return Dots(tag.Other("MarginLength").GetLong(), tag.Other("XResolution").GetRat());
}

// The picture begins where the margin does: left of the page and above it. Who writes back what he has read changes nothing.
TagLong MarginBefore(SDKTagBaseC& position) {
    // The question mark takes the whole "or" before it, so either condition alone gives 0. While
    // the size is still to be found there is no chosen area that the margin could lie before.
    return Driver(position).Habits().seesPositionWithoutMargin || FindsSize(position) ? 0
                                                                                      : MarginDots(position);
}

// The whole range moves by the margin, default included, so that it fits what
// FetchPositionWithMargin returns. With a margin of 12 dots, 0 to 1000 becomes -12 to 988, and an
// application has to expect positions below zero.
template <Axis axis>
SDKChoiceBaseC PositionsWithMargin(SDKTagBaseC& tag) {
    const SDKChoiceBaseC without = StandardChoice(tag);
    const TagLong margin = MarginBefore(tag);
    return Range(without.GetLongItem(RangeMinimum) - margin, without.GetLongItem(RangeMaximum) - margin, 1,
                 without.GetDefaultLong() - margin);
}

// Fetching subtracts exactly what StorePositionWithMargin adds. Both have to go on asking
// MarginBefore, or a position that is read and written back would creep by one margin each time.
template <Axis axis>
TagLong FetchPositionWithMargin(SDKTagBaseC& tag, int element) {
    return StandardFetch(tag, element) - MarginBefore(tag);
}

template <Axis axis>
void StorePositionWithMargin(SDKTagBaseC& tag, int element, TagLong value) {
    StandardStore(tag, element, value + MarginBefore(tag));
}

template <Axis axis>
SDKChoiceBaseC DeliveredDots(SDKTagBaseC& tag) {
    if (FindsSize(tag)) return One(Driver(tag).GetDeliveredDots(axis));  // nobody knows yet: at most that
    const SDKChoiceBaseC without = StandardChoice(tag);  // it counts from the position that is told
    const int margins = 2 * MarginDots(tag);
    const auto deliverable = [&](TagLong dots) { return Driver(tag).GetMostDots(axis, dots); };
    // The margin counts twice, once for each edge. A negative margin can bring the smallest size
    // to zero or below, hence the lower bound of 1.
    const TagLong least = std::max<TagLong>(deliverable(without.GetLongItem(RangeMinimum) + margins), 1);
    // The stored maximum belongs to the stored position, while the application counts from one
    // that lies a margin earlier. With a maximum of 2400 and a margin of 12, 2400 - 12 + 24 = 2412
    // dots are asked for, or 2424 where the position is seen without its margin.
    const TagLong most = deliverable(without.GetLongItem(RangeMaximum) - MarginBefore(tag) + margins);
    // At the path's edges another width comes than was asked for.
    const TagLong now = Driver(tag).GetDeliveredDots(axis);
    // The range is stretched where needed so that the present size lies in it; otherwise an
    // application could read a value that it isn't offered. The default stays the largest size,
    // not the present one.
    return Range(std::min(least, now), std::max(most, now), 1, most);
}

template <Axis axis>
TagLong FetchDeliveredDots(SDKTagBaseC& tag, int) {
    CurlewDriverC& driver = Driver(tag);
    // Within a page, and in the copy that a scan works with, the size is what is really delivered.
    // The size of the whole page is worked out just for hosts that want it, and between pages.
    if (!driver.Habits().seesWholePage || driver.IsInPage() || driver.UsesScanCopy())
        return driver.GetDeliveredDots(axis);
    const PageDimensions page = GetPageDimensions(driver, true);
    // Deskew switches the margin settings off, so their length must not count here although it is
    // still stored.
    const int margins = IsOn<"Deskew">(tag) ? 0 : 2 * MarginDots(tag);
    // A page 11 inches long at 200 dpi gives 2200 dots, and with a margin of 12 dots at each end
    // 2224.
    const TagLong dots =
        ((axis == Horizontal ? page.width : page.length) * driver.GetResolution()).Whole() + margins;
    brisca::Log("Actual %s = %d", {tag.GetName(), dots});
    return dots;
}

template <Axis axis>
void StoreDeliveredDots(SDKTagBaseC& tag, int element, TagLong value) {
    // While the size is found by itself, a size that is told is dropped without an error, so that
    // applications that set it regardless go on.
    if (FindsSize(tag)) return;
    const HostHabits& habits = Driver(tag).Habits();
    const int margins = 2 * MarginDots(tag);
    // setsSizeWithinMargin matters only with a margin above zero. With none, or a negative one,
    // the value is treated like that of other hosts.
    const bool isWithoutMargin = habits.setsSizeWithoutMargin || (habits.setsSizeWithinMargin && margins > 0);
    const TagLong size = value - (isWithoutMargin ? 0 : margins);
    brisca::Log("%s.SetLong(%d)", {tag.GetName(), size});
    // The page size is changed before the size is stored, since the size may be beyond what the
    // present page allows.
    if (habits.setsLargerSizes && size > StandardChoice(tag).GetLongItem(RangeMaximum))
        tag.Other("PageSize").SetAscii("Scanner's Maximum");
    StandardStore(tag, element, size);

    // Of a margin that reaches over the path's edge nothing is delivered, so the page itself has to be larger.
    const TagLong missing = Driver(tag).GetMostDots(axis, value) - Driver(tag).GetDeliveredDots(axis);
    if (!isWithoutMargin && margins > 0 && missing > 0) StandardStore(tag, element, size + missing);
}

// The settings in dots have the margin in them. Dialogs show what the user types.
std::string MeasureWithoutMargin(SDKTagBaseC& tag, SDKRatC inches) {
    // A unit of zero means dots: the inches are then turned into whole dots at the driver's
    // resolution.
    if (const auto unit = static_cast<int>(tag.Other("Units").GetLong()))
        return SDKFormatMeasure(inches, unit);
    return std::to_string((inches * Driver(tag).GetResolution()).Whole());
}

// ---- Margin

SDKChoiceBaseC Margins(SDKTagBaseC& tag) {
    return Driver(tag).Habits().hasNoMargin ? One(0) : Range(-10, 10, 1, 0);
}

TagLong FetchHasMargin(SDKTagBaseC& tag, int) {
    return IsOn<"MarginLength">(tag);
}

// Switching the margin on stores nothing, as no length comes with it. Margin goes on reading as
// off until MarginLength is given one.
void StoreHasMargin(SDKTagBaseC& tag, int element, TagLong value) {
    if (!value) tag.Other("MarginLength").SetLong(element, 0);
}

// The length is kept in millimetres and converted just for show. 5 mm at 200 dpi reads as 39 dots,
// 0.20", 0.5cm or 14.173pt, so the text must not be read back as the value.
std::string MarginText(SDKTagBaseC& tag, TagLong millimetres) {
    const double inches = static_cast<double>(millimetres) / 25.4;
    switch (tag.Other("Units").GetLong()) {
        case UnitDots: return Localised("%.0f", {inches * tag.Other("XResolution").GetRat().ToDouble()});
        case UnitInches: return Localised("%4.2f\"", {inches});
        case UnitCentimetres: return Localised("%3.1fcm", {inches * 2.54});
        case UnitPoints: return Localised("%5.3fpt", {inches * 72});
        default: return std::to_string(millimetres) + "mm";
    }
}

// ---- Resolution and speed in one list

constexpr struct { int resolution, speed; } speeds[] = {{100, 0}, {200, 0}, {240, 0}, {300, 0}, {300, 1}};

// The values are rows of the table above. Colour lacks row 4, the fast one, and the default is row
// 1, 200 dpi.
SDKChoiceBaseC Speeds(SDKTagBaseC& tag) {
    return IsColour(tag) ? List({0, 1, 2, 3}, 1) : List({0, 1, 2, 3, 4}, 1);
}

TagLong FetchResolution(SDKTagBaseC& tag, int) {
    const TagLong resolution = tag.Other("XResolution").GetRat().Whole();
    // In colour a switched-on ScanningSpeed doesn't count, so that row 4, which Speeds doesn't
    // offer there, is not returned.
    const bool isFast = IsOn<"ScanningSpeed">(tag) && !IsColour(tag);
    // Speed is compared at 300 dpi alone, since the other resolutions have one row each. A
    // resolution that isn't in the table, such as 150, reads as row 1.
    for (TagLong row = 0; row < std::ssize(speeds); ++row)
        if (speeds[row].resolution == resolution && (resolution != 300 || speeds[row].speed == isFast))
            return row;
    return 1;
}

void StoreResolution(SDKTagBaseC& tag, int, TagLong value) {
    if (value < 0 || value >= std::ssize(speeds)) return;
    tag.Other("XResolution").SetRat(0, speeds[value].resolution);
    // At lower resolutions the speed is left as it was, so it counts again when 300 dpi is set
    // through XResolution.
    if (speeds[value].resolution == 300) tag.Other("ScanningSpeed").SetLong(0, speeds[value].speed);
}

void StoreXResolution(SDKTagBaseC& tag, int element, SDKRatC value) {  // leaves the chosen area alone
    // It works until the function returns, so it has to stand before the store and keep its name;
    // a nameless temporary would be gone at once.
    const WithoutOldAffects keepsArea(tag.GetDriver());
    if (value != tag.GetCellRat()) StandardStore(tag, element, value);
}

std::string ResolutionText(SDKTagBaseC&, SDKRatC value) {
    return Localised("%d dpi", {value.Whole()});
}

}  // namespace

// There are two ways to ask for it, and either is enough. Positions, sizes and the read-only
// settings below all go by this one answer, so that they can't contradict each other.
bool rules::FindsSize(SDKTagBaseC& tag) {
    return IsOn<"DetectPageSizeEx">(tag) || tag.Other("PageSize").GetAscii() == "Auto-detection";
}

// The table is built at the first call and lasts as long as the module, so the span stays valid.
// Settings in dots get their margin through choice, fetch and store together; who changes one of
// the three has to change the others.
std::span<const Setting> PageSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "PageSize", .readOnly = IsOn<"DetectPageSizeEx">},
        {.name = "XResolution", .store = StoreXResolution, .text = ResolutionText},
        {.name = "XPositionInch", .readOnly = FindsSize, .text = MeasureWithoutMargin},
        {.name = "YPositionInch", .readOnly = FindsSize, .text = MeasureWithoutMargin},
        {.name = "ImageWidthInch", .readOnly = FindsSize, .text = MeasureWithoutMargin},
        {.name = "ImageLengthInch", .readOnly = FindsSize, .text = MeasureWithoutMargin},
        {.name = "XPosition", .choice = PositionsWithMargin<Horizontal>, .fetch = FetchPositionWithMargin<Horizontal>,
         .store = StorePositionWithMargin<Horizontal>},
        {.name = "YPosition", .choice = PositionsWithMargin<Vertical>, .fetch = FetchPositionWithMargin<Vertical>,
         .store = StorePositionWithMargin<Vertical>},
        {.name = "ImageWidth", .choice = DeliveredDots<Horizontal>, .fetch = FetchDeliveredDots<Horizontal>,
         .store = StoreDeliveredDots<Horizontal>},
        {.name = "ImageLength", .choice = DeliveredDots<Vertical>, .fetch = FetchDeliveredDots<Vertical>,
         .store = StoreDeliveredDots<Vertical>},

        {.name = "ResolutionEx", .choice = Speeds, .fetch = FetchResolution, .store = StoreResolution,
         .viewOf = {"XResolution", "ScanningSpeed"},
         .texts = {{0, "100 dpi"}, {1, "200 dpi"}, {2, "240 dpi"}, {3, "300 dpi"}, {4, "300 dpi (High Speed)"}}},
        {.id = 1796, .name = "DetectPageSize", .choice = List({0, 1}), .saved = false, .fetch = FetchFindsSize,
         .store = StoreOther<"DetectPageSizeEx">, .viewOf = {"DetectPageSizeEx"}},
        {.id = 1403, .name = "DetectPageSizeEx", .choice = List({0, 1})},
        // Scans leave the chosen size as it is, so that there is nothing to be restored.
        {.id = 1795, .name = "RestorePageSize", .choice = List({0, 1}), .saved = false},

        {.id = 1408, .name = "ScanningSpeed", .choice = List({0, 1})},

        {.id = 4176, .name = "Deskew", .choice = List({0, 1}), .texts = {{0, "Disable"}, {1, "Enable"}}},
        {.id = 5316, .name = "Margin", .choice = List({0, 1}), .enabled = Not<IsOn<"Deskew">>, .saved = false,
         .fetch = FetchHasMargin, .store = StoreHasMargin, .viewOf = {"MarginLength"}},
        {.id = 5317, .name = "MarginLength", .choice = Margins, .enabled = Not<IsOn<"Deskew">>,
         .text = MarginText},
        {.id = 1821, .name = "CropDetect", .choice = List({0, 1}), .texts = {{0, "Disable"}, {1, "Enable"}}},
        {.id = 4194, .name = "CropMethod", .choice = One(0)},
    };
    // clang-format on
    return settings;
}
