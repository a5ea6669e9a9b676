/*
 * Changes one scanned page step by step, mostly through the maker's libraries: tones, dust,
 * cutting out, blank check, black and white, cleaning, turning and reading text. The steps share a
 * PageInWork, which carries the image, the tones, the place of the sheet in the image and the
 * loaded libraries. Its PageWork says which steps apply, and a step that isn't wanted returns at
 * once. Depth sets the order: tones, dust and cutting need 8 or 24 bits, cleaning needs 1, so
 * making black and white belongs between them. Text is placed by the sheet's corner, so it is read
 * after cutting and turning. JoinSides stands apart and puts two finished sides on one image.
 */
#include <algorithm>
#include <array>
#include <cstdio>
#include <numeric>
#include <type_traits>

#include "drivers/brisca/maker_files.h"
#include "drivers/brisca/page_cut.h"
#include "drivers/brisca/plover/imaging/page_work.h"
#include "drivers/brisca/trace.h"
#include "imaging/bits.h"
#include "imaging/quarter_turns.h"
#include "imaging/sheet/light_writing.h"
#include "kit/settings/values.h"
#include "makers/brisca/rdd20.h"
#include "makers/brisca/text_binarisation.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

using brisca::CheckResult, brisca::CutOut, brisca::Log, brisca::PageCut;

namespace {

// Calls a function of quorlip and throws what went wrong there.
template <typename Function, typename... Values>
auto Ask(const PageInWork& page, const char* name, Values... values) {
    // The name and the function type are given separately and nothing compares them, so a caller
    // must take both from the same declaration.
    auto* function = page.libraries.quorlip.Find<Function>(name);
    if (!function) throw error::MakerFunctionMissing;  // the panel asks for more than the scan began with
    if constexpr (std::is_void_v<std::invoke_result_t<Function*, Values...>>) {
        function(values...);
        page.libraries.CheckQuorlip();
    } else {
        // The answer is held back until the library's error has been checked, so that after a
        // failure no caller works with it.
        const auto answer = function(values...);
        page.libraries.CheckQuorlip();
        return answer;
    }
}

// Colour pages hold light, where 255 is white; pages of 8 bits and 1 bit hold ink, where 0 is
// white.
std::uint8_t WhiteOf(const PageImage& image) {
    return image.bits == 24 ? 255 : 0;
}

}  // namespace

// Describes the image of this moment. Steps that replace the image make an older description
// useless, so each one asks anew.
BriscaImage PageInWork::Describe() const {
    return brisca::Describe(image, work.dotsPerInch);
}

// ---- Tones

