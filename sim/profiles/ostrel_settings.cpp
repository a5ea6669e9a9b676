// What a driver sends before it scans: a window for each camera, the configuration, and tables.
#include <algorithm>

#include "platform/system/text.h"
#include "sim/profiles/ostrel.h"

namespace sim {

namespace {

// Checks the blocks that a driver sends before a scan and turns them into the scanner's own state.
// Each window is read field by field into an Area and kept under its camera's number; the
// configuration becomes a raw copy, a counter and orders_, with the imprint's fields checked
// apart. JPEG tables are kept by window, colour tables by side, and the latter may arrive in
// pieces that have to follow one another. Windows and colour tables are refused while runs_ is
// set. The checks look at offsets within the bytes as sent, so offsets and ranges here are the
// protocol itself.
constexpr int widest = 14400, longest = 31200;  // 1/1200 inch
constexpr std::size_t windowLength = 72, descriptorLength = 64;
constexpr int front = 1, back = 2;  // colour tables

}  // namespace

// ---- Windows

// Until somebody sets others: a letter page.
std::map<int, OstrelScanner::Area> OstrelScanner::UsualAreas() const {
    // The page is 10368 * 200 / 1200 = 1728 pixels wide, which is 54 groups of 32 or 108 of 16, so
    // it would pass ReadFrame for all four cameras.
    std::map<int, Area> areas;
    for (const int camera : {1, 2, 3, 4}) {
        Window& window = areas[camera].picture;
        window = {.xResolution = 200,
                  .yResolution = 200,
                  .left = 2100,
                  .width = 10368,
                  .length = 13200,
                  .backing = 0};
        // Cameras 1 and 2 keep the kind that a Window starts with; only 3 and 4 depend on the
        // model.
        if (camera > 2) window.kind = model_.seesColour ? ImageKind::Colour : ImageKind::Grey;
    }
    return areas;
}

// Where the window lies, in lines of whole groups of pixels.
void OstrelScanner::ReadFrame(const Fields& data, Window& window, int widest, int longest, int group) {
    // Limits and group come from the caller because cameras differ: SetWindow asks for groups of
    // 32 pixels in black and white and of 16 otherwise.
    window.xResolution = data.Word(10);
    window.yResolution = data.Word(12);
    Require(window.xResolution == window.yResolution, "the resolutions differ");
    window.left = static_cast<int>(data.Dword(14));
    window.top = static_cast<int>(data.Dword(18));
    window.width = static_cast<int>(data.Dword(22));
    window.length = static_cast<int>(data.Dword(26));
    // The offset is taken off the limit, so the far edge is checked as well: from left = 2100 a
    // window may be at most 14400 - 2100 = 12300 wide.
    InRange("the window's width", window.width, 1, widest - window.left);
    InRange("the window's length", window.length, 1, longest - window.top);
    // The division drops fractions before the group is tested. A width of 10336 at 200 dpi gives
    // 1722 pixels, and 1722 % 32 = 26 is refused.
    const int dots = window.width * window.xResolution / unitsPerInch;
    Require(dots % group == 0, "a line of " + std::to_string(dots) + " pixels isn't a whole group");
}

void OstrelScanner::GetWindow(Command& command) {
    InRange("the window", command.Byte(5), 1, 4);
    command.Give(Reply(8).Word(0, 70).Word(6, descriptorLength), command.ThreeBytes(6));
}

void OstrelScanner::SetWindow(Command& command) {
    const Fields& data = command.sent;
    command.ExpectData(command.ThreeBytes(6), windowLength);
    if (runs_) Refuse(commandFailed, "windows can't be set while sheets are fed");
    OneOf("the descriptor's length", data.Word(6), {static_cast<int>(descriptorLength)});
    const int camera = data.Byte(8);
    InRange("the window's number", camera, 1, 4);
    const bool isBitonal = camera <= 2;

    // Filled on the side and put into areas_ in the last step, after all checks, so a new check
    // belongs before that assignment.
    Area area;
    Window& window = area.picture;
    ReadFrame(data, window, widest, longest, isBitonal ? 32 : 16);
    InRange("the resolution", window.xResolution, isBitonal ? 200 : 100, isBitonal ? 400 : 300);

    const int bits = data.Byte(34);
    if (isBitonal) {
        OneOf("the bits per pixel", bits, {1});
        ReadBitonal(data, window);
        // The filter sits above the two lowest bits, which are ignored here: a byte of 8 means
        // filter 2.
        area.noiseFilter = data.Byte(48) >> 2;
        InRange("the noise filter", area.noiseFilter, 0, 2);
    } else {
        // Without colour both entries of the list are 8, so 24 bits are refused.
        OneOf("the bits per pixel", bits, {8, model_.seesColour ? 24 : 8});
        window.kind = bits == 24 ? ImageKind::Colour : ImageKind::Grey;
        Require((data.Byte(52) & 7) == 0, "only black and white drops colours");
        area.colourThreshold = data.Byte(60);
        area.colourAmount = data.Byte(61);
        InRange("the amount of colour", area.colourAmount, 0, 200);
        InRange("the colour's threshold", area.colourThreshold, 0, 100);
    }

    area.compression = data.Byte(40);
    // The types are spelt out because a bare braced list can't stand in a conditional expression.
    OneOf("the compression", area.compression,
          isBitonal ? std::initializer_list<int>{0, 1, 3} : std::initializer_list<int>{0, 0x80});
    area.overscan = data.Word(49);
    InRange("the overscan", area.overscan, 0, 450);
    // Byte 51 is shared: its two lowest bits choose the cropping and 0x40 the straightening, while
    // ReadBitonal takes 0x08 and 0x04 from it.
    area.cropping = data.Byte(51) & 3;
    area.isStraightened = data.Byte(51) & 0x40;
    if (IsWhite()) Require(area.cropping == Area::Fixed, "edges aren't seen before a white background");
    if (area.cropping != Area::Fixed) Require(area.overscan == 0, "only a fixed area has an overscan");
    area.rotation = data.Byte(57);
    InRange("the rotation", area.rotation, 0, 3);
    // The backing comes from the scanner's background and not from the driver's data.
    window.backing = IsWhite() ? 255 : 0;
    areas_[camera] = area;
}

// Fills in what only black and white has: how dots are made, the threshold and the colour to drop.
// SetWindow calls it after ReadFrame on the same window, and leaves the drop-out bits to it.
void OstrelScanner::ReadBitonal(const Fields& data, Window& window) {
    const int composition = data.Byte(33), pattern = data.Word(35), contrast = data.Byte(32);
    const bool isAdaptive = data.Byte(52) & 0x80, isDiffused = data.Byte(51) & 0x08;
    OneOf("the composition", composition, {0, 1});
    InRange("the halftone pattern", pattern, 0, 3);
    // Both sides must agree: composition 1 needs a pattern from 1 to 3, and composition 0 needs
    // pattern 0.
    Require((composition == 1) == (pattern != 0), "a pattern makes halftones, and there are none without");
    // Counts the ways that are not chosen. At least two of the three must be absent, so having
    // none at all is fine too.
    Require(!isAdaptive + !isDiffused + !pattern >= 2, "black and white is made in one way");
    window.kind = pattern || isDiffused ? ImageKind::Halftone : ImageKind::Lineart;
    window.diffused = isDiffused;
    if (pattern) {  // clustered dots, coarser from one to the next
        // Patterns 1, 2 and 3 give cells of 6, 8 and 10 pixels.
        const int size = 4 + 2 * pattern;
        window.dither = {size, size, {}};
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x) {
                // Distance from the cell's middle, doubled to stay in whole numbers. In a cell of
                // 6 it runs from 2 at the centre to 10 in the corners, so the limits fall from 255
                // - 41 = 214 to 255 - 208 = 47.
                const int far = std::abs(2 * x + 1 - size) + std::abs(2 * y + 1 - size);
                window.dither.limits.push_back(static_cast<std::uint8_t>(255 - far * 250 / (2 * size)));
            }
    }
    // Without a contrast the threshold counts as it is. Else it follows the page, the closer the more contrast there is.
    window.threshold = isAdaptive ? 150 : std::max(data.Byte(31), 1);
    if (contrast) window.emphasis = contrast / 2;
    // Comes after the contrast on purpose of order: when both are set, smoothing replaces the
    // emphasis.
    if (data.Byte(51) & 0x04) window.emphasis = -64;  // halftones are smoothed away
    window.inverted = data.Byte(37) & 0x80;

