// The library as drivers call it, on drawn documents.
#include "makers/ostrel/drumlin.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <functional>
#include <numeric>

#include "imaging/bits.h"
#include "imaging/jpeg_headers.h"
#include "platform/system/module.h"
#include "sim/testing/decode_jpeg.h"
#include "sim/testing/photograph.h"

namespace {

using sim::ImageKind;
using sim::unitsPerInch;

// The resolution that Draw and Page fall back to, so a sheet 8.5 inches wide is 1700 dots across.
constexpr int resolution = 200;
// Counted in the sheet's units and not in dots. At 200 dots an inch half an inch makes 100 dots on
// each side.
constexpr int around = unitsPerInch / 2;  // backing that shows on all sides

// Looks an export up by name, so the tests use the library through LoadLibrary as a driver does
// and needn't link against it.
template <typename Function>
Function* Find(const char* name) {
    // Being static in a template, there is one handle for each function type. LoadLibrary gives
    // the same module again for a name that is already loaded, so they all mean one library, and
    // it stays loaded until the process ends.
    static const HMODULE library = LoadLibrary("DRUMLIN.DLL");
    return FindExport<Function>(library, name);
}
// Takes both the type and the name from the one word, so a call can't use a signature that differs
// from the header's. decltype doesn't evaluate its operand, which is why no definition is needed
// at link time.
#define DRUMLIN(function) Find<decltype(function)>(#function)

// Photographs the first sheet of the stack with a margin on all four sides: the view begins at
// minus the margin and is two margins larger than the sheet. A margin of 0 gives the sheet alone,
// which serves as the expected result in some tests.
sim::Picture Draw(const char* paper, ImageKind kind = ImageKind::Colour, int dotsPerInch = resolution,
                  int margin = around, std::uint8_t backing = 20) {
    return sim::Photograph(paper, sim::SheetSide::Front,
                           {.xResolution = dotsPerInch,
                            .yResolution = dotsPerInch,
                            .left = -margin,
                            .top = -margin,
                            .width = sim::ReadStack(paper).front().width + 2 * margin,
                            .length = sim::ReadStack(paper).front().length + 2 * margin,
                            .kind = kind,
                            .backing = backing});
}

// Both images of a side, as large as the document.
struct Page {
    // The record points into the picture's own bytes, so the picture has to outlive the page and
    // mustn't be reallocated. Dots that are changed in place before Run do count.
    explicit Page(const sim::Picture& raw, int dotsPerInch = resolution) : raw(raw) {
        // Whatever hasn't 24 bits a dot is taken for grey. For a picture of one bit a dot the test
        // has to set the format itself.
        record.input = {raw.data.data(),
                        raw.width,
                        raw.rows,
                        raw.rowBytes,
                        static_cast<WORD>(dotsPerInch),
                        raw.bitsPerPixel == 24 ? HipColour : HipGrey};
        // Follows the input, because a grey picture can't give a colour image.
        record.levels.format = record.input.format;
        record.bits.format = HipBits;
        // These fields belong to the common base, so one loop sets them for both images. Automatic
        // cropping with deskew is what a test gets unless it says otherwise.
        for (HipImage* image :
             {static_cast<HipImage*>(&record.levels), static_cast<HipImage*>(&record.bits)}) {
            image->resolution = static_cast<WORD>(dotsPerInch);
            image->cropping = HipAutomatic;
            image->deskew = 1;
        }
    }

    // Goes the way a driver goes: ask for the sizes, provide that much memory, run. If the first
    // call refuses, its result is returned and hipRun isn't reached, so a test sees the same code
    // whichever of the two calls finds the mistake. No job is started here; tests that need one do
    // so before.
    int Run() {
        const int result = DRUMLIN(hipCalcWidthHeightSize)(&record);
        if (result) return result;
        levels.assign(record.levels.size, 0);
        bits.assign(record.bits.size, 0);
        record.levels.data = levels.data();
        record.bits.data = bits.data();
        const int done = DRUMLIN(hipRun)(&record);
        // After the run, size holds the bytes used, so the vectors shrink to the real image and
        // can be compared whole. The minimum keeps them from growing with zeros if the library
        // names more bytes than it was given.
        levels.resize(std::min<std::size_t>(levels.size(), record.levels.size));
        bits.resize(std::min<std::size_t>(bits.size(), record.bits.size));
        return done;
    }

