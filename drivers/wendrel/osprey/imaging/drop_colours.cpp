#include "drivers/wendrel/osprey/imaging/drop_colours.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "imaging/row_bands.h"
#include "platform/drawing/light.h"

namespace {

// Degrees, as in MCDCondition.
double HueOf(int red, int green, int blue, int chroma) {
    const double step = 60.0 / chroma;
    const int lightest = std::max({red, green, blue});
    if (lightest == red) return (green - blue) * step + (green < blue ? 360 : 0);
    return lightest == green ? 120 + (blue - red) * step : 240 + (red - green) * step;
}

bool IsNear(const MCDCondition& condition, double hue) {
    return std::ranges::any_of(condition.hues, [&](LONG wanted) {
        const double apart = std::abs(hue - wanted);
        return wanted >= 0 && std::min(apart, 360 - apart) <= condition.tolerance;
    });
}

// How much of a dot goes, from 0 to 256. Black print has a touch of colour, too.
int ShareOf(int chroma, int ink) {
    constexpr int black = 25, coloured = 45, whole = 256;  // percent of the ink
    return ink ? std::clamp((100 * chroma / ink - black) * whole / (coloured - black), 0, whole) : 0;
}

}  // namespace

// A line is as red at its pale edges as in its middle: what counts is how much of the ink is colour.
DroppedColours::DroppedColours(const MCDCondition& condition) {
    constexpr int faintest = 2 * step;
    for (int red = 0; red < 256; red += step)
        for (int green = 0; green < 256; green += step)
            for (int blue = 0; blue < 256; blue += step) {
                const int darkest = std::min({red, green, blue}),
                          chroma = std::max({red, green, blue}) - darkest;
                if (chroma < faintest || !IsNear(condition, HueOf(red, green, blue, chroma))) continue;
                shares_[PlaceOf(red, green, blue)] =
                    static_cast<std::uint16_t>(ShareOf(chroma, 255 - darkest));
            }
}

// What most of the page is like, by some of its dots. What lies behind the paper is darker.
DroppedColours::Colour DroppedColours::FindPaper(const PageImage& page) {
    constexpr int stride = 4, darkest = 100;
    struct Dots {
        std::int64_t count = 0;
        std::array<std::int64_t, 3> sums{};
    };
    std::vector<Dots> alike(steps * steps * steps);
    for (int y = 0; y < page.lines; y += stride)
        for (int x = 0; x < page.width; x += stride) {
            const std::uint8_t* const dot = page.Row(y) + 3 * x;
            if (LightOf(dot[0], dot[1], dot[2]) < darkest) continue;
            Dots& dots = alike[PlaceOf(dot[0], dot[1], dot[2])];
            ++dots.count;
            for (std::size_t i = 0; i < 3; ++i) dots.sums[i] += dot[i];
        }
    const auto [count, sums] = *std::ranges::max_element(alike, {}, &Dots::count);
    if (count == 0) return {255, 255, 255};
    Colour paper{};
    for (std::size_t i = 0; i < 3; ++i) paper[i] = static_cast<int>(sums[i] / count);
    return paper;
}

// On yellowed paper all is a bit yellow: colours are what they would be on white.
PageImage DroppedColours::MakeGrey(const PageImage& page) const {
    const Colour paper = FindPaper(page);
    const int light = LightOf(paper[0], paper[1], paper[2]);
    std::array<std::array<std::uint8_t, 256>, 3> onWhite;
    for (std::size_t i = 0; i < 3; ++i)
        for (int level = 0; level < 256; ++level)
            onWhite[i][static_cast<std::size_t>(level)] =
                static_cast<std::uint8_t>(std::min(255 * level / std::max(paper[i], 1), 255));

    // Scanners see the three colours a bit beside each other: a black stroke is red at one edge and blue at the other, and
    // black with what is around.
    const auto shareAround = [&](int x, int y) {
        constexpr int reach = 1;
        Colour light{};
        int dots = 0;
        for (int row = std::max(y - reach, 0); row <= std::min(y + reach, page.lines - 1); ++row)
            for (int column = std::max(x - reach, 0); column <= std::min(x + reach, page.width - 1);
                 ++column, ++dots)
                for (std::size_t i = 0; i < 3; ++i)
                    light[i] += onWhite[i][page.Row(row)[3 * column + static_cast<int>(i)]];
        const auto [least, most] = std::ranges::minmax(light);
        return ShareOf(most - least, 255 * dots - least);
    };

    PageImage result(page.width, page.lines, 8, 4);
    ForRowBands(page.lines, page.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const std::uint8_t* dot = page.Row(y);
            std::uint8_t* const grey = result.Row(y);
            for (int x = 0; x < page.width; ++x, dot += 3) {
                const int own = LightOf(dot[0], dot[1], dot[2]);
                int share = shares_[PlaceOf(onWhite[0][dot[0]], onWhite[1][dot[1]], onWhite[2][dot[2]])];
                if (share > 0) share = std::min(share, shareAround(x, y));
                grey[x] = static_cast<std::uint8_t>(own + (light - own) * share / 256);
            }
        }
    });
    return result;
}
