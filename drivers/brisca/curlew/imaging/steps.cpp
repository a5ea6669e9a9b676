/*
 * Works on the image of one PageInWork, step by step, and answers two questions about it: whether
 * the side is blank and whether it parts jobs. The stage calls the functions in a fixed order, and
 * what they share is the page itself: CutOutPage replaces the image and notes how much roller is
 * left around the sheet, which the blank test uses to find the sheet's inner part. Tones can be
 * adjusted only before the image becomes black and white, while cropping takes it in either form.
 * Functions of the maker's libraries are looked up at each call, and the blank test and the
 * binarisation have an answer for the case that there is none.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "drivers/brisca/curlew/imaging/page_work.h"
#include "drivers/brisca/page_picture.h"
#include "drivers/brisca/trace.h"
#include "imaging/bits.h"
#include "imaging/tones.h"
#include "kit/module/module.h"
#include "kit/settings/values.h"
#include "makers/brisca/quorlbfun.h"
#include "makers/brisca/quorlmisc.h"
#include "makers/brisca/text_binarisation.h"
#include "platform/system/fill_in.h"
#include "platform/system/paths.h"
#include "platform/system/time.h"

using namespace brisca;

void CutOutPage(PageInWork& page) {
    if (!page.work.cutsOut || page.image.bits < 8) return;
    // A copy, because the sheet's place differs from page to page while the settings in `work` are
    // shared by the whole scan.
    PageCut cut = page.work.cuts[page.side.isFront ? 0 : 1];
    cut.sheetLeft = page.sheet.left;
    cut.sheetWidth = page.sheet.width;
    auto [image, left, top] = CutOut(std::move(page.image), cut, page.libraries.pages, page.libraries.slant);
    page.image = std::move(image);
    if (!cut.toItsSize) return;
    page.besideSheet = left;
    page.aboveSheet = top;
    // At 200 dots an inch, a page 300 dots wide lacks 100 of its 400. The part then begins at -50
    // and is 400 wide, so the page stands in the middle.
    const int missing = 2 * cut.dotsPerInch - page.image.width;  // applications reckon with two inches
    if (missing > 0)
        page.image = TakePart(page.image, -missing / 2, 0, page.image.width + missing, page.image.lines);
}

// As the scanner does it. Grey counts ink, colour light.
void AdjustTones(PageInWork& page) {
    constexpr int normal = PageTones::normal;
    const auto& [brightness, contrast] = page.side.tones;
    if (page.image.bits < 8 || (brightness == normal && contrast == normal)) return;
    // Each 64 steps of contrast double or halve the slope: 192 gives 2, 64 gives 0.5, 128 gives 1.
    // Light turns around 127.5, the middle of 0 to 255, so contrast alone doesn't shift a medium
    // tone.
    const double slope = std::exp2((contrast - normal) / 64.0), middle = 127.5;
    const int ink = page.image.bits == 8 ? 255 : 0;
    ::ToneTable tones;
    for (int level = 0; level < 256; ++level) {
        // The XOR turns ink into light and, below, back again; for colour it does nothing. With
        // brightness 148 and normal contrast, grey 200 is light 55, becomes 75 and is stored as
        // ink 180, which is paler. The clamp comes before the XOR and keeps bright tones from
        // wrapping round to dark ones.
        const double light = ((level ^ ink) - middle) * slope + middle + brightness - normal;
        tones[static_cast<std::size_t>(level)] =
            static_cast<std::uint8_t>(std::clamp(static_cast<int>(std::lround(light)), 0, 255) ^ ink);
    }
    MapTones(page.image.AsWritable(), tones);
}

// The sheet without its rim, where there may be shadows. It begins with a whole byte.
static POINT FindInnerPart(const PageInWork& page) {
    constexpr int rimMillimetres = 6;
    const int rim = Dots(rimMillimetres, page.work.dotsPerInch);
    // A multiple of 8 dots makes the offset in IsBlank come out even for images with 1 bit a dot.
    // With no roller beside the sheet, a rim of 47 dots becomes 48.
    const int left = (page.besideSheet + rim + 7) / 8 * 8, top = page.aboveSheet + rim;
    // The rim is taken off on both sides, so this test makes sure that more than half of the width
    // and of the length remains. Smaller pages are judged whole, and the later subtractions can't
    // go below 0.
    const bool isLarge = 4 * left < page.image.width && 4 * top < page.image.lines;
    return isLarge ? POINT{left, top} : POINT{0, 0};
}

bool IsBlank(const PageInWork& page) {
    constexpr int whole = 1000;
    const PageWork& work = page.work;
    const OptionalLibrary& library = page.libraries.pages;
    auto* isBlank = library.Find<decltype(IsBlankPageEx)>("IsBlankPageEx");
    auto* isBlankInPercent = library.Find<decltype(IsBlankPage)>("IsBlankPage");  // of older ones
    // Without either function nobody can tell, and the side is kept.
    if (work.mostPrint < 0 || (!isBlank && !isBlankInPercent)) return false;
    const auto [left, top] = FindInnerPart(page);
    BriscaImage image = Describe(page.image, work.dotsPerInch);
    // No dots are copied: the description is moved to the inner part's first dot, and rowBytes
    // stays that of the whole page, so that it still leads from one row to the next.
    image.bits += top * image.rowBytes + left * page.image.bits / 8;
    image.width -= 2 * left;
    image.lines -= 2 * top;
    // The last row counts only as far as its last dot. With 1000 bytes a row, 10 inner lines and
    // 904 grey dots in each, that is 9 * 1000 + 904 = 9904.
    image.byteCount = image.rowBytes * (image.lines - 1) + (image.width * page.image.bits + 7) / 8;
    // `whole` tells the newer function that the limit is in thousandths. The older one takes
    // percent, and the division drops the rest: 25 becomes 2, and anything below 10 becomes 0.
    const bool answer = isBlank ? isBlank(&image, work.mostPrint, work.printLevel, whole) != 0
                                : isBlankInPercent(&image, work.mostPrint / 10, work.printLevel) != 0;
    Log("%s = %d; x_pos = %d, y_pos = %d, width = %d, height = %d",
        {page.side.isFront ? "IsFrontBlank" : "IsBackBlank", answer, left, top, image.width, image.lines});
    Log("                   sync = %d, bpp = %d, spp = %d, slice = %d, %d",
        {image.rowBytes, image.bitsPerSample, image.samplesPerPixel, work.mostPrint, work.printLevel});
    return answer;
}

// In the folder for temporary files, as a bitmap.
static void SaveUnread(const PageInWork& page) {
    SYSTEMTIME time;
    GetLocalTime(&time);
    const std::string path =
        TempFolder() + "\\" +
        FillIn("%04d%02d%02d%02d%02d%02d%03d.tmp", {time.wYear, time.wMonth, time.wDay, time.wHour,
                                                    time.wMinute, time.wSecond, time.wMilliseconds});
    if (SaveBitmap(path, page.image, page.work.dotsPerInch)) Log("Save image file to \"%s\"", {path});
}

// As support knows patch codes from the log.
static int KnownAs(char patchCode) {
    constexpr std::pair<char, int> numbers[] = {{'1', 24}, {'2', 9},  {'3', 10},
                                                {'4', 25}, {'T', 11}, {'6', 26}};
    const auto* found = std::ranges::find(numbers, patchCode, &std::pair<char, int>::first);
    // 0 also stands for "no code": FindPatchCode's 0 isn't in the table.
    return found == std::end(numbers) ? 0 : found->second;
}

bool PartsJobs(const PageInWork& page) {
    const PageWork& work = page.work;
    if (work.patchCodes.empty()) return false;
    // False, because the sheet itself is an ordinary page that must be delivered. The stage begins
    // the job by looking at simulatesPatch; the log still tells of a code 3.
    if (work.simulatesPatch) return Log("IsPatchCode return %d", {KnownAs('3')}), false;
    Log("IsPatchCode; resolution = %d, slice = %d, iPatchOrientation = %d",
        {work.dotsPerInch, work.patchLevel, static_cast<int>(work.patchDirection) + 1});
    const char code = FindPatchCode(page.image, work.dotsPerInch, work.patchDirection, work.patchLevel);
    Log("IsPatchCode return %d", {KnownAs(code)});
    // A page whose code was read but isn't among the chosen ones isn't saved; it goes on as an
    // ordinary page.
    if (!code && work.savesUnread) SaveUnread(page);
    return code && work.patchCodes.find(code) != std::string::npos;
}

void MakeBlackAndWhite(PageInWork& page) {
    const PageWork& work = page.work;
    // Grey alone is converted here. Colour and pages that are black and white already keep their
    // form.
    if (work.blackAndWhite == PageWork::No || page.image.bits != 8) return;
    const BriscaImage image = Describe(page.image, work.dotsPerInch);
    // The library reads from the old image while it writes, so the result needs memory of its own
    // and takes the page's place at the end.
    PageImage result(page.image.width, page.image.lines, 1);
    auto* text = page.libraries.text.Find<decltype(VODABinarize32)>("VODABinarize32");
    auto* levels = page.libraries.levels.Find<decltype(BinalizeRect)>("BinalizeRect");
    // Text without its library goes on to BinalizeRect by level, and without that one to
    // ToBitonal. The way decides which setting counts: the text library gets the brightness from
    // the settings, BinalizeRect the slice level from this side's note.
    if (work.blackAndWhite == PageWork::Text && text) {
        CheckResult(text(&image, result.Row(0), work.brightness));
    } else if (levels) {
        const RectBlock block{.method = work.blackAndWhite == PageWork::ByDiffusion ? RectBlock::ByDiffusion
                                                                                    : RectBlock::ByLevel,
                              .level = static_cast<DWORD>(page.side.sliceLevel)};
        CheckResult(levels(&image, result.Row(0), &block));
    } else {
        result = ToBitonal(page.image);
    }
    page.image = std::move(result);
}

// ---- Cut to what is printed

namespace {

int ReadSetting(const char* key, int usual) {
    // At least 1, since block sizes are divided by, and a rate of 0 would let any speck count as
    // content.
    return std::max(ReadDriverNumber(key, usual), 1);
}

int CountPrint(const PageImage& image, const std::uint8_t* row, int first, int end) {
    constexpr int faintest = 80;  // pencil, but no tinted paper
    int count = 0;
    if (image.bits == 1) {
        for (int x = first; x < end; ++x) count += IsBlack(row, x);
    } else if (image.bits == 8) {
        for (int x = first; x < end; ++x) count += row[x] >= faintest;
    } else {
        // The darkest of the three samples decides, so coloured ink counts like black. Pure red
        // has a 0 in it and gives 255; a pale yellow of 255, 255, 180 gives 75 and is taken for
        // paper.
        for (const std::uint8_t* dot = row + 3 * first; dot < row + 3 * end; dot += 3)
            count += 255 - std::min({dot[0], dot[1], dot[2]}) >= faintest;
    }
    return count;
}

RECT Union(const RECT& a, const RECT& b) {
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
            std::max(a.bottom, b.bottom)};
}

// How much is printed in each block of a page.
struct Blocks {
    // Rounded up, so that the rest at the right and the bottom has blocks, too. A width of 1700 in
    // blocks of 64 gives 27 columns, the last with 36 dots; the std::min below keeps the count
    // inside the row.
    Blocks(const PageImage& image, int width, int lines)
        : columns((image.width + width - 1) / width),
          rows((image.lines + lines - 1) / lines),
          print(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows)) {
        for (int y = 0; y < image.lines; ++y) {
            for (int column = 0, x = 0; column < columns; ++column, x += width)
                In(column, y / lines) += CountPrint(image, image.Row(y), x, std::min(x + width, image.width));
        }
    }
    int& In(int column, int row) {
        return print[static_cast<std::size_t>(row) * static_cast<std::size_t>(columns) +
                     static_cast<std::size_t>(column)];
    }

    // Blocks with a little print each, side by side, count when they have enough together, as text, a signature or ruled
    // lines do, or when `isLetter` says so of their place. With the blocks around them.
    template <typename IsLetter>
    RECT TakeContent(int enough, int little, IsLetter isLetter) {
        // Blocks of the present group whose neighbours are still to be looked at. A list instead
        // of recursion keeps a page full of print from using up the stack.
        std::vector<std::pair<int, int>> found;
        int together = 0;
        const auto take = [&](int column, int row) {
            // The 1 matters: taken blocks hold 0, and if `little` were 0 they would be taken again
            // and again without end.
            if (In(column, row) < std::max(little, 1)) return;
            together += std::exchange(In(column, row), 0);
            found.emplace_back(column, row);
        };
        // Left and top at their largest, right and bottom at 0: an empty area that Union replaces
        // with the first real one. If no group counts, it comes back like this.
        RECT content{columns, rows, 0, 0};
        for (int i = 0; i < columns * rows; ++i) {
            RECT group{columns, rows, 0, 0};
            together = 0;
            take(i % columns, i / columns);
            while (!found.empty()) {
                const auto [column, row] = found.back();
                found.pop_back();
                // Right and bottom lie one past the last block, hence the 2. Neighbours at the
                // corners belong to it as well, and the edge of the page cuts it off.
                const RECT around{std::max(column - 1, 0), std::max(row - 1, 0),
                                  std::min(column + 2, columns), std::min(row + 2, rows)};
                group = Union(group, around);
                for (LONG y = around.top; y < around.bottom; ++y)
                    for (LONG x = around.left; x < around.right; ++x) take(x, y);
            }
            // The cheap test goes first, as isLetter counts the dots again. A start block with too
            // little print leaves `together` at 0 and is passed over.
            if (together >= enough || (together > 0 && isLetter(group))) content = Union(content, group);
        }
        return content;
    }

    // Declared before `print`, whose size is computed from both.
    int columns, rows;
    std::vector<int> print;
};

}  // namespace

// Dust has less print than is enough, which is told for 300 dots an inch: the same letter has fewer dots where there are
// fewer. A page number alone has no more, but it is higher.
void CropToContent(PageInWork& page) {
    if (!page.work.cropsToContent) return;
    const PageImage& image = page.image;
    const int width = ReadSetting("CropCx", 64), lines = ReadSetting("CropCy", 64),
              percent = ReadSetting("CropRate", 5);
    // Area goes with the square of the resolution. For blocks of 64 by 64 at 5 percent, a group
    // needs 205 dots at 300 dots an inch and each block 52; at 200 dots an inch it is 92 and 23.
    const double scale = page.work.dotsPerInch / 300.0,
                 enough = percent / 100.0 * width * lines * scale * scale;
    const auto isLetter = [&](const RECT& blocks) {
        constexpr double leastHeight = 1.8 / 25.4;
        int height = 0, highest = 0;
        for (int y = blocks.top * lines; y < std::min<int>(blocks.bottom * lines, image.lines); ++y) {
            const int print = CountPrint(image, image.Row(y), blocks.left * width,
                                         std::min<int>(blocks.right * width, image.width));
            // Counts rows with print that follow each other without a gap, so specks scattered
            // over the area don't add up to a letter. The limit is 1.8 mm: at 300 dots an inch, 22
            // rows are the first to pass.
            height = print > 0 ? height + 1 : 0;
            highest = std::max(highest, height);
        }
        return highest > leastHeight * page.work.dotsPerInch;
    };
    const auto [left, top, right, bottom] =
        Blocks(image, width, lines)
            .TakeContent(static_cast<int>(std::ceil(enough)), static_cast<int>(std::ceil(enough / 4)),
                         isLetter);
    // Nothing on the page counted, so it stays whole instead of being cut to nothing.
    if (right <= left) return;
    page.image = Cut(std::move(page.image), left * width, top * lines,
                     std::min(right * width, image.width) - left * width,
                     std::min(bottom * lines, image.lines) - top * lines);
}

// Comes last because the steps before it take black as print: on an inverted page, the paper would
// count as content.
void Invert(PageInWork& page) {
    if (!page.work.inverts) return;
    for (std::uint8_t& byte : page.image.data->Data()) byte = static_cast<std::uint8_t>(~byte);
}
