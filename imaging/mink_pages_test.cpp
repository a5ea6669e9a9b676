// Whole pages, and the entries that look at what is on them.
#include <gmock/gmock.h>

#include <numbers>
#include <thread>

#include "imaging/testing/drawn_page.h"
#include "imaging/testing/filter.h"
#include "platform/system/memory.h"

namespace {

using testing::Each;
using testing::ElementsAre;

// One row of the table below: the sheet is drawn at `dpi`, packed into `bits` a pixel, and
// filtered with or without smoothing.
struct PageCase {
    const char* name;
    Sheet sheet;
    int dpi;
    int bits;
    bool smooth = false;
};

// Draws each sheet askew on its backing, lets the filter find angle and edges by itself, and
// compares both with what was drawn.
TEST(Mink, StraightensAndCropsPages) {
    const PageCase cases[] = {
        {"letter", {.skew = 2}, 200, 8, true},
        {"upright", {.skew = 0}, 200, 8},
        {"black and white", {.skew = -3.7}, 300, 1, true},
        {"form", {.skew = 12.6, .print = Print::Form}, 150, 24},
        {"photo", {.skew = -19.5, .print = Print::Photo}, 200, 24, true},
        {"torn", {.skew = 3.3, .tornCorner = true}, 300, 8},
        {"cheque", {.width = 7, .height = 3, .skew = -4.1}, 200, 4, true},
        {"torn cheque", {.width = 7, .height = 3, .skew = -0.9, .tornCorner = true}, 200, 8},
        {"card", {.width = 3.37, .height = 2.13, .skew = 9.4, .print = Print::Form}, 600, 8},
        {"strip", {.width = 10.3, .height = 2.2, .skew = -18.9}, 300, 8},
        {"receipt", {.width = 3, .height = 11, .skew = 17.3}, 200, 1, true},
        {"noise", {.skew = 1.7, .noise = 30}, 200, 8},
        {"coarse", {.skew = 0.7}, 100, 8},
        {"backing above the level", {.skew = -1.2, .backing = 0.6}, 150, 8},
        {"the same in 16 shades", {.skew = -1.2, .backing = 0.6}, 150, 4},
    };
    for (const PageCase& c : cases) {
        SCOPED_TRACE(c.name);
        const DrawnPage drawn = DrawSheet(c.sheet, c.dpi);
        Bitmap page(drawn.width, drawn.height, c.bits, c.dpi, PackPage(drawn, c.bits));
        // A 1 in deskew and crop asks the filter to find the angle and the corners; with a 2 the
        // caller gives them.
        ZELK_IMG_PRM parameters = With([&](ZELK_IMG_PRM& p) {
            p.deskew = p.crop = 1;
            p.smoothing = c.smooth;
            p.blackLevel = 128;
        });
        EXPECT_EQ(execute(&page.record, &parameters), 0);
        // The filter reports radians and the turn that undoes the skew, hence the opposite sign: a
        // skew of 2 degrees should give about -0.035.
        EXPECT_NEAR(parameters.deskewAngle * 180 / std::numbers::pi, -c.sheet.skew, 0.1);
        // Sheets are measured in inches: the card of 3.37 at 600 dots an inch should come out 2022
        // pixels wide, give or take 4.
        EXPECT_NEAR(page.record.dwWidth, c.sheet.width * c.dpi, 4);
        EXPECT_NEAR(page.record.dwHeight, c.sheet.height * c.dpi, 4);
        // The limit of 230 below is for tones up to 255, which 1-bit and 4-bit pages don't have.
        if (c.bits < 8) continue;
        const int width = static_cast<int>(page.record.dwWidth),
                  last = static_cast<int>(page.record.dwHeight) - 1;
        // The mean of the last row: a crop that ends a line too low takes in backing, which pulls
        // this mean down.
        double light = 0;
        for (int x = 0; x < width; x++) light += page.At(x, last);
        EXPECT_GT(light / width, 230) << "a line of the backing stays";
    }
}

// Counts dark pixels near the page's edges, where none may stay, and in its middle, where the text
// must survive.
TEST(Mink, RemovesTheBorder) {
    for (const int bits : {1, 4, 8, 24}) {
        const DrawnPage drawn =
            DrawSheet({.width = 5, .height = 4, .skew = 4, .print = Print::Text, .tornCorner = true}, 100);
        Bitmap page(drawn.width, drawn.height, bits, 100, PackPage(drawn, bits));
        ZELK_IMG_PRM parameters =
            With([](ZELK_IMG_PRM& p) { p.autoBdrRmvl = 1, p.blackLevel = 100, p.lmtABR = -1; });
        EXPECT_EQ(execute(&page.record, &parameters), 0);
        int darkBorder = 0, text = 0;
        for (int y = 0; y < drawn.height; y++) {
            for (int x = 0; x < drawn.width; x++) {
                // In 1-bit pages a set pixel is black; in the others a low tone is, so the limit
                // is 7 for 16 shades and 100 for 256.
                const bool dark = bits == 1 ? page.At(x, y) : page.At(x, y) < (bits == 4 ? 7 : 100);
                // Pixels between 50 and 90 from the nearest edge go into neither sum, which leaves
                // room for the edge of the skewed sheet.
                const bool inside = x > 90 && x < drawn.width - 90 && y > 90 && y < drawn.height - 90;
                (inside ? text : darkBorder) +=
                    dark && (inside || x < 50 || y < 50 || x >= drawn.width - 50 || y >= drawn.height - 50);
            }
        }
        EXPECT_EQ(darkBorder, 0) << bits;
        // Without this, a filter that whitens the whole page would pass.
        EXPECT_GT(text, 1000) << bits;
    }

    // A shadow that only the paper's edge touches goes; inside the protected part it stays.
    const Picture page = {"########", "##....##", "##.##.##", "####..##", "##....##", "########"};
    const auto border = [](LONG depth) {
        return With([=](ZELK_IMG_PRM& p) { p.autoBdrRmvl = 1, p.lmtABR = depth; });
    };
    // The dark pixels hang together from the left edge to column 4. With -1 they go to the last
    // one; with 0 the part from column 2 inwards stays, though it touches what is removed.
    EXPECT_THAT(Filter(page, border(-1)), Each("........"));
    EXPECT_THAT(Filter(page, border(0)),
                ElementsAre("........", "........", "...##...", "..##....", "........", "........"));
    EXPECT_THAT(Filter({"####", "####"}, border(-1)), Each("####")) << "a page as dark as its backing";

    // A dark page with eight letters, 10 pixels wide and 20 high. It is dark up to its edges, as a
    // border would be, and yet must come back unchanged.
    Picture brochure(60, std::string(200, '#'));  // with light letters
    for (std::size_t x = 40; x < 160; x += 16)
        for (std::size_t y = 20; y < 40; y++)
            brochure[y].replace(x, 10, y % 8 < 4 ? "........##" : "...#######");
    Bitmap dark = Bitmap::Draw(brochure);
    ZELK_IMG_PRM parameters = border(-1);
    EXPECT_EQ(execute(&dark.record, &parameters), 0);
    EXPECT_EQ(dark.Picture(), brochure);
}

// The heading is as dark as what lies beside the sheet, whose noise reaches above the level.
TEST(Mink, RemovesTheBorderBesideADarkHeading) {
    Bitmap page(800, 1000, 8);
    unsigned random = 1;
    // The same noise on every run: tones from 36 to 43, of which 42 and 43 lie above the black
    // level of 41 set below.
    for (int y = 0; y < 1000; y++)
        for (int x = 0; x < 800; x++)
            page.Set(x, y, 36 + static_cast<int>((random = random * 1664525 + 1013904223) >> 16) % 8);
    // The light paper fills columns 100 to 699 from row 250 on. The heading above it is simply
    // left in the noise of the background, with a few light marks in rows 100 to 108 to tell it
    // from the border.
    for (int y = 250; y < 900; y++) std::memset(page.Row(y) + 100, 250, 600);
    for (int x = 200; x < 500; x++)
        for (int y = 100; y < 109 && x % 12 < 4; y++) page.Set(x, y, 250);
    ZELK_IMG_PRM parameters =
        With([](ZELK_IMG_PRM& p) { p.autoBdrRmvl = 1, p.blackLevel = 41, p.lmtABR = 59; });
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    const auto countDark = [&](int left, int top, int right, int bottom) {
        int count = 0;
        for (int y = top; y < bottom; y++)
            for (int x = left; x < right; x++) count += page.At(x, y) < 128;
        return count;
    };
    // The bands left, right and below end 10 pixels before the sheet, so a slightly ragged edge is
    // allowed. What lies above the heading isn't checked.
    EXPECT_EQ(countDark(0, 0, 90, 1000) + countDark(710, 0, 800, 1000) + countDark(0, 910, 800, 1000), 0);
    // Starts below the light marks, so that each of the 84000 pixels of this part of the heading
    // must still be dark.
    EXPECT_EQ(countDark(100, 110, 700, 250), 600 * 140);
}

// Border (5) and heading (30) both lie below the black level of 50, so that level alone can't part
// them; the filter has to notice the step between them at row 150.
TEST(Mink, RemovesTheBorderAboveAHeadingThatIsLighterThanIt) {
    Bitmap page(800, 1000, 8);
    for (int y = 0; y < 1000; y++) std::memset(page.Row(y), 5, 800);
    for (int y = 150; y < 900; y++) std::memset(page.Row(y) + 100, y < 300 ? 30 : 250, 600);
    for (int x = 200; x < 500; x++)
        for (int y = 200; y < 209 && x % 12 < 4; y++) page.Set(x, y, 250);
    ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.autoBdrRmvl = 1, p.blackLevel = 50; });
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    // Near the left edge of the sheet, in its middle and near its right edge: row 145 is border,
    // 155 and 295 are the first and last rows of the heading, less five.
    for (const int x : {110, 400, 690}) {
        EXPECT_GT(page.At(x, 145), 128) << x;
        EXPECT_LT(page.At(x, 155), 128) << x;
        EXPECT_LT(page.At(x, 295), 128) << x;
    }
}