    const sim::Picture& raw;
    HipPage record;
    std::vector<BYTE> levels, bits;
};

TEST(Drumlin, CutsAndStraightensBothImagesEachAtItsResolution) {
    for (const char* paper : {"letter", "skewed", "askew", "photo"}) {
        SCOPED_TRACE(paper);
        const sim::Picture raw = Draw(paper);
        Page page(raw);
        // Half of what the other image has, so one picture must be scaled differently for each: a
        // sheet of 8.5 by 11 inches becomes 850 by 1100 dots here and 1700 by 2200 in black and
        // white.
        page.record.levels.resolution = resolution / 2;
        ASSERT_EQ(page.Run(), HipDone);
        const sim::Sheet sheet = sim::ReadStack(paper).front();
        EXPECT_NEAR(page.record.bits.width, sheet.width * resolution / unitsPerInch, 3);
        EXPECT_NEAR(page.record.bits.length, sheet.length * resolution / unitsPerInch, 3);
        EXPECT_NEAR(page.record.levels.width, sheet.width * resolution / 2 / unitsPerInch, 2);
        EXPECT_NEAR(page.record.levels.length, sheet.length * resolution / 2 / unitsPerInch, 2);
        // The sheet's skew is in degrees and the record's in hundredths, so 15 allows 0.15 degree.
        EXPECT_NEAR(page.record.skew, sheet.skew * 100, 15);
    }
}

// Counts black dots before and after single dots are planted on blank paper. Each should still be
// about one black dot after the turn; if turning blurred them below the threshold, the difference
// would fall short.
TEST(Drumlin, StraighteningKeepsTheSmallestDots) {
    // A set bit is a black dot, so the sum of the set bits in all bytes is the amount of black in
    // the straightened image.
    const auto countBlack = [](const sim::Picture& raw) {
        Page page(raw);
        EXPECT_EQ(page.Run(), HipDone);
        return std::transform_reduce(page.bits.begin(), page.bits.end(), 0, std::plus{},
                                     [](BYTE dots) { return std::popcount(dots); });
    };
    for (const ImageKind kind : {ImageKind::Grey, ImageKind::Colour}) {
        sim::Picture raw = Draw("skewed", kind);
        const int before = countBlack(raw), bytes = raw.bitsPerPixel / 8;
        int dots = 0;
        // Only the middle half in each direction gets dots, which keeps them on the paper and away
        // from its slanted edges.
        for (int y = raw.rows / 4; y < raw.rows * 3 / 4; y += 10) {
            for (int x = raw.width / 4; x < raw.width * 3 / 4; x += 10) {
                BYTE* const dot = &raw.data[static_cast<std::size_t>(y * raw.rowBytes + x * bytes)];
                // The dot and three neighbours on either side must be pure white in every byte, 7
                // in grey and 21 in colour, so that no planted dot merges with print in its row.
                // The dots are 10 apart, so the one planted before is out of reach.
                if (std::count(dot - 3 * bytes, dot + 4 * bytes, 255) < 7 * bytes) continue;
                std::fill_n(dot, bytes, BYTE{0});
                ++dots;
            }
        }
        // The difference is taken against the same page without the dots, so its print cancels
        // out. A tenth of them may get lost or doubled.
        EXPECT_NEAR(countBlack(raw) - before, dots, dots / 10);
    }
}

// A sheet that lies straight must come out byte for byte as if photographed without any margin.
// Even a shift by one dot or a needless resampling would show.
TEST(Drumlin, AnUprightDocumentIsWhatACameraOverItSees) {
    for (const ImageKind kind : {ImageKind::Grey, ImageKind::Colour}) {
        const sim::Picture raw = Draw("letter", kind), document = Draw("letter", kind, resolution, 0);
        // 100 dots: where the sheet begins within the picture.
        const int rim = around * resolution / unitsPerInch;
        for (const HipCropping cropping : {HipFixed, HipAutomatic, HipRelative}) {
            SCOPED_TRACE(cropping);
            Page page(raw);
            for (HipImage* image :
                 {static_cast<HipImage*>(&page.record.levels), static_cast<HipImage*>(&page.record.bits)}) {
                image->cropping = cropping;
                // A fixed area counts from the picture's corner and so has to skip the rim. The
                // other two count from the document's corner, where the offset is 0.
                image->left = image->top = cropping == HipFixed ? rim : 0;
                image->width = document.width;
                image->length = document.rows;
            }
            page.record.levels.compression = HipRawLevels;
            ASSERT_EQ(page.Run(), HipDone);
            EXPECT_TRUE(page.levels == document.data);
            // The expected image is the same for grey and colour pictures: at the default
            // threshold both must match what the simulated camera gives as line art.
            EXPECT_TRUE(page.bits == Draw("letter", ImageKind::Lineart, resolution, 0).data);
        }
    }
}

// The picture has a dark backing and the expected image a white one; all else is drawn alike. So
// the backing must vanish while print that touches the sheet's edge, and is dark too, stays.
TEST(Drumlin, WithoutTheBorderPrintStillReachesTheEdge) {
    const sim::Picture raw = Draw("border", ImageKind::Grey, resolution, around, 16);
    Page page(raw);
    page.record.levels.format = HipNothing;
    page.record.bits.cropping = HipFixed;
    page.record.bits.width = raw.width;
    page.record.bits.length = raw.rows;
    page.record.bits.removesBorder = 1;
    ASSERT_EQ(page.Run(), HipDone);
    EXPECT_TRUE(page.bits == Draw("border", ImageKind::Lineart, resolution, around, 255).data);
}

// Areas as large as the picture reach beyond the slanted sheet, so backing lies within them
// whether they count from the picture or from the document. It runs with and without the other
// image, since the result mustn't depend on whether that one is made.
TEST(Drumlin, BlackAndWhiteNeverShowsTheBacking) {
    const sim::Picture raw = Draw("askew");
    for (const HipCropping cropping : {HipFixed, HipRelative}) {
        for (const bool isAlone : {true, false}) {
            SCOPED_TRACE(std::to_string(cropping) + (isAlone ? " alone" : ""));
            Page page(raw);
            if (isAlone) page.record.levels.format = HipNothing;
            for (HipImage* image :
                 {static_cast<HipImage*>(&page.record.levels), static_cast<HipImage*>(&page.record.bits)}) {
                image->cropping = cropping;
                image->width = raw.width;
                image->length = raw.rows;
            }
            page.record.bits.removesBorder = 1;
            ASSERT_EQ(page.Run(), HipDone);
            const int black = std::transform_reduce(page.bits.begin(), page.bits.end(), 0, std::plus(),
                                                    [](BYTE dots) { return std::popcount(dots); });
            // The strips left and right of a sheet six inches wide are some 200 of 1400 dots in a
            // row, or 14 percent. The limit of 3 percent leaves room for the print but not for
            // them.
            EXPECT_LT(black, raw.width * raw.rows * 3 / 100);
        }
    }
}

// Of a grey page as it was scanned.
int CountBlack(const sim::Picture& raw, const RECT& area) {
    // The fixed area is as large as the picture, so the dots of the result have the same
    // coordinates as those of the scan and the caller's rectangle fits both.
    Page page(raw);
    page.record.levels.format = HipNothing;
    page.record.bits.method = HipAdaptive;
    page.record.bits.cropping = HipFixed;
    page.record.bits.width = raw.width;
    page.record.bits.length = raw.rows;
    EXPECT_EQ(page.Run(), HipDone);
    // Derived from the result, so any padding at the end of a row is included.
    const std::size_t rowBytes = page.bits.size() / static_cast<std::size_t>(raw.rows);
    int black = 0;
    // Runs are looked for from column 0 up to the area's right side, and the left side is cut off
    // here. With a left side of 200 a run from 190 to 205 adds 5, and one from 50 to 60 would add
    // -140, which the maximum turns into 0.
    for (LONG y = area.top; y < area.bottom; ++y)
        ForEachRun(page.bits.data() + static_cast<std::size_t>(y) * rowBytes, area.right, true,
                   [&](int from, int end) { black += std::max(end - std::max<int>(from, area.left), 0); });
    return black;
}

// Prints the same letter in white on darker grounds and compares its writing with that of the
// usual black on white. The ground must become black as a whole, also far from any letter, and the
// writing white.
TEST(Drumlin, WhiteWritingOnAColouredGroundStaysReadable) {
    constexpr RECT paragraph{200, 755, 1300, 890}, farFromWriting{100, 2000, 1600, 2150};
    const auto areaOf = [](const RECT& area) { return (area.right - area.left) * (area.bottom - area.top); };
    const auto draw = [](int paper, int print) {
        sim::Picture raw = Draw("letter", ImageKind::Grey, resolution, 0);
        // Maps white to the paper's tone and black to the print's, with greys in between. For
        // paper 20 and print 255 a light of 255 becomes 255 - 235 = 20, and 0 becomes 255.
        for (BYTE& light : raw.data) light = static_cast<BYTE>(print + light * (paper - print) / 255);
        return raw;
    };
    const int all = areaOf(paragraph), print = CountBlack(draw(255, 0), paragraph);
    // Makes sure that the paragraph holds enough writing. With hardly any, the comparison below
    // would pass within its tolerance even if all letters were lost.
    EXPECT_GT(print, all / 20);
    for (const int ground : {20, 62, 100})
        for (const int besideSheet : {0, 44}) {
            sim::Picture raw = draw(ground, 255);
            for (int y = 0; y < raw.rows; ++y) {
                const auto row = raw.data.begin() + y * static_cast<std::ptrdiff_t>(raw.rowBytes);
                for (int x = 0; x < besideSheet; ++x)  // the sheet's light falls there
                    row[x] = static_cast<BYTE>(std::max(20 - 2 * (besideSheet - 1 - x), 0));
            }
            // On a dark ground the writing is what isn't black, so it is the area less the black
            // dots. It may differ from the usual print by a twentieth of the area, 7425 of 148500
            // dots.
            EXPECT_NEAR(all - CountBlack(raw, paragraph), print, all / 20) << ground << " " << besideSheet;
            EXPECT_EQ(CountBlack(raw, farFromWriting), areaOf(farFromWriting))
                << ground << " " << besideSheet;
        }
}

// All of a page of 150 dots an inch.
std::vector<BYTE> MakeCoarseBits(const sim::Picture& raw, HipMethod method) {
    // Both the picture and the wanted image are said to have 150 dots an inch, so nothing is
    // scaled and each dot can be checked at its place.
    Page page(raw, 150);
    page.record.levels.format = HipNothing;
    page.record.bits.method = method;
    page.record.bits.cropping = HipFixed;
    page.record.bits.width = raw.width;
    page.record.bits.length = raw.rows;
    EXPECT_EQ(page.Run(), HipDone);
    return page.bits;
}

// Its strokes are a dot wide there.
TEST(Drumlin, SmallPrintOnABlackBarAndBelowItStaysReadableOnCoarsePages) {
    // The bar covers 30 rows with two lines of light strokes on black. The next line is dark on
    // white and begins in row 94, four dots below the bar, so the method has to change from one
    // ground to the other within that gap.
    constexpr int side = 200, barTop = 60, barEnd = 90;
    constexpr BYTE dark = 20, light = 235;
    sim::Picture raw{.width = side, .rows = side, .bitsPerPixel = 8, .rowBytes = side, .data = {}};
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            // Strokes are one dot wide and eight high: every sixth column, in rows 4 to 11 of each
            // 15.
            const bool isStroke = x % 6 == 3 && y % 15 > 3 && y % 15 < 12,
                       isOnBar = y >= barTop && y < barEnd;
            raw.data.push_back(isOnBar ? (isStroke ? light : 0) : isStroke ? dark : 255);
        }
    // The drawing has only 0 and 20 against 235 and 255, so the plain threshold of 128 parts it
    // without a mistake. The cleverer method has to reach the same result dot for dot.
    EXPECT_TRUE(MakeCoarseBits(raw, HipIntelligent) == MakeCoarseBits(raw, HipThreshold));
}

