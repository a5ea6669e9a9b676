/*
 * Computes correction factors per column and colour, and packs them for the scanner. Numbers lie
 * pixel by pixel, so an index modulo the number of colours finds the colour, and PlaneOf picks one
 * colour out by stepping over the others.
 */
#include "engines/common/shading.h"

#include <algorithm>

std::vector<std::uint32_t> FactorsFor(std::span<const std::uint32_t> white,
                                      std::span<const std::uint32_t> dark,
                                      std::span<const std::uint32_t> targets) {
    constexpr std::uint32_t even = 16384;  // changes nothing
    std::vector<std::uint32_t> factors;
    for (std::size_t i = 0; i < white.size(); ++i) {
        // Dark can't exceed white here, or the unsigned difference would wrap around; the 1 below
        // avoids a division by zero.
        const std::uint32_t nothing = dark.empty() ? 0 : std::min(dark[i], white[i]);
        const std::uint32_t seen = std::max<std::uint32_t>(white[i] - nothing, 1);
        // White 850, dark 50 and target 1000 give 1000 * 16384 / 800 = 20480, a gain of 1.25. The
        // limits keep factors from darkening and within two bytes.
        factors.push_back(std::clamp<std::uint32_t>(targets[i % targets.size()] * even / seen, even, 0xFFFF));
    }
    return factors;
}

void TakeOff(std::span<std::uint32_t> seen, std::span<const std::uint32_t> levels) {
    for (std::size_t i = 0; i < seen.size(); ++i) seen[i] -= std::min(seen[i], levels[i % levels.size()]);
}

std::vector<std::uint8_t> PlaneOf(std::span<const std::uint32_t> numbers, std::size_t colour,
                                  std::size_t colours, bool hasHighByteFirst) {
    std::vector<std::uint8_t> plane;
    for (std::size_t i = colour; i < numbers.size(); i += colours) {
        const auto high = static_cast<std::uint8_t>(numbers[i] >> 8);
        const auto low = static_cast<std::uint8_t>(numbers[i]);
        plane.push_back(hasHighByteFirst ? high : low);
        plane.push_back(hasHighByteFirst ? low : high);
    }
    return plane;
}
