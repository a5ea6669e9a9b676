// Copying pictures onto devices: bit by bit, scaled, and combined with what is there.
#include <cstring>

#include "platform/drawing/bitmap_rows.h"

namespace {

// Where each of `count` pixels begins in the source, and where the last one ends.
std::vector<int> Edges(LONG from, LONG length, LONG count, LONG first, LONG last) {
    // 10 source columns for 4 pixels give 0, 2, 5, 7, 10. `first` and `last` count from the start
    // of the whole target, so a part that is partly hidden gets the same edges as it would in the
    // full picture.
    std::vector<int> edges;
    edges.reserve(last - first + 1);
    for (LONG i = first; i <= last; i++) {
        edges.push_back(from + static_cast<int>(static_cast<std::int64_t>(i) * length / count));
    }
    return edges;
}

std::int64_t Area(const RECT& rect) {
    // In 64 bits, as the product of two sides can exceed 32.
    return static_cast<std::int64_t>(Width(rect)) * Height(rect);
}

// One row of the scaled picture after the other, for the pixels between two columns.
class Scaler {
  public:
    // `to` and `part` are in device pixels, with `part` inside `to`; `from` must lie inside the
    // source. Averaging is used only when the picture gets smaller in area. This is judged by the
    // whole rectangles, so all parts of one copy are scaled alike.
    Scaler(BitmapRows& source, const RECT& from, const RECT& to, const RECT& part, bool average)
        : source_(source),
          channels_(source.channels()),
          columns_(Edges(from.left, Width(from), Width(to), part.left - to.left, part.right - to.left)),
          rows_(Edges(from.top, Height(from), Height(to), part.top - to.top, part.bottom - to.top)),
          average_(average && Area(from) > Area(to)),
          plain_(Width(from) == Width(to)),
          pixels_(Width(part)),
          narrow_(std::max<LONG>(Width(from) / Width(to), 1)) {
        if (!average_) return;
        begin_ = columns_.front() * channels_;
        // The last pixel may begin and end at the same column when the width grows while the
        // height shrinks. With edges 0, 0, 1, 1 the last one begins at 1, and column 1 must still
        // be summed: 2 columns, not 1.
        bytes_ = std::max(columns_.back(), *(columns_.end() - 2) + 1) * channels_ - begin_;
        // One spare pixel, which stays 0: addNeighbours reads the column after the last even when
        // it doesn't count.
        sums_.resize(bytes_ + channels_);
    }

    // `y` counts from the top of the part. The result lies in pixels_ and is good until the next
    // call.
    const std::uint32_t* row(int y) {
        if (average_) {
            // At least one row, also where two edges coincide because the height grows.
            averageRow(rows_[y], std::max(rows_[y + 1], rows_[y] + 1));
        } else if (plain_) {
            // With equal widths the columns follow each other without gaps, so the run is
            // converted in one go from the first column.
            ToPixels(source_.row(rows_[y]) + columns_[0] * channels_, channels_, pixels_.data(),
                     static_cast<int>(pixels_.size()));
        } else if (rows_[y] != shown_) {
            // When the picture is stretched, several target rows share one source row, and pixels_
            // still holds it.
            shown_ = rows_[y];
            const BYTE* row = source_.row(shown_);
            // The number of channels becomes a constant of the loop here, once per row instead of
            // once per pixel.
            channels_ == 1 ? takeNearest<1>(row) : channels_ == 3 ? takeNearest<3>(row) : takeNearest<4>(row);
        }
        return pixels_.data();
    }

  private:
    template <int Channels>
    void takeNearest(const BYTE* row) {
        for (std::size_t x = 0; x < pixels_.size(); x++) {
            const BYTE* pixel = row + columns_[x] * Channels;
            pixels_[x] = Channels == 1 ? pixel[0] * 0x010101u : pixel[0] | pixel[1] << 8 | pixel[2] << 16;
        }
    }

