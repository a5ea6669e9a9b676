// Rows of black and white to Group 4 (ITU-T T.6).
//
//     FaxCoder coder(width);
//     coder.Add(rows);
//     coder.Finish();
//     use(coder.Coded());
#pragma once

#include <span>
#include <vector>

#include "platform/types.h"

class FaxCoder {
  public:
    explicit FaxCoder(int width);

    void Add(std::span<const BYTE> rows);  // whole bytes each, the first pixel highest, 1 is black
    void Finish();
    std::vector<BYTE>& Coded() { return coded_; }  // whoever has used it may clear it
    LONG Rows() const { return rows_; }

  private:
    void FindChanges(const BYTE* row);
    void CodeRow();
    void PutRun(int length, bool isBlack);
    void Put(unsigned code);
    void Flush();

    const int width_;
    std::vector<int> row_, rowAbove_;  // where black begins, where it ends, and so on
    std::uint64_t bits_ = 0;           // not in `coded_` yet
    int bitCount_ = 0;
    std::vector<BYTE> coded_;
    LONG rows_ = 0;
};

// The other way: a bit a pixel, the first one highest. Empty when it's damaged. `fillOrder` is that of the coded bytes.
std::vector<BYTE> DecodeGroup4(std::span<const BYTE> data, int width, int rows, int fillOrder);