// Puts a black front of 2 x 2 and a back of 1 x 3 together in four ways. In the 8-bit result '#'
// stands for white, so the sides show as '.' and the space beside the smaller one as '#'.
TEST(Mink, PutsBothSidesInOnePicture) {
    const auto compose = FindExport<decltype(ImgFlt_ComposeImg)>(mink, "ImgFlt_ComposeImg");
    Bitmap front = Bitmap::Draw({"##", "##"}), back(1, 3, 8);
    const std::vector<Picture> expected = {{"...", "...", "##."},
                                           {"...", "...", ".##"},
                                           {"..", "..", ".#", ".#", ".#"},
                                           {".#", ".#", ".#", "..", ".."}};
    // 0 puts the front to the left of the back and 1 to its right; 2 puts it above the back and 3
    // below. Side by side gives 3 x 3, one above the other 2 x 5.
    for (int placement = 0; placement < 4; placement++) {
        const ComposeParams parameters{static_cast<BYTE>(placement)};
        ZELK_IMG_INF composed;
        ASSERT_EQ(compose(&front.record, &back.record, &parameters, &composed), 0);
        // Kind 1 says that the result is in a global memory handle, which the caller has to free.
        // The test stops here otherwise, as the lines below would use a handle that isn't there.
        ASSERT_EQ(composed.outBuffKind, 1);
        EXPECT_EQ(composed.bitsPixel, 8);
        const BYTE* bitmap = static_cast<BYTE*>(GlobalLock(composed.hOutBuff));
        // The pixels begin after a header of 40 bytes and a palette of 256 entries of 4 bytes: 40
        // + 1024 = 1064.
        Bitmap copy(static_cast<int>(composed.dwWidth), static_cast<int>(composed.dwHeight), 8, 200,
                    {bitmap + 1064, bitmap + GlobalSize(composed.hOutBuff)});
        EXPECT_EQ(copy.Picture(), expected[static_cast<std::size_t>(placement)]) << placement;
        GlobalUnlock(composed.hOutBuff);
        GlobalFree(composed.hOutBuff);
    }
}

