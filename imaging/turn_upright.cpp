/*
 * Cuts a turned rectangle out of a page and writes it upright, by working out for each new pixel
 * where on the page it comes from. TurnUpright picks one method of Turning by depth and by the
 * wish for blending, and ForRowBands calls it for bands of rows, which share nothing but data that
 * is only read. FindRow gives each row its start in fixed point and the stretch that lies on the
 * page, and paper fills the rest. Where a pixel has no neighbours to blend with, the nearest one
 * is copied.
 */
#include "imaging/turn_upright.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>
#include <vector>

#include "imaging/bits.h"
#include "imaging/row_bands.h"
#include "imaging/row_loop.h"
#include "imaging/turned_rows.h"

namespace {

constexpr int fraction = 16;  // bits of a position behind the point
constexpr int one = 1 << fraction;

// 1.5 becomes 98304.
std::int64_t ToFixed(double position) {
    return std::llround(position * one);
}

constexpr int chunk = 32;  // pixels at a time, so that they fit into a vector

// How much of the right and of the lower pixel goes into the next new one: the position behind the point.
struct Shares {
    std::uint16_t right, down;
    std::uint16_t stepRight, stepDown;  // may wrap: within a piece the shares don't
    void Advance(int pixels) {
        // Steps back are stored wrapped and still add up: -3 is 65533, and two of them from 100
        // give 131166, which is 94 in 16 bits.
        right = static_cast<std::uint16_t>(right + pixels * stepRight);
        down = static_cast<std::uint16_t>(down + pixels * stepDown);
    }
};

template <int channels>
using Chunk = std::array<std::uint8_t, chunk * channels>;

template <int channels>
Chunk<channels> BlendChunk(const std::uint8_t* upper, const std::uint8_t* lower, const Shares shares) {
    // Shares run from 0 to 255 of 256, and the largest sum, 255 * 256 + 128, still fits 16 bits.
    // Levels 100 and 200 with a share of 64 give 32128, which is 125 after the shift.
    const auto mix = [](std::uint16_t first, std::uint16_t second, std::uint16_t share) {
        return static_cast<std::uint16_t>(
            static_cast<std::uint16_t>(first * (256 - share) + second * share + 128) >> 8);
    };
    Chunk<channels> result;
    // Goes by bytes, so i + channels is the same channel of the next pixel. Both rows must
    // therefore hold one pixel more than a chunk.
    for (std::size_t i = 0; i < result.size(); ++i) {
        const auto pixel = static_cast<std::uint16_t>(i / channels);
        const auto right = static_cast<std::uint16_t>(
            static_cast<std::uint16_t>(shares.right + pixel * shares.stepRight) >> 8);
        const auto down = static_cast<std::uint16_t>(
            static_cast<std::uint16_t>(shares.down + pixel * shares.stepDown) >> 8);
        result[i] = static_cast<std::uint8_t>(
            mix(mix(upper[i], upper[i + channels], right), mix(lower[i], lower[i + channels], right), down));
    }
    return result;
}

// Splits the row into pieces in which the old pixels follow each other on one row of the page, so
// that each piece can be blended in chunks from plain pointers.
template <int channels>
void TurnRow(const PixelRows& page, TurnedRow at, int from, int end, std::uint8_t* row) {
    const std::uint8_t* pixels = page.Row(0);
    const std::uint8_t* pixelsEnd = page.Row(page.lines);
    // `slip` is how far a step to the right falls short of a whole pixel. At 1 degree it is -10
    // and stepDown is 1144, so the old row changes about every 57 pixels.
    const int slip = static_cast<int>(at.stepX) - one, stepDown = static_cast<int>(at.stepY);
    while (from < end) {
        const int right = static_cast<int>(at.x & (one - 1)), down = static_cast<int>(at.y & (one - 1));
        const int piece =
            std::min({end - from, StepsWithin(right, slip, one), StepsWithin(down, stepDown, one)});
        const std::uint8_t* upper = pixels + static_cast<std::size_t>(at.y >> fraction) * page.rowBytes +
                                    static_cast<std::size_t>(at.x >> fraction) * channels;
        Shares shares{static_cast<std::uint16_t>(right), static_cast<std::uint16_t>(down),
                      static_cast<std::uint16_t>(slip), static_cast<std::uint16_t>(stepDown)};
        for (int done = 0; done < piece; done += chunk, upper += chunk * channels, shares.Advance(chunk)) {
            std::uint8_t* target = row + (from + done) * channels;
            const std::uint8_t* lower = upper + page.rowBytes;
            constexpr std::ptrdiff_t read = (chunk + 1) * channels;
            // Whole chunks are read and written even if the piece is shorter, so both the page and
            // the new row need room for one. The lower row lies further on, so checking it covers
            // the upper one too.
            if (pixelsEnd - lower >= read && from + done + chunk <= end) {
                // What is too much the next piece puts right.
                const auto blended = BlendChunk<channels>(upper, lower, shares);
                std::memcpy(target, blended.data(), blended.size());
                continue;
            }
            // Near the end of the page or of the new row, what exists is copied into buffers of
            // zeros. The zeros reach only pixels beyond the piece, and those aren't written.
            std::uint8_t aboveCopy[read] = {}, belowCopy[read] = {};
            const std::ptrdiff_t there = std::min(read, pixelsEnd - lower);
            std::copy_n(upper, there, aboveCopy);
            std::copy_n(lower, there, belowCopy);
            std::copy_n(BlendChunk<channels>(aboveCopy, belowCopy, shares).begin(),
                        std::min(chunk, piece - done) * channels, target);
        }
        from += piece;
        at.Advance(piece);
    }
}

ROW_LOOP void TurnGreyRow(const PixelRows& page, const TurnedRow& at, int from, int end, std::uint8_t* row) {
    TurnRow<1>(page, at, from, end, row);
}
ROW_LOOP void TurnColourRow(const PixelRows& page, const TurnedRow& at, int from, int end,
                            std::uint8_t* row) {
    TurnRow<3>(page, at, from, end, row);
}

// `row` points at pixel `from`, not at the start of the row.
void FillBytes(std::uint8_t* row, int from, int end, int channels, const Paper& paper) {
    for (int x = from; x < end; ++x) row = std::copy_n(paper.bytes.begin(), channels, row);
}

// Holds references only, so page, area and paper must outlive it. Its row methods change no
// member, which lets several bands use one object at once.
class Turning {
  public:
    Turning(const PixelRows& page, const TurnedArea& area, const Paper& paper)
        : page_(page), area_(area), paper_(paper) {}

