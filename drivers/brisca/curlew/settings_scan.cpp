// Sides, and how paper and pages come.
#include <cstdio>

#include "drivers/brisca/curlew/settings.h"
#include "drivers/brisca/trace.h"
#include "kit/module/module.h"

// While the panel waits for the operator, these can still be changed.
constexpr std::string_view changedWhileWaiting[] = {"Brightness", "BrightnessManual", "Contrast",
                                                    "ContrastManual"};

static bool CountSheet(SDKDriverBaseC& driver) {
    return static_cast<CurlewDriverC&>(driver).CountSheet();
}

const brisca::PanelKind curlewPanel{"paneldll.dll", "~paneldll.ini", changedWhileWaiting, CountSheet};

static bool HasPanel() {
    static const bool isInstalled = curlewPanel.IsInstalled() || Wyvern::IsInstalled();
    return isInstalled;
}

namespace rules {

void Changed(SDKTagBaseC& tag) {
    if (tag.GetDriver().UsesScanCopy()) return;
    if (tag.GetType() == TypeAscii)
        brisca::Log("%s.SetAscii(\"%s\")", {tag.GetName(), tag.GetAscii()});
    else if (tag.GetType() == TypeRational)
        brisca::Log("%s.SetRational(%d, 1)", {tag.GetName(), tag.GetRat().Whole()});
    else
        brisca::Log("%s.SetLong(%d)", {tag.GetName(), tag.GetLong()});
    brisca::ForgetPreference(tag);
    Driver(tag).Panel().TellSetting(tag.GetId());
}

// ---- Sides

enum Sides : TagLong { Simplex, Duplex, WithoutBlank };

bool SpeaksTwain(SDKTagBaseC& tag) {
    return Driver(tag).Habits().speaksTwain;
}

bool HearsOfJobs(SDKTagBaseC& tag) {
    return !SpeaksTwain(tag) || ReadDriverSetting("TwainBatchSep", "0") != "0";
}

bool ChoosesSides(SDKTagBaseC& tag) {
    return !SpeaksTwain(tag) || !IsOn<"TwainScanMode">(tag);
}

bool KeepsSides(SDKTagBaseC& tag) {
    CurlewDriverC& driver = Driver(tag);
    return driver.Habits().keepsSides && driver.LeavesOutBlanks() && driver.Scan().PagesAhead() > 0;
}

SDKChoiceBaseC ScanTypes(SDKTagBaseC& tag) {
    return StandardChoice(tag).Default(scan_type::Feeder);
}

void StoreScanType(SDKTagBaseC& tag, int element, TagLong value) {
    const bool isScans = tag.GetDriver().UsesScanCopy();
    if (!isScans && KeepsSides(tag)) return;
    StandardStore(tag, element, value);
    if (!isScans) Driver(tag).NoteSides(value);
}

TagLong ScannedSides(SDKTagBaseC& tag, int element) {
    return IsOn<"BlankSkip">(tag) ? scan_type::Duplex : tag.GetLong(element);
}

TagLong FetchSides(SDKTagBaseC& tag, int) {
    if (Is<"ScanType", scan_type::Duplex>(tag)) return Duplex;
    return IsOn<"BlankSkip">(tag) ? WithoutBlank : Simplex;
}

void StoreSides(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("ScanType").SetLong(0, value == Duplex ? scan_type::Duplex : scan_type::Feeder);
    tag.Other("BlankSkip").SetLong(0, value == WithoutBlank);
}

// Who asks for single pages wants each of them.
void ChangedSinglePages(SDKTagBaseC& tag) {
    Changed(tag);
    if (tag.GetLong()) tag.Other("BlankSkip").SetLong(0, 0);
}

SDKRatC LastChosen(SDKTagBaseC& tag) {
    return tag.GetCellLong(0);
}

std::string TenthsOfPercent(SDKTagBaseC&, TagLong value) {
    char text[16];
    std::snprintf(text, sizeof(text), "%4.1f %%", static_cast<double>(value) / 10);
    return text;
}

constexpr int wholePage = 1000;

SDKRatC FetchBlankShare(SDKTagBaseC& tag, int element) {
    return {tag.Other("BlankSkipSlice").GetLong(element), wholePage};
}
SDKRatC LastBlankShare(SDKTagBaseC& tag) {
    return FetchBlankShare(tag, 0);
}
void StoreBlankShare(SDKTagBaseC& tag, int element, SDKRatC value) {
    tag.Other("BlankSkipSlice").SetLong(element, (value * wholePage).Whole());
}

// ---- Feeding

SDKChoiceBaseC ManualFeeds(SDKTagBaseC&) {
    return HasPanel() ? choice::List({0, 1, feedByPanel, 3}) : choice::List({0, 1, 3});
}
SDKChoiceBaseC NewFiles(SDKTagBaseC&) {
    return HasPanel() ? choice::List({0, 1, 2}) : choice::List({0, 1});
}

void ChangedFeeding(SDKTagBaseC& tag) {
    Changed(tag);
    if (!tag.GetDriver().UsesScanCopy()) Driver(tag).PrepareFeeder();
}

bool FeedsByHand(SDKTagBaseC& tag) {
    return IsOn<"ManualFeed">(tag);
}

std::string SecondsText(SDKTagBaseC&, TagLong value) {
    return Localised("%d sec", {value});
}

enum Fetching : TagLong { AsAsked, Ahead, SinglePages };

SDKChoiceBaseC AheadOrNot(SDKTagBaseC& tag) {
    return Driver(tag).Habits().scansNothingAhead ? choice::One(0) : StandardChoice(tag);
}
SDKChoiceBaseC SinglePagesOrNot(SDKTagBaseC& tag) {
    return Driver(tag).Habits().hasNoSinglePages ? choice::One(0) : StandardChoice(tag);
}
SDKChoiceBaseC Fetchings(SDKTagBaseC& tag) {
    const HostHabits& habits = Driver(tag).Habits();
    if (habits.hasNoSinglePages)
        return habits.scansNothingAhead ? choice::One(AsAsked) : choice::List({AsAsked, Ahead});
    return habits.scansNothingAhead ? choice::List({AsAsked, SinglePages})
                                    : choice::List({AsAsked, Ahead, SinglePages});
}
TagLong FetchPagesAhead(SDKTagBaseC& tag, int element) {
    return Driver(tag).Habits().countsNoPagesAhead ? 0 : StandardFetch(tag, element);
}

TagLong FetchFetching(SDKTagBaseC& tag, int) {
    if (IsOn<"TwainScanMode">(tag)) return SinglePages;
    return IsOn<"ScanAhead">(tag) ? Ahead : AsAsked;
}
void StoreFetching(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("ScanAhead").SetLong(0, value == Ahead);
    tag.Other("TwainScanMode").SetLong(0, value == SinglePages);
}

TagLong FetchEmptyTime(SDKTagBaseC& tag, int element) {
    if (!Driver(tag).Habits().asksAgainAtOnce) return StandardFetch(tag, element);
    return Driver(tag).GetEmptyTime();
}

void DetectSeparators(SDKTagBaseC& tag) {
    SDKTagBaseC& separators = tag.Other("DetectJobSep");
    if (tag.GetLong() && !separators.GetLong()) separators.SetLong(0, ReadDriverNumber("DetectJobSep", 2));
}

void StoreCount(SDKTagBaseC& tag, int element, TagLong value) {
    tag.SetCellLong(element, std::max<TagLong>(value, 0));
}

}  // namespace rules
