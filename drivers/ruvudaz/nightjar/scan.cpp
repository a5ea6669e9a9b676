// Once a batch the lamp is switched on and the sensor evened out. Then each sheet gets its window and is read: one side
// after the other, or both in turn, a block of each. What comes of the back too early waits here.
#include <algorithm>

#include "drivers/ruvudaz/nightjar/driver.h"
#include "kit/scan/demo_feeder.h"
#include "kit/scan/page_repair.h"
#include "kit/scan/read_piece.h"
#include "kit/settings/standard_settings.h"
#include "platform/system/ini.h"

namespace {

constexpr int unitsPerInch = 1200;
constexpr std::size_t longestRead = 65536;

LONG RoundUp(LONG value, LONG step) {
    return (value + step - 1) / step * step;
}

// As many that the scanner counts the same dots in them again.
std::uint32_t ToUnits(LONG dots, LONG dotsPerInch) {
    return static_cast<std::uint32_t>((std::int64_t{dots} * unitsPerInch + dotsPerInch - 1) / dotsPerInch);
}

}  // namespace

void NightjarDriverC::OnStart() {
    SDKDriverBaseC::OnStart();
    if (device_.IsNoDevice()) return;
    device_.Inquire(scanner_);
    if (scanner_.Ex5_DuplexScan) return;
    std::erase_if(State().capabilities.scanTypes,
                  [](int type) { return type == scan_type::Duplex || type == scan_type::BackOnly; });
}

// The glass is shorter and narrower than the feeder's way.
Extent<SDKRatC> NightjarDriverC::GetAreaMaximum(Axis axis) {
    Extent<SDKRatC> area = SDKDriverBaseC::GetAreaMaximum(axis);
    if (GetTagLong(tag::ScanType) != scan_type::Flatbed) return area;
    const bool isAcross = (axis == Horizontal) != IsQuarterTurned(*this);
    area.maximum =
        std::min(area.maximum, isAcross ? SDKRatC(17, 2) : SDKRatC(GetCapabilities().platenLength));
    return area;
}

// ---- Once a batch

void NightjarDriverC::DevStartBatch() {
    needsCalibration_ = true;
    tones_ = MakeToneTables();
}

// It has forgotten everything when it was switched off in between, and says so first.
void NightjarDriverC::WakeUp() {
    try {
        device_.AwaitReady();
    } catch (int code) {
        if (code != error::UnitAttention) throw;
        needsCalibration_ = true;
    }
    if (!needsCalibration_) return;
    const std::uint8_t on[] = {1};
    device_.SendCmdWrite(engine::SendCDB(engine::Send::Lamp, std::size(on)), on);
}

void NightjarDriverC::WaitForLamp(int simulatedWarmUp) {
    constexpr int longest = 60'000;
    const Deadline simulated(static_cast<DWORD>(simulatedWarmUp));
    try {
        KeepTrying(longest, {error::NotReady}, [&] {
            constexpr std::uint8_t cold = 2;
            std::uint8_t state[1] = {};
            device_.SendCmdRead(engine::ReadCDB(engine::Read::Lamp, std::size(state)), state);
            if (state[0] == cold || !simulated.Passed()) throw error::NotReady;
        });
    } catch (int code) {
        throw code == error::NotReady ? error::LampNotReady : code;
    }
}

// The kit's, behind a lamp that warms up as well.
std::unique_ptr<DevHooks> NightjarDriverC::MakeSimulatedPages() {
    struct Pages final : DemoFeeder {
        explicit Pages(NightjarDriverC& driver) : DemoFeeder(driver), driver(driver) {}
        void DevStartBatch() override {
            const std::string key = SDKGetModuleBaseName() + ".LampWarmup";
            driver.WaitForLamp(
                static_cast<int>(GetPrivateProfileInt("Simulate", key.c_str(), 0, settingsFile)));
        }
        NightjarDriverC& driver;
    };
    return std::make_unique<Pages>(*this);
}

// ---- Each sheet

bool NightjarDriverC::DevPaperReady() {
    std::uint8_t paper[1] = {};
    WithAttempts(2, [&] { device_.SendCmdRead(engine::MediaCheckCDB(), paper); });
    if (device_.MissingBytes() > 0) throw error::TransportFailed;  // no answer isn't "no paper"
    return paper[0] == 1;
}

