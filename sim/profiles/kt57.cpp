/*
 * Answers the commands by which a driver learns what the scanner can do and sets it up. The
 * constructor ties operation codes to handlers. Windows, scan mode pages and tone tables are
 * checked and kept, and become a picture only when Scan or ClipWindow calls Deliver in
 * kt57_pages.cpp. So the two mode pages and the windows must be there before a scan, while a tone
 * table that never came is replaced by the standard one. A refused parameter ends the handler
 * before its value is stored.
 */
#include "sim/profiles/kt57.h"

#include <algorithm>

#include "sim/profiles.h"

namespace sim {

namespace {

constexpr std::size_t modeLength = 20;

// A table from the level that a camera sees to the level that is given. The clamp keeps the cast
// from wrapping round: lifted by 20, level 240 gives 255 instead of 4, and a negative lift ends at
// 0.
std::vector<std::uint8_t> LighterBy(int levels) {
    std::vector<std::uint8_t> curve;
    for (int level = 0; level < 256; ++level)
        curve.push_back(static_cast<std::uint8_t>(std::clamp(level + levels, 0, 255)));
    return curve;
}

}  // namespace

Kt57::Kt57(const std::string& name)
    : BriscaFamily(name),
      hasColours_(Setting("Product", "KT-57") == "KT-57"),
      hasWideSteps_(Setting("Revision", "").starts_with("DE")),
      measuresWidth_(Setting("MeasuresWidth", "0") == "1"),
      backOffset_(std::atoi(Setting("BackOffset", "0").c_str())),
      standardTones_(LighterBy(std::atoi(Setting("Lighter", "0").c_str()))) {
    constexpr std::uint8_t all = 0xFF;
    // Beside each code stand the bits that a command may have set, byte by byte. A handler that
    // reads another bit needs it here as well: Position looks at byte 1 & 7, so its mask there is
    // 0x07.
    On(0x00, &Kt57::TestUnitReady, {all, 0, 0, 0, 0, 0});
    On(0x12, &Kt57::Inquiry, {all, 0x01, all, 0, all, 0});
    On(0x15, &Kt57::ModeSelect, {all, 0x10, 0, 0, all, 0});
    On(0x16, &Kt57::Reserve, {all, 0, 0, 0, 0, 0});
    On(0x17, &Kt57::Release, {all, 0, 0, 0, 0, 0});
    On(0x1B, &Kt57::Scan, {all, 0, 0, 0, all, 0});
    On(0x24, &Kt57::SetWindow, {all, 0, 0, 0, 0, 0, all, all, all, 0});
    On(0x28, &Kt57::Read, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x2A, &Kt57::Send, {all, 0, all, 0, all, all, all, all, all, 0});
    On(0x31, &Kt57::Position, {all, 0x07, 0, 0, 0, 0, 0, 0, 0, 0});
    On(0xD6, &Kt57::DefineScanMode, {all, 0x10, 0, 0, all, 0});
    On(0xD7, &Kt57::Abort, {all, 0, 0, 0, 0, 0});
    On(0xD8, &Kt57::StopBatch, {all, 0, 0, 0, 0, 0});
    On(0xE4, &Kt57::ClipWindow, {all, 0, 0, 0, 0, 0, all, all, all, 0});
}

void Kt57::Start() {
    BriscaFamily::Start();
    isScanning_ = isReserved_ = false;
    windows_ = {};
    tones_.clear();
    // left_ looks into stream_, so the two are emptied together. sheets_ stays, for it counts over
    // more than one start.
    lastSheet_.reset();
    stream_.clear();
    left_ = {};
}

void Kt57::Inquiry(Command& command) {
    constexpr int page = 0xF0, resolution = 300, hasDropOut = 0x30, tellsWidth = 0x80;
    if (!(command.Byte(1) & 1)) {
        if (command.Byte(2) != 0) Refuse(sense::InvalidCommandField, "a page code without the EVPD bit");
        command.Give(Reply(36)
                         .Byte(0, 6)  // a scanner
                         .Byte(2, 2)
                         .Byte(3, 2)
                         .Byte(4, 31)
                         .Text(8, 8, "BRISCA")
                         .Text(16, 16, Setting("Product", "KT-57"))
                         .Text(32, 4, Setting("Revision", "1.04")),
                     command.Byte(4));
        return;
    }
    if (command.Byte(2) != page) Refuse(sense::InvalidCommandField, "there is only the page F0");
    command.Give(Reply(30)
                     .Byte(0, 6)
                     .Byte(1, page)
                     .Byte(4, 30 - 5)
                     .Word(5, resolution)
                     .Word(7, resolution)
                     .Word(10, resolution)
                     .Word(12, resolution)
                     .Word(14, 100)
                     .Word(16, 100)
                     .Word(18, 200)
                     .Dword(20, widest * resolution / unitsPerInch)
                     .Dword(24, longest * resolution / unitsPerInch)
                     .Byte(28, (hasColours_ ? hasDropOut : 0) | (measuresWidth_ ? tellsWidth : 0)),
                 command.Byte(4));
}

void Kt57::Reserve(Command&) {
    isReserved_ = true;
}
void Kt57::Release(Command&) {
    isReserved_ = false;
}
bool Kt57::IsReserved() const {
    const auto lock = Lock();
    return isReserved_;
}

// --- What the driver sets ---

void Kt57::SetWindow(Command& command) {
    // Tones come as 1 to 255 with 128 in the middle; percent makes them -100 to 100.
    constexpr int light = 128;
    command.ExpectData(command.ThreeBytes(6), 52);
    const Fields& data = command.sent;
    Require(data.Word(6) == 44, "a window has 44 bytes");
    InRange("the window", data.Byte(8), 0, 1);

    enum Composition { Lineart = 0, Diffusion = 1, Grey = 2, Colour = 5 };
    const int composition = data.Byte(33), x = data.Word(10), y = data.Word(12);
    OneOf("the image composition", composition, {Lineart, Diffusion, Grey, Colour});
    Require(composition != Colour || hasColours_, "it sees no colours");
    Require(data.Byte(34) == (composition <= Diffusion ? 1 : 8), "black and white has 1 bit, all else 8");
    OneOf("the resolution", x, {100, 200, 240, 300});
    const bool isFast = x == 300 && y == 150 && composition != Colour;
    const bool isFine = x == 300 && y == 100 && composition == Colour;
    Require(x == y || isFast || isFine, "the resolutions don't go together");
    Require(data.Byte(50) == (composition == Diffusion ? 0x48 : 0), "halftones have GRC and Fill");
    for (const std::size_t tone : {30, 31, 32}) InRange("the tone", data.Byte(tone), 1, 255);

    const auto measure = [&](std::size_t at) {
        // The wide type is for the product: a 32-bit length times the units of an inch might not
        // fit otherwise.
        return static_cast<int>(std::int64_t{data.Dword(at)} * unitsPerInch / unit_);
    };
    const auto percent = [&](std::size_t at) { return (data.Byte(at) - light) * 100 / 127; };
    // Indexed by the composition. OneOf has turned 3 and 4 away; their places only keep Colour at
    // 5.
    constexpr ImageKind kinds[] = {ImageKind::Lineart, ImageKind::Halftone, ImageKind::Grey,
                                   ImageKind::Grey,    ImageKind::Grey,     ImageKind::Colour};
    Window window{.xResolution = x,
                  .yResolution = y,
                  .left = measure(14),
                  .top = measure(18),
                  .width = measure(22),
                  .length = measure(26),
                  .kind = kinds[composition],
                  .threshold = data.Byte(31),
                  .diffused = true};
    if (composition != Lineart) {
        window.brightness = percent(30);
        window.contrast = percent(32);
    }
    InRange("the right edge", window.left + window.width, 1, widest);
    // 20 mm in units: 240000 / 254 = 944, so a window may end at 21448 + 944 = 22392.
    constexpr int margins = 2 * 10 * unitsPerInch * 10 / 254;  // above and below the longest sheet
    InRange("the lower edge", window.top + window.length, 1, longest + margins);
    // At 300 dots an inch, 10240 units are 2560 dots, which is 80 * 32, and pass; 10200 units are
    // 2550 dots and don't.
    Require(!hasWideSteps_ || window.width * x / unitsPerInch % 32 == 0, "widths go by 32 dots");
    windows_[data.Byte(8)] = window;
}

// The sheet in its memory comes once more.
void Kt57::ClipWindow(Command& command) {
    // Without this test Deliver would read a sheet that isn't there. SetWindow then replaces the
    // window of one side, and the picture is taken afresh from the kept copy, so no paper moves.
    if (!lastSheet_) Refuse(sense::WrongOrder, "no sheet was scanned yet");
    SetWindow(command);
    Deliver(Mode(Batch).Byte(6) == 2);
    isScanning_ = true;
}

void Kt57::DefineScanMode(Command& command) {
    if (command.Byte(1) != 0x10) Refuse(sense::InvalidCommandField, "DEFINE SCAN MODE wants the PF bit");
    const Fields& data = command.sent;
    command.ExpectData(command.Byte(4), modeLength);
    Require(data.Dword(0) == 0 && data.Byte(5) == 14, "the header is wrong");
    if (data.Byte(4) == Batch) {
        // The bits allowed in the bytes 8 to 19. Some of them steer the scan later: See reads 0x20
        // in byte 10, StopsFor reads 0x10 in byte 14, and 0x04 there goes with the margin in byte
        // 15.
        constexpr std::uint8_t masks[] = {0, 0, 0xE0, 0xEE, 0, 0, 0x56, 0xFF, 0, 0, 0, 0};
        OneOf("the scan side", data.Byte(6), {0, 2});
        Require(data.Byte(7) == (data.Byte(6) == 2), "byte 7 says that there are both sides");
        CheckBits(data.Bytes().subspan(8), masks, sense::InvalidParameter, "the scan page");
        InRange("the margin in millimetres", data.Byte(15), 0, 30);
        Require(!data.Byte(15) == !(data.Byte(14) & 0x04), "a margin has its bit");
        // A new batch page lifts the stop; until then Position refuses to feed.
        isStopped_ = false;
    } else if (data.Byte(4) == Colours) {
        InRange("the edge emphasis", data.Byte(7), 1, 5);
        for (const std::size_t colour : {11, 12, 13, 14}) {
            InRange("the colour", data.Byte(colour), 0, 3);
            Require(!data.Byte(colour) || hasColours_, "it has one lamp only");
        }
        // Bytes 11 and 12 drop a colour on the front and the back, 13 and 14 stress one. In See
        // the second pair wins, so a side may have just one of them.
        for (const std::size_t side : {0, 1})
            Require(!data.Byte(11 + side) || !data.Byte(13 + side), "a colour is dropped and emphasised");
    } else {
        Refuse(sense::InvalidParameter, "there is no scan mode page " + std::to_string(data.Byte(4)));
    }
    modes_[data.Byte(4)].assign(data.Bytes().begin(), data.Bytes().end());
}

void Kt57::Send(Command& command) {
    constexpr int tones = 0x03;
    if (command.Byte(2) != tones) Refuse(sense::InvalidCommandField, "there is no such data to be sent");
    command.ExpectData(command.ThreeBytes(6), 256);
    const int whose = command.Byte(4);
    // 0x80 to 0x85 are the front's tables, 0xC0 to 0xC2 the back's. A later table for the same key
    // replaces the earlier one.
    const bool isThere = (whose >= 0x80 && whose <= 0x85) || (whose >= 0xC0 && whose <= 0xC2);
    const bool isColour = whose >= 0x83 && whose <= 0x85;
    if (!isThere || command.Byte(5) != 0 || (isColour && !hasColours_))
        Refuse(sense::InvalidCommandField, "there is no such tone table");
    tones_[whose].assign(command.sent.Bytes().begin(), command.sent.Bytes().end());
}

static const Profile kt57("kt57", Profile::Make<Kt57>);

}  // namespace sim
