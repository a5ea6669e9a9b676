/*
 * Finds size, sampling and colour kind of a JPEG image without decoding it. FindJpegFrame walks
 * from segment to segment until the first frame header; running out of data or meeting a malformed
 * segment gives nothing.
 */
#include "runtime/pipe/jpeg.h"

#include <cstring>

namespace {

LONG Word(std::span<const BYTE> data, std::size_t at) {
    return data[at] << 8 | data[at + 1];
}

bool IsFrame(BYTE marker) {
    return marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
}

}  // namespace

std::optional<JpegFrame> FindJpegFrame(std::span<const BYTE> data) {
    if (data.size() < 4 || data[0] != 0xFF || data[1] != 0xD8) return std::nullopt;
    JpegFrame frame;
    for (std::size_t at = 2; at + 4 <= data.size() && data[at] == 0xFF;) {
        const BYTE marker = data[at + 1];
        // Extra 0xFF bytes may stand before a marker as filling.
        if (marker == 0xFF) {
            ++at;
            continue;
        }
        const std::size_t size = Word(data, at + 2), body = at + 4;
        if (size < 2) return std::nullopt;
        // Adobe's segment ends in the colour transform: 0 leaves red, green and blue.
        if (marker == 0xEE && size >= 14 && body + 12 <= data.size() &&
            !std::memcmp(&data[body], "Adobe", 5)) {
            frame.isRgb = data[body + 11] == 0;
        }
        if (IsFrame(marker)) {
            // Two bytes of size, six of frame data and three for the first component make 11.
            if (size < 11 || body + 9 > data.size()) return std::nullopt;
            frame.lengthOffset = body + 1;
            frame.length = Word(data, body + 1);
            frame.width = Word(data, body + 3);
            frame.components = data[body + 5];
            // One byte holds both factors: 0x21 means 2 across and 1 down.
            frame.horizontalSampling = data[body + 7] >> 4;
            frame.verticalSampling = data[body + 7] & 15;
            return frame;
        }
        // The size counts its own two bytes: with at = 2 and size 16, body is 6 and the next
        // marker stands at 20.
        at = body + size - 2;
    }
    return std::nullopt;
}