    void TakeBytes(int y, std::uint8_t* row) const {
        const int channels = page_.bits / 8;
        const Row way = FindNearest(y);
        FillBytes(row, 0, way.from, channels, paper_);
        CopyNearest(way, way.from, way.end, channels, row);
        FillBytes(row + way.end * channels, way.end, area_.width, channels, paper_);
    }

    // From left to right a row is paper, copied pixels, blended pixels, copied pixels and paper,
    // and any of these may be empty.
    void BlendBytes(int y, std::uint8_t* row) const {
        const int channels = page_.bits / 8;
        const Row whole = FindNearest(y);
        Row blended = FindRow(y, 0, 1);  // needs the next pixel, too
        // If nothing can be blended, as on a page one pixel high, the empty stretch moves to the
        // end, so that the first copy takes everything and the second nothing.
        if (blended.from >= blended.end) blended.from = blended.end = whole.end;
        FillBytes(row, 0, whole.from, channels, paper_);
        CopyNearest(whole, whole.from, blended.from, channels, row);
        (channels == 3 ? TurnColourRow : TurnGreyRow)(page_, blended.at, blended.from, blended.end, row);
        CopyNearest(whole, blended.end, whole.end, channels, row);
        FillBytes(row + whole.end * channels, whole.end, area_.width, channels, paper_);
    }

