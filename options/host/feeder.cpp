/*
 * Counts the sheets and decides for each whether it gives pages; once refused, none does until the
 * end.
 */
#include "options/host/feeder.h"

#include <cstdio>

bool Feeder::Feed(const sim::Sheet& sheet) {
    constexpr int longest = 14 * sim::unitsPerInch;
    ++number_;
    // With doubleFeed_ 3, sheet 4 has already gone in with sheet 3. With 0 this test is left out.
    if (isStopped_ || (doubleFeed_ && number_ == doubleFeed_ + 1)) return false;
    if (number_ == doubleFeed_ && options_.detectsDoubleFeed) return Refuse("isn't alone");
    if (sheet.length > longest && options_.checksLength) return Refuse("is too long");
    if (options_.isByHand) std::printf("Sheet %d is put in by hand.\n", number_);
    return true;
}

bool Feeder::Refuse(const char* reason) {
    std::printf("Sheet %d %s: the scanner has stopped.\n", number_, reason);
    Stop();
    return false;
}
