// The parts of a JPEG picture before its data.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

struct JpegSegment {
    std::uint8_t marker;  // behind its FF
    std::size_t begin;    // of that FF; fill bytes may stand before it
    std::size_t size;
};

// All of them that are complete, up to the start of the first scan. `isCut`: more may come behind these bytes.
std::vector<JpegSegment> FindJpegHeaders(std::span<const std::uint8_t> jpeg, bool* isCut = nullptr);

// The segment behind the start of an image that tells its resolution, in dots per inch.
std::array<std::uint8_t, 18> JfifSegment(int xResolution, int yResolution);
