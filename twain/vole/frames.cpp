// The part of the page that is scanned: kept in 1/300 inch, told to applications in their units.
#include <algorithm>
#include <cmath>
#include <optional>

#include "twain/vole/capability_rules.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

constexpr double perInch = 300, centimetresPerInch = 2.54;

// How many of the application's units an inch has.
struct Scale {
    double x, y;
};
// Dots depend on the resolution, so the same area has other numbers after it changes: a width of
// 2550 is 8.5 inches, 21.59 centimetres or, at 200 dpi, 1700 dots.
Scale UnitsPerInch() {
    switch (WholeOf(ICAP_UNITS)) {
        case TWUN_CENTIMETERS: return {centimetresPerInch, centimetresPerInch};
        case TWUN_PIXELS: return {double(source.settings.xResolution), double(source.settings.yResolution)};
        default: return {1, 1};
    }
}

// In 1/300 inch, and with a size where Frame has its far edges.
struct Area {
    int x, y, width, length;
};

Frame InUnits(const Area& area) {
    const Scale scale = UnitsPerInch();
    Frame frame{area.x * scale.x / perInch, area.y * scale.y / perInch,
                (area.x + area.width) * scale.x / perInch, (area.y + area.length) * scale.y / perInch};
    // Dots are told whole: 2480 at 100 dpi is 826.67 and becomes 827.
    if (WholeOf(ICAP_UNITS) == TWUN_PIXELS) {
        for (double* edge : {&frame.left, &frame.top, &frame.right, &frame.bottom})
            *edge = std::floor(*edge + 0.5);
    }
    return frame;
}

bool IsSame(const Frame& one, const Frame& other) {
    // Much more than the 1/65536 that a TW_FIX32 can tell apart, so a frame is still recognised
    // after its way out and back.
    constexpr double rounding = 0.001;
    return std::abs(one.left - other.left) < rounding && std::abs(one.top - other.top) < rounding &&
           std::abs(one.right - other.right) < rounding && std::abs(one.bottom - other.bottom) < rounding;
}

Area WholePage() {
    const SIZE largest = LargestPage(source.ability, source.settings.source);
    return {0, 0, static_cast<int>(largest.cx), static_cast<int>(largest.cy)};
}

bool ShowsAll(const Frame& frame) {
    const Frame told{0, 0, std::get<double>(PhysicalWidth()), std::get<double>(PhysicalHeight())};
    return IsSame(frame, told) || IsSame(frame, InUnits(WholePage()));
}

// Nothing when it reaches beyond the page. Centimetres and dots meet the edge only nearly.
std::optional<Area> Measure(const Frame& frame) {
    const Scale scale = UnitsPerInch();
    const Area whole = WholePage();
    const auto measure = [](double edge, double units) {
        return static_cast<int>(std::lround(edge / units * perInch));
    };
    const bool inDots = WholeOf(ICAP_UNITS) == TWUN_PIXELS;
    // Half a dot, rounded up, in 1/300 inch: 1 at 200 dpi, 2 at 100, 3 at 50.
    const auto rounding = [&](double units) {
        return inDots ? static_cast<int>(std::ceil(perInch / units / 2)) : 1;
    };
    const int left = measure(frame.left, scale.x), top = measure(frame.top, scale.y);
    const int right = measure(frame.right, scale.x), bottom = measure(frame.bottom, scale.y);
    if (left < 0 || top < 0 || right > whole.width + rounding(scale.x) ||
        bottom > whole.length + rounding(scale.y))
        return {};
    // What reached over the right or lower edge within that rounding is cut off here.
    return Area{left, top, std::min(right, whole.width) - left, std::min(bottom, whole.length) - top};
}

}  // namespace

Frame FrameInUnits() {
    const ScanSettings& settings = source.settings;
    return InUnits({settings.x, settings.y, settings.width, settings.length});
}

Frame UsualFrameInUnits() {
    const Area whole = WholePage();
    const int width = std::min(2550, whole.width);
    return InUnits(
        {LeftOfSheet(source.ability, source.settings.source, width), 0, width, std::min(3300, whole.length)});
}

// Dots are coarser than what the settings keep. Whoever gives back what he was told means just that.
bool SetFrame(const Frame& frame) {
    // A width of 2480 at 100 dpi is told as 827 dots and would be measured as 2481. Leaving here
    // also keeps the paper size and a left edge that LeftOfSheet has moved.
    if (IsSame(frame, FrameInUnits())) return true;
    // A hundredth of a unit is let through, so that a page of the smallest size isn't refused for
    // its rounding.
    const double smallest = std::get<double>(SmallestPage()) - 0.01;
    if (frame.right - frame.left < smallest || frame.bottom - frame.top < smallest) return false;
    const std::optional<Area> area = ShowsAll(frame) ? WholePage() : Measure(frame);
    // Nothing has been stored up to here, so a refused frame leaves the settings alone.
    if (!area) return false;

    ScanSettings& settings = source.settings;
    const bool isAtOrigin = area->x == 0 && area->y == 0;
    const auto isAsLarge = [&](int width, int length, int rounding) {
        return std::abs(width - area->width) <= rounding && std::abs(length - area->length) <= rounding;
    };
    const auto isSize = [&](const PaperSize& size) {  // to many programs A4 is 8.27 x 11.69 inches
        // At the origin 1/300 inch either way will do: 2481 x 3507 still fits a sheet of 2480 x
        // 3508. Elsewhere the size must be exact or look the same in the application's units.
        return isAsLarge(size.width, size.length, isAtOrigin ? 1 : 0) ||
               IsSame(frame, InUnits({area->x, area->y, size.width, size.length}));
    };
    const auto isNearly = [&](const PaperSize& size) {  // to others 8.3 x 11.7, and they get just that
        // 12/300 inch, about 1.02 mm: 8.3 x 11.7 inches is 2490 x 3510, which is 10 and 2 away
        // from 2480 x 3508.
        constexpr int millimetre = 12;
        return isAtOrigin && (isAsLarge(size.width, size.length, millimetre) ||
                              isAsLarge(size.chosenWidth, size.chosenLength, millimetre));
    };
    // Exact fits are sought through the whole list first, or a near one higher up could win.
    // PaperSizes has to give the same list at each call, as an iterator of one is compared with
    // the end of another.
    auto size = std::ranges::find_if(PaperSizes(), isSize);
    const bool isExact = size != PaperSizes().end();
    if (!isExact) size = std::ranges::find_if(PaperSizes(), isNearly);
    const bool isKnown = size != PaperSizes().end();
    settings.width = isExact ? size->width : area->width;
    settings.length = isExact ? size->length : area->length;
    const bool isSheet = isKnown && isAtOrigin;  // which may lie in the feeder's middle
    // For a known sheet the application's 0 means the sheet's own edge, so x becomes the place
    // where it lies; any other part keeps the x it was given.
    settings.x = isSheet ? LeftOfSheet(source.ability, settings.source, settings.width) : area->x;
    settings.y = area->y;
    settings.paperSize = isKnown ? size->code : 0;
    settings.zoomPreview = 0;
    FitToScanner(settings, source.ability);
    return true;
}

}  // namespace twain
