/*
 * Straightens a page, whitens what surrounds its paper, or cuts it down to paper or print. Process
 * first measures with FindSkew, FindPaper or FindPrint and then changes the page in place through
 * Replace, Clear or Cut. Settings are read by their place in the constructor's list, so the enums
 * in the header must keep the same order.
 */
#include "makers/processing/geometry_filters.h"

#include <cmath>

// ---- Deskew

Deskew::Deskew()
    : Engine({{"fill", 0xFFFFFF, "Fill corners with", {{"White", 0xFFFFFF}, {"Black", 0}}},
              {"direction",
               HorizontalSkew,
               "Straighten by",
               {{"Lines of text", HorizontalSkew}, {"Upright edges", VerticalSkew}, {"Both", AnySkew}}}}) {}

void Deskew::Process(Page& page) {
    constexpr double leastDegrees = 0.1;  // less can't be seen
    const double skew = FindSkew(page, static_cast<SkewDirection>(Get(Direction)));
    // This also catches the 0 of a skew that can't be told. At 0.1 degrees, 1000 dots rise by less
    // than 2.
    if (std::abs(skew) < leastDegrees) return;
    const Pixels& pixels = page.pixels;
    const BYTE fill = Get(FillColor) == 0 ? pixels.Black() : pixels.White();
    const TurnedArea whole = AllOf(pixels.AsRows(), skew);
    Pixels turned(pixels, fill);
    TurnUpright(pixels.AsRows(), whole, fill, turned.EditRow(0), turned.RowBytes());
    Replace(page, std::move(turned), whole);
}

// ---- Black overscan removal

BlackOverscanRemoval::BlackOverscanRemoval()
    : Engine({{"crop"}, {"color", 97}, {"grey", 70}, {"colorcontrast", 100}, {"greycontrast", 100}}) {}

int BlackOverscanRemoval::GetDarkest(const Pixels& pixels) const {
    if (pixels.IsBitonal()) return 127;
    const int contrast = std::max<int>(Get(pixels.IsColor() ? ColorContrast : GreyContrast), 1);
    const int threshold = Get(pixels.IsColor() ? ColorThreshold : GreyThreshold);
    // More contrast moves the threshold towards 128: 97 stays 97 at 100 percent and becomes 128 -
    // 3100 / 200 = 113 at 200.
    return 128 + (threshold - 128) * 100 / contrast;
}

void BlackOverscanRemoval::Process(Page& page) {
    const auto paper = FindPaper(page);
    if (!paper) return;
    const PixelRows rows = page.pixels.AsRows();
    const auto forBeside = [&](auto use) {
        for (int y = 0; y < rows.lines; ++y) {
            const auto [from, end] = PartOfRow(*paper, rows.width, y);
            use(y, 0, from);
            use(y, end, rows.width);
        }
    };
    constexpr BYTE white = 255;  // as corners are that were filled when the page was turned
    std::int64_t dots = 0, dark = 0;
    std::vector<BYTE> levels(rows.width);
    forBeside([&, darkest = GetDarkest(page.pixels)](int y, int from, int end) {
        if (from >= end) return;
        page.pixels.GetLevels(y, levels.data());
        for (int x = from; x < end; ++x) {
            dots += levels[x] != white;
            dark += levels[x] <= darkest;
        }
    });
    // Surroundings less than half dark are left alone. White isn't counted, so a page that was
    // whitened before can still be cut.
    if (2 * dark < dots) return;
    forBeside([&](int y, int from, int end) { page.pixels.Clear(y, from, end); });
    // Cutting comes last, as paper and rows describe the uncut page.
    if (Get(Crops)) Cut(page, BoundsOf(*paper, rows));
}

// ---- Crop

Crop::Crop() : Engine({{"keep", 0, "Keep", {{"The whole sheet", 0}, {"What is printed", 1}}}}) {}

void Crop::Process(Page& page) {
    const auto& paper = FindPaper(page);
    if (Get(0))
        Cut(page, FindPrint(page));
    else if (paper)
        Cut(page, BoundsOf(*paper, page.pixels.AsRows()));
}
