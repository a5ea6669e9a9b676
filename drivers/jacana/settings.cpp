// What the VK-38 can be set to, one row each. Rows with a standard name state only what differs from the kit's.
#include "drivers/jacana/driver.h"
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "kit/settings/variant.h"
#include "platform/system/ini.h"

using namespace choice;

namespace {

// Asked through the driver that owns the setting, so the answer can differ from one driver object
// to the next although the table is shared. Rows use it in two places: as "declared" and as
// "enabled", there often by way of Prints.
bool HasEndorser(SDKTagBaseC& tag) {
    return DriverOf<JacanaDriverC>(tag).HasEndorser();
}
// FrameDeletion and Filter depend on this alone. The clean-up settings for black and white images
// reach it through CleansUp.
bool HasProcessor(SDKTagBaseC& tag) {
    return DriverOf<JacanaDriverC>(tag).HasProcessor();
}
// Only the glass is excluded. With "ScanType" at Automatic this still holds, so double feed
// detection, separators, long pages and the like can be set before it is known where the sheet
// will come from.
bool Feeds(SDKTagBaseC& tag) {
    return !Is<"ScanType", scan_type::Flatbed>(tag);
}
// EndorserStringEnable must not use this condition for its own row. Once switched off it would be
// disabled by its own value and could not be switched on again, which is why that row asks for
// HasEndorser only.
constexpr Condition Prints = All<HasEndorser, IsOn<"EndorserStringEnable">>;
// The image type is part of the condition because these settings work on black and white images.
// Filter and FrameDeletion ask for HasProcessor alone and so stay enabled in grey and colour.
constexpr Condition CleansUp = All<HasProcessor, IsBitonal>;

// Section 0 is the whole side.
bool IsPartThere(SDKTagBaseC& tag) {
    // "SubWindow" may be 0 to 4 whatever the count is, so the rows of a section have to check this
    // themselves. With a count of 2, sections 0, 1 and 2 pass while 3 and 4 are disabled. Section
    // 0 passes even with a count of 0. The count is kept per "Window", so front and back can
    // differ.
    return tag.Other("SubWindow").GetLong() <= tag.Other("SubWindowCount").GetLong();
}

// In dialogs, a new section begins as a small part of the page that looks like the rest: choosing it changes nothing yet.
void StoreSectionCount(SDKTagBaseC& tag, int, TagLong count) {
    // Has to be read before the new count replaces it: the loop below uses it to tell new sections
    // from those the user has already set up.
    const TagLong before = tag.GetCellLong();
    // Stored ahead of the filling, so that IsPartThere already holds for the new sections while
    // their settings are written. It is also stored ahead of the early return, so the count
    // changes for every caller.
    tag.SetCellLong(0, count);
    // Outside a dialog, or when the setting is unrestricted, nothing but the count is touched.
    // Whoever sets it then gets the sections with the values they already had.
    if (!InDialog(tag) || IsUnrestricted(tag)) return;
    // The settings handled below have "SubWindow" among their keys, so one name stands for a
    // different value in each section. This helper runs a piece of work with the given section
    // chosen, and the work itself needs no section number.
    const auto in = [&part = tag.Other("SubWindow")](TagLong section, auto work) {
        // Needs a name: an unnamed temporary would be destroyed at the end of this statement,
        // before the work has run.
        const KeyValue chosen(part, section);
        // The result is made before "chosen" is destroyed, and it is returned by value, so it
        // doesn't depend on which section is chosen afterwards.
        return work();
    };
    // Only added sections are filled. Going from 1 to 3 fills 2 and 3 and leaves 1 alone. A count
    // that is equal or lower runs the loop not at all, so dropped sections keep their values until
    // the count rises over them again, when they are overwritten.
    for (TagLong section = before + 1; section <= count; ++section) {
        // Each of these is keyed by section. Settings such as Filter or DynamicThresholding are
        // keyed by "Window" alone, hold one value for the whole side and need no copy.
        for (const char* name :
             {"Dither", "BrightnessManual", "ReverseImageFormat", "Smoothing", "NoiseRemovalEnable"}) {
            // One object serves both the read and the write below. Which section's value it deals
            // with depends on the section chosen at that moment.
            SDKTagBaseC& look = tag.Other(name);
            // Section 0 is the source because it stands for the whole side. Going by text lets one
            // loop copy settings of different kinds.
            const std::string ofPage = in(0, [&] { return look.GetValueText(); });
            // Replaces whatever the section held from an earlier time when the count was higher.
            in(section, [&] { look.SetValueText(ofPage); });
        }
        // The area isn't copied from section 0, as the new section would then cover the whole
        // side. It starts at position 0, 0 and measures 1 by 1 inch, whatever the page size is.
        in(section, [&] {
            // The first argument is the element, the second the value, as in SetLong: both
            // positions become 0.
            for (const char* name : {"XPositionInch", "YPositionInch"}) tag.Other(name).SetRat(0, 0);
            // Here the value is 1, so the section has an area from the start and can be seen and
            // moved in the dialog.
            for (const char* name : {"ImageWidthInch", "ImageLengthInch"}) tag.Other(name).SetRat(0, 1);
        });
    }
}

// ---- Texts

std::string SectionText(SDKTagBaseC&, TagLong section) {
    // Used for MySubWindow, whose list runs from 1 to 4, so the whole side, section 0, never needs
    // a name here.
    return Localised("Section #%d", {section});
}

// Shared by FrameDeletion and its view FrameDeletion2400, so both show the same words for the same
// value.
std::string MillimetreText(SDKTagBaseC&, TagLong value) {
    // Zero means that no frame is removed, and is shown as a word: 0 gives "None", 5 gives "5 mm".
    return value ? Localised("%ld mm", {value}) : Localised("None");
}

// The setting counts whole inches, but each value is shown as the span up to the next inch, in the
// units the user works in. A value of 3 reads "3-4 Inches", "76-101 mm" or, at a resolution of
// 200, "600-800 Pixels".
std::string SeparatorText(SDKTagBaseC& tag, TagLong inches) {
    // "unit" is how many of the shown units make up one inch; the text has to take exactly two
    // whole numbers.
    const auto between = [&](const char* text, double unit) {
        // Cuts off the fraction instead of rounding: 4 inches are 101.6 mm and are shown as 101.
        const auto bound = [&](TagLong value) {
            return static_cast<TagLong>(static_cast<double>(value) * unit);
        };
        // The upper end is the next inch converted, not the lower end plus one. Neighbouring
        // values therefore meet: 3 ends at 101 mm, where 4 begins.
        return Localised(text, {bound(inches), bound(inches + 1)});
    };
    switch (tag.GetDriver().GetTagLong("Units")) {
        // The vertical resolution counts, since the length of a separator is measured along the
        // side. The text therefore changes with "YResolution" although the stored value stays the
        // same.
        case 0: return between("%d-%d Pixels", tag.Other("YResolution").GetRat().ToDouble());
        case UnitInches: return between("%d-%d Inches", 1);
        // Takes in every unit other than pixels and inches, so the text is in millimetres even if
        // the user has chosen another metric unit.
        default: return between("%d-%d mm", 25.4);
    }
}

// A function in place of a fixed range, because the preferred value comes from the settings file.
// Each row supplies its own entry name and the number to use when the file has no such entry: 97
// for colour, 70 for grey.
template <SettingName key, int usual>
SDKChoiceBaseC BorderThreshold(SDKTagBaseC&) {
    // The call gives an unsigned number. As a LONG, one that is too large for the type turns
    // negative and ends up at 0 in the clamp below.
    const auto preferred = static_cast<LONG>(GetPrivateProfileInt("scanner", key.text, usual, settingsFile));
    // Whatever the file says, the preferred value stays inside the range it belongs to: an entry
    // of 300 becomes 255.
    return Range(0, 255, 1, std::clamp<LONG>(preferred, 0, 255));
}

// ---- Settings that show others in another way

TagLong FetchSide(SDKTagBaseC& tag, int) {
    // Only the sign counts: a negative "Window" is the back and gives 1, anything else gives 0,
    // the front. These are the two values in the list of SectionsSide.
    return tag.Other("Window").GetLong() < 0;
}
// The inverse of FetchSide. Nothing is kept under SectionsSide itself, so choosing a side there
// moves "Window", and with it every setting that has "Window" as a key.
void StoreSide(SDKTagBaseC& tag, int, TagLong isBack) {
    tag.Other("Window").SetLong(0, isBack ? -1 : 1);
}

// ---- Endorser

std::string FetchSample(SDKTagBaseC& tag) {
    // The sample is fetched while the user is still typing or choosing, so a text that can't be
    // printed has to yield something to show. DevStartBatch makes the same call without catching,
    // and there the fault ends the start of the batch.
    try {
        return DriverOf<JacanaDriverC>(tag).GetEndorserText();
    } catch (int) {
        // Stands for any error code thrown above; the code itself isn't shown.
        return Localised("Invalid Format");
    }
}

// EndorserOrientation counts from 1 and the dialog from 0: Portrait is 1 there and 0 here,
// Landscape 2 and 1. FetchDirection builds on this as well.
TagLong FetchOrientation(SDKTagBaseC& tag, int) {
    return tag.Other("EndorserOrientation").GetLong() - 1;
}
// Must stay the exact inverse of FetchOrientation, or a value would shift each time it is read and
// stored again.
void StoreOrientation(SDKTagBaseC& tag, int, TagLong value) {
    tag.Other("EndorserOrientation").SetLong(0, value + 1);
}
// These are values of UIEndorserDirection, not orientations. Down is 2 here but 1 in
// UIEndorserOrientation, so the two can't be passed on unchanged and are translated below.
enum Direction { Right = 0, Down = 2 };  // 1 would be to the left, which the endorser can't
// Direction and orientation are two views of one stored setting. A stored 2, Landscape, comes back
// from FetchOrientation as 1 and is shown as Down; a stored 1 becomes 0 and Right.
TagLong FetchDirection(SDKTagBaseC& tag, int element) {
    return FetchOrientation(tag, element) ? Down : Right;
}
void StoreDirection(SDKTagBaseC& tag, int element, TagLong value) {
    // The comparison makes 0 or 1 of the direction, which is what StoreOrientation expects: Down
    // becomes 1 and is stored as 2. Passing Down itself would store 3, which isn't in the list of
    // EndorserOrientation.
    StoreOrientation(tag, element, value == Down);
}

// clang-format off
constexpr const char* order[] = {
    "Channel", "ChannelEnable", "ColorDlgEnable", "GammaIDChannel", "BrightnessChannel", "ThresholdChannel",
    "ContrastChannel",

    "FrameDeletion2400", "FrameDeletion", "Filter", "NoiseRemovalEnable", "NoiseRemovalMatrix", "NoiseRemoval",
    "Smoothing", "ReverseImageFormat", "DropoutColor", "Backing", "WhiteBalance", "DetectPageSize", "LongPage",

    "GammaID", "GammaTableRed", "GammaTableLengthRed", "GammaTableGreen", "GammaTableLengthGreen", "GammaTableBlue",
    "GammaTableLengthBlue", "DitherPattern1", "DitherRows1", "DitherColumns1", "DitherPattern2", "DitherRows2",
    "DitherColumns2",

    "DynamicThresholding", "AutoPhotoLetter", "JobSepLength", "Mirror", "XOffsetFlatbed", "YOffsetFlatbed",
    "XOffsetFeeder", "YOffsetFeeder", "sRGB", "UseStartButton", "SectionsValid", "SectionsSide", "ShowDiagWait",
    "ShowDiagDone", "AreaValid",

    "Configurations...DefaultPageSize", "PlatenLength", "Feeder...SubWindow", "MySubWindow",
    "SubWindowCount...JobSepDetected",
};
// clang-format on

}  // namespace

