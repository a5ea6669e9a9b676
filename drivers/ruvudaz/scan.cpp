// Sheet by sheet: the paper comes in, the scanner starts, the pages are read (read_raw.cpp, read_jpeg.cpp).
#include <algorithm>

#include "drivers/ruvudaz/driver.h"
#include "drivers/ruvudaz/imaging/straighten_pages.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"

using namespace ruvudaz;

namespace {

// What "DetectJobSep" wants done with a separator sheet.
enum SeparatorMode { EjectSheet = 2, EjectAndEnd = 4, BreakOff = 5 };

}  // namespace

bool RuvudazDriverC::DevPaperReady() {
    HardwareStatus status;
    WithAttempts(3, [&] { device_.ReadStatus(status); });
    return !status.HopperEmpty;
}

void RuvudazDriverC::DevStartWindow() {
    if (!Scan().IsFrontSide() && Scan().IsDuplex()) return;  // it was scanned together with the front
    if (stopsFeeding_) throw error::NoPage;

    device_.SendCmd(TestUnitReadyCDB());
    const bool isBehindSeparator = std::exchange(sheet_, {}).isSeparator;
    if (!IsFlatbed()) LoadSheet(isBehindSeparator);

    if (needsWindow_ || GetTagLong(tag::ScanAhead) == 0) {
        SendWindow();
        SendToneTables();
    }
    CountImprint([this] { StartScanner(); });
    needsWindow_ = false;
    pageTimeout_.emplace(device_, 60000);
    if (sheet_.isSeparator) HandleSeparator();
}

void RuvudazDriverC::LoadSheet(bool followsByItself) {
    const TimeoutScope patient(device_, 40000);
    try {
        if (!followsByItself) WithAttempts(2, [&] { device_.SendCmd(ObjectPositionCDB(Position::Load)); });
    } catch (int code) {
        if (code != error::ScanStopped) throw;
        sheet_.isSeparator = true;
    }
    if (IsOn("DetectJobSep")) {
        constexpr int separator = 128;
        JobSepData data;
        device_.ReadData(SeparatorData, data);
        if (data.JobSep == separator) sheet_.isSeparator = true;
    }
}

// Sheets that the application isn't to see are scanned like all others, so their data must go.
void RuvudazDriverC::HandleSeparator() {
    const TagLong mode = GetTagLong("DetectJobSep");
    if (mode == EjectSheet || mode >= EjectAndEnd) FlushImageData();
    sheet_.breaksOff = mode >= BreakOff;  // when the page has begun: DevReadFirst
    if (!sheet_.breaksOff) Scan().OnJobSeparator();
}

void RuvudazDriverC::StartScanner() {
    const TimeoutScope patient(device_, 60000);
    const std::uint8_t both[] = {FrontWindow, BackWindow};
    const auto windows = Scan().IsDuplex()      ? std::span(both)
                         : Scan().IsFrontSide() ? std::span(both).first(1)
                                                : std::span(both).last(1);
    device_.SendCmdWrite(ScanCDB(windows.size()), windows);
}

void RuvudazDriverC::FlushImageData() {
    std::vector<std::uint8_t> rest(readLength_);
    const bool isOneStream = !Scan().IsDuplex() || IsJpeg();
    const int first = Scan().IsFrontSide() ? FrontWindow : BackWindow;
    for (const int side : {first, first ^ BackWindow}) {
        if (isOneStream && side != first) break;
        for (bool isLast = false; !isLast;) {
            const auto chunk = ReadPiece(side, rest);
            isLast = chunk && chunk->isLast;
        }
    }
}

// ---- What the application hears of a page

