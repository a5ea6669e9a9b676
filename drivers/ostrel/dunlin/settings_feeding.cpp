// Sides, hoppers, double feeds, waiting times, calibration, the imprinter.
#include <algorithm>

#include "drivers/ostrel/dunlin/settings.h"
#include "kit/module/text.h"

using namespace choice;
using namespace dunlin;
using namespace ostrel::rules;

namespace {

// ---- Sides

constexpr int scanTypes[] = {scan_type::Feeder, scan_type::BackOnly, scan_type::Duplex};  // by "UIScanType"

// The numbers are places in scanTypes: 0 is the front, 1 the back, 2 both. A scanner without a
// back side is left with 0.
SDKChoiceBaseC Sides(SDKTagBaseC& tag) {
    return HasBackSide(tag) ? List({0, 1, 2}) : One(0);
}
// The value is an index into scanTypes, so what Sides offers and the array have to change
// together. The choice is kept in "ScanType"; where IsUnrestricted holds, that one is left as it
// is.
void StoreSides(SDKTagBaseC& tag, int, TagLong value) {
    if (!IsUnrestricted(tag)) Set<"ScanType">(tag, scanTypes[value]);
}
// The way back from StoreSides: BackOnly is found at place 1 and gives 1. A type that isn't in the
// array shows as 0, "Simplex".
TagLong FetchSides(SDKTagBaseC& tag, int) {
    const auto* type = std::ranges::find(scanTypes, tag.Other("ScanType").GetLong());
    return type == std::end(scanTypes) ? 0 : type - scanTypes;
}

// ---- The hopper goes down to take a whole stack, or stays up for a few sheets ("Normal")

SDKChoiceBaseC HopperSizes(SDKTagBaseC& tag) {
    SDKChoiceBaseC sizes;
    // 0 stands for "Normal". Applications get it only where IsUnrestricted holds; otherwise, with
    // small hoppers, they see 100, 250 and 500.
    if (InDialog(tag) || IsUnrestricted(tag)) sizes.Add(0);
    if (Has<&OstrelFeatures::hasSmallHoppers>(tag))
        for (const int sheets : {100, 250}) sizes.Add(sheets);
    sizes.Add(500);
    return sizes.Default(500);
}
// In dialogs "Normal" is one of its sizes, for applications a setting of its own.
TagLong FetchHopperSize(SDKTagBaseC& tag, int) {
    return InDialog(tag) && IsOn<"ManualFeed">(tag) ? 0 : tag.GetCellLong();
}
void StoreHopperSize(SDKTagBaseC& tag, int element, TagLong sheets) {
    // 0 is never written to the cell, so the last size survives "Normal": after 250 and then 0 the
    // cell still has 250, which shows again as soon as "ManualFeed" is off.
    if (sheets != 0) tag.SetCellLong(element, sheets);
    if (FollowsUser(tag)) Set<"ManualFeed">(tag, sheets == 0);
}
// In a dialog the list has to stay enabled while "ManualFeed" is on, or nobody could leave
// "Normal" through it.
bool TakesStack(SDKTagBaseC& tag) {
    return InDialog(tag) || !IsOn<"ManualFeed">(tag);
}
// Both "ManualFeed" and "MaxPages" name this as their afterChange, since either one changes how
// the hopper should stand.
void TellHopper(SDKTagBaseC& tag) {
    Driver(tag).SendHopper();
}

// ---- Double feeds: three sensors look through the paper, and one stays on

enum Sensor { Right = 1, Middle = 2, Left = 4 };
// Each sensor is one bit, so a set is a number from 1 to 7, and 7 is all three.
constexpr int allSensors = Left | Middle | Right;

// The range begins at 1 because 0 would be a set without a sensor. Scanners that can't choose have
// 7 alone.
SDKChoiceBaseC SensorSets(SDKTagBaseC& tag) {
    return Has<&OstrelFeatures::choosesSensors>(tag) ? Range(1, allSensors, 1, allSensors) : One(allSensors);
}
SDKChoiceBaseC SensorSwitch(SDKTagBaseC& tag) {
    return Has<&OstrelFeatures::choosesSensors>(tag) ? List({0, 1}, 1) : One(1);
}
template <Sensor sensor>
TagLong FetchSensor(SDKTagBaseC& tag, int) {
    return (tag.Other("UltrasonicSensor").GetLong() & sensor) != 0;
}
template <Sensor sensor>
void StoreSensor(SDKTagBaseC& tag, int, TagLong value) {
    // The set without this sensor. From 6, Middle and Left, switching Middle off leaves 4, which
    // is stored. Switching Left off as well would leave 0, so nothing is stored and Left stays on.
    const TagLong others = tag.Other("UltrasonicSensor").GetLong() & ~TagLong{sensor};
    if (value || others) Set<"UltrasonicSensor">(tag, value ? others | sensor : others);
}

// OnDoubleFeed in scan.cpp goes by these numbers: 0 only tells, 1 ends the job, and any other
// value records a fault that doesn't end it. So 3 needs no case of its own there.
SDKChoiceBaseC DoubleFeedActions(SDKTagBaseC& tag) {
    return Has<&OstrelFeatures::stopsFeederAlone>(tag) ? List({0, 1, 3}, 1) : List({0, 1}, 1);
}

// ---- Waiting times: a number for applications, 0 for ever; a switch and a time for users

template <SettingName enabled, SettingName time>
TagLong FetchTimeout(SDKTagBaseC& tag, int) {
    // The switch decides first: when it is off the answer is 0, whatever time is still stored.
    return IsOn<enabled>(tag) ? tag.Other(time).GetLong() : 0;
}
template <SettingName enabled, SettingName time, int shortest>
void StoreTimeout(SDKTagBaseC& tag, int, TagLong value) {
    // 0 only turns the switch off and keeps the time, which is back when the switch is turned on.
    // Other values are raised to the shortest time: with 5 as the shortest, 3 is stored and read
    // back as 5.
    Set<enabled>(tag, value != 0);
    if (value) Set<time>(tag, std::max<TagLong>(value, shortest));
}
SDKChoiceBaseC TransportTimeouts(SDKTagBaseC& tag) {
    // Applications need 0 for "for ever". They may also ask for 1 to 4, which StoreTimeout raises
    // to 5; a dialog begins at 5 at once.
    return Range(InDialog(tag) ? 5 : 0, 300, 1, 15);
}

// ---- Calibration

SDKChoiceBaseC Calibrations(SDKTagBaseC& tag) {
    // Mode 1, "Image Chain", drops out with a white background, just where "ColorCalibrate" is
    // disabled too.
    return hasWhiteBackground(tag) ? List({0, 2}) : List({0, 1, 2});
}
std::string FetchCalibrationPrompt(SDKTagBaseC& tag) {
    constexpr int notChosen = 517, calibrationSheet = 518, letterSheet = 519, a4Sheet = 520;
    switch (tag.Other("CalMode").GetLong()) {
        case 1: return LocalisedText(calibrationSheet);
        // This mode takes a plain sheet, and the user's country for paper decides which size the
        // text names.
        case 2: return LocalisedText(UsesLetter(Driver(tag).UserCountry("LC_PAPER")) ? letterSheet : a4Sheet);
        default: return LocalisedText(notChosen);
    }
}

// A page comes with the number of the next one.
void StorePageNumber(SDKTagBaseC& tag, int element, TagLong next) {
    // SendWindowTags puts the number plus one, so this brings back the sheet's own: sheet 42
    // arrives as 43 and is stored as 42.
    tag.SetCellLong(element, next - 1);
}

// ---- The imprinter: applications number the four ways that letters can lie

template <int bit>
TagLong FetchOrientationBit(SDKTagBaseC& tag, int) {
    // Less one, the orientations 1 to 4 are two bits: bit 0 is Landscape, bit 1 is Up. So 3
    // becomes 2, which is Portrait and Up. The max keeps a stored 0 from becoming -1, in which
    // both bits would be set.
    return std::max<TagLong>(tag.Other("ImprinterOrientation").GetLong() - 1, 0) >> bit & 1;
}
template <int bit>
void StoreOrientationBit(SDKTagBaseC& tag, int, TagLong value) {
    // 2 >> bit is the mask of the other bit: 2 for bit 0, 1 for bit 1. To turn orientation 2
    // (Landscape, Down) to Up, 2 - 1 = 1 keeps its bit 0, 1 << 1 adds 2, and 3 + 1 gives
    // orientation 4.
    const TagLong other = (tag.Other("ImprinterOrientation").GetLong() - 1) & (2 >> bit);
    Set<"ImprinterOrientation">(tag, (other | value << bit) + 1);
}

}  // namespace

