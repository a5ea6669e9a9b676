// Patch codes: four long bars with narrow gaps, two of them wide. They part batches of paper.
#pragma once

#include <algorithm>
#include <string_view>
#include <vector>

#include "platform/types.h"

struct PatchPattern {
    char letter;
    std::string_view wideBars;  // "1001": the first and the last one
};
inline constexpr PatchPattern patchPatterns[] = {{'1', "1100"}, {'2', "1001"}, {'3', "1010"},
                                                 {'4', "0110"}, {'6', "0011"}, {'T', "0101"}};

// Reads lines across the bars, one beside the other, and finds the code that they show at the same place. Bar codes on
// cartons have four such bars among theirs, but half as wide.
class PatchCodeSearch {
  public:
    // Images may not know theirs: 0.
    explicit PatchCodeSearch(int dotsPerInch) : dotsPerInch_(Known(dotsPerInch)) {}  // along the lines
    static int Step(int dotsPerInch) {  // from one line to the next
        return std::max(Known(dotsPerInch) / linesPerInch, 1);
    }
    void Read(const std::vector<BYTE>& line);  // 0 where it is light

    struct Code {
        char letter = 0;    // 0: none
        double inches = 0;  // that its bars are long at least
    };
    Code Found() const;

  private:
    static constexpr int linesPerInch = 10;
    static int Known(int dotsPerInch) { return dotsPerInch > 0 ? dotsPerInch : 200; }

    struct Trace {
        char letter;
        int place, last;  // it moves on crooked sheets
        int lines = 1;
    };
    void Note(char letter, int place);

    const int dotsPerInch_;
    int line_ = 0;
    std::vector<Trace> traces_;
    Trace longest_{.letter = 0, .place = 0, .last = 0, .lines = 0};
};
