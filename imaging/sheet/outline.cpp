/*
 * Finds where a sheet ends in a scan, as points along its four sides, by how much the image stands
 * out from the backing. OutlineSearch::On shrinks the contrast to a picture of places, evens out
 * its light, reads the limits of the backing from the border, notes dark print and takes a frame
 * away; the last two rest on those limits. Find then keeps what is solid in both directions and
 * notes the outermost places of rows and columns. LeaveOut changes the stored picture, so it has
 * an effect on later calls of Find alone. Points are in places, not in dots.
 */
#include "imaging/sheet/outline.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <numeric>
#include <utility>

#include "imaging/bits.h"
#include "imaging/row_bands.h"
#include "imaging/row_loop.h"

namespace {

using Byte = std::uint8_t;
using Bytes = std::vector<Byte>;

// ---- Contrast. Of colours the strongest counts

template <typename Of>
void ForDots(const Byte* __restrict row, int width, int bits, Byte* __restrict contrast, Of of) {
    // Whatever has not 24 bits is read as one byte per dot, so rows of 1 bit have to be unpacked
    // first, as BackingContrast::ReadRow does.
    if (bits == 24) {
        for (int x = 0; x < width; ++x, row += 3)
            contrast[x] = std::max(of(row[0], x), std::max(of(row[1], x), of(row[2], x)));
    } else {
        for (int x = 0; x < width; ++x) contrast[x] = of(row[x], x);
    }
}

// A `flip` of 255 turns a level round, 200 into 55, and 0 leaves it as it is.
ROW_LOOP void TakeLevels(const Byte* row, int width, int bits, Byte flip, Byte* contrast) {
    ForDots(row, width, bits, contrast, [flip](Byte level, int) { return static_cast<Byte>(level ^ flip); });
}

// `backing` has one level per column, with which each of the three colours is compared. The
// smaller is taken from the larger, since a byte can't hold a negative difference.
ROW_LOOP void TakeDistances(const Byte* row, int width, int bits, const Byte* backing, Byte* contrast) {
    ForDots(row, width, bits, contrast, [backing](Byte level, int x) {
        return static_cast<Byte>(std::max(level, backing[x]) - std::min(level, backing[x]));
    });
}

ROW_LOOP void Invert(Byte* dots, int width) {
    for (int x = 0; x < width; ++x) dots[x] = static_cast<Byte>(~dots[x]);
}

// ---- A small picture: what is looked at

ROW_LOOP void Halve(const Byte* __restrict row, int count, Byte* __restrict half) {
    for (int x = 0; x < count; ++x) half[x] = static_cast<Byte>((row[2 * x] + row[2 * x + 1]) / 2);
}

ROW_LOOP void Add(const Byte* __restrict levels, int count, int* __restrict sums) {
    for (int x = 0; x < count; ++x) sums[x] += levels[x];
}

// A row of places, each `step` dots wide, of so many rows of dots.
class PlaceReader {
  public:
    // Both `step` and `rows` must be powers of two, because Read halves the one and shifts by the
    // other. Dots beyond the last whole place are dropped.
    PlaceReader(const BackingContrast& contrast, int step, int rows)
        : contrast_(contrast),
          step_(step),
          rows_(rows),
          width_(contrast.Image().width / step),
          row_(static_cast<std::size_t>(contrast.Image().width)),
          half_(row_.size()),
          sums_(static_cast<std::size_t>(width_)) {}

    void Read(int y, Byte* places) {
        std::ranges::fill(sums_, 0);
        for (int i = 0; i < rows_; ++i) {
            contrast_.ReadRow(y + i, row_.data());
            // Averages neighbours until one value per place is left: a step of 8 takes three
            // rounds, with 4, 2 and 1 values per place. A step of 1 takes none.
            for (int left = step_ / 2; left > 0; left /= 2) {
                Halve(row_.data(), width_ * left, half_.data());
                row_.swap(half_);
            }
            Add(row_.data(), width_, sums_.data());
        }
        // The shift divides by the number of rows: for 8 rows it is 3.
        std::ranges::transform(sums_, places,
                               [shift = std::countr_zero(static_cast<unsigned>(rows_))](int sum) {
                                   return static_cast<Byte>(sum >> shift);
                               });
    }

