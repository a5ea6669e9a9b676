/*
 * Turns counts of print dots into a share of the page that is written. PrintOnPage gathers the
 * dots of each square; its Share marks the squares with more than a speck in a WrittenSquares,
 * takes the streaks out there and then looks for lines of text. Without lines the share of the
 * dots decides, with them the larger of that and the squares' weighted share. Streaks have to go
 * before FindLines, since a streak is itself a long run of written squares.
 */
#include "imaging/written_squares.h"

#include <algorithm>
#include <numeric>

// At 300 dots per inch a square has 50 dots a side; at 0 or less 200 is taken, which gives 33.
// Below 48 the lower limit of 8 holds, so that nobody divides by a side of 0.
int WrittenSquares::Side(int dotsPerInch) {
    constexpr int usual = 200, least = 8;
    return std::max((dotsPerInch > 0 ? dotsPerInch : usual) / perInch, least);
}

WrittenSquares::WrittenSquares(int columns, int rows)
    : columns_(columns),
      rows_(rows),
      written_(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows)) {}

void WrittenSquares::RemoveStreaks() {
    constexpr int widest = 2, shortest = 2 * perInch;  // a line of text may fill a narrower part of a page
    const auto removeFrom = [](int lines, int length, bool isLevel, const auto& at) {
        if (length < shortest) return;
        const auto count = [&](int line, int next) {
            int written = 0;
            for (int place = 0; place < length; ++place) written += at(line, place) || at(next, place);
            return written;
        };
        // A streak that slants a little passes from one line to its neighbour, so the two are
        // judged as one. With a length of 60, more than 54 places have to be written in either.
        const auto isFull = [&](int line) {  // together with the next one
            const int next = std::min(line + 1, lines - 1);
            const auto has = [&](int place) { return at(line, place) || at(next, place); };
            // The last one may be only a part of a square. Text hardly ever fills a row from edge to edge.
            const bool reachesEdges = has(0) && (has(length - 1) || has(length - 2));
            return (reachesEdges || !isLevel) && count(line, next) * 10 > length * 9;
        };
        for (int first = 0, end = 0; first < lines; first = end + 1) {
            for (end = first; end < lines && isFull(end);) ++end;
            if (end == first) continue;
            const int behind = std::min(end + 1, lines);
            int width = 0;  // without what it only reaches into
            // A line counts when more than a fifth of it is written, with a length of 60 more than
            // 12 places. Three such lines are too broad for a streak and stay.
            for (int line = first; line < behind; ++line) width += count(line, line) * 5 > length;
            if (width == 0 || width > widest) continue;
            std::vector<int> prints(static_cast<std::size_t>(length));
            for (int place = 0; place < length; ++place)
                for (int line = first; line < behind; ++line)
                    prints[static_cast<std::size_t>(place)] += at(line, place);
            // A copy, because nth_element changes the order and prints is still needed by place.
            // With a median of 10 the places up to 21 are cleared, and one with 30 stays.
            std::vector<int> sorted = prints;
            const auto middle = sorted.begin() + length / 2;
            std::ranges::nth_element(sorted, middle);
            // Where there is more, something is written on it.
            for (int place = 0; place < length; ++place)
                for (int line = first;
                     prints[static_cast<std::size_t>(place)] <= 2 * *middle + 1 && line < behind; ++line)
                    at(line, place) = 0;
        }
    };
    const std::vector<char> before = written_;  // where two cross, both are whole
    removeFrom(columns_, rows_, false, [&](int column, int row) -> char& { return At(column, row); });
    std::vector<char> upright = written_;
    // The search along the rows has to start from the same squares as the one down the columns,
    // not from what that left.
    written_ = before;
    removeFrom(rows_, columns_, true, [&](int row, int column) -> char& { return At(column, row); });
    // A square stays when neither search cleared it. It then holds 1, no longer its print in 1/64.
    for (std::size_t i = 0; i < written_.size(); ++i) written_[i] = written_[i] && upright[i];
}