    // First all rows are added up as they lie in memory, then neighbours.
    void averageRow(int top, int bottom) {
        constexpr int mostRows = 255;  // as many bytes as fit 16 bits
        // 255 rows of 255 add up to 65025, which a 16-bit sum can hold. Of a taller span only the
        // first 255 rows are averaged.
        int count = std::min(bottom - top, mostRows);
        std::fill(sums_.begin(), sums_.end(), 0);
        for (int y = top; y < top + count; y++) {
            const BYTE* row = source_.row(y) + begin_;
            std::uint16_t* sums = sums_.data();
            for (int i = 0; i < bytes_; i++) sums[i] = static_cast<std::uint16_t>(sums[i] + row[i]);
        }
        channels_ == 1   ? addNeighbours<1>(count)
        : channels_ == 3 ? addNeighbours<3>(count)
                         : addNeighbours<4>(count);
    }

    // A pixel stands for `narrow_` columns or for one more. The same steps for both keep the loop without
    // branches.
    template <int Channels>
    void addNeighbours(int rows) {
        // The fourth byte of a pixel is summed with the rest in averageRow but has no part in the
        // result.
        constexpr int colors = std::min(Channels, 3);
        const int narrow = narrow_;
        const int* columns = columns_.data();
        const int begin = begin_;
        const std::uint16_t* allSums = sums_.data();
        std::uint32_t* pixels = pixels_.data();
        // Dividing by the number of samples becomes a multiplication and a shift by 24. The 1
        // added keeps exact averages from falling one short: 6 samples of 255 add up to 1530, and
        // 1530 * 2796203 >> 24 is 255, while 2796202 would give 254.
        const std::uint32_t shares[] = {(1u << 24) / (narrow * rows) + 1,
                                        (1u << 24) / ((narrow + 1) * rows) + 1};
        for (std::size_t x = 0, count = pixels_.size(); x < count; x++) {
            // The sums start at byte begin_ of the source row, so that is taken off.
            const std::uint16_t* sums = allSums + (columns[x] * Channels - begin);
            std::uint32_t total[colors] = {};
            for (int i = 0; i < narrow; i++, sums += Channels) {
                for (int c = 0; c < colors; c++) total[c] += sums[c];
            }
            // 0 or 1, used both as a factor and as the index of the share. 10 columns for 4 pixels
            // have narrow = 2 and widths 2, 3, 2, 3, so this is 0, 1, 0, 1.
            std::uint32_t oneMore = columns[x + 1] - columns[x] > narrow;
            for (int c = 0; c < colors; c++) total[c] += oneMore * sums[c];
            auto average = [&](int c) {
                return static_cast<std::uint32_t>(std::uint64_t{total[c]} * shares[oneMore] >> 24);
            };
            if constexpr (colors == 1) {
                pixels[x] = average(0) * 0x010101;
            } else {
                pixels[x] = average(0) | average(1) << 8 | average(2) << 16;
            }
        }
    }

    // Borrowed: the caller's rows must outlive the Scaler. Each call of row() may overwrite what
    // source_ unpacked before.
    BitmapRows& source_;
    int channels_;
    // Both edge lists have one entry more than there are pixels, so that entry x + 1 is where
    // pixel x ends.
    std::vector<int> columns_;
    std::vector<int> rows_;
    bool average_;
    bool plain_;
    std::vector<std::uint32_t> pixels_;
    // The source row that takeNearest left in pixels_; -1 before the first.
    int shown_ = -1;
    int begin_ = 0;  // the first byte of a row that counts, and how many
    int bytes_ = 0;
    // Source columns per pixel, rounded down but at least 1, so a widened picture still has a
    // column to read for each pixel.
    int narrow_;
    std::vector<std::uint16_t> sums_;
};

template <typename Operation>
void Combine(std::uint32_t* there, const std::uint32_t* source, LONG count, Operation operation) {
    for (LONG i = 0; i < count; i++) there[i] = operation(there[i], source[i]);
}

// False for an operation that isn't known here, with nothing written. The two rows must not
// overlap, because SRCCOPY uses memcpy.
bool CombineRow(std::uint32_t* there, const std::uint32_t* source, LONG count, DWORD operation) {
    using Pixel = std::uint32_t;
    switch (operation) {
        case SRCCOPY: std::memcpy(there, source, static_cast<std::size_t>(count) * 4); return true;
        case SRCPAINT: Combine(there, source, count, [](Pixel d, Pixel s) { return d | s; }); return true;
        case SRCAND: Combine(there, source, count, [](Pixel d, Pixel s) { return d & s; }); return true;
        case SRCINVERT: Combine(there, source, count, [](Pixel d, Pixel s) { return d ^ s; }); return true;
        default: return false;
    }
}

// The operations named here must be the ones that PatBlt handles, since StretchBlt hands them over
// to it.
bool NeedsSource(DWORD operation) {
    return operation != PATCOPY && operation != PATINVERT && operation != DSTINVERT &&
           operation != BLACKNESS && operation != WHITENESS;
}

}  // namespace

