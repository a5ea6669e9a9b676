// The filters on small pictures, to the pixel.
#include <gmock/gmock.h>

#include "imaging/testing/filter.h"
#include "platform/system/memory.h"

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;

// A row of grey pixels through the filters.
std::vector<int> Filter(const std::vector<int>& tones, int bits, ZELK_IMG_PRM parameters, int expected = 0) {
    // A page of one row. The parameters come by value, so what the filter writes into them doesn't
    // reach the caller, and as many pixels are read back as went in.
    Bitmap page(static_cast<int>(tones.size()), 1, bits);
    for (std::size_t x = 0; x < tones.size(); x++) page.Set(static_cast<int>(x), 0, tones[x]);
    EXPECT_EQ(execute(&page.record, &parameters), expected);
    std::vector<int> result;
    for (std::size_t x = 0; x < tones.size(); x++) result.push_back(page.At(static_cast<int>(x), 0));
    return result;
}

// Runs settings against a small page and expects the code of the first thing that doesn't fit, or
// 0. The pages are 40 x 20, which sets the limits for the areas.
TEST(Mink, ChecksBeforeItTouchesAPage) {
    // Uses the second area and leaves the first one off, so a check that stops at the first would
    // be noticed.
    const auto area = [](DWORD left, DWORD width, int mode) {
        return With([=](ZELK_IMG_PRM& p) {
            p.binaryMode = static_cast<BYTE>(mode);
            p.subAreas[1].enable = 1;
            p.subAreas[1].dwLeft = left;
            p.subAreas[1].dwWidth = width;
            p.subAreas[1].dwHeight = 10;
        });
    };
    const auto mode = [](int m, int noise = 0) {
        return With([=](ZELK_IMG_PRM& p) {
            p.binaryMode = static_cast<BYTE>(m);
            p.noise_matrix = static_cast<WORD>(noise);
        });
    };
    // Mode 99 leaves the depth as it is. That is why noise removal fails with it on a grey page
    // but works with mode 0, which makes the page black and white. An area from 30 with a width of
    // 10 ends exactly at 40 and fits, one from 31 doesn't. Starting at 0xFFFFFFFF with a width of
    // 2, the sum wraps to 1 in 32 bits and would seem to fit.
    const struct {
        int bits;
        ZELK_IMG_PRM parameters;
        int error;
    } cases[] = {
        {8, mode(99), 0},
        {8, With([](ZELK_IMG_PRM& p) { p.gamma = 2; }), IMG_FLT_ERR_GAMMA},
        {1, With([](ZELK_IMG_PRM& p) { p.gamma = 1; }), IMG_FLT_ERR_GAMMA},
        {24, With([](ZELK_IMG_PRM& p) { p.whiteLevel = 1; }), IMG_FLT_ERR_WLEVEL},
        {24, mode(0), IMG_FLT_ERR_BINARY},
        {4, mode(1), IMG_FLT_ERR_DITHER},
        {8, With([](ZELK_IMG_PRM& p) { p.binaryMode = 1, p.halftoneKind = 5; }), IMG_FLT_ERR_DITHER},
        {1, mode(2), IMG_FLT_ERR_DTH},
        {4, mode(3), IMG_FLT_ERR_ASEPARATION},
        {8, mode(99, 3), IMG_FLT_ERR_REMOVENOISE},
        {8, mode(0, 3), 0},
        {24, With([](ZELK_IMG_PRM& p) { p.invert = 1; }), IMG_FLT_ERR_INVERT},
        {8, mode(7), IMG_FLT_ERR_OTHERS},
        {8, With([](ZELK_IMG_PRM& p) { p.binaryMode = 2, p.dth_level = 5; }), IMG_FLT_ERR_DTH},
        {8, area(30, 10, 0), 0},
        {8, area(31, 10, 0), IMG_FLT_ERR_SUBAREA},
        {8, area(0xFFFFFFFF, 2, 0), IMG_FLT_ERR_SUBAREA},
        {4, area(0, 10, 0), IMG_FLT_ERR_SUBAREA},
        {8, area(0, 10, 2), IMG_FLT_ERR_DTH},
        {8, area(0, 10, 99), 0},
        {16, mode(99), IMG_FLT_ERR_OTHERS},
    };
    for (const auto& c : cases) {
        // Names the case by its place in the table when it fails.
        SCOPED_TRACE(&c - cases);
        // A new page and a copy of the parameters for each case, because the filter may change
        // both.
        Bitmap page(40, 20, c.bits);
        ZELK_IMG_PRM parameters = c.parameters;
        EXPECT_EQ(execute(&page.record, &parameters), c.error);
    }

    Bitmap page(40, 20, 8);
    // An area of no width isn't an error: the filter clears its switch in the caller's own record.
    ZELK_IMG_PRM parameters = area(0, 0, 0);
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    EXPECT_EQ(parameters.subAreas[1].enable, 0) << "an empty area is switched off";
    // Comes last, as it spoils the record for further use.
    page.record.inLineAlign = 8;
    EXPECT_EQ(execute(&page.record, &parameters), IMG_FLT_ERR_OTHERS);
}

