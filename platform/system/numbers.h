// Numbers with a decimal point, as files, scanners and our dialogs have them, whatever language the application has set.
// Texts with numbers are made by FillIn (platform/system/fill_in.h).
#pragma once

#include <string>

// The number that the text begins with, 0 for none. `length` becomes how much of the text was read.
double ReadNumber(const std::string& text, std::size_t* length = nullptr);

// As printf writes it.
std::string WriteNumber(const char* format, double number);
