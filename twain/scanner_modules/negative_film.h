// Negative film: it's orange and dark, and black where the picture is white. A small picture of it tells how long each colour
// has to be exposed, and where black and white of the real one are.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/types.h"

namespace twain {

using Exposures = std::array<WORD, 3>;  // of red, green and blue, in 1/10 percent

class NegativeFilm {
  public:
    // What the scanner can do, in rising order.
    void SetSteps(std::size_t colour, std::span<const WORD> steps);
    Exposures Begin();  // those that change nothing

    // 24 bits a dot, rows padded to 4 bytes, red first. False: the film has to be looked at once more, exposed like this.
    bool Measure(const BYTE* pixels, int width, const RECT& part, Exposures& exposures);

    void MakePositive(std::vector<std::uint8_t>& pixels, int samples) const;

  private:
    struct Levels {
        int densest = 0, base = 255;
    };
    static Levels LevelsOf(std::span<const std::size_t, 256> counts);
    WORD StepFor(std::size_t colour, int exposure) const;

    std::array<std::vector<WORD>, 3> steps_;
    std::array<Levels, 3> levels_;
    bool isExposed_ = false;
};

}  // namespace twain
