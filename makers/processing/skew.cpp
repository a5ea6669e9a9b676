// How crooked a page is. Where the page shows before a darker background, its edges tell, if their detector
// is installed. Otherwise print does: seen from the right angle, its lines lie in few rows.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "imaging/leveret.h"
#include "makers/processing/geometry_filters.h"
#include "platform/system/module.h"

namespace {

// Nothing when the page fills the picture.
std::optional<double> FindSkewOfEdges(const std::vector<BYTE>& levels, int width, int rows) {
    static const auto detect =
        FindExport<decltype(CalcDetectSkew)>(LoadLibrary("leveret.dll"), "CalcDetectSkew");
    double degrees = 0;
    PageCorners corners;
    SIZE size;
    const auto fills = [](LONG part, int whole) { return part > whole - whole / 50; };
    if (!detect || !detect(width, rows, width, levels.data(), &degrees, &corners, &size, 0, 0))
        return std::nullopt;
    if (fills(size.cx, width) && fills(size.cy, rows)) return std::nullopt;
    return degrees;
}

struct Dot {
    float x, y;
};

// The lower edges of print: where black ends. Across the page, its right edges.
std::vector<Dot> FindEdges(const std::vector<BYTE>& levels, int width, int rows, bool across) {
    constexpr int dark = 128, mostDots = 40000;
    std::vector<Dot> dots;
    const int step = std::max(width / 400, 1);  // along the lines
    const std::size_t next = across ? 1 : width;
    for (int y = 0; y + 1 < rows; y += across ? step : 1) {
        const BYTE* row = levels.data() + static_cast<std::size_t>(y) * width;
        for (int x = 0; x + 1 < width; x += across ? 1 : step) {
            if (row[x] >= dark || row[x + next] < dark) continue;
            if (across)
                dots.push_back({static_cast<float>(y), static_cast<float>(-x)});
            else
                dots.push_back({static_cast<float>(x), static_cast<float>(y)});
        }
    }
    const std::size_t thinning = dots.size() / mostDots + 1;
    for (std::size_t i = 0; i < dots.size() / thinning; ++i) dots[i] = dots[i * thinning];
    dots.resize(dots.size() / thinning);
    return dots;
}

// How unevenly the dots fill the rows of a page that is turned back by this angle.
double Sharpness(const std::vector<Dot>& dots, double degrees, std::vector<int>& rows) {
    const auto slope = static_cast<float>(std::tan(degrees * std::numbers::pi / 180));
    const float middle = static_cast<float>(rows.size()) / 2;
    std::ranges::fill(rows, 0);
    for (const Dot& dot : dots) ++rows[static_cast<std::size_t>((dot.y - slope * dot.x) / 2 + middle)];
    double sum = 0;
    for (const int count : rows) sum += static_cast<double>(count) * count;
    return sum;
}

struct Estimate {
    double degrees = 0;
    double gain = 1;  // how much sharper than the page as it is
};

Estimate EstimateSkew(const std::vector<Dot>& dots, std::size_t span) {
    constexpr double widest = 10, coarse = 0.25, fine = 0.02;
    if (dots.size() < 200) return {};
    std::vector<int> rows(2 * span);
    Estimate best;
    double most = 0;
    const auto look = [&](double from, double to, double step) {
        for (double degrees = from; degrees <= to + step / 2; degrees += step) {
            const double sharpness = Sharpness(dots, degrees, rows);
            if (sharpness > most) most = sharpness, best.degrees = degrees;
        }
    };
    look(-widest, widest, coarse);
    const double near = best.degrees;
    look(near - coarse, near + coarse, fine);
    best.gain = most / std::max(Sharpness(dots, 0, rows), 1.0);
    return best;
}

}  // namespace

double FindSkew(const Pixels& pixels, SkewDirection direction) {
    const std::vector<BYTE> levels = pixels.GetLevels();
    const int width = pixels.Width(), rows = pixels.Rows();
    if (const auto degrees = FindSkewOfEdges(levels, width, rows)) return *degrees;
    const std::size_t span = width + rows;
    Estimate best;
    if (direction & HorizontalSkew) best = EstimateSkew(FindEdges(levels, width, rows, false), span);
    if (direction & VerticalSkew) {
        const Estimate other = EstimateSkew(FindEdges(levels, width, rows, true), span);
        if (other.gain > best.gain) best = other;
    }
    constexpr double clearGain = 1.05;
    return best.gain > clearGain ? best.degrees : 0;
}
