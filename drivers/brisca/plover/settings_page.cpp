// The page: its size, and what is found out about it.

#include "drivers/brisca/plover/page_sizes.h"
#include "drivers/brisca/plover/settings.h"

using namespace choice;
using namespace rules;

namespace {

// One of the three is enough. While it holds, page size, position, width and length are read-only
// in the table below.
bool FindsSize(SDKTagBaseC& tag) {  // of the sheet, so that the area can't be chosen
    return IsOn<"TagAutoSize">(tag) || IsOn<"TagSpreadSize">(tag) || IsOn<"CropDetect">(tag);
}

// As the sheet is fed.
template <Axis axis>
SDKRatC FetchPageInches(SDKTagBaseC& tag, int) {
    const PageDimensions page = GetPageDimensions(tag.GetDriver(), false);
    // The axis is known when compiled, so one function serves width and length. The result is in
    // inches, and FetchPageDots builds on it.
    return axis == Horizontal ? page.width : page.length;
}

template <Axis axis>
TagLong FetchPageDots(SDKTagBaseC& tag, int element) {
    // The fraction is kept until the end and made whole only after the multiplication: 8.5 inches
    // at 300 dots per inch give 2550.
    return (FetchPageInches<axis>(tag, element) * tag.Other("XResolution").GetRat()).Whole();
}

template <Axis axis>
TagLong FetchDotsWithMargin(SDKTagBaseC& tag, int) {
    const SDKRatC page = tag.Other(axis == Horizontal ? "ImageWidthInch" : "ImageLengthInch").GetRat();
    // The margin is added twice, once for each edge, and is counted in the same units as the page
    // here. With a margin of 0 this is just the page.
    const std::int64_t units = (page * brisca::unitsPerInch).Whole() + 2 * Driver(tag).GetMargin();
    return (tag.Other("XResolution").GetRat() * SDKRatC(units, brisca::unitsPerInch)).Whole();
}

// Nobody measures cheques in points.
SDKChoiceBaseC MeasureUnits(SDKTagBaseC& tag) {
    const SDKChoiceBaseC units = StandardChoice(tag);
    // The default is taken from the full list and set again on the shortened one.
    return units.Without(UnitPoints).Default(units.GetDefaultRat());
}

// ---- Page sizes of the user's own

template <Axis axis>
SDKChoiceBaseC CustomPageExtents(SDKTagBaseC& tag) {
    const auto& limits = axis == Horizontal ? Can(tag).width : Can(tag).length;
    const SDKRatC now = tag.Other(axis == Horizontal ? "ImageWidthInch" : "ImageLengthInch").GetRat();
    // The present size is proposed as the default, but it may lie outside what a page of one's own
    // can have. With limits of 2 and 14 inches, a present 17 is proposed as 14.
    return Range(limits.minimum, limits.maximum, 0, std::clamp<SDKRatC>(now, limits.minimum, limits.maximum));
}

std::string InchText(SDKTagBaseC& tag, SDKRatC inches) {
    const int unit = static_cast<int>(tag.Other("Units").GetLong());
    if (unit != UnitDots) return SDKFormatMeasure(inches, unit);
    // Dots depend on the resolution, so they are worked out here: 8.5 inches at 200 dots per inch
    // read "1700".
    return std::to_string((inches * tag.Other("XResolution").GetRat()).Whole());
}

// The reverse of InchText. The text is read in the unit that is shown at the moment, and what is
// stored is in inches, so changing "Units" later changes the text but not the size.
void SetInchText(SDKTagBaseC& tag, const std::string& text) {
    const int unit = static_cast<int>(tag.Other("Units").GetLong());
    tag.SetRat(0, SDKRatC::Parse(text, unit, tag.Other("XResolution").GetRat()));
}

bool CanAddPageSize(SDKTagBaseC& tag) {
    // The whole list of "PageSize" is counted against the limit, not only the sizes added by the
    // user.
    return tag.Other("PageSize").GetChoice().GetCount() < PageSizeStore::MostSizes();
}

bool CanDeletePageSize(SDKTagBaseC& tag) {
    // A size that came with the driver can't be deleted, and neither can one be while the size is
    // found automatically.
    return !IsOn<"TagAutoSize">(tag) && Driver(tag).PageSizes().IsCustom(tag.Other("PageSize").GetAscii());
}

constexpr char legal[] = "Legal - 8.5 x 14 in", legalRotated[] = "Legal (Rotated) - 14 x 8.5 in";

TagLong FetchLegal(SDKTagBaseC& tag, int) {
    const std::string name = tag.Other("PageSize").GetAscii();
    // The name may be there as it stands or translated, so both forms of both sizes are compared.
    // The upright and the rotated one each give 1.
    return name == legal || name == legalRotated || name == Localised(legal) ||
           name == Localised(legalRotated);
}

void StoreLegal(SDKTagBaseC& tag, int, TagLong value) {
    SDKTagBaseC& size = tag.Other("PageSize");
    // Switching on picks the upright size, even if the rotated one was set. Switching off resets
    // "PageSize" and doesn't bring back the size that was there before.
    value ? size.SetAscii(legal) : size.ResetAllCells();
}

constexpr int fullTurn = 4;

TagLong FetchPageTurn(SDKTagBaseC& tag, int) {  // of the delivered page, to the right
    // Turns the feeding direction round, with 1 to 4 on both sides. 1 gives (5 - 1) % 4 + 1 = 1
    // and 3 stays 3, while 2 gives 4 and 4 gives 2.
    return (fullTurn + 1 - GetFeedOrientation(tag.GetDriver())) % fullTurn + 1;
}

// Pages that are turned by a quarter are delivered lying.
void StorePageTurn(SDKTagBaseC& tag, int, TagLong value) {
    enum Turn : TagLong { None = 1, Right, Half, Left };
    enum Orientation : TagLong { Upright = 1, Lying = 2, UpsideDown = 3 };
    // Two settings together make four turns: 1 is upright and upright, 2 is lying and upside down,
    // 3 is upright and upside down, 4 is lying and upright. Any other value ends up as 1.
    tag.Other("DataOrientation").SetLong(0, value == Right || value == Left ? Lying : Upright);
    tag.Other("ScanOrientation").SetLong(0, value == Right || value == Half ? UpsideDown : Upright);
}

// ---- Skew: only the host can straighten pages

constexpr TagLong byImage = 2;

TagLong FetchDeskewKind(SDKTagBaseC& tag, int) {
    // Told as 2 because "DeskewEx" numbers the ways of straightening, and 2 is the one by image.
    return IsOn<"Deskew">(tag) ? byImage : 0;
}

void StoreDeskewKind(SDKTagBaseC& tag, int, TagLong value) {
    // Only exactly 2 switches it on. "DeskewEx" offers 0 and 2; the other numbers just have texts.
    tag.Other("Deskew").SetLong(0, value == byImage);
}

}  // namespace

