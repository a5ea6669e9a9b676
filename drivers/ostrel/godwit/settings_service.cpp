/*
 * Holds the rows for the imprinter and for calibration, which GodwitSettings merges into the full
 * list. The rows lean on one another: the imprinter's texts and counter open once
 * "ImprinterEnable" is on, and "CalMode" opens "CalSource", after which both open the prompt that
 * tells the user where the calibration sheet goes. The functions before the table supply the
 * choices and that prompt from the scanner's features and the values chosen so far.
 */
#include "drivers/ostrel/godwit/settings.h"
#include "kit/module/text.h"

using namespace choice;
using namespace ostrel::rules;

namespace {

// ---- The imprinter. Settings have room for one on each side of the paper; scanners have one in front

SDKChoiceBaseC ImprinterSides(SDKTagBaseC& tag) {
    // An application is offered the front alone if there is an imprinter. An unrestricted caller
    // gets both sides, though "ImprinterEnable" can be used just for side 0.
    return !IsUnrestricted(tag) && Has<&OstrelFeatures::hasImprinter>(tag) ? One(0) : List({0, 1});
}
// Having an imprinter is not enough: with paper on the flatbed its settings are greyed.
constexpr Condition canPrint = All<Has<&OstrelFeatures::hasImprinter>, ScansFromFeeder>;

// 420 / 1200 is 0.35 inch, which serves both as the limit for the page and as the default.
SDKChoiceBaseC PrinterPlaces(SDKTagBaseC& tag) {
    constexpr int closest = 420;  // 1/1200 inch
    return PlacesOnPage(tag, closest).Default(closest);
}

// ---- Calibration: of what, and where does its sheet go?

enum Sheet { NoSheet = 0, InFeeder = 1, OnFlatbed = 2 };  // of "CalSource"

// A white background leaves nothing to choose but 0. "CalMode" then stays off, and with it
// "CalSource" and the prompt; "ColorCalibrate" is disabled by the same feature.
SDKChoiceBaseC Calibrations(SDKTagBaseC& tag) {
    return Has<&OstrelFeatures::hasWhiteBackground>(tag) ? One(0) : List({0, 1});
}
// Without a flatbed the feeder is the one answer and needs no choosing. With one, NoSheet is
// offered as well, and while it is chosen the prompt stays disabled.
SDKChoiceBaseC SheetPlaces(SDKTagBaseC& tag) {
    return HasFlatbed(tag) ? List({NoSheet, InFeeder, OnFlatbed}) : One(InFeeder);
}
// The mode is asked first, since the place means nothing without it. Whatever is not InFeeder gets
// the flatbed's text, NoSheet included; the row for "CalModeMsg" keeps that case disabled by
// asking for "CalSource", too.
std::string FetchPrompt(SDKTagBaseC& tag) {
    constexpr int notChosen = 526, feedSheet = 508, layDownSheet = 525;
    if (!IsOn<"CalMode">(tag)) return LocalisedText(notChosen);
    return LocalisedText(Is<"CalSource", InFeeder>(tag) ? feedSheet : layDownSheet);
}

}  // namespace

// The rows are static, because the span returned points straight at them.
std::span<const Setting> GodwitServiceSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.id = 1143, .name = "ImprinterSide", .choice = ImprinterSides, .declared = Has<&OstrelFeatures::hasImprinter>,
         .saved = false},
        {.name = "ImprinterPresent", .enabled = canPrint},
        {.name = "ImprinterEnable", .keys = {"ImprinterSide"}, .enabled = All<canPrint, Is<"ImprinterSide", 0>>},
        {.name = "ImprinterText", .type = TypeAscii, .keys = {"ImprinterSide"}, .choice = AnyText(""),
         .enabled = IsOn<"ImprinterEnable">, .saved = true},
        {.name = "ImprinterText2", .type = TypeAscii, .keys = {"ImprinterSide"}, .choice = AnyText(""),
         .enabled = IsOn<"ImprinterEnable">, .saved = true},
        {.name = "ImprinterText3", .type = TypeAscii, .keys = {"ImprinterSide"}, .choice = AnyText(""),
         .enabled = IsOn<"ImprinterEnable">, .saved = true},
        {.name = "ImprinterText4", .type = TypeAscii, .keys = {"ImprinterSide"}, .choice = AnyText(""),
         .enabled = IsOn<"ImprinterEnable">, .saved = true},
        {.name = "ImprinterText5", .type = TypeAscii, .keys = {"ImprinterSide"}, .choice = AnyText(""),
         .enabled = IsOn<"ImprinterEnable">, .saved = true},
        {.name = "ImprinterText6", .type = TypeAscii, .keys = {"ImprinterSide"}, .choice = AnyText(""),
         .enabled = IsOn<"ImprinterEnable">, .saved = true},
        {.name = "ImprinterLeadingZeroes", .keys = {"ImprinterSide"}},
        {.name = "ImprinterYOffsetPixel", .keys = {"ImprinterSide"}, .choice = PrinterPlaces},
        {.name = "ImprinterDateDelim", .keys = {"ImprinterSide"}},
        {.name = "ImprinterCounterDigits", .keys = {"ImprinterSide"}},
        {.name = "ImprinterInitialValue", .keys = {"ImprinterSide"}, .enabled = IsOn<"ImprinterEnable">},
        {.name = "ImprinterInitialValueStr", .keys = {"ImprinterSide"}, .enabled = IsOn<"ImprinterEnable">},
        {.name = "EndorserString2", .type = TypeAscii, .choice = AnyText("")},
        {.name = "EndorserString3", .type = TypeAscii, .choice = AnyText("")},

        {.name = "ColorCalibrate", .choice = Any(0), .enabled = Not<Has<&OstrelFeatures::hasWhiteBackground>>},
        {.name = "CalMode", .choice = Calibrations, .saved = false,
         .texts = {{0, "<<Select mode>>"}, {1, "Image Chain"}, {2, "UDDS"}}},
        {.name = "CalSource", .choice = SheetPlaces, .enabled = IsOn<"CalMode">,
         .texts = {{NoSheet, "<<Select component>>"}, {InFeeder, "ADF"}, {OnFlatbed, "Flatbed"}}},
        {.name = "CalModeMsg", .type = TypeAscii, .choice = AnyText(""),
         .fallback = "Calibration component has not been selected.", .enabled = All<IsOn<"CalMode">, IsOn<"CalSource">>,
         .fetch = FetchPrompt},

        // No scanner has a processing card.
        {.name = "HasPCard", .choice = One(0), .enabled = Never, .visible = Never},
        {.name = "PCardEnable", .choice = List({0, 1}), .enabled = Never, .visible = Never, .saved = true},
    };
    // clang-format on
    return settings;
}
