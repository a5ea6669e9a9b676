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
    static constexpr int steps = 32;  // of each colour

    // How much of a dot goes, from 0 to 256.
    int ShareOf(const std::uint8_t* dot) const {
        return shares_[static_cast<std::size_t>((dot[0] >> 3) * steps * steps + (dot[1] >> 3) * steps +
                                                (dot[2] >> 3))];
    }

    std::array<std::uint16_t, steps * steps * steps> shares_{};
};
