// Each point votes for all the lines through it: one for each half degree, named by its distance from the
// origin.
#include "imaging/leveret/lines.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "imaging/line_fit.h"

namespace {

constexpr int angles = 360;  // of half a degree
constexpr int windowAngles = 180;

struct Direction {
    float cosine, sine;
};

// Built once, on the first call. C++ guards the start of a local static, which matters because the
// four sides are searched at the same time.
const std::array<Direction, angles>& Directions() {
    static const std::array<Direction, angles> directions = [] {
        std::array<Direction, angles> table;
        for (int i = 0; i < angles; i++) {
            const double radians = i * std::numbers::pi / angles;
            table[static_cast<std::size_t>(i)] = {static_cast<float>(std::cos(radians)),
                                                  static_cast<float>(std::sin(radians))};
        }
        // The computed cosine of 90 degrees isn't quite 0, and the test for along == 0 in
        // FindLines would miss it.
        table[angles / 2] = {0, 1};  // exactly, for upright pages
        return table;
    }();
    return directions;
}

struct Peak {
    int votes = 0;
    int distance = 0;
    int place = 0;  // in the side's window of angles

    // What is found first stays, by distance, then by angle.
    bool Beats(const Peak& other) const {
        if (votes != other.votes) return votes > other.votes;
        return distance < other.distance;
    }
};

class Votes {
  public:
    // The window holds the normals within 45 degrees of the side's own: for upright sides 135 to
    // 179.5 degrees and then 0 to 44.5, for level ones 45 to 134.5. Distances may be negative, so
    // the counters reach from -radius_ to radius_.
    Votes(const Image& image, Side side, const std::vector<POINT>& points)
        : firstAngle_(IsUpright(side) ? 270 : 90),
          radius_(static_cast<int>(std::hypot(image.width, image.height) + 1)),
          distances_(points.size()),
          counters_(2 * static_cast<std::size_t>(radius_) + 1) {
        for (const POINT& point : points) {
            x_.push_back(static_cast<float>(point.x));
            y_.push_back(static_cast<float>(point.y));
        }
        for (int place = 0; place < windowAngles; place++)
            peaks_[static_cast<std::size_t>(place)] = Count(place);
    }

    // The best peak at least `apart` places from another one.
    Peak FindPeak(int apart, int other) const {
        Peak best;
        for (const Peak& peak : peaks_) {
            // Compares places, not angles: 359 and 0 are neighbours in an upright side's window
            // and count as one apart.
            if (std::abs(peak.place - other) >= apart && peak.Beats(best)) best = peak;
        }
        return best;
    }

    int Angle(const Peak& peak) const { return (firstAngle_ + peak.place) % angles; }

    // Votes around the peak.
    int Support(const Peak& peak) {
        // Adds up to three neighbouring angles, so one point may count three times and the sum may
        // exceed the number of points. At 0 and 359 it doesn't wrap round, as distances change
        // sign across that seam. Overwrites distances_.
        int support = 0;
        const int angle = Angle(peak);
        for (int near = std::max(0, angle - 1); near <= std::min(angles - 1, angle + 1); near++) {
            Measure(near);
            support += static_cast<int>(std::ranges::count_if(distances_, [&](int distance) {
                return distance >= peak.distance - 10 && distance < peak.distance + 20;
            }));
        }
        return support;
    }

  private:
    // Cutting off the fraction puts all that lies between -1 and 1 into distance 0.
    void Measure(int angle) {
        const auto [cosine, sine] = Directions()[static_cast<std::size_t>(angle)];
        const float *x = x_.data(), *y = y_.data();
        int* distances = distances_.data();
        for (std::size_t i = 0; i < distances_.size(); i++)
            distances[i] = static_cast<int>(y[i] * sine + x[i] * cosine);
    }

    // Expects all counters at 0. Of distances with equally many votes the smallest wins.
    Peak Count(int place) {
        Measure((firstAngle_ + place) % angles);
        Peak best{0, 0, place};
        int* counters = counters_.data() + radius_;
        for (const int distance : distances_) {
            const int votes = ++counters[distance];
            if (votes > best.votes)
                best = {votes, distance, place};
            else if (votes == best.votes && distance < best.distance)
                best.distance = distance;
        }
        // Clears just what was touched, as the next angle counts in the same array.
        for (const int distance : distances_) counters[distance] = 0;
        return best;
    }

