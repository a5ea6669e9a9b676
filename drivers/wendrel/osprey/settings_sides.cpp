// Which sides, how many pictures of each, and what dialogs show of that.
#include <cmath>
#include <utility>

#include "drivers/wendrel/osprey/settings.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

using namespace choice;
using namespace osprey::rules;

namespace {

// ---- Windows

SDKChoiceBaseC Windows(SDKTagBaseC& tag) {
    // 0 stands for both sides, positive numbers for the front and negative ones for the back. 2
    // and -2 are offered only with two pictures or unrestricted access.
    return IsUnrestricted(tag) || HasTwoPictures(tag) ? Range(-2, 2, 1, 0) : Range(-1, 1, 1, 0);
}

// Parts 1 to 3 exist only with one picture of each side; with two, 0 is all that is left.
SDKChoiceBaseC SubWindows(SDKTagBaseC& tag) {
    return IsUnrestricted(tag) || !HasTwoPictures(tag) ? Range(0, 3) : One(0);
}

// ---- Resolution: the settings tell that of the picture in black and white; the other one may be coarser

constexpr SDKRatC coarsest(100);  // that the scanner knows

// At 400 dots an inch and a rate of 3 this gives 133, not 133 1/3.
SDKRatC Coarse(SDKTagBaseC& tag, TagLong times) {  // in whole dots, as the scanner has it
    return (tag.Other("XResolution").GetRat() / SDKRatC(times)).Whole();
}
template <SettingName rate>
SDKRatC FetchCoarse(SDKTagBaseC& tag, int) {
    // The stored rate may be too high for the present resolution. At 300 with rate 4 it would be
    // 75, below what the scanner knows, so rate 3 and 100 are reported. The rate itself isn't
    // changed: back at 600 it gives 150 again. Rate 1 ends the loop even when the full resolution
    // is below the limit.
    TagLong times = tag.Other(rate).GetLong();
    while (times > 1 && Coarse(tag, times) < coarsest)
        --times;  // chosen when there were more dots to an inch
    return Coarse(tag, times);
}
template <SettingName rate>
void StoreCoarse(SDKTagBaseC& tag, int, SDKRatC value) {
    // Zero would be a division by zero below, and a negative resolution has no rate; both leave
    // the setting as it was.
    if (value <= SDKRatC(0)) return;
    const double times = (tag.Other("XResolution").GetRat() / value).ToDouble();
    // Only the rate is kept, so a value between the steps moves to the nearest rate: at 600,
    // asking for 250 gives 2.4, hence 2, and reads back as 300. Asking for 100 gives 6, is limited
    // to 4 and reads back as 150. The limits are long because std::lround returns long and
    // std::clamp wants one type.
    tag.Other(rate).SetLong(0, std::clamp(std::lround(times), 1L, 4L));
}
// The full resolution is there in any case, so the list is never empty. At 300 it is 300, 150 and
// 100, as a quarter would be 75. FetchCoarse uses the same limit, so what it reports is in this
// list.
SDKChoiceBaseC CoarseResolutions(SDKTagBaseC& tag) {
    std::vector<SDKRatC> resolutions{Coarse(tag, 1)};
    for (const int times : {2, 3, 4})
        if (IsUnrestricted(tag) || !(Coarse(tag, times) < coarsest))
            resolutions.push_back(Coarse(tag, times));
    return ListOf(resolutions);
}

// A second name for "XResolution" without a value of its own: fetch, store and choice all go to
// that setting.
SDKRatC FetchFine(SDKTagBaseC& tag, int) {
    return tag.Other("XResolution").GetRat();
}
void StoreFine(SDKTagBaseC& tag, int, SDKRatC value) {
    tag.Other("XResolution").SetRat(0, value);
}
SDKChoiceBaseC FineResolutions(SDKTagBaseC& tag) {
    return tag.Other("XResolution").GetChoice();
}

// ---- The scan area is that of the sheet, whichever picture is looked at

void StoreArea(SDKTagBaseC& tag, int element, SDKRatC value) {
    const TagLong window = tag.Other("Window").GetLong();
    // With "MySide2" at 1 and two pictures the dialog selects window 2 to stand for both sides, so
    // it counts like 0 here. Window 2 with "MySide2" at 2 means the front alone. Unrestricted
    // access writes one side at a time.
    const bool isForBoth = !IsUnrestricted(tag) && (window == 0 || (window == 2 && Is<"MySide2", 1>(tag)));
    for (const TagLong side : {1, -1}) {
        // Sides are compared by sign, so -2 writes to -1, and 2 to 1. Under unrestricted access
        // window 0 counts as the front, not being negative.
        if (!isForBoth && (window < 0) != (side < 0)) continue;
        // The area is kept under 1 and -1 only, whichever picture is selected; the window is
        // switched for this one write.
        const KeyValue selected(tag.Other("Window"), side);
        tag.SetCellRat(element, value);
    }
}

bool IsAreaFree(SDKTagBaseC& tag) {
    return !Osprey(tag).DeliversWholePage();
}

// ---- Parts of the page with a brightness of their own

bool CanHaveParts(SDKTagBaseC& tag) {
    // A brightness for each part makes sense only for a single picture in black and white with
    // manual brightness. Cropping is excluded too.
    return !HasTwoPictures(tag) && IsBitonal(tag) && !IsOn<"BrightnessAuto">(tag) && !IsOn<"Crop2">(tag);
}

// Users tick those that count. Applications say how many do.
void CountParts(SDKTagBaseC& tag) {
    // An application sets the count itself, and counting ticks would overwrite it.
    if (!InDialog(tag) || IsUnrestricted(tag)) return;
    int count = 0;
    for (const int part : {1, 2, 3}) {
        const KeyValue selected(tag.Other("SubWindow"), part);
        // Cells are read directly, part by part. With parts 1 and 3 ticked the count is 2.
        count += tag.GetCellLong() != 0;
    }
    tag.Other("SubWindowCount").SetLong(0, count);
}

// The buttons are numbered one higher than the parts: parts 1, 2 and 3 are 2, 3 and 4.
TagLong FetchPart(SDKTagBaseC& tag, int) {
    return tag.Other("SubWindow").GetLong() + 1;
}
void StorePart(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("SubWindow").SetLong(0, value - 1);
}

SDKChoiceBaseC FrontAndBack(SDKTagBaseC& tag) {
    return ScansBothSides(tag) ? List({0, 1}) : One(0);
}
// Any negative window is the back, so -2 counts as well, and 0 is shown as the front.
TagLong FetchBack(SDKTagBaseC& tag, int) {
    return tag.Other("Window").GetLong() < 0;
}
void StoreBack(SDKTagBaseC& tag, int, TagLong isBack) {
    // The part is remembered before the window changes and stored again afterwards, so the user
    // stays at the same part on the other side.
    const TagLong part = tag.Other("SubWindow").GetLong();
    tag.Other("Window").SetLong(0, isBack ? -1 : 1);
    tag.Other("SubWindow").SetLong(0, part);
}

// ---- Whose settings dialogs show: both sides, one of them, and which of two pictures

SDKChoiceBaseC Sides(SDKTagBaseC& tag) {
    // 1 to 3 are both sides, front and back. With two pictures these mean the ones in black and
    // white, and 4 to 6 are the same three for the grey or coloured ones.
    return Range(1, IsUnrestricted(tag) || HasTwoPictures(tag) ? 6 : 3);
}

void SelectWindow(SDKTagBaseC& tag) {
    if (IsUnrestricted(tag)) return;
    // Indexed by "MySide2" less one. With two pictures, both sides (1) and the front (2) select
    // window 2 alike, because no window stands for both pictures in black and white.
    // ShareSecondPicture and StoreArea tell the cases apart by "MySide2" and write the back too.
    constexpr TagLong ofOnePicture[] = {0, 1, -1}, ofTwoPictures[] = {2, 2, -2, 0, 1, -1};
    const auto side = static_cast<std::size_t>(tag.GetLong() - 1);
    const std::span<const TagLong> windows = HasTwoPictures(tag) ? std::span<const TagLong>(ofTwoPictures)
                                                                 : std::span<const TagLong>(ofOnePicture);
    // A value left over from two pictures may lie past the shorter table: 5 with one picture
    // selects window 0. A value below 1 becomes a huge unsigned index and ends there too.
    tag.Other("Window").SetLong(0, side < windows.size() ? windows[side] : 0);
}

std::string SideText(SDKTagBaseC& tag, TagLong value) {
    constexpr TagLong both = 1, front = 2, back = 3, picturesEach = 3;
    // Folds 4 to 6 onto 1 to 3, so 5 is the front, (5 - 1) % 3 + 1 = 2.
    const TagLong side = (value - 1) % picturesEach + 1;
    // When one side is scanned, "both" is called the front, which is all there is.
    const bool isBoth = side == both && ScansBothSides(tag);
    if (!HasTwoPictures(tag)) return Localised(isBoth ? "Both" : side == back ? "Back" : "Front");
    if (value <= picturesEach)
        return Localised(isBoth ? "Both(Binary)" : side == back ? "Back(Binary)" : "Front(Binary)");
    static_assert(front == 2);
    // Colour or grey is asked of window 1. The window selected at the moment may be the picture in
    // black and white, which would give the wrong name.
    const KeyValue first(tag.Other("Window"), 1);
    if (tag.Other("SamplesPerPixel").GetLong() == 3)
        return Localised(isBoth ? "Both(Color)" : side == back ? "Back(Color)" : "Front(Color)");
    return Localised(isBoth ? "Both(Gray)" : side == back ? "Back(Gray)" : "Front(Gray)");
}

template <int side>
TagLong IsSideChosen(SDKTagBaseC& tag, int) {
    return tag.Other("MySide2").GetLong() == side;
}
// Only the tick counts. The button that loses it needs nothing done, since all of them read their
// state from "MySide2"; acting on the clearing could undo the new choice.
template <int side>
void ChooseSide(SDKTagBaseC& tag, int, TagLong isChosen) {
    if (isChosen) tag.Other("MySide2").SetLong(0, side);
}
// 4 to 6 need a second picture, and the buttons for one side need a scan of both. A one-sided scan
// with one picture therefore leaves button 1 alone.
template <int side>
bool IsSideThere(SDKTagBaseC& tag) {
    const bool isOneSide = side != 1 && side != 4;
    return (side <= 3 || HasTwoPictures(tag)) && (!isOneSide || ScansBothSides(tag));
}

template <int side>
Setting SideButton(const char* name) {
    return {.name = name,
            .choice = List({0, 1}),
            .enabled = side == 4 ? HasTwoPictures : IsSideThere<side>,
            .visible = IsSideThere<side>,
            .saved = false,
            .fetch = IsSideChosen<side>,
            .store = ChooseSide<side>};
}

// ---- The pictures beside them

enum Pictures {
    // The numbers are the values of "MyMode" and can't be renumbered freely: SidePicture treats
    // the whole range from 1 to Grey as grey and so covers the gap here.
    Binary = 0,
    Grey = 4,
    Colour = 5,
    BinaryAndColour = 6,
    BinaryAndGrey = 7,
    AutoColour = 8
};  // "MyMode"

// A click on a picture is one on the radio button beside it.
void Focus(SDKTagBaseC& tag, int radio) {
    // Without an open dialog there is nothing to focus, and the setting alone has been changed.
    if (const HWND dialog = Osprey(tag).dialogWindow) SetFocus(GetDlgItem(dialog, radio));
}

template <int side>
void PickSide(SDKTagBaseC& tag, int, TagLong) {
    // Control numbers of the six radio buttons in the order of "MySide2". They have to agree with
    // the dialog.
    constexpr int radios[] = {1007, 1010, 1013, 1017, 1022, 1029};
    tag.Other("MySide2").SetLong(0, side);
    Focus(tag, radios[side - 1]);
}

// Icons 4 to 6 show 1 for colour and 2 for grey; icon 4 adds 2 for a one-sided scan, so it reaches
// 4. Icons 1 to 3 show 1 for black and white, 2 for grey and 3 for colour, and modes with two
// pictures give 1 there. Icon 1 adds 3 for a one-sided scan: mode 5 then gives 6. The upper limits
// given to SideIcon in the table follow from this.
template <int side>
TagLong SidePicture(SDKTagBaseC& tag, int) {
    const TagLong mode = tag.Other("MyMode").GetLong();
    if (side > 3) {
        const bool isColour = mode == BinaryAndColour || mode == AutoColour;
        return (side == 4 && !ScansBothSides(tag) ? 3 : 1) + !isColour;
    }
    const TagLong kind = 1 <= mode && mode <= Grey ? 2 : mode == Colour ? 3 : 1;
    return side == 1 && !ScansBothSides(tag) ? kind + 3 : kind;
}

// "pictures" has to be the highest number that SidePicture can return for this side. Storing any
// value is a click, and the value itself is ignored.
template <int side>
Setting SideIcon(const char* name, TagLong pictures) {
    return {.name = name,
            .choice = Range(1, pictures),
            .visible = IsSideThere<side>,
            .saved = false,
            .fetch = SidePicture<side>,
            .store = PickSide<side>};
}

// ---- How a sheet is bound, and both sides as one page

template <SettingName name, TagLong value, int radio>
void Choose(SDKTagBaseC& tag, int, TagLong) {
    // The click means this fixed value, whatever was stored in the icon.
    tag.Other(name).SetLong(0, value);
    Focus(tag, radio);
}
// The icon's own value is fixed at 1 and carries nothing. It is enabled together with the setting
// it stands for, so a click can't change what is disabled.
template <SettingName name, TagLong value, int radio>
Setting ChoiceIcon(const char* icon) {
    return {.name = icon,
            .choice = One(1),
            .enabled = IsEnabledAs<name>,
            .saved = false,
            .store = Choose<name, value, radio>};
}

// Applications may set this before they choose to scan both sides. A dialog offers it once both
// sides are scanned, also when they are joined into one page.
bool CanTurnBack(SDKTagBaseC& tag) {
    return !InDialog(tag) || ScansBothSides(tag) || IsOn<"DoubleExposure">(tag);
}

bool CanJoinSides(SDKTagBaseC& tag) {
    constexpr int longest = 17;  // inches
    if (IsAutoColour(tag)) return false;
    const PageDimensions page = GetPageDimensions(tag.GetDriver(), false);
    // A longer page is accepted only when it is cropped with "CropOption" at 0. Exactly 17 inches
    // is still allowed.
    return page.length <= SDKRatC(longest) || (IsOn<"Crop2">(tag) && !IsOn<"CropOption">(tag));
}

// The driver scans both sides by itself then, though one page comes of each sheet. Whoever doesn't want it any more gets back
// what he had.
void ChooseOnePage(SDKTagBaseC& tag) {
    // This row has its own afterChange, so the general call to ForgetPreset isn't added for it.
    ForgetPreset(tag);
    SDKTagBaseC& sides = tag.Other("ScanType");
    if (tag.GetLong()) {
        // Has to be read before the next line overwrites the scan type.
        Osprey(tag).joinsFromDuplex = sides.GetLong() == scan_type::Duplex;
        sides.SetLong(0, scan_type::Feeder);
        // Must follow the store above: StopComingApart runs after it and takes Feeder for a wish
        // for one side. Left set, that would keep ComesApart from giving both sides when joining
        // becomes impossible.
        Osprey(tag).wantsOneSide = false;
        return;
    }
    // The memory is cleared in any case, so it is used once. Both sides come back only if they
    // were scanned before joining and the scan type hasn't been changed since.
    if (std::exchange(Osprey(tag).joinsFromDuplex, false) && sides.GetLong() == scan_type::Feeder)
        sides.SetLong(0, scan_type::Duplex);
    // Only when joining is turned off: the dialog goes back to showing both sides.
    tag.Other("MySide2").SetLong(0, 1);
}

// Where both sides can't be one page they come one by one, until the user or an application says otherwise.
bool ComesApart(SDKTagBaseC& tag) {
    // The cell is read rather than the value, because the question is what was chosen although the
    // setting is disabled now, for instance after a page longer than 17 inches was set.
    SDKTagBaseC& joined = tag.Other("DoubleExposure");
    return joined.GetCellLong() && !joined.IsEnabled() && !Osprey(tag).wantsOneSide;
}
TagLong FetchSides(SDKTagBaseC& tag, int) {
    return ComesApart(tag) || Is<"ScanType", scan_type::Duplex>(tag);
}
void StoreSides(SDKTagBaseC& tag, int, TagLong both) {
    tag.Other("ScanType").SetLong(0, both ? scan_type::Duplex : scan_type::Feeder);
}
void StopComingApart(SDKTagBaseC& tag) {
    // Storing a scan type settles the matter, so the old wish for one page is dropped and can't
    // return with a shorter page. It must come before wantsOneSide is set, as ComesApart depends
    // on that. The cell is written directly; a full store could lead to ChooseOnePage, which
    // stores the scan type again.
    if (ComesApart(tag)) tag.Other("DoubleExposure").SetCellLong(0, 0);
    // Feeder chosen by a user or a restricted application counts as a wish for one side. Any other
    // type takes the wish back.
    if (!tag.GetDriver().UsesScanCopy())
        Osprey(tag).wantsOneSide = !IsUnrestricted(tag) && tag.GetCellLong() == scan_type::Feeder;
}

}  // namespace

