#include "makers/brisca/clean.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "imaging/bits.h"
#include "imaging/print_level.h"
#include "imaging/row_bands.h"
#include "platform/drawing/light.h"

namespace {

// ---- Medians

std::uint8_t Middle(std::uint8_t a, std::uint8_t b, std::uint8_t c) {
    return std::max(std::min(a, b), std::min(std::max(a, b), c));
}

// A row and its neighbours, in columns of three that are sorted once and used three times.
class SortedColumns {
  public:
    explicit SortedColumns(std::size_t count) : low_(count), middle_(count), high_(count) {}

    void Sort(const std::uint8_t* above, const std::uint8_t* row, const std::uint8_t* below) {
        std::uint8_t *low = low_.data(), *middle = middle_.data(), *high = high_.data();
        for (std::size_t x = 0, count = low_.size(); x < count; ++x) {
            const std::uint8_t a = above[x], b = row[x], c = below[x];
            low[x] = std::min(std::min(a, b), c);
            middle[x] = Middle(a, b, c);
            high[x] = std::max(std::max(a, b), c);
        }
    }
    // The first and the last dot stay.
    void TakeMedians(std::size_t step, std::uint8_t* row) const {
        const std::uint8_t *low = low_.data(), *middle = middle_.data(), *high = high_.data();
        for (std::size_t x = step, end = low_.size() - std::min(step, low_.size()); x < end; ++x) {
            const std::uint8_t ofLow = std::max(std::max(low[x - step], low[x]), low[x + step]);
            const std::uint8_t ofMiddle = Middle(middle[x - step], middle[x], middle[x + step]);
            const std::uint8_t ofHigh = std::min(std::min(high[x - step], high[x]), high[x + step]);
            row[x] = Middle(ofLow, ofMiddle, ofHigh);
        }
    }

  private:
    std::vector<std::uint8_t> low_, middle_, high_;
};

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
            SortedColumns columns(count);
            std::vector<std::uint8_t> above(count), row(count);
            if (first > 0) std::copy_n(keptRow(first - 1), count, above.begin());
            for (int y = first; y < end; ++y) {
                std::copy_n(rows.Row(y), count, row.begin());
                if (y > 0 && y + 1 < rows.lines) {
                    columns.Sort(above.data(), row.data(), y + 1 == end ? keptRow(end) : rows.Row(y + 1));
                    columns.TakeMedians(step, rows.Row(y));
                }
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

constexpr int squaresPerInch = 6;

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
        return isOwn ? static_cast<int>(block.level) : FindPrintLevel(image.Rows(), block.countsInk != 0);
    }

    const BriscaImage& image_;
    const int level_, leastInk_;
    const bool countsInk_;
};

// Squares of a page, each with print or without.
class WrittenSquares {
  public:
    WrittenSquares(int columns, int rows)
        : columns_(columns),
          rows_(rows),
          written_(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows)) {}

    char& At(int column, int row) {
        return written_[static_cast<std::size_t>(row) * static_cast<std::size_t>(columns_) +
                        static_cast<std::size_t>(column)];
    }

    // Dust on the glass draws one from the top to the bottom of a page, which may lie on two columns.
    void RemoveStreaks() {
        constexpr int widest = 2;
        const auto isFull = [&](int column) {
            int count = 0;
            for (int row = 0; row < rows_; ++row) count += At(column, row);
            return count * 10 > rows_ * 9;
        };
        for (int first = 0, end = 0; first < columns_; first = end + 1) {
            for (end = first; end < columns_ && isFull(end);) ++end;
            if (end - first > widest) continue;
            for (int column = first; column < end; ++column)
                for (int row = 0; row < rows_; ++row) At(column, row) = 0;
        }
    }

    // Lines of text count more than specks and punched holes, whichever way the page lies. A sheet may be smaller than
    // the page, and what lies beside it as white as it is: so what is written counts against the part of the page that
    // it takes up, as large as a cheque at least.
    double Share() {
        constexpr int shortestLine = 5, lineWeight = 4;
        std::vector<char> isLine(written_.size());
        const auto findLines = [&](int lines, int length, const auto& at) {
            for (int line = 0; line < lines; ++line) {
                for (int first = 0, end = 0; first < length; first = end + 1) {
                    for (end = first; end < length && written_[at(line, end)];) ++end;
                    for (int place = first; end - first >= shortestLine && place < end; ++place)
                        isLine[at(line, place)] = 1;
                }
            }
        };
        const auto place = [&](int column, int row) {
            return static_cast<std::size_t>(row * columns_ + column);
        };
        findLines(rows_, columns_, [&](int row, int column) { return place(column, row); });
        findLines(columns_, rows_, place);
        constexpr int chequeWidth = 6 * squaresPerInch, chequeLength = 11 * squaresPerInch / 4;
        int sum = 0, left = columns_, right = 0, top = rows_, bottom = 0;
        for (int row = 0; row < rows_; ++row) {
            for (int column = 0; column < columns_; ++column) {
                if (!At(column, row)) continue;
                sum += isLine[place(column, row)] ? lineWeight : 1;
                left = std::min(left, column), right = std::max(right, column + 1);
                top = std::min(top, row), bottom = std::max(bottom, row + 1);
            }
        }
        const int width = std::min(std::max(right - left, chequeWidth), columns_),
                  length = std::min(std::max(bottom - top, chequeLength), rows_);
        return static_cast<double>(sum) / (width * length);
    }

  private:
    const int columns_, rows_;
    std::vector<char> written_;
};

}  // namespace

// Counted in squares as high as a line of text: what matters is how much is written, not how thick.
double ShareOfPrint(const BriscaImage& image, const BlankPageBlock& block) {
    constexpr int speck = 64;  // a square with less than 1/64 print has none
    const auto inner = [&](DWORD length) {
        return static_cast<int>(ULONGLONG{length} * block.innerArea / 100);
    };
    const int square =
        std::max(static_cast<int>(image.xResolution ? image.xResolution : 200) / squaresPerInch, 8);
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
                                dots[static_cast<std::size_t>(column)] > square * square / speck;
                    }
                });
    squares.RemoveStreaks();
    return squares.Share();
}
