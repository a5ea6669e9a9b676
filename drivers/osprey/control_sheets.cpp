// Sheets with a patch code. They separate jobs, or they change what the next sheets are scanned as: the scanner does that
// by itself, and the driver only follows.
#include <cstring>

#include "drivers/osprey/driver.h"
#include "drivers/osprey/imaging/jpeg_page.h"
#include "kit/settings/standard_settings.h"

using namespace wendrel;

namespace {

constexpr int ScanWithDynamicThreshold = 0x0303;

const char* DitherOf(int code) {
    switch (code) {
        case ScanWithoutHalftone: return "None";
        case ScanWithPattern: return "Bayer Dither 64";
        case ScanWithErrorDiffusion: return "Error Diffusion";
        default: return nullptr;
    }
}

bool IsOrder(int code) {
    constexpr int firstOther = 0x0401, lastOther = 0x0409;  // that change nothing
    return code == ScanOneSide || code == ScanBothSides || DitherOf(code) ||
           code == ScanWithDynamicThreshold || (firstOther <= code && code <= lastOther);
}

}  // namespace

void OspreyDriverC::DevStartWindow() {
    if (Scan().IsSheetStart()) {
        isSheetGone_ = false;
        ResetCounterIfDue();
        for (const int code : std::exchange(orders_, {})) Obey(code);
    }
    WendrelDriverC::DevStartWindow();
}

void OspreyDriverC::LookAtSheet() {
    constexpr TagLong leaveOut = 2;
    const int code = GetSheetCode();
    if (code == SeparateJobs && plan_.separators != 0) return OnSeparator();
    if (!plan_.obeysControlSheets || !IsOrder(code)) return;
    orders_.push_back(code);
    if (GetTagLong("DetectControlSheet") != leaveOut) return;
    ReadSheetAway();
    DevStartWindow();  // the next one takes its place
}

int OspreyDriverC::GetSheetCode() {
    if (plan_.separators != 0 && plan_.HasFilters()) return RecognisePicture();
    if (plan_.separators == 0 && !plan_.obeysControlSheets) return NoControlSheet;
    PatchData sheet;
    Device().SendCmdReadBlock(ReadDataCDB(ControlSheetCode, sheet.GetLength(), run_.page), sheet);
    return sheet.KindOfCode;
}

// The scanner doesn't look for codes in pictures that are to be filtered.
int OspreyDriverC::RecognisePicture() {
    ReadWholePicture();
    const int dotsPerInch = static_cast<int>(GetScannedResolution().Whole());
    const PageImage picture = LookAtPicture();
    const ZELK_IMG_INF record = MinkLibrary::Describe(picture, dotsPerInch);
    return mink_.Find<decltype(ImgFltRecognizeControlSheet)>("ImgFltRecognizeControlSheet")(&record, 0, 0, 0);
}

// One plane of it is enough.
PageImage OspreyDriverC::LookAtPicture() {
    const auto [width, lines] = GetPictureSize();
    if (picture_.lineBytes == 0) return DecodeJpeg(picture_.pieces, width, lines, 4);
    const int bits = GetScannedBits();
    PageImage picture(width, CountLinesRead(), bits == 24 ? 8 : bits, 4);
    const std::size_t plane = PageImage(width, 0, picture.bits).rowBytes;
    int line = 0;
    for (const auto& piece : picture_.pieces)  // of whole lines
        for (std::size_t at = 0; at < piece->Count(); at += picture_.lineBytes)
            std::memcpy(picture.Row(line++), piece->Data().data() + at, plane);
    return picture;
}

void OspreyDriverC::OnSeparator() {
    enum { MarkNextSheet = 1, LeaveOut, MarkAndEnd, LeaveOutAndEnd };
    isSheetGone_ = plan_.separators == LeaveOut || plan_.separators == LeaveOutAndEnd;
    separator_ = isSheetGone_ ? DroppedSeparator : Separator;
    if (isSheetGone_) ReadSheetAway();
    Scan().OnJobSeparator();
}

// The settings of this scan follow the scanner, and the user's follow these but for the sides.
void OspreyDriverC::Obey(int code) {
    const bool isOneSided = GetTagLong(tag::ScanType) == scan_type::Feeder;
    const auto change = [&](const char* name, TagLong value) {
        const KeyValue bothSides(GetTag(tag::Window), 0);
        SDKTagBaseC& setting = GetTagByName(name);
        setting.SetLong(0, value);
        PutTag(setting.GetId(), static_cast<LONG>(value));
    };
    if (code == ScanOneSide || code == ScanBothSides) {
        change("ScanType", code == ScanBothSides ? scan_type::Duplex : scan_type::Feeder);
        Scan().OnSidesChanged();
    } else if (const char* dither = DitherOf(code)) {
        change("BrightnessAuto", 0);
        if (isOneSided) PutTag(tag::Window, 1);
        const KeyValue bothSides(GetTag(tag::Window), 0);
        GetTag(tag::Dither).SetAscii(dither);
        PutTag(tag::Dither, std::string(dither));
    } else if (code == ScanWithDynamicThreshold) {
        change("BrightnessAuto", 1);
        change("WhichThreshold", 1);
        change("AdaptiveThreshold", 3);
    }
    PutTag(GetTagByName("UiSetting").GetId(), 0);  // no preset has these
}
