// A page: how the scanner takes it, and what the engine makes of that. Below 150 dots per inch the scanner can't do grey and
// colour by itself.
#include <algorithm>
#include <numeric>
#include <utility>

#include "engines/common/colour_matrix.h"
#include "engines/common/scan_parameters.h"
#include "engines/common/window.h"
#include "engines/tenrec/tenrec.h"
#include "platform/system/paths.h"

namespace {

enum Errors { Refused = 123, NoScan = 159, BadRequest = 151 };
constexpr int toneTable = 0x81, colourMatrix = 0x83, gains = 0x91;
constexpr int threshold = 70;  // of black and white

}  // namespace

// ---- Its settings

void Tenrec::SetScanParameter(const EngineScanParam& page) {
    // The steps lean on each other: the plan needs what ReadAbility has learned, the window needs
    // the plan, and calibration needs a lamp that CheckLamp has let pass. Plain tones come last,
    // so a caller's own table must be set after this method, or it is replaced.
    constexpr WORD setsGains = 0x0080;
    const std::string notes = TempFolder() + "\\ScanParm.ini";
    WriteDown(page, isFast, notes);
    ExpectPage(page);
    if (page.ScanMethod == engine::Feeder || page.ScanMethod == engine::Film) {
        const Accessories found = FindAccessories();
        if (!(page.ScanMethod == engine::Feeder ? found.hasFeeder : found.hasFilmUnit))
            throw EngineError{BadRequest};
    }
    if (!isKnown_) {
        EngineAbilityEx ability;
        ReadAbility(ability);
    }
    page_ = page;
    FillInExposures(page_);
    PlanPage();
    SendWindow();
    CheckLamp();
    if (scanner_.Ex1_SWCalibration) Calibrate();
    if (page_.ExtScanParam & setsGains)
        AdjustGains();
    else
        GiveGainsBack();
    if (matrix_ && !IsBlackAndWhite(page_)) {
        WriteDownMatrix(*matrix_, notes);
        link.Send(colourMatrix, MatrixBytes(*matrix_));
    }
    ResetTones();
}

void Tenrec::PlanPage() {
    constexpr WORD isFine = 0x0040;
    const int unit = page_.ExtScanParam & isFine ? 2400 : 300;
    const auto isImpossible = [](int x, int y) { return (x > 600) != (y > 600); };
    if (!page_.Width || !page_.Length || !page_.PixelNum || !page_.LineNum) throw EngineError{BadRequest};
    if (!(page_.ExtScanParam & engine::ext::HasResolutions)) {
        // 1275 pixels over a width of 2550 in 1/300 inch give 1275 * 300 / 2550 = 150 dots per
        // inch.
        page_.XResolution = static_cast<WORD>(RoundUp(page_.PixelNum * unit, page_.Width));
        page_.YResolution = static_cast<WORD>(RoundUp(page_.LineNum * unit, page_.Length));
    }
    // Both resolutions lie above 600 or neither does: 1200 by 300 is refused, 600 by 300 isn't.
    if (!page_.XResolution || !page_.YResolution || isImpossible(page_.XResolution, page_.YResolution))
        throw EngineError{BadRequest};

    constexpr int lowestX = 50, lowestY = 150;
    const int optical = std::max<int>(1, scanner_.OpticalResEx);
    const bool makesBits = IsBlackAndWhite(page_) && IsTooFine(page_), canResample = !IsBlackAndWhite(page_);
    xResolution_ = canResample && page_.XResolution < lowestX ? lowestY : page_.XResolution;
    // Grey or colour at 100 lines per inch is scanned at 150. Black and white keeps what the page
    // asks for, up to the highest.
    yResolution_ = canResample && page_.YResolution < lowestY ? lowestY : page_.YResolution;
    xResolution_ = std::min(xResolution_, HighestX());
    yResolution_ = std::min(yResolution_, HighestY());
    const int pixels =
        xResolution_ == page_.XResolution ? page_.PixelNum : RoundUp(page_.Width * xResolution_, unit);
    const int lines =
        yResolution_ == page_.YResolution ? page_.LineNum : RoundUp(page_.Length * yResolution_, unit);

    // Black and white that IsTooFine picks out comes with 8 bits, and plan_.threshold parts black
    // from white afterwards.
    const int bits = IsColour(page_) ? 24 : IsBlackAndWhite(page_) && !makesBits ? 1 : 8;
    const int apart = bits == 24 && scanner_.Ex1_SWLineDiff ? scanner_.ColorPackLineDifference : 0;
    // The carriage moves four optical lines at a time.
    const int carriage = RoundUp(RoundUp(lines * optical, yResolution_), 4) * 4;
    plan_ = PlanOf(page_, scanner_, bits, pixels, lines);
    plan_.format.hasPlanes = bits == 24;
    plan_.format.comesFromRight = page_.ScanMethod == engine::Feeder;
    // What the carriage covers beyond the page has to be counted too. 101 lines at 200 per inch,
    // with 600 optical, are 303 optical lines, rounded up to 304; those make 102 lines, so one is
    // extra.
    plan_.extraLines = static_cast<std::size_t>(RoundUp(carriage * yResolution_, optical) - lines);
    plan_.threshold = makesBits ? threshold : 0;
    SetColoursApart(plan_, apart, yResolution_, scanner_);
    side_.Begin(plan_);
    // The scanner hears of the usual unit only.
    page_.Left = static_cast<WORD>(page_.Left * 300 / unit);
    page_.Top = static_cast<WORD>(page_.Top * 300 / unit);
    // Places are rounded down, sizes up: 2405 in 1/2400 inch becomes 300 as a place and 301 as a
    // size. The page keeps its isFine flag, so a second PlanPage on it would divide again.
    page_.Width = static_cast<WORD>(RoundUp(page_.Width * 300, unit));
    page_.Length = static_cast<WORD>(RoundUp(page_.Length * 300, unit));
}

