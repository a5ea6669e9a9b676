/*
 * Runs the scanner's side of the adjustment as a row of SCSI commands. It has to be prepared
 * first, which waits until it answers and sets its windows; then paper is fed, pictures of white
 * and of dark are taken, and lines made from them are written to its memory or read back. A
 * command that fails throws its error code, which can then be put into words from the sense data
 * the scanner left. Two flags outlast the calls: whether it can emphasise red, and whether paper
 * has been fed and must be released at the end.
 */
#include "tools/shading/scanner.h"

#include <algorithm>
#include <ctime>

#include "kit/module/catch_error.h"
#include "platform/system/text.h"
#include "tools/shading/texts.h"

using namespace brisca;

namespace {

// The members stand in the order of the command's bytes: 1 + 1 + 4 + 3 + 1 make the ten of GET
// WINDOW.
struct GetWindowCDB : SDKCmdC {
    GetWindowCDB() : SDKCmdC("GetWindowCDB") {}
    Byte OperationCode{this, "OperationCode", 0x25};
    BitField bits1{this};
    Bits Single{this, "Single", 0x01};
    Reserved reserved2{this, 4};
    ThreeBytes TransferLength{this, "TransferLength", 52};
    Byte Control{this, "Control"};
};

// Paper is positioned for the adjustment by functions of its own.
constexpr auto feedForAdjustment = static_cast<scsi::Position>(5), release = static_cast<scsi::Position>(4);

// Sending and reading share this header, so a line is read back from just where it was put. The
// qualifier has the type in its high byte and a tenth of the resolution in the low one: type 1 at
// 300 dpi gives 0x011E. A resolution of 2560 or more would spill into the type.
template <typename Command>
struct ShadingCDB : Command {
    ShadingCDB(ShadingMemory memory, Columns columns)
        : Command(memory.kind, columns.LineBytes(), memory.type << 8 | columns.resolution / 10) {}
};

// By sense key, code and qualifier.
constexpr struct {
    // Key, code and qualifier take a byte each: 0x038002 is key 3, code 0x80, qualifier 2.
    int sense;
    const char* text;
} reports[] = {
    {0x013700, "Rounded Parameter."},
    {0x033A00, "No Medium."},
    {0x038000, "Paper jammed in scanner; clear paper and continue."},
    {0x038001, "Scanner front unit is open."},
    {0x038002, "Pickup Jam."},
    {0x048001, "CPU Error."},
    {0x048002, "RAM Error."},
    {0x048003, "ROM Error."},
    {0x048004, "HARDWARE Error."},
    {0x051A00, "ParameterLength Error."},
    {0x052000, "Invalid Command Code."},
    {0x052400, "Invalid Field CDB."},
    {0x052500, "Unsupported LUN."},
    {0x052600, "Invalid Parameter."},
    {0x052C00, "Sequence Error."},
    {0x053A00, "No page was found in the feeder."},
    {0x053D00, "Invalid IDENTIFY."},
    {0x062900, "Scanner is not ready. (Power may have been cycled.) Try operation again."},
    {0x062A00, "Parameter changed."},
    {0x0B0000, "No AdditionalSense."},
    {0x0B4500, "Reselect Fail."},
    {0x0B4700, "Parity Error."},
    {0x0B4800, "Initiator detect error."},
    {0x0B4900, "Invalid Message."},
    {0x0B8000, "Timeout."},
};

}  // namespace

// Paper is released before the connection is closed, since that takes a command. Its failure is
// caught, because an exception leaving a destructor would end the program.
AdjustedScanner::~AdjustedScanner() {
    if (hasPaper_) CatchError([&] { SendCmd(scsi::ObjectPositionCDB(release)); });
    Close();
}

void AdjustedScanner::Prepare() {
    constexpr int pageLength = 30, redEmphasis = 0x20, attempts = 20;
    VendorPage page;
    // Asked before the wait below, as a SCSI device answers an inquiry even while it isn't ready.
    SendCmdReadBlock(scsi::InquiryCDB(pageLength, VendorPage::number), page, pageLength);
    hasRedEmphasis_ = page.Function & redEmphasis;
    for (int attempt = 1;; ++attempt) {  // it may have been switched on a moment ago
        const int failure = CatchError([&] { SendCmd(scsi::TestUnitReadyCDB()); });
        if (failure == 0) break;
        // Only "not ready" is worth waiting for. Twenty attempts with 19 pauses of half a second
        // give it about 9.5 seconds; then that error is thrown too.
        if (failure != error::NotReady || attempt == attempts) throw failure;
        Sleep(500);
    }
    SelectUnits();

    SetWindowData window;
    SendCmdReadBlock(GetWindowCDB(), window);
    SetWindows({100}, 100, false);
}

void AdjustedScanner::FeedPaper() {
    SendCmd(scsi::ObjectPositionCDB(feedForAdjustment));
    // Reached only if the feed didn't throw, so the destructor releases nothing after a failed
    // one.
    hasPaper_ = true;
}

// ---- Pictures

