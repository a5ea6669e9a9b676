// Crooked pages go on straight, without what lies around them: "Cropping". Where black and white is made of
// grey, the maker's library does it here, too.
#pragma once

#include <optional>

#include "drivers/ruvudaz/imaging/binarization.h"
#include "drivers/ruvudaz/imaging/page_stage.h"
#include "imaging/leveret.h"

class StraightenPages final : public RuvudazPageStage {
  public:
    // Reads the settings, which the scan freezes. `binarises`: pages come in grey and leave in black and
    // white.
    StraightenPages(RuvudazDriverC& driver, bool binarises);

  private:
    void Process(WholePage page) override;

    PageImage Straighten(PageImage page) const;

    decltype(CalcDetectSkew)* const findPage_;  // null: pages keep their shape
    const OptionalLibrary& binarisation_;
    std::optional<BinarizationParams> front_, back_;
    const bool isReversed_;
    const bool isSimulated_;
    DWORD accuracy_;
};