    const int colour = data.Byte(52) & 7;
    OneOf("the colour to drop", colour, {0, 1, 2, 4});
    // Mixture and tones stay as they were when no colour is dropped.
    if (colour == 0) return;
    Require(model_.seesColour, "this scanner sees no colour that it could drop");
    window.dropOut = colour == 1 ? DropOut::Red : colour == 2 ? DropOut::Green : DropOut::Blue;
    const int background = data.Byte(53), threshold = data.Byte(54);
    if (!(data.Byte(55) & 1)) {  // as good as the light is
        // The dropped colour weighs four times as much as each other one; for red the mixture is
        // 4, 1, 1.
        window.mixture = {1, 1, 1};
        window.mixture[colour == 1 ? 0 : colour == 2 ? 1 : 2] = 4;
    }
    // Levels from the threshold upwards become the background. With threshold 200 and background
    // 255, 199 stays and 200 to 255 turn into 255.
    window.tones.resize(256);
    for (int level = 0; level < 256; ++level)
        window.tones[level] = static_cast<std::uint8_t>(level < threshold ? level : background);
}

// ---- The configuration

void OstrelScanner::Configure(const Fields& data) {
    OneOf("the configuration's length", static_cast<int>(data.Dword(0)), {512});
    std::vector<int> cameras;
    // Up to four cameras in the order wanted; the first 0 ends the list and what follows it isn't
    // looked at.
    for (std::size_t at = 4; at < 8; ++at) {
        const int camera = data.Byte(at);
        InRange("a camera", camera, 0, 4);
        if (camera == 0) break;
        Require(std::ranges::find(cameras, camera) == cameras.end(), "a camera gives one picture of a sheet");
        cameras.push_back(camera);
        // Even numbers are the cameras for the back.
        Require(Has("Duplex") || camera % 2, "there is no camera behind the paper");
    }
    InRange("the time-out", data.Word(13), 0, 300);
    OneOf("what happens then", data.Byte(15), {0, 1, 255});
    InRange("the sensitivity for double feeds", data.Byte(16) & 0x1F, 0, 3);
    Require(!(data.Byte(16) & 0xE0) || Has("Sensors"), "the sensors can't be chosen");
    // The top three bits each switch a sensor off, so all three together are refused.
    Require((data.Byte(16) & 0xE0) != 0xE0, "no sensor is left");
    InRange("the longest sheet", data.Word(17), 0, longest + 600);
    InRange("what double feeds lead to", data.Byte(19), 0, 2);
    OneOf("what patch sheets do", data.Byte(20), {0, 1, 4, 7});
    CheckImprint(data);
    InRange("the hopper", data.Byte(429), 0, Has("Hoppers") ? 3 : 1);
    InRange("the stacking", data.Byte(430), 0, 1);
    InRange("the sensitivity for folded corners", data.Byte(431), 0, 100);
    InRange("whether folded corners stop it", data.Byte(432), 0, IsWhite() ? 1 : 0);
    InRange("the energy saver", data.Byte(433), 0, 60);
    InRange("the alarm's volume", data.Byte(434), 0, 3);
    // Kept only after the checks above, CheckImprint's included. The counter starts again from the
    // value sent.
    configuration_.assign(data.Bytes().begin(), data.Bytes().end());
    counter_ = data.Dword(119);

    constexpr int stopsTransport = 255, switchesBoth = 1, switchesSide = 4;
    // Assigning the whole struct also resets places and messages, which aren't named here. The
    // loops below append to them, so without this they would pile up from one configuration to the
    // next.
    orders_ = {.cameras = cameras,
               .timeOut = data.Word(13),
               .onlyStops = data.Byte(15) == stopsTransport,
               .thickness = data.Byte(16) & 0x1F,
               .sensorsOff = data.Byte(16) >> 5,
               .longest = data.Word(17),
               .onDoubleFeed = static_cast<decltype(Orders::onDoubleFeed)>(data.Byte(19)),
               .sheets = data.Word(22),
               .patchesSwitch = data.Byte(20) == switchesBoth || data.Byte(20) == switchesSide,
               .patchesSwitchBoth = data.Byte(20) == switchesBoth,
               .delimiter = data.Byte(118),
               .countForm = data.Byte(123),
               .digits = data.Byte(124)};
    if (!orders_.patchesSwitch) chosenCamera_.clear();
    for (std::size_t at = 365; at < 385 && data.Byte(at); ++at)
        orders_.places += static_cast<char>(data.Byte(at));
    // Six messages of 40 bytes, up to 20 UTF-16 units each, ended early by a 0. Empty ones are
    // added too, so that a message's index stays its place in the block.
    for (std::size_t message = 125; message < 365; message += 40) {
        std::u16string text;
        for (std::size_t at = message; at < message + 40 && data.Word(at); at += 2)
            text += static_cast<char16_t>(data.Word(at));
        orders_.messages.push_back(Narrow(text));
    }
}

