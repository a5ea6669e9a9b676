// Whether something is written on a page, counted in squares as high as a line of text: what matters is how much is written,
// not how thick.
#pragma once

#include <cstdint>
#include <vector>

class WrittenSquares {
  public:
    static constexpr int perInch = 6;
    static int Side(int dotsPerInch);  // in dots
    static char Written(int print,
                        int side) {  // by the dots of a square that are print, in 1/64: less is a speck
        constexpr int speck = 64;
        return static_cast<char>(print > side * side / speck ? speck * print / (side * side) : 0);
    }

    WrittenSquares(int columns, int rows);

    char& At(int column, int row) { return written_[Place(column, row)]; }

    // From one edge of the page to the other, straight across: dust on the glass, a crease, a perforation. Each may lie on two
    // columns or rows.
    void RemoveStreaks();
    // Which of them belong to lines of text, whichever way the page lies. Specks and punched holes don't.
    std::vector<char> FindLines() const;
    // How much of the page is written, from 0 to 1, where lines count more. A sheet may be smaller than the page, and what lies
    // beside it as white as it is: so what is written counts against the part of the page that it takes up, as large as a
    // cheque at least.
    double Share() const;

  private:
    std::size_t Place(int column, int row) const {
        return static_cast<std::size_t>(row) * static_cast<std::size_t>(columns_) +
               static_cast<std::size_t>(column);
    }

    int columns_, rows_;
    std::vector<char> written_;
};

// How much is on a page, from 0 to 1, for who leaves out blank ones: written squares where there is writing, else dots, so that
// specks and punched holes hardly count. Streaks don't at all.
class PrintOnPage {
  public:
    PrintOnPage(int width, int lines, int dotsPerInch);

    // Of a row's dots [from, end), count(from, end) tells how many are print.
    template <typename Count>
    void AddRow(int y, int from, int end, Count count) {
        dots_ += end > from ? end - from : 0;
        for (int x = from; x < end;) {
            const int next = x - x % side_ + side_ < end ? x - x % side_ + side_ : end;
            At(x / side_, y / side_) += count(x, next);
            x = next;
        }
    }
    double Share() const;
    double Ink() const;  // the share of the dots alone

  private:
    int& At(int column, int row) { return print_[static_cast<std::size_t>(row * columns_ + column)]; }

    const int side_, columns_, rows_;
    std::int64_t dots_ = 0;
    std::vector<int> print_;  // dots in each square
};
