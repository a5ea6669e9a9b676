// The way of a sheet: fed after SCAN, photographed, printed on, and handed out as the driver reads it.
#include <algorithm>
#include <functional>
#include <utility>

#include "platform/system/time.h"
#include "sim/profiles/wendrel.h"
#include "sim/retouch.h"

namespace sim {

namespace {

// Feeds the sheets of a SCAN, turns them into streams of bytes ready to send, and hands these out
// to reads. Scan only sets the counts and empties the queue; sheets are drawn in while the driver
// polls the buffer status with nothing queued, or ahead, while the last queued sheet is being
// read. A queued sheet carries a copy of the windows as they were when it came. The driver reads
// the sheet at the head of the queue by page and window, and that sheet leaves when its last
// stream has ended.
constexpr int back = 0x80;
constexpr Sense stopped{2, 0x80, 0x01};

SheetSide SideOf(int window) {
    return window & back ? SheetSide::Back : SheetSide::Front;
}

// The usual sizes have numbers.
int SizeOf(const Sheet& sheet) {
    // In 1/1200 inch: 10200 by 13200 is 8.5 by 11 inches. The codes have to stay below 0x20,
    // because Read puts the bit for paper beside them.
    constexpr struct {
        int width, length, code;
    } sizes[] = {{14031, 19843, 3}, {9921, 14031, 4},  {6992, 9921, 5},
                 {4961, 6992, 6},   {10200, 13200, 7}, {10200, 16800, 15}};
    constexpr int tolerance = 60;
    for (const auto& [width, length, code] : sizes)
        if (std::abs(sheet.width - width) < tolerance && std::abs(sheet.length - length) < tolerance)
            return code;
    return 0;
}

// Both in black and white. The part may begin before the page.
void Paste(const Picture& part, int left, int top, Picture& page) {
    // Both loops are cut to what the two pictures share. With top at -3 the part's row 3 is the
    // first to be copied, to row 0 of the page.
    for (int y = std::max(0, -top); y < std::min(part.rows, page.rows - top); ++y) {
        const std::uint8_t* from = part.data.data() + y * part.rowBytes;
        std::uint8_t* to = page.data.data() + (y + top) * page.rowBytes;
        for (int x = std::max(0, -left); x < std::min(part.width, page.width - left); ++x) {
            // The leftmost dot is the highest bit: column 10 is bit 0x20 of byte 1. The old bit is
            // cleared first, so that white of the part covers ink of the page too.
            const int bit = 0x80 >> (x + left) % 8;
            const bool isInk = from[x / 8] & 0x80 >> x % 8;
            to[(x + left) / 8] = static_cast<std::uint8_t>((to[(x + left) / 8] & ~bit) | (isInk ? bit : 0));
        }
    }
}

// One colour of a line. 0 red, 1 green, 2 blue; the only one of other pictures.
std::uint8_t* AddPlane(std::uint8_t* out, const Picture* picture, int row, int colour, std::size_t bytes) {
    if (!picture || row < 0 || row >= picture->rows) return std::fill_n(out, bytes, 0x55);  // no paper there
    const auto line = picture->Row(row);
    if (picture->bitsPerPixel != 24)  // the other side may have been scanned in another kind
        return std::fill_n(std::copy_n(line.data(), std::min(line.size(), bytes), out),
                           bytes - std::min(line.size(), bytes), 0);
    const std::uint8_t* level = line.data() + colour;
    for (std::uint8_t* const end = out + bytes; out != end; level += 3) *out++ = *level;
    return out;
}

}  // namespace

bool WendrelScanner::StopsFor(Trouble trouble) {
    return trouble != Trouble::DoubleFeed || (areas_.contains(0) && areas_.at(0).stopsAtDoubleFeeds);
}

void WendrelScanner::Scan(Command& command) {
    command.ExpectData(0, 0);
    if (!areas_.contains(0)) Refuse({5, 0x2C, 0x02}, "no window was set");
    if (runs_ && (sheetsLeft_ > 0 || !scanned_.empty()))
        Refuse(sense::WrongOrder, "the scanner is at work already");
    const int sheets = areas_.at(0).sheets;
    runs_ = true;
    isHopperDown_ = false;
    sheetsLeft_ = sheets == 0 ? 1 : sheets == 255 ? 1'000'000 : sheets;
    nextPage_ = polls_ = 0;
    scanned_.clear();
    // A trouble kept from an earlier SCAN would otherwise be told in this one.
    trouble_.reset();
    waitsSince_ = GetTickCount();
}

// ---- Sheets

bool WendrelScanner::IsSheetDue() const {
    // The difference is unsigned, so it stays right when the tick count wraps to 0.
    return GetTickCount() - waitsSince_ >= sheetTime_;
}

void WendrelScanner::DrawIn() {
    // Comes before the counts change: if feeding throws, the sheets left and the next page number
    // stay as they were.
    const Sheet& sheet = Feed();
    --sheetsLeft_;
    // The copy is made before Obey runs, so a control sheet is itself read with the old windows.
    ScannedSheet scanned{.page = nextPage_, .code = CodeOf(sheet), .areas = areas_, .streams = {}};
    nextPage_ = (nextPage_ + 1) % 256;
    std::map<int, Picture> pictures;
    for (const auto& [window, area] : areas_) pictures[window] = Photograph(sheet, window);
    const bool isJoined = IsDuplex() && sides_ == Sides::LinesInTurn;
    for (const auto& [window, area] : areas_) {
        // The front's stream has both sides here. The back gets none of its own, and a read of
        // window 0x80 is refused.
        if (isJoined && window != 0) continue;
        scanned.streams[window].data = AsSent(area, pictures[window], isJoined ? &pictures[back] : nullptr,
                                              IsDuplex() ? DummyLines(area) : 0, window);
    }
    for (const int place : {1, 0})
        if (imprints_[place])
            printed_.push_back((place ? "before: " : "behind: ") + Print(*imprints_[place]));
    if (isLarge_) Obey(scanned.code);
    scanned_.push_back(std::move(scanned));
    waitsSince_ = GetTickCount();
    ++counter_;
    Eject();
}

// Of the curves that were sent, those that a picture needs: one, or one for each colour. The larger scanners have some for
// bits, for grey and for each colour, and the same again for the back.
std::vector<int> WendrelScanner::CurvesOf(const Area& area, int number) const {
    // Keys as Send stores them, data type above and channel below: the green curve of a larger
    // scanner is 0x302 for the front and 0x502 for the back, the grey one 0x304 and 0x504.
    constexpr int front = 0x03 << 8, other = 0x05 << 8, grey = 4;
    if (area.curve != 0x80) return {};
    if (!isLarge_) return {front};
    const int side = number & back ? other : front;
    if (area.picture.kind == ImageKind::Colour) return {side | 1, side | 2, side | 3};
    return {area.picture.kind == ImageKind::Grey ? side | grey : side};
}

// What is seen of the way before the sheet. A document of a known length has its middle where a shorter sheet has it; a
// longer one begins with it. Else there is as much before the sheet as behind it, but no more than a crooked one needs.
int WendrelScanner::LengthBefore(const Sheet& sheet, const Area& area) {
    // 20 millimetres, with 254 tenths of a millimetre to an inch: 944 units at 1200 an inch.
    constexpr int most = 20 * 10 * unitsPerInch / 254;
    if (!area.seesEdges) return 0;
    // A document of 14031 units and a sheet of 13200 leave 831, so 415 are seen before the sheet.
    // A longer sheet would give a negative half, which becomes 0.
    if (area.documentLength) return std::max((area.documentLength - sheet.length) / 2, 0);
    return std::clamp((area.picture.length - sheet.length) / 2, 0, most);
}

// Sheets go through in the middle, and the window counts from where the document begins.
Picture WendrelScanner::Photograph(const Sheet& sheet, int number) const {
    const Area& area = areas_.at(number);
    Window window = area.picture;
    window.left += (sheet.width - area.documentWidth) / 2;
    const int before = LengthBefore(sheet, area);
    window.top -= before;
    const int end = sheet.length + before;
    // The top has moved up already, so the window may reach as far behind the paper as before it:
    // a sheet of 13200 with 600 before it gives at most 14400, counted from -600. A window that
    // begins behind the end keeps a length of 1.
    if (area.endsWithPaper) window.length = std::min(window.length, std::max(end - window.top, 1));
    const bool isColour = window.kind == ImageKind::Colour;
    const std::vector<int> curves = CurvesOf(area, number);
    if (!curves.empty() && !isColour) window.tones = tones_.at(curves.front());
    constexpr std::uint8_t dark = 40;  // as GET BACK LEVEL has it
    if (Has("FBlkRll")) window.backing = dark;
    Picture picture = *TakePicture(sheet, SideOf(number), window);
    for (auto [_, part] : area.parts) {
        const auto dots = [](int units, int resolution) { return units * resolution / unitsPerInch; };
        // The place in the picture has to be worked out before the part moves: 1200 units to the
        // right of the window's edge, at 300 dots an inch, is column 300. Then the part moves as
        // far as the window did, to see the same spot of the sheet.
        const int left = dots(part.left - area.picture.left, part.xResolution),
                  top = dots(part.top - area.picture.top, part.yResolution);
        part.left += window.left - area.picture.left;
        part.top += window.top - area.picture.top;
        Paste(*TakePicture(sheet, SideOf(number), part), left, top, picture);
    }
    if (!curves.empty() && isColour) {
        std::array<std::vector<std::uint8_t>, 3> tones;
        std::ranges::transform(curves, tones.begin(), [&](int curve) { return tones_.at(curve); });
        for (std::size_t i = 0; i < picture.data.size(); ++i) picture.data[i] = tones[i % 3][picture.data[i]];
    }
    // Comes last, so that the pasted parts are mirrored together with the page.
    if (area.isMirrored) Mirror(picture);
    return picture;
}

// Rounds up to whole lines: 100 units at 200 dots an inch are 16.7 lines and give 17. DrawIn and
// GivePixelSize both count with it.
int WendrelScanner::DummyLines(const Area& area) const {
    return (DummyUnits() * area.picture.yResolution + unitsPerInch - 1) / unitsPerInch;
}

std::vector<std::uint8_t> WendrelScanner::AsSent(const Area& area, const Picture& picture,
                                                 const Picture* other, int dummyLines, int number) const {
    if (area.compression == 0x81) return EncodeJpeg(picture, {.quality = std::max(area.argument, 1)});
    if (area.compression)
        return area.compression == 1 ? EncodeFax(picture, FaxCoding::Group3, area.argument != 0)
                                     : EncodeFax(picture, FaxCoding::Group4);
    const bool isColour = picture.bitsPerPixel == 24;
    const std::size_t bytes = isColour ? static_cast<std::size_t>(picture.width) : picture.rowBytes;
    const int begins = number & back ? dummyLines : 0;
    const int lines = picture.rows + dummyLines;
    const std::size_t planes = !isColour ? 1 : area.isFast ? 2 : 3;
    // Has to be exactly what the loop below writes, because add doesn't look for the end. Fast
    // colour has two planes a line: 10 lines of 1000 pixels take 20000 bytes.
    std::vector<std::uint8_t> stream(static_cast<std::size_t>(lines) * bytes * planes * (other ? 2 : 1));
    std::uint8_t* out = stream.data();
    const auto add = [&](int line, int colour) {
        out = AddPlane(out, &picture, line - begins, colour, bytes);
        if (other) out = AddPlane(out, other, line - dummyLines, colour, bytes);
    };
    enum { Red, Green, Blue };
    for (int line = 0; line < lines; ++line) {
        if (!isColour) {
            add(line, 0);
        } else if (!area.isFast) {
            for (const int colour : {Red, Green, Blue}) add(line, colour);
        } else if (line % 2 == 0) {  // two lines share their blue and their red
            add(line, Blue);
            add(line, Green);
        } else {
            add(line - 1, Red);
            add(line, Green);
        }
    }
    return stream;
}

void WendrelScanner::BufferStatus(Command& command) {
    constexpr int length = 12;
    if (command.Word(7) != length) Refuse(sense::InvalidCommandField, "the status has 12 bytes");
    if (!runs_) Refuse(sense::WrongOrder, "there was no SCAN");
    std::size_t filled = 0;
    if (!scanned_.empty()) {
        filled = scanned_.front().streams.begin()->second.data.size();
    } else if (trouble_) {
        // Told once, and only after the sheets fed before it have been read.
        throw *std::exchange(trouble_, std::nullopt);
    } else if (sheetsLeft_ == 0) {
        throw stopped;
    } else if (++polls_ % 2 == 0 && IsSheetDue()) {  // feeding takes a moment
        // Reached at the second poll after SCAN at the earliest. The poll that feeds still tells 0
        // bytes; the next one tells the size.
        const Area& area = areas_.at(0);
        const bool mayCome = area.waits && Setting("WaitsForPaper", "1") != "0" && !HasPaper();
        // When the time is up, DrawIn is tried although there is no paper.
        const bool isLate = GetTickCount() - waitsSince_ > static_cast<DWORD>(timeOut_) * 1000;
        if (!mayCome || isLate) DrawIn();
    }
    command.Give(Reply(length)
                     .ThreeBytes(0, 9)
                     .ThreeBytes(6, 0x100000)
                     .ThreeBytes(9, static_cast<int>(std::min<std::size_t>(filled, 0xFFFFFF))),
                 length);
}

// ---- Reading

void WendrelScanner::Read(Command& command) {
    const std::size_t asked = command.ThreeBytes(6);
    const auto give = [&](const Reply& reply) {
        if (asked != reply.Bytes().size())
            Refuse(sense::InvalidCommandField,
                   "these data have " + std::to_string(reply.Bytes().size()) + " bytes");
        command.Give(reply, asked);
    };
    switch (command.Byte(2)) {
        case 0x00: return ReadImage(command);
        case 0x80: return GivePixelSize(command);
        case 0x81: {
            constexpr int exists = 0x20;
            const bool comesByHand = areas_.contains(0) && areas_.at(0).waits;
            // Sheets fed by hand are in reach only while the hopper is down, and Scan resets that.
            // A sheet of 10200 by 13200 gives 0x27.
            const bool isInReach = HasPaper() && (!comesByHand || isHopperDown_);
            return give(Reply(6).Byte(0, isInReach ? exists | SizeOf(NextSheet()) : 0));
        }
        case 0x92:
            if (!isLarge_) Refuse(sense::InvalidCommandField, "this scanner tells no codes");
            if (scanned_.empty()) Refuse(sense::WrongOrder, "no sheet was scanned");
            // Belongs to the sheet at the head of the queue, so it has to be asked before the last
            // image read removes that sheet.
            return give(Reply(2).Word(0, scanned_.front().code));
        case 0x93: return give(Support());
        default:
            Refuse(sense::InvalidCommandField, "there is no data type " + std::to_string(command.Byte(2)));
    }
}

void WendrelScanner::GivePixelSize(Command& command) {
    const auto found = areas_.find(command.Byte(5));
    if (found == areas_.end()) Refuse(sense::WrongOrder, "the size of a window that was never set");
    const Area& area = found->second;
    const Window& window = area.picture;
    if (command.ThreeBytes(6) != 16) Refuse(sense::InvalidCommandField, "the size has 16 bytes");
    // The size of the window as it is set now, not of a queued sheet: a window that ends with the
    // paper sends fewer lines for a short one.
    command.Give(Reply(16)
                     .Dword(0, static_cast<std::uint32_t>(window.width * window.xResolution / unitsPerInch))
                     .Dword(4, static_cast<std::uint32_t>(window.length * window.yResolution / unitsPerInch +
                                                          (IsDuplex() ? DummyLines(area) : 0))),
                 16);
}

// How many bytes belong together: a read asks for a whole number of these.
std::size_t WendrelScanner::LineUnit(const Area& area) const {
    const Window& window = area.picture;
    const auto width = static_cast<std::size_t>(window.width * window.xResolution / unitsPerInch);
    const std::size_t bits = window.kind == ImageKind::Colour ? (area.isFast ? 32 : 24)
                             : window.kind == ImageKind::Grey ? static_cast<std::size_t>(window.bits)
                                                              : 1;
    const bool isJoined = IsDuplex() && sides_ == Sides::LinesInTurn;
    // Rounded up to bytes before the sides are joined: 2550 dots in black and white are 319 bytes,
    // or 638 with both sides in turn.
    return (width * bits + 7) / 8 * (isJoined ? 2 : 1);
}

void WendrelScanner::ReadImage(Command& command) {
    const int page = command.Byte(4), number = command.Byte(5);
    const std::size_t asked = command.ThreeBytes(6);
    if (scanned_.empty()) Refuse(sense::WrongOrder, "no sheet was scanned");
    // Stays valid while DrawIn adds a sheet, since push_back on a deque moves no elements.
    ScannedSheet& sheet = scanned_.front();
    if (page != sheet.page)
        Refuse(sense::InvalidCommandField,
               "page " + std::to_string(page) + " in place of " + std::to_string(sheet.page));
    const auto found = sheet.streams.find(number);
    if (found == sheet.streams.end() || found->second.hasEnded)
        Refuse({5, 0x2C, 0x83}, "window " + std::to_string(number) + " has no data left");
    const Area& area = sheet.areas.at(number);
    if (area.compression == 0 && asked % LineUnit(area) != 0)
        Refuse(sense::InvalidCommandField,
               std::to_string(asked) + " bytes aren't whole lines of " + std::to_string(LineUnit(area)));

    // So no more than one sheet waits behind the one that is being read.
    if (areas_.at(0).drawsAhead && IsSheetDue() && scanned_.size() == 1 && sheetsLeft_ > 0 && HasPaper() &&
        !trouble_) {
        try {
            DrawIn();
        } catch (const Sense& sense) {
            // Kept, because it concerns the next sheet and not the one being read; BufferStatus
            // tells it when the queue is empty.
            trouble_ = sense;
        }
    }
    Stream& stream = found->second;
    // GiveImage shortens this span by what it hands out, and the difference is added to
    // stream.read below.
    std::span<const std::uint8_t> left = std::span(stream.data).subspan(stream.read);
    const std::size_t before = left.size();
    try {
        GiveImage(command, left, asked);
    } catch (const Sense&) {
        // Then the queue is empty, and sheet and stream are gone with it, so nothing below may
        // touch them.
        if (scanned_.empty()) throw;  // it was switched off and on
        stream.hasEnded = true;
    }
    stream.read += before - left.size();
    if (!stream.hasEnded) return;
    const Sense end = Sense::Short(asked - command.Given());
    const bool isDone =
        std::ranges::all_of(sheet.streams, [](const auto& entry) { return entry.second.hasEnded; });
    // Destroys sheet and stream. Until the streams of the other windows have ended too, the sheet
    // stays at the head and reads of the next page are refused.
    if (isDone) scanned_.pop_front();
    throw end;
}

}  // namespace sim
