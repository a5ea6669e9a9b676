/*
 * Changes pictures in place, either by moving their pixels or by deciding anew on the dots inside
 * the border. Mirror and Turn hand Move a rule for where a pixel goes, and Move rebuilds the
 * picture in a fresh buffer. RemoveSpecks and FollowMajority hand Reconsider a rule for black,
 * which reads an unchanged copy so that dots already decided don't sway their neighbours.
 */
#include "sim/retouch.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace sim {

namespace {

// The leftmost dot is the highest bit: x = 10 reads byte 1 and shifts it by 5.
int DotAt(const Picture& picture, int x, int y) {
    return picture.Row(y)[x / 8] >> (7 - x % 8) & 1;
}

// Moves every pixel to where `place` says. The new picture is as large as `to` tells.
template <typename Place>
void Move(Picture& picture, int width, int rows, Place place) {
    const Picture from = std::move(picture);
    const auto bits = static_cast<std::size_t>(from.bitsPerPixel);
    // Rows end on whole bytes, so 10 pixels of one bit take 2. The new buffer starts as zeros,
    // which the |= below relies on.
    const std::size_t rowBytes = (static_cast<std::size_t>(width) * bits + 7) / 8;
    picture = {width, rows, from.bitsPerPixel, rowBytes, std::vector<std::uint8_t>(rowBytes * rows)};
    for (int y = 0; y < from.rows; ++y) {
        const std::uint8_t* source = from.data.data() + y * from.rowBytes;
        for (int x = 0; x < from.width; ++x) {
            const auto [newX, newY] = place(x, y);
            std::uint8_t* target = picture.data.data() + newY * rowBytes;
            const std::size_t at = static_cast<std::size_t>(x) * bits,
                              to = static_cast<std::size_t>(newX) * bits;
            if (bits >= 8) {
                std::memcpy(target + to / 8, source + at / 8, bits / 8);
            } else {
                // Works for pixels that don't cross a byte: the second one of 4 bits has at = 4
                // and is shifted by 0.
                const int value = source[at / 8] >> (8 - bits - at % 8) & ((1 << bits) - 1);
                target[to / 8] |= static_cast<std::uint8_t>(value << (8 - bits - to % 8));
            }
        }
    }
}

// Each dot again, from how many of it and its neighbours are black. The outermost ones stay.
template <typename Decide>
void Reconsider(Picture& picture, Decide isBlack) {
    const Picture before = picture;
    for (int y = 1; y + 1 < picture.rows; ++y)
        for (int x = 1; x + 1 < picture.width; ++x) {
            int black = 0;
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx) black += DotAt(before, x + dx, y + dy);
            const int mask = 0x80 >> x % 8;
            std::uint8_t& byte = picture.data[y * picture.rowBytes + x / 8];
            byte =
                static_cast<std::uint8_t>(isBlack(DotAt(before, x, y), black) ? byte | mask : byte & ~mask);
        }
}

}  // namespace

void Mirror(Picture& picture) {
    const int last = picture.width - 1;
    Move(picture, picture.width, picture.rows, [=](int x, int y) { return std::pair(last - x, y); });
}

void Turn(Picture& picture, int quarters) {
    const int width = picture.width, rows = picture.rows;
    // Turns to the left work too: -1 & 3 is 3.
    switch (quarters & 3) {
        // In a picture 3 wide with 2 rows, (0, 0) goes to (1, 0), the top right.
        case 1: return Move(picture, rows, width, [=](int x, int y) { return std::pair(rows - 1 - y, x); });
        case 2:
            return Move(picture, width, rows,
                        [=](int x, int y) { return std::pair(width - 1 - x, rows - 1 - y); });
        case 3: return Move(picture, rows, width, [=](int x, int y) { return std::pair(y, width - 1 - x); });
        default: return;
    }
}

void RemoveSpecks(Picture& picture) {
    // The count includes the dot itself, so 1 is a dot on its own.
    Reconsider(picture, [](int dot, int black) { return dot && black > 1; });
}

void FollowMajority(Picture& picture) {
    Reconsider(picture, [](int, int black) { return black > 4; });
}

}  // namespace sim
