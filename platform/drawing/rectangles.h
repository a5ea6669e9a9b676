// Arithmetic with rectangles and points for the platform's windows and painters.
#pragma once

#include <algorithm>

#include "platform/types.h"

// Negative when left and right are swapped, which IsEmpty counts as empty.
constexpr LONG Width(const RECT& rect) {
    return rect.right - rect.left;
}
constexpr LONG Height(const RECT& rect) {
    return rect.bottom - rect.top;
}
constexpr bool IsEmpty(const RECT& rect) {
    return rect.right <= rect.left || rect.bottom <= rect.top;
}
// Rectangles that don't meet give swapped sides: 0 to 10 and 20 to 30 become 20 to 10, so test the
// result with IsEmpty.
constexpr RECT Intersection(const RECT& a, const RECT& b) {
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
            std::min(a.bottom, b.bottom)};
}
constexpr RECT Shrunk(const RECT& rect, LONG x, LONG y) {
    return {rect.left + x, rect.top + y, rect.right - x, rect.bottom - y};
}
constexpr RECT Moved(const RECT& rect, LONG x, LONG y) {
    return {rect.left + x, rect.top + y, rect.right + x, rect.bottom + y};
}
// Right and bottom don't belong to it, so rectangles side by side share no point.
constexpr bool Contains(const RECT& rect, POINT point) {
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.top && point.y < rect.bottom;
}

// A point as mouse messages carry it.
constexpr LPARAM Packed(POINT point) {
    return MAKELPARAM(static_cast<DWORD>(point.x), static_cast<DWORD>(point.y));
}
// The signed 16-bit step brings negative values back: -1 travels as 0xFFFF. Coordinates outside
// -32768 to 32767 don't survive.
constexpr POINT Unpacked(LPARAM value) {
    return {static_cast<std::int16_t>(LOWORD(static_cast<DWORD>(value))),
            static_cast<std::int16_t>(HIWORD(static_cast<DWORD>(value)))};
}
