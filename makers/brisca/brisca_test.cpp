// The libraries as drivers call them, on drawn documents.
#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <vector>

#include "imaging/bits.h"
#include "imaging/quarter_turns.h"
#include "makers/brisca/ocr_module.h"
#include "makers/brisca/quorlip.h"
#include "makers/brisca/rdd20.h"
#include "makers/brisca/rmslant.h"
#include "makers/brisca/text_binarisation.h"
#include "platform/system/module.h"
#include "sim/testing/photograph.h"

namespace {

// Dots per inch for both the drawn pictures and the description of an Image, so the two agree
// unless a test overwrites one of them.
constexpr int resolution = 200;

// Owns the bytes of a picture together with the description that the libraries are given, whose
// bits point into those bytes. Rows are packed to whole bytes with no further padding: 1000 dots
// of one bit take 125 bytes.
struct Image {
    // Bits are per dot, so 24 becomes three samples of eight. The parameter hides the member of
    // the same name and has been moved from, hence this->data below.
    Image(int width, int lines, int bits, std::vector<BYTE> data = {}) : data(std::move(data)) {
        described.width = static_cast<DWORD>(width);
        described.lines = static_cast<DWORD>(lines);
        described.rowBytes = static_cast<DWORD>((width * bits + 7) / 8);
        described.bitsPerSample = static_cast<DWORD>(std::min(bits, 8));
        described.samplesPerPixel = bits == 24 ? 3 : 1;
        described.xResolution = described.yResolution = resolution;
        // Without data this makes a picture of zeros. It must come before the address is taken,
        // since growing the vector may move its bytes.
        this->data.resize(std::size_t{described.rowBytes} * described.lines);
        described.bits = this->data.data();
    }
    // Grey counts ink, as pages do behind the scan.
    explicit Image(const sim::Picture& picture)
        : Image(picture.width, picture.rows, picture.bitsPerPixel, picture.data) {
        // White paper, 255 as drawn, becomes 0. One-bit and colour pictures keep their values, so
        // tests that pass countsInk set it to 0 for colour.
        if (picture.bitsPerPixel == 8)
            for (BYTE& byte : data) byte = static_cast<BYTE>(~byte);
    }
    // A copy would describe the bytes of the other object and be left dangling once that one is
    // gone.
    Image(const Image&) = delete;

    // The row is not checked. Row(y + 1) also serves as the end of row y.
    BYTE* Row(int y) { return data.data() + static_cast<std::size_t>(y) * described.rowBytes; }

