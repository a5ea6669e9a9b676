/*
 * Checks how items are listed, found, allowed and stepped through. Listing and stepping are called
 * with bare choices and numbers. Finding needs settings, so that test builds a driver from rows,
 * stores each value and then asks for its item, which also shows that the stored value reads back.
 */
#include "kit/dialogs/choice_items.h"

#include <gmock/gmock.h>

#include "kit/settings/test_owner.h"
#include "platform/controls/common_controls.h"

using choice::List, choice::Range;
using testing::ElementsAre;

// Turns item numbers back into values, so that expectations can be read without counting. The type
// must not be TypeAscii, or the limits would be ignored.
static std::vector<int> ListedValues(const SDKChoiceBaseC& choice, const char* text) {
    std::vector<int> values;
    for (const int item : ListedItems(choice, TypeRational, ParseControlText(text)))
        values.push_back(static_cast<int>(choice.GetLongItem(item)));
    return values;
}

TEST(ChoiceItems, AreThinnedOutByTheControlsLimits) {
    const SDKChoiceBaseC few = List({50, 72, 96, 110, 600});
    // 72 and 110 neither divide 9600 nor are multiples of 25. 96 only divides 9600, which is
    // enough.
    EXPECT_THAT(ListedValues(few, "%9600%XResolution%25"), ElementsAre(50, 96, 600));
    EXPECT_THAT(ListedValues(few, "XResolution"), ElementsAre(50, 72, 96, 110, 600));
    // A limit of 0 fits nothing, so just the ends are left.
    EXPECT_THAT(ListedValues(Range(0, 9), "X%0"), ElementsAre(0, 9));
    // 600 is both the end and a multiple of 200, and still comes once.
    EXPECT_THAT(ListedValues(Range(1, 600), "X%200"), ElementsAre(1, 200, 400, 600));
    EXPECT_LT(ListedValues(Range(0, 2000000000), "X").size(), 20000u);  // nobody waits for such a list
}

TEST(ChoiceItems, AreFoundAndAllowed) {
    const Setting rows[] = {
        {.name = "Steps", .choice = Range(0, 100, 5, 0)},
        {.name = "Large", .choice = Range(1, 2000000000)},
        {.name = "Inches", .type = TypeRational, .choice = SDKChoiceBaseC::MakeRange(0, {17, 2}, 0, 0)},
        {.name = "Colour", .choice = List({3, 7}), .texts = {{3, "Red"}, {7, "Blue"}}},
        {.name = "Flags", .choice = List({0x10, 0x21, 0x32})},
        {.name = "Name", .type = TypeAscii, .choice = choice::TextList({{"None"}, {"Bold"}})},
        {.name = "Free", .choice = choice::Any(0)},
    };
    TestOwner driver(rows);
    const struct {
        const char* setting;
        const char* value;
        unsigned mask;
        int item;
        const char* refused;
    } cases[] = {
        {"Steps", "25", 0, 5, "27"},
        {"Steps", "100", 0, 20, "105"},
        {"Large", "1999999999", 0, 1999999998, "0"},
        {"Inches", "17/4", 0, 600, "9"},
        {"Colour", "Blue", 0, 1, "7"},
        {"Flags", "2", 0xF, 2, "3"},
        {"Name", "Bold", 0, 1, "bold"},
        {"Free", "17", 0, 0, nullptr},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.setting);
        SDKTagBaseC& setting = driver[test.setting];
        EXPECT_TRUE(IsValueAllowed(setting, test.value, test.mask));
        // "Free" refuses nothing. Its null has to be tested first, because a std::string can't be
        // made from it.
        EXPECT_FALSE(test.refused && IsValueAllowed(setting, test.refused, test.mask));
        // A masked value is only a part, so the whole number is stored: 0x32 with mask 0xF reads
        // "2". Another masked case would need a number of its own here.
        if (test.mask)
            setting.SetLong(0, 0x32);
        else
            setting.SetValueText(test.value);
        EXPECT_EQ(FindValue(setting, test.mask), test.item);
    }
}

TEST(ChoiceItems, AreSteppedThrough) {
    const struct {
        ScrollStep step;
        int from, to;
    } cases[] = {
        {{.request = TB_LINEUP}, 0, 0},
        {{.request = TB_LINEDOWN}, 23, 24},
        {{.request = TB_LINEDOWN}, 24, 24},
        {{.request = TB_PAGEDOWN, .page = 2}, 4, 6},
        {{.request = TB_PAGEUP, .page = 2}, 1, 0},
        {{.request = TB_THUMBTRACK, .thumb = 17}, 4, 17},
        {{.request = TB_TOP, .first = 1}, 9, 1},
        {{.request = TB_TOP}, 9, 0},
        {{.request = TB_BOTTOM}, 9, 24},
        {{.request = TB_ENDTRACK}, 9, 9},
    };
    // With 25 items the last is 24: a line down from there stays, and a page of 2 up from 1 stops
    // at 0 instead of -1.
    for (const auto& test : cases)
        EXPECT_EQ(StepThrough(test.from, 25, test.step), test.to) << test.step.request;
}
