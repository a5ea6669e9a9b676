// Factors that make the columns of a sensor alike, for scanners that take a plane for each colour.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Of what the sensor saw of white, pixel by pixel, and of nothing where the scanner wants that: `dark` may be empty. There is
// a target for each colour of a pixel.
std::vector<std::uint32_t> FactorsFor(std::span<const std::uint32_t> white,
                                      std::span<const std::uint32_t> dark,
                                      std::span<const std::uint32_t> targets);

// Levels that the scanner knows already: one for each colour. What is below becomes 0.
void TakeOff(std::span<std::uint32_t> seen, std::span<const std::uint32_t> levels);

// One colour's numbers, of two bytes each.
std::vector<std::uint8_t> PlaneOf(std::span<const std::uint32_t> numbers, std::size_t colour,
                                  std::size_t colours, bool hasHighByteFirst);
