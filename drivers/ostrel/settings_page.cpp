// How large pages are, how they are cut out, and their resolution.
#include <algorithm>

#include "drivers/ostrel/settings.h"
#include "kit/driver/glass.h"
#include "kit/module/catch_error.h"

using namespace choice;
using namespace ostrel::rules;

namespace {

// Borders are kept in these units, while page sizes are in inches; a border has to be divided by
// this before the two are added.
constexpr int unitsPerInch = 1200;  // of the scanners
// At 1200 units to the inch this is 3/8 inch on each edge.
constexpr int mostOverscan = 450;
constexpr char wholeScanner[] = "Scanner's Maximum";

// ---- Overscan: a border around the page, in 1/1200 inch

SDKRatC WidenedBy(SDKTagBaseC& tag, std::string_view border) {
    // A border lies on both edges, so it counts twice: 120 units widen the page by 240 / 1200 =
    // 0.2 inch.
    return tag.Other(border).GetRat() * 2 / unitsPerInch;
}

// Dialogs show it as switches and widths. A width waits while its border is switched off.
template <SettingName border>
TagLong FetchSwitch(SDKTagBaseC& tag, int) {
    // There is no switch stored anywhere: a border is on when it is not 0.
    return tag.Other(border).GetRat().numerator != 0;
}
template <SettingName border, SettingName width>
void StoreSwitch(SDKTagBaseC& tag, int element, TagLong value) {
    // Nothing is touched if the switch already stands as wanted.
    if (FetchSwitch<border>(tag, element) == (value != 0)) return;
    SDKTagBaseC& waiting = tag.Other(width);
    // The width in use is saved in its own cell before the border becomes 0, because FetchWidth
    // reads the border only while it is not 0. Switching off a border of 120 leaves 120 waiting,
    // and switching it on again brings back 120.
    waiting.SetCellRat(0, waiting.FetchRat());
    tag.Other(border).SetRat(0, value ? waiting.GetCellRat() : 0);
}

template <SettingName border>
SDKRatC FetchWidth(SDKTagBaseC& tag, int element) {
    const SDKRatC width = tag.Other(border).GetRat();
    // While the border is on, its own value counts, even if it was set without the dialog. While
    // it is off, the waiting width is shown.
    return width.numerator ? width : tag.GetCellRat(element);
}
template <SettingName border>
void StoreWidth(SDKTagBaseC& tag, int element, SDKRatC width) {
    tag.SetCellRat(element, width);
    // The cell is written in any case, but with unrestricted access the border itself stays as it
    // is. Otherwise a width of 0 also switches the border off, as FetchSwitch sees it.
    if (!IsUnrestricted(tag)) tag.Other(border).SetRat(0, width);
}

TagLong FetchBothSwitches(SDKTagBaseC& tag, int) {
    // One border alone does not count as on.
    return IsOn<"OVSEnableX">(tag) && IsOn<"OVSEnableY">(tag);
}
void StoreBothSwitches(SDKTagBaseC& tag, int, TagLong value) {
    // Both go through StoreSwitch, so each direction gets back the width that was waiting for it.
    Set<"OVSEnableX">(tag, value != 0);
    Set<"OVSEnableY">(tag, value != 0);
}

constexpr LengthFormat overscanFormat{"%ld pix", "%.3f in", "%.4f cm", true};

template <SettingName resolution>
std::string OverscanText(SDKTagBaseC& tag, SDKRatC border) {
    // The border is turned into inches first; the resolution then gives the pixels. 150 units are
    // 0.125 inch, or 25 pixels at 200 dots per inch.
    return FormatLength(tag.GetDriver(), border / unitsPerInch, tag.Other(resolution).GetRat(),
                        overscanFormat);
}
template <SettingName resolution>
void SetOverscanText(SDKTagBaseC& tag, const std::string& text) {
    SDKRatC border = 0;  // what is no number is no border
    // ParseLength reports a text it can't read as an error. It is caught here, so border keeps its
    // 0 and the store below still takes place.
    CatchError([&] { border = ParseLength(tag.GetDriver(), text, tag.Other(resolution).GetRat()); });
    // Back from inches to units: 25 pixels at 200 dots per inch are 0.125 inch, or 150 units.
    tag.SetRat(0, border * unitsPerInch);
}

// ---- Page size

// As it is stored: which ways of feeding there are depends on the page size.
bool IsFedSideways(SDKTagBaseC& tag) {
    // Selects window 1 as long as this object lives. It looks unused, but without it the
    // orientations of the window that happens to be chosen would be read.
    const KeyValue front(tag.Other("Window"), 1);
    // The two differ by an odd number when the page lies sideways. The test is against 0 because
    // the difference may be negative, and -1 % 2 is -1.
    return (tag.Other("ScanOrientation").GetCellLong() - tag.Other("DataOrientation").GetCellLong()) % 2 != 0;
}

SDKChoiceBaseC PageSizes(SDKTagBaseC& tag) {
    const PageDimensions most = Driver(tag).GetLargestPage();
    const SDKAsciiChoiceItemC largest{wholeScanner, PackRatio(most.width), PackRatio(most.length)};
    // When the scanner finds the edges itself, the one size left is its maximum, and "PageSize" is
    // read-only.
    if (FindsEdges(tag)) return TextList({largest});

    const SDKChoiceBaseC sizes = StandardChoice(tag);
    const SDKRatC width = WidenedBy(tag, "XOverScanPixel"), length = WidenedBy(tag, "YOverScanPixel");
    // Without borders the feeder's list can be used as it stands. Away from the feeder the work
    // goes on even then, since the last entry has to be replaced.
    if (width == 0 && length == 0 && ScansFromFeeder(tag)) return sizes;
    // A copy, because the items belong to the standard choice and must not be changed there.
    std::vector<SDKAsciiChoiceItemC> widened = *sizes.GetTextItems();
    const bool lies = IsFedSideways(tag);
    for (SDKAsciiChoiceItemC& size : widened) {
        // An item carries its width in value and its length in flag, both packed. For a page fed
        // sideways the borders change places: with 0.2 inch across and none along, 8.5 by 11
        // becomes 8.7 by 11 upright and 8.5 by 11.2 sideways.
        size.value = PackRatio(UnpackRatio(size.value) + (lies ? length : width));
        size.flag = PackRatio(UnpackRatio(size.flag) + (lies ? width : length));
    }
    // The last entry is taken to be the scanner's maximum. It gets the real limits and no border,
    // since a border can't make the scanner larger. The list must not be empty here.
    widened.back() = largest;
    // Widening changes the sizes but not their names, so the default is found by its name again.
    return TextList(std::move(widened)).Default(sizes.GetDefaultAscii());
}

// ---- Resolution. The back has that of the front's picture of the same kind, unless the front has none

bool HasOwnResolution(SDKTagBaseC& tag) {
    // When the back is the only side scanned, there is no front to follow and it counts as having
    // its own resolution.
    const bool isBack = tag.Other("Window").GetLong() < 0 && !Is<"ScanType", scan_type::BackOnly>(tag);
    return !isBack || HasSideResolution(tag);
}

SDKRatC FrontResolution(SDKTagBaseC& tag) {
    // This has to be read before front selects another window, as it concerns the picture that
    // asks.
    const bool isLikeFirst = tag.Other("BitsPerSample").GetLong() == OfFirstPicture<"BitsPerSample">(tag);
    const KeyValue front(tag.Other("Window"), isLikeFirst ? 1 : 2);
    // Read while a front window is selected. For that window HasOwnResolution is true, so the
    // reading does not end in this fallback again.
    return tag.GetRat();
}

// ---- Area

SDKChoiceBaseC LengthUnits(SDKTagBaseC& tag) {
    // The choice is the same everywhere, but its default follows the way the user measures.
    return List({0, 1, 2}, Driver(tag).MeasuresInInches() ? UnitInches : UnitCentimetres);
}

// Scans are so many sides long, whatever pictures those give; the scanner is asked for whole sheets.
TagLong FetchPagesOnDemand(SDKTagBaseC& tag, int) {
    if (!IsOn<"ScanAhead">(tag)) return 1;
    const TagLong sides = tag.Other("ScanAheadMaxPages").GetLong();
    // An odd side needs a whole sheet: 5 sides in duplex are 3 sheets. A limit of 0 stays 0.
    return Is<"ScanType", scan_type::Duplex>(tag) ? (sides + 1) / 2 : sides;
}

// A border belongs to both pictures of a side.
void TakeWholePages(SDKTagBaseC& tag) {
    SDKTagBaseC& window = tag.Other("Window");
    // Read before the loop, which changes "Window" itself.
    const int selected = static_cast<int>(window.GetLong());
    for (const int picture : {selected, OtherPicture(selected)}) {
        // Selects the picture for one round of the loop, as TakeWholePage works on the window that
        // is chosen.
        const KeyValue chosen(window, picture);
        TakeWholePage(tag);
    }
}

bool ShowsUnits(SDKTagBaseC& tag) {
    // In the imprinter dialog the units matter only for the place of the imprint, so they are
    // hidden while nothing is printed.
    return !IsOpen<ImprinterDialog>(tag) || IsOn<"ImprinterEnable">(tag);
}
bool ShowsAreaSwitch(SDKTagBaseC& tag) {
    return tag.GetDriver().State().dialogFlags & DialogShowsRestricted;
}

}  // namespace