  private:
    const BackingContrast& contrast_;
    const int step_, rows_, width_;
    // `row_` has to stand before `half_`, whose size is taken from it. The two are swapped while
    // reading, so they must be equally long.
    Bytes row_, half_;
    std::vector<int> sums_;
};

}  // namespace

SmallPicture::SmallPicture(const BackingContrast& contrast, int step)
    : width(contrast.Image().width / step),
      lines(contrast.Image().lines / step),
      isHalftone(contrast.IsHalftone()) {
    levels.resize(static_cast<std::size_t>(width) * static_cast<std::size_t>(lines));
    const int rows = isHalftone ? step : 1;  // one tells nothing of a halftone
    // Reading writes to the reader's buffers, so each band has a reader of its own.
    ForRowBands(lines, contrast.Image().rowBytes, [&](int first, int end) {
        PlaceReader reader(contrast, step, rows);
        // With a step of 8, place row 2 is read from dot row 20, the middle one, but for a
        // halftone from rows 16 to 23.
        for (int y = first; y < end; ++y) reader.Read(y * step + (rows == 1 ? step / 2 : 0), Row(y));
    });
}

namespace {

// Most of what is higher than the backing is paper, and paper is mostly white.
int LevelOfPaper(const SmallPicture& picture, int backing) {
    // Counts down from white until a quarter of what is higher than the backing is reached: of
    // 1000 such places, the level at which 250 are as light or lighter. If nothing is higher the
    // result is 255.
    constexpr std::size_t thinning = 7;
    std::array<int, 256> counts{};
    int higher = 0;
    for (std::size_t i = 0; i < picture.levels.size(); i += thinning) {
        ++counts[picture.levels[i]];
        higher += picture.levels[i] > backing;
    }
    int level = 255;
    for (int lighter = counts[255]; level > backing && 4 * lighter < higher;)
        lighter += counts[static_cast<std::size_t>(--level)];
    return level;
}

constexpr std::size_t piece = 24;  // places of the border that are judged together

// Along the image's border, by side.
std::array<Bytes, 4> BorderOf(const SmallPicture& picture) {
    const auto row = [&](int y) { return Bytes(picture.Row(y), picture.Row(y + 1)); };
    const auto column = [&](int x) {
        Bytes levels;
        for (int y = 0; y < picture.lines; ++y) levels.push_back(picture.Row(y)[x]);
        return levels;
    };
    const int top = picture.isHalftone ? std::min(4, picture.lines - 1) : 0;  // dithering begins with black
    return {row(top), row(picture.lines - 1), column(0), column(picture.width - 1)};
}

// Takes a copy, as the search reorders the numbers, which must not be empty. Of an even count it
// is the upper of the two in the middle.
double MiddleOf(std::vector<double> numbers) {
    const auto middle = numbers.begin() + static_cast<std::ptrdiff_t>(numbers.size() / 2);
    std::ranges::nth_element(numbers, middle);
    return *middle;
}

// From one end to the other, when most of it changes evenly, as no picture does: paper on some of it doesn't count.
int ChangeAlong(const Bytes& side, double noise) {
    std::vector<double> means, slopes;
    for (std::size_t first = 0; first + piece <= side.size(); first += piece)
        means.push_back(std::accumulate(&side[first], &side[first] + piece, 0.0) / piece);
    // The middle of the slopes between all pairs is hardly moved by a few pieces that lie on
    // paper, as an average would be.
    for (std::size_t i = 0; i < means.size(); ++i)
        for (std::size_t j = i + 1; j < means.size(); ++j)
            slopes.push_back((means[j] - means[i]) / static_cast<double>(j - i));
    // A side shorter than two pieces, 48 places, has no slope and counts as even.
    if (slopes.empty()) return 0;
    const double slope = MiddleOf(std::move(slopes));
    // Without the slope, the pieces that follow it lie at about one level, and more than half must
    // be near the middle one.
    for (std::size_t i = 0; i < means.size(); ++i) means[i] -= slope * static_cast<double>(i);
    const auto near = std::ranges::count_if(
        means, [&, middle = MiddleOf(means)](double mean) { return std::abs(mean - middle) < noise; });
    const bool isEven = 2 * static_cast<std::size_t>(near) > means.size();
    // The slope is per piece: 2 levels on a side of 480 places, which are 20 pieces, make 40.
    return isEven ? static_cast<int>(slope * static_cast<double>(side.size()) / piece) : 0;
}

// Lamps may light one end of the backing more than the other. Both sides say so.
SmallPicture LevelledOut(SmallPicture picture) {
    constexpr int even = 10, most = 80;  // more is a picture
    const auto border = BorderOf(picture);
    const auto changeOf = [&](PageSide side, PageSide otherSide) {
        const double noise = picture.isHalftone ? 20 : 4;
        const int change = ChangeAlong(border[side], noise), other = ChangeAlong(border[otherSide], noise);
        // Opposite sides must change in the same direction, and then the weaker change counts, so
        // that no more is taken away than both show.
        if ((change > 0) != (other > 0)) return 0;
        return std::abs(change) < std::abs(other) ? change : other;
    };
    const int across = changeOf(PageTop, PageBottom), down = changeOf(PageLeft, PageRight);
    const int change = std::abs(across) + std::abs(down);
    if (change < even || change > most) return picture;
    // What is to be taken away, 0 at the darker end and growing towards the lighter. A change of
    // 40 over 400 places gives 10 at place 100; a change of -40 gives 30 there.
    const auto lightAt = [](int change, int place, int size) {
        return change * (change > 0 ? place : place - size) / size;
    };
    for (int y = 0; y < picture.lines; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            Byte& level = picture.Row(y)[x];
            const int light = lightAt(across, x, picture.width) + lightAt(down, y, picture.lines);
            level = static_cast<Byte>(std::max(level - light, 0));
        }
    }
    return picture;
}

