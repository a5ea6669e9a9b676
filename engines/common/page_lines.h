// A scanner's lines become those that callers know: whole pixels, from left to right, as wide as they want them.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

struct LineFormat {
    int bits = 1;  // a pixel: 1, 8, or 24
    std::size_t scannedPixels = 0, pixels = 0;
    bool hasPlanes = false;  // all red ones first, then the green, then the blue
    bool comesFromRight = false;

    std::size_t ScannedBytes() const { return (scannedPixels * static_cast<std::size_t>(bits) + 7) / 8; }
    std::size_t Bytes() const { return (pixels * static_cast<std::size_t>(bits) + 7) / 8; }
};

// Each colour has a line of its own to come from: sensors see them one after the other. All other pixels are taken from the
// first.
void MakeLine(const LineFormat& format, const std::array<const std::uint8_t*, 3>& scanned, bool isInverted,
              std::uint8_t* line);
