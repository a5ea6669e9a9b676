/*
 * Finds the sheet on a scan, and its angle, by one sign after another. The edges that stand out
 * from the backing come first and give a turned rectangle with its torn corners. If something
 * bright lies beside it, or an edge is broken or missing, light writing is sought and left out of
 * a second look for edges, and paper and writing together decide the place. If that fails, the
 * chosen size and the writing must do. Paper() does this once and keeps the result, even an empty
 * one, and Angle() goes by it before it asks the print.
 */
#include "imaging/sheet/sheet.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "imaging/bits.h"
#include "imaging/line_fit.h"
#include "imaging/sheet/edges.h"
#include "imaging/sheet/hidden_edges.h"
#include "imaging/sheet/light_writing.h"
#include "imaging/sheet/white_backing.h"

namespace {

constexpr double degree = std::numbers::pi / 180;

// Works on axes that are turned with the page. An offset is counted along the image's axis, so
// times the cosine it is the edge's distance from the origin. The middle between opposite edges is
// then turned back. Both outermost dots belong to the page, hence the 1: upright edges at 60 and
// 799 give a width of 740 around 429.5.
TurnedArea AreaBetween(const Edges& edges) {
    const double angle = std::atan(edges.slope), cosine = std::cos(angle), sine = std::sin(angle);
    const auto placeOf = [&](PageSide side) { return edges[side].offset * cosine; };
    const double left = placeOf(PageLeft), right = placeOf(PageRight);
    const double top = placeOf(PageTop), bottom = placeOf(PageBottom);
    const double across = (left + right) / 2, down = (top + bottom) / 2;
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
    for (const LineDot& dot : outline.edges[side]) {
        const double x = (dot.along + 0.5) * step - page.middleX,
                     y = (dot.across + 0.5) * step - page.middleY;
        const double right = x * cosine + y * sine, down = y * cosine - x * sine;
        dots.emplace_back(page.width / 2.0 + (isRight ? -right : right),
                          page.lines / 2.0 + (isBottom ? -down : down));
    }
    // In order of their way from the corner, the places show the page's side, then the cut, then
    // the edge itself. Two steps are skipped for the side, and the first place within two steps of
    // the edge ends the cut.
    std::ranges::sort(dots);
    const auto begin = std::ranges::find_if(dots, [&](const auto& dot) { return dot.first > 2 * step; });
    const auto end = std::find_if(begin, dots.end(), [&](const auto& dot) { return dot.second < 2 * step; });
    LineFit fit;
    for (auto dot = begin; dot != end; ++dot) fit.Add(dot->first, dot->second);
    if (static_cast<std::size_t>(end - begin) < least || fit.Slope() >= 0) return {};
    const auto strays = std::count_if(begin, end, [&](const auto& dot) {
        return std::abs(dot.second - fit.Offset() - fit.Slope() * dot.first) > 1.5 * step;
    });
    // The line is read where it meets both edges: an offset of 60 and a slope of -0.5 mean 60 dots
    // down and 60 / 0.5 = 120 across. Of ten places or fewer not one may stray; eleven allow one.
    const double down = fit.Offset(), across = -down / fit.Slope();
    const bool isTorn = 10 * strays < end - begin && 2 * across < page.width && 2 * down < page.lines;
    if (!isTorn) return {};
    return {static_cast<int>(across + step), static_cast<int>(down + step)};  // the places are that coarse
}

// Print beside the page: then what was taken for the backing is paper, too. Shadows lie closer.
bool IsPrintAround(const TurnedArea& page, const PixelRows& image, const PageOutline& outline,
                   int dotsPerInch) {
    constexpr double share = 0.01, farthestShadow = 8 / 25.4;
    // The margin is doubled because whole widths are compared below: at 100 dots an inch, print
    // counts from about 31 dots beyond the edge.
    const double angle = page.angle * degree, cosine = std::cos(angle), sine = std::sin(angle),
                 margin = 2 * farthestShadow * dotsPerInch;
    const auto isBeside = [&](const LineDot& place) {
        const double right = (place.along + 0.5) * outline.step - page.middleX,
                     below = (place.across + 0.5) * outline.step - page.middleY;
        return 2 * std::abs(right * cosine + below * sine) > page.width + margin ||
               2 * std::abs(below * cosine - right * sine) > page.lines + margin;
    };
    const double around = 1.0 * image.width * image.lines - 1.0 * page.width * page.lines;
    const auto print = std::ranges::count_if(outline.print, isBeside);
    // A page that reaches beyond the image can make the area around it 0 or less, and then even no
    // print would exceed the share; so there must be some.
    return print > 0 && static_cast<double>(print * outline.step * outline.step) > share * around;
}

struct SeenPaper {
    PaperPlace place;
    bool isPlain = true;  // its edges run on without a break
    bool hasOneEdge = false;
};

std::optional<SeenPaper> FindSeen(const PageOutline& outline, const BackingContrast& contrast,
                                  int dotsPerInch) {
    constexpr int leastSide = 64;  // smaller things are no pages
    constexpr double most = 0.75;  // of an edge
    const PixelRows& image = contrast.Image();
    const auto edges = FindEdges(outline, contrast, dotsPerInch);
    if (!edges) return std::nullopt;
    const TurnedArea area = AreaBetween(*edges);
    if (std::min(area.width, area.lines) < leastSide || IsPrintAround(area, image, outline, dotsPerInch))
        return std::nullopt;
    SeenPaper paper{{WithoutHalfDots(area, image)}};
    for (std::size_t i = 0; i < paper.place.corners.size(); ++i)
        paper.place.corners[i] = FindTornCorner(paper.place, outline, i % 2 != 0, i / 2 != 0);
    paper.isPlain = std::ranges::all_of(*edges, [](const Edge& edge) { return edge.share > most; });
    paper.hasOneEdge = std::ranges::count_if(*edges, &Edge::isSeen) == 1;
    return paper;
}

// ---- Light writing on parts that are as dark as the backing

constexpr int lightOfWriting = 100;

// So few bright places lie beside the paper that nothing can be written there.
bool IsEmptyBeside(const OutlineSearch& search, PaperPlace paper, int dotsPerInch, int bright = 80) {
    // Counting stops at this many, as more can't change the answer. Half of the margin goes to
    // each side of the paper, so that its own bright rim isn't counted.
    constexpr std::ptrdiff_t few = 12;
    const SmallPicture& places = search.Places();
    const int step = search.Step(), margin = dotsPerInch / 12;
    paper.width += margin;
    paper.lines += margin;
    std::ptrdiff_t count = 0;
    for (int y = 0; y < places.lines && count < few; ++y) {
        const std::uint8_t* const row = places.Row(y);
        // PartOfRow works in dots, the picture in places. A row without paper comes back as an
        // empty part at the right end, so the first count takes the whole row. The place in which
        // the paper ends is left out: with a step of 2 and an end of 401, counting goes on at
        // place 201.
        const auto [from, end] = PartOfRow(paper, places.width * step, y * step);
        const auto countBright = [&](int first, int last) {
            return std::count_if(row + first, row + std::max(first, last),
                                 [&](std::uint8_t level) { return level > bright; });
        };
        count +=
            countBright(0, from / step) + countBright(std::min(end / step + 1, places.width), places.width);
    }
    return count < few;
}

std::vector<RECT> FindWriting(const BackingContrast& contrast, int backing, int dotsPerInch) {
    constexpr int leastContrast = 50;  // noise on grey isn't writing
    // Over a backing of 30 the limit stays at 100; over one of 70 it rises to 120. Dots below it
    // become set bits.
    const int light = std::max(lightOfWriting, backing + leastContrast);
    const PixelRows& image = contrast.Image();
    const std::size_t rowBytes = (static_cast<std::size_t>(image.width) + 7) / 8;
    std::vector<std::uint8_t> dark(rowBytes * static_cast<std::size_t>(image.lines)),
        row(static_cast<std::size_t>(image.width));
    for (int y = 0; y < image.lines; ++y) {
        contrast.ReadRow(y, row.data());
        for (std::uint8_t& level : row) level = level < light;
        PackPixels(row.data(), image.width, dark.data() + rowBytes * static_cast<std::size_t>(y));
    }
    return FindLightLines({dark.data(), rowBytes, image.width, image.lines, 1}, dotsPerInch);
}

std::optional<PaperPlace> FindPaper(const PixelRows& image, int dotsPerInch, const SheetView& view,
                                    bool byMost = false) {
    const BackingContrast contrast(image, view);
    auto search = OutlineSearch::On(contrast, dotsPerInch, view.accuracy, byMost);
    if (!search) return std::nullopt;
    const auto look = [&] {
        const auto outline = search->Find();
        return outline ? FindSeen(*outline, contrast, dotsPerInch) : std::nullopt;
    };
    const auto paper = look();
    const bool isPlain = paper && paper->isPlain;
    // A single edge may be the shadow of a binding, or a copier's dark rim: print tells better how the page lies.
    const auto placeOf = [&](const std::optional<SeenPaper>& found) -> std::optional<PaperPlace> {
        if (!found) return std::nullopt;
        PaperPlace place = found->place;
        if (found->hasOneEdge)
            place.angle = AskPrint(image, dotsPerInch, view.countsInk).value_or(place.angle);
        return place;
    };
    // Beside a white backing no dark parts are sought. Otherwise this result is final only if all
    // its edges run on and hardly anything bright lies beside them.
    if (contrast.IsWhite() || (isPlain && IsEmptyBeside(*search, paper->place, dotsPerInch)))
        return placeOf(paper);
    std::vector<RECT> writing = FindWriting(contrast, search->Backing(), dotsPerInch);
    // On the back of a dark cover nothing at all may be seen.
    if (writing.empty() && (paper || !IsEmptyBeside(*search, {}, dotsPerInch))) return placeOf(paper);
    for (const RECT& line : writing) search->LeaveOut(line);  // it may have been taken for the paper's edge
    auto rest = look();
    if (!rest && isPlain) rest = paper;
    if (rest) {
        // If this gives nothing, the paper found so far joins the writing as one more bright
        // piece, and the sheet is sought around all of them.
        if (const auto sheet = WithDarkParts(rest->place, writing, image, dotsPerInch, view.chosen))
            return sheet;
        writing.push_back(BoundsOf(rest->place, image));
    }
    const double angle = AskPrint(image, dotsPerInch, view.countsInk).value_or(rest ? rest->place.angle : 0);
    const auto sheet = DarkSheetOf(view.chosen, angle, writing, image, dotsPerInch);
    if (sheet && IsEmptyBeside(*search, *sheet, dotsPerInch, lightOfWriting)) return sheet;
    // An upright image gives nothing here, just as paper does that fills the image.
    if (angle == 0 || !view.takesDarkImages) return std::nullopt;
    return PaperPlace{AllOf(image, angle)};
}

}  // namespace

const std::optional<PaperPlace>& ScannedSheet::Paper() {
    // Set before the search, so an empty result isn't sought again either.
    if (std::exchange(isSought_, true)) return paper_;
    paper_ = FindPaper(image_, dotsPerInch_, view_);
    // A black bar that leaves the image is darker than the backing.
    if (!paper_ && view_.lightestBacking < 255) paper_ = FindPaper(image_, dotsPerInch_, view_, true);
    if (paper_ && view_.whiteNoise > 0) paper_ = WithPrintBeside(*paper_, image_, dotsPerInch_, view_);
    return paper_;
}

// Paper() has to run first, as it fills paper_. `print` matters only when no paper is found.
double ScannedSheet::Angle(PrintEdges print) {
    return Paper() ? paper_->angle : FindPrintAngle(image_, dotsPerInch_, view_.countsInk, print);
}
