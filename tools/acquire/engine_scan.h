// Pages from a scanner through one of the engines: the calls that every program makes, in their order.
#pragma once

#include <functional>
#include <stdexcept>
#include <string>

#include "imaging/dib.h"

struct ScanWish {
    std::string engine;  // as "acquire --help" names them
    int bits = 1;        // a pixel: 1, 8 or 24
    int dotsPerInch = 300;
    bool fromGlass = false, bothSides = false;
    bool showsSettings = false;  // of a TWAIN source
};

// Thrown when no scanner is reached. It may be closed to this user.
struct NoScanner : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Thrown when the user has had enough. The pages that have come are his.
struct Cancelled {};

using TakePage = std::function<void(const PixelRows& page, int dotsPerInch)>;

// Hands each page over until the feeder is empty, or the one that lies on the glass. Throws std::runtime_error with what
// went wrong, in words.
void ScanWithEngine(const ScanWish& wish, const TakePage& takePage);
