// A page: its window and tone tables, then its lines. Colours that the sensor sees one after the other are brought together,
// and the back of a sheet waits until the front has been read.
#include <algorithm>
#include <utility>

#include "engines/common/colour_matrix.h"
#include "engines/common/window.h"
#include "engines/shrew/models.h"
#include "engines/shrew/shrew.h"
#include "platform/system/ini.h"

namespace {

enum Errors { TooMuchWanted = 151, WarmingUp = engine::ScannerIsWarmingUp, LampFault = 251 };
constexpr int colourMatrix = 0x83;
constexpr std::size_t longestRead = 65535;

}  // namespace

// ---- Its settings

void Shrew::SetScanParameter(const EngineScanParam& page) {
    ExpectKind(page);
    // Every new page starts with plain tones, so SetTones has to be called after this and before
    // StartScan, which sends them.
    tones_.fill(PlainTones());
    page_ = page;
    // Without IsExtended the exposures are set to 100 and the flags cleared, so that the later
    // tests for matrix, code and resolutions find nothing.
    if (!(page.ExtScanParam & engine::ext::IsExtended)) {
        page_.RExposure = page_.GExposure = page_.BExposure = 100;
        page_.ExtScanParam = 0;
    }
    // Also keeps the divisions by width and length below from dividing by 0.
    if (page.Width == 0 || page.Length == 0 || page.PixelNum == 0 || page.LineNum == 0)
        throw EngineError{TooMuchWanted};
    const bool isTold = page_.ExtScanParam & engine::ext::HasResolutions;
    // Width and length count 300 to the inch: 1275 pixels on a width of 2550 make a resolution of
    // 150.
    xResolution_ = isTold ? page.XResolution : RoundUp(page.PixelNum * 300, page.Width);
    yResolution_ = isTold ? page.YResolution : RoundUp(page.LineNum * 300, page.Length);
    if (xResolution_ == 0 || yResolution_ == 0) throw EngineError{TooMuchWanted};
    // The order matters from here on: SendWindow works with the limited resolutions and with
    // isAsWanted_, and a lamp that isn't ready stops the page before anything of it is sent.
    LimitResolution();
    CheckLamp();
    SendMatrix();
    SendColourCode();
    SendWindow();
}

// What the scanner can't deliver, the engine makes of a page that it can.
void Shrew::LimitResolution() {
    const int wantedX = xResolution_, wantedY = yResolution_;
    constexpr int fine = 300;
    // This model scans colour at 300 in both directions as soon as one of the two is lower.
    if (IsColour(page_) && std::min(xResolution_, yResolution_) < fine &&
        ModelOf(scanner_) == FineColoursOnly)
        xResolution_ = yResolution_ = fine;
    // A maximum of 0 means that the scanner names none.
    if (scanner_.MaxXResColor) xResolution_ = std::min<int>(xResolution_, scanner_.MaxXResColor);
    if (scanner_.MaxYResColor) yResolution_ = std::min<int>(yResolution_, scanner_.MaxYResColor);
    isAsWanted_ = xResolution_ == wantedX && yResolution_ == wantedY;
}

// Nine coefficients with a common divisor, which each row adds up to.
void Shrew::SendMatrix() {
    // In page_.own the divisor takes bytes 5 and 6 and the coefficients bytes 7 to 24, each with
    // its low byte first. The cast to 16 bits with a sign lets coefficients be negative.
    constexpr std::size_t divisorAt = 5;
    const auto number = [&](std::size_t at) {
        return static_cast<std::int16_t>(page_.own[at] | page_.own[at + 1] << 8);
    };
    if (page_.ExtScanParam & engine::ext::HasMatrix && scanner_.Ex3_Table3x3) {
        const int divisor = number(divisorAt);
        std::array<int, 9> coefficients{};
        bool isWhole = divisor != 0;
        for (std::size_t row = 0; row < 3 && isWhole; ++row) {
            int sum = 0;
            for (std::size_t i = 3 * row; i < 3 * row + 3; ++i) {
                const int coefficient = number(divisorAt + 2 + 2 * i);
                coefficients[i] = coefficient * oneInMatrix / divisor;
                sum += coefficient;
            }
            // A row that adds up to the divisor leaves greys as they are. With a divisor of 100,
            // the row 120, -10, -10 passes, and its first coefficient becomes 1.2 times
            // oneInMatrix. One row that doesn't fit, or a divisor of 0, keeps the whole matrix
            // from being sent.
            isWhole = sum == divisor;
        }
        if (isWhole) device.Send(colourMatrix, MatrixBytes(coefficients));
        // Only ever switched on here, since the scanner goes on using a matrix until StopMixing
        // replaces it.
        mixesColours_ |= isWhole;
    } else {
        StopMixing();
    }
}

