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
    std::size_t length = 0;  // what of it runs that way; 0: not found
};

// Least squares; an entry below 0 is none.
LineFit FitLine(std::span<const int> profile) {
    LineFit fit;
    for (std::size_t i = 0; i < profile.size(); i++) {
        if (profile[i] >= 0) fit.Add(static_cast<double>(i), profile[i]);
    }
    return fit;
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
    // On a nearly level side many places are as far out as the corner.
    const int corner = cornerIsSmallest ? std::ranges::min(stretch) : std::ranges::max(stretch);
    const auto before = stretch.rend() - std::find(stretch.rbegin(), stretch.rend(), corner);
    const auto behind = stretch.end() - std::ranges::find(stretch, corner);
    return before > behind ? stretch.first(static_cast<std::size_t>(before))
                           : stretch.last(static_cast<std::size_t>(behind));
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
    for (std::size_t i = 0; i < count; i++) slopes[i] = FitLine(segment(i)).Slope();

    // A torn corner or a fold runs another way than most of the edge.
    std::vector<double> sorted = slopes;
    std::ranges::nth_element(sorted, sorted.begin() + static_cast<std::ptrdiff_t>(count / 2));
    const double median = sorted[count / 2];
    const double tolerance = std::max(0.1 * std::abs(median), 0.05);
    std::size_t fitting = count;
    for (std::size_t i = 0; i < count; i++) {
        if (std::abs(median - slopes[i]) <= tolerance) continue;
        std::ranges::fill(segment(i), -1);
        --fitting;
    }
    const LineFit most = FitLine(side);
    for (std::size_t i = 0; i < side.size(); i++) {  // where a tear ends within a segment
        if (std::abs(side[i] - most.Offset() - most.Slope() * static_cast<double>(i)) > 1) side[i] = -1;
    }
    const double slope = FitLine(side).Slope();
    if (std::abs(slope) > 1)
        return {};  // of a long strip that lies aslant, the side next to this one is longer
    return {slope, fitting * length};
}

// As far as can be told: short edges are less exact.
bool RunAlike(const Edge& a, const Edge& b) {
    const std::size_t shorter = std::min(a.length, b.length);
    return shorter > 0 && std::abs(a.slope - b.slope) <= 0.005 + 0.5 / static_cast<double>(shorter);
}

}  // namespace

double EstimateSkew(const Page& search) {
    EdgeProfiles edges = FindEdges(search);
    Edge found[] = {FitEdge(edges.top, 0, search.dpiX), FitEdge(edges.bottom, search.height - 1, search.dpiX),
                    FitEdge(edges.left, 0, search.dpiY), FitEdge(edges.right, search.width - 1, search.dpiY)};
    for (Edge& upright : std::span(found).last(2)) upright.slope = -upright.slope;

    // What most of the paper's outline agrees on; long edges tell it best.
    constexpr double leastShare = 0.2;
    double skew = 0, most = 0;
    for (const Edge& candidate : found) {
        double sum = 0, weights = 0, length = 0;
        for (const Edge& edge : found) {
            if (!RunAlike(edge, candidate)) continue;
            const double weight = std::pow(static_cast<double>(edge.length), 3);
            sum += edge.slope * weight;
            weights += weight;
            length += static_cast<double>(edge.length);
        }
        if (length <= most) continue;
        most = length;
        skew = sum / weights;
    }
    const bool isEdge =
        most > leastShare * std::max(search.width, search.height);  // else it's a folded corner
    return isEdge ? skew : 0;
}
