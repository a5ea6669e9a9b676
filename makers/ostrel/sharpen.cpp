/*
 * Sharpens a page in place by comparing each inner dot with its neighbours in an untouched copy,
 * band by band.
 */
#include "makers/ostrel/sharpen.h"

#include <algorithm>
#include <cstring>

#include "imaging/row_bands.h"
#include "imaging/row_loop.h"
#include "platform/system/page_memory.h"

// Half of what a dot differs from the four around it is added to it.
ROW_LOOP static void SharpenRow(const std::uint8_t* above, const std::uint8_t* row, const std::uint8_t* below,
                                int begin, int end, int dotBytes, std::uint8_t* result) {
    for (int i = begin; i < end; ++i) {
        const int around = above[i] + below[i] + row[i - dotBytes] + row[i + dotBytes];
        // With 100 amid four dots of 120, (400 - 480) / 8 = -10 makes it 90.
        result[i] = static_cast<std::uint8_t>(std::clamp(row[i] + (4 * row[i] - around) / 8, 0, 255));
    }
}

void Sharpen(const WritableRows& page, int dotBytes) {
    const std::size_t size = page.rowBytes * static_cast<std::size_t>(page.lines);
    // Neighbours must be read as they were before sharpening, also across the borders of bands.
    const auto before = NewPageBuffer(size);
    std::memcpy(before.get(), page.pixels, size);
    const auto row = [&](int y) {
        // The outer rows stand in for the missing ones above and below; the first and last dot of
        // a row stay unchanged.
        return before.get() + static_cast<std::size_t>(std::clamp(y, 0, page.lines - 1)) * page.rowBytes;
    };
    ForRowBands(page.lines, page.rowBytes, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            SharpenRow(row(y - 1), row(y), row(y + 1), dotBytes, (page.width - 1) * dotBytes, dotBytes,
                       page.Row(y));
    });
}
