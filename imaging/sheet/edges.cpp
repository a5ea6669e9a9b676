#include "imaging/sheet/edges.h"

#include <algorithm>
#include <numbers>
#include <utility>

#include "imaging/line_fit.h"

namespace {

// The outermost line that holds enough of the outline.
std::optional<Edge> FindEdge(const LineDots& dots, const LineDots& beyond, double slope, int inwards,
                             bool isBitonal) {
    constexpr double width = 1.6;          // places between which the dots of a line lie
    constexpr double rounding = 0.5;       // a line that leaves the image touches its border, too
    constexpr std::size_t share = 20;      // 5 %
    constexpr std::size_t longShare = 40;  // percent
    constexpr std::size_t strays = 8;      // 1 / 8
    const auto depthOf = [&](const LineDot& dot) { return inwards * (dot.across - slope * dot.along); };
    const std::size_t enough = std::max<std::size_t>((dots.size() + beyond.size()) / share, 4);
    std::vector<double> depths(dots.size());
    std::ranges::transform(dots, depths.begin(), depthOf);
    std::ranges::sort(depths);
    std::size_t first = 0;
    while (first + enough <= depths.size() && depths[first + enough - 1] - depths[first] > width) ++first;
    const bool isSeen = first + enough <= depths.size();

    if (beyond.size() >= enough) {
        constexpr std::ptrdiff_t lineOfDust = 3;  // across the image
        LineDots border = beyond;
        std::ranges::nth_element(border, border.begin() + lineOfDust, {}, depthOf);
        const LineDot& outermost = border[lineOfDust];
        if (!isSeen || depthOf(outermost) < depths[first] - rounding)
            return Edge{.dots = {outermost}, .isSeen = false};
    }
    if (isBitonal && strays * first > dots.size())  // a photograph that fades into the backing
        return Edge{.dots = {{0, 0}}, .isSeen = false};
    if (!isSeen) return std::nullopt;
    Edge edge{.dots = {}, .offset = inwards * (depths[first] + width / 2)};
    std::ranges::copy_if(dots, std::back_inserter(edge.dots),
                         [&](const LineDot& dot) { return edge.Distance(dot, slope) < width; });
    edge.share = static_cast<double>(edge.dots.size()) / static_cast<double>(dots.size() + beyond.size());
    edge.isOnly = 10 * edge.dots.size() >= 9 * dots.size();
    edge.isLong = 100 * edge.dots.size() >= longShare * (dots.size() + beyond.size());
    return edge;
}

// ---- The same in dots of the image

// The page's first dot in a row or column that crosses its edge: where the contrast changes most.
int FindStep(const BackingContrast& contrast, PageSide side, int along, int near, int reach) {
    const PixelRows& image = contrast.Image();
    const int length = IsLevel(side) ? image.lines : image.width;
    const int first = near - 2 * reach * Inwards(side);
    const auto at = [&](int i) {
        const int across = std::clamp(first + i * Inwards(side), 0, length - 1);
        return IsLevel(side) ? contrast.At(along, across) : contrast.At(across, along);
    };
    std::vector<int> sums{0};  // before each of the dots
    for (int i = 0; i < 4 * reach; ++i) sums.push_back(sums.back() + at(i));
    int most = -1, step = 0;
    for (int i = reach; i <= 3 * reach; ++i) {
        const auto sum = [&](int from) {
            return sums[static_cast<std::size_t>(from + reach)] - sums[static_cast<std::size_t>(from)];
        };
        const int change = std::abs(sum(i) - sum(i - reach));
        if (change > most) most = change, step = i;
    }
    return first + step * Inwards(side);
}

void Enlarge(Edge& edge, const BackingContrast& contrast, PageSide side, int step) {
    constexpr std::size_t enough = 250;  // dots that tell where an edge is
    const std::size_t thinning = edge.dots.size() / enough + 1;
    LineDots exact;
    for (std::size_t i = 0; i < edge.dots.size(); i += thinning) {
        const int along = static_cast<int>(std::abs(edge.dots[i].along)) * step +
                          static_cast<int>(i) % step;  // halftones repeat
        int across = static_cast<int>(edge.dots[i].across) * step + (Inwards(side) > 0 ? 0 : step - 1);
        if (edge.isSeen)
            across = FindStep(contrast, side, along, across, step + 1);
        else if (Inwards(side) < 0)
            across = (IsLevel(side) ? contrast.Image().lines : contrast.Image().width) - 1;
        exact.push_back({static_cast<float>(IsLevel(side) ? along : -along), static_cast<float>(across)});
    }
    edge.dots = std::move(exact);
}

// All edges have the same slope. What lies off a line doesn't count, closer each time. The slope that is given is about
// right, and the result is the best one.
double FitEdges(Edges& edges, double slope, double tolerance) {
    constexpr double closest = 1.5;
    for (Edge& edge : edges) {
        std::vector<double> offsets;
        for (const LineDot& dot : edge.dots) offsets.push_back(dot.across - slope * dot.along);
        const auto middle = offsets.begin() + static_cast<std::ptrdiff_t>(offsets.size() / 2);
        std::ranges::nth_element(offsets, middle);
        edge.offset = *middle;
    }
    for (bool isLast = false; !isLast; tolerance /= 2) {
        isLast = tolerance <= closest;
        std::array<LineFit, 4> fits;
        double slopes = 0, weights = 0;
        for (const PageSide side : pageSides) {
            LineFit& fit = fits[side];
            for (const LineDot& dot : edges[side].dots)
                if (edges[side].Distance(dot, slope) <= std::max(tolerance, closest))
                    fit.Add(dot.along, dot.across);
            if (!fit.HasSlope()) continue;
            slopes += fit.Slope() * fit.Weight();
            weights += fit.Weight();
        }
        if (weights > 0) slope = slopes / weights;
        for (const PageSide side : pageSides)
            if (fits[side].Count() > 0) edges[side].offset = fits[side].OffsetFor(slope);
    }
    return slope;
}

// ---- Paper or light

constexpr int millimetre = 4;  // in steps across an edge

// The mean contrast along an edge, so many steps inside it.
class Crossing {
  public:
    Crossing(const BackingContrast& contrast, const Edge& edge, PageSide side, double slope, int dotsPerInch)
        : contrast_(contrast), side_(side), step_(dotsPerInch / 25.4 / millimetre * std::hypot(1, slope)) {
        for (const LineDot& dot : edge.dots)
            if (edge.Distance(dot, slope) < 2 * step_ + 2)
                line_.push_back({dot.along, static_cast<float>(edge.offset + slope * dot.along)});
    }

