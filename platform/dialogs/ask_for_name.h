// A small dialog with one field. For platform/dialogs alone.
#pragma once

#include <string>

#include "platform/types.h"

// `title` is also the name that is proposed. Without outer blanks; empty when it is cancelled.
std::string AskForName(HWND owner, const std::string& title);
