#include "makers/processing/geometry_filters.h"

#include <algorithm>
#include <cmath>

#include "imaging/turn_upright.h"

// ---- Deskew

Deskew::Deskew()
    : Engine({{"fill", 0xFFFFFF, "Fill corners with", {{"White", 0xFFFFFF}, {"Black", 0}}},
              {"direction",
               HorizontalSkew,
               "Straighten by",
               {{"Lines of text", HorizontalSkew}, {"Upright edges", VerticalSkew}, {"Both", AnySkew}}}}) {}

static Pixels Turned(const Pixels& page, double degrees, BYTE fill) {
    const int width = page.Width(), rows = page.Rows(), bits = page.IsBitonal() ? 1 : page.IsColor() ? 24 : 8;
    Pixels turned(page, fill);
    TurnUpright({page.Row(0), page.RowBytes(), width, rows, bits},
                {(width - 1) / 2.0, (rows - 1) / 2.0, width, rows, degrees}, fill, turned.EditRow(0),
                turned.RowBytes());
    return turned;
}

void Deskew::Process(Page& page) {
    constexpr double leastDegrees = 0.1;  // less can't be seen
    const double skew = FindSkew(page.pixels, static_cast<SkewDirection>(Get(Direction)));
    if (std::abs(skew) < leastDegrees) return;
    page.pixels = Turned(page.pixels, skew, Get(FillColor) == 0 ? page.pixels.Black() : page.pixels.White());
}

// ---- Black overscan removal. A border is what is dark from an edge on and ends within a quarter of the page

static void ClearUpperBorder(Pixels& pixels, int darkest, bool fromBelow) {
    const int width = pixels.Width(), rows = pixels.Rows(), most = rows / 4;
    const auto row = [&](int depth) { return fromBelow ? rows - 1 - depth : depth; };
    std::vector<BYTE> levels(width);
    std::vector<int> depths(width);  // of the border, in each column
    for (int depth = 0; depth < most; ++depth) {
        pixels.GetLevels(row(depth), levels.data());
        for (int x = 0; x < width; ++x) depths[x] += depths[x] == depth && levels[x] <= darkest;
    }
    for (int depth = 0; depth < most; ++depth) {
        const auto isBorder = [&](int end) { return end > depth && end < most; };
        for (auto end = depths.begin(); end != depths.end();) {
            const auto begin = std::find_if(end, depths.end(), isBorder);
            end = std::find_if_not(begin, depths.end(), isBorder);
            pixels.Clear(row(depth), static_cast<int>(begin - depths.begin()),
                         static_cast<int>(end - depths.begin()));
        }
    }
}

static void ClearSideBorders(Pixels& pixels, int darkest) {
    const int width = pixels.Width(), most = width / 4;
    std::vector<BYTE> levels(width);
    const auto isLight = [&](BYTE level) { return level > darkest; };
    for (int y = 0; y < pixels.Rows(); ++y) {
        pixels.GetLevels(y, levels.data());
        const auto left = std::ranges::find_if(levels, isLight) - levels.begin();
        const auto right = std::find_if(levels.rbegin(), levels.rend(), isLight) - levels.rbegin();
        if (left < most) pixels.Clear(y, 0, static_cast<int>(left));
        if (right < most) pixels.Clear(y, width - static_cast<int>(right), width);
    }
}

BlackOverscanRemoval::BlackOverscanRemoval()
    : Engine({{"crop"}, {"color", 97}, {"grey", 70}, {"colorcontrast", 100}, {"greycontrast", 100}}) {}

int BlackOverscanRemoval::GetDarkest(const Pixels& pixels) const {
    if (pixels.IsBitonal()) return 127;
    const int contrast = std::max<int>(Get(pixels.IsColor() ? ColorContrast : GreyContrast), 1);
    const int threshold = Get(pixels.IsColor() ? ColorThreshold : GreyThreshold);
    return 128 + (threshold - 128) * 100 / contrast;
}

// Upper and lower borders go first: then those at the sides begin at the edge everywhere.
void BlackOverscanRemoval::Process(Page& page) {
    const int darkest = GetDarkest(page.pixels);
    if (Get(Crops)) page.pixels = page.pixels.Part(FindPaper(page.pixels, darkest));
    ClearUpperBorder(page.pixels, darkest, false);
    ClearUpperBorder(page.pixels, darkest, true);
    ClearSideBorders(page.pixels, darkest);
}

// ---- Crop

Crop::Crop() : Engine({{"keep", 0, "Keep", {{"The whole sheet", 0}, {"What is printed", 1}}}}) {}

void Crop::Process(Page& page) {
    page.pixels = page.pixels.Part(Get(0) ? FindPrint(page.pixels) : FindPaper(page.pixels, 100));
}
