// Black is what stands out from its neighbourhood: each pixel is compared with the mean of the 16 x 16 around
// it.
#include <algorithm>
#include <vector>

#include "imaging/bits.h"
#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"

namespace {

constexpr int reach = 8;  // the window goes from 8 pixels before to 7 behind

struct Sensitivity {
    int darkest;  // what is darker counts as this in the mean
    int limit;    // with the mean as white
};
constexpr Sensitivity sensitivities[] = {{20, 190}, {40, 190}, {60, 190}, {60, 210}, {60, 234}};

// For each mean the value from which on a pixel is white.
ToneTable WhiteFrom(int limit) {
    ToneTable table;
    for (int mean = 0; mean < 256; mean++) {
        const int share = (35 * mean + 50) / 100, scaled = (limit * mean - mean / 2 + 254) / 255;
        table[static_cast<std::size_t>(mean)] = static_cast<BYTE>(std::max(share, scaled));
    }
    return table;
}

// The sums of the window's columns, while it moves down the page.
class Window {
  public:
    Window(const Page& page, int darkest)
        : page_(page),
          darkest_(darkest),
          sums_(static_cast<std::size_t>(page.width + 2 * reach)),
          row_(sums_.size()) {}

    const BYTE* Row(int y) {
        const BYTE* row = page_.Row(y);
        if (page_.bits == 8) return row;
        for (int x = 0; x < page_.width; x++)
            row_[x] = static_cast<BYTE>((row[x / 2] >> (x % 2 ? 0 : 4) & 15) * 16);
        return row_.data();
    }

    void MoveTo(int y) {
        const int top = std::max(0, y - reach), end = std::min(page_.height, y + reach);
        if (end_ == 0) top_ = end_ = top;
        for (; end_ < end; end_++) Add(Row(end_), 1);
        for (; top_ < top; top_++) Add(Row(top_), -1);
    }

    // The value from which on each pixel of the row is white.
    void FindLimits(const ToneTable& whiteFrom, BYTE* limits) const {
        const int rows = end_ - top_;
        const WORD* sums = sums_.data() + reach;
        int sum = 0;
        for (int x = 0; x < reach - 1; x++) sum += sums[std::min(x, page_.width)];
        for (int x = 0; x < page_.width; x++) {
            sum += sums[std::min(x + reach - 1, page_.width)];
            const int area = rows * (std::min(page_.width, x + reach) - std::max(0, x - reach));
            const int mean = area == 256 ? sum >> 8 : sum / area;
            limits[x] = whiteFrom[static_cast<std::size_t>(std::min(mean, 255))];
            sum -= sums[x - reach];
        }
    }

  private:
    void Add(const BYTE* row, int sign) {
        WORD* sums = sums_.data() + reach;
        for (int x = 0; x < page_.width; x++)
            sums[x] += static_cast<WORD>(sign * std::max<int>(row[x], darkest_));
    }

    const Page& page_;
    int darkest_;
    int top_ = 0, end_ = 0;
    std::vector<WORD> sums_;  // between columns of 0
    std::vector<BYTE> row_;
};

}  // namespace

Page ApplyDynamicThreshold(const Page& page, int level) {
    if (level >= static_cast<int>(std::size(sensitivities))) throw IMG_FLT_ERR_DTH;
    if (page.height < reach) throw IMG_FLT_ERR_MEMORY;
    const ToneTable whiteFrom = WhiteFrom(sensitivities[level].limit);

    Page result(page, page.width, page.height, 1);
    const auto work = [&](int first, int end) {
        Window window(page, sensitivities[level].darkest);
        std::vector<BYTE> limits(static_cast<std::size_t>(page.width)), black(limits.size());
        const auto binarise = [&](int y) {
            FindDarker(window.Row(y), limits.data(), page.width, black.data());
            PackPixels(black.data(), page.width, result.Row(y));
        };
        for (int y = first; y < end; y++) {
            window.MoveTo(y);
            window.FindLimits(whiteFrom, limits.data());
            binarise(y);
            // While the window is whole, two rows share its means.
            if (y >= reach && y + 1 < page.height - reach) binarise(++y);
        }
    };
    ForRowBands(page.height, page.rowBytes * 4, work, 2);
    return result;
}
