// A page: its window and tables, then its lines. In one pass the scanner has 75 dots per inch at least. What is wanted in
// fewer, or in more than it has, the engine scales, and makes black and white of grey.
#include <algorithm>

#include "engines/common/colour_matrix.h"
#include "engines/common/scan_parameters.h"
#include "engines/common/window.h"
#include "engines/dormouse/dormouse.h"
#include "engines/dormouse/notes.h"
#include "platform/system/paths.h"

namespace {

enum Errors { BadRequest = 151, NoScan = 159, NoFilmUnit = 2016 };
constexpr int toneTable = 0x81, colourMatrix = 0x83, gains = 0x91;
constexpr int one = oneInMatrix;
constexpr int asSeen[] = {one, 0, 0, 0, one, 0, 0, 0, one};
// Three equal rows give each channel the same mixture, in which red, green and blue count 6000,
// 3000 and 1000 parts of 10000.
constexpr int toGrey[] = {6000, 3000, 1000, 6000, 3000, 1000, 6000, 3000, 1000};

}  // namespace

// ---- Its settings

void Dormouse::SetScanParameter(const EngineScanParam& page) {
    constexpr WORD setsGains = 0x0080;
    // Makes the first SetTones of this page send the matrix that fits its mode, which happens in
    // ResetTones.
    hasMatrix_ = false;
    page_ = page;
    if (page.ScanMethod == engine::Feeder && !HasPaper()) throw EngineError{BadRequest};
    if (page.ScanMethod == engine::Film && !FindAccessories().hasFilmUnit) throw EngineError{NoFilmUnit};
    WriteDown(page, isFast, TempFolder() + "\\bryony\\ScanParm.ini");
    CheckPage();
    // CheckPage must come first, as it fills in the resolutions that are read here; SendWindow
    // then needs the plan and the line count of side_ that this step makes.
    PlanPage();
    SendWindow();
    CheckLamp();
    ResetTones();
    if (!(page_.ExtScanParam & engine::ext::Calibrates)) return;
    Calibrate();
    if (page_.ExtScanParam & setsGains) AdjustGains();
}

void Dormouse::CheckPage() {
    constexpr int slack = 2;
    ExpectPage(page_);
    GetToKnow();
    const bool isFeeder = page_.ScanMethod == engine::Feeder;
    const int width = isFeeder ? scanner_.ADFMaxWidth : scanner_.FlatbedMaxWidth + slack;
    const int length = isFeeder ? scanner_.ADFMaxLength : scanner_.FlatbedMaxLength;
    const bool isThere = page_.Width && page_.Length && page_.PixelNum && page_.LineNum;
    if (!isThere || page_.Left + page_.Width > width || page_.Top + page_.Length > length)
        throw EngineError{BadRequest};
    if (!(page_.ExtScanParam & engine::ext::HasResolutions)) {
        // Without resolutions of the caller's they follow from dots and size: 600 dots over 1200
        // units are 600 * 300 / 1200 = 150 per inch. The check above has ruled out a width or
        // length of 0.
        page_.XResolution = static_cast<WORD>(RoundUp(page_.PixelNum * 300, page_.Width));
        page_.YResolution = static_cast<WORD>(RoundUp(page_.LineNum * 300, page_.Length));
    }
    constexpr int highest = 1200;
    const bool isTooFine = page_.ExtScanParam & engine::ext::IsExtended && page_.YResolution > highest;
    if (!page_.XResolution || !page_.YResolution || isTooFine) throw EngineError{BadRequest};
    FillInExposures(page_);
}

void Dormouse::PlanPage() {
    constexpr int lowest = 75, middle = 127;
    const bool isTooCoarse = IsOnePass() && std::min<int>(page_.XResolution, page_.YResolution) < lowest;
    const bool isScaled = isTooCoarse || IsTooFine(page_);
    const int least = isTooCoarse ? lowest : 1;
    xResolution_ = std::clamp<int>(page_.XResolution, least, HighestX());
    yResolution_ = std::clamp<int>(page_.YResolution, least, HighestY());
    // A scaled page gets as many dots as its size has at the scanner's resolution: 1200 units,
    // wanted at 37 per inch in one pass, are scanned at 75, which makes 300 dots.
    const int pixels = isScaled ? RoundUp(page_.Width * xResolution_, 300) : page_.PixelNum;
    const int lines = isScaled ? RoundUp(page_.Length * yResolution_, 300) : page_.LineNum;
    // Black and white that has to be scaled is planned as grey of 8 bits, and the threshold below
    // then makes the bits.
    const int bits = IsColour(page_) ? 24 : IsBlackAndWhite(page_) && !isScaled ? 1 : 8;
    plan_ = PlanOf(page_, scanner_, bits, pixels, lines);
    plan_.threshold = IsBlackAndWhite(page_) && isScaled ? middle : 0;
    side_.Begin(plan_);
}

