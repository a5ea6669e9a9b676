// A stage that works on whole pages.
#pragma once

#include <utility>

#include "drivers/kestrel/driver.h"
#include "drivers/kestrel/imaging/page_image.h"
#include "kit/scan/page_filter.h"

class WholePageStage : public PageFilter {
  protected:
    virtual void Process(PagePieces data) = 0;  // of a page that has come to its end, and has some

    void OnData(std::unique_ptr<SDKMsgDataC> data) override { pieces_.push_back(std::move(data)); }
    void OnPageEnd() override {
        if (!pieces_.empty()) Process(std::exchange(pieces_, {}));
        PageFilter::OnPageEnd();
    }
    void OnPageBroken() override { pieces_.clear(); }

    void PutTag(int tag, int value) { Put(std::make_unique<SDKMsgTagLongC>(tag, value)); }
    void PutPixels(PageImage page) {
        const auto size = static_cast<int>(page.data->Count());
        Put(std::move(page.data));
        PutTag(tag::LastPageSize, size);  // no longer what the scanner has sent
    }

  private:
    PagePieces pieces_;
};
