/*
 * Checks the search for paper against sheets drawn at random, whose true place is known from the
 * drawing. One test searches whole sheets of several kinds; the other searches cut-outs, some
 * without a single edge of the paper, where nothing may be found.
 */
#include "imaging/page_search.h"

#include <gtest/gtest.h>

#include "imaging/testing/random_sheet.h"

namespace {

std::optional<TurnedArea> Find(const RandomSheet& sheet, const PixelRows& rows) {
    constexpr int light = 128;
    if (sheet.backing < light) return FindPage(rows, sheet.dotsPerInch, false);
    return FindPage(
        rows, sheet.dotsPerInch,
        std::vector(static_cast<std::size_t>(rows.width), static_cast<std::uint8_t>(sheet.backing)));
}

TEST(PageSearch, FindsSheetsThatNobodyHasDrawnForIt) {
    constexpr SheetKind kinds[] = {SheetKind::Letter, SheetKind::Card, SheetKind::CardWithDarkBlock,
                                   SheetKind::Photograph, SheetKind::DarkSheet};
    // In inches.
    constexpr double millimetre = 1 / 25.4;
    for (const SheetKind kind : kinds) {
        for (int seed = 0; seed < 7; ++seed) {
            // Names kind and seed in one number when a check fails: 203 is seed 3 of kind 2.
            SCOPED_TRACE(static_cast<int>(kind) * 100 + seed);
            const RandomSheet sheet = DrawRandomSheet(kind, seed, seed % 2 ? 100 : 200, 2 * seed);
            const auto found = Find(sheet, sheet.Rows());
            ASSERT_TRUE(found);
            EXPECT_LT(sheet.Miss(*found), millimetre);
        }
    }
}

PixelRows Part(const RandomSheet& sheet, int left, int top, int width, int lines) {
    PixelRows part = sheet.Rows();
    // No pixels are copied, and `rowBytes` stays that of the whole sheet, so that rows still
    // follow each other. With 1 bit a pixel `left` must be a multiple of 8: 10 would move by one
    // byte, which is 8 dots.
    part.pixels = part.Row(top) + left * part.bits / 8;
    part.width = width;
    part.lines = lines;
    return part;
}

// Where the page goes on beyond the image, the others still tell its edges.
TEST(PageSearch, SeesPartsOfPages) {
    const RandomSheet sheet = DrawRandomSheet(SheetKind::Letter, 1, 100, 5);
    const int middle = static_cast<int>(sheet.place.middleX), half = static_cast<int>(sheet.place.middleY);
    const auto right = Find(sheet, Part(sheet, middle, 0, sheet.width - middle, sheet.lines));
    ASSERT_TRUE(right);
    EXPECT_NEAR(right->angle, sheet.place.angle, 0.1);
    EXPECT_NEAR(right->lines, sheet.place.lines, 2);
    // The part begins at the sheet's middle, so the right edge lies half the sheet's width from
    // its left side.
    EXPECT_NEAR(right->middleX + right->width / 2.0, sheet.place.width / 2.0, 20);

    EXPECT_FALSE(Find(sheet, Part(sheet, middle, half, 200, 200))) << "nothing but paper";
    EXPECT_FALSE(Find(sheet, Part(sheet, 0, 0, sheet.width, 8))) << "nothing but backing";
}

}  // namespace