// Stands outside the unnamed namespace because the table of the imprinter uses it as well, for its
// offsets.
std::string rules::MillimetreText(SDKTagBaseC&, TagLong millimetres) {
    return Localised("%d mm", {millimetres});
}

// Built once and kept until the program ends, so the span stays valid. The page sizes in inches
// and dots, and those with margin, are worked out at each fetch. They have no store and keep their
// value on a reset, as there is nothing of their own to set back.
std::span<const Setting> PageSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "SubWindowCount", .keys = {"Window"}},
        {.name = "PageSize", .readOnly = FindsSize},
        {.name = "DataOrientation", .afterChange = Changed},
        {.name = "XPositionInch", .readOnly = FindsSize},
        {.name = "YPositionInch", .readOnly = FindsSize},
        {.name = "ImageWidthInch", .readOnly = FindsSize},
        {.name = "ImageLengthInch", .readOnly = FindsSize},

        {.name = "QuorlScanOrientation", .choice = List({1, 2, 3, 4}), .fetch = FetchPageTurn, .store = StorePageTurn,
         .viewOf = {"ScanOrientation", "DataOrientation"},
         .texts = {{1, "0 degrees"}, {2, "90 degrees"}, {3, "180 degrees"}, {4, "270 degrees"}}},
        {.id = 1110, .name = "AutoDeskew", .choice = List({0, 1}), .enabled = Never},

        {.name = "DeskewEx", .choice = List({0, 2}), .fetch = FetchDeskewKind, .store = StoreDeskewKind,
         .viewOf = {"Deskew"},
         .texts = {{0, "Disable"}, {1, "by Roller"}, {2, "by Image"}, {3, "by Roller and Image"}, {anyOther, "unknown"}}},
        {.id = 1885, .name = "ScanMixture", .choice = List({0, 1}), .enabled = Never,
         .texts = {{0, "Same Width"}, {1, "Different Width"}, {anyOther, "unknown"}}},

        {.name = "PageWidthInch", .type = TypeRational, .choice = Any(), .fetch = FetchPageInches<Horizontal>,
         .reset = KeepValue},
        {.name = "PageLengthInch", .type = TypeRational, .choice = Any(), .fetch = FetchPageInches<Vertical>,
         .reset = KeepValue},
        {.name = "PageWidth", .choice = Any(), .fetch = FetchPageDots<Horizontal>, .reset = KeepValue},
        {.name = "PageLength", .choice = Any(), .fetch = FetchPageDots<Vertical>, .reset = KeepValue},
        {.id = 1403, .name = "TagAutoSize", .choice = List({0, 1})},
        {.id = 1839, .name = "TagAutoSizeMedthod", .choice = List({1, 2}), .fallback = 1, .enabled = Never},
        {.name = "TagAutoSizeMedthodEx", .choice = List({0, 1}),
         .fetch = FetchOther<"TagAutoSize">, .store = StoreOther<"TagAutoSize">, .viewOf = {"TagAutoSize"},
         .texts = {{0, "None"}, {1, "Image Width"}, {2, "Guide Plate"}, {anyOther, "unknown"}}},
        {.id = 1842, .name = "TagAutoSizeOption", .choice = List({0, 1}), .enabled = Never},
        SameAs<"PageSize">({.id = 2121, .name = "PageSizeEx", .type = TypeAscii, .saved = false}),
        {.id = 5316, .name = "Margin", .choice = List({0, 1}), .enabled = Not<IsOn<"Deskew">>},
        {.id = 5317, .name = "Marginmm", .choice = Range(0, 10), .enabled = IsOn<"Margin">, .text = MillimetreText},
        SameAs<"Marginmm">({.name = "MarginLengthEx", .choice = Range(0, 10), .enabled = IsOn<"Margin">}),
        {.name = "ImageWidthPlusMargin", .choice = Any(), .fetch = FetchDotsWithMargin<Horizontal>, .reset = KeepValue},
        {.name = "ImageLengthPlusMargin", .choice = Any(), .fetch = FetchDotsWithMargin<Vertical>, .reset = KeepValue},
        {.name = "CustomPageSize", .type = TypeAscii, .choice = AnyText("")},
        {.name = "CustomPageWidthInch", .type = TypeRational, .choice = CustomPageExtents<Horizontal>, .saved = false,
         .text = InchText, .setText = SetInchText},
        {.name = "CustomPageLengthInch", .type = TypeRational, .choice = CustomPageExtents<Vertical>, .saved = false,
         .text = InchText, .setText = SetInchText},
        {.name = "AddPageSizeEnabled", .choice = List({0, 1}), .enabled = CanAddPageSize},
        {.name = "DeletePageSizeEnabled", .choice = List({0, 1}), .enabled = CanDeletePageSize},

        {.name = "BorderModeMethod", .choice = List({0, 1, 2}, 1), .fallback = 1, .enabled = Never,
         .texts = {{0, "Framing"}, {1, "Auto-detection"}, {2, "Auto-detect with Margin"}, {anyOther, "unknown"}}},
        {.name = "BorderMarginMM", .choice = Range(0, 10), .enabled = Is<"BorderMode", 3>, .text = MillimetreText},
        {.id = 1811, .name = "BorderMode", .choice = List({0, 1, 2, 3}), .enabled = Never, .saved = false},
        {.id = 1831, .name = "TagSpreadSize", .choice = List({0, 1})},
        {.name = "TagRotationPage", .choice = List({0, 1}), .enabled = Never},
        {.id = 1840, .name = "RecognizeDirection", .choice = List({0, 1})},
        {.id = 1841, .name = "RecognizedAngle", .choice = List({0, 1, 2, 3, 4}, 1), .saved = false},
        {.id = 2164, .name = "PageSizeLegal", .choice = List({0, 1}), .saved = false, .fetch = FetchLegal,
         .store = StoreLegal, .viewOf = {"PageSize"}},
        {.id = 2165, .name = "PageSizeRotated", .choice = List({0, 1}), .enabled = Never, .saved = false},

        {.id = 4176, .name = "Deskew", .choice = List({0, 1})},
        SameAs<"Deskew">({.id = 2166, .name = "DeskewCompatible", .saved = false}),
        {.id = 1821, .name = "CropDetect", .choice = List({0, 2})},
        {.id = 4194, .name = "CropMethod", .choice = One(0)},

        {.name = "Units", .choice = MeasureUnits},
        {.id = 1816, .name = "OptionUnit", .choice = Any(0), .saved = false},
    };
    // clang-format on
    return settings;
}
