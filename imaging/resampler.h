// Pages and lines of another size: each new dot is the mean of what it covers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "imaging/tones.h"
#include "imaging/turn_upright.h"

// A whole page of 8 or 24 bits a dot into one of the result's size.
void Resample(const PixelRows& page, const WritableRows& result);

// Which old lines, or dots of a line, make a new one, and how much each counts. All have the same number of parts, so
// that loops have no conditions; some count nothing.
class Shares {
  public:
    static constexpr std::uint16_t whole = 0xFFFF;  // the weight of one that counts alone

    Shares(int from, int to);

    int First(int index) const { return first_[static_cast<std::size_t>(index)]; }
    const std::uint16_t* Weights(int index) const {
        return weights_.data() + static_cast<std::size_t>(index) * static_cast<std::size_t>(parts);
    }

    int parts = 0;

  private:
    void Add(int index, int from, int to);

    std::vector<int> first_;
    std::vector<std::uint16_t> weights_;
};

// The same for lines that come one after the other.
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
    const int samples_;
    const int width_, lines_;  // of the result
    const Shares columns_, rows_;
    int line_ = 0, made_ = 0;
    std::vector<std::uint16_t> sums_;  // of the new line that is being made, as wide as the old ones
    int weight_ = 0;                   // that has come of it
};
