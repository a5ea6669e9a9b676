// How the paper comes, and how the scanner is.
#include "drivers/wendrel/settings.h"

using namespace choice;
using namespace wendrel::rules;

namespace {

// Both sides or one: what users choose where there is no flatbed.
TagLong FetchSides(SDKTagBaseC& tag, int) {
    return tag.Other("ScanType").GetLong() == scan_type::Duplex;
}
// Switching off touches ScanType only when it is Duplex. Other types already count as one side, so
// they stay what they are instead of becoming Feeder.
void StoreSides(SDKTagBaseC& tag, int, TagLong both) {
    SDKTagBaseC& type = tag.Other("ScanType");
    if (both)
        type.SetLong(0, scan_type::Duplex);
    else if (type.GetLong() == scan_type::Duplex)
        type.SetLong(0, scan_type::Feeder);
}

// ---- Control sheets: 1 they are obeyed, 2 they aren't delivered either

TagLong FetchDetection(SDKTagBaseC& tag, int) {
    // Both 1 and 2 count as detecting, so the checkbox doesn't tell whether the sheets are
    // delivered.
    return tag.Other("DetectControlSheet").GetLong() != 0;
}
// Whoever switches it on again gets what he had.
void StoreDetection(SDKTagBaseC& tag, int, TagLong detects) {
    SDKTagBaseC &detection = tag.Other("DetectControlSheet"), &skipping = tag.Other("SkipControlSheet");
    const TagLong before = detection.GetLong();
    // The new value is worked out from the old state alone, as a toggle. Without this return,
    // storing 1 while detection is on would switch it off.
    if ((before != 0) == (detects != 0)) return;
    // SkipControlSheet is fetched from DetectControlSheet, which is about to become 0, so the
    // choice between 1 and 2 has to be kept in its own cell. Switching off from 2 leaves 1 in the
    // cell, and switching on again finds it there and gives 2.
    if (before != 0) skipping.SetCellLong(0, before == 2);
    detection.SetLong(0, before != 0 ? 0 : skipping.GetCellLong() ? 2 : 1);
}
// Derived from detection and not from the cell: while detection is off this is 0, even if the cell
// remembers a 1.
TagLong FetchSkipping(SDKTagBaseC& tag, int) {
    return tag.Other("DetectControlSheet").GetLong() == 2;
}
void StoreSkipping(SDKTagBaseC& tag, int, TagLong skips) {
    SDKTagBaseC& detection = tag.Other("DetectControlSheet");
    // While detection is off the choice is dropped, because storing 1 or 2 would switch detection
    // on as well.
    if (detection.GetLong() != 0) detection.SetLong(0, skips ? 2 : 1);
}

TagLong FetchJobSeparation(SDKTagBaseC& tag, int) {
    return tag.Other("DetectJobSep").GetLong() != 0;
}
void StoreJobSeparation(SDKTagBaseC& tag, int, TagLong separates) {
    tag.Other("DetectJobSep").SetLong(0, separates != 0);
}

// Only colour comes faster.
SDKChoiceBaseC FeedingSpeeds(SDKTagBaseC& tag) {
    // With 1 as the only choice, a speed of 2, shown as Fast, isn't offered for other images
    // unless the driver is unrestricted.
    return IsColour(tag) || IsUnrestricted(tag) ? List({1, 2}) : One(1);
}

SDKChoiceBaseC StopMode(SDKTagBaseC& tag) {
    // Follows ManualFeed and leaves no choice: 1 when that is 2, the start button, otherwise 0.
    // FillFeeding derives the same from ManualFeed for the window.
    return One(Is<"ManualFeed", 2>(tag));
}

}  // namespace

// Nothing changes while the scanner goes by it.
bool wendrel::rules::CanDetectControlSheets(SDKTagBaseC& tag) {
    const SettingOwner& driver = tag.GetDriver();
    // During a scan the thread that scans still gets the true answer, while others are told no,
    // which disables both settings that use this rule as their condition. Long paper excludes
    // detection at any time.
    return (!driver.IsScanning() || driver.IsScanThread()) && Has<&Features::readsControlSheets>(tag) &&
           !IsOn<"LongPaper">(tag);
}

