#include "drivers/wendrel/osprey/imaging/drop_colours.h"

#include <algorithm>
#include <cmath>
#include <mutex>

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

// What most of the page is like. What lies behind the paper is darker.
std::uint8_t FindPaper(const std::array<std::uint32_t, 256>& dots) {
    constexpr int darkest = 100;
    const auto most = std::max_element(dots.begin() + darkest, dots.end());
    return *most == 0 ? 255 : static_cast<std::uint8_t>(most - dots.begin());
}

}  // namespace

// A line is as red at its pale edges as in its middle: what counts is how much of the ink is colour. Black print has a touch
// of it, too.
DroppedColours::DroppedColours(const MCDCondition& condition) {
    constexpr int step = 256 / steps, faintest = 2 * step;
    constexpr int black = 15, coloured = 30, whole = 256;  // percent of the ink
    std::size_t place = 0;
    for (int red = 0; red < 256; red += step)
        for (int green = 0; green < 256; green += step)
            for (int blue = 0; blue < 256; blue += step, ++place) {
                const int darkest = std::min({red, green, blue}),
                          chroma = std::max({red, green, blue}) - darkest;
                if (chroma < faintest || !IsNear(condition, HueOf(red, green, blue, chroma))) continue;
                const int colour = 100 * chroma / (255 - darkest) - black;
                shares_[place] =
                    static_cast<std::uint16_t>(std::clamp(colour * whole / (coloured - black), 0, whole));
            }
}

PageImage DroppedColours::MakeGrey(const PageImage& page) const {
    PageImage result(page.width, page.lines, 8, 4);
    std::array<std::uint32_t, 256> dots{};  // that stay, by their light
    std::mutex lock;
    ForRowBands(page.lines, page.rowBytes, [&](int first, int end) {
        std::array<std::uint32_t, 256> own{};
        for (int y = first; y < end; ++y) {
            const std::uint8_t* dot = page.Row(y);
            std::uint8_t* const grey = result.Row(y);
            for (int x = 0; x < page.width; ++x, dot += 3) {
                grey[x] = LightOf(dot[0], dot[1], dot[2]);
                own[grey[x]] += ShareOf(dot) == 0;
            }
        }
        const std::lock_guard guard(lock);
        std::ranges::transform(dots, own, dots.begin(), std::plus());
    });
    const int paper = FindPaper(dots);
    ForRowBands(page.lines, page.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const std::uint8_t* dot = page.Row(y);
            std::uint8_t* const grey = result.Row(y);
            for (int x = 0; x < page.width; ++x, dot += 3)
                grey[x] = static_cast<std::uint8_t>(grey[x] + (paper - grey[x]) * ShareOf(dot) / 256);
        }
    });
    return result;
}
