// What is printed on each sheet, where and how. A text may say some of it itself ("%05S" prints five digits): the settings
// for that can't be changed then.
#include <algorithm>

#include "drivers/ostrel/imprinter.h"
#include "drivers/ostrel/settings.h"

using namespace choice;
using namespace ostrel::rules;

namespace {

// "ImprinterYOffsetPixel" counts in these units whatever the resolution of the pictures is; the
// settings in millimetres and inches are converted from it.
constexpr int unitsPerInch = 1200;
constexpr auto HasImprinter = Has<&OstrelFeatures::hasImprinter>;
// Most imprinter settings are enabled through this switch, so it has to be on before they are
// stored.
constexpr auto Prints = IsOn<"ImprinterEnable">;

template <bool ImprintFixes::*part>
bool IsFree(SDKTagBaseC& tag) {
    // A flag in imprintFixes means that the text itself decides this part. AdoptFormat sets the
    // flags anew after each store of the text, and the matching setting can be changed only while
    // its flag is false.
    return Prints(tag) && !(Driver(tag).imprintFixes.*part);
}
SDKRatC ValueInUse(SDKTagBaseC& tag) {
    // While nothing is printed the value reads as 0. While printing, a setting that the text has
    // fixed still shows its own value.
    return Prints(tag) ? OwnValue(tag) : 0;
}
SDKRatC DigitsInUse(SDKTagBaseC& tag) {
    // The dialog's setting is a second view of "ImprinterCounterDigits", so the count comes from
    // there and not from a value of its own.
    return Prints(tag) ? tag.Other("ImprinterCounterDigits").GetLong() : 0;
}

// ---- The text

void StoreText(SDKTagBaseC& tag, const std::string& text) {
    // An application has no need to switch the imprinter on: a text does it and an empty text
    // switches it off. In dialogs the user has a switch for that, which is left alone. The switch
    // comes first because "ImprinterFormat" is enabled only while it is on.
    if (!InDialog(tag) && !IsUnrestricted(tag)) Set<"ImprinterEnable">(tag, !text.empty());
    tag.Other("ImprinterFormat").SetAscii(text);
}
// What a text says by itself holds for it alone.
void AdoptFormat(SDKTagBaseC& tag) {
    // What the previous text fixed is released first; else a setting would stay closed after its
    // placeholder has gone from the text.
    Driver(tag).imprintFixes = {};
    // The text is taken apart only while the imprinter dialog is open. At other times the flags
    // just stay cleared.
    if (IsOpen<ImprinterDialog>(tag)) SheetImprint(Driver(tag), tag.GetCellAscii()).AdoptFormat();
}

std::string FetchPreview(SDKTagBaseC& tag) {
    // The preview is made anew at each reading, so it follows changes of the counter and of the
    // formats.
    return SheetImprint(Driver(tag)).Preview();
}

// ---- The counter

std::string FetchInitialValue(SDKTagBaseC& tag) {
    return std::to_string(tag.Other("ImprinterInitialValue").GetLong());
}
// A number that is typed has its digits. What is none changes nothing.
void TypeInitialValue(SDKTagBaseC& tag, const std::string& typed) {
    // TakeNumber works on a view of the typed text, which stays valid as the text outlives this
    // call.
    std::string_view rest = typed;
    const auto value = TakeNumber(rest);
    // Outside the imprinter dialog, or with a text that gives no number or a negative one, the old
    // counter and its digits are kept.
    if (!IsOpen<ImprinterDialog>(tag) || !value || *value < 0) return;
    Set<"ImprinterInitialValue">(tag, *value);
    const auto digits = static_cast<TagLong>(std::to_string(*value).size());
    // The digits only grow: typing 1234 with 3 digits chosen makes them 4, with 9 chosen they stay
    // 9. The largest counter, 999999999, just fits the 9 digits that can be chosen.
    if (tag.Other("ImprinterCounterDigits").GetLong() < digits) Set<"ImprinterCounterDigits">(tag, digits);
}

// ---- The place, in 1/1200 inch; applications see millimetres, users what "Units" says

SDKChoiceBaseC Places(SDKTagBaseC& tag) {
    // The imprint keeps at least 600 units, half an inch, from the edge.
    return PlacesOnPage(tag, unitsPerInch / 2);
}

TagLong FetchMillimetres(SDKTagBaseC& tag, int) {
    // The fraction is dropped: 1200 units are 25.4 millimetres and read as 25.
    return (SDKRatC(tag.Other("ImprinterYOffsetPixel").GetLong(), unitsPerInch) * millimetresPerInch).Whole();
}
// Rounded up: else what is read and stored again moves by a millimetre each time.
void StoreMillimetres(SDKTagBaseC& tag, int, TagLong value) {
    // Just under one, so that a length that comes out whole is not raised: 127 millimetres are
    // exactly 6000 units and stay 6000. But 25 millimetres are 1181.1 units and become 1182, which
    // reads as 25 again; 1181 would read as 24.
    constexpr SDKRatC nearlyOne(999, 1000);
    Set<"ImprinterYOffsetPixel">(tag,
                                 (SDKRatC(value) / millimetresPerInch * unitsPerInch + nearlyOne).Whole());
}

SDKRatC FetchInches(SDKTagBaseC& tag, int) {
    // The fraction is kept exact, so 600 units are 1/2 inch and nothing is lost on the way to the
    // text.
    return {tag.Other("ImprinterYOffsetPixel").GetLong(), unitsPerInch};
}
void StoreInches(SDKTagBaseC& tag, int, SDKRatC value) {
    // Parts of a unit are dropped: 0.25 inch gives 300 units.
    Set<"ImprinterYOffsetPixel">(tag, (value * unitsPerInch).Whole());
}
std::string PlaceText(SDKTagBaseC& tag, SDKRatC inches) {
    // With 1200 passed as the resolution, a "pix" here is one unit of the imprinter and not a
    // pixel of the picture. SetPlaceText must pass the same number, or a text that is shown and
    // typed again would mean another place.
    constexpr LengthFormat format{"%ld pix", "%0.3g in", "%0.3g cm", true};
    return FormatLength(tag.GetDriver(), inches, unitsPerInch, format);
}
void SetPlaceText(SDKTagBaseC& tag, const std::string& text) {
    // The setting is stored in inches here; StoreInches then turns it into units.
    tag.SetRat(0, ParseLength(tag.GetDriver(), text, unitsPerInch));
}

// ---- The letters. One setting tells of font, orientation and direction together

constexpr char normal[] = "Normal", large[] = "Large";

SDKChoiceBaseC Fonts(SDKTagBaseC&) {
    static const TextItems fonts = std::make_shared<const std::vector<SDKAsciiChoiceItemC>>(
        std::vector<SDKAsciiChoiceItemC>{{normal}, {large}});
    // Large is the default while something is printed. When the setting is disabled its fallback
    // is Normal.
    return TextList(fonts).Default(large);
}

TagLong FetchFontAndOrientation(SDKTagBaseC& tag, int) {
    const bool isLarge = tag.Other("ImprinterFont").GetAscii() == large;
    // Numbers the four pairs: orientation 1 gives 1 for Normal and 2 for Large, orientation 2
    // gives 3 and 4. An orientation below 1 counts as 1, which keeps the result within 1 to 4.
    return 2 * (std::max<TagLong>(tag.Other("ImprinterOrientation").GetLong(), 1) - 1) + isLarge + 1;
}
void StoreFontAndOrientation(SDKTagBaseC& tag, int, TagLong value) {
    // Odd numbers are Normal and even ones Large, as FetchFontAndOrientation numbers them: 3 gives
    // Normal and (3 + 1) / 2 = 2, 4 gives Large and 5 / 2 = 2.
    tag.Other("ImprinterFont").SetAscii(value % 2 ? normal : large);
    Set<"ImprinterOrientation">(tag, (value + 1) / 2);
}

}  // namespace

