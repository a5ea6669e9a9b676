#include "imaging/print_angle.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "imaging/bits.h"
#include "imaging/line_angle.h"
#include "imaging/row_loop.h"
#include "platform/drawing/light.h"

namespace {

using Level = std::uint8_t;
using Levels = std::vector<Level>;

// The light of every so many dots of a row.
template <typename LightAt>
void ReadLevels(int step, Levels& levels, LightAt lightAt) {
    for (std::size_t i = 0; i < levels.size(); ++i) levels[i] = lightAt(static_cast<int>(i) * step);
}

struct Print {
    const PixelRows& page;
    bool countsInk;

    void ReadRow(int y, int step, Levels& levels) const {
        const std::uint8_t* row = page.Row(y);
        const int flip = countsInk ? 255 : 0;
        if (page.bits == 1)
            ReadLevels(step, levels,
                       [=](int x) { return static_cast<std::uint8_t>(IsBlack(row, x) ? 0 : 255); });
        else if (page.bits == 24)
            ReadLevels(step, levels, [=](int x) {
                return static_cast<std::uint8_t>(LightOf(row[3 * x], row[3 * x + 1], row[3 * x + 2]) ^ flip);
            });
        else
            ReadLevels(step, levels, [=](int x) { return static_cast<std::uint8_t>(row[x] ^ flip); });
    }

    // By how much print is darker than the paper around it, be that white or old, in good light or in bad.
    Level Contrast() const {
        constexpr int places = 64, least = 8;
        const int right = std::max(page.width / places, 1), down = std::max(page.lines / places, 1);
        Levels all, row(static_cast<std::size_t>(page.width / right));
        for (int y = 0; y < page.lines; y += down) {
            ReadRow(y, right, row);
            all.insert(all.end(), row.begin(), row.end());
        }
        const auto middle = all.begin() + static_cast<std::ptrdiff_t>(all.size() / 2);
        std::ranges::nth_element(all, middle);
        return static_cast<Level>(std::max(*middle / 4, least));
    }
};

// Where light rises above what was before.
ROW_LOOP void FindRises(const Level* light, const Level* before, std::size_t count, Level contrast,
                        Level* rises) {
    for (std::size_t x = 0; x < count; ++x)
        rises[x] = static_cast<Level>(std::max(light[x], before[x]) - before[x]) > contrast;
}
ROW_LOOP void FindBeginnings(const Level* rises, const Level* before, std::size_t count, Level* beginnings) {
    for (std::size_t x = 0; x < count; ++x) beginnings[x] = rises[x] > before[x];
}
ROW_LOOP void FindChanges(const Level* light, const Level* before, std::size_t count, Level contrast,
                          Level* changes) {
    for (std::size_t x = 0; x < count; ++x)
        changes[x] = std::max(light[x], before[x]) - std::min(light[x], before[x]) > contrast;
}

// All that follows counts in hundredths of an inch, or in dots where these are larger. An edge may be blurred over so many.
constexpr std::size_t blur = 2;

// Where dark ends below.
LineDots FindLowerEdges(const Print& print, Level contrast, int dotsPerInch) {
    constexpr int thinning = 4;  // of the columns
    const int hundredth = std::max(dotsPerInch / 100, 1);
    const int rows = print.page.lines / hundredth;
    const auto columns = static_cast<std::size_t>(print.page.width / (hundredth * thinning));
    struct Row {
        Levels light, rises;
    };
    std::array<Row, blur + 1> latest;
    latest.fill({Levels(columns), Levels(columns)});
    Levels beginnings(columns);
    LineDots dots;
    for (int y = 0; y < rows; ++y) {
        const auto earlier = [&, number = static_cast<std::size_t>(y) + latest.size()](
                                 std::size_t by) -> Row& { return latest[(number - by) % latest.size()]; };
        auto& [light, rises] = earlier(0);
        print.ReadRow(y * hundredth, thinning * hundredth, light);
        if (y < static_cast<int>(blur)) continue;
        FindRises(light.data(), earlier(blur).light.data(), columns, contrast, rises.data());
        FindBeginnings(rises.data(), earlier(1).rises.data(), columns, beginnings.data());
        for (auto at = beginnings.begin(); (at = std::find(at, beginnings.end(), 1)) != beginnings.end();
             ++at)
            dots.push_back({static_cast<float>((at - beginnings.begin()) * thinning), static_cast<float>(y)});
    }
    return dots;
}

// The left or the right sides of what is printed. What goes on from row to row is one thing and gives one dot,
// be it a letter, a pen's stroke or the shadow of a binding. So many letters make a margin, and a stroke alone
// tells nothing.
class Sides {
  public:
    void Add(int x, int y) {
        constexpr int near = 3;
        const bool isBlurred = !row_.empty() && x - row_.back() <= near;
        if (isBlurred) return;
        while (next_ < rowBefore_.size() && rowBefore_[next_] < x - near) ++next_;
        const bool goesOn = next_ < rowBefore_.size() && rowBefore_[next_] <= x + near;
        if (!goesOn) dots_.push_back({-static_cast<float>(y), static_cast<float>(x)});
        row_.push_back(x);
    }
    void EndRow() {
        std::swap(rowBefore_, row_);
        row_.clear();
        next_ = 0;
    }
    LineDots& Dots() { return dots_; }

