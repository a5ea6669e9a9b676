/*
 * Draws scans whose geometry is known and checks that the place or the angle found for them comes
 * near it. Some sheets come from DrawRandomSheet, whose Miss() is held against a part of an inch;
 * others are formulas over x and y, or cairo drawings in millimetres. A drawing is searched whole,
 * as a part that shares its pixels, or as black and white dots. Where no edge can be seen, several
 * tests expect no paper and ask FindPrintAngle instead. The views of pixels point into the
 * drawings, so a drawing must outlive the search.
 */
#include "imaging/page_search.h"

#include <cairo.h>
#include <gtest/gtest.h>

#include <memory>
#include <random>

#include "imaging/testing/random_sheet.h"

namespace {

// Dark backings go through FindPage. A light one is handed over by its level in each column, as
// dots on either side of it count then. The span only borrows the vector, which lives until the
// result has been copied out.
std::optional<PaperPlace> Find(const RandomSheet& sheet, const PixelRows& rows) {
    constexpr int light = 128;
    if (sheet.backing < light) return FindPage(rows, sheet.dotsPerInch, false);
    const std::vector backing(static_cast<std::size_t>(rows.width), static_cast<std::uint8_t>(sheet.backing));
    return ScannedSheet(rows, sheet.dotsPerInch, {.backing = backing}).Paper();
}

// Odd seeds are drawn at 100 dots an inch, even ones at 200. The trace packs kind and seed into
// one number: 203 is kind 2 with seed 3.
TEST(Sheets, FindsSheetsThatNobodyHasDrawnForIt) {
    constexpr SheetKind kinds[] = {SheetKind::Letter, SheetKind::Card, SheetKind::CardWithDarkBlock,
                                   SheetKind::Photograph, SheetKind::DarkSheet};
    constexpr double millimetre = 1 / 25.4;
    for (const SheetKind kind : kinds) {
        for (int seed = 0; seed < 7; ++seed) {
            SCOPED_TRACE(static_cast<int>(kind) * 100 + seed);
            const RandomSheet sheet = DrawRandomSheet(kind, seed, seed % 2 ? 100 : 200, 2 * seed);
            const auto found = Find(sheet, sheet.Rows());
            ASSERT_TRUE(found);
            EXPECT_LT(sheet.Miss(*found), millimetre);
        }
    }
}

// Curled sheets stand off the glass, and lamps light or darken the backing beside them.
TEST(Sheets, FindsSheetsInEachLight) {
    constexpr double millimetre = 1 / 25.4;
    const SheetLight lights[] = {
        {.soft = 0.06}, {.soft = 0.1}, {.beside = 100}, {.beside = -30}, {.soft = 0.06, .beside = 60}};
    for (const SheetLight& light : lights) {
        for (const int seed : {1, 2, 3, 5}) {
            SCOPED_TRACE(testing::Message() << light.soft << " " << light.beside << " " << seed);
            const RandomSheet sheet =
                DrawRandomSheet(SheetKind::Card, seed, seed % 2 ? 100 : 300, seed, light);
            const auto found = Find(sheet, sheet.Rows());
            ASSERT_TRUE(found);
            EXPECT_LT(sheet.Miss(*found), millimetre);
        }
    }
}

// Black and white dots in place of shades, as scanners send them.
struct Halftone {
    // The order of these members matters: rowBytes is worked out from width, and dots from
    // rowBytes and lines, in the order of their declaration.
    int width, lines;
    std::size_t rowBytes = static_cast<std::size_t>(width + 7) / 8;
    std::vector<std::uint8_t> dots = std::vector<std::uint8_t>(rowBytes * static_cast<std::size_t>(lines));

