// The stage in which the host filters pages while the scanner goes on. The back of a sheet is turned and cut as its front
// was found to lie.
#pragma once

#include <deque>
#include <mutex>
#include <optional>

#include "drivers/wendrel/imaging/filter_parameters.h"
#include "drivers/wendrel/imaging/mink_library.h"
#include "kit/scan/whole_page_stage.h"

// The back as its front was found to lie: seen from there, left and right change places.
void LieAsFront(ZELK_IMG_PRM& back, const ZELK_IMG_PRM& front, int width);

void ClipAreas(ZELK_IMG_PRM& how, int lines);  // the sheet may be shorter than they thought

struct PageFilters {
    SideFilter front, back;
    int dotsPerInch = 200;
    int width = 0, lines = 0;  // of a page that is straightened but not cropped
};

// What a scan does with its pages. A control sheet may change it for the next ones.
template <class Filters>
class ChosenFilters {
  public:
    void Reset(Filters filters) { filters_ = {std::move(filters)}; }  // before a scan
    int Add(Filters filters) {
        const std::lock_guard guard(lock_);
        filters_.push_back(std::move(filters));
        return static_cast<int>(filters_.size()) - 1;
    }
    Filters Get(int number) const {
        const std::lock_guard guard(lock_);
        return filters_.at(static_cast<std::size_t>(number));
    }

  private:
    mutable std::mutex lock_;
    std::deque<Filters> filters_;
};

// What the scan tells of each page.
struct PageNote {
    bool isFront = true;
    int filters = 0;  // their number in ChosenPageFilters
};

using ChosenPageFilters = ChosenFilters<std::optional<PageFilters>>;  // none: pages pass as they are

class FilterPages final : public WholePageStage {
  public:
    // `mink` stays loaded while the stage runs.
    FilterPages(const MinkLibrary& mink, const ChosenPageFilters& chosen) : mink_(mink), chosen_(chosen) {}

  private:
    void Process(WholePage page) override;
    ZELK_IMG_PRM ParametersFor(bool isFront, int width, int lines);

    const MinkLibrary& mink_;
    const ChosenPageFilters& chosen_;
    std::optional<PageFilters> filters_;  // of the page at hand
    std::optional<ZELK_IMG_PRM> front_;   // how the front of this sheet lay
};