// Runs pages of growing difficulty through the blank check, then one page through the filter that
// decides between colour and black and white by itself.
TEST(Mink, TellsBlankAndColorPages) {
    const auto isBlank = FindExport<decltype(ImgFlt_Distin_Blank)>(mink, "ImgFlt_Distin_Blank");
    const auto filter = FindExport<decltype(ZELK_ImgFlt_Execute_With_Distin_CLBW)>(
        mink, "ZELK_ImgFlt_Execute_With_Distin_CLBW");
    const struct {
        Print print;
        int bits, verdict;
    } pages[] = {{Print::None, 8, BlankPage},
                 {Print::Text, 8, PageWithContent},
                 {Print::None, 1, BlankPage},
                 {Print::Form, 24, PageWithContent},
                 {Print::Photo, 1, PageWithContent}};
    for (const auto& c : pages) {
        // Skew and noise keep the empty pages from being flat, so a blank page must be told by
        // more than a single tone.
        const DrawnPage drawn = DrawSheet({.skew = 3, .print = c.print, .noise = 20}, 100);
        Bitmap page(drawn.width, drawn.height, c.bits, 100, PackPage(drawn, c.bits));
        const ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.blackLevel = 60; });
        const BlankDistinctionParams blank{.inkRatio = 20, .margin = 20};
        // Set anew for each page, so that a verdict from the page before can't pass for this one.
        int verdict = -1;
        EXPECT_EQ(isBlank(&page.record, &parameters, &blank, &verdict), 0);
        EXPECT_EQ(verdict, c.verdict);
    }

    for (const int pencil : {255, 150}) {  // on a ticket that is small beside its backing
        Bitmap page(1000, 1000, 8);
        // One call fills the page, which holds because rows of this width need no padding; the
        // same goes for the pages below.
        std::memset(page.Row(0), 40, 1000 * 1000);
        // The ticket covers 4 percent of the page. Its pencil lines are a tenth of the ticket but
        // 0.4 percent of the page, so ink has to be measured against the paper and not against the
        // backing. At 150 they are also far lighter than the black level.
        for (int y = 100; y < 300; y++) std::memset(page.Row(y) + 400, y % 20 < 2 ? pencil : 255, 200);
        const ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.blackLevel = 40; });
        const BlankDistinctionParams blank{.inkRatio = 20, .margin = 20};
        int verdict = -1;
        EXPECT_EQ(isBlank(&page.record, &parameters, &blank, &verdict), 0);
        EXPECT_EQ(verdict, pencil == 255 ? BlankPage : PageWithContent);
    }

    for (const bool hasLine : {false, true}) {  // the end of a letter: one line on a whole page
        Bitmap page(1700, 2200, 8);
        std::memset(page.Row(0), 250, 1700 * 2200);
        // 42 strokes of 3 x 20 pixels are 2520 dark ones among 3.7 million, less than a
        // thousandth, and still count as content.
        for (int y = 300; y < 320; y++)
            for (int x = 200; hasLine && x < 700; x += 12) std::memset(page.Row(y) + x, 30, 3);
        const ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.blackLevel = 40; });
        const BlankDistinctionParams blank{.inkRatio = 20, .margin = 40};
        int verdict = -1;
        EXPECT_EQ(isBlank(&page.record, &parameters, &blank, &verdict), 0);
        EXPECT_EQ(verdict, hasLine ? PageWithContent : BlankPage);
    }

    {  // a photograph in a halftone, on black
        // The order in which the dots of a 4 x 4 cell turn black; it holds each number from 0 to
        // 15 once.
        constexpr int pattern[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
        Bitmap page(1700, 2200, 1);
        // The photograph fills 1200 x 800 pixels, and what lies beyond is black. From left to
        // right 12 down to 5 of the 16 dots in a cell are black, so no part of it is plain paper.
        for (int y = 0; y < 2200; y++)
            for (int x = 0; x < 1700; x++)
                page.Set(x, y, x >= 1200 || y >= 800 || 4 + x / 150 <= pattern[y % 4][x % 4]);
        const ZELK_IMG_PRM parameters;
        const BlankDistinctionParams blank{.inkRatio = 500, .margin = 40};
        int verdict = -1;
        EXPECT_EQ(isBlank(&page.record, &parameters, &blank, &verdict), 0);
        EXPECT_EQ(verdict, PageWithContent);
    }

    for (const bool isCreased : {true, false}) {  // a crease, or a few words
        Bitmap page(1700, 2200, 8);
        std::memset(page.Row(0), 250, 1700 * 2200);
        // The crease has 5100 grey pixels and the words have 765 dark ones, so counting marks
        // would choose the wrong page: shape and darkness have to matter.
        for (int y = 733; y < 736 && isCreased; y++) std::memset(page.Row(y), 150, 1700);
        for (int y = 733; y < 750 && !isCreased; y++)
            for (int x = 800; x < 980; x += 12) std::memset(page.Row(y) + x, 30, 3);
        const ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.blackLevel = 40; });
        const BlankDistinctionParams blank{.inkRatio = 20, .margin = 40};
        int verdict = -1;
        EXPECT_EQ(isBlank(&page.record, &parameters, &blank, &verdict), 0);
        EXPECT_EQ(verdict, isCreased ? BlankPage : PageWithContent);
    }

    for (const int green : {200, 100}) {  // a stamp, grey or magenta
        Bitmap page(400, 300, 24);
        std::memset(page.Row(0), 255, 1200 * 300);
        for (int y = 100; y < 120; y++) {
            // Set gives the three bytes of a pixel the same tone. Changing the middle one, which
            // is green in either byte order, makes the stamp magenta; writing 200 again leaves it
            // grey.
            for (int x = 100; x < 130; x++) {
                page.Set(x, y, 200);
                page.Row(y)[3 * x + 1] = static_cast<BYTE>(green);
            }
        }
        // The filter gets two sets of parameters and uses the one that fits its verdict. The
        // results differ in depth and size, which shows which set was applied.
        ZELK_IMG_PRM binary = With([](ZELK_IMG_PRM& p) { p.binaryMode = FixedThreshold, p.threshold = 220; });
        ZELK_IMG_PRM color = With([](ZELK_IMG_PRM& p) { p.chgResolution = 100; });
        const ColorDistinctionParams distinction{.colorRatio = 10, .margin = 20};
        int verdict = -1;
        EXPECT_EQ(filter(&page.record, &binary, &color, &distinction, &verdict), 0);
        EXPECT_EQ(verdict, green == 100 ? ColorPage : BlackAndWhitePage);
        // As colour the page goes from 200 to 100 dots an inch and so from 400 to 200 pixels; as
        // black and white it keeps its size.
        EXPECT_EQ(page.record.bitsPixel, green == 100 ? 24 : 1);
        EXPECT_EQ(page.record.dwWidth, green == 100 ? 200u : 400u);
        EXPECT_EQ(page.record.imgDpiX, green == 100 ? 100u : 200u);
        // The point (110, 110) lies in the stamp and moves to (55, 55) when the page is halved. In
        // black and white its 200 is below the threshold of 220 and so becomes 1, black.
        EXPECT_EQ(page.At(green == 100 ? 55 : 110, green == 100 ? 55 : 110), green == 100 ? 200 : 1);
    }
}

