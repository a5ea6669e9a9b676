// Straightens pages. Each new pixel is blended of the four around its place on the old page.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <numbers>

#include "drivers/kestrel/imaging/page_image.h"
#include "imaging/row_bands.h"
#include "imaging/turned_rows.h"

namespace {

// Shares keeps the part behind the point in 16-bit numbers, which wrap just where a pixel ends.
// Another value here would need other types there.
constexpr int fraction = 16;  // bits of a position behind the point
constexpr int one = 1 << fraction;

// Rounds to the nearest step: 1.5 becomes 98304. The result has 64 bits, because 32 would be full
// at 32768 pixels.
std::int64_t ToFixed(double position) {
    return std::llround(position * one);
}

constexpr int chunk = 16;  // pixels at a time, so that they fit into a vector

// How much of the right and of the lower pixel goes into the next new one: the position behind the point.
struct Shares {
    // In 65536ths of a pixel: 32768 is half way to the next one.
    std::uint16_t right, down;
    std::uint16_t stepRight, stepDown;  // may wrap: within a piece the shares don't
    // Steps back work by wrapping. A step of -10 is kept as 65526, and 200 + 16 * 65526 cut to 16
    // bits is 40, the same as 200 - 160.
    void Advance(int pixels) {
        right = static_cast<std::uint16_t>(right + pixels * stepRight);
        down = static_cast<std::uint16_t>(down + pixels * stepDown);
    }
};

template <int channels>
using Chunk = std::array<std::uint8_t, chunk * channels>;

template <int channels>
Chunk<channels> BlendChunk(const std::uint8_t* upper, const std::uint8_t* lower, const Shares shares) {
    // The two weights add up to 256, so the sum is at most 255 * 256 + 128 = 65408 and fits into
    // 16 bits. 100 and 200 with a share of 64 give 32128, and so 125.
    const auto mix = [](std::uint16_t first, std::uint16_t second, std::uint16_t share) {
        return static_cast<std::uint16_t>(
            static_cast<std::uint16_t>(first * (256 - share) + second * share + 128) >> 8);
    };
    Chunk<channels> result;
    // Goes by bytes, so the bytes of one colour pixel use the same shares. The neighbour on the
    // right is `channels` bytes on, which is why a chunk reads one pixel more than it makes.
    for (std::size_t i = 0; i < result.size(); ++i) {
        const auto pixel = static_cast<std::uint16_t>(i / channels);
        // Cut to 16 bits before the shift, or a wrapped step would leave far too large a share.
        const auto right = static_cast<std::uint16_t>(
            static_cast<std::uint16_t>(shares.right + pixel * shares.stepRight) >> 8);
        const auto down = static_cast<std::uint16_t>(
            static_cast<std::uint16_t>(shares.down + pixel * shares.stepDown) >> 8);
        result[i] = static_cast<std::uint8_t>(
            mix(mix(upper[i], upper[i + channels], right), mix(lower[i], lower[i + channels], right), down));
    }
    return result;
}

template <int channels>
void TurnRow(const PageImage& page, TurnedRow at, int from, int end, std::uint8_t* row) {
    const std::uint8_t* pixels = page.Row(0);
    const std::uint8_t* pixelsEnd = page.Row(page.lines);
    // What a step differs from one whole pixel. At 1 degree the cosine is 65526, so the slip is
    // -10.
    const int slip = static_cast<int>(at.stepX) - one, stepDown = static_cast<int>(at.stepY);
    while (from < end) {
        const int right = static_cast<int>(at.x & (one - 1)), down = static_cast<int>(at.y & (one - 1));
        // Within a piece neither share passes a pixel's border, so the old pixels lie side by side
        // in one row and can be read straight on. At 1 degree the row changes about every 57
        // pixels.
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
            // A whole chunk may be written past the piece, but not past `end`, where the paper
            // colour begins. The read may run into the next row, but not past the page.
            if (pixelsEnd - lower >= read && from + done + chunk <= end) {
                // What is too much the next piece puts right.
                const auto blended = BlendChunk<channels>(upper, lower, shares);
                std::memcpy(target, blended.data(), blended.size());
                continue;
            }
            // Here a full read or write would go too far. The pixels that exist are copied into
            // zeroed buffers, and only those of this piece are written.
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

// With the widest vectors that the processor has. The sanitizers don't know the way of choosing between them.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define ROW_LOOP
#else
// Flatten draws BlendChunk and the rest into each clone. Left as calls, they would be built for
// the default processor only.
#define ROW_LOOP [[gnu::flatten, gnu::target_clones("avx2", "default")]]
#endif

ROW_LOOP void TurnGreyRow(const PageImage& page, const TurnedRow& at, int from, int end, std::uint8_t* row) {
    TurnRow<1>(page, at, from, end, row);
}
ROW_LOOP void TurnColourRow(const PageImage& page, const TurnedRow& at, int from, int end,
                            std::uint8_t* row) {
    TurnRow<3>(page, at, from, end, row);
}

}  // namespace

PageImage TurnUpright(const PageImage& page, const TurnedArea& area, std::uint8_t paper) {
    PageImage result(area.width, area.lines, page.bits);
    const double angle = area.angle * std::numbers::pi / 180, cosine = std::cos(angle),
                 sine = std::sin(angle);
    // Widened before the shift, since an int would overflow from 32768 pixels on.
    const std::int64_t rightmost = std::int64_t{page.width - 1} << fraction,
                       lowest = std::int64_t{page.lines - 1} << fraction;
    const int channels = page.bits / 8;
    // Each row works out its start anew. So no band depends on another, and the rounding of the
    // steps doesn't add up down the page.
    ForRowBands(area.lines, result.rowBytes, [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            // Measured from the middle of the new page: with a width of 5 the first pixel lies at
            // -2 and the third at 0.
            const double left = -0.5 * (area.width - 1), down = y - 0.5 * (area.lines - 1);
            TurnedRow at{ToFixed(area.middleX + left * cosine - down * sine),
                         ToFixed(area.middleY + left * sine + down * cosine), ToFixed(cosine), ToFixed(sine)};
            int from = 0, end = area.width;
            KeepInside(at.x, at.stepX, rightmost, from, end);
            KeepInside(at.y, at.stepY, lowest, from, end);
            // Only after both calls of KeepInside, which need the position of the row's first
            // pixel.
            at.Advance(from);
            std::uint8_t* row = result.Row(y);
            std::fill_n(row, from * channels, paper);
            channels == 3 ? TurnColourRow(page, at, from, end, row) : TurnGreyRow(page, at, from, end, row);
            std::fill_n(row + end * channels, (area.width - end) * channels, paper);
        }
    });
    return result;
}
