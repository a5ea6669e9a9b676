// Page stages that leave sheets out and count them all the same: they have been fed and scanned.
#pragma once

#include "drivers/brisca/driver.h"
#include "kit/scan/whole_page_stage.h"

namespace brisca {

class CountedPageStage : public WholePageStage {
  protected:
    void LeaveOut(WholePage& page) {
        for (const int counter : {tag::ScannedPages, tag::FedSheets})
            if (const auto count = page.Take(counter)) Put(std::make_unique<SDKMsgTagLongC>(counter, *count));
    }
};

}  // namespace brisca