// Brightness, contrast, inversion and curves on a few tones, with results worked out by hand.
TEST(Mink, ChangesTones) {
    const auto tones = [](int bright, int contrast) {
        return With([=](ZELK_IMG_PRM& p) {
            p.bright = static_cast<BYTE>(bright);
            p.contrast = static_cast<BYTE>(contrast);
        });
    };
    // 138 is 10 above the neutral 128.
    EXPECT_THAT(Filter({0, 100, 250}, 8, tones(138, 0)), ElementsAre(10, 110, 255));
    // 255 / 16 - 8 = 7, so 70 percent. The middle is 128 * 70 / 100 = 89, and 200 becomes 140 +
    // 200 - 89 = 251; 50 falls to -4 and is cut to 0.
    EXPECT_THAT(Filter({50, 128, 200}, 8, tones(0, 255)), ElementsAre(0, 128, 251));
    // 144 adds 16, which is one step of 16 shades; 15 is the lightest already and stays.
    EXPECT_THAT(Filter({0, 7, 15}, 4, tones(144, 0)), ElementsAre(1, 8, 15));
    EXPECT_THAT(Filter({50, 200}, 8, With([](ZELK_IMG_PRM& p) { p.invert = 1; })), ElementsAre(205, 55));

    ZELK_IMG_PRM old = tones(0, 200);
    old.verNo = 1;
    EXPECT_THAT(Filter({50, 200}, 8, old), ElementsAre(50, 200)) << "that version has no contrast";

    // The three curves differ at the tone 9, which is the one that the page has. The result thus
    // shows which curve each byte went through.
    ZELK_IMG_PRM colors = With([](ZELK_IMG_PRM& p) { p.gamma = 1, p.Gr[9] = 1, p.Gg[9] = 2, p.Gb[9] = 3; });
    // The order says whether red or blue is stored first; the curves have to follow it, so the
    // bytes come out the other way round.
    for (const int order : {0, 1}) {
        Bitmap page(1, 1, 24);
        page.record.orderRGB = static_cast<BYTE>(order);
        page.Set(0, 0, 9);
        EXPECT_EQ(execute(&page.record, &colors), 0);
        EXPECT_THAT(std::vector<int>(page.Row(0), page.Row(0) + 3),
                    order ? ElementsAre(3, 2, 1) : ElementsAre(1, 2, 3));
    }
}

TEST(Mink, MakesPaperWhite) {
    // At 254 dots an inch the strips lie in rows 30, 40 and 50.
    Bitmap page(400, 60, 8, 254);
    // The darkest strip, 190, must be taken for the paper, not the first one and not their mean.
    const int tones[] = {200, 190, 210};
    for (int strip = 0; strip < 3; strip++) std::memset(page.Row(30 + 10 * strip), tones[strip], 400);
    // Half of 190, outside the strips. It should become half of 255, which is 127.5 and rounds up
    // to 128.
    page.Set(0, 0, 95);
    ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.whiteLevel = 1; });
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    // 190 becomes exactly 255, and 200 would pass it and is cut off. Column 9 lies outside the
    // part that is measured, yet is whitened too.
    EXPECT_THAT((std::vector{page.At(0, 0), page.At(9, 30), page.At(9, 40)}), ElementsAre(128, 255, 255));

    EXPECT_THAT(Filter({100, 90}, 8, parameters), ElementsAre(100, 90)) << "too short to have a strip";
}

