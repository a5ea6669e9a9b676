/*
 * Checks the language of control texts without any window or driver. The first test compares whole
 * parsed structures, so a field that is filled by mistake fails as well as one that is missing;
 * the second looks for options and splits items.
 */
#include "kit/dialogs/control_text.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Optional;

// The cases cover what is easily lost: commas within a label, an empty third item as opposed to
// none, and masks with or without prefix, digits or a stray letter at the end.
TEST(ControlText, NamesSettingValueLabelAndLimits) {
    const struct {
        const char* text;
        ControlText parsed;
    } cases[] = {
        {"Mode", {.tag = "Mode"}},
        {"", {}},
        {"BrightnessAuto,0,Manual", {.tag = "BrightnessAuto", .second = "0", .third = "Manual"}},
        {"Job,1,Stop, then ask", {.tag = "Job", .second = "1", .third = "Stop, then ask"}},
        {"Job,1,", {.tag = "Job", .second = "1", .third = ""}},
        {"Flags|FF", {.tag = "Flags", .mask = 0xFF}},
        {"Flags|0xff,1", {.tag = "Flags", .second = "1", .mask = 0xFF}},
        {"Flags|0Xf0z", {.tag = "Flags", .mask = 0xF0}},
        {"Flags|0x", {.tag = "Flags"}},
        {"%9600%XResolution%25", {.tag = "XResolution", .divisorsOf = 9600, .multiplesOf = 25}},
        {"XResolution%-25", {.tag = "XResolution", .multiplesOf = -25}},
        {"%9600%XResolution|F", {.tag = "XResolution", .mask = 15, .divisorsOf = 9600}},
    };
    for (const auto& test : cases) {
        const ControlText parsed = ParseControlText(test.text);
        // Ties the fields together as references, because ControlText has no comparison of its
        // own. A new field must be added here, or no case will check it.
        const auto all = [](const ControlText& text) {
            return std::tie(text.tag, text.second, text.third, text.mask, text.divisorsOf, text.multiplesOf);
        };
        EXPECT_EQ(all(parsed), all(test.parsed)) << test.text;
    }
}

TEST(ControlText, HasOptions) {
    // One comma is fewer than the two skipped by default, and the option is still found behind it.
    EXPECT_THAT(FindMarkup("CustomGammaUI,<limit:4>", "limit"), Optional(std::string("4")));
    EXPECT_THAT(FindMarkup("EndorserIncStart,0,<spin><Limit>", "limit"), Optional(std::string()));
    EXPECT_EQ(FindMarkup("Endorser,0,<spin>", "limit"), std::nullopt);
    EXPECT_EQ(FindMarkup("<limit>,0,", "limit"), std::nullopt);  // that's the setting's place
    EXPECT_THAT(FindMarkup("<combo:20>", "combo", 0), Optional(std::string("20")));
    EXPECT_THAT(SplitControlText("A,B,C,D", 3), ElementsAre("A", "B", "C,D"));
}