// The limits have the noise in them already. `paper` is set just when a frame is looked for, so it
// has no meaning while `frame` is 0.
struct BackingLimits {
    int backing, lowest;  // the highest and the lowest level that it may have
    int frame;  // the highest of a frame or a roller along the border that has a shade of its own; 0: none
    double paper = 0;  // what is lighter than this is no frame
};

// The backing shows along the border, at least here and there; how far it strays there tells the sensor's noise.
std::optional<BackingLimits> LimitsOfBacking(const SmallPicture& picture, int lightestBacking, bool byMost) {
    constexpr double uneven = 25, deviations = 2.5, grey = 100, lightest = 180, darkestPaper = 0.6;
    const double gap = picture.isHalftone ? 20 : 4,
                 least = picture.isHalftone ? 20 : 8;  // few shades are left there
    Bytes border;
    // The sides are strung together, so a piece may lie across the joint of two.
    for (const Bytes& side : BorderOf(picture)) border.insert(border.end(), side.begin(), side.end());

    struct Piece {
        double mean, deviation;
    };
    std::vector<Piece> pieces;
    for (std::size_t first = 0; first + piece <= border.size(); first += piece) {
        double sum = 0, squares = 0;
        for (std::size_t i = first; i < first + piece; ++i) {
            sum += border[i];
            squares += border[i] * border[i];
        }
        const double mean = sum / piece;
        // Rounding may bring the difference slightly below 0, of which there is no root.
        pieces.push_back({mean, std::sqrt(std::max(squares / piece - mean * mean, 0.0))});
    }
    if (pieces.empty()) return std::nullopt;
    std::ranges::sort(pieces, {}, &Piece::mean);
    // It may be uneven, but has no steps.
    const auto endOf = [&](auto first) {
        // Pieces are sorted by now, so a group ends at the first step. With a gap of 4, the means
        // 10, 12, 15 and 20 end before 20, as 15 + 4 is less.
        auto end = first + 1;
        while (end != pieces.end() && end->mean < std::min(end[-1].mean + gap, first->mean + uneven)) ++end;
        return end;
    };
    // The darkest twentieth is passed over, so that a few dark spots don't stand for the backing:
    // of 200 pieces the group starts at the eleventh.
    const auto darkest = pieces.begin() + static_cast<std::ptrdiff_t>(pieces.size() / 20);
    auto first = darkest, end = endOf(first);
    // With `byMost` a lighter group takes over if it has more than four times as many pieces as
    // the one chosen so far, and starts no lighter than a backing may be.
    for (auto next = end; byMost && next != pieces.end() && next->mean <= lightestBacking;) {
        const auto from = std::exchange(next, endOf(next));
        if (next - from > 4 * (end - first)) first = from, end = next;
    }
    // The choice would be the same as without `byMost`, so there is no second answer to give.
    if (byMost && first == darkest) return std::nullopt;
    const double lowest = first->mean;
    if (lowest > lightestBacking + least) return std::nullopt;
    const double highest = end[-1].mean;
    // Counts the darker pieces before the group as well. When more than two thirds of the border
    // are no lighter than the group's end, that end may be as light as 180, else 100.
    const bool isAround = 3 * (end - pieces.begin()) > 2 * std::ssize(pieces);
    if (highest > (isAround ? lightest : grey)) return std::nullopt;  // else it may be printed on the page
    const auto middle = first + (end - first) / 2;
    // This reorders the group, so its lowest and highest mean have to be read before. The pieces
    // behind `end` stay sorted, which the search for a frame needs.
    std::ranges::nth_element(first, middle, end, {}, &Piece::deviation);
    // A middle deviation of 6 makes a noise of 15; quiet borders still get the least.
    const double noise = std::max(least, deviations * middle->deviation);
    const auto limitAbove = [&](double level) { return static_cast<int>(std::ceil(level + noise)); };

    BackingLimits limits{limitAbove(highest), static_cast<int>(lowest - noise), 0};
    const auto isEven = [&](const Piece& piece) { return piece.deviation < noise; };
    end = std::find_if(end, pieces.end(), isEven);
    if (end == pieces.end() || end->mean < highest + noise)
        return limits;  // light that falls off is no frame
    // If the paper's level is 240, a frame must be darker than 144.
    limits.paper = darkestPaper * LevelOfPaper(picture, limits.backing);
    // Means rise from here on, so the last even piece below the paper sets the limit. Uneven ones
    // are passed over, as they may be a mix of frame and paper.
    for (; end != pieces.end() && end->mean < limits.paper; ++end)
        if (isEven(*end)) limits.frame = limitAbove(end->mean);
    return limits;
}

