// What the VM-46 can be set to: the rows stand in settings.cpp, in the order in which they are listed and saved, and their
// rules here, by subject.
#pragma once

#include "drivers/brisca/plover/driver.h"
#include "drivers/brisca/settings.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"

namespace rules {

inline PloverDriverC& Driver(const SDKTagBaseC& tag) {
    return DriverOf<PloverDriverC>(tag);
}

// ---- Feeding and sides (settings_feeding.cpp)

TagLong FetchScanType(SDKTagBaseC& tag, int element);
TagLong ScannedSides(SDKTagBaseC& tag, int element);  // both, where blank ones are left out; in their order
void StoreScanType(SDKTagBaseC& tag, int element, TagLong value);
bool ScansBack(SDKTagBaseC& tag);
SDKChoiceBaseC DocumentPlaces(SDKTagBaseC& tag);
bool ComesFromFeeder(SDKTagBaseC& tag);
SDKChoiceBaseC ScanningSides(SDKTagBaseC& tag);
TagLong FetchBlankSkip(SDKTagBaseC& tag, int element);
void StoreBlankSkip(SDKTagBaseC& tag, int element, TagLong value);
TagLong FetchReadPage(SDKTagBaseC& tag, int element);
void StoreReadPage(SDKTagBaseC& tag, int element, TagLong value);
SDKChoiceBaseC FeedOptions(SDKTagBaseC& tag);
SDKChoiceBaseC ManualFeeds(SDKTagBaseC& tag);
TagLong FetchManualFeed(SDKTagBaseC& tag, int element);
void StoreManualFeed(SDKTagBaseC& tag, int element, TagLong value);
bool FeedsManually(SDKTagBaseC& tag);
std::string SecondsText(SDKTagBaseC& tag, TagLong seconds);
TagLong FetchTwainScanMode(SDKTagBaseC& tag, int element);
void StoreTwainScanMode(SDKTagBaseC& tag, int element, TagLong value);
TagLong FetchDocumentDetected(SDKTagBaseC& tag, int element);

// ---- Page and its size (settings_page.cpp)

bool FindsSize(SDKTagBaseC& tag);  // of the sheet, so that the area can't be chosen
template <Axis axis>
SDKRatC FetchPageInches(SDKTagBaseC& tag, int element);
template <Axis axis>
TagLong FetchPageDots(SDKTagBaseC& tag, int element);
template <Axis axis>
TagLong FetchDotsWithMargin(SDKTagBaseC& tag, int element);
SDKChoiceBaseC MeasureUnits(SDKTagBaseC& tag);
std::string MillimetreText(SDKTagBaseC& tag, TagLong millimetres);
template <Axis axis>
SDKChoiceBaseC CustomPageExtents(SDKTagBaseC& tag);
std::string InchText(SDKTagBaseC& tag, SDKRatC inches);
void SetInchText(SDKTagBaseC& tag, const std::string& text);
bool CanAddPageSize(SDKTagBaseC& tag);
bool CanDeletePageSize(SDKTagBaseC& tag);
TagLong FetchLegal(SDKTagBaseC& tag, int element);
void StoreLegal(SDKTagBaseC& tag, int element, TagLong value);
TagLong FetchPageTurn(SDKTagBaseC& tag, int element);  // of the delivered page, to the right
void StorePageTurn(SDKTagBaseC& tag, int element, TagLong value);
TagLong FetchDeskewKind(SDKTagBaseC& tag, int element);
void StoreDeskewKind(SDKTagBaseC& tag, int element, TagLong value);

// ---- Image and tone (settings_image.cpp)

SDKChoiceBaseC ImageKinds(SDKTagBaseC& tag);  // "ModeEx": image type and enhancement in one list
TagLong FetchImageKind(SDKTagBaseC& tag, int element);
void StoreImageKind(SDKTagBaseC& tag, int element, TagLong value);

std::string BrightnessText(SDKTagBaseC& tag, TagLong value);
void BeginBackBrightness(SDKTagBaseC& isOwn);  // with that of the front
TagLong FetchBackBrightness(SDKTagBaseC& tag, int element);
void StoreBackBrightness(SDKTagBaseC& tag, int element, TagLong value);
SDKRatC FetchTwainBrightness(SDKTagBaseC& tag, int element);
void StoreTwainBrightness(SDKTagBaseC& tag, int element, SDKRatC value);
bool CanFindBrightness(SDKTagBaseC& tag);
SDKChoiceBaseC RoutedBrightness(SDKTagBaseC& tag);  // "BrightnessEx" is the one that counts now
bool IsRoutedBrightnessEnabled(SDKTagBaseC& tag);
TagLong FetchRoutedBrightness(SDKTagBaseC& tag, int element);
void StoreRoutedBrightness(SDKTagBaseC& tag, int element, TagLong value);
TagLong FetchEdgeLevel(SDKTagBaseC& tag, int element);
void StoreEdgeLevel(SDKTagBaseC& tag, int element, TagLong value);
bool CanSmooth(SDKTagBaseC& tag);

// One list for colours that are dropped and those that are made stronger. A value has the number of the setting in its
// lower half and that one's value in the upper.
SDKChoiceBaseC ColourEffects(SDKTagBaseC& tag);
std::string ColourEffectText(SDKTagBaseC& tag, TagLong effect);
bool HasDropOut(SDKTagBaseC& tag);  // not in colour
inline constexpr int dropOutEffect = 1410, emphasisEffect = 1823;
template <SettingName dropOut, SettingName emphasis>
TagLong FetchColourEffect(SDKTagBaseC& tag, int) {
    if (const TagLong colour = tag.Other(dropOut).GetLong()) return colour << 16 | dropOutEffect;
    const TagLong colour = tag.Other(emphasis).GetLong();
    return colour ? colour << 16 | emphasisEffect : 0;
}
template <SettingName dropOut, SettingName emphasis>
void StoreColourEffect(SDKTagBaseC& tag, int, TagLong effect) {
    const TagLong colour = effect >> 16, kind = effect & 0xFFFF;
    tag.Other(dropOut).SetLong(0, kind == dropOutEffect ? colour : 0);
    tag.Other(emphasis).SetLong(0, kind == emphasisEffect ? colour : 0);
}

template <SettingName mode>
void UseToneTable(SDKTagBaseC& tag) {  // who sends one wants to see it, now or as soon as tones are his own
    tag.Other(mode).SetCellLong(0, 0);
}
bool IsCustomGamma(SDKTagBaseC& tag);
bool UsesGammaFactor(SDKTagBaseC& tag);
bool UsesGammaTable(SDKTagBaseC& tag);
std::string GammaSideText(SDKTagBaseC& tag, TagLong side);
TagLong FetchGammaMode(SDKTagBaseC& tag, int element);
void StoreGammaMode(SDKTagBaseC& tag, int element, TagLong value);
SDKRatC FetchGammaFactor(SDKTagBaseC& tag, int element);
void StoreGammaFactor(SDKTagBaseC& tag, int element, SDKRatC value);
std::string FactorText(SDKTagBaseC& tag, SDKRatC factor);
std::string TenthsText(SDKTagBaseC& tag, TagLong tenths);

// ---- Magnetic line, sorter, text of the page (settings_cheque.cpp)

SDKChoiceBaseC Marks(SDKTagBaseC& tag);  // characters of a magnetic line that aren't digits
std::string StartMarkText(SDKTagBaseC& tag, TagLong mark);
std::string EndMarkText(SDKTagBaseC& tag, TagLong mark);
bool StartsAtPosition(SDKTagBaseC& tag);
bool StartsAtMark(SDKTagBaseC& tag);
bool EndsAtMark(SDKTagBaseC& tag);
bool HasStretchLength(SDKTagBaseC& tag);
SDKChoiceBaseC StretchLengths(SDKTagBaseC& tag);
TagLong FetchStretchStart(SDKTagBaseC& tag, int element);
void StoreStretchStart(SDKTagBaseC& tag, int element, TagLong value);
TagLong FetchSorterRule(SDKTagBaseC& tag, int element);
void StoreSorterRule(SDKTagBaseC& tag, int element, TagLong value);
bool HasMoreValues(SDKTagBaseC& tag);
TagLong FetchPolarity(SDKTagBaseC& tag, int element);
void StorePolarity(SDKTagBaseC& tag, int element, TagLong value);

TagLong FetchTypeCount(SDKTagBaseC& tag, int element);
void StoreTypeCount(SDKTagBaseC& tag, int element, TagLong value);
bool HasOcr(SDKTagBaseC& tag);
bool ReadsText(SDKTagBaseC& tag);
TagLong FetchReadsText(SDKTagBaseC& tag, int element);

// Rectangles on the page, in millimetres.
template <Axis axis>
SDKRatC PageMillimetres(SDKTagBaseC& tag) {
    const SDKRatC inches = tag.Other(axis == Horizontal ? "PageWidthInch" : "PageLengthInch").GetRat();
    return (inches * millimetresPerInch).Whole();
}
template <Axis axis>
SDKChoiceBaseC AreaStarts(SDKTagBaseC& tag) {
    return choice::Range(0, PageMillimetres<axis>(tag) - 1);
}
template <SettingName start, Axis axis>
SDKChoiceBaseC AreaEnds(SDKTagBaseC& tag) {
    const SDKRatC end = PageMillimetres<axis>(tag);
    return choice::Range(tag.Other(start).GetLong() + 1, end, 1, end);
}
template <SettingName start, Axis axis>
SDKChoiceBaseC AreaSizes(SDKTagBaseC& tag) {
    const SDKRatC rest = PageMillimetres<axis>(tag) - tag.Other(start).GetLong();
    return choice::Range(1, rest, 1, rest);
}

// ---- Imprinter (settings_imprinter.cpp)

bool HasImprinter(SDKTagBaseC& tag);
bool Prints(SDKTagBaseC& tag);
SDKChoiceBaseC ImprintFonts(SDKTagBaseC& tag);
std::string FetchImprintFont(SDKTagBaseC& tag);
void StoreImprintFont(SDKTagBaseC& tag, const std::string& text);
void ShowImprinterState(SDKTagBaseC& isOn);  // in the dialog: the text can be typed while it is on

// ---- Preferences, panel, counters (settings_panel.cpp)

// The chosen preference is no longer what is set, and the scan panel has something new to show.
void Changed(SDKTagBaseC& tag);
TagLong FetchPreferenceChosen(SDKTagBaseC& tag, int element);

SDKChoiceBaseC PanelModes(SDKTagBaseC& tag);
bool HasPanel(SDKTagBaseC& tag);
bool CanChoosePrescan(SDKTagBaseC& tag);
bool CanSkipPrescan(SDKTagBaseC& tag);
SDKChoiceBaseC StartButtons(SDKTagBaseC& tag);
TagLong FetchStartButton(SDKTagBaseC& tag, int element);
void StoreStartButton(SDKTagBaseC& tag, int element, TagLong value);
void StoreNothing(SDKTagBaseC& tag, const std::string& text);
TagLong FetchNothing(SDKTagBaseC& tag, int element);
void OpenBatchDialog(SDKTagBaseC& tag, int element, TagLong parent);

void StorePanelCounter(SDKTagBaseC& tag, int element, TagLong value);
TagLong FetchTotalCounter(SDKTagBaseC& tag, int element);
void StoreTotalCounter(SDKTagBaseC& tag, int element, TagLong value);

std::string FetchProductInfo(SDKTagBaseC& tag);
template <int size>
SDKChoiceBaseC DriverIcon(SDKTagBaseC& tag);

}  // namespace rules
