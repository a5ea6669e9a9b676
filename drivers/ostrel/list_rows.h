// Lists in dialogs, such as that of the About box.
#pragma once

#include <string>
#include <vector>

#include "platform/types.h"

void AddListColumn(HWND list, const char* heading);
// A text for each column; columns become as wide as their texts.
void AddListRow(HWND list, const std::vector<std::string>& texts);
