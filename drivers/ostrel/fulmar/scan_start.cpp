// A batch begins: the scanner is woken up and hears how to take its raw pictures, so that all that is wanted can be made of
// them. Then it shows what it sees without paper, and the feeder starts.
#include <algorithm>

#include "drivers/ostrel/fulmar/driver.h"
#include "kit/module/catch_error.h"

namespace {

constexpr int unitsPerInch = 1200;
// Lines of 1/300 inch before the paper. Where sheets are found by their edges, one may be as long as the way, and more than the
// shorter ones would cut off its end.
constexpr int overscan = 118, shortOverscan = 72;
constexpr int controlLineCount = 20;
constexpr int longestCommand = 30'000;  // milliseconds
constexpr int warmsUp = 507;            // text

}  // namespace

void FulmarDriverC::DevStartBatch() {
    sheets_ = 0;
    device_.hasDoubleFeed = false;
    controlLines_ = {};
    WakeUp();
    StampFirstScan();
    if (!Scan().IsFlatbed() && !DevPaperReady()) throw error::NoPage;
    SetWindow();
    SetOverscan();
    WaitForLamp();
    ReadControlLines();
}

// The scanner draws in the first sheet, which is read whatever happens meanwhile.
void FulmarDriverC::StartFeeding() {
    {
        WarmUpNotice notice(5000, longestCommand);
        notice.Show(warmsUp);
        device_.SendCmd(scsi::ScanCDB(1));
    }
    device_.SendCmd(scsi::ReserveUnitCDB());
}

// The first answer may be that it has been switched on.
void FulmarDriverC::AskWhetherReady() {
    AskUntilReady({.news = {error::NoConfiguration}, .pause = 0}, [&] { device_.AwaitReady(); });
}

void FulmarDriverC::WakeUp() {
    const TimeoutScope patient(device_, 6000);  // rather than often: users are asked about each time-out
    for (int attempt = 1;; ++attempt) {
        try {
            AskWhetherReady();
            break;
        } catch (int code) {
            constexpr int attempts = 6;
            constexpr int final[] = {error::PaperJam, error::NoConfiguration, error::TimedOut,
                                     error::CheckCondition};
            if (attempt == attempts || std::ranges::find(final, code) != std::end(final)) throw;
        }
    }
    std::array<std::uint8_t, 256> tones;  // the host applies curves
    for (std::size_t level = 0; level < tones.size(); ++level)
        tones[level] = static_cast<std::uint8_t>(level);
    for (const int colour : {0, 1, 2}) {
        CatchError([&] {
            device_.SendCmdWrite(engine::SendCDB(engine::Send::ToneTable, tones.size(), colour), tones);
        });
    }
}

// ---- Paper

