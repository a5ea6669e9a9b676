/*
 * Does the host's image work on one page, in separate steps that share a PageInWork. A step
 * returns at once when the settings don't ask for it or the bit depth doesn't suit it; otherwise
 * it changes the image, puts another in its place or leaves a finding beside it. Tones, dust and
 * cutting need 8 or 24 bits, MakeBlackAndWhite turns 8 bits into 1, and CleanPage takes 1 bit
 * only, so they have to run in that order. AdjustTones also leaves the brightness that
 * MakeBlackAndWhite uses later. The libraries do the work through Ask or Check, which turn their
 * error codes into exceptions.
 */
#include <algorithm>
#include <array>
#include <type_traits>

#include "drivers/plover/imaging/page_work.h"
#include "imaging/bits.h"
#include "imaging/quarter_turns.h"
#include "kit/module/module.h"
#include "makers/brisca/rdd20.h"
#include "makers/brisca/rmslant.h"
#include "makers/brisca/text_binarisation.h"

namespace {

// Only lack of memory keeps an error of its own; whatever else isn't BriscaFine becomes the
// general one.
void Check(DWORD result) {
    if (result != BriscaFine) throw result == BriscaNoMemory ? error::OutOfMemory : error::General;
}

// Calls a function of quorlip and throws what went wrong there.
template <typename Function, typename... Values>
auto Ask(const PageInWork& page, const char* name, Values... values) {
    const OptionalLibrary& quorlip = page.libraries.quorlip;
    // The functions of quorlip don't return their errors here; IpGetLastError has to be asked
    // after the call and before the next one.
    const auto check = [&] { Check(quorlip.Find<decltype(IpGetLastError)>("IpGetLastError")()); };
    // A void result can't be kept in a variable while the error is checked, hence two branches.
    if constexpr (std::is_void_v<std::invoke_result_t<Function*, Values...>>) {
        quorlip.Find<Function>(name)(values...);
        check();
    } else {
        const auto answer = quorlip.Find<Function>(name)(values...);
        check();
        return answer;
    }
}

// Colour counts light, so white is 255; grey and black and white count ink, so white is 0.
std::uint8_t WhiteOf(const PageImage& image) {
    return image.bits == 24 ? 255 : 0;
}

// A part of the image. What lies beside the image is white.
PageImage Take(const PageImage& image, int left, int top, int width, int lines) {
    PageImage part(width, lines, image.bits);
    // Whole bytes only: at 1 bit a width that is no multiple of 8 would lose its last dots.
    // CutOutPage, the caller, has 8 or 24 bits.
    const auto bytes = [&](int dots) {
        return static_cast<std::size_t>(dots) * static_cast<std::size_t>(image.bits) / 8;
    };
    // From and end bound the dots of a row that the image can fill. With an image 100 wide, left
    // -20 and width 150 they are 20 and 120: 20 white dots, 100 copied from dot 0 on, 30 white
    // ones.
    const int from = std::clamp(-left, 0, width), end = std::clamp(image.width - left, from, width);
    for (int y = 0; y < lines; ++y) {
        std::uint8_t* row = part.Row(y);
        const bool isInside = top + y >= 0 && top + y < image.lines;
        // For a row above or below the image both bounds are the full width: the first fill
        // whitens all of it, and the copy and the last fill have nothing to do.
        const int first = isInside ? from : width, last = isInside ? end : width;
        std::fill_n(row, bytes(first), WhiteOf(image));
        if (last > first)
            std::copy_n(image.Row(top + y) + bytes(left + first), bytes(last - first), row + bytes(first));
        std::fill_n(row + bytes(last), bytes(width - last), WhiteOf(image));
    }
    return part;
}

}  // namespace

// Copies no dots: the description points into page.image and goes stale as soon as that is
// replaced. Each step therefore makes its own, and those that get a new image keep the old one
// until the library has read it.
BriscaImage PageInWork::Describe() const {
    BriscaImage described;
    described.bits = image.Row(0);
    described.width = static_cast<DWORD>(image.width);
    described.lines = static_cast<DWORD>(image.lines);
    described.rowBytes = static_cast<DWORD>(image.rowBytes);
    described.byteCount = described.rowBytes * described.lines;
    // A colour page has 24 bits a dot but 8 a sample, in three samples; the other depths have one
    // sample of all their bits.
    described.bitsPerSample = static_cast<DWORD>(std::min(image.bits, 8));
    described.samplesPerPixel = image.bits == 24 ? 3 : 1;
    described.xResolution = described.yResolution = static_cast<DWORD>(work.dotsPerInch);
    return described;
}

