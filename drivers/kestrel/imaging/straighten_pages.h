// Crooked pages go on straight, without what lies around them: "Cropping". Where black and white is made of
// grey, the maker's library does it here, too.
#pragma once

#include <optional>

#include "drivers/kestrel/driver.h"
#include "drivers/kestrel/imaging/binarization.h"
#include "imaging/leveret.h"
#include "kit/scan/page_filter.h"
#include "kit/scan/page_repair.h"

class StraightenPages final : public PageFilter {
  public:
    // Reads the settings, which the scan freezes. `binarises`: pages come in grey and leave in black and
    // white.
    StraightenPages(KestrelDriverC& driver, bool binarises);

  private:
    void OnPageStart() override;
    void OnTag(SDKMsgPtr message) override;
    void OnData(std::unique_ptr<SDKMsgDataC> data) override;
    void OnPageEnd() override;
    void OnPageBroken() override { pieces_.clear(); }

    void PutPage();
    PageImage Straighten(PageImage page) const;
    void PutTag(int tag, int value) { Put(std::make_unique<SDKMsgTagLongC>(tag, value)); }

    decltype(CalcDetectSkew)* const findPage_;  // null: pages keep their shape
    const OptionalLibrary& binarisation_;
    std::optional<BinarizationParams> front_, back_;
    const bool isReversed_;
    const bool isSimulated_;
    DWORD accuracy_;

    PageAttributes page_;
    PagePieces pieces_;
    int outputDepth_ = 8;
    bool isBack_ = false;
};
