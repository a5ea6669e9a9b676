// What Brisca's scanners for whole batches have in common, whatever paper they are for.
#pragma once

#include <map>

#include "sim/scanner.h"

namespace sim {

class BriscaFamily : public Scanner {
  protected:
    using Scanner::Scanner;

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