// What reaches inwards from the border, or from its corners alone, and is no higher than a frame becomes backing, too.
void TakeAway(SmallPicture& picture, const BackingLimits& limits, bool onlyCorners) {
    constexpr int corner = 8;  // places, for noise
    std::vector<std::pair<int, int>> open;
    const auto look = [&](int x, int y) {
        if (x < 0 || y < 0 || x >= picture.width || y >= picture.lines) return;
        Byte& level = picture.Row(y)[x];
        // Taken places are set to 0, which is not above the backing, so they are not visited again
        // and the loop ends.
        if (level <= limits.backing || level > limits.frame) return;
        level = 0;
        open.emplace_back(x, y);
    };
    const int right = picture.width - 1, bottom = picture.lines - 1;
    // Corners start from 8 places at both ends of the top and bottom row. In a narrower picture
    // these overlap or fall outside, which `look` allows for.
    for (int x = 0; x < (onlyCorners ? corner : picture.width); ++x)
        look(x, 0), look(right - x, 0), look(x, bottom), look(right - x, bottom);
    for (int y = 0; y < picture.lines && !onlyCorners; ++y) look(0, y), look(right, y);
    while (!open.empty()) {
        const auto [x, y] = open.back();
        open.pop_back();
        look(x - 1, y), look(x + 1, y), look(x, y - 1), look(x, y + 1);
    }
}

