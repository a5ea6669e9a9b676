/*
 * Runs SplitMicrLine over lines of both fonts and compares the values by position, so the order of
 * the tokens is tested, too.
 */
#include "scanengine/lynx/micr.h"

#include <gtest/gtest.h>

TEST(MicrLines, AreTakenApart) {
    // The second line lacks an amount, the third ends its account at '<', and the last two have no
    // fields at all.
    const struct {
        MicrLine line;
        const char *account, *routing, *check, *amount;
    } cases[] = {
        {{"<004711< :12345678: 08-15997< ;0000031200;", true}, "08-15997", "12345678", "004711", "312.00"},
        {{"<004711< :12345678: 0815997<", true}, "0815997", "12345678", "004711", ""},
        {{"0042:30004 ;00815A<0000000007", false}, "00815A", "30004", "0042", "0.07"},
        {{"<?;", true}, "", "", "", ""},
        {{"", false}, "", "", "", ""},
    };
    for (const auto& row : cases) {
        const auto tokens = SplitMicrLine(row.line);
        // Stops the test here, since the lines below index five tokens.
        ASSERT_EQ(tokens.size(), 5u);
        EXPECT_EQ(tokens[0].value, row.line.text);
        EXPECT_EQ(tokens[1].value, row.account) << row.line.text;
        EXPECT_EQ(tokens[2].value, row.routing) << row.line.text;
        EXPECT_EQ(tokens[3].value, row.check) << row.line.text;
        EXPECT_EQ(tokens[4].value, row.amount) << row.line.text;
    }
}
