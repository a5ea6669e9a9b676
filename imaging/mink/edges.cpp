/*
 * Reduces pages to one bit, where 1 is black, and finds where white begins and ends in them.
 * FindDark picks a comparison by depth and colour order and packs its result; BlackenShortRuns and
 * FindEdges expect such a page of one bit. FindEdges reports the first and last white pixel of
 * each row and column, so on a dark backing these are the outlines of the paper.
 */
#include "imaging/mink/edges.h"

#include <algorithm>

#include "imaging/bits.h"
#include "imaging/row_bands.h"

namespace {

// With a step of 3 only the first byte of each pixel counts, which is the light when that comes
// first.
void FindDarkBytes(const BYTE* row, int count, int step, BYTE level, BYTE* dark) {
    for (int x = 0; x < count; x++) dark[x] = row[x * step] <= level;
}

// The level is on the scale of 0 to 15: FindDark turns 128 into 8. Even pixels are in the high
// half.
void FindDarkNibbles(const BYTE* row, int count, int level, BYTE* dark) {
    for (int x = 0; x < count; x++) dark[x] = (row[x / 2] >> (x % 2 ? 0 : 4) & 15) <= level;
}

// The brightest component decides: at a level of 128, (40, 40, 200) isn't dark.
void FindDarkColors(const BYTE* row, int count, BYTE level, BYTE* dark) {
    for (int x = 0; x < count; x++, row += 3) {
        dark[x] = (row[0] <= level) & (row[1] <= level) & (row[2] <= level);
    }
}

}  // namespace

Page FindDark(const Page& page, BYTE level) {
    constexpr int luminanceFirst = 2;
    Page found(page, page.width, page.height, 1);
    ForRowBands(found.height, page.rowBytes, [&](int first, int end) {
        std::vector<BYTE> dark(static_cast<std::size_t>(found.width));
        for (int y = first; y < end; y++) {
            const BYTE* row = page.Row(y);
            if (page.bits == 1) {
                // One bit is black or white already, so the level has no effect.
                std::memcpy(found.Row(y), row, page.rowBytes);
                continue;
            }
            if (page.bits == 4)
                FindDarkNibbles(row, found.width, level / 16, dark.data());
            else if (page.bits == 8)
                FindDarkBytes(row, found.width, 1, level, dark.data());
            else if (page.order == luminanceFirst)
                FindDarkBytes(row, found.width, 3, level, dark.data());
            else
                FindDarkColors(row, found.width, level, dark.data());
            PackPixels(dark.data(), found.width, found.Row(y));
        }
    });
    return found;
}

// Changes the page's own pixels, in spite of the const; callers that still need them pass a copy.
void BlackenShortRuns(const Page& page) {
    // 15 / 254 of an inch is 1.5 mm: 17 pixels at 300 dpi.
    const int longest = static_cast<int>(page.dpiX * 15LL / 254);
    ForRowBands(page.height, page.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; y++) {
            ForEachRun(page.Row(y), page.width, false, [&](int from, int to) {
                if (to - from <= longest) FillPixels(page.Row(y), from, to, true);
            });
        }
    });
}

EdgeProfiles FindEdges(const Page& page) {
    const auto columns = static_cast<std::size_t>(page.width), rows = static_cast<std::size_t>(page.height);
    // -1 stays for columns without any white; the rows are all set in the loop below.
    EdgeProfiles edges{std::vector<int>(columns, -1), std::vector<int>(columns, -1), std::vector<int>(rows),
                       std::vector<int>(rows)};
    for (int y = 0; y < page.height; y++) {
        const int left = FindPixel(page.Row(y), 0, page.width, false);
        edges.left[y] = left < page.width ? left : -1;
        edges.right[y] = FindLastPixel(page.Row(y), page.width, false);
    }

    // Row after row, the columns that haven't shown white yet become fewer.
    const auto searchColumns = [&](std::vector<int>& profile, int from, int to, int direction) {
        // One bit per column that is still dark. Going by bytes, the search handles eight columns
        // at once and stops when none is open.
        std::vector<BYTE> open(page.rowBytes);
        FillPixels(open.data(), 0, page.width, true);
        std::size_t begin = 0, end = open.size();
        for (int y = from; y != to; y += direction) {
            while (begin < end && !open[begin]) begin++;
            while (begin < end && !open[end - 1]) end--;
            if (begin == end) return;
            const BYTE* row = page.Row(y);
            for (std::size_t byte = begin; byte < end; byte++) {
                // Open 11110000 over a row of 10110000 finds 01000000: column 1 of this byte gets
                // y and is closed, so later rows can't overwrite it.
                const BYTE found = static_cast<BYTE>(open[byte] & ~row[byte]);
                if (!found) continue;
                open[byte] &= row[byte];
                for (int i = 0; i < 8; i++) {
                    // Bits beyond the width were not opened, so the index stays inside the
                    // profile.
                    if (found >> (7 - i) & 1) profile[byte * 8 + static_cast<std::size_t>(i)] = y;
                }
            }
        }
    };
    searchColumns(edges.top, 0, page.height, 1);
    // Upwards from the last row, so the first white met is the lowest.
    searchColumns(edges.bottom, page.height - 1, -1, -1);
    return edges;
}
