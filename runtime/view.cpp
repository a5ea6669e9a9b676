// Shows pages in memory on a device context.
#include <algorithm>
#include <cmath>
#include <map>

#include "platform/drawing/gdi.h"
#include "runtime/lw1.h"
#include "runtime/page.h"

namespace {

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

// Reads single pixels of any uncompressed page.
class Pixels {
  public:
    Pixels(const PageFormat& format, const std::vector<BYTE>& data) : format_(format), data_(data) {}

    Color At(LONG x, LONG y) const {
        const std::size_t row = static_cast<std::size_t>(y) * format_.RowBytes();
        if (format_.samples == 3 && format_.bits == 8) {
            const BYTE* pixel = &data_[row + static_cast<std::size_t>(x) * 3];
            return {pixel[0], pixel[1], pixel[2]};
        }
        const int bits = std::min<int>(format_.bits, 8), highest = (1 << bits) - 1;
        const int value =
            data_[row + static_cast<std::size_t>(x) * bits / 8] >> (8 - bits - x * bits % 8) & highest;
        const int grey = value * 255 / highest;
        return format_.photometric == WhiteIsZero ? Color{255 - grey, 255 - grey, 255 - grey}
                                                  : Color{grey, grey, grey};
    }

  private:
    const PageFormat format_;
    const std::vector<BYTE>& data_;
};

struct Image {
    LONG width, height;
    std::vector<DWORD> pixels;  // 0x00RRGGBB
};

// The part in as few pixels as the target needs: each is the mean of a square of `step` pixels, or its first
// one.
Image Reduce(const Pixels& page, const RECT& part, LONG step, bool smooth) {
    Image image{(part.right - part.left) / step, (part.bottom - part.top) / step, {}};
    image.pixels.reserve(static_cast<std::size_t>(image.width) * image.height);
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
            image.pixels.push_back(
                static_cast<DWORD>(sum.red / count << 16 | sum.green / count << 8 | sum.blue / count));
        }
    }
    return image;
}

void FillBackground(HDC dc, const RECT& target, COLORREF color) {
    const HBRUSH brush = CreateSolidBrush(color);
    FillRect(dc, &target, brush);
    DeleteObject(brush);
}

// The largest rectangle of the part's shape in the middle of the target.
RECT FitInto(const RECT& target, const RECT& part) {
    const double width = target.right - target.left, height = target.bottom - target.top;
    const double partWidth = part.right - part.left, partHeight = part.bottom - part.top;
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
    return FindHandle<TagSet>(set) && RemoveHandle(set) ? 0 : MakeResult(error::BadParameter, 0);
}

ResultWord LW1_SetTagSetValue(HANDLE set, int tag, int, int, LONG value) {
    const auto tags = FindHandle<TagSet>(set);
    if (!tags) return MakeResult(error::BadParameter, 0);
    tags->values[tag] = value;
    return 0;
}

ResultWord LW1_PaintPage(HANDLE handle, HANDLE set, HDC dc, LONG x, LONG y, LONG width, LONG height,
                         LONG pageX, LONG pageY, LONG pageWidth, LONG pageHeight, COLORREF background, int) {
    const auto page = FindHandle<Page>(handle);
    const auto tags = FindHandle<TagSet>(set);
    if (!page || width <= 0 || height <= 0) return MakeResult(error::BadParameter, 0);

    RECT target{x, y, x + width, y + height};
    FillBackground(dc, target, background);
    const PageFormat format = page->Format();
    if (!format.IsRaw() || format.RowBytes() == 0) return MakeResult(error::NotSupported, 0);
    const LONG rows =
        std::min<LONG>(format.length, static_cast<LONG>(page->Data().size() / format.RowBytes()));
    const RECT part{std::clamp(pageX, 0, format.width), std::clamp(pageY, 0, rows),
                    pageWidth > 0 ? std::min(pageX + pageWidth, format.width) : format.width,
                    pageHeight > 0 ? std::min(pageY + pageHeight, rows) : rows};
    if (part.right <= part.left || part.bottom <= part.top) return 0;

    if (tags && tags->Get(view::Fit)) target = FitInto(target, part);
    const LONG shownWidth = std::max(target.right - target.left, 1),
               shownHeight = std::max(target.bottom - target.top, 1);
    const LONG step =
        std::max(1, std::min((part.right - part.left) / shownWidth, (part.bottom - part.top) / shownHeight));
    const bool smooth = !tags || tags->Get(view::Quality) != 0;
    const Image image = Reduce(Pixels(format, page->Data()), part, step, smooth);

    BITMAPINFO info{};
    info.bmiHeader.biWidth = image.width;
    info.bmiHeader.biHeight = -image.height;
    info.bmiHeader.biBitCount = 32;
    const int modeBefore = SetStretchBltMode(dc, smooth ? HALFTONE : COLORONCOLOR);
    StretchDIBits(dc, target.left, target.top, shownWidth, shownHeight, 0, 0, image.width, image.height,
                  image.pixels.data(), &info, DIB_RGB_COLORS, SRCCOPY);
    SetStretchBltMode(dc, modeBefore);
    return 0;
}
