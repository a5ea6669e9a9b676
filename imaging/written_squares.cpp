#include "imaging/written_squares.h"

#include <algorithm>

int WrittenSquares::Side(int dotsPerInch) {
    constexpr int usual = 200, least = 8;
    return std::max((dotsPerInch > 0 ? dotsPerInch : usual) / perInch, least);
}

WrittenSquares::WrittenSquares(int columns, int rows)
    : columns_(columns),
      rows_(rows),
      written_(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows)) {}

void WrittenSquares::RemoveStreaks() {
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
