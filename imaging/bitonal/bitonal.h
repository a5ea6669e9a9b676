// Black and white from grey, for the makers' libraries. All ways work on ink: 0 is white paper, 255 is black.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace bitonal {

struct GreyPage {
    const std::uint8_t* ink;
    int width, lines;
    std::size_t rowBytes;
    const std::uint8_t* Row(int y) const { return ink + static_cast<std::size_t>(y) * rowBytes; }
};

// 1 is black, the leftmost pixel is the highest bit.
struct BlackPage {
    std::uint8_t* pixels;
    std::size_t rowBytes;
    std::uint8_t* Row(int y) const { return pixels + static_cast<std::size_t>(y) * rowBytes; }
};

// Pixels whose neighbours on both sides differ by more than this belong to an outline. In halftones they
// become black or white by their own ink, so that letters stay sharp.
inline constexpr int noOutlines = 255;

// Black from `level` on.
void ByThreshold(const GreyPage& page, const BlackPage& result, int level);

// `levels`, row after row, repeat over the whole page.
struct Pattern {
    int width, height;
    std::span<const std::uint8_t> levels;
};
void ByPattern(const GreyPage& page, const BlackPage& result, const Pattern& pattern,
               int outline = noOutlines);

// Hands what a pixel is too dark or too light by on to its neighbours.
void ByErrorDiffusion(const GreyPage& page, const BlackPage& result, int outline = noOutlines);

// Black is what has more ink than the square of pixels around it.
struct Neighbourhood {
    int reach;              // to each side, up to 40 pixels
    int margin;             // that much more
    int darkPaper = 255;    // where the mean is above this ...
    int marginOnDark = 0;   // ... this counts instead
    int alwaysBlack = 144;  // whatever is close by, on white paper; on darker paper it takes as much more
    int faintest = 1;       // less ink is white
    int blackest = 255;     // more ink is black on any paper
};
// For print on paper: the lighter, the more it takes to become black; in a shadow there is less to have.
constexpr Neighbourhood AroundText(int reach, int lighter) {
    constexpr int shadow = 60;
    return {.reach = reach,
            .margin = std::max(34 + lighter / 4, 4),
            .darkPaper = shadow,
            .marginOnDark = std::max(20 + lighter / 8, 4),
            .alwaysBlack = 144 + lighter / 2};
}
void ByNeighbourhood(const GreyPage& page, const BlackPage& result, const Neighbourhood& around);

// ---- Before and after

// Grey pages that filters have made.
struct FilteredPage {
    explicit FilteredPage(const GreyPage& page)
        : pixels(static_cast<std::size_t>(page.width) * static_cast<std::size_t>(page.lines)),
          width(page.width),
          lines(page.lines) {}
    operator GreyPage() const { return {pixels.data(), width, lines, static_cast<std::size_t>(width)}; }
    std::uint8_t* Row(int y) {
        return pixels.data() + static_cast<std::size_t>(y) * static_cast<std::size_t>(width);
    }

    std::vector<std::uint8_t> pixels;
    int width, lines;
};

enum class Filter { Average3x3, Average3x5, Emphasis3x3 };
FilteredPage Apply(Filter filter, const GreyPage& page);
// Fine patterns, as cheques have them for a ground, become an even tone. Print is wide enough to stand out as before.
FilteredPage Blurred(const GreyPage& page);
FilteredPage CloseGaps(const GreyPage& page);  // of one pixel in strokes, such as a ball-point pen leaves
FilteredPage Map(const GreyPage& page, std::span<const std::uint8_t, 256> tones);

}  // namespace bitonal