namespace {

// At these values AdjustTones has nothing to change and leaves the dots alone.
constexpr int normalBrightness = 128, normalContrast = 4;

// Gives 0 for white and 255 for black at both depths. In colour the middle channel counts twice:
// 255, 255, 255 makes 255 - 1020 / 4 = 0.
int InkOf(const std::uint8_t* dot, int bits) {
    return bits == 8 ? *dot : 255 - (dot[0] + 2 * dot[1] + dot[2]) / 4;
}

// How often there is each level of ink in the middle of the page; a part of its dots is enough.
std::array<DWORD, 256> CountInk(const PageInWork& page) {
    // Every third dot of every third line, about a ninth of them.
    constexpr int step = 3;
    const int innerPercent = page.work.exposedPercent;
    const PageImage& image = page.image;
    // Half of what is left out goes to each edge: with 60 percent of 1000 dots, 1000 * 40 / 200 =
    // 200 are skipped at the left and at the right, and 600 remain.
    const int left = image.width * (100 - innerPercent) / 200, top = image.lines * (100 - innerPercent) / 200;
    std::array<DWORD, 256> histogram{};
    for (int y = top; y < image.lines - top; y += step) {
        const std::uint8_t* row = image.Row(y);
        for (int x = left; x < image.width - left; x += step) {
            const std::uint8_t* dot = row + x * image.bits / 8;
            ++histogram[static_cast<std::size_t>(InkOf(dot, image.bits))];
        }
    }
    return histogram;
}

// That parts print from paper.
int FindBrightness(const PageInWork& page) {
    const std::array<DWORD, 256> ink = CountInk(page);
    // The histogram counts ink, not light, and the block has to say so. Faint is the distance from
    // normal exposure: 0 at 128, -22 at 150.
    const ExposureBlock block{.histogram = ink.data(),
                              .polarity = ExposureBlock::Ink,
                              .faint = normalBrightness - page.tones.exposure};
    return Ask<decltype(Hist2Brightness)>(page, "Hist2Brightness", &block);
}

// Writing that is lighter than the ground, halfway to white at least.
bool HasLightWriting(const PageInWork& page, int ground) {
    const PageImage& image = page.image;
    // Becomes a picture of the ground: a dot is set if it has more than half of the ground's ink,
    // so lighter writing shows as gaps. With a ground of 40, ink of 21 is set and 20 is not.
    PageImage dark(image.width, image.lines, 1);
    std::vector<BYTE> isDark(static_cast<std::size_t>(image.width));
    for (int y = 0; y < image.lines; ++y) {
        const std::uint8_t* dot = image.Row(y);
        for (BYTE& one : isDark) {
            one = 2 * InkOf(dot, image.bits) > ground;
            dot += image.bits / 8;
        }
        PackPixels(isDark.data(), image.width, dark.Row(y));
    }
    return !FindLightLines(dark.Rows(), page.work.dotsPerInch).empty();
}

// ... in tones: that makes paper white, and dark paper lighter. Half of a page's dots have nearly one tone then; photographs
// stay as they are, and so do what is nearly black and what has light writing.
int FindBrightnessOfTones(const PageInWork& page) {
    constexpr int nearly = 16, most = 64;
    const std::array<DWORD, 256> ink = CountInk(page);
    const DWORD dots = std::accumulate(ink.begin(), ink.end(), DWORD{0});
    // The level of ink at which that many quarters of the dots are reached, counted from white; 2
    // gives the median. Dividing before multiplying keeps the goal within the number of dots, so
    // the loop ends before level 256. With no dots it gives 0.
    const auto levelAt = [&](DWORD quarter) {
        int level = 0;
        for (DWORD lighter = ink[0]; lighter < dots / 4 * quarter; lighter += ink.at(++level)) {
        }
        return level;
    };
    // Paper is lightened by its own ink, but by 64 at most, and less again as it nears black: 10
    // gives 10, 100 gives 64, 150 gives 192 - 150 = 42, and from 192 on it is 0.
    const int paper = levelAt(2), lighter = std::min({paper, most, std::max(3 * most - paper, 0)});
    // The middle half of the dots must lie within 16 levels. The search for light writing goes
    // through the whole page, so it comes last and is left out for paper lighter than 16.
    const bool isPaper =
        levelAt(3) - levelAt(1) < nearly && (paper < nearly || !HasLightWriting(page, paper));
    // The exposure setting is the starting point, and the sum stays in range: 200 + 64 becomes
    // 255.
    return std::clamp(page.tones.exposure + (isPaper ? lighter : 0), 1, 255);
}

// The same table twice, as numbers in text and as bytes. The names are fixed, so each call
// overwrites the last one's files; a file that can't be opened is left out.
void WriteTones(const ToneTable& tones) {
    const std::string file = TempFolder() + "\\GammaData";
    if (const Stream text = OpenStream(file + ".txt", "w"))
        for (const int level : tones) std::fprintf(text.get(), "%d\n", level);
    if (const Stream bytes = OpenStream(file + ".dat", "wb"))
        std::fwrite(tones.data(), 1, tones.size(), bytes.get());
}

}  // namespace

