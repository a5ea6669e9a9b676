// Sides, and how paper and pages come.
#include "drivers/brisca/curlew/settings.h"
#include "drivers/brisca/trace.h"
#include "kit/module/module.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"

using namespace choice;
using namespace rules;

// While the panel waits for the operator, these can still be changed.
constexpr std::string_view changedWhileWaiting[] = {"Brightness", "BrightnessManual", "Contrast",
                                                    "ContrastManual"};

// The panel knows drivers by their base class. The cast isn't checked, so this may be handed on
// for Curlew drivers alone.
static bool CountSheet(SDKDriverBaseC& driver) {
    return static_cast<CurlewDriverC&>(driver).CountSheet();
}

const brisca::PanelKind curlewPanel{"paneldll.dll", "~paneldll.ini", changedWhileWaiting, CountSheet};

static bool HasPanel() {
    // This is looked up once. A panel that is installed later is noticed when the module is loaded
    // anew, and until then the choices below stay the same.
    static const bool isInstalled = curlewPanel.IsInstalled() || Wyvern::IsInstalled();
    return isInstalled;
}

namespace {

// ---- Sides

enum Sides : TagLong { Simplex, Duplex, WithoutBlank };

bool SpeaksTwain(SDKTagBaseC& tag) {  // the application
    return Driver(tag).Habits().speaksTwain;
}

// TWAIN programs only if the user says so: TwainBatchSep=1 in setscan.ini.
bool HearsOfJobs(SDKTagBaseC& tag) {
    // Other programs hear of them without the setting being read. For TWAIN programs, any text but
    // "0" counts as yes.
    return !SpeaksTwain(tag) || ReadDriverSetting("TwainBatchSep", "0") != "0";
}

// A TWAIN program that takes single pages decides about the sides itself, so ScanType and ScanSide
// are disabled for it.
bool ChoosesSides(SDKTagBaseC& tag) {
    return !SpeaksTwain(tag) || !IsOn<"TwainScanMode">(tag);
}

bool KeepsSides(SDKTagBaseC& tag) {  // until the last page has been read; others, until it has been scanned
    CurlewDriverC& driver = Driver(tag);
    // Pages that were read ahead still have to pass the blank check under the sides they were
    // scanned with. Once none are waiting, the sides can be changed again.
    return driver.Habits().keepsSides && driver.LeavesOutBlanks() && driver.Scan().PagesAhead() > 0;
}

SDKChoiceBaseC ScanTypes(SDKTagBaseC& tag) {
    return StandardChoice(tag).Default(scan_type::Feeder);
}

// Of a scan that brings one page, an application may have all a moment before it is over.
bool IsOverInAMoment(CurlewDriverC& driver) {
    constexpr DWORD moment = 50;  // milliseconds
    // The loop looks every millisecond or so and gives up early when the scan reads ahead or is
    // within a page, for then it won't be over in a moment.
    const Deadline patience(moment);
    while (driver.IsScanning() && !driver.ScansAhead() && !driver.IsInPage() && !patience.Passed()) Sleep(1);
    // The state decides, not the clock, so a scan that ends just as the time runs out still counts
    // as over.
    return !driver.IsScanning();
}

// The copy of a scan takes each value without question. Otherwise a value passes three gates:
// sides that are to be kept, a scan under way, and the short wait for its end.
void StoreScanType(SDKTagBaseC& tag, int element, TagLong value) {
    const bool isScans = tag.GetDriver().UsesScanCopy(), isOther = value != tag.GetCellLong(element);
    if (!isScans && KeepsSides(tag)) return;
    // The order matters, since the last condition may wait up to 50 ms. It is reached only in a
    // scan, for hosts that may not change sides there, and with a value that differs from the
    // stored one.
    if (!isScans && tag.GetDriver().IsScanning() && !Driver(tag).Habits().changesSidesInScan &&
        !(isOther && IsOverInAMoment(Driver(tag)))) {
        // The value is refused, but the preference is forgotten all the same, since the
        // application did ask for something else.
        if (isOther) brisca::ForgetPreference(tag);
        return brisca::Log("Skip ScanType.SetLong because of m_bInScanPages");
    }
    StandardStore(tag, element, value);
    // Only reached when the value was stored, so the driver doesn't note sides that were refused.
    if (!isScans) Driver(tag).NoteSides(value);
}

// This is what the device gets. With ScanType at the front side and BlankSkip on, the scanner
// reads both sides while the setting itself still reads as front.
TagLong ScannedSides(SDKTagBaseC& tag, int element) {  // both, where blank ones aren't wanted
    return IsOn<"BlankSkip">(tag) ? scan_type::Duplex : tag.GetLong(element);
}

// Duplex goes first: with both sides chosen and BlankSkip on, this reads Duplex, not WithoutBlank.
TagLong FetchSides(SDKTagBaseC& tag, int) {
    if (Is<"ScanType", scan_type::Duplex>(tag)) return Duplex;
    return IsOn<"BlankSkip">(tag) ? WithoutBlank : Simplex;
}

// Both settings are written each time, so nothing is left of an earlier choice. Duplex clears
// BlankSkip, WithoutBlank sets it with the feeder's front side, and Simplex clears it, which
// FetchSides then reads back as the same three values.
void StoreSides(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("ScanType").SetLong(0, value == Duplex ? scan_type::Duplex : scan_type::Feeder);
    tag.Other("BlankSkip").SetLong(0, value == WithoutBlank);
}

// Who asks for single pages wants each of them.
void ChangedSinglePages(SDKTagBaseC& tag) {
    Changed(tag);
    if (tag.GetLong()) tag.Other("BlankSkip").SetLong(0, 0);
}

// What is switched off for a while still reads as it was chosen.
SDKRatC LastChosen(SDKTagBaseC& tag) {
    // It reads the cell itself, because this function is what a disabled setting falls back on.
    return tag.GetCellLong(0);
}
template <SettingName other>
SDKRatC LastChosenOf(SDKTagBaseC& tag) {
    return LastChosen(tag.Other(other));
}

// The value counts tenths of a percent: 20 is shown as 2.0 %.
std::string TenthsOfPercent(SDKTagBaseC&, TagLong value) {
    return Localised("%4.1f %%", {static_cast<double>(value) / 10});
}

// BlankSkipSlice counts thousandths of the page, KT4XBlankSkipSlice is a fraction of it. 20 of
// 1000 is 1/50 and 200 is 1/5, which are the default and the upper end in both rows of the table,
// so the two have to be changed together.
constexpr int wholePage = 1000;

SDKRatC FetchBlankShare(SDKTagBaseC& tag, int element) {
    return {tag.Other("BlankSkipSlice").GetLong(element), wholePage};
}
SDKRatC LastBlankShare(SDKTagBaseC& tag) {
    return FetchBlankShare(tag, 0);
}
// The way back: 1/50 of 1000 is 20. Shares finer than a thousandth are lost, which the step of
// 1/1000 in the table allows for.
void StoreBlankShare(SDKTagBaseC& tag, int element, SDKRatC value) {
    tag.Other("BlankSkipSlice").SetLong(element, (value * wholePage).Whole());
}

// ---- Feeding

SDKChoiceBaseC ManualFeeds(SDKTagBaseC&) {
    // Feeding by panel is offered only where there is a panel that could start it.
    return HasPanel() ? List({0, 1, feedByPanel, 3}) : List({0, 1, 3});
}
SDKChoiceBaseC NewFiles(SDKTagBaseC&) {
    return HasPanel() ? List({0, 1, 2}) : List({0, 1});
}

// Changed comes first, so the setting is logged and the panel told before the scanner is spoken
// to. In the copy of a scan neither happens, for the feeder must not be touched then.
void ChangedFeeding(SDKTagBaseC& tag) {
    Changed(tag);
    if (!tag.GetDriver().UsesScanCopy()) Driver(tag).PrepareFeeder();
}

std::string SecondsText(SDKTagBaseC&, TagLong value) {
    return Localised("%d sec", {value});
}

enum Fetching : TagLong { AsAsked, Ahead, SinglePages };

SDKChoiceBaseC AheadOrNot(SDKTagBaseC& tag) {
    return Driver(tag).Habits().scansNothingAhead ? One(0) : StandardChoice(tag);
}
SDKChoiceBaseC SinglePagesOrNot(SDKTagBaseC& tag) {
    return Driver(tag).Habits().hasNoSinglePages ? One(0) : StandardChoice(tag);
}
// The list has to agree with AheadOrNot and SinglePagesOrNot, since StoreFetching writes into the
// settings that those two restrict.
SDKChoiceBaseC Fetchings(SDKTagBaseC& tag) {
    const HostHabits& habits = Driver(tag).Habits();
    if (habits.hasNoSinglePages) return habits.scansNothingAhead ? One(AsAsked) : List({AsAsked, Ahead});
    return habits.scansNothingAhead ? List({AsAsked, SinglePages}) : List({AsAsked, Ahead, SinglePages});
}
// These hosts read 0, but the number stays stored as it was chosen.
TagLong FetchPagesAhead(SDKTagBaseC& tag, int element) {
    return Driver(tag).Habits().countsNoPagesAhead ? 0 : StandardFetch(tag, element);
}

// Single pages win if both settings are on, as they can be when an application sets them one by
// one.
TagLong FetchFetching(SDKTagBaseC& tag, int) {
    if (IsOn<"TwainScanMode">(tag)) return SinglePages;
    return IsOn<"ScanAhead">(tag) ? Ahead : AsAsked;
}
// Each choice writes both settings, so at most one of them is on afterwards, and AsAsked clears
// both.
void StoreFetching(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("ScanAhead").SetLong(0, value == Ahead);
    tag.Other("TwainScanMode").SetLong(0, value == SinglePages);
}

TagLong FetchEmptyTime(SDKTagBaseC& tag, int element) {  // for which an empty feeder isn't looked at again
    if (!Driver(tag).Habits().asksAgainAtOnce) return StandardFetch(tag, element);
    return Driver(tag).GetEmptyTime();
}

// It runs after PatchcodeEnable has been stored. A kind of separator that was chosen before is
// kept; only a 0 is replaced, by the driver's own setting or else by 2.
void DetectSeparators(SDKTagBaseC& tag) {  // otherwise nothing comes of their codes
    SDKTagBaseC& separators = tag.Other("DetectJobSep");
    if (tag.GetLong() && !separators.GetLong()) separators.SetLong(0, ReadDriverNumber("DetectJobSep", 2));
}

// Without their codes nobody looks for them; what was chosen counts again with those.
SDKChoiceBaseC Separators(SDKTagBaseC& tag) {
    // The single choice is the value in the cell, so that the restriction doesn't change what is
    // stored.
    return IsUnrestricted(tag) || IsOn<"PatchcodeEnable">(tag) ? List({0, 1, 2}) : One(tag.GetCellLong());
}

// The counter can be set to a new start, but not below zero: -5 is stored as 0.
void StoreCount(SDKTagBaseC& tag, int element, TagLong value) {
    tag.SetCellLong(element, std::max<TagLong>(value, 0));
}

}  // namespace