void Shrew::SendColourCode() {
    constexpr int colourCode = 0x84;
    constexpr std::uint8_t codes[] = {0, 11, 91, 171, 251, 159, 167, 181};
    if (page_.ExtScanParam & engine::ext::HasCode && scanner_.Ex3_Filter1x3)
        device.Send(colourCode, {codes[page_.own[0] % std::size(codes)]});
}

// The scanner keeps the coefficients, and the next page may be another program's.
void Shrew::StopMixing() {
    constexpr std::array<int, 9> asSeen{oneInMatrix, 0, 0, 0, oneInMatrix, 0, 0, 0, oneInMatrix};
    // The flag is cleared only after sending, so if that throws, the next call tries again.
    if (mixesColours_) device.Send(colourMatrix, MatrixBytes(asSeen));
    mixesColours_ = false;
}

void Shrew::CheckLamp() {
    enum { Off, Ready, Cold, Colder };
    // Switched on first, so a lamp that still reads as off counts as warming up, just like a cold
    // one. The caller can try again later, while any other answer is a fault.
    SwitchLamp(true);
    switch (ReadLamp()) {
        case Ready: return;
        case Off:
        case Cold:
        case Colder: throw EngineError{WarmingUp};
        default: throw EngineError{LampFault};
    }
}

void Shrew::SendWindow() {
    constexpr int middle = 128;
    // Where the engine makes the bits itself, the scanner delivers 8-bit grey and the threshold of
    // 128 below parts black from white.
    const int bits = MakesBits() ? 8 : page_.BitsPerPixel;
    constexpr int fromTheRight = 0x04;  // HasButtons in other engines
    // Once the resolution has been changed, the caller's counts no longer fit the scan: a width of
    // 2550 at 200 makes 1700 pixels.
    const int pixels = isAsWanted_ ? page_.PixelNum : RoundUp(page_.Width * xResolution_, 300);
    const int lines = isAsWanted_ ? page_.LineNum : RoundUp(page_.Length * yResolution_, 300);
    plan_ = PlanOf(page_, scanner_, bits, pixels, lines);
    plan_.format.hasPlanes = bits == 24;
    plan_.format.comesFromRight = IsFromFeeder() && scanner_.Span()[51] & fromTheRight;
    plan_.threshold = MakesBits() ? middle : 0;
    if (bits == 24) SetColoursApart(plan_, scanner_.ColorPackLineDifference, yResolution_, scanner_);
    // FillWindow takes the number of lines from side_ and the distance of the colours from plan_,
    // so both have to be ready before it is called.
    side_.Begin(plan_);
    isBackWaiting_ = false;

    engine::WindowData window;
    FillWindow(window);
    if (device.IsOverAspi()) window.DescriptorLength = LengthOverAspi();
    std::vector<std::uint8_t> data(window.Span().begin(), window.Span().end());
    constexpr std::size_t header = 8;
    // The header's 8 bytes and the descriptor. Over ASPI a descriptor of 51 makes 59 bytes, and
    // whatever FillWindow set beyond that is cut off.
    data.resize(header + window.DescriptorLength);
    // The reservation lasts beyond this method; EndSheet gives it back.
    device.Run(scsi::ReserveUnitCDB());
    device.Write(scsi::SetWindowCDB(data.size()), data);
    calls.HoldStack();
}

// Of the window. The device's file has one length for all.
int Shrew::LengthOverAspi() const {
    return scanner_.NewP ? 63 : scanner_.Ex2_ExposureControl ? 58 : 51;
}

