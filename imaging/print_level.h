// Which dots of a page are print: those that are clearly darker than its paper, be they pencil or coloured ink.
//
//     PrintRows print(page, FindPrintLevel(page, dotsPerInch, countsInk), countsInk);
//     CountBlack(print.Row(y), 0, page.width);
#pragma once

#include <vector>

#include "imaging/pixel_rows.h"

// Light below which a dot is print. Paper is the lightest that a fair part of the sheet shows, so that neither a picture nor a
// backing is taken for it, be that black or white; what is darker than `least` is print on any paper. `countsInk`: levels of
// grey do. For 8 and 24 bits.
int FindPrintLevel(const PixelRows& page, int dotsPerInch, bool countsInk, int least = 128);

// Print as black dots (bits.h). In black and white, `countsInk` says that black is 1.
class PrintRows {
  public:
    PrintRows(const PixelRows& page, int level, bool countsInk)
        : page_(page), level_(level), countsInk_(countsInk) {}
    const std::uint8_t* Row(int y);  // until the next one is asked for

  private:
    const PixelRows page_;
    const int level_;
    const bool countsInk_;
    std::vector<std::uint8_t> isPrint_, row_;
};
