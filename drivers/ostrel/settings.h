// The settings that two or more drivers of the family have. A driver names all of its own, in the order in which
// applications see them. Only those that differ from the family's have a row:
//
//     constexpr const char* order[] = {"Configurations...Contrast", "DFAlarm", "CameraSelect"};
//     static const Setting own[] = {{.name = "DFAlarm", .choice = Range(0, 3)}};
//     static const std::vector<Setting> settings = WithOstrel(order, {own});
#pragma once

#include "drivers/ostrel/driver.h"
#include "drivers/ostrel/lengths.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "kit/settings/variant.h"

// Dialogs of the family always show one picture ("Window"), and settings of the whole sheet can be changed there, too.
std::vector<Setting> WithOstrel(std::span<const char* const> order,
                                std::initializer_list<std::span<const Setting>> own,
                                const std::source_location& place = std::source_location::current());

std::span<const Setting> OstrelSettings();

// Its parts, a subject each.
std::span<const Setting> CameraSettings();     // settings_cameras.cpp
std::span<const Setting> PageSettings();       // settings_page.cpp
std::span<const Setting> PictureSettings();    // settings_image.cpp
std::span<const Setting> FeedingSettings();    // settings_feeding.cpp
std::span<const Setting> ImprinterSettings();  // settings_imprinter.cpp

namespace ostrel::rules {

inline OstrelDriverC& Driver(SDKTagBaseC& tag) {
    return DriverOf<OstrelDriverC>(tag);
}

// What the scanner has: .enabled = Has<&OstrelFeatures::detectsColour>
template <bool OstrelFeatures::*feature>
bool Has(SDKTagBaseC& tag) {
    return Driver(tag).GetFeatures().*feature;
}

inline bool HasFlatbed(SDKTagBaseC& tag) {
    return Can(tag).feederWord & feeder::Flatbed;
}
inline bool HasBackSide(SDKTagBaseC& tag) {
    return Can(tag).feederWord & feeder::BackSide;
}
inline bool ScansFromFeeder(SDKTagBaseC& tag) {
    return !Is<"ScanType", scan_type::Flatbed>(tag);
}

template <OstrelDialog dialog>
bool IsOpen(SDKTagBaseC& tag) {
    return tag.GetDriver().State().openDialogs & dialog;
}

// The application wants nothing but black and white, and a dialog is open.
inline bool WantsBitonal(SDKTagBaseC& tag) {
    const DriverState& state = tag.GetDriver().State();
    return state.dialogRunning && state.dialogFlags & DialogBitonalOnly;
}

// A dialog is open, and its user changes settings one by one.
inline bool FollowsUser(SDKTagBaseC& tag) {
    return InDialog(tag) && !IsUnrestricted(tag);
}

template <SettingName name>
void Set(SDKTagBaseC& tag, TagLong value) {
    tag.Other(name).SetLong(0, value);
}

// What a picture's setting is for the first one of the front.
template <SettingName name>
TagLong OfFirstPicture(SDKTagBaseC& tag) {
    return GetOfWindow(tag.GetDriver(), 1, name);
}

inline SDKRatC OwnValue(SDKTagBaseC& tag) {  // a setting that is switched off shows what it has
    return tag.GetType() == TypeRational ? tag.FetchRat() : SDKRatC(tag.FetchLong());
}

// ---- settings_cameras.cpp

// The one that the user works at; another one, where a sheet doesn't give that.
void ShowPicture(SDKTagBaseC& tag);

// ---- settings_page.cpp

TagLong FetchCropping(SDKTagBaseC& tag, int element);
void StoreCropping(SDKTagBaseC& tag, int element, TagLong value);
bool FindsEdges(SDKTagBaseC& tag);         // pages are cut out along their edges
bool IsFixedArea(SDKTagBaseC& tag);        // ... or everything in a rectangle is delivered
bool HasSideResolution(SDKTagBaseC& tag);  // the back's own, since the front gives no picture of its kind
SDKRatC PageLength(SDKTagBaseC& tag);      // of the chosen page size, inches
SDKRatC LongestPage(SDKTagBaseC& tag);
void TakeWholePage(SDKTagBaseC& tag);  // the picture's area

// Keeps in mind what the user has chosen for each kind of picture.
template <SettingName bitonal, SettingName colour>
void StoreResolution(SDKTagBaseC& tag, int element, SDKRatC value) {
    StandardStore(tag, element, value);
    if (!IsUnrestricted(tag) && tag.Other("Window").GetLong() >= 0)
        (IsBitonal(tag) ? tag.Other(bitonal) : tag.Other(colour)).SetRat(0, value);
}

template <SettingName resolution>
std::string LengthText(SDKTagBaseC& tag, SDKRatC inches) {
    return FormatLength(tag.GetDriver(), inches, tag.Other(resolution).GetRat());
}
template <SettingName resolution>
void SetLengthText(SDKTagBaseC& tag, const std::string& text) {
    tag.SetRat(0, ParseLength(tag.GetDriver(), text, tag.Other(resolution).GetRat()));
}

// ---- settings_image.cpp

// As "Dither" names them.
inline constexpr char clusteredScreen[] = "64-level 45 degree clustered dot screen";
inline constexpr char dispersedScreen[] = "64-level dispersed dot screen";
inline constexpr char bayerScreen[] = "64-level Bayer dither";
inline constexpr char errorDiffusion[] = "Error Diffusion";

// Black and white is made by: -1 the scanner's own way, 0 a threshold, 1 one that goes with the picture, 2 a screen, 3
// error diffusion.
TagLong FetchBinarization(SDKTagBaseC& tag, int element);
void StoreBinarization(SDKTagBaseC& tag, int element, TagLong value);
bool HasNoDither(SDKTagBaseC& tag);
bool HasImageFilters(SDKTagBaseC& tag);
TagLong FetchGrey(SDKTagBaseC& tag, int element);                // a colour camera gives grey
SDKChoiceBaseC TableNames(SDKTagBaseC& tag, const char* usual);  // colour tables

// ---- settings_feeding.cpp

bool FindsDoubleFeeds(SDKTagBaseC& tag);
SDKRatC MaximumInches(SDKTagBaseC& tag);                                        // that a sheet may be long
SDKChoiceBaseC SheetLengths(SDKRatC shortest, SDKRatC longest, SDKRatC usual);  // millimetres

enum LengthCheck { NoCheck = 0, AgainstChosen = 1, AgainstPage = 2 };  // values of "DFLength"

// Whether the page's length counts, or one that the user gives. That waits while no length is looked at.
TagLong FetchLengthSource(SDKTagBaseC& tag, int element);
void StoreLengthSource(SDKTagBaseC& tag, int element, TagLong value);

// The switch for both.
template <SettingName source>
void StoreLengthCheck(SDKTagBaseC& tag, int, TagLong value) {
    SDKTagBaseC& waiting = tag.Other(source);
    waiting.SetCellLong(0, waiting.FetchLong());
    const bool isAsPage = InDialog(tag) && waiting.GetCellLong();
    Set<"DFLength">(tag, value == 0 ? NoCheck : isAsPage ? AgainstPage : AgainstChosen);
}

// ---- settings_imprinter.cpp

SDKChoiceBaseC PlacesOnPage(SDKTagBaseC& tag, int closest);  // 1/1200 inch from the edge

}  // namespace ostrel::rules
