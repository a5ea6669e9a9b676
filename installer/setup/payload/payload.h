// The installation script and the product's description, as they hang behind the setup program's own image:
// plain text, one item a line, each list closed by "$".
#pragma once

#include <string>
#include <string_view>

#include "installer/script/script.h"

namespace installer {

struct Payload {
    ScriptLists lists;
    Product product;
};

// Throws std::runtime_error for a text that ends early or has a word where a number belongs.
Payload ReadPayload(std::string_view text);
std::string WritePayload(const Payload& payload);

}  // namespace installer
