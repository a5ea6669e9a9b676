/*
 * Measures and changes scanned pages: it derives a brightness from a histogram, fills tone tables
 * and applies them, looks for the sheet, makes black and white pictures and cleans them. Work that
 * can fail runs as a function inside Tried, whose result goes to lastError; the function answers
 * false when the arguments don't fit. Those that keep the pixel format share ChangeRows, while
 * BinalizeRectEx writes rows of another size itself.
 */
#include "makers/brisca/quorlip.h"

#include <cmath>

#include "imaging/sheet/sheet.h"
#include "makers/brisca/clean.h"
#include "makers/brisca/library.h"

namespace {

// One for each thread, so calls side by side don't overwrite each other's result. GetGammaData and
// BrightnessToSlicelevel leave it as it was.
thread_local BriscaError lastError = BriscaFine;

// Most functions change rows in place, so the picture is copied before where it mustn't change.
template <typename Work>
void ChangeRows(const BriscaImage* image, BYTE* output, Work work) {
    // `work` runs only after these checks, so the callers' functions use `image` without asking
    // for null. What they refuse themselves comes after the copy: `output` then holds the
    // unchanged picture.
    lastError = Tried([&] {
        if (!image || !image->IsSound() || !output) return false;
        if (output != image->bits)
            std::memcpy(output, image->bits, std::size_t{image->rowBytes} * image->lines);
        return work(WritableRows{output, image->rowBytes, static_cast<int>(image->width),
                                 static_cast<int>(image->lines)});
    });
}

// The last level of the darker kind, print or paper: where the variance between both is largest. Nothing when all is of
// one kind.
std::optional<int> FindMiddle(const DWORD* histogram) {
    constexpr double leastDifference = 40;  // levels between print and paper
    double dots = 0, sum = 0;
    for (int level = 0; level < 256; ++level) {
        dots += histogram[level];
        sum += static_cast<double>(level) * histogram[level];
    }
    // Tries the splits with running sums: the darker kind goes up to `level`, the lighter one
    // starts above it, so 255 would leave it empty. With 100 dots at 50 and 900 at 200, the split
    // at 50 gives 100 * 900 * 150 * 150; those up to 199 give the same, and the first stays.
    double darkDots = 0, darkSum = 0, largest = 0;
    std::optional<int> best;
    for (int level = 0; level < 255; ++level) {
        darkDots += histogram[level];
        darkSum += static_cast<double>(level) * histogram[level];
        // One kind is empty here, and its mean would divide by zero. An empty histogram ends here
        // at each level and so gives nothing.
        if (darkDots == 0 || darkDots == dots) continue;
        const double difference = (sum - darkSum) / (dots - darkDots) - darkSum / darkDots;
        const double variance = darkDots * (dots - darkDots) * difference * difference;
        if (variance <= largest || difference < leastDifference) continue;
        largest = variance;
        best = level;
    }
    return best;
}

}  // namespace

DWORD IpGetLastError() {
    return lastError;
}

// Bad arguments give 128. A page of one kind starts from 128, too, but still gets darker by
// `faint`.
int Hist2Brightness(const ExposureBlock* block) {
    constexpr int normal = 128;
    int brightness = normal;
    lastError = Tried([&] {
        if (!block || !block->histogram || block->histogramBytes != 256 * sizeof(DWORD)) return false;
        // A split after light level 99 is one after ink level 155. 255 - 99 and 155 + 1 both make
        // 156, so either way of counting gives the same brightness.
        if (const auto middle = FindMiddle(block->histogram))
            brightness = block->polarity == ExposureBlock::Ink ? *middle + 1 : 255 - *middle;
        brightness = std::clamp(brightness - static_cast<int>(block->faint), 1, 255);
        return true;
    });
    return brightness;
}

void GetGammaData(BYTE* table, int count, int, DWORD, DWORD brightness, int contrast) {
    constexpr int neutral = 4;
    // Contrast 1 gives a slope of 0.5, 4 gives 1 and 7 gives 2. The line turns around the middle
    // level, so contrast alone doesn't shift it.
    const double slope = std::exp2((std::clamp(contrast, 1, 7) - neutral) / 3.0);
    const double middle = count / 2.0;
    // The low word has a sign: 0xFFE0 is -32, which takes 32 levels off a table of 256 and 128 off
    // one of 1024. countsInk lies above that word and doesn't disturb it.
    const int lighter = static_cast<std::int16_t>(LOWORD(brightness)) * count / 256;
    const bool isInk = brightness & countsInk;
    for (int level = 0; level < count; ++level) {
        const int light = isInk ? count - 1 - level : level;
        const int mapped = std::clamp(
            static_cast<int>(std::lround((light - middle) * slope + middle)) + lighter, 0, count - 1);
        // Ink is turned into light and back, so lighter means less ink. The entries are bytes
        // whatever `count` is: with 1024 levels, 512 becomes 128.
        table[level] = static_cast<BYTE>((isInk ? count - 1 - mapped : mapped) * 256 / count);
    }
}