    explicit Halftone(const PixelRows& shades) : width(shades.width), lines(shades.lines) {
        // Limits from 8 to 248 repeat every 4 by 4 dots. A shade of 230 is below two of them, 232
        // and 248, so 2 dots of 16 turn black; 255 leaves none black, and 0 blackens all. A set
        // bit is black, and the leftmost dot is the highest bit of its byte.
        constexpr int thresholds[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
        for (int y = 0; y < lines; ++y)
            for (int x = 0; x < width; ++x)
                if (shades.Row(y)[x * shades.bits / 8] < 16 * thresholds[y % 4][x % 4] + 8)
                    dots[rowBytes * static_cast<std::size_t>(y) + static_cast<std::size_t>(x / 8)] |=
                        0x80 >> x % 8;
    }
    // Points into dots, so the halftone must live while the rows are read. A temporary does, until
    // the call that it is passed to has returned.
    PixelRows Rows() const { return {dots.data(), rowBytes, width, lines, 1}; }
};

TEST(Sheets, FindsSheetsInHalftones) {
    constexpr double millimetre = 1 / 25.4;
    for (const int dotsPerInch : {100, 200}) {
        for (const int seed : {1, 2, 3, 5}) {
            const RandomSheet sheet = DrawRandomSheet(SheetKind::Letter, seed, dotsPerInch, 0);
            const auto found = FindPage(Halftone(sheet.Rows()).Rows(), dotsPerInch, false);
            ASSERT_TRUE(found) << seed;
            EXPECT_LT(sheet.Miss(*found), millimetre) << seed;
        }
    }
}

// Dust on the glass draws a line beside the paper.
TEST(Sheets, LeavesOutDustInBlackAndWhite) {
    for (const int paper : {255, 230}) {  // plain, and dithered
        std::vector<std::uint8_t> shades(850 * 1100);
        for (int y = 0; y < 1100; ++y)
            for (int x = 0; x < 850; ++x) {
                // The dust is two dots wide, runs over the full height and is as light as the
                // paper. Taken for an edge, it would put the left side near 63 instead of 200.
                const bool isPaper = x >= 200 && x < 700 && y >= 100 && y < 900, isDust = x == 63 || x == 64;
                shades[static_cast<std::size_t>(y * 850 + x)] =
                    static_cast<std::uint8_t>(isPaper || isDust ? paper : 0);
            }
        const auto found = FindPage(Halftone({shades.data(), 850, 850, 1100, 8}).Rows(), 100, false);
        ASSERT_TRUE(found);
        EXPECT_NEAR(found->Left(), 200, 1) << paper;
    }
}

// A window on the sheet's own pixels, so the sheet must outlive it. The row length in bytes stays
// that of the whole sheet, as Row() has to step over the dots beside the part.
PixelRows Part(const RandomSheet& sheet, int left, int top, int width, int lines) {
    PixelRows part = sheet.Rows();
    part.pixels = part.Row(top) + left * part.bits / 8;
    part.width = width;
    part.lines = lines;
    return part;
}

// Where the page goes on beyond the image, the others still tell its edges.
TEST(Sheets, SeesPartsOfPages) {
    const RandomSheet sheet = DrawRandomSheet(SheetKind::Letter, 1, 100, 5);
    const int middle = static_cast<int>(sheet.place.middleX), half = static_cast<int>(sheet.place.middleY);
    const auto right = Find(sheet, Part(sheet, middle, 0, sheet.width - middle, sheet.lines));
    ASSERT_TRUE(right);
    EXPECT_NEAR(right->angle, sheet.place.angle, 0.1);
    EXPECT_NEAR(right->lines, sheet.place.lines, 2);
    // The part begins at the sheet's middle, so the right edge lies about half a width from its
    // left border. The sum ignores the turn of the sheet, hence the wide tolerance.
    EXPECT_NEAR(right->middleX + right->width / 2.0, sheet.place.width / 2.0, 20);

    EXPECT_FALSE(Find(sheet, Part(sheet, middle, half, 200, 200))) << "nothing but paper";
    EXPECT_FALSE(Find(sheet, Part(sheet, 0, 0, sheet.width, 8))) << "nothing but backing";
}

// Scanners take in little more than the paper's size, so a sheet that lies askew loses its corners.
TEST(Sheets, SeesSheetsWithoutTheirCorners) {
    constexpr double millimetre = 1 / 25.4;
    for (const int seed : {4, 13, 27, 30}) {
        for (const int dotsPerInch : {100, 200}) {
            RandomSheet sheet = DrawRandomSheet(SheetKind::Letter, seed, dotsPerInch, 0);
            TurnedArea& place = sheet.place;
            const double sine = std::sin(std::abs(place.angle) * std::numbers::pi / 180);
            // The whole turned sheet would need all of lines * sine beside its width. At 3 degrees
            // 1100 lines add about 58 dots, of which the scan takes in 23, so corners are cut off.
            const auto width = static_cast<int>(place.width + 0.4 * place.lines * sine),
                       lines = static_cast<int>(place.lines + 0.4 * place.width * sine);
            const auto left = static_cast<int>(place.middleX) - width / 2,
                       top = static_cast<int>(place.middleY) - lines / 2;
            const auto found = Find(sheet, Part(sheet, left, top, width, lines));
            ASSERT_TRUE(found) << seed;
            // Moved only now, since cutting needs the place on the whole sheet, and Miss() the one
            // on the part.
            place.middleX -= left;
            place.middleY -= top;
            EXPECT_LT(sheet.Miss(*found), millimetre) << seed;
        }
    }
}

// Scanners begin at the paper: little of the backing is seen before it, or a wedge.
TEST(Sheets, FindsEdgesInTheFirstRows) {
    constexpr double halfMillimetre = 0.5 / 25.4;
    for (const int seed : {7, 14, 34}) {
        RandomSheet sheet = DrawRandomSheet(SheetKind::Card, seed, 200, 2);
        TurnedArea& place = sheet.place;
        const double angle = std::abs(place.angle) * std::numbers::pi / 180;
        // The row of the sheet's uppermost corner, half its turned height above its middle. The
        // part begins right there, so the backing shows only as wedges beside that corner.
        const auto top = static_cast<int>(
            place.middleY - (place.lines * std::cos(angle) + place.width * std::sin(angle)) / 2);
        const auto found = Find(sheet, Part(sheet, 0, top, sheet.width, sheet.lines - top));
        ASSERT_TRUE(found) << seed;
        place.middleY -= top;
        EXPECT_LT(sheet.Miss(*found), halfMillimetre) << seed;
    }
}

// 8.5 x 5.5 inches at 100 dots, with lines of print that fall by 1 in 20.
struct DrawnPage {
    static constexpr int width = 850, lines = 550;
    static constexpr double degrees = 2.86;
    std::vector<std::uint8_t> pixels = std::vector<std::uint8_t>(width * lines);

