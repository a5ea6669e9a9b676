// The settings of the family's scanners, in the order in which they are listed and saved (settings.cpp). The
// driver of other models names the rows that differ (kit/settings/variant.h); rules for them stand here, by
// subject.
#pragma once

#include "drivers/ruvudaz/driver.h"
#include "drivers/ruvudaz/scan_type.h"
#include "drivers/ruvudaz/settings_tone.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"

std::span<const Setting> FamilySettings();
std::span<const Setting>
OneToneSettings();  // of scanners with one tone table for both sides (settings_one_tone.cpp)

namespace rules {

inline RuvudazDriverC& Driver(SDKTagBaseC& tag) {
    return DriverOf<RuvudazDriverC>(tag);
}

inline bool HasFlatbed(SDKTagBaseC& tag) {
    return Driver(tag).Model().hasFlatbed;
}

// ---- Device, paper and area (settings_scan.cpp)

SDKChoiceBaseC InterfaceScanTypes(SDKTagBaseC& tag);
SDKChoiceBaseC PagesToScanAhead(SDKTagBaseC& tag);
SDKChoiceBaseC Windows(SDKTagBaseC& tag);
std::string WindowText(SDKTagBaseC& tag, TagLong window);
std::string InterfaceWindowText(SDKTagBaseC& tag, TagLong window);
SDKChoiceBaseC PageSizes(SDKTagBaseC& tag);
SDKChoiceBaseC LongestArea(SDKTagBaseC& tag);  // 1/1200 inch
SDKChoiceBaseC WidestArea(SDKTagBaseC& tag);
bool KnowsOrientation(SDKTagBaseC& tag);
bool HasPrePick(SDKTagBaseC& tag);
void MarkPreviewOld(SDKTagBaseC& tag);

bool IsMoreDialogOpen(SDKTagBaseC& tag);
// No dialog shows a preview or the image processing: what would change the page's shape waits until then.
bool IsPageFree(SDKTagBaseC& tag);
SDKRatC PageLength(SettingOwner& driver);  // of the chosen page size, inches

// ---- Image type, compression and tone (settings_image.cpp)

inline constexpr int processedMode = 1025;  // of "UIMode": black and white that the host makes of grey

SDKChoiceBaseC InterfaceModes(SDKTagBaseC& tag);
SDKRatC FirstMode(SDKTagBaseC& tag);
bool CanChangeMode(SDKTagBaseC& tag);
bool ShowsMode(SDKTagBaseC& tag);
void SelectMode(SDKTagBaseC& tag);
void FollowModeOfDialog(SettingOwner& driver);
bool HasOneSample(SDKTagBaseC& tag);  // black and white or grey
SDKChoiceBaseC Compressions(SDKTagBaseC& tag);

SDKChoiceBaseC Dithers(SDKTagBaseC& tag);
bool CanDither(SDKTagBaseC& tag);
SDKChoiceBaseC DitherDownloads(SDKTagBaseC& tag);
bool UsesOwnDither(SDKTagBaseC& tag);
bool TakesDither(SDKTagBaseC& tag);
bool CanReduceColours(SDKTagBaseC& tag);

SDKChoiceBaseC BrightnessAutomatics(SDKTagBaseC& tag);
SDKChoiceBaseC ContrastAutomatics(SDKTagBaseC& tag);
bool IsHostIdle(SDKTagBaseC& tag);  // the scanner itself makes black and white

bool HasJpeg(SDKTagBaseC& tag);
bool CanLoadQuality(SDKTagBaseC& tag);
bool OffersJpeg(SDKTagBaseC& tag);  // for pages as they are set now
SDKChoiceBaseC ColourCompression(SDKTagBaseC& tag);

SDKChoiceBaseC Gammas(SDKTagBaseC& tag);
TagLong FetchGammaData(SDKTagBaseC& tag, int element);
void StoreGammaData(SDKTagBaseC& tag, int element, TagLong value);
TagLong FetchOwnGammaData(SDKTagBaseC& tag, int element);  // of scanners with one table
void StoreOwnGammaData(SDKTagBaseC& tag, int element, TagLong value);

// ---- Black and white made by the host (settings_processing.cpp)

// What has changed since the preview was last drawn: bits of OpenDialogs::pendingChanges.
enum Change : unsigned {
    ModeChange = 1,
    BrightnessChange = 2,
    ContrastChange = 4,
    HalftoneChange = 8,
    PenFilterChange = 16,
    PatchChange = 32,
    ImageTypeChange = 64,
    GradationChange = 128,
    OutlineChange = 256,
    EmphasisChange = 512,
    TableChange = 1024,
    SmoothingChange = 2048,
};
template <Change change>
void Changed(SDKTagBaseC& tag) {
    Driver(tag).SetPendingChange(change);
}
template <Change change>
void ChangedUnlessAdvanced(SDKTagBaseC& tag) {
    if (!IsOn<"UseAdvancedDTC">(tag)) Changed<change>(tag);
}

template <int... modes>
bool IsDtcMode(SDKTagBaseC& tag) {
    return Driver(tag).IsDtcModeIn(((1u << modes) | ...));
}
bool HasProcessing(SDKTagBaseC& tag);
bool HasAdvanced(SDKTagBaseC& tag);

bool CanChooseProcessing(SDKTagBaseC& tag);
SDKChoiceBaseC DtcModes(SDKTagBaseC& tag);
bool CanChooseDtcMode(SDKTagBaseC& tag);
std::string DtcModeText(SDKTagBaseC& tag, TagLong mode);
std::string UsedDtcModeText(SDKTagBaseC& tag, TagLong mode);  // while the host isn't to do it: "Disable"
void FollowDtcMode(SDKTagBaseC& tag);
void StoreAdvanced(SDKTagBaseC& tag, int element, TagLong value);
SDKChoiceBaseC Emphases(SDKTagBaseC& tag);
std::string TableText(SDKTagBaseC& tag, TagLong table);
SDKChoiceBaseC MixedScans(SDKTagBaseC& tag);
SDKChoiceBaseC MixedScanTypes(SDKTagBaseC& tag);
TextItems DitherPatterns(int firstValue, bool withNone);
SDKChoiceBaseC Halftones(SDKTagBaseC& tag);
std::string FetchHalftone(SDKTagBaseC& tag);
void StoreHalftone(SDKTagBaseC& tag, const std::string& text);
TagLong FetchDtcBrightness(SDKTagBaseC& tag, int element);
void StoreDtcBrightness(SDKTagBaseC& tag, int element, TagLong value);
TagLong FetchDtcContrast(SDKTagBaseC& tag, int element);
void StoreDtcContrast(SDKTagBaseC& tag, int element, TagLong value);
SDKChoiceBaseC Sensitivities(SDKTagBaseC& tag);
TagLong FetchPatch(SDKTagBaseC& tag, int element);
void StorePatch(SDKTagBaseC& tag, int element, TagLong value);
bool CanChoosePreset(SDKTagBaseC& tag);
TagLong FetchQuickSet(SDKTagBaseC& tag, int element);
void StoreQuickSet(SDKTagBaseC& tag, int element, TagLong value);

// ---- Filters, barcodes, page detection (settings_page.cpp)

bool HasFilters(SDKTagBaseC& tag);
bool HasBarcodes(SDKTagBaseC& tag);
bool HasMoreBarcodes(SDKTagBaseC& tag);  // those of the second engine
bool HasPdf417(SDKTagBaseC& tag);
SDKChoiceBaseC BorderRemovals(SDKTagBaseC& tag);
SDKChoiceBaseC FilterDeskews(SDKTagBaseC& tag);
bool Deskews(SDKTagBaseC& tag);
bool CanCrop(SDKTagBaseC& tag);
void DeskewCropped(SDKTagBaseC& tag);
bool FindsEdges(SDKTagBaseC& tag);
SDKChoiceBaseC Overscans(SDKTagBaseC& tag);
TagLong FetchOverscan(SDKTagBaseC& tag, int element);
SDKRatC FollowCropping(SDKTagBaseC& tag);

// ---- Imprinter (settings_imprinter.cpp)

bool HasImprinter(SDKTagBaseC& tag);
bool CanSetImprinter(SDKTagBaseC& tag);  // outside dialogs always
void StoreImprint(SDKTagBaseC& tag, const std::string& text);
SDKChoiceBaseC ImprintOffsets(SDKTagBaseC& tag);  // millimetres
TagLong FetchLargestCounter(SDKTagBaseC& tag, int element);
SDKChoiceBaseC CounterStarts(SDKTagBaseC& tag);
TagLong FetchImprintDirection(SDKTagBaseC& tag, int element);
void StoreImprintDirection(SDKTagBaseC& tag, int element, TagLong value);
SDKChoiceBaseC ImprintFonts(SDKTagBaseC& tag);
bool KnowsFonts(SDKTagBaseC& tag);
bool HasNarrowFont(SDKTagBaseC& tag);

// ---- The scanner's life, profiles (settings_device.cpp)

std::string FirmwareText(SDKTagBaseC& tag, const std::string& firmware);
std::string SerialText(SDKTagBaseC& tag, TagLong number);
void StoreSerial(SDKTagBaseC& tag, int element, TagLong number);
SDKChoiceBaseC FirstReadDates(SDKTagBaseC& tag);
std::string FirstReadText(SDKTagBaseC& tag, TagLong date);
bool HasProfiles(SDKTagBaseC& tag);
SDKChoiceBaseC Profiles(SDKTagBaseC& tag);
void DescribeProfile(SDKTagBaseC& tag);

}  // namespace rules
