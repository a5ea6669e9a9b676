// What lies under the pointer in a preview full of scan windows.
#pragma once

#include <array>
#include <span>

#include "kit/preview/area.h"

// A scan window, front 1, 2 ... or back -1, -2 ..., 0 for both sides together; or a part of one.
struct ScanPlace {
    int window = 0;
    int part = 0;  // the setting "SubWindow"; 0: the window itself
    bool operator==(const ScanPlace&) const = default;
};

// A window or part as the preview shows it, in pixels.
struct ShownArea {
    ScanPlace place;
    RECT area;
    bool operator==(const ShownArea&) const = default;
};

struct Hit {
    enum Kind { Nothing, Inside, Border, Handle } kind = Nothing;
    ScanPlace place;
    unsigned edges = NoEdge;  // that a handle moves
    bool operator==(const Hit&) const = default;
};

struct AreaHandle {
    RECT area;
    unsigned edges;
};
std::array<AreaHandle, 8> HandlesOf(const RECT& area);

// The selected window comes first, then its parts, then what else there is, in the order given.
Hit FindHit(std::span<const ShownArea> areas, ScanPlace selected, POINT point);
