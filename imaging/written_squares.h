// Whether something is written on a page, counted in squares as high as a line of text: what matters is how much is written,
// not how thick.
#pragma once

#include <vector>

class WrittenSquares {
  public:
    static constexpr int perInch = 6;
    static int Side(int dotsPerInch);             // in dots
    static bool IsWritten(int print, int side) {  // by the dots of a square that are print
        constexpr int speck = 64;                 // less than 1/64 is none
        return print > side * side / speck;
    }

    WrittenSquares(int columns, int rows);

    char& At(int column, int row) { return written_[Place(column, row)]; }

    // Dust on the glass draws one from the top to the bottom of a page, which may lie on two columns.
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
