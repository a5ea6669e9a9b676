// The way of a sheet past both cameras.
#include <algorithm>
#include <cstring>
#include <tuple>

#include "sim/profiles/kt57.h"

namespace sim {

namespace {

// Tone tables: of the front for both kinds of black and white, grey, red, green and blue; of the back for the first three.
constexpr int frontTones = 0x80, backTones = 0xC0, redTones = 0x83;
constexpr int greyKind = 2;

// A stretch of each line in the stream.
struct Part {
    std::shared_ptr<const Picture> picture;
    std::size_t colour = 0;  // of colour pictures
    int lateness = 0;        // lines
    std::span<const std::uint8_t> tones{};
};

// Lineart, halftones and grey are copied as they are, since See has already given the camera their
// tones. A colour row holds three bytes a dot; one of them is picked and goes through its table
// here: the green of dot 5 is byte 3 * 5 + 1 = 16.
void CopyLine(const Part& part, int line, std::uint8_t* to) {
    const auto row = part.picture->Row(line);
    if (part.picture->bitsPerPixel != 24) {
        std::ranges::copy(row, to);
        return;
    }
    for (int x = 0; x < part.picture->width; ++x) {
        const std::uint8_t level = row[static_cast<std::size_t>(3 * x) + part.colour];
        to[x] = part.tones.empty() ? level : part.tones[level];
    }
}

}  // namespace

void Kt57::Position(Command& command) {
    constexpr int unload = 0, load = 1;
    const int function = command.Byte(1) & 7;
    if (function != unload && function != load)
        Refuse(sense::InvalidCommandField, "sheets can only be loaded and unloaded");
    // From here the last page can't be read any more, and Scan may take the next one: it refuses
    // while isScanning_ is set.
    isScanning_ = false;
    if (function == unload) return Eject();
    if (isStopped_) Refuse(sense::WrongOrder, "a sheet is to be fed after the batch was stopped");
    Feed();
    // Feed throws when it fails, so only sheets that came in are counted.
    ++sheets_;
}

void Kt57::Abort(Command&) {
    isScanning_ = false;
    left_ = {};
    Eject();
}

bool Kt57::StopsFor(Trouble trouble) {
    // A double feed stops it only if the batch page has the bit 0x10 in byte 14; all other
    // troubles do so without a look at the page.
    return trouble != Trouble::DoubleFeed || Mode(Batch).Byte(14) & 0x10;
}

void Kt57::Scan(Command& command) {
    const std::span<const std::uint8_t> wanted = command.sent.Bytes();
    command.ExpectData(command.Byte(4), wanted.size());
    const bool duplex = wanted.size() == 2 && wanted[0] == 0 && wanted[1] == 1;
    if (!duplex && !(wanted.size() == 1 && wanted[0] == 0))
        Refuse(sense::InvalidParameter, "SCAN wants the window 0, or 0 and 1");
    if (!isReady_) Refuse(sense::WrongOrder, "nobody has asked whether the scanner is ready");
    if (!modes_.contains(Batch) || !modes_.contains(Colours))
        Refuse(sense::WrongOrder, "the scan mode was never defined");
    if (duplex != (Mode(Batch).Byte(6) == 2)) Refuse(sense::WrongOrder, "the scan mode has other sides");
    if (!Loaded() || isScanning_) Refuse(sense::WrongOrder, "no sheet was loaded");
    if (!windows_[0]) Refuse(sense::WrongOrder, "a window was never set");
    if (duplex) {
        // Works on a copy, since the stored back window must keep its own place. With the front's
        // left and top put in, the comparison fails for a difference in anything else, and also
        // for a back window that was never set.
        std::optional<Window> back = windows_[1];
        if (back) std::tie(back->left, back->top) = std::tie(windows_[0]->left, windows_[0]->top);
        if (back != windows_[0])
            Refuse(sense::WrongOrder,
                   "both sides come line by line, so their windows differ in their place only");
    }
    // Copied, because ClipWindow takes pictures of it when the paper itself may have gone.
    lastSheet_ = *Loaded();
    Deliver(duplex);
    isScanning_ = true;
}

const std::vector<std::uint8_t>& Kt57::TonesOf(int whose) const {
    const auto own = tones_.find(whose);
    return own == tones_.end() ? standardTones_ : own->second;
}

// What the driver has set for this side, as the simulator's camera wants it.
Window Kt57::See(const Sheet& sheet, SheetSide side) const {
    const bool isBack = side == SheetSide::Back;
    Window window = *windows_[isBack];
    const bool isColour = window.kind == ImageKind::Colour;
    if (isColour && isBack) window.kind = ImageKind::Grey;  // its camera has one lamp
    // Colour fronts get no tones here; CopyLine applies them channel by channel. The others take
    // the table of their kind: for grey that is 0x82 on the front and 0xC2 on the back.
    if (window.kind != ImageKind::Colour) {
        const int kind = window.kind == ImageKind::Lineart    ? 0
                         : window.kind == ImageKind::Halftone ? 1
                                                              : greyKind;
        window.tones = TonesOf((isBack ? backTones : frontTones) + kind);
    }
    // isColour was noted before the back became grey, so neither side of a colour scan drops a
    // colour.
    const auto setting = [&](std::size_t front) { return isColour ? 0 : Mode(Colours).Byte(front + isBack); };
    window.dropOut = static_cast<DropOut>(setting(11));
    // A colour is stressed by dropping another: 2 drops red, 1 and 3 drop green.
    if (const int stronger = setting(13)) window.dropOut = stronger == 2 ? DropOut::Red : DropOut::Green;
    constexpr int usualEdges = 3;
    // 1 to 5 become -80 to 80, with 0 for the usual 3.
    window.emphasis = (Mode(Colours).Byte(7) - usualEdges) * 40;

    const int margin = Mode(Batch).Byte(15) * unitsPerInch * 10 / 254;
    // From the path's measure to that of the sheet, which lies in the middle: a sheet 10200 wide
    // gives -948, so a window that begins at 948 begins at its edge. The margin then moves the top
    // above the sheet, 10 mm by 472 units.
    window.left += (sheet.width - widest) / 2;
    window.top -= margin;
    if (!(Mode(Batch).Byte(10) & 0x20)) return window;

    // To find the sheet's size, it is shown before the black roller.
    window.backing = 0;
    // The picture ends with the lower margin, so its lines tell the sheet's length; a shorter
    // window stays as it is.
    window.length = std::min(window.length, sheet.length + 2 * margin);
    return window;
}

// Line by line, each part padded to four bytes. Where a camera sees nothing yet, or nothing any more, there is noise.
void Kt57::Deliver(bool duplex) {
    constexpr std::uint8_t noise = 0x6D;
    const auto front = TakePicture(*lastSheet_, SheetSide::Front, See(*lastSheet_, SheetSide::Front));
    std::vector<Part> parts;
    const std::size_t colours = front->bitsPerPixel == 24 ? 3 : 1;
    for (std::size_t colour = 0; colour < colours; ++colour) {
        parts.push_back(
            {.picture = front, .colour = colour, .tones = TonesOf(redTones + static_cast<int>(colour))});
    }
    if (duplex)
        parts.push_back(
            {.picture = TakePicture(*lastSheet_, SheetSide::Back, See(*lastSheet_, SheetSide::Back)),
             .lateness = backOffset_});

    const int bits = std::min(front->bitsPerPixel, 8), lines = front->rows + (duplex ? backOffset_ : 0);
    // 1700 dots of 1 bit take (1700 + 31) / 32 * 4 = 216 bytes.
    const std::size_t part = static_cast<std::size_t>((front->width * bits + 31) / 32 * 4);
    // Filled with noise first; the loop then writes only the rows that exist and steps over the
    // rest.
    stream_.assign(part * parts.size() * static_cast<std::size_t>(lines), noise);
    std::uint8_t* to = stream_.data();
    for (int line = 0; line < lines; ++line) {
        for (const Part& from : parts) {
            const int row = line - from.lateness;
            if (row >= 0 && row < from.picture->rows) CopyLine(from, row, to);
            to += part;
        }
    }
    // Set anew after each assign, which may move the bytes.
    left_ = stream_;
}

// Its own curves: both kinds of grey, red, green, blue, the back.
void Kt57::GiveStandardTones(Command& command) {
    constexpr int red = 1, blue = 3, back = 4;
    const int which = command.Byte(4);
    if (which > back || command.Byte(5) != 0 || (which >= red && which <= blue && !hasColours_))
        Refuse(sense::InvalidCommandField, "there is no such tone table");
    command.Give(standardTones_, command.ThreeBytes(6));
}

// The brighter, the fewer dots are dark enough to be black. It is the same for both sides.
void Kt57::GiveSliceLevels(Command& command) {
    constexpr int sideStep = 0x04;
    if ((command.Byte(4) != 0 && command.Byte(4) != sideStep) || command.Byte(5) != 0)
        Refuse(sense::InvalidCommandField, "there is no such side");
    std::vector<std::uint8_t> levels(256);
    // 0 and 1 both give 255, the most a byte holds; 128 gives 128 and 255 gives 1, so no level is
    // 0.
    for (std::size_t brightness = 0; brightness < levels.size(); ++brightness)
        levels[brightness] = static_cast<std::uint8_t>(std::min<std::size_t>(256 - brightness, 255));
    command.Give(levels, command.ThreeBytes(6));
}

void Kt57::Read(Command& command) {
    constexpr int image = 0x00, place = 0x80, tones = 0x8A, paper = 0x8B, service = 0x8C, slices = 0x8D;
    const std::size_t asked = command.ThreeBytes(6);
    switch (command.Byte(2)) {
        case image: break;
        case place:
            if (!measuresWidth_ || !lastSheet_)
                Refuse(sense::InvalidCommandField, "it measures no widths, or had no sheet");
            // The sheet runs in the middle: one of 10200 leaves (12096 - 10200) / 2 = 948 beside
            // it.
            return command.Give(Reply(16)
                                    .Dword(0, static_cast<std::uint32_t>((widest - lastSheet_->width) / 2))
                                    .Dword(4, static_cast<std::uint32_t>(lastSheet_->width)),
                                asked);
        case tones: return GiveStandardTones(command);
        case slices: return GiveSliceLevels(command);
        case paper: return command.Give(Reply(1).Byte(0, HasPaper()), asked);
        case service:
            return command.Give(
                Reply(128).Dword(0, static_cast<std::uint32_t>(backOffset_)).Dword(4, sheets_), asked);
        default: Refuse(sense::InvalidCommandField, "there is no such data to be read");
    }
    if (!isScanning_) Refuse(sense::WrongOrder, "no sheet was scanned");
    // An error from GiveImage ends the page: the sheet goes out, and the driver has to load again
    // before it can scan. The error itself is passed on.
    try {
        GiveImage(command, left_, asked);
    } catch (const Sense&) {
        isScanning_ = false;
        Eject();
        throw;
    }
}

}  // namespace sim