void NightjarDriverC::DevStartWindow() {
    if (!Scan().IsSheetStart()) return;  // the back was scanned together with the front
    WakeUp();
    if (!Scan().IsFlatbed() && !IsPaperReady(false)) throw error::NoPage;
    SetWindow();
    WaitForLamp();
    if (needsCalibration_) Calibrate();
    SendToneTables();

    const TimeoutScope patient(device_, 60'000);
    const std::uint8_t window[] = {0};
    device_.SendCmd(scsi::ReserveUnitCDB());
    device_.SendCmdWrite(scsi::ScanCDB(std::size(window)), window);
    needsCalibration_ = false;
}

// Middle grey, as the scanner sees it behind the usual gamma curve, or coloured ink would be lost. Other curves make pages
// lighter or darker than that.
int NightjarDriverC::GetThreshold() {
    constexpr TagLong customGamma = 3;
    constexpr int middle = 128;
    if (GetTagLong("Gamma") != customGamma) return middle;
    return ToneCurveValue(middle, {.gamma = usualGamma});
}

// Lines begin and end with a whole byte of the scanner's: they are a little wider than the page.
void NightjarDriverC::SetWindow() {
    struct Kind {
        int composition, light, bits;
        int boundary;  // dots
    };
    const Kind kinds[] = {{0, 0, 1, std::max<int>(8, scanner_.PixelBoundaryLineArt)},
                          {2, 6, 8, std::max<int>(1, scanner_.PixelBoundaryGray)},
                          {5, 4, 24, std::max<int>(1, scanner_.PixelBoundaryColor)}};
    const Kind& kind = kinds[GetImageType()];
    const auto number = [&](int id) { return static_cast<LONG>(GetTagLong(id)); };
    const auto resolution = [&](int id) { return GetTag(id).GetRat().Whole(); };
    const bool isFlatbed = Scan().IsFlatbed(), isDuplex = Scan().IsDuplex();
    const LONG x = resolution(tag::XResolution), y = resolution(tag::YResolution);
    const LONG longest = (isFlatbed ? scanner_.FlatbedMaxLength : scanner_.ADFMaxLength) * y / 300;
    scannedWidth_ = RoundUp(number(tag::ImageWidth), kind.boundary);
    scannedLines_ = std::min(number(tag::ImageLength), longest - number(tag::YPosition));

    enum { FrontOnly, BackOnly, BothSides };
    engine::WindowData window;
    window.XResolution = x;
    window.YResolution = y;
    window.ULX = ToUnits(number(tag::XPosition), x);
    window.ULY = ToUnits(number(tag::YPosition), y);
    window.ImageWidth = ToUnits(scannedWidth_, x);
    window.ImageLength = ToUnits(scannedLines_, y);
    window.Brightness = window.Contrast = window.HalftonePattern = 0;  // the tone tables do it
    window.Threshold = kind.bits == 1 ? GetThreshold() : 0;
    window.RIF = kind.bits == 1 && GetTagLong("ReverseImageFormat");
    window.ImageComposition = kind.composition;
    window.BitsPerPixel = kind.bits;
    window.Color = kind.light;
    window.ADF = !isFlatbed;
    window.ADFMode = isDuplex ? BothSides : Scan().IsFrontSide() ? FrontOnly : BackOnly;
    window.BackgroundRasterLines = 20;
    lineBytes_ = static_cast<std::size_t>(scannedWidth_ * kind.bits / 8);
    window.LineWidth = static_cast<std::uint32_t>(lineBytes_);
    window.LineCount = scannedLines_ * (isDuplex ? 2 : 1);
    for (int time = 0; time < 2; ++time)  // it takes over what comes again
        device_.SetWindow(window);

    held_.clear();
    left_.fill(lineBytes_ * static_cast<std::size_t>(std::max<LONG>(scannedLines_, 0)));
    if (left_[Front] == 0) throw error::General;
}

// Sheets of the feeder are seen from behind.
void NightjarDriverC::SendWindowTags() {
    SDKDriverBaseC::SendWindowTags();
    PutTag(repair::OutputWidth, static_cast<LONG>(GetTagLong(tag::ImageWidth)));
    PutTag(tag::ImageWidth, scannedWidth_);
    PutTag(tag::ImageLength, scannedLines_);
    PutTag(repair::Mirror, Scan().IsFlatbed() ? 0 : 2);
}

// ---- Its data

void NightjarDriverC::DevReadNext(SDKMsgPtr& data) {
    const Side side = Scan().IsFrontSide() ? Front : Back;
    const bool comeInTurn = Scan().IsDuplex() && scanner_.Ex5_InterlacedDuplex;
    if (side == Back && comeInTurn) {
        data = std::move(held_.front());
        held_.pop_front();
        if (held_.empty()) throw error::EndOfData;
        return;
    }
    data = ReadBlock(side);
    if (comeInTurn) held_.push_back(ReadBlock(Back));
    if (left_[side] == 0) throw error::EndOfData;
}

// Whole lines, unless the connection brings less. A sheet that ends early has no more.
SDKMsgPtr NightjarDriverC::ReadBlock(Side side) {
    const std::size_t atOnce = std::min(longestRead, device_.GetMaxTransferLength());
    const std::size_t length = std::min(atOnce / lineBytes_ * lineBytes_, left_[side]);
    SDKMsgPtr data;
    try {
        do {
            ReadPiece(device_, engine::ReadCDB(engine::Read::Image, length), length, data);
        } while (!data && length > 0);
        if (!data) throw error::ScannerFault;
        left_[side] -= To<SDKMsgDataC>(*data).Count();
    } catch (int code) {
        if (code != error::EndOfData) throw;
        left_[side] = 0;
    }
    return data;
}

// Others may have the scanner between two sheets.
void NightjarDriverC::DevEndWindow() {
    const bool isLastSide = !Scan().IsDuplex() || !Scan().IsFrontSide();
    if (isLastSide) device_.SendCmd(scsi::ReleaseUnitCDB());
}
