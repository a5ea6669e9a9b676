// What the driver sets: the lamp, the window, tone tables, and the factors that even out the sensor.
#include <cmath>

#include "sim/profiles/corvane.h"

namespace sim {

namespace {

using namespace std::chrono;

// The matrix has the same type for reading and sending, but the memory is sent as 0x85 and read as
// 0x69.
enum { ToneTable = 0x81, Shading = 0x82, Matrix = 0x83, Memory = 0x85, SensorGains = 0x91 };
constexpr int lamp = 0xA0;                            // read or sent
constexpr int greyShading = 0x11, allShading = 0x12;  // qualifiers; 0, 1 and 2 are red, green and blue

// Lines that lean over, so many dots apart.
DitherPattern LinesOf(int dots) {
    // Every limit is the middle of one of the equal steps from 0 to 255. Two dots give 1 * 255 / 4
    // = 63 and 3 * 255 / 4 = 191, in the rows 63 191 and 191 63, so equal limits lie on slanting
    // lines.
    DitherPattern pattern{.width = dots, .height = dots};
    for (int y = 0; y < dots; ++y)
        for (int x = 0; x < dots; ++x)
            pattern.limits.push_back(static_cast<std::uint8_t>(((x + y) % dots * 2 + 1) * 255 / (2 * dots)));
    return pattern;
}

// A multiple of three, so that IsDusty darkens each sample in exactly three of the nine lines. The
// brightest value of a column is thus free of dust, while an average isn't.
constexpr int whiteLines = 9;  // of each colour
// The lines are read from a strip that has gathered dust: each column is dark in some of them.
bool IsDusty(int column, int line) {
    return (column + line) % 3 == 0;
}

}  // namespace

// ---- Lamp

void CorvaneScanner::WarmUp(milliseconds duration) {
    // Takes the lock itself, unlike the handlers of commands here. Switching off afterwards makes
    // the new duration count: a lamp that lights itself starts to warm up again at once, another
    // waits for the driver.
    const auto lock = Lock();
    warmUp_ = duration;
    SwitchLamp(false);
}

// No timer runs: lampReady_ is empty while the lamp is off and otherwise holds the moment from
// which it is warm, which is compared with the clock on each call.
int CorvaneScanner::LampState() const {
    if (!lampReady_) return LampOff;
    return steady_clock::now() < *lampReady_ ? LampCold : LampReady;
}

void CorvaneScanner::SwitchLamp(bool on) {
    if (!on) lampReady_.reset();
    // A lamp that is on keeps its moment, so switching it on again doesn't prolong the warming.
    // Switching off a lamp that lights itself only starts it anew.
    if ((on || model_.lightsItself) && !lampReady_) lampReady_ = steady_clock::now() + warmUp_;
}

// ---- Window

void CorvaneScanner::SetWindow(Command& command) {
    constexpr int header = 8;
    const int length = command.sent.Word(6);
    model_.isUsb ? OneOf("the descriptor's length", length, {51, 62})
                 : OneOf("the descriptor's length", length, {51, 58, 62, 63});
    // The length announced in the command must cover header and descriptor exactly: 8 + 62 = 70
    // bytes.
    command.ExpectData(command.ThreeBytes(6), static_cast<std::size_t>(header + length));
    // Assigned once all checks in ReadWindow have passed, so a refused window leaves the former
    // one in force.
    area_ = ReadWindow(command.sent);
    // Unread lines and the dark values have the old window's columns. The factors stay, and
    // IsShaded finds out whether they still fit.
    whiteLeft_ = {};  // of another window
    knowsDark_ = false;
}

// Offsets count from the start of the data, with the header of eight bytes included.
CorvaneScanner::Area CorvaneScanner::ReadWindow(const Fields& data) {
    constexpr int fromFeeder = 0x80, reverse = 0x80;
    enum FeederMode { Front, Back, Duplex };

    Area area;
    area.fromFeeder = data.Byte(50) & fromFeeder;
    // Two bits, which matter for the feeder only; the value 3 is taken as duplex, like 2.
    const int mode = data.Byte(65) >> 3 & 3;
    if (!area.fromFeeder || mode == Front)
        area.sides = {SheetSide::Front};
    else if (mode == Back)
        area.sides = {SheetSide::Back};
    else
        area.sides = {SheetSide::Front, SheetSide::Back};

    Window& window = area.picture;
    window.xResolution = data.Word(10);
    window.yResolution = data.Word(12);
    window.left = static_cast<int>(data.Dword(14));
    window.top = static_cast<int>(data.Dword(18));
    // Only width and length come in the model's units; the edges are taken as sent.
    window.width = static_cast<int>(data.Dword(22)) * model_.sizeUnits;
    window.length = static_cast<int>(data.Dword(26)) * model_.sizeUnits;
    ReadKind(data, window);
    area.isNegative = data.Byte(37) & reverse;
    area.lineBytes = static_cast<std::size_t>(data.Word(53));
    // The driver announces the lines of both sides together: 600 in duplex are 300 for each.
    area.lines = data.Word(55) / static_cast<int>(area.sides.size());
    area.longestSheet = data.Word(42);
    area.highlight = data.Byte(51);
    area.shadow = data.Byte(52);
    for (std::size_t colour = 0; colour < 3; ++colour) {
        // Zero stands for an exposure left alone, that is 100 percent.
        const int percent = data.Word(59 + 2 * colour);
        area.exposures[colour] = percent ? percent : 100;
    }
    CheckArea(area);
    return area;
}

void CorvaneScanner::CheckArea(const Area& area) {
    const Window& window = area.picture;
    // The resolutions are checked first because the horizontal one is a divisor below.
    InRange("the horizontal resolution", window.xResolution, 50, model_.opticalResolution);
    InRange("the vertical resolution", window.yResolution, 50, model_.opticalResolution);
    // Later colours see a line of paper later, so the window may reach beyond the end by that
    // distance: 8 lines at 600 dpi are 16 units, and with the 12 added 28.
    const int behind =
        model_.linesApart * unitsPerInch / model_.opticalResolution + 12;  // lines for later colours
    // The model's sizes count four units each: a width of 2550 makes 10200 units, or 8.5 inches at
    // 1200 units to the inch.
    const int width = 4 * (area.fromFeeder ? model_.feederWidth : model_.glassWidth);
    const int length = 4 * (area.fromFeeder ? model_.feederLength : model_.glassLength);
    // The width may overshoot by one boundary, since a line has to fill it up. Eight dots at 200
    // dpi are 48 units.
    const int step =
        PixelBoundary(window.kind) * unitsPerInch / window.xResolution;  // lines may end behind it
    InRange("the left edge", window.left, 0, width - 1);
    InRange("the upper edge", window.top, 0, length - 1);
    InRange("the width", window.width, 1, width - window.left + step);
    InRange("the length", window.length, 1, length - window.top + (model_.linesApart ? behind : 0));
    Require(area.sides.size() == 1 || hasDuplex_, "it scans one side only");
    Require(area.fromFeeder || hasGlass_, "it has no glass");
    Require(area.lines > 0 && area.lineBytes > 0, "the picture has no size");
    // Taken from the announced bytes, not from the window's width. A lineart line of 51 bytes has
    // 408 dots, which a boundary of 32 would refuse.
    const std::size_t dots = area.lineBytes * 8 / static_cast<std::size_t>(BitsOf(window.kind));
    Require(dots % static_cast<std::size_t>(PixelBoundary(window.kind)) == 0,
            "lines of " + std::to_string(dots) + " dots aren't a multiple of the boundary");
}

void CorvaneScanner::ReadKind(const Fields& data, Window& window) {
    constexpr ImageKind kinds[] = {ImageKind::Lineart, ImageKind::Halftone, ImageKind::Grey};
    constexpr int colour = 5;
    const int composition = data.Byte(33);
    // Has to precede the lookup, as kinds has entries for 0, 1 and 2 only.
    OneOf("the composition", composition, {0, 1, 2, colour});
    window.kind = composition == colour ? ImageKind::Colour : kinds[composition];
    if (composition == colour)
        OneOf("the count of bits", data.Byte(34), {8, 24});  // of a sample or of a pixel
    else
        OneOf("the count of bits", data.Byte(34), {BitsOf(window.kind)});

    // 128 is the middle: 255 gives 99, 1 gives -99, and 128 gives 0 just as a byte of 0 does.
    const auto percent = [](int byte) { return byte == 0 ? 0 : (byte - 128) * 100 / 128; };  // 0: as it is
    window.brightness = percent(data.Byte(30));
    window.contrast = percent(data.Byte(32));
    if (window.kind == ImageKind::Lineart && !model_.hasFixedThreshold) window.threshold = data.Byte(31);

    const int pattern = data.Word(35);
    if (window.kind == ImageKind::Halftone && model_.patterns > 1) {
        InRange("the pattern", pattern, 0, model_.patterns);
        window.diffused = pattern == model_.patterns;
        if (pattern != 0 && !window.diffused) window.dither = LinesOf(pattern + 1);
    }

    // Shares its byte with the feeder's bit. Values other than 1 to 3 leave the drop-out colour
    // unset; 0x70, for one, gives 6.
    const int light = data.Byte(50) >> 3 & 7;  // one colour's, or all
    if (light >= 1 && light <= 3) window.dropOut = static_cast<DropOut>(light);
}

// ---- Tables

void CorvaneScanner::Send(Command& command) {
    const int type = command.Byte(2);
    // The announced length must match what arrived. The branches then check the size against what
    // their type needs.
    command.ExpectData(command.ThreeBytes(6), command.sent.size());
    switch (type) {
        case ToneTable: return TakeTones(command);
        case Shading: return TakeShading(command);
        case Matrix:
            command.ExpectData(command.sent.size(), 18);
            return matrix_.assign(command.sent.Bytes().begin(), command.sent.Bytes().end());
        case SensorGains: return TakeGains(command);
        case Memory:
            command.ExpectData(command.sent.size(), memory_.size());
            return memory_.assign(command.sent.Bytes().begin(), command.sent.Bytes().end());
        case lamp: command.ExpectData(command.sent.size(), 1); return SwitchLamp(command.sent.Byte(0) != 0);
        default:
            if (!TakeOwn(command, type) && !TakeForMakers(command, type))
                Refuse(sense::InvalidCommandField, "there is no data type " + std::to_string(type));
    }
}

// What doesn't show in pages, with its lengths. Several scanners have the same type for different things.
bool CorvaneScanner::TakeForMakers(Command& command, int type) const {
    // A type may stand here twice with different lengths, as 0x88 does with 8 and 10.
    constexpr std::pair<int, std::size_t> lengths[] = {
        {0x84, 1}, {0x87, 8}, {0x88, 8},  {0x88, 10}, {0x89, 6}, {0x8A, 128},
        {0x90, 2}, {0x92, 8}, {0x93, 16}, {0x94, 32}, {0x94, 1}, {0x95, 2},
        {0x96, 2}, {0x97, 1}, {0xA1, 1},  {0xA2, 2},  {0xB0, 3}};
    bool isKnown = false;
    for (const auto& [known, length] : lengths) {
        isKnown = isKnown || known == type;
        if (known == type && length == command.sent.size()) return true;
    }
    // Thrown after the whole list has been searched, since a later entry may still fit. An unknown
    // type returns false instead, and Send refuses it as such.
    if (isKnown) throw sense::ParameterListLength;
    return false;
}

void CorvaneScanner::TakeTones(Command& command) {
    const int colour = command.Word(4);
    InRange("the colour of the tone table", colour, 0, 2);
    if (model_.toneLevels) command.ExpectData(command.sent.size(), model_.toneLevels);
    const auto table = command.sent.Bytes();
    std::vector<std::uint8_t>& tones = tones_[static_cast<std::size_t>(colour)];
    tones.resize(256);
    // Reduces any table to 256 levels. Of 512 bytes, two for each level, level 10 takes byte 20,
    // or byte 21 where the high byte comes first: the low byte in both cases.
    for (std::size_t level = 0; level < tones.size(); ++level)
        tones[level] = table[level * table.size() / tones.size() + (model_.hasHighByteFirst ? 1 : 0)];
}

// A plane alone, or all three one after the other.
void CorvaneScanner::TakeShading(Command& command) {
    constexpr int firstOfDark = 3, lastOfDark = 5;
    const int plane = command.Word(4);
    if (!area_) Refuse(sense::WrongOrder, "there is no window yet");
    // The dark values come through the same type under their own planes. Outside colour they are
    // compared with green's, whichever plane was named.
    if (model_.seesInTheDark && plane >= firstOfDark && plane <= lastOfDark)
        return TakeDark(command, area_->picture.kind == ImageKind::Colour ? plane - firstOfDark : 1);
    OneOf("the plane of the shading table", plane, {0, 1, 2, greyShading, allShading});
    // The driver has to send the dark values after each new window before its factors are taken.
    Require(knowsDark_ || !model_.seesInTheDark, "nobody has sent what the sensor sees in the dark");
    const std::size_t columns = static_cast<std::size_t>(Columns()), planes = plane == allShading ? 3 : 1;
    command.ExpectData(command.sent.size(), columns * planes * 2);
    // Plane 2 is blue in a colour window but means grey in any other.
    const bool isGrey = plane == greyShading || (plane == 2 && area_->picture.kind != ImageKind::Colour);
    // Grey and colour factors aren't kept side by side: a change of sort clears all planes, so
    // none is left over from the other.
    if (isGrey != isGreyShading_) shading_ = {};
    isGreyShading_ = isGrey;
    // Remembered for IsShaded, because factors belong to places on the sensor and fit no other
    // edge or resolution.
    shadedFrom_ = area_->picture.left;
    shadedResolution_ = area_->picture.xResolution;
    // Grey factors lie in green's place, where IsShaded and Gains look for them.
    const std::size_t first = isGreyShading_ ? 1 : plane == allShading ? 0 : static_cast<std::size_t>(plane);
    for (std::size_t i = 0; i < planes; ++i) {
        std::vector<std::uint16_t>& factors = shading_[first + i];
        factors.clear();
        // Each column has two bytes. With 400 columns the second plane covers bytes 800 to 1599.
        for (std::size_t at = 2 * i * columns; at < 2 * (i + 1) * columns; at += 2)
            factors.push_back(static_cast<std::uint16_t>(
                model_.hasHighByteFirst ? command.sent.Word(at)
                                        : command.sent.Byte(at) | command.sent.Byte(at + 1) << 8));
    }
}

void CorvaneScanner::TakeGains(Command& command) {
    command.ExpectData(command.sent.size(), 8);
    for (std::size_t colour = 0; colour < 3; ++colour) {
        // Of the eight bytes the first three are used. 63 is also the top step that Brightness
        // reckons with.
        InRange("the gain", command.sent.Byte(colour), 0, 63);
        gainSteps_[colour] = command.sent.Byte(colour);
    }
}

// ---- What the sensor sees

// Of the chosen window.
int CorvaneScanner::Columns() const {
    // The columns of the whole announced line, also where the window is narrower. Needs a window:
    // 1200 bytes of 24 bits are 400 columns.
    return static_cast<int>(area_->lineBytes) * 8 / BitsOf(area_->picture.kind);
}

// For this window.
bool CorvaneScanner::IsShaded() const {
    const bool inColour = area_->picture.kind == ImageKind::Colour;
    const bool isThere =
        shadedFrom_ == area_->picture.left && shadedResolution_ == area_->picture.xResolution;
    // The flags differ when the sort of factors suits the window. Green's place is the one
    // measured because both sorts fill it.
    return isThere && isGreyShading_ != inColour && shading_[1].size() == static_cast<std::size_t>(Columns());
}

// Without a window there is nothing to even out yet.
void CorvaneScanner::GiveCalibrationFormat(Command& command) {
    InRange("the length", command.ThreeBytes(6), 1, static_cast<int>(model_.formatBytes));
    if (!area_)
        return command.Give(
            CalibrationFormat(RawColumns(), static_cast<int>(sampleBytes_), whiteLines, false),
            command.ThreeBytes(6));
    // Counts the lines of each colour separately, so 27 in colour, though GiveSensorLines sends
    // nine lines that hold all three.
    const int lines = area_->picture.kind == ImageKind::Colour ? 3 * whiteLines : whiteLines;
    command.Give(CalibrationFormat(Columns(), static_cast<int>(sampleBytes_), lines, !IsShaded()),
                 command.ThreeBytes(6));
}

Reply CorvaneScanner::CalibrationFormat(int columns, int sampleBytes, int lines, bool isNeeded) const {
    const int others = model_.isUsb ? 0 : model_.white;  // 0: the same as red
    Reply format(32);
    // Byte 4 tells the driver whether to send factors: 1 asks for them, 3 says that they aren't
    // needed.
    format.Word(0, columns).Byte(2, sampleBytes).Byte(3, lines).Byte(4, isNeeded ? 1 : 3);
    for (std::size_t colour = 0; colour < 3; ++colour) format.Byte(6 + colour, gainSteps_[colour]);
    return format.Word(9, model_.white).Word(11, others).Word(13, others);
}

// Whole pixels from left to right; those of two bytes with the low one first. They may be read in pieces.
void CorvaneScanner::GiveSensorLines(Command& command, bool inColour, bool isWhite) {
    if (!area_) Refuse(sense::WrongOrder, "there is no window yet");
    if (LampState() != LampReady) Refuse(sense::WrongOrder, "the lamp isn't ready");
    // New lines are made only when the last ones are read out. White, dark and raw lines share
    // this remainder, so one sort has to be read to its end, or a window set, before another
    // begins.
    if (whiteLeft_.empty()) {
        const int columns = Columns(), colours = inColour ? 3 : 1;
        white_.clear();
        for (int line = 0; line < whiteLines; ++line) {
            for (int i = 0; i < columns * colours; ++i) {
                const int column = i / colours, colour = inColour ? i % colours : 1;
                // The dust goes by sample, not by column. In colour, three neighbouring samples
                // fall on three different remainders, so exactly one of them is dark in each line.
                const double light =
                    isWhite ? model_.white * GainOf(column, colour) * (IsDusty(i, line) ? 0.7 : 1) : 0;
                const auto sample = static_cast<int>(std::lround(light)) + DarkOf(column, colour);
                if (sampleBytes_ == 2) white_.push_back(static_cast<std::uint8_t>(sample));
                // Scales to eight bits: with a white of 1023, a sample of 512 gives 32768 >> 8 =
                // 128 and 1023 gives 255. For samples of two bytes the low byte is already stored,
                // and this one is replaced by the high byte below.
                white_.push_back(static_cast<std::uint8_t>(sample * 0x10000LL / (model_.white + 1) >> 8));
                if (sampleBytes_ == 2) white_.back() = static_cast<std::uint8_t>(sample >> 8);
            }
        }
        for (std::size_t i = 0; model_.hasHighByteFirst && sampleBytes_ == 2 && i < white_.size(); i += 2)
            std::swap(white_[i], white_[i + 1]);
        // A view into white_, which must therefore stay unchanged until it is read out.
        whiteLeft_ = white_;
    }
    const std::size_t asked = command.ThreeBytes(6);
    if (asked > whiteLeft_.size())
        Refuse(sense::InvalidCommandField,
               "the white lines have " + std::to_string(whiteLeft_.size()) + " bytes more");
    command.Give(whiteLeft_, asked);
    whiteLeft_ = whiteLeft_.subspan(asked);
}

int CorvaneScanner::DarkOf(int column, int colour) const {
    // Between 128 and 227, and computable again at any time, so TakeDark can check the driver
    // without stored values. Column 70 in green gives 128 + 110 % 100 = 138.
    return model_.seesInTheDark ? 0x80 + (column + 40 * colour) % 100 : 0;
}

void CorvaneScanner::TakeDark(Command& command, int colour) {
    // With samples of one byte the driver can't know the low byte, so its value may be up to 255
    // too small, but not too large.
    const int columns = Columns(), rounding = sampleBytes_ == 2 ? 0 : 0xFF;
    command.ExpectData(command.sent.size(), static_cast<std::size_t>(columns) * 2);
    for (int column = 0; column < columns; ++column)
        InRange("what the sensor sees in the dark",
                DarkOf(column, colour) - command.sent.Word(static_cast<std::size_t>(column) * 2), 0,
                rounding);
    // Set when all columns have passed; TakeShading waits for it.
    knowsDark_ = true;
}

// The strip of white in the scanner, at its full resolution and in colour, whatever the window is.
void CorvaneScanner::GiveRawFormat(Command& command) {
    InRange("the length", command.ThreeBytes(6), 1, static_cast<int>(model_.formatBytes));
    command.Give(Reply(32).Word(0, RawColumns()).Byte(2, 1).Byte(3, 3 * whiteLines), command.ThreeBytes(6));
}

void CorvaneScanner::GiveRawLines(Command& command) {
    if (whiteLeft_.empty()) {
        white_.clear();
        for (int line = 0; line < whiteLines; ++line) {
            for (int i = 0; i < 3 * RawColumns(); ++i) {
                // Every sample comes with its colour in i % 3. The column is turned into units, as
                // sensor_ expects: column 10 at 600 dpi lies at 20.
                const double gain = sensor_.Gain(i / 3 * unitsPerInch / model_.opticalResolution, i % 3);
                white_.push_back(static_cast<std::uint8_t>(255 * gain * (IsDusty(i, line) ? 0.7 : 1)));
            }
        }
        whiteLeft_ = white_;
    }
    // Asking for more than is left gives the rest, where GiveSensorLines refuses.
    const std::size_t size = std::min<std::size_t>(command.ThreeBytes(6), whiteLeft_.size());
    command.Give(whiteLeft_, size);
    whiteLeft_ = whiteLeft_.subspan(size);
}

double CorvaneScanner::GainOf(int column, int colour) const {
    const Window& window = area_->picture;
    // The gain depends on the place on the sensor, not on the window: with a left edge of 600,
    // column 100 at 200 dpi lies at 1200.
    return sensor_.Gain(window.left + column * unitsPerInch / window.xResolution, colour);
}

// Of the light that each column of the sensor gets, what is left behind the factors. Black and white and grey are seen in
// green.
double CorvaneScanner::Brightness(int colour) const {
    constexpr int steps = 63;
    const auto at = static_cast<std::size_t>(colour);
    // At full exposure, step 0 gives 6 / 6 = 1 and step 63 gives 6 / 1 = 6, with a curve between
    // them.
    return area_->exposures[at] / 100.0 * 6 / (1 + (steps - gainSteps_[at]) * 5.0 / steps);
}

// Multiplies what a column gets by the factor the driver sent for it, so right factors make all
// columns alike. IsShaded isn't asked: factors sent for another window are applied by column
// number all the same.
ColumnGains CorvaneScanner::Gains() const {
    const bool inColour = area_->picture.kind == ImageKind::Colour;
    ColumnGains gains;
    for (int colour = 0; colour < 3; ++colour) {
        // Outside colour all three lists are filled with green's values.
        const int seen = inColour ? colour : 1;
        const auto& factors = shading_[isGreyShading_ ? 1 : static_cast<std::size_t>(seen)];
        for (int column = 0; column < Columns(); ++column) {
            const auto at = static_cast<std::size_t>(column);
            // Columns without a factor stay uneven. With an evenFactor of 16384, a factor of 32768
            // doubles the light.
            const double factor = at < factors.size() ? double{1} * factors[at] / model_.evenFactor : 1;
            gains[static_cast<std::size_t>(colour)].push_back(
                static_cast<float>(GainOf(column, seen) * factor * Brightness(seen)));
        }
    }
    return gains;
}

}  // namespace sim
