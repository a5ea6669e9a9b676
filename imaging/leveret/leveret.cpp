// From the lines on the four sides to the page's angle and corners.
#include "imaging/leveret.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>
#include <optional>

#include "imaging/leveret/lines.h"
#include "platform/system/module.h"
#include "platform/system/share_work.h"

namespace {

constexpr double steepest = 44;  // degrees
// Coordinates up to 2^24 are still exact in the floats that FindLines counts votes with.
constexpr int longestSide = 1 << 24;

struct Vector {
    double x, y;
};

double Degrees(double tangent) {
    return std::atan(tangent) * 180 / std::numbers::pi;
}

// Rounds away from zero from a fraction of .445 on: 2.45 becomes 3, 2.44 becomes 2. The clamp
// keeps the cast within the range of a LONG.
LONG Round(double value) {
    return static_cast<LONG>(std::clamp(value + (value >= 0 ? 0.555 : -0.555), -2e9, 2e9));
}

// Relies on the order of the Side values: 3 minus a side pairs Top with Bottom and Left with
// Right.
constexpr Side Opposite(Side side) {
    return static_cast<Side>(Bottom - side);
}

class PageFinder {
  public:
    // Searches, drops thin sides, chooses lines and fills in the rest, in this order, as each
    // stage reads what the one before has left. The image is kept by reference and must outlive
    // the finder.
    PageFinder(const Image& image, const Accuracy& accuracy) : image_(image) {
        const std::int64_t diagonal = static_cast<std::int64_t>(std::hypot(image.width, image.height));
        const std::int64_t samples = std::max<std::int64_t>(1, diagonal * accuracy.samplePercent / 100);
        // 3000 by 4000 pixels have a diagonal of 5000; 25 percent of it is 1250 samples, so step
        // is 4.
        const int step = static_cast<int>(std::max<std::int64_t>(1, diagonal / samples));

        std::array<std::size_t, 4> counts;
        // Each call writes only its own side's entries, so the four need no lock.
        ShareWork(std::size(sides), [&](std::size_t number) {
            const Side side = sides[number];
            const std::vector<POINT> points = FindEdgePoints(image, side, accuracy, step);
            counts[side] = points.size();
            candidates_[side] = FindLines(image, side, points, accuracy, step);
        });
        // With 900 points on the best side and 10 percent, a side with fewer than 90 loses its
        // lines.
        const std::size_t enough = *std::ranges::max_element(counts) * accuracy.minSidePercent / 100;
        for (const Side side : sides) {
            if (counts[side] < enough) candidates_[side] = {};
        }
        for (const Side side : sides) ChooseAgreeing(side);
        // A line filled in from a skewed one takes over its support too, so it can be the model
        // for the sides after it.
        for (const Side side : {Left, Right, Top, Bottom}) {
            if (!lines_[side].support) FillIn(side);
        }
    }

    // The page's angle in degrees; nothing when a side is too steep or the corners don't fit together.
    std::optional<double> Settle() {
        const auto isSteep = [](const Line& line) { return std::abs(Degrees(line.tangent)) >= steepest; };
        if (std::ranges::any_of(lines_, isSteep)) return {};
        // Taken before any switch below, so the angle stays that of the line that had the most
        // support at first.
        const double angle = Degrees(std::ranges::max_element(lines_, {}, &Line::support)->tangent);
        if (!SidesAgree()) {
            // Both are tested before either switch, since a new line on one pair moves the corners
            // that the other test looks at.
            const bool level = LevelSidesAgree(), upright = UprightSidesAgree();
            if (!level) SwitchWeaker(Top, Bottom);
            if (!upright) SwitchWeaker(Left, Right);
            if (!SidesAgree()) return {};
        }
        return angle;
    }

    // Puts the level line's y into x = offset - tangent * y and solves for x. Offsets 100 and 50
    // with tangents of 0.1 give x = 95 / 1.01, about 94.1, and y about 59.4.
    Vector Corner(Side upright, Side level) const {
        const Line &a = lines_[upright], &b = lines_[level];
        const double x = (a.offset - a.tangent * b.offset) / (1 + a.tangent * b.tangent);
        return {x, b.offset + b.tangent * x};
    }

  private:
    // The better line that runs like another side's.
    void ChooseAgreeing(Side side) {
        for (std::size_t i = 0; i < 2; i++) {
            const Line& line = candidates_[side][i];
            // A side without lines counts as tangent 0 here, so a line that is less than about 5.7
            // degrees off agrees with it.
            const bool agrees = std::ranges::any_of(sides, [&](Side other) {
                return other != side && std::abs(line.tangent - candidates_[other][0].tangent) < 0.1;
            });
            if (!line.support || !agrees) continue;
            lines_[side] = line;
            holds_[side] = i;
            return;
        }
    }

    // A side that isn't in the image runs like the others, through the image's corner.
    void FillIn(Side side) {
        const auto isSkewed = [&](Side other) { return lines_[other].support && lines_[other].tangent != 0; };
        // The opposite side is asked first, then the better supported neighbour. Without a skewed
        // line among them the side gets tangent 0 and lies on the border.
        Side model = Opposite(side);
        if (!isSkewed(model)) {
            const Side first = IsUpright(side) ? Top : Left, second = Opposite(first);
            model = isSkewed(first) && (!isSkewed(second) || lines_[first].support > lines_[second].support)
                        ? first
                        : second;
        }
        lines_[side] = isSkewed(model) ? lines_[model] : Line{};
        LayOutside(side);
    }