    // So many steps inside the line paper begins, behind light that fades out beside it, too. Nothing when the page may go on
    // beyond the line, as in a shadow.
    std::optional<int> FindPaper() {
        constexpr int inside = 11 * millimetre;
        constexpr double leastContrast = 8, noise = 2;
        for (int i = -millimetre / 2; i < inside; ++i) {
            const auto level = FindMiddle(i);
            if (!level) continue;
            int place = i - millimetre;
            while (At(place) < *level) ++place;
            return place;
        }
        const bool isBackingBeside = IsSeen(-4 * millimetre) && At(-millimetre) - At(-4 * millimetre) < noise;
        return isBackingBeside && At(millimetre) - At(-millimetre) > leastContrast ? std::optional(0)
                                                                                   : std::nullopt;
    }

  private:
    // The level halfway to the paper, when it begins there: two millimetres hold the change, and it is lighter than all
    // before.
    std::optional<double> FindMiddle(int i) {
        constexpr double leastShare = 0.125, even = 0.4;  // lines of text change a page's light, too
        const double leastContrast = contrast_.IsHalftone() ? 24 : 8;  // which has steps of 16
        for (const int half : {millimetre / 4, millimetre / 2, millimetre}) {
            double before = At(i - half);
            for (int j = -millimetre; j < i - half; ++j) before = std::max(before, At(j));
            const double after = At(i + half), inside = At(i + half + 2 * millimetre),
                         change = after - before;
            if (IsSeen(i - half) && change > std::max(leastContrast, leastShare * before) &&
                before - At(i - 3 * half) < even * change && inside - after < even * change)
                return (before + std::max(after, inside)) / 2;
        }
        return std::nullopt;
    }

    int Rows() const { return contrast_.IsHalftone() ? halftoneDots : 1; }
    bool IsSeen(int i) { return 2 * Look(i).dots > line_.size() * static_cast<std::size_t>(Rows()); }
    double At(int i) {
        const Seen& seen = Look(i);
        return seen.dots > 0 || i >= 0 ? seen.mean : At(i + 1);
    }

    struct Seen {
        double mean = 0;
        std::size_t dots = 0;
        bool isKnown = false;
    };
    const Seen& Look(int i) {
        constexpr int outside = 5 * millimetre;
        Seen& seen = seen_[static_cast<std::size_t>(i + outside)];
        if (std::exchange(seen.isKnown, true)) return seen;
        const PixelRows& image = contrast_.Image();
        std::int64_t sum = 0;
        for (const LineDot& dot : line_) {
            const int along = static_cast<int>(std::abs(dot.along)),
                      near = static_cast<int>(std::lround(dot.across + i * step_ * Inwards(side_)));
            for (int across = near - Rows() / 2, end = across + Rows(); across < end; ++across) {
                const int x = IsLevel(side_) ? along : across, y = IsLevel(side_) ? across : along;
                if (x < 0 || y < 0 || x >= image.width || y >= image.lines) continue;
                sum += contrast_.At(x, y);
                ++seen.dots;
            }
        }
        if (seen.dots > 0) seen.mean = static_cast<double>(sum) / static_cast<double>(seen.dots);
        return seen;
    }

