#include "makers/processing/geometry_filters.h"

#include <algorithm>
#include <cmath>

// ---- Deskew

Deskew::Deskew()
    : Engine({{"keepsize", 1},
              {"fill", 0xFFFFFF, "Fill corners with", {{"White", 0xFFFFFF}, {"Black", 0}}},
              {"direction",
               HorizontalSkew,
               "Straighten by",
               {{"Lines of text", HorizontalSkew}, {"Upright edges", VerticalSkew}, {"Both", AnySkew}}}}) {}

void Deskew::Process(Page& page) {
    constexpr double leastDegrees = 0.1;  // less can't be seen
    const double skew = FindSkew(page.pixels, static_cast<SkewDirection>(Get(Direction)));
    if (std::abs(skew) < leastDegrees) return;
    page.pixels = Turned(page.pixels, skew, Get(FillColor) == 0 ? page.pixels.Black() : page.pixels.White());
}

// ---- Black overscan removal

BlackOverscanRemoval::BlackOverscanRemoval()
    : Engine({{"crop"}, {"color", 97}, {"grey", 70}, {"colorcontrast", 100}, {"greycontrast", 100}}) {}

// A border is what is dark from an edge of the page on and ends within a quarter of it. Upper and lower ones
// go first: then those at the sides begin at the edge everywhere.
void BlackOverscanRemoval::Process(Page& page) {
    Pixels& pixels = page.pixels;
    const int width = pixels.Width(), rows = pixels.Rows();
    const int contrast = std::max<int>(Get(pixels.IsColor() ? ColorContrast : GreyContrast), 1);
    const int threshold = Get(pixels.IsColor() ? ColorThreshold : GreyThreshold);
    const int darkest =
        pixels.IsBitonal() ? 127 : 128 + (threshold - 128) * 100 / contrast;  // that counts as dark

    std::vector<BYTE> levels(width);
    std::vector<int> depths(width);
    for (const bool upwards : {false, true}) {
        const auto row = [&](int depth) { return upwards ? rows - 1 - depth : depth; };
        std::ranges::fill(depths, 0);
        bool goesOn = true;
        for (int depth = 0; depth < rows / 4 && goesOn; ++depth) {
            goesOn = false;
            pixels.GetLevels(row(depth), levels.data());
            for (int x = 0; x < width; ++x) {
                if (depths[x] != depth || levels[x] > darkest) continue;
                ++depths[x];
                goesOn = true;
            }
        }
        const int deepest = *std::ranges::max_element(depths);
        for (int depth = 0; depth < deepest; ++depth) {
            for (int x = 0; x < width;) {
                const int begin = x;
                while (x < width && depths[x] > depth && depths[x] < rows / 4) ++x;
                pixels.Clear(row(depth), begin, x);
                if (x == begin) ++x;
            }
        }
    }
    for (int y = 0; y < rows; ++y) {
        pixels.GetLevels(y, levels.data());
        const auto isLight = [&](BYTE level) { return level > darkest; };
        const auto left = std::ranges::find_if(levels, isLight) - levels.begin();
        const auto right = std::find_if(levels.rbegin(), levels.rend(), isLight) - levels.rbegin();
        if (left < width / 4) pixels.Clear(y, 0, static_cast<int>(left));
        if (right < width / 4) pixels.Clear(y, width - static_cast<int>(right), width);
    }
}
