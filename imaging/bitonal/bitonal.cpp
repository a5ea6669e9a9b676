#include "imaging/bitonal/bitonal.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>

#include "imaging/bits.h"
#include "imaging/row_bands.h"

namespace bitonal {

namespace {

constexpr int middle = 128;

// One row at a time: the levels that its pixels must reach, and what became of them.
class Row {
  public:
    explicit Row(const GreyPage& page) : page_(page), black_(Width()), levels(Width()) {}

    void SharpenOutlines(int y, int outline) {
        const std::uint8_t* row = page_.Row(y);
        const std::uint8_t* above = page_.Row(std::max(y - 1, 0));
        const std::uint8_t* below = page_.Row(std::min(y + 1, page_.lines - 1));
        std::uint8_t* level = levels.data();
        for (int x = 1, end = page_.width - 1; x < end; ++x) {
            const int change = std::max(std::abs(row[x - 1] - row[x + 1]), std::abs(above[x] - below[x]));
            level[x] = change > outline ? middle : level[x];
        }
    }
    void Compare(int y, const BlackPage& result) {
        const std::uint8_t* ink = page_.Row(y);
        const std::uint8_t* level = levels.data();
        std::uint8_t* black = black_.data();
        for (int x = 0, width = page_.width; x < width; ++x) black[x] = ink[x] >= level[x];
        PackPixels(black, page_.width, result.Row(y));
    }

  private:
    std::size_t Width() const { return static_cast<std::size_t>(page_.width); }

    const GreyPage& page_;
    std::vector<std::uint8_t> black_;

  public:
    std::vector<std::uint8_t> levels;
};

// The ink in the columns of a window that moves down the page.
class Columns {
  public:
    Columns(const GreyPage& page, int reach)
        : page_(page), reach_(reach), sums_(static_cast<std::size_t>(page.width + 2 * reach + 1)) {}

    void MoveTo(int y) {
        const int top = std::max(y - reach_, 0), end = std::min(y + reach_ + 1, page_.lines);
        if (end_ == 0) top_ = end_ = top;
        for (; end_ < end; ++end_) Add<1>(page_.Row(end_));
        for (; top_ < top; ++top_) Add<-1>(page_.Row(top_));
    }

    // For each pixel of the row what `levelOf` has for the mean around it.
    void FindLevels(const std::array<std::uint8_t, 256>& levelOf, std::uint8_t* levels) const {
        const int rows = end_ - top_, reach = reach_, width = page_.width, full = 2 * reach + 1;
        const auto share = [&](int columns) { return (1 << 24) / (rows * columns); };
        const std::uint16_t* column = sums_.data() + reach;
        std::int64_t sum = 0;
        for (int x = 0; x < reach; ++x) sum += column[x];
        const auto find = [&](int x, int share) {
            sum += column[x + reach];
            levels[x] = levelOf[static_cast<std::size_t>(sum * share >> 24)];
            sum -= column[x - reach];
        };
        int x = 0;
        for (; x < std::min(reach, width); ++x) find(x, share(std::min(x + reach + 1, width)));
        for (const int fullShare = share(full); x < width - reach; ++x) find(x, fullShare);
        for (; x < width; ++x) find(x, share(width - x + reach));
    }

  private:
    template <int sign>
    void Add(const std::uint8_t* row) {
        std::uint16_t* sums = sums_.data() + reach_;
        for (int x = 0, width = page_.width; x < width; ++x)
            sums[x] = static_cast<std::uint16_t>(sums[x] + sign * row[x]);
    }

    const GreyPage& page_;
    const int reach_;
    int top_ = 0, end_ = 0;
    std::vector<std::uint16_t> sums_;  // with nothing in the columns beside the page
};

// The darkest tone of a part of the page, and whether light writing stands on it.
struct Ground {
    int ink = 0;
    int usual = 0;          // tone of the part
    int middle = 0;         // between the darkest and the lightest
    int limit = 0;          // parts it from the writing; 0: there is none
    bool isLetter = false;  // hardly anything but its tone and that of the writing
    bool isCut = false;  // its usual tone ends sharply at the darkest: at print, a hole or the sheet's edge

