// Where paper comes from, two sheets at once, and how long the scanner waits. Also what it tells of the last page.
#include <algorithm>

#include "drivers/ostrel/settings.h"

using namespace choice;
using namespace ostrel::rules;

namespace {

// ---- Sides and sources: one setting for applications, two for dialogs

enum Sides { OneSide = 1, BothSidesOfSheet = 2, BackOnly = 3 };
// The values are indices into the table in ApplySource, whose order has to follow them.
enum Source { FromFeeder = 0, FromFlatbed = 1, FromEither = 2 };

// The same feature that makes a scanner begin with black and white decides here, together with the
// flatbed, that it begins with either source.
bool BeginsAtFlatbed(SDKTagBaseC& tag) {
    return HasFlatbed(tag) && Has<&OstrelFeatures::beginsBitonal>(tag);
}

// The default has to agree with that of Sources: Automatic goes with FromEither, Feeder with
// FromFeeder.
SDKChoiceBaseC ScanTypes(SDKTagBaseC& tag) {
    return ListOf(Can(tag).scanTypes)
        .Default(BeginsAtFlatbed(tag) ? scan_type::Automatic : scan_type::Feeder);
}

SDKChoiceBaseC SidesToChoose(SDKTagBaseC& tag) {
    // Without a back side, one side is all there is to choose.
    return HasBackSide(tag) ? List({OneSide, BackOnly, BothSidesOfSheet}) : One(OneSide);
}

void ApplySource(SDKTagBaseC& tag) {
    constexpr int scanTypes[] = {scan_type::Feeder, scan_type::Flatbed, scan_type::Automatic};
    // FromFeeder gives Feeder, FromFlatbed gives Flatbed, and FromEither gives Automatic.
    Set<"ScanType">(tag, scanTypes[tag.Other("UIPaperSource").GetLong()]);
}

// "ScanType" holds sides and source in one number, so duplex and back only leave no room for a
// source. Going back to one side brings the source from "UIPaperSource" in again.
void ApplySides(SDKTagBaseC& tag) {
    if (!FollowsUser(tag)) return;
    switch (tag.GetLong()) {
        case BothSidesOfSheet: return Set<"ScanType">(tag, scan_type::Duplex);
        case BackOnly: return Set<"ScanType">(tag, scan_type::BackOnly);
        default: ApplySource(tag);
    }
}

SDKChoiceBaseC Sources(SDKTagBaseC& tag) {
    return List({FromFeeder, FromFlatbed, FromEither}, BeginsAtFlatbed(tag) ? FromEither : FromFeeder);
}

// The counterpart of ApplySides, for a change of the source. The feeder keeps the chosen sides:
// with BothSidesOfSheet it gives Duplex. The flatbed and the automatic choice replace them,
// whatever "UIScanMode" says.
void ApplyChosenSource(SDKTagBaseC& tag) {
    if (!FollowsUser(tag)) return;
    const TagLong sides = tag.Other("UIScanMode").GetLong();
    if (tag.GetLong() != FromFeeder || sides == OneSide) return ApplySource(tag);
    Set<"ScanType">(tag, sides == BothSidesOfSheet ? scan_type::Duplex : scan_type::BackOnly);
}

SDKChoiceBaseC FlatbedLength(SDKTagBaseC& tag) {
    // Resolution belongs to a picture, so the front's first one is selected while it is read. 14
    // inches at 300 dpi give 4200.
    const KeyValue front(tag.Other("Window"), 1);
    return One((Driver(tag).GetFeatures().flatbedLength * tag.Other("XResolution").GetRat()).Whole());
}

// ---- Two sheets at once: found by their length, or by their thickness

bool CanMeasureThickness(SDKTagBaseC& tag) {
    // A scan from the flatbed has no sheets that could overlap, so the feeder has to be in use as
    // well.
    return Has<&OstrelFeatures::measuresThickness>(tag) && ScansFromFeeder(tag);
}

SDKChoiceBaseC Sensitivities(SDKTagBaseC& tag) {
    // The truth values serve as numbers: a dialog gets 1 to 3 beginning at 1, and others get 0 to
    // 3 beginning at 0, where 0 means off.
    return Range(InDialog(tag), 3, 1, InDialog(tag));
}
// One number stands for a switch and a level. A 0 turns the switch off and leaves the level alone:
// after 2 and then 0, "UltrasonicSensitivity" is still 2 when the check is switched on again.
void StoreSensitivity(SDKTagBaseC& tag, int, TagLong value) {
    Set<"DFThicknessEnable">(tag, value != 0);
    if (value) Set<"UltrasonicSensitivity">(tag, value);
}
TagLong FetchSensitivity(SDKTagBaseC& tag, int) {
    // The reverse of StoreSensitivity: 0 hides the level while the switch is off.
    return IsOn<"DFThicknessEnable">(tag) ? tag.Other("UltrasonicSensitivity").GetLong() : 0;
}

TagLong FetchLengthCheck(SDKTagBaseC& tag, int) {
    // Both ways of checking, AgainstChosen and AgainstPage, show as 1.
    return IsOn<"DFLength">(tag);
}

SDKRatC FetchShortest(SDKTagBaseC& tag, int) {
    // A page size longer than the scanner can take is cut to the longest page.
    return std::min(PageLength(tag), LongestPage(tag));
}

SDKChoiceBaseC LongestSheets(SDKTagBaseC& tag) {
    const SDKRatC shortest = std::min(PageLength(tag), LongestPage(tag)) * millimetresPerInch;
    // 279.4 mm are 11 inches, the default where the limits allow it.
    const SDKRatC longest = LongestPage(tag) * millimetresPerInch, usual(2794, 10);
    // This comes first and so wins over FindsEdges: checking against the page leaves the page's
    // length as the single choice. When pages are cut out along their edges, the longest page is
    // the single choice instead. A free choice is left for fixed areas.
    if (Is<"DFLength", AgainstPage>(tag)) return One(shortest);
    if (FindsEdges(tag)) return One(longest);
    return SheetLengths(shortest, longest, usual);
}

// Older versions have left a 0 in settings files.
void StoreLongestSheet(SDKTagBaseC& tag, int element, SDKRatC millimetres) {
    // A 0 is dropped without an error, and the length from before stays.
    if (millimetres != SDKRatC(0)) tag.SetCellRat(element, millimetres);
}

SDKRatC FetchInches(SDKTagBaseC& tag, int) {
    return MaximumInches(tag);
}
// Millimetres are what counts, and 11 inches are stored there as 279.4. The cell keeps the inches
// as well, for InchesOfPage to fall back on.
void StoreInches(SDKTagBaseC& tag, int element, SDKRatC value) {
    tag.Other("DFMaxLenMM").SetRat(0, value * millimetresPerInch);
    tag.SetCellRat(element, value);
}
SDKRatC InchesOfPage(SDKTagBaseC& tag) {
    // While the page decides, the inches follow "DFMaxLenMM"; otherwise they are those last
    // stored. The cell is read directly, as the setting's own fetch would give the millimetres'
    // value again.
    return Is<"DFLength", AgainstPage>(tag) ? MaximumInches(tag) : tag.GetCellRat();
}

// Dots are rounded because the length comes back from tenths of a millimetre: 2000 dots at 300 dpi
// are 169.33 mm, and 169.3 mm make 1999.6 dots, which should still read 2000.
constexpr LengthFormat roundedLength{usualLength.dots, usualLength.inches, usualLength.centimetres, true};
std::string MaximumText(SDKTagBaseC& tag, SDKRatC inches) {
    return FormatLength(tag.GetDriver(), inches, tag.Other("YResolution").GetRat(), roundedLength);
}

// ---- Patch sheets: what they switch

enum PatchEffect { NoPatches = 0, SameSide = 1, BothPages = 2, DetectOnly = 3 };  // of "TogglePatch"

// Splits one choice into the switch and the effect, which counts from 0 because it has no value
// for "off". BothPages, 2, sets "ControlSheet" to 2 and "TogglePatchEffect" to 1. NoPatches clears
// the switch and leaves the effect for later.
void StorePatchEffect(SDKTagBaseC& tag, int element, TagLong value) {
    constexpr int obeyed = 2;
    Set<"ControlSheet">(tag, value == NoPatches ? 0 : obeyed);
    if (value != NoPatches) Set<"TogglePatchEffect">(tag, value - 1);
    tag.SetCellLong(element, value);
}
TagLong FetchPatchEffect(SDKTagBaseC& tag, int) {
    // Put together from the two settings and not from the cell, so a change that an application
    // makes to either of them shows here. The 1 that StorePatchEffect took off is added again.
    return IsOn<"ControlSheet">(tag) ? tag.Other("TogglePatchEffect").GetLong() + 1 : TagLong{NoPatches};
}

// ---- Energy

void TellEnergySaver(SDKTagBaseC& tag) {
    // The switch and the minutes both lead here, since a change of either one alters what the
    // scanner has to be told.
    Driver(tag).SendEnergySaver();
}

}  // namespace