// Where black and white is made, brightness decides there what is black, unless that goes by the pattern alone.
void AdjustTones(PageInWork& page) {
    if (page.image.bits < 8) return;
    const PageWork& work = page.work;
    // True if the brightness is applied to the tones here; with the other kinds of black and white
    // the tones change for contrast alone.
    const bool countsHere =
        work.blackAndWhite == PageWork::No || work.blackAndWhite == PageWork::TextOnPattern;
    // Found before the return below, since MakeBlackAndWhite uses this value even if the tones
    // stay as they are.
    if (page.tones.brightness == PageWork::automatic)
        page.tones.brightness = countsHere ? FindBrightnessOfTones(page) : FindBrightness(page);
    int lighter = countsHere ? page.tones.brightness - normalBrightness : 0;
    if (work.blackAndWhite == PageWork::TextOnPattern) lighter = std::max(lighter, 0);  // darker: below
    if (work.keepsTones || (lighter == 0 && page.tones.contrast == normalContrast)) return;

    const BriscaImage image = page.Describe();
    // The low word carries the change with its sign, -10 as 0xFFF6; the cast keeps the sign from
    // filling the upper bits, where the flag for ink goes.
    const DWORD change = static_cast<WORD>(lighter) | (image.CountsInk() ? countsInk : 0);
    ToneTable tones;
    Ask<decltype(GetGammaData)>(page, "GetGammaData", tones.data(), 256, 8, 8, change, page.tones.contrast);
    if (work.writesTones) WriteTones(tones);
    // One table for all three channels, so that colours shift evenly.
    const GammaBlock block{.tables = {&tones, &tones, &tones}};
    Ask<decltype(GammaFuncEx)>(page, "GammaFuncEx", &image, image.bits, &block);
}

void RemoveDust(PageInWork& page) {
    // A page that is already black and white is left to CleanPage.
    if (!page.work.removesDust || page.image.bits < 8) return;
    const BriscaImage image = page.Describe();
    const MedianBlock block;
    Ask<decltype(MedianFunc)>(page, "MedianFunc", &image, image.bits, &block);
}

// ---- The page on its roller

void CutOutPage(PageInWork& page) {
    const PageWork& work = page.work;
    if ((!work.cuts && !work.straightens) || page.image.bits < 8) return;
    // Where the page's corner is expected, to the right of and below the image's edge by the width
    // of the roller that shows.
    const int roller = Dots(rollerMillimetres, work.dotsPerInch);
    const PageCut cut{.toItsSize = work.cuts,
                      .straightens = work.straightens,
                      .margin = work.margin,
                      .part = {work.left, work.top, work.width, work.lines},
                      .usualLeft = roller,
                      .usualTop = roller,
                      .dotsPerInch = work.dotsPerInch};
    auto [image, left, top] =
        CutOut(std::move(page.image), cut, page.libraries.quorlip, page.libraries.slant);
    // The old image was moved into CutOut, so the page has none until this line.
    page.image = std::move(image);
    page.sheet.left = left;
    page.sheet.top = top;
    // After a cut, the sheet is the image less an equal border on both sides: 1000 dots wide with
    // left at 20 makes 960. When the page is only straightened, the sheet keeps its size and just
    // its corner moves.
    if (work.cuts) {
        page.sheet.width = page.image.width - 2 * left;
        page.sheet.lines = page.image.lines - 2 * top;
    }
    // CutOut gets the library itself and doesn't go through Ask, so the error is checked here.
    page.libraries.CheckQuorlip();
}

void FindBlank(PageInWork& page) {
    // Negative means that blank pages are not looked for; 0 is a real limit.
    if (page.work.mostPrint < 0) return;
    const BriscaImage image = page.Describe();
    // The border is taken off both ends: 10 leaves (50 - 10) * 2 = 80. PageWork caps it at 49, so
    // at least 2 remains.
    const BlankPageBlock block{.most = static_cast<DWORD>(page.work.mostPrint),
                               .countsInk = image.CountsInk(),
                               .innerArea = static_cast<DWORD>(50 - page.work.blankBorder) * 2};
    const brisca::LogStep step("BlankSkipFunction");
    page.isBlank = Ask<decltype(IsBlankPageEx2)>(page, "IsBlankPageEx2", &image, &block);
    Log(page.isBlank ? "WhitePaperSkip return blank page" : "WhitePaperSkip return not blank page");
}

// ---- Black and white