TEST(Drumlin, AChequesPatternStaysWhiteOnCoarsePages) {
    constexpr int side = 200;
    // The pattern is a little darker than the default threshold of 128, so comparing each dot with
    // that alone would turn a quarter of them black.
    constexpr BYTE paper = 235, pattern = 125;
    sim::Picture raw{.width = side, .rows = side, .bitsPerPixel = 8, .rowBytes = side, .data = {}};
    // Every fourth dot along a row is dark, shifted by one from row to row, which makes fine
    // diagonal lines.
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) raw.data.push_back((x + y) % 4 == 0 ? pattern : paper);
    EXPECT_THAT(MakeCoarseBits(raw, HipIntelligent), testing::Each(0));
}

// Blades of grass in the sun stand on darker ones as letters do on a ground, but there the tones pass into each other.
TEST(Drumlin, APhotographIsNoGroundWithWriting) {
    // Only the size of this letter matters: the loop overwrites every dot.
    sim::Picture raw = Draw("letter", ImageKind::Grey, resolution, 0);
    for (int y = 0; y < raw.rows; ++y)
        for (int x = 0; x < raw.width; ++x) {
            // Blades are 4 of 20 dots wide and lean by one dot in 8 rows. The first 101 of each
            // 400 rows have none.
            const bool isBlade = y % 400 > 100 && (x + y / 8) % 20 < 4;
            // Runs smoothly between 143 and 81 along the diagonals, since the distance of at most
            // 500 divided by 8 is at most 62. Such slow changes tell a photograph from an even
            // ground.
            const int shade = 143 - std::abs((x + y) % 1000 - 500) / 8;
            raw.data[static_cast<std::size_t>(y) * raw.rowBytes + static_cast<std::size_t>(x)] =
                static_cast<BYTE>(isBlade ? 220 : shade);
        }
    // If the grass were taken for a dark ground with writing, nearly everything between the blades
    // would be black, well over half of the page.
    EXPECT_LT(CountBlack(raw, {0, 0, raw.width, raw.rows}), raw.width * raw.rows / 2);
}