// Places are in 1/1200 inch, but sizes in 1/300.
void Tenrec::SendWindow() {
    constexpr int ownHalftone = 0xFFFF;
    const int lines = static_cast<int>(side_.LinesToCome());
    engine::WindowData window;
    Describe(page_, plan_.format, xResolution_, yResolution_, window);
    window.ImageWidth = page_.Width;
    window.ImageLength = std::max<int>(page_.Length, RoundUp(lines * 300, yResolution_));
    window.Threshold = threshold;
    const int pattern = page_.HTPatternNo, patterns = scanner_.HalftonePatternNumber;
    // Patterns count from 1 on the page and from 0 in the window. With 4 of them, 2 becomes 1,
    // while 0 or 9 becomes 4, one past the last.
    window.HalftonePattern = page_.ScanMode == engine::LineArt     ? ownHalftone
                             : page_.ScanMode != engine::Halftone  ? window.Contrast - 1
                             : pattern >= 1 && pattern <= patterns ? pattern - 1
                                                                   : patterns;
    if (IsBlackAndWhite(page_) && page_.ColorFilter == 0)
        window.Color = 0;  // the light is the scanner's choice
    window.RIF = page_.Invert != 0;
    window.LineCount = lines;
    window.ScanDir = (page_.ExtScanParam & 0x0010) != 0;
    window.NoHome = (page_.ExtScanParam & 0x0100) != 0;
    window.CalType = IsOnePass();

    constexpr std::size_t header = 8, withoutExposure = 51;
    std::size_t length = window.GetLength();
    // Without exposures the window is cut to 8 + 51 = 59 bytes, and its own length fields must say
    // so.
    if (!(scanner_.Ex2_ExposureControl && page_.ExtScanParam & engine::ext::IsExtended)) {
        window.DescriptorLength = withoutExposure;
        window.ParameterLength = 9;
        length = header + withoutExposure;
    }
    UsbEngine::SendWindow(window.Span().first(length), Refused);
}

void Tenrec::CheckLamp() {
    enum { Off, Ready, Cold, Bright };
    constexpr int broken = 115;
    // This doesn't wait: a lamp that is off or cold is switched on, and the caller hears that it's
    // warming up and has to try again. States 1 and 3 pass; above 3 it's broken.
    const int state = link.Read(static_cast<int>(engine::Read::Lamp), 1).front();
    if (state == Ready || state == Bright) return;
    if (state > Bright) throw EngineError{broken};
    SwitchLamp(true);
    throw EngineError{engine::ScannerIsWarmingUp};
}

// Percent of what the scanner has found for itself. Each of its 64 steps is a little brighter.
void Tenrec::AdjustGains() {
    constexpr int steps = 64;
    // Step 0 has a brightness of 6 / (1 + 5) = 1, and step 63 has 6.
    const auto brightness = [](int step) { return 6 / (1 + (steps - 1 - step) * 5.0 / (steps - 1)); };
    // Read once and kept until they are given back: after SendGains the scanner might answer with
    // this page's gains instead.
    if (!foundGains_) {
        engine::CalibrationFormat format;
        link.ReadFormat(format);
        foundGains_ = {static_cast<std::uint8_t>(format.GainR), static_cast<std::uint8_t>(format.GainG),
                       static_cast<std::uint8_t>(format.GainB)};
    }
    std::array<std::uint8_t, 3> wanted{};
    for (std::size_t colour = 0; colour < 3; ++colour) {
        int step = (*foundGains_)[colour];
        // Two bytes for each colour, the low one first. 150 percent from step 0 aims at 1.5 and
        // ends at step 25 (1.494), as step 26 has 1.524. With 100 or less the step stays as found.
        const double target =
            brightness(step) * (page_.own[2 * colour] | page_.own[2 * colour + 1] << 8) / 100;
        while (step + 1 < steps && brightness(step + 1) <= target) ++step;
        wanted[colour] = static_cast<std::uint8_t>(step);
    }
    SendGains(wanted);
}

