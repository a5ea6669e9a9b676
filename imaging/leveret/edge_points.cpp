/*
 * Walks from one border of the image inwards, line by line, and notes where each walk first meets
 * the page. The four sides share one loop, which turns a place along the side and a depth into
 * image coordinates. ShowsPage judges a single pixel; FindEdgePoints gathers the hits into runs
 * and returns one of them.
 */
#include "imaging/leveret/edge_points.h"

#include <algorithm>

#include "platform/drawing/light.h"

bool Image::ShowsPage(int x, int y) const {
    const BYTE* row = pixels + static_cast<std::ptrdiff_t>(y) * rowBytes;
    // The leftmost pixel is the highest bit. The threshold plays no part here.
    if (bits == 1) return (row[x / 8] >> (7 - x % 8) & 1) != darkPage;
    if (bits != 8 && bits != 24) return false;
    int value;
    if (bits == 8) {
        value = row[x];
    } else {
        const BYTE* pixel = row + 3 * static_cast<std::ptrdiff_t>(x);
        value = LightOf(pixel[0], pixel[1], pixel[2]);
    }
    // A grey equal to the threshold is no page in either mode.
    return darkPage ? value < threshold : value > threshold;
}

std::vector<POINT> FindEdgePoints(const Image& image, Side side, const Accuracy& accuracy, int step) {
    // `along` runs along the side, `depth` away from it.
    const bool upright = IsUpright(side);
    const int length = upright ? image.height : image.width, breadth = upright ? image.width : image.height;
    const bool fromFarSide = side == Right || side == Bottom;
    const auto at = [&](int along, int depth) {
        const LONG across = fromFarSide ? breadth - 1 - depth : depth;
        return upright ? POINT{across, along} : POINT{along, across};
    };
    const auto showsPage = [&](int along, int depth) {
        const POINT point = at(along, depth);
        return image.ShowsPage(point.x, point.y);
    };
    const int deepest =
        std::min(static_cast<int>(std::int64_t{accuracy.searchPercent} * (breadth - 1) / 100), breadth - 1);
    // Only places that are multiples of `step` are tested, counted from the image's origin.
    const int firstDepth = fromFarSide ? 1 + (breadth - 2) % step : step;

    std::vector<POINT> run, longest;
    int blocked = 0;
    for (int along = step; along < length; along += step) {
        if (breadth < 2) break;
        if (showsPage(along, 1)) {
            // The page reaches the border here: what follows may be another edge.
            if (++blocked > 3 && accuracy.runMode != 2) {
                if (run.size() > longest.size()) std::swap(run, longest);
                run.clear();
            }
            continue;
        }
        blocked = 0;
        int depth = firstDepth;
        while (depth <= deepest && !showsPage(along, depth)) depth += step;
        if (depth > deepest) continue;
        if (accuracy.refineEdges) {
            // With step 4 and a hit at 12, this tries 8 to 11.
            int closer = std::max(0, depth - step);
            while (closer < depth && !showsPage(along, closer)) closer++;
            depth = closer;
        }
        run.push_back(at(along, depth));
    }
    return run.size() > longest.size() ? run : longest;
}
