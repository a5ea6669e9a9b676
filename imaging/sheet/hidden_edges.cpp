#include "imaging/sheet/hidden_edges.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "imaging/sheet/outline.h"

namespace {

constexpr PaperSize usualSizes[] = {
    {105, 148},     {148, 210}, {176, 250}, {210, 297},    {215.9, 279.4},
    {215.9, 355.6}, {250, 353}, {297, 420}, {279.4, 431.8}};  // the smallest first

// From one side to the other.
struct Direction {
    PageSide low, high;
};
constexpr Direction across{PageLeft, PageRight}, down{PageTop, PageBottom};

// In millimetres and in the sheet's own directions: from the image's corner to the right, and down.
struct Box {
    std::array<double, 4> at{};  // by side

    double Length(Direction direction) const { return at[direction.high] - at[direction.low]; }
    // How far the other one reaches beyond a side.
    double Beyond(const Box& other, PageSide side) const {
        return Inwards(side) * (at[side] - other.at[side]);
    }
    void Add(const Box& other) {
        for (const PageSide side : pageSides)
            if (Beyond(other, side) > 0) at[side] = other.at[side];
    }
};

class Grid {
  public:
    Grid(double degrees, int dotsPerInch)
        : degrees_(degrees),
          cosine_(std::cos(degrees * std::numbers::pi / 180)),
          sine_(std::sin(degrees * std::numbers::pi / 180)),
          millimetre_(dotsPerInch / 25.4) {}

    Box BoxOf(double x, double y, double width, double lines) const {
        const double right = (x * cosine_ + y * sine_) / millimetre_,
                     below = (y * cosine_ - x * sine_) / millimetre_;
        width /= 2 * millimetre_, lines /= 2 * millimetre_;
        return {{below - lines, below + lines, right - width, right + width}};
    }
    // The rectangle around a line is higher than its letters where it lies askew.
    Box BoxOf(const RECT& line) const {
        const double width = line.right - line.left, lines = line.bottom - line.top;
        const double drift = std::max(width, lines) * std::abs(sine_), least = std::min(width, lines) / 4;
        return BoxOf((line.left + line.right) / 2.0, (line.top + line.bottom) / 2.0,
                     width < lines ? std::max(width - drift, least) : width,
                     width < lines ? lines : std::max(lines - drift, least));
    }
    // Along its middle.
    Box BoxOf(const PixelRows& image) const {
        return BoxOf(image.width / 2.0, image.lines / 2.0, image.width / cosine_, image.lines / cosine_);
    }
    TurnedArea AreaOf(const Box& box) const {
        const double right = (box.at[PageLeft] + box.at[PageRight]) / 2 * millimetre_,
                     below = (box.at[PageTop] + box.at[PageBottom]) / 2 * millimetre_;
        const auto dots = [&](double length) { return static_cast<int>(std::lround(length * millimetre_)); };
        return {right * cosine_ - below * sine_, right * sine_ + below * cosine_, dots(box.Length(across)),
                dots(box.Length(down)), degrees_};
    }

  private:
    const double degrees_, cosine_, sine_, millimetre_;
};

class DarkSheet {
  public:
    DarkSheet(const Box& image, const Box& seen) : image_(image), seen_(seen), written_(seen) {}

    void Add(const Box& line) {
        constexpr double rounding = 1;
        for (const PageSide side : pageSides)
            if (seen_.Beyond(line, side) > rounding) Hide(side);
        written_.Add(line);
    }
    void Hide(PageSide side) { isHidden_[side] = true; }
    bool HasHiddenEdges() const { return std::ranges::count(isHidden_, true) > 0; }

    // The chosen size goes first where an edge that is seen is as long as it says.
    std::optional<PaperSize> GuessSize(PaperSize chosen) const {
        const bool isChosen = chosen.width > 0 && chosen.lines > 0;
        if (isChosen && Fits(chosen)) return chosen;
        for (const PaperSize& size : usualSizes)
            for (const PaperSize& turned : {size, PaperSize{size.lines, size.width}})
                if (Fits(turned)) return turned;
        return isChosen && CanBe(chosen) ? std::optional(chosen) : std::nullopt;
    }

    // Without a size it goes on to the image's border.
    Box Complete(const std::optional<PaperSize>& size) const {
        Box all = seen_;
        if (size) {
            Complete(across, size->width, all);
            Complete(down, size->lines, all);
            return all;
        }
        Box most = image_;
        most.Add(written_);
        for (const PageSide side : pageSides)
            if (isHidden_[side]) all.at[side] = most.at[side];
        return all;
    }

  private:
    bool Fits(const PaperSize& size) const {
        constexpr double alike = 3;
        const auto isAsLong = [&](Direction direction, double length) {
            return !isHidden_[direction.low] && !isHidden_[direction.high] &&
                   std::abs(length - seen_.Length(direction)) < alike;
        };
        return (isAsLong(across, size.width) || isAsLong(down, size.lines)) && CanBe(size);
    }

    // The scanner has seen all of it, and all writing is on it.
    bool CanBe(const PaperSize& size) const { return CanBe(across, size.width) && CanBe(down, size.lines); }
    bool CanBe(Direction direction, double length) const {
        constexpr double rounding = 1, beyond = 4;
        const auto [low, high] = direction;
        if (!isHidden_[low] && !isHidden_[high]) return true;
        const double room = isHidden_[low] && isHidden_[high] ? image_.Length(direction)
                            : isHidden_[low]                  ? seen_.at[high] - image_.at[low]
                                                              : image_.at[high] - seen_.at[low];
        return written_.Length(direction) < length + rounding && length < room + beyond;
    }

    void Complete(Direction direction, double length, Box& all) const {
        const auto [low, high] = direction;
        if (isHidden_[low] && isHidden_[high]) {
            // Paper goes through the scanner's middle, and the image begins with it.
            const double middle = (image_.at[low] + image_.at[high] - length) / 2,
                         usual = low == PageLeft ? middle : image_.at[low];
            all.at[low] =
                std::clamp(usual, std::min(written_.at[high] - length, written_.at[low]), written_.at[low]);
        } else if (isHidden_[low]) {
            all.at[low] = all.at[high] - length;
        }
        if (isHidden_[high]) all.at[high] = all.at[low] + length;
    }

    const Box image_, seen_;
    Box written_;
    std::array<bool, 4> isHidden_{};
};

}  // namespace

std::optional<PaperPlace> WithDarkParts(const std::optional<PaperPlace>& seen, double angle,
                                        const std::vector<RECT>& writing, const PixelRows& image,
                                        int dotsPerInch, PaperSize chosen) {
    if (writing.empty()) return seen;
    const Grid grid(seen ? seen->angle : angle, dotsPerInch);
    const Box first = seen ? grid.BoxOf(seen->middleX, seen->middleY, seen->width, seen->lines)
                           : grid.BoxOf(writing.front());
    PaperPlace place = seen.value_or(PaperPlace{});
    DarkSheet sheet(grid.BoxOf(image), first);
    for (const RECT& line : writing) sheet.Add(grid.BoxOf(line));
    if (!seen) std::ranges::for_each(pageSides, [&](PageSide side) { sheet.Hide(side); });
    if (!sheet.HasHiddenEdges()) return seen;
    const auto size = sheet.GuessSize(chosen);
    if (!seen && !size) return std::nullopt;
    static_cast<TurnedArea&>(place) = grid.AreaOf(sheet.Complete(size));
    return place;
}
