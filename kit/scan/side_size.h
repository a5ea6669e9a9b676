// How much data a side may have. A scanner that never comes to an end must not fill the computer's memory.
#pragma once

#include "kit/scan/page_repair.h"

class SideSize {
  public:
    void Begin() { received_ = 0; }
    void Note(const SDKMsgC& attribute) { page_.Note(attribute); }

    // Throws error::ScannerFault as soon as a whole piece more has come than the attributes announce.
    void Add(const SDKMsgDataC& piece);

    // When all has come: tells in the trace (SCANNING_DEBUG=1) if it isn't whole lines. A width that the scanner doesn't
    // keep gives slanted pages, without any error.
    void End() const;

  private:
    std::uint64_t Number(int tag) const;
    std::uint64_t LineBytes() const;
    std::uint64_t Announced() const;

    PageAttributes page_;
    std::uint64_t received_ = 0;
};
