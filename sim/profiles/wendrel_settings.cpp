// What a driver sends before it scans: windows, tables and the text to print.
#include <algorithm>
#include <cstdlib>

#include "sim/profiles/wendrel.h"

namespace sim {

namespace {

// Checks and keeps what the driver sends: windows, curves, a halftone pattern and the texts to
// print. The order matters: the front's window comes before the others, a table before the window
// that uses it, a sub-window after its window, and the time before a text with a date. What is
// kept here is used when a sheet is fed: DrawIn asks CodeOf for a control sheet's code, has the
// imprints made by Print, and on the larger scanners lets Obey change the windows for the sheets
// that follow.
constexpr std::uint8_t all = 0xFF;

// What READ 92h tells of a sheet with a patch code.
enum Codes { separator = 0x0100, oneSide = 0x0200, bothSides, noHalftone = 0x0300, pattern, diffusion };
constexpr int sentTable = 0x80;

// The bits that SET WINDOW knows, from byte 9 on. The larger scanners know more.
struct Extra {
    std::size_t byte;
    std::uint8_t mask;
};
// Added to the masks of the smaller scanners: byte 49 goes from 0x93 to 0x97. Bytes 72 and 73
// exist only in windows of 74 bytes, so they may be touched only for the larger scanners.
constexpr Extra extras[] = {{49, 0x04}, {53, 0x80}, {54, 0x7F}, {69, 0x80}, {72, all}, {73, all}};

std::vector<std::uint8_t> MasksOfWindow(bool isLarge) {
    std::vector<std::uint8_t> masks(isLarge ? 74 : 72, all);
    std::fill_n(masks.begin(), 6, 0);
    masks[9] = 0x01;
    masks[37] = 0x87;
    std::fill_n(masks.begin() + 42, 6, 0);
    masks[49] = 0x93;
    masks[53] = 0x7F;
    masks[54] = 0;
    masks[69] = 0x7F;
    for (const auto& [byte, mask] : extras)
        if (isLarge) masks[byte] |= mask;
    return masks;
}

// Dots that grow from the middle, in rows (0 degrees) or like the black fields of a chessboard (45 degrees).
DitherPattern Clustered(bool isDiagonal) {
    constexpr int size = 6;
    DitherPattern pattern{size, size, {}};
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const int away = std::abs(2 * x - size + 1) + std::abs(2 * y - size + 1);  // 2 to 10
            // The four inner dots are 2 away and the corners 10. For 45 degrees the corners count
            // as near again, 10 becoming 2, so a second dot grows where four patterns meet.
            const int level = isDiagonal && away > size ? 2 * size - away : away;
            // In rows the limits run from 15 in a corner to 215 near the middle. The 8 separates
            // dots of the same level and is less than the 24 between levels, so the levels keep
            // their order.
            pattern.limits.push_back(static_cast<std::uint8_t>(255 - level * 24 + (x + y) % 2 * 8));
        }
    return pattern;
}

}  // namespace

void WendrelScanner::SetWindow(Command& command) {
    const std::size_t length = isLarge_ ? 74 : 72;
    if (command.ThreeBytes(6) == 0) {  // stops, and forgets them all
        command.ExpectData(0, 0);
        // The curves and the halftone pattern stay, and a window set afterwards can still use
        // them.
        runs_ = false;
        scanned_.clear();
        trouble_.reset();
        areas_.clear();
        imprints_ = {};
        return;
    }
    command.ExpectData(command.ThreeBytes(6), length);
    const Fields& data = command.sent;
    CheckBits(data, MasksOfWindow(isLarge_), sense::InvalidParameter, "the window");
    OneOf("the length of a window", data.Word(6), {64});
    const int number = data.Byte(8);
    OneOf("the window's number", number, {0, 0x80, isLarge_ ? 0x40 : 0, isLarge_ ? 0xC0 : 0});
    // CodeOf, BufferStatus and ReadImage look up window 0 without asking whether it is there.
    if (number != 0 && !areas_.contains(0)) Refuse({5, 0x2C, 0x02}, "the front's window comes first");
    // Filled apart from areas_, so a check that throws leaves the old window as it was.
    // ReadImageKind has to run before ReadTone and ReadFeeding, which ask for the kind of picture.
    Area area;
    ReadPlace(data, area);
    ReadImageKind(data, area);
    ReadTone(data, area);
    ReadFeeding(data, area);
    // The curves have to be sent before the window, because Photograph looks them up by key when a
    // sheet comes.
    for (const int curve : CurvesOf(area, number))
        Require(tones_.contains(curve), "a curve that was not sent: " + std::to_string(curve));
    // Replaces the sub-windows too, so these have to be sent again after their window.
    areas_[number] = area;
    // Sheets fed with the old windows are thrown away, and a new SCAN is needed.
    runs_ = false;
    scanned_.clear();
}

