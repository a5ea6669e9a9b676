// The way of a sheet: fed, photographed, printed on, and handed out as the driver reads it.
#include <utility>

#include "platform/system/lasting.h"
#include "sim/album.h"
#include "sim/profiles/duplex_jpeg.h"
#include "sim/profiles/kestrel.h"

namespace sim {

namespace {

constexpr Sense wrongWindows{5, 0x2C, 0x02}, belowThePage{5, 0x00, 0x00}, noInk{4, 0x80, 0x10};

bool IsSeparator(const Sheet& sheet) {
    return sheet.name.starts_with("patch");
}

// Key for the album of finished streams. Pages are equal only if all fields agree, so whatever
// changes the bytes that Compress makes has to be a field here.
struct JpegPage {
    std::string sheet;
    std::vector<std::pair<SheetSide, Window>> sides;
    int quality;
    std::vector<std::uint8_t> tables;
    int announcedLines;

    bool operator==(const JpegPage&) const = default;
};

// One side, or both in one stream.
Picture Compress(const Sheet& sheet, const JpegPage& page) {
    // Indexed by the driver's quality, so 3 gives 45. ReadCompression admits 1 to 8 for JPEG; at 8
    // the driver's own tables come along in page.tables.
    constexpr std::array qualities = {50, 15, 30, 45, 70, 82, 90, 96, 50};
    const bool duplex = page.sides.size() == 2;
    Picture joined;
    for (const auto& [side, window] : page.sides) {
        const auto picture = TakePicture(sheet, side, window);
        std::vector<std::uint8_t> stream = EncodeJpeg(*picture, {.quality = qualities.at(page.quality),
                                                                 .tables = page.tables,
                                                                 .restartEachRow = duplex,
                                                                 .bare = true});
        // Each side overwrites width and rows, which works because ScanCompressed admits only
        // sides of equal size.
        joined.width = picture->width;
        joined.rows = picture->rows;
        joined.data = joined.data.empty() ? std::move(stream) : JoinSides(joined.data, stream);
    }
    SetFrameLines(joined.data, page.announcedLines);
    AddFillBytes(joined.data);
    return joined;
}

}  // namespace

// --- Feeder and imprinter ---

void KestrelScanner::Position(Command& command) {
    constexpr int unload = 0, load = 1;
    switch (command.Byte(1) & 7) {
        case unload: return Eject();
        case load: break;
        default: Refuse(sense::InvalidCommandField, "sheets can only be loaded and unloaded");
    }
    if (onGlass_) Refuse(sense::WrongOrder, "a sheet is to be fed while the flatbed is chosen");
    if (imprint_.on && ink_ <= 0) throw noInk;
    // A load by command replaces the one that a separator would bring, so behindSeparator_ goes
    // too, or SheetInPlace might feed another sheet later.
    doubleFed_ = behindSeparator_ = false;
    Feed();
}

// With detection on, the driver may still want the sheet and ask for the sensors afterwards.
bool KestrelScanner::StopsFor(Trouble trouble) {
    // Other troubles stop the feeder at once. For a double feed, 0x80 turns detection on, 0x18 has
    // to name at least one kind of it, and 0x40 lets the sheet go on. So 0x90 stops, while 0xD0
    // only sets doubleFed_.
    if (trouble != Trouble::DoubleFeed) return true;
    const int detection = Mode(0x38, 0);
    doubleFed_ = detection & 0x80 && detection & 0x18;
    return doubleFed_ && !(detection & 0x40);
}

// Behind a job separator the next sheet follows by itself.
const Sheet& KestrelScanner::SheetInPlace() {
    if (onGlass_) return OnGlass();
    // The flag is cleared before feeding, so a separator brings one sheet at most, even if Feed
    // fails.
    if (!Loaded() && std::exchange(behindSeparator_, false)) Feed();
    if (!Loaded()) Refuse(sense::WrongOrder, "no sheet was loaded");
    return *Loaded();
}

// Bookkeeping for a sheet whose pictures are taken. Loaded() is needed until Eject, so the
// separator is noted first; on the glass only the count changes.
void KestrelScanner::SheetLeaves() {
    constexpr int countedBy = 10;
    int& count = onGlass_ ? pagesOnGlass_ : pagesFed_;
    if (++count % countedBy == 0) Keep(onGlass_ ? "PagesOnGlass" : "PagesFed", std::to_string(count));
    if (onGlass_) return;

    if (imprint_.on) {
        std::string counter = std::to_string(imprintCount_);
        // Eight zeros in front give substr enough characters: 42 becomes "0000000042" and prints
        // as "00042" with five digits. A longer count loses its leading digits, so 123456 prints
        // as "23456".
        counter.insert(0, 8, '0');
        printed_.push_back((imprint_.inFront ? "^" : "") + imprint_.before +
                           counter.substr(counter.size() - imprint_.digits) + imprint_.after);
        // Wraps within 24 bits both ways: step 1 after 16777215 gives 0, and step -1 after 0 gives
        // 16777215.
        imprintCount_ = (imprintCount_ + imprint_.step) & 0xFFFFFF;
    }
    behindSeparator_ = IsSeparator(*Loaded());
    Eject();
}

// --- Scanning ---

void KestrelScanner::Scan(Command& command) {
    const std::span<const std::uint8_t> wanted = command.sent.Bytes();
    command.ExpectData(command.Byte(4), wanted.size());
    const bool duplex = wanted.size() == 2 && wanted[0] == 0 && wanted[1] == 0x80;
    if (!duplex && !(wanted.size() == 1 && (wanted[0] & 0x7F) == 0))
        Refuse(wrongWindows, "SCAN wants the window 0, 128 or both in this order");
    if (onGlass_ && (duplex || wanted[0] != 0)) Refuse(wrongWindows, "the flatbed has a front only");
    CheckLamp();

    std::vector<SheetSide> sides;
    // Done before SheetInPlace, which may feed a sheet: a command refused here leaves the paper
    // alone.
    for (const std::uint8_t number : wanted) {
        sides.push_back(number == 0 ? SheetSide::Front : SheetSide::Back);
        if (!AreaOf(sides.back()))
            Refuse(wrongWindows, "window " + std::to_string(number) + " was never set");
    }
    const Sheet& sheet = SheetInPlace();
    sides_ = {};
    for (const SheetSide side : sides) {
        const Area& area = *AreaOf(side);
        if (area.picture.top >= sheet.length) throw belowThePage;
        // Creates the side, which Deliver expects to exist. A window one inch long at 300 dpi
        // announces 300 lines; the division rounds down.
        SideOf(side).emplace().announcedLines = area.picture.length * area.picture.yResolution / unitsPerInch;
    }
    if (AreaOf(sides[0])->compression) {
        ScanCompressed(sheet, sides);
    } else {
        for (const SheetSide side : sides) Deliver(side, TakePicture(sheet, side, Photograph(sheet, side)));
    }
    // Comes last, since it ejects the sheet that the pictures are taken from.
    SheetLeaves();
}

void KestrelScanner::Deliver(SheetSide side, std::shared_ptr<const Picture> picture) {
    Side& scanned = *SideOf(side);
    scanned.width = picture->width;
    scanned.lines = picture->rows;
    scanned.left = picture->data;
    // Moved last, because picture is null afterwards and its fields couldn't be read any more.
    scanned.picture = std::move(picture);
}

// Both sides travel in one stream, as the first one's data.
void KestrelScanner::ScanCompressed(const Sheet& sheet, const std::vector<SheetSide>& sides) {
    // Being static, one album serves all scanners in the process, so the key has to tell pages
    // apart without naming the device.
    static Lasting<Album<JpegPage>> album(std::size_t{64} << 20);
    const Area& area = *AreaOf(sides[0]);
    JpegPage page{.sheet = sheet.name,
                  .sides = {},
                  .quality = area.quality,
                  .tables = area.quality == 8 ? quantisers_ : std::vector<std::uint8_t>(),
                  .announcedLines = SideOf(sides[0])->announcedLines};
    // The windows are compared after Photograph has worked on them, so a length cut to the sheet
    // counts. Position, tones and drop-out may differ between the sides.
    for (const SheetSide side : sides) page.sides.emplace_back(side, Photograph(sheet, side));
    const Window &first = page.sides.front().second, &last = page.sides.back().second;
    if (AreaOf(sides.back())->compression != area.compression || first.kind != last.kind ||
        first.width != last.width || first.length != last.length || first.xResolution != last.xResolution ||
        first.yResolution != last.yResolution)
        Refuse(wrongWindows, "in JPEG both sides have the same size and kind");

    const auto stream = album->Find(page, [&] { return Compress(sheet, page); });
    for (const SheetSide side : sides) Deliver(side, stream);
    // The back keeps its width and lines for the page size, but has nothing to read: the front's
    // stream holds both.
    if (sides.size() == 2) SideOf(sides[1])->left = {};
}

// What the driver has set for this side, as the simulator's camera wants it.
Window KestrelScanner::Photograph(const Sheet& sheet, SheetSide side) const {
    const Area& area = *AreaOf(side);
    const bool front = side == SheetSide::Front;
    Window window = area.picture;

    // Uncompressed pictures have 0 for white unless the driver asks for the reverse, and colour begins with
    // blue.
    const bool bits = window.kind == ImageKind::Lineart || window.kind == ImageKind::Halftone;
    if (!area.compression) {
        if (!bits) window.inverted = !window.inverted;
        window.blueFirst = true;
    }
    if (area.toneTable) window.tones = tones_[area.toneTable - 128];
    // The low nibble is for the front, the high one for the back; 8 turns drop-out on and the rest
    // is an index into the model's letters. With "-RGBM", 0xA9 drops red in front and green
    // behind. CheckModePage has refused numbers past the end.
    const int dropOut = Mode(0x39, 0) >> (front ? 0 : 4);
    if (dropOut & 8) {
        // Bytes 2 to 4 hold the front's mixture, 5 to 7 the back's.
        const std::size_t levels = front ? 2 : 5;
        switch (is_.dropOutColours.at(dropOut & 7)) {
            case 'R': window.dropOut = DropOut::Red; break;
            case 'G': window.dropOut = DropOut::Green; break;
            case 'B': window.dropOut = DropOut::Blue; break;
            default: window.mixture = {Mode(0x39, levels), Mode(0x39, levels + 1), Mode(0x39, levels + 2)};
        }
    }
    // Page 0x37 has one bit each for the flatbed, the front and the back. With isBackedBlack the
    // backing is dark whatever the page says.
    const int darkBacking = onGlass_ ? 0x08 : front ? 0x10 : 0x20;
    if (is_.isBackedBlack || Mode(0x37, 0) & darkBacking) window.backing = 0;
    // The flatbed's window is neither centred nor cut to a length. For a fed sheet 9000 wide on
    // paper announced as 10000, the window moves by -500.
    if (onGlass_) return window;

    // Sheets go through in the middle, and the window counts from where the announced paper begins.
    window.left += (sheet.width - area.paperWidth) / 2;
    // With a margin of 236, a window starting at 0 starts at -236 instead. On a sheet 14000 long,
    // detection then cuts the length to at most 14000 + 236 + 236 = 14472.
    const int margin = Mode(0x3C, 3) >> 6 == 3 ? is_.topMargin : 0;
    window.top -= margin;
    if (DetectsLength()) window.length = std::min(window.length, sheet.length + margin - window.top);
    return window;
}

// --- Reading ---

void KestrelScanner::Read(Command& command) {
    constexpr Sense notYet{3, 0x80, 0x13};
    constexpr int image = 0x00, pageSize = 0x80, separator = 0x81;
    const int qualifier = command.Word(4);
    if (qualifier != 0 && qualifier != 0x80)
        Refuse(sense::InvalidCommandField, "the data type qualifier is " + std::to_string(qualifier));
    switch (command.Byte(2)) {
        case image: {
            Side& side = ScannedSide(qualifier);
            // Counts only while both sides are there. With hesitation_ at 2, two reads fail with
            // notYet and the third gives data, after which the count starts anew.
            if (sides_[0] && sides_[1] && askedInVain_++ < hesitation_) throw notYet;
            askedInVain_ = 0;
            return GiveImage(command, side.left, command.ThreeBytes(6));
        }
        case pageSize: return GivePageSize(command, ScannedSide(qualifier));
        case separator: return GiveSeparator(command);
        default:
            Refuse(sense::InvalidCommandField, "there is no data type " + std::to_string(command.Byte(2)));
    }
}

// A JPEG stream of the back alone may also be asked for as the front.
KestrelScanner::Side& KestrelScanner::ScannedSide(int qualifier) {
    std::optional<Side>& front = SideOf(SheetSide::Front);
    std::optional<Side>& back = SideOf(SheetSide::Back);
    if (!front && !back) Refuse(sense::WrongOrder, "nothing was scanned");
    const bool wantsBack = qualifier != 0 || (!front && AreaOf(SheetSide::Back)->compression);
    std::optional<Side>& side = wantsBack ? back : front;
    if (!side) Refuse(sense::WrongOrder, wantsBack ? "the back wasn't scanned" : "the front wasn't scanned");
    return *side;
}

// The length is known when the sheet has gone through, that is at the end of its data.
void KestrelScanner::GivePageSize(Command& command, const Side& side) {
    constexpr std::size_t length = 24, withoutGaps = 16;
    const std::size_t asked = command.ThreeBytes(6);
    if (asked != length && asked != withoutGaps)
        Refuse(sense::InvalidCommandField, "the page size has 24 bytes");
    // Until then, and whenever detection is off, the dwords at 8 and 12 are 0.
    const bool known = DetectsLength() && side.left.empty();
    command.Give(Reply(length)
                     .Dword(0, side.width)
                     .Dword(4, side.announcedLines)
                     .Dword(8, known ? side.width : 0)
                     .Dword(12, known ? side.lines : 0),
                 asked);
}

// Tells about the sheet to be scanned next, so it has to be asked before SCAN, which ejects that
// sheet. Right behind a separator, SheetInPlace feeds the following sheet and the answer is about
// that one.
void KestrelScanner::GiveSeparator(Command& command) {
    constexpr std::size_t length = 8;
    if (command.ThreeBytes(6) != length) Refuse(sense::InvalidCommandField, "the separator data has 8 bytes");
    if (onGlass_) Refuse(sense::WrongOrder, "there are no separators on the flatbed");
    command.Give(Reply(length).Byte(2, IsSeparator(SheetInPlace()) ? 128 : 0), length);
}

}  // namespace sim