void OstrelScanner::CheckImprint(const Fields& data) {
    const std::string text(data.Bytes().begin() + 365, data.Bytes().begin() + 385);
    // The template ends at the first zero byte, or fills all 20. Anything but zeros behind that
    // end is a gap.
    const std::string format = text.substr(0, text.find('\0'));
    Require(text.find_first_not_of('\0', format.size()) == std::string::npos, "the template has a gap");
    // Without a template nothing is printed, so the other imprint fields aren't checked.
    if (format.empty()) return;
    Require(Has("Imprinter"), "there is no imprinter");
    // "#Z" is accepted only as the whole template, since neither character is in the list of
    // places.
    Require(format == "#Z" || format.find_first_not_of("CDEFTS23456B") == std::string::npos,
            "the template \"" + format + "\" has unknown places");
    InRange("where printing begins", data.Dword(110), 600, longest);
    InRange("the font", data.Byte(114), 0, 1);
    InRange("the print's direction", data.Byte(115), 0, 3);
    InRange("the delimiter of dates", data.Byte(118), 0, 4);
    InRange("the counter's form", data.Byte(123), 0, 2);
    InRange("the counter's digits", data.Byte(124), 1, 9);
    InRange("the counter", data.Dword(119), 0, 999'999'999);
}

// ---- Tables

