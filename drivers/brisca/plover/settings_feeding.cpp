// How paper comes in, and which sides of it are wanted. "ScanningSide" keeps that; all others show it their way.
#include "drivers/brisca/plover/settings.h"

using namespace brisca;
using namespace choice;
using namespace rules;

namespace {

enum Sides : TagLong { Simplex, Duplex, WithoutBlank };

TagLong FetchScanType(SDKTagBaseC& tag, int) {
    return tag.Other("ScanningSide").GetLong() == Duplex ? scan_type::Duplex : scan_type::Feeder;
}

TagLong ScannedSides(SDKTagBaseC& tag, int) {  // both, where blank ones are left out; in their order
    const bool both = tag.Other("ScanningSide").GetLong() != Simplex || IsOn<"TagSpreadSize">(tag);
    return !both                          ? scan_type::Feeder
           : IsOn<"ReverseScanType">(tag) ? scan_type::BackFirst
                                          : scan_type::Duplex;
}

void StoreScanType(SDKTagBaseC& tag, int, TagLong value) {
    if (tag.GetDriver().UsesScanCopy()) return;  // the scan says which sides it takes, not which are wanted
    SDKTagBaseC& sides = tag.Other("ScanningSide");
    if (value == scan_type::Duplex) {
        sides.SetLong(0, Duplex);
    } else if (sides.GetLong() == Duplex) {
        sides.SetLong(0, Simplex);
    }
}

SDKChoiceBaseC DocumentPlaces(SDKTagBaseC& tag) {
    SDKChoiceBaseC places = One(0);
    if (Can(tag).feederWord & feeder::Flatbed) places.Add(1);
    if (!(Can(tag).feederWord & feeder::Feeder)) return places;
    places.Add(2);
    return Can(tag).feederWord & feeder::Flatbed ? places : places.Default(2);
}

// "Auto" finds it, too, where there is no other place.
bool ComesFromFeeder(SDKTagBaseC& tag) {
    return Is<"DocumentPlace", 2>(tag) || !(Can(tag).feederWord & feeder::Flatbed);
}

SDKChoiceBaseC ScanningSides(SDKTagBaseC& tag) {
    const bool canBoth = Can(tag).feederWord & feeder::Duplex && ComesFromFeeder(tag);
    return canBoth ? List({Simplex, Duplex, WithoutBlank}) : List({Simplex, WithoutBlank});
}

TagLong FetchBlankSkip(SDKTagBaseC& tag, int) {
    return tag.Other("ScanningSide").GetLong() == WithoutBlank;
}

void StoreBlankSkip(SDKTagBaseC& tag, int, TagLong value) {
    SDKTagBaseC& sides = tag.Other("ScanningSide");
    if (value == 1)
        sides.SetLong(0, WithoutBlank);
    else if (value == 0 && sides.GetLong() == WithoutBlank)
        sides.SetLong(0, Simplex);
}

constexpr TagLong readPages[] = {1, 3, 7};  // front, both, both without blank ones

TagLong FetchReadPage(SDKTagBaseC& tag, int) {
    return readPages[tag.Other("ScanningSide").GetLong()];
}

void StoreReadPage(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("ScanningSide").SetLong(0, std::ranges::find(readPages, value) - readPages);
}

// ---- Paper that is put in by hand

enum Feed : TagLong { Standard, Manual, ByKey, Automatic };

SDKChoiceBaseC FeedOptions(SDKTagBaseC& tag) {
    SDKChoiceBaseC options = One(Standard);
    if (Can(tag).feederWord & feeder::ManualKey) options.Add(ByKey);
    if (Can(tag).feederWord & feeder::ManualAuto) options.Add(Automatic);
    return options;
}

SDKChoiceBaseC ManualFeeds(SDKTagBaseC& tag) {
    SDKChoiceBaseC feeds = tag.Other("FeedOption").GetChoice();
    if (tag.Other("NotSeparateButton").IsEnabled()) feeds.Add(Manual);
    return feeds;
}

TagLong FetchManualFeed(SDKTagBaseC& tag, int) {
    return IsOn<"NotSeparateButton">(tag) ? TagLong{Manual} : tag.Other("FeedOption").GetLong();
}

void StoreManualFeed(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("NotSeparateButton").SetLong(0, value == Manual);
    tag.Other("FeedOption").SetLong(0, value == Manual ? TagLong{Standard} : value);
}

std::string SecondsText(SDKTagBaseC&, TagLong seconds) {
    return Localised("%d sec", {seconds});
}

TagLong FetchDocumentDetected(SDKTagBaseC& tag, int) {
    return Driver(tag).SeesPaper();
}

// ---- One page or all, ahead or not

enum TwainMode : TagLong { EachWhenAsked, Ahead, SinglePage };

TagLong FetchTwainScanMode(SDKTagBaseC& tag, int) {
    if (IsOn<"TwainScanMode">(tag)) return SinglePage;
    return IsOn<"ScanAhead">(tag) ? Ahead : EachWhenAsked;
}

void StoreTwainScanMode(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("ScanAhead").SetLong(0, value == Ahead);
    tag.Other("TwainScanMode").SetLong(0, value == SinglePage);
}

}  // namespace

bool rules::ScansBack(SDKTagBaseC& tag) {
    return ScannedSides(tag, 0) != scan_type::Feeder;
}