    template <typename LightAt>
    explicit DrawnPage(LightAt lightAt) {
        for (int y = 0; y < lines; ++y)
            for (int x = 0; x < width; ++x) {
                // Lines come every 20 rows and are 8 high. The 100 keeps the remainder from
                // turning negative, as y - x * 0.05 goes down to -42.45. Letters repeat about
                // every 11 dots, and y / 20 * 3 shifts them from one band of 20 rows to the next.
                const double line = std::fmod(y - x * 0.05 + 100, 20),
                             letter = std::fmod(x * 0.37 + y / 20 * 3, 4);
                const bool isPrint = x > 80 && x < 770 && line < 8 && letter < 2;
                pixels[static_cast<std::size_t>(y * width + x)] =
                    static_cast<std::uint8_t>(lightAt(x, y) * (isPrint ? 0.3 : 1));
            }
    }
    PixelRows Rows() const { return {pixels.data(), width, width, lines, 8}; }
};

// Its edges aren't seen, whatever is dark there: then print tells how it lies, on white paper and on old.
TEST(Sheets, LeavesPagesWholeThatFillTheImage) {
    // The fold takes a corner of 150 by 75 dots. The shadow rises from 24 at the left border to
    // about 160 at column 30. The old paper goes from 60 at the upper left to about 157 at the
    // lower right, so its light end is over twice as light as its dark one.
    const struct {
        const char* what;
        double (*lightAt)(int x, int y);
    } cases[] = {
        {"white paper", [](int, int) { return 240.0; }},
        {"a folded corner", [](int x, int y) { return x + 2 * y < 150 ? 20.0 : 240.0; }},
        {"the shadow of a book's fold", [](int x, int) { return 240 * (1 - 0.9 * std::exp(-x / 30.0)); }},
        {"a coloured margin", [](int x, int) { return x < 60 ? 150.0 : 240.0; }},
        {"old paper in bad light", [](int x, int y) { return 60 + x / 20.0 + y / 10.0; }},
    };
    for (const auto& [what, lightAt] : cases) {
        const DrawnPage page(lightAt);
        EXPECT_FALSE(FindPage(page.Rows(), 100, false)) << what;
        EXPECT_NEAR(FindPrintAngle(page.Rows(), 100, false), DrawnPage::degrees, 0.15) << what;
    }
}

// Each lightAt gets places on the page's own axes, so what is drawn upright there lies in the
// image with a slope of 0.05.
TEST(Sheets, TellsHowPagesLieWithoutLinesOfText) {
    const struct {
        const char* what;
        double (*lightAt)(double right, double down);
    } cases[] = {
        {"a column of answers",
         [](double right, double down) {
             // Bars of about 7 lines every 18, and 8 to 14 dots long: row 1 has 8 + 5 = 13, row 2
             // has 8 + 3 = 11. They line up at their left ends alone.
             const int row = static_cast<int>(down / 18), length = 8 + row * 5 % 7;
             return right > 300 && right < 300 + length && down - 18 * row < 7 ? 20.0 : 240.0;
         }},
        {"a thin frame",
         [](double right, double down) {
             const bool isInside = right > 300 && right < 540 && down > 100 &&
                                   down<340, isWithin = right> 303 && right < 537 && down > 103 && down < 337;
             return isInside && !isWithin ? 20.0 : 240.0;
         }},
        {"a photograph",
         [](double right, double down) {
             return right > 200 && right < 600 && down > 100 && down < 420 ? 20 + right / 5 : 240.0;
         }},
    };
    constexpr double slope = 0.05;
    for (const auto& [what, lightAt] : cases) {
        std::vector<std::uint8_t> page;
        // Above the page's first line `down` would be negative. Held at 0, it keeps the row number
        // of the answers from falling below 0.
        for (int y = 0; y < DrawnPage::lines; ++y)
            for (int x = 0; x < DrawnPage::width; ++x)
                page.push_back(
                    static_cast<std::uint8_t>(lightAt(x + slope * y, std::max(y - slope * x, 0.0))));
        const PixelRows rows{page.data(), DrawnPage::width, DrawnPage::width, DrawnPage::lines, 8};
        EXPECT_NEAR(FindPrintAngle(rows, 100, false), DrawnPage::degrees, 0.15) << what;
    }
}

// Text says how a page lies, whatever else is upright there.
TEST(Sheets, ManyLinesOfTextOutvoteWhatLiesOtherwise) {
    const struct {
        const char* what;
        double (*lightAt)(int x, int y);
    } cases[] = {
        {"a picture", [](int x, int y) { return x > 300 && x < 650 && y > 150 && y < 400 ? 70.0 : 240.0; }},
        {"a copier's dark rim", [](int x, int) { return x < 40 ? 12.0 : 240.0; }},
    };
    for (const auto& [what, lightAt] : cases) {
        const DrawnPage page(lightAt);
        const auto paper = FindPage(page.Rows(), 100, false);  // the rim may be an edge of it
        EXPECT_NEAR(paper ? paper->angle : FindPrintAngle(page.Rows(), 100, false), DrawnPage::degrees, 0.15)
            << what;
    }
}

// The stroke moves one dot to the left every 7 rows, a lean of about 8 degrees, and is tried from
// short and thin to long and thick. The angle must be exactly 0, not merely small.
TEST(Sheets, AStrokeOfAPenTurnsNoPage) {
    for (const int wide : {2, 5, 9}) {
        for (const int high : {35, 100, 300}) {
            std::vector<std::uint8_t> page(850 * 1100, 240);
            for (int y = 0; y < high; ++y)
                std::fill_n(page.begin() + (500 + y) * 850 + 400 - y / 7, wide, std::uint8_t{30});
            EXPECT_EQ(FindPrintAngle({page.data(), 850, 850, 1100, 8}, 100, false), 0) << wide << ' ' << high;
        }
    }
}

// In black and white they are full of edges that lie anyhow.
TEST(Sheets, PhotographsLieAsTheirSidesDo) {
    for (const double slope : {0.0, 0.05}) {
        for (unsigned seed = 1; seed <= 5; ++seed) {
            std::mt19937 grain(seed);
            std::vector<std::uint8_t> page(850 * 850, 240);
            for (int y = 0; y < 850; ++y) {
                for (int x = 0; x < 850; ++x) {
                    const double right = x + slope * y, down = y - slope * x;
                    const bool isPhotograph = right > 150 && right < 700 && down > 100 && down < 500;
                    // The grain thins out downwards: nearly 9 dots in 10 are dark at the
                    // photograph's top, and between 4 and 5 in 10 at its lower end.
                    if (isPhotograph && grain() % 900 > down)
                        page[static_cast<std::size_t>(y * 850 + x)] = 15;
                }
            }
            EXPECT_NEAR(FindPrintAngle({page.data(), 850, 850, 850, 8}, 100, false),
                        slope > 0 ? DrawnPage::degrees : 0, 0.2)
                << seed;
        }
    }
}

// As a sheet with a patch code, which gets no sharper by being turned.
TEST(Sheets, UprightBarsStayAsTheyAre) {
    // The dark bars are 28, 8 and 28 dots thick: 700 to 727, 736 to 743 and 752 to 779, as across
    // / 8 is even from 720, 736 and 752 on. Sideways, the same bars run down the image instead of
    // across it.
    for (const bool isSideways : {false, true}) {
        std::vector<std::uint8_t> page(850 * 850, 240);
        for (int along = 75; along < 775; ++along)
            for (int across = 700; across < 780; ++across)
                if (across < 720 || across / 8 % 2 == 0 || across >= 760)
                    page[static_cast<std::size_t>(isSideways ? along * 850 + across : across * 850 + along)] =
                        15;
        EXPECT_EQ(FindPrintAngle({page.data(), 850, 850, 850, 8}, 100, false), 0) << isSideways;
    }
}

// A night sky has no edge.
TEST(Sheets, KeepsTheDarkEndOfPhotographsInHalftones) {
    // The photograph starts black and gains half a level a row. The halftone's lowest limit is 8,
    // so the first white dots come in row 116, where the shade is (116 - 100) * 0.5 = 8, and only
    // at every fourth column. So few dots must be enough to put the top above row 120.
    std::vector<std::uint8_t> shades(850 * 550);
    for (int y = 0; y < 550; ++y)
        for (int x = 0; x < 850; ++x)
            shades[static_cast<std::size_t>(y * 850 + x)] =
                x > 100 && x < 750 && y > 100 && y < 450 ? static_cast<std::uint8_t>((y - 100) * 0.5) : 0;
    const auto found = FindPage(Halftone({shades.data(), 850, 850, 550, 8}).Rows(), 200, false);
    ASSERT_TRUE(found);
    EXPECT_LT(found->Top(), 120);
}

// In black and white a hill is as dark as the backing, and its slope is no edge of the page.
TEST(Sheets, KeepsAllThatIsLightOfPhotographs) {
    // The light part reaches down to row top + 322 on the left but only to top + 22 on the right,
    // with a slant between. The page must neither turn with the slant nor end above the lowest
    // light dots. With a top of 0 the photograph begins at the image's border.
    for (const int top : {0, 100}) {
        std::vector<std::uint8_t> shades(850 * 1100);
        for (int y = top; y < top + 400; ++y)
            for (int x = 125; x < 725; ++x)
                shades[static_cast<std::size_t>(y * 850 + x)] = y - top < 385 - x / 2 ? 255 : 0;
        const auto found = FindPage(Halftone({shades.data(), 850, 850, 1100, 8}).Rows(), 100, false);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->angle, 0);
        EXPECT_GT(found->Top() + found->lines, top + 320);
    }
}

// The drawing serves as a buffer here, and each of its dots is written anew: level bars of 220 on
// a sheet of 30 that fills the image. No edge of paper is there, so the block of light print
// mustn't pass for a page.
TEST(Sheets, LeavesDarkSheetsWholeThatHaveLightPrint) {
    DrawnPage page([](int, int) { return 240.0; });
    const auto place = [](int x, int y) { return static_cast<std::size_t>(y * DrawnPage::width + x); };
    for (int y = 0; y < DrawnPage::lines; ++y)
        for (int x = 0; x < DrawnPage::width; ++x) {
            const bool isPrint = x > 80 && x < 770 && y > 60 && y < 500 && y % 20 < 8 && x * 37 % 400 < 200;
            page.pixels[place(x, y)] = isPrint ? 220 : 30;
        }
    EXPECT_FALSE(FindPage(page.Rows(), 100, false));
}

TEST(Sheets, TellsHowDarkSheetsLieWhoseEdgesNobodySees) {
    DrawnPage page([](int, int) { return 240.0; });
    // Makes a negative of the page: paper of 240 becomes 10, print of 72 becomes 178.
    for (std::uint8_t& level : page.pixels) level = static_cast<std::uint8_t>(250 - level);
    EXPECT_FALSE(FindPage(page.Rows(), 100, false));
    const auto found = ScannedSheet(page.Rows(), 100, {.takesDarkImages = true}).Paper();
    ASSERT_TRUE(found);
    EXPECT_EQ(found->width, DrawnPage::width);
    EXPECT_NEAR(found->angle, DrawnPage::degrees, 0.1);
}

// The page is the same in all three: columns 61 to 799 and rows 41 to 499, thus 739 by 459. First,
// lighter strips run along two of the image's borders; then a lighter ground surrounds the page;
// last, the backing rises from 10 to about 71 from corner to corner.
TEST(Sheets, SeesThePageOnUnevenBackings) {
    const auto isPage = [](int x, int y) { return x > 60 && x < 800 && y > 40 && y < 500; };
    const auto beside = [&](int x, int y) { return x < 20 || y >= 535 ? 70.0 : isPage(x, y) ? 230.0 : 12.0; };
    const auto between = [&](int x, int y) { return isPage(x, y) ? 230.0 : x > 30 && x < 830 ? 70.0 : 12.0; };
    const auto aslant = [&](int x, int y) { return isPage(x, y) ? 230.0 : 10 + x / 17.0 + y / 50.0; };
    for (const DrawnPage& page : {DrawnPage(beside), DrawnPage(between), DrawnPage(aslant)}) {
        const auto found = FindPage(page.Rows(), 100, false);
        ASSERT_TRUE(found);
        EXPECT_NEAR(found->width, 739, 2);
        EXPECT_NEAR(found->lines, 459, 2);
    }
}

// Only wedges of the backing are seen at its corners, be they as narrow as a line.
TEST(Sheets, KeepsAllOfPagesThatLieAskewAndFillTheImage) {
    // The sheet begins above the image, so backing shows at the top only where x * slope reaches
    // -top: with 0.05 from column 500 on, at most 18 rows high, and with 0.02 from column 750 on,
    // at most 2. The expected height includes what lies above the image.
    const struct {
        double slope;
        int top, upperHalf;
    } cases[] = {{0.05, -25, 90}, {0.02, -15, 230}};
    for (const auto& [slope, top, upperHalf] : cases) {
        const auto lightAt = [&](int x, int y) {
            const double right = x + y * slope, down = y - x * slope;
            const bool isPage = right > 25 && right < 850 && down > top && down < 520;
            return !isPage ? 12.0 : down < 250 ? upperHalf : 230.0;
        };
        const auto found = FindPage(DrawnPage(lightAt).Rows(), 100, false);
        ASSERT_TRUE(found);
        EXPECT_NEAR(found->width, 825, 3) << slope;
        EXPECT_NEAR(found->lines, 520 - top, 3) << slope;
    }
}

// A sheet longer than the scan shows its sides alone, and each for a part of the way.
TEST(Sheets, SeesPagesBetweenTwoWedges) {
    const auto lightAt = [](int x, int y) {
        const double right = x + y * 0.05;
        // On the left the backing shows down to row 160, on the right only from row 400 on, so no
        // row shows both sides. The width of about 860 is more than the image's 850.
        return right > 8 && right < 869 ? 230.0 : 12.0;
    };
    const auto found = FindPage(DrawnPage(lightAt).Rows(), 100, false);
    ASSERT_TRUE(found);
    EXPECT_NEAR(found->angle, DrawnPage::degrees, 0.1);
    EXPECT_NEAR(found->width, 860, 3);
}

// A photograph's foreground, say, where the scanner stops with the paper.
TEST(Sheets, KeepsTheDarkEndOfPagesThatLeaveTheImage) {
    const auto lightAt = [](int x, int y) {
        // The dark end runs from row 500 to the image's last row and belongs to the page: 509
        // lines are expected, not the 459 of the light part.
        return x <= 60 || x >= 800 || y <= 40 ? 12.0 : y < 500 ? 230.0 : 70.0;
    };
    const auto found = FindPage(DrawnPage(lightAt).Rows(), 100, false);
    ASSERT_TRUE(found);
    EXPECT_NEAR(found->width, 739, 2);
    EXPECT_NEAR(found->lines, 509, 2);
}

// Where it is known how light the backing is, a black bar that leaves the image isn't taken for it.
TEST(Sheets, TellsABlackBarFromTheBacking) {
    const auto lightAt = [](int x, int y) {
        // The bar starts at column 750 and leaves the image on the right. It is darker than the
        // backing of 40, so the darkest level along the border would be the wrong choice. A
        // lightestBacking below 255 gives Paper() a second try, by what far more is seen of.
        return x < 60 || y < 40 || y >= 500 ? 40.0 : x < 750 ? 230.0 : y < 140 ? 8.0 : 0.0;
    };
    const DrawnPage page(lightAt);
    const auto found = ScannedSheet(page.Rows(), 100, {.lightestBacking = 50}).Paper();
    ASSERT_TRUE(found);
    EXPECT_NEAR(found->Left(), 60, 2);
    EXPECT_NEAR(found->Top(), 40, 2);
    EXPECT_NEAR(found->lines, 460, 2);
}

// It shows on one side only, and there is more of the envelope along the image's border.
TEST(Sheets, TellsADarkEnvelopeFromTheBacking) {
    const auto lightAt = [](int x, int y) {
        const bool isLabel = x > 300 && x < 600 && y > 200 && y < 350;
        // Envelope and backing are both darker than the limit of 62, so the limit alone doesn't
        // part them; the step from 16 to 56 at column 60 has to. The height of over 500 makes sure
        // that the label isn't taken for the page.
        return x < 60 ? 16.0 : isLabel ? 235.0 : 56.0;
    };
    const DrawnPage page(lightAt);
    const auto found = ScannedSheet(page.Rows(), 100, {.lightestBacking = 62}).Paper();
    ASSERT_TRUE(found);
    EXPECT_NEAR(found->Left(), 60, 2);
    EXPECT_GT(found->lines, 500);
}

// ---- Sheets with dark parts that can't be told from what lies behind them. In millimetres

struct Letterhead {
    const char* what;
    PaperSize paper;
    double degrees;
    double top = 0, bottom = 0, left = 0;  // how much is black along an edge, with white writing
    PaperSize chosen{};
    double points = 16;
    bool hasEdges = true;  // that can be told
    double scanWidth = 302;
    bool hasDust = false;  // a line across the scan, below the sheet
    const char* alongSide = "Harbour Bank";
    double around = 3;  // before the sheet and behind it
    const char* text = "Harbour Bank, 14 Quay Street";
    double late = 0;  // how far below its scan's middle it lies
};

// Opacity stands for light: the A8 surface keeps one byte a dot, which is 0 where nothing is
// drawn.
struct ScannedLetterhead {
    static constexpr int dotsPerInch = 100;
    static constexpr double dots = dotsPerInch / 25.4;
    TurnedArea place;
    std::unique_ptr<cairo_surface_t, void (*)(cairo_surface_t*)> picture;

