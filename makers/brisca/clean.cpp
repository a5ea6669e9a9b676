#include "makers/brisca/clean.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "imaging/bits.h"
#include "imaging/print_level.h"
#include "imaging/row_bands.h"
#include "imaging/row_loop.h"
#include "imaging/written_squares.h"
#include "platform/drawing/light.h"

namespace {

// ---- Medians

std::uint8_t Middle(std::uint8_t a, std::uint8_t b, std::uint8_t c) {
    return std::max(std::min(a, b), std::min(std::max(a, b), c));
}

// Of each dot and the four that touch it with a side: so lines of one dot stay. The first and the last one stay as they are.
ROW_LOOP void TakeMedians(const std::uint8_t* above, const std::uint8_t* row, const std::uint8_t* below,
                          std::size_t step, std::size_t count, std::uint8_t* result) {
    for (std::size_t x = step; x + step < count; ++x) {
        const std::uint8_t a = above[x], b = below[x], c = row[x - step], d = row[x + step];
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
            const int upright = left & ~secondLeft & ~right;
            const int level = above[i + 1] & ~secondAbove[i + 1] & ~below[i];
            target[i] = static_cast<BYTE>(dots | upright | level);
        }
        if (page.width % 8) target[count - 1] &= static_cast<BYTE>(0xFF00 >> page.width % 8);
        secondAbove.swap(above);
        above.swap(row);
    }
}

// ---- Blank pages

namespace {

// The dots of a row that are print.
class PrintCounter {
  public:
    PrintCounter(const BriscaImage& image, const BlankPageBlock& block)
        : image_(image),
          level_(FindLevel(image, block)),
          leastInk_(256 - level_),
          countsInk_(block.countsInk != 0) {}

    int Count(int y, int from, int end) const {
        const BYTE* row = image_.bits + static_cast<std::size_t>(y) * image_.rowBytes;
        int count = 0;
        if (image_.bitsPerSample == 1) {
            for (int x = from; x < end; ++x) count += IsBlack(row, x) == countsInk_;
        } else if (image_.samplesPerPixel == 3) {
            for (int x = from; x < end; ++x)
                count += LightOf(row[3 * x], row[3 * x + 1], row[3 * x + 2]) < level_;
        } else if (countsInk_) {
            for (int x = from; x < end; ++x) count += row[x] >= leastInk_;
        } else {
            for (int x = from; x < end; ++x) count += row[x] < level_;
        }
        return count;
    }

  private:
    static int FindLevel(const BriscaImage& image, const BlankPageBlock& block) {
        const bool isOwn = image.bitsPerSample == 1 || block.level != usualPrintLevel;
        return isOwn
                   ? static_cast<int>(block.level)
                   : FindPrintLevel(image.Rows(), static_cast<int>(image.xResolution), block.countsInk != 0);
    }

    const BriscaImage& image_;
    const int level_, leastInk_;
    const bool countsInk_;
};

}  // namespace

double ShareOfPrint(const BriscaImage& image, const BlankPageBlock& block) {
    const auto inner = [&](DWORD length) {
        return static_cast<int>(ULONGLONG{length} * block.innerArea / 100);
    };
    const int square = WrittenSquares::Side(static_cast<int>(image.xResolution));
    const int width = inner(image.width), lines = inner(image.lines);
    const int left = (static_cast<int>(image.width) - width) / 2,
              top = (static_cast<int>(image.lines) - lines) / 2;
    const int columns = width / square, rows = lines / square;
    if (columns == 0 || rows == 0) return 0;

    const PrintCounter print(image, block);
    WrittenSquares squares(columns, rows);
    ForRowBands(rows, std::size_t{image.rowBytes} * static_cast<std::size_t>(square),
                [&](int first, int end) {
                    std::vector<int> dots(static_cast<std::size_t>(columns));
                    for (int row = first; row < end; ++row) {
                        std::ranges::fill(dots, 0);
                        for (int y = top + row * square, last = y + square; y < last; ++y) {
                            for (int column = 0; column < columns; ++column) {
                                const int x = left + column * square;
                                dots[static_cast<std::size_t>(column)] += print.Count(y, x, x + square);
                            }
                        }
                        for (int column = 0; column < columns; ++column)
                            squares.At(column, row) =
                                WrittenSquares::Written(dots[static_cast<std::size_t>(column)], square);
                    }
                });
    squares.RemoveStreaks();
    return squares.Share();
}