std::span<const Setting> FeedingSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "ScannerID", .choice = AnyText("")},
        {.name = "ScanType", .choice = List({3, 4}), .saved = false, .fetch = FetchScanType, .device = ScannedSides,
         .store = StoreScanType, .viewOf = {"ScanningSide"}, .texts = {{3, "Front"}, {4, "Both sides"}}},
        {.name = "ManualTimeout", .enabled = IsOn<"ManualFeedEx">},
        {.name = "ScanAhead", .saved = true},

        {.id = 5632, .name = "DisableTimer", .choice = Any(0), .saved = false},

        {.name = "DocumentPlace", .choice = DocumentPlaces, .saved = true,
         .texts = {{0, "Auto"}, {1, "Flatbed"}, {2, "Feeder"}}},
        {.name = "ScanningSide", .choice = ScanningSides, .saved = true,
         .texts = {{0, "Simplex"}, {1, "Duplex"}, {2, "Skip blank page"}}},
        SameAs<"ScanAhead">({.name = "ScanAheadEx"}),
        {.id = 2140, .name = "ManualFeedEx", .choice = ManualFeeds, .saved = false, .fetch = FetchManualFeed,
         .store = StoreManualFeed, .viewOf = {"FeedOption", "NotSeparateButton"},
         .texts = {{0, "Standard"}, {1, "Manual"}, {2, "Panel"}, {3, "Auto"}}},
        SameAs<"ManualFeedEx">({.name = "ManualFeedDlg", .enabled = ComesFromFeeder}),
        {.name = "FeedOption", .choice = FeedOptions, .saved = true,
         .texts = {{0, "Standard"}, {2, "Panel"}, {3, "Auto"}}},
        {.name = "NotSeparateButton", .choice = List({0, 1}), .saved = true},
        {.id = 5440, .name = "TagBlankSkip", .choice = List({0, 1}), .saved = false, .fetch = FetchBlankSkip,
         .store = StoreBlankSkip, .viewOf = {"ScanningSide"}},
        SameAs<"TagBlankSkip">({.id = 1793, .name = "BlankSkipCompatible", .saved = false}),
        {.id = 5441, .name = "BlankSkipSlice", .type = TypeRational, .choice = Range(0, {1, 5}, {1, 1000}, {1, 50})},
        {.name = "BlankSkipSliceEx", .choice = Range(0, 200, 1, 20), .fallback = PartsOf<"BlankSkipSlice", 1000>,
         .enabled = IsOn<"TagBlankSkip">, .fetch = FetchParts<"BlankSkipSlice", 1000>,
         .store = StoreParts<"BlankSkipSlice", 1000>, .viewOf = {"BlankSkipSlice"}},
        SameAs<"BlankSkipSliceEx">({.id = 1794, .name = "BlankSkipSliceCompatible", .choice = Range(0, 200, 1, 20),
         .fallback = PartsOf<"BlankSkipSlice", 1000>, .enabled = IsOn<"TagBlankSkip">, .saved = false}),
        {.id = 1797, .name = "ReverseScanType", .choice = List({0, 1}),
         .readOnly = RestsUnless<All<ScansBack, Not<IsOn<"TagSpreadSize">>>>},
        {.name = "TagReadPage", .choice = List({1, 3, 7}), .fetch = FetchReadPage, .store = StoreReadPage,
         .viewOf = {"ScanningSide"}},
        SameAs<"ScanningSide">({.id = 2122, .name = "ScanSide", .saved = false}),
        {.id = 1792, .name = "TagScanWait", .choice = Range(0, 60), .enabled = Is<"ManualFeedEx", 3>,
         .text = SecondsText},
        SameAs<"TagScanWait">({.name = "TagScanWaitDlg", .enabled = All<IsEnabledAs<"TagScanWait">, ComesFromFeeder>}),
        {.name = "TwainScanModeEx", .choice = List({0, 1, 2}), .fetch = FetchTwainScanMode, .store = StoreTwainScanMode,
         .viewOf = {"ScanAhead", "TwainScanMode"},
         .texts = {{0, "Standard"}, {1, "Scan Ahead"}, {2, "Scan Single Page"}}},
        {.name = "FrontBack", .isSilent = true},

        {.id = 1829, .name = "TagScannedPageCount", .choice = Range(0, mostPages), .saved = false},
        {.id = 1830, .name = "TagFeedCount", .choice = Range(0, mostPages), .saved = false},
        {.id = 2143, .name = "FeederAlignment", .choice = One(0)},
        {.id = 1843, .name = "DuplexOrientation", .choice = List({1, 2}), .fallback = 1, .enabled = Never},
        {.id = 5318, .name = "DetectDoubleFeedThickness", .choice = List({0, 1})},
        {.id = 5319, .name = "DetectDoubleFeedLength", .choice = List({0, 1})},
        {.id = 1844, .name = "DetectDoubleFeedUltrasonic", .choice = List({0, 1}), .enabled = Never},
        {.id = 1845, .name = "DetectStaple", .choice = List({0, 1}), .enabled = Never},
        {.id = 5337, .name = "VerifyCount", .choice = List({0, 1}), .enabled = Never},
        {.id = 1837, .name = "DocumentDetected", .choice = List({0, 1}), .saved = false, .fetch = FetchDocumentDetected},
    };
    // clang-format on
    return settings;
}
