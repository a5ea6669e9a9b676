// What makes pages clearer before they become black and white, and cleaner afterwards.
#include <algorithm>

#include "imaging/bitonal/bitonal.h"
#include "imaging/row_bands.h"

namespace bitonal {

namespace {

// Each pixel from itself and its neighbours in `reachY` rows above and below. The rim stays as it is.
template <int reachX, int reachY, typename Combine>
FilteredPage Convolve(const GreyPage& page, Combine combine) {
    // Neighbours come from `page` and each band writes only its own rows of `result`, so no pixel
    // is made from one already filtered.
    FilteredPage result(page);
    ForRowBands(page.lines, page.rowBytes, [&, width = page.width](int first, int end) {
        // Sixteen bits are plenty for a column: five rows of 255 make 1275.
        std::vector<std::uint16_t> sums(static_cast<std::size_t>(width));
        std::uint16_t* columns = sums.data();
        for (int y = first; y < end; ++y) {
            const std::uint8_t* row = page.Row(y);
            std::uint8_t* target = result.Row(y);
            std::copy_n(row, width, target);
            // A page of fewer than 2 * reachY + 1 lines thus comes back as a mere copy.
            if (y < reachY || y >= page.lines - reachY) continue;
            std::ranges::fill(sums, 0);
            for (int dy = -reachY; dy <= reachY; ++dy) {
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

// Divides by multiplying. The 1 makes up for the factor being rounded down: nine pixels of 255 sum
// up to 2295, and 2295 * 7282 >> 16 is 255, where 7281 would give 254.
template <int count>
constexpr auto mean = [](int, int sum) { return static_cast<std::uint8_t>(sum * (65536 / count + 1) >> 16); };

// Twice the pixel less the mean of the nine.
constexpr auto emphasised = [](int ink, int sum) {
    // Even areas keep their tone. 200 where the mean is 100 would become 300, and 50 where it is
    // 120 would become -20, hence the clamp.
    return static_cast<std::uint8_t>(std::clamp(2 * ink - mean<9>(0, sum), 0, 255));
};

}  // namespace

FilteredPage Apply(Filter filter, const GreyPage& page) {
    switch (filter) {
        case Filter::Average3x3: return Convolve<1, 1>(page, mean<9>);
        case Filter::Average3x5: return Convolve<1, 2>(page, mean<15>);
        default: return Convolve<1, 1>(page, emphasised);
    }
}

FilteredPage Blurred(const GreyPage& page) {
    FilteredPage blurred = Apply(Filter::Average3x3, page);
    // Such pages have no inner pixels to take the rim from; with a width of 1, row[1] would lie
    // outside the row.
    if (page.lines < 3 || page.width < 3) return blurred;
    const auto width = static_cast<std::size_t>(page.width);  // the rim has stayed as it was
    for (int y = 0; y < page.lines; ++y) {
        std::uint8_t* row = blurred.Row(y);
        // Copied before the ends of the row are set, so that the corners get the nearest inner
        // pixel too.
        if (y == 0 || y == page.lines - 1) std::copy_n(blurred.Row(y == 0 ? 1 : y - 1), width, row);
        row[0] = row[1];
        row[width - 1] = row[width - 2];
    }
    return blurred;
}

FilteredPage CloseGaps(const GreyPage& page) {
    return ChangeRows(page, [width = page.width](const std::uint8_t* row, std::uint8_t* target) {
        std::copy_n(row, width, target);
        // Reads `row`, not `target`, so that a filled pixel can't fill the next one. 200, 20, 180
        // becomes 200, 180, 180; a gap of two pixels stays, as each of them has a light neighbour.
        for (int x = 1; x < width - 1; ++x) target[x] = std::max(row[x], std::min(row[x - 1], row[x + 1]));
    });
}

FilteredPage Map(const GreyPage& page, std::span<const std::uint8_t, 256> tones) {
    return ChangeRows(page, [width = page.width, tones](const std::uint8_t* row, std::uint8_t* target) {
        for (int x = 0; x < width; ++x) target[x] = tones[row[x]];
    });
}

}  // namespace bitonal
