/*
 * Turns the raw lines of a scan into the page that was asked for. A scan with a byte or more a dot
 * becomes a Picture, which passes through the steps in a fixed order: size, cropping, levels,
 * sharpness, colours, mirroring, and last the packing into the format of the page type. A scan
 * that is packed in bits already takes a short way of its own. Cropping writes the new size back
 * into the settings, and the packing of bits reads its row length from there, so both must work on
 * the same ScanSettings.
 */
#include "twain/page_steps.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "imaging/bits.h"
#include "imaging/halftone.h"
#include "imaging/resampler.h"
#include "imaging/row_bands.h"
#include "imaging/sheet/sheet.h"

namespace twain {

namespace {

// Rows follow each other without padding, so RowBytes() is also the distance between them. Rows()
// only points into `pixels`: it is of no use once these have been replaced or resized.
struct Picture {
    Pixels pixels;
    int width, lines, samples;  // a byte each

    std::size_t RowBytes() const {
        return static_cast<std::size_t>(width) * static_cast<std::size_t>(samples);
    }
    std::uint8_t* Row(int y) { return pixels.data() + static_cast<std::size_t>(y) * RowBytes(); }
    const std::uint8_t* Row(int y) const { return pixels.data() + static_cast<std::size_t>(y) * RowBytes(); }
    PixelRows Rows() const { return {pixels.data(), RowBytes(), width, lines, 8 * samples}; }
};

// Goes through a second buffer, as the old rows are read while the new ones are written. A picture
// that has the size already keeps its dots untouched.
void Scale(Picture& picture, int width, int lines) {
    if (picture.width == width && picture.lines == lines) return;
    Picture scaled{{}, width, lines, picture.samples};
    scaled.pixels.resize(scaled.RowBytes() * static_cast<std::size_t>(lines));
    Resample(picture.Rows(), {scaled.pixels.data(), scaled.RowBytes(), width, lines});
    picture = std::move(scaled);
}

// Each dot becomes change(dot, mean of the dots around it).
template <typename Change>
void Compare(Picture& picture, Change change) {
    // The neighbours must be those from before the change. Without the copy, the row above would
    // already be changed when the next one looks at it.
    const Picture before = picture;
    const int samples = picture.samples, last = picture.width * samples;
    ForRowBands(picture.lines, picture.RowBytes(), [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            // The first and the last line have no neighbour on one side: they count themselves
            // instead.
            const std::uint8_t* const above = before.Row(std::max(y - 1, 0));
            const std::uint8_t* const row = before.Row(y);
            const std::uint8_t* const below = before.Row(std::min(y + 1, picture.lines - 1));
            std::uint8_t* const result = picture.Row(y);
            // A step of `samples` compares red with red. The first and last dot of a row lack a
            // neighbour and keep their value.
            for (int x = samples; x < last - samples; ++x) {
                const int mean = (above[x] + below[x] + row[x - samples] + row[x + samples]) / 4;
                result[x] = static_cast<std::uint8_t>(std::clamp(change(int{row[x]}, mean), 0, 255));
            }
        }
    });
}

// Halfway to the mean: a dot of 200 among dots of 100 becomes 150.
void Soften(Picture& picture) {
    Compare(picture, [](int dot, int mean) { return (dot + mean) / 2; });
}

// Moves a dot away from its surroundings by half of `strength` times the difference: 120 among
// dots of 100 becomes 140 with strength 2. Compare clamps what leaves 0 to 255.
void Sharpen(Picture& picture, int strength) {
    Compare(picture, [strength](int dot, int mean) { return dot + (dot - mean) * strength / 2; });
}

// The darkest dots become black and the lightest white; a few stray ones don't count.
void SpreadLevels(Picture& picture) {
    // Red, green and blue are counted together and share one table, so a level changes alike in
    // each of them.
    std::array<std::size_t, 256> counts{};
    for (const std::uint8_t level : picture.pixels) ++counts[level];
    // Half a percent at either end may be lost: 5000 of 1000000 bytes.
    const std::size_t few = picture.pixels.size() / 200;
    // The number of steps from `begin` until more than `few` have been passed. For no pixels it is
    // 256, which the test of `least` below then turns away.
    const auto first = [&](auto begin, auto end) {
        std::size_t sum = 0;
        return std::find_if(begin, end, [&](std::size_t count) { return (sum += count) > few; }) - begin;
    };
    const auto dark = static_cast<int>(first(counts.begin(), counts.end()));
    // Counted from the white end, hence taken from 255.
    const auto light = 255 - static_cast<int>(first(counts.rbegin(), counts.rend()));
    constexpr int least = 32;  // an empty page has nothing to spread
    if (light - dark < least) return;
    // With dark 20 and light 220, level 120 becomes 100 * 255 / 200 = 127.
    std::array<std::uint8_t, 256> table;
    for (int i = 0; i < 256; ++i)
        table[static_cast<std::size_t>(i)] =
            static_cast<std::uint8_t>(std::clamp((i - dark) * 255 / (light - dark), 0, 255));
    for (std::uint8_t& level : picture.pixels) level = table[level];
}

// Factors are whole numbers in 1024ths, so that no dot needs floating point.
constexpr int whole = 1024;
// Row i of `factors` says how much red, green and blue give to colour i. `lighter` is in 1024ths
// too and holds the half that rounds.
struct ColourChange {
    int factors[3][3];
    int lighter;

