// No two columns of a sensor see the same. A scanner that leaves it to the host to even that out gives lines of white paper:
// how bright is each column in them?
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "kit/device/engine_blocks.h"

namespace engine {

inline std::size_t WhiteBytes(const CalibrationFormat& format) {
    return std::size_t{format.LineCount} * format.PixelPerLine * format.BytesPerChannel;
}

// Samples stand pixel by pixel, with three colours to a pixel or one; those of two bytes with the low one first, those of
// one byte are moved up by `shift` bits. There is a value for each column and colour, in the same order.
std::vector<std::uint32_t> WhiteOfColumns(const CalibrationFormat& format, int colours, int shift,
                                          std::span<const std::uint8_t> lines);

}  // namespace engine
