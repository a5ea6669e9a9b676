#pragma once

#include <string>

#include "platform/system/fill_in.h"
#include "tools/capture/resource.h"

// In the user's language; `values` take the places of its "%s" and "%d".
std::string Text(int id, std::initializer_list<TextValue> values = {});
std::string HelpText();
// An error as its user needs it: what the engine adds in a last line, "KESTREL [61010]", is for technicians.
std::string PlainWords(const std::string& error);