    static constexpr int uneven = 24;
    static constexpr int lightest = 112;  // that light writing stands on
    bool Has(int tone) const { return std::abs(tone - ink) <= uneven; }
};

// Letters have strokes, with the ground on both sides. Holes and the edge of a sheet don't.
int CountStrokes(const GreyPage& part, int limit, bool areDark) {
    int strokes = 0;
    for (int y = 0; y < part.lines; ++y) {
        const std::uint8_t* ink = part.Row(y);
        const auto isGround = [&](int x) { return (ink[x] >= limit) != areDark; };
        bool isBehindGround = false;
        for (int x = 0; x < part.width; ++x) {
            strokes += isGround(x) && isBehindGround && !isGround(x - 1);
            isBehindGround |= isGround(x);
        }
    }
    return strokes;
}

Ground FindGround(const GreyPage& part) {
    constexpr int contrast = 64, blur = 8;
    std::array<int, 256> dots{};
    for (int y = 0; y < part.lines; ++y)
        for (int x = 0; x < part.width; ++x) ++dots[part.Row(y)[x]];
    const int count = part.width * part.lines, specks = count / 64;
    const auto skip = [&](int level, int step, int most) {
        for (int skipped = 0;; level += step)
            if ((skipped += dots[static_cast<std::size_t>(level)]) > most) return level;
    };
    Ground ground{.ink = skip(255, -1, specks), .usual = skip(255, -1, count / 2)};
    const auto countBetween = [&](int lighter, int darker) {  // without both
        return std::accumulate(dots.begin() + lighter + 1, dots.begin() + darker, 0);
    };
    const auto endsAtInk = [&](int margin) {
        return 8 * countBetween(ground.usual + blur, ground.ink - margin) < count;
    };
    // The light of a sheet falls on what lies beside it: that is still the darkest. Print has the ground on both sides.
    const int shine = std::min((ground.ink - ground.usual) / 3, Ground::uneven);
    ground.isCut = !ground.Has(ground.usual) &&
                   (endsAtInk(blur) ||
                    (endsAtInk(shine) && CountStrokes(part, (ground.ink + ground.usual) / 2, true) == 0));
    const int writing = skip(0, 1, specks);
    ground.middle = (ground.ink + writing) / 2;
    if (ground.ink - writing < contrast) return ground;
    ground.isLetter = 3 * countBetween(writing + Ground::uneven, ground.ink - Ground::uneven) < count;
    if (ground.ink < Ground::lightest || !ground.Has(ground.usual)) return ground;
    if (4 * CountStrokes(part, ground.middle, false) >= part.lines) ground.limit = ground.middle;
    return ground;
}

// What is black whatever is close by: it has clearly more ink than the paper, which is the lightest that there is within
// some centimetres. So large letters are filled, and paper in a shadow stays white. A ground with light writing is black,
// too.
class BlackLimits {
  public:
    BlackLimits(const GreyPage& page, int onWhitePaper)
        : columns_((page.width + block - 1) / block),
          rows_((page.lines + block - 1) / block),
          limits_(static_cast<std::size_t>(columns_ * rows_)) {
        std::vector<Ground> grounds(limits_.size());
        ForRowBands(rows_, page.rowBytes * block, [&](int first, int end) {
            for (int y = first; y < end; ++y) {
                for (int x = 0; x < columns_; ++x) {
                    const auto at = static_cast<std::size_t>(y * columns_ + x);
                    const GreyPage part{page.Row(y * block) + x * block,
                                        std::min(block, page.width - x * block),
                                        std::min(block, page.lines - y * block), page.rowBytes};
                    limits_[at] = FindMean(part);
                    if (limits_[at] >= lightPaper) grounds[at] = FindGround(part);
                }
            }
        });
        TakeLightest(columns_, rows_, 1, columns_);
        TakeLightest(rows_, columns_, columns_, 1);
        constexpr int darkestPaper = 225;
        for (std::uint8_t& limit : limits_) {
            const int paper = limit;
            limit = static_cast<std::uint8_t>(
                std::max(std::min(paper + (255 - paper) * onWhitePaper / 255, darkestPaper), onWhitePaper));
        }
        FillWritten(grounds);
    }

