// Shows pages in memory on a device context.
#include <algorithm>
#include <bit>
#include <cmath>
#include <map>

#include "platform/drawing/gdi.h"
#include "runtime/lw1.h"
#include "runtime/page.h"

namespace {

// Options for painting, kept behind a handle. A tag that was never set reads as 0.
class TagSet : public HandleObject {
  public:
    LONG Get(int tag) const {
        const auto found = values.find(tag);
        return found == values.end() ? 0 : found->second;
    }
    std::map<int, LONG> values;
};

struct Color {
    int red, green, blue;
};

// Takes only samples of 1, 2, 4, 8 or 16 bits. Smaller ones then never cross a byte's edge, which
// Pixels::Sample relies on, and a row of at least one byte lets LW1_PaintPage divide by its size.
bool HasPixels(const PageFormat& format) {
    return format.IsRaw() && format.RowBytes() > 0 && format.bits <= 16 &&
           std::has_single_bit(static_cast<DWORD>(format.bits));
}

// Reads single pixels. Of samples with 16 bits the upper byte counts.
class Pixels {
  public:
    // Works out the color of each sample value once, at most 256 of them, so that reading a pixel
    // is a mere lookup. The bytes are referred to, not copied, and have to outlive this object.
    Pixels(const PageFormat& format, const PageBytes& data)
        : rowBytes_(format.RowBytes()),
          samples_(static_cast<std::size_t>(format.samples)),
          bits_(static_cast<std::size_t>(format.bits)),
          data_(data) {
        for (int value = 0; value <= Highest(); ++value) colors_.push_back(ColorOf(format, value));
    }

    // Checks no bounds: the caller keeps x and y inside the page and inside the data that is
    // there.
    Color At(LONG x, LONG y) const {
        const BYTE* row = &data_[static_cast<std::size_t>(y) * rowBytes_];
        const std::size_t first = static_cast<std::size_t>(x) * samples_;
        // With one or two samples the first alone decides. From three on, each of the first three
        // gives one channel, and further ones are ignored.
        if (samples_ < 3) return colors_[Sample(row, first)];
        return {colors_[Sample(row, first)].red, colors_[Sample(row, first + 1)].green,
                colors_[Sample(row, first + 2)].blue};
    }

  private:
    // The highest value that Sample answers: 1 for 1 bit, 15 for 4 bits, 255 for 8 and 16.
    int Highest() const { return bits_ < 8 ? (1 << bits_) - 1 : 255; }

    Color ColorOf(const PageFormat& format, int value) const {
        const std::size_t entries = format.colorMap.size() / 3, entry = static_cast<std::size_t>(value);
        if (format.photometric == Palette && entry < entries) {
            const WORD* red = &format.colorMap[entry];
            // The map holds all reds, then all greens, then all blues, in 16 bits each. With 768
            // words, value 5 takes words 5, 261 and 517, and the upper byte of each.
            return {red[0] >> 8, red[entries] >> 8, red[2 * entries] >> 8};
        }
        // Spreads the values over 0 to 255: with 4 bits, 5 becomes 5 * 255 / 15 = 85, or 170 where
        // white is zero. A palette value beyond the map ends up here too.
        const int level = value * 255 / Highest();
        const int grey = format.samples < 3 && format.photometric == WhiteIsZero ? 255 - level : level;
        return {grey, grey, grey};
    }

    std::size_t Sample(const BYTE* row, std::size_t index) const {
        if (bits_ == 8) return row[index];
        // The upper byte is the second one, as samples lie in memory with the lower byte first.
        if (bits_ == 16) return row[2 * index + 1];
        const std::size_t bit = index * bits_;
        // The first sample sits in the highest bits. With 1 bit, index 10 is in byte 1, shifted
        // down by 8 - 1 - 2 = 5; the mask removes its neighbours.
        return row[bit / 8] >> (8 - bits_ - bit % 8) & Highest();
    }

    const std::size_t rowBytes_, samples_, bits_;
    const PageBytes& data_;
    std::vector<Color> colors_;  // of each value of a sample
};

struct Image {
    LONG width, height;
    std::vector<DWORD> pixels;  // 0x00RRGGBB
};

// The part in as few pixels as the target needs: each is the mean of a square of `step` pixels, or its first
// one.
Image Reduce(const Pixels& page, const RECT& part, LONG step, bool smooth) {
    // Pixels left over at the right and bottom are dropped: 1000 at step 3 give 333, so no square
    // reaches outside the part.
    Image image{(part.right - part.left) / step, (part.bottom - part.top) / step, {}};
    image.pixels.reserve(static_cast<std::size_t>(image.width) * image.height);
    // One pixel a square is quicker, but thin lines can fall between those taken.
    const LONG taken = smooth ? step : 1;
    for (LONG y = 0; y < image.height; ++y) {
        for (LONG x = 0; x < image.width; ++x) {
            Color sum{0, 0, 0};
            for (LONG dy = 0; dy < taken; ++dy) {
                for (LONG dx = 0; dx < taken; ++dx) {
                    const Color color = page.At(part.left + x * step + dx, part.top + y * step + dy);
                    sum = {sum.red + color.red, sum.green + color.green, sum.blue + color.blue};
                }
            }
            const int count = static_cast<int>(taken * taken);
            // The mean turns black and white into grey: three white pixels and a black one give
            // 765 / 4 = 191.
            image.pixels.push_back(
                static_cast<DWORD>(sum.red / count << 16 | sum.green / count << 8 | sum.blue / count));
        }
    }
    return image;
}

void FillBackground(HDC dc, const RECT& target, COLORREF color) {
    const HBRUSH brush = CreateSolidBrush(color);
    FillRect(dc, &target, brush);
    // The brush is a GDI object of our own and would leak otherwise.
    DeleteObject(brush);
}

// The largest rectangle of the part's shape in the middle of the target.
RECT FitInto(const RECT& target, const RECT& part) {
    const double width = target.right - target.left, height = target.bottom - target.top;
    const double partWidth = part.right - part.left, partHeight = part.bottom - part.top;
    // The smaller scale lets both sides fit. A part of 50 by 100 in a target of 200 by 100 gets
    // scale 1 and lies from 75 to 125. The part must not be empty, as its sides are divisors.
    const double scale = std::min(width / partWidth, height / partHeight);
    const LONG left = static_cast<LONG>(target.left + (width - partWidth * scale) / 2);
    const LONG top = static_cast<LONG>(target.top + (height - partHeight * scale) / 2);
    return {left, top, left + static_cast<LONG>(std::lround(partWidth * scale)),
            top + static_cast<LONG>(std::lround(partHeight * scale))};
}

}  // namespace

