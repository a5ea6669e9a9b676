/*
 * Rebuilds one scanned line in the caller's order and width. Colour is gathered from three source
 * lines, one per colour. Grey and black and white come from the first one, are copied or mirrored,
 * then inverted and trimmed in that order. `line` must have room for format.Bytes().
 */
#include "engines/common/page_lines.h"

#include <algorithm>

namespace {

// Bit n moves to 7 - n: 0x01 becomes 0x80, and 0xC0 becomes 0x03.
constexpr auto turnedBits = [] {
    std::array<std::uint8_t, 256> turned{};
    for (int byte = 0; byte < 256; ++byte)
        for (int bit = 0; bit < 8; ++bit)
            turned[byte] |= static_cast<std::uint8_t>((byte >> bit & 1) << (7 - bit));
    return turned;
}();

// Its pixels are `step` bytes apart.
void TakeColour(const std::uint8_t* from, std::ptrdiff_t step, std::size_t pixels, std::uint8_t* line) {
    for (std::size_t x = 0; x < pixels; ++x, from += step) line[3 * x] = *from;
}

}  // namespace

void MakeLine(const LineFormat& format, const std::array<const std::uint8_t*, 3>& scanned, bool isInverted,
              std::uint8_t* line) {
    const std::size_t last = format.scannedPixels - 1;
    if (format.bits == 24) {
        const std::ptrdiff_t step = (format.hasPlanes ? 1 : 3) * (format.comesFromRight ? -1 : 1);
        for (std::size_t colour = 0; colour < 3; ++colour) {
            const std::size_t first = format.comesFromRight ? last : 0;
            // Of 100 pixels from the right, green in planes starts at 100 + 99 = 199 and goes back
            // by 1; blue in triples starts at 297 + 2 = 299 and goes back by 3.
            const std::size_t at =
                format.hasPlanes ? colour * format.scannedPixels + first : 3 * first + colour;
            TakeColour(scanned[colour] + at, step, format.pixels, line + colour);
        }
        return;
    }
    const std::uint8_t* const end = scanned[0] + format.ScannedBytes();
    if (!format.comesFromRight) {
        std::copy_n(scanned[0], format.Bytes(), line);
    } else if (format.bits == 8) {
        std::reverse_copy(end - format.pixels, end, line);
    } else {  // scanned lines have whole bytes of them
        for (std::size_t i = 0; i < format.Bytes(); ++i) line[i] = turnedBits[*(end - 1 - i)];
    }
    if (isInverted) {
        for (std::size_t i = 0; i < format.Bytes(); ++i) line[i] = static_cast<std::uint8_t>(~line[i]);
    }
    // Comes after the inversion, which would set the unused bits again. With 10 pixels 2 bits of
    // the last byte are used, and the mask is 0xC0.
    if (const std::size_t used = format.pixels % 8; format.bits == 1 && used != 0)
        line[format.Bytes() - 1] &= static_cast<std::uint8_t>(0xFF00 >> used);
}