    void Lower(int y, std::vector<std::uint8_t>& levels) const {
        const std::uint8_t* limit = &limits_[static_cast<std::size_t>(y / block * columns_)];
        for (std::size_t x = 0; x < levels.size(); x += block, ++limit) {
            std::uint8_t* level = levels.data() + x;
            const std::size_t count = std::min<std::size_t>(block, levels.size() - x);
            for (std::size_t i = 0; i < count; ++i) level[i] = std::min(level[i], *limit);
        }
    }

  private:
    static constexpr int block = 32, reach = 4;  // pixels, and blocks to each side
    static constexpr int lightPaper = 56;

    static std::uint8_t FindMean(const GreyPage& part) {
        int sum = 0;
        for (int y = 0; y < part.lines; ++y) {
            const std::uint8_t* ink = part.Row(y);
            for (int x = 0; x < part.width; ++x) sum += ink[x];
        }
        return static_cast<std::uint8_t>(sum / (part.width * part.lines));
    }

    // Along one direction: `count` blocks, `step` apart, in each of the `lines`.
    void TakeLightest(int count, int lines, int step, int lineStep) {
        std::vector<std::uint8_t> line(static_cast<std::size_t>(count));
        for (int i = 0; i < lines; ++i) {
            std::uint8_t* first = limits_.data() + i * lineStep;
            for (int at = 0; at < count; ++at) line[static_cast<std::size_t>(at)] = first[at * step];
            for (int at = 0; at < count; ++at)
                first[at * step] = *std::min_element(line.begin() + std::max(at - reach, 0),
                                                     line.begin() + std::min(at + reach + 1, count));
        }
    }

    // Blocks of one ground, side by side, and what ends it.
    struct Area {
        std::vector<std::size_t> blocks;
        int written = 0, limit = 0;
        int ends = 0, passages = 0, pictures = 0;

        // Printed grounds end at paper or at each other. The tones of a photograph pass into those beside them. Where a ground
        // fills the page, all that ends it are a few thick letters.
        bool IsWritten() const {
            const bool hasOnlyLetters = static_cast<std::size_t>(ends * ends) < blocks.size();
            return written > 1 && (hasOnlyLetters || (8 * passages <= ends && 2 * pictures <= ends));
        }
    };

    // `areas` has the first block of each block's area, plus one.
    Area FindArea(std::size_t first, const std::vector<Ground>& grounds,
                  std::vector<std::size_t>& areas) const {
        constexpr int close = 40;
        const Ground& ground = grounds[first];
        const auto isPaper = [](const Ground& part) { return part.usual < lightPaper; };
        Area area{.blocks = {first}};
        areas[first] = first + 1;
        const auto look = [&](std::size_t at) {
            const Ground& part = grounds[at];
            const bool isClose = std::abs(part.usual - ground.ink) < close;
            const bool isSame = ground.Has(part.ink) && (isClose || isPaper(part) || part.isLetter);
            if (areas[at] == 0 && (isSame || (part.isCut && ground.Has(part.usual)))) {
                areas[at] = first + 1;
                area.blocks.push_back(at);
            }
            if (areas[at] == first + 1 && !isPaper(part)) return;
            ++area.ends;
            area.passages += isClose;
            const bool isPrint = part.isCut && part.usual < Ground::lightest;  // on coloured paper
            area.pictures += !isPaper(part) && !part.Has(part.usual) && !isPrint;
        };
        const auto columns = static_cast<std::size_t>(columns_);
        for (std::size_t i = 0; i < area.blocks.size(); ++i) {
            const std::size_t at = area.blocks[i];
            area.written += grounds[at].limit > 0;
            area.limit = std::max(area.limit, grounds[at].limit);
            if (isPaper(grounds[at])) continue;
            if (at % columns > 0) look(at - 1);
            if ((at + 1) % columns > 0) look(at + 1);
            if (at >= columns) look(at - columns);
            if (at + columns < grounds.size()) look(at + columns);
        }
        return area;
    }

