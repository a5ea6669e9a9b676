// Takes the sheets in, and stops where the options want it.
#pragma once

#include "sim/paper.h"

class Feeder {
  public:
    struct Options {
        bool detectsDoubleFeed;
        bool checksLength;
        bool isByHand;
    };
    // `doubleFeed` is the sheet that takes the next one along; 0: none.
    Feeder(const Options& options, int doubleFeed) : options_(options), doubleFeed_(doubleFeed) {}

    void Stop() { isStopped_ = true; }
    bool Feed(const sim::Sheet& sheet);  // whether the camera sees it

  private:
    bool Refuse(const char* reason);

    const Options options_;
    const int doubleFeed_;
    int number_ = 0;
    bool isStopped_ = false;
};
