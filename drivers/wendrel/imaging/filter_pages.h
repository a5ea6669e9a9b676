// The stage in which the host filters pages while the scanner goes on. The back of a sheet is turned and cut as its front
// was found to lie.
#pragma once

#include <optional>

#include "drivers/wendrel/imaging/filter_parameters.h"
#include "drivers/wendrel/imaging/mink_library.h"
#include "kit/scan/whole_page_stage.h"

namespace tag {
inline constexpr int PageSide = 1794;  // 1 front, 0 back; goes no further than this stage
}

// The back as its front was found to lie: seen from there, left and right change places.
void LieAsFront(ZELK_IMG_PRM& back, const ZELK_IMG_PRM& front, int width);

void ClipAreas(ZELK_IMG_PRM& how, int lines);  // the sheet may be shorter than they thought

struct PageFilters {
    SideFilter front, back;
    int dotsPerInch = 200;
    int width = 0, lines = 0;  // of a page that is straightened but not cropped
};

class FilterPages final : public WholePageStage {
  public:
    // `mink` stays loaded while the stage runs.
    FilterPages(const MinkLibrary& mink, const PageFilters& filters) : mink_(mink), filters_(filters) {}

  private:
    void Process(WholePage page) override;
    ZELK_IMG_PRM ParametersFor(bool isFront, int width, int lines);

    const MinkLibrary& mink_;
    const PageFilters filters_;
    std::optional<ZELK_IMG_PRM> front_;  // how the front of this sheet lay
};