TEST(Mink, MirrorsAndFrames) {
    const ZELK_IMG_PRM mirror = With([](ZELK_IMG_PRM& p) { p.flip_H = 1; });
    // Ten pixels don't fill two bytes, so turning the bytes round isn't enough: the spare bits at
    // the end of the row must not move to its front.
    EXPECT_THAT(Filter(Picture{"##.#......", "..........", ".........#"}, mirror),
                ElementsAre("......#.##", "..........", "#........."));
    // Three pixels of 4 bits leave half a byte over, which must not come first either.
    EXPECT_THAT(Filter({1, 2, 3}, 4, mirror), ElementsAre(3, 2, 1));
    EXPECT_THAT(Filter({1, 2, 3}, 8, mirror), ElementsAre(3, 2, 1));
    EXPECT_THAT(Filter({1, 2, 3}, 24, mirror), ElementsAre(3, 2, 1));

    const auto frame = [](int width) {
        return With([=](ZELK_IMG_PRM& p) { p.borderInterval = static_cast<WORD>(width); });
    };
    // Two pixels from each side leave one row of the five.
    EXPECT_THAT(Filter(Picture(5, "#########"), frame(2)),
                ElementsAre(".........", ".........", "..#####..", ".........", "........."));
    // A frame wider than the page whitens it completely and must not run past its ends.
    EXPECT_THAT(Filter(Picture(3, "####"), frame(900)), Each("...."));
    // A 4-bit page shows white as '#', the opposite of the 1-bit pictures above. Seven pixels
    // leave a spare half byte beside the right edge.
    Bitmap nibbles(7, 3, 4);
    ZELK_IMG_PRM one = frame(1);
    EXPECT_EQ(execute(&nibbles.record, &one), 0);
    EXPECT_THAT(nibbles.Picture(), ElementsAre("#######", "#.....#", "#######"));
}

TEST(Mink, MakesBlackAndWhite) {
    const auto binary = [](int mode, int kind = 0) {
        return With([=](ZELK_IMG_PRM& p) {
            p.binaryMode = static_cast<BYTE>(mode);
            p.halftoneKind = static_cast<BYTE>(kind);
            p.threshold = 128;
        });
    };
    // The threshold itself still counts as black: 128 does, 129 doesn't.
    EXPECT_THAT(Filter({128, 129}, 8, binary(FixedThreshold)), ElementsAre(1, 0));
    // For 16 shades the threshold is brought to their scale: 128 becomes 8, so 8 is black and 9 is
    // white.
    EXPECT_THAT(Filter({8, 9}, 4, binary(FixedThreshold)), ElementsAre(1, 0));

    // An even grey shows the pattern itself, which repeats after 4 pixels both ways. 10 of its 16
    // dots are black, close to the 61 percent that a tone of 100 asks for.
    Bitmap grey(8, 8, 8);
    std::memset(grey.Row(0), 100, 64);
    ZELK_IMG_PRM pattern = binary(Halftone, 2);
    EXPECT_EQ(execute(&grey.record, &pattern), 0);
    EXPECT_THAT(grey.Picture(), ElementsAre(".#.#.#.#", "#.###.##", ".#.#.#.#", "###.###.",  //
                                            ".#.#.#.#", "#.###.##", ".#.#.#.#", "###.###."));
    // The palette follows the header of 40 bytes, with 4 bytes for each entry: white for 0, then
    // black for 1.
    const BYTE palette[] = {255, 255, 255, 0, 0, 0, 0, 0};
    EXPECT_EQ(std::memcmp(grey.record.pOrgImg + 40, palette, 8), 0) << "1 is black";

    // 100: black, 100 goes on; 100 + 50: white, -105 goes on; 100 - 53: black; 100 + 23: black; 100 + 61:
    // white
    EXPECT_THAT(Filter({100, 100, 100, 100, 100}, 8, binary(Halftone, 0)), ElementsAre(1, 0, 1, 1, 0));
}

