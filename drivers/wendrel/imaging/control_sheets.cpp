/*
 * Reads patch codes from whole pages with mink and tells the scan thread about them through
 * LatestSheet. Only a page with a SheetNote is read; one without it, such as a back, shares the
 * verdict kept in isControlSheet_.
 */
#include "drivers/wendrel/imaging/control_sheets.h"

int ReadControlSheet(const MinkLibrary& mink, const PageImage& image, const SheetPicture& picture) {
    enum FirstEdge { Left = 2, Bottom };
    const bool isUpsideDown = picture.firstEdge == Bottom;  // as if mirrored, with the bottom row first
    const bool endsAtLeft = isUpsideDown || picture.firstEdge == Left;
    ZELK_IMG_INF record = MinkLibrary::Describe(image, picture.dotsPerInch);
    record.dataUpDown = isUpsideDown;
    auto* recognise = mink.Find<decltype(ImgFltRecognizeControlSheet)>("ImgFltRecognizeControlSheet");
    // Two flips cancel out: a sheet fed left edge first passes true, the same sheet delivered
    // mirrored passes false.
    return recognise(&record, picture.isMirrored != endsAtLeft, 0, picture.isNegative);
}

void FindControlSheets::Process(WholePage page) {
    if (const auto sheet = page.TakeNote<SheetNote>()) {
        picture_.isMirrored = sheet->isMirrored;
        const int code = LookAt(page);
        // A job separator is treated like an ordinary page: it is delivered, and NoControlSheet is
        // reported.
        isControlSheet_ = code != NoControlSheet && code != SeparateJobs;
        latest_.code = isControlSheet_ ? code : NoControlSheet;
        // Stored last, so that whoever sees the new number finds the code that belongs to it.
        latest_.number = sheet->number;
    }
    if (!isControlSheet_ || !leavesThemOut_) Deliver(std::move(page));
}

int FindControlSheets::LookAt(WholePage& page) {
    if (page.data.empty()) return NoControlSheet;
    PageImage image = page.TakeImage(4);
    if (image.lines == 0) return NoControlSheet;
    int code = NoControlSheet;
    for (const bool isNegative : {false, true}) {  // grey pages may count ink
        picture_.isNegative = isNegative;
        if (code == NoControlSheet) code = ReadControlSheet(mink_, image, picture_);
    }
    CloseGaps(image);
    page.SetImage(std::move(image));
    return code;
}