void Tenrec::SendGains(const std::array<std::uint8_t, 3>& steps) {
    link.Send(gains, {steps[0], steps[1], steps[2], 0, 0, 0, 0, 0});
}

// The next page may be another program's.
void Tenrec::GiveGainsBack() {
    // Cleared after the sending, so that gains which couldn't be sent are kept for another try.
    if (foundGains_) SendGains(*foundGains_);
    foundGains_ = {};
}

// ---- Tone tables. Those for line art tell darkness, and a falling one makes no negative

// The last page may have been another program's.
void Tenrec::ResetTones() {
    std::array<std::uint8_t, 256> plain;
    std::iota(plain.begin(), plain.end(), std::uint8_t{0});
    for (int channel = 1; channel <= 3; ++channel) SetTones(plain, channel);
}

// Needs at least one level, and a page that is planned already, as plan_ decides where the table
// goes.
void Tenrec::SetTones(std::span<const std::uint8_t> levels, int channel) {
    constexpr int allColours = 3, finer = 16;
    constexpr std::size_t fineLevels = 4096;
    const bool isWhole = levels.size() == 256;
    levels = levels.first(std::min(levels.size(), fineLevels));
    std::vector<std::uint8_t> fine(levels.begin(), levels.end());
    // A table of another size isn't stretched: it is cut at 4096, or filled up with zeros.
    fine.resize(fineLevels);
    if (isWhole) {
        fine.clear();
        for (std::size_t i = 0; i < levels.size() * finer; ++i) {
            const int level = levels[i / finer], next = levels[std::min(i / finer + 1, levels.size() - 1)];
            // Between levels 10 and 26 the ninth of 16 steps gets 10 + 16 * 8 / 16 = 18. The last
            // level has no next one, so it stays flat.
            const int tone = level + (next - level) * static_cast<int>(i % finer) / finer;
            fine.push_back(static_cast<std::uint8_t>(ScansBits() ? 255 - tone : tone));
        }
    }
    if (IsBlackAndWhite(page_)) {
        const bool isFalling = levels.front() >= levels.back();
        // The fine table is turned round where ScansBits() holds, so there the meaning of falling
        // turns as well.
        plan_.isInverted = isFalling != ScansBits();
        side_.Begin(plan_);
    }
    const int format = scanner_.ASICShadingTableType;
    if (format != 3 && format != 5) return;
    if (plan_.format.bits == 8) {
        for (int colour = 0; colour < allColours; ++colour)
            link.Send(toneTable, format == 3 ? std::span<const std::uint8_t>(fine) : levels, colour);
    } else {
        link.Send(toneTable, fine, channel >= 1 && channel <= allColours ? channel - 1 : 2);
    }
}

// ---- The scan

void Tenrec::StartScan() {
    hasEnded_ = false;
    claim_ = BeginScan(isFast);
}

void Tenrec::StopScan() {
    UsbEngine::StopScan();
    GiveGainsBack();
}

void Tenrec::ReadScan(std::span<std::uint8_t> buffer) {
    if (!claim_) throw EngineError{NoScan};
    // The call returns as usual, and the number is left for a caller who asks.
    if (side_.Left() == 0) {  // that's no failure
        calls.lastError = BadRequest;
        return;
    }
    if (buffer.size() % side_.Line() != 0) throw EngineError{BadRequest};
    buffer = buffer.first(std::min(buffer.size(), side_.Left()));
    try {
        for (;;) {
            // The buffer shrinks to the part that is still empty, so the white fill after an error
            // spares the lines already delivered.
            buffer = buffer.subspan(side_.Take(buffer));
            if (buffer.empty()) return;
            const std::size_t atOnce = IsBlackAndWhite(page_) ? 0x4000 : IsOnePass() ? 0xFFFF : 0x100000;
            const std::size_t size = side_.NextRead(atOnce);
            const std::vector<std::uint8_t> lines = link.ReadLines(side_.ScannedLine(), size, hasEnded_);
            if (hasEnded_ && isCancelled) throw EngineError{NoScan};
            side_.Add(lines);
            // A sheet that ends early is made up with white: if 600 of 1000 bytes come, 400 are
            // added.
            side_.AddWhite(size - lines.size());
        }
    } catch (const EngineError&) {
        std::ranges::fill(buffer, 0xFF);
        throw;
    }
}
