// Both sides of a sheet in one JPEG stream, as if they lay side by side: the frame is twice as wide, and a
// row of blocks of the front and one of the back take turns, each closed by a restart marker.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace sim {

// Two streams of equal size that restart at each row of blocks.
std::vector<std::uint8_t> JoinSides(std::span<const std::uint8_t> front, std::span<const std::uint8_t> back);

// The number of lines that the frame header tells.
void SetFrameLines(std::span<std::uint8_t> jpeg, int lines);

// Before each segment of the headers, as some scanners send them.
void AddFillBytes(std::vector<std::uint8_t>& jpeg);

}  // namespace sim
