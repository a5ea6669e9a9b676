// Sides, cameras, and the pictures that they make of a sheet.
#include <algorithm>

#include "drivers/ostrel/settings.h"

using namespace choice;
using namespace ostrel::rules;

namespace {

// Whatever isn't the back alone has a front, the flatbed included.
bool ScansFront(SDKTagBaseC& tag) {
    return !Is<"ScanType", scan_type::BackOnly>(tag);
}
bool ScansBack(SDKTagBaseC& tag) {
    return Is<"ScanType", scan_type::Duplex, scan_type::BackOnly>(tag);
}

// ---- Pictures

SDKChoiceBaseC Windows(SDKTagBaseC& tag) {
    // Negative windows are the back's. Dialogs and unrestricted access get them even from a
    // scanner without a back side.
    if (HasBackSide(tag) || InDialog(tag) || IsUnrestricted(tag)) return List({-2, -1, 0, 1, 2}, 0);
    return List({0, 1, 2});
}

// Makes "Window" read-only for a dialog's user while a sheet gives one side.
bool HasOneSide(SDKTagBaseC& tag) {
    return FollowsUser(tag) && !Is<"ScanType", scan_type::Duplex>(tag);
}

// A part that was selected in the former picture must not carry over to the new one.
void SelectWhole(SDKTagBaseC& tag) {
    Set<"SubWindow">(tag, 0);
}

// Windows -2 and -1 give 1, the back; 0, 1 and 2 give 0.
TagLong SideOfWindow(SDKTagBaseC& tag, int) {
    return tag.Other("Window").GetLong() < 0;
}

// ---- Cameras

// Users choose among those that are on.
SDKChoiceBaseC Cameras(SDKTagBaseC& tag) {
    const OstrelFeatures& features = Driver(tag).GetFeatures();
    const bool wantsColour = !WantsBitonal(tag);
    SDKChoiceBaseC cameras;
    const auto add = [&](Camera camera, bool isThere, std::string_view isOn) {
        // The switches count only while a user works in a dialog. Applications are offered each
        // camera that the scanner and the scan type have.
        if (isThere && (!FollowsUser(tag) || tag.Other(isOn).GetLong() != 0)) cameras.Add(camera);
    };
    add(FrontColour, ScansFront(tag) && features.seesFrontInColour && wantsColour, "CameraEnableFC");
    add(FrontBitonal, ScansFront(tag), "CameraEnableFB");
    add(BackColour, ScansBack(tag) && features.seesBackInColour && wantsColour, "CameraEnableBC");
    add(BackBitonal, ScansBack(tag), "CameraEnableBB");
    // Black and white becomes the default only if it is among the cameras on offer.
    return features.beginsBitonal && cameras.Offers(FrontBitonal) ? cameras.Default(FrontBitonal) : cameras;
}

// What the user has chosen waits while a sheet doesn't give it: the side's other picture is shown, or that of the other side.
TagLong FetchCamera(SDKTagBaseC& tag, int element) {
    // Takes the stored cell, which this function leaves as it is, so the choice returns once its
    // camera does. With the front's colour chosen but switched off, the front's black and white is
    // given; if that isn't offered either, the stored choice comes back.
    const int chosen = static_cast<int>(tag.GetCellLong(element)), other = OtherCamera(chosen);
    const SDKChoiceBaseC cameras = tag.GetChoice();
    return !cameras.Offers(chosen) && cameras.Offers(other) ? other : chosen;
}

template <bool OstrelFeatures::*seesColour>
SDKChoiceBaseC ColourSwitch(SDKTagBaseC& tag) {
    const OstrelFeatures& features = Driver(tag).GetFeatures();
    // Begins switched on if the side has a colour camera, unless the scanner begins with black and
    // white or the application wants nothing else.
    return List({0, 1}, features.*seesColour && !features.beginsBitonal && !WantsBitonal(tag));
}
SDKChoiceBaseC BitonalSwitch(SDKTagBaseC& tag) {
    // Where only black and white is wanted, its switch can't be turned off.
    return WantsBitonal(tag) ? One(1) : List({0, 1}, Driver(tag).GetFeatures().beginsBitonal);
}
// Serves the switches and the image orders alike, as 1 means "on" for the former and "Binary
// First" for the latter.
SDKRatC OnIfBitonalOnly(SDKTagBaseC& tag) {
    return WantsBitonal(tag);
}

// A side always gives a picture: switching one camera off switches the other one on, until the first one is back.
template <Camera camera, SettingName other, SettingName count>
void CountPictures(SDKTagBaseC& tag) {
    if (IsUnrestricted(tag)) return;
    const TagLong isOn = tag.GetLong();
    if (InDialog(tag)) {
        // A mark here means that the camera is on merely in place of the other one. It goes as
        // soon as the camera's own switch is stored, since from then on that is the user's choice.
        auto& standsIn = Driver(tag).standsIn;
        standsIn[camera] = false;
        if (!isOn && !IsOn<other>(tag)) {
            Set<other>(tag, 1);
            // Marked after the store, not before: storing the other switch runs its own
            // CountPictures, which clears this mark. Example: colour is switched off while black
            // and white is off; black and white goes on and is marked, and switching colour on
            // again turns it off.
            standsIn[OtherCamera(camera)] = true;
        } else if (isOn && standsIn[OtherCamera(camera)]) {
            // This doesn't bounce back: when the other switch's CountPictures runs, this camera is
            // already on, so nothing has to stand in.
            Set<other>(tag, 0);
        }
    }
    // The other switch is read again here, as the lines above may have changed it. In a dialog the
    // sum is 1 or 2.
    tag.Other(count).SetLong(0, isOn + tag.Other(other).GetLong());
    // The picture on show may be one that has just gone, so the window is chosen anew.
    ShowPicture(tag);
}

template <Condition scans, bool OstrelFeatures::*seesColour>
bool HasColourCamera(SDKTagBaseC& tag) {
    // Says whether the switch can be used, not whether it is on.
    return scans(tag) && Has<seesColour>(tag) && !WantsBitonal(tag);
}

// With both cameras on, the user chooses which picture comes first. Else the one that there is does.
template <SettingName colour, SettingName bitonal>
SDKChoiceBaseC ImageOrders(SDKTagBaseC& tag) {
    if (IsUnrestricted(tag) || (IsOn<colour>(tag) && IsOn<bitonal>(tag))) return List({0, 1});
    // Colour alone gives 0, "Color First"; black and white alone gives 1. With neither on it is 1,
    // too.
    return One(!IsOn<colour>(tag));
}

}  // namespace