// ---- Tones

namespace {

constexpr int normalBrightness = 128, normalContrast = 4;

// By the middle of the page; a part of its dots is enough.
int FindBrightness(const PageInWork& page) {
    constexpr int innerPercent = 60, step = 3;
    const PageImage& image = page.image;
    // Leaves out a fifth at each edge: a width of 1000 gives 1000 * 40 / 200 = 200, so columns 200
    // to 799 count. With steps of 3 both ways, about one dot in nine is looked at.
    const int left = image.width * (100 - innerPercent) / 200, top = image.lines * (100 - innerPercent) / 200;
    std::array<DWORD, 256> histogram{};
    for (int y = top; y < image.lines - top; y += step) {
        const std::uint8_t* row = image.Row(y);
        for (int x = left; x < image.width - left; x += step) {
            const std::uint8_t* dot = row + x * image.bits / 8;
            // Green counts twice, the outer two once, so it doesn't matter whether red or blue
            // comes first. White gives (255 + 510 + 255) / 4 = 255, the last entry of the
            // histogram.
            ++histogram[image.bits == 8 ? *dot : static_cast<std::size_t>(dot[0] + 2 * dot[1] + dot[2]) / 4];
        }
    }
    // The histogram counts ink for grey and light for colour, and polarity has to say which. An
    // exposure of 100 gives faint 28, one above 128 a negative value.
    const ExposureBlock block{.histogram = histogram.data(),
                              .polarity = image.bits == 8 ? ExposureBlock::Ink : ExposureBlock::Light,
                              .faint = normalBrightness - page.work.exposure};
    return Ask<decltype(Hist2Brightness)>(page, "Hist2Brightness", &block);
}

}  // namespace

// Where black and white is made, brightness decides there what is black.
void AdjustTones(PageInWork& page) {
    if (page.image.bits < 8) return;
    const PageWork& work = page.work;
    // Stored in the page and not just used here, because MakeBlackAndWhite reads it again.
    if (work.brightness == PageWork::automatic) page.brightness = FindBrightness(page);
    // Zero when black and white follows: shifting the tones here as well would count the
    // brightness twice.
    const int lighter = work.blackAndWhite == PageWork::No ? page.brightness - normalBrightness : 0;
    if (lighter == 0 && work.contrast == normalContrast) return;

    const BriscaImage image = page.Describe();
    // The cast keeps a negative change to the lower 16 bits: -28 becomes 0xFFE4. Without it the
    // sign would fill the upper half of the flags too.
    const DWORD change = static_cast<WORD>(lighter) | (image.CountsInk() ? countsInk : 0);
    ToneTable tones;
    Ask<decltype(GetGammaData)>(page, "GetGammaData", tones.data(), 256, 8, 8, change, work.contrast);
    // The same table for all three colours, so that the change doesn't tint the page.
    const GammaBlock block{.tables = {&tones, &tones, &tones}};
    Ask<decltype(GammaFuncEx)>(page, "GammaFuncEx", &image, image.bits, &block);
}

void RemoveDust(PageInWork& page) {
    if (!page.work.removesDust || page.image.bits < 8) return;
    const BriscaImage image = page.Describe();
    const MedianBlock block;
    Ask<decltype(MedianFunc)>(page, "MedianFunc", &image, image.bits, &block);
}

// ---- The page on its roller

