#include <algorithm>
#include <array>

#include "imaging/bits.h"
#include "imaging/mink/filters.h"
#include "imaging/row_bands.h"

namespace {

// Each byte with its pixels the other way round.
constexpr std::array<BYTE, 256> MirrorTable(int bits) {
    std::array<BYTE, 256> table{};
    for (int byte = 0; byte < 256; byte++) {
        for (int i = 0; i < 8; i += bits) {
            table[byte] |= static_cast<BYTE>((byte >> i & ((1 << bits) - 1)) << (8 - bits - i));
        }
    }
    return table;
}
constexpr std::array<BYTE, 256> mirroredBits = MirrorTable(1), mirroredNibbles = MirrorTable(4);

void MirrorPacked(BYTE* row, int width, int bits) {
    const std::array<BYTE, 256>& table = bits == 1 ? mirroredBits : mirroredNibbles;
    BYTE* end = row + (width * bits + 7) / 8;
    std::reverse(row, end);
    for (BYTE* byte = row; byte != end; byte++) *byte = table[*byte];
    const int spare = static_cast<int>(end - row) * 8 - width * bits;  // came to the front
    if (!spare) return;
    for (BYTE* byte = row; byte != end; byte++) {
        *byte = static_cast<BYTE>(*byte << spare | (byte + 1 != end ? byte[1] >> (8 - spare) : 0));
    }
}

}  // namespace

void Mirror(Page& page) {
    ForRowBands(page.height, page.rowBytes, [&](int first, int last) {
        for (int y = first; y < last; y++) {
            BYTE* row = page.Row(y);
            if (page.bits < 8) {
                MirrorPacked(row, page.width, page.bits);
            } else if (page.bits == 8) {
                std::reverse(row, row + page.width);
            } else {
                for (BYTE *left = row, *right = row + 3 * (page.width - 1); left < right;
                     left += 3, right -= 3) {
                    std::swap_ranges(left, left + 3, right);
                }
            }
        }
    });
}
