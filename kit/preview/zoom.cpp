/*
 * Converts between zoom steps, widths in pixels and positions in an image, all in whole numbers.
 * Products are formed in 64 bits before they are divided.
 */
#include "kit/preview/zoom.h"

#include <algorithm>
#include <numeric>

std::int64_t ZoomedSize(int step, int base) {
    return step >= 0 ? base + std::int64_t{step} * base / 2 : base / step / -2;
}

// The reverse of ZoomedSize, rounded towards 0: over a base of 400, a size of 1066 gives 3, 100
// gives -2, and 300 gives 0.
int ZoomStep(int size, int base) {
    const std::int64_t step = base ? std::int64_t{2} * (size - base) / base : std::int64_t{2} * size - 2;
    if (step >= 0) return static_cast<int>(step);
    return static_cast<int>(size ? base / (std::int64_t{-2} * size) : base / -2);
}

LONG PackZoom(DWORD x, DWORD y) {
    constexpr DWORD most = 0x7FFF;
    if (x == 0 || y == 0) return MAKELONG(std::min(x, most), std::min(y, most));
    // Numbers too large for 15 bits are reduced first, which keeps the ratio exact where it can:
    // 40000 and 20000 become 2 and 1.
    if (x > most || y > most) {
        const DWORD divisor = std::gcd(x, y);
        x /= divisor;
        y /= divisor;
    }
    if (x <= most && y <= most) return MAKELONG(x, y);
    const auto scaled = [](DWORD part, DWORD whole) {
        return static_cast<DWORD>((std::uint64_t{most} * part + whole / 2) / whole);
    };
    if (y < x) return MAKELONG(most, scaled(y, x));
    return MAKELONG(std::max(scaled(x, y), DWORD{1}) - 1, most);
}

int WidthAtScan(int view, SDKRatC imageResolution, SDKRatC scanResolution) {
    const std::int64_t image =
        std::max<std::int64_t>(std::int64_t{imageResolution.numerator} * scanResolution.denominator, 1);
    return static_cast<int>(
        (std::int64_t{view} * imageResolution.denominator * scanResolution.numerator + image / 2) / image);
}

int ZoomView::Percent() const {
    return static_cast<int>(std::int64_t{base} * 100 / zoomed);
}

// With a base of 400, a zoomed width of 1600 and an image and scan 1700 wide, 75 percent is
// hidden. Position 76 then gives 1275 * 75 / 75 * 1600 / 1700 = 1200, where the last 400 pixels
// begin.
POINT ZoomView::Origin(POINT scrolled) const {
    const int hidden = 100 - Percent();
    if (hidden <= 0) return {};
    const auto origin = [&](LONG size, LONG position) {
        const LONG outside = size - static_cast<LONG>(std::int64_t{size} * base / zoomed);
        return static_cast<LONG>(double(outside) * (position - 1) / hidden * zoomed / scanWidth);
    };
    return {origin(image.cx, scrolled.x), origin(image.cy, scrolled.y)};
}
