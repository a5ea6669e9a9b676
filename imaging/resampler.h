// Pages and lines of another size: each new dot is the mean of what it covers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "imaging/tones.h"
#include "imaging/turn_upright.h"

// A whole page of 8 or 24 bits a dot into one of the result's size.
void Resample(const PixelRows& page, const ByteRows& result);

class Resampler {
  public:
    struct Size {
        std::size_t pixels, lines;
    };
    // Of grey or colour: one sample a pixel, or three.
    Resampler(int samples, Size from, Size to);

    // Appends the lines that are complete with this one.
    void Add(const std::uint8_t* line, std::vector<std::uint8_t>& out);

  private:
    static constexpr std::uint32_t whole = 1 << 12;  // the weight of a dot that is covered fully

    // Which dots, from the first on, make a new one, and how much each counts.
    struct Cover {
        std::size_t first;
        std::vector<std::uint32_t> weights;
    };
    static Cover CoverOf(std::size_t index, std::size_t from, std::size_t to);

    const std::size_t samples_;
    const Size from_, to_;
    std::vector<Cover> columns_;
    std::size_t line_ = 0, made_ = 0;
    std::vector<std::uint32_t> narrow_;  // this line, at its new width
    std::vector<std::uint64_t> sums_;    // of the new line that is being made
};