SDKChoiceBaseC ostrel::rules::PlacesOnPage(SDKTagBaseC& tag, int closest) {
    // Half an inch at the far end of the page stays free: a page of 11 inches allows up to 10.5 *
    // 1200 = 12600.
    const auto most = static_cast<int>(((PageLength(tag) - SDKRatC(1, 2)) * unitsPerInch).Whole());
    const int least = Prints(tag) ? closest : 0;
    // On a very short page the end would lie before the start: 0.8 inch gives 360 against a least
    // of 600. The range then shrinks to the one value 600 instead of being reversed.
    return Range(least, std::max(most, least), 1, least);
}

// The table is static, so the span stays valid. "ImprinterStringTag" and "ImprinterYOffset" are
// the applications' views of "ImprinterFormat" and "ImprinterYOffsetPixel", which hold the values
// that are saved. A new view needs the settings it is made from in .viewOf.
std::span<const Setting> ImprinterSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "ImprinterPresent", .choice = Any(0), .enabled = HasImprinter},
        {.id = 4204, .name = "ImprinterEnable", .choice = List({0, 1}), .declared = HasImprinter, .enabled = HasImprinter,
         .saved = true, .afterStore = OfferCounter<"ImprinterFormat", "#">},
        {.id = 1411, .name = "ImprinterStringTag", .type = TypeAscii, .choice = AnyText(""), .declared = HasImprinter,
         .fetch = FetchOtherText<"ImprinterFormat">, .store = StoreText, .viewOf = {"ImprinterEnable", "ImprinterFormat"}},
        {.name = "ImprinterFormat", .type = TypeAscii, .choice = AnyText(""), .enabled = Prints, .saved = true,
         .afterStore = AdoptFormat},
        {.name = "EndorserString1", .type = TypeAscii, .choice = AnyText(""), .enabled = Prints, .fetch = FetchPreview},
        {.id = 1142, .name = "ImprinterType", .choice = One(0), .declared = HasImprinter},

        NextNumber({.name = "ImprinterInitialValue", .choice = Range(0, 999'999'999), .declared = HasImprinter}),
        {.name = "ImprinterInitialValueStr", .type = TypeAscii, .choice = AnyText("0"), .saved = true,
         .fetch = FetchInitialValue, .store = TypeInitialValue, .viewOf = {"ImprinterInitialValue"}},
        {.id = 5420, .name = "ImprinterCounterDigits", .choice = Range(1, 9, 1, 9), .declared = HasImprinter,
         .saved = true},
        {.name = "ImprinterCounterDigitsDialog", .choice = ChoiceOf<"ImprinterCounterDigits">, .fallback = DigitsInUse,
         .enabled = IsFree<&ImprintFixes::digits>, .fetch = FetchOther<"ImprinterCounterDigits">, .store = StoreOther<"ImprinterCounterDigits">},
        {.id = 5697, .name = "ImprinterLeadingZeroes", .choice = List({0, 1, 2}, 1), .fallback = ValueInUse,
         .declared = HasImprinter, .enabled = IsFree<&ImprintFixes::leadingZeros>, .saved = true,
         .texts = {{0, "Suppress Leading Zeros"}, {1, "Display Leading Zeros"}, {2, "Compress Leading Zeros"},
                   {anyOther, "Invalid value"}}},

        {.name = "ImprinterDateDelim", .choice = Range(0, 4), .fallback = ValueInUse,
         .enabled = IsFree<&ImprintFixes::dateDelimiter>, .saved = true,
         .texts = {{1, "'/' (slash)"}, {2, "'-' (dash)"}, {3, "'.' (dot)"}, {4, "' ' (space)"}, {anyOther, "None"}}},
        {.id = 5367, .name = "ImprinterDateFormat", .choice = Range(0, 2), .fallback = ValueInUse,
         .declared = HasImprinter, .enabled = IsFree<&ImprintFixes::dateFormat>, .saved = true,
         .texts = {{0, "MMDDYYYY"}, {1, "DDMMYYYY"}, {2, "YYYYMMDD"}}},

        {.id = 1413, .name = "ImprinterYOffset", .choice = Any(), .declared = HasImprinter, .enabled = Prints,
         .fetch = FetchMillimetres, .store = StoreMillimetres, .viewOf = {"ImprinterYOffsetPixel"}},
        {.name = "ImprinterYOffsetPixel", .choice = Places, .enabled = Prints, .saved = true},
        {.name = "ImprinterYOffsetInch", .type = TypeRational, .choice = Any(), .enabled = Prints, .fetch = FetchInches,
         .store = StoreInches, .viewOf = {"ImprinterYOffsetPixel"}, .text = PlaceText, .setText = SetPlaceText},

        {.id = 4200, .name = "ImprinterFont", .type = TypeAscii, .choice = Fonts, .fallback = normal,
         .declared = HasImprinter, .enabled = Prints, .saved = true},
        {.id = 4199, .name = "ImprinterOrientation", .choice = List({1, 2}, 2), .declared = HasImprinter,
         .enabled = Prints, .saved = true},
        {.name = "ImprinterFontOrien", .choice = Range(1, 4), .enabled = Prints, .fetch = FetchFontAndOrientation,
         .store = StoreFontAndOrientation, .viewOf = {"ImprinterFont", "ImprinterOrientation"}},
    };
    // clang-format on
    return settings;
}