// White on navy, as dark as what lies behind the sheet.
TEST(Mink, CropsNoDarkPageToItsWriting) {
    Bitmap page(800, 1000, 8, 100, std::vector<BYTE>(800 * 1000, 38));
    // The 21 lines of writing span about 500 x 490 pixels and are the one light thing on the page,
    // so a search for light paper would take them for the sheet.
    for (int line = 200; line < 700; line += 24)
        for (int x = 100; x < 600; x++)
            for (int y = line; y < line + 10 && x % 10 < 6; y++) page.Set(x, y, 250);
    ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.crop = 1, p.blackLevel = 50; });
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    EXPECT_EQ(page.record.dwWidth, 800u);
    EXPECT_EQ(page.record.dwHeight, 1000u);
}

TEST(Mink, CropsNoDarkHeadingOff) {
    Bitmap page(800, 1000, 8, 100, std::vector<BYTE>(800 * 1000, 38));
    // Light paper in columns 30 to 769 and rows 250 to 969. The heading above has the tone of the
    // backing and shows itself by a few light marks in rows 100 to 108.
    for (int y = 250; y < 970; y++) std::memset(page.Row(y) + 30, 250, 740);
    for (int x = 100; x < 300; x++)
        for (int y = 100; y < 109 && x % 12 < 2; y++) page.Set(x, y, 250);
    ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.crop = 1, p.blackLevel = 50; });
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    EXPECT_EQ(page.record.dwWidth, 740u);
    // That is 220 rows more than the 720 of the light part, enough to hold the heading.
    EXPECT_EQ(page.record.dwHeight, 940u);
}