    // May lie outside 0 to 255: callers clamp it, after mixing if they mix.
    int LevelOf(int i, int red, int green, int blue) const {
        return (factors[i][0] * red + factors[i][1] * green + factors[i][2] * blue + lighter) / whole;
    }
};

// Looks only at what ChangeOf uses. Brightness, contrast and gamma may differ and still nothing is
// to be done here.
bool KeepsColours(const Tones& tones) {
    const Tones usual;
    return tones.hue == usual.hue && tones.saturation == usual.saturation &&
           tones.lightness == usual.lightness;
}

// They are matched first. Hue turns them around the greys, saturation moves them away from these.
ColourChange ChangeOf(const Tones& tones, const ColourMix& matching) {
    // A hue of 180 makes the angle 0, with which `turn` leaves the colours all but as they are.
    constexpr int usualHue = 180, usual = 100;
    const double angle = (tones.hue - usualHue) * 3.14159265358979 / 180;
    const double c = std::cos(angle), s = std::sin(angle), colour = tones.saturation / 100.0;
    const double turn[3][3] = {
        {.299 + .701 * c + .168 * s, .587 - .587 * c + .330 * s, .114 - .114 * c - .497 * s},
        {.299 - .299 * c - .328 * s, .587 + .413 * c + .035 * s, .114 - .114 * c + .292 * s},
        {.299 - .300 * c + 1.25 * s, .587 - .588 * c - 1.05 * s, .114 + .886 * c - .203 * s},
    };
    // The weights add up to 1, so a grey keeps its level.
    constexpr double grey[3] = {.299, .587, .114};
    ColourChange change;
    for (std::size_t i = 0; i < 3; ++i) {
        for (std::size_t j = 0; j < 3; ++j) {
            // Saturation 0 leaves the grey weights in each row, so the three results are equal;
            // 100 leaves the turned colours, 200 doubles their distance from grey. `matching` is
            // in hundredths and stands on the right, which is why it acts first.
            double factor = 0;
            for (std::size_t k = 0; k < 3; ++k)
                factor += (grey[k] + (turn[i][k] - grey[k]) * colour) * matching[k][j] / 100.0;
            change.factors[i][j] = static_cast<int>(std::lround(factor * whole));
        }
    }
    // Lightness 110 adds 10 * 255 / 100 = 25 levels. The half is for rounding, as LevelOf cuts off
    // the rest.
    change.lighter = (tones.lightness - usual) * 255 / 100 * whole + whole / 2;
    return change;
}

void ChangeColours(Picture& picture, const Tones& tones, const ColourMix& matching) {
    if (picture.samples != 3 || (KeepsColours(tones) && matching == sameColours)) return;
    const ColourChange change = ChangeOf(tones, matching);
    ForRowBands(picture.lines, picture.RowBytes(), [&](int first, int end) {
        for (std::uint8_t* dot = picture.Row(first); dot != picture.Row(end); dot += 3) {
            // Each result needs the three old values, so they are read before the first is
            // overwritten.
            const int red = dot[0], green = dot[1], blue = dot[2];
            for (int i = 0; i < 3; ++i)
                dot[i] = static_cast<std::uint8_t>(std::clamp(change.LevelOf(i, red, green, blue), 0, 255));
        }
    });
}

// Reds, greens and blues apart: the purer a colour, the more of its change it gets. Greys stay.
void ChangeEachColour(Picture& picture, std::span<const Tones, 3> tones) {
    if (picture.samples != 3 || std::ranges::all_of(tones, KeepsColours)) return;
    const ColourChange changes[] = {ChangeOf(tones[0], sameColours), ChangeOf(tones[1], sameColours),
                                    ChangeOf(tones[2], sameColours)};
    ForRowBands(picture.lines, picture.RowBytes(), [&](int first, int end) {
        for (std::uint8_t* dot = picture.Row(first); dot != picture.Row(end); dot += 3) {
            const int colours[] = {dot[0], dot[1], dot[2]};
            const auto strongest = std::ranges::max_element(colours) - colours;
            const int most = colours[strongest];
            const int next = std::max(colours[(strongest + 1) % 3], colours[(strongest + 2) % 3]);
            // Two equal strongest colours leave a dot as it is, greys and a plain yellow alike.
            // Past this line `most` is above 0 and can divide.
            if (most == next) continue;
            for (int i = 0; i < 3; ++i) {
                const int level = changes[strongest].LevelOf(i, colours[0], colours[1], colours[2]);
                // For 200, 100, 50 red is the strongest, and the dot gets (200 - 100) / 200, half
                // of the change for reds.
                const int mixed = colours[i] + (level - colours[i]) * (most - next) / most;
                dot[i] = static_cast<std::uint8_t>(std::clamp(mixed, 0, 255));
            }
        }
    });
}

void Mirror(Picture& picture) {
    for (int y = 0; y < picture.lines; ++y) MirrorPixels(picture.Row(y), picture.width, 8 * picture.samples);
}

// Paper lies in the upper left, so the last dots show the ground.
std::optional<TurnedArea> FindArea(const PixelRows& rows, int dotsPerInch) {
    constexpr int light = 128, noise = 16;
    const std::uint8_t* const end = rows.Row(rows.lines - 1) + rows.width * rows.bits / 8;
    // Up to 32 bytes at the end of the last row, about ten dots in colour.
    const int count = std::min(rows.width, 32), ground = std::accumulate(end - count, end, 0) / count;
    if (ground < light) return ScannedSheet(rows, dotsPerInch).Paper();
    // On a light ground the paper stands out less, so the search is told what the backing looks
    // like, one value for each dot of a row.
    const Pixels backing(static_cast<std::size_t>(rows.width), static_cast<std::uint8_t>(ground));
    return ScannedSheet(rows, dotsPerInch, {.backing = backing, .whiteNoise = noise}).Paper();
}

void Crop(Picture& picture, ScanSettings& page) {
    const PixelRows rows = picture.Rows();
    auto area = FindArea(rows, page.xResolution);
    if (!area) return;
    // Taken before the width is cut down: the middle is counted anew from them below. With the old
    // middle, an upright page would be shifted by half of what was cut off.
    const int left = area->Left(), top = area->Top();
    area->width = area->width / 8 * 8;  // whole bytes in black and white
    if (area->angle == 0) {             // then each dot stays as it is
        area->middleX = left + (area->width - 1) / 2.0;
        area->middleY = top + (area->lines - 1) / 2.0;
    }
    Picture cut{{}, area->width, area->lines, picture.samples};
    cut.pixels.resize(cut.RowBytes() * static_cast<std::size_t>(cut.lines));
    constexpr std::uint8_t white = 255;
    TurnUpright(rows, *area, white, cut.pixels.data(), cut.RowBytes());
    // MakeBits relies on the new `realByte`: 1000 dots are 125 bytes at 1 bit and 3000 at 24.
    page.realPixel = cut.width;
    page.realLine = cut.lines;
    page.realByte = cut.width * page.bitsPixel / 8;
    // Comes last, since `rows` points into the old pixels.
    picture = std::move(cut);
}

void MakeGrey(Picture& picture) {
    if (picture.samples == 1) return;
    Picture grey{Pixels(picture.pixels.size() / 3), picture.width, picture.lines, 1};
    for (std::size_t i = 0; i < grey.pixels.size(); ++i) {
        const std::uint8_t* const dot = picture.pixels.data() + i * 3;
        // Weights of 3, 6 and 1 tenths, and 5 to round: 100, 150, 50 gives 1255 / 10 = 125.
        grey.pixels[i] = static_cast<std::uint8_t>((dot[0] * 3 + dot[1] * 6 + dot[2] + 5) / 10);
    }
    picture = std::move(grey);
}

// Works on levels and on packed dots alike, as each bit is turned over.
void Invert(Pixels& pixels) {
    for (std::uint8_t& byte : pixels) byte = static_cast<std::uint8_t>(~byte);
}

// Photographs get a pattern, text a limit. 1 is white.
Pixels MakeBits(const Picture& picture, const ScanSettings& page) {
    const auto rowBytes = static_cast<std::size_t>(page.realByte);
    Pixels bits(rowBytes * static_cast<std::size_t>(picture.lines));
    Pixels limits(picture.RowBytes()), dots(picture.RowBytes());
    for (int y = 0; y < picture.lines; ++y) {
        // Filled anew for each line, because the pattern depends on y too.
        for (int x = 0; x < picture.width; ++x)
            limits[static_cast<std::size_t>(x)] = static_cast<std::uint8_t>(
                page.type == HalftonePage ? HalftoneLimit(page.halftone, x, y) : page.threshold);
        FindDarker(picture.Row(y), limits.data(), picture.width, dots.data());
        PackPixels(dots.data(), picture.width, bits.data() + static_cast<std::size_t>(y) * rowBytes);
    }
    // Up to here a 1 marks a dot darker than its limit.
    Invert(bits);
    return bits;
}

// Two dots a byte.
Pixels MakeSixteenGreys(const Picture& picture) {
    Pixels halves(picture.pixels.size() / 2);
    // The first dot goes into the upper half: 0xAB and 0xCD become 0xAC.
    for (std::size_t i = 0; i < halves.size(); ++i)
        halves[i] =
            static_cast<std::uint8_t>((picture.pixels[2 * i] & 0xF0) | picture.pixels[2 * i + 1] >> 4);
    return halves;
}

// Three bits of red lowest, then three of green, two of blue on top: 200, 100, 50 is 6 + 3 * 8 + 0
// = 30. PaletteColour must undo just this. Needs three samples a dot.
Pixels MakePaletteNumbers(const Picture& picture) {
    Pixels numbers(picture.pixels.size() / 3);
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        const std::uint8_t* const dot = picture.pixels.data() + i * 3;
        numbers[i] = static_cast<std::uint8_t>(dot[0] >> 5 | dot[1] >> 5 << 3 | (dot[2] & 0xC0));
    }
    return numbers;
}

