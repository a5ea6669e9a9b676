/*
 * Walks from marker to marker through the start of a JPEG image, without decoding anything, and
 * reads the picture's size, sampling and colours from its frame header. FindJpegFrame() works on
 * the list from FindJpegHeaders(), whose segments lie wholly within the data, so it can cut them
 * out by their offsets. The reverse, a segment that tells the resolution, is put together here
 * too.
 */
#include "imaging/jpeg_headers.h"

#include <cstring>

namespace {

constexpr BYTE startOfImage = 0xD8, startOfScan = 0xDA, adobe = 0xEE;

// Highest byte first. The caller sees to it that both bytes are there.
LONG Word(std::span<const BYTE> data, std::size_t at) {
    return data[at] << 8 | data[at + 1];
}

// C4, C8 and CC lie in the range of frames but mean Huffman tables, a reserved marker and
// arithmetic coding conditions.
bool IsFrame(BYTE marker) {
    return marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
}

}  // namespace

std::vector<JpegSegment> FindJpegHeaders(std::span<const BYTE> jpeg, bool* isCut) {
    std::vector<JpegSegment> segments;
    std::size_t place = 0;
    const auto end = [&](bool cut) {
        if (isCut) *isCut = cut;
        return segments;
    };
    while (place < jpeg.size()) {
        // No marker where one must stand: more bytes wouldn't help, so it isn't cut.
        if (jpeg[place] != 0xFF) return end(false);
        while (place < jpeg.size() && jpeg[place] == 0xFF) ++place;  // more of them are fill bytes
        if (place == jpeg.size()) return end(true);
        const std::size_t begin = place - 1;
        const BYTE marker = jpeg[place++];
        if (marker == startOfScan) return end(false);
        // These markers have no size behind them.
        const bool isBare = marker == 0x01 || (marker >= 0xD0 && marker <= startOfImage);
        if (!isBare) {
            if (place + 2 > jpeg.size()) return end(true);
            const auto size = static_cast<std::size_t>(Word(jpeg, place));
            // The size counts its own two bytes.
            if (size < 2) return end(false);
            place += size;
            if (place > jpeg.size()) return end(true);
        }
        segments.push_back({marker, begin, place - begin});
    }
    return end(true);
}

std::optional<JpegFrame> FindJpegFrame(std::span<const BYTE> jpeg) {
    const std::vector<JpegSegment> segments = FindJpegHeaders(jpeg);
    if (segments.empty() || segments.front().marker != startOfImage) return std::nullopt;
    JpegFrame frame;
    for (const auto& [marker, begin, size] : segments) {
        constexpr std::size_t head = 4;  // the marker and the size
        // A bare marker has only 2 bytes, so the smaller number leaves it an empty body.
        const std::span<const BYTE> body = jpeg.subspan(begin).first(size).subspan(std::min(size, head));
        // Adobe's segment ends in the colour transform: 0 leaves red, green and blue.
        if (marker == adobe && body.size() >= 12 && !std::memcmp(body.data(), "Adobe", 5))
            frame.isRgb = body[11] == 0;
        if (!IsFrame(marker)) continue;
        // Precision, length, width and the number of components take 6 bytes, the first component
        // 3 more. Its sampling is two half bytes: 0x22 is 2 across and 2 down.
        if (body.size() < 9) return std::nullopt;
        frame.lengthOffset = begin + head + 1;
        frame.length = Word(body, 1);
        frame.width = Word(body, 3);
        frame.components = body[5];
        frame.horizontalSampling = body[7] >> 4;
        frame.verticalSampling = body[7] & 15;
        return frame;
    }
    return std::nullopt;
}

std::array<BYTE, 18> JfifSegment(int xResolution, int yResolution) {
    std::array<BYTE, 18> segment{0xFF, 0xE0, 0, 16, 'J', 'F', 'I', 'F', 0, 1, 2, 1};
    // Bytes 12 to 15, highest first: 300 becomes 1, 44. The last two stay 0, for no thumbnail.
    for (std::size_t at = 12; const int resolution : {xResolution, yResolution}) {
        segment[at++] = static_cast<BYTE>(resolution >> 8);
        segment[at++] = static_cast<BYTE>(resolution);
    }
    return segment;
}
