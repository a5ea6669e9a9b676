// Libraries that run statements, and those that register themselves.
#pragma once

#include <functional>
#include <string>

#include "platform/types.h"

namespace installer {

// Whatever the extension asks for: a type library, a program or a library registers itself, or no longer. 0:
// done.
HRESULT RegisterLibrary(const std::string& path, bool registers);

// Asks the library's "RunTimeExecute" twice: for the length and for the text. -1 when it refuses or throws;
// `result` is then as it was.
using PlugInProgress = std::function<bool(const std::string& text, int percent)>;
inline constexpr int plugInMissing = -2;  // no such library, or it has no such function
int CallPluginDll(const std::string& statement, const std::string& library, const std::string& parameters,
                  const std::string& extra, std::string& result, const PlugInProgress& progress);

}  // namespace installer
