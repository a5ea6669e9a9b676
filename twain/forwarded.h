// Exports that only hand their arguments on to what another module has under a name:
//
//     struct Engine { static int Call(const char* name, auto... arguments); };
//     {"LampOff", Forwarded<Engine, "LampOff">},
//     {"GetADFStatus", Forwarded<Engine, "GetADFStatus", BYTE*>},
#pragma once

#include <algorithm>

namespace twain {

template <std::size_t size>
struct FunctionName {
    consteval FunctionName(const char (&name)[size]) { std::copy_n(name, size, text); }
    char text[size] = {};
};

template <typename To, FunctionName name, typename... Arguments>
int Forwarded(Arguments... arguments) {
    return To::Call(name.text, arguments...);
}

}  // namespace twain