void AdjustedScanner::SetWindows(Columns columns, int lines, bool inColour) {
    SetWindowData window;
    window.XAxisResolution = columns.resolution;
    window.YAxisResolution = columns.resolution;
    // Multiplied before dividing, to keep fractions of an inch: 300 dpi has 2552 columns a side,
    // about 8.5 inches.
    window.WindowWidth = columns.OfSide() * unitsPerInch / columns.resolution;
    window.WindowLength = lines * unitsPerInch / columns.resolution;
    window.ImageComposition = scsi::compositions[inColour ? 2 : 1];
    window.RGBformat = 1;
    // Both sides get the same window but for its number, since their columns are interleaved in
    // one line.
    for (const WindowNumber number : {FrontWindow, BackWindow}) {
        window.WindowIdentifier = number;
        SetWindow(window);
    }
}

std::vector<std::uint8_t> AdjustedScanner::Photograph(ShadingMemory::Kind kind, Columns columns,
                                                      bool inColour, bool emphasisesRed) {
    constexpr int bothSides = 2;
    constexpr std::uint8_t white = 0xFE, black = 0xFF;
    DefineScanModeData mode;
    mode.ScanSide = bothSides;
    mode.BATCH = 0;
    DefineScanMode(mode);
    // Emphasis matters only with light on the paper; for a dark picture emphasisesRed is ignored.
    if (kind == ShadingMemory::White) {
        DefineScanModeDataDropOut colours;
        colours.FrontColorEmphasis = emphasisesRed;
        colours.BackColorEmphasis = emphasisesRed;
        DefineScanMode(colours);
    }
    SetWindows(columns, columns.ReferenceLines(), inColour);
    const std::uint8_t lamp = kind == ShadingMemory::White ? white : black;
    // SCAN usually carries a list of window numbers. Here it has one byte for each side, and both
    // ask for the same kind of picture.
    const std::array<std::uint8_t, 2> windows{lamp, lamp};
    SendCmdWrite(scsi::ScanCDB(windows.size()), windows);

    // At 300 dpi a line has 5104 bytes, or 15312 in colour, and 82 lines are asked for.
    const std::size_t line = columns.LineBytes() * (inColour ? 3 : 1);
    std::vector<std::uint8_t> image(line * static_cast<std::size_t>(columns.ReferenceLines()));
    for (std::size_t read = 0; read < image.size();) {
        const std::size_t length = std::min(GetReadLength(line), image.size() - read);
        const int end = CatchError(
            [&] { SendCmdRead(scsi::ReadCDB(ImageData, length), std::span(image).subspan(read, length)); });
        // What didn't arrive is not counted, so the next read goes on right behind the last byte
        // received. The limit keeps the unsigned difference from wrapping.
        read += length - std::min(MissingBytes(), length);
        // The paper may end early. Only whole lines are kept: 20000 bytes in lines of 5104 leave
        // 15312, three lines. The image is then no longer than what was read, which ends the loop,
        // and callers must expect fewer lines than asked for, even none.
        if (end == error::EndOfData) image.resize(read / line * line);
        if (end != 0 && end != error::EndOfData) throw end;
    }
    return image;
}

// ---- What the scanner keeps

void AdjustedScanner::Keep(ShadingMemory memory, Columns columns, std::span<const std::uint8_t> line) {
    // The header announces LineBytes() whatever the span holds, so the line must have exactly that
    // size.
    SendCmdWrite(ShadingCDB<scsi::SendCDB>(memory, columns), line);
}

std::vector<std::uint8_t> AdjustedScanner::Recall(ShadingMemory memory, Columns columns) {
    std::vector<std::uint8_t> line(columns.LineBytes());
    SendCmdRead(ShadingCDB<scsi::ReadCDB>(memory, columns), line);
    return line;
}

// Writes the record back just as it was read: success changes nothing, and a refusal throws before
// any shading is touched.
void AdjustedScanner::CheckTime() {
    ServiceRecord service;
    ReadData(ServiceData, service);
    Keep(service);
}

// The first word of what the maker keeps there for himself, lowest byte first.
void AdjustedScanner::KeepTime() {
    // Read first, so that the rest of the record is written back unchanged.
    ServiceRecord service;
    ReadData(ServiceData, service);
    const auto now = static_cast<std::uint32_t>(std::time(nullptr));
    for (std::size_t i = 0; i < sizeof(now); ++i)
        service.VendorUnique[i] = static_cast<std::uint8_t>(now >> 8 * i);
    Keep(service);
}

void AdjustedScanner::Keep(const ServiceRecord& service) {
    SendData(ServiceData, service);
}

// ---- In words

std::string AdjustedScanner::DescribeError(int error) const {
    scsi::SenseData sense;
    GetSense(sense);
    const int key = sense.SenseKey, code = sense.ExtendedKey, qualifier = sense.ExtendedQualifier;
    // Without sense data the scanner itself reported nothing, so the error code decides; below,
    // only the sense data counts.
    if (key == 0 && code == 0)  // it has said nothing
        return Translated(error == error::TimedOut ? "Timeout." : "No Devices Found.");
    const auto report = std::ranges::find(reports, key << 16 | code << 8 | qualifier,
                                          [](const auto& row) { return row.sense; });
    // A combination not in the table is shown in hexadecimal, such as "Unknown 04 80 05".
    return report == std::end(reports) ? Translated("Unknown %02X %02X %02X", {key, code, qualifier})
                                       : Translated(report->text);
}