// Built at the first call and kept for good, so the span stays valid. Entries with viewOf, such as
// MyScanType, are other faces of the setting named there: their fetch and store functions above
// translate, and a change of meaning in one has to be made in both. A text under anyOther stands
// for the values that have none of their own.
std::span<const Setting> FeedingSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "MyScanType", .choice = List({0, 1}), .saved = false, .fetch = FetchSides, .store = StoreSides,
         .viewOf = {"ScanType"}, .texts = {{0, "Simplex"}, {1, "Duplex"}}},
        {.id = 5417, .name = "SkewStop", .choice = List({0, 1}), .enabled = Has<&Features::stopsAtSkew>},
        {.id = 5048, .name = "DetectDoubleFeed", .choice = List({0, 1}), .enabled = Not<IsOn<"LongPaper">>, .readOnly = Never},
        {.id = 5368, .name = "Sensitivity", .choice = List({0, 1, 2}, 1), .enabled = IsOn<"DetectDoubleFeed">, .readOnly = Never,
         .texts = {{0, "Low~DoubleFeedSens"}, {1, "Normal~DoubleFeedSens"}, {anyOther, "High~DoubleFeedSens"}}},
        {.id = 5422, .name = "DoubleFeedAction", .choice = List({0, 1}),
         .enabled = All<IsOn<"DetectDoubleFeed">, Has<&Features::stopsAtDoubleFeed>>, .readOnly = Never,
         .texts = {{0, "Beep~Action"}, {anyOther, "Stop Scanning~Action"}}},
        {.id = 5418, .name = "LongPaper", .choice = List({0, 1}), .readOnly = Never},
        {.id = 5084, .name = "LengthControl", .choice = List({0, 1}), .readOnly = Never},
        {.id = 1408, .name = "FeedingSpeed", .choice = FeedingSpeeds, .readOnly = Never,
         .texts = {{0, "Slow"}, {1, "Normal"}, {anyOther, "Fast"}}},
        {.name = "ManualFeed", .readOnly = Never,
         .texts = {{0, "Off"}, {1, "On"}, {2, "Start Button"}, {3, "Automatic Start"}}},
        {.name = "ManualTimeout", .readOnly = Never},
        {.id = 5297, .name = "StopMode", .choice = StopMode},
        {.id = 1703, .name = "FeederOffset", .choice = One(0)},
        {.name = "MaxTime", .choice = One(3)},

        {.name = "ScanType", .reported = false},  // a control sheet changes it for the rest of a batch only
        {.id = tag::FeedMode, .name = "DetectControlSheet", .choice = List({0, 1, 2}), .enabled = CanDetectControlSheets},
        {.name = "DetectControlSheetCheckbox", .choice = List({0, 1}), .enabled = CanDetectControlSheets, .readOnly = Never,
         .fetch = FetchDetection, .store = StoreDetection, .viewOf = {"DetectControlSheet"}},
        {.name = "SkipControlSheet", .choice = List({0, 1}), .enabled = IsOn<"DetectControlSheet">, .readOnly = Never,
         .fetch = FetchSkipping, .store = StoreSkipping, .viewOf = {"DetectControlSheet"}},
        {.name = "DetectJobSep", .choice = List({0, 1})},
        {.name = "JobSepComboBox", .choice = List({0, 1}), .enabled = Not<IsOn<"ManualFeed">>, .readOnly = Never, .saved = false,
         .fetch = FetchJobSeparation, .store = StoreJobSeparation, .viewOf = {"DetectJobSep"},
         .texts = {{0, "None"}, {1, "End Of Scanning"}}},

        // ---- What the scanner tells
        {.name = "SerialNo", .type = TypeAscii, .choice = Any(), .saved = false, .reset = KeepValue},
        {.name = "FirmVersion", .type = TypeAscii, .choice = Any(), .readOnly = Never, .saved = false, .reset = KeepValue},
        {.name = "MsgString", .type = TypeAscii, .choice = Any(), .readOnly = Never, .saved = false, .reset = KeepValue},
        {.name = "ReplaceRoller", .choice = Range(0, 100), .readOnly = Never, .saved = false, .reset = KeepValue},
        {.name = "CleanRoller", .choice = Range(0, 100), .readOnly = Never, .saved = false, .reset = KeepValue},
    };
    // clang-format on
    return settings;
}