void RuvudazDriverC::SendWindowTags() {
    constexpr LONG blackIsZero = 1;
    PostRureZevParameters();
    std::optional<KeyValue> front;  // whose area and kind of image the back has, too
    if (Scan().IsDuplex() && !Scan().IsFrontSide()) front.emplace(GetTag(tag::Window), 1);
    SDKDriverBaseC::SendWindowTags();
    if (IsJpeg()) PutTag(tag::PhotometricInterpretation, blackIsZero);
    const bool crops = IsOn("Cropping");
    const SDKRatC most(GetTagLong("MaxLengthDots"), 1200);  // inches
    const auto longest = static_cast<LONG>((most * GetTag(tag::YResolution).GetRat()).Whole());
    if (IsOn("DetectPageLength") || crops)
        PutTag(tag::ImageLength, longest);  // the real one comes with the page's end
    else if (const auto room = longest - GetTagLong(tag::YPosition); GetTagLong(tag::ImageLength) > room)
        PutTag(tag::ImageLength, static_cast<LONG>(room));
    if (host_.processes || host_.binarisation) PutTag(tag::BitsPerSample, 8);

    const LONG side = Scan().IsFrontSide() ? 0 : 1;
    Report("LastPageSide", tag::LastPageSide, side);
    Report("DFDetectStatus", tag::DoubleFeedStatus, 0);  // until the sheet has passed
    if (crops || host_.binarisation) {
        PutNote(OutputDepth{static_cast<int>(GetTagByName("Mode").GetLong() & 0xFF)});
        PutTag(tag::FourBitGrey, 0);
    }
    PostImprint();
}

void RuvudazDriverC::Report(const char* setting, int id, LONG value) {
    SDKTagBaseC& tag = GetTagByName(setting);
    tag.ForEachElementSetLong(value);
    if (tag.GetId()) PutTag(id, value);
}

void RuvudazDriverC::DevEndWindow() {
    if (pageBytes_ != 0)
        Report("LastPageSize", tag::LastPageSize, static_cast<LONG>(std::exchange(pageBytes_, 0)));
    const bool isLastSide = !Scan().IsDuplex() || !Scan().IsFrontSide();
    if (isLastSide) pageTimeout_.reset();

    if (IsOn("DFDetectEnable") && !IsOn("DFDetectAction") && !device_.IsNoDevice()) {
        HardwareStatus status;
        device_.ReadStatus(status);
        Report("DFDetectStatus", tag::DoubleFeedStatus, status.ErrorCode);
    }
    if (!isCancelled_ || !isLastSide) return;
    ClearScannerBuffer();
    throw error::Cancelled;
}

// ---- The end

void RuvudazDriverC::DevCancel() {
    isCancelled_ = true;
}

void RuvudazDriverC::DevStopFeeding() {
    stopsFeeding_ = true;
}

// Sheets that the scanner has taken in ahead are not wanted any more.
void RuvudazDriverC::ClearScannerBuffer() {
    if (GetTagLong(tag::ScanAhead) != 1 || !HasModePage(ScanAheadPage)) return;
    constexpr int atOnce = 17;
    device_.SelectMode(ModeSelectBufferedScan(ModeSelectBufferedScan::Ahead, atOnce));
}

void RuvudazDriverC::DevEndBatch() {
    pageTimeout_.reset();
    sheet_ = {};
    const int error = device_.GetLastError();
    if (device_.IsNoDevice() || (error != 0 && error != error::ShortRead)) return;
    if (stopsFeeding_) ClearScannerBuffer();
    WaitForSheet();
}

// The next batch may begin when the sheet is out, or the flatbed's carriage is back.
void RuvudazDriverC::WaitForSheet() {
    HardwareStatus status;
    device_.ReadStatus(status);
    if (status.ErrorCode != 0) return;
    if (IsFlatbed()) {
        constexpr int longest = 14;  // inches, in two seconds
        const SDKRatC way = GetTagByName("YPositionInch").GetRat() + GetTagByName("ImageLengthInch").GetRat();
        Sleep(static_cast<DWORD>((std::min(way, SDKRatC(longest)) * SDKRatC(2000, longest)).Whole()));
        return;
    }
    for (const DWORD start = GetTickCount();
         status.TOP && status.ErrorCode == 0 && GetTickCount() - start < 2000;) {
        Sleep(50);
        device_.ReadStatus(status);
    }
}