// How many places of a kind each column or row has.
using Counts = std::vector<int>;

// At how many ends these reach farther. A few stray.
int CountLongerEnds(const Counts& counts, const Counts& others) {
    constexpr int margin = 4, share = 10;  // 1 / 10
    const auto endsOf = [](const Counts& all) {
        // Columns or rows with up to a tenth of the largest count are strays. When there are none
        // of a kind at all, both ends lie a full length inwards, so the others reach farther.
        const auto isPart = [few = *std::ranges::max_element(all) / share](int count) { return count > few; };
        return std::pair(std::ranges::find_if(all, isPart) - all.begin(),
                         std::find_if(all.rbegin(), all.rend(), isPart) - all.rbegin());
    };
    const auto [first, behind] = endsOf(counts);
    const auto [otherFirst, otherBehind] = endsOf(others);
    // From 0 to 2. A start at place 0 is farther out than one at 5, but not than one at 4.
    return (first + margin < otherFirst) + (behind + margin < otherBehind);
}

// A frame is larger than the page: else it is a part of it, be that a dark end that leaves the image. Corners show it first.
void TakeFrameAway(SmallPicture& picture, const BackingLimits& limits) {
    constexpr int strip = 8;  // 1 / 8 of the page
    for (const bool onlyCorners : {true, false}) {
        // Tries it on a copy, which replaces the picture if it turns out to be a frame. The second
        // round, from the whole border, goes on from what the first has left.
        SmallPicture inside = picture;
        TakeAway(inside, limits, onlyCorners);
        const auto width = static_cast<std::size_t>(picture.width),
                   lines = static_cast<std::size_t>(picture.lines);
        Counts frameColumns(width), frameRows(lines), pageColumns(width), pageRows(lines);
        for (std::size_t i = 0; i < picture.levels.size(); ++i) {
            const std::size_t x = i % width, y = i / width;
            // What differs has been taken away, so it belongs to the supposed frame.
            if (inside.levels[i] != picture.levels[i]) ++frameColumns[x], ++frameRows[y];
            if (inside.levels[i] > limits.paper) ++pageColumns[x], ++pageRows[y];
        }
        const auto sum = [](const Counts& counts) {
            return std::accumulate(counts.begin(), counts.end(), 0);
        };
        // Little that was taken from the corners is accepted whatever its shape: 1000 places
        // beside 9000 of the page, as 8000 is less.
        const bool isStrip = onlyCorners && strip * sum(frameRows) < sum(pageRows);
        // A frame has to reach farther than the page at three of the four ends at least.
        if (isStrip || CountLongerEnds(frameColumns, pageColumns) + CountLongerEnds(frameRows, pageRows) > 2)
            picture = std::move(inside);
    }
}

// Where something as narrow as letters is much darker than the backing, not where a dark ground is about so dark.
LineDots FindPrint(const SmallPicture& picture, int backing) {
    constexpr int widest = 8, leastContrast = 20;  // 4 mm
    // A backing of 60 gives 30, one of 30 gives 10. From 20 downwards there is no room for
    // anything darker, and nothing is looked for.
    const int darkest = std::min(backing / 2, backing - leastContrast);
    LineDots print;
    if (darkest <= 0) return print;
    for (int y = 0; y < picture.lines; ++y) {
        const Byte* row = picture.Row(y);
        const auto isBacking = [&](int x, int next) {  // letters end softly
            const int beside = std::clamp(next, 0, picture.width - 1);
            return std::max(row[x], row[beside]) > darkest + leastContrast / 2;
        };
        for (int x = 0, width = 0; x < picture.width; ++x) {
            if (row[x] < darkest) {
                ++width;
                continue;
            }
            // Checked at the first lighter place after a dark run, so a run up to the right border
            // is left out. One from the left border fails too, as the place beside it is clamped
            // to the run itself.
            if (width > 0 && width < widest && isBacking(x, x + 1) &&
                isBacking(std::max(x - width - 1, 0), x - width - 2))
                print.push_back({static_cast<float>(x), static_cast<float>(y)});
            width = 0;
        }
    }
    return print;
}

