/*
 * Describes the settings of this scanner: their choices, first values, labels and the conditions
 * under which they are enabled. OrioleSettings joins its own rows with the order of names and
 * hands out one list that is built once. The scan code fetches values by these names and puts many
 * of them into the page parameters as they are, so names and numbers must agree on both sides. The
 * nine numbered colour rows hold nothing themselves: they read and write the cells of
 * ColorTransform.
 */
#include "drivers/oriole/driver.h"
#include "kit/settings/rules.h"
#include "kit/settings/table_files.h"
#include "kit/settings/variant.h"

using namespace choice;

namespace {

// The scan code compares with the same numbers before it sends the user's tables. If one changes
// here alone, the choice is still offered but its table isn't sent.
constexpr int ownCurve = 4, ownMatrix = 1;

// Nine numbers; 32 leaves a colour as it is.
constexpr TagLong ElementAtFirst(int element) {
    // Cells 0, 4 and 8 are the diagonal of the three by three matrix, so each colour counts for
    // itself and takes nothing from the others.
    return element % 4 == 0 ? 32 : 0;
}
void ResetMatrix(SDKTagBaseC& tag) {
    constexpr int elements = 9;
    // The count comes first, so that all nine cells exist before they are filled. Nine is also
    // what SendColourMatrix demands.
    tag.SetCount(elements);
    for (int element = 0; element < elements; ++element) tag.SetCellLong(element, ElementAtFirst(element));
}

// Dialogs show each of them by itself.
template <int element>
TagLong FetchElement(SDKTagBaseC& tag, int) {
    // The index that the kit passes has no name and isn't used: a row shows a single cell, and the
    // template argument says which.
    return tag.Other("ColorTransform").GetLong(element);
}
template <int element>
void StoreElement(SDKTagBaseC& tag, int, TagLong value) {
    // Written straight into the shared matrix, so a change in a dialog is what the scan sends,
    // with no second copy to keep in step.
    tag.Other("ColorTransform").SetLong(element, value);
}
template <int element>
Setting MatrixElement(const char* name) {
    static constexpr std::initializer_list<const char*> matrix = {
        "ColorTransform"};  // lives as long as the row
    // The first value comes from the same function as in ResetMatrix, so a row and its cell agree
    // from the start. The range ends at -127 because the scan code sends a sign and seven bits:
    // -128 would become 80, a zero with a sign.
    return {.name = name,
            .choice = Range(-127, 127, 1, ElementAtFirst(element)),
            .enabled = All<IsColour, Is<"ColorCorrection", ownMatrix>>,
            .fetch = FetchElement<element>,
            .store = StoreElement<element>,
            .viewOf = matrix};
}

Setting ToneTable(int id, const char* name) {
    // One output value for each of 256 inputs, and each fits the single byte that the scan code
    // makes of it. With the letter of the channel before it, a table goes out as 257 bytes.
    return {.id = id,
            .name = name,
            .choice = Range(0, 255).Elements(256),
            .reported = false,
            .reset = ResetTones};
}
Setting ToneTableLength(int id, const char* name) {
    // There is just this one length to choose, and it must equal the number of elements in
    // ToneTable.
    return {.id = id, .name = name, .choice = One(256)};
}

bool HasPlainThreshold(SDKTagBaseC& tag) {
    // The pattern is looked at only for black and white pictures. With any pattern other than
    // "None" the threshold isn't enabled.
    return IsBitonal(tag) && tag.GetDriver().GetTag(tag::Dither).GetAscii() == "None";
}

// clang-format off
constexpr const char* order[] = {
    "Configurations...TwainScanMode", "ScanAhead...TotalOrientation", "FlatOrientation", "SnapCoords", "Units",
    "XPosition...ImageLength", "XPositionInch...ImageLengthInch",

    "Mode...PhotoMetric", "Compression", "PlanarConfiguration...Dither", "BrightnessAuto...Bufsize",

    "FilterEnabled...FilterConfigureDlg", "BarcodeEnabled...BarcodeConfigureDlg",
    "SoftwareFeatures...JobSepDetected", "ManualFeed...MaxPages",

    "ScanBitsPerPixel", "Group3Options", "KFactor", "ColorReductMethod", "ColorMap", "MaxTime", "Bell", "ModeLimit",
};
// clang-format on

}  // namespace

