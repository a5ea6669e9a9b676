/*
 * Searches, counts, changes and converts rows of packed pixels, many at a time where it can.
 * Searches and counts load up to 64 pixels with the leftmost as the highest bit, so that the
 * number of leading or trailing zeros gives a position at once. Where a stretch begins or ends
 * within a byte, masks and shifts keep the pixels around it out. The only shared data are tables
 * made at compile time. No function checks the length of a row: callers must pass ranges that lie
 * within it.
 */
#include "imaging/bits.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "imaging/row_loop.h"

namespace {

// Calls use(first, word) for pieces of the row, the pixel `first` as the highest bit.
template <typename Use>
void ForEachWord(const BYTE* row, int from, int end, Use use) {
    // Each piece ends at most 64 pixels after the start of the byte it begins in, as LoadPixels
    // takes no more than eight bytes. From 13 to 200 the pieces are 13 to 72, 72 to 136 and 136 to
    // 200.
    while (from < end) {
        const int next = std::min(from / 8 * 8 + wordPixels, end);
        use(from, LoadPixels(row, from, next));
        from = next;
    }
}

// Each byte with its pixels the other way round.
constexpr std::array<BYTE, 256> MirrorTable(int bits) {
    std::array<BYTE, 256> table{};
    for (int byte = 0; byte < 256; byte++) {
        // Groups of `bits` change places but keep their own order: in pairs, 00 01 10 11 becomes
        // 11 10 01 00.
        for (int i = 0; i < 8; i += bits) {
            table[byte] |= static_cast<BYTE>((byte >> i & ((1 << bits) - 1)) << (8 - bits - i));
        }
    }
    return table;
}
constexpr std::array<BYTE, 256> mirroredBits = MirrorTable(1), mirroredPairs = MirrorTable(2),
                                mirroredNibbles = MirrorTable(4);

}  // namespace

int FindPixel(const BYTE* row, int from, int end, bool black) {
    // Turns the wanted colour into 1, so that both colours are found by looking for the first set
    // bit.
    const BYTE flip = black ? 0 : 0xFF;
    while (from < end) {
        // Whole words are read only from the start of a byte and only while all 64 pixels lie
        // before `end`; the byte steps below lead up to that and take what is left.
        if (from % 8 == 0) {
            const std::uint64_t wideFlip = black ? 0 : ~std::uint64_t{0};
            for (; from + wordPixels <= end; from += wordPixels) {
                const std::uint64_t word = LoadWord(row + from / 8) ^ wideFlip;
                if (word) return from + std::countl_zero(word);
            }
            // Without this, a range that ends with a whole word would have the byte behind it
            // read.
            if (from >= end) break;
        }
        const int offset = from % 8;
        const BYTE rest = static_cast<BYTE>((row[from / 8] ^ flip) << offset);
        // The last byte may have the colour only behind `end`, which counts as not found.
        if (rest) return std::min(from + std::countl_zero(rest), end);
        from += 8 - offset;
    }
    return end;
}

int FindLastPixel(const BYTE* row, int end, bool black) {
    const BYTE flip = black ? 0 : 0xFF;
    while (end > 0) {
        if (end % 8 == 0) {
            const std::uint64_t wideFlip = black ? 0 : ~std::uint64_t{0};
            for (; end >= wordPixels; end -= wordPixels) {
                const std::uint64_t word = LoadWord(row + (end - wordPixels) / 8) ^ wideFlip;
                if (word) return end - 1 - std::countr_zero(word);
            }
            if (end == 0) break;
        }
        // Pixels of the last byte that lie before `end`. With end 13 there are 5; the shift by 3
        // drops pixels 13 to 15, pixel 12 becomes the lowest bit, and the next round goes on from
        // 8.
        const int used = (end - 1) % 8 + 1;
        const BYTE rest = static_cast<BYTE>((row[(end - 1) / 8] ^ flip) >> (8 - used));
        if (rest) return end - 1 - std::countr_zero(rest);
        end -= used;
    }
    return -1;
}

ROW_LOOP int CountBlack(const BYTE* row, int from, int end) {
    int count = 0;
    ForEachWord(row, from, end, [&](int, std::uint64_t word) { count += std::popcount(word); });
    return count;
}

// Goes from one black pixel to the next and takes the rest of its part in one step, so white
// stretches cost nothing. A part that reaches across two words is added to twice.
ROW_LOOP void CountBlack(const BYTE* row, int from, int end, int side, std::uint16_t* counts) {
    // Rounded up, so that multiples of `side` don't fall into the part before: for 3, pixel 6
    // gives part 2, but without the 1 it would give 1. Exact while x * side is below 2^32.
    const std::uint64_t inverse =
        (std::uint64_t{1} << 32) / static_cast<unsigned>(side) + 1;  // to divide by it
    ForEachWord(row, from, end, [&](int first, std::uint64_t word) {
        while (word) {
            const int x = first + std::countl_zero(word);
            const auto part = static_cast<int>(static_cast<unsigned>(x) * inverse >> 32);
            // Where the next part begins within this word. With side 20 and first 0, pixel 25 is
            // in part 1 and `behind` is 40, so pixels 25 to 39 are counted and `rest` keeps 40 to
            // 63. At 64 nothing is left, and a shift by 64 would be undefined.
            const int behind = std::min((part + 1) * side - first, wordPixels);
            const std::uint64_t rest = behind < wordPixels ? ~std::uint64_t{0} >> behind : 0;
            counts[part] = static_cast<std::uint16_t>(counts[part] + std::popcount(word & ~rest));
            word &= rest;
        }
    });
}