// Above the days of a calendar, and as wide as the sheet.
TEST(Drumlin, APhotographKeepsItsEdgeBesideAGroundWithWriting) {
    constexpr int side = 400, sheetBegins = 44, daysBegin = 204, margin = 30, edge = 2;
    sim::Picture raw{.width = side, .rows = side, .bitsPerPixel = 8, .rowBytes = side, .data = {}};
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            // The strokes begin 30 rows below the photograph, so first there is a stretch of plain
            // dark ground right under it.
            const bool isStroke = y > daysBegin + margin && x % 6 == 3 && y % 15 > 3 && y % 15 < 12;
            // From left to right and top to bottom: 5 beside the sheet, an even 115 for the
            // photograph, then a ground of 20 with strokes of 235.
            raw.data.push_back(x < sheetBegins ? 5 : y < daysBegin ? 115 : isStroke ? 235 : 20);
        }
    const std::vector<BYTE> bits = MakeCoarseBits(raw, HipAdaptive);
    for (int y = 0; y < daysBegin - edge; ++y) {
        const BYTE* row = bits.data() + static_cast<std::size_t>(y) * bits.size() / side;
        // Getting the end back means that no black dot was found. The photograph must stay white
        // right up to the dark strip on its left and the dark ground below; only two dots along
        // each are left out.
        ASSERT_EQ(FindPixel(row, sheetBegins + edge, side, true), side) << y;
    }
}

