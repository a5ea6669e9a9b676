// What Brisca's scanners for whole batches have in common, whatever paper they are for.
#pragma once

#include <map>

#include "sim/scanner.h"

namespace sim {

class BriscaFamily : public Scanner {
  protected:
    using Scanner::Scanner;

    // What drivers set, a page for each subject. Those of KT scanners have other lengths.
    enum ModePage {
        Addons = 0x30,
        Batch = 0x32,
        Imprint = 0x34,
        Colours = 0x36,
        Clock = 0x37,
        Cheque = 0x3A,
        Sorter = 0x3B
    };

    void TestUnitReady(Command& command);
    void ModeSelect(Command& command);
    void StopBatch(Command& command);
    Sense SenseOf(Trouble trouble) const override;
    void Start() override;
    Fields Mode(int page) const;  // as it was sent; without it all is 0

    // Lost when it is switched off
    bool isReady_ = false;  // it has been asked
    int unit_ = unitsPerInch;
    std::map<int, std::vector<std::uint8_t>> modes_;
    bool isStopped_ = false;
};

}  // namespace sim
