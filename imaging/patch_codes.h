// Patch codes: four bars with narrow gaps, two of them wide. They part batches of paper.
#pragma once

#include <string_view>
#include <vector>

#include "platform/types.h"

struct PatchPattern {
    char letter;
    std::string_view wideBars;  // "1001": the first and the last one
};
inline constexpr PatchPattern patchPatterns[] = {{'1', "1100"}, {'2', "1001"}, {'3', "1010"},
                                                 {'4', "0110"}, {'6', "0011"}, {'T', "0101"}};

// The letter of the code that seven runs of pixels make, from the first bar to the last one; 0 when they make
// none. None of them is thinner than `thinnest`.
char ReadPatchCode(const int* runs, int thinnest);

inline constexpr double shortestPatchBar = 1.5;  // inches; those of bar codes are shorter

struct PatchCode {
    char letter;
    int place;  // of its first bar
};

// What may be codes in a line across their bars, with free space around them. `line`: 0 where it is light.
std::vector<PatchCode> FindPatchCodes(const std::vector<BYTE>& line, int dotsPerInch);