// ---- What stands out for more than dust does

ROW_LOOP void FindHigher(const Byte* __restrict levels, int count, Byte limit, Byte* __restrict higher) {
    for (int x = 0; x < count; ++x) higher[x] = levels[x] > limit;
}
// The sums are bytes, so a run may have 255 places at most.
ROW_LOOP void Add(const Byte* __restrict counts, int count, Byte* __restrict sums) {
    for (int x = 0; x < count; ++x) sums[x] = static_cast<Byte>(sums[x] + counts[x]);
}
// Where there are enough, and the place itself is one.
ROW_LOOP void FindRuns(const Byte* __restrict sums, const Byte* __restrict higher, int count, Byte enough,
                       Byte* __restrict runs) {
    for (int x = 0; x < count; ++x) runs[x] = static_cast<Byte>((sums[x] >= enough) & higher[x]);
}

struct Ends {
    int first, last;
};

// Up to 1.5 mm is dust, be it as high as the page: it is seen as a line beside the paper.
class Solids {
  public:
    // A run of 4 may have one gap, a run of 3 none. Rows are padded by a run, so that sums near
    // the right border read zeros instead of the next row or beyond the buffer.
    Solids(const SmallPicture& picture, int limit, int run)
        : run_(run),
          enough_(static_cast<Byte>(run > 3 ? run - 1 : run)),  // noise may leave gaps
          lines_(picture.lines),
          padded_(static_cast<std::size_t>(picture.width + run)),
          solid_(padded_ * static_cast<std::size_t>(picture.lines)) {
        const int width = picture.width;
        const auto columns = static_cast<std::size_t>(width);
        Bytes higher(padded_), sums(columns), runs(columns);
        for (int y = 0; y < lines_; ++y) {
            FindHigher(picture.Row(y), width, static_cast<Byte>(limit), higher.data());
            std::ranges::fill(sums, Byte{0});
            // Afterwards a sum tells how many of the `run` places from x on are higher.
            for (int i = 0; i < run; ++i) Add(higher.data() + i, width, sums.data());
            FindRuns(sums.data(), higher.data(), width, enough_, runs.data());
            rows_.push_back({-1, -1});
            const auto* first = static_cast<const Byte*>(std::memchr(runs.data(), 1, columns));
            if (!first) continue;
            // A run is marked at its middle, not at its start, hence the shift; the padding has
            // room for it.
            std::ranges::copy(runs, Row(y) + run / 2);
            // The end of the last run, then back over gaps. With a run of 4 that starts at 17 this
            // is 20, and 19 if 20 is not higher. It stops at the run's start at the latest, which
            // is higher itself.
            int last = static_cast<int>(runs.rend() - std::find(runs.rbegin(), runs.rend(), 1)) + run - 2;
            while (!higher[static_cast<std::size_t>(last)]) --last;
            rows_.back() = {static_cast<int>(first - runs.data()), last};
        }
    }

    // The first and the last place; -1 where there is none.
    Ends InRow(int y) const { return rows_[static_cast<std::size_t>(y)]; }
    // Searched from both ends, so a column can have a first place and a last one that belong to
    // different parts.
    Ends InColumn(int x) const { return {FindInColumn(x, 0, 1), FindInColumn(x, lines_ - 1, -1)}; }

  private:
    Byte* Row(int y) { return solid_.data() + static_cast<std::size_t>(y) * padded_; }
    bool IsSolid(int x, int y) const {
        return solid_[static_cast<std::size_t>(y) * padded_ + static_cast<std::size_t>(x)];
    }