namespace ostrel::rules {

// One setting for dialogs is three for applications.
void StoreCropping(SDKTagBaseC& tag, int element, TagLong value) {
    const CroppingNumbers& numbers = Driver(tag).GetTables().cropping;
    const bool findsEdges = value == numbers.automatic || value == numbers.aggressive;
    // The four numbers come from the driver's tables. A value that is none of them is just kept in
    // the cell and leaves the three settings alone.
    if (findsEdges || value == numbers.fixed || value == numbers.relative) {
        // This comes before "CroppingType", which is enabled only while "DetectPageSize" is off.
        Set<"DetectPageSize">(tag, findsEdges);
        Set<"AggressiveCropping">(tag, value == numbers.aggressive);
        // Whether 1 stands for fixed or relative depends on the tables. With fixedIsOne, fixed
        // gives 1 and relative 0; without it, fixed gives 0 and relative 1. When edges are found
        // the old type is left as it was.
        if (!findsEdges) Set<"CroppingType">(tag, (value == numbers.fixed) == numbers.fixedIsOne);
    }
    tag.SetCellLong(element, value);
}

TagLong FetchCropping(SDKTagBaseC& tag, int) {
    const CroppingNumbers& numbers = Driver(tag).GetTables().cropping;
    // The inverse of StoreCropping. The cell is not read, so an application that sets the three
    // settings directly sees the right cropping here.
    if (IsOn<"DetectPageSize">(tag))
        return IsOn<"AggressiveCropping">(tag) ? numbers.aggressive : numbers.automatic;
    return IsOn<"CroppingType">(tag) == numbers.fixedIsOne ? numbers.fixed : numbers.relative;
}

bool HasSideResolution(SDKTagBaseC& tag) {
    const bool isBitonal = Is<"BitsPerSample", 1>(tag);
    // In a dialog the front's switch for this kind of picture decides: the back has its own
    // resolution if the front's is off.
    if (InDialog(tag)) return isBitonal ? !IsOn<"CameraEnableFB">(tag) : !IsOn<"CameraEnableFC">(tag);
    // Outside dialogs the front must give no more than one picture, and of the other kind: a
    // bitonal back beside a front in colour has its own resolution, beside a bitonal front it has
    // not.
    return tag.Other("WindowCountFront").GetLong() <= 1 &&
           isBitonal != (OfFirstPicture<"BitsPerSample">(tag) == 1);
}

bool FindsEdges(SDKTagBaseC& tag) {
    const CroppingNumbers& numbers = Driver(tag).GetTables().cropping;
    // "Cropping" is itself worked out by FetchCropping, so this follows "DetectPageSize" too.
    const TagLong cropping = tag.Other("Cropping").GetLong();
    return cropping == numbers.automatic || cropping == numbers.aggressive;
}

bool IsFixedArea(SDKTagBaseC& tag) {
    return tag.Other("Cropping").GetLong() == Driver(tag).GetTables().cropping.fixed;
}

SDKRatC PageLength(SDKTagBaseC& tag) {
    return GetPageDimensions(tag.GetDriver(), false).length;
}

SDKRatC LongestPage(SDKTagBaseC& tag) {
    return tag.GetDriver().GetCapabilities().length.maximum;
}

void TakeWholePage(SDKTagBaseC& tag) {
    // Resets place and size for the chosen window only. A caller that means both pictures of a
    // side has to select them in turn, as TakeWholePages does.
    for (const char* name : {"XPositionInch", "YPositionInch", "ImageWidthInch", "ImageLengthInch"})
        tag.Other(name).SetToChoice();
}

}  // namespace ostrel::rules