    int firstAngle_;
    int radius_;
    std::vector<float> x_, y_;
    std::vector<int> distances_;
    std::vector<int> counters_;
    std::array<Peak, windowAngles> peaks_;
};

// Points along a side and how deep they lie.
struct Profile {
    explicit Profile(Side side) : upright(IsUpright(side)) {}
    // With -y both kinds of side follow depth = offset + tangent * along.
    double Along(const POINT& point) const { return upright ? -point.y : point.x; }
    double Depth(const POINT& point) const { return upright ? point.x : point.y; }
    bool upright;
};

// Half a degree is too coarse to turn a page by: least squares over the points near the line, closer each
// time.
void Refine(Line& line, const Profile& profile, const std::vector<POINT>& points, int step) {
    const double closest = std::max(2, step);
    const auto [low, high] =
        std::ranges::minmax(points, {}, [&](const POINT& point) { return profile.Along(point); });
    // The nearest half degree can be a quarter of a degree off, which is 0.0044 of the length at
    // the far end. A side 2000 long with step 2 is fitted with reach 12, 6, 3 and 2.
    double reach = closest + (profile.Along(high) - profile.Along(low)) * 0.005;
    for (bool last = false; !last; reach = std::max(closest, reach / 2)) {
        last = reach <= closest;
        LineFit fit;
        for (const POINT& point : points) {
            const double x = profile.Along(point), y = profile.Depth(point);
            if (std::abs(line.offset + line.tangent * x - y) <= reach) fit.Add(x, y);
        }
        if (fit.Count() < 3 || !fit.HasSlope()) return;
        line.tangent = fit.Slope();
        line.offset = fit.Offset();
    }
}

}  // namespace

Candidates FindLines(const Image& image, Side side, const std::vector<POINT>& points,
                     const Accuracy& accuracy, int step) {
    if (points.empty()) return {};
    const Profile profile(side);
    Votes votes(image, side, points);
    // The second peak is at least nine places, or 4.5 degrees, away; otherwise the same edge seen
    // from the next angle could take it.
    const Peak first = votes.FindPeak(0, 0), second = votes.FindPeak(9, first.place);

    Candidates lines;
    for (std::size_t i = 0; i < lines.size(); i++) {
        const Peak& peak = i ? second : first;
        if (!peak.votes) continue;
        const std::int64_t support = votes.Support(peak);
        // With 300 points and 10 percent, a support of 33 is enough and 32 isn't.
        if (support * 100 / static_cast<std::int64_t>(points.size()) <= accuracy.minSupportPercent) continue;
        const Direction direction = Directions()[static_cast<std::size_t>(votes.Angle(peak))];
        const double along = profile.upright ? -direction.sine : direction.cosine;
        const double across = profile.upright ? direction.cosine : direction.sine;

        Line& line = lines[i];
        // Solves x * cosine + y * sine = distance for the depth. A top edge voted at 92 degrees
        // gets tangent 0.035, that of 2 degrees. The window keeps across at 0.7 or more in size,
        // so this never divides by 0.
        line = {-along / across, peak.distance / across, static_cast<int>(support)};
        if (along == 0) {
            // On the axis the median depth of the side's points replaces the voted distance, so a
            // few stray points hardly move it.
            std::vector<double> depths(points.size());
            std::ranges::transform(points, depths.begin(),
                                   [&](const POINT& point) { return profile.Depth(point); });
            const auto middle = depths.begin() + static_cast<std::ptrdiff_t>(depths.size() / 2);
            std::nth_element(depths.begin(), middle, depths.end());
            line.offset = *middle;
            line.support = static_cast<int>(support * accuracy.axisLineWeight / 100);
        }
        if (line.support) Refine(line, profile, points, step);
    }
    // Peaks are ranked by votes at one angle, lines by support, so the order can change here.
    // ChooseAgreeing relies on the better one being first.
    if (lines[1].support > lines[0].support) std::swap(lines[0], lines[1]);
    return lines;
}
