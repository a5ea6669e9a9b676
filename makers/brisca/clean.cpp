/*
 * Takes specks out of a page, thickens its thin lines and measures how much print it has. Taking
 * medians and thickening both write over the rows they read, so they keep copies of the original
 * rows for as long as a neighbour needs them; otherwise changes would spread from row to row.
 * Medians and the measuring run in bands, and in both the places where bands may meet are
 * restricted. Measuring leaves the page unchanged and gathers the rows of all bands in one
 * PrintOnPage.
 */
#include "makers/brisca/clean.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "imaging/bits.h"
#include "imaging/print_level.h"
#include "imaging/print_on_page.h"
#include "imaging/row_bands.h"
#include "imaging/row_loop.h"

namespace {

// ---- Medians

std::uint8_t Middle(std::uint8_t a, std::uint8_t b, std::uint8_t c) {
    return std::max(std::min(a, b), std::min(std::max(a, b), c));
}

// Of each dot and the four that touch it with a side: so lines of one dot stay. The first and the last one stay as they are.
ROW_LOOP void TakeMedians(const std::uint8_t* above, const std::uint8_t* row, const std::uint8_t* below,
                          std::size_t step, std::size_t count, std::uint8_t* result) {
    // Adding step to x, not taking it from count, keeps a row shorter than one dot from wrapping
    // round.
    for (std::size_t x = step; x + step < count; ++x) {
        const std::uint8_t a = above[x], b = below[x], c = row[x - step], d = row[x + step];
        // The smallest and the largest of the four neighbours cannot be the middle of five, so
        // three candidates remain. With 10 and 200, 30 and 40 around 90 this is Middle(90, 30,
        // 40), which is 40.
        result[x] = Middle(row[x], std::max(std::min(a, b), std::min(c, d)),
                           std::min(std::max(a, b), std::max(c, d)));
    }
}

}  // namespace

// Bands work side by side and in place, so the rows next to where they may meet are kept before.
void TakeMedians(const WritableRows& rows, int samples) {
    constexpr int meeting = 64;  // rows from one place where bands may meet to the next
    const auto step = static_cast<std::size_t>(samples);
    const std::size_t count = static_cast<std::size_t>(rows.width) * step;
    std::vector<std::uint8_t> kept(static_cast<std::size_t>(rows.lines / meeting + 1) * 2 * count);
    const auto keptRow = [&](int y) {  // on either side of such a place
        // Takes only rows next to a meeting place: row 63 goes to slot 2 and row 64 to slot 3.
        return kept.data() + static_cast<std::size_t>((y + 1) / meeting * 2 + (y % meeting == 0)) * count;
    };
    for (int y = meeting; y < rows.lines; y += meeting) {
        std::copy_n(rows.Row(y - 1), count, keptRow(y - 1));
        std::copy_n(rows.Row(y), count, keptRow(y));
    }
    ForRowBands(
        rows.lines, rows.rowBytes * 4,
        [&](int first, int end) {
            std::vector<std::uint8_t> above(count), row(count);
            // The band before may already have changed this row, so the kept copy is read. The
            // same holds for the row after the band.
            if (first > 0) std::copy_n(keptRow(first - 1), count, above.begin());
            for (int y = first; y < end; ++y) {
                std::copy_n(rows.Row(y), count, row.begin());
                if (y > 0 && y + 1 < rows.lines)
                    TakeMedians(above.data(), row.data(), y + 1 == end ? keptRow(end) : rows.Row(y + 1), step,
                                count, rows.Row(y));
                above.swap(row);
            }
        },
        meeting);
}

// ---- Thin lines

void ThickenThinLines(const WritableRows& page) {
    const std::size_t count = (static_cast<std::size_t>(page.width) + 7) / 8;
    // As they were, with an empty byte at both ends.
    std::vector<BYTE> secondAbove(count + 2), above(count + 2), row(count + 2);
    const std::vector<BYTE> nothing(count);
    for (int y = 0; y < page.lines; ++y) {
        BYTE* target = page.Row(y);
        const BYTE* below = y + 1 < page.lines ? page.Row(y + 1) : nothing.data();
        std::copy_n(target, count, row.begin() + 1);
        for (std::size_t i = 0; i < count; ++i) {
            const int before = row[i], dots = row[i + 1], after = row[i + 2];
            const int left = dots >> 1 | before << 7, secondLeft = dots >> 2 | before << 6;
            const int right = dots << 1 | after >> 7;
            // Blackens the dot right of a stroke one dot wide, unless the next dot is black:
            // 00100000 becomes 00110000, but in 00101000 the gap stays open.
            const int upright = left & ~secondLeft & ~right;
            const int level = above[i + 1] & ~secondAbove[i + 1] & ~below[i];
            target[i] = static_cast<BYTE>(dots | upright | level);
        }
        // Clears what was shifted past the right edge; a width of 3 over whole bytes keeps 0xE0.
        // Without the condition, full bytes would be wiped.
        if (page.width % 8) target[count - 1] &= static_cast<BYTE>(0xFF00 >> page.width % 8);
        // The order matters: the rows move up by one, and the oldest buffer is left to be
        // overwritten.
        secondAbove.swap(above);
        above.swap(row);
    }
}

// ---- Blank pages

double ShareOfPrint(const BriscaImage& image, const BlankPageBlock& block) {
    const auto inner = [&](DWORD length) {
        return static_cast<int>(ULONGLONG{length} * block.innerArea / 100);
    };
    const int width = inner(image.width), lines = inner(image.lines);
    const int left = (static_cast<int>(image.width) - width) / 2,
              top = (static_cast<int>(image.lines) - lines) / 2;
    const PixelRows page = image.Rows();
    const int dotsPerInch = static_cast<int>(image.xResolution);
    // One-bit pages and a level other than the usual one are taken as given; otherwise the level
    // is found from the page.
    const bool countsInk = block.countsInk != 0, isOwn = page.bits == 1 || block.level != usualPrintLevel;
    const int level = isOwn ? static_cast<int>(block.level) : FindPrintLevel(page, dotsPerInch, countsInk);
    PrintOnPage print(page.width, page.lines, dotsPerInch);
    ForRowBands(
        page.lines, page.rowBytes,
        [&](int first, int end) {
            PrintRows rows(page, level, countsInk);
            for (int y = std::max(first, top); y < std::min(end, top + lines); ++y)
                print.AddRow(y, left, left + width, rows.Row(y));
        },
        print.RowsTogether());
    return print.Share();
}
