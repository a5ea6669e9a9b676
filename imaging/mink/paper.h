// Where the paper lies on a page.
#pragma once

#include <utility>

#include "imaging/mink/page.h"
#include "imaging/sheet/sheet.h"

inline bool IsOnWhite(const ZELK_IMG_PRM& parameters) {
    return parameters.knowsSize == sizeIsKnown && parameters.isOnWhite;
}

// On white it is the whole page, as crooked as its print.
std::optional<PaperPlace> FindPaper(const Page& page, const ZELK_IMG_PRM& parameters);

// For all filters of a call: they look once, and follow the paper when the page is turned.
class PaperSearch {
  public:
    const std::optional<PaperPlace>& On(const Page& page, const ZELK_IMG_PRM& parameters) {
        if (!std::exchange(isOver_, true)) paper_ = FindPaper(page, parameters);
        return paper_;
    }
    void Follow(const TurnedArea& piece) {
        if (paper_) paper_ = paper_->On(piece);
    }

  private:
    std::optional<PaperPlace> paper_;
    bool isOver_ = false;
};

// The upright rectangle that holds the paper, or the whole page.
inline RECT BoundsOf(const std::optional<PaperPlace>& paper, const Page& page) {
    return paper ? BoundsOf(*paper, page.AsRows()) : RECT{0, 0, page.width, page.height};
}