// The scanner has made it black and white itself, with 1 for black.
Pixels FinishBits(const ScanSettings& page, Pixels bits) {
    // Measured by the scan fields: such a page is neither scaled nor cropped.
    if (page.mirror) {
        for (int y = 0; y < page.scanLine; ++y)
            MirrorPixels(bits.data() + static_cast<std::size_t>(y) * static_cast<std::size_t>(page.scanByte),
                         page.scanPixel, 1);
    }
    // Black must become 0, so the bits are turned over unless the user wants them inverted, which
    // would turn them back.
    if (!page.invert) Invert(bits);
    return bits;
}

Pixels Reduce(Picture picture, const ScanSettings& page) {
    switch (page.type) {
        case LineArtPage:
        case HalftonePage: MakeGrey(picture); return MakeBits(picture, page);
        case Grey4Page: return MakeSixteenGreys(picture);
        case PalettePage: return MakePaletteNumbers(picture);
        // A member isn't moved out by itself on return; without std::move the whole page would be
        // copied.
        case GreyPage: MakeGrey(picture); return std::move(picture.pixels);
        default: return std::move(picture.pixels);
    }
}

}  // namespace

Pixels FinishPage(ScanSettings& page, Pixels scanned) {
    // Less than a byte a dot means packed bits, on which the steps below can't work.
    if (page.scanByte < page.scanPixel) return FinishBits(page, std::move(scanned));
    constexpr int bySoftware = 9;
    // 7650 bytes for 2550 dots are 3 samples. The rows must come without padding, because Picture
    // works out their length from the width.
    Picture picture{std::move(scanned), page.scanPixel, page.scanLine, page.scanByte / page.scanPixel};
    Scale(picture, page.realPixel, page.realLine);
    // After scaling, since the search counts in the resolution of the finished page, and before
    // the levels, so that the ground around the paper doesn't count in them.
    if (page.autoCrop) Crop(picture, page);
    if (page.autoLevel) SpreadLevels(picture);
    if (page.descreen == bySoftware) Soften(picture);
    if (page.sharpen) Sharpen(picture, page.sharpen);
    // The first tones are for the whole picture, the other three for reds, greens and blues.
    ChangeColours(picture, page.tones[0], page.matching);
    ChangeEachColour(picture, std::span(page.tones).last<3>());
    if (page.mirror) Mirror(picture);
    Pixels pixels = Reduce(std::move(picture), page);
    // Last, so that limits and patterns have judged the true levels.
    if (page.invert && page.type != PalettePage) Invert(pixels);  // whose numbers are no levels
    return pixels;
}

// The upper end of each step: number 30 gives 223, 127, 63. `number` must be 0 to 255.
std::array<std::uint8_t, 3> PaletteColour(int number) {
    return {static_cast<std::uint8_t>(31 + 32 * (number % 8)),
            static_cast<std::uint8_t>(31 + 32 * (number / 8 % 8)),
            static_cast<std::uint8_t>(63 + 64 * (number / 64))};
}

}  // namespace twain
