// Photographs in black and white: what is darker than the limit of its place becomes black.
#pragma once

constexpr int HalftoneLimit(int x, int y) {
    constexpr int pattern[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
    return pattern[y & 3][x & 3] * 16 + 8;
}
