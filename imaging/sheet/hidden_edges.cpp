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
    double Middle(Direction direction) const { return (at[direction.high] + at[direction.low]) / 2; }
    double Area() const { return Length(across) * Length(down); }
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
        return BoxOf((image.width - 1) / 2.0, (image.lines - 1) / 2.0, image.width / cosine_,
                     image.lines / cosine_);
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

// What stands out of a sheet, and the light writing beyond it.
class DarkSheet {
  public:
    // Scanners that don't know the size go on behind the sheet: the image begins with it.
    DarkSheet(const Box& image, const Box& seen, bool beginsImage = false)
        : image_(image), seen_(seen), all_(seen), beginsImage_(beginsImage) {}

    void Add(const Box& line) {
        constexpr double rounding = 1;
        bool isBeyond = false;
        for (const PageSide side : pageSides) {
            if (seen_.Beyond(line, side) <= rounding) continue;
            isBeyond = isHidden_[side] = true;
        }
        if (isBeyond) written_ += line.Area();
        all_.Add(line);
    }
    bool HasHiddenEdges() const { return std::ranges::count(isHidden_, true) > 0; }
    // Writing on both sides of a corner, or more of it than of what stands out: it is a picture on a dark sheet.
    bool HasEdges() const { return !(IsHidden(across) && IsHidden(down)) && written_ < seen_.Area(); }

    // What is seen tells how wide or how long the sheet is.
    Box Complete(PaperSize chosen) const {
        if (const auto sheet = OfSize(chosen)) return *sheet;
        for (const PaperSize& size : usualSizes)
            for (const PaperSize& turned : {size, PaperSize{size.lines, size.width}})
                if (const auto sheet = OfSize(turned)) return *sheet;
        const bool isBetween = IsBetween(across) || IsBetween(down);
        if (const auto sheet = isBetween ? InTheMiddle(chosen) : std::nullopt) return *sheet;
        Box sheet = seen_;
        for (const Direction direction : {across, down}) {
            const auto [low, high] = direction;
            const double middle = image_.Middle(direction);
            if (isHidden_[low])
                sheet.at[low] =
                    NearWriting(low, isHidden_[high] ? image_.at[low] : 2 * middle - seen_.at[high]);
            if (isHidden_[high])
                sheet.at[high] =
                    NearWriting(high, isHidden_[low] ? image_.at[high] : 2 * middle - seen_.at[low]);
        }
        return sheet;
    }

    std::optional<Box> InTheMiddle(PaperSize size) const {
        Box sheet;
        Centre(across, size.width, sheet);
        Centre(down, size.lines, sheet);
        return IfHoldsAll(sheet);
    }

  private:
    bool IsHidden(Direction direction) const { return isHidden_[direction.low] || isHidden_[direction.high]; }
    bool IsBetween(Direction direction) const {
        return isHidden_[direction.low] && isHidden_[direction.high];
    }

    // Writing seldom stands on the very edge, and little is dark behind the last.
    double NearWriting(PageSide side, double place) const {
        constexpr double least = 3, most = 30;
        const double out = -Inwards(side), written = all_.at[side];
        return written + out * std::clamp(out * (place - written), least, most);
    }

    // As near to the scan's middle as the writing lets.
    void Centre(Direction direction, double length, Box& sheet) const {
        const auto [low, high] = direction;
        const double first = std::min(all_.at[high] - length, all_.at[low]);
        const double usual =
            beginsImage_ && low == PageTop ? image_.at[low] : image_.Middle(direction) - length / 2;
        sheet.at[low] = std::clamp(usual, first, all_.at[low]);
        sheet.at[high] = sheet.at[low] + length;
    }

    std::optional<Box> OfSize(const PaperSize& size) const {
        constexpr double alike = 3;
        Box sheet = seen_;
        for (const auto& [direction, length] : {std::pair(across, size.width), std::pair(down, size.lines)}) {
            const auto [low, high] = direction;
            const double seen = seen_.Length(direction);
            // A band between two written ones is a picture rather than a sheet of which little is white.
            if (IsBetween(direction) ? 5 * seen < 3 * length
                                     : !IsHidden(direction) && std::abs(length - seen) > alike)
                return std::nullopt;
            if (IsBetween(direction))
                Centre(direction, length, sheet);
            else if (isHidden_[low])
                sheet.at[low] = seen_.at[high] - length;
            else if (isHidden_[high])
                sheet.at[high] = seen_.at[low] + length;
        }
        return IfHoldsAll(sheet);
    }

    // The scanner has seen all of the sheet. An edge that lies askew may be seen beyond the image's middle.
    std::optional<Box> IfHoldsAll(const Box& sheet) const {
        constexpr double rounding = 1, beyond = 4;
        const bool holds = std::ranges::all_of(pageSides, [&](PageSide side) {
            return sheet.Beyond(all_, side) < rounding &&
                   std::min(image_.Beyond(sheet, side), seen_.Beyond(sheet, side)) < beyond;
        });
        return holds ? std::optional(sheet) : std::nullopt;
    }

    const Box image_, seen_;
    Box all_;
    double written_ = 0;  // square millimetres beyond what is seen
    const bool beginsImage_;
    std::array<bool, 4> isHidden_{};
};

}  // namespace

std::optional<PaperPlace> WithDarkParts(const PaperPlace& seen, const std::vector<RECT>& writing,
                                        const PixelRows& image, int dotsPerInch, PaperSize chosen) {
    const Grid grid(seen.angle, dotsPerInch);
    DarkSheet sheet(grid.BoxOf(image), grid.BoxOf(seen.middleX, seen.middleY, seen.width, seen.lines),
                    chosen.width <= 0);
    for (const RECT& line : writing) sheet.Add(grid.BoxOf(line));
    if (!sheet.HasHiddenEdges()) return seen;
    if (!sheet.HasEdges()) return std::nullopt;
    PaperPlace place = seen;
    static_cast<TurnedArea&>(place) = grid.AreaOf(sheet.Complete(chosen));
    return place;
}

std::optional<PaperPlace> DarkSheetOf(PaperSize size, double angle, const std::vector<RECT>& light,
                                      const PixelRows& image, int dotsPerInch) {
    if (size.width <= 0 || size.lines <= 0) return std::nullopt;
    const Grid grid(angle, dotsPerInch);
    DarkSheet sheet(grid.BoxOf(image), grid.BoxOf((image.width - 1) / 2.0, (image.lines - 1) / 2.0, 0, 0));
    for (const RECT& part : light) sheet.Add(grid.BoxOf(part));
    const auto place = sheet.InTheMiddle(size);
    return place ? std::optional(PaperPlace{grid.AreaOf(*place)}) : std::nullopt;
}
