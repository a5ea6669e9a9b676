// Where a search from the image's borders inwards meets the page.
#pragma once

#include <vector>

#include "imaging/leveret/settings.h"

struct Image {
    int width;
    int height;
    int rowBytes;
    int bits;  // 1, 8 or 24; with any other there is no page to see
    const BYTE* pixels;
    bool darkPage;
    int threshold;

    bool ShowsPage(int x, int y) const;
};

enum Side { Top, Left, Right, Bottom };
inline constexpr Side sides[] = {Top, Left, Right, Bottom};
constexpr bool IsUpright(Side side) {
    return side == Left || side == Right;
}

// Every `step`th row or column gives a point at most.
std::vector<POINT> FindEdgePoints(const Image& image, Side side, const Accuracy& accuracy, int step);
