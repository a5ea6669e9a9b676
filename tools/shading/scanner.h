// The KT-41 while it is being adjusted. It gives lines of white paper and of darkness, from both cameras at once, and keeps
// what is made of them in its shading memory.
//
// A line has the columns of both sides in turn: front 0, back 0, front 1, back 1 ... Pictures in colour have a red line, a
// green one and a blue one for each.
#pragma once

#include <string>
#include <vector>

#include "drivers/brisca/adjustable_scanner.h"

// What lines are like at one resolution.
struct Columns {
    int resolution;

    constexpr int OfSide() const { return resolution * 5104 / 600; }
    constexpr std::size_t LineBytes() const { return static_cast<std::size_t>((OfSide() + 1) / 2 * 4); }
    constexpr int ReferenceLines() const {  // what is photographed of the paper: 7 mm
        const int lines = resolution * 70 / 254;
        return lines < 100 ? lines : 100;
    }
};

// Where the scanner keeps a line.
struct ShadingMemory {
    enum Kind { Black = 0x90, White = 0x91 } kind;
    int type;
};

class AdjustedScanner final : public AdjustableScannerC {
  public:
    AdjustedScanner() = default;
    ~AdjustedScanner() override;

    void Prepare();
    bool HasRedEmphasis() const { return hasRedEmphasis_; }

    void FeedPaper();
    std::vector<std::uint8_t> Photograph(ShadingMemory::Kind kind, Columns columns, bool inColour,
                                         bool emphasisesRed);

    void Keep(ShadingMemory memory, Columns columns, std::span<const std::uint8_t> line);
    std::vector<std::uint8_t> Recall(ShadingMemory memory, Columns columns);
    void CheckTime();  // that it lets it be kept: without it nothing is to be changed
    void KeepTime();   // when it was adjusted

    // What the last command ended with, in words.
    std::string DescribeError(int error) const;

  private:
    void Keep(const brisca::ServiceRecord& service);
    void SetWindows(Columns columns, int lines, bool inColour);

    bool hasRedEmphasis_ = false;
    bool hasPaper_ = false;
};
