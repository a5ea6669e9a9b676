/*
 * The driver's own page stage: it takes the side tag off each page, makes raw pages bitonal if
 * that image type was set when the stage was made, and hands them on.
 */
#include "drivers/plover/driver.h"
#include "drivers/plover/imaging/page_work.h"
#include "kit/scan/whole_page_stage.h"

namespace {

class PloverPageStage final : public WholePageStage {
  public:
    explicit PloverPageStage(PloverDriverC& driver) : isBitonal_(driver.IsImageType(BitonalImage)) {}

  private:
    void Process(WholePage page) override {
        page.Take(tag::PageSide);
        // Empty pages and those that aren't raw pass unchanged.
        if (isBitonal_ && page.IsRaw() && !page.data.empty()) page.SetImage(ToBitonal(page.TakeImage()));
        Deliver(std::move(page));
    }

    const bool isBitonal_;
};

}  // namespace

std::unique_ptr<PageStage> MakePageStage(PloverDriverC& driver) {
    return std::make_unique<PloverPageStage>(driver);
}
