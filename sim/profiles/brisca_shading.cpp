/*
 * Simulates how a scanner's shading is adjusted. A host sets the unit, one window for each side
 * and the scan mode, asks whether the scanner is ready, feeds paper and scans it white or dark. It
 * reads the raw lines, works out shading from them and sends that back. SCAN fills stream_, and
 * READ hands it out through left_. Shading and service data go through READ and SEND and outlive
 * Start, which forgets the rest. LevelOf is the one model of the sensors: SCAN adds noise and
 * paper to it, and Unevenness compares the kept shading with it.
 */
#include "sim/profiles/brisca_shading.h"

#include <algorithm>

#include "sim/profiles.h"

namespace sim {

namespace {

// Memory accepts shading for these only, and Unevenness expects a line for each of them. SetWindow
// has a list of its own, which must name the same ones, or a host could scan what it can't store.
constexpr int resolutions[] = {600, 400, 300, 240, 200, 150, 100};
constexpr int blackShading = 0x90, whiteShading = 0x91, serviceData = 0x8C;
constexpr int sides = 2, grey = 1;  // the lamp is green for grey pages, red where red is emphasised

struct ShadingType {
    int code, colour;
};
// The code is byte 4 of READ and SEND, the colour an index into a pixel's three samples. 7 and 10
// both expect the green level, so their perfect lines are equal.
constexpr ShadingType types[] = {{7, grey}, {12, 0}, {10, 1}, {9, 2}};
// Kept out of the table because it counts only where hasRedEmphasis_ is set.
constexpr int emphasisType = 20;

constexpr int ColumnsAt(int resolution) {
    // Multiplied before it is divided, and rounded down: 200 gives 1701 columns, not 1701.33. Scan
    // works out the width from the window in the same way, so both must round alike.
    return resolution * 5104 / 600;
}
// Both sides, and an even count of columns.
constexpr std::size_t LineBytes(int resolution) {
    // 1701 columns at 200 become 1702, which makes 3404 bytes. The two bytes behind the last real
    // column stay 0.
    return static_cast<std::size_t>((ColumnsAt(resolution) + 1) / 2 * 2 * sides);
}

constexpr int MemoryKey(int kind, int type, int resolution) {
    // Kind, type and resolution have bits of their own, so no two lines share a key: 0x91, 7 and
    // 600 give 0x91070258. Its top bit makes the int negative, which does no harm in a map.
    return (kind << 8 | type) << 16 | resolution;
}

std::uint8_t ToLevel(double level) {
    // Half a level is added so that the cast rounds instead of cutting off. The clamp comes before
    // the cast, since a double outside the byte's range has no defined result there.
    return static_cast<std::uint8_t>(std::clamp(level + 0.5, 0.0, 255.0));
}

}  // namespace

Kt41::Kt41(const std::string& name)
    : Scanner(name), hasRedEmphasis_(Setting("RedEmphasis", "0") == "1"), service_(128) {
    constexpr std::uint8_t all = 0xFF;
    // Each list has an entry for every byte of its command, six or ten. Bytes that a handler looks
    // at have bits set here, such as 4 and 5 of READ and SEND, which choose the type and
    // resolution of shading. A handler that starts to use another byte needs its entry changed
    // too.
    On(0x00, &Kt41::TestUnitReady, {all, 0, 0, 0, 0, 0});
    On(0x12, &Kt41::Inquiry, {all, 0x01, all, 0, all, 0});
    On(0x15, &Kt41::ModeSelect, {all, 0x10, 0, 0, all, 0});
    On(0x1B, &Kt41::Scan, {all, 0, 0, 0, all, 0});
    On(0x24, &Kt41::SetWindow, {all, 0, 0, 0, 0, 0, all, all, all, 0});
    On(0x25, &Kt41::GetWindow, {all, 0x01, 0, 0, 0, all, all, all, all, 0});
    On(0x28, &Kt41::Read, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x2A, &Kt41::Send, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x31, &Kt41::Position, {all, 0x07, 0, 0, 0, 0, 0, 0, 0, 0});
    On(0xD6, &Kt41::DefineScanMode, {all, 0x10, 0, 0, all, 0});
}

void Kt41::Start() {
    // shading_ and service_ are left out on purpose: an adjustment has to survive the power
    // switch.
    isReady_ = knowsMode_ = emphasisesRed_ = false;
    unit_ = 0;
    windows_ = {};
    // left_ points into stream_, so the two are emptied together.
    stream_.clear();
    left_ = {};
}

void Kt41::Inquiry(Command& command) {
    constexpr int vendorPage = 0xF0, dots = 600, redEmphasis = 0x20;
    if (!(command.Byte(1) & 1)) {
        command.Give(Reply(36)
                         .Byte(0, 6)
                         .Byte(2, 2)
                         .Byte(3, 2)
                         .Byte(4, 31)
                         .Text(8, 8, "BRISCA")
                         .Text(16, 16, "KT-41")
                         .Text(32, 4, "1.10"),
                     command.Byte(4));
        return;
    }
    // Bit 0 of byte 1 asks for a page instead of the usual answer, and byte 2 says which.
    if (command.Byte(2) != vendorPage) Refuse(sense::InvalidCommandField, "there is only the page F0");
    command.Give(Reply(30)
                     .Byte(0, 6)
                     .Byte(1, vendorPage)
                     .Byte(4, 25)
                     .Word(5, dots)
                     .Word(7, dots)
                     .Word(10, dots)
                     .Word(12, dots)
                     .Word(14, 100)
                     .Word(16, 100)
                     .Word(18, 300)
                     .Dword(20, widest * dots / unitsPerInch)
                     .Dword(24, 10200)
                     .Byte(28, hasRedEmphasis_ ? redEmphasis : 0),
                 command.Byte(4));
}

void Kt41::TestUnitReady(Command&) {
    isReady_ = true;
}

void Kt41::ModeSelect(Command& command) {
    command.ExpectData(command.Byte(4), 12);
    const Fields& data = command.sent;
    Require(data.Dword(0) == 0 && data.Byte(4) == 3 && data.Byte(5) == 6, "there is the units page only");
    Require(data.Byte(6) == 0, "sizes are parts of an inch");
    unit_ = data.Word(8);
    Require(unit_ == unitsPerInch, "the adjustment measures in 1/1200 inch");
}

// --- Windows and modes ---

void Kt41::GetWindow(Command& command) {
    constexpr std::size_t length = 52;
    std::vector<std::uint8_t> window = windows_[0];
    if (window.empty()) {
        // This stands in until window 0 is set, but isn't kept: SCAN still refuses to start before
        // SET WINDOW came for both sides.
        const Reply usual = Reply(length)
                                .Word(6, 44)
                                .Word(10, 300)
                                .Word(12, 300)
                                .Dword(22, 3024)
                                .Dword(26, 3000)
                                .Byte(33, 2)
                                .Byte(34, 8);
        window.assign(usual.Bytes().begin(), usual.Bytes().end());
    }
    // The length leaves out its own two bytes: 50 of 52. It is written over whatever the host had
    // sent there.
    window[1] = length - 2;
    command.Give(window, command.ThreeBytes(6));
}

void Kt41::SetWindow(Command& command) {
    constexpr std::size_t length = 52;
    command.ExpectData(command.ThreeBytes(6), length);
    const Fields& data = command.sent;
    // MODE SELECT has to come first; Start sets the unit back to 0.
    Require(unit_ != 0, "nobody has said in which unit windows are measured");
    Require(data.Word(6) == 44, "a window has 44 bytes");
    InRange("the window", data.Byte(8), 0, 1);
    OneOf("the resolution", data.Word(10), {100, 150, 200, 240, 300, 400, 600});
    Require(data.Word(12) == data.Word(10), "the resolutions differ");
    OneOf("the image composition", data.Byte(33), {2, 5});
    Require(data.Byte(34) == 8, "a sample has 8 bits");
    InRange("the width", data.Dword(22), 1, widest);
    // Byte 8 is the side, 0 or 1, checked above before it becomes an index. The whole block is
    // kept, header included, so offsets into it are the same here, in GetWindow and in Scan.
    windows_[static_cast<std::size_t>(data.Byte(8))].assign(data.Bytes().begin(), data.Bytes().end());
}

void Kt41::DefineScanMode(Command& command) {
    constexpr int batch = 0x32, filter = 0x36, bothSides = 2;
    command.ExpectData(command.Byte(4), 20);
    const Fields& data = command.sent;
    OneOf("the scan mode page", data.Byte(4), {batch, filter});
    Require(data.Byte(5) == 14, "the page length is wrong");
    if (data.Byte(4) == batch) {
        Require(data.Byte(6) == bothSides, "both cameras are adjusted at once");
        // Only this page opens the way for SCAN. The filter page below just chooses the colour of
        // grey scans and may be left out.
        knowsMode_ = true;
        return;
    }
    OneOf("the emphasis", data.Byte(13), {0, 1});
    Require(data.Byte(13) == data.Byte(14), "both sides emphasise red, or none");
    Require(!data.Byte(13) || hasRedEmphasis_, "there is no red emphasis");
    emphasisesRed_ = data.Byte(13) != 0;
}

void Kt41::Position(Command& command) {
    constexpr int release = 4, feedForAdjustment = 5;
    switch (command.Byte(1)) {
        case feedForAdjustment:
            // One TEST UNIT READY is enough for all later sheets, until Start.
            if (!isReady_) Refuse(sense::WrongOrder, "nobody has asked whether the scanner is ready");
            Feed();
            return;
        case release: return Eject();
        default:
            Refuse(sense::InvalidCommandField, "the adjustment feeds paper with 5 and releases it with 4");
    }
}

// --- What the cameras see ---

// Of white paper, or in the dark.
double Kt41::LevelOf(Light light, int side, int colour, int left) const {
    const double gain = sensors_[static_cast<std::size_t>(side)].Gain(left, colour);
    // A weak column is darker on white but a little brighter in the dark: a gain of 1 gives 240
    // and 4, a gain of 0.8 gives 192 and 5.6.
    return light == White ? 240 * gain : 4 + 8 * (1 - gain);
}

// Both sides in turn, column by column.
std::vector<std::uint8_t> Kt41::PerfectLine(Light light, int colour, int resolution) const {
    // The layout has to be that of a scanned line, byte x * 2 + side, because Unevenness compares
    // it with shading byte by byte.
    std::vector<std::uint8_t> line(LineBytes(resolution));
    for (int x = 0; x < ColumnsAt(resolution); ++x) {
        for (int side = 0; side < sides; ++side)
            line[static_cast<std::size_t>(x * sides + side)] =
                ToLevel(LevelOf(light, side, colour, x * unitsPerInch / resolution));
    }
    return line;
}

void Kt41::Scan(Command& command) {
    constexpr int white = 0xFE, black = 0xFF, colourComposition = 5;
    command.ExpectData(command.Byte(4), 2);
    const int wanted = command.sent.Byte(0);
    if (command.sent.Byte(1) != wanted || (wanted != white && wanted != black))
        Refuse(sense::InvalidParameter, "SCAN wants FE FE for white, FF FF for black");
    // These checks keep the order: scan mode, both windows, then paper, which even a dark scan
    // needs.
    if (!knowsMode_) Refuse(sense::WrongOrder, "the scan mode was never defined");
    if (windows_[0].empty() || windows_[1].empty()) Refuse(sense::WrongOrder, "a window was never set");
    if (!Loaded()) Refuse(sense::WrongOrder, "no paper was fed");

    // Window 0 decides size, resolution and composition for both sides; window 1 only has to be
    // set.
    const Fields window(windows_[0]);
    const int resolution = window.Word(10);
    const int width = static_cast<int>(window.Dword(22)) * resolution / unitsPerInch;
    const int lines = static_cast<int>(window.Dword(26)) * resolution / unitsPerInch;
    // Compared in columns, not in units: a width of 10200 passes at 100, where it makes 850
    // columns, but not at 600, where it makes 5100 instead of 5104.
    if (width != ColumnsAt(resolution)) Refuse(sense::InvalidParameter, "all columns are adjusted at once");
    const int colours = window.Byte(33) == colourComposition ? 3 : 1;

    std::array<std::shared_ptr<const Picture>, sides> paper;
    for (int side = 0; side < sides; ++side)
        paper[static_cast<std::size_t>(side)] =
            TakePicture(*Loaded(), side ? SheetSide::Back : SheetSide::Front,
                        {.xResolution = resolution,
                         .yResolution = resolution,
                         .width = static_cast<int>(window.Dword(22)),
                         .length = static_cast<int>(window.Dword(26)),
                         .kind = ImageKind::Colour});
    const std::size_t lineBytes = LineBytes(resolution);
    // Colour takes three lines for each row, one for each plane. Zeros fill the padding, which the
    // loops below never write.
    stream_.assign(lineBytes * static_cast<std::size_t>(colours * lines), 0);
    std::uint8_t* target = stream_.data();
    for (int y = 0; y < lines; ++y) {
        for (int plane = 0; plane < colours; ++plane, target += lineBytes) {
            // Grey scans see green, or red once the filter page has asked for emphasis.
            const int colour = colours == 3 ? plane : emphasisesRed_ ? 0 : grey;
            for (int x = 0; x < width; ++x) {
                for (int side = 0; side < sides; ++side) {
                    // From -2 to 2, and the same on every run. Five rows in succession give a
                    // column each value once, for instance -2, 1, -1, 2, 0, so their average is
                    // the level without noise.
                    const int noise = (x * 7 + y * 13 + side) % 5 - 2;
                    double level =
                        LevelOf(wanted == white ? White : Black, side, colour, x * unitsPerInch / resolution);
                    // Paper weakens white only: a sample of 204 turns 240 into 192. In the dark it
                    // makes no difference.
                    if (wanted == white)
                        level *= paper[static_cast<std::size_t>(side)]->Row(
                                     y)[static_cast<std::size_t>(3 * x + colour)] /
                                 255.0;
                    target[x * sides + side] = ToLevel(level + noise);
                }
            }
        }
    }
    // Set last, as the assignment above may have moved the bytes. What was unread of an earlier
    // scan is gone.
    left_ = stream_;
}

// --- Data ---

std::vector<std::uint8_t>& Kt41::Memory(const Command& command) {
    // The resolution comes in tens: 24 means 240. Callers have checked the kind, since anything
    // but black is taken for white below.
    const int kind = command.Byte(2), type = command.Byte(4), resolution = command.Byte(5) * 10;
    if (std::ranges::find(resolutions, resolution) == std::end(resolutions))
        Refuse(sense::InvalidCommandField, "there is no shading of this resolution");
    const bool isKnown = kind == blackShading ? type == 0
                         : type == emphasisType
                             ? hasRedEmphasis_
                             : std::ranges::find(types, type, &ShadingType::code) != std::end(types);
    if (!isKnown) Refuse(sense::InvalidCommandField, "there is no such type of shading");
    // The first use makes the line, for READ as well as SEND, and fills it with zeros. Later the
    // size stays the same, because the key holds the resolution. References into the map stay
    // valid when other lines are added.
    std::vector<std::uint8_t>& memory = shading_[MemoryKey(kind, type, resolution)];
    memory.resize(LineBytes(resolution));
    if (static_cast<std::size_t>(command.ThreeBytes(6)) != memory.size())
        Refuse(sense::ParameterListLength, "shading is a line of both sides");
    return memory;
}

void Kt41::Read(Command& command) {
    const auto length = static_cast<std::size_t>(command.ThreeBytes(6));
    switch (command.Byte(2)) {
        case 0: return GiveImage(command, left_, length);
        case serviceData: return command.Give(service_, length);
        case blackShading:
        case whiteShading: return command.Give(Memory(command), length);
        default: Refuse(sense::InvalidCommandField, "there is no such data to be read");
    }
}

void Kt41::Send(Command& command) {
    const std::span<const std::uint8_t> data = command.sent.Bytes();
    switch (command.Byte(2)) {
        case serviceData:
            // The size must stay at 128, since AdjustedAt reads bytes 64 to 67 without looking.
            command.ExpectData(static_cast<std::size_t>(command.ThreeBytes(6)), service_.size());
            service_.assign(data.begin(), data.end());
            return;
        case blackShading:
        case whiteShading: {
            std::vector<std::uint8_t>& memory = Memory(command);
            command.ExpectData(memory.size(), memory.size());
            std::ranges::copy(data, memory.begin());
            return;
        }
        default: Refuse(sense::InvalidCommandField, "there is no such data to be sent");
    }
}

// --- For tests ---

bool Kt41::HasShading() const {
    const auto lock = Lock();
    return !shading_.empty();
}

int Kt41::Unevenness() const {
    const auto lock = Lock();
    int most = 0;
    const auto compare = [&](int kind, int type, Light light, int colour) {
        for (const int resolution : resolutions) {
            const auto kept = shading_.find(MemoryKey(kind, type, resolution));
            if (kept == shading_.end()) {
                // More than two bytes can ever differ by, so once a line is missing no later
                // comparison hides it.
                most = 256;
                continue;
            }
            const std::vector<std::uint8_t> wanted = PerfectLine(light, colour, resolution);
            // Counts real columns only, so the padding may hold anything.
            for (std::size_t i = 0; i < static_cast<std::size_t>(ColumnsAt(resolution) * sides); ++i)
                most = std::max(most, std::abs(wanted[i] - kept->second[i]));
        }
    };
    for (const ShadingType& type : types) compare(whiteShading, type.code, White, type.colour);
    if (hasRedEmphasis_) compare(whiteShading, emphasisType, White, 0);
    // Darkness has one line for each resolution, whatever the colour, and is measured against
    // green.
    compare(blackShading, 0, Black, grey);
    return most;
}

std::uint32_t Kt41::AdjustedAt() const {
    const auto lock = Lock();
    constexpr std::size_t vendorUnique = 64;
    // Lowest byte first: 01 02 00 00 is 513. Each byte is widened before its shift, so that a high
    // last byte can't reach the sign of an int. Until service data is sent, the zeros of the
    // constructor give 0.
    return static_cast<std::uint32_t>(service_[vendorUnique]) |
           static_cast<std::uint32_t>(service_[vendorUnique + 1]) << 8 |
           static_cast<std::uint32_t>(service_[vendorUnique + 2]) << 16 |
           static_cast<std::uint32_t>(service_[vendorUnique + 3]) << 24;
}

// Made during static initialisation; its name is what a section gives as Profile.
static const Profile kt41("kt41", Profile::Make<Kt41>);

}  // namespace sim
