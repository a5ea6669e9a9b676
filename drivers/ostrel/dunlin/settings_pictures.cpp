// Pages, cropping, tone, colours, and telling colour pages from others.

#include "drivers/ostrel/dunlin/settings.h"

using namespace choice;
using namespace dunlin;
using namespace ostrel::rules;

namespace {

// ---- Resolution and rotation

bool HasOwnResolution(SDKTagBaseC& tag) {
    // The first test settles it for a window that is not negative and for scans of the back alone.
    // In a dialog "CameraEnableFC" decides next. Elsewhere, the resolution is open only with fewer
    // than two front windows and a first picture that hasn't 8 bits per sample.
    if (tag.Other("Window").GetLong() >= 0 || Is<"ScanType", scan_type::BackOnly>(tag)) return true;
    if (InDialog(tag)) return !IsOn<"CameraEnableFC">(tag);
    return tag.Other("WindowCountFront").GetLong() < 2 && OfFirstPicture<"BitsPerSample">(tag) != 8;
}

// Quarter turns clockwise as users choose them, and as "TotalOrientation" has them.
constexpr int turns[] = {1, 4, 3, 2};

// Offers a turn only where "TotalOrientation" offers its counterpart in turns. If that has just 1
// and 4, users get 1 and 2.
SDKChoiceBaseC Rotations(SDKTagBaseC& tag) {
    const SDKChoiceBaseC orientations = tag.Other("TotalOrientation").GetChoice();
    SDKChoiceBaseC rotations;
    for (int rotation = 1; rotation <= 4; ++rotation)
        if (orientations.Offers(turns[rotation - 1])) rotations.Add(rotation);
    return rotations;
}
TagLong FetchRotation(SDKTagBaseC& tag, int) {
    // The table is its own inverse, so reading and storing share it. Adding 3 is one step back
    // modulo 4 and keeps the index from going negative: orientation 4 gives index 3 and so
    // rotation 2, "90 Degrees".
    return turns[(tag.Other("TotalOrientation").GetLong() + 3) % 4];
}
// Users turn sheets, and so all pictures of them.
void StoreRotation(SDKTagBaseC& tag, int, TagLong value) {
    // The value must be from 1 to 4, as Rotations offers it, or the index leaves the table.
    const TagLong orientation = turns[value - 1];
    if (!FollowsUser(tag)) return Set<"TotalOrientation">(tag, orientation);
    for (const int window : usualCameraWindows)
        SetOfWindow(tag.GetDriver(), window, "TotalOrientation", orientation);
}

// ---- Borders are a picture's own, but users choose them for both of a side

void ShareBorder(SDKTagBaseC& tag) {
    TakeWholePage(tag);
    if (!FollowsUser(tag)) return;
    // Read before the window changes, because afterwards the same tag speaks of the other picture.
    // TakeWholePage then has to run a second time, for that picture.
    const SDKRatC border = tag.GetRat();
    SDKTagBaseC& window = tag.Other("Window");
    const KeyValue other(window, OtherPicture(static_cast<int>(window.GetLong())));
    tag.SetRat(0, border);
    TakeWholePage(tag);
}

// ---- Area

template <Axis axis, SettingName position>
SDKChoiceBaseC DotsOffered(SDKTagBaseC& tag) {
    // Both ends of the range pass through GetDotsToCome, so they are sizes that can really come.
    // The position is taken off the maximum first, because an area that begins further in has less
    // room left. The largest size is also the default.
    const Extent<int> limits = tag.GetDriver().GetAxisLimits(axis);
    const auto toCome = [&](TagLong dots) { return GetDotsToCome(tag.GetDriver(), axis, dots); };
    const TagLong most = toCome(limits.maximum - tag.Other(position).GetLong());
    return Range(toCome(limits.minimum), most, 1, most);
}
template <Axis axis>
TagLong FetchDots(SDKTagBaseC& tag, int element) {
    // Answers what will come and not what was asked for: 1700 stored dots across the feed read as
    // 1728, the next multiple of 32, if the scanner is wide enough.
    return GetDotsToCome(tag.GetDriver(), axis, StandardFetch(tag, element));
}

// ---- Cropping

SDKRatC FixedIfWhite(SDKTagBaseC& tag) {
    return hasWhiteBackground(tag);
}

// Deskewing can be chosen only with "Cropping" at 0, "Automatic". With a white background it can't
// be chosen at all.
bool IsCroppedPlainly(SDKTagBaseC& tag) {
    return !hasWhiteBackground(tag) && Is<"Cropping", 0>(tag);
}
// The condition turns into the number 1 or 0, so deskewing falls back to on, except for fixed
// areas and white backgrounds.
SDKRatC OnUnlessFixed(SDKTagBaseC& tag) {
    return !hasWhiteBackground(tag) && !IsFixedArea(tag);
}

// ---- Grey of a colour camera

bool CanTakeColoursOut(SDKTagBaseC& tag) {
    // Here the window is negative and the scan takes more than the back alone. In that state
    // "CameraEnableFC" locks the grey switch, while a window chosen by itself keeps it.
    const bool showsBack = tag.Other("Window").GetLong() < 0 && !Is<"ScanType", scan_type::BackOnly>(tag);
    return !IsBitonal(tag) && !(showsBack && IsOn<"CameraEnableFC">(tag));
}
// Must agree with GreyInUse: where 1 is the only choice, the value in use has to be 1 as well.
SDKChoiceBaseC GreySwitch(SDKTagBaseC& tag) {
    return Has<&OstrelFeatures::beginsBitonal>(tag) ? One(1) : List({0, 1});
}
SDKRatC GreyInUse(SDKTagBaseC& tag) {
    return Has<&OstrelFeatures::beginsBitonal>(tag) ? SDKRatC(1) : OwnValue(tag);
}
// One switch for both sides.
TagLong FetchSharedGrey(SDKTagBaseC& tag, int element) {
    // Window 0 is replaced by 1 while FetchGrey looks, and any other window is asked itself.
    // StoreGrey writes both colour cameras alike, so either side can answer for the two.
    SDKTagBaseC& window = tag.Other("Window");
    const TagLong selected = window.GetLong();
    const KeyValue picture(window, selected ? selected : 1);
    return FetchGrey(tag, element);
}
// Grey means one sample per pixel and colour three. Both colour cameras are written whichever
// window is selected, which keeps the single switch true for front and back.
void StoreGrey(SDKTagBaseC& tag, int, TagLong value) {
    if (IsUnrestricted(tag)) return;
    for (const Camera camera : {FrontColour, BackColour})
        SetOfWindow(tag.GetDriver(), Driver(tag).cameraWindows[camera], "SamplesPerPixel", value ? 1 : 3);
}

// The limit is exclusive: 399 dpi passes and 400 doesn't. Pictures must also be unturned, and
// "Binarization" 2 and 3 rule it out.
bool KeepsHalftones(SDKTagBaseC& tag) {
    constexpr int fine = 400;
    return IsBitonal(tag) && Is<"Binarization", -1, 0, 1>(tag) &&
           tag.Other("XResolution").GetRat() < SDKRatC(fine) && Is<"UIRotation", 1>(tag);
}

// ---- Colour pages are told by how much colour they have: three usual amounts, or the user's own

enum PageType { Custom = 1 };
constexpr int usualThreshold = 20;
// Types are the negative values of "DetectPageType". The amounts must differ from each other,
// since NameAmounts finds the type again by its amount, and they must lie within the 1 to 200 that
// "ACDAmount" offers.
constexpr struct { int type, amount; } usualAmounts[] = {{-1, 9}, {-2, 47}, {-3, 116}};

void TakeUsualAmounts(SDKTagBaseC& tag) {
    if (IsUnrestricted(tag)) return;
    // Off (0) and Custom (1) match no row, so choosing either leaves amount and threshold as they
    // were.
    for (const auto& [type, amount] : usualAmounts) {
        if (tag.GetLong() != type) continue;
        Set<"ACDAmount">(tag, amount);
        Set<"ACDThreshold">(tag, usualThreshold);
    }
}

// The way back from TakeUsualAmounts, run after either number is stored. Threshold 20 with amount
// 47 is named -2, "Medium"; amount 48, or threshold 21, makes it Custom. Off never results, which
// suits settings that are enabled only while detection is on.
void NameAmounts(SDKTagBaseC& tag) {
    if (IsUnrestricted(tag)) return;
    TagLong named = Custom;
    for (const auto& [type, amount] : usualAmounts)
        if (Is<"ACDThreshold", usualThreshold>(tag) && tag.Other("ACDAmount").GetLong() == amount)
            named = type;
    Set<"DetectPageType">(tag, named);
}

// The model must be able to detect colour, and "TogglePatch" must be off: while it is on, the page
// type can't be chosen.
bool CanDetectColour(SDKTagBaseC& tag) {
    return Has<&OstrelFeatures::detectsColour>(tag) && !IsOn<"TogglePatch">(tag);
}

// Needs a scanner that offers more than one number of samples, and a bitonal picture: FillBitonal
// is where the dropout fields get their values, FillColour doesn't touch them.
bool DropsColours(SDKTagBaseC& tag) {
    const bool seesThem = Can(tag).samples.size() > 1;
    return seesThem && IsBitonal(tag);
}

}  // namespace