// The cheque's code line stands below its tint, on white.
TEST(Drumlin, OnAWhiteBackingNoPrintIsCutOff) {
    constexpr BYTE white = 250;
    const sim::Picture raw = Draw("askew", ImageKind::Grey, resolution, around, white);
    // One line is enough to describe the backing, with a byte for each column of the grey picture.
    const std::vector<BYTE> backing(raw.rowBytes, white);
    Page page(raw);
    page.record.backing = {backing.data(), raw.width, 1, raw.rowBytes, resolution, HipGrey};
    ASSERT_EQ(page.Run(), HipDone);
    EXPECT_NEAR(page.record.levels.width, 6 * resolution, 3);
    // The length may be off by 20 dots, a tenth of an inch, while the width has to fit within 3.
    EXPECT_NEAR(page.record.levels.length, 2.6 * resolution, 0.1 * resolution);
}

// With paper and backing both at 255 no edge can be seen. The image then has to keep the picture's
// full size instead of being cut to the print, and the skew must still be found from what is on
// the page.
TEST(Drumlin, APageThatIsAsWhiteAsItsBackingStaysWholeAndIsStraightened) {
    constexpr BYTE white = 255;
    const sim::Picture raw = Draw("skewed", ImageKind::Grey, resolution, around, white);
    const std::vector<BYTE> backing(raw.rowBytes, white);
    Page page(raw);
    page.record.backing = {backing.data(), raw.width, 1, raw.rowBytes, resolution, HipGrey};
    ASSERT_EQ(page.Run(), HipDone);
    EXPECT_EQ(page.record.levels.width, raw.width);
    EXPECT_EQ(page.record.levels.length, raw.rows);
    EXPECT_NEAR(page.record.skew, sim::ReadStack("skewed").front().skew * 100, 15);
}

// Larger scanners send two bytes a colour, and some a byte of grey behind them.
TEST(Drumlin, TakesTheHighBytesOfFinerPictures) {
    const sim::Picture raw = Draw("photo");
    // Copies the input's description, so it has to be called after data, format and row size are
    // set; otherwise the backing would be read in the wrong format.
    const auto showBacking = [](HipPage& page) {  // its first lines are nothing else
        page.backing = page.input;
        page.backing.lines = 20;
    };
    Page usual(raw);
    showBacking(usual.record);
    ASSERT_EQ(usual.Run(), HipDone);
    for (const HipFormat format : {HipColour48, HipColour56}) {
        std::vector<BYTE> fine;
        for (std::size_t i = 0; i < raw.data.size(); ++i) {
            // The high byte is the usual picture's value and the low one a running number. Results
            // equal to the usual ones show that the low bytes have no influence.
            fine.insert(fine.end(), {raw.data[i], static_cast<BYTE>(i)});
            // After red, green and blue comes one more byte, which makes 7 for a dot. Its value
            // has nothing to do with the dot's tone, so using it would change the images.
            if (format == HipColour56 && i % 3 == 2) fine.push_back(99);
        }
        Page page(raw);
        page.record.input.data = fine.data();
        // Only the input's format changes. The wanted one was set by the constructor from the
        // usual picture and stays plain colour, so the images can be compared.
        page.record.input.format = format;
        page.record.input.rowBytes = fine.size() / static_cast<std::size_t>(raw.rows);
        showBacking(page.record);
        ASSERT_EQ(page.Run(), HipDone);
        EXPECT_TRUE(page.levels == usual.levels);
        EXPECT_TRUE(page.bits == usual.bits);
    }
}

TEST(Drumlin, TakesBlackAndWhitePicturesToo) {
    const sim::Picture raw = Draw("askew", ImageKind::Lineart), whole = Draw("askew", ImageKind::Lineart);
    Page cut(raw), turned(raw);
    for (Page* page : {&cut, &turned}) {
        page->record.input.format = HipBits;
        page->record.levels.format = HipNothing;
    }
    // Deskew is still on from the constructor, yet the crooked picture is expected back byte for
    // byte: here a fixed area isn't turned. The other page, with automatic cropping, is cut to the
    // sheet's width.
    cut.record.bits.cropping = HipFixed;
    cut.record.bits.width = whole.width;
    cut.record.bits.length = whole.rows;
    ASSERT_EQ(cut.Run(), HipDone);
    EXPECT_TRUE(cut.bits == whole.data);
    ASSERT_EQ(turned.Run(), HipDone);
    EXPECT_NEAR(turned.record.bits.width, sim::ReadStack("askew").front().width * resolution / unitsPerInch,
                3);
}

