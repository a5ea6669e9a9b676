// What users write for the imprinter, and what it prints.
#include <gtest/gtest.h>

#include "kit/device/imprint_text.h"
#include "platform/system/time.h"

namespace {

using enum ImprintElement::Kind;
// 0x3F sets TakesZero, TakesWidth, Wraps and IsLimited, and two bits that CounterFormat doesn't
// name. TurnsOver is missing, so a number too long for its width is refused.
constexpr ImprintElement elements[] = {
    {Text, 0, 0, nullptr}, {Counter, 0x3F, 0, "#S"}, {Date, 5, 1, "dY"}, {Date, 6, 2, "dY"},
    {Date, 2, 3, "dY"},    {Date, 4, 4, "Y"},        {Time, 1, 0, "T"},  {Time, 2, 2, "T"},
};

struct ImprintTextTest : testing::Test {
    ImprintTextTest() {
        // Render reads the clock, so the tests need a fixed one; the seconds left out are 0, hence
        // "09:03:00".
        testclock::SetLocalTime({.wYear = 2004, .wMonth = 5, .wDay = 25, .wHour = 9, .wMinute = 3});
    }
    ~ImprintTextTest() override { testclock::Restore(); }

    // "wrong" comes from Parse, "too long" from Render, also for a number that doesn't fit its
    // width, as 42 in "%1S".
    std::string Print(std::string_view format) {
        return text.Parse(format) ? text.Render(40).value_or("too long") : "wrong";
    }
    ImprintText text{elements};
};

TEST_F(ImprintTextTest, PrintsCounterDateAndTime) {
    text.value = 42;
    text.maximum = 99999;
    // Selector 2 has layout 6, so "%Y" prints "25/05/2004".
    text.usualDate = 2;
    const struct {
        const char *format, *printed;
    } cases[] = {
        {"Doc ##%S", "Doc #42"},
        {"100%% \\%S\\\\", "100% %S\\"},
        {"%09S", "000000042"},
        {"No. #, %5S", "No. 42,    42"},
        {"%1S", "too long"},
        {"Geprüft für die Ärztekammer Württemberg", "Geprüft für die Ärztekammer Württemberg"},
        {"%Y %1Y %3d", "25/05/2004 05/25/2004 2004/05/25"},
        {"%4Y", "25 May., 2004"},
        {"%T", "09:03"},
        {"%2T", "09:03:00"},
        {"%10S", "wrong"},
        {"# and #", "wrong"},
        {"%5Y", "wrong"},
        {"%", "wrong"},
        {"at the end \\", "wrong"},
        {"", "Invalid Format String"},
    };
    for (const auto& [format, printed] : cases) EXPECT_EQ(Print(format), printed) << format;
    // "Page " is already an item when "%Q" fails, and has to go again.
    EXPECT_FALSE(text.Parse("Page %Q"));
    EXPECT_TRUE(text.Items().empty());
}

TEST_F(ImprintTextTest, CounterBeginsAgainBehindItsLargestNumber) {
    text.value = 98;
    text.maximum = 99;
    text.digits = 3;
    text.isFixed = text.padsWithZeros = true;
    std::string printed;
    // The third page has the value 100, printed as 1; Advance counts on from there to 2.
    for (int page = 0; page < 4; ++page, text.Advance()) printed += Print("%S ");
    EXPECT_EQ(printed, "098 099 001 002 ");
}

TEST_F(ImprintTextTest, DatesTakeTheWrittenDelimiterOrTheUsualOne) {
    EXPECT_EQ(Print("%3-Y %3Y"), "2004-05-25 2004/05/25");
    // Only dates without a delimiter of their own follow this setting.
    text.delimiter = 0;
    EXPECT_EQ(Print("%3-Y %3Y"), "2004-05-25 20040525");
}

}  // namespace
