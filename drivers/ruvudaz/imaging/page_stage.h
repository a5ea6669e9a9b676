// What the family's page stages share.
#pragma once

#include "drivers/ruvudaz/driver.h"
#include "kit/scan/whole_page_stage.h"

class RuvudazPageStage : public WholePageStage {
  protected:
    // With other pixels than the scanner has sent, so with another size, too.
    void Deliver(WholePage page, PageImage pixels) {
        page.SetImage(std::move(pixels));
        page.Set(tag::LastPageSize, page.data.empty() ? 0 : static_cast<LONG>(page.data.front()->Count()));
        WholePageStage::Deliver(std::move(page));
    }
    using WholePageStage::Deliver;
};