void GammaFuncEx(const BriscaImage* image, BYTE* output, const GammaBlock* block) {
    ChangeRows(image, output, [&](const WritableRows& rows) {
        if (!block || image->bitsPerSample != 8) return false;
        const auto& [red, green, blue] = block->tables;
        // A colour page needs all three tables; a grey one is content with the first.
        if (!red || (image->samplesPerPixel == 3 && (!green || !blue))) return false;
        if (image->samplesPerPixel == 1)
            MapTones(rows, *red);
        else
            MapTones(rows, *red, *green, *blue);
        return true;
    });
}

void MedianFunc(const BriscaImage* image, BYTE* output, const MedianBlock*) {
    ChangeRows(image, output, [&](const WritableRows& rows) {
        if (image->bitsPerSample != 8) return false;
        TakeMedians(rows, static_cast<int>(image->samplesPerPixel));
        return true;
    });
}

// 0 can also mean an error, which only IpGetLastError tells apart: a page without a visible sheet
// is no error. In both cases `page` stays untouched.
int DetectWidth(const BriscaImage* image, PageBlock* page) {
    bool isFound = false;
    lastError = Tried([&] {
        if (!image || !image->IsSound() || image->bitsPerSample != 8 || !page) return false;
        const PixelRows rows = image->Rows();
        const auto found =
            ScannedSheet(rows, static_cast<int>(image->xResolution), {.countsInk = image->CountsInk()})
                .Paper();
        isFound = found.has_value();
        if (!isFound) return true;
        const RECT bounds = BoundsOf(*found, rows);
        *page = {.left = bounds.left,
                 .top = bounds.top,
                 .width = bounds.right - bounds.left,
                 .lines = bounds.bottom - bounds.top,
                 .middleX = static_cast<LONG>(std::lround(found->middleX * 2)),
                 .middleY = static_cast<LONG>(std::lround(found->middleY * 2)),
                 .pageWidth = found->width,
                 .pageLines = found->lines,
                 .angle = static_cast<LONG>(std::lround(found->angle * 1000))};
        return true;
    });
    return isFound;
}

int BrightnessToSlicelevel(int darkness) {
    return std::clamp(darkness, 1, 254);
}

void BinalizeRectEx(const BriscaImage* image, BYTE* output, const BinaliseBlock* block) {
    lastError = Tried([&] {
        if (!IsGrey(image) || !output || !block) return false;
        constexpr int reach = 32;  // far enough to fill large letters
        if (block->mode == BinaliseBlock::BySurroundings)
            BinariseText(*image, output, reach, static_cast<int>(block->brightness));
        else
            ByThreshold(GreyRows(*image), {output, BriscaBitRowBytes(image->width)},
                        255 - static_cast<int>(std::min<DWORD>(block->sliceLevel, 254)));
        return true;
    });
}

void BinFilter(const BriscaImage* image, BYTE* output, const BinFilterBlock* block) {
    ChangeRows(image, output, [&](const WritableRows& page) {
        if (image->bitsPerSample != 1 || !block) return false;
        // Each filter works on what the one before has left, so specks are removed before thin
        // lines are thickened. Without filters the page is just copied.
        if (block->filters & BinFilterBlock::Specks)
            RemoveDust(page, static_cast<int>(block->largestSpeck), static_cast<int>(image->xResolution));
        if (block->filters & BinFilterBlock::Holes) RemoveHoles(page, static_cast<int>(image->xResolution));
        if (block->filters & BinFilterBlock::ThinLines) ThickenThinLines(page);
        return true;
    });
}

// Answers 0 on bad arguments, so a failed call doesn't pass for a blank page. A `whole` of 0 is
// refused because any share times 0 would be within `most`.
int IsBlankPageEx2(const BriscaImage* image, const BlankPageBlock* block) {
    bool isBlank = false;
    lastError = Tried([&] {
        if (!image || !image->IsSound() || !block || block->whole == 0 || block->innerArea > 100)
            return false;
        isBlank = ShareOfPrint(*image, *block) * block->whole <= block->most;
        return true;
    });
    return isBlank;
}