void osprey::rules::ShareWithOtherSide(SDKTagBaseC& tag) {
    SDKTagBaseC& window = tag.Other("Window");
    // The other side is the negative number, so 1 goes with -1 and 2 with -2. 0 has no
    // counterpart, and unrestricted access sets each side by itself.
    const TagLong side = window.GetLong();
    if (side == 0 || IsUnrestricted(tag)) return;
    if (tag.GetType() == TypeAscii) {
        // Read before the window is switched, otherwise the other side's own value would be copied
        // onto itself. The same holds for numbers below.
        const std::string text = tag.GetCellAscii();
        const KeyValue other(window, -side);
        tag.SetCellAscii(text);
    } else {
        const TagLong value = tag.GetCellLong();
        const KeyValue other(window, -side);
        tag.SetCellLong(0, value);
    }
}

// Window 2 alone isn't enough, since it is also selected for the front by itself. Only "MySide2"
// at 1 means that the dialog shows both.
void osprey::rules::ShareSecondPicture(SDKTagBaseC& tag) {
    if (Is<"Window", 2>(tag) && Is<"MySide2", 1>(tag)) ShareWithOtherSide(tag);
}

// The coarse resolutions differ in the rate they read and write: two rows use "ResolutionRate",
// the one for automatic colour its own. All four measures of the area go through StoreArea, so a
// rectangle can't end up half on one side. The last number of each ChoiceIcon is the radio button
// that gets the focus, and the one before it must be a value in the choice of the named setting.
std::span<const Setting> SideSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "Window", .choice = Windows},
        {.name = "SubWindow", .choice = SubWindows},
        {.name = "SubWindowCount", .keys = {"Window"}, .choice = Range(0, 3)},
        {.name = "WindowCountFront", .choice = List({1, 2})},
        {.name = "WindowCountBack", .choice = List({1, 2})},
        {.name = "SubWindowEnabled", .choice = List({0, 1}), .enabled = CanHaveParts, .saved = true},
        {.name = "SubWindowEnabled2", .keys = {"Window", "SubWindow"}, .choice = List({0, 1}), .enabled = CanHaveParts,
         .saved = true, .afterStore = CountParts},
        {.name = "SubWindowButton", .choice = List({2, 3, 4}), .saved = false, .fetch = FetchPart, .store = StorePart},
        {.name = "FrontBackButton", .choice = FrontAndBack, .saved = false, .fetch = FetchBack, .store = StoreBack,
         .texts = {{0, "Front"}, {1, "Back"}}},
        {.name = "MultiStreamEnabled", .choice = One(0), .enabled = All<HasTwoPictures, Not<IsAutoColour>>, .saved = false},

        {.name = "ResolutionRate", .choice = List({1, 2, 3, 4}), .saved = true},
        {.name = "XResolutionUI", .type = TypeRational, .choice = FineResolutions, .saved = false, .fetch = FetchFine,
         .store = StoreFine},
        {.name = "SubResolution", .type = TypeRational, .choice = CoarseResolutions, .saved = false,
         .fetch = FetchCoarse<"ResolutionRate">, .store = StoreCoarse<"ResolutionRate">},
        {.name = "SubResolutionDummy", .type = TypeRational, .choice = CoarseResolutions, .saved = false,
         .fetch = FetchCoarse<"ResolutionRate">, .store = StoreCoarse<"ResolutionRate">},
        {.id = 1805, .name = "ResolutionRateAutoColor", .choice = List({1, 2, 3, 4})},
        {.name = "SubResolutionAutoColor", .type = TypeRational, .choice = CoarseResolutions, .saved = false,
         .fetch = FetchCoarse<"ResolutionRateAutoColor">, .store = StoreCoarse<"ResolutionRateAutoColor">},

        {.name = "XPositionInch", .store = StoreArea},
        {.name = "YPositionInch", .store = StoreArea},
        {.name = "ImageWidthInch", .store = StoreArea},
        {.name = "ImageLengthInch", .store = StoreArea},
        {.name = "AreaEnabled", .choice = One(0), .enabled = IsAreaFree, .saved = false},

        {.name = "MySide2", .choice = Sides, .saved = false, .afterStore = SelectWindow, .text = SideText},
        SideButton<1>("MySideRadio1"),
        SideButton<2>("MySideRadio2"),
        SideButton<3>("MySideRadio3"),
        SideButton<4>("MySideRadio4"),
        SideButton<5>("MySideRadio5"),
        SideButton<6>("MySideRadio6"),
        SideIcon<1>("SideIcon1", 6),
        SideIcon<2>("SideIcon2", 3),
        SideIcon<3>("SideIcon3", 3),
        SideIcon<4>("SideIcon4", 4),
        SideIcon<5>("SideIcon5", 2),
        SideIcon<6>("SideIcon6", 2),
        {.name = "ChromaIcon1", .choice = One(1), .visible = HasColours, .saved = false},
        {.name = "ChromaIcon2", .choice = One(1), .visible = HasColours, .saved = false},

        {.name = "ScanType", .afterStore = StopComingApart},
        {.name = "MyScanType", .fetch = FetchSides, .store = StoreSides},
        {.id = 1806, .name = "DuplexType", .choice = List({0, 1}), .enabled = CanTurnBack, .readOnly = IsSideLocked,
         .texts = {{0, "Book"}, {1, "Calendar"}}},
        {.id = 1811, .name = "DoubleExposure", .choice = List({0, 1}), .enabled = CanJoinSides, .readOnly = IsSideLocked,
         .afterChange = ChooseOnePage},
        {.name = "DoubleExposureKind", .choice = List({0, 1, 2, 3}), .enabled = IsOn<"DoubleExposure">, .readOnly = IsSideLocked,
         .saved = true,
         .texts = {{0, "Front | Back"}, {1, "Back | Front"}, {2, "Front above back"}, {3, "Back above front"}}},
        ChoiceIcon<"DuplexType", 1, 1033>("CalendarIcon"),
        ChoiceIcon<"DuplexType", 0, 1032>("BookIcon"),
        ChoiceIcon<"DoubleExposureKind", 1, 1039>("H21Icon"),
        ChoiceIcon<"DoubleExposureKind", 2, 1040>("V12Icon"),
        ChoiceIcon<"DoubleExposureKind", 3, 1041>("V21Icon"),
        ChoiceIcon<"DoubleExposureKind", 0, 1035>("H12Icon"),
    };
    // clang-format on
    return settings;
}
