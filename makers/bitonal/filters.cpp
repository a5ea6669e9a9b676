// What makes pages clearer before they become black and white, and cleaner afterwards.
#include <algorithm>

#include "imaging/bits.h"
#include "imaging/row_bands.h"
#include "makers/bitonal/bitonal.h"

namespace bitonal {

namespace {

// Each pixel from itself and its neighbours in `reachY` rows above and below. The rim stays as it is.
template <int reachX, int reachY, typename Combine>
FilteredPage Convolve(const GreyPage& page, Combine combine) {
    FilteredPage result(page);
    ForRowBands(page.lines, page.rowBytes, [&, width = page.width](int first, int end) {
        // Each band has its own sums, so bands share nothing they write to. Sixteen bits are
        // plenty: five rows of 255 add up to 1275.
        std::vector<std::uint16_t> sums(static_cast<std::size_t>(width));
        std::uint16_t* columns = sums.data();
        for (int y = first; y < end; ++y) {
            const std::uint8_t* row = page.Row(y);
            std::uint8_t* target = result.Row(y);
            std::copy_n(row, width, target);
            // The copy above already is the result for rows that lack neighbours.
            if (y < reachY || y >= page.lines - reachY) continue;
            std::ranges::fill(sums, 0);
            for (int dy = -reachY; dy <= reachY; ++dy) {
                // May lie in another band, which does no harm because the source page isn't
                // changed.
                const std::uint8_t* other = page.Row(y + dy);
                for (int x = 0; x < width; ++x)
                    columns[x] = static_cast<std::uint16_t>(columns[x] + other[x]);
            }
            for (int x = reachX; x < width - reachX; ++x) {
                int sum = 0;
                for (int dx = -reachX; dx <= reachX; ++dx) sum += columns[x + dx];
                target[x] = combine(row[x], sum);
            }
        }
    });
    return result;
}

// Each row by itself.
template <typename Change>
FilteredPage ChangeRows(const GreyPage& page, Change change) {
    FilteredPage result(page);
    ForRowBands(page.lines, page.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; ++y) change(page.Row(y), result.Row(y));
    });
    return result;
}

// Divides by multiplying, rounded down. The + 1 makes up for the rounding of 65536 / count: nine
// pixels of 255 give 2295 * 7282 >> 16 = 255, with 7281 it would be 254.
template <int count>
constexpr auto mean = [](int, int sum) { return static_cast<std::uint8_t>(sum * (65536 / count + 1) >> 16); };

// Twice the pixel less the mean of the nine.
constexpr auto emphasised = [](int ink, int sum) {
    // Both ends need the clamp: ink 200 with a mean of 120 would give 280, ink 20 with a mean of
    // 60 would give -20.
    return static_cast<std::uint8_t>(std::clamp(2 * ink - mean<9>(0, sum), 0, 255));
};

// Nothing black in the square's rim, which lies around (left, top) and `size` pixels on.
bool StandsAlone(const BlackPage& page, int width, int lines, int left, int top, int size) {
    // Beyond the page all is white, so a speck at its edge can stand alone too.
    const auto isBlack = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < width && y < lines && IsBlack(page.Row(y), x);
    };
    // From -1 to `size`, to take in the corners: a square of 2 has a rim of 12 pixels.
    for (int i = -1; i <= size; ++i) {
        if (isBlack(left + i, top - 1) || isBlack(left + i, top + size) || isBlack(left - 1, top + i) ||
            isBlack(left + size, top + i))
            return false;
    }
    return true;
}

}  // namespace

FilteredPage Apply(Filter filter, const GreyPage& page) {
    switch (filter) {
        case Filter::Average3x3: return Convolve<1, 1>(page, mean<9>);
        case Filter::Average3x5: return Convolve<1, 2>(page, mean<15>);
        default: return Convolve<1, 1>(page, emphasised);
    }
}

FilteredPage CloseGaps(const GreyPage& page) {
    return ChangeRows(page, [width = page.width](const std::uint8_t* row, std::uint8_t* target) {
        std::copy_n(row, width, target);
        // Fills gaps one pixel wide: 200, 10, 180 becomes 200, 180, 180, while two light pixels
        // side by side stay. It reads from the source row, so a filled pixel doesn't help to fill
        // the next.
        for (int x = 1; x < width - 1; ++x) target[x] = std::max(row[x], std::min(row[x - 1], row[x + 1]));
    });
}

FilteredPage Map(const GreyPage& page, std::span<const std::uint8_t, 256> tones) {
    return ChangeRows(page, [width = page.width, tones](const std::uint8_t* row, std::uint8_t* target) {
        for (int x = 0; x < width; ++x) target[x] = tones[row[x]];
    });
}

void RemoveSpecks(const BlackPage& page, int width, int lines, int size) {
    for (int y = 0; y < lines; ++y) {
        for (int x = FindPixel(page.Row(y), 0, width, true); x < width;
             x = FindPixel(page.Row(y), x + 1, width, true)) {
            // Tries each square that has the black pixel in its top row. With size 3 and black at
            // x = 10 and, one row down, at 9, the square from 10 fails on its rim, but the one
            // from 9 holds both and is cleared.
            for (int left = x; left > x - size; --left) {
                if (!StandsAlone(page, width, lines, left, y, size)) continue;
                for (int row = y; row < std::min(y + size, lines); ++row)
                    FillPixels(page.Row(row), std::max(left, 0), std::min(left + size, width), false);
                break;
            }
        }
    }
}

}  // namespace bitonal
