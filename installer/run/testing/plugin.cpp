// A plug-in for tests: sets the variable RESULT to its first parameter.
#include <cstring>
#include <string>

#include "platform/system/module.h"

static int Execute(const char*, const char* variables, const char* parameters,
                   int (*progress)(int, const char*), std::intptr_t, char* buffer) {
    const std::string changed = std::string(variables) + ",RESULT," + parameters;
    progress(50, "half");
    if (buffer) std::strcpy(buffer, changed.c_str());
    return static_cast<int>(changed.size());
}

ExportTable ModuleExports() {
    return {{"RunTimeExecute", Execute}};
}
