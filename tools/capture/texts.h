#pragma once

#include <string>

#include "platform/system/fill_in.h"
#include "tools/capture/resource.h"

// In the user's language; `values` take the places of its "%s" and "%d".
std::string Text(int id, std::initializer_list<TextValue> values = {});
std::string HelpText();