void WendrelScanner::ReadPlace(const Fields& data, Area& area) {
    Window& picture = area.picture;
    picture.xResolution = data.Word(10);
    picture.yResolution = data.Word(12);
    InRange("the horizontal resolution", picture.xResolution, 100, 600);
    InRange("the vertical resolution", picture.yResolution, 100, 600);

    // With 1200 units to an inch this is 14267 for the larger scanners and 10200 for the others.
    // 64 bits hold the sums below, whatever left and width the driver sends.
    const std::int64_t widest = isLarge_ ? 3020 * unitsPerInch / 254 : 17 * unitsPerInch / 2;
    const std::int64_t longest = (Setting("LongPaper", "1") == "0" ? 14 : isLarge_ ? 100 : 25) * unitsPerInch;
    const std::int64_t left = data.Dword(14), top = data.Dword(18), width = data.Dword(22),
                       length = data.Dword(26);
    // Drivers count in dots, so the last one may stick out.
    InRange("the window's width", width, 1, widest + unitsPerInch / picture.xResolution);
    // At 300 dots an inch a dot is 4 units, so a limit of 25 inches allows 30004.
    InRange("the window's length", length, 1, longest + unitsPerInch / picture.yResolution);
    InRange("the window's right edge", left + width, 0, widest + unitsPerInch / picture.xResolution);
    InRange("the window's lower edge", top + length, 0, longest + unitsPerInch / picture.yResolution);
    picture.left = static_cast<int>(left);
    picture.top = static_cast<int>(top);
    picture.width = static_cast<int>(width);
    picture.length = static_cast<int>(length);
    area.documentWidth = static_cast<int>(data.Dword(56));
    if (!(data.Byte(55) & 0x80)) InRange("the document's width", area.documentWidth, 1, widest);
    area.documentLength = static_cast<int>(data.Dword(60));
    area.endsWithPaper = data.Byte(55) & 0x40;
}

void WendrelScanner::ReadImageKind(const Fields& data, Area& area) {
    constexpr int lineart = 0, halftone = 1, grey = 2, colour = 5;
    const int composition = data.Byte(33), bits = data.Byte(34), pattern = data.Word(35);
    Window& picture = area.picture;
    OneOf("the image composition", composition, {lineart, halftone, grey, colour});
    if (composition == grey)
        OneOf("the bits a pixel", bits, {4, 8});
    else
        OneOf("the bits a pixel", bits, {composition == colour ? 24 : 1});
    if (composition != halftone) Require(pattern == 0, "a halftone pattern without halftone");
    picture.kind = composition == colour     ? ImageKind::Colour
                   : composition == grey     ? ImageKind::Grey
                   : composition == halftone ? ImageKind::Halftone
                                             : ImageKind::Lineart;
    if (composition == grey) picture.bits = bits;
    if (composition == halftone) ReadPattern(pattern, picture);
    picture.inverted = data.Byte(37) & 0x80;
    area.isMirrored = data.Byte(50) & 0x80;
    area.compression = data.Byte(40);
    area.argument = data.Byte(41);
    OneOf("the compression", area.compression, {0, isLarge_ ? 1 : 0, isLarge_ ? 3 : 0, isLarge_ ? 0x81 : 0});
    OneOf("the bit order", data.Word(38), {0, 1});
    if (area.compression == 0x81)
        Require(composition == grey || composition == colour, "JPEG is for grey and colour");
    else if (area.compression)
        Require(composition == lineart || composition == halftone, "fax codes are for black and white");
}

