// How paper comes in, and which sides of it are wanted. "ScanningSide" keeps that; all others show it their way.
#include "drivers/brisca/plover/settings.h"

using namespace choice;

namespace rules {

enum Sides : TagLong { Simplex, Duplex, WithoutBlank };

TagLong FetchScanType(SDKTagBaseC& tag, int) {
    return tag.Other("ScanningSide").GetLong() == Duplex ? scan_type::Duplex : scan_type::Feeder;
}

TagLong ScannedSides(SDKTagBaseC& tag, int) {
    const bool both = tag.Other("ScanningSide").GetLong() != Simplex || IsOn<"TagSpreadSize">(tag);
    return !both                          ? scan_type::Feeder
           : IsOn<"ReverseScanType">(tag) ? scan_type::BackFirst
                                          : scan_type::Duplex;
}

bool ScansBack(SDKTagBaseC& tag) {
    return ScannedSides(tag, 0) != scan_type::Feeder;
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

bool FeedsManually(SDKTagBaseC& tag) {
    return IsOn<"ManualFeedEx">(tag);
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

}  // namespace rules
