#include <algorithm>

#include "drivers/brisca/curlew/imaging/page_work.h"
#include "drivers/brisca/page_picture.h"
#include "drivers/brisca/trace.h"
#include "imaging/bits.h"
#include "kit/module/module.h"
#include "makers/brisca/quorlbfun.h"
#include "makers/brisca/quorlmisc.h"
#include "makers/brisca/text_binarisation.h"
#include "platform/system/fill_in.h"
#include "platform/system/paths.h"
#include "platform/system/time.h"

using namespace brisca;

void CutOutPage(PageInWork& page) {
    if (!page.work.cutsOut || page.image.bits < 8) return;
    const PageCut& cut = page.work.cuts[page.isFront ? 0 : 1];
    page.image = CutOut(std::move(page.image), cut, page.libraries.pages, page.libraries.slant).image;
}

bool IsBlank(const PageInWork& page) {
    constexpr int whole = 1000;
    auto* isBlank = page.libraries.pages.Find<decltype(IsBlankPageEx)>("IsBlankPageEx");
    if (page.work.mostPrint < 0 || !isBlank) return false;
    const BriscaImage image = Describe(page.image, page.work.dotsPerInch);
    const bool answer = isBlank(&image, page.work.mostPrint, page.work.printLevel, whole) != 0;
    Log(FillIn("%s = %d; width = %d, height = %d, slice = %d",
               {page.isFront ? "IsFrontBlank" : "IsBackBlank", answer, page.image.width, page.image.lines,
                page.work.mostPrint}));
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
    if (SaveBitmap(path, page.image, page.work.dotsPerInch)) Log(FillIn("Save image file to \"%s\"", {path}));
}

bool PartsJobs(const PageInWork& page) {
    const PageWork& work = page.work;
    if (work.patchCodes.empty() || work.simulatesPatch) return false;
    const char code = FindPatchCode(page.image, work.dotsPerInch, work.patchDirection, work.patchLevel);
    Log(FillIn("IsPatchCode return %s", {code ? std::string(1, code) : "0"}));
    if (!code && work.savesUnread) SaveUnread(page);
    return code && work.patchCodes.find(code) != std::string::npos;
}

void MakeBlackAndWhite(PageInWork& page) {
    const PageWork& work = page.work;
    if (work.blackAndWhite == PageWork::No || page.image.bits != 8) return;
    const BriscaImage image = Describe(page.image, work.dotsPerInch);
    PageImage result(page.image.width, page.image.lines, 1);
    auto* text = page.libraries.text.Find<decltype(VODABinarize32)>("VODABinarize32");
    auto* levels = page.libraries.levels.Find<decltype(BinalizeRect)>("BinalizeRect");
    if (work.blackAndWhite == PageWork::Text && text) {
        CheckResult(text(&image, result.Row(0), work.brightness));
    } else if (levels) {
        const RectBlock block{.method = work.blackAndWhite == PageWork::ByDiffusion ? RectBlock::ByDiffusion
                                                                                    : RectBlock::ByLevel,
                              .level = static_cast<DWORD>(page.sliceLevel)};
        CheckResult(levels(&image, result.Row(0), &block));
    } else {
        result = ToBitonal(page.image);
    }
    page.image = std::move(result);
}

// ---- Cut to what is printed

namespace {

int ReadSetting(const char* key, int usual) {
    return std::max(std::atoi(ReadDriverSetting(key, std::to_string(usual)).c_str()), 1);
}

int CountPrint(const PageImage& image, const std::uint8_t* row, int first, int end) {
    constexpr int middle = 128;
    int count = 0;
    if (image.bits == 1) {
        for (int x = first; x < end; ++x) count += IsBlack(row, x);
    } else if (image.bits == 8) {
        for (int x = first; x < end; ++x) count += row[x] >= middle;
    } else {
        for (const std::uint8_t* dot = row + 3 * first; dot < row + 3 * end; dot += 3)
            count += std::min({dot[0], dot[1], dot[2]}) < middle;
    }
    return count;
}

}  // namespace

// Blocks with enough print count, with those around them: dust has less. What is enough is told for 300 dots an inch, since
// the same letter has fewer dots where there are fewer.
void CropToContent(PageInWork& page) {
    if (!page.work.cropsToContent) return;
    const PageImage& image = page.image;
    const int width = ReadSetting("CropCx", 64), lines = ReadSetting("CropCy", 64),
              percent = ReadSetting("CropRate", 5);
    constexpr std::int64_t usualResolution = 300;
    const std::int64_t enough = percent * width * lines * std::int64_t{page.work.dotsPerInch} *
                                page.work.dotsPerInch / (usualResolution * usualResolution);
    const int columns = (image.width + width - 1) / width;
    int left = image.width, top = image.lines, right = 0, bottom = 0;
    std::vector<int> print(static_cast<std::size_t>(columns));
    for (int first = 0; first < image.lines; first += lines) {
        const int end = std::min(first + lines, image.lines);
        std::ranges::fill(print, 0);
        for (int y = first; y < end; ++y) {
            const std::uint8_t* row = image.Row(y);
            for (int column = 0, x = 0; column < columns; ++column, x += width)
                print[static_cast<std::size_t>(column)] +=
                    CountPrint(image, row, x, std::min(x + width, image.width));
        }
        for (int column = 0; column < columns; ++column) {
            if (std::int64_t{print[static_cast<std::size_t>(column)]} * 100 < enough) continue;
            left = std::min(left, (column - 1) * width);
            right = std::max(right, (column + 2) * width);
            top = std::min(top, first - lines);
            bottom = end + lines;
        }
    }
    left = std::max(left, 0);
    top = std::max(top, 0);
    right = std::min(right, image.width);
    bottom = std::min(bottom, image.lines);
    if (right > left) page.image = Cut(std::move(page.image), left, top, right - left, bottom - top);
}

void Invert(PageInWork& page) {
    if (!page.work.inverts) return;
    for (std::uint8_t& byte : page.image.data->Data()) byte = static_cast<std::uint8_t>(~byte);
}