namespace ostrel::rules {

// Either way of finding them is enough to make the alarm and the action available.
bool FindsDoubleFeeds(SDKTagBaseC& tag) {
    return IsOn<"DFLength">(tag) || IsOn<"DFThicknessEnable">(tag);
}

// In tenths: what people type in inches has to fit, too.
SDKChoiceBaseC SheetLengths(SDKRatC shortest, SDKRatC longest, SDKRatC usual) {
    // The default is kept within the limits: a usual 279.4 becomes 200 if 200 is the longest, and
    // 297 if 297 is the shortest. Should the limits cross, the shortest wins.
    return Range(shortest, longest, SDKRatC(1, 10), std::max(shortest, std::min(usual, longest)));
}

SDKRatC MaximumInches(SDKTagBaseC& tag) {
    // Derived from the millimetres at each call, so there is no second value to keep in step.
    return tag.Other("DFMaxLenMM").GetRat() / millimetresPerInch;
}

// While lengths are checked, "DFLength" itself gives the answer: AgainstPage is 1, AgainstChosen
// is 0. While they aren't, the cell does, so the choice outlasts switching the check off.
TagLong FetchLengthSource(SDKTagBaseC& tag, int element) {
    return IsOn<"DFLength">(tag) ? Is<"DFLength", AgainstPage>(tag) : tag.GetCellLong(element);
}
void StoreLengthSource(SDKTagBaseC& tag, int element, TagLong value) {
    tag.SetCellLong(element, value);
    // This also switches the check on if it was off. StoreLengthCheck therefore writes the cell
    // directly and doesn't pass through here. With unrestricted access the cell changes alone, and
    // "DFLength" is left to the application.
    if (!IsUnrestricted(tag)) Set<"DFLength">(tag, value ? AgainstPage : AgainstChosen);
}

}  // namespace ostrel::rules