    std::vector<BYTE> data;
    BriscaImage described;
};

template <typename Function>
Function* Find(const char* library, const char* name) {
    // There is one list for each function type. Nothing in it is freed, so the pointers handed out
    // stay valid until the tests end.
    static std::vector<HMODULE> libraries;
    libraries.push_back(LoadLibrary(library));
    return FindExport<Function>(libraries.back(), name);
}
// One spelling gives both the type from the header and the name of the export, so the two cannot
// drift apart.
#define QUORLIP(function) Find<decltype(function)>("quorlip.dll", #function)

// Draws the front of the first sheet in a stack, which therefore must not be empty. The view
// begins `around` before the sheet and is twice that larger, so the sheet sits in the middle of
// its backing.
sim::Picture Draw(const char* paper, sim::ImageKind kind, std::uint8_t backing = 255, int around = 0) {
    const sim::Sheet sheet = sim::ReadStack(paper).front();
    return *sim::TakePicture(sheet, sim::SheetSide::Front,
                             {.xResolution = resolution,
                              .yResolution = resolution,
                              .left = -around,
                              .top = -around,
                              .width = sheet.width + 2 * around,
                              .length = sheet.length + 2 * around,
                              .kind = kind,
                              .backing = backing});
}

// The expected value comes from sorting the five samples, independently of how the library finds
// it. The fixed seed makes a failure repeatable.
TEST(Quorlip, EachDotBecomesTheMiddleOneOfItselfAndItsFourNeighbours) {
    std::mt19937 random(1);
    constexpr int rowBytes = 600, lines = 500;  // enough for several bands
    for (const int step : {1, 3}) {
        // Rows stay 600 bytes long: 600 dots of grey, or 200 of colour whose neighbours of the
        // same colour are three bytes apart.
        Image image(rowBytes / step, lines, step * 8);
        std::ranges::generate(image.data, [&] { return static_cast<BYTE>(random()); });
        const std::vector<BYTE> before = image.data;
        // The result goes over the source, which is why the comparison needs the copy made before.
        // It also shows whether one band reads rows that another has already changed.
        QUORLIP(MedianFunc)(&image.described, image.described.bits, nullptr);
        ASSERT_EQ(QUORLIP(IpGetLastError)(), BriscaFine);
        int wrong = 0;
        for (int y = 1; y < lines - 1; ++y) {
            for (int x = step; x < rowBytes - step; ++x) {
                std::array<BYTE, 5> five;
                std::ranges::transform(
                    std::array{0, -step, step, -rowBytes, rowBytes}, five.begin(),
                    [&](int offset) { return before[static_cast<std::size_t>(y * rowBytes + x + offset)]; });
                std::ranges::sort(five);
                wrong += image.Row(y)[x] != five[2];
            }
        }
        EXPECT_EQ(wrong, 0) << step;
        // Just the top row is compared here, which has no neighbours above it.
        EXPECT_TRUE(
            std::equal(before.begin(), before.begin() + rowBytes, image.data.begin()));  // the rim stays
    }
}

TEST(Quorlip, BrightnessAndContrastChangeInkAndLightAlike) {
    ToneTable light, ink;
    // Contrast 4 is neutral, so brightness 40 takes 100 to 140, and -200 stops at 0 instead of
    // wrapping. Contrast 7 pushes 100 away from the middle to 72; contrast 1 draws it closer, to
    // 114.
    for (const auto& [brightness, contrast, of100] :
         {std::tuple{0, 4, 100}, {40, 4, 140}, {-200, 4, 0}, {0, 7, 72}, {0, 1, 114}}) {
        QUORLIP(GetGammaData)(light.data(), 256, 8, 8, static_cast<WORD>(brightness), contrast);
        // The cast cuts -200 down to 65336, so its sign fills no bits above the lower sixteen
        // before countsInk is joined on.
        QUORLIP(GetGammaData)(ink.data(), 256, 8, 8, static_cast<WORD>(brightness) | countsInk, contrast);
        EXPECT_EQ(light[100], of100) << brightness << ' ' << contrast;
        // Both tables must describe the same change seen from opposite ends: with brightness 40,
        // light 100 becomes 140, so ink 155 must become 115.
        for (std::size_t level = 0; level < 256; ++level) ASSERT_EQ(ink[level], 255 - light[255 - level]);
    }
}

TEST(Quorlip, ExposureFollowsThePaper) {
    // Builds a page of just two levels, 50 dots of print and 1000 of paper, and returns the
    // brightness proposed for it. Here 128 means no change.
    const auto brightnessFor = [](int print, int paper) {
        std::array<DWORD, 256> histogram{};
        histogram[static_cast<std::size_t>(print)] = 50;
        histogram[static_cast<std::size_t>(paper)] = 1000;
        const ExposureBlock block{.histogram = histogram.data()};
        return QUORLIP(Hist2Brightness)(&block);
    };
    EXPECT_GT(brightnessFor(20, 110), 150);   // dark paper
    EXPECT_LT(brightnessFor(150, 250), 106);  // faint print
    EXPECT_EQ(brightnessFor(240, 250), 128);  // nothing on it
}

TEST(Quorlip, CrookedPagesAreFoundAndMadeUpright) {
    for (const sim::ImageKind kind : {sim::ImageKind::Grey, sim::ImageKind::Colour}) {
        // The black backing is what sets the page apart from its surroundings. In the grey Image
        // it turns into 255, and the paper is close to 0.
        Image image(Draw("skewed", kind, 0, 600));
        PageBlock page;
        ASSERT_TRUE(QUORLIP(DetectWidth)(&image.described, &page));
        const sim::Sheet sheet = sim::ReadStack("skewed").front();
        // Six dots are 0.03 inches at this resolution, which leaves room for a blurred or slanting
        // edge.
        EXPECT_NEAR(page.pageWidth, sheet.width * resolution / sim::unitsPerInch, 6);
        EXPECT_NEAR(page.pageLines, sheet.length * resolution / sim::unitsPerInch, 6);
        // The upright box around a tilted page is wider than the page itself.
        EXPECT_GT(page.width, page.pageWidth);

        const int bits = kind == sim::ImageKind::Grey ? 8 : 24;
        // The target is as large as the page that was found, not as the picture, so DetectWidth
        // has to succeed first.
        Image upright(page.pageWidth, page.pageLines, bits);
        ASSERT_EQ(Find<decltype(rm_slant)>("rmslant.dll", "rm_slant")(&image.described, &page,
                                                                      upright.described.bits),
                  BriscaFine);
        const BYTE white = bits == 8 ? 0 : 255;
        constexpr int rim = 4;
        // Rows this close to the upper and lower edge would run into the backing if some tilt were
        // left, so nearly the whole row has to be paper.
        for (const int y : {rim, static_cast<int>(page.pageLines) - rim})
            EXPECT_GT(std::count(upright.Row(y), upright.Row(y + 1), white),
                      upright.described.rowBytes * 98 / 100);
    }
}

// How much of the text that is there on white paper is still there, and how much else is black.
struct Legibility {
    // Both are shares of the black that is wanted, so dirt can be greater than 1.
    double text, dirt;
};
// Counts bits a byte at a time, so both pictures need the same size and packing, and the wanted
// one at least one black dot to divide by. If 11110000 is wanted and 00111000 came out, two of
// four dots are found and one is dirt: text 0.5, dirt 0.25.
Legibility Compare(const sim::Picture& wanted, const std::vector<BYTE>& result) {
    int text = 0, found = 0, dirt = 0;
    for (std::size_t i = 0; i < result.size(); ++i) {
        text += std::popcount(wanted.data[i]);
        // The operands of & are widened to int, which popcount does not take, so the type is
        // named.
        found += std::popcount<BYTE>(wanted.data[i] & result[i]);
        dirt += std::popcount<BYTE>(static_cast<BYTE>(~wanted.data[i]) & result[i]);
    }
    return {static_cast<double>(found) / text, static_cast<double>(dirt) / text};
}

TEST(BlackAndWhite, TextStaysLegibleInAShadowAndOnAPattern) {
    for (const char* paper : {"letter", "cheque"}) {
        SCOPED_TRACE(paper);
        const sim::Picture wanted = Draw(paper, sim::ImageKind::Lineart);
        // As large as the drawn one-bit page, so the two can be compared byte by byte. Each way of
        // binarising writes into this same buffer and is judged before the next one runs.
        std::vector<BYTE> result(wanted.data.size());
        Image page(Draw(paper, sim::ImageKind::Grey));
        const BriscaImage& image = page.described;
        const auto binarise = [&](DWORD mode) {
            const BinaliseBlock block{.mode = mode, .sliceLevel = 127};
            QUORLIP(BinalizeRectEx)(&image, result.data(), &block);
        };
        // Making one side a std::string compares the letters and not the addresses.
        if (paper == std::string("letter")) {  // cheques have a pattern of their own
            for (DWORD y = 0; y < image.lines; ++y) {
                BYTE* row = page.Row(static_cast<int>(y));
                // Lays a shadow that deepens to the right. Full print of 255 becomes 102 at the
                // left edge, while bare paper reaches 149 at the right, so no single level parts
                // print from paper. The largest sum is 251 and still fits a byte.
                for (DWORD x = 0; x < image.width; ++x)
                    row[x] = static_cast<BYTE>(row[x] * 2 / 5 + x * 150 / image.width);
            }
            binarise(BinaliseBlock::BySliceLevel);
            // More than 1 means that there is more wrong black than there is text.
            EXPECT_GT(Compare(wanted, result).dirt, 1);  // so there is something to do
        }

        // The handle from StartGLMKJOB32 is passed to the binarising call and then given back to
        // EndGLMKJOB32.
        auto* startJob = Find<decltype(StartGLMKJOB32)>("glmlib32.dll", "StartGLMKJOB32");
        auto* onPattern = Find<decltype(GLMKBinarize32)>("glmlib32.dll", "GLMKBinarize32");
        auto* endJob = Find<decltype(EndGLMKJOB32)>("glmlib32.dll", "EndGLMKJOB32");
        const std::pair<const char*, std::function<void()>> ways[] = {
            {"surroundings", [&] { binarise(BinaliseBlock::BySurroundings); }},
            {"text",
             [&] {
                 Find<decltype(Table_Bina_Ex)>("TableOut_Ex.dll", "Table_Bina_Ex")(&image, result.data(),
                                                                                   128);
             }},
            {"pattern",
             [&] {
                 const HANDLE job = startJob();
                 onPattern(job, &image, result.data());
                 endJob(job);
             }},
        };
        for (const auto& [name, make] : ways) {
            make();
            const Legibility legibility = Compare(wanted, result);
            // A quarter of the wanted dots may be missing, and the extra black may come to half
            // the text.
            EXPECT_GT(legibility.text, 0.75) << name;
            EXPECT_LT(legibility.dirt, 0.5) << name;  // strokes become a little wider
        }
    }
}

TEST(BlackAndWhite, FiltersTakeDirtAndKeepPrint) {
    Image page(1000, 800, 1);
    // Fills a rectangle whose right and bottom are not part of it. The page starts out white, as
    // its bytes are zero.
    const auto fill = [&](int left, int top, int right, int bottom) {
        for (int y = top; y < bottom; ++y) FillPixels(page.Row(y), left, right, true);
    };
    const auto isBlack = [&](int x, int y) { return IsBlack(page.Row(y), x); };
    fill(500, 100, 502, 102);  // dust
    fill(300, 300, 700, 301);  // a thin line
    fill(300, 300, 301, 600);
    fill(400, 400, 440, 440);          // a letter
    // Two dots by two, just like the dust above, but four dots away from the letter: nearness to
    // print is what has to save it.
    fill(444, 438, 446, 440);          // a full stop
    for (int y = -22; y <= 22; ++y) {  // a hole, and a disc that is printed in the middle of the page
        // Half the width of the disc in this row: 22 in the middle, which makes 45 dots across,
        // and 4 in the outermost rows. The two discs are alike, and only the one near the left
        // edge is to vanish.
        const int half = static_cast<int>(std::sqrt(22.5 * 22.5 - y * y));
        fill(80 - half, 400 + y, 80 + half + 1, 401 + y);
        fill(600 - half, 500 + y, 600 + half + 1, 501 + y);
    }
    const BinFilterBlock all{
        .filters = BinFilterBlock::Specks | BinFilterBlock::Holes | BinFilterBlock::ThinLines,
        .largestSpeck = 2};
    QUORLIP(BinFilter)(&page.described, page.described.bits, &all);
    EXPECT_FALSE(isBlack(500, 100));
    // The line in row 300 has grown by one row downwards and no further; the upright one below
    // grows to the right in the same way.
    EXPECT_TRUE(isBlack(500, 301) && !isBlack(500, 302));
    EXPECT_TRUE(isBlack(301, 500) && !isBlack(302, 500));
    // Something 40 dots thick is no thin line and keeps its outline.
    EXPECT_TRUE(isBlack(439, 439) && !isBlack(441, 420));
    EXPECT_TRUE(isBlack(445, 439));
    int hole = 0;
    // The window reaches past the hole on all sides, so a rim left over would be counted too.
    for (int y = 370; y < 430; ++y)
        for (int x = 50; x < 110; ++x) hole += isBlack(x, y);
    EXPECT_EQ(hole, 0);
    EXPECT_TRUE(isBlack(600, 500));
}

TEST(BlackAndWhite, PagesWithoutPrintAreBlank) {
    for (const sim::ImageKind kind :
         {sim::ImageKind::Lineart, sim::ImageKind::Grey, sim::ImageKind::Colour}) {
        // In black and white the pencil is expected to drop out, so the written page counts as
        // blank there, but not in grey or colour.
        const int isPencilLost = kind == sim::ImageKind::Lineart;
        for (const auto& [paper, isBlank] :
             {std::pair{"blank", 1}, {"letter", 0}, {"written", isPencilLost}, {"cheque", 0}}) {
            Image page(Draw(paper, kind));
            const BlankPageBlock block{.countsInk = kind != sim::ImageKind::Colour};
            EXPECT_EQ(QUORLIP(IsBlankPageEx2)(&page.described, &block), isBlank)
                << paper << static_cast<int>(kind);
        }
    }
}

TEST(BlackAndWhite, ALineOfTextIsPrintAndAStreakOfDustIsNone) {
    constexpr int lineHeight = 30;
    const BlankPageBlock block;
    Image page(Draw("letter", sim::ImageKind::Lineart));
    const int rowBytes = static_cast<int>(page.described.rowBytes);
    // Looks for print from row 1000 on, so the line is taken from the body of the letter. The page
    // must have some print below that row.
    auto line = std::find_if(page.data.begin() + 1000 * rowBytes, page.data.end(),
                             [](BYTE dots) { return dots != 0; });
    // Steps back from the first byte with print to the start of its row, so that whole rows are
    // kept or wiped. What remains is 30 rows.
    line -= (line - page.data.begin()) % rowBytes;
    std::fill(page.data.begin(), line, BYTE{0});
    std::fill(line + lineHeight * rowBytes, page.data.end(), BYTE{0});
    EXPECT_FALSE(QUORLIP(IsBlankPageEx2)(&page.described, &block));

    const int lines = static_cast<int>(page.described.lines);
    // Nine starting columns from 900 to 932, so the verdict does not hang on one position. The
    // streak is three dots wide and moves right by one dot every 160 rows.
    for (int streak = 900; streak < 933; streak += 4) {  // it lies a little askew
        std::ranges::fill(page.data, BYTE{0});
        for (int y = 0; y < lines; ++y) FillPixels(page.Row(y), streak + y / 160, streak + y / 160 + 3, true);
        EXPECT_TRUE(QUORLIP(IsBlankPageEx2)(&page.described, &block)) << streak;
    }
    std::ranges::fill(page.data, BYTE{0});  // the sums of a long bill, beside the part that counts
    // The margin outside the inner area on one side: with an innerArea of 90, a width of 1700
    // would give 85. The strokes run on for up to 90 dots beyond it, so a little of the bill does
    // lie in the part that counts.
    const int left = static_cast<int>(page.described.width * (100 - block.innerArea) / 200);
    for (int y = 0; y < lines; ++y)
        for (int x = 0; x < left + 90 && y % 33 < 14; x += 8) FillPixels(page.Row(y), x, x + 3, true);
    EXPECT_FALSE(QUORLIP(IsBlankPageEx2)(&page.described, &block));
}

// On the white backing of a feeder.
TEST(BlackAndWhite, SmallColouredSheetsWithoutPrintAreBlank) {
    const BlankPageBlock block{.countsInk = 0};
    for (const int bits : {8, 24}) {
        for (const int paper : {185, 170, 150, 135}) {
            Image page(1700, 2200, bits);
            std::ranges::fill(page.data, BYTE{254});
            // A sheet of 1160 by 800 dots, much smaller than the picture. Its edge against the
            // backing and its darker tone must not pass for print.
            for (int y = 300; y < 1100; ++y)
                std::fill_n(page.Row(y) + 200 * bits / 8, 1160 * bits / 8, static_cast<BYTE>(paper));
            EXPECT_TRUE(QUORLIP(IsBlankPageEx2)(&page.described, &block)) << paper << ", " << bits << " bits";
            // Adds a single row of dark strokes, 4 dots wide and 12 apart, to the very same page;
            // that alone has to change the answer.
            for (int y = 600; y < 620; ++y)
                for (int x = 400; x < 900; x += 12)
                    std::fill_n(page.Row(y) + x * bits / 8, 4 * bits / 8, BYTE{30});
            EXPECT_FALSE(QUORLIP(IsBlankPageEx2)(&page.described, &block))
                << paper << ", " << bits << " bits";
        }
    }
}

TEST(BlackAndWhite, PalePhotographsAreNotBlank) {
    const BlankPageBlock block{.countsInk = 0};
    Image page(1700, 2200, 8);
    std::ranges::fill(page.data, BYTE{254});
    for (int y = 300; y < 1100; ++y)
        for (int x = 200; x < 1400; ++x) page.Row(y)[x] = static_cast<BYTE>(140 + (x + y) / 28);
    EXPECT_FALSE(QUORLIP(IsBlankPageEx2)(&page.described, &block));
}

TEST(TextDirection, IsSeenForEachQuarterTurn) {
    for (const sim::ImageKind kind :
         {sim::ImageKind::Lineart, sim::ImageKind::Grey, sim::ImageKind::Colour}) {
        Image page(Draw("cheque", kind));
        const PixelRows rows = page.described.Rows();
        for (const auto& [turn, direction] : {std::pair{QuarterTurn::None, UprightText},
                                              {QuarterTurn::Left, TextTurnedLeft},
                                              {QuarterTurn::Half, TextUpsideDown},
                                              {QuarterTurn::Right, TextTurnedRight}}) {
            // A quarter turn to either side makes the rows as long as the picture was high, so the
            // sides of the target are swapped.
            Image turned(SwapsSides(turn) ? rows.lines : rows.width,
                         SwapsSides(turn) ? rows.width : rows.lines, rows.bits);
            TurnByQuarters(rows, turn, turned.described.bits, turned.described.rowBytes);
            EXPECT_EQ(Find<decltype(OcrRecognizeDirection)>("rdd20.dll",
                                                            "OcrRecognizeDirection")(&turned.described),
                      direction)
                << static_cast<int>(kind);
        }
    }
    // An empty page, a page of a single line, and a resolution too large for a signed 32-bit
    // number: each has to end in UnknownDirection.
    const std::pair<int, DWORD> blank[] = {{300, 600}, {1, 600}, {300, 0xF0000000}};
    for (const auto& [lines, resolution] : blank) {
        Image empty(300, lines, 8);
        empty.described.xResolution = resolution;
        EXPECT_EQ(
            Find<decltype(OcrRecognizeDirection)>("rdd20.dll", "OcrRecognizeDirection")(&empty.described),
            UnknownDirection);
    }
}

TEST(PrintedText, IsReadInAllCellsOfATable) {
    constexpr int columns = 9, rows = 40, width = 240, height = 44, left = 1110, top = 580;
    // The table is 2160 by 1760 dots and starts out without ink, so the copies of 180 dots leave
    // 60 white ones between the columns.
    Image letter(Draw("letter", sim::ImageKind::Grey)), table(columns * width, rows * height, 8);
    for (int y = 0; y < rows * height; ++y)
        for (int column = 0; column < columns; ++column)  // the letter's date
            std::copy_n(letter.Row(top + y % height) + left, 180, table.Row(y) + column * width);
    table.described.xResolution = 600;  // so small a sheet is usually read sooner
    const OcrPlace place{.width = columns * width, .lines = rows * height};
    EXPECT_TRUE(Find<decltype(SetOcrFunc)>("OCRmodule.dll", "SetOcrFunc")(&table.described, &place));
    // The length has to be asked for first, as GetOcrResult writes into memory that the caller
    // provides.
    std::string text(Find<decltype(GetOcrInfo)>("OCRmodule.dll", "GetOcrInfo")(), '\0');
    Find<decltype(GetOcrResult)>("OCRmodule.dll", "GetOcrResult")(text.data());
    // One M is expected from each of the 360 cells, so the count tells how many were read; five
    // may go wrong.
    EXPECT_NEAR(std::ranges::count(text, 'M'), columns * rows, 5) << text;
}

TEST(Libraries, RefuseWhatIsNoPicture) {
    Image image(100, 100, 8);
    // Left at its defaults, the block names no tables to apply.
    const GammaBlock noTables;
    QUORLIP(GammaFuncEx)(&image.described, image.described.bits, &noTables);
    EXPECT_EQ(QUORLIP(IpGetLastError)(), BriscaWrongParameter);
    // One byte too few for 100 dots of eight bits.
    image.described.rowBytes = 99;
    QUORLIP(MedianFunc)(&image.described, image.described.bits, nullptr);
    EXPECT_EQ(QUORLIP(IpGetLastError)(), BriscaWrongParameter);
}

}  // namespace
