// Cheques from a Korvel 7 through badger.dll: the calls that every program makes, in their order.
#pragma once

#include "tools/acquire/engine_scan.h"

// Like ScanWithEngine. Prints the code line of each cheque behind its pages.
void ScanCheques(const ScanWish& wish, const TakePage& takePage);