    int FindInColumn(int x, int from, int step) const {
        for (int y = from, left = lines_ - run_; left >= 0; y += step, --left) {
            if (!IsSolid(x, y)) continue;
            int count = 0;
            for (int i = 0; i < run_; ++i) count += IsSolid(x, y + i * step);
            if (count >= enough_) return y;
        }
        return -1;
    }

    const int run_;
    const Byte enough_;
    const int lines_;
    const std::size_t padded_;
    Bytes solid_;  // what belongs to a run of its row
    std::vector<Ends> rows_;
};

// Light print on a dark sheet: nothing at all between its lines.
bool IsText(const Solids& solids, int lines) {
    constexpr int leastLines = 6, leastShare = 4;  // 1 / 4
    int first = -1, last = -1, gaps = 0, empty = 0;
    for (int y = 0; y < lines; ++y) {
        if (solids.InRow(y).first < 0) continue;
        if (first < 0) first = y;
        if (last >= 0 && y > last + 1) ++gaps, empty += y - last - 1;
        last = y;
    }
    // When 40 rows lie between the first and the last, more than 10 must be empty, in at least 6
    // gaps. A sheet without gaps is no text, nor is an empty picture.
    return gaps >= leastLines && leastShare * empty > last - first;
}

}  // namespace

void BackingContrast::ReadRow(int y, std::uint8_t* contrast) const {
    const Byte* row = image_.Row(y);
    if (image_.bits == 1 && backing_.empty()) {
        UnpackPixels(row, image_.width, contrast);  // black is 255
        if (!isDark_) Invert(contrast, image_.width);
        return;
    }
    // Declared out here because `row` points into it until the end of the method.
    Bytes dots;
    if (image_.bits == 1) {
        dots.resize(static_cast<std::size_t>(image_.width));
        UnpackPixels(row, image_.width, dots.data());
        for (Byte& dot : dots) dot = static_cast<Byte>(~dot);  // black has no light
        row = dots.data();
    }
    if (backing_.empty())
        TakeLevels(row, image_.width, image_.bits, isDark_ ? 255 : 0, contrast);
    else
        TakeDistances(row, image_.width, image_.bits, backing_.data(), contrast);
}

// Must give for one dot what ReadRow gives for a row, so a change to one of them is needed in the
// other.
int BackingContrast::At(int x, int y) const {
    const Byte* row = image_.Row(y);
    const auto of = [&](int level) {
        if (!backing_.empty()) return std::abs(level - backing_[static_cast<std::size_t>(x)]);
        return isDark_ ? 255 - level : level;
    };
    if (image_.bits == 1) return of(IsBlack(row, x) ? 0 : 255);
    if (image_.bits == 8) return of(row[x]);
    return std::max({of(row[3 * x]), of(row[3 * x + 1]), of(row[3 * x + 2])});
}

// Most of what stands out is neither black nor white.
bool BackingContrast::LooksDithered() const {
    constexpr int thinning = 8;
    if (image_.bits != 1) return false;
    PlaceReader reader(*this, halftoneDots, halftoneDots);
    Bytes places(static_cast<std::size_t>(image_.width / halftoneDots));
    std::ptrdiff_t light = 0, seen = 0;
    // Reads one row of places out of 8, and none that would go beyond the last line.
    for (int y = 0; y + halftoneDots <= image_.lines; y += thinning * halftoneDots) {
        reader.Read(y, places.data());
        light += std::ranges::count(places, 255);
        seen += std::ranges::count_if(places, [](Byte level) { return level > 0; });
    }
    // With 100 places that stand out, 49 full ones mean dithering and 50 don't. An image in which
    // nothing stands out is not dithered.
    return seen > 2 * light;
}