TEST(Mink, FindsFaintTextOnUnevenPaper) {
    for (const int mode : {DynamicThreshold, TextAndPhoto}) {
        Bitmap page(200, 64, 8);
        // The paper darkens from 255 to 156 across the page and the line in row 30 lightens from
        // 10 to 59, so the contrast shrinks from left to right.
        for (int y = 0; y < 64; y++) {
            for (int x = 0; x < 200; x++) page.Set(x, y, y == 30 ? x / 4 + 10 : 255 - x / 2);
        }
        ZELK_IMG_PRM parameters = With([=](ZELK_IMG_PRM& p) { p.binaryMode = static_cast<BYTE>(mode); });
        EXPECT_EQ(execute(&page.record, &parameters), 0);
        const Picture picture = page.Picture();
        EXPECT_EQ(picture[30], std::string(200, '#'));
        // TextAndPhoto isn't held to this: it is checked for the line alone.
        if (mode == DynamicThreshold) {
            EXPECT_EQ(picture[10], std::string(200, '.'));
        }
    }
    // Seven rows are too few for this mode, and it refuses them with the code for memory.
    Bitmap low(200, 7, 8);
    ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.binaryMode = DynamicThreshold; });
    EXPECT_EQ(execute(&low.record, &parameters), IMG_FLT_ERR_MEMORY);
}

// As told: a window of 16 x 16, whole rows in pairs.
TEST(Mink, ComparesWithTheNeighbourhood) {
    // Works out each pixel the slow way and compares whole pictures. 67 and 41 aren't multiples of
    // the window or of 8, so windows that are cut off at the edges and rows that end within a byte
    // are covered.
    Bitmap page(67, 41, 8);
    unsigned random = 5;
    // The top 8 bits of a simple generator with a fixed start: tones from 0 to 255, the same on
    // every run.
    for (int i = 0; i < 67 * 41; i++)
        page.Set(i % 67, i / 67, static_cast<int>((random = random * 1664525 + 1013904223) >> 24));
    Picture expected(41);
    for (int y = 0; y < 41; y++) {
        // Odd rows from 9 to 31 use the window of the row above, so rows 8 and 9 share one. Near
        // the top and the bottom each row has its own.
        const int middle = y > 8 && y < 33 && y % 2 ? y - 1 : y;
        for (int x = 0; x < 67; x++) {
            int sum = 0, count = 0;
            for (int v = std::max(0, middle - 8); v < std::min(41, middle + 8); v++) {
                // A neighbour counts as at least 40. The mean is then at least 40 too, so the
                // division below can't be by zero, and deep black nearby doesn't pull the mean
                // down.
                for (int u = std::max(0, x - 8); u < std::min(67, x + 8); u++, count++)
                    sum += std::max(40, page.At(u, v));
            }
            const int mean = sum / count, value = page.At(x, y);
            // The tone as a share of its surroundings, but a tone below 35 percent of the mean
            // stays as it is. With a mean of 128, 100 becomes 199 and is white, 90 becomes 179 and
            // is black, and 40 is below the 45 of that limit and stays 40.
            const int relative =
                value >= (35 * mean + 50) / 100 ? std::min(255, (255 * value + mean / 2) / mean) : value;
            expected[static_cast<std::size_t>(y)] += relative < 190 ? '#' : '.';
        }
    }
    ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.binaryMode = DynamicThreshold, p.dth_level = 1; });
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    EXPECT_EQ(page.Picture(), expected);
}

// The page is 100 throughout. Outside the area the threshold of 50 makes it white. Inside, a
// brightness of 137 adds 9, and 109 just meets the area's own threshold and turns black, so the
// brightness has to come before the threshold.
TEST(Mink, TreatsPartsInTheirOwnWay) {
    Bitmap page(20, 4, 8);
    std::memset(page.Row(0), 100, 80);
    ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) {
        p.binaryMode = FixedThreshold;
        p.threshold = 50;
        p.subAreas[0].enable = 1;
        p.subAreas[0].dwLeft = 3;
        p.subAreas[0].dwTop = 1;
        p.subAreas[0].dwWidth = 10;
        p.subAreas[0].dwHeight = 2;
        p.subAreas[0].threshold = 109;
        p.subAreas[0].brightness = 137;
    });
    EXPECT_EQ(execute(&page.record, &parameters), 0);
    EXPECT_THAT(page.Picture(), ElementsAre("....................", "...##########.......",
                                            "...##########.......", "...................."));
}