// Rows with viewOf hold no value of their own: their fetch and store go to the settings named
// there, as the sensor switches do with "UltrasonicSensor". The numbers of the actions are not
// shared between settings: "End Job" is 1 for "DFAction", 2 for "FoldedCornerDetectAction" and 0
// for "TransportTimeoutResponse". scan.cpp compares each with its own number, so a change here has
// to be made there too. The array is static because the span returned points into it.
std::span<const Setting> DunlinFeedingSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "ScanType", .text = StandardText},
        {.name = "UIScanType", .choice = Sides, .enabled = HasBackSide, .fetch = FetchSides, .store = StoreSides,
         .texts = {{1, "Simplex - Back"}, {2, "Duplex"}, {anyOther, "Simplex"}}},
        {.name = "ManualFeed", .choice = List({0, 1}), .declared = Always, .afterChange = TellHopper,
         .texts = {{0, "500 Sheets"}, {1, "Normal"}, {anyOther, "Invalid value"}}},
        {.name = "MaxPages", .choice = HopperSizes, .enabled = TakesStack, .saved = true, .fetch = FetchHopperSize,
         .store = StoreHopperSize, .afterChange = TellHopper,
         .texts = {{0, "Normal"}, {100, "100 Sheets"}, {250, "250 Sheets"}, {500, "500 Sheets"},
                   {anyOther, "Invalid value"}}},

        {.name = "TogglePatchEffect", .keys = {"ControlSheet"}, .enabled = Always},
        {.name = "TogglePatch"},
        {.id = 5715, .name = "TogglePatchTone", .choice = List({0, 1}), .enabled = IsOn<"TogglePatch">},
        {.name = "PatchCodeBell", .choice = List({0, 1}), .enabled = IsOn<"PatchCode">},

        {.name = "DFAlarmEnable", .choice = Any(0)},
        {.name = "UltrasonicSensor", .choice = SensorSets, .enabled = IsOn<"DFThicknessEnable">, .saved = true},
        {.name = "UltrasonicSensorLeft", .choice = SensorSwitch, .enabled = IsOn<"DFThicknessEnable">,
         .fetch = FetchSensor<Left>, .store = StoreSensor<Left>, .viewOf = {"UltrasonicSensor"}},
        {.name = "UltrasonicSensorMiddle", .choice = SensorSwitch, .enabled = IsOn<"DFThicknessEnable">,
         .fetch = FetchSensor<Middle>, .store = StoreSensor<Middle>, .viewOf = {"UltrasonicSensor"}},
        {.name = "UltrasonicSensorRight", .choice = SensorSwitch, .enabled = IsOn<"DFThicknessEnable">,
         .fetch = FetchSensor<Right>, .store = StoreSensor<Right>, .viewOf = {"UltrasonicSensor"}},
        {.name = "DFLengthAutoSet", .choice = List({0, 1}, 1), .enabled = IsOn<"DFLength">,
         .saved = true, .fetch = FetchLengthSource, .store = StoreLengthSource},
        {.name = "UIDFLength", .store = StoreLengthCheck<"DFLengthAutoSet">},
        {.name = "DFAlarm", .choice = Range(0, 3, 1, 2), .enabled = Always,
         .texts = {{0, "Off"}, {1, "Low"}, {2, "Medium"}, {3, "High"}}},
        {.name = "DFAction", .choice = DoubleFeedActions,
         .texts = {{0, "Detect Only"}, {1, "End Job"}, {3, "Stop Feeder and Transport"}}},

        {.id = 1701, .name = "OSKAADFTimeout", .choice = TransportTimeouts,
         .fetch = FetchTimeout<"TransportTimeoutEnable", "TransportTimeout">,
         .store = StoreTimeout<"TransportTimeoutEnable", "TransportTimeout", 5>,
         .viewOf = {"TransportTimeoutEnable", "TransportTimeout"}},
        {.id = privateId, .name = "TransportTimeout", .choice = Range(1, 300, 1, 15), .fallback = 0,
         .enabled = IsOn<"TransportTimeoutEnable">, .saved = true},
        {.name = "TransportTimeoutEnable", .choice = List({0, 1}, 1), .saved = true},
        {.id = 5714, .name = "TransportTimeoutResponse", .choice = List({0, 1}), .enabled = IsOn<"TransportTimeoutEnable">,
         .texts = {{0, "End Job"}, {1, "Stop Feeder and Transport"}, {anyOther, "Invalid Value"}}},
        {.id = 1790, .name = "TransportStartStop", .choice = List({0, 1}, 1)},
        {.name = "LampTimeoutEnable", .choice = List({0, 1}, 1), .saved = true},
        {.name = "LampTimeout", .choice = Range(1, 30, 1, 10), .enabled = IsOn<"LampTimeoutEnable">, .saved = true},
        {.id = 1400, .name = "OSKALampTimeout", .choice = Range(0, 30, 1, 10),
         .fetch = FetchTimeout<"LampTimeoutEnable", "LampTimeout">,
         .store = StoreTimeout<"LampTimeoutEnable", "LampTimeout", 0>, .viewOf = {"LampTimeoutEnable", "LampTimeout"}},

        {.name = "ImprinterOrientation", .choice = List({1, 2, 3, 4}, 2)},
        {.name = "ImprinterFontOrien", .choice = Range(1, 8)},
        {.name = "UIImprinterOrientation", .choice = List({0, 1}, 1), .enabled = IsOn<"ImprinterEnable">,
         .fetch = FetchOrientationBit<0>, .store = StoreOrientationBit<0>, .viewOf = {"ImprinterOrientation"},
         .texts = {{0, "Portrait"}, {1, "Landscape"}}},
        {.name = "UIImprinterDirection", .choice = List({0, 1}), .enabled = IsOn<"ImprinterEnable">,
         .fetch = FetchOrientationBit<1>, .store = StoreOrientationBit<1>, .viewOf = {"ImprinterOrientation"},
         .texts = {{0, "Down"}, {1, "Up"}}},
        {.id = 5086, .name = "LastPageEndorser", .type = TypeAscii, .choice = AnyText("")},
        {.name = "LastPageID", .saved = false, .isReport = true, .store = StorePageNumber},
        {.id = 5777, .name = "SupportsCounterTags", .choice = List({0, 1, 2}, 1)},

        {.name = "ColorCalibrate", .choice = One(1), .enabled = Not<hasWhiteBackground>},
        {.name = "UDDSCalibrate", .choice = One(1)},
        {.name = "CalMode", .choice = Calibrations, .saved = false,
         .texts = {{0, "<<Select mode>>"}, {1, "Image Chain"}, {2, "UDDS"}}},
        {.name = "CalModeMsg", .type = TypeAscii, .choice = AnyText(""),
         .fallback = "Calibration mode has not been selected.", .enabled = IsOn<"CalMode">,
         .fetch = FetchCalibrationPrompt},

        {.name = "EasyStacking", .choice = List({0, 1}), .saved = true},
        {.id = 5787, .name = "FoldedCornerDetect", .choice = List({0, 1}),
         .enabled = Has<&OstrelFeatures::findsFoldedCorners>},
        {.id = 5788, .name = "FoldedCornerDetectAction", .choice = List({1, 2}), .enabled = IsOn<"FoldedCornerDetect">,
         .texts = {{1, "Stop Feeder and Transport"}, {2, "End Job"}, {anyOther, "Off"}}},
        {.id = 5789, .name = "FoldedCornerSensitivity", .choice = Range(1, 100, 1, 2),
         .enabled = IsOn<"FoldedCornerDetect">},
    };
    // clang-format on
    return settings;
}
