// What a driver sends before it scans: mode pages, windows, tables and the text to print.
#include <algorithm>
#include <cctype>

#include "sim/profiles/kestrel.h"

namespace sim {

namespace {

constexpr std::uint8_t all = 0xFF;
constexpr int frontWindow = 0, backWindow = 0x80;

// A page's code, and the bits that its parameters may have.
struct ModePage {
    int code;
    const char* name;
    std::vector<std::uint8_t> masks;
};
// ModeSelect takes the number of parameters from the size of masks. The masks are only the first
// sieve: page 0x3C may have 0xC0 in its first byte here, yet CheckModePage wants 0.
const ModePage modePages[] = {
    {0x33, "pre-pick page", {0xC0, 0, 0, 0, 0, 0}},
    {0x37, "backing page", {0xB8, 0, 0, 0, 0, 0}},
    {0x38, "double-feed page", {0xDB, 0, 0, 0, 0, 0}},
    {0x39, "drop-out page", {all, 0, all, all, all, all, all, all}},
    {0x3A, "buffered-scan page", {all, all, all, all, 0, 0}},
    {0x3C, "page-length page", {0xC0, 0xC0, 0x80, 0xC0, 0, 0}},
};

constexpr std::size_t windowHeader = 8, windowLength = 64;
using WindowMasks = std::array<std::uint8_t, windowLength>;

// One mask for each byte of a descriptor. Bytes not named here may have any value as far as the
// masks go, and ReadWindow and its helpers narrow many of them further.
WindowMasks MasksOfWindow(bool second) {
    WindowMasks masks;
    masks.fill(all);
    masks[1] = 0x01;
    masks[29] = 0x87;
    masks[62] = 0xC0;
    for (const int reserved : {34, 35, 36, 37, 38, 39, 45, 49, 51, 52, 63}) masks[reserved] = 0;
    if (second) masks[47] = masks[48] = masks[50] = 0;
    return masks;
}

}  // namespace

// --- Mode pages ---

int KestrelScanner::Mode(int page, std::size_t byte) const {
    const auto sent = modes_.find(page);
    // A page that wasn't sent reads as zero, so callers needn't ask whether it came. One that was
    // sent has its full length, as ModeSelect sees to that, and at() throws only for a byte that
    // the page doesn't have.
    return sent == modes_.end() ? 0 : sent->second.at(byte);
}

// Takes exactly one page per command, so page 0x39 wants 4 + 2 + 8 = 14 bytes. The page is stored
// after all checks, and a refused one leaves the former values in force.
void KestrelScanner::ModeSelect(Command& command) {
    constexpr std::size_t header = 4, pageHeader = 2;
    if (command.Byte(1) != 0x10) Refuse(sense::InvalidCommandField, "MODE SELECT wants PF set and SP clear");
    const Fields& data = command.sent;
    command.ExpectData(command.Byte(4), data.size());
    Require(data.Dword(0) == 0, "the mode parameter header isn't zero");

    const int code = data.Byte(4);
    const auto page = std::ranges::find(modePages, code, &ModePage::code);
    constexpr char digits[] = "0123456789ABCDEF";
    // The model names its pages by their last hex digit: 0x3C is looked up as 'C', so "9C" admits
    // 0x39 and 0x3C and nothing else.
    if (page == std::end(modePages) || is_.modePages.find(digits[code & 15]) == std::string_view::npos)
        Refuse(sense::InvalidParameter, "there is no mode page " + std::to_string(code));
    const std::size_t length = page->masks.size();
    if (data.size() != header + pageHeader + length || data.Byte(5) != static_cast<int>(length))
        Refuse(sense::ParameterListLength, std::string("the ") + page->name + " has " +
                                               std::to_string(length) + " bytes of parameters, not " +
                                               std::to_string(data.Byte(5)));
    const std::span<const std::uint8_t> values = data.Bytes().subspan(header + pageHeader);
    CheckBits(values, page->masks, sense::InvalidParameter, page->name);
    CheckModePage(code, values);
    modes_[code].assign(values.begin(), values.end());
}

// Holds the rules that a mask can't express, such as bits that depend on each other. Photograph
// and StopsFor read the stored pages without checking them again, so a value they can't handle has
// to be refused here.
void KestrelScanner::CheckModePage(int code, const Fields& values) {
    const int first = values.Byte(0);
    switch (code) {
        case 0x33: return OneOf("the pre-pick control", first, {0x80, 0xC0});
        case 0x38:
            Require(first == 0 || first & 0x80, "double-feed options without detection");
            // Both or neither: 0x89 has the length bit 0x08 and a tolerance of 1 and passes, while
            // 0x88 and 0x81 are refused.
            return Require(!(first & 0x08) == !(first & 0x03),
                           "length detection and its tolerance go together");
        case 0x39:
            // One nibble for each side, the front's first. With "GR-B", 9 is red and 0xB is blue,
            // 0xA meets the '-' and 0xC lies past the end, so both are refused. Without the bit 8
            // the number doesn't matter.
            for (const int colour : {first & 15, first >> 4}) {
                const std::size_t number = colour & 7;
                Require(!(colour & 8) ||
                            (number < is_.dropOutColours.size() && is_.dropOutColours[number] != '-'),
                        "there is no drop-out colour " + std::to_string(number));
            }
            for (std::size_t level = 2; level < 8; ++level)
                InRange("a drop-out level", values.Byte(level), 0, 100);
            return;
        case 0x3A: return OneOf("the buffer mode", first >> 6, {2, 3});
        case 0x3C:
            Require(first == 0 && values.Byte(2) == 0 && !(values.Byte(1) & 0x40),
                    "of these, the scanner only detects the length");
            // With 3, Photograph adds the model's top margin; with 2 it adds none.
            return OneOf("the overscan", values.Byte(3) >> 6, {2, 3});
        default: return;
    }
}

// --- Windows ---

void KestrelScanner::SetWindow(Command& command) {
    const Fields& data = command.sent;
    command.ExpectData(command.ThreeBytes(6), data.size());
    // The minimum keeps the unsigned difference from wrapping when less than a header arrives. The
    // division rounds down, hence the second look at the size: 136 bytes give two windows, while
    // 100 give one but aren't 72 and are refused.
    const std::size_t count = (data.size() - std::min(data.size(), windowHeader)) / windowLength;
    if (count < 1 || count > 2 || data.size() != windowHeader + count * windowLength)
        Refuse(sense::ParameterListLength, "one or two windows of 64 bytes behind a header of 8, not " +
                                               std::to_string(data.size()) + " bytes");
    Require(data.Dword(0) == 0 && data.Word(4) == 0, "the window header has reserved bits");
    OneOf("the length of a window", data.Word(6), {windowLength});

    // Windows are gathered apart and replace areas_ only when all of them are valid, so a refused
    // command keeps the old ones. Both slots are replaced: setting the front alone drops the
    // back's window, and Scan then refuses to scan the back.
    std::array<std::optional<Area>, 2> areas;
    for (std::size_t i = 0; i < count; ++i) {
        const Fields descriptor = data.Bytes().subspan(windowHeader + i * windowLength, windowLength);
        const int number = descriptor.Byte(0);
        if (i == 0 && count == 1) OneOf("the window's number", number, {frontWindow, backWindow});
        if (count == 2)
            OneOf(i == 0 ? "the first window's number" : "the second window's number", number,
                  {i == 0 ? frontWindow : backWindow});
        areas[number == backWindow] = ReadWindow(descriptor, i == 1);
    }
    // The second window brings no paper of its own, but Photograph needs the paper's width to
    // centre either side.
    if (count == 2) areas[1]->paperWidth = areas[0]->paperWidth;
    areas_ = areas;
}

// Turns one descriptor into an Area. The order counts: ReadHalftone sets the kind that the
// compression and emphasis checks look at, and ReadPaper compares the paper with the picture's
// width.
KestrelScanner::Area KestrelScanner::ReadWindow(const Fields& descriptor, bool second) {
    CheckBits(descriptor, MasksOfWindow(second), sense::InvalidParameter,
              second ? "the second window" : "the window");
    Area area;
    Window& picture = area.picture;
    picture.xResolution = descriptor.Word(2);
    picture.yResolution = descriptor.Word(4);
    InRange("the horizontal resolution", picture.xResolution, 50, 600);
    InRange("the vertical resolution", picture.yResolution, 50, 600);

    // Drivers count in dots, so the last one may stick out.
    const std::int64_t left = descriptor.Dword(6), top = descriptor.Dword(10);
    const std::int64_t width = descriptor.Dword(14), length = descriptor.Dword(18);
    // The least width is one dot, and the right edge may pass the limit by one dot, too. The sums
    // are made in 64 bits, so huge values can't wrap round into the range, and the casts to int
    // wait for the checks.
    InRange("the window's width", width, unitsPerInch / picture.xResolution, MaxWidth());
    InRange("the window's length", length, unitsPerInch / picture.yResolution, MaxLength());
    InRange("the window's right edge", left + width, 0, MaxWidth() + unitsPerInch / picture.xResolution);
    InRange("the window's lower edge", top + length, 0, MaxLength() + unitsPerInch / picture.yResolution);
    picture.left = static_cast<int>(left);
    picture.top = static_cast<int>(top);
    picture.width = static_cast<int>(width);
    picture.length = static_cast<int>(length);

    Require(descriptor.Byte(22) == 0 && descriptor.Byte(24) == 0,
            "brightness and contrast come by the tone table");
    ReadHalftone(descriptor, picture);
    picture.inverted = descriptor.Byte(29) & 0x80;
    Require(!(descriptor.Byte(29) & 7) && descriptor.Word(30) == 0,
            "lines are padded and bits ordered in one way only");
    ReadCompression(descriptor, area);

    OneOf("the vendor ID", descriptor.Byte(40), {0, 193});
    // Photograph turns 128 and 129 into tones_[0] and tones_[1]; 0 means no table.
    area.toneTable = descriptor.Byte(41);
    OneOf("the tone table", area.toneTable, {0, 128, 129});
    OneOf("the scanning order", descriptor.Byte(42), {0, 1});
    const int emphasis = descriptor.Byte(43);
    // On such models a colour window has its strength in byte 46, and byte 43 may only be 0 or 5.
    // Otherwise byte 43 is the strength itself.
    const bool isApart = is_.hasColourEmphasisApart && picture.kind == ImageKind::Colour;
    if (isApart) OneOf("the emphasis of a colour window", emphasis, {0, 5});
    const int strength = isApart ? descriptor.Byte(46) : emphasis;
    // From 128 on the sign turns: 100 stays 100, 128 gives 0 and 129 gives -1.
    picture.emphasis = strength < 128 ? strength : 128 - strength;
    if (picture.kind == ImageKind::Colour)
        Require(descriptor.Byte(40) == 193 && descriptor.Byte(42) == 1,
                "colour wants vendor ID 193 and scanning order 1");
    ReadPaper(descriptor, second, area);
    return area;
}

void KestrelScanner::ReadHalftone(const Fields& descriptor, Window& picture) {
    constexpr int lineart = 0, halftone = 1, grey = 2, colour = 5;
    const int composition = descriptor.Byte(25), type = descriptor.Byte(27), pattern = descriptor.Byte(28);
    OneOf("the image composition", composition, {lineart, halftone, grey, colour});
    // The comparison relies on the order of the numbers: 0 and 1 want one bit per pixel, 2 and 5
    // want 8.
    OneOf("the number of bits per pixel", descriptor.Byte(26), {composition <= halftone ? 1 : 8});
    if (composition != halftone) Require(type == 0 && pattern == 0, "a halftone pattern without halftone");
    picture.kind = composition == colour     ? ImageKind::Colour
                   : composition == grey     ? ImageKind::Grey
                   : composition == halftone ? ImageKind::Halftone
                                             : ImageKind::Lineart;
    if (composition == halftone) {
        constexpr int diffusion = 2, sentPattern = 128;
        OneOf("the halftone type", type, {0, diffusion});
        OneOf("the halftone pattern", pattern, {0, 1, 2, 3, sentPattern});
        picture.diffused = type == diffusion;
        if (picture.diffused) {
            Require(pattern == 0, "error diffusion has no pattern");
        } else if (pattern == sentPattern) {
            // The driver has to send its pattern before the window that names it.
            Require(!dither_.limits.empty(), "no dither pattern was sent");
            picture.dither = dither_;
        } else {
            picture.dither = Bayer(pattern + 1);
        }
    }

    // Without a fixed threshold the scanner follows the paper. Here that is a threshold, too, which lets less
    // or more of the paper's own shade through.
    const int threshold = descriptor.Byte(23), follows = descriptor.Byte(46), mode = descriptor.Byte(62) >> 6;
    // Here byte 46 holds the emphasis, so it mustn't be read as DTC, and picture.threshold is left
    // as it was.
    if (is_.hasColourEmphasisApart && composition == colour)
        return OneOf("the DTC mode of a colour window", mode, {0});
    OneOf("the simple DTC", follows, {0, 48, 128, 224});
    // The two fields go together: any simple DTC wants mode 2, that is 0x80 in byte 62, and none
    // wants mode 0.
    OneOf("the DTC mode", mode, {follows ? 2 : 0});
    // The values 48, 128 and 224 give the thresholds 108, 128 and 152. Without DTC the driver's
    // own threshold holds, and 0 stands for 128.
    picture.threshold = follows ? 96 + follows / 4 : threshold ? threshold : 128;
}

void KestrelScanner::ReadCompression(const Fields& descriptor, Area& area) {
    constexpr int none = 0, jpeg = 0x81, sentTables = 8;
    area.compression = descriptor.Byte(32);
    area.quality = descriptor.Byte(33);
    OneOf("the compression", area.compression, {none, jpeg});
    if (area.compression == none)
        return Require(area.quality == 0, "a compression argument without compression");
    Require(area.picture.kind == ImageKind::Grey || area.picture.kind == ImageKind::Colour,
            "JPEG is for grey and colour");
    // From 1 to 7 the quality picks from the list in Compress. For 8 the tables have to be there
    // before the window comes, but ScanCompressed takes them as they are at the scan.
    InRange("the JPEG quality", area.quality, 1, sentTables);
    Require(area.quality != sentTables || !quantisers_.empty(), "no JPEG tables were sent");
}

// The scanner finds the window by the paper's width, since sheets go through in the middle.
void KestrelScanner::ReadPaper(const Fields& descriptor, bool second, Area& area) {
    constexpr int asBefore = 0, ownSize = 192;
    const int size = descriptor.Byte(53);
    const std::int64_t width = descriptor.Dword(54), length = descriptor.Dword(58);
    if (second) {
        OneOf("the second window's paper size", size, {asBefore});
        return Require(width == 0 && length == 0, "the second window has a paper of its own");
    }
    OneOf("the paper size", size, {ownSize});
    // The paper can't be narrower than the window. The limit is that of the source chosen at this
    // moment, so the driver has to choose flatbed or feeder before it sends the window.
    InRange("the paper's width", width, area.picture.width, onGlass_ ? is_.flatbedWidth : is_.paperWidth);
    InRange("the paper's length", length, 1, MaxLength());
    area.paperWidth = static_cast<int>(width);
}

// --- Tables ---

void KestrelScanner::Send(Command& command) {
    constexpr int dither = 0x02, tones = 0x83, quantisers = 0x88, imprint = 0x90;
    const int kind = command.Byte(2), qualifier = command.Word(4);
    command.ExpectData(command.ThreeBytes(6), command.sent.size());
    // Only tone tables come in two, told apart by the qualifier, which then serves as the index
    // into tones_.
    if (qualifier != 0 && !(kind == tones && qualifier == 1))
        Refuse(sense::InvalidCommandField, "the data type qualifier is " + std::to_string(qualifier));
    switch (kind) {
        case dither: return TakeDither(command.sent);
        case tones: return TakeTones(command.sent, qualifier);
        case quantisers: return TakeQuantisers(command.sent);
        case imprint: return TakeImprint(command.sent);
        default: Refuse(sense::InvalidCommandField, "there is no data type " + std::to_string(kind));
    }
}

void KestrelScanner::TakeDither(const Fields& data) {
    constexpr std::size_t header = 10, most = 64;
    CheckBits(data, std::array<std::uint8_t, header>{0, 0, 0, 0, all, all, all, all, 0, 0},
              sense::InvalidParameter, "the dither pattern");
    const int width = data.Word(4), height = data.Word(6);
    // Multiplied in 64 bits, as two words of 65535 would overflow an int. At most 64 cells pass,
    // say 8 by 8 or 16 by 4, so the plain product below can't overflow.
    InRange("the dither pattern's size", std::int64_t{width} * height, 1, most);
    if (data.size() != header + static_cast<std::size_t>(width * height))
        Refuse(sense::ParameterListLength, "the dither pattern has another size than it says");
    const auto limits = data.Bytes().subspan(header);
    dither_ = {width, height, {limits.begin(), limits.end()}};
}

// Replaces one of the two tables. Photograph looks it up at the scan, so a table sent after the
// window still counts.
void KestrelScanner::TakeTones(const Fields& data, int side) {
    constexpr std::size_t header = 10, levels = 256;
    if (data.size() != header + levels) Refuse(sense::ParameterListLength, "a tone table has 266 bytes");
    CheckBits(data, std::array<std::uint8_t, header>{0, 0, all, 0, all, all, all, all, 0, 0},
              sense::InvalidParameter, "the tone table");
    OneOf("the tone table's order", data.Byte(2), {16});
    OneOf("the tone table's first size", data.Word(4), {levels});
    OneOf("the tone table's second size", data.Word(6), {levels});
    const auto table = data.Bytes().subspan(header);
    tones_[side].assign(table.begin(), table.end());
}

void KestrelScanner::TakeQuantisers(const Fields& data) {
    constexpr std::size_t header = 10, quantisers = 64;
    if (data.size() != header + 2 * quantisers)
        Refuse(sense::ParameterListLength, "the JPEG tables have 138 bytes");
    CheckBits(data, std::array<std::uint8_t, header>{0, 0, 0, 0, all, all, all, all, 0, 0},
              sense::InvalidParameter, "the JPEG tables");
    OneOf("the size of the luminance table", data.Word(4), {quantisers});
    OneOf("the size of the colour table", data.Word(6), {quantisers});
    const auto tables = data.Bytes().subspan(header);
    Require(std::ranges::count(tables, 0) == 0, "the JPEG tables would divide by zero");
    // Kept as one run of 128 bytes, the luminance table before the colour table.
    quantisers_.assign(tables.begin(), tables.end());
}

// --- Imprinter ---

// The text with its counter as "%05ud" or "%08ud".
void KestrelScanner::TakeImprint(const Fields& data) {
    constexpr std::size_t header = 18, counterLength = 5;
    if (!hasImprinter_) Refuse(sense::InvalidCommandField, "no imprinter is fitted");
    const std::size_t length = data.Byte(17);
    if (data.size() != header + length)
        Refuse(sense::ParameterListLength, "the text to print has another length than it says");
    CheckBits(data,
              std::array<std::uint8_t, header>{0, 0x33, 0, 0, 0, 0, all, all, all, all, all, all, 0x87, 0, 0,
                                               0, 0, all},
              sense::InvalidParameter, "the text to print");
    InRange("the counter's step", data.Byte(1) & 3, 0, 2);
    InRange("the place to print at", data.Dword(6), 0, MaxLength());
    OneOf("the font", data.Byte(10), {0x00, 0x01, 0x10, 0x11});
    OneOf("the direction", data.Byte(12) & 3, {1, 3});

    const auto characters = data.Bytes().subspan(header);
    const std::string text(characters.begin(), characters.end());
    Require(std::ranges::all_of(characters, [](int one) { return one >= ' ' && one <= '~'; }),
            "the text to print has characters that the imprinter doesn't know");
    Imprint imprint;
    const std::size_t counter = text.find('%');
    // Without a '%' counter is npos, and the whole text lands in before.
    imprint.before = text.substr(0, counter);
    if (counter != std::string::npos) {
        const std::string form = text.substr(counter, counterLength);
        Require(form == "%05ud" || form == "%08ud", "\"" + form + "\" is no counter");
        // In "No %05ud/A" the text before is "No ", digits is 5 and the text after is "/A";
        // SheetLeaves puts the count in between. Only the first '%' is looked at, so a later one
        // is printed as it stands.
        imprint.digits = form[2] - '0';
        imprint.after = text.substr(counter + counterLength);
    }
    // Counts the characters as printed, with the counter's digits instead of its form: "No
    // %05ud/A" has 3 + 2 + 5 = 10. Eight digits raise the limit from 40 to 43.
    InRange("the printed length",
            static_cast<int>(imprint.before.size() + imprint.after.size()) + imprint.digits, 0,
            imprint.digits == 8 ? 43 : 40);
    // The bit 0x20 is the sign: 0x02 counts up by 2, 0x22 down by 2.
    imprint.step = data.Byte(1) & 0x20 ? -(data.Byte(1) & 3) : data.Byte(1) & 3;
    // SetImprintCounter decides whether and where to print, so a new text takes both over from the
    // old one. The count itself isn't touched either.
    imprint.on = imprint_.on;
    imprint.inFront = imprint_.inFront;
    imprint_ = imprint;
}

void KestrelScanner::SetImprintCounter(Command& command) {
    constexpr std::size_t length = 6;
    if (!hasImprinter_) Refuse(sense::InvalidCommandField, "no imprinter is fitted");
    command.ExpectData(command.Byte(8), length);
    CheckBits(command.sent, std::array<std::uint8_t, length>{0, 0xE0, 0, all, all, all},
              sense::InvalidParameter, "the imprinter's counter");
    // Both bits work in reverse: 0x80 turns printing off, and 0x40 takes it away from the front.
    // Thus 0x00 asks for printing in front, which wants a model with printsInFront, and 0x40 does
    // without.
    imprint_.on = !(command.sent.Byte(1) & 0x80);
    imprint_.inFront = !(command.sent.Byte(1) & 0x40);
    Require(!imprint_.inFront || is_.printsInFront, "there is no imprinter before the scan");
    // Three bytes, the same 24 bits within which SheetLeaves wraps the count.
    imprintCount_ = command.sent.ThreeBytes(3);
}

}  // namespace sim
