// What the JPEG coder, reader and file writer share.
#pragma once

#include <optional>
#include <span>

#include "imaging/jpeg_errors.h"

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
std::optional<JpegFrame> FindJpegFrame(std::span<const BYTE> data);
