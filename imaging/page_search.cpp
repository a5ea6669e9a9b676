/*
 * Finds the turned rectangle that a page covers in an image, and trims or clips it for those who
 * copy it. Four straight edges are picked from a coarse outline, a single dot standing in where
 * the page runs off the image, and are then located to the dot. One slope is fitted to all four;
 * edges that turn out to be soft light are moved and the fit is repeated. The result is dropped
 * when it is small, has no long edge left or has print around it. Torn corners are measured last,
 * against the finished rectangle.
 */
#include "imaging/page_search.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>

#include "imaging/line_fit.h"
#include "imaging/page_outline.h"

namespace {

constexpr double degree = std::numbers::pi / 180;

// ---- The page's edges: lines across = offset + slope * along

struct Edge {
    // Counted in places of the outline when FindEdge returns, in dots of the image after Enlarge.
    // There is at least one from then on, which FitEdges and LeaveOutPrint need.
    LineDots dots;        // that lie on it
    bool isSeen = true;   // else the page goes on beyond the image, and the dot is the outermost of it
    bool isLong = false;  // else it may be a fold or a dark corner
    // Enlarge doesn't convert it, so between Enlarge and FitEdges it is still in places, or 0 for
    // an edge that isn't seen.
    double offset = 0;

    // Measured along the row or column, not square to the line. At a slope of 0.1 the two differ
    // by half a percent.
    double Distance(const LineDot& dot, double slope) const {
        return std::abs(dot.across - slope * dot.along - offset);
    }
};

// The outermost line that holds enough of the outline.
std::optional<Edge> FindEdge(const LineDots& dots, const LineDots& beyond, double slope, int inwards,
                             bool isBitonal) {
    constexpr double width = 1.6;          // places between which the dots of a line lie
    constexpr double rounding = 0.5;       // a line that leaves the image touches its border, too
    constexpr std::size_t share = 20;      // 5 %
    constexpr std::size_t longShare = 40;  // percent
    constexpr std::size_t strays = 8;      // 1 / 8
    // Grows towards the middle of the page on all four sides, so the smallest depth is the
    // outermost dot.
    const auto depthOf = [&](const LineDot& dot) { return inwards * (dot.across - slope * dot.along); };
    // Of 300 places 15 have to line up. Below 100 places the share would be less than 4, and so
    // few could meet by chance.
    const std::size_t enough = std::max<std::size_t>((dots.size() + beyond.size()) / share, 4);
    std::vector<double> depths(dots.size());
    std::ranges::transform(dots, depths.begin(), depthOf);
    std::ranges::sort(depths);
    // A window of `enough` sorted depths slides inwards until it spans no more than `width`. With
    // 4 needed and depths 1, 5, 9, 9.5, 10, 10.2 it stops at the third, and the two before it are
    // strays.
    std::size_t first = 0;
    while (first + enough <= depths.size() && depths[first + enough - 1] - depths[first] > width) ++first;
    // False when the window has run off the end, also when there are fewer dots than `enough`.
    // depths[first] may only be read when this is true.
    const bool isSeen = first + enough <= depths.size();

    if (beyond.size() >= enough) {
        const LineDot& outermost = *std::ranges::min_element(beyond, {}, depthOf);
        // The page leaves the image here only if it reaches the border further out than the line
        // that was found. One dot is kept: it tells the offset but can't pull the slope.
        if (!isSeen || depthOf(outermost) < depths[first] - rounding)
            return Edge{.dots = {outermost}, .isSeen = false};
    }
    // The depths before `first` lie outside the line. With 160 dots more than 20 of them are too
    // many, and the page is taken to reach the border. Enlarge turns the 0 into the last row or
    // column on the bottom and right.
    if (isBitonal && strays * first > dots.size())  // a photograph that fades into the backing
        return Edge{.dots = {{0, 0}}, .isSeen = false};
    if (!isSeen) return std::nullopt;
    // The middle of the window. The window's own dots are at most 0.8 from it, so the copy below
    // can't come out empty.
    Edge edge{.dots = {}, .offset = inwards * (depths[first] + width / 2)};
    std::ranges::copy_if(dots, std::back_inserter(edge.dots),
                         [&](const LineDot& dot) { return edge.Distance(dot, slope) < width; });
    // Places at the border count as well, so a line beside a long stretch that leaves the image
    // isn't called long.
    edge.isLong = 100 * edge.dots.size() >= longShare * (dots.size() + beyond.size());
    return edge;
}

// ---- The same in dots of the image

// The page's first dot in a row or column that crosses its edge: where the contrast changes most.
int FindStep(const BackingContrast& contrast, PageSide side, int along, int near, int reach) {
    // Works on four times `reach` dots centred on `near`, so the result is at most `reach` dots
    // away from it.
    const PixelRows& image = contrast.Image();
    const int length = IsLevel(side) ? image.lines : image.width;
    const int first = near - 2 * reach * Inwards(side);
    const auto at = [&](int i) {
        // Outside the image the border's dot is repeated. That adds no change, so no step is found
        // out there.
        const int across = std::clamp(first + i * Inwards(side), 0, length - 1);
        return IsLevel(side) ? contrast.At(along, across) : contrast.At(across, along);
    };
    // Running sums make each mean a single subtraction, however long `reach` is.
    std::vector<int> sums{0};  // before each of the dots
    for (int i = 0; i < 4 * reach; ++i) sums.push_back(sums.back() + at(i));
    int most = -1, step = 0;
    for (int i = reach; i <= 3 * reach; ++i) {
        const auto sum = [&](int from) {
            return sums[static_cast<std::size_t>(from + reach)] - sums[static_cast<std::size_t>(from)];
        };
        // The `reach` dots from i on against as many before it. For a reach of 2 and contrasts 0 0
        // 0 0 9 9 9 9 the change is 18 at i = 4, which is `near` itself.
        const int change = std::abs(sum(i) - sum(i - reach));
        // Of equal changes the outermost wins. Starting at -1 lets a flat stretch give a result,
        // too.
        if (change > most) most = change, step = i;
    }
    return first + step * Inwards(side);
}

void Enlarge(Edge& edge, const BackingContrast& contrast, PageSide side, int step) {
    constexpr std::size_t enough = 250;  // dots that tell where an edge is
    // 600 dots give 3, so 200 of them are looked up. The first is kept in any case.
    const std::size_t thinning = edge.dots.size() / enough + 1;
    LineDots exact;
    for (std::size_t i = 0; i < edge.dots.size(); i += thinning) {
        // Left and right have negative `along`, as they run upwards. The sign is dropped to get a
        // row and put back when the dot is stored, or their slope would be the opposite of the
        // others'.
        const int along = static_cast<int>(std::abs(edge.dots[i].along)) * step +
                          static_cast<int>(i) % step;  // halftones repeat
        // Starts from the place's outer side: its first dot on the top and left, its last on the
        // bottom and right.
        int across = static_cast<int>(edge.dots[i].across) * step + (Inwards(side) > 0 ? 0 : step - 1);
        // One more than a place, so that the step is still found when it lies just across the
        // place's boundary.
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
double FitEdges(std::array<Edge, 4>& edges, double slope, double tolerance) {
    // Dots. Even the last round accepts this much, because dots are whole numbers and would
    // otherwise drop out by rounding.
    constexpr double closest = 1.5;
    for (Edge& edge : edges) {
        std::vector<double> offsets;
        for (const LineDot& dot : edge.dots) offsets.push_back(dot.across - slope * dot.along);
        // The median, as a mean would be drawn away by dots of a fold or of print. It also
        // replaces offsets that were still counted in places.
        const auto middle = offsets.begin() + static_cast<std::ptrdiff_t>(offsets.size() / 2);
        std::ranges::nth_element(offsets, middle);
        edge.offset = *middle;
    }
    for (bool isLast = false; !isLast; tolerance /= 2) {
        // With a tolerance of 8 the rounds use 8, 4, 2 and 1.5. Each one measures from the slope
        // and offsets of the round before.
        isLast = tolerance <= closest;
        std::array<LineFit, 4> fits;
        double slopes = 0, weights = 0;
        for (const PageSide side : pageSides) {
            LineFit& fit = fits[side];
            for (const LineDot& dot : edges[side].dots)
                if (edges[side].Distance(dot, slope) <= std::max(tolerance, closest))
                    fit.Add(dot.along, dot.across);
            // An edge of a single dot has no say in the slope but still gets its offset below.
            if (!fit.HasSlope()) continue;
            slopes += fit.Slope() * fit.Weight();
            weights += fit.Weight();
        }
        if (weights > 0) slope = slopes / weights;
        // Offsets are taken for the common slope, not for each fit's own, so that opposite edges
        // stay parallel. An edge with no dot in reach keeps the offset it had.
        for (const PageSide side : pageSides)
            if (fits[side].Count() > 0) edges[side].offset = fits[side].OffsetFor(slope);
    }
    return slope;
}

TurnedArea AreaBetween(const std::array<Edge, 4>& edges, double slope) {
    const double angle = std::atan(slope), cosine = std::cos(angle), sine = std::sin(angle);
    // An offset runs along a row or column; times the cosine it is the distance square to the
    // edge, measured from the image's origin.
    const auto placeOf = [&](PageSide side) { return edges[side].offset * cosine; };
    const double left = placeOf(PageLeft), right = placeOf(PageRight);
    const double top = placeOf(PageTop), bottom = placeOf(PageBottom);
    const double across = (left + right) / 2, down = (top + bottom) / 2;
    // Turns the middle back into the image's axes. Edges are the first and last dots of the page,
    // hence the 1: from 10 to 109 it is 100 wide with its middle at 59.5.
    return {.middleX = across * cosine - down * sine,
            .middleY = across * sine + down * cosine,
            .width = static_cast<int>(std::lround(right - left)) + 1,
            .lines = static_cast<int>(std::lround(bottom - top)) + 1,
            .angle = angle / degree};
}

// Where a corner is missing, the outline runs straight from one edge to the other. Dark print wouldn't.
TornCorner FindTornCorner(const TurnedArea& page, const PageOutline& outline, bool isRight, bool isBottom) {
    constexpr std::size_t least = 4;  // places
    const double angle = page.angle * degree, cosine = std::cos(angle), sine = std::sin(angle);
    const PageSide side = isBottom ? PageBottom : PageTop;
    const double step = outline.step;
    std::vector<std::pair<double, double>> dots;  // away from the corner, and from the edge
    // Turns the middle of each place into the page's own axes, then mirrors it so that all four
    // corners can be treated as the upper left one.
    for (const LineDot& dot : outline.edges[side]) {
        const double x = (dot.along + 0.5) * step - page.middleX,
                     y = (dot.across + 0.5) * step - page.middleY;
        const double right = x * cosine + y * sine, down = y * cosine - x * sine;
        dots.emplace_back(page.width / 2.0 + (isRight ? -right : right),
                          page.lines / 2.0 + (isBottom ? -down : down));
    }
    std::ranges::sort(dots);
    // Skips what lies along the neighbouring side and stops where the outline has come back to the
    // edge. The places between are the tear, if there is one.
    const auto begin = std::ranges::find_if(dots, [&](const auto& dot) { return dot.first > 2 * step; });
    const auto end = std::find_if(begin, dots.end(), [&](const auto& dot) { return dot.second < 2 * step; });
    LineFit fit;
    for (auto dot = begin; dot != end; ++dot) fit.Add(dot->first, dot->second);
    // The count comes first, as a slope needs several dots. A tear gets shallower away from the
    // corner, so a slope of 0 or more is something else.
    if (static_cast<std::size_t>(end - begin) < least || fit.Slope() >= 0) return {};
    const auto strays = std::count_if(begin, end, [&](const auto& dot) {
        return std::abs(dot.second - fit.Offset() - fit.Slope() * dot.first) > 1.5 * step;
    });
    // Where the line meets the two sides. An offset of 100 and a slope of -0.5 give 100 down and
    // 200 across.
    const double down = fit.Offset(), across = -down / fit.Slope();
    // Fewer than a tenth may stray, and the cut must end before the middle of both sides.
    // Otherwise the corner counts as whole, which is a result of zeros that PartOfRow skips.
    const bool isTorn = 10 * strays < end - begin && 2 * across < page.width && 2 * down < page.lines;
    if (!isTorn) return {};
    return {static_cast<int>(across + step), static_cast<int>(down + step)};  // the places are that coarse
}

// On a side of the area, so many dots inside it. `along`: from -0.5 to 0.5.
POINT PlaceOn(const TurnedArea& area, PageSide side, int depth, double along) {
    const double angle = area.angle * degree, cosine = std::cos(angle), sine = std::sin(angle);
    // Counted from the middle to the middle of the outermost dot: 49.5 for 100 lines.
    const double edge = ((IsLevel(side) ? area.lines : area.width) - 1) / 2.0 - depth;
    const double across = -Inwards(side) * edge;
    along *= IsLevel(side) ? area.width : area.lines;
    const double right = IsLevel(side) ? along : across, down = IsLevel(side) ? across : along;
    return {static_cast<LONG>(std::lround(area.middleX + right * cosine - down * sine)),
            static_cast<LONG>(std::lround(area.middleY + right * sine + down * cosine))};
}

// The mean along it.
double LevelAlong(const PixelRows& image, const TurnedArea& area, PageSide side, int depth) {
    // Samples sit in the middle of 64 equal stretches, which keeps them off the corners.
    constexpr int samples = 64;
    double sum = 0;
    for (int i = 0; i < samples; ++i) {
        const POINT place = PlaceOn(area, side, depth, (i + 0.5) / samples - 0.5);
        const std::uint8_t* row = image.Row(std::clamp<int>(place.y, 0, image.lines - 1));
        const int x = std::clamp<int>(place.x, 0, image.width - 1);
        // Takes the middle one of three bytes, else a byte a dot. Images of 1 bit don't fit this,
        // and WithoutHalfDots returns before it gets here with one.
        sum += image.bits == 24 ? row[3 * x + 1] : row[x];
    }
    return sum / samples;
}

// ---- Paper or light

constexpr int millimetre = 4;  // in steps across an edge

// The mean contrast along an edge, so many steps inside it.
class Crossing {
  public:
    // A step is a quarter of a millimetre square to the edge, lengthened for the slope because
    // Look moves along rows and columns. At 300 dots an inch and no slope it is 2.95 dots. The
    // edge must have been through FitEdges.
    Crossing(const BackingContrast& contrast, const Edge& edge, PageSide side, double slope, int dotsPerInch)
        : contrast_(contrast), side_(side), step_(dotsPerInch / 25.4 / millimetre * std::hypot(1, slope)) {
        // Strays are left out, and the others are moved onto the fitted line so that their jitter
        // doesn't blur the mean.
        for (const LineDot& dot : edge.dots)
            if (edge.Distance(dot, slope) < 2 * step_ + 2)
                line_.push_back({dot.along, static_cast<float>(edge.offset + slope * dot.along)});
    }

    // So many steps inside the line paper begins, behind light that fades out beside it, too. Nothing when the page may go on
    // beyond the line, as in a shadow.
    std::optional<int> FindPaper() {
        constexpr int inside = 11 * millimetre;
        constexpr double leastContrast = 8, noise = 2;
        // Goes from outside to inside and takes the first change that looks like paper. With the
        // reach of FindMiddle this asks for steps up to 55, which `seen_` has to hold.
        for (int i = -millimetre / 2; i < inside; ++i) {
            const auto level = FindMiddle(i);
            if (!level) continue;
            // Ends at the latest where FindMiddle saw the paper, since the level is below the
            // lighter of its two readings there.
            int place = i - millimetre;
            while (At(place) < *level) ++place;
            return place;
        }
        // No sharp change was found. The line is still kept when the backing outside it is even
        // and the contrast rises by more than 8 within a millimetre on either side.
        const bool isBackingBeside = IsSeen(-4 * millimetre) && At(-millimetre) - At(-4 * millimetre) < noise;
        return isBackingBeside && At(millimetre) - At(-millimetre) > leastContrast ? std::optional(0)
                                                                                   : std::nullopt;
    }

  private:
    // The level halfway to the paper, when it begins there: two millimetres hold the change, and it is lighter than all
    // before.
    std::optional<double> FindMiddle(int i) {
        constexpr double leastShare = 0.125, even = 0.4;    // lines of text change a page's light, too
        const double leastContrast = contrast_.IsHalftone() ? 24 : 8;  // which has steps of 16
        // Tries the sharpest change first: half a millimetre wide, then one, then two.
        for (const int half : {millimetre / 4, millimetre / 2, millimetre}) {
            double before = At(i - half);
            for (int j = -millimetre; j < i - half; ++j) before = std::max(before, At(j));
            const double after = At(i + half), inside = At(i + half + 2 * millimetre),
                         change = after - before;
            // The change must stand between two even stretches. On a steady ramp of light the
            // stretch before it rises as much as the change itself, far above 0.4 of it, and is
            // refused. With 10 before, 90 after and 100 further in, the level returned is 55.
            if (IsSeen(i - half) && change > std::max(leastContrast, leastShare * before) &&
                before - At(i - 3 * half) < even * change && inside - after < even * change)
                return (before + std::max(after, inside)) / 2;
        }
        return std::nullopt;
    }

    // A single row of a halftone is a pattern of dots, so a whole cell is averaged.
    int Rows() const { return contrast_.IsHalftone() ? halftoneDots : 1; }
    // More than half of the line has to lie inside the image. An empty line is never seen.
    bool IsSeen(int i) { return 2 * Look(i).dots > line_.size() * static_cast<std::size_t>(Rows()); }
    // Steps outside the image take the value of the nearest one inwards that has dots. The search
    // ends at step 0, which gives 0 if nothing is there.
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
        // Marked as known before it is worked out, since FindMiddle asks for the same steps again
        // and again.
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
    // Steps from -20 to 59, that is 5 mm outside and 15 mm inside. Look doesn't check the range,
    // so wider searches need a larger array.
    std::array<Seen, 20 * millimetre> seen_{};
};

// Print beside the page: then what was taken for the backing is paper, too. Shadows lie closer.
bool IsPrintAround(const TurnedArea& page, const PixelRows& image, const PageOutline& outline,
                   int dotsPerInch) {
    constexpr double share = 0.01, farthestShadow = 8 / 25.4;
    const double angle = page.angle * degree, cosine = std::cos(angle), sine = std::sin(angle),
                 margin = 2 * farthestShadow * dotsPerInch;
    // Both sides are doubled to save halving the page and the margin. Only places more than 8 mm
    // outside the page count, about 94 dots at 300 an inch.
    const auto isBeside = [&](const LineDot& place) {
        const double right = (place.along + 0.5) * outline.step - page.middleX,
                     below = (place.across + 0.5) * outline.step - page.middleY;
        return 2 * std::abs(right * cosine + below * sine) > page.width + margin ||
               2 * std::abs(below * cosine - right * sine) > page.lines + margin;
    };
    const double around = 1.0 * image.width * image.lines - 1.0 * page.width * page.lines;
    const auto print = std::ranges::count_if(outline.print, isBeside);
    // `around` can be 0 or less when a turned page reaches beyond the image. Without the first
    // test no print at all would then count as print.
    return print > 0 && static_cast<double>(print * outline.step * outline.step) > share * around;
}

// ---- All of it

using Edges = std::array<Edge, 4>;

// All four sides are needed: one without an edge ends the attempt. The slope is the same in places
// and in dots, so it can be used before Enlarge.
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

std::ptrdiff_t CountLong(const Edges& edges) {
    return std::ranges::count_if(edges, [](const Edge& edge) { return edge.isSeen && edge.isLong; });
}

// Light and shadows end softly. Returns whether an edge isn't where it was.
bool LeaveOutLight(Edges& edges, const BackingContrast& contrast, double slope, int dotsPerInch) {
    const PixelRows& image = contrast.Image();
    bool hasChanged = false;
    for (const PageSide side : pageSides) {
        Edge& edge = edges[side];
        if (!edge.isSeen) continue;
        const auto paper = Crossing(contrast, edge, side, slope, dotsPerInch).FindPaper();
        // A quarter of a millimetre is within what a fit may be off, so the edge stays.
        if (paper && *paper <= 1) continue;
        hasChanged = true;
        if (!paper) {
            const int size = IsLevel(side) ? image.lines : image.width;
            const double border = Inwards(side) > 0 ? 0 : size - 1;
            const bool isInside = Inwards(side) * (edge.offset - border) > 0;
            // It no longer counts in CountLong. When all long edges go this way, Find returns
            // nothing.
            edge.isSeen = false;
            // A corner of a page that lies askew may be outside.
            if (isInside) edge.dots = {{0, static_cast<float>(border)}};
        } else {
            const double inwards =
                *paper * dotsPerInch / 25.4 / millimetre * std::hypot(1, slope) * Inwards(side);
            // Each dot is moved onto the paper's line and then looked up again nearby, so the
            // second fit works with measured dots. A result of 4 moves it by 1 mm, 11.8 dots at
            // 300 an inch.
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

std::optional<FoundPage> Find(const BackingContrast& contrast, int dotsPerInch, int accuracy,
                              bool isWhite = false) {
    constexpr double widest = 45, usual = 10, leastDrift = 0.5;
    constexpr float blur = 8;      // places
    constexpr int leastSide = 64;  // smaller things are no pages
    const PixelRows& image = contrast.Image();
    const auto outline = FindOutline(contrast, dotsPerInch, accuracy);
    if (!outline) return std::nullopt;
    double near = 0;
    std::optional<Edges> edges;
    // Leaves its results in `near` and `edges`, so a second call replaces both. A steep angle is
    // believed only when at least two long edges agree with it.
    const auto findWithin = [&](double most) {
        const double angle = FindLineAngle(outline->edges, most, blur).degrees;
        near = std::tan(angle * degree);
        edges = FindEdges(*outline, contrast, near);
        return std::abs(angle) <= usual || (edges && CountLong(*edges) > 1);
    };
    if (!findWithin(widest)) findWithin(usual);  // a single slanting line belongs to a picture
    if (!edges) return std::nullopt;
    if (isWhite) LeaveOutPrint(*edges, near);
    double slope = FitEdges(*edges, near, 2 * outline->step);
    // Skipped before a white backing, where paper and backing have no difference in light to
    // measure.
    if (!isWhite && LeaveOutLight(*edges, contrast, slope, dotsPerInch))
        slope = FitEdges(*edges, slope, 2 * outline->step);
    if (CountLong(*edges) == 0) return std::nullopt;
    // Less than half a dot over the whole image is no turn. For 4000 dots that is a slope below
    // 0.000125. An exact 0 matters, as WithoutHalfDots tests for it.
    if (std::abs(slope) * std::max(image.width, image.lines) < leastDrift) slope = 0;

    const TurnedArea area = AreaBetween(*edges, slope);
    if (std::min(area.width, area.lines) < leastSide || IsPrintAround(area, image, *outline, dotsPerInch))
        return std::nullopt;
    FoundPage page{WithoutHalfDots(area, image)};
    // The order is upper left, upper right, lower left, lower right. PartOfRow reads the sides
    // from the index in the same way.
    for (std::size_t i = 0; i < page.corners.size(); ++i)
        page.corners[i] = FindTornCorner(page, *outline, i % 2 != 0, i / 2 != 0);
    return page;
}

}  // namespace

TurnedArea WithoutHalfDots(TurnedArea area, const PixelRows& image) {
    if (image.bits == 1) {  // where it is turned, they would be a broken line
        // One dot less with the same middle takes half a dot off each side.
        const int dots = area.angle == 0 ? 0 : 1;
        area.width -= dots;
        area.lines -= dots;
        return area;
    }
    // Measurements use the area as it came, so a cut on one side doesn't shift what is read on the
    // next.
    const TurnedArea found = area;
    const double angle = area.angle * degree;
    for (const PageSide side : pageSides) {
        constexpr int beside = -2, inside = 3, most = 2;
        constexpr double leastContrast = 40, backingShown = 0.025;
        // Two dots outside the middle of the side. If that is beyond the image there is no backing
        // to compare with, and the side stays.
        const POINT backing = PlaceOn(found, side, beside, 0);
        const bool isSeen =
            0 <= backing.x && backing.x < image.width && 0 <= backing.y && backing.y < image.lines;
        if (!isSeen) continue;
        const double page = LevelAlong(image, found, side, inside);
        const double contrast = LevelAlong(image, found, side, beside) - page;
        if (std::abs(contrast) < leastContrast) continue;
        // With a page of 220 and a backing of 20, a line of dots at 200 shows a tenth of the
        // backing and goes, while one at 216 shows 0.02 and stays.
        int dots = 0;
        while (dots < most && (LevelAlong(image, found, side, dots) - page) / contrast > backingShown) ++dots;
        const double inwards = Inwards(side) * dots / 2.0;
        (IsLevel(side) ? area.lines : area.width) -= dots;
        // The opposite side must not move, so the middle follows by half of what is cut, in the
        // direction of the page's axes.
        area.middleX += IsLevel(side) ? -inwards * std::sin(angle) : inwards * std::cos(angle);
        area.middleY += IsLevel(side) ? inwards * std::cos(angle) : inwards * std::sin(angle);
    }
    return area;
}

std::optional<FoundPage> FindPage(const PixelRows& image, int dotsPerInch, bool isDark, int accuracy) {
    // The contrast lives until Find returns, which is long enough: the page that is returned holds
    // no reference to it.
    return Find(BackingContrast(image, isDark), dotsPerInch, accuracy);
}

std::optional<FoundPage> FindPage(const PixelRows& image, int dotsPerInch,
                                  std::span<const std::uint8_t> backing, bool isWhite) {
    return Find(BackingContrast(image, backing), dotsPerInch, usualAccuracy, isWhite);
}

RECT BoundsOf(const TurnedArea& area, const PixelRows& image) {
    const double angle = area.angle * degree, cosine = std::cos(angle), sine = std::abs(std::sin(angle));
    // Half the size of the upright box around the turned area. The sine is taken without its sign,
    // as turning either way widens the box.
    const double across = ((area.width - 1) * cosine + (area.lines - 1) * sine) / 2,
                 down = ((area.lines - 1) * cosine + (area.width - 1) * sine) / 2;
    const auto place = [](double at, int size) {
        return std::clamp(static_cast<int>(std::lround(at)), 0, size);
    };
    // Right and bottom are one past the last dot. A width of 100 around 59.5 gives 10 to 110.
    return {place(area.middleX - across, image.width), place(area.middleY - down, image.lines),
            place(area.middleX + across + 1, image.width), place(area.middleY + down + 1, image.lines)};
}

// Returns the first dot and the one after the last. Each side and each torn corner is a straight
// limit that can only shorten the row.
RowPart PartOfRow(const FoundPage& page, int width, int y) {
    const double angle = page.angle * degree, cosine = std::cos(angle), sine = std::sin(angle),
                 below = y - page.middleY;
    const double toSide = page.width / 2.0, toEnd = page.lines / 2.0;
    double first = 0, last = width - 1;
    // Dots for which right * (way to the right on the page) + down * (way down) isn't above the limit.
    const auto keep = [&](double right, double down, double limit) {
        // How fast the left side of the condition grows from dot to dot. Its sign tells whether
        // the limit ends the row or begins it.
        double slope = right * cosine - down * sine;
        // On an upright page a row is wholly above or below the top and bottom limits. The tiny
        // slope puts the end far to the right, which changes nothing, or far to the left, which
        // empties the row.
        if (slope == 0) slope = 1e-9;
        const double end = page.middleX + (limit - (right * sine + down * cosine) * below) / slope;
        (slope > 0 ? last : first) = slope > 0 ? std::min(last, end) : std::max(first, end);
    };
    for (const int side : {-1, 1}) {
        keep(side, 0, toSide);
        keep(0, side, toEnd);
    }
    for (std::size_t i = 0; i < page.corners.size(); ++i) {
        const auto [across, down] = page.corners[i];
        // A whole corner has zeros, which can't be divided by.
        if (across == 0 || down == 0) continue;
        const double right = (i % 2 ? 1.0 : -1.0) / across, lower = (i / 2 ? 1.0 : -1.0) / down;
        // The sum is 1 above the limit in the corner itself and meets it `across` dots along one
        // side and `down` dots along the other, so the cut runs between these two points.
        keep(right, lower, toSide / across + toEnd / down - 1);
    }
    // Tested before the casts: from here on both ends lie within 0 and width - 1. A gap without a
    // whole dot, such as 4.2 to 4.7, gives 5 and 5, which is empty as well.
    if (first > last) return {width, width};
    return {static_cast<int>(std::ceil(first)), static_cast<int>(std::floor(last)) + 1};
}