// The backing is brighter in some columns than dark paper is elsewhere.
TEST(Drumlin, FindsTheDocumentOnAnUnevenBacking) {
    sim::Picture raw = Draw("skewed", ImageKind::Grey);
    std::vector<BYTE> backing(raw.rowBytes);
    for (std::size_t x = 0; x < backing.size(); ++x) backing[x] = static_cast<BYTE>(x < 90 ? 200 : 20);
    for (std::size_t i = 0; i < raw.data.size(); ++i) {
        // Replaces the drawn backing by the column's own tone. In a grey picture a byte is a dot,
        // so the remainder is the column. Columns from 90 on keep their 20.
        if (raw.data[i] == 20) raw.data[i] = backing[i % raw.rowBytes];
    }
    Page page(raw);
    page.record.backing = {backing.data(), raw.width, 1, raw.rowBytes, resolution, HipGrey};
    ASSERT_EQ(page.Run(), HipDone);
    EXPECT_NEAR(page.record.bits.width, 8.5 * resolution, 3);
    EXPECT_NEAR(page.record.bits.length, 11 * resolution, 3);
}

// The sheet's dark rim lies against a dark backing. Expected is the size of the whole sheet, 1700
// by 2200 dots, and not that of the white part within the rim.
TEST(Drumlin, APageWithABlackRimIsFoundWhole) {
    constexpr BYTE dark = 16;
    const sim::Picture raw = Draw("border", ImageKind::Grey, resolution, around, dark);
    const std::vector<BYTE> backing(raw.rowBytes, dark);
    Page page(raw);
    page.record.backing = {backing.data(), raw.width, 1, raw.rowBytes, resolution, HipGrey};
    ASSERT_EQ(page.Run(), HipDone);
    EXPECT_NEAR(page.record.bits.width, 8.5 * resolution, 3);
    EXPECT_NEAR(page.record.bits.length, 11 * resolution, 3);
}

// Scanners stop behind a short sheet if the other image wants it cut out.
TEST(Drumlin, AFixedAreaGoesOnBehindTheSheet) {
    constexpr BYTE dark = 16;
    for (const ImageKind kind : {ImageKind::Grey, ImageKind::Colour}) {
        const sim::Picture raw = Draw("cheque", kind, resolution, around, dark);
        const std::vector<BYTE> backing(raw.rowBytes, dark);
        Page page(raw);
        page.record.backing = {backing.data(), raw.width,  1,
                               raw.rowBytes,   resolution, page.record.input.format};
        page.record.levels.cropping = HipFixed;
        page.record.levels.compression = HipRawLevels;
        page.record.levels.width = raw.width;
        // Asks for 100 rows more than the picture has. They must be filled with the backing's
        // tone, so the last byte is compared with it, while the first comes from the picture
        // itself.
        page.record.levels.length = raw.rows + 100;
        ASSERT_EQ(page.Run(), HipDone);
        EXPECT_EQ(page.levels.front(), dark);
        EXPECT_NEAR(page.levels.back(), dark, 1);
    }
}

TEST(Drumlin, FilesOpenInAnyViewer) {
    const sim::Picture raw = Draw("letter", ImageKind::Colour, 300);
    // The same picture once as plain rows and once compressed. The plain result is the measure for
    // what the compressed files have to contain.
    Page rows(raw, 300), coded(raw, 300);
    coded.record.levels.compression = HipJpeg;
    coded.record.bits.compression = HipGroup4;
    ASSERT_EQ(rows.Run(), HipDone);
    ASSERT_EQ(coded.Run(), HipDone);

    constexpr BYTE restartInterval = 0xDD;  // some show nothing behind the first restart
    EXPECT_EQ(std::ranges::count(FindJpegHeaders(coded.levels), restartInterval, &JpegSegment::marker), 0);
    const DecodedJpeg jpeg = DecodeJpeg(coded.levels);
    EXPECT_EQ(jpeg.width, rows.record.levels.width);
    EXPECT_EQ(jpeg.lines, rows.record.levels.length);
    EXPECT_EQ(jpeg.dotsPerInch, 300);
    ASSERT_EQ(jpeg.pixels.size(), rows.levels.size());
    double difference = 0;
    for (std::size_t i = 0; i < jpeg.pixels.size(); ++i)
        difference += std::abs(jpeg.pixels[i] - rows.levels[i]);
    // JPEG loses a little, so the mean difference for each byte is limited to 2 of 255 levels. The
    // comparison of sizes before it keeps the loop within both arrays.
    EXPECT_LT(difference / static_cast<double>(jpeg.pixels.size()), 2);

    // Wraps the plain rows as a picture, so the simulator's own encoder can make the Group 4 data
    // that the library's must equal byte for byte.
    const sim::Picture bits{.width = rows.record.bits.width,
                            .rows = rows.record.bits.length,
                            .bitsPerPixel = 1,
                            .rowBytes = rows.bits.size() / static_cast<std::size_t>(rows.record.bits.length),
                            .data = rows.bits};
    EXPECT_TRUE(coded.bits == EncodeFax(bits, sim::FaxCoding::Group4));
}

