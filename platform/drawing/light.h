#pragma once

#include <cstdint>

// How bright a colour looks, from 0 to 255.
constexpr std::uint8_t LightOf(int red, int green, int blue) {
    return static_cast<std::uint8_t>((77 * red + 151 * green + 28 * blue) >> 8);
}
