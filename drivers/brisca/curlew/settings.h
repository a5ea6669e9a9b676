// What a KT-57 can be set to: the rows stand in settings.cpp, in the order in which they are listed and saved, and their
// rules here, by subject.
#pragma once

#include "drivers/brisca/curlew/driver.h"
#include "drivers/brisca/settings.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"

bool IsKeptInPreferences(std::string_view setting);  // preferences.cpp

namespace rules {

inline CurlewDriverC& Driver(const SDKTagBaseC& tag) {
    return DriverOf<CurlewDriverC>(tag);
}

void Changed(SDKTagBaseC& tag);
// Who looks after the computer can keep its users from it: SaveUserPreference=0 in the driver's section of setscan.ini.
bool CanSavePreference(SDKTagBaseC& tag);

// ---- Sides and feeding (settings_scan.cpp)

bool SpeaksTwain(SDKTagBaseC& tag);  // the application
// TWAIN programs only if the user says so: TwainBatchSep=1 in setscan.ini.
bool HearsOfJobs(SDKTagBaseC& tag);
bool ChoosesSides(SDKTagBaseC& tag);
bool KeepsSides(SDKTagBaseC& tag);  // until the last page has been read. Others set them for the next scan
SDKChoiceBaseC ScanTypes(SDKTagBaseC& tag);
void StoreScanType(SDKTagBaseC& tag, int element, TagLong value);
TagLong ScannedSides(SDKTagBaseC& tag, int element);  // both, where blank ones aren't wanted
TagLong FetchSides(SDKTagBaseC& tag, int element);
void StoreSides(SDKTagBaseC& tag, int element, TagLong value);
void ChangedSinglePages(SDKTagBaseC& tag);
TagLong FetchFetching(SDKTagBaseC& tag, int element);
void StoreFetching(SDKTagBaseC& tag, int element, TagLong value);
SDKChoiceBaseC AheadOrNot(SDKTagBaseC& tag);
SDKChoiceBaseC Fetchings(SDKTagBaseC& tag);
TagLong FetchPagesAhead(SDKTagBaseC& tag, int element);
SDKChoiceBaseC SinglePagesOrNot(SDKTagBaseC& tag);
TagLong FetchEmptyTime(SDKTagBaseC& tag, int element);  // for which an empty feeder isn't looked at again
SDKChoiceBaseC ManualFeeds(SDKTagBaseC& tag);
void ChangedFeeding(SDKTagBaseC& tag);
SDKChoiceBaseC NewFiles(SDKTagBaseC& tag);
bool FeedsByHand(SDKTagBaseC& tag);
// What is switched off for a while still reads as it was chosen.
SDKRatC LastChosen(SDKTagBaseC& tag);
template <SettingName other>
SDKRatC LastChosenOf(SDKTagBaseC& tag) {
    return LastChosen(tag.Other(other));
}
SDKRatC LastBlankShare(SDKTagBaseC& tag);
std::string TenthsOfPercent(SDKTagBaseC& tag, TagLong value);
std::string SecondsText(SDKTagBaseC& tag, TagLong value);
SDKRatC FetchBlankShare(SDKTagBaseC& tag, int element);
void StoreBlankShare(SDKTagBaseC& tag, int element, SDKRatC value);
void DetectSeparators(SDKTagBaseC& tag);  // otherwise nothing comes of their codes
void StoreCount(SDKTagBaseC& tag, int element, TagLong value);

// ---- The page and its size (settings_page.cpp)

TagLong FetchFindsSize(SDKTagBaseC& tag, int element);
bool FindsSize(SDKTagBaseC& tag);
template <Axis axis>
SDKChoiceBaseC PositionsWithMargin(SDKTagBaseC& tag);
template <Axis axis>
TagLong FetchPositionWithMargin(SDKTagBaseC& tag, int element);
template <Axis axis>
void StorePositionWithMargin(SDKTagBaseC& tag, int element, TagLong value);
template <Axis axis>
SDKChoiceBaseC DeliveredDots(SDKTagBaseC& tag);
template <Axis axis>
TagLong FetchDeliveredDots(SDKTagBaseC& tag, int element);
template <Axis axis>
void StoreDeliveredDots(SDKTagBaseC& tag, int element, TagLong value);
SDKChoiceBaseC Margins(SDKTagBaseC& tag);
TagLong FetchHasMargin(SDKTagBaseC& tag, int element);
void StoreHasMargin(SDKTagBaseC& tag, int element, TagLong value);
std::string MarginText(SDKTagBaseC& tag, TagLong millimetres);
SDKChoiceBaseC Speeds(SDKTagBaseC& tag);
TagLong FetchResolution(SDKTagBaseC& tag, int element);
void StoreResolution(SDKTagBaseC& tag, int element, TagLong value);
void StoreXResolution(SDKTagBaseC& tag, int element, SDKRatC value);  // leaves the chosen area alone
std::string ResolutionText(SDKTagBaseC& tag, SDKRatC value);

// ---- Image and tone (settings_image.cpp)

SDKChoiceBaseC ImageKinds(SDKTagBaseC& tag);
TagLong FetchImageKind(SDKTagBaseC& tag, int element);
void StoreImageKind(SDKTagBaseC& tag, int element, TagLong value);
std::string ImageKindText(SDKTagBaseC& tag, TagLong kind);
void NoteHalftone(SDKTagBaseC& tag);
SDKChoiceBaseC BrightnessAutomatics(SDKTagBaseC& tag);
TagLong FetchBrightnessAuto(SDKTagBaseC& tag, int element);
void StoreBrightnessAuto(SDKTagBaseC& tag, int element, TagLong value);
SDKChoiceBaseC ContrastAutomatics(SDKTagBaseC& tag);
TagLong FetchContrastAuto(SDKTagBaseC& tag, int element);
void StoreContrastAuto(SDKTagBaseC& tag, int element, TagLong value);
void ResetContrastAuto(SDKTagBaseC& tag);
bool DropsColours(SDKTagBaseC& tag);
TagLong FetchColourEffect(SDKTagBaseC& tag, int element);
void StoreColourEffect(SDKTagBaseC& tag, int element, TagLong value);
SDKChoiceBaseC ToneCurves(SDKTagBaseC& tag);
std::string ToneCurveText(SDKTagBaseC& tag, TagLong curve);
SDKChoiceBaseC Smoothing(SDKTagBaseC& tag);
bool CanSmooth(SDKTagBaseC& tag);

}  // namespace rules
