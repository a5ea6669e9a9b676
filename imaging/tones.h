// Levels mapped to others, in place and on all cores.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

using ToneTable = std::array<std::uint8_t, 256>;

struct ByteRows {
    std::uint8_t* pixels;
    std::size_t rowBytes;
    int width, lines;

    std::uint8_t* Row(int y) const { return pixels + static_cast<std::size_t>(y) * rowBytes; }
};

void MapTones(const ByteRows& rows, const ToneTable& tones);  // every byte, the padding too
// Pixels of three bytes.
void MapTones(const ByteRows& rows, const ToneTable& first, const ToneTable& second, const ToneTable& third);