void FillPixels(BYTE* row, int from, int end, bool black) {
    if (from >= end) return;
    const auto set = [&](int byte, int mask) {
        row[byte] = static_cast<BYTE>(black ? row[byte] | mask : row[byte] & ~mask);
    };
    const int first = from / 8, last = (end - 1) / 8;
    // From 3 to 13, `left` is 0x1F for byte 0 and `right` is 0xF8 for byte 1. Within a single byte
    // only the pixels in both masks may change.
    const int left = 0xFF >> from % 8, right = 0xFF << (7 - (end - 1) % 8) & 0xFF;
    if (first == last) {
        set(first, left & right);
        return;
    }
    set(first, left);
    std::memset(row + first + 1, black ? 0xFF : 0, static_cast<std::size_t>(last - first - 1));
    set(last, right);
}

void CopyBits(const BYTE* source, int sourceBit, BYTE* target, int targetBit, int count) {
    // Whole bytes go at once when both places begin one; up to 7 bits are left for the loop.
    // Source and target must not overlap here.
    if (sourceBit % 8 == 0 && targetBit % 8 == 0) {
        std::memcpy(target + targetBit / 8, source + sourceBit / 8, static_cast<std::size_t>(count / 8));
        sourceBit += count / 8 * 8;
        targetBit += count / 8 * 8;
        count %= 8;
    }
    while (count > 0) {
        // Each round fills at most one byte of the target. The second source byte is read only
        // when the bits reach into it, so nothing behind the source is touched. From bit 6 to bit
        // 3, 5 bits take two source bytes but only one of the target.
        const int room = 8 - targetBit % 8, used = std::min(room, count), offset = sourceBit % 8;
        int value = source[sourceBit / 8] << 8;
        if (offset + used > 8) value |= source[sourceBit / 8 + 1];
        value = value >> (16 - offset - used) & ((1 << used) - 1);
        const int shift = room - used, mask = ((1 << used) - 1) << shift;
        BYTE& byte = target[targetBit / 8];
        byte = static_cast<BYTE>((byte & ~mask) | value << shift);
        sourceBit += used;
        targetBit += used;
        count -= used;
    }
}

void FindDarker(const BYTE* row, const BYTE* limits, int count, BYTE* pixels) {
    for (int x = 0; x < count; x++) pixels[x] = row[x] < limits[x];
}

void PackPixels(const BYTE* pixels, int count, BYTE* row) {
    int x = 0;
    // Pixel 0 must be the lowest byte for this. The product moves the lowest bit of pixel i to bit
    // 63 - i without carries, but only if each byte is 0 or 1.
    if constexpr (std::endian::native == std::endian::little) {
        for (; x + 8 <= count; x += 8) {
            std::uint64_t eight;
            std::memcpy(&eight, pixels + x, sizeof(eight));
            row[x / 8] = static_cast<BYTE>(eight * 0x8040201008040201 >> 56);  // gathers the lowest bits
        }
    }
    for (; x < count; x += 8) {
        int bits = 0;
        for (int i = x; i < x + 8; i++) bits = bits << 1 | (i < count ? pixels[i] : 0);
        row[x / 8] = static_cast<BYTE>(bits);
    }
}

void UnpackPixels(const BYTE* row, int count, BYTE* pixels) {
    static constexpr auto eightPixels = [] {
        std::array<std::array<BYTE, 8>, 256> table{};
        for (std::size_t byte = 0; byte < table.size(); byte++)
            for (std::size_t x = 0; x < 8; x++) table[byte][x] = byte & 0x80 >> x ? 255 : 0;
        return table;
    }();
    int x = 0;
    for (; x + 8 <= count; x += 8) std::memcpy(pixels + x, eightPixels[*row++].data(), 8);
    // Copies no more than the pixels asked for, and reads another byte of the row only if some are
    // left.
    if (x < count) std::memcpy(pixels + x, eightPixels[*row].data(), static_cast<std::size_t>(count - x));
}

void MirrorPixels(BYTE* row, int width, int bits) {
    if (bits == 8) return std::reverse(row, row + width);
    // Pixels change places as a whole, so the order of their three colours stays.
    if (bits == 24) {
        for (BYTE *left = row, *right = row + 3 * (width - 1); left < right; left += 3, right -= 3)
            std::swap_ranges(left, left + 3, right);
        return;
    }
    const std::array<BYTE, 256>& table = bits == 1   ? mirroredBits
                                         : bits == 2 ? mirroredPairs
                                                     : mirroredNibbles;
    BYTE* end = row + (width * bits + 7) / 8;
    // Turns the whole row round, first the bytes and then the pixels within each, which brings the
    // unused bits at its end to the front.
    std::reverse(row, end);
    for (BYTE* byte = row; byte != end; byte++) *byte = table[*byte];
    const int spare = static_cast<int>(end - row) * 8 - width * bits;  // came to the front
    if (!spare) return;
    // Moves the pixels back to the left edge: 10 pixels of 1 bit take 2 bytes, so 6 spare bits go.
    // Front to back, as each byte needs the next one still unshifted.
    for (BYTE* byte = row; byte != end; byte++) {
        *byte = static_cast<BYTE>(*byte << spare | (byte + 1 != end ? byte[1] >> (8 - spare) : 0));
    }
}