void WendrelScanner::ReadPattern(int pattern, Window& picture) {
    OneOf("the halftone pattern", pattern, {0, 1, 2, 3, 4, sentTable});
    if (pattern == sentTable) Require(!dither_.limits.empty(), "no halftone pattern was sent");
    // Both fields are set whatever the pattern is, because SetSubWindow passes a copy of the main
    // window, which may carry the settings of another pattern.
    picture.diffused = pattern == 0;
    // A sent pattern is copied into the window, so a later one holds only for windows set after
    // it. A curve, in contrast, is looked up when a sheet is fed.
    picture.dither = pattern == sentTable ? dither_
                     : pattern == 1       ? Bayer(3)
                     : pattern == 2       ? Bayer(2)
                     : pattern != 0       ? Clustered(pattern == 3)
                                          : DitherPattern{};
}

void WendrelScanner::ReadTone(const Fields& data, Area& area) {
    Window& picture = area.picture;
    // 128 is the middle: 1 gives -99, 192 gives 50 and 255 gives 99.
    const auto percent = [](int value) {
        return value == 0 ? 0 : (value - 128) * 100 / 128;
    };  // 0: as the scanner likes
    if (picture.kind == ImageKind::Lineart) {
        if (data.Byte(31) != 0) picture.threshold = data.Byte(31);
    } else {
        picture.brightness = -percent(data.Byte(30));
    }
    picture.contrast = percent(data.Byte(32));
    constexpr int emphases[] = {0, 16, 32, 64, -32};
    const int emphasis = data.Byte(51) & 0x0F;
    if (!isLarge_) InRange("the emphasis", data.Byte(51), 0, 4);
    // The test keeps the index inside the table: on the larger scanners the four bits can say up
    // to 15, and values above 4 leave the emphasis as it was.
    if (emphasis <= 4) picture.emphasis = emphases[emphasis];
    area.curve = data.Byte(52);
    OneOf("the gamma curve", area.curve, {0, 7, 0x10, sentTable});
    // Bits 4 to 6, so 0x21 gives 2; ReadFeeding takes the low four. The number is cast below, so
    // the values of DropOut have to keep in step with it.
    const int lamp = data.Byte(53) >> 4 & 7;
    InRange("the colour that drops out", lamp, 0, 3);
    Require(lamp == 0 || picture.kind != ImageKind::Colour, "a colour drops out of a colour picture");
    picture.dropOut = static_cast<DropOut>(lamp);
    OneOf("the white level", data.Byte(68), {0, 0x80, 0x81});
    OneOf("the automatic separation", data.Byte(67), {0, 0x80});
    const int noise = data.Byte(69) & 0x7F;
    Require(noise == 0 || (4 <= noise && noise <= 9), "there is no such noise reduction");
}

void WendrelScanner::ReadFeeding(const Fields& data, Area& area) {
    area.isFast = data.Byte(49) & 0x02;
    Require(!area.isFast || area.picture.kind == ImageKind::Colour, "only colour comes faster");
    area.drawsAhead = !(data.Byte(49) & 0x04);
    area.sheets = data.Byte(65);
    area.waits = data.Byte(70) & 0xC0;
    area.seesCodes = data.Byte(70) & 0x02;
    area.haltsAtSeparators = data.Byte(70) & 0x04;
    area.seesSeparators = data.Byte(70) & 0x08;
    const int places = data.Byte(70) & 0x30;
    OneOf("the place of the paper", places, {0, 0x30});
    area.seesEdges = places;
    Require(!(data.Byte(49) & 0x01) || data.Byte(64) & 0x10,
            "what happens at a double feed, without its detection");
    // Where the scanner has DfeedAction, detection and action must both be asked for; without that
    // feature the detection alone makes it stop.
    area.stopsAtDoubleFeeds = data.Byte(64) & 0x10 && (data.Byte(49) & 0x01 || !Has("DfeedAction"));
    OneOf("the double-feed sensitivity", data.Byte(53) & 0x0F, {0, 1, 2});
}

// ---- Control sheets: patch 1 to 4 and 6, and T between jobs

int WendrelScanner::CodeOf(const Sheet& sheet) const {
    constexpr std::pair<const char*, int> codes[] = {{"patch:T", separator}, {"patch:1", oneSide},
                                                     {"patch:2", bothSides}, {"patch:3", noHalftone},
                                                     {"patch:4", pattern},   {"patch:6", diffusion}};
    const Area& area = areas_.at(0);
    // A control sheet is known by the name of the simulated sheet, not from its picture.
    const auto found = std::ranges::find(codes, sheet.name, &std::pair<const char*, int>::first);
    if (found == std::end(codes)) return 0;
    // The larger scanners have a separate bit for the separator; on the smaller ones the bit for
    // the patches covers it.
    const bool isSeen = found->second == separator && isLarge_ ? area.seesSeparators : area.seesCodes;
    return isSeen ? found->second : 0;
}