    explicit ScannedLetterhead(const Letterhead& sheet) : picture(nullptr, cairo_surface_destroy) {
        const auto [width, lines] = sheet.paper;
        const double wide = sheet.scanWidth;
        // The height is that of the turned sheet plus `around` at both ends. A negative one cuts
        // into the sheet: -7, with 7 for `late`, begins the scan at the uppermost corner and loses
        // 14 mm at the lower end.
        const double turn = sheet.degrees * std::numbers::pi / 180, sine = std::abs(std::sin(turn)),
                     cosine = std::cos(turn), high = lines * cosine + width * sine + 2 * sheet.around;
        place = {wide / 2 * dots - 0.5, (high / 2 + sheet.late) * dots - 0.5, static_cast<int>(width * dots),
                 static_cast<int>(lines * dots), sheet.degrees};
        picture.reset(cairo_image_surface_create(CAIRO_FORMAT_A8, static_cast<int>(wide * dots),
                                                 static_cast<int>(high * dots)));
        const std::unique_ptr<cairo_t, void (*)(cairo_t*)> page(cairo_create(picture.get()), cairo_destroy);
        cairo_scale(page.get(), dots, dots);
        cairo_rectangle(page.get(), 0, high - 1.5, sheet.hasDust ? wide : 0, 0.3);
        cairo_fill(page.get());
        // cairo applies the last of these first: the sheet is centred on the origin, turned, then
        // moved to its place. From here on, coordinates are millimetres from the sheet's upper
        // left corner.
        cairo_translate(page.get(), wide / 2, high / 2 + sheet.late);
        cairo_rotate(page.get(), turn);
        cairo_translate(page.get(), -width / 2, -lines / 2);
        const auto set = [&](double light) { cairo_set_source_rgba(page.get(), 0, 0, 0, light); };
        const auto write = [&](double x, double y) {
            cairo_move_to(page.get(), x, y);
            cairo_show_text(page.get(), sheet.text);
        };
        set(0.95);
        // Only the light part is painted, to about 0.95 * 255 = 242. Dark parts stay at 0 like the
        // backing, so nothing but writing shows where they are. When `top` equals the sheet's
        // height, nothing is painted at all.
        cairo_rectangle(page.get(), sheet.left, sheet.top, width - sheet.left,
                        lines - sheet.top - sheet.bottom);
        cairo_fill(page.get());
        cairo_select_font_face(page.get(), "DejaVu Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_BOLD);
        cairo_set_font_size(page.get(), sheet.points * 25.4 / 72);
        if (sheet.top > 0) write(15, sheet.points / 2 + 4);
        if (sheet.bottom > 0) write(15, lines - 5);
        // The point is set before the turn, as cairo keeps it where it is while the axes turn; the
        // text then runs upwards. The turn comes last, so it affects no other drawing.
        if (sheet.left > 0)
            cairo_move_to(page.get(), 8, lines / 2), cairo_rotate(page.get(), -std::numbers::pi / 2),
                cairo_show_text(page.get(), sheet.alongSide);
        // Pending drawing must reach the bytes before they are read directly.
        cairo_surface_flush(picture.get());
    }
    PixelRows Rows() const {
        return {cairo_image_surface_get_data(picture.get()),
                static_cast<std::size_t>(cairo_image_surface_get_stride(picture.get())),
                cairo_image_surface_get_width(picture.get()), cairo_image_surface_get_height(picture.get()),
                8};
    }
};

TEST(Sheets, KeepDarkPartsThatAreWrittenOn) {
    constexpr PaperSize a3{297, 420}, a4{210, 297}, a5{148, 210}, letter{215.9, 279.4}, legal{215.9, 355.6};
    // With corners outside, a letter sheet at 3 degrees takes about 215.6 + 14.6 = 230 mm, more
    // than the scan's 222.
    const Letterhead cases[] = {
        {.what = "letter", .paper = a4, .degrees = 0.7},
        {.what = "corners outside", .paper = letter, .degrees = 3, .scanWidth = 222, .hasDust = true},
        {.what = "heading", .paper = a4, .degrees = 0, .top = 40},
        {.what = "heading, askew", .paper = a4, .degrees = -5, .top = 40},
        {.what = "heading, corners outside", .paper = a4, .degrees = -4, .top = 50, .around = -7, .late = 7},
        {.what = "large letters are no edge", .paper = a4, .degrees = 1, .top = 40, .points = 30},
        {.what = "a larger sheet than was chosen", .paper = a3, .degrees = 0.7, .top = 50, .chosen = a4},
        {.what = "a smaller one", .paper = a5, .degrees = 2, .top = 30, .chosen = letter},
        {.what = "footer", .paper = a4, .degrees = 1.5, .bottom = 30},
        {.what = "a longer one with a footer", .paper = legal, .degrees = 0, .bottom = 90, .chosen = letter},
        {.what = "side bar", .paper = a4, .degrees = 0, .left = 30},
        {.what = "side bar with a short word", .paper = a4, .degrees = 0, .left = 30, .alongSide = "and"},
        {.what = "heading and footer", .paper = a4, .degrees = 0, .top = 30, .bottom = 30},
        {.what = "the same in a longer scan",
         .paper = a4,
         .degrees = 0,
         .top = 30,
         .bottom = 30,
         .chosen = a4,
         .around = 14},
        {.what = "heading in letters of 25 mm",
         .paper = a4,
         .degrees = 0,
         .top = 60,
         .points = 90,
         .text = "Bank"},
        {.what = "slip with a footer", .paper = {152, 70}, .degrees = 0, .bottom = 25, .around = 20},
        {.what = "brochure", .paper = a4, .degrees = 0, .top = 297, .chosen = a4, .around = 14},
        {.what = "brochure of a size that nobody knows",
         .paper = a4,
         .degrees = 0,
         .top = 297,
         .hasEdges = false},
    };
    for (const Letterhead& sheet : cases) {
        SCOPED_TRACE(sheet.what);
        const ScannedLetterhead scan(sheet);
        const auto found =
            ScannedSheet(scan.Rows(), ScannedLetterhead::dotsPerInch, {.chosen = sheet.chosen}).Paper();
        // The brochure without a chosen size is the one case that must give nothing: black all
        // over, it shows only its writing.
        ASSERT_EQ(found.has_value(), sheet.hasEdges);
        if (!found) continue;
        constexpr double near = 3.2 * ScannedLetterhead::dots;
        EXPECT_NEAR(found->middleX, scan.place.middleX, near);
        EXPECT_NEAR(found->middleY, scan.place.middleY, near);
        EXPECT_NEAR(found->width, scan.place.width, near);
        EXPECT_NEAR(found->lines, scan.place.lines, near);
        EXPECT_NEAR(found->angle, scan.place.angle, 0.2);
    }
}

}  // namespace
