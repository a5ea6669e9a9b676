// How much is on a page, from 0 to 1, for who leaves out blank ones.
//
//     PrintOnPage print(width, lines, dotsPerInch);
//     print.AddRow(y, from, end, row);  // each that is looked at
//     if (print.Share() <= limit) ...   // a blank page
//
// What is written counts by the room that it takes up, not by its ink: a line of text, a column of figures, two words. Creases,
// dust on the glass, perforations, punched holes, staples and blots don't count; specks and hairs do by their ink.
#pragma once

#include <cstdint>
#include <vector>

class PrintOnPage {
  public:
    PrintOnPage(int width, int lines, int dotsPerInch);

    // Its dots from `from` to `end` are looked at, black ones are print (bits.h).
    void AddRow(int y, int from, int end, const std::uint8_t* row);
    // Several may add rows at once if each has this many, or a multiple, beginning at a multiple.
    int RowsTogether() const { return side_; }

    double Share() const;
    double Ink() const;  // the share of the dots alone

  private:
    struct Area {
        std::int64_t dots = 0;
        int left = 0, top = 0, columns = 0, rows = 0;  // parts
    };
    Area LookedAt() const;

    const int side_, columns_;  // the page in parts of half a millimetre
    struct Looked {             // at a row of them
        int dots = 0, from = 0, end = 0;
    };
    std::vector<Looked> looked_;
    std::vector<std::uint16_t> print_;  // dots in each part
};
