// Scanners that are there and closed to this user.
#pragma once

#include <string>

// A program wanted to use it, and may not open its device file.
void NoteClosedFile(const std::string& path);

// With this root opens one of them to the user. Empty: there is none.
std::string CommandThatOpensScanner();