TEST(Mink, RemovesSpecks) {
    const auto specks = [](int largest, int black) {
        return With([=](ZELK_IMG_PRM& p) {
            p.noise_matrix = static_cast<WORD>(largest);
            p.noise_kind = static_cast<BYTE>(black);
        });
    };
    // From the left: a block of 2 x 2, two pixels that touch at a corner, a dash 3 wide, and the
    // letter with its point.
    const Picture page = {
        "##.........#..........###..........####....",  //
        "##..........#......................####....",  //
        "...................................####....",  //
        "...................................####.##.",  // a letter and the point behind it
        "...................................####.##.",
    };
    // Size is the extent, not the number of pixels: the block has 4 and still goes at 2, while the
    // dash with 3 stays until the limit is 3. The point is no larger than the block but stays both
    // times, being one pixel from the letter.
    Picture clean = page;
    clean[0] = "......................###..........####....";
    clean[1] = clean[2];
    EXPECT_THAT(Filter(page, specks(2, 1)), ElementsAreArray(clean));
    clean[0] = clean[2];
    EXPECT_THAT(Filter(page, specks(3, 1)), ElementsAreArray(clean));
    // White specks now: the single one in row 1 is filled. The three white pixels in rows 2 and 3
    // hang together and are larger than 1, so they stay.
    EXPECT_THAT(Filter({"######", "#.####", "####.#", "####..", "######"}, specks(1, 0)),
                ElementsAre("######", "######", "####.#", "####..", "######"));
}

TEST(Mink, KeepsStrokesThatArePrintedAsDots) {
    for (const int dotsPerInch : {150, 200}) {
        // Whole division gives 2 for both resolutions, so one blank row lies between the dots.
        const int apart = dotsPerInch / 72;  // as a printer's pins stand
        Bitmap page(80, 80, 1, dotsPerInch);
        // Single pixels in column 32. Each would be a speck by its size; what must save them is
        // that they stand in line.
        for (int pin = 0; pin < 7; ++pin) page.Row(20 + pin * apart)[4] = 0x80;
        ZELK_IMG_PRM parameters = With([](ZELK_IMG_PRM& p) { p.noise_matrix = 3, p.noise_kind = 1; });
        EXPECT_EQ(execute(&page.record, &parameters), 0);
        for (int pin = 0; pin < 7; ++pin)
            EXPECT_EQ(page.Row(20 + pin * apart)[4], 0x80) << dotsPerInch << ' ' << pin;
    }
}

TEST(Mink, TurnsUpToTwentyDegrees) {
    // 20 degrees are 0.349. The filter lets -0.35 through, a hair more, and ignores 0.37 as well
    // as an angle that isn't a number.
    const struct {
        double angle;
        bool turned;
    } cases[] = {{0.3, true}, {-0.35, true}, {0.37, false}, {0, false}, {std::nan(""), false}};
    for (const auto& c : cases) {
        Bitmap page(100, 60, 8);
        std::memset(page.Row(0), 200, 6000);
        // A 2 in deskew takes the angle from the caller instead of looking for it.
        ZELK_IMG_PRM parameters =
            With([&](ZELK_IMG_PRM& p) { p.deskew = 2, p.deskewAngle = c.angle, p.smoothing = 1; });
        EXPECT_EQ(execute(&page.record, &parameters), 0);
        // Turning brings in black at the corners of a page that was 200 throughout, so two
        // opposite corners at 0 show that it was turned.
        EXPECT_EQ(page.At(0, 0) == 0 && page.At(99, 59) == 0, c.turned) << c.angle;
        EXPECT_EQ(page.At(50, 30), 200);
        // NaN isn't equal to itself, so the comparison would fail even if the value was left
        // alone.
        if (!std::isnan(c.angle)) {
            EXPECT_EQ(parameters.deskewAngle, c.angle);
        }
    }
}