void MakeBlackAndWhite(PageInWork& page) {
    const PageWork& work = page.work;
    // From here on the page has 1 bit, and its dots still count ink. Pages of 24 bits pass
    // unchanged.
    if (work.blackAndWhite == PageWork::No || page.image.bits != 8) return;
    const BriscaImage image = page.Describe();
    // The libraries write into a second image, which replaces the page's at the end; if one of
    // them fails, the page still has its tones.
    PageImage result(page.image.width, page.image.lines, 1);
    const OptionalLibrary& text = page.libraries.text;
    switch (work.blackAndWhite) {
        case PageWork::Text: {
            const DWORD end = text.Find<decltype(Table_Bina_Ex)>("Table_Bina_Ex")(&image, result.Row(0),
                                                                                  page.tones.textBrightness);
            Log("CTableOutEx return %d", {end});
            CheckResult(end);
            break;
        }
        case PageWork::TextOnPattern: {
            GlintmarkValues values{
                .dropOut = work.dropOut, .colourEmphasis = work.colourEmphasis, .isFront = work.isFront};
            // Here the brightness below normal takes effect that AdjustTones left out: 64 gives
            // (128 + 64) / 256 = 0.75 of the margin. From 128 up the factor stays 1, as the tones
            // were made lighter already.
            values.margin *=
                std::min((normalBrightness + page.tones.brightness) / (2.0 * normalBrightness), 1.0);
            const HANDLE job = text.Find<decltype(StartGLMKJOB32)>("StartGLMKJOB32")();
            text.Find<decltype(SetGLMKParameter32)>("SetGLMKParameter32")(job, &values);
            const DWORD end =
                text.Find<decltype(GLMKBinarize32)>("GLMKBinarize32")(job, &image, result.Row(0));
            // The job is ended before the result is checked, as CheckResult may throw and would
            // leave it open.
            text.Find<decltype(EndGLMKJOB32)>("EndGLMKJOB32")(job);
            CheckResult(end);
            break;
        }
        default: {
            BinaliseBlock block;
            if (work.blackAndWhite == PageWork::BySurroundings) {
                block.mode = BinaliseBlock::BySurroundings;
                block.variant = 1;
                block.brightness = static_cast<DWORD>(page.tones.textBrightness);
            } else {
                // The image counts ink while brightness counts light, hence the reversal: 128 is
                // passed as 127.
                block.sliceLevel = static_cast<DWORD>(Ask<decltype(BrightnessToSlicelevel)>(
                    page, "BrightnessToSlicelevel", 255 - page.tones.brightness));
            }
            Ask<decltype(BinalizeRectEx)>(page, "BinalizeRectEx", &image, result.Row(0), &block);
        }
    }
    page.image = std::move(result);
}

void CleanPage(PageInWork& page) {
    if (!page.work.cleaning || page.image.bits != 1) return;
    const BriscaImage image = page.Describe();
    // Specks are measured in dots, so the limit grows with the resolution: 3 at 300 dpi, 2 at 200,
    // and never less than 1.
    const auto largest =
        static_cast<DWORD>(std::max(page.work.dotsPerInch / 100, 1));  // a quarter of a millimetre
    const BinFilterBlock block{.filters = page.work.cleaning, .largestSpeck = largest};
    Ask<decltype(BinFilter)>(page, "BinFilter", &image, image.bits, &block);
}

// ---- Turned pages

namespace {

// Takes the image by value, so that without a turn it is handed on uncopied. A quarter turn
// exchanges width and lines, and rows get a new length in bytes.
PageImage Turned(PageImage image, QuarterTurn turn) {
    if (turn == QuarterTurn::None) return image;
    const bool swaps = SwapsSides(turn);
    PageImage turned(swaps ? image.lines : image.width, swaps ? image.width : image.lines, image.bits);
    TurnByQuarters(image.Rows(), turn, turned.Row(0), turned.rowBytes);
    return turned;
}

// The turn that undoes the text's own: text turned left needs a turn to the right. Unknown
// directions and errors give no turn.
QuarterTurn TurnFor(int direction) {
    switch (direction) {
        case TextTurnedLeft: return QuarterTurn::Right;
        case TextUpsideDown: return QuarterTurn::Half;
        case TextTurnedRight: return QuarterTurn::Left;
        default: return QuarterTurn::None;
    }
}

}  // namespace

