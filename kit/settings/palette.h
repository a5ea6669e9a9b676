// The palettes that colour scans of few bits are delivered with. A palette has the same levels for red, green
// and blue: 2 for 16 colours (half of them unused), 4 or 6 for 256.
#pragma once

#include <cstdint>

constexpr int PaletteLevels(int bitsPerSample, int scanBitsPerPixel) {
    if (bitsPerSample != 8) return 2;
    return scanBitsPerPixel == 6 ? 4 : 6;
}

constexpr int PaletteSize(int bitsPerSample) {
    return bitsPerSample == 8 ? 256 : 16;
}

// One colour of an entry, 0 to 65535. `colour`: 0 red, 1 green, 2 blue. Entries that the levels don't need
// are black.
constexpr std::uint16_t PaletteValue(int levels, int entry, int colour) {
    if (entry >= levels * levels * levels) return 0;
    const int level = colour == 0   ? entry / (levels * levels)
                      : colour == 1 ? entry / levels % levels
                                    : entry % levels;
    return static_cast<std::uint16_t>(level * 65535 / (levels - 1));
}
