// Sheets pass or lie on the glass, are photographed, and the driver reads what the sensor has seen.
#include <algorithm>
#include <cmath>
#include <utility>

#include "sim/profiles/corvane.h"

namespace sim {

namespace {

// Pixels of one, eight or 24 bits; the line has whole bytes of them.
void MirrorLine(std::span<std::uint8_t> line, int bits) {
    // Reversing the bytes also turns each pixel inside out, so its parts are put right below: r0
    // g0 b0 r1 g1 b1 becomes b1 g1 r1 b0 g0 r0, and the swap makes that r1 g1 b1 r0 g0 b0.
    std::ranges::reverse(line);
    if (bits == 24) {
        for (std::size_t i = 0; i + 2 < line.size(); i += 3) std::swap(line[i], line[i + 2]);
    } else if (bits == 1) {
        for (std::uint8_t& byte : line) {
            int turned = 0;
            // A byte holds eight pixels, so its bits trade places too: 0x06 becomes 0x60.
            for (int bit = 0; bit < 8; ++bit) turned |= (byte >> bit & 1) << (7 - bit);
            byte = static_cast<std::uint8_t>(turned);
        }
    }
}

}  // namespace

// Photographs what lies on the glass, or the next sheet of the feeder, as the window says.
void CorvaneScanner::Scan(Command& command) {
    if (command.sent.size() > 1 || command.sent.Byte(0) != 0)
        Refuse(sense::InvalidParameter, "there is only the window 0");
    // These refusals come before ScanSheet, which uses area_ unasked. A refused command takes no
    // sheet from the feeder and keeps the pages of the last scan.
    if (!area_) Refuse(sense::WrongOrder, "there is no window yet");
    if (LampState() != LampReady) Refuse(sense::WrongOrder, "the lamp isn't ready");
    ScanSheet();
}

// Drops whatever is unread and takes one sheet, from which both sides of a duplex scan are
// photographed. ReadImage calls it too, when the scanner feeds on by itself.
void CorvaneScanner::ScanSheet() {
    scanned_.clear();
    turn_ = 0;
    const Sheet& sheet = area_->fromFeeder ? Feed() : OnGlass();
    for (const SheetSide side : area_->sides) {
        scanned_.push_back({Photograph(sheet, side), {}});
        if (model_.endsWithSheet && area_->fromFeeder) {
            // The paper left below the window's top, in lines rounded up: 1201 units at 200 lines
            // per inch, with 1200 units to the inch, make 201 lines. The picture is only ever
            // shortened by this, and a window that starts below the sheet's end leaves no lines.
            const int way = (sheet.length - area_->picture.top) * area_->picture.yResolution;
            const int lines = (way + unitsPerInch - 1) / unitsPerInch;
            const std::size_t size = area_->lineBytes * static_cast<std::size_t>(std::max(lines, 0));
            if (size < scanned_.back().data.size()) scanned_.back().data.resize(size);
        }
        // Set after the cut, so that reading ends where the shortened data does.
        scanned_.back().left = scanned_.back().data;
    }
}

// What becomes of what a colour sees.
std::vector<std::uint8_t> CorvaneScanner::LevelsOf(std::size_t colour) const {
    std::vector<std::uint8_t> levels(256);
    // At least 1, for the division below. With shadow 20 and highlight 220, level 120 becomes 100
    // * 255 / 200 = 127.
    const int range = std::max(1, area_->highlight - area_->shadow);
    for (int level = 0; level < 256; ++level) {
        const int stretched = std::clamp((level - area_->shadow) * 255 / range, 0, 255);
        const std::vector<std::uint8_t>& tones = tones_[colour];
        // Such models take the tone table of a one-bit picture upside down, so its values are
        // turned before use. Without a table the stretched level stands as it is.
        const bool isDark = model_.hasDarkTones && BitsOf(area_->picture.kind) == 1 && !tones.empty();
        levels[static_cast<std::size_t>(level)] =
            isDark          ? static_cast<std::uint8_t>(255 - tones[static_cast<std::size_t>(stretched)])
            : tones.empty() ? static_cast<std::uint8_t>(stretched)
                            : tones[static_cast<std::size_t>(stretched)];
    }
    return levels;
}

// Moves the window from the feeder's coordinates to the sheet's. A sheet 9600 units wide in a
// feeder of 10200 shifts it by -300, so a window at 300 begins at the paper's edge.
Window CorvaneScanner::Frame(const Sheet& sheet, const Window& window) const {
    Window frame = window;
    if (area_->fromFeeder && model_.centresSheets) frame.left += (sheet.width - 4 * model_.feederWidth) / 2;
    return frame;
}

// Lines have the announced length, whatever the window's width is: they are cut, or filled up with white.
std::vector<std::uint8_t> CorvaneScanner::Photograph(const Sheet& sheet, SheetSide side) const {
    const bool isMirrored = area_->fromFeeder && model_.mirrorsFeeder;
    const int bits = BitsOf(area_->picture.kind);
    Window window = Frame(sheet, area_->picture);
    // A model that evens itself gets no gains, so the driver's factors have no effect on its
    // pictures.
    if (!model_.evensItself) window.gains = Gains();
    if (isMirrored) {
        // The line is mirrored after the picture is taken: of n columns, column x ends up at n - 1
        // - x. It must therefore be seen with the gain of that column.
        for (std::vector<float>& gains : window.gains) std::ranges::reverse(gains);
    }
    const bool hasOneLight = window.dropOut != DropOut::None;
    // One light counts from 1 and tables from 0; without one, green's table is used. Colour gets
    // its levels in ApartByColour instead, because the matrix has to come first.
    if (bits != 24) window.tones = LevelsOf(hasOneLight ? static_cast<std::size_t>(window.dropOut) - 1 : 1);

    const auto picture = TakePicture(sheet, side, window);
    const std::size_t lineBytes = area_->lineBytes;
    std::vector<std::uint8_t> data(lineBytes * static_cast<std::size_t>(area_->lines),
                                   bits == 1 ? 0x00 : 0xFF);
    // Rows that the picture lacks keep the fill, and surplus ones are dropped.
    for (int row = 0; row < std::min(picture->rows, area_->lines); ++row) {
        const std::span line(data.data() + lineBytes * static_cast<std::size_t>(row), lineBytes);
        std::ranges::copy_n(picture->Row(row).begin(),
                            static_cast<std::ptrdiff_t>(std::min(picture->rowBytes, lineBytes)),
                            line.begin());
        if (isMirrored) MirrorLine(line, bits);
    }
    if (bits == 24) {
        MixColours(data);
        data = ApartByColour(data);
    }
    // Either reason inverts, and both together cancel out. The fill is inverted with the picture,
    // which is why one-bit lines start as 0x00.
    if ((bits == 1 && model_.whiteIsOne) != area_->isNegative) {
        for (std::uint8_t& byte : data) byte = static_cast<std::uint8_t>(~byte);
    }
    return data;
}

// What the colour matrix makes of a pixel.
void CorvaneScanner::MixColours(std::vector<std::uint8_t>& pixels) const {
    if (matrix_.empty()) return;
    std::array<double, 9> matrix{};
    for (std::size_t i = 0; i < matrix.size(); ++i) {
        const int word = Fields(matrix_).Word(2 * i);
        // Bit 12 is the sign and the lower twelve bits count 1024ths: 0x0400 is 1.0 and 0x1200 is
        // -0.5.
        matrix[i] = (word & 0x1000 ? -1 : 1) * (word & 0xFFF) / 1024.0;
    }
    for (std::size_t at = 0; at + 2 < pixels.size(); at += 3) {
        // A copy, as the first result overwrites a value that the other two still need.
        const std::array<std::uint8_t, 3> seen{pixels[at], pixels[at + 1], pixels[at + 2]};
        for (std::size_t colour = 0; colour < 3; ++colour) {
            const double* row = matrix.data() + 3 * colour;
            const double level = row[0] * seen[0] + row[1] * seen[1] + row[2] * seen[2];
            pixels[at + colour] = static_cast<std::uint8_t>(std::clamp(level + 0.5, 0.0, 255.0));
        }
    }
}

// The sensor has a row for each colour. They see a line of the paper one after the other, and may come apart.
std::vector<std::uint8_t> CorvaneScanner::ApartByColour(const std::vector<std::uint8_t>& pixels) const {
    const std::size_t lineBytes = area_->lineBytes, count = lineBytes / 3;
    const auto behind = [&](int apart) {
        // The factor of type double keeps the division from truncating before lround.
        return std::lround(double{1} * apart * area_->picture.yResolution / model_.opticalResolution);
    };
    // Red leads, green follows by half the distance and blue by all of it. Eight lines apart at
    // 600 dpi, scanned at 300, put green 2 rows and blue 4 rows behind.
    const long colourBehind[] = {0, behind(model_.linesApart / 2), behind(model_.linesApart)};
    std::vector<std::uint8_t> data(pixels.size(), 0xFF);
    for (std::size_t colour = 0; colour < 3; ++colour) {
        const std::vector<std::uint8_t> levels = LevelsOf(colour);
        // The first rows of a later colour stay 0xFF, and its last lines of paper fall off the
        // end.
        for (long row = colourBehind[colour]; row < area_->lines; ++row) {
            const std::uint8_t* from =
                pixels.data() + lineBytes * static_cast<std::size_t>(row - colourBehind[colour]) + colour;
            // With planes, a line holds all its red samples, then green, then blue; otherwise the
            // three alternate.
            std::uint8_t* to = data.data() + lineBytes * static_cast<std::size_t>(row) +
                               colour * (model_.hasPlanes ? count : 1);
            const std::size_t step = model_.hasPlanes ? 1 : 3;
            for (std::size_t x = 0; x < count; ++x) to[x * step] = levels[from[3 * x]];
        }
    }
    return data;
}

void CorvaneScanner::Read(Command& command) {
    enum {
        Image = 0x00,
        EndOfPage = 0x40,
        Accessories = 0x64,
        Memory = 0x69,
        CalibrationFormat = 0x60,
        GreyLines = 0x61,
        ColourLines = 0x62,
        DarkLines = 0x66,
        RawFormat = 0x70,
        RawLines = 0x71,
        RawArea = 0x90,
        Matrix = 0x83,
        Lamp = 0xA0
    };
    constexpr int usualQualifier = 0x0A0D;
    const int type = command.Byte(2);
    // Asked first, so it can answer a type before the qualifier is checked or the common types are
    // tried.
    if (GiveOwn(command, type)) return;
    if (model_.isUsb && command.Word(4) != usualQualifier)
        Refuse(sense::InvalidCommandField, "the qualifier isn't 0A0D but " + std::to_string(command.Word(4)));
    switch (type) {
        case Image: return ReadImage(command);
        case EndOfPage: return command.Give(Reply(1).Byte(0, IsReadOut()), command.ThreeBytes(6));
        case Accessories: return command.Give(Reply(8).Byte(0, 1), command.ThreeBytes(6));  // a feeder
        case Memory: return command.Give(memory_, command.ThreeBytes(6));
        case CalibrationFormat: return GiveCalibrationFormat(command);
        case GreyLines: return GiveSensorLines(command, false);
        case ColourLines: return GiveSensorLines(command, true);
        case DarkLines:
            // area_ is tested here because it may be empty; GiveSensorLines then refuses.
            return GiveSensorLines(command, area_ && area_->picture.kind == ImageKind::Colour, false);
        case RawFormat: return GiveRawFormat(command);
        case RawLines: return GiveRawLines(command);
        case RawArea: return command.Give(Reply(8), command.ThreeBytes(6));  // from the first column on
        case Matrix:
            // Without a matrix the answer is 18 zero bytes, though MixColours leaves the pixels
            // alone in that case.
            return command.Give(matrix_.empty() ? std::vector<std::uint8_t>(18) : matrix_,
                                command.ThreeBytes(6));
        case Lamp: return command.Give(Reply(1).Byte(0, LampState()), command.ThreeBytes(6));
        default: Refuse(sense::InvalidCommandField, "there is no data type " + std::to_string(type));
    }
}

// Also true when nothing has been scanned, so callers that need a page check scanned_ first.
bool CorvaneScanner::IsReadOut() const {
    return std::ranges::all_of(scanned_, [](const Side& side) { return side.left.empty(); });
}

void CorvaneScanner::ReadImage(Command& command) {
    if (scanned_.empty()) Refuse(sense::WrongOrder, "nothing was scanned");
    // Outside the try block, so trouble with the next sheet is reported as itself and not as the
    // end of this one.
    if (model_.feedsOn && area_->fromFeeder && IsReadOut()) ScanSheet();
    const bool isAlone = scanned_.size() == 1;
    // Interlaced sides alternate with each read, starting at the front; otherwise the back follows
    // once the front is empty.
    const std::size_t side = isAlone         ? 0
                             : isInterlaced_ ? turn_++ % 2
                                             : static_cast<std::size_t>(scanned_[0].left.empty());
    try {
        GiveImage(command, scanned_[side].left, command.ThreeBytes(6));
    } catch (const Sense&) {
        constexpr Sense endOfSheet{3, 0x80, 4};
        if (!model_.endsWithSheet) throw;
        throw endOfSheet;
    }
    // Reached by the read that takes the last bytes of the last side.
    if (IsReadOut()) OnReadOut();
}

}  // namespace sim