void TurnPage(PageInWork& page) {
    if (!page.work.recognisesDirection) return;
    const BriscaImage image = page.Describe();
    page.direction =
        page.libraries.direction.Find<decltype(OcrRecognizeDirection)>("OcrRecognizeDirection")(&image);
    // A failed recognition is logged and doesn't stop the scan; the page then stays as it was fed.
    if (page.direction <= 0) Log("CRecognizeDirection: rdd_err = %d", {page.direction});
    const QuarterTurn turn = TurnFor(page.direction);
    const auto [left, top, width, lines] = page.sheet;
    // The sheet's distances from the far edges, taken before the image is turned. In an image of
    // 1000 by 1400 with the sheet {10, 20, 900, 1300} they are 90 and 80, and a turn to the right
    // makes the sheet {80, 10, 1300, 900}: the old bottom edge is now on the left.
    const int right = page.image.width - left - width, bottom = page.image.lines - top - lines;
    switch (turn) {
        case QuarterTurn::Right: page.sheet = {bottom, left, lines, width}; break;
        case QuarterTurn::Half: page.sheet = {right, bottom, width, lines}; break;
        case QuarterTurn::Left: page.sheet = {top, right, lines, width}; break;
        default: break;
    }
    page.image = Turned(std::move(page.image), turn);
}

void ReadText(PageInWork& page) {
    if (!page.work.text) return;
    const OptionalLibrary& reading = page.libraries.reading;
    const BriscaImage image = page.Describe();
    // A copy, because the place is cut to this page while the setting stays valid for the next.
    OcrPlace place = *page.work.text;
    const int left = page.sheet.left + place.left, top = page.sheet.top + place.top;
    // Only the part inside the image is read. With left at -20 and a width of 300, reading starts
    // at 0 and the width becomes 280. This also cuts the 0xFFFF for the whole page down to size.
    place.left = std::max(left, 0);
    place.top = std::max(top, 0);
    place.width = std::min(left + place.width, page.image.width) - place.left;
    place.lines = std::min(top + place.lines, page.image.lines) - place.top;
    if (place.width <= 0 || place.lines <= 0) return;  // all of it lies beside the scanned area
    Log("COcr: width=%d, height=%d, sync=%d, mode=%d, dpi=%d",
        {image.width, image.lines, image.rowBytes, place.font, page.work.dotsPerInch});
    Log("COcr: rectwidth=%d, rectheight=%d, offsetx=%d, offsety=%d",
        {place.width, place.lines, place.left, place.top});
    const auto isRead = reading.Find<decltype(SetOcrFunc)>("SetOcrFunc")(&image, &place);
    Log("SetOcrFunc return 0x%08x", {isRead});
    if (!isRead) CheckResult(reading.Find<decltype(GetOCRErr)>("GetOCRErr")());
    // The length has to be asked first, as GetOcrResult writes straight into the string.
    page.text.resize(static_cast<std::size_t>(reading.Find<decltype(GetOcrInfo)>("GetOcrInfo")()));
    reading.Find<decltype(GetOcrResult)>("GetOcrResult")(page.text.data());
    // Comes last, after the text has been copied out of the library.
    reading.Find<decltype(Ocr_Free)>("Ocr_Free")();
}

// Turns the front right and the back left and sets them side by side, front first. Both must have
// the same depth, as the sheet takes the front's.
PageImage JoinSides(PageImage front, PageImage back) {
    front = Turned(std::move(front), QuarterTurn::Right);
    back = Turned(std::move(back), QuarterTurn::Left);
    PageImage sheet(front.width + back.width, std::max(front.lines, back.lines), front.bits);
    // The sides may differ in lines, so the sheet is white first and the shorter one ends in
    // white.
    std::fill_n(sheet.Row(0), sheet.data->Count(), WhiteOf(sheet));
    // Counted in bits, since at 1 bit the back may start within a byte: after a front of 1001 dots
    // it starts at bit 1001.
    const int split = front.width * sheet.bits;
    for (int y = 0; y < front.lines; ++y) CopyBits(front.Row(y), 0, sheet.Row(y), 0, split);
    for (int y = 0; y < back.lines; ++y)
        CopyBits(back.Row(y), 0, sheet.Row(y), split, back.width * sheet.bits);
    return sheet;
}