// A back without a window of its own takes the front's.
void WendrelScanner::Obey(int code) {
    // DrawIn queues this sheet afterwards, so it can still be read; then BufferStatus tells that
    // the scanner has stopped.
    if (code == separator && areas_.at(0).haltsAtSeparators) sheetsLeft_ = 0;
    // Lasts beyond this SCAN, until a back is set again or patch 2 comes.
    if (code == oneSide) std::erase_if(areas_, [](const auto& entry) { return entry.first & 0x80; });
    // Backs that exist stay as they are. One that patch 1 removed returns with the front's
    // settings, not with its own.
    if (code == bothSides)
        for (const int front : {0, 0x40})
            if (areas_.contains(front)) areas_.try_emplace(front | 0x80, areas_.at(front));
    for (auto& [number, area] : areas_) {
        Window& picture = area.picture;
        const bool isBitonal = picture.kind == ImageKind::Lineart || picture.kind == ImageKind::Halftone;
        // Relies on the three halftone codes being neighbours, 0x300 to 0x302. Grey and colour
        // windows stay as they are, and so do sub-windows.
        if (!isBitonal || code < noHalftone || code > diffusion) continue;
        picture.kind = code == noHalftone ? ImageKind::Lineart : ImageKind::Halftone;
        picture.diffused = code == diffusion;
        if (code == pattern) picture.dither = Bayer(3);
    }
}

void WendrelScanner::SetSubWindow(Command& command) {
    command.ExpectData(command.ThreeBytes(6), 88);
    const Fields& data = command.sent;
    OneOf("the length of a sub-window", data.Word(6), {80});
    const auto area = areas_.find(data.Byte(8));
    if (area == areas_.end()) Refuse({5, 0x2C, 0x02}, "a sub-window of a window that was never set");
    InRange("the sub-window's number", data.Byte(48), 1, 3);
    Require(
        area->second.picture.kind == ImageKind::Lineart || area->second.picture.kind == ImageKind::Halftone,
        "a sub-window of a picture that isn't black and white");

    // Starts as a copy of the main window, so the resolution is the same and Paste can put the
    // dots one to one.
    Window part = area->second.picture;
    part.left = static_cast<int>(data.Dword(14));
    part.top = static_cast<int>(data.Dword(18));
    part.width = static_cast<int>(data.Dword(22));
    part.length = static_cast<int>(data.Dword(26));
    const bool isHalftone = data.Byte(33) == 1;
    part.kind = isHalftone ? ImageKind::Halftone : ImageKind::Lineart;
    if (isHalftone)
        ReadPattern(data.Word(35), part);
    else
        part.threshold = data.Byte(30);
    area->second.parts.insert_or_assign(data.Byte(48), part);
}

// ---- Tables

void WendrelScanner::Send(Command& command) {
    constexpr int dither = 0x02, curve = 0x03, backCurve = 0x05;
    const int kind = command.Byte(2), channel = command.Word(4);
    const auto expect = [&](std::size_t length) { command.ExpectData(command.ThreeBytes(6), length); };
    constexpr std::size_t header = 10;
    if (kind == dither) {
        expect(header + 64);
        OneOf("the pattern's width", command.sent.Word(4), {8});
        OneOf("the pattern's height", command.sent.Word(6), {8});
        const auto limits = command.sent.Bytes().subspan(header);
        dither_ = {8, 8, {limits.begin(), limits.end()}};
    } else if (kind == curve || (isLarge_ && kind == backCurve)) {
        expect(header + 256);
        InRange("the curve's channel", channel, 0, isLarge_ ? 4 : 3);
        const auto table = command.sent.Bytes().subspan(header);
        // The key is what CurvesOf builds: type 3 and channel 2 give 0x302. Windows that use this
        // table already get the new one from the next sheet on.
        tones_[kind << 8 | channel].assign(table.begin(), table.end());
    } else {
        Refuse(sense::InvalidCommandField, "there is no data type " + std::to_string(kind));
    }
}

