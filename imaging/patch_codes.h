// Patch codes: four long bars with narrow gaps, two of them wide. They part batches of paper.
#pragma once

#include <functional>
#include <string_view>

#include "imaging/quarter_turns.h"
#include "platform/types.h"

struct PatchPattern {
    char letter;
    std::string_view wideBars;  // "1001": the first and the last one
};
inline constexpr PatchPattern patchPatterns[] = {{'1', "1100"}, {'2', "1001"}, {'3', "1010"},
                                                 {'4', "0110"}, {'6', "0011"}, {'T', "0101"}};

// A page on which a code may be.
struct PatchPage {
    int width, lines;
    int dpiX, dpiY;                                      // images may not know theirs: 0
    std::function<void(int y, BYTE* levels)> getLevels;  // of a row: 0 is black
};

struct PatchCode {
    char letter = 0;    // 0: none
    double inches = 0;  // that its bars are long at least
};

// Upside down 3 is T, and 1 is 6: codes are read from top to bottom as the page lies when it has been turned.
PatchCode FindPatchCode(const PatchPage& page, QuarterTurn turn, bool isNegative = false);