TEST(Mink, CropsToTheCornersThatItIsTold) {
    Bitmap page(400, 400, 8, 100, std::vector<BYTE>(400 * 400, 240));
    for (int i = 100; i < 300; i++)  // a printed frame
        for (const int edge : {100, 299}) page.Set(i, edge, 100), page.Set(edge, i, 100);
    ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) {
        // The edges count as part of the result, so 100 to 299 gives 200 pixels.
        p.crop = 2, p.cropLftX = p.cropTopY = 100, p.cropRitX = p.cropBtmY = 299, p.cropTopX = 150;
    });
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    EXPECT_EQ(page.record.dwWidth, 200u);
    // Corners that the caller gives are left alone; a search would have written its own find here.
    EXPECT_EQ(parameters.cropTopX, 150);
}

TEST(Mink, FindsPaperBesideAStripThatDoesNotCount) {
    Bitmap page(800, 1000, 8, 100, std::vector<BYTE>(800 * 1000, 12));
    // The strip is lighter than the black level and would pass for paper. The mask covers exactly
    // its 30 columns, so the crop has to start at column 100 and not at 0.
    for (int y = 0; y < 1000; y++) std::memset(page.Row(y), 200, 30);
    for (int y = 50; y < 900; y++) std::memset(page.Row(y) + 100, 250, 600);
    ZELK_IMG_PRM parameters = With(
        [](ZELK_IMG_PRM& p) { p.deskew = p.crop = 1, p.blackLevel = 50, p.maskSide = 1, p.maskWidth = 30; });
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    EXPECT_EQ(page.record.dwWidth, 600u);
    EXPECT_EQ(page.record.dwHeight, 850u);
    EXPECT_EQ(parameters.cropLftX, 100);
}