TEST(Drumlin, EachSettingChangesItsImage) {
    static const BYTE finest[128] = {1};
    // 256 entries for each of three colours, all alike, so every tone becomes 100 and the image is
    // sure to differ.
    static std::vector<BYTE> tones(768, 100);
    // Returns a setter that leaves the page alone and changes the current job instead, which is
    // why a job has to be started before each case. 600 in 1/1200 inch is half an inch, or 100
    // dots here.
    const auto camera = [](HipEdgeColour edges, const BYTE* curves) {
        return [=](HipPage&) {
            const HipCameraRecord record{curves, edges, 600, 600, 600, 600};
            EXPECT_EQ(DRUMLIN(hipCamera)(HipFront, &record), HipDone);
        };
    };
    // Bits of a mask, so a case may name one image or both.
    enum { Levels = 1, Bits = 2 };
    // What begin does applies to both pages and what set does only to the second, so the two
    // differ in just one setting. For the adaptive threshold both use that method, and only the
    // second has 200 instead of 128.
    const struct {
        const char* name;
        int changes;
        std::function<void(HipPage&)> set, begin = [](HipPage&) {};
    } cases[] = {
        {"threshold", Bits, [](HipPage& page) { page.bits.threshold = 60; }},
        {"adaptive", Bits, [](HipPage& page) { page.bits.method = HipAdaptive; }},
        {"adaptive threshold", Bits, [](HipPage& page) { page.bits.threshold = 200; },
         [](HipPage& page) { page.bits.method = HipAdaptive; }},
        {"contrast", Bits, [](HipPage& page) { page.bits.contrast = 255; },
         [](HipPage& page) { page.bits.method = HipAdaptive; }},
        {"clustered", Bits, [](HipPage& page) { page.bits.method = HipClusteredScreen; }},
        {"dispersed", Bits, [](HipPage& page) { page.bits.method = HipDispersedScreen; },
         [](HipPage& page) { page.bits.method = HipClusteredScreen; }},
        {"Bayer", Bits, [](HipPage& page) { page.bits.method = HipBayerScreen; },
         [](HipPage& page) { page.bits.method = HipDispersedScreen; }},
        {"diffusion", Bits, [](HipPage& page) { page.bits.method = HipErrorDiffusion; }},
        {"halftones", Bits, [](HipPage& page) { page.bits.removesHalftones = 1; }},
        {"lone pixel", Bits, [](HipPage& page) { page.bits.noiseFilter = HipLonePixel; },
         [](HipPage& page) { page.bits.method = HipErrorDiffusion; }},
        {"majority", Bits, [](HipPage& page) { page.bits.noiseFilter = HipMajorityRule; }},
        {"polarity", Bits, [](HipPage& page) { page.bits.polarity = 1; }},
        {"drop-out", Bits, [](HipPage& page) { page.bits.dropOut.colour = 1; }},
        {"drop-out threshold", Bits, [](HipPage& page) { page.bits.dropOut.threshold = 20; },
         [](HipPage& page) { page.bits.dropOut.colour = 1; }},
        {"frame", Bits, [](HipPage& page) { page.bits.framed = 1; }},
        {"sharper", Levels, [](HipPage& page) { page.levels.sharpens = 1; }},
        {"grey", Levels, [](HipPage& page) { page.levels.format = HipGrey; }},
        {"JPEG tables", Levels, [](HipPage& page) { page.levels.jpegTables = finest; },
         [](HipPage& page) { page.levels.compression = HipJpeg; }},
        {"edges", Levels | Bits, camera(HipBlackEdges, nullptr), camera(HipWhiteEdges, nullptr)},
        {"tones", Levels, camera(HipEdgesStay, tones.data())},
        {"aggressive", Levels | Bits,
         [](HipPage& page) { page.levels.cropping = page.bits.cropping = HipAggressive; }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::string_view name = c.name;
        const sim::Picture raw = Draw(name.starts_with("drop-out") ? "swatches"
                                      : name == "halftones"        ? "newsprint"
                                                                   : "photo");
        const HipJob job;
        // A new job for each case drops the camera settings of the one before. If the black edges
        // were still there in the next case, its first page would have them and its second not,
        // and black and white would differ where only the tones should.
        ASSERT_EQ(DRUMLIN(hipStart)(&job), HipDone);
        Page before(raw), after(raw);
        c.begin(before.record);
        // Has to run before set is called for the other page: a camera setting belongs to the job
        // and would otherwise reach this page too.
        ASSERT_EQ(before.Run(), HipDone);
        c.begin(after.record);
        c.set(after.record);
        ASSERT_EQ(after.Run(), HipDone);
        // Checks both directions: the named image must change, and the other must stay the same to
        // the last byte.
        EXPECT_EQ(before.levels != after.levels, (c.changes & Levels) != 0);
        EXPECT_EQ(before.bits != after.bits, (c.changes & Bits) != 0);
    }
    DRUMLIN(hipStop)();
}

TEST(Drumlin, TellsHowMuchPrintThereIs) {
    // Returns the ink of both images in thousandths, grey or colour first. The width and length
    // matter for a fixed area, which then takes in the backing around the sheet.
    const auto ink = [](const char* paper, HipCropping cropping = HipAutomatic) {
        const sim::Picture raw = Draw(paper);
        Page page(raw);
        for (HipImage* image :
             {static_cast<HipImage*>(&page.record.levels), static_cast<HipImage*>(&page.record.bits)}) {
            image->cropping = cropping;
            image->width = raw.width;
            image->length = raw.rows;
        }
        page.record.levels.countsInk = page.record.bits.countsInk = HipInkDots;
        EXPECT_EQ(page.Run(), HipDone);
        return std::pair(page.record.levels.ink, page.record.bits.ink);
    };
    EXPECT_EQ(ink("blank"), std::pair(WORD{0}, WORD{0}));
    EXPECT_EQ(ink("blank", HipFixed),
              std::pair(WORD{0}, WORD{0}));  // what shows beside the sheet isn't on it
    EXPECT_GT(ink("written").first, 1);      // in pencil
    const HipJob job;
    ASSERT_EQ(DRUMLIN(hipStart)(&job), HipDone);
    HipCameraRecord camera;
    camera.edges = HipBlackEdges;
    // Paints half an inch black on each side. A blank sheet still has to count as 0, since these
    // edges aren't print.
    camera.edgeLeft = camera.edgeTop = camera.edgeRight = camera.edgeBottom = 600;
    ASSERT_EQ(DRUMLIN(hipCamera)(HipFront, &camera), HipDone);
    EXPECT_EQ(ink("blank"), std::pair(WORD{0}, WORD{0}));
    // Ends the job with its black edges before the letter is measured, so that they can't play a
    // part there.
    DRUMLIN(hipStop)();
    EXPECT_GT(ink("letter").first, 5);
    EXPECT_GT(ink("letter").second, 5);
}

TEST(Drumlin, RefusesWhatItCantDo) {
    const sim::Picture raw = Draw("cheque", ImageKind::Grey);
    // Starts each time from a new page with valid areas of 100 by 100 dots and spoils one thing.
    // The first check leaves it unspoilt, which shows that the refusals below come from the change
    // alone.
    const auto run = [&](const std::function<void(HipPage&)>& spoil) {
        Page page(raw);
        page.record.levels.cropping = page.record.bits.cropping = HipFixed;
        page.record.levels.width = page.record.bits.width = 100;
        page.record.levels.length = page.record.bits.length = 100;
        spoil(page.record);
        return page.Run();
    };
    EXPECT_EQ(run([](HipPage&) {}), HipDone);
    EXPECT_EQ(run([](HipPage& page) { page.revision = 3; }), HipBadArgument);
    EXPECT_EQ(run([](HipPage& page) { page.input.data = nullptr; }), HipInvalidArgument);
    // Half the bytes can't hold a row of the stated width.
    EXPECT_EQ(run([](HipPage& page) { page.input.rowBytes /= 2; }), HipInvalidArgument);
    // The cheque is scanned in grey, so there is no colour to give.
    EXPECT_EQ(run([](HipPage& page) { page.levels.format = HipColour; }), HipUnsupported);
    EXPECT_EQ(run([](HipPage& page) { page.levels.width = -5; }), HipInvalidWidth);
    EXPECT_EQ(run([](HipPage& page) { page.bits.length = 1 << 20; }), HipInvalidHeight);
    EXPECT_EQ(run([](HipPage& page) { page.levels.resolution = 60'000; }), HipInvalidArgument);
    EXPECT_EQ(run([](HipPage& page) { page.bits.left = INT32_MIN; }), HipInvalidArgument);
    EXPECT_EQ(DRUMLIN(hipRun)(nullptr), HipBadArgument);
    EXPECT_EQ(DRUMLIN(hipCamera)(4, nullptr), HipBadArgument);

    // Calls hipRun without asking for the size first. One byte can't be enough, so it has to
    // refuse and leave in size how many bytes are needed; a driver can then provide them and call
    // again.
    Page page(raw);
    page.record.levels.format = HipNothing;
    BYTE byte;
    page.record.bits.data = &byte;
    page.record.bits.size = 1;
    EXPECT_EQ(DRUMLIN(hipRun)(&page.record), HipBitsTooSmall);
    EXPECT_GT(page.record.bits.size, 1000u);
}

}  // namespace
