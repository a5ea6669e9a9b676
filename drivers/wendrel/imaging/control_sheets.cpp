#include "drivers/wendrel/imaging/control_sheets.h"

#include <cstdlib>

void FindControlSheets::Process(WholePage page) {
    if (const auto number = page.Take(tag::FrontNumber)) {
        const int code = LookAt(page, *number < 0);
        isControlSheet_ = code != NoControlSheet && code != SeparateJobs;
        latest_.code = isControlSheet_ ? code : NoControlSheet;
        latest_.number = std::abs(*number);
    }
    if (!isControlSheet_ || !leavesThemOut_) Deliver(std::move(page));
}

int FindControlSheets::LookAt(WholePage& page, bool isMirrored) const {
    if (page.data.empty()) return NoControlSheet;
    PageImage image = page.TakeImage(4);
    if (image.lines == 0) return NoControlSheet;
    const ZELK_IMG_INF record = MinkLibrary::Describe(image, dotsPerInch_);
    auto* recognise = mink_.Find<decltype(ImgFltRecognizeControlSheet)>("ImgFltRecognizeControlSheet");
    int code = recognise(&record, isMirrored, 0, false);
    if (code == NoControlSheet) code = recognise(&record, isMirrored, 0, true);  // grey pages may count ink
    CloseGaps(image);
    page.SetImage(std::move(image));
    return code;
}