// Marks runs of at least five written squares side by side, along rows and along columns. The
// result has the order of written_, and a square in runs of both directions is marked once.
std::vector<char> WrittenSquares::FindLines() const {
    constexpr int shortestLine = 5;
    std::vector<char> isLine(written_.size());
    const auto findIn = [&](int lines, int length, const auto& at) {
        for (int line = 0; line < lines; ++line) {
            for (int first = 0, end = 0; first < length; first = end + 1) {
                for (end = first; end < length && written_[at(line, end)];) ++end;
                for (int place = first; end - first >= shortestLine && place < end; ++place)
                    isLine[at(line, place)] = 1;
            }
        }
    };
    findIn(rows_, columns_, [&](int row, int column) { return Place(column, row); });
    findIn(columns_, rows_, [&](int column, int row) { return Place(column, row); });
    return isLine;
}

// Each square in a line weighs four times as much as another one. The sum is divided by the box
// around all that is written, which is widened to 36 by 16 squares but not beyond the page: 20
// squares of a short line give 80 / 576, about 0.14. With nothing written the box's sides come out
// negative, and the least size replaces them.
double WrittenSquares::Share() const {
    constexpr int lineWeight = 4, chequeWidth = 6 * perInch, chequeLength = 11 * perInch / 4;
    const std::vector<char> isLine = FindLines();
    int sum = 0, left = columns_, right = 0, top = rows_, bottom = 0;
    for (int row = 0; row < rows_; ++row) {
        for (int column = 0; column < columns_; ++column) {
            if (!written_[Place(column, row)]) continue;
            sum += isLine[Place(column, row)] ? lineWeight : 1;
            left = std::min(left, column), right = std::max(right, column + 1);
            top = std::min(top, row), bottom = std::max(bottom, row + 1);
        }
    }
    const int width = std::min(std::max(right - left, chequeWidth), columns_),
              length = std::min(std::max(bottom - top, chequeLength), rows_);
    return static_cast<double>(sum) / (width * length);
}

// Rounds up, so that the rest at the right and lower edge gets squares too: 1700 dots with a side
// of 33 make 52 columns, the last 17 dots wide.
PrintOnPage::PrintOnPage(int width, int lines, int dotsPerInch)
    : side_(WrittenSquares::Side(dotsPerInch)),
      columns_((width + side_ - 1) / side_),
      rows_((lines + side_ - 1) / side_),
      print_(static_cast<std::size_t>(columns_) * static_cast<std::size_t>(rows_)) {}

double PrintOnPage::Share() const {
    if (dots_ == 0) return 0;
    WrittenSquares squares(columns_, rows_);
    const auto forSquares = [&](auto use) {
        for (int row = 0; row < rows_; ++row)
            for (int column = 0; column < columns_; ++column)
                use(squares.At(column, row), print_[static_cast<std::size_t>(row * columns_ + column)]);
    };
    std::int64_t all = 0, written = 0, left = 0;
    forSquares([&](char& square, int print) {
        square = WrittenSquares::Written(print, side_);
        all += print;
        written += square ? print : 0;
    });
    squares.RemoveStreaks();
    forSquares([&](char& square, int print) { left += square ? print : 0; });
    // Print outside written squares still counts; print in squares that RemoveStreaks cleared
    // doesn't. With 1000 dots of print, 900 of them in written squares and 600 left there, 700
    // count.
    const double ink = static_cast<double>(all - written + left) / static_cast<double>(dots_);
    const bool hasLines = std::ranges::count(squares.FindLines(), 1) > 0;
    return hasLines ? std::max(ink, squares.Share()) : ink;
}

// Streaks and specks are included here. The sum starts as a 64-bit number, since that type is the
// one accumulate adds in.
double PrintOnPage::Ink() const {
    const auto ink = std::accumulate(print_.begin(), print_.end(), std::int64_t{0});
    return dots_ == 0 ? 0 : static_cast<double>(ink) / static_cast<double>(dots_);
}
