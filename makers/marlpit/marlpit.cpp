#include "makers/marlpit/marlpit.h"

#include <algorithm>
#include <exception>
#include <iterator>
#include <span>
#include <vector>

#include "imaging/bitonal/bitonal.h"
#include "imaging/row_bands.h"
#include "platform/drawing/light.h"
#include "platform/system/module.h"

namespace {

enum Answer { Done = 0, WrongParameters = 1, Failed = 2 };

bool IsSound(const MarlpitImage* image, DWORD bits) {
    return image && image->size == MarlpitImage{}.size && image->pixels && image->bits == bits &&
           image->width > 0 && image->width < 0x10000 && image->lines > 0 && image->lines < 0x1000000 &&
           std::uint64_t{image->bytesPerLine} * 8 >= std::uint64_t{image->width} * bits;
}

int InkOf(DWORD light) {
    return 256 - static_cast<int>(std::clamp<DWORD>(light, 1, 255));
}

// Patterns crowd their levels, which would make photos much lighter than they are. So most of a level comes from its
// rank, as if all were spread evenly, and a quarter from the pattern.
std::vector<std::uint8_t> LevelsOf(std::span<const BYTE> pattern) {
    std::vector<std::uint8_t> levels;
    for (const BYTE light : pattern) {
        const auto lighter = std::ranges::count_if(pattern, [&](BYTE other) { return other > light; });
        const auto same = std::ranges::count(pattern, light);
        const auto even = (2 * lighter + same) * 255 / (2 * std::ssize(pattern));
        levels.push_back(static_cast<std::uint8_t>((3 * even + InkOf(light)) / 4));
    }
    return levels;
}

bool Binarise(const bitonal::GreyPage& page, const MarlpitBinarization& how,
              const bitonal::BlackPage& result) {
    switch (how.method) {
        case MarlpitBinarization::FixedThreshold:
            bitonal::ByThreshold(page, result, static_cast<int>(how.threshold));
            return true;
        case MarlpitBinarization::ErrorDiffusion: bitonal::ByErrorDiffusion(page, result); return true;
        case MarlpitBinarization::DitherPattern: {
            if (!how.pattern || how.pattern[0] == 0 || how.pattern[1] == 0) return false;
            const int width = how.pattern[0], height = how.pattern[1];
            const auto size = static_cast<std::size_t>(width * height);
            bitonal::ByPattern(page, result, {width, height, LevelsOf({how.pattern + 2, size})});
            return true;
        }
        case MarlpitBinarization::DynamicThreshold: {
            if (!how.dynamic) return false;
            const MarlpitDynamic& dynamic = *how.dynamic;
            const int faintest = static_cast<int>(std::min<DWORD>(dynamic.faintest, 159));
            const int black = faintest + 96;
            bitonal::ByNeighbourhood(
                page, result,
                {.reach = static_cast<int>(std::min<DWORD>(dynamic.reach, 40)),
                 .margin = static_cast<int>(std::min<DWORD>(dynamic.margin, 255)),
                 .darkPaper = InkOf(dynamic.darkPaper),
                 .marginOnDark = static_cast<int>(std::min<DWORD>(dynamic.marginOnDark, 255)),
                 .alwaysBlack = black,
                 .faintest = faintest,
                 .blackest = black});
            return true;
        }
        default: return false;
    }
}

// The ink that is left: the more colour a pixel has, the lighter it becomes, so coloured lines are paper and
// black stays.
bitonal::FilteredPage DropColours(const MarlpitImage& image, bool dropsAll) {
    const int width = static_cast<int>(image.width);
    bitonal::FilteredPage result({nullptr, width, static_cast<int>(image.lines), image.width});
    ForRowBands(result.lines, image.bytesPerLine, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const BYTE* pixel = image.pixels + static_cast<std::size_t>(y) * image.bytesPerLine;
            std::uint8_t* ink = result.Row(y);
            if (dropsAll) {
                for (int x = 0; x < width; ++x, pixel += 3) {
                    const int lightest = std::max(std::max(pixel[0], pixel[1]), pixel[2]);
                    const int darkest = std::min(std::min(pixel[0], pixel[1]), pixel[2]);
                    ink[x] = static_cast<std::uint8_t>(255 - std::min(2 * lightest - darkest, 255));
                }
            } else {
                for (int x = 0; x < width; ++x, pixel += 3)
                    ink[x] = static_cast<std::uint8_t>(255 - LightOf(pixel[0], pixel[1], pixel[2]));
            }
        }
    });
    return result;
}

template <typename Work>
int Answered(Work work) {
    try {
        return work();
    } catch (const std::exception&) {
        return Failed;
    }
}

}  // namespace

int Marlpit_DropoutColor(const MarlpitImage* image, const MarlpitDropout* options, MarlpitImage* result,
                         int) {
    if (!IsSound(image, 24) || image->kind != MarlpitImage::Light || !options || !result || !result->pixels)
        return WrongParameters;
    if (!options->greyOutput && !options->binarization) return WrongParameters;
    return Answered([&] {
        const bitonal::FilteredPage ink =
            DropColours(*image, options->method >> 16 == MarlpitDropout::AllColours);
        result->kind = MarlpitImage::Light;
        result->bits = options->greyOutput ? 8 : 1;
        result->width = image->width;
        result->lines = image->lines;
        result->bytesPerLine =
            options->greyOutput ? (image->width + 3) / 4 * 4 : (image->width + 31) / 32 * 4;
        result->byteCount = result->bytesPerLine * result->lines;
        std::vector<std::uint8_t> black;
        const std::uint8_t* row = ink.pixels.data();
        std::size_t rowBytes = image->width;
        if (!options->greyOutput) {
            rowBytes = (image->width + 7) / 8;
            black.resize(rowBytes * result->lines);
            if (!Binarise(ink, *options->binarization, {black.data(), rowBytes})) return WrongParameters;
            row = black.data();
        }
        for (DWORD y = 0; y < result->lines; ++y, row += rowBytes) {
            std::transform(row, row + rowBytes, result->pixels + std::size_t{y} * result->bytesPerLine,
                           [](std::uint8_t samples) { return static_cast<BYTE>(~samples); });
        }
        return Done;
    });
}

int Marlpit_Binarization(const MarlpitImage* image, const MarlpitBinarization* options, MarlpitImage* result,
                         int) {
    if (!IsSound(image, 8) || image->kind != MarlpitImage::Ink || !IsSound(result, 1) || !options)
        return WrongParameters;
    if (result->width != image->width || result->lines != image->lines) return WrongParameters;
    return Answered([&] {
        const bitonal::GreyPage page{image->pixels, static_cast<int>(image->width),
                                     static_cast<int>(image->lines), image->bytesPerLine};
        return Binarise(page, *options, {result->pixels, result->bytesPerLine}) ? Done : WrongParameters;
    });
}

ExportTable ModuleExports() {
    return {
        {"Marlpit_DropoutColor", Marlpit_DropoutColor},
        {"_Marlpit_Binarization@16", Marlpit_Binarization},
    };
}