TEST(Mink, CropsPhotographsInBlackAndWhite) {
    Bitmap page(800, 1000, 1, 100);
    // Filled with ones, which are black; the loop below then clears the photograph.
    for (int y = 0; y < 1000; y++) std::memset(page.Row(y), 0xFF, page.RowBytes());
    // The light part is an ellipse of 600 x 800 around the middle of the page. It touches its
    // bounding box at four places, so the edges must be found from these and not from long
    // straight sides.
    for (int y = 0; y < 1000; y++)  // its corners are dark
        for (int x = 0; x < 800; x++)
            if (std::hypot((x - 399.5) / 300, (y - 499.5) / 400) < 1) page.Set(x, y, 0);
    ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.crop = 1; });
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    EXPECT_NEAR(page.record.dwWidth, 600, 2);
    EXPECT_NEAR(page.record.dwHeight, 800, 2);
}

// Draws four bars, wide or narrow, lying and standing, and expects the sheet that their pattern
// stands for. After that come pages that must not be mistaken for one.
TEST(Mink, RecognisesControlSheets) {
    const auto recognise =
        FindExport<decltype(ImgFltRecognizeControlSheet)>(mink, "ImgFltRecognizeControlSheet");
    const struct {
        const char* bars;
        int sheet;
    } sheets[] = {
        {"1100", ScanOneSide}, {"1001", ScanBothSides}, {"0101", SeparateJobs}, {"0000", NoControlSheet}};
    for (const auto& c : sheets) {
        for (const bool across : {false, true}) {
            Bitmap page(800, 800, 1, 100);
            int at = 50;
            for (const char bar : std::string(c.bars)) {
                // A wide bar takes 20 pixels, a narrow one 8, and the gap after it 8. The loop
                // moves `at` itself, so the next bar begins where this one and its gap end.
                for (const int end = at + (bar == '1' ? 20 : 8); at < end; at++) {
                    for (int i = 100; i < 700; i++) across ? page.Set(at, i, 1) : page.Set(i, at, 1);
                }
                at += 8;
            }
            EXPECT_EQ(recognise(&page.record, 0, 0, 0), c.sheet) << c.bars;
        }
    }
    Bitmap product(800, 400, 1, 200);
    // 1: a wide bar or gap
    constexpr std::string_view barCode =
        "0100101000000110001000010010101001000010100100001010000100100010010010010010100";
    int at = 100;
    for (std::size_t i = 0; i < barCode.size(); i++) {
        // Bars and gaps take turns: an even place in the string is a bar and gets drawn, an odd
        // one just moves `at` on. Wide ones take 6 pixels, narrow ones 3.
        for (const int end = at + (barCode[i] == '1' ? 6 : 3); at < end; at++)
            for (int y = 100; i % 2 == 0 && y < 220; y++) product.Set(at, y, 1);
    }
    EXPECT_EQ(recognise(&product.record, 0, 0, 0), NoControlSheet);
    for (const Print print : {Print::Text, Print::Form, Print::Photo}) {
        const DrawnPage drawn = DrawSheet({.skew = 1, .print = print, .noise = 30}, 200);
        Bitmap page(drawn.width, drawn.height, 8, 200, PackPage(drawn, 8));
        EXPECT_EQ(recognise(&page.record, 0, 0, 0), NoControlSheet) << "a page isn't lost";
    }
}