bool CopyRows(DeviceContext& device, const RECT& to, BitmapRows& source, const RECT& from, DWORD operation) {
    RECT whole{0, 0, source.width(), source.height()};
    if (IsEmpty(to) || IsEmpty(from)) return true;
    // The Scaler reads the source without checking bounds. Callers that may reach beyond it go
    // through CopyInside.
    if (Intersection(from, whole) != from) return Fail(ERROR_INVALID_PARAMETER);

    RECT target = device.toPixels(to);
    Pixels pixels(device.surface());
    for (const RECT& part : device.visibleParts(to)) {
        // Each visible part gets its own Scaler, but all of them are given the full `target`, so
        // the parts fit together without seams.
        Scaler scaler(source, from, target, part, device.state.stretchMode != COLORONCOLOR);
        for (LONG y = part.top; y < part.bottom; y++) {
            if (!CombineRow(pixels.row(y) + part.left, scaler.row(y - part.top), Width(part), operation)) {
                // An unknown operation fails at the first row, before a pixel has changed. When no
                // part is visible it isn't noticed, and the call succeeds.
                return Fail(ERROR_INVALID_PARAMETER);
            }
        }
    }
    return true;
}

BOOL PatBlt(HDC dc, int x, int y, int width, int height, DWORD operation) {
    auto device = FindDevice(dc);
    if (!device) return FALSE;
    std::uint32_t color = PixelOf(device->state.brush.object->look.lbColor);
    // Each operation becomes a row of one colour and a way to combine it. DSTINVERT is an
    // exclusive or with white: 0x123456 turns into 0xEDCBA9.
    DWORD combination = SRCINVERT;
    switch (operation) {
        case PATCOPY: combination = SRCCOPY; break;
        case PATINVERT: break;
        case DSTINVERT: color = 0xFFFFFF; break;
        case BLACKNESS: combination = SRCCOPY, color = 0; break;
        case WHITENESS: combination = SRCCOPY, color = 0xFFFFFF; break;
        default: return Fail(ERROR_INVALID_PARAMETER);
    }
    // A negative width or height extends to the left or upwards: x = 50 with width -10 covers 40
    // to 50.
    RECT area = Ordered(RECT{x, y, x + width, y + height});
    Pixels pixels(device->surface());
    for (const RECT& part : device->visibleParts(area)) {
        std::vector<std::uint32_t> row(Width(part), color);
        for (LONG line = part.top; line < part.bottom; line++) {
            CombineRow(pixels.row(line) + part.left, row.data(), Width(part), combination);
        }
    }
    return TRUE;
}

