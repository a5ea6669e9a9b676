/*
 * Draws one side of a sheet with cairo at the window's resolution and turns the pixels into the
 * kind of image that the window asks for. TakePicture goes through an album whose key is the
 * sheet's name, the side and the window, with Make as the way to produce a picture. Make draws
 * everything at once and then works row by row: column gains, emphasis, and then either colour
 * bytes or a grey row that is packed into bits, nibbles or bytes. Tone curve and light are worked
 * out once per picture. Error diffusion carries state from row to row, so rows must be taken from
 * the top.
 */
#include "sim/picture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

#include "platform/system/lasting.h"
#include "platform/system/page_memory.h"
#include "sim/album.h"

namespace sim {

// Gives each place in the square its own rank and spreads the limits evenly. For one bit the ranks
// are 0, 2 in the first row and 3, 1 in the second, which makes the limits 32, 160 and 224, 96.
DitherPattern Bayer(int bits) {
    const int size = 1 << bits;
    DitherPattern pattern{size, size, {}};
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // The lowest bits of x and y are taken first and so end up highest in the rank. That
            // is what sets direct neighbours far apart.
            int order = 0;
            for (int bit = 0; bit < bits; ++bit)
                order = order << 2 | ((x ^ y) >> bit & 1) << 1 | (y >> bit & 1);
            pattern.limits.push_back(static_cast<std::uint8_t>((2 * order + 1) * 128 / (size * size)));
        }
    return pattern;
}

