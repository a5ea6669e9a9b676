// Factors that make the columns of a sensor alike, for scanners that take a plane for each colour.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct Shading {
    std::span<const std::uint32_t> white, dark;  // what the sensor saw, pixel by pixel; dark may be empty
    std::size_t colours;                         // of a pixel
    bool hasHighByteFirst;

    std::vector<std::uint8_t> Plane(std::size_t colour, std::uint32_t target) const;
};