void rules::Changed(SDKTagBaseC& tag) {
    // The copy of a scan gets its values from the driver, not from the user. Logging them,
    // forgetting preferences or telling the panel would report changes that nobody made.
    if (tag.GetDriver().UsesScanCopy()) return;
    // The value has to be read by the type of its setting. Rational ones are logged as whole
    // numbers, so 1/50 would appear as 0.
    if (tag.GetType() == TypeAscii)
        brisca::Log("%s.SetAscii(\"%s\")", {tag.GetName(), tag.GetAscii()});
    else if (tag.GetType() == TypeRational)
        brisca::Log("%s.SetRational(%d, 1)", {tag.GetName(), tag.GetRat().Whole()});
    else
        brisca::Log("%s.SetLong(%d)", {tag.GetName(), tag.GetLong()});
    brisca::ForgetPreference(tag);
    Driver(tag).Panel().TellSetting(tag.GetId());
}

// Entries with viewOf hold nothing themselves. They go through fetch and store to the settings
// named there, so a change of ScanType or BlankSkip shows in ScanSide at once, and such a pair of
// functions has to undo each other.
std::span<const Setting> ScanSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "ScannerID", .choice = AnyText("")},
        {.name = "ScanType", .choice = ScanTypes, .fallback = 3, .enabled = ChoosesSides, .device = ScannedSides, .store = StoreScanType,
         .texts = {{0, "Automatic"}, {3, "Front"}, {4, "Both sides"}}},
        {.name = "TwainScanMode", .choice = SinglePagesOrNot, .afterChange = ChangedSinglePages},
        {.name = "ManualFeed", .choice = ManualFeeds, .afterChange = ChangedFeeding,
         .texts = {{0, "Standard"}, {1, "Manual"}, {2, "Panel"}, {3, "Auto"}}},
        {.name = "ManualTimeout", .enabled = Is<"ManualFeed", 1, 3>},
        {.name = "NopageTimeout", .fetch = FetchEmptyTime},
        {.name = "ScanAhead", .choice = AheadOrNot, .saved = true},
        {.name = "ScanAheadPages", .fetch = FetchPagesAhead},

        {.id = 5632, .name = "DisableTimer", .choice = Any(0), .saved = false},
        {.id = 32767, .name = "WiaHandle", .choice = Any(0), .saved = false},  // an application's own

        {.name = "TwainScanModeEx", .choice = Fetchings, .fetch = FetchFetching, .store = StoreFetching,
         .viewOf = {"ScanAhead", "TwainScanMode"},
         .texts = {{0, "Standard"}, {1, "Scan Ahead"}, {2, "Scan Single Page"}}},

        {.name = "ScanSide", .choice = List({0, 1, 2}), .enabled = ChoosesSides, .readOnly = KeepsSides, .fetch = FetchSides, .store = StoreSides,
         .viewOf = {"ScanType", "BlankSkip"}, .texts = {{0, "Simplex"}, {1, "Duplex"}, {2, "Skip blank page"}}},
        {.id = 1793, .name = "BlankSkip", .choice = List({0, 1})},
        {.id = 1794, .name = "BlankSkipSlice", .choice = Range(0, 200, 1, 20), .fallback = LastChosen,
         .enabled = IsOn<"BlankSkip">, .text = TenthsOfPercent},
        SameAs<"BlankSkipSlice">({.name = "BlankSkipSliceEx", .choice = Range(0, 200, 1, 20), .fallback = LastChosenOf<"BlankSkipSlice">,
         .enabled = All<IsOn<"BlankSkip">, Is<"ScanType", 3>>, .text = TenthsOfPercent}),
        SameAs<"BlankSkip">({.id = 5440, .name = "KT4XBlankSkip", .choice = List({0, 1}), .saved = false}),
        {.id = 5441, .name = "KT4XBlankSkipSlice", .type = TypeRational, .choice = Range(0, {1, 5}, {1, 1000}, {1, 50}),
         .fallback = LastBlankShare, .enabled = IsOn<"BlankSkip">, .saved = false, .fetch = FetchBlankShare, .store = StoreBlankShare,
         .viewOf = {"BlankSkipSlice"}},
        {.id = 5336, .name = "AutoNewFile", .choice = NewFiles, .enabled = All<IsOn<"ManualFeed">, HearsOfJobs>,
         .texts = {{0, "None"}, {1, "Auto"}, {2, "Panel"}}},
        SameAs<"AutoNewFile">({.id = 1803, .name = "KT4XAutoNewFile", .enabled = IsEnabledAs<"AutoNewFile">,
         .saved = false}),
        {.id = 1792, .name = "AutoStartDelay", .choice = Range(0, 60), .fallback = LastChosen, .enabled = Is<"ManualFeed", 3>,
         .text = SecondsText},
        {.id = 5314, .name = "PatchcodeEnable", .choice = List({0, 1}), .enabled = HearsOfJobs, .afterStore = DetectSeparators,
         .texts = {{0, "Disable"}, {1, "Enable"}}},
        {.name = "DetectJobSep", .choice = Separators, .reported = false},  // comes back as it was saved: behind the former
        SameAs<"JobSepDetected">({.id = 1874, .name = "TwainJobSepDetected", .choice = List({0, 1}),
         .enabled = All<SpeaksTwain, HearsOfJobs>, .saved = false}),
        {.id = 1829, .name = "ScannedPageCount", .choice = Range(0, INT32_MAX), .saved = false, .store = StoreCount},
        {.id = 1830, .name = "FeedCount", .choice = Range(0, INT32_MAX), .saved = false, .store = StoreCount},

        {.id = 1813, .name = "PatchOrientation", .choice = List({1, 2, 3, 4}), .fallback = 1,
         .enabled = IsOn<"PatchcodeEnable">,
         .texts = {{1, "Portrait (0)"}, {2, "Landscape (90)"}, {3, "180 degrees"}, {4, "270 degrees"}}},
        {.id = 1814, .name = "DetectPatchType", .choice = Any(0x3F), .fallback = 0x3F,
         .enabled = IsOn<"PatchcodeEnable">},
        {.name = "KeepsPatchSheets", .choice = List({2, 1}), .enabled = IsOn<"PatchcodeEnable">,
         .fetch = FetchOther<"DetectJobSep">, .store = StoreOther<"DetectJobSep">, .viewOf = {"DetectJobSep"},
         .texts = {{0, "No"}, {1, "As pages"}, {2, "No"}}},
    };
    // clang-format on
    return settings;
}
