// Scans what drivers have without a scanner, as an application does.
#pragma once

#include "runtime/lw1.h"

// A few pages, if there are any.
void ScanSome(ModuleRecord& driver);
