#include "makers/processing/geometry_filters.h"

#include <algorithm>
#include <cmath>

#include "imaging/page_search.h"

// ---- Deskew

Deskew::Deskew()
    : Engine({{"fill", 0xFFFFFF, "Fill corners with", {{"White", 0xFFFFFF}, {"Black", 0}}},
              {"direction",
               HorizontalSkew,
               "Straighten by",
               {{"Lines of text", HorizontalSkew}, {"Upright edges", VerticalSkew}, {"Both", AnySkew}}}}) {}

static Pixels Turned(const Pixels& page, double degrees, BYTE fill) {
    const int width = page.Width(), rows = page.Rows();
    Pixels turned(page, fill);
    TurnUpright(page.AsRows(), {(width - 1) / 2.0, (rows - 1) / 2.0, width, rows, degrees}, fill,
                turned.EditRow(0), turned.RowBytes());
    return turned;
}

void Deskew::Process(Page& page) {
    constexpr double leastDegrees = 0.1;  // less can't be seen
    const double skew = FindSkew(page.pixels, static_cast<SkewDirection>(Get(Direction)));
    if (std::abs(skew) < leastDegrees) return;
    page.pixels = Turned(page.pixels, skew, Get(FillColor) == 0 ? page.pixels.Black() : page.pixels.White());
}

// ---- Black overscan removal

BlackOverscanRemoval::BlackOverscanRemoval()
    : Engine({{"crop"}, {"color", 97}, {"grey", 70}, {"colorcontrast", 100}, {"greycontrast", 100}}) {}

int BlackOverscanRemoval::GetDarkest(const Pixels& pixels) const {
    if (pixels.IsBitonal()) return 127;
    const int contrast = std::max<int>(Get(pixels.IsColor() ? ColorContrast : GreyContrast), 1);
    const int threshold = Get(pixels.IsColor() ? ColorThreshold : GreyThreshold);
    return 128 + (threshold - 128) * 100 / contrast;
}

void BlackOverscanRemoval::Process(Page& page) {
    const auto paper = FindPage(page.pixels);
    if (!paper) return;
    const PixelRows rows = page.pixels.AsRows();
    const auto forBeside = [&](auto use) {
        for (int y = 0; y < rows.lines; ++y) {
            const auto [from, end] = PartOfRow(*paper, rows.width, y);
            use(y, 0, from);
            use(y, end, rows.width);
        }
    };
    std::int64_t dots = 0, dark = 0;
    std::vector<BYTE> levels(rows.width);
    forBeside([&, darkest = GetDarkest(page.pixels)](int y, int from, int end) {
        if (from >= end) return;
        page.pixels.GetLevels(y, levels.data());
        dots += end - from;
        dark += std::count_if(levels.begin() + from, levels.begin() + end,
                              [&](BYTE level) { return level <= darkest; });
    });
    if (2 * dark < dots) return;
    forBeside([&](int y, int from, int end) { page.pixels.Clear(y, from, end); });
    if (Get(Crops)) page.pixels = page.pixels.Part(BoundsOf(*paper, rows));
}

// ---- Crop

Crop::Crop() : Engine({{"keep", 0, "Keep", {{"The whole sheet", 0}, {"What is printed", 1}}}}) {}

void Crop::Process(Page& page) {
    page.pixels = page.pixels.Part(Get(0) ? FindPrint(page.pixels) : FindPaper(page.pixels));
}