std::optional<OutlineSearch> OutlineSearch::On(const BackingContrast& contrast, int dotsPerInch, int accuracy,
                                               bool byMost) {
    const PixelRows& image = contrast.Image();
    const int finest = contrast.IsHalftone() ? halftoneDots : 1;
    // Rounded down to a power of two, which PlaceReader needs: 300 dots per inch with an accuracy
    // of 50 make 6, and so 4.
    const int step =
        static_cast<int>(std::bit_floor(static_cast<unsigned>(std::max(dotsPerInch / accuracy, finest))));
    if (std::min(image.width, image.lines) < 2 * step) return std::nullopt;
    const SmallPicture seen(contrast, step);
    SmallPicture picture = LevelledOut(seen);
    const auto limits = LimitsOfBacking(picture, contrast.LightestBacking(), byMost);
    // Nothing in a byte is higher than 255, so no paper could stand out.
    if (!limits || limits->backing >= 255) return std::nullopt;
    // Looked for in `seen`, because levelling and taking a frame away lower places, which could
    // then pass for dark print.
    LineDots print = FindPrint(seen, limits->lowest);
    if (limits->frame > limits->backing) TakeFrameAway(picture, *limits);
    const int fewest = contrast.IsHalftone() ? 3 : 2;  // of its wide places a fine line may touch two
    // At 300 dots per inch 1.5 mm are 17.7 dots, with a step of 4 about 4.4 places, so a run is 5.
    const int run = std::max(fewest, static_cast<int>(std::ceil(dotsPerInch * 1.5 / 25.4 / step)));
    return OutlineSearch(std::move(picture), std::move(print), step, limits->backing, run);
}

// The part is in dots and must not start left of or above the image, as just its far sides are
// clamped. Places that it touches are set to 0 and so count as backing.
void OutlineSearch::LeaveOut(const RECT& part) {
    const int right = std::min(part.right / step_ + 1, picture_.width),
              bottom = std::min(part.bottom / step_ + 1, picture_.lines);
    for (int y = part.top / step_; y < bottom; ++y)
        std::fill(picture_.Row(y) + part.left / step_, picture_.Row(y) + right, Byte{0});
    std::erase_if(print_, [&](const LineDot& place) {  // between letters
        return place.along * step_ >= part.left && place.along < right && place.across * step_ >= part.top &&
               place.across < bottom;
    });
}

std::optional<PageOutline> OutlineSearch::Find() const {
    const Solids solids(picture_, backing_, run_);
    if (IsText(solids, picture_.lines)) return std::nullopt;
    PageOutline outline{.step = step_, .print = print_, .edges = {}, .beyond = {}};
    const auto note = [&](PageSide side, int along, int across, int size) {
        // Where the sheet reaches the image's border its edge isn't seen, so such places go to
        // `beyond` and not to `edges`.
        const bool isAtBorder = across == (Inwards(side) > 0 ? 0 : size - 1);
        (isAtBorder ? outline.beyond : outline.edges)[side].push_back(
            {static_cast<float>(along), static_cast<float>(across)});
    };
    // If no row has anything solid these stay crossed, the loop over the columns doesn't run, and
    // the result is nothing.
    int left = picture_.width, right = -1;
    for (int y = 0; y < picture_.lines; ++y) {
        const auto [first, last] = solids.InRow(y);
        if (first < 0) continue;
        // On the left and right `along` is the negated row, so row 10 is noted as -10; on the top
        // and bottom it is the column itself.
        note(PageLeft, -y, first, picture_.width);
        note(PageRight, -y, last, picture_.width);
        left = std::min(left, first);
        right = std::max(right, last);
    }
    for (int x = left; x <= right; ++x) {
        const auto [first, last] = solids.InColumn(x);
        if (first < 0 || last < 0) continue;
        note(PageTop, x, first, picture_.lines);
        note(PageBottom, x, last, picture_.lines);
    }
    constexpr std::size_t leastEdge = 16;  // places
    const auto isLong = [&](PageSide side) {
        return outline.edges[side].size() + outline.beyond[side].size() >= leastEdge;
    };
    // Left and right are noted in pairs, and so are top and bottom, so one side of each pair tells
    // the length of both.
    return isLong(PageTop) && isLong(PageLeft) ? std::optional(std::move(outline)) : std::nullopt;
}
