// The settings that most scanners have: image size and type, resolution, page size, windows, tone, image
// processing, choice of the device. A driver names the ones that it has and states what differs (setting.h).
//
// They come with number, type, choice, texts, rules and whether they are saved. The keys are the driver's to give
// ({.name = "Brightness", .keys = {"Window"}}), and so is most of what enables a setting.
#pragma once

#include <string_view>

#include "kit/settings/setting_owner.h"

// Those that every scanner has, in their usual order: Vary(UsualSettings(), own).
std::span<const Setting> UsualSettings();

// The usual order, from which drivers take runs (variant.h): a new name between two others is new in each run over both.
std::span<const char* const> StandardOrder();

// Null: no standard setting has that name.
const Setting* FindStandardSetting(std::string_view name);

// For scanners that take a picture of several parts of a page: what tells where an area lies, for each picture and part.
// A part of the driver's table, behind its own rows (InOrder).
std::span<const Setting> AreaOfEachPart();

// The driver's row with everything that it leaves out taken from the standard setting of the same name.
Setting WithStandard(const Setting& row);

// What the standard setting with the tag's name does: for rules of a driver that add to it.
SDKChoiceBaseC StandardChoice(SDKTagBaseC& tag);
bool StandardEnabled(SDKTagBaseC& tag);
TagLong StandardFetch(SDKTagBaseC& tag, int element);
void StandardStore(SDKTagBaseC& tag, int element, TagLong value);
void StandardStore(SDKTagBaseC& tag, int element, SDKRatC value);
void StandardStore(SDKTagBaseC& tag, const std::string& text);
std::string StandardText(SDKTagBaseC& tag, TagLong value);

// ---- What the settings say together

// How the delivered page lies against the scanned one: 1 top edge first, then by quarter turns.
int GetFeedOrientation(SettingOwner& driver);
// The same for the side that "Window" selects: the back of a sheet that goes through sideways lies the other way up.
int GetSideOrientation(SettingOwner& driver);
// Width and length change places between the two.
inline bool IsQuarterTurned(SettingOwner& driver) {
    return GetFeedOrientation(driver) % 2 == 0;
}

struct PageDimensions {
    SDKRatC width;  // inches
    SDKRatC length;
};
// Of the chosen page size, as it lies in the scanner or in the delivered image.
PageDimensions GetPageDimensions(SettingOwner& driver, bool delivered);
// The area of the side that "Window" selects, as it lies in the scanner: settings tell where it is on the delivered page.
// Areas that are larger than the page, of whole groups of dots, may begin before it.
struct ScannedPlace {
    TagLong left, top, width, length;
};
ScannedPlace GetScannedPlace(SettingOwner& driver);
TextItems GetPageSizes(SettingOwner& driver);
bool HasScanners(SDKTagBaseC& config);  // "Config_1" has one to choose
// What the user has chosen as "DefaultPageSize" counts, else the paper of his country, rather than the model's own default.
void PreferChosenPageSize(Capabilities& can);

// The tables behind FindStandardSetting, one a subject.
namespace standard {
std::span<const Setting> DeviceSettings();
std::span<const Setting> AreaSettings();
std::span<const Setting> ImageSettings();
std::span<const Setting> ProcessingSettings();
}  // namespace standard