    void TurnBits(int y, std::uint8_t* row) const {
        // Works with a byte a pixel, filled with paper beforehand, and packs the bits at the end.
        // Pixels of 1 bit are never blended.
        std::vector<std::uint8_t> pixels(static_cast<std::size_t>(area_.width), paper_.bytes[0] != 0);
        Row way = FindNearest(y);
        for (int x = way.from; x < way.end; ++x, way.at.Advance(1)) {
            const std::uint8_t* old = page_.Row(static_cast<int>(way.at.y >> fraction));
            pixels[static_cast<std::size_t>(x)] = IsBlack(old, static_cast<int>(way.at.x >> fraction));
        }
        PackPixels(pixels.data(), area_.width, row);
    }

  private:
    struct Row {
        TurnedRow at;   // of pixel `from`
        int from, end;  // what lies on the page
    };

    // Half a pixel is added so that cutting off the fraction rounds to the nearest pixel. Blending
    // needs the true fraction and so adds nothing.
    Row FindNearest(int y) const { return FindRow(y, 0.5, 0); }

    // The page's last pixels have none to blend with.
    void CopyNearest(const Row& way, int from, int end, int channels, std::uint8_t* row) const {
        TurnedRow at = way.at;
        // `way.at` belongs to way.from, while the copy may start further right.
        at.Advance(from - way.from);
        const int slip = static_cast<int>(at.stepX) - one, stepDown = static_cast<int>(at.stepY);
        while (from < end) {
            // Uses the same pieces as TurnRow: within one the old pixels are neighbours and can be
            // copied in one go.
            const int piece =
                std::min({end - from, StepsWithin(static_cast<int>(at.x & (one - 1)), slip, one),
                          StepsWithin(static_cast<int>(at.y & (one - 1)), stepDown, one)});
            std::copy_n(page_.Row(static_cast<int>(at.y >> fraction)) + (at.x >> fraction) * channels,
                        piece * channels, row + from * channels);
            from += piece;
            at.Advance(piece);
        }
    }

    Row FindRow(int y, double shift, int border) const {
        // Offsets from the area's middle to the middle of the row's first pixel. With a width of
        // 101, middleX at 60 and no angle, the row starts at 60 - 50 = 10.
        const double left = -0.5 * (area_.width - 1), down = y - 0.5 * (area_.lines - 1);
        Row row{{ToFixed(area_.middleX + left * cosine_ - down * sine_ + shift),
                 ToFixed(area_.middleY + left * sine_ + down * cosine_ + shift), ToFixed(cosine_),
                 ToFixed(sine_)},
                0,
                area_.width};
        // Each call narrows the stretch further, first by columns and then by rows. Both count
        // from pixel 0, so the position moves on to `from` only afterwards.
        KeepInside(row.at.x, row.at.stepX, std::int64_t{page_.width - border} << fraction, row.from, row.end);
        KeepInside(row.at.y, row.at.stepY, std::int64_t{page_.lines - border} << fraction, row.from, row.end);
        row.at.Advance(row.from);
        return row;
    }

    const PixelRows& page_;
    const TurnedArea& area_;
    const Paper& paper_;
    // Computed once for all rows. They read area_, so they must be declared after it.
    const double cosine_ = std::cos(area_.angle * std::numbers::pi / 180),
                 sine_ = std::sin(area_.angle * std::numbers::pi / 180);
};

}  // namespace

void TurnUpright(const PixelRows& page, const TurnedArea& area, Paper paper, std::uint8_t* result,
                 std::size_t resultRowBytes, TurnedBytes bytes) {
    const Turning turning(page, area, paper);
    // At 1 bit `bytes` has no effect.
    const auto turnRow = page.bits == 1                  ? &Turning::TurnBits
                         : bytes == TurnedBytes::Nearest ? &Turning::TakeBytes
                                                         : &Turning::BlendBytes;
    const int bytesPerPixel = page.bits == 24 ? 3 : 1;
    ForRowBands(area.lines, static_cast<std::size_t>(area.width * bytesPerPixel), [&](int first, int end) {
        for (int y = first; y < end; ++y)
            (turning.*turnRow)(y, result + static_cast<std::size_t>(y) * resultRowBytes);
    });
}
