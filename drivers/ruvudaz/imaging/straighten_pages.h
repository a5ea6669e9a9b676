// Crooked pages go on straight, without what lies around them: "Cropping". Where black and white is made of
// grey, the maker's library does it here, too.
#pragma once

#include <optional>

#include "drivers/ruvudaz/imaging/binarization.h"
#include "drivers/ruvudaz/imaging/page_stage.h"
#include "imaging/sheet/sheet.h"

// What the scan tells of each page.
struct OutputDepth {
    int bits = 8;  // a sample, as it leaves the stage
};

class StraightenPages final : public RuvudazPageStage {
  public:
    using Tones = std::vector<ToneTable>;  // the front's, or both sides'

    // Reads the settings, which the scan freezes. `binarises`: pages come in grey and leave in black and
    // white. `isReversed`: they come as negatives. `tones`: what the scanner hasn't done; null: it has.
    StraightenPages(RuvudazDriverC& driver, bool binarises, bool isReversed,
                    std::shared_ptr<const Tones> tones);

  private:
    void Process(WholePage page) override;

    PageImage Straighten(PageImage page, TurnedBytes bytes) const;
    // Grey is ink and colour is light, unless the user wants a negative: so the page is dark or light on its
    // backing.
    bool IsInk(const PageImage& page) const { return (page.bits == 8) != isReversed_; }
    void ApplyTone(PageImage& page, bool isBack) const;

    const bool straightens_;  // else pages keep their shape
    const OptionalLibrary& binarisation_;
    std::optional<BinarizationParams> front_, back_;
    const std::shared_ptr<const Tones> tones_;
    const bool isReversed_;
    const bool isSimulated_;
    const int dotsPerInch_;
    int accuracy_ = SheetView{}.accuracy;
};
