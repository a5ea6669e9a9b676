// What differs from the backing in an image, seen from its four sides.
#pragma once

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "imaging/line_angle.h"
#include "imaging/sheet/sheet.h"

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
    BackingContrast(const PixelRows& image, const SheetView& view)
        : image_(image),
          isDark_(view.countsInk != (image.bits == 1)),
          isWhite_(view.whiteNoise > 0),
          lightest_(view.lightestBacking),
          backing_(view.backing),
          isHalftone_(LooksDithered()) {}

    const PixelRows& Image() const { return image_; }
    int LightestBacking() const { return lightest_; }
    bool IsWhite() const {
        return isWhite_;
    }  // as paper, so that shadows beside the page can't be told from it
    bool IsHalftone() const { return isHalftone_; }  // else pages in black and white are as sharp as others
    void ReadRow(int y, std::uint8_t* contrast) const;
    int At(int x, int y) const;

  private:
    bool LooksDithered() const;

    const PixelRows image_;
    const bool isDark_;  // the paper's bytes are the lower ones
    const bool isWhite_;
    const int lightest_;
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

// What is looked at: the contrast of a place every few dots, with a level backing.
struct SmallPicture {
    SmallPicture(const BackingContrast& contrast, int step);

    const std::uint8_t* Row(int y) const {
        return levels.data() + static_cast<std::size_t>(y) * static_cast<std::size_t>(width);
    }
    std::uint8_t* Row(int y) { return const_cast<std::uint8_t*>(std::as_const(*this).Row(y)); }

    int width, lines;
    bool isHalftone;
    std::vector<std::uint8_t> levels;
};

class OutlineSearch {
  public:
    // Nothing when no backing can be told from a page. `accuracy`: places an inch that are looked at. The darkest along the
    // border is the backing, or with `byMost` what far more is seen of, if there is such.
    static std::optional<OutlineSearch> On(const BackingContrast& contrast, int dotsPerInch, int accuracy,
                                           bool byMost = false);

    // Nothing when no page stands out.
    std::optional<PageOutline> Find() const;
    void LeaveOut(const RECT& part);  // in dots
    const SmallPicture& Places() const { return picture_; }
    int Step() const { return step_; }
    int Backing() const { return backing_; }

  private:
    OutlineSearch(SmallPicture picture, LineDots print, int step, int backing, int run)
        : picture_(std::move(picture)), print_(std::move(print)), step_(step), backing_(backing), run_(run) {}

    SmallPicture picture_;
    LineDots print_;
    int step_, backing_;  // its highest level
    int run_;             // places of which a page has more than dust has
};
