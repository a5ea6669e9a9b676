// What the engine writes down for technicians: while DEBUGLEVEL isn't 0, its errors in debug.txt, and what it has sent.
#pragma once

#include <string>

#include "engines/common/sample_file.h"

namespace notes {

void Begin();          // looks at DEBUGLEVEL again
std::string Folder();  // the user's, or that of the system; ends in a backslash

void AddError(int number);
void KeepFactors(const SampleFile& factors);  // of a calibration
void BeginScan();

}  // namespace notes