void Dormouse::SendWindow() {
    engine::WindowData window;
    Describe(page_, plan_.format, xResolution_, yResolution_, window);
    window.RIF = page_.Invert != 0;
    window.LineCount = static_cast<std::uint32_t>(side_.LinesToCome());
    UsbEngine::SendWindow(window.Span(), BadRequest);
}

void Dormouse::CheckLamp() {
    enum { Off, Ready, Cold };
    const int state = link.Read(static_cast<int>(engine::Read::Lamp), 1).front();
    if (state == Off) SwitchLamp(1);
    // A lamp that was off has only just been switched on, so both cases end in the error on which
    // callers try again.
    if (state == Off || state == Cold) throw EngineError{engine::ScannerIsWarmingUp};
}

// Percent of what the scanner has found for itself.
void Dormouse::AdjustGains() {
    constexpr std::size_t ownGains = 19;
    constexpr int most = 1024;
    const auto format = link.Read(static_cast<int>(engine::Read::CalibrationFormat), 32);
    std::array<std::uint8_t, 8> wanted{};
    for (std::size_t colour = 0; colour < 3; ++colour) {
        // Two bytes for each colour, the low one first: 120 and 0 are 120. A colour with 0 ends
        // the method before anything is sent, whatever the colours before it had.
        const int percent = page_.own[2 * colour] | page_.own[2 * colour + 1] << 8;
        if (percent == 0) return;
        const double gain = format[ownGains + colour] * 0.03515625 * (percent / 100) * 1024 / 9;
        wanted[colour] = static_cast<std::uint8_t>(std::min(static_cast<int>(gain), most) / 4);
    }
    link.Send(gains, wanted);
}

// ---- Tables

void Dormouse::SendMatrix(std::span<const int, 9> matrix) {
    link.Send(colourMatrix, MatrixBytes(matrix));
    hasMatrix_ = true;
}

// The last page may have been another program's.
void Dormouse::ResetTones() {
    std::array<WORD, 256> plain;
    // Level 10 becomes 2560, or 62975 when ScansBits holds, which turns the table round because 1
    // is black there.
    for (std::size_t i = 0; i < plain.size(); ++i)
        plain[i] = static_cast<WORD>(ScansBits() ? 65535 - i * 256 : i * 256);
    for (int channel = 1; channel <= 3; ++channel) SetTones(plain, channel);
}

void Dormouse::SetTones(std::span<const WORD> levels, int channel) {
    const bool isGrey = page_.ScanMode == engine::LineArt || page_.ScanMode == engine::Grey;
    if (!hasMatrix_) SendMatrix(isGrey ? std::span<const int, 9>(toGrey) : std::span<const int, 9>(asSeen));
    std::vector<std::uint8_t> bytes;
    for (const WORD level : levels) {
        bytes.push_back(static_cast<std::uint8_t>(level));
        bytes.push_back(static_cast<std::uint8_t>(level >> 8));
    }
    // Callers count channels from 1, the table from 0; a number outside 1 to 3 goes to 1, as
    // channel 2 does.
    link.Send(toneTable, bytes, channel >= 1 && channel <= 3 ? channel - 1 : 1);
}

// ---- The scan

void Dormouse::StartScan() {
    DeviceClaim claim = BeginScan(isFast);
    hasEnded_ = false;
    LoadMotor();
    notes::BeginScan();
    // Handed over last, so that when LoadMotor throws, the new claim goes with this function and
    // never reaches ReadScan.
    claim_ = std::move(claim);
}

// A sheet may be shorter than the page. Its last lines are the caller's; what is missing stays white.
bool Dormouse::ReadScan(std::span<std::uint8_t> buffer) {
    if (!claim_) throw EngineError{NoScan};
    if (buffer.size() % side_.Line() != 0) throw EngineError{BadRequest};
    std::ranges::fill(buffer, IsBlackAndWhite(page_) ? 0x00 : 0xFF);
    for (;;) {
        // Lines that wait in side_ go out before the end is looked at, so the last ones are still
        // delivered once hasEnded_ is set. More is read only while the buffer has room.
        buffer = buffer.subspan(side_.Take(buffer));
        if (buffer.empty()) return true;
        if (hasEnded_ && isCancelled) throw EngineError{NoScan};
        if (hasEnded_ || side_.LinesToCome() == 0) return false;
        side_.Add(
            link.ReadLines(side_.ScannedLine(), side_.NextRead(IsOnePass() ? 40960 : 0x80000), hasEnded_));
    }
}
