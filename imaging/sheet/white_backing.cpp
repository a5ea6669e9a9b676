/*
 * Widens a tilted paper rectangle until it also covers the print outside it. Every second pixel of
 * every second row that stands out is turned into the rectangle's own directions and, if outside,
 * counted in strips one millimetre wide, sideways and up and down. The outermost strips with
 * enough dots set the new edges, which never move inwards. The angle stays as it was.
 */
#include "imaging/sheet/white_backing.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "imaging/sheet/outline.h"

std::optional<PaperPlace> WithPrintBeside(const PaperPlace& tinted, const PixelRows& image, int dotsPerInch,
                                          const SheetView& view) {
    constexpr int step = 2;
    const double angle = tinted.angle * std::numbers::pi / 180, cosine = std::cos(angle),
                 sine = std::sin(angle);
    // Twice the diagonal, so for a middle on the image `right + reach` and `below + reach` can't
    // be negative or pass the last strip.
    const double millimetre = dotsPerInch / 25.4, reach = 2 * std::hypot(image.width, image.lines);
    const auto places = static_cast<std::size_t>(2 * reach / millimetre) + 1;
    std::vector<int> across(places),
        down(places);  // printed dots beside it, in each millimetre from the middle on
    std::int64_t inside = 0;
    const BackingContrast contrast(image, view);
    std::vector<std::uint8_t> row(static_cast<std::size_t>(image.width));
    for (int y = 0; y < image.lines; y += step) {
        contrast.ReadRow(y, row.data());
        for (int x = 0; x < image.width; x += step) {
            if (row[static_cast<std::size_t>(x)] <= view.whiteNoise) continue;
            const double right = (x - tinted.middleX) * cosine + (y - tinted.middleY) * sine,
                         below = (y - tinted.middleY) * cosine - (x - tinted.middleX) * sine;
            const bool isBeside = 2 * std::abs(right) > tinted.width + millimetre,
                       isAboveOrBelow = 2 * std::abs(below) > tinted.lines + millimetre;
            if (isBeside) ++across[static_cast<std::size_t>((right + reach) / millimetre)];
            if (isAboveOrBelow) ++down[static_cast<std::size_t>((below + reach) / millimetre)];
            inside += !isBeside && !isAboveOrBelow;
        }
    }
    // Each sample stands for four pixels, and half the rectangle must stand out: 1000 by 1000
    // needs 125000 of its 250000 samples.
    if (2 * inside * step * step < std::int64_t{tinted.width} * tinted.lines) return std::nullopt;

    // From the middle to the first and the last place with more than a grain of dust, and a little paper around it.
    const auto ends = [&, margin = 3 * millimetre](const std::vector<int>& dots, int size) {
        // At 300 dots per inch a millimetre is 11.8 dots, so 35 samples are enough: 140 pixels
        // against 139.5.
        const auto isPrint = [&](int count) { return count * step * step > millimetre * millimetre; };
        const auto first = std::ranges::find_if(dots, isPrint) - dots.begin();
        const auto behind = std::find_if(dots.rbegin(), dots.rend(), isPrint).base() - dots.begin();
        // Without print `first` is past the last strip and `behind` is 0, so min and max keep the
        // old edges.
        return std::pair(std::min(static_cast<double>(first) * millimetre - reach - margin, -size / 2.0),
                         std::max(static_cast<double>(behind) * millimetre - reach + margin, size / 2.0));
    };
    const auto [left, right] = ends(across, tinted.width);
    const auto [top, bottom] = ends(down, tinted.lines);
    const double middle = (left + right) / 2, centre = (top + bottom) / 2;
    return PaperPlace{{.middleX = tinted.middleX + middle * cosine - centre * sine,
                       .middleY = tinted.middleY + middle * sine + centre * cosine,
                       .width = static_cast<int>(std::lround(right - left)),
                       .lines = static_cast<int>(std::lround(bottom - top)),
                       .angle = tinted.angle}};
}
