// Tone curves and halftone patterns that the user has made, as text files.
//
// A gamma table (.qxg) has a title, the number of entries and one entry a line. A dither pattern (.qxh) has a
// title, width and height ("8 8") and one row a line. Any one character stands between two numbers.
#pragma once

#include <string>

#include "kit/settings/setting.h"

// Put the table into `data` and its size into the other settings, which may be missing and must offer that
// size. Throw -4501 for a table that is damaged or has a wrong size, and -4515 when the file can't be opened;
// the settings then stay as they are.
void ReadGammaFile(const std::string& path, SDKTagBaseC& data, SDKTagBaseC* length);
void ReadDitherFile(const std::string& path, SDKTagBaseC& data, SDKTagBaseC* length, SDKTagBaseC* width);

// A tone curve that changes nothing; a rule for Setting::reset.
void ResetTones(SDKTagBaseC& data);

// Everything in a file of at most a megabyte.
std::string ReadTableText(const std::string& path);