// The rows are static because the answer is only a span over them, which has to stay valid after
// the call.
std::span<const Setting> DunlinPictureSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "CurrentColorRes", .type = TypeRational, .choice = Any(200)},
        {.name = "CurrentBinaryRes", .type = TypeRational, .choice = Any(200)},
        {.name = "XResolution", .enabled = HasOwnResolution,
         .store = StoreResolution<"CurrentBinaryRes", "CurrentColorRes">},
        {.name = "ScanOrientation", .keys = {"Window"}},
        {.name = "DataOrientation", .keys = {"Window"}},
        {.name = "UIRotation", .choice = Rotations, .fetch = FetchRotation, .store = StoreRotation,
         .viewOf = {"DataOrientation", "ScanOrientation"},
         .texts = {{1, "0 Degrees"}, {2, "90 Degrees"}, {3, "180 Degrees"}, {4, "270 Degrees"}}},
        {.name = "ImageWidth", .choice = DotsOffered<Horizontal, "XPosition">, .fetch = FetchDots<Horizontal>},
        {.name = "ImageLength", .choice = DotsOffered<Vertical, "YPosition">, .fetch = FetchDots<Vertical>},

        {.name = "Binarization", .choice = List({-1, 0, 1, 2, 3})},
        {.name = "ATP", .afterStore = KeepValue},
        {.name = "ColorToGray", .keys = {""}, .choice = GreySwitch, .fallback = GreyInUse, .enabled = CanTakeColoursOut,
         .fetch = FetchSharedGrey, .store = StoreGrey},
        {.name = "HalftoneRemoval", .enabled = KeepsHalftones},
        {.name = "Polarity"},
        {.name = "NoiseFilterType", .enabled = All<IsBitonal, Is<"Binarization", -1, 0, 1>>},

        {.name = "AggressiveCropping", .enabled = Not<hasWhiteBackground>},
        {.name = "DetectPageSize", .enabled = Not<hasWhiteBackground>},
        {.name = "CroppingType", .fallback = FixedIfWhite,
         .enabled = All<Not<hasWhiteBackground>, Not<IsOn<"DetectPageSize">>>},
        {.name = "Cropping", .choice = List({0, 1, 2, 3}, 2), .fallback = 2, .enabled = Not<hasWhiteBackground>,
         .texts = {{0, "Automatic"}, {1, "Aggressive"}, {2, "Fixed"}, {3, "Relative To Document"},
                   {anyOther, "Invalid Value"}}},
        {.name = "AutoDeskew", .fallback = OnUnlessFixed, .enabled = IsCroppedPlainly},
        {.name = "YOverScanPixel", .keys = {"Window"}, .afterChange = ShareBorder},
        {.name = "XOverScanPixel", .keys = {"Window"}, .afterChange = ShareBorder},
        {.name = "YOverscanInch", .keys = {"Window"}},
        {.name = "XOverscanInch", .keys = {"Window"}},

        {.name = "ColorDropoutEnable", .choice = List({0, 1}), .enabled = All<DropsColours, Not<Is<"Binarization", 2>>>},
        {.name = "ColorDropout", .enabled = DropsColours, .afterStore = KeepValue},
        {.name = "ColorDropoutBackground", .keys = {"Window"}},
        {.name = "ColorDropoutThreshold", .keys = {"Window"}},
        {.id = 5791, .name = "ColorDropoutEnhanced", .choice = List({0, 1}, 1), .fallback = 1,
         .enabled = IsOn<"ColorDropout">},
        {.name = "ColorTable"},

        {.id = 5792, .name = "DetectPageType", .keys = {"SideIndex"}, .choice = Range(-3, Custom, 1, 0),
         .enabled = CanDetectColour, .afterStore = TakeUsualAmounts,
         .texts = {{-3, "High"}, {-2, "Medium"}, {-1, "Low"}, {0, "Off"}, {Custom, "Custom"},
                   {anyOther, "Invalid Value"}}},
        {.id = 5798, .name = "ACDAmount", .keys = {"SideIndex"}, .choice = Range(1, 200), .fallback = 1,
         .enabled = IsOn<"DetectPageType">, .afterStore = NameAmounts},
        {.id = 5799, .name = "ACDThreshold", .keys = {"SideIndex"}, .choice = Range(0, 100, 1, 50), .fallback = 50,
         .enabled = IsOn<"DetectPageType">, .afterStore = NameAmounts},
        {.name = "UIACDCustomEnabled", .choice = List({0, 1}, 1), .enabled = Is<"DetectPageType", Custom>},
        {.name = "ACDLearnModeEnabled", .choice = List({0, 1}, 1), .enabled = IsOn<"DetectPageType">},
    };
    // clang-format on
    return settings;
}
