// Exports that only hand their arguments on to what another module has under a name:
//
//     struct Engine { static int Call(const char* name, auto... arguments); };
//     {"LampOff", 0, Forwarded<Engine, "LampOff">()},
//     {"GetADFStatus", 0, Forwarded<Engine, "GetADFStatus", BYTE*>()},
#pragma once

#include <algorithm>

#include "platform/system/module.h"

namespace twain {

template <std::size_t size>
struct FunctionName {
    consteval FunctionName(const char (&name)[size]) { std::copy_n(name, size, text); }
    char text[size] = {};
};

template <typename To, FunctionName name, typename... Arguments>
int Forward(Arguments... arguments) {
    return To::Call(name.text, arguments...);
}

template <typename To, FunctionName name, typename... Arguments>
FARPROC Forwarded() {
    return ExportedFunction(&Forward<To, name, Arguments...>);
}

}  // namespace twain