ResultWord LW1_OpenTagSet(HANDLE* set, int) {
    if (!set) return MakeResult(error::BadParameter, 0);
    *set = AddHandle(std::make_shared<TagSet>());
    return *set ? 0 : MakeResult(error::OutOfMemory, 0);
}

ResultWord LW1_ReleaseTagSet(HANDLE set) {
    // Looks the handle up as a TagSet first, so that a handle of another kind isn't removed.
    return FindHandle<TagSet>(set) && RemoveHandle(set) ? 0 : MakeResult(error::BadParameter, 0);
}

ResultWord LW1_SetTagSetValue(HANDLE set, int tag, int, int, LONG value) {
    const auto tags = FindHandle<TagSet>(set);
    if (!tags) return MakeResult(error::BadParameter, 0);
    // Setting a tag again replaces its value.
    tags->values[tag] = value;
    return 0;
}

// Clips the wanted part to the page, shrinks it by whole steps in Reduce and leaves the remaining
// scaling to StretchDIBits. The tag set may be missing, the page may not.
ResultWord LW1_PaintPage(HANDLE handle, HANDLE set, HDC dc, LONG x, LONG y, LONG width, LONG height,
                         LONG pageX, LONG pageY, LONG pageWidth, LONG pageHeight, COLORREF background, int) {
    const auto page = FindHandle<Page>(handle);
    const auto tags = FindHandle<TagSet>(set);
    if (!page || width <= 0 || height <= 0) return MakeResult(error::BadParameter, 0);

    RECT target{x, y, x + width, y + height};
    // Comes before the checks below, so the target shows the background even if there is nothing
    // to draw, and around a fitted page.
    FillBackground(dc, target, background);
    const PageFormat format = page->Format();
    if (!HasPixels(format)) return MakeResult(error::NotSupported, 0);
    // Counts only rows whose bytes are all there: 5050 bytes at 100 a row give 50, whatever length
    // the format names.
    const LONG rows =
        std::min<LONG>(format.length, static_cast<LONG>(page->Data().size() / format.RowBytes()));
    // A width or height of 0 or less means up to the page's edge. The right side is reckoned from
    // the unclipped start: from -10 with width 100, columns 0 to 90 remain.
    const RECT part{std::clamp(pageX, 0, format.width), std::clamp(pageY, 0, rows),
                    pageWidth > 0 ? std::min(pageX + pageWidth, format.width) : format.width,
                    pageHeight > 0 ? std::min(pageY + pageHeight, rows) : rows};
    if (part.right <= part.left || part.bottom <= part.top) return 0;

    if (tags && tags->Get(view::Fit)) target = FitInto(target, part);
    // Fitting a very narrow part can round a side to 0, and both sides are divisors next.
    const LONG shownWidth = std::max(target.right - target.left, 1),
               shownHeight = std::max(target.bottom - target.top, 1);
    // The smaller ratio keeps the image from getting coarser than the target. 1700 by 2200 pixels
    // shown in 400 by 500 give 4 and 4, so 425 by 550 are left to stretch. An enlarged page has
    // step 1.
    const LONG step =
        std::max(1, std::min((part.right - part.left) / shownWidth, (part.bottom - part.top) / shownHeight));
    // Smooth without a tag set; with one, only if Quality was set to something other than 0.
    const bool smooth = !tags || tags->Get(view::Quality) != 0;
    const Image image = Reduce(Pixels(format, page->Data()), part, step, smooth);

    BITMAPINFO info{};
    info.bmiHeader.biWidth = image.width;
    // A negative height tells GDI that the top row comes first, as in Image.
    info.bmiHeader.biHeight = -image.height;
    info.bmiHeader.biBitCount = 32;
    const int modeBefore = SetStretchBltMode(dc, smooth ? HALFTONE : COLORONCOLOR);
    StretchDIBits(dc, target.left, target.top, shownWidth, shownHeight, 0, 0, image.width, image.height,
                  image.pixels.data(), &info, DIB_RGB_COLORS, SRCCOPY);
    // The device context is the caller's, so its mode is put back.
    SetStretchBltMode(dc, modeBefore);
    return 0;
}
