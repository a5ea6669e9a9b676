// What a page's settings look like in a file, for technicians: engines write them down each time and never read them back.
#pragma once

#include <span>
#include <string>

#include "engines/engine_api.h"

// `file` is in the form of the system's own texts; its folder is made.
void WriteDown(const EngineScanParam& page, bool isFast, const std::string& file);
void WriteDownMatrix(std::span<const int, 9> coefficients, const std::string& file);

void FillInExposures(EngineScanParam& page);  // where callers leave them 0
