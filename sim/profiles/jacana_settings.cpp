// What a driver sends before it scans: mode pages, both windows, tables and the text to print.
#include <algorithm>

#include "platform/system/text.h"
#include "sim/profiles/jacana.h"

namespace sim {

namespace {

constexpr std::uint8_t all = 0xFF;
constexpr int widest = 12, longest = 17;  // inches

// A page's code, and the bits that its six parameters may have.
struct ModePage {
    int code;
    std::array<std::uint8_t, 6> masks;
};
// A mask of 0 keeps the whole byte at zero. Later code leans on these masks: 0x03 for page 0x25
// leaves the values 0 to 3, which ReadWindow uses unchecked as an index into its four lights.
constexpr ModePage modePages[] = {
    {0x03, {all, 0, all, all, 0, 0}},       {0x20, {0x01, 0, 0, 0, 0, 0}},
    {0x25, {0x03, 0, 0, 0, 0, 0}},          {0x26, {all, 0x7C, 0, 0x0D, 0x03, 0}},
    {0x27, {0x01, all, 0xC1, all, all, 0}}, {0x2B, {0, 0x03, 0, 0, 0, 0}},
};

constexpr std::size_t windowHeader = 8, windowLength = 320;

// Bytes of a window that must be zero.
constexpr std::pair<int, int> reserved[] = {{30, 31}, {34, 42}, {43, 45},   {46, 48},  {49, 50},
                                            {52, 53}, {55, 64}, {192, 256}, {288, 320}};

// The scanner's own patterns, as its list has them.
DitherPattern OwnPattern(int number) {
    constexpr std::pair<int, int> sizes[] = {{8, 8}, {16, 16}, {16, 8}, {3, 3}, {5, 5},
                                             {7, 7}, {8, 8},   {4, 4},  {6, 6}, {8, 4}};
    // The list counts from 1, so the number must be 1 to 10; ReadHalftone makes sure of that
    // before it calls.
    const auto [width, height] = sizes[number - 1];
    DitherPattern pattern{width, height, {}};
    const int dots = width * height;
    const int stride = number % 2 ? 5 : 11;  // how far apart neighbouring levels lie
    // Dot i gets the level i * stride % dots, scaled to the middle of its share of 256. In pattern
    // 1, with 64 dots and a stride of 5, dot 1 has level 5 and the limit 11 * 128 / 64 = 22. The
    // highest level, 63, gives 254, and even 256 dots reach only 255, so the cast to a byte loses
    // nothing.
    for (int i = 0; i < dots; ++i)
        pattern.limits.push_back(static_cast<std::uint8_t>((2 * (i * stride % dots) + 1) * 128 / dots));
    return pattern;
}

}  // namespace

// A page is stored only after its checks, so a refused one leaves the former values in modes_.
void JacanaScanner::ModeSelect(Command& command) {
    RequireReserved();
    if (command.Byte(1) != 0x10) Refuse(sense::InvalidCommandField, "MODE SELECT wants PF set");
    const Fields& data = command.sent;
    // Four bytes of header, the page's code, its length and six parameters make 12.
    command.ExpectData(command.Byte(4), 12);
    Require(data.Dword(0) == 0, "the mode parameter header isn't zero");
    const int code = data.Byte(4);
    const auto page = std::ranges::find(modePages, code, &ModePage::code);
    Require(page != std::end(modePages), "there is no mode page " + std::to_string(code));
    Require(data.Byte(5) == 6, "a mode page has 6 bytes of parameters");
    const std::span<const std::uint8_t> values = data.Bytes().subspan(6);
    CheckBits(values, page->masks, sense::InvalidParameter, "mode page");
    const Fields fields = values;
    switch (code) {
        case 0x03:
            OneOf("the unit of measurement", fields.Byte(0), {2});
            OneOf("its divisor", fields.Word(2), {1});
            break;
        case 0x26:
            OneOf("the source", fields.Byte(0), {Glass, Front, Duplex, BackFirst, BackOnly});
            // Bit 0 must be set exactly when bit 2 or bit 3 is: 0x05 passes, 0x01 and 0x04 are
            // refused.
            Require(!(fields.Byte(3) & 0x0C) == !(fields.Byte(3) & 1),
                    "double feeds are noticed by something");
            Require(!(fields.Byte(3) & 8) == !fields.Byte(4), "only lengths have a tolerance");
            // A page that names the source drops the sides still waiting, even if it repeats the
            // values already set.
            sidesLeft_.clear();
            isSideOpen_ = false;
            break;
        case 0x27:
            Require(hasEndorser_, "there is no endorser");
            OneOf("the endorser's mode", fields.Byte(1), {1, 2, 0x81});
            break;
        default: break;
    }
    // What is kept are the parameters alone, without code and length, so index 0 is the first
    // parameter wherever modes_ is read.
    modes_[code].assign(values.begin(), values.end());
}

// ---- Windows

void JacanaScanner::SetWindow(Command& command) {
    RequireReserved();
    const Fields& data = command.sent;
    command.ExpectData(command.ThreeBytes(6), windowHeader + 2 * windowLength);
    Require(modes_.contains(0x03), "nobody has said in what windows are measured");
    Require(data.Dword(0) == 0 && data.Word(4) == 0, "the window header has reserved bits");
    // The length leaves out the header's own 8 bytes: it says 640 while 648 are sent.
    OneOf("the length of both windows", data.Word(6), {2 * windowLength});
    // Both windows are read into a local array first, so that a fault in the second doesn't leave
    // a new front beside an old back.
    std::array<Area, 2> areas;
    for (std::size_t i = 0; i < 2; ++i)
        areas[i] = ReadWindow(data.Bytes().subspan(windowHeader + i * windowLength, windowLength));
    Require(areas[0].picture.width == areas[1].picture.width, "front and back differ in width");
    areas_ = areas;
}

// The order matters: the halftone is chosen before the options that override it, and the sections
// come last because they start as copies of the finished picture.
JacanaScanner::Area JacanaScanner::ReadWindow(const Fields& data) {
    // A pair ends before its second number: {30, 31} checks byte 30 alone, and byte 31 stays free
    // for the mirror bit.
    for (const auto& [begin, end] : reserved)
        for (int byte = begin; byte < end; ++byte)
            Require(data.Byte(byte) == 0, "byte " + std::to_string(byte) + " of a window is reserved");
    Area area;
    Window& window = area.picture;
    OneOf("the window's number", data.Byte(0), {0});
    InRange("the horizontal resolution", data.Word(2), 100, 600);
    InRange("the vertical resolution", data.Word(4), 100, 600);
    window.xResolution = data.Word(2);
    window.yResolution = data.Word(4);
    // Dots become units, rounded up so that a truncating division back gives the same number of
    // dots. With 1200 units to the inch, 100 dots at 350 dpi are 342.9 units; 343 leads back to
    // 100, but 342 would lead to 99. The product needs 64 bits, as the field alone can fill 32.
    const auto units = [&](std::size_t at, int resolution) {
        return static_cast<int>((std::int64_t{data.Dword(at)} * unitsPerInch + resolution - 1) / resolution);
    };
    window.left = units(6, window.xResolution);
    window.top = units(10, window.yResolution);
    window.width = units(14, window.xResolution);
    window.length = units(18, window.yResolution);
    Require(window.width > 0 && window.length > 0, "the window is empty");
    Require(window.left + window.width <= widest * unitsPerInch, "the window is too wide");
    Require(window.top + window.length <= longest * unitsPerInch, "the window is too long");

    const bool isAutomatic = data.Byte(1) & 1;
    const int composition = data.Byte(25), bits = data.Byte(26);
    Require(
        (composition <= 1 && bits == 1) || (composition == 2 && bits == 8) ||
            (composition == 5 && bits == 24),
        "there is no image type " + std::to_string(composition) + " of " + std::to_string(bits) + " bits");
    // In automatic mode the threshold and brightness that were sent are ignored in favour of 128,
    // but the contrast still counts.
    window.threshold = isAutomatic ? 128 : data.Byte(23);
    area.tone = {.gamma = data.Byte(42) & 0x0F,
                 .brightness = isAutomatic ? 128 : data.Byte(22),
                 .contrast = data.Byte(24)};

    ReadHalftone(window, composition, data.Byte(27), data.Byte(28));

    OneOf("the kind of padding", data.Byte(29) & 7, {1, 3});
    area.cutsLines = (data.Byte(29) & 7) == 3;
    window.inverted = data.Byte(29) & 0x80;
    area.isMirrored = data.Byte(31) & 0x80;
    area.compression = data.Byte(32);
    // Black and white may have 0 or 3, colour 0 or 0x81, and grey must come uncompressed.
    OneOf("the compression", area.compression,
          composition <= 1   ? std::initializer_list<int>{0, 3}
          : composition == 5 ? std::initializer_list<int>{0, 0x81}
                             : std::initializer_list<int>{0});

    constexpr int emphases[] = {0, -64, 64};
    // Byte 42 is shared: the low four bits are the gamma, the next three the filter. The range
    // check below has to come before the filter is used as an index, since three bits could say 7.
    const int filter = data.Byte(42) >> 4 & 7;
    InRange("the filter", filter, 0, 2);
    window.emphasis = emphases[filter];
    // This adds to the filter's emphasis instead of replacing it: filter 1 ends at -96, filter 2
    // at 32.
    if (data.Byte(45) & 0x40) window.emphasis -= 32;
    area.removesSpecks = data.Byte(45) & 0x80;
    InRange("the threshold that moves", data.Byte(50), 0, 2);
    constexpr int moves[] = {0, 40, -40};  // light letters come out, backgrounds vanish
    // The clamp holds even without a move, so a threshold of 0 becomes 1; 230 moved by 40 stops at
    // 255.
    window.threshold = std::clamp(window.threshold + moves[data.Byte(50)], 1, 255);
    // Overrides the kind and pattern that ReadHalftone set, so it must stay behind that call.
    if (data.Byte(48)) window.dither = OwnPattern(1), window.kind = ImageKind::Halftone;
    Require(!data.Byte(53) == !data.Byte(54), "a frame has a size");
    area.frame = data.Byte(54);
    if (data.Byte(51)) area.tone.brightness = std::min(area.tone.brightness + 8, 255);
    // Without the processor each of these options must be off. Byte 54 needs no mention, because
    // the check above ties it to byte 53.
    Require(hasProcessor_ || !(filter || data.Byte(45) || data.Byte(48) || data.Byte(50) || data.Byte(53)),
            "there is nothing that could work on the image");

    area.hasChannels = data.Byte(256) & 1;
    for (int i = 0; i < 4; ++i) {
        // Four records of 8 bytes fill 256 to 287, up to the last reserved range. The first byte
        // of the first record also holds the flag read above.
        const std::size_t at = 256 + 8 * static_cast<std::size_t>(i);
        area.channels[i] = {
            .gamma = data.Byte(at + 1), .brightness = data.Word(at + 2), .contrast = data.Word(at + 6)};
    }
    constexpr DropOut lights[] = {DropOut::None, DropOut::Red, DropOut::Green, DropOut::Blue};
    // The pages are looked up now and their values copied into the window, so a driver has to send
    // them before the window.
    if (const auto dropout = modes_.find(0x25); dropout != modes_.end())
        window.dropOut = lights[dropout->second[0]];
    const auto feeding = modes_.find(0x26);
    if (feeding != modes_.end() && feeding->second[1] & 0x40) window.backing = 0;
    // There is room for four sections, at 64, 96, 128 and 160; bit 0 of the first byte tells
    // whether one is used.
    for (std::size_t at = 64; at < 192; at += 32)
        if (data.Byte(at) & 1) ReadSection(data.Bytes().subspan(at, 32), area);
    return area;
}

void JacanaScanner::ReadHalftone(Window& window, int composition, int code, int pattern) {
    const bool isKnown = (1 <= pattern && pattern <= 10) || dithers_.contains(pattern);
    // Composition 1 needs either code 3 with pattern 1, or code 2 with one of the ten own patterns
    // or one already sent. The others need code 0, and their pattern isn't looked at.
    Require(composition == 1 ? (code == 3 && pattern == 1) || (code == 2 && isKnown) : code == 0,
            "there is no halftone " + std::to_string(code) + ", " + std::to_string(pattern));
    // Composition 5 becomes 3 here, so the cast depends on the numeric values of ImageKind.
    window.kind = static_cast<ImageKind>(std::min(composition, 3));
    window.diffused = code == 3;
    // The window gets its own copy, so a pattern sent later under the same number doesn't change
    // it. The check above keeps at() from failing.
    window.dither = code != 2 ? DitherPattern{} : pattern <= 10 ? OwnPattern(pattern) : dithers_.at(pattern);
}

void JacanaScanner::ReadSection(const Fields& data, Area& area) {
    // Whatever isn't set below, such as the resolutions, the light and the backing, is the
    // window's.
    Window section = area.picture;
    Require(section.kind == ImageKind::Lineart || section.kind == ImageKind::Halftone,
            "only black and white has sections");
    // Rounded down, unlike the window's lengths: 100 dots at 350 dpi are 342 units here.
    const auto units = [&](std::size_t at, int resolution) {
        return static_cast<int>(std::int64_t{data.Dword(at)} * unitsPerInch / resolution);
    };
    section.left = units(2, section.xResolution);
    section.top = units(6, section.yResolution);
    section.width = units(10, section.xResolution);
    section.length = units(14, section.yResolution);
    Require(section.width > 0 && section.length > 0, "the section is empty");
    section.inverted = data.Byte(18) & 0x08;
    section.emphasis = data.Byte(18) & 0x40 ? -32 : 0;
    section.threshold = std::max(data.Byte(20), 1);
    OneOf("the section's image type", data.Byte(22), {0, 1});
    // A section has the pattern before the code, a window the code before the pattern, hence 24
    // before 23.
    ReadHalftone(section, data.Byte(22), data.Byte(24), data.Byte(23));
    area.sections.push_back(section);
}

// ---- Tables and texts

void JacanaScanner::Send(Command& command) {
    const Fields& data = command.sent;
    // The announced length need only match what came; each kind of data then checks its own size.
    command.ExpectData(command.ThreeBytes(6), data.size());
    const int type = command.Byte(2), qualifier = command.Word(4);
    switch (type) {
        case 0x02: return KeepDither(qualifier, data);
        case 0x03: return KeepTones(qualifier, data);
        case 0x80: return Print(data);
        case 0x85:
            OneOf("the length of the report", static_cast<int>(data.size()), {26});
            inkReplaced_.assign(data.Bytes().begin(), data.Bytes().end());
            return;
        default: Refuse(sense::InvalidCommandField, "there is no data type " + std::to_string(type));
    }
}

void JacanaScanner::KeepDither(int number, const Fields& data) {
    OneOf("the pattern", number, {0x80, 0x81});
    const int rows = data.Byte(0), columns = data.Byte(1);
    Require(rows > 0 && columns > 0 && data.size() == static_cast<std::size_t>(rows) * columns + 2,
            "a pattern has all its rows and columns");
    // Rows come first in the data, but the pattern takes its width first. 8 rows of 16 columns
    // need 130 bytes.
    dithers_[number] = {columns, rows, {data.Bytes().begin() + 2, data.Bytes().end()}};
}

void JacanaScanner::KeepTones(int number, const Fields& data) {
    OneOf("the tone table", number, {8, 9, 10});
    // 2 + 1024 * 2 = 2050 bytes; the data repeats the table's number from the command.
    Require(data.size() == 2050 && data.Byte(0) == number && data.Byte(1) == 10,
            "a tone table has 1024 levels of 10 bits");
    std::vector<int>& table = tones_[number];
    table.clear();
    for (std::size_t at = 2; at < data.size(); at += 2) {
        InRange("a level", data.Word(at), 0, 1023);
        table.push_back(data.Word(at));
    }
}

// With the scan, or behind it.
void JacanaScanner::Print(const Fields& data) {
    const auto endorser = modes_.find(0x27);
    Require(endorser != modes_.end() && endorser->second[0], "the endorser is off");
    // The limit counts bytes as they were sent, before they are decoded from the Windows code page
    // 1252.
    InRange("the length of the text", static_cast<std::int64_t>(data.size()), 1, 40);
    constexpr UINT western = 1252;
    std::string text = Narrow(Widen(std::string(data.Bytes().begin(), data.Bytes().end()), western));
    // In mode 1 the text waits, and a new one replaces it; in the other modes it is added to the
    // printed lines at once.
    if (endorser->second[1] == 1)
        toPrint_ = std::move(text);
    else
        printed_.push_back(std::move(text));
}

}  // namespace sim