void OstrelScanner::KeepJpegTables(const Fields& data) {
    OneOf("the length of the tables", static_cast<int>(data.Dword(0)), {133});
    InRange("the tables' window", data.Byte(4), 3, 4);
    // Of the 133 bytes, the length takes four and the window one, which leaves 128 divisors.
    const std::span<const std::uint8_t> tables = data.Bytes().subspan(5);
    Require(std::ranges::find(tables, 0) == tables.end(), "nothing can be divided by 0");
    jpegTables_[data.Byte(4)].assign(tables.begin(), tables.end());
}

// Three curves of 256 levels, in one piece or several. Buffer 1 says that this piece is the last.
void OstrelScanner::WriteBuffer(Command& command) {
    constexpr std::size_t whole = 768;
    command.ExpectData(command.ThreeBytes(6), command.sent.size());
    if (runs_) Refuse(commandFailed, "tables can't be set while sheets are fed");
    const int side = command.Byte(1) & 7;
    if (side != front && side != back) Refuse(sense::InvalidCommandField, "colour tables are for one side");
    std::vector<std::uint8_t>& table = colourTables_[side];
    const auto offset = static_cast<std::size_t>(command.ThreeBytes(3));
    // Offset 0 starts the table over. Any other piece must begin where the last one ended: 512
    // bytes at 0, then 256 at 512 with buffer 1, make up the 768.
    if (offset == 0) table.clear();
    if (offset != table.size()) Refuse(sense::InvalidCommandField, "a piece of the table is missing");
    table.insert(table.end(), command.sent.Bytes().begin(), command.sent.Bytes().end());
    Require(table.size() <= whole && (!command.Byte(2) || table.size() == whole),
            "a colour table has three curves of 256 levels");
}

// Sixteen sums a side, each of every sixteenth byte.
std::vector<std::uint8_t> OstrelScanner::TableChecksums() const {
    // Twenty bytes in front, then 16 sums for the front from 20 and 16 for the back from 36, 52 in
    // all. Sums wrap at 256, and a side without a table keeps zeros.
    std::vector<std::uint8_t> sums(52);
    sums[3] = 52;
    for (const auto& [side, table] : colourTables_)
        for (std::size_t i = 0; i < table.size(); ++i) sums[(side == front ? 20u : 36u) + i % 16] += table[i];
    return sums;
}

}  // namespace sim