// "CameraSelect" is read through FetchCamera, so a camera that stands in for the chosen one leads
// to its own window. Outside a dialog that follows its user, the application's "Window" is left
// alone.
void ostrel::rules::ShowPicture(SDKTagBaseC& tag) {
    if (FollowsUser(tag))
        Set<"Window">(tag, Driver(tag).cameraWindows.at(tag.Other("CameraSelect").GetLong()));
}

// Each CountPictures names its own camera, the other switch of the same side and that side's
// count. The three have to match, or one side would switch and count the other's pictures.
std::span<const Setting> CameraSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "Window", .choice = Windows, .declared = Always, .readOnly = HasOneSide, .afterStore = SelectWhole},
        {.name = "SubWindowCount", .keys = {"Window"}},
        {.name = "SideIndex", .followsWindow = true, .choice = List({0, 1}), .fetch = SideOfWindow},

        {.name = "CameraSelect", .choice = Cameras, .saved = true, .fetch = FetchCamera, .afterStore = ShowPicture,
         .texts = {{FrontColour, "Front - color"}, {FrontBitonal, "Front - black and white"},
                   {BackColour, "Back - color"}, {BackBitonal, "Back - black and white"}}},
        {.name = "CameraEnableFC", .choice = ColourSwitch<&OstrelFeatures::seesFrontInColour>,
         .enabled = HasColourCamera<ScansFront, &OstrelFeatures::seesFrontInColour>, .saved = true,
         .afterStore = CountPictures<FrontColour, "CameraEnableFB", "WindowCountFront">},
        {.name = "CameraEnableFB", .choice = BitonalSwitch, .fallback = OnIfBitonalOnly, .enabled = ScansFront,
         .saved = true, .afterStore = CountPictures<FrontBitonal, "CameraEnableFC", "WindowCountFront">},
        {.name = "CameraEnableBC", .choice = ColourSwitch<&OstrelFeatures::seesBackInColour>,
         .enabled = HasColourCamera<ScansBack, &OstrelFeatures::seesBackInColour>, .saved = true,
         .afterStore = CountPictures<BackColour, "CameraEnableBB", "WindowCountBack">},
        {.name = "CameraEnableBB", .choice = BitonalSwitch, .fallback = OnIfBitonalOnly, .enabled = ScansBack,
         .saved = true, .afterStore = CountPictures<BackBitonal, "CameraEnableBC", "WindowCountBack">},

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
