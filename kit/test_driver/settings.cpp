// The settings: those that every scanner has (kit/settings/standard_settings.h), and what this one has beside them.
#include "kit/settings/rules.h"
#include "kit/settings/standard_settings.h"
#include "kit/settings/variant.h"
#include "kit/test_driver/driver.h"

// Each sheet gets the operator's name. The scanner takes it first and complains then.
static void StoreOperator(SDKTagBaseC& tag, const std::string& name) {
    constexpr std::size_t longestName = 12;
    constexpr int nameTooLong = -4702;  // its text is string 4702
    tag.SetCellAscii(name);
    // Twelve characters pass. A name of 13 is refused with -4702 but is in the tag by then; with
    // the test before SetCellAscii the old name would remain.
    if (name.size() > longestName) throw nameTooLong;
}

// The TS-30 takes two pictures of each side.
static SDKChoiceBaseC Windows(SDKTagBaseC& tag) {
    // On this model the setting runs from -2 to 2 and starts at 0. WindowsOfSheet in scan.cpp uses
    // the same numbers: positive ones for the front, negative ones for the back and 0 for a single
    // window.
    constexpr int modelOfTwoWindows = 152;
    return tag.GetDriver().State().model == modelOfTwoWindows ? choice::Range(-2, 2, 1, 0)
                                                              : StandardChoice(tag);
}

// A field that a row leaves out keeps the default of Setting. Rows also refer to each other by
// name, and these names must change together: "Threshold" is kept for each "Window", which is why
// SetWindow in scan.cpp selects the window before it reads the threshold; "WarnCorner" is enabled
// while "FeedDirection" is 0; and "Warnings" lists the four settings that follow it.
static const Setting own[] = {
    {.name = "Window", .choice = Windows},

    {.name = "MoreSettings"},
    {.name = "DetectJobSep", .choice = choice::List({0, 1, 2, 3, 4, 5, 6})},
    {.name = "JobSepDetected"},

    // Image processing
    {.name = "FilterEnabled"},
    {.name = "FilterParameters"},
    {.name = "FilterConfigureDlg"},
    {.name = "AnyFilterEnabled"},
    {.name = "AnyFilterConfigureDlg"},
    {.name = "BarcodeOSKA"},
    {.name = "BarType"},
    {.name = "BarcodeEnabled"},
    {.name = "BarcodeParameters"},
    {.id = 5103, .name = "BarcodeConfigureDlg"},
    {.name = "PatchcodeEnabled"},
    {.name = "PatchcodeParameters"},
    {.id = 5101, .name = "Deskew", .choice = choice::List({0, 1}), .saved = true},
    {.id = 5102, .name = "BlackBorderRemoval", .choice = choice::List({0, 1}), .saved = true},

    // The scanner's own
    {.id = 5048,
     .name = "Threshold",
     .keys = {"Window"},
     .choice = choice::Range(1, 255, 1, 128),
     .enabled = IsBitonal,
     .saved = true,
     .companions = {1034}},
    {.id = 1412, .name = "PagesScanned", .choice = choice::Any(0), .saved = false},
    {.name = "FeedDirection",
     .choice = choice::List({0, 1}),
     .saved = true,
     .texts = {{0, "Top edge"}, {1, "Left edge"}}},
    {.name = "SheetDelay", .choice = choice::Range(0, 5000, 100, 0), .saved = true},
    {.name = "BeepVolume", .choice = choice::Range(0, 10, 1, 5), .saved = true},
    {.name = "Operator",
     .type = TypeAscii,
     .choice = choice::AnyText(""),
     .saved = true,
     .store = StoreOperator},
    {.name = "ScannerStatus", .type = TypeAscii, .choice = choice::AnyText("Unknown"), .saved = false},
    {.name = "Support",
     .type = TypeAscii,
     .choice = choice::OneText("Help with your scanner"),
     .saved = false},
    {.name = "PreviewCallback"},

    // What the scanner warns about; the first setting names the others and remembers the chosen one.
    {.name = "Warnings",
     .type = TypeAscii,
     .choice = choice::TextList({{.text = "Double feeds", .setting = "WarnDoubleFeed"},
                                 {.text = "Folded corners", .setting = "WarnCorner"},
                                 {.text = "Staples", .setting = "WarnStaple"},
                                 {.text = "Paper jams", .setting = "WarnJam"}}),
     .saved = true},
    {.name = "WarnDoubleFeed", .choice = choice::List({0, 1}, 1), .saved = true},
    {.name = "WarnCorner", .choice = choice::List({0, 1}), .enabled = Is<"FeedDirection", 0>, .saved = true},
    {.name = "WarnStaple", .choice = choice::List({0, 1}), .saved = true},
    {.name = "WarnJam", .choice = choice::One(1), .saved = true},
};
// Built when the program or library is loaded, not by the compiler. Initialisers of static objects
// in other source files can't rely on it being filled yet.
static const std::vector<Setting> settings = Vary(UsualSettings(), own);
// Only a view into the vector above, so it has to stay below it: objects of one file are
// initialised from top to bottom. The vector is const and never moves its rows, which keeps the
// view valid.
const std::span<const Setting> testSettings = settings;
