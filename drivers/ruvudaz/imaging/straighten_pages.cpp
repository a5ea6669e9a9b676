#include "drivers/ruvudaz/imaging/straighten_pages.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "imaging/turn_upright.h"
#include "kit/settings/standard_settings.h"
#include "platform/window/wait_cursor.h"

namespace {

// Where the page lies in a recording that takes a scanner's place.
constexpr PageCorners recordedGrey{{360, 101}, {2069, 66}, {403, 2302}, {2116, 2264}};
constexpr PageCorners recordedColour{{448, 90}, {2162, 79}, {460, 2303}, {2178, 2290}};

constexpr int leastWidth = 64;  // narrower things are no pages

double Distance(POINT a, POINT b) {
    return std::hypot(a.x - b.x, a.y - b.y);
}

// Corners are pixels of the page.
TurnedArea AreaOf(const PageCorners& corners, double angle) {
    const auto& [topLeft, topRight, bottomLeft, bottomRight] = corners;
    return {.middleX = (topLeft.x + topRight.x + bottomLeft.x + bottomRight.x) / 4.0,
            .middleY = (topLeft.y + topRight.y + bottomLeft.y + bottomRight.y) / 4.0,
            .width = static_cast<int>(std::lround(Distance(topLeft, topRight))) + 1,
            .lines = static_cast<int>(std::lround(Distance(topLeft, bottomLeft))) + 1,
            .angle = angle};
}

RECT BoundsOf(const PageCorners& corners, const PageImage& page) {
    const auto& [topLeft, topRight, bottomLeft, bottomRight] = corners;
    const auto [left, right] = std::minmax({topLeft.x, topRight.x, bottomLeft.x, bottomRight.x});
    const auto [top, bottom] = std::minmax({topLeft.y, topRight.y, bottomLeft.y, bottomRight.y});
    return {std::clamp(left, 0, page.width), std::clamp(top, 0, page.lines),
            std::clamp(right + 1, 0, page.width), std::clamp(bottom + 1, 0, page.lines)};
}

// Where the page begins to differ from its backing, for the search. The backing shows along the image's border; dark
// photographs are hardly lighter than a black one. 0: the search's own threshold, as no backing can be seen.
DWORD FindThreshold(const PageImage& page, bool isDark) {
    constexpr int margin = 25, lightest = 180;
    std::array<int, 256> counts{};
    const auto count = [&](int x, int y) {
        const std::uint8_t* pixel = page.Row(y) + x * page.bits / 8;
        const int level = page.bits == 8 ? *pixel : (77 * pixel[0] + 151 * pixel[1] + 28 * pixel[2]) >> 8;
        ++counts[static_cast<std::size_t>(isDark ? 255 - level : level)];
    };
    for (int x = 0; x < page.width; ++x) {
        count(x, 0);
        count(x, page.lines - 1);
    }
    for (int y = 0; y < page.lines; ++y) {
        count(0, y);
        count(page.width - 1, y);
    }
    int backing = 0;
    for (int rest = (page.width + page.lines) / 10; rest >= counts[static_cast<std::size_t>(backing)];)  // 5%
        rest -= counts[static_cast<std::size_t>(backing++)];
    if (backing > lightest) return 0;
    return static_cast<DWORD>(isDark ? 255 - backing - margin : backing + margin);
}

}  // namespace

StraightenPages::StraightenPages(RuvudazDriverC& driver, bool binarises)
    : findPage_(driver.GetTagLong("Cropping")
                    ? driver.Libraries().skew.Find<decltype(CalcDetectSkew)>("CalcDetectSkew")
                    : nullptr),
      binarisation_(driver.Libraries().dropout),
      isReversed_(driver.GetTagLong("ReverseImageFormat") != 0),
      isSimulated_(driver.Device().IsNoDevice()) {
    SDKTagBaseC& accuracy = driver.GetTagByName("CroppingArgument");
    accuracy_ = accuracy.IsEnabled() ? static_cast<DWORD>(std::min<TagLong>(accuracy.GetLong() + 1, 4)) : 0;
    if (!binarises) return;
    front_ = driver.GetBinarizationParams();
    const KeyValue back(driver.GetTag(tag::Window), -1);
    back_ = driver.GetBinarizationParams();
}

void StraightenPages::Process(WholePage page) {
    for (const int tag : {tag::XPosition, tag::YPosition}) page.Take(tag);  // no longer true
    const LONG outputDepth = page.Take(tag::OutputDepth).value_or(8);
    if (page[tag::LastPageSide] > 1) page.Set(tag::LastPageSide, 0);
    if (!page.IsRaw() || page.data.empty()) return Deliver(std::move(page));

    const WaitCursor wait;
    PageImage pixels = page.TakeImage();
    const bool isBitonal = pixels.bits == 1;
    if (isBitonal) pixels = ToGrey(pixels);
    if (pixels.bits >= 8) pixels = Straighten(std::move(pixels));
    if (pixels.bits == 8) {
        if (front_)
            pixels = Binarise(binarisation_, pixels, page[tag::LastPageSide] == 0 ? *front_ : *back_);
        else if (outputDepth == 4)
            pixels = To4Bits(pixels);
        else if (isBitonal)
            pixels = ToBitonal(pixels);
    }
    Deliver(std::move(page), std::move(pixels));
}

// Grey is ink and colour is light, unless the user wants a negative: so the page is dark or light on its
// backing.
PageImage StraightenPages::Straighten(PageImage page) const {
    const bool isDark = (page.bits == 8) != isReversed_;
    double angle = 0;
    PageCorners corners;
    SIZE size;
    if (!findPage_ || page.lines == 0 ||
        !findPage_(page.width, page.lines, static_cast<int>(page.rowBytes), page.Row(0), &angle, &corners,
                   &size, isDark, accuracy_ | FindThreshold(page, isDark) << 16))
        return page;
    const PageCorners& recorded = page.bits == 24 ? recordedColour : recordedGrey;
    if (isSimulated_ && recorded.bottomRight.x < page.width && recorded.bottomLeft.y < page.lines)
        corners = recorded;

    if (angle == 0) {
        const RECT bounds = BoundsOf(corners, page);
        const int width = bounds.right - bounds.left, lines = bounds.bottom - bounds.top;
        return width < leastWidth || lines <= 0 ? std::move(page)
                                                : Cut(std::move(page), bounds.left, bounds.top, width, lines);
    }
    const TurnedArea area = AreaOf(corners, angle);
    if (area.width < leastWidth || area.lines <= 0) return page;
    PageImage upright(area.width, area.lines, page.bits);
    TurnUpright({page.Row(0), page.rowBytes, page.width, page.lines, page.bits}, area, isDark ? 0 : 255,
                upright.Row(0), upright.rowBytes);
    return upright;
}