// ---- Imprinter

void WendrelScanner::SetImprinter(Command& command) {
    constexpr std::size_t header = 7, longest = 84;
    const std::size_t length = command.ThreeBytes(6);
    InRange("the length of the imprint", static_cast<int>(length), header + 1, longest);
    command.ExpectData(length, length);
    const int place = command.Byte(1) & 3;  // 0 behind the scan, 1 before it
    const std::string fitted = Setting("Imprinter", "post");
    // A setting of none has neither word in it, so both places are refused.
    const bool isFitted = fitted.find(place == 0 ? "post" : "pre") != std::string::npos;
    if (place > 1 || !isFitted) Refuse({5, 0x2C, 0x82}, "there is no imprinter at that place");
    const Fields& data = command.sent;
    InRange("the place of the imprint", data.Byte(0), 0, 99);
    InRange("the orientation", data.Byte(1), 0, 3);
    InRange("the digits of the counter", data.Byte(2), 1, 7);
    const auto text = data.Bytes().subspan(header);
    imprints_[place] = Imprint{{text.begin(), text.end()}, data.Byte(1), data.Byte(2), 0};
    // Print raises the count, so the trial runs on a copy and the first sheet still has count 0. A
    // text with a date needs the time to be set before this command.
    Imprint check = *imprints_[place];
    Print(check);  // complains now, not when the paper comes
}

// What the text says on the next sheet. Behind an escape stands a date, a time or the counter.
std::string WendrelScanner::Print(Imprint& imprint) {
    constexpr char escape = 0x1B;
    // Escape, code, seven digits to start from and one digit for the step.
    constexpr std::size_t counterLength = 10;
    const auto two = [](int number) { return std::string(number < 10 ? "0" : "") + std::to_string(number); };
    const int year = clock_[0] + 1900, month = clock_[1], day = clock_[2];
    const std::string& text = imprint.text;
    std::string line;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (text[at] != escape) {
            Require(text[at] >= ' ' && text[at] < 0x7F, "the imprinter doesn't have that character");
            line += text[at];
            continue;
        }
        // An escape at the very end gives -1, which no case knows, so the text is refused and not
        // read beyond its end.
        const int code = at + 1 < text.size() ? text[at + 1] : -1;
        if (code == 0 || code == 1) {
            Require(at + counterLength <= text.size(), "the counter is cut off");
            const std::string start = text.substr(at + 2, 7);
            Require(start.find_first_not_of("0123456789") == std::string::npos,
                    "the counter doesn't start with a number");
            const int step = text[at + 9] - '0';
            InRange("the counter's step", step, 1, 9);
            // A start of 0000012 with step 2 makes 18 on the fourth sheet, when the count is 3.
            std::string number = std::to_string(std::atoi(start.c_str()) + imprint.count * step);
            const std::size_t digits = static_cast<std::size_t>(imprint.digits);
            // Filling up has to come before the cut, else the subtraction below would go under 0.
            // With three digits and code 1, 7 becomes 007; 1002 is printed as 002, so the counter
            // begins anew.
            if (number.size() < digits) number.insert(0, digits - number.size(), code ? '0' : ' ');
            line += number.substr(number.size() - digits);
            // The loop itself adds the last one, here and after the two bytes of a date or time.
            at += counterLength - 1;
            continue;
        }
        Require(knowsTime_, "a date is to be printed, but nobody has told the time");
        switch (code) {
            case 0x10: line += two(month) + "/" + two(day) + "/" + two(year % 100); break;
            case 0x11: line += two(month) + "/" + two(day) + "/" + std::to_string(year); break;
            case 0x12: line += two(year % 100) + "/" + two(month) + "/" + two(day); break;
            case 0x13: line += std::to_string(year) + "-" + two(month) + "-" + two(day) + "   "; break;
            case 0x20: line += two(clock_[3]) + ":" + two(clock_[4]); break;
            case 0x21: line += two(clock_[3]) + ":" + two(clock_[4]) + ":" + two(clock_[5]); break;
            default: Refuse(sense::InvalidParameter, "the imprint has an unknown code");
        }
        ++at;
    }
    // A text that is refused on the way doesn't get here, so it isn't counted.
    ++imprint.count;
    return line;
}

}  // namespace sim