    // A ground with light writing is black as far as it goes.
    void FillWritten(const std::vector<Ground>& grounds) {
        std::vector<std::size_t> areas(grounds.size());
        for (std::size_t first = 0; first < grounds.size(); ++first) {
            if (grounds[first].limit == 0 || areas[first] > 0) continue;
            const Area area = FindArea(first, grounds, areas);
            if (!area.IsWritten()) continue;
            for (const std::size_t at : area.blocks) {
                const Ground& part = grounds[at];
                if (!grounds[first].Has(part.ink)) continue;  // what is darker must stand out
                int limit = part.limit > 0 ? part.limit : area.limit;
                // What looks like a large letter may be a photograph's edge, which is darker than writing.
                if (part.limit == 0 && part.isLetter) limit = std::max(limit, part.middle);
                limits_[at] = std::min(limits_[at], static_cast<std::uint8_t>(limit));
            }
        }
    }

    const int columns_, rows_;
    std::vector<std::uint8_t> limits_;
};

}  // namespace

void ByThreshold(const GreyPage& page, const BlackPage& result, int level) {
    ForRowBands(page.lines, page.rowBytes, [&](int first, int end) {
        Row row(page);
        std::ranges::fill(row.levels, static_cast<std::uint8_t>(std::clamp(level, 0, 255)));
        for (int y = first; y < end; ++y) row.Compare(y, result);
    });
}

void ByPattern(const GreyPage& page, const BlackPage& result, const Pattern& pattern, int outline) {
    ForRowBands(page.lines, page.rowBytes, [&](int first, int end) {
        Row row(page);
        for (int y = first; y < end; ++y) {
            const auto levels =
                pattern.levels.subspan(static_cast<std::size_t>(y % pattern.height * pattern.width),
                                       static_cast<std::size_t>(pattern.width));
            for (std::size_t x = 0; x < row.levels.size(); x += levels.size()) {
                std::copy_n(levels.begin(), std::min(levels.size(), row.levels.size() - x),
                            row.levels.begin() + static_cast<std::ptrdiff_t>(x));
            }
            if (outline < noOutlines) row.SharpenOutlines(y, outline);
            row.Compare(y, result);
        }
    });
}

void ByNeighbourhood(const GreyPage& page, const BlackPage& result, const Neighbourhood& around) {
    std::array<std::uint8_t, 256> levelOf;
    for (int mean = 0; mean < 256; ++mean) {
        const int margin = mean > around.darkPaper ? around.marginOnDark : around.margin;
        levelOf[static_cast<std::size_t>(mean)] = static_cast<std::uint8_t>(
            std::clamp(mean + margin, std::max(around.faintest, 1), around.blackest));
    }
    const int reach = std::clamp(around.reach, 1, 40);
    const BlackLimits limits(page, around.alwaysBlack);
    ForRowBands(page.lines, page.rowBytes, [&](int first, int end) {
        Row row(page);
        Columns columns(page, reach);
        for (int y = first; y < end; ++y) {
            columns.MoveTo(y);
            columns.FindLevels(levelOf, row.levels.data());
            limits.Lower(y, row.levels);
            row.Compare(y, result);
        }
    });
}

// 7/16 go to the right, 3/16, 5/16 and 1/16 below. Each row needs the one above, so a band begins some rows
// earlier, until its errors are as if it had come from the top.
void ByErrorDiffusion(const GreyPage& page, const BlackPage& result, int outline) {
    constexpr int approach = 24;  // rows
    const auto width = static_cast<std::size_t>(page.width);
    ForRowBands(page.lines, page.rowBytes, [&](int first, int end) {
        std::vector<int> errors(width + 2), below(width + 2);
        std::vector<std::uint8_t> black(width);
        Row outlines(page);
        for (int y = std::max(first - approach, 0); y < end; ++y) {
            const std::uint8_t* ink = page.Row(y);
            if (outline < noOutlines) {
                std::ranges::fill(outlines.levels, 0);
                outlines.SharpenOutlines(y, outline);
            }
            int right = 0;
            for (std::size_t x = 0; x < width; ++x) {
                const bool isOutline = outlines.levels[x] != 0;
                const int wanted = isOutline ? ink[x] : ink[x] + ((right + errors[x + 1]) >> 4);
                black[x] = wanted >= middle;
                const int error = isOutline ? 0 : wanted - 255 * black[x];
                right = 7 * error;
                below[x] += 3 * error;
                below[x + 1] += 5 * error;
                below[x + 2] = error;
            }
            if (y >= first) PackPixels(black.data(), page.width, result.Row(y));
            errors.swap(below);
            std::ranges::fill(below, 0);
        }
    });
}

}  // namespace bitonal