void CutOutPage(PageInWork& page) {
    const PageWork& work = page.work;
    if ((!work.cuts && !work.straightens) || page.image.bits < 8) return;
    const BriscaImage image = page.Describe();
    PageBlock found;
    // No page found: an image to be cut stays whole, the other case still has to deliver the
    // chosen size.
    if (!Ask<decltype(DetectWidth)>(page, "DetectWidth", &image, &found)) {
        // Millimetres to dots, at 25.4 to the inch: 10 millimetres at 200 dots per inch would be
        // 20000 / 254 = 78.
        const int roller = rollerMillimetres * work.dotsPerInch * 10 / 254;
        if (!work.cuts) page.image = Take(page.image, roller, roller, work.width, work.lines);
        return;
    }
    const int margin = work.margin ? work.margin : -1;  // the page's outermost dots are half roller
    if (work.straightens) {
        // The new size must be set before the image is made, since rm_slant gets the same block
        // and writes into that image. With margin -1 a page of 800 by 400 comes out as 798 by 398.
        found.pageWidth += 2 * margin;
        found.pageLines += 2 * margin;
        PageImage upright(found.pageWidth, found.pageLines, page.image.bits);
        // Returns its error itself, so it goes to Check and not through Ask.
        Check(page.libraries.slant.Find<decltype(rm_slant)>("rm_slant")(&image, &found, upright.Row(0)));
        page.image = std::move(upright);
    } else {
        // The margin may reach beyond the image: a page found at 5 with a margin of 20 begins at
        // 0, not at -15. Right and bottom are the first dots no longer wanted.
        const int left = std::max(found.left - margin, 0), top = std::max(found.top - margin, 0);
        const int right = std::min(found.left + found.width + margin, page.image.width);
        const int bottom = std::min(found.top + found.lines + margin, page.image.lines);
        page.image = Cut(std::move(page.image), left, top, right - left, bottom - top);
    }
    // Straightened but not cut: the application gets the chosen size, with the page in the upper
    // left corner, white added or the excess dropped at the right and the bottom.
    if (!work.cuts) page.image = Take(page.image, 0, 0, work.width, work.lines);
}

// A negative mostPrint means that nobody asks; 0 is still a limit.
void FindBlank(PageInWork& page) {
    if (page.work.mostPrint < 0) return;
    // The setting is a border in percent at each edge: 10 leaves (50 - 10) * 2 = 80. The cap of 49
    // leaves 2, where 50 would leave nothing to look at. Text that isn't a number counts as 0,
    // which is the whole page.
    const DWORD border = std::min(std::atoi(ReadDriverSetting("IsBlankPage inner value", "10").c_str()), 49);
    const BriscaImage image = page.Describe();
    const BlankPageBlock block{.most = static_cast<DWORD>(page.work.mostPrint),
                               .countsInk = image.CountsInk(),
                               .innerArea = (50 - border) * 2};
    page.isBlank = Ask<decltype(IsBlankPageEx2)>(page, "IsBlankPageEx2", &image, &block);
}

// ---- Black and white

void MakeBlackAndWhite(PageInWork& page) {
    const PageWork& work = page.work;
    if (work.blackAndWhite == PageWork::No || page.image.bits != 8) return;
    const BriscaImage image = page.Describe();
    // A separate image, because the libraries read the 8-bit page while they write this one; it
    // replaces the page only after the last check.
    PageImage result(page.image.width, page.image.lines, 1);
    const OptionalLibrary& text = page.libraries.text;
    switch (work.blackAndWhite) {
        case PageWork::Text:
            // The functions of the text library return their error directly, unlike those of
            // quorlip below.
            Check(text.Find<decltype(Table_Bina_Ex)>("Table_Bina_Ex")(&image, result.Row(0),
                                                                      work.textBrightness));
            break;
        case PageWork::TextOnPattern: {
            const GlintmarkBlock block;
            Check(text.Find<decltype(GLMKBinarize32)>("GLMKBinarize32")(&image, result.Row(0), &block));
            break;
        }
        default: {
            BinaliseBlock block;
            if (work.blackAndWhite == PageWork::BySurroundings) {
                block.mode = BinaliseBlock::BySurroundings;
                block.variant = 1;
                block.brightness = static_cast<DWORD>(work.textBrightness);
            } else {
                // One level for the whole page, from the brightness that AdjustTones left when it
                // is automatic; 128 goes in as 127. BySurroundings takes the text brightness
                // instead.
                block.sliceLevel = static_cast<DWORD>(Ask<decltype(BrightnessToSlicelevel)>(
                    page, "BrightnessToSlicelevel", 255 - page.brightness));
            }
            Ask<decltype(BinalizeRectEx)>(page, "BinalizeRectEx", &image, result.Row(0), &block);
        }
    }
    page.image = std::move(result);
}

