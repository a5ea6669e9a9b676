// The parts of a JPEG picture before its data.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "platform/types.h"

struct JpegSegment {
    BYTE marker;        // behind its FF
    std::size_t begin;  // of that FF; fill bytes may stand before it
    std::size_t size;
};

// All of them that are complete, up to the start of the first scan. `isCut`: more may come behind these bytes.
std::vector<JpegSegment> FindJpegHeaders(std::span<const BYTE> jpeg, bool* isCut = nullptr);

struct JpegFrame {
    std::size_t lengthOffset = 0;  // where the two bytes of the length stand
    LONG width = 0;
    LONG length = 0;
    int components = 0;
    int horizontalSampling = 1;  // of brightness, against colour
    int verticalSampling = 1;
    bool isRgb = false;
};

// Nothing when the data aren't the start of a JPEG image.
std::optional<JpegFrame> FindJpegFrame(std::span<const BYTE> jpeg);

// The segment behind the start of an image that tells its resolution, in dots per inch.
std::array<BYTE, 18> JfifSegment(int xResolution, int yResolution);
