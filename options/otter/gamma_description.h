// Gamma tables in words.
#pragma once

#include "options/otter/gamma.h"

std::string NameOfType(LONG type);  // "Function"
// Who has made them for which scanner, and what each is; only where nobody has written anything yet.
void Describe(GammaConfiguration& gamma, const std::string& scanner);
void DescribeTables(GammaConfiguration& gamma);
std::string ShortDescription(const std::string& description);  // its start, for a single line