// What lies outside of the source isn't copied; what is copied stays at its place.
static bool CopyInside(DeviceContext& target, const RECT& all, BitmapRows& rows, const RECT& wanted,
                       DWORD operation) {
    RECT there = Intersection(wanted, {0, 0, rows.width(), rows.height()});
    // Nothing to copy is a success. Past this line `wanted` has an area too, so the divisions by
    // its sides have no zero.
    if (IsEmpty(there) || IsEmpty(all)) return true;
    auto scaled = [](LONG part, LONG length, LONG whole) {
        return static_cast<LONG>(static_cast<std::int64_t>(part) * length / whole);
    };
    // If columns -5 to 15 are wanted of a source 10 wide, for a target from 0 to 40, then 0 to 10
    // exist and go to 10 to 30.
    RECT place{all.left + scaled(there.left - wanted.left, Width(all), Width(wanted)),
               all.top + scaled(there.top - wanted.top, Height(all), Height(wanted)),
               all.left + scaled(there.right - wanted.left, Width(all), Width(wanted)),
               all.top + scaled(there.bottom - wanted.top, Height(all), Height(wanted))};
    return CopyRows(target, place, rows, there, operation);
}

BOOL StretchBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int fromWidth,
                int fromHeight, DWORD operation) {
    // Before the source is looked up, because these operations work without a valid `from`.
    if (!NeedsSource(operation)) return PatBlt(to, x, y, width, height, operation);
    auto target = FindDevice(to);
    auto source = FindDevice(from);
    if (!target || !source) return FALSE;

    RECT place = Ordered(RECT{x, y, x + width, y + height});
    // The source area is turned into pixels, as rows are counted in them. `place` stays in the
    // target's coordinates, which CopyRows converts itself.
    RECT wanted = source->toPixels(Ordered(RECT{fromX, fromY, fromX + fromWidth, fromY + fromHeight}));
    // A picture in memory is read in its stored form, without opening it as an image. If both
    // devices have the same bitmap, the way below takes care of overlap.
    if (source->inMemory() && source->bitmap.object != target->bitmap.object) {
        BitmapRows rows = RowsOf(*source->bitmap.object);
        return CopyInside(*target, place, rows, wanted, operation);
    }
    Pixels pixels(source->surface());
    // Compared by surface, because two devices can share one.
    if (source->surface() != target->surface()) {
        BitmapRows rows(pixels);
        return CopyInside(*target, place, rows, wanted, operation);
    }
    // Within one surface the parts may overlap: copy from a picture of the source.
    RECT there = Intersection(wanted, {0, 0, pixels.width(), pixels.height()});
    if (IsEmpty(there)) return TRUE;
    CairoSurface copy = CreateImage(Width(there), Height(there));
    Pixels copied(copy.get());
    for (LONG row = 0; row < Height(there); row++) {
        std::copy_n(pixels.row(there.top + row) + there.left, Width(there), copied.row(row));
    }
    BitmapRows rows(copied);
    // `wanted` moves along with the copied part: 30 to 50 becomes 0 to 20. It isn't cut to the
    // copy, so that CopyInside still sees what lies outside and keeps the rest in place.
    return CopyInside(*target, place, rows, Moved(wanted, -there.left, -there.top), operation);
}

BOOL BitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, DWORD operation) {
    // With equal sizes and equally scaled devices, Scaler converts rows without scaling.
    return StretchBlt(to, x, y, width, height, from, fromX, fromY, width, height, operation);
}

int StretchDIBits(HDC dc, int x, int y, int width, int height, int fromX, int fromY, int fromWidth,
                  int fromHeight, const void* bits, const BITMAPINFO* info, UINT, DWORD operation) {
    auto device = FindDevice(dc);
    auto rows = BitmapRows::Of(info, bits);
    // This has to come before `info` is read below, as Of() gives no value for a null record.
    if (!device || !rows) return 0;
    // The source's lower edge is 0 when its lowest row comes first.
    int top = info->bmiHeader.biHeight > 0 ? rows->height() - fromY - fromHeight : fromY;
    // Of 100 rows with the lowest first, fromY 10 and fromHeight 20 mean rows 70 to 90 from the
    // top.
    RECT from{fromX, top, fromX + fromWidth, top + fromHeight};
    RECT to = Ordered(RECT{x, y, x + width, y + height});
    // The result is the height of the whole record, not the number of rows drawn.
    return CopyRows(*device, to, *rows, from, operation) ? rows->height() : 0;
}
