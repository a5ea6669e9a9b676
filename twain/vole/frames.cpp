// The part of the page that is scanned: kept in 1/300 inch, told to applications in their units.
#include <algorithm>
#include <cmath>

#include "twain/vole/capability_rules.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

constexpr double perInch = 300, centimetresPerInch = 2.54;

// How many of the application's units an inch has.
struct Scale {
    double x, y;
};
Scale UnitsPerInch() {
    switch (WholeOf(ICAP_UNITS)) {
        case TWUN_CENTIMETERS: return {centimetresPerInch, centimetresPerInch};
        case TWUN_PIXELS: return {double(source.settings.xResolution), double(source.settings.yResolution)};
        default: return {1, 1};
    }
}

}  // namespace

SIZE LargestPage() {
    const EngineAbilityEx& ability = source.ability;
    switch (source.settings.source) {
        case Glass: return {ability.glassWidth, ability.glassLength};
        case Film:
        case Negative: return {ability.filmWidth, ability.filmLength};
        default: return {ability.feederWidth, ability.feederLength};
    }
}

namespace {

Frame InUnits(int x, int y, int width, int length) {
    const Scale scale = UnitsPerInch();
    Frame frame{x * scale.x / perInch, y * scale.y / perInch, (x + width) * scale.x / perInch,
                (y + length) * scale.y / perInch};
    if (WholeOf(ICAP_UNITS) == TWUN_PIXELS) {
        for (double* edge : {&frame.left, &frame.top, &frame.right, &frame.bottom})
            *edge = std::floor(*edge + 0.5);
    }
    return frame;
}

}  // namespace

Frame FrameInUnits() {
    const ScanSettings& settings = source.settings;
    return InUnits(settings.x, settings.y, settings.width, settings.length);
}

void FitFrame(ScanSettings& page) {
    const SIZE largest = LargestPage();
    const auto fit = [](int& start, int& size, int most) {
        size = size > 0 ? std::min(size, most) : most;
        start = std::min(start, most - size);
    };
    fit(page.x, page.width, static_cast<int>(largest.cx));
    fit(page.y, page.length, static_cast<int>(largest.cy));
}

int LeftOfSheet(int width) {
    const bool isCentred = HasFeeder() && IsOfFeeder(source.settings.source);
    return isCentred ? (static_cast<int>(LargestPage().cx) - width) / 2 : 0;
}

Frame UsualFrameInUnits() {
    const SIZE largest = LargestPage();
    const int width = std::min<int>(2550, largest.cx);
    return InUnits(LeftOfSheet(width), 0, width, std::min<int>(3300, largest.cy));
}

bool SetFrame(const Frame& frame) {
    const Scale scale = UnitsPerInch();
    const auto measure = [](double edge, double units) { return std::lround(edge / units * perInch); };
    const long left = measure(frame.left, scale.x), top = measure(frame.top, scale.y);
    const long right = measure(frame.right, scale.x), bottom = measure(frame.bottom, scale.y);
    const SIZE largest = LargestPage();
    constexpr int tolerance = 1;  // centimetres and dots meet the edge only nearly
    const double smallest = std::get<double>(SmallestPage()) - 0.01;
    if (frame.right - frame.left < smallest || frame.bottom - frame.top < smallest) return false;
    if (left < 0 || top < 0 || right > largest.cx + tolerance || bottom > largest.cy + tolerance)
        return false;

    ScanSettings& settings = source.settings;
    settings.x = static_cast<int>(left);
    settings.y = static_cast<int>(top);
    settings.width = static_cast<int>(std::min<long>(right, largest.cx) - left);
    settings.length = static_cast<int>(std::min<long>(bottom, largest.cy) - top);
    settings.zoomPreview = 0;
    const auto isSize = [&](const PaperSize& size) {
        return size.width == settings.width && size.length == settings.length;
    };
    const auto size = std::ranges::find_if(PaperSizes(), isSize);
    const bool isKnown = size != PaperSizes().end();
    settings.paperSize = isKnown ? size->code : 0;
    SetCurrent(ICAP_SUPPORTEDSIZES, static_cast<double>(isKnown ? size->twain : TWSS_NONE));
    CountDots();
    return true;
}

void CountDots() {
    ScanSettings& settings = source.settings;
    const auto dots = [](int length, int resolution, int percent) {
        return static_cast<int>(std::lround(static_cast<double>(length) * resolution * percent / 30000));
    };
    settings.pixels = dots(settings.width, settings.xResolution, settings.xScale);
    settings.lines = dots(settings.length, settings.yResolution, settings.yScale);
}

}  // namespace twain
