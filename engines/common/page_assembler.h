// A page on its way from the scanner to the caller: what comes are the scanner's lines, what goes are those that the caller
// wants, a few bytes or many at once.
//
//     page.Begin({.format = ..., .lines = 3300});
//     while (page.LinesToCome() != 0) page.Add(...);
//     page.Take(buffer);
#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "engines/common/page_lines.h"
#include "imaging/resampler.h"

// For the numbers of a plan: a part counts as a whole.
constexpr int RoundUp(int value, int divisor) {
    return (value + divisor - 1) / divisor;
}

struct PagePlan {
    LineFormat format;
    std::size_t lines = 0;       // that the format's pixels have, from the top of the page to its end
    std::size_t extraLines = 0;  // that the scanner sends behind the page
    // Lines after which green and blue see what red has seen. The scanner sends as many more.
    std::size_t greenBehind = 0, blueBehind = 0;
    bool isInverted = false;  // each bit
    int threshold = 0;        // makes black and white of grey; 0: it stays
    int halftone = 0;         // the pattern that black and white has then; 0: none
    // What the caller gets, where the scanner can't deliver it; 0: the same
    std::size_t wantedPixels = 0, wantedLines = 0;
};

class PageAssembler {
  public:
    void Begin(const PagePlan& plan);

    std::size_t ScannedLine() const { return plan_.format.ScannedBytes(); }  // bytes
    std::size_t LinesToCome() const { return linesToCome_; }
    // Bytes to ask the scanner for: whole lines of the page, one at least, and no more than `most` otherwise.
    std::size_t NextRead(std::size_t most) const {
        return std::min(std::max<std::size_t>(1, most / ScannedLine()), linesToCome_) * ScannedLine();
    }
    void Add(std::span<const std::uint8_t> lines);
    // Of a sheet that is shorter than the page. Lines that not all colours have seen are white, too.
    void AddWhite(std::size_t size);

    std::size_t Line() const;  // bytes, of the caller's
    std::size_t Left() const { return left_; }
    // As much as is there and fits; returns how much that was.
    std::size_t Take(std::span<std::uint8_t> buffer);

  private:
    void MakeLines();
    void AddBits(std::span<const std::uint8_t> grey);

    PagePlan plan_;
    std::size_t linesToCome_ = 0, linesToMake_ = 0, left_ = 0;
    int bitLine_ = 0;                    // the next one of black and white
    std::vector<std::uint8_t> scanned_;  // some lines wait for a later colour
    std::vector<std::uint8_t> line_;
    std::vector<std::uint8_t> ready_;
    std::size_t taken_ = 0;  // of what is ready
    std::optional<Resampler> resampler_;
};
