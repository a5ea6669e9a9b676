// Sheets with a patch code change what the next ones are scanned as. Some scanners obey them by themselves, and the driver
// only follows; for the others it looks for them in the pages, and tells the scanner before the next sheet.
#include "drivers/wendrel/driver.h"
#include "kit/settings/standard_settings.h"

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

}  // namespace

bool WendrelDriverC::IsOrder(int code) {
    constexpr int firstOther = 0x0401, lastOther = 0x0409;  // that change nothing
    return code == ScanOneSide || code == ScanBothSides || DitherOf(code) ||
           code == ScanWithDynamicThreshold || (firstOther <= code && code <= lastOther);
}

// The settings of this scan follow the sheet, and the user's follow these but for the sides.
void WendrelDriverC::Obey(int code) {
    const bool isOneSided = GetTagLong(tag::ScanType) == scan_type::Feeder;
    const auto change = [&](const char* name, TagLong value) {
        SDKTagBaseC* setting = FindTagByName(name);
        if (!setting) return;
        const KeyValue bothSides(GetTag(tag::Window), 0);
        setting->SetLong(0, value);
        PutTag(setting->GetId(), static_cast<LONG>(value));
    };
    if (code == ScanOneSide || code == ScanBothSides) {
        orderedSides_ = code;
        change("ScanType", code == ScanBothSides ? scan_type::Duplex : scan_type::Feeder);
        Scan().OnSidesChanged();
    } else if (const char* dither = DitherOf(code)) {
        change("BrightnessAuto", 0);
        if (isOneSided) PutTag(tag::Window, 1);
        const KeyValue bothSides(GetTag(tag::Window), 0);
        SDKTagBaseC& setting = GetTag(tag::Dither);
        if (!setting.GetChoice().FindAsciiItem(dither)) return;  // not every scanner has halftones
        setting.SetAscii(dither);
        PutTag(tag::Dither, std::string(dither));
    } else if (code == ScanWithDynamicThreshold) {
        change("BrightnessAuto", 1);
        change("WhichThreshold", 1);
        change("AdaptiveThreshold", 3);
    }
}

// ---- Found in the pages

bool WendrelDriverC::FindsControlSheets() {
    return !tables_.obeysControlSheets && DetectsControlSheets();
}

void WendrelDriverC::AddStages(PageStages& stages) {
    if (!FindsControlSheets()) return;
    constexpr TagLong leaveOut = 2;
    mink_.Load();
    const SheetPicture picture{.dotsPerInch = static_cast<int>(GetTag(tag::XResolution).GetRat().Whole()),
                               .firstEdge = GetFeedOrientation(*this)};
    stages.insert(stages.begin(),
                  std::make_unique<FindControlSheets>(mink_, latestSheet_, picture,
                                                      GetTagLong("DetectControlSheet") == leaveOut));
}

void WendrelDriverC::ObeyLatestSheet() {
    const int number = std::exchange(run_.awaitedSheet, 0);
    if (number == 0) return;
    while (latestSheet_.number != number) Scan().Pause(10);
    if (!IsOrder(latestSheet_.code)) return;
    device_.ForgetWindows();  // or it goes on with the back's
    Obey(latestSheet_.code);
}