TEST(Mink, CropsToGivenCornersAndToPaper) {
    const Picture page = {"####", "#..#", "#..#", "####"};
    const auto corners = [](LONG left, LONG top, LONG right, LONG bottom) {
        return With([=](ZELK_IMG_PRM& p) {
            p.crop = 2;
            p.cropLftX = left, p.cropTopY = top, p.cropRitX = right, p.cropBtmY = bottom;
        });
    };
    const auto cropped = [&](const Picture& rows, ZELK_IMG_PRM parameters) {
        Bitmap bitmap = Bitmap::Draw(rows);
        EXPECT_EQ(execute(&bitmap.record, &parameters), 0);
        // The width in the bitmap's own header, at offset 4, must follow the crop as the record
        // does.
        EXPECT_EQ(bitmap.record.dwWidth, *reinterpret_cast<DWORD*>(bitmap.record.pOrgImg + 4));
        return bitmap.Picture();
    };
    EXPECT_THAT(cropped(page, corners(1, 1, 2, 2)), ElementsAre("..", ".."));
    // What lies outside the page is filled with black. Rows 1 to 5 would be five, but the result
    // is no higher than the page, so four remain.
    EXPECT_THAT(cropped(page, corners(-2, 1, 0, 5)), ElementsAre("###", "###", "###", "###"));
    // On a white page the fill can be told from the content: column -1 is the black one.
    EXPECT_THAT(cropped({"....", "....", "...."}, corners(-1, 1, 1, 2)), ElementsAre("#..", "#.."));
    // The distance between these edges doesn't fit in 32 bits. The width is held to the page's 4,
    // and both rows lie above it and are black.
    EXPECT_THAT(cropped(page, corners(-2000000000, -5, 2000000000, -4)), ElementsAre("####", "####"));

    for (const int bits : {1, 4, 8, 24}) {
        Bitmap full(40, 30, bits);
        // White is 0 in 1-bit pages and 255 in the bytes of the others.
        for (int y = 0; y < 30; y++) std::memset(full.Row(y), bits == 1 ? 0 : 255, full.RowBytes());
        ZELK_IMG_PRM automatic = With([](ZELK_IMG_PRM& p) { p.crop = 1, p.cropTopX = 9; });
        EXPECT_EQ(execute(&full.record, &automatic), 0);
        // Reads the eight corner fields as one run of x and y pairs, so it relies on their order
        // in the record. The 9 set before must be gone, as an automatic crop reports what it
        // found.
        EXPECT_THAT(std::vector<LONG>(&automatic.cropTopX, &automatic.cropRitY + 1),
                    ElementsAre(0, 0, 39, 29, 0, 29, 39, 0));
        EXPECT_EQ(full.record.dwWidth, 40u);
    }
}

TEST(Mink, KeepsAFixedSize) {
    // Paper from (200, 100) to (599, 499) on a page of 1000 x 800.
    const struct { int position, paperLeft; } cases[] = {{1, 0}, {2, 300}, {0, 150}};
    for (const auto& c : cases) {
        Bitmap page(1000, 800, 8);
        for (int y = 100; y < 500; y++) std::memset(page.Row(y) + 200, 255, 400);
        // The width of 700 fits, but 5000 is more than the page has. The height is held to 800 and
        // written back, so the caller learns the real size.
        ZELK_IMG_PRM parameters = With([&](ZELK_IMG_PRM& p) {
            p.deskew = 1;
            p.fixSizeX = 700;
            p.fixSizeY = 5000;
            p.fixedPosition = static_cast<BYTE>(c.position);
        });
        EXPECT_EQ(execute(&page.record, &parameters), 0);
        EXPECT_THAT((std::vector{page.record.dwWidth, page.record.dwHeight, parameters.fixSizeX,
                                 parameters.fixSizeY}),
                    ElementsAre(700, 800, 700, 800));
        // The paper is 400 wide in a result of 700: position 1 puts it at the left, 2 at the right
        // with 300 before it, and 0 in the middle with 150. A first row without white would give
        // 700, so the paper must also start at the top.
        const BYTE* first = std::find(page.Row(0), page.Row(0) + 700, 255);
        EXPECT_NEAR(static_cast<double>(first - page.Row(0)), c.paperLeft, 1);
    }
}