    // Moves the line just far enough that it doesn't cut into the image. With tangent 0.1 and
    // width 1000, Top gets offset -100: y is -100 at the left border and 0 at the right.
    void LayOutside(Side side) {
        Line& line = lines_[side];
        const double rise = line.tangent * (IsUpright(side) ? image_.height : image_.width);
        switch (side) {
            case Top: line.offset = std::min(0.0, -rise); break;
            case Bottom: line.offset = image_.height + std::max(0.0, -rise); break;
            case Left: line.offset = std::min(0.0, rise); break;
            case Right: line.offset = image_.width + std::max(0.0, rise); break;
        }
    }

    bool LevelSidesAgree() const {
        return (Corner(Left, Top).y >= 0 && Corner(Right, Top).y >= 0) || AreParallel(Top, Bottom);
    }
    bool UprightSidesAgree() const {
        return (Corner(Left, Top).x >= 0 && Corner(Right, Top).x >= 0) || AreParallel(Left, Right);
    }
    bool SidesAgree() const { return LevelSidesAgree() && UprightSidesAgree(); }

    bool AreParallel(Side a, Side b) const {
        const double first = std::abs(Degrees(lines_[a].tangent)),
                     second = std::abs(Degrees(lines_[b].tangent));
        return first != 0 && second != 0 && std::abs(first - second) <= 1;
    }

    // Goes over to the side's other candidate; on equal support the first side switches. An empty
    // candidate has tangent 0 and is laid on the border.
    void SwitchWeaker(Side first, Side second) {
        const Side weaker = lines_[second].support < lines_[first].support ? second : first;
        holds_[weaker] = holds_[weaker] == 0 ? 1 : 0;
        lines_[weaker] = candidates_[weaker][holds_[weaker]];
        if (!lines_[weaker].support) LayOutside(weaker);
    }

    const Image& image_;
    std::array<Candidates, 4> candidates_;
    std::array<Line, 4> lines_;
    // Starting at 1 makes SwitchWeaker try the better candidate first on a side that was filled
    // in.
    std::array<std::size_t, 4> holds_{1, 1, 1, 1};  // the candidate that a side has taken
};

// The smallest upright rectangle around the four corners, on the page turned back.
void Frame(const PageFinder& page, double degrees, PageCorners& corners, SIZE& size) {
    const double angle = degrees * std::numbers::pi / 180, cosine = std::cos(angle), sine = std::sin(angle);
    const auto upright = [&](Side side, Side level) {
        const Vector corner = page.Corner(side, level);
        return Vector{corner.x * cosine + corner.y * sine, corner.y * cosine - corner.x * sine};
    };
    const auto turned = [&](double x, double y) {
        return POINT{Round(x * cosine - y * sine), Round(x * sine + y * cosine)};
    };
    const Vector topLeft = upright(Left, Top), topRight = upright(Right, Top);
    const Vector bottomLeft = upright(Left, Bottom), bottomRight = upright(Right, Bottom);
    // The four lines may differ in tangent, so their corners needn't form a rectangle; the
    // outermost ones decide.
    const double left = std::min(topLeft.x, bottomLeft.x), right = std::max(topRight.x, bottomRight.x);
    const double top = std::min(topLeft.y, topRight.y), bottom = std::max(bottomLeft.y, bottomRight.y);
    corners = {turned(left, top), turned(right, top), turned(left, bottom), turned(right, bottom)};
    size = {Round(right - left), Round(bottom - top)};
}

}  // namespace

// Checks the arguments, picks the accuracy and writes the results only after Settle has found an
// angle, so each way to return 0 leaves them untouched.
int CalcDetectSkew(int width, int height, int rowBytes, const BYTE* firstRow, double* angle,
                   PageCorners* corners, SIZE* size, int darkPage, DWORD accuracyAndThreshold) {
    const auto isSide = [](int length) { return length > 0 && length <= longestSide; };
    if (!isSide(width) || !isSide(height) || rowBytes <= 0) return FALSE;
    if (!firstRow || !angle || !corners || !size) return FALSE;
    const Settings& settings = GetSettings();
    const int level = LOWORD(accuracyAndThreshold), threshold = HIWORD(accuracyAndThreshold);
    // 1 to 4 pick entries 0 to 3, more than 4 counts as 4, and settings.level is already an index.
    const Accuracy& accuracy =
        settings.levels[static_cast<std::size_t>(level ? std::min(level, 4) - 1 : settings.level)];
    // The bits a pixel are rounded down, which drops the padding of a row: 1001 pixels in 1004
    // bytes give 8.
    const Image image{width,
                      height,
                      rowBytes,
                      static_cast<int>(std::int64_t{rowBytes} * 8 / width),
                      firstRow,
                      darkPage != 0,
                      threshold ? threshold : settings.threshold};
    try {
        PageFinder page(image, accuracy);
        const std::optional<double> found = page.Settle();
        if (!found) return FALSE;
        *angle = *found;
        Frame(page, *found, *corners, *size);
        return TRUE;
    } catch (const std::bad_alloc&) {
        return FALSE;
    }
}

ExportTable ModuleExports() {
    return {{"CalcDetectSkew", CalcDetectSkew}};
}