namespace {

using Surface = std::unique_ptr<cairo_surface_t, void (*)(cairo_surface_t*)>;
using Context = std::unique_ptr<cairo_t, void (*)(cairo_t*)>;

// The window's part of the sheet in 0x00RRGGBB pixels; null when it's too large to be drawn.
std::shared_ptr<std::uint8_t[]> Draw(const Sheet& sheet, SheetSide side, const Window& window, int width,
                                     int rows) {
    constexpr std::size_t pixelBytes = 4;
    // Four bytes per pixel leave no gap between rows; Make finds a row by the width alone and
    // relies on this.
    const int stride = width * static_cast<int>(pixelBytes);
    auto pixels =
        NewPageBuffer(pixelBytes * static_cast<std::size_t>(width) * static_cast<std::size_t>(rows));
    // The surface draws into the buffer without owning it, so the buffer has to outlive it.
    const Surface surface(
        cairo_image_surface_create_for_data(pixels.get(), CAIRO_FORMAT_RGB24, width, rows, stride),
        cairo_surface_destroy);
    // Cairo reports failure through the surface's status, not through a null pointer.
    if (cairo_surface_status(surface.get()) != CAIRO_STATUS_SUCCESS) return nullptr;
    const Context page(cairo_create(surface.get()), cairo_destroy);
    const double backing = window.backing / 255.0;
    cairo_set_source_rgb(page.get(), backing, backing, backing);
    cairo_paint(page.get());

    constexpr double points = 72.0 / unitsPerInch;
    // Cairo applies the transformation added last first: points are moved by the window's corner
    // and then scaled to pixels. A window 1200 units from the left shifts the page by 72 points,
    // which is 300 pixels at 300 dpi.
    cairo_scale(page.get(), window.xResolution / 72.0, window.yResolution / 72.0);
    cairo_translate(page.get(), -window.left * points, -window.top * points);
    if (sheet.skew != 0) {
        // Seen from behind, the same lean goes the other way.
        const double degrees = side == SheetSide::Front ? sheet.skew : -sheet.skew;
        const double x = sheet.width * points / 2, y = sheet.length * points / 2;
        // Moving to the centre and back makes the sheet turn about its middle instead of its
        // corner.
        cairo_translate(page.get(), x, y);
        cairo_rotate(page.get(), degrees * std::numbers::pi / 180);
        cairo_translate(page.get(), -x, -y);
    }
    // The clip is set after the rotation, so it leans with the paper and keeps the painters off
    // the backing.
    cairo_rectangle(page.get(), 0, 0, sheet.width * points, sheet.length * points);
    cairo_clip(page.get());
    cairo_set_source_rgb(page.get(), 1, 1, 1);
    cairo_paint(page.get());
    (side == SheetSide::Front ? sheet.front : sheet.back)(page.get());
    // Cairo may hold drawing back; the pixels may be read directly only after a flush.
    cairo_surface_flush(surface.get());
    return pixels;
}

using Levels = std::array<std::uint8_t, 256>;

// What becomes of every scanned value. Pictures in black and white are inverted later, as bits.
Levels ToneCurve(const Window& window) {
    Levels curve;
    const bool bits = window.kind == ImageKind::Lineart || window.kind == ImageKind::Halftone;
    // Contrast turns the curve about 127.5: 50 doubles the slope, 100 makes it fourfold and -50
    // halves it.
    const double slope = std::pow(2.0, window.contrast / 50.0);
    for (std::size_t value = 0; value < curve.size(); ++value) {
        const int scanned = value < window.tones.size() ? window.tones[value] : static_cast<int>(value);
        // With contrast 50 and brightness 20 a value of 100 becomes -27.5 * 2 + 127.5 + 25.5 = 98.
        const double toned = (scanned - 127.5) * slope + 127.5 + window.brightness * 1.275;
        const int level = std::clamp(static_cast<int>(std::lround(toned)), 0, 255);
        curve[value] = static_cast<std::uint8_t>(window.inverted && !bits ? 255 - level : level);
    }
    return curve;
}

// How much of red, green and blue the scanner sees, in 1/256.
struct Light {
    unsigned red, green, blue;
};
// The parts add up to 256, so white stays 255 and the sum in GreyRow never leaves the curve's 256
// entries. A mixture goes before the drop-out colour unless it adds up to nothing.
Light LightFor(const Window& window) {
    const auto [red, green, blue] = window.mixture;
    if (const int all = red + green + blue; all > 0) {
        // Blue takes what rounding leaves over: equal parts give 85, 85 and 86.
        const auto part = [&](int colour) { return static_cast<unsigned>(256 * colour / all); };
        return {part(red), part(green), 256 - part(red) - part(green)};
    }
    switch (window.dropOut) {
        case DropOut::Red: return {256, 0, 0};
        case DropOut::Green: return {0, 256, 0};
        case DropOut::Blue: return {0, 0, 256};
        default: return {77, 150, 29};
    }
}

using Pixels = std::span<const std::uint32_t>;  // 0x00RRGGBB

void DimColumns(Pixels pixels, const ColumnGains& gains, std::vector<std::uint32_t>& out) {
    // The colours are added by OR, so the pixels must start at zero.
    out.assign(pixels.size(), 0);
    for (std::size_t colour = 0; colour < gains.size(); ++colour) {
        const std::size_t shift = 16 - 8 * colour;
        const std::vector<float>& gain = gains[colour];
        for (std::size_t x = 0; x < pixels.size(); ++x) {
            const auto level = static_cast<float>(pixels[x] >> shift & 0xFF);
            // Columns beyond the end of the gains stay as they are, which also covers a colour
            // without gains. The cap keeps a bright value from running into the next colour's
            // bits.
            const float seen = x < gain.size() ? std::min(level * gain[x] + 0.5F, 255.F) : level;
            out[x] |= static_cast<std::uint32_t>(seen) << shift;
        }
    }
}

// Moves each colour of a pixel away from those beside it, or towards them.
void Emphasise(Pixels pixels, int emphasis, std::vector<std::uint32_t>& out) {
    // Such a row has no pixel with two neighbours, and pixels[1] might not exist.
    if (pixels.size() < 3) return out.assign(pixels.begin(), pixels.end());
    out.resize(pixels.size());
    out.front() = pixels.front();
    out.back() = pixels.back();
    std::uint32_t left = pixels[0], here = pixels[1];
    for (std::size_t x = 1; x + 1 < pixels.size(); ++x) {
        const std::uint32_t right = pixels[x + 1];
        std::uint32_t sharp = 0;
        for (const int shift : {0, 8, 16}) {
            const auto level = [&](std::uint32_t pixel) { return static_cast<int>(pixel >> shift & 0xFF); };
            // With emphasis 64, a level of 100 between two of 120 gets a step of -40 * 64 / 256 =
            // -10 and becomes 90. With -64 it becomes 110.
            const int step = (2 * level(here) - level(left) - level(right)) * emphasis / 256;
            sharp |= static_cast<std::uint32_t>(std::clamp(level(here) + step, 0, 255)) << shift;
        }
        out[x] = sharp;
        // Moves on by one pixel. The neighbours come from the input, never from values already
        // sharpened.
        left = std::exchange(here, right);
    }
}

void ColourRow(Pixels pixels, const Levels& curve, bool blueFirst, std::uint8_t* out) {
    const int first = blueFirst ? 0 : 16, last = 16 - first;
    for (const std::uint32_t pixel : pixels) {
        *out++ = curve[pixel >> first & 0xFF];
        *out++ = curve[pixel >> 8 & 0xFF];
        *out++ = curve[pixel >> last & 0xFF];
    }
}

void GreyRow(Pixels pixels, const Levels& curve, Light light, std::span<std::uint8_t> grey) {
    std::uint8_t* out = grey.data();
    for (const std::uint32_t pixel : pixels)
        *out++ = curve[((pixel >> 16 & 0xFF) * light.red + (pixel >> 8 & 0xFF) * light.green +
                        (pixel & 0xFF) * light.blue) >>
                       8];
}

// `limit(x)` is the value below which a pixel is black.
template <typename Limit>
void PackBits(std::span<const std::uint8_t> grey, std::uint8_t* out, Limit limit) {
    // The inner loop advances x. If the width is no multiple of 8, the last byte is filled with
    // zeros on the right.
    for (std::size_t x = 0; x < grey.size(); ++out) {
        int bits = 0;
        for (int bit = 0x80; bit != 0 && x < grey.size(); bit >>= 1, ++x)
            if (grey[x] < limit(x)) bits |= bit;
        *out = static_cast<std::uint8_t>(bits);
    }
}

// Hands what a pixel loses or gains to its neighbours on the right and below.
class ErrorDiffusion {
  public:
    explicit ErrorDiffusion(std::size_t width) : here_(width + 2), below_(width + 2) {}