  private:
    std::vector<int> rowBefore_, row_;
    std::size_t next_ = 0;  // in the row before
    LineDots dots_;
};

struct SidesOfPrint {
    LineDots left, right;  // of each thing
    LineDots first, last;  // the outermost of each row
};

SidesOfPrint FindSides(const Print& print, Level contrast, int dotsPerInch) {
    constexpr int thinning = 4;     // of the rows
    constexpr int narrowest = 100;  // else it may be a pen's stroke
    const int hundredth = std::max(dotsPerInch / 100, 1);
    const int rows = print.page.lines / hundredth;
    const auto columns = static_cast<std::size_t>(print.page.width / hundredth);
    if (columns <= blur) return {};
    Sides left, right;
    SidesOfPrint sides;
    Levels light(columns), changes(columns - blur);
    for (int y = 0; y < rows; y += thinning) {
        print.ReadRow(y * hundredth, hundredth, light);
        FindChanges(light.data() + blur, light.data(), changes.size(), contrast, changes.data());
        int first = -1, last = -1;
        for (auto at = changes.begin(); (at = std::find(at, changes.end(), 1)) != changes.end(); ++at) {
            const std::ptrdiff_t x = at - changes.begin();
            last = static_cast<int>(x);
            if (first < 0) first = last;
            (light[x + blur] < light[x] ? left : right).Add(last, y);
        }
        // What goes on beyond the image has no side there.
        const auto add = [y](LineDots& dots, int x) {
            dots.push_back({-static_cast<float>(y), static_cast<float>(x)});
        };
        if (last - first >= narrowest && first > 0) add(sides.first, first);
        if (last - first >= narrowest && last < std::ssize(changes) - 1) add(sides.last, last);
        left.EndRow();
        right.EndRow();
    }
    sides.left = std::move(left.Dots()), sides.right = std::move(right.Dots());
    return sides;
}

}  // namespace

// All edges are witnesses, and the angle wins on which most of them agree.
std::optional<double> AskPrint(const PixelRows& page, int dotsPerInch, bool countsInk, PrintEdges first) {
    constexpr double widest = 10, clear = 1.7;
    constexpr double enough = 0.1, many = 12;  // full lines; a short column of figures is a tenth of one
    constexpr int fullLine = 50;               // dots of a line of text across the page
    const Print print{page, countsInk};
    const Level contrast = print.Contrast();
    std::array<LineDots, 3> witnesses{FindLowerEdges(print, contrast, dotsPerInch)};
    const auto ask = [&](std::span<const LineDots> some, double agreeing) {
        const LineAngle angle = FindLineAngle(some, widest, blur, fullLine);
        const bool isTold = angle.fullLines > agreeing && angle.clarity > clear;
        return isTold ? std::optional(angle.degrees) : std::nullopt;
    };
    if (first == PrintEdges::Lines)
        if (const auto angle = ask(std::span(witnesses).first(1), many)) return angle;
    SidesOfPrint sides = FindSides(print, contrast, dotsPerInch);
    witnesses[1] = std::move(sides.left), witnesses[2] = std::move(sides.right);
    if (first == PrintEdges::Uprights)
        if (const auto angle = ask(std::span(witnesses).last(2), many)) return angle;
    if (const auto angle = ask(witnesses, enough)) return angle;
    // A photograph, the more so in black and white, is full of edges that lie anyhow.
    // Its own sides are straight.
    constexpr double straight = 5;
    constexpr std::size_t least = 50;  // rows on both sides
    const std::array outermost{std::move(sides.first), std::move(sides.last)};
    if (outermost[0].size() + outermost[1].size() < least) return std::nullopt;
    const LineAngle angle = FindLineAngle(outermost, widest, blur);
    return angle.clarity > straight ? std::optional(angle.degrees) : std::nullopt;
}

double FindPrintAngle(const PixelRows& page, int dotsPerInch, bool countsInk, PrintEdges first) {
    return AskPrint(page, dotsPerInch, countsInk, first).value_or(0);
}