TEST(Mink, TakesRowsFromBelowAndBareRows) {
    Bitmap page = Bitmap::Draw({"#...", "..#.", "...#"});
    // Now the last row in memory is the top of the page, so rows 0 and 1 of the crop are the two
    // that were drawn last.
    page.record.dataUpDown = 1;
    ZELK_IMG_PRM top = With([](ZELK_IMG_PRM& p) { p.crop = 2, p.cropRitX = 3, p.cropBtmY = 1; });
    EXPECT_EQ(execute(&page.record, &top), 0);
    EXPECT_THAT(page.Picture(), ElementsAre("..#.", "...#")) << "the bottom row comes first";

    // Two pixels and the padding to 4 bytes.
    BYTE rows[] = {10, 200, 0, 0};
    // Rows without a bitmap header. The result has none either, so its first byte holds pixels: 10
    // is black and sets the top bit, 200 is white, which gives 0x80.
    ZELK_IMG_INF bare{.pOrgImg = rows, .dwWidth = 2, .dwHeight = 1, .bitsPixel = 8, .dataDIB = 0};
    ZELK_IMG_PRM binary = With([](ZELK_IMG_PRM& p) { p.binaryMode = 0, p.threshold = 99; });
    EXPECT_EQ(execute(&bare, &binary), 0);
    ASSERT_EQ(bare.outBuffKind, 1);
    EXPECT_EQ(*static_cast<BYTE*>(GlobalLock(bare.hOutBuff)), 0x80);
    GlobalUnlock(bare.hOutBuff);
    GlobalFree(bare.hOutBuff);
    // The result is in memory of its own, and the caller's rows stay as they were.
    EXPECT_EQ(rows[0], 10);
}

TEST(Mink, MixesColorPlanes) {
    const auto adjust = FindExport<decltype(ZELK_ImgFlt_AdjustRGB)>(mink, "ZELK_ImgFlt_AdjustRGB");
    // Nine factors, then a shift to the right that follows the sum: 4 shifted by 2 is 1, so `same`
    // changes nothing.
    const ColorMatrix same{{4, 0, 0, 0, 4, 0, 0, 0, 4}, 2}, mixed{{1, 1, 1, -1, 0, 0, 2, 0, 0}, 0};
    // A line of 2 pixels takes 6 bytes, 2 for each colour, so three lines use 18 of the 20 and the
    // last two must stay.
    const std::vector<BYTE> page = {1, 2, 3, 4, 5, 6, 7, 200, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20};
    // In the first case the first plane becomes 1 + 3 + 5 = 9 and 2 + 4 + 6 = 12, the second is
    // negative and stops at 0, and the third is doubled to 2 and 4. With a split the first matrix
    // serves the left pixel and the second the right one.
    const struct {
        int lines, mode, split;
        std::vector<BYTE> first;  // of the result; the rest stays
    } cases[] = {
        {1, 0, 0, {9, 12, 0, 0, 2, 4}},
        {1, 0, 1, {1, 12, 3, 0, 5, 4}},  // the left half stays
        {1, 1, 0, {}},                   // no pair
        {3, 1, 0, {10, 12, 0, 0, 13, 208, 0, 0, 26, 255, 0, 0}},
        {3, 2, 0, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        std::vector<BYTE> planes = page, expected = page;
        std::copy(c.first.begin(), c.first.end(), expected.begin());
        adjust(planes.data(), 2, c.lines, c.mode, c.split, c.split ? &same : &mixed, &mixed);
        EXPECT_EQ(planes, expected);
        // A second pass with `same` must leave the result alone, and without a split the second
        // matrix may be null.
        adjust(planes.data(), 2, c.lines, c.mode, 0, &same, nullptr);
        EXPECT_EQ(planes, expected);
    }
}

}  // namespace
