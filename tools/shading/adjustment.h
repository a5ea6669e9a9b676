// Makes the scanner's brightness even: white paper and darkness are photographed at every resolution, and what each column
// sees of them goes into the scanner's shading memory. Nothing is written there before all of it is known to be good.
#pragma once

#include <functional>

#include "platform/types.h"

enum class AdjustmentResult {
    Done = 0,
    Failed = -1,
    NotWhite = -3
};  // dust on the glass, or marks on the paper

class Adjustment {
  public:
    // `advance` is called `steps` times in each pass. `owner` is whose message boxes tell what went wrong.
    static constexpr int steps = 14;
    Adjustment(HWND owner, std::function<void()> advance) : owner_(owner), advance_(std::move(advance)) {}

    AdjustmentResult Run();
    bool HasRedEmphasis() const {
        return hasRedEmphasis_;
    }  // then Run asks for a second pass, with the paper put in again
    AdjustmentResult RunForRedEmphasis();

  private:
    struct Pass;
    AdjustmentResult Run(const Pass& pass);

    const HWND owner_;
    const std::function<void()> advance_;
    bool hasRedEmphasis_ = false;
};
