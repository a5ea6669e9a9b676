// What a scanner does with the index blocks: it reads patch sheets, counts, and prints the index on the paper.
#pragma once

#include <bitset>

#include "options/shared/index_blocks.h"
#include "sim/paper.h"

struct IndexSetup {
    IndexControlBlock control{};
    IndexParameterBlock parameters{};
};
IndexSetup MakeFirstIndex();  // a new scanner counts pages, and chapters at patch code II

void PrintOnSheet(sim::Sheet& sheet, const std::string& text);  // below what is there

class IndexControl {
  public:
    IndexControl(const IndexControlBlock& actions, const IndexParameterBlock& parameters);
    void GoOnFrom(const IndexValues& values) { values_ = values; }

    struct Outcome {
        std::string index;  // that is on the paper from now on
        std::optional<IndexEvent> patch;
        bool isDiscarded = false;
        bool isLast = false;  // scanning stops behind it
    };
    Outcome Feed(sim::Sheet& sheet);

    const IndexValues& Values() const { return values_; }

  private:
    using Events = std::bitset<indexEvents>;

    std::optional<IndexEvent> ReadPatchCode(const sim::Sheet& sheet) const;
    void Perform(int event, Events& happened, Outcome& outcome);
    void Count(std::size_t counter, Events& happened, Outcome& outcome);

    const IndexControlBlock actions_;
    const IndexParameters parameters_;
    IndexValues values_;
    bool isEndorserOn_ = true;
};
