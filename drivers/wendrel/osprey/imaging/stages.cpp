// What the computer does with the pages of a scan, from the settings.
#include <algorithm>
#include <cstdlib>

#include "drivers/wendrel/osprey/imaging/filter_sheets.h"

using namespace wendrel;

namespace {

// The back is put at the same side of the front, however the page is turned behind the scan.
BYTE PlacementOf(TagLong kind, TagLong orientation) {
    constexpr BYTE turned[][4] = {
        {0, 1, 2, 3}, {2, 3, 1, 0}, {1, 0, 3, 2}, {3, 2, 0, 1}};  // by quarter turns
    return turned[(orientation - 1) % 4][std::clamp<TagLong>(kind, 0, 3)];
}

}  // namespace

PictureFilters OspreyDriverC::MakePictureFilters() {
    PictureFilters filters;
    for (const int window : {1, 2, -1, -2}) {
        const bool isSecond = std::abs(window) == 2;
        if (isSecond && !plan_.hasTwoPictures) continue;
        // Auto colour goes by the settings for pages in black and white.
        filters[WindowNumberOf(window)] = MakePictureFilter(plan_.isAutoColour ? 2 * window : window);
    }
    return filters;
}

// What the scanner leaves to the computer. That looks at shades: in black and white nobody can tell a dark page from what
// lies behind it.
PictureFilter OspreyDriverC::MakePictureFilter(int window) {
    const KeyValue selected(GetTag(tag::Window), window);
    const ScannedArea page = WendrelDriverC::GetScannedArea();
    const SDKRatC resolution = GetScannedResolution();
    const auto dots = [&](std::uint32_t units) {
        return static_cast<int>((SDKRatC(units) * resolution / 1200).Whole());
    };
    PictureFilter picture{.filter = MakeSideFilter(*this, window, plan_.HasFilters()),
                          .dotsPerInch = static_cast<int>(resolution.Whole()),
                          .width = dots(page.width),
                          .lines = dots(page.length),
                          .isNegative = IsOn("ReverseImage"),
                          .dropOut = static_cast<int>(GetTagLong("MCDList"))};
    ZELK_IMG_PRM& how = picture.filter.parameters;
    how.deskew = plan_.straightens;
    how.isOnWhite = plan_.asksPrint;
    how.smoothing = GetTagLong("Deskew2") == 3;
    how.crop = plan_.crops;
    if (how.crop)  // parts of the page have no place then
        for (ZELK_SUB_PRM& part : how.subAreas) part.enable = 0;
    how.invert = 0;
    how.noise_kind = GetTagLong("NoiseKind") == 2 || !IsOn("NoiseReduction");
    if (plan_.keepsSize) {  // the paper is found, but not turned
        how.crop = 0;
        if (!how.deskew) how.deskew = 2;
    }
    how.gamma = 0;
    if (plan_.HasFilters() && picture.filter.scannedBits > 1) ChooseCurves(IsImageType(ColourImage), how);
    if (picture.dropOut >= 0) picture.filter.scannedBits = 24;
    return picture;
}

void OspreyDriverC::AddStages(PageStages& stages) {
    WendrelDriverC::AddStages(stages);
    if (plan_.resetsCounter != 0 && plan_.resetsCounter < Separator) stages.push_back(MakeCodeWatch());
    if (!plan_.NeedsWholePages()) return;
    SheetFilters how{.plan = plan_};
    if (plan_.isAutoColour) {
        how.colour = filters_;
        const auto resolution = static_cast<int>(GetTagByName("SubResolutionAutoColor").GetRat().Whole());
        for (auto& [number, picture] : how.colour) {
            const KeyValue side(GetTag(tag::Window), number < BackWindow ? 1 : -1);
            picture.dotsPerInch = resolution;
            ChooseCurves(true, picture.filter.parameters);
        }
        how.colours = {.colorRatio = static_cast<WORD>(GetTagLong("ColorPixelRatioHScroll")),
                       .margin = static_cast<WORD>(Dots(5, GetTag(tag::XResolution).GetRat().Whole())),
                       .ignoreBackColor = IsOn("IgnoreBackColor")};
    }
    for (const auto& [number, picture] : filters_)
        if (picture.dropOut >= 0) how.dropped.emplace(dropOuts_.items[picture.dropOut]);
    how.blanks.inkRatio = static_cast<WORD>(GetTagLong("RemoveBlankPageRatioHScroll"));
    how.placement.placement = PlacementOf(GetTagLong("DoubleExposureKind"), GetTagLong("TotalOrientation"));
    stages.insert(stages.begin(), std::make_unique<FilterSheets>(mink_, std::move(how), chosen_, log_));
}
