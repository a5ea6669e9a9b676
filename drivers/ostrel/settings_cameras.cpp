// Sides, cameras, and the pictures that they make of a sheet.
#include <algorithm>

#include "drivers/ostrel/settings.h"

using namespace choice;
using namespace ostrel::rules;

namespace {

bool ScansFront(SDKTagBaseC& tag) {
    return !Is<"ScanType", scan_type::BackOnly>(tag);
}
bool ScansBack(SDKTagBaseC& tag) {
    return Is<"ScanType", scan_type::Duplex, scan_type::BackOnly>(tag);
}

// ---- Pictures

SDKChoiceBaseC Windows(SDKTagBaseC& tag) {
    if (HasBackSide(tag) || InDialog(tag) || IsUnrestricted(tag)) return List({-2, -1, 0, 1, 2}, 0);
    return List({0, 1, 2});
}

bool HasOneSide(SDKTagBaseC& tag) {
    return FollowsUser(tag) && !Is<"ScanType", scan_type::Duplex>(tag);
}

void SelectWhole(SDKTagBaseC& tag) {
    Set<"SubWindow">(tag, 0);
}

TagLong SideOfWindow(SDKTagBaseC& tag, int) {
    return tag.Other("Window").GetLong() < 0;
}

// ---- Cameras

SDKChoiceBaseC Cameras(SDKTagBaseC& tag) {
    const OstrelFeatures& features = Driver(tag).GetFeatures();
    const bool wantsColour = !WantsBitonal(tag);
    SDKChoiceBaseC cameras;
    if (ScansFront(tag) && features.seesFrontInColour && wantsColour) cameras.Add(FrontColour);
    if (ScansFront(tag)) cameras.Add(FrontBitonal);
    if (ScansBack(tag) && features.seesBackInColour && wantsColour) cameras.Add(BackColour);
    if (ScansBack(tag)) cameras.Add(BackBitonal);
    return features.beginsBitonal && cameras.Offers(FrontBitonal) ? cameras.Default(FrontBitonal) : cameras;
}

void ShowItsPicture(SDKTagBaseC& tag) {
    if (FollowsUser(tag)) tag.Other("Window").SetLong(0, Driver(tag).cameraWindows.at(tag.GetLong()));
}

template <bool OstrelFeatures::*seesColour>
SDKChoiceBaseC ColourSwitch(SDKTagBaseC& tag) {
    const OstrelFeatures& features = Driver(tag).GetFeatures();
    return List({0, 1}, features.*seesColour && !features.beginsBitonal && !WantsBitonal(tag));
}
SDKChoiceBaseC BitonalSwitch(SDKTagBaseC& tag) {
    return WantsBitonal(tag) ? One(1) : List({0, 1}, Driver(tag).GetFeatures().beginsBitonal);
}
SDKRatC OnIfBitonalOnly(SDKTagBaseC& tag) {
    return WantsBitonal(tag);
}

// A side always gives a picture: switching one camera off switches the other one on.
template <SettingName other, SettingName count>
void CountPictures(SDKTagBaseC& tag) {
    if (IsUnrestricted(tag)) return;
    const TagLong isOn = tag.GetLong();
    if (!isOn && InDialog(tag) && !IsOn<other>(tag)) tag.Other(other).SetLong(0, 1);
    tag.Other(count).SetLong(0, isOn + tag.Other(other).GetLong());
}

template <Condition scans, bool OstrelFeatures::*seesColour>
bool HasColourCamera(SDKTagBaseC& tag) {
    return scans(tag) && Has<seesColour>(tag) && !WantsBitonal(tag);
}

// With both cameras on, the user chooses which picture comes first. Else the one that there is does.
template <SettingName colour, SettingName bitonal>
SDKChoiceBaseC ImageOrders(SDKTagBaseC& tag) {
    if (IsUnrestricted(tag) || (IsOn<colour>(tag) && IsOn<bitonal>(tag))) return List({0, 1});
    return One(!IsOn<colour>(tag));
}

}  // namespace

std::span<const Setting> CameraSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "Window", .choice = Windows, .declared = Always, .readOnly = HasOneSide, .afterStore = SelectWhole},
        {.name = "SubWindowCount", .keys = {"Window"}},
        {.name = "SideIndex", .followsWindow = true, .choice = List({0, 1}), .fetch = SideOfWindow},

        {.name = "CameraSelect", .choice = Cameras, .saved = true, .afterStore = ShowItsPicture,
         .texts = {{FrontColour, "Front - color"}, {FrontBitonal, "Front - black and white"},
                   {BackColour, "Back - color"}, {BackBitonal, "Back - black and white"}}},
        {.name = "CameraEnableFC", .choice = ColourSwitch<&OstrelFeatures::seesFrontInColour>,
         .enabled = HasColourCamera<ScansFront, &OstrelFeatures::seesFrontInColour>, .saved = true,
         .afterStore = CountPictures<"CameraEnableFB", "WindowCountFront">},
        {.name = "CameraEnableFB", .choice = BitonalSwitch, .fallback = OnIfBitonalOnly, .enabled = ScansFront,
         .saved = true, .afterStore = CountPictures<"CameraEnableFC", "WindowCountFront">},
        {.name = "CameraEnableBC", .choice = ColourSwitch<&OstrelFeatures::seesBackInColour>,
         .enabled = HasColourCamera<ScansBack, &OstrelFeatures::seesBackInColour>, .saved = true,
         .afterStore = CountPictures<"CameraEnableBB", "WindowCountBack">},
        {.name = "CameraEnableBB", .choice = BitonalSwitch, .fallback = OnIfBitonalOnly, .enabled = ScansBack,
         .saved = true, .afterStore = CountPictures<"CameraEnableBC", "WindowCountBack">},

        {.name = "ImageOrderFront", .choice = ImageOrders<"CameraEnableFC", "CameraEnableFB">,
         .fallback = OnIfBitonalOnly, .enabled = AnyOf<IsOn<"CameraEnableFC">, IsOn<"CameraEnableFB">>, .saved = true,
         .texts = {{0, "Color First"}, {1, "Binary First"}}},
        {.name = "ImageOrderBack", .choice = ImageOrders<"CameraEnableBC", "CameraEnableBB">,
         .fallback = OnIfBitonalOnly, .enabled = AnyOf<IsOn<"CameraEnableBC">, IsOn<"CameraEnableBB">>, .saved = true,
         .texts = {{0, "Color First"}, {1, "Binary First"}}},
    };
    // clang-format on
    return settings;
}
