// The mode word names the way in its highest four bits:
//
//     0         fixed threshold  0 to 7: threshold
//     1         text             0 to 2: how much a stroke must stand out; 8, 9: how faint it may be;
//                                12: closes gaps
//     2         forms            0 to 7: threshold; 8 to 15: how slowly it follows the paper
//     8, 9, 10  halftones        0 to 7: threshold; 8 to 15: contrast; 16 to 22: outlines;
//                                23, 24 to 26: pattern
//
// Thresholds are those of light: pixels below are black.
#include "makers/tarvick/process.h"

#include <algorithm>
#include <array>
#include <random>

#include "imaging/specks.h"

using namespace bitonal;

namespace {

enum Way { Fixed = 0, Text = 1, Forms = 2, Dither = 8, Diffusion = 9, Random = 10 };

constexpr int Bits(DWORD word, int first, int count) {
    return static_cast<int>(word >> first & ((1u << count) - 1));
}

std::optional<Filter> FilterOf(const RureZevRequest& request) {
    switch (request.filter) {
        case 0x02330000: return Filter::Average3x3;
        case 0x02350000: return Filter::Average3x5;
        case 0x01330000: return Filter::Emphasis3x3;
    }
    switch (Bits(request.options, 16, 2)) {
        case 1: return Filter::Average3x3;
        case 2: return Filter::Average3x5;
        default: return {};
    }
}

// A threshold of 128 and a contrast of 128 leave everything as it is.
std::array<std::uint8_t, 256> TonesOf(DWORD mode) {
    const int threshold = Bits(mode, 0, 8), contrast = Bits(mode, 8, 8);
    std::array<std::uint8_t, 256> tones;
    for (int ink = 0; ink < 256; ++ink) {
        const int value = 128 + (ink - 128) * contrast / 128 + threshold - 128;
        tones[static_cast<std::size_t>(ink)] = static_cast<std::uint8_t>(std::clamp(value, 0, 255));
    }
    return tones;
}

// Ordered patterns: large and small dots, and the same turned by a quarter.
constexpr int patternSize = 8;
std::array<std::uint8_t, patternSize * patternSize> DitherLevels(int number) {
    std::array<std::uint8_t, patternSize * patternSize> levels;
    for (int y = 0; y < patternSize; ++y) {
        for (int x = 0; x < patternSize; ++x) {
            const int across = number & 1 ? x + y : x, down = number & 1 ? y - x + patternSize : y;
            int rank = 0;  // each bit of the position counts less than the one before it
            for (int bit = 0; bit < 3; ++bit) {
                const int weight = number & 2 ? bit : 2 - bit;
                rank |= ((across ^ down) >> bit & 1) << (2 * weight + 1) | (down >> bit & 1) << (2 * weight);
            }
            levels[static_cast<std::size_t>(y * patternSize + x)] = static_cast<std::uint8_t>(4 * rank + 2);
        }
    }
    return levels;
}

// Noise that repeats after 64 pixels, in dots of one pixel or of two by two.
constexpr int noiseSize = 64;
std::vector<std::uint8_t> NoiseLevels(int dot) {
    std::minstd_rand random(1);
    std::vector<std::uint8_t> levels(noiseSize * noiseSize);
    for (int y = 0; y < noiseSize; ++y) {
        for (int x = 0; x < noiseSize; ++x) {
            auto& level = levels[static_cast<std::size_t>(y * noiseSize + x)];
            if (x % dot == 0 && y % dot == 0)
                level = static_cast<std::uint8_t>(random() % 254 + 1);
            else
                level = levels[static_cast<std::size_t>((y - y % dot) * noiseSize + x - x % dot)];
        }
    }
    return levels;
}

void MakeHalftone(const GreyPage& page, const BlackPage& result, DWORD mode) {
    const FilteredPage toned = Map(page, TonesOf(mode));
    const int outline = 2 * Bits(mode, 16, 7);
    switch (Bits(mode, 28, 4)) {
        case Dither:
            return ByPattern(toned, result, {patternSize, patternSize, DitherLevels(Bits(mode, 24, 3))},
                             outline);
        case Random:
            return ByPattern(toned, result, {noiseSize, noiseSize, NoiseLevels(Bits(mode, 23, 1) ? 1 : 2)},
                             outline);
        default: return ByErrorDiffusion(toned, result, outline);
    }
}

}  // namespace

bool Process(const RureZevRequest& request) {
    if (!request.input || !request.output || request.width == 0 || request.lines == 0 ||
        request.width > 0xFFFF)
        return false;
    const DWORD mode = request.mode;
    GreyPage page{request.input, static_cast<int>(request.width), static_cast<int>(request.lines),
                  request.width};
    const BlackPage result{request.output, (std::size_t{request.width} + 31) / 32 * 4};

    std::optional<FilteredPage> filtered;
    if (const auto filter = FilterOf(request)) page = filtered.emplace(Apply(*filter, page));
    const int level = 256 - std::max(Bits(mode, 0, 8), 1);
    switch (Bits(mode, 28, 4)) {
        case Fixed: ByThreshold(page, result, level); break;
        case Text: {
            if (Bits(mode, 12, 1)) page = filtered.emplace(CloseGaps(page));
            ByNeighbourhood(page, result,
                            {.reach = 10, .margin = 32 + 4 * Bits(mode, 0, 3) - 6 * Bits(mode, 8, 2)});
            break;
        }
        case Forms:
            ByNeighbourhood(page, result, {.reach = 4 + Bits(mode, 8, 8) / 8, .margin = level / 4});
            break;
        case Dither:
        case Diffusion:
        case Random: MakeHalftone(page, result, mode); break;
        default: return false;
    }
    if (const int patches = Bits(request.options, 1, 4)) {
        const int size = patches & 8 ? 5 : patches & 4 ? 4 : patches & 2 ? 3 : 2;
        RemoveSpecks({result.pixels, result.rowBytes, page.width, page.lines}, size);
    }
    return true;
}
