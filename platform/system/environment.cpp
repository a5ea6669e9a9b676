/*
 * Reads and changes the process environment, with Windows names added on top. Lookups go through
 * the real environment first and then through a table of computed values. One lock guards every
 * walk over environ here and every change, because setenv and unsetenv may move or free what a
 * reader is looking at.
 */
#include "platform/system/environment.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <optional>

#include "platform/system/errors.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace {

std::mutex environmentLock;

struct OwnVariable {
    const char* name;
    std::string (*value)();
};
constexpr OwnVariable ownVariables[] = {
    {"TEMP", TempFolder},
    {"TMP", TempFolder},
    {"WINDIR", WindowsFolder},
    {"SystemRoot", WindowsFolder},
    {"SystemDrive", [] { return std::string("C:"); }},
};

std::optional<std::string> FindVariable(std::string_view name) {
    {
        const std::lock_guard guard(environmentLock);
        // The value is copied while the lock is held, as the entry may vanish afterwards.
        for (char** entry = environ; entry && *entry; ++entry) {
            const std::string_view text = *entry;
            const std::size_t end = text.find('=');
            if (end != text.npos && EqualNoCase(text.substr(0, end), name))
                return std::string(text.substr(end + 1));
        }
    }
    // Reached only without a real entry, so a TEMP set by the user wins. The table's functions run
    // outside the lock.
    const auto own =
        std::ranges::find_if(ownVariables, [&](auto& row) { return EqualNoCase(row.name, name); });
    return own == std::end(ownVariables) ? std::nullopt : std::optional(own->value());
}

}  // namespace

BOOL SetEnvironmentVariable(const char* name, const char* value) {
    if (!name || !*name) return Fail(ERROR_INVALID_PARAMETER);
    const std::lock_guard guard(environmentLock);
    return (value ? setenv(name, value, 1) : unsetenv(name)) == 0 ? TRUE : FailWithErrno(errno);
}

char* GetEnvironmentStrings() {
    std::string all;
    {
        const std::lock_guard guard(environmentLock);
        for (char** entry = environ; entry && *entry; ++entry) all.append(*entry).push_back('\0');
    }
    // For "A=1" and "B=2" the text is 8 bytes with its nulls; the extra byte is the empty text
    // that closes the list. The caller gives it back through FreeEnvironmentStrings.
    char* const strings = static_cast<char*>(std::malloc(all.size() + 1));
    if (strings) std::memcpy(strings, all.c_str(), all.size() + 1);
    return strings;
}

BOOL FreeEnvironmentStrings(char* strings) {
    std::free(strings);
    return TRUE;
}

std::string ExpandEnvironment(const std::string& text) {
    std::string result;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t end = text[at] == '%' ? text.find('%', at + 1) : text.npos;
        // In "100% of %TEMP%" the first pair encloses " of ", which is unknown. Only its first %
        // is copied, so the second can still open %TEMP%. Inserted values aren't searched again.
        const auto value = end != text.npos ? FindVariable(text.substr(at + 1, end - at - 1)) : std::nullopt;
        if (value) {
            result += *value;
            at = end + 1;
        } else {
            result += text[at++];
        }
    }
    return result;
}
