// Sheets with a patch code. They separate jobs, or they change what the next sheets are scanned as: the scanner does that
// by itself, and the driver only follows.
#include <algorithm>
#include <cstring>

#include "drivers/wendrel/osprey/driver.h"
#include "drivers/wendrel/osprey/imaging/jpeg_page.h"
#include "kit/settings/standard_settings.h"

using namespace wendrel;

void OspreyDriverC::DevStartWindow() {
    if (Scan().IsSheetStart()) {
        isSheetGone_ = false;
        ResetCounterIfDue();
    }
    WendrelDriverC::DevStartWindow();
}

void OspreyDriverC::LookAtSheet() {
    ++sheet_;
    const int code = GetSheetCode();
    if (code == SeparateJobs && plan_.separators != 0) return OnSeparator();
    if (!plan_.obeysControlSheets || !IsOrder(code)) return;
    orders_.push_back(code);
    if (!plan_.leavesControlSheetsOut) return;
    LeaveSheetOut(code);
    DevStartWindow();  // the next one takes its place
}

int OspreyDriverC::GetSheetCode() {
    if (plan_.findsControlSheets || plan_.findsSeparators) return RecognisePicture();
    if (plan_.separators == 0 && !plan_.obeysControlSheets) return NoControlSheet;
    PatchData sheet;
    Device().SendCmdReadBlock(ReadDataCDB(ControlSheetCode, sheet.GetLength(), run_.page), sheet);
    return sheet.KindOfCode;
}

int OspreyDriverC::RecognisePicture() {
    ReadWholePicture();
    return ReadControlSheet(mink_, LookAtPicture(),
                            {.dotsPerInch = static_cast<int>(GetScannedResolution().Whole()),
                             .firstEdge = GetFeedOrientation(*this),
                             .isMirrored = IsMirroredByScanner(),
                             .isNegative = IsReversedByScanner()});
}

// One plane of it is enough.
PageImage OspreyDriverC::LookAtPicture() {
    const auto [width, lines] = GetPictureSize();
    const int bits = GetScannedBits();
    if (picture_.lineBytes == 0 && bits == 1) return DecodeFax(picture_.pieces, width, lines, 4);
    if (picture_.lineBytes == 0) return DecodeJpeg(picture_.pieces, width, lines, 4, picture_.number);
    PageImage picture(width, CountLinesRead(), bits == 24 ? 8 : bits, 4);
    const std::size_t plane = PageImage(width, 0, picture.bits).rowBytes;
    std::size_t at = 0;  // in the picture: a read may end within a line
    for (const auto& piece : picture_.pieces) {
        for (auto data = piece->Data(); !data.empty();) {
            const std::size_t line = at / picture_.lineBytes, column = at % picture_.lineBytes;
            const std::size_t part = std::min(data.size(), picture_.lineBytes - column);
            if (line < static_cast<std::size_t>(picture.lines) && column < plane)
                std::memcpy(picture.Row(static_cast<int>(line)) + column, data.data(),
                            std::min(part, plane - column));
            data = data.subspan(part);
            at += part;
        }
    }
    return picture;
}

void OspreyDriverC::OnSeparator() {
    isSheetGone_ = plan_.LeavesSeparatorsOut();
    separator_ = isSheetGone_ ? DroppedSeparator : Separator;
    if (plan_.EndsJobs()) ExpectSheet(false);
    if (isSheetGone_) LeaveSheetOut(SeparateJobs);
    Scan().OnJobSeparator();
}

void OspreyDriverC::ObeyLatestSheet() {
    for (const int code : std::exchange(orders_, {})) Obey(code);
}

void OspreyDriverC::Obey(int code) {
    WendrelDriverC::Obey(code);
    PutTag(GetTagByName("UiSetting").GetId(), 0);  // no preset has these
    if (!plan_.obeysControlSheets || !plan_.HasFilters()) return;
    for (auto& [window, filter] : MakePictureFilters()) {
        PictureFilter& current = filters_.at(window);
        // A halftone of the user's own was the scanner's work, and the next ones are, too.
        if (current.filter.scannedBits == filter.filter.scannedBits) current = filter;
    }
    filterNumber_ = chosen_.Add(filters_);
}