void CleanPage(PageInWork& page) {
    if (!page.work.cleaning || page.image.bits != 1) return;
    const BriscaImage image = page.Describe();
    // Grows with the resolution: 2 dots at 200 dots per inch, 3 at 300, and at least 1 below 100,
    // where the division gives 0.
    const auto largest =
        static_cast<DWORD>(std::max(page.work.dotsPerInch / 100, 1));  // a quarter of a millimetre
    const BinFilterBlock block{.filters = page.work.cleaning, .largestSpeck = largest};
    Ask<decltype(BinFilter)>(page, "BinFilter", &image, image.bits, &block);
}

// ---- Turned pages

namespace {

PageImage Turned(PageImage image, QuarterTurn turn) {
    if (turn == QuarterTurn::None) return image;
    const bool swaps = SwapsSides(turn);
    // The turned image has its own row length, which is why both lengths go to TurnByQuarters.
    PageImage turned(swaps ? image.lines : image.width, swaps ? image.width : image.lines, image.bits);
    TurnByQuarters({image.Row(0), image.rowBytes, image.width, image.lines, image.bits}, turn, turned.Row(0),
                   turned.rowBytes);
    return turned;
}

// Turns against the way the text lies. An answer that isn't one of the three leaves the page as it
// is.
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
    const PageWork& work = page.work;
    // The two sides turn in opposite directions, as they do in JoinSides.
    if (work.turns)
        page.image = Turned(std::move(page.image), work.isFront ? QuarterTurn::Right : QuarterTurn::Left);
    if (!work.recognisesDirection) return;
    // Described only after the first turn, which replaces the image; the direction found is that
    // of the page as already turned.
    const BriscaImage image = page.Describe();
    page.direction =
        page.libraries.direction.Find<decltype(OcrRecognizeDirection)>("OcrRecognizeDirection")(&image);
    page.image = Turned(std::move(page.image), TurnFor(page.direction));
}

void ReadText(PageInWork& page) {
    if (!page.work.text) return;
    const OptionalLibrary& reading = page.libraries.reading;
    const BriscaImage image = page.Describe();
    // Zero means failure here, and the reason has to be fetched separately.
    if (!reading.Find<decltype(SetOcrFunc)>("SetOcrFunc")(&image, &*page.work.text))
        Check(reading.Find<decltype(GetOCRErr)>("GetOCRErr")());
    // GetOcrInfo tells the size, so the text must have it before GetOcrResult writes into it.
    // Ocr_Free comes last, once the result has been copied.
    page.text.resize(static_cast<std::size_t>(reading.Find<decltype(GetOcrInfo)>("GetOcrInfo")()));
    reading.Find<decltype(GetOcrResult)>("GetOcrResult")(page.text.data());
    reading.Find<decltype(Ocr_Free)>("Ocr_Free")();
}

// Front on the left, back on the right. Both must have the same depth, as the sheet takes the
// front's.
PageImage JoinSides(PageImage front, PageImage back) {
    front = Turned(std::move(front), QuarterTurn::Right);
    back = Turned(std::move(back), QuarterTurn::Left);
    PageImage sheet(front.width + back.width, std::max(front.lines, back.lines), front.bits);
    // White first, for the sides may differ in height: with 400 and 390 lines the shorter one
    // leaves 10 lines that no copy reaches.
    std::fill_n(sheet.Row(0), sheet.data->Count(), WhiteOf(sheet));
    // Counted in bits, because at 1 bit the seam may lie inside a byte: a front 803 wide ends 3
    // bits into byte 100, and the back goes on from there.
    const int split = front.width * sheet.bits;
    for (int y = 0; y < front.lines; ++y) CopyBits(front.Row(y), 0, sheet.Row(y), 0, split);
    for (int y = 0; y < back.lines; ++y)
        CopyBits(back.Row(y), 0, sheet.Row(y), split, back.width * sheet.bits);
    return sheet;
}
