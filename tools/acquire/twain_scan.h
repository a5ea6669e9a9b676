// Pages through TWAIN, from whatever source this computer has.
#pragma once

#include "tools/acquire/engine_scan.h"

// As ScanWithEngine, but its user may cancel. `showsSettings` of the wish opens the source's own window first.
void ScanWithTwain(const ScanWish& wish, const TakePage& takePage);
