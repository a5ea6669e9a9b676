// What engines read in a page's settings alike.
#pragma once

#include <span>
#include <string>

#include "engines/engine_api.h"

constexpr bool IsColour(const EngineScanParam& page) {
    return page.BitsPerPixel == 24;
}
constexpr bool IsBlackAndWhite(const EngineScanParam& page) {
    return page.ScanMode <= engine::Halftone;
}
// The number of a photograph's pattern; 0: it has none.
constexpr int HalftoneOf(const EngineScanParam& page) {
    return page.ScanMode != engine::Halftone ? 0 : page.HTPatternNo ? page.HTPatternNo : 1;
}
void ExpectKind(const EngineScanParam& page);  // that depth goes with that mode

// For technicians, who find in a file what was wanted last: engines never read it back. `file` is in the form of the
// system's own texts; its folder is made.
void WriteDown(const EngineScanParam& page, bool isFast, const std::string& file);
void WriteDownMatrix(std::span<const int, 9> coefficients, const std::string& file);

void FillInExposures(EngineScanParam& page);  // where callers leave them 0