// Gamma, ColorCorrection, Threshold, Sharpness and DraftMode travel in one byte each, so a new
// choice must fit into eight bits. DropoutColor is multiplied by 16 first, which leaves room for
// values up to 15. The dither patterns have 256 elements, and SendPattern makes a width of 16 of
// that count.
std::span<const Setting> OrioleSettings() {
    // clang-format off
    static const Setting own[] = {
        {.name = "ScannerID", .choice = AnyText("")},

        {.name = "FlatOrientation", .isSilent = true},

        {.name = "ContrastAuto", .isSilent = true},
        {.name = "ContrastManual", .isSilent = true},
        {.name = "Contrast", .isSilent = true},

        {.id = 1403, .name = "DetectPageSize", .choice = List({0, 1})},
        {.name = "ColorCorrection", .choice = List({0, ownMatrix, 16, 32, 64, 128}), .enabled = IsColour, .saved = true,
         .texts = {{0, "No Correction"}, {ownMatrix, "User defined"}, {16, "Impact-dot printer"}, {32, "Thermal printer"},
                   {64, "Ink-jet printer"}, {128, "CRT monitor"}}},
        {.name = "ColorTransform", .choice = Range(-127, 127).Elements(9), .saved = true, .reset = ResetMatrix},
        MatrixElement<0>("ColorTransform1"),
        MatrixElement<1>("ColorTransform2"),
        MatrixElement<2>("ColorTransform3"),
        MatrixElement<3>("ColorTransform4"),
        MatrixElement<4>("ColorTransform5"),
        MatrixElement<5>("ColorTransform6"),
        MatrixElement<6>("ColorTransform7"),
        MatrixElement<7>("ColorTransform8"),
        MatrixElement<8>("ColorTransform9"),

        {.id = 1295, .name = "Gamma", .choice = List({2, 1, ownCurve, 0, 16, 32}, 2),
         .texts = {{0, "Printer A/High density printing"}, {1, "CRT A"}, {2, "CRT B"}, {ownCurve, "User defined"},
                   {16, "Printer B/Low density printing"}, {32, "Printer C/High contrast printing"}}},
        ToneTable(1387, "GammaDataGray"),
        ToneTableLength(1371, "GammaLengthGray"),
        ToneTable(1384, "GammaDataRed"),
        ToneTableLength(1368, "GammaLengthRed"),
        ToneTable(1385, "GammaDataGreen"),
        ToneTableLength(1369, "GammaLengthGreen"),
        ToneTable(1386, "GammaDataBlue"),
        ToneTableLength(1370, "GammaLengthBlue"),
        {.id = 1352, .name = "DitherPatternA", .choice = Range(0, 255, 1, 128).Elements(256)},
        {.id = 1353, .name = "DitherPatternB", .choice = Range(0, 255, 1, 128).Elements(256)},
        {.id = 1304, .name = "DitherLengthA", .choice = List({4, 8, 16}, 16)},
        {.id = 1305, .name = "DitherLengthB", .choice = List({4, 8, 16}, 16)},

        {.name = "Threshold", .choice = Range(1, 255, 1, 128), .fallback = 128, .enabled = HasPlainThreshold, .saved = true},
        {.name = "Sharpness", .choice = List({-2, -1, 0, 1, 2}, 0), .saved = true,
         .texts = {{-2, "Defocus"}, {-1, "Defocus slightly"}, {0, "Normal"}, {1, "Sharpen slightly"}, {2, "Sharpen"}}},
        {.name = "DropoutColor", .choice = List({0, 1, 2}), .enabled = Not<IsColour>, .saved = true,
         .texts = {{0, "None (Scan all colors)"}, {1, "Green"}, {2, "Blue"}}},
        {.name = "DraftMode", .choice = List({0, 1}), .saved = true},
        {.name = "FilmType", .isSilent = true},
    };
    // clang-format on
    static const std::vector<Setting> settings = InOrder(order, {own});
    // The span points into a static vector, so it stays valid after the return, and later calls
    // get the same rows.
    return settings;
}
