/*
 * Finds the angle at which dots fall most sharply into lines, by scoring one angle after another.
 * For each, Bins shifts the dots by the slope, counts them in bins across the lines and adds up
 * how abruptly the counts change. FindLineAngle sweeps the range with wide bins and fewer dots,
 * then looks closely around the best places with bins of width 1. It also tells how far the best
 * angle of the sweep stands out from the usual one.
 */
#include "imaging/line_angle.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <utility>

namespace {

constexpr double degree = std::numbers::pi / 180;

struct Range {
    float low = 0, high = 0;
    void Add(float value) {
        low = std::min(low, value);
        high = std::max(high, value);
    }
};

struct Group {
    explicit Group(const LineDots& lineDots) : dots(lineDots) {
        // A Range starts at 0, so across is first set to a dot's own value; along keeps 0 within
        // its range.
        if (!dots.empty()) across = {dots[0].across, dots[0].across};
        for (const LineDot& dot : dots) {
            along.Add(dot.along);
            across.Add(dot.across);
        }
    }
    // Refers to the caller's dots, which must outlive the Bins.
    const LineDots& dots;
    Range along, across;
};

// Seen from an angle, each dot falls into the bin of its line.
class Bins {
  public:
    Bins(std::span<const LineDots> groups, int fullLine)
        : groups_(groups.begin(), groups.end()), fullLine_(fullLine) {
        for (const Group& group : groups_) longest_ = std::max(longest_, group.along.high - group.along.low);
    }

    void SetFullLine(int dots) { fullLine_ = dots; }
    // By so many degrees, the ends of the longest line drift apart by the width of a bin.
    double Step(float width) const { return std::atan(width / longest_) / degree; }

    // Full bins beside empty ones are sharp lines.
    int Sharpness(double degrees, float width, int thinning) {
        const float slope = static_cast<float>(std::tan(degrees * degree)), perDot = 1 / width;
        const int most = fullLine_ / thinning;
        int sum = 0;
        for (const auto& [dots, along, across] : groups_) {
            // No dot falls below low at this slope, so bin numbers can't be negative.
            const float low = across.low - std::max(slope * along.low, slope * along.high),
                        high = across.high - std::min(slope * along.low, slope * along.high);
            counts_.assign(static_cast<std::size_t>((high - low) / width) + 3, 0);  // empty ones at both ends
            int* const counts = counts_.data() + 1;
            for (std::size_t i = 0; i < dots.size(); i += static_cast<std::size_t>(thinning))
                ++counts[static_cast<int>((dots[i].across - slope * dots[i].along - low) * perDot)];
            for (std::size_t i = 1; i < counts_.size(); ++i) {
                // Ten dots in one bin between empty ones give 100 + 100; spread over two bins,
                // five each, they give 25 + 25. The cap limits what one long line can add.
                const int change = std::min(std::abs(counts_[i] - counts_[i - 1]), most);
                sum += change * change;
            }
        }
        return sum;
    }

  private:
    std::vector<Group> groups_;
    int fullLine_;
    float longest_ = 1;
    std::vector<int> counts_;
};

}  // namespace

// Some of the dots tell where it may be, all of them which place is right. Lines that are about as sharp at 0 lie there.
LineAngle FindLineAngle(std::span<const LineDots> groups, double widest, float blur, int fullLine) {
    constexpr int some = 1000, many = 2000, leastOfLine = 16;  // dots
    constexpr std::size_t places = 4;
    constexpr double alike = 0.95;
    struct Look {
        double degrees;
        int sharpness;
    };
    const auto isSharper = [](const Look& a, const Look& b) { return a.sharpness > b.sharpness; };
    int count = 0;
    for (const LineDots& dots : groups) count += static_cast<int>(dots.size());
    // With 10000 dots, 1000 wanted and a fullLine of 320, each 11th dot is used. The result must
    // not be 0, as Sharpness divides by it, so fullLine has to be at least 16.
    const auto thinningTo = [&](int wanted) { return std::min(count / wanted + 1, fullLine / leastOfLine); };
    const int coarse = thinningTo(some), fine = thinningTo(many);
    Bins bins(groups, fullLine);
    std::vector<Look> looks;
    const double step = bins.Step(blur);
    for (double degrees = -widest; degrees <= widest; degrees += step)
        looks.push_back({degrees, bins.Sharpness(degrees, blur, coarse)});
    const auto middle = looks.begin() + static_cast<std::ptrdiff_t>(looks.size() / 2);
    // The median has to be read before partial_sort moves the looks again.
    std::ranges::nth_element(looks, middle, isSharper);
    const int usual = std::max(middle->sharpness, 1);
    const auto end = looks.begin() + static_cast<std::ptrdiff_t>(std::min(places, looks.size()));
    std::partial_sort(looks.begin(), end, looks.end(), isSharper);
    // A full line in one bin adds its thinned count squared twice, for the rise and for the fall:
    // 100 dots thinned by 5 make 800. fullLines is the excess over the median in that unit.
    const double clarity = double{1} * looks.front().sharpness / usual,
                 ofFullLine = 2 * std::pow(double{1} * fullLine / coarse, 2),
                 fullLines = (looks.front().sharpness - usual) / ofFullLine;

    Look best{0, 0};
    const double closer = bins.Step(1) / 2;
    const auto lookAround = [&](double place, double reach) {
        for (double degrees = place - reach; degrees <= place + reach; degrees += closer)
            best = std::min(best, {degrees, bins.Sharpness(degrees, 1, fine)}, isSharper);
    };
    // Half a step to each side covers the gaps between the looks of the sweep.
    for (auto place = looks.begin(); place != end; ++place) lookAround(place->degrees, step / 2);
    const auto isAlikeUpright = [&] { return bins.Sharpness(0, 1, fine) >= alike * best.sharpness; };
    bool isUpright = isAlikeUpright();
    // Long lines have looked as sharp a little beside their angle. The place is known, so all dots count now.
    if (fullLine < everyDot) {
        const double near = 2 * step;
        // Decided while best still holds the capped result, which the next lines replace.
        const bool mayBeUpright = isUpright || std::abs(best.degrees) <= near;
        bins.SetFullLine(everyDot);
        // Scores without the cap can't be compared with the earlier ones, so best starts again
        // from 0; its old angle is the place to look around.
        lookAround(std::exchange(best, {0, 0}).degrees, near);
        isUpright = mayBeUpright && isAlikeUpright();
    }
    return {isUpright ? 0 : best.degrees, clarity, fullLines};
}
