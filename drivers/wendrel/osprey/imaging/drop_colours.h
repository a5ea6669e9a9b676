// A grey page from one in colour, on which chosen colours are as light as the paper: the boxes and lines of a form go, and
// what is written in them stays.
#pragma once

#include <array>
#include <cstdint>

#include "kit/scan/page_image.h"
#include "makers/comm_ui/drop_outs.h"

class DroppedColours {
  public:
    explicit DroppedColours(const MCDCondition& condition);

    PageImage MakeGrey(const PageImage& page) const;  // 24 bits, red first; the result counts light

  private:
    using Colour = std::array<int, 3>;  // red, green, blue
    static constexpr int step = 8, steps = 256 / step;

    static std::size_t PlaceOf(int red, int green, int blue) {
        return static_cast<std::size_t>((red / step * steps + green / step) * steps + blue / step);
    }
    static Colour FindPaper(const PageImage& page);

    // How much of a dot goes, from 0 to 256, by what it is like on white paper.
    std::array<std::uint16_t, steps * steps * steps> shares_{};
};
