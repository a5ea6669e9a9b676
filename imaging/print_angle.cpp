#include "imaging/print_angle.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <span>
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

// The left or the right ends of what is printed. Letters are slanted and round, so a line of them has one end, its outermost.
class Margin {
  public:
    explicit Margin(bool isRight) : isRight_(isRight) {}

    void Add(int x, int y) {
        constexpr int near = 12;
        const auto line =
            std::ranges::find_if(open_, [x](const Line& other) { return std::abs(other.x - x) <= near; });
        if (line == open_.end()) {
            open_.push_back({x, y, y});
            return;
        }
        line->x = isRight_ ? std::max(line->x, x) : std::min(line->x, x);
        line->last = y;
    }
    void EndRow(int y) {
        constexpr int apart = 3, highest = 8;
        std::erase_if(open_, [&](const Line& line) {
            const bool isOver = y - line.last > apart || y - line.first >= highest;
            if (isOver)
                dots_.push_back(
                    {-static_cast<float>(line.first + line.last) / 2, static_cast<float>(line.x)});
            return isOver;
        });
    }
    const LineDots& Dots() const { return dots_; }

  private:
    struct Line {
        int x, first, last;
    };
    const bool isRight_;
    std::vector<Line> open_;
    LineDots dots_;
};

// Where print begins and ends beside wide gaps: paragraphs, columns of figures, photographs. A stroke of a pen may lie as it likes.
std::array<LineDots, 2> FindMargins(const Print& print, Level contrast, int dotsPerInch) {
    constexpr std::ptrdiff_t gap = 25, widestStroke = 12;
    struct Part {
        std::ptrdiff_t first, last;
        bool begins, ends;
        bool IsStroke() const { return begins && ends && last - first < widestStroke; }
    };
    std::vector<Part> parts;  // of a row
    const int hundredth = std::max(dotsPerInch / 100, 1);
    const int rows = print.page.lines / hundredth;
    const auto columns = static_cast<std::size_t>(print.page.width / hundredth);
    Margin left(false), right(true);
    if (columns <= blur) return {};
    Levels light(columns), changes(columns - blur);
    for (int y = 0; y < rows; ++y) {
        print.ReadRow(y * hundredth, hundredth, light);
        FindChanges(light.data() + blur, light.data(), changes.size(), contrast, changes.data());
        const auto isDarker = [&](std::ptrdiff_t x) { return light[x + blur] < light[x]; };
        std::ptrdiff_t first = 0, last = -gap - 1;
        parts.clear();
        for (auto at = changes.begin();; ++at) {
            at = std::find(at, changes.end(), 1);
            const std::ptrdiff_t x = at - changes.begin();
            const bool isEnd = at == changes.end();
            if (isEnd || x - last > gap) {
                if (last >= 0) parts.push_back({first, last, isDarker(first), !isDarker(last)});
                first = x;
            }
            if (isEnd) break;
            last = x;
        }
        // Rules and frames have another beside them.
        const bool hasRules = std::ranges::count_if(parts, &Part::IsStroke) > 1;
        for (const Part& part : parts) {
            if (part.IsStroke() && !hasRules) continue;
            // What goes on beyond the image has no side there.
            if (part.begins && part.first > 0) left.Add(static_cast<int>(part.first), y);
            if (part.ends && part.last < std::ssize(changes) - 1) right.Add(static_cast<int>(part.last), y);
        }
        left.EndRow(y);
        right.EndRow(y);
    }
    return {left.Dots(), right.Dots()};
}

// The dots of a side that lie on one line.
std::span<const LineDot> FindFullestLine(LineDots& dots, double slope) {
    constexpr double width = 3;
    const auto place = [slope](const LineDot& dot) { return dot.across - slope * dot.along; };
    std::ranges::sort(dots, {}, place);
    std::span<const LineDot> fullest;
    for (auto from = dots.begin(), end = from; from != dots.end(); ++from) {
        while (end != dots.end() && place(*end) <= place(*from) + width) ++end;
        if (end - from > std::ssize(fullest)) fullest = {from, end};
    }
    return fullest;
}

// Short lines are too coarse to be told by their sharpness alone, so the straightest through their dots counts.
LineAngle FindMarginAngle(std::array<LineDots, 2> sides, double widest) {
    constexpr std::size_t least = 16, few = 30;
    constexpr double degree = std::numbers::pi / 180, most = 0.8, coarse = 1;
    const std::size_t count = sides[0].size() + sides[1].size();
    if (count < least) return {};
    LineAngle angle = FindLineAngle(sides, widest, blur);
    std::size_t onLines = 0;
    double shared = 0, spread = 0;
    for (LineDots& dots : sides) {
        const auto line = FindFullestLine(dots, std::tan(angle.degrees * degree));
        onLines += line.size();
        double along = 0, across = 0;
        for (const LineDot& dot : line) along += dot.along / line.size(), across += dot.across / line.size();
        for (const LineDot& dot : line) {
            shared += (dot.along - along) * (dot.across - across);
            spread += (dot.along - along) * (dot.along - along);
        }
    }
    if (count < few && onLines < most * count) return {};  // words that stand anywhere
    const double straight = spread > 0 ? std::atan(shared / spread) / degree : 0;
    if (angle.degrees != 0 && std::abs(straight - angle.degrees) < coarse) angle.degrees = straight;
    return angle;
}

}  // namespace

double FindPrintAngle(const PixelRows& page, int dotsPerInch, bool countsInk, PrintEdges edges) {
    constexpr double clear = 2, beyondDoubt = 5, alike = 0.3, widest = 10;
    constexpr std::size_t leastDots = 150;
    const Print print{page, countsInk};
    const Level contrast = print.Contrast();
    const LineDots lower = FindLowerEdges(print, contrast, dotsPerInch);
    const LineAngle lines = lower.size() < leastDots ? LineAngle{} : FindLineAngle({&lower, 1}, widest, blur);
    if (edges == PrintEdges::Lines && lines.clarity > beyondDoubt) return lines.degrees;
    const LineAngle margins = FindMarginAngle(FindMargins(print, contrast, dotsPerInch), widest);
    const bool agree =
        std::abs(margins.degrees - lines.degrees) < alike && std::min(margins.clarity, lines.clarity) > clear;
    const bool isUpright =
        agree && edges != PrintEdges::Both ? edges == PrintEdges::Uprights : margins.clarity > lines.clarity;
    const LineAngle& angle = isUpright ? margins : lines;
    return angle.clarity > clear ? angle.degrees : 0;
}