void Shrew::FillWindow(engine::WindowData& window) const {
    enum FeederMode { FrontOnly, BackOnly, Both };
    Describe(page_, plan_.format, xResolution_, yResolution_, window);
    // Counted in 1200ths of an inch, four to each unit of the page. Extra lines let the colour
    // that comes last reach the page's end: a length of 3300 with blue 8 lines behind at 300 makes
    // 13200 + 32.
    window.ImageLength = page_.Length * 4 + RoundUp(static_cast<int>(plan_.blueBehind) * 1200, yResolution_);
    window.Threshold = window.Brightness;
    if (!scanner_.NewP) window.ParameterLength = 9;
    // Speeds 1 to 5 become 0 to 4, and any other value becomes 0 as well.
    window.ScanSpeed = page_.ScanSpeed >= 1 && page_.ScanSpeed <= 5 ? page_.ScanSpeed - 1 : 0;
    window.Source = page_.ScanMethod != 3 && page_.ScanMethod < 7;
    const bool isWhiteLight = page_.ScanMode == engine::Grey && scanner_.Ex3_GrayWhite;
    if (!IsColour(page_) && page_.ColorFilter == 0 && !isWhiteLight)
        window.Color = 0;  // the scanner's choice
    window.ADF = IsFromFeeder();
    // With both sides scanned, the scanner counts the lines of front and back together.
    window.LineCount = static_cast<std::uint32_t>(side_.LinesToCome() * (IsDuplex() ? 2 : 1));
    constexpr WORD ownComposition = 0x0020, ownSides = 0x0080;
    if (page_.ExtScanParam & ownComposition) window.ImageComposition = window.ImageComposition | 0x80;
    if (scanner_.Ex2_CalQualitySpeed) {
        window.CalType = (page_.ExtScanParam & engine::ext::KeepsCalibration) != 0;
        window.ScanType = speedMode;
    }
    window.ADFMode = IsDuplex() ? Both : page_.ScanMethod == engine::BackOnly ? BackOnly : FrontOnly;
    if (page_.ExtScanParam & ownSides) window.GetBuffer()[65] |= 0x40;
}

// ---- Tone tables: 0 for grey and line art, 1 to 3 for red, green and blue. Scanners have sixteen levels for each of ours

Shrew::ToneTable Shrew::PlainTones() {
    ToneTable table;
    for (std::size_t i = 0; i < table.size(); ++i) table[i] = static_cast<std::uint8_t>(i / 16);
    return table;
}

void Shrew::SetTones(std::span<const std::uint8_t> levels, int channel) {
    constexpr std::size_t finer = 16;
    ToneTable& table = tones_[static_cast<std::size_t>(std::min(channel, 3))];
    for (std::size_t i = 0; i < table.size(); ++i) {
        // Goes in a straight line from one level to the next: between 10 and 26, the eighth of the
        // sixteen steps gives 18. The last level has no successor and is repeated. A channel above
        // 3 ends up in table 3.
        const int level = levels[i / finer], next = levels[std::min(i / finer + 1, levels.size() - 1)];
        table[i] = static_cast<std::uint8_t>(level + (next - level) * static_cast<int>(i % finer) / 16);
    }
}

void Shrew::SetTones(std::span<const std::uint16_t> levels, int channel) {
    ToneTable& table = tones_[static_cast<std::size_t>(std::min(channel, 3))];
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = static_cast<std::uint8_t>(levels[i * levels.size() / table.size()] >> 8);
}

// Each time: the last page may have been another program's.
void Shrew::SendTones() {
    // A grey page uses one table, that of its colour filter, or table 0 without a filter.
    if (!IsColour(page_)) return SendTones(std::min<int>(page_.ColorFilter, 3));
    for (int channel = 1; channel <= 3; ++channel) SendTones(channel);
}

void Shrew::SendTones(int channel) {
    constexpr int toneTable = 0x81, sameForLineArt = 0x80;
    // Red, green and blue go out as 0, 1 and 2. Table 0 takes green's place, or 0 where the
    // scanner can scan grey with white light.
    const int qualifier = channel != 0 ? channel - 1 : scanner_.Ex3_GrayWhite ? 0 : 1;
    // A copy: the changes below would otherwise add up, as the tables are sent again for every
    // sheet.
    ToneTable table = tones_[static_cast<std::size_t>(channel)];

    // Paper may be made a little lighter, for all programs.
    const int model = ModelOf(scanner_);
    const int lighter = IsColour(page_)      ? 0
                        : model == OstrelS35 ? 20
                        : model == OstrelS15
                            ? GetPrivateProfileInt("GAMMADATA", "GAMMAOFFSET", 0, "Xtest.ini")
                            : 0;
    // Clamped, as a level that went past 255 would wrap around to black.
    for (std::uint8_t& level : table) level = static_cast<std::uint8_t>(std::clamp(level + lighter, 0, 255));

    const bool isLineArt = plan_.format.bits == 1;
    // Masking out the lowest bit makes types 0x80 and 0x81 count alike; for any other type the
    // line art table is turned upside down.
    if (isLineArt && (scanner_.ASICShadingTableType & ~1) != sameForLineArt)
        for (std::uint8_t& level : table) level = ~level;

    // Some scanners have eight levels for each of ours, and the last one for all others.
    constexpr int sixteenLevels = 3;
    if (!(page_.ExtScanParam & engine::ext::FineTones) && scanner_.ASICShadingTableType != sameForLineArt &&
        scanner_.ASICShadingTableType != sixteenLevels) {
        const auto fine = table;
        // Entry 100 takes what belongs to 200. From entry 2047 on, all take entry 4094.
        for (std::size_t i = 0; i < fine.size(); ++i) table[i] = fine[std::min<std::size_t>(2 * i, 4094)];
    }

    device.Send(toneTable, table, qualifier);
}