// Applications ask, too, while nothing is scanned.
bool FulmarDriverC::DevPaperReady() {
    enum { NoPaper = 0, Paper = 1 };
    if (device_.IsNoDevice()) return true;
    if (GetTagLong(tag::ScanType) == scan_type::Flatbed) return false;
    const TimeoutScope patient(device_, 20'000);
    AskWhetherReady();
    for (TagLong seconds = GetTagLong("TransportTimeout");; --seconds) {
        std::uint8_t paper[1] = {};
        device_.SendCmdRead(engine::MediaCheckCDB(), paper);
        if (paper[0] == Paper) return true;
        if (paper[0] != NoPaper) throw error::NoConfiguration;
        if (seconds <= 0) return false;
        WaitAMoment(1000);
    }
}

// ---- What to scan: as wide as the way is, and as long as the longest page

void FulmarDriverC::SetWindow() {
    struct Kind {
        int bits, composition, light;
    };
    constexpr Kind kinds[] = {{1, 0, 0}, {8, 2, 6}, {24, 5, 4}};
    bits_ = static_cast<LONG>(GetTagLong("ScannerBitsPerPixel"));
    const Kind& kind = *std::ranges::find(kinds, bits_, &Kind::bits);
    const bool isFlatbed = Scan().IsFlatbed(), isDuplex = Scan().IsDuplex();
    const auto inUnits = [](std::uint32_t inquired) {
        return static_cast<int>(inquired) * unitsPerInch / 300;
    };
    const int widest = inUnits(isFlatbed ? scanner_.FlatbedMaxWidth : scanner_.ADFMaxWidth);
    const int longest = inUnits(isFlatbed ? scanner_.FlatbedMaxLength : scanner_.ADFMaxLength);

    resolution_ = static_cast<LONG>(GetTagLong("ScanResolution"));
    const int lowest = GetLowestEdge(*this);
    const bool hasRoom = lowest + inUnits(overscan) <= longest;
    overscan_ = isFlatbed || !CutsDocuments(*this) ? 0 : hasRoom ? overscan : shortOverscan;
    const int length = std::min(lowest + 2 * overscan_ * unitsPerInch / 300, longest);
    way_ = widest * resolution_ / unitsPerInch;
    width_ = bits_ == 1 ? (way_ + 7) / 8 * 8 : way_;
    lines_ = length * resolution_ / unitsPerInch;
    lineBytes_ = static_cast<std::size_t>(width_ * bits_ / 8);
    if (width_ <= 0 || lines_ <= 0) throw error::ScannerFault;  // it tells of no way for paper

    enum { FrontOnly, BackOnly, BothSides };
    engine::WindowData window;
    window.XResolution = resolution_;
    window.YResolution = resolution_;
    window.ImageWidth = widest;
    window.ImageLength = length;
    window.Brightness = window.Contrast = window.HalftonePattern = 0;
    window.Threshold = bits_ == 1 ? static_cast<int>(GetTagLong("Threshold")) : 0;
    window.ImageComposition = kind.composition;
    window.BitsPerPixel = bits_;
    window.PageLength = LongestSheet();
    window.Color = kind.light;
    window.ADF = !isFlatbed;
    window.LineWidth = static_cast<std::uint32_t>(lineBytes_);
    window.LineCount = lines_ * (isDuplex ? 2 : 1);
    window.ADFMode = isDuplex ? BothSides : Scan().IsFrontSide() ? FrontOnly : BackOnly;
    window.BackgroundRasterLines = controlLineCount;
    device_.SetWindow(window);
}

// What is longer is more than one sheet. 0: that isn't looked for.
int FulmarDriverC::LongestSheet() {
    if (GetTagLong("DFLength") == 0) return 0;
    constexpr SDKRatC tolerance(1, 2);
    const SDKRatC inches = GetTagByName("DFMaxLenMM").GetRat() / millimetresPerInch + tolerance;
    return static_cast<int>((inches * unitsPerInch).Whole());
}

void FulmarDriverC::SetOverscan() {
    constexpr int firstWithGlass = 152;
    const std::uint8_t lines[] = {0, static_cast<std::uint8_t>(overscan_)};
    const int qualifier = State().model >= firstWithGlass;
    CatchError([&] {
        device_.SendCmdWrite(engine::SendCDB(engine::Send::Overscan, std::size(lines), qualifier), lines);
        device_.SendCmdWrite(engine::SendCDB(engine::Send::OverscanAgain, std::size(lines), 1), lines);
    });
}

// ---- The lamp, and what is seen without paper

void FulmarDriverC::WaitForLamp() {
    constexpr int longest = 45'000;  // milliseconds
    AwaitLamps(longest, {{error::CheckCondition, warmsUp}}, [&] {
        std::uint8_t isReady[1] = {};
        device_.SendCmdRead(engine::ReadCDB(engine::Read::Lamp, std::size(isReady)), isReady);
        if (isReady[0] != 1) throw error::CheckCondition;
    });
}

// A scanner that doesn't show them scans all the same.
void FulmarDriverC::ReadControlLines() {
    if (bits_ == 1) return;
    const TimeoutScope patient(device_, longestCommand);
    WarmUpNotice notice(1000, longestCommand);
    notice.Show(warmsUp);
    const std::size_t size = controlLineCount * lineBytes_;
    const std::size_t atOnce = TakesLargePieces() ? size : lineBytes_;
    for (const Side side : {Front, Back}) {
        if (side == Front ? !Scan().IsFrontSide() : Scan().IsFrontSide() && !Scan().IsDuplex()) continue;
        ControlLines& lines = controlLines_[side];
        lines.data.resize(size);
        lines.rows = {.data = lines.data.data(),
                      .width = width_,
                      .lines = controlLineCount,
                      .rowBytes = lineBytes_,
                      .resolution = static_cast<WORD>(resolution_),
                      .format = bits_ == 24 ? HipColour : HipGrey};
        const int code = CatchError([&] {
            for (std::size_t at = 0; at < size; at += atOnce) {
                device_.SendCmdRead(engine::ReadCDB(engine::Read::ControlLines, atOnce),
                                    std::span(lines.data).subspan(at, atOnce));
                if (device_.MissingBytes() > 0) throw error::TransportFailed;
            }
        });
        if (code) lines = {};
    }
}