    // Expects a cleared row in out, since it only sets bits, and the rows in order from the top.
    void Row(std::span<const std::uint8_t> grey, std::uint8_t* out) {
        for (std::size_t x = 0; x < grey.size(); ++x) {
            // Pixel x lies at x + 1 because of the margin, so the writes to both neighbours need
            // no test at the edges.
            const int wanted = grey[x] + here_[x + 1] / 16;
            const bool black = wanted < 128;
            if (black) out[x / 8] |= 0x80 >> x % 8;
            // A grey of 100 turns black and leaves 100, of which 700/16 = 43 goes right. The next
            // 100 then counts as 143 and turns white.
            const int error = wanted - (black ? 0 : 255);
            // The shares 7, 3, 5 and 1 make up the whole error; what falls into the margin is
            // lost.
            here_[x + 2] += error * 7;
            below_[x] += error * 3;
            below_[x + 1] += error * 5;
            below_[x + 2] += error;
        }
        // What was gathered for the row below becomes the current one, and the old row is cleared
        // to gather anew.
        here_.swap(below_);
        std::ranges::fill(below_, 0);
    }

  private:
    std::vector<int> here_, below_;  // in 1/16, one pixel of margin on each side
};

const DitherPattern usualDither = {
    4, 4, {8, 136, 40, 168, 200, 72, 232, 104, 56, 184, 24, 152, 248, 120, 216, 88}};

// Keeps the upper four bits of each level, the left pixel in the high half: 0xAB and 0xCD become
// 0xAC. It needs a cleared row, too.
void PackNibbles(std::span<const std::uint8_t> grey, std::uint8_t* out) {
    for (std::size_t x = 0; x < grey.size(); ++x) out[x / 2] |= x % 2 ? grey[x] >> 4 : grey[x] & 0xF0;
}

Picture Make(const Sheet& sheet, SheetSide side, const Window& window) {
    Picture picture;
    // Multiplied in 64 bits so that the product can't overflow before the division. 10200 units at
    // 300 dpi are 2550 pixels, which take 319 bytes a row as bits.
    picture.width = static_cast<int>(std::int64_t{window.width} * window.xResolution / unitsPerInch);
    picture.rows = static_cast<int>(std::int64_t{window.length} * window.yResolution / unitsPerInch);
    picture.bitsPerPixel = window.kind == ImageKind::Colour ? 24
                           : window.kind == ImageKind::Grey ? window.bits
                                                            : 1;
    picture.rowBytes = (static_cast<std::size_t>(picture.width) * picture.bitsPerPixel + 7) / 8;
    // Resizing fills with zeros, on which the packers that only set bits depend.
    picture.data.resize(picture.rowBytes * picture.rows);

    const auto drawn = Draw(sheet, side, window, picture.width, picture.rows);
    // The picture keeps its size and its zeros, so the caller never gets null.
    if (!drawn) return picture;
    const Levels curve = ToneCurve(window);
    const Light light = LightFor(window);
    const DitherPattern& dither = window.dither.limits.empty() ? usualDither : window.dither;
    ErrorDiffusion diffusion(picture.width);
    std::vector<std::uint8_t> grey(picture.width);
    const bool isEven = window.gains == ColumnGains{};
    // Two buffers, because Emphasise reads neighbours from its input while it writes. They live
    // outside the loop as pixels may refer to them.
    std::vector<std::uint32_t> dimmed, emphasised;
    for (int row = 0; row < picture.rows; ++row) {
        const auto* line =
            reinterpret_cast<const std::uint32_t*>(drawn.get()) + std::size_t{1} * picture.width * row;
        Pixels pixels(line, static_cast<std::size_t>(picture.width));
        if (!isEven) {
            DimColumns(pixels, window.gains, dimmed);
            pixels = dimmed;
        }
        if (window.emphasis != 0) {
            Emphasise(pixels, window.emphasis, emphasised);
            pixels = emphasised;
        }
        std::uint8_t* out = picture.data.data() + picture.rowBytes * row;
        if (window.kind == ImageKind::Colour) {
            ColourRow(pixels, curve, window.blueFirst, out);
            continue;
        }
        GreyRow(pixels, curve, light, grey);
        if (window.kind == ImageKind::Lineart) {
            PackBits(grey, out, [&](std::size_t) { return window.threshold; });
        } else if (window.kind == ImageKind::Halftone && window.diffused) {
            diffusion.Row(grey, out);
        } else if (window.kind == ImageKind::Halftone) {
            // The pattern repeats in both directions; its limits must number width times height.
            const std::uint8_t* limits = dither.limits.data() + row % dither.height * dither.width;
            PackBits(grey, out, [&](std::size_t x) { return limits[x % dither.width]; });
        } else if (window.bits == 8) {
            std::ranges::copy(grey, out);
        } else {
            PackNibbles(grey, out);
        }
    }
    // Grey and colour have been inverted by the tone curve already.
    if (window.inverted && picture.bitsPerPixel == 1)
        for (std::uint8_t& bits : picture.data) bits = static_cast<std::uint8_t>(~bits);
    return picture;
}

// The key of the album. The sheet counts by its name alone, so one name has to stand for the same
// paper throughout.
struct Shot {
    std::string sheet;
    SheetSide side;
    Window window;

    bool operator==(const Shot&) const = default;
};

}  // namespace

std::shared_ptr<const Picture> TakePicture(const Sheet& sheet, SheetSide side, const Window& window) {
    static Lasting<Album<Shot>> album(std::size_t{256} << 20);
    // The function borrows the sheet and the window, so it may be called only while Find runs.
    return album->Find({sheet.name, side, window}, [&] { return Make(sheet, side, window); });
}

}  // namespace sim