TEST(Mink, HasAllThatDriversBind) {
    // Drivers look these up by name at run time, so a renamed or missing export would still build
    // and fail for them. GetProcAddress gives null for a name that isn't exported.
    for (const char* name : {"ZELK_ImgFlt_Execute", "ZELK_ImgFlt_AdjustRGB", "ImgFlt_Distin_Blank",
                             "ImgFlt_Distin_CLBW", "ImgFlt_ComposeImg", "ImgFltRecognizeControlSheet",
                             "ZELK_ImgFlt_Execute_With_Distin_CLBW", "ImgFltIsSupportDskwCrpEnhMode"}) {
        EXPECT_TRUE(GetProcAddress(mink, name)) << name;
    }
}

// Filters the same page alone and then in four threads at once. Each run has its own bitmap and
// parameters and shares just the drawing, so a difference points to state that the filter shares
// between calls.
TEST(Mink, FiltersPagesSideBySide) {
    const DrawnPage drawn = DrawSheet({.skew = 3}, 150);
    const auto filter = [&] {
        Bitmap page(drawn.width, drawn.height, 8, 150, PackPage(drawn, 8));
        ZELK_IMG_PRM parameters =
            With([](ZELK_IMG_PRM& p) { p.deskew = p.crop = 1, p.blackLevel = 60, p.binaryMode = 2; });
        EXPECT_EQ(execute(&page.record, &parameters), 0);
        // The row after the last one serves as the end, so the bytes of the whole cropped page are
        // compared, padding included.
        return std::vector<BYTE>(page.Row(0), page.Row(static_cast<int>(page.record.dwHeight)));
    };
    const std::vector<BYTE> alone = filter();
    std::vector<std::jthread> threads;
    // The threads are joined when the vector goes. It is declared after `drawn`, `filter` and
    // `alone`, so it goes first and they outlive the threads that use them.
    for (int i = 0; i < 4; i++) threads.emplace_back([&] { EXPECT_EQ(filter(), alone); });
}

}  // namespace