// ---- The scan

// Further sheets are scanned as the first one.
void Shrew::StartScan() {
    // Cleared before anything can throw, so that StopScan after a failed start doesn't try to read
    // a back.
    hasBackToCome_ = hasFrontEnded_ = hasBackEnded_ = false;
    if (plan_.lines == 0) throw EngineError{TooMuchWanted};  // of which page?
    side_.Begin(plan_);
    if (!mixesColours_) SendMatrix();  // the last sheet has put it back
    // Room for the whole back is made before the scan starts, so a lack of it shows while no paper
    // is moving.
    if (IsDuplex()) back_.Begin(side_.LinesToCome() * side_.ScannedLine());
    Calibrate();
    SendTones();
    std::uint8_t window[] = {0};
    device.IsOverAspi() ? device.Write(scsi::ScanCDB(1), window) : device.Run(scsi::ScanCDB());
    // Set only now that the scan has begun, as StopScan takes it to mean that lines can be read.
    hasBackToCome_ = IsDuplex();
}

// Less than is wanted means that the page is over.
void Shrew::ReadScan(std::span<std::uint8_t> buffer) {
    while (!buffer.empty()) {
        // Lines that are already finished go out first; a new block is read only when they don't
        // fill the buffer.
        buffer = buffer.subspan(side_.Take(buffer));
        if (buffer.empty()) return;
        // The caller wants more than the page has left. What was copied before stays in the
        // buffer.
        if (side_.LinesToCome() == 0) throw EngineError{TooMuchWanted};
        ReadBlock();
    }
}

void Shrew::ReadBlock() {
    const std::size_t size = side_.NextRead(longestRead);
    const auto read = [&](bool& hasEnded) { return device.ReadLines(side_.ScannedLine(), size, hasEnded); };
    // While the back is waiting, its lines come from back_ and the scanner isn't asked.
    const std::vector<std::uint8_t> block = isBackWaiting_ ? back_.Take(size) : read(hasFrontEnded_);
    // In a duplex scan each block of the front is followed by one of the same size from the back.
    // Leaving out this read would mix the sides up, so it happens even though nobody wants those
    // lines yet. Each side has its own flag for its end.
    if (IsDuplex() && !isBackWaiting_) back_.Add(read(hasBackEnded_));
    side_.Add(block);
    // A sheet that ends early is filled up with white: if 45000 of 60000 bytes came, 15000 are
    // added. So the planned number of lines is always reached and the loops over LinesToCome end.
    side_.AddWhite(size - block.size());
}

void Shrew::StopScan() {
    // For a duplex sheet this is called twice. The first call finishes the front and makes the
    // back ready for ReadScan; the second finds the flag cleared and ends the sheet.
    if (!std::exchange(hasBackToCome_, false)) return EndSheet();
    try {
        // What the caller didn't want of the front has to be read all the same: the back comes with it.
        while (side_.LinesToCome() != 0) ReadBlock();
        // The back has the same plan as the front, so side_ starts over with it.
        side_.Begin(plan_);
        isBackWaiting_ = true;
    } catch (const EngineError&) {
        EndSheet();
        throw;
    }
}

void Shrew::EndSheet() {
    hasBackToCome_ = isBackWaiting_ = false;
    back_.Clear();
    // From the glass there is no further sheet, so the stack is let go at once. With the feeder it
    // is held on to until HasPaper finds it empty.
    if (!IsFromFeeder()) calls.LeaveStack();
    const ShrewDevice::Brief brief;
    device.Run(scsi::ReleaseUnitCDB());
    // Puts the plain matrix back after every sheet, which is why StartScan sends the page's matrix
    // again for the next.
    StopMixing();
    if (IsFromFeeder()) calls.TryToLeaveStack([&] { HasPaper(); });
}