// Several rows are other faces of the same setting. "UIScanMode" and "UIPaperSource" both write
// "ScanType" after a store but have no fetch, so they don't follow when an application sets
// "ScanType" itself. Rows with .viewOf, by contrast, fetch their value from the settings named
// there. The "DFLength" group hangs together: a change of the check decides which lengths
// "DFMaxLenMM" offers, and the inches are derived from that.
std::span<const Setting> FeedingSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "ScanType", .choice = ScanTypes, .afterStore = ShowPicture,
         .texts = {{scan_type::Flatbed, "Flatbed"}, {scan_type::Duplex, "Duplex"},
                   {scan_type::BackOnly, "Simplex - Rear"}, {anyOther, "Simplex"}}},
        {.name = "UIScanMode", .choice = SidesToChoose, .fallback = OneSide, .enabled = HasBackSide,
         .afterStore = ApplySides,
         .texts = {{OneSide, "Simplex"}, {BothSidesOfSheet, "Duplex"}, {BackOnly, "Simplex - Back"},
                   {anyOther, "Unknown"}}},
        {.name = "UIPaperSource", .choice = Sources, .enabled = All<HasFlatbed, Is<"UIScanMode", OneSide>>,
         .afterStore = ApplyChosenSource,
         .texts = {{FromFeeder, "ADF"}, {FromFlatbed, "Flatbed"}, {FromEither, "ADF/Flatbed"}, {anyOther, "Unknown"}}},
        {.name = "PlatenLength", .choice = FlatbedLength, .declared = HasFlatbed},
        {.name = "CopyButtonEnabled", .choice = Any(), .enabled = Is<"ScanType", scan_type::Duplex>},

        {.name = "DFActionLabel", .choice = Any(0), .enabled = FindsDoubleFeeds, .texts = {{anyOther, "Multifeed Action"}}},
        {.name = "DFThicknessEnable", .choice = List({0, 1}), .enabled = CanMeasureThickness, .saved = true},
        {.id = 5713, .name = "UltrasonicSensitivity", .choice = Range(1, 3), .enabled = IsOn<"DFThicknessEnable">,
         .texts = {{0, "Low"}, {1, "Low"}, {2, "Medium"}, {3, "High"}, {anyOther, "Invalid Value"}}},
        {.id = 5318, .name = "OSKADFThickness", .choice = Sensitivities,
         .declared = Has<&OstrelFeatures::measuresThickness>, .enabled = Has<&OstrelFeatures::measuresThickness>,
         .fetch = FetchSensitivity, .store = StoreSensitivity, .viewOf = {"DFThicknessEnable", "UltrasonicSensitivity"}},
        {.name = "UIDFLength", .choice = List({0, 1}), .enabled = ScansFromFeeder, .fetch = FetchLengthCheck,
         .store = StoreLengthCheck<"UIDFLengthAutoSet">, .viewOf = {"DFLength"}},
        {.name = "UIDFLengthAutoSet", .choice = List({0, 1}, 1), .enabled = IsOn<"DFLength">, .saved = true,
         .fetch = FetchLengthSource, .store = StoreLengthSource},
        {.id = 5319, .name = "DFLength", .choice = List({NoCheck, AgainstChosen, AgainstPage}), .enabled = ScansFromFeeder},
        {.name = "DFMinLength", .type = TypeRational, .choice = Any(3), .fallback = LongestPage, .enabled = Not<FindsEdges>,
         .fetch = FetchShortest},
        {.id = 5045, .name = "DFMaxLenMM", .type = TypeRational, .choice = LongestSheets, .enabled = IsOn<"DFLength">,
         .store = StoreLongestSheet},
        {.name = "DFMaxLenInch", .type = TypeRational, .choice = Any(0), .fallback = InchesOfPage,
         .enabled = Is<"DFLength", AgainstChosen>, .fetch = FetchInches, .store = StoreInches, .viewOf = {"DFMaxLenMM"},
         .text = MaximumText, .setText = SetLengthText<"YResolution">},
        {.id = 5104, .name = "DFAlarm", .choice = List({0, 1}), .enabled = FindsDoubleFeeds},
        {.id = 5422, .name = "DFAction", .choice = List({0, 1}, 1), .enabled = FindsDoubleFeeds},
        {.id = 5490, .name = "DFDetectStatus", .choice = Any(0), .saved = false, .isReport = true},

        {.id = 4192, .name = "ControlSheet", .choice = List({0, 2})},
        {.id = 5781, .name = "TogglePatchEffect", .choice = List({0, 1, 2}), .enabled = IsOn<"ControlSheet">},
        {.name = "TogglePatch", .choice = List({NoPatches, SameSide, BothPages, DetectOnly}), .fetch = FetchPatchEffect,
         .store = StorePatchEffect,
         .texts = {{SameSide, "Same Side"}, {BothPages, "Both Sides"}, {DetectOnly, "Detect Only"}, {anyOther, "Off"}}},
        {.id = 1691, .name = "PatchCode", .choice = List({0, 1}), .enabled = IsOn<"ControlSheet">},
        {.id = 1692, .name = "PatchCodeType", .choice = List({0, 25}), .enabled = IsOn<"PatchCode">, .reported = false,
         .isReport = true},

        {.id = 1701, .name = "TransportTimeout", .choice = Range(1, 30), .fallback = 8, .companions = {1325}},
        {.id = 5425, .name = "EnergySaverEnable", .choice = List({0, 1}, 1), .afterChange = TellEnergySaver},
        {.id = 5426, .name = "EnergySaver", .choice = Range(5, 60, 1, 15), .enabled = IsOn<"EnergySaverEnable">,
         .afterChange = TellEnergySaver, .companions = {1333}},
        {.id = 5708, .name = "SoundFile", .type = TypeAscii, .choice = AnyText(""), .reset = KeepValue},

        // Of the last page.
        {.id = 1784, .name = "SkewDetected", .choice = Any(0)},
        {.id = 5424, .name = "DetectedSkewAngle", .choice = Any(0)},
        {.id = 1791, .name = "LastPageSide", .choice = Any(0)},
        {.id = 1764, .name = "LastPageSize", .choice = Any(0)},
        {.id = 1763, .name = "LastPageID", .choice = Any(0)},
    };
    // clang-format on
    return settings;
}
