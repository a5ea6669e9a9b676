// What an imprinter is to print on each sheet, as the scanner wants it.
//
// Users write "#" or "%5#" for the counter ("%05#" with leading zeros), "%1D" to "%4D" for the date, "%1T" and "%2T" for
// the time, and "%%" for a "%".
#pragma once

#include <string>
#include <string_view>

#include "platform/system/time.h"

struct ImprintCounter {
    int start = 1;
    int step = 1;
    bool hasDigits = true;  // the imprinter can print fewer than seven
};

struct ImprintCode {
    std::string text;  // for the scanner
    int digits = 7;
    bool hasClock = false;  // the scanner has to know the time
};

// Throws error::NothingThere when the imprinter can't print the text.
ImprintCode EncodeImprint(std::string_view text, const ImprintCounter& counter);

std::string ReadImprint(const ImprintCode& code, const SYSTEMTIME& time);  // as it stands on the sheet
