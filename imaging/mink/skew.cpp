// The skew of a page, from its four edges.
#include <algorithm>
#include <cmath>
#include <span>

#include "imaging/line_fit.h"
#include "imaging/mink/edges.h"
#include "imaging/mink/filters.h"

namespace {

struct Edge {
    double slope = 0;
    int deviation = 100;     // percent of its length that runs another way
    std::size_t length = 0;  // 0: not found
};

// Least squares; an entry below 0 is none.
double FitSlope(std::span<const int> profile) {
    LineFit fit;
    for (std::size_t i = 0; i < profile.size(); i++) {
        if (profile[i] >= 0) fit.Add(static_cast<double>(i), profile[i]);
    }
    return fit.Slope();
}

std::span<int> LongestStretch(std::span<int> profile) {
    std::span<int> longest;
    const auto isEntry = [](int entry) { return entry >= 0; };
    for (auto at = profile.begin(); at != profile.end();) {
        const auto first = std::find_if(at, profile.end(), isEntry);
        at = std::find_if_not(first, profile.end(), isEntry);
        if (static_cast<std::size_t>(at - first) > longest.size()) longest = {first, at};
    }
    return longest;
}

// The page's side between two corners: a profile falls towards one corner and rises behind it.
std::span<int> LongerSide(std::span<int> profile, std::size_t centimetre, bool cornerIsSmallest) {
    std::span<int> stretch = LongestStretch(profile);
    if (stretch.size() <= 2 * centimetre) return {};
    stretch = stretch.subspan(centimetre, stretch.size() - 2 * centimetre);  // corners are often bent
    const auto corner =
        cornerIsSmallest ? std::ranges::min_element(stretch) : std::ranges::max_element(stretch);
    const auto before = static_cast<std::size_t>(corner - stretch.begin());
    return before > stretch.size() - 1 - before ? stretch.first(before) : stretch.subspan(before);
}

// `border` is the entry of a page that reaches the image's border: no edge to see there.
Edge FitEdge(std::vector<int>& profile, int border, int dpi) {
    std::ranges::replace(profile, border, -1);
    const std::size_t centimetre = std::max(1, static_cast<int>(dpi * 100LL / 254));
    const std::span<int> side = LongerSide(profile, centimetre, border == 0);
    if (side.size() < 2) return {};

    const std::size_t count = (side.size() / centimetre) | 1;  // odd, so that there is a median
    const std::size_t length = side.size() / count;
    const auto segment = [&](std::size_t i) { return side.subspan(i * length, length); };
    std::vector<double> slopes(count);
    for (std::size_t i = 0; i < count; i++) slopes[i] = FitSlope(segment(i));

    // A torn corner or a fold runs another way than most of the edge.
    std::vector<double> sorted = slopes;
    std::ranges::nth_element(sorted, sorted.begin() + static_cast<std::ptrdiff_t>(count / 2));
    const double median = sorted[count / 2];
    const auto deviates = [&](double slope) {
        return std::abs(median != 0 ? (median - slope) / median : slope) * 100 > 10;
    };
    const auto deviating = static_cast<std::size_t>(std::ranges::count_if(slopes, deviates));
    const int deviation = static_cast<int>(deviating * 100 / count);
    for (std::size_t i = 0; i < count && deviation <= 35; i++) {
        if (deviates(slopes[i])) std::ranges::fill(segment(i), -1);
    }
    const double slope = FitSlope(side);
    if (std::abs(slope) > 1) return {};  // of a long strip that lies aslant, the side next to this one is longer
    return {slope, deviation, side.size()};
}

const Edge& Straighter(const Edge& a, const Edge& b) {
    return b.deviation < a.deviation ? b : a;
}

// The cosine of the angle between two edges.
double Parallelism(const Edge& a, const Edge& b) {
    if (!a.length || !b.length) return 0;
    return std::abs(a.slope * b.slope + 1) / (std::hypot(a.slope, 1) * std::hypot(b.slope, 1));
}

}  // namespace

double EstimateSkew(const Page& search) {
    EdgeProfiles edges = FindEdges(search);
    const Edge top = FitEdge(edges.top, 0, search.dpiX);
    const Edge bottom = FitEdge(edges.bottom, search.height - 1, search.dpiX);
    const Edge left = FitEdge(edges.left, 0, search.dpiY);
    const Edge right = FitEdge(edges.right, search.width - 1, search.dpiY);
    const Edge &level = Straighter(top, bottom), &upright = Straighter(left, right);
    const bool isLevel =
        !upright.length || (level.length && Parallelism(top, bottom) >= Parallelism(left, right));
    const double skew = isLevel ? level.slope : -upright.slope;

    // What runs the same way makes it more exact, long edges most of all.
    double sum = 0, weights = 0;
    for (const auto& [edge, slope] :
         {std::pair{top, top.slope}, {bottom, bottom.slope}, {left, -left.slope}, {right, -right.slope}}) {
        if (std::abs(slope - skew) > 0.01) continue;
        const double weight = std::pow(static_cast<double>(edge.length), 3);
        sum += slope * weight;
        weights += weight;
    }
    return weights > 0 ? sum / weights : skew;
}