    const BackingContrast& contrast_;
    const PageSide side_;
    const double step_;
    LineDots line_;
    std::array<Seen, 20 * millimetre> seen_{};
};

// ---- All of them

std::ptrdiff_t CountLong(const Edges& edges) {
    return std::ranges::count_if(edges, [](const Edge& edge) { return edge.isSeen && edge.isLong; });
}

// Of a page that fills the image but for two wedges beside it.
bool HasTwoSides(const Edges& edges) {
    constexpr double leastShare = 0.2;
    const auto isSide = [&](PageSide side) {
        return edges[side].isSeen && edges[side].isOnly && edges[side].share > leastShare;
    };
    return (isSide(PageLeft) && isSide(PageRight)) || (isSide(PageTop) && isSide(PageBottom));
}

// Light and shadows end softly. Returns whether an edge isn't where it was.
bool LeaveOutLight(Edges& edges, const BackingContrast& contrast, double slope, int dotsPerInch) {
    const PixelRows& image = contrast.Image();
    bool hasChanged = false;
    for (const PageSide side : pageSides) {
        Edge& edge = edges[side];
        if (!edge.isSeen) continue;
        const auto paper = Crossing(contrast, edge, side, slope, dotsPerInch).FindPaper();
        if (paper && *paper <= 1) continue;
        hasChanged = true;
        if (!paper) {
            const int size = IsLevel(side) ? image.lines : image.width;
            const double border = Inwards(side) > 0 ? 0 : size - 1;
            const bool isInside = Inwards(side) * (edge.offset - border) > 0;
            edge.isSeen = false;
            // A corner of a page that lies askew may be outside.
            if (isInside) edge.dots = {{0, static_cast<float>(border)}};
        } else {
            const double inwards =
                *paper * dotsPerInch / 25.4 / millimetre * std::hypot(1, slope) * Inwards(side);
            for (LineDot& dot : edge.dots) {
                const auto near = static_cast<int>(std::lround(edge.offset + slope * dot.along + inwards));
                dot.across =
                    static_cast<float>(FindStep(contrast, side, static_cast<int>(std::abs(dot.along)), near,
                                                std::max(dotsPerInch / 50, 2)));
            }
        }
    }
    return hasChanged;
}

// Before a backing as white as the paper a short edge is a line of print. It tells how far the page goes, but no slope.
void LeaveOutPrint(Edges& edges, double slope) {
    for (const PageSide side : pageSides) {
        Edge& edge = edges[side];
        if (edge.isLong || !edge.isSeen) continue;
        const auto depthOf = [&](const LineDot& dot) {
            return Inwards(side) * (dot.across - slope * dot.along);
        };
        edge.dots = {*std::ranges::min_element(edge.dots, {}, depthOf)};
    }
}

std::optional<Edges> FindEdges(const PageOutline& outline, const BackingContrast& contrast, double slope) {
    Edges edges;
    for (const PageSide side : pageSides) {
        auto edge = FindEdge(outline.edges[side], outline.beyond[side], slope, Inwards(side),
                             contrast.Image().bits == 1);
        if (!edge) return std::nullopt;
        Enlarge(*edge, contrast, side, outline.step);
        edges[side] = std::move(*edge);
    }
    return edges;
}

}  // namespace

std::optional<Edges> FindEdges(const PageOutline& outline, const BackingContrast& contrast, int dotsPerInch) {
    constexpr double widest = 45, usual = 10, leastDrift = 0.5;
    constexpr float blur = 8;  // places
    double near = 0;
    std::optional<Edges> edges;
    const auto findWithin = [&](double most) {
        const double angle = FindLineAngle(outline.edges, most, blur).degrees;
        near = std::tan(angle * std::numbers::pi / 180);
        edges = FindEdges(outline, contrast, near);
        return std::abs(angle) <= usual || (edges && CountLong(*edges) > 1);
    };
    if (!findWithin(widest)) findWithin(usual);  // a single slanting line belongs to a picture
    if (!edges) return std::nullopt;
    const auto fit = [&](double about) {
        if (contrast.IsWhite()) LeaveOutPrint(*edges, about);
        const double slope = FitEdges(*edges, about, 2 * outline.step);
        const bool hasChanged = !contrast.IsWhite() && LeaveOutLight(*edges, contrast, slope, dotsPerInch);
        return hasChanged ? FitEdges(*edges, slope, 2 * outline.step) : slope;
    };
    double slope = fit(near);
    if (CountLong(*edges) <
        std::ssize(*edges)) {  // seen at an angle that was only about right, they look short
        edges = FindEdges(outline, contrast, slope);
        if (!edges) return std::nullopt;
        slope = fit(slope);
    }
    if (CountLong(*edges) == 0 && !HasTwoSides(*edges)) return std::nullopt;
    const PixelRows& image = contrast.Image();
    edges->slope = std::abs(slope) * std::max(image.width, image.lines) < leastDrift ? 0 : slope;
    return edges;
}