// The table is static, so the span stays valid. Overscan belongs to a side ("SideIndex") but the
// area to a picture ("Window"), which is why a changed border runs TakeWholePages while
// "DetectPageSize" needs just TakeWholePage. "XOverscanInch" and "YOverscanInch" hold 1/1200 inch
// like the borders, with 450 as default; only their texts are in the user's units.
std::span<const Setting> PageSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "PageSize", .choice = PageSizes, .readOnly = FindsEdges},
        {.name = "EnableArea", .keys = {"Window"}, .choice = One(1), .enabled = Not<FindsEdges>,
         .visible = ShowsAreaSwitch},

        {.name = "XResolution", .keys = {"Window"}, .fallback = FrontResolution, .enabled = HasOwnResolution,
         .store = StoreResolution<"FrontBinaryRes", "FrontColorRes">},
        {.name = "YResolution", .keys = {"Window"}},
        {.name = "FrontColorRes", .type = TypeRational, .choice = Any(100), .saved = true},
        {.name = "FrontBinaryRes", .type = TypeRational, .choice = Any(200), .saved = true},

        {.name = "Units", .choice = LengthUnits, .fallback = OwnValue, .enabled = ShowsUnits,
         .texts = {{0, "Pixels"}, {1, "Inches"}, {2, "Centimeters"}}},
        {.name = "XPositionInch", .keys = {"Window"}},
        {.name = "YPositionInch", .keys = {"Window"}},
        {.name = "ImageWidthInch", .keys = {"Window"}, .store = ::rules::StoreExtent<Horizontal>},
        {.name = "ImageLengthInch", .keys = {"Window"}, .store = ::rules::StoreExtent<Vertical>},
        {.name = "XPosition", .keys = {"Window"}},
        {.name = "YPosition", .keys = {"Window"}},
        {.name = "ImageWidth", .keys = {"Window"}},
        {.name = "ImageLength", .keys = {"Window"}},
        {.name = "PageOnDemand", .choice = Range(0, 65535), .fetch = FetchPagesOnDemand},

        {.id = 1403, .name = "DetectPageSize", .keys = {"Window"}, .choice = List({0, 1}), .afterChange = TakeWholePage},
        {.id = 5783, .name = "AggressiveCropping", .keys = {"Window"}, .choice = List({0, 1})},
        {.id = 5717, .name = "CroppingType", .keys = {"Window"}, .choice = List({0, 1}),
         .enabled = Not<IsOn<"DetectPageSize">>},
        {.name = "Cropping", .keys = {"Window"}, .choice = List({0, 1, 2, 3}), .fetch = FetchCropping,
         .store = StoreCropping},

        {.id = 5134, .name = "YOverScanPixel", .type = TypeRational, .keys = {"SideIndex"},
         .choice = Range(0, mostOverscan), .enabled = IsFixedArea, .afterChange = TakeWholePages},
        {.id = 5786, .name = "XOverScanPixel", .type = TypeRational, .keys = {"SideIndex"},
         .choice = Range(0, mostOverscan), .enabled = IsFixedArea, .afterChange = TakeWholePages},
        {.name = "OVSEnableXY", .choice = List({0, 1, 2}), .enabled = IsFixedArea, .fetch = FetchBothSwitches,
         .store = StoreBothSwitches, .viewOf = {"XOverScanPixel", "YOverScanPixel"}},
        {.name = "OVSEnableY", .choice = List({0, 1}), .enabled = IsFixedArea, .fetch = FetchSwitch<"YOverScanPixel">,
         .store = StoreSwitch<"YOverScanPixel", "YOverscanInch">, .viewOf = {"YOverScanPixel"}},
        {.name = "OVSEnableX", .choice = List({0, 1}), .enabled = IsFixedArea, .fetch = FetchSwitch<"XOverScanPixel">,
         .store = StoreSwitch<"XOverScanPixel", "XOverscanInch">, .viewOf = {"XOverScanPixel"}},
        {.name = "YOverscanInch", .type = TypeRational, .keys = {"SideIndex"},
         .choice = Range(0, mostOverscan, 1, mostOverscan), .enabled = IsOn<"OVSEnableY">, .saved = true,
         .fetch = FetchWidth<"YOverScanPixel">, .store = StoreWidth<"YOverScanPixel">,
         .text = OverscanText<"YResolution">, .setText = SetOverscanText<"YResolution">},
        {.name = "XOverscanInch", .type = TypeRational, .keys = {"SideIndex"},
         .choice = Range(0, mostOverscan, 1, mostOverscan), .enabled = IsOn<"OVSEnableX">, .saved = true,
         .fetch = FetchWidth<"XOverScanPixel">, .store = StoreWidth<"XOverScanPixel">,
         .text = OverscanText<"XResolution">, .setText = SetOverscanText<"XResolution">},
    };
    // clang-format on
    return settings;
}
