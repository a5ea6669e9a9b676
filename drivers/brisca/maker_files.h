// What the scanners' maker delivers beside the drivers: libraries, programs and help, in folders of his own or beside the
// driver.
#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "platform/system/optional_library.h"

namespace error {
inline constexpr int MakerLibraryMissing = -4702;
inline constexpr int MakerFunctionMissing = -4703;
}  // namespace error

namespace brisca {

// Where a file of the maker's lies. The registry names single files and a folder for all; then come his folders for
// programs and for what they share, and last the driver's own. A name with a backslash is taken as it is.
std::optional<std::string> FindMakerFile(const std::string& name);

// The same for a library; the last place is wherever modules are found. 0: there is none.
HMODULE LoadMakerLibrary(const std::string& name);
inline OptionalLibrary FindMakerLibrary(const char* name, std::initializer_list<const char*> functions) {
    return {LoadMakerLibrary(name), functions};
}

// Where any function may be missing: then nothing happens, and the answer is 0.
template <typename Function, typename... Values>
auto AskLibrary(const OptionalLibrary& library, const char* name, const Values&... values) {
    auto* function = library.Find<Function>(name);
    return function ? function(values...) : std::invoke_result_t<Function*, const Values&...>();
}

// For those that a scan can't do without: tells the user what is missing and throws error::MakerLibraryMissing, or
// error::MakerFunctionMissing.
OptionalLibrary NeedMakerLibrary(const char* name, const std::vector<const char*>& functions);

// Help in the language that is wanted, in English, or beside the driver.
std::string FindHelpFile(const std::string& name, int language);

}  // namespace brisca
