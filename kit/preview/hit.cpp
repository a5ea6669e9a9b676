/*
 * Finds what a point touches by trying the candidates in a fixed order and returning the first
 * that fits. Handles win over borders, borders over insides, and the insides of parts over those
 * of windows. The painter takes its handles from HandlesOf too, so the squares that are drawn are
 * the ones that can be grasped.
 */
#include "kit/preview/hit.h"

#include <optional>

namespace {

constexpr LONG borderWidth = 3;

bool IsOnBorder(const RECT& area, POINT point) {
    return Contains(area, point) && !Contains(Shrunk(area, borderWidth, borderWidth), point);
}

std::optional<Hit> FindHandle(const ShownArea& shown, POINT point) {
    for (const AreaHandle& handle : HandlesOf(shown.area)) {
        if (Contains(handle.area, point)) return Hit{Hit::Handle, shown.place, handle.edges};
    }
    return std::nullopt;
}

}  // namespace

std::array<AreaHandle, 8> HandlesOf(const RECT& area) {
    const auto [left, top, right, bottom] = area;
    const LONG middle = left + (right - left) / 2, centre = top + (bottom - top) / 2;
    // The squares lie across the edge: at a left edge of 100 they cover 98 to 103, at a right edge
    // of 200 they cover 196 to 201. Corners stand first in the list, so where squares overlap in a
    // tiny area, the corner wins.
    const auto square = [](LONG x, LONG y) { return RECT{x, y, x + 6, y + 6}; };
    return {{{square(left - 2, top - 2), LeftEdge | TopEdge},
             {square(right - 4, top - 2), RightEdge | TopEdge},
             {square(left - 2, bottom - 4), LeftEdge | BottomEdge},
             {square(right - 4, bottom - 4), RightEdge | BottomEdge},
             {square(middle - 3, top - 2), TopEdge},
             {square(middle - 3, bottom - 4), BottomEdge},
             {square(left - 2, centre - 3), LeftEdge},
             {square(right - 4, centre - 3), RightEdge}}};
}

Hit FindHit(std::span<const ShownArea> areas, ScanPlace selected, POINT point) {
    const ScanPlace window{selected.window, 0};
    const auto find = [&](auto takes, auto isHit) -> const ShownArea* {
        for (const ShownArea& shown : areas)
            if (takes(shown.place) && isHit(shown.area, point)) return &shown;
        return nullptr;
    };
    const auto isSelected = [&](ScanPlace place) { return place == window; };
    const auto isPart = [](ScanPlace place) { return place.part != 0; };
    const auto isWindow = [](ScanPlace place) { return place.part == 0; };

    // With a part selected, its window's handles are tried before its own. With a window selected,
    // both places are the same and the second round finds nothing new.
    for (const ScanPlace& place : {window, selected}) {
        for (const ShownArea& shown : areas) {
            if (shown.place != place) continue;
            if (const auto handle = FindHandle(shown, point)) return *handle;
        }
    }
    if (const ShownArea* shown = find(isSelected, IsOnBorder)) return {Hit::Border, shown->place};
    if (const ShownArea* shown = find(isWindow, IsOnBorder)) return {Hit::Border, shown->place};
    if (const ShownArea* shown = find(isPart, Contains)) return {Hit::Inside, shown->place};
    // Shrinking by -1 adds a pixel on each side, so the selected window can be grasped just
    // outside its frame.
    const auto touches = [](const RECT& area, POINT at) { return Contains(Shrunk(area, -1, -1), at); };
    if (const ShownArea* shown = find(isSelected, touches)) return {Hit::Inside, shown->place};
    if (const ShownArea* shown = find(isWindow, Contains)) return {Hit::Inside, shown->place};
    return {};
}
