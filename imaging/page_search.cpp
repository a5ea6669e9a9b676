#include "imaging/page_search.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

double Distance(POINT a, POINT b) {
    return std::hypot(a.x - b.x, a.y - b.y);
}

// Where the page begins to differ from its backing, for the search. The backing shows along the image's border; dark
// photographs are hardly lighter than a black one. 0: the search's own threshold, as no backing can be seen.
DWORD FindThreshold(const PixelRows& page, bool isDark) {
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

enum Side { Left, Top, Right, Bottom };

// On a side of the area, so many dots inside it. `along`: from -0.5 to 0.5.
POINT PlaceOn(const TurnedArea& area, Side side, int depth, double along) {
    const bool isLevel = side == Top || side == Bottom;
    const double angle = area.angle * std::numbers::pi / 180, cosine = std::cos(angle),
                 sine = std::sin(angle);
    const double edge = ((isLevel ? area.lines : area.width) - 1) / 2.0 - depth;
    const double across = side == Left || side == Top ? -edge : edge;
    along *= isLevel ? area.width : area.lines;
    const double right = isLevel ? along : across, down = isLevel ? across : along;
    return {static_cast<LONG>(std::lround(area.middleX + right * cosine - down * sine)),
            static_cast<LONG>(std::lround(area.middleY + right * sine + down * cosine))};
}

// The mean along it.
double LevelAlong(const PixelRows& image, const TurnedArea& area, Side side, int depth) {
    constexpr int samples = 64;
    double sum = 0;
    for (int i = 0; i < samples; ++i) {
        const POINT place = PlaceOn(area, side, depth, (i + 0.5) / samples - 0.5);
        const std::uint8_t* row = image.Row(std::clamp<int>(place.y, 0, image.lines - 1));
        const int x = std::clamp<int>(place.x, 0, image.width - 1);
        sum += image.bits == 24 ? row[3 * x + 1] : row[x];
    }
    return sum / samples;
}

}  // namespace

TurnedArea FoundPage::Area() const {
    const auto& [topLeft, topRight, bottomLeft, bottomRight] = corners;
    return {.middleX = (topLeft.x + topRight.x + bottomLeft.x + bottomRight.x) / 4.0,
            .middleY = (topLeft.y + topRight.y + bottomLeft.y + bottomRight.y) / 4.0,
            .width = static_cast<int>(std::lround(Distance(topLeft, topRight))) + 1,
            .lines = static_cast<int>(std::lround(Distance(topLeft, bottomLeft))) + 1,
            .angle = angle};
}

TurnedArea WithoutHalfDots(TurnedArea area, const PixelRows& image) {
    const TurnedArea found = area;
    const double angle = area.angle * std::numbers::pi / 180;
    for (const Side side : {Left, Top, Right, Bottom}) {
        constexpr int beside = -2, inside = 3, most = 2;
        constexpr double leastContrast = 40, backingShown = 0.025;
        const POINT backing = PlaceOn(found, side, beside, 0);
        const bool isSeen =
            0 <= backing.x && backing.x < image.width && 0 <= backing.y && backing.y < image.lines;
        if (!isSeen) continue;
        const double page = LevelAlong(image, found, side, inside);
        const double contrast = LevelAlong(image, found, side, beside) - page;
        if (std::abs(contrast) < leastContrast) continue;
        int dots = 0;
        while (dots < most && (LevelAlong(image, found, side, dots) - page) / contrast > backingShown) ++dots;
        const bool isLevel = side == Top || side == Bottom;
        const double inwards = side == Left || side == Top ? dots / 2.0 : -dots / 2.0;
        (isLevel ? area.lines : area.width) -= dots;
        area.middleX += isLevel ? -inwards * std::sin(angle) : inwards * std::cos(angle);
        area.middleY += isLevel ? inwards * std::cos(angle) : inwards * std::sin(angle);
    }
    return area;
}

RECT FoundPage::Bounds(const PixelRows& image) const {
    const auto& [topLeft, topRight, bottomLeft, bottomRight] = corners;
    const auto [left, right] = std::minmax({topLeft.x, topRight.x, bottomLeft.x, bottomRight.x});
    const auto [top, bottom] = std::minmax({topLeft.y, topRight.y, bottomLeft.y, bottomRight.y});
    return {std::clamp(left, 0, image.width), std::clamp(top, 0, image.lines),
            std::clamp(right + 1, 0, image.width), std::clamp(bottom + 1, 0, image.lines)};
}

std::optional<FoundPage> FindPage(decltype(CalcDetectSkew)* detect, const PixelRows& image, bool isDark,
                                  DWORD accuracy) {
    FoundPage found{};
    SIZE size;
    if (!detect || image.lines == 0 || image.width == 0 ||
        !detect(image.width, image.lines, static_cast<int>(image.rowBytes), image.Row(0), &found.angle,
                &found.corners, &size, isDark, accuracy | FindThreshold(image, isDark) << 16))
        return std::nullopt;
    return found;
}
