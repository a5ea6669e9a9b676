// What differs from the backing in an image, seen from its four sides. For the page search.
#pragma once

#include <array>
#include <optional>

#include "imaging/line_angle.h"
#include "imaging/turn_upright.h"

enum PageSide : std::size_t { PageTop, PageBottom, PageLeft, PageRight };
inline constexpr std::array pageSides{PageTop, PageBottom, PageLeft, PageRight};
constexpr bool IsLevel(PageSide side) {
    return side == PageTop || side == PageBottom;
}
constexpr int Inwards(PageSide side) {
    return side == PageTop || side == PageLeft ? 1 : -1;
}

inline constexpr int halftoneDots = 4;  // both ways: fewer don't tell its shade

// A byte a dot that tells how far it is from the backing: in one direction, or from what is known of it in both.
class BackingContrast {
  public:
    BackingContrast(const PixelRows& image, bool isDark)
        : image_(image), isDark_(isDark), isHalftone_(LooksDithered()) {}
    BackingContrast(const PixelRows& image, std::span<const std::uint8_t> backing)
        : image_(image), backing_(backing), isHalftone_(LooksDithered()) {}

    const PixelRows& Image() const { return image_; }
    bool IsHalftone() const { return isHalftone_; }  // else pages in black and white are as sharp as others
    void ReadRow(int y, std::uint8_t* contrast) const;
    int At(int x, int y) const;

  private:
    bool LooksDithered() const;

    const PixelRows image_;
    const bool isDark_ = false;
    const std::span<const std::uint8_t> backing_;  // a level for each column
    const bool isHalftone_;
};

struct PageOutline {
    int step;        // dots from one place that is looked at to the next
    LineDots print;  // places that are darker than the backing, as only print on a page is
    std::array<LineDots, 4>
        edges;  // by side. Left and right run upwards, so that all have the slope of the page
    std::array<LineDots, 4> beyond;  // where the page reaches the image's border, which is no edge of it
};
// Nothing when no page stands out.
// `accuracy`: places an inch that are looked at.
std::optional<PageOutline> FindOutline(const BackingContrast& contrast, int dotsPerInch, int accuracy);
