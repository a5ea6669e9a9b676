/*
 * Answers the SCSI commands of a plain scanner with a feeder and, if set, a glass. SetWindow
 * stores a window in one of four areas, Position feeds or ejects a sheet, Scan takes a picture for
 * each window named, and Read returns its size and data. An area must therefore have a window
 * before Scan and a picture before Read. Commands that can't be carried out throw sense values.
 */
#include "sim/profiles/basic.h"

#include <algorithm>

#include "sim/profiles.h"

namespace sim {

namespace {

constexpr std::size_t windowHeader = 8, windowLength = 40;

// One window descriptor: resolutions, place and size in 1/1200 inch, tone and kind of image.
Window ReadWindow(const Fields& data, std::size_t at) {
    // What the descriptor doesn't carry keeps the defaults of Window, such as 8 bits for grey.
    Window window;
    window.xResolution = data.Word(at + 2);
    window.yResolution = data.Word(at + 4);
    window.left = static_cast<int>(data.Dword(at + 6));
    window.top = static_cast<int>(data.Dword(at + 10));
    window.width = static_cast<int>(data.Dword(at + 14));
    window.length = static_cast<int>(data.Dword(at + 18));
    const auto percent = [&](std::size_t place) {
        // 128 is the middle, 1 gives -100, 192 gives 50 and 255 gives 100. Zero asks for the
        // default, which is 0 too.
        return data.Byte(place) ? (data.Byte(place) - 128) * 100 / 127 : 0;
    };
    window.brightness = percent(at + 22);
    // Zero leaves the default of 128.
    if (const int threshold = data.Byte(at + 23)) window.threshold = threshold;
    window.contrast = percent(at + 24);
    switch (data.Byte(at + 25)) {
        case 0: window.kind = ImageKind::Lineart; break;
        case 1: window.kind = ImageKind::Halftone; break;
        case 2: window.kind = ImageKind::Grey; break;
        case 5: window.kind = ImageKind::Colour; break;
        default: throw sense::InvalidParameter;
    }
    const auto within = [](int value, int low, int high) { return low <= value && value <= high; };
    // Checked before the window is stored, so Scan only meets sizes up to 12 by 17 inches.
    if (!within(window.xResolution, 50, 600) || !within(window.yResolution, 50, 600) || window.left < 0 ||
        window.top < 0 || !within(window.width, 1, 12 * unitsPerInch) ||
        !within(window.length, 1, 17 * unitsPerInch))
        throw sense::InvalidParameter;
    return window;
}

}  // namespace

BasicScanner::BasicScanner(const std::string& name)
    : Scanner(name), hasGlass_(Setting("Flatbed", "0") == "1") {
    On(0x00, &BasicScanner::TestUnitReady);
    On(0x08, &BasicScanner::GiveKept);
    On(0x0A, &BasicScanner::Keep);
    On(0x12, &BasicScanner::Inquiry);
    On(0x16, &BasicScanner::Reserve);
    On(0x17, &BasicScanner::Release);
    On(0x1B, &BasicScanner::Scan);
    On(0x24, &BasicScanner::SetWindow);
    On(0x28, &BasicScanner::Read);
    On(0x31, &BasicScanner::Position);
}

// After this each window has to be set again before Scan will take it.
void BasicScanner::Start() {
    areas_ = {};
    kept_.clear();
}

// Bit 0x80 means the back: windows 0 and 1 use the first two areas, 0x80 and 0x81 the last two.
// Other numbers are refused.
BasicScanner::Area& BasicScanner::AreaOf(int windowNumber) {
    constexpr int back = 0x80;
    const int number = windowNumber & ~back;
    if (number > 1) throw sense::InvalidParameter;
    return areas_[windowNumber & back ? 2 + number : number];
}

void BasicScanner::TestUnitReady(Command&) {
    if (CoverIsOpen()) throw SenseOf(Trouble::CoverOpen);
}

void BasicScanner::Inquiry(Command& command) {
    // Only the standard inquiry is answered, no pages of product data.
    if (command.Byte(1) != 0) throw sense::InvalidCommandField;
    // Byte 4 tells how many bytes follow it: 36 - 5 = 31.
    command.Give(Reply(36)
                     .Byte(0, 6)
                     .Byte(2, 2)
                     .Byte(3, 2)
                     .Byte(4, 31)
                     .Text(8, 8, Setting("Vendor", "NORTHGAT"))
                     .Text(16, 16, Setting("Product", "BASIC SCANNER"))
                     .Text(32, 4, Setting("Revision", "1.00")),
                 command.Byte(4));
}

// There is one host only, so nobody else can have reserved it.
void BasicScanner::Reserve(Command&) {}
void BasicScanner::Release(Command&) {}

void BasicScanner::SetWindow(Command& command) {
    const std::size_t length = command.ThreeBytes(6);
    command.ExpectData(length, length);
    // Takes one or more whole descriptors, so 48 or 88 bytes are right, and the header must give
    // their length as 40.
    if (length < windowHeader + windowLength || (length - windowHeader) % windowLength != 0 ||
        command.sent.Word(6) != windowLength)
        throw sense::ParameterListLength;
    // Stored one by one: if a later descriptor is refused, the earlier ones stay set. An area
    // keeps its old picture until the next Scan.
    for (std::size_t at = windowHeader; at < length; at += windowLength)
        AreaOf(command.sent.Byte(at)).window = ReadWindow(command.sent, at);
}

void BasicScanner::Position(Command& command) {
    switch (command.Byte(1) & 7) {
        case 0: return Eject();
        case 1: Feed(); return;
        default: throw sense::InvalidCommandField;
    }
}

// Takes the pictures of the windows that it names.
void BasicScanner::Scan(Command& command) {
    command.ExpectData(command.Byte(4), command.sent.size());
    // A sheet that has been fed goes before the one on the glass.
    const Sheet* sheet = Loaded() ? Loaded() : hasGlass_ ? &OnGlass() : nullptr;
    if (!sheet) throw sense::WrongOrder;
    // Each byte sent is the number of a window. If one of them fails, the pictures taken before it
    // remain.
    for (const std::uint8_t number : command.sent.Bytes()) {
        Area& area = AreaOf(number);
        if (!area.window) throw sense::WrongOrder;
        area.picture = TakePicture(*sheet, number < 0x80 ? SheetSide::Front : SheetSide::Back, *area.window);
        // Reading starts over with the whole of the new picture.
        area.left = area.picture->data;
    }
}

void BasicScanner::Read(Command& command) {
    constexpr int image = 0x00, pictureSize = 0x80, paper = 0x81;
    const std::size_t asked = command.ThreeBytes(6);
    // Answered before an area is looked up, so the sensors can be asked before any window is set.
    if (command.Byte(2) == paper) return command.Give(AskSensors(), asked);
    Area& area = AreaOf(command.Word(4));
    if (!area.picture) throw sense::WrongOrder;
    switch (command.Byte(2)) {
        case image: return GiveImage(command, area.left, asked);
        // Width and rows are in pixels. The last byte marks a patch page and goes by the sheet
        // loaded now, not by the one in the picture.
        case pictureSize:
            return command.Give(Reply(9)
                                    .Dword(0, area.picture->width)
                                    .Dword(4, area.picture->rows)
                                    .Byte(8, Loaded() && Loaded()->name.starts_with("patch")),
                                asked);
        default: throw sense::InvalidCommandField;
    }
}

// What waits in the feeder, and how large and how crooked the sheet is that has been fed.
Reply BasicScanner::AskSensors() const {
    Reply reply(11);
    reply.Byte(0, HasPaper());
    // Without a sheet only the first byte is set. The skew goes out in hundredths of a degree as
    // 16 bits in two's complement: 3 degrees are 300, -3 are 0xFED4.
    if (const Sheet* sheet = Loaded())
        reply.Dword(1, sheet->width)
            .Dword(5, sheet->length)
            .Word(9, static_cast<int>(sheet->skew * 100) & 0xFFFF);
    return reply;
}

void BasicScanner::Keep(Command& command) {
    command.ExpectData(command.ThreeBytes(2), command.sent.size());
    // Replaces what was kept before, so GiveKept returns the latest bytes only.
    kept_.assign(command.sent.Bytes().begin(), command.sent.Bytes().end());
}

void BasicScanner::GiveKept(Command& command) {
    command.Give(kept_, command.ThreeBytes(2));
}

// Constructing this object is what enters the family in the list that Profile::Find searches.
static const Profile basic("basic", Profile::Make<BasicScanner>);

}  // namespace sim
