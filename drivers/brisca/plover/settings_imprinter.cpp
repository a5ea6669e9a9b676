// The imprinter, for VM-46 that have one.
#include "drivers/brisca/plover/settings.h"
#include "platform/system/text.h"

using namespace brisca;
using namespace choice;
using namespace rules;

namespace {

// "EndorserFont" shows these names and compares against them. Its fallback in the table is written
// out as "Standard" and has to stay the same as the first.
constexpr char standardFont[] = "Standard", smallFont[] = "Small";

// Shared by "EndorserIncReason", which offers 3 and 4, and "EndorserResetReason", which offers 4
// and 6. A changed text shows up in both.
constexpr std::initializer_list<ValueText> countReasons = {
    {0, "New File"},  {1, "Separator"},  {2, "New File or Separator"}, {3, "Every Page"},    {4, "Never"},
    {5, "File Mark"}, {6, "Batch Mark"}, {7, "File or Batch Mark"},    {anyOther, "unknown"}};

// Enables the switches that turn printing on. They can't use Prints for that, since it asks for
// the switch itself and nobody could turn it on again.
bool HasImprinter(SDKTagBaseC& tag) {
    return Driver(tag).Features().hasImprinter;
}
// The device is asked first, so a switch that is on counts for nothing where there is no
// imprinter. The settings for what is printed and where are enabled by this.
bool Prints(SDKTagBaseC& tag) {
    return HasImprinter(tag) && IsOn<"EndorserPrintType">(tag);
}

// Offers just the two names that StoreImprintFont accepts.
SDKChoiceBaseC ImprintFonts(SDKTagBaseC&) {
    return TextList({{standardFont}, {smallFont}});
}
// The font has no value of its own that is saved. Its name is made from "EndorserSmallFont", which
// is.
std::string FetchImprintFont(SDKTagBaseC& tag) {
    return IsOn<"EndorserSmallFont">(tag) ? smallFont : standardFont;
}
void StoreImprintFont(SDKTagBaseC& tag, const std::string& text) {
    // Upper and lower case don't matter: "SMALL" sets 1 and "standard" sets 0. Any other name is
    // passed over and the font stays as it was, so an unknown one doesn't silently turn into the
    // standard font.
    if (EqualNoCase(text, smallFont) || EqualNoCase(text, standardFont))
        tag.Other("EndorserSmallFont").SetLong(0, EqualNoCase(text, smallFont));
}

}  // namespace

// Built once at the first call and kept until the program ends, so the span stays valid. The rows
// that end in "Dlg" are twins of settings above them with rules of their own: the step can be
// changed only while counting goes by every page, reason 3, and the restart number only while the
// counter is reset at a batch mark, reason 6. The reasons themselves stay open to change whenever
// the imprinter prints, or there would be no way to free the other two.
std::span<const Setting> ImprinterSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.id = 4204, .name = "EndorserPrintType", .choice = List({0, 1}), .enabled = HasImprinter,
         .afterStore = ShowImprinterState},
        SameAs<"EndorserPrintType">({.id = 5335, .name = "EndorserAddonEnable", .enabled = HasImprinter, .saved = false}),
        SameAs<"EndorserPrintType">({.name = "EndorserEnable", .enabled = HasImprinter}),
        {.id = 5326, .name = "EndorserAddonType", .choice = List({0, 1, 2}), .enabled = Prints,
         .texts = {{0, "Black on White"}, {1, "White on Black"}, {2, "Black or Image"}, {anyOther, "unknown"}}},
        {.name = "EndorserSmallFont", .choice = List({0, 1}), .enabled = Prints, .saved = true},
        {.id = 4200, .name = "EndorserFont", .type = TypeAscii, .choice = ImprintFonts, .fallback = "Standard",
         .enabled = Prints, .saved = false,
         .fetch = FetchImprintFont, .store = StoreImprintFont, .viewOf = {"EndorserSmallFont"}},
        {.id = 5086, .name = "LastPageEndorser", .type = TypeAscii, .choice = AnyText(""), .saved = false},
        {.id = 1411, .name = "EndorserString", .type = TypeAscii, .choice = AnyText("")},
        SameAs<"EndorserString">({.name = "EndorserStringEx", .type = TypeAscii, .readOnly = RestsUnless<Prints>}),
        {.id = 5333, .name = "EndorserTiming", .choice = One(0), .enabled = Prints,
         .texts = {{0, "Every Page"}, {1, "New File"}, {anyOther, "unknown"}}},
        {.id = 5334, .name = "EndorserCharacterOrder", .choice = List({0, 1}), .enabled = Prints,
         .texts = {{0, "Left to Right"}, {1, "Right to Left"}, {anyOther, "unknown"}}},
        {.id = 5052, .name = "EndorserXOffset", .choice = Range(0, 200), .enabled = Prints, .text = MillimetreText},
        {.id = 1413, .name = "EndorserYOffset", .choice = Range(0, 100), .enabled = Prints, .text = MillimetreText},
        {.id = 4199, .name = "EndorserOrientation", .choice = List({1, 2, 3, 4}), .fallback = 1, .enabled = Prints,
         .texts = {{1, "0 degrees"}, {2, "90 degrees"}, {3, "180 degrees"}, {4, "270 degrees"}, {anyOther, "unknown"}}},
        NextNumber({.name = "EndorserIncStart", .choice = Range(0, 999999999, 1, 1), .fallback = 1, .enabled = Prints}),
        {.id = 4198, .name = "EndorserIncStep", .choice = Range(0, 99, 1, 1), .fallback = 1, .enabled = Prints},
        {.id = 5414, .name = "EndorserIncRestart", .choice = Range(0, 999999999, 1, 1), .fallback = 1, .enabled = Prints},
        {.id = 5327, .name = "EndorserIncReason", .choice = List({3, 4}), .fallback = 3, .enabled = Prints, .texts = countReasons},
        {.id = 5328, .name = "EndorserResetReason", .choice = List({4, 6}), .fallback = 4, .enabled = Prints, .texts = countReasons},
        {.name = "EndorserCounterLength", .choice = Range(1, 9, 1, 9), .saved = false},
        {.id = 1838, .name = "EndorserBackSlashChar", .choice = List({0, 1, 2})},
        {.name = "EndorserCounterIndex", .isSilent = true},
        SameAs<"EndorserIncStart">({.name = "EndorserIncStartDlg", .enabled = Prints}),
        SameAs<"EndorserIncStep">({.name = "EndorserIncStepDlg", .enabled = Prints,
         .readOnly = RestsUnless<Is<"EndorserIncReason", 3>>}),
        SameAs<"EndorserIncReason">({.name = "EndorserIncReasonDlg", .fallback = 3, .enabled = Prints}),
        SameAs<"EndorserIncRestart">({.name = "EndorserIncRestartDlg", .enabled = Prints,
         .readOnly = RestsUnless<Is<"EndorserResetReason", 6>>}),
        SameAs<"EndorserResetReason">({.name = "EndorserResetReasonDlg", .fallback = 4, .enabled = Prints}),
        {.id = 1143, .name = "EndorserSide", .choice = One(0)},
        {.id = 1142, .name = "EndorserType", .choice = One(0)},
    };
    // clang-format on
    return settings;
}