// The table is built on the first call and shared from then on, so its rows hold no state of a
// single driver. What depends on the driver or on other settings is given as a condition or
// function that receives the setting. Rows with "viewOf" show and change the settings named there,
// so a change to one of those has to suit its views too. Rows stand by topic here, while their
// sequence is taken from "order".
std::span<const Setting> JacanaSettings() {
    // clang-format off
    static const Setting own[] = {
        // ---- Colours one by one
        {.name = "Channel", .choice = List({0, 1, 2, 3}), .readOnly = Never, .saved = false,
         .texts = {{0, "All"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}}},
        {.name = "ChannelEnable", .choice = List({0, 1}), .enabled = IsColour, .readOnly = Never, .saved = true},
        {.name = "ColorDlgEnable", .choice = One(1), .enabled = IsColour},
        {.name = "GammaIDChannel", .keys = {"Channel"}, .choice = Range(0, 8), .enabled = IsOn<"ChannelEnable">,
         .readOnly = Never, .saved = true,
         .texts = {{0, "Normal"}, {1, "Soft"}, {2, "Sharp"}, {3, "Linear"}, {4, "Error Diffusion"}, {5, "General/Red Download"},
                   {6, "Red Download"}, {7, "Green Download"}, {8, "Blue Download"}}},
        {.name = "BrightnessChannel", .keys = {"Channel"}, .choice = Range(1, 255, 1, 128), .enabled = IsOn<"ChannelEnable">,
         .readOnly = Never, .saved = true},
        {.name = "ThresholdChannel", .keys = {"Channel"}, .choice = Range(1, 255, 1, 128), .enabled = Never},
        {.name = "ContrastChannel", .keys = {"Channel"}, .choice = Range(1, 255, 1, 128), .enabled = IsOn<"ChannelEnable">,
         .readOnly = Never, .saved = true},

        // ---- What the scanner does with the image
        {.name = "FrameDeletion2400", .choice = List({0, 1, 2, 3, 4, 5, 10, 15, 20}), .saved = false,
         .fetch = FetchOther<"FrameDeletion">, .store = StoreInAll<"FrameDeletion">, .viewOf = {"FrameDeletion"},
         .text = MillimetreText},
        {.name = "FrameDeletion", .choice = List({0, 1, 2, 3, 4, 5, 10, 15, 20}), .enabled = HasProcessor, .readOnly = Never,
         .saved = true, .text = MillimetreText},
        {.name = "Filter", .keys = {"Window"}, .choice = List({0, 1, 2}), .enabled = HasProcessor, .saved = true,
         .texts = {{0, "No Filter"}, {1, "Averaging"}, {2, "MTF Correction"}}},
        {.name = "NoiseRemovalEnable", .keys = {"Window", "SubWindow"}, .choice = List({0, 1}),
         .enabled = All<CleansUp, IsPartThere>, .saved = true},
        {.name = "NoiseRemovalMatrix", .keys = {"Window"}, .choice = List({0, 1, 2}), .enabled = IsOn<"NoiseRemovalEnable">,
         .saved = true, .texts = {{0, "3x3 Matrix"}, {1, "4x4 Matrix"}, {2, "5x5 Matrix"}}},
        {.name = "NoiseRemoval", .choice = List({0, 1}), .saved = false, .fetch = FetchOther<"NoiseRemovalEnable">,
         .store = StoreInAll<"NoiseRemovalEnable">, .viewOf = {"NoiseRemovalEnable"}},
        {.name = "Smoothing", .keys = {"Window", "SubWindow"}, .choice = List({0, 1}),
         .enabled = All<CleansUp, IsPartThere>, .saved = true},
        {.id = 1405, .name = "ReverseImageFormat", .keys = {"Window", "SubWindow"}, .choice = List({0, 1}),
         .enabled = All<IsBitonal, IsPartThere>},
        {.id = 1410, .name = "DropoutColor", .choice = List({0, 1, 2, 3}), .enabled = Not<IsColour>, .readOnly = Never,
         .texts = {{0, "None~DropoutColor"}, {1, "Red"}, {2, "Green"}, {3, "Blue"}}},
        {.id = 4194, .name = "Backing", .choice = List({0, 3}), .enabled = Feeds, .readOnly = Never,
         .texts = {{0, "White"}, {3, "Black"}}},
        {.name = "WhiteBalance", .choice = List({1, 2, 0}, 0), .readOnly = Never, .saved = true,
         .texts = {{1, "Photo mode"}, {2, "Line mode"}, {0, "Auto"}}},
        {.name = "DetectPageSize", .choice = List({0, 1}), .enabled = All<Feeds, Not<IsOn<"Backing">>>, .readOnly = Never,
         .saved = true},
        {.name = "LongPage", .choice = List({0, 1}), .enabled = Feeds, .readOnly = Never, .saved = true},

        // ---- Tone and halftone tables
        {.id = 1295, .name = "GammaID", .keys = {"Window"}, .choice = List({0, 1, 2, 3, 8, 9, 10}), .enabled = Not<IsBitonal>,
         .texts = {{0, "Normal"}, {1, "Soft"}, {2, "Sharp"}, {3, "Linear"}, {8, "General/Red Download"}, {9, "Green Download"},
                   {10, "Blue Download"}}},
        {.id = 1384, .name = "GammaTableRed", .choice = Range(0, 1023).Elements(1024)},
        {.id = 1368, .name = "GammaTableLengthRed", .choice = One(1024)},
        {.id = 1385, .name = "GammaTableGreen", .choice = Range(0, 1023).Elements(1024)},
        {.id = 1369, .name = "GammaTableLengthGreen", .choice = One(1024)},
        {.id = 1386, .name = "GammaTableBlue", .choice = Range(0, 1023).Elements(1024)},
        {.id = 1370, .name = "GammaTableLengthBlue", .choice = One(1024)},
        {.id = 1352, .name = "DitherPattern1", .choice = Range(0, 255, 1, 128).Elements(256)},
        {.id = 1304, .name = "DitherRows1", .choice = Range(1, 16)},
        {.id = 1336, .name = "DitherColumns1", .choice = Range(1, 16)},
        {.id = 1353, .name = "DitherPattern2", .choice = Range(0, 255, 1, 128).Elements(256)},
        {.id = 1305, .name = "DitherRows2", .choice = Range(1, 16)},
        {.id = 1337, .name = "DitherColumns2", .choice = Range(1, 16)},

        {.name = "DynamicThresholding", .keys = {"Window"}, .choice = List({0, 1, 2}), .enabled = CleansUp, .saved = true,
         .texts = {{0, "Default"}, {1, "Enhance Light Chars"}, {2, "Remove Background"}}},
        {.name = "AutoPhotoLetter", .keys = {"Window"}, .choice = List({0, 1}), .enabled = CleansUp, .saved = true},
        {.name = "JobSepLength", .choice = Range(1, 16, 1, 5), .fallback = 5, .enabled = IsOn<"DetectJobSep">, .readOnly = Never, .saved = true,
         .text = SeparatorText},
        {.name = "Mirror", .keys = {"Window"}, .choice = List({0, 1}), .saved = true},
        {.name = "XOffsetFlatbed", .choice = Range(-20, 20, 1, 0), .readOnly = Never, .saved = true},
        {.name = "YOffsetFlatbed", .choice = Range(-20, 20, 1, 0), .readOnly = Never, .saved = true},
        {.name = "XOffsetFeeder", .choice = Range(-20, 20, 1, 0), .readOnly = Never, .saved = true},
        {.name = "YOffsetFeeder", .choice = Range(-20, 20, 1, 0), .readOnly = Never, .saved = true},
        {.name = "sRGB", .choice = List({0, 1}), .enabled = IsColour, .readOnly = Never, .saved = true,
         .texts = {{0, "sRGB (Normal)"}, {1, "sRGB (White Correction)"}, {anyOther, "unknown"}}},
        {.name = "UseStartButton", .choice = List({start_mode::Manual, start_mode::StartKey, start_mode::Automatic}),
         .readOnly = Never, .saved = true,
         .texts = {{start_mode::Manual, "Manual"}, {start_mode::StartKey, "Wait for Start Key"},
                   {start_mode::Automatic, "Automatic"}}},
        {.name = "SectionsValid", .choice = One(1), .enabled = IsBitonal, .readOnly = Never},
        {.name = "SectionsSide", .choice = List({0, 1}), .readOnly = Never, .saved = false, .fetch = FetchSide, .store = StoreSide,
         .viewOf = {"Window"}, .texts = {{0, "Front"}, {1, "Back"}}},
        {.name = "ShowDiagWait", .choice = One(1), .visible = Not<IsOn<"ShowDiagDone">>},
        {.name = "ShowDiagDone", .choice = List({0, 1}), .visible = IsOn<"ShowDiagDone">, .readOnly = Never, .saved = false},
        {.name = "AreaValid", .isSilent = true},

        // ---- Page
        {.name = "SubWindow", .choice = Range(0, 4)},
        {.name = "MySubWindow", .choice = List({1, 2, 3, 4}), .readOnly = Never, .saved = false, .fetch = FetchOther<"SubWindow">,
         .store = StoreInAll<"SubWindow">, .viewOf = {"SubWindow"}, .text = SectionText},
        {.name = "SubWindowCount", .keys = {"Window"}, .choice = List({0, 1, 2, 3, 4}), .enabled = IsBitonal,
         .store = StoreSectionCount},
        {.name = "XPositionInch", .enabled = IsPartThere},
        {.name = "YPositionInch", .enabled = IsPartThere},
        {.name = "ImageWidthInch", .enabled = IsPartThere},
        {.name = "ImageLengthInch", .enabled = IsPartThere},

        // ---- Image type
        {.name = "KFactor", .enabled = Never},
        {.name = "Dither", .keys = {"Window", "SubWindow"}, .enabled = All<IsBitonal, IsPartThere>},
        {.name = "ColorReductMethod", .enabled = Never},
        {.name = "BrightnessAuto", .keys = {"Window"}},
        {.name = "BrightnessManual", .keys = {"Window", "SubWindow"}, .enabled = All<Not<IsOn<"BrightnessAuto">>, IsPartThere>},
        {.name = "Brightness", .keys = {"Window", "SubWindow"}},
        {.name = "ContrastAuto", .keys = {"Window"}, .enabled = Not<IsBitonal>},
        {.name = "ContrastManual", .keys = {"Window"}, .fallback = 128, .enabled = Not<IsBitonal>},
        {.name = "Contrast", .keys = {"Window"}, .fallback = 128, .enabled = Not<IsBitonal>},

        // The scanner knows a separator by its length, when all of it has been scanned.
        {.name = "DetectJobSep", .choice = List({0, 1, 3}), .enabled = Feeds, .readOnly = Never},

        // ---- Two sheets at once
        {.id = 5368, .name = "DFDetectPaperLength", .choice = List({0, 1, 2}), .enabled = IsOn<"DFDetectLengthEnable">,
         .readOnly = Never, .texts = {{0, "+/- 10mm"}, {1, "+/- 15mm"}, {2, "+/- 20mm"}}},
        {.id = 5318, .name = "DFDetectThicknessEnable", .choice = List({0, 1}, 1), .enabled = IsOn<"DFDetectEnable">,
         .readOnly = Never},
        {.id = 5319, .name = "DFDetectLengthEnable", .choice = List({0, 1}), .enabled = IsOn<"DFDetectEnable">, .readOnly = Never},
        {.id = 5048, .name = "DFDetectEnable", .choice = List({0, 1}), .enabled = Feeds, .readOnly = Never},

        // ---- Pages are straightened by the kit
        {.name = "MyDeskew", .choice = List({0, 1}), .saved = false, .fetch = FetchOther<"Deskew">, .store = StoreInAll<"Deskew">,
         .viewOf = {"Deskew"}},
        {.id = 4176, .name = "Deskew", .choice = List({0, 1}), .readOnly = Never, .saved = true},
        {.name = "Compression", .fallback = 1, .enabled = Not<AnyOf<IsOn<"Deskew">, IsOn<"BlackBorderRemoval">>>},
        {.id = 4208, .name = "DeskewFillColor", .choice = List({0, 1}), .enabled = IsOn<"Deskew">, .readOnly = Never, .saved = true},
        {.id = 4212, .name = "DeskewDirection", .choice = List({0, 1, 2}, 1), .enabled = IsOn<"Deskew">, .readOnly = Never, .saved = true},
        {.name = "BlackBorderRemoval", .choice = List({0, 1}), .readOnly = Never, .saved = true},
        {.name = "BlackBorderColorThreshold", .choice = BorderThreshold<"Velmora Border Color Threshold", 97>,
         .enabled = IsOn<"BlackBorderRemoval">, .readOnly = Never, .saved = true},
        {.name = "BlackBorderColorContrast", .choice = Range(0, 255, 1, 100), .enabled = IsOn<"BlackBorderRemoval">,
         .readOnly = Never, .saved = true},
        {.name = "BlackBorderGreyThreshold", .choice = BorderThreshold<"Velmora Border Grey Threshold", 70>,
         .enabled = IsOn<"BlackBorderRemoval">, .readOnly = Never, .saved = true},
        {.name = "BlackBorderGreyContrast", .choice = Range(0, 255, 1, 100), .enabled = IsOn<"BlackBorderRemoval">,
         .readOnly = Never, .saved = true},

        // ---- Endorser
        {.id = 1142, .name = "Endorser", .choice = List({0, 1}), .declared = HasEndorser, .enabled = Prints, .saved = false,
         .fetch = FetchOther<"EndorserPrintUnlessError">, .store = StoreInAll<"EndorserPrintUnlessError">,
         .viewOf = {"EndorserPrintUnlessError"}, .texts = {{0, "Pre-scan Endorser"}, {1, "Post-scan Endorser"}}},
        {.id = 1411, .name = "EndorserStringTag", .type = TypeAscii, .choice = Any(), .declared = HasEndorser,
         .fetch = FetchIfOn<"EndorserStringEnable", "EndorserString">,
         .store = StoreIfAny<"EndorserStringEnable", "EndorserString">, .viewOf = {"EndorserStringEnable", "EndorserString"}},
        {.id = 5086, .name = "LastpageEndorser", .type = TypeAscii, .choice = AnyText(""), .readOnly = Never, .saved = false},
        {.name = "EndorserStringEnable", .choice = List({0, 1}), .enabled = HasEndorser, .readOnly = Never, .saved = true,
         .afterStore = OfferCounter<"EndorserString", "#">},
        {.name = "EndorserString", .type = TypeAscii, .choice = AnyText("#"), .enabled = Prints, .readOnly = Never,
         .saved = true},
        {.name = "EndorserYOffsetEdge", .choice = List({0, 1}), .enabled = Prints, .readOnly = Never, .saved = true,
         .texts = {{0, "Top"}, {1, "Bottom"}}},
        {.id = 1413, .name = "EndorserYOffset", .choice = Range(0, 400, 1, 10), .declared = HasEndorser, .enabled = Prints,
         .readOnly = Never},
        {.name = "EndorserMaxValue", .choice = One(999'999'999), .enabled = Prints},
        {.id = 4204, .name = "EndorserType", .choice = List({0, 64}), .declared = HasEndorser, .enabled = HasEndorser,
         .readOnly = Never},
        NextNumber({.name = "EndorserIncStart", .choice = Range(0, 999'999'999, 1, 1), .declared = HasEndorser,
         .enabled = Prints, .readOnly = Never}),
        {.id = 4198, .name = "EndorserIncStep", .choice = Range(-100, 100, 1, 1), .declared = HasEndorser, .enabled = Prints,
         .readOnly = Never},
        {.id = 4199, .name = "EndorserOrientation", .choice = List({1, 2}), .declared = HasEndorser, .enabled = Prints,
         .readOnly = Never, .texts = {{1, "Portrait"}, {2, "Landscape"}}},
        {.name = "EndorserPrintUnlessError", .choice = List({0, 1}), .enabled = Prints, .readOnly = Never, .saved = true},
        {.name = "EndorserSelection", .choice = List({0, 1}), .enabled = Prints, .readOnly = Never, .saved = false,
         .fetch = FetchOther<"EndorserPrintUnlessError">, .store = StoreInAll<"EndorserPrintUnlessError">,
         .viewOf = {"EndorserPrintUnlessError"}, .texts = {{0, "Pre-scan Endorser"}, {1, "Post-scan Endorser"}}},
        {.name = "UIEndorserDirection", .choice = List({Right, Down}), .enabled = Prints, .readOnly = Never, .saved = false,
         .fetch = FetchDirection, .store = StoreDirection, .viewOf = {"EndorserOrientation"},
         .texts = {{Right, "Right"}, {Down, "Down"}}},
        {.name = "UIEndorserOrientation", .choice = List({0, 1}), .enabled = Prints, .readOnly = Never, .saved = false,
         .fetch = FetchOrientation, .store = StoreOrientation, .viewOf = {"EndorserOrientation"},
         .texts = {{0, "Portrait"}, {1, "Landscape"}}},
        {.name = "EndorserUISample", .type = TypeAscii, .choice = Any(), .enabled = Prints, .saved = false, .fetch = FetchSample},
        {.name = "InkLevel", .choice = One(1), .enabled = HasEndorser, .readOnly = Never},
    };
    // clang-format on
    static const std::vector<Setting> settings = InOrder(order, {own, AreaOfEachPart()});
    // The span only points into the vector, which must therefore stay static: a local one would be
    // gone when the caller looks at the rows.
    return settings;
}
