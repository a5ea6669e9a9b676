/*
 * Answers scripts' questions about the system, its user, its environment and its windows, and
 * guards deletions in the registry. Between calls nothing is kept but a fixed table of registry
 * roots. What the registry doesn't hold comes back as empty text, not as an error.
 * FindRegistryRoot turns a script's name for a root into a handle such as DeleteRegistryKey takes,
 * which refuses paths that would reach too far.
 */
#include "installer/script/machine.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <map>

#include "installer/script/files.h"
#include "platform/com/types.h"
#include "platform/system/environment.h"
#include "platform/system/machine.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/registry.h"
#include "platform/system/text.h"
#include "platform/window/message.h"
#include "platform/window/window.h"
#include "platform/window/window_messages.h"

namespace installer {

// Domain controllers count as servers, too: whatever isn't a workstation does. If the version
// can't be had, the answer is no.
bool IsServerOS() {
    OSVERSIONINFO version;
    return GetVersionEx(&version) && version.wProductType != VER_NT_WORKSTATION;
}

bool IsAdministrator() {
    return geteuid() == 0;
}

std::string GetProcessorArchitecture() {
    constexpr WORD itanium = 6;
    SYSTEM_INFO info;
    GetNativeSystemInfo(&info);
    switch (info.wProcessorArchitecture) {
        case PROCESSOR_ARCHITECTURE_INTEL: return "X86";
        case PROCESSOR_ARCHITECTURE_AMD64: return "AMD64";
        case itanium: return "IA64";
        default: return "UNKNOWN";
    }
}

std::string GetIEVersion() {
    return ReadRegistryText(HKEY_LOCAL_MACHINE, "SOFTWARE\\Microsoft\\Internet Explorer", "Version")
        .value_or("");
}

std::string GetRegisteredText(const char* name) {
    constexpr const char* key = "SOFTWARE\\Microsoft\\Windows NT\\CurrentVersion";
    return ReadRegistryText(HKEY_LOCAL_MACHINE, key, name).value_or("");
}

std::string GetOwner() {
    const std::string owner = GetRegisteredText("RegisteredOwner");
    const passwd* const user = owner.empty() ? getpwuid(geteuid()) : nullptr;
    // The name is the first of the comma-separated parts of this field: "Name,Room 5" gives
    // "Name", and without a comma the whole field counts.
    const std::string_view name = user && user->pw_gecos ? user->pw_gecos : "";
    return user ? std::string(name.substr(0, name.find(','))) : owner;
}

std::string GetEnvironmentBlock() {
    std::string joined;
    char* const block = GetEnvironmentStrings();
    // Each entry ends with a zero, and an empty one ends the block: "A=1" and "B=2" give
    // "A=1$NEWLINE$B=2". The views point into the block, so it is freed only afterwards.
    for (std::string_view entry = block; !entry.empty(); entry = entry.data() + entry.size() + 1) {
        if (!joined.empty()) joined += "$NEWLINE$";
        joined += entry;
    }
    FreeEnvironmentStrings(block);
    return joined;
}

std::string NewGUIDUpper() {
    GUID id;
    // Braces, hyphens and 32 digits are 38 characters, or 39 with the terminating zero.
    WCHAR text[40] = {};
    CoCreateGuid(&id);
    StringFromGUID2(id, text, std::size(text));
    return ToUpper(Narrow(text));
}

static bool Holds(std::string_view text, std::string_view part) {
    return text.find(part) != std::string_view::npos;
}

bool FindTopWindow(const std::string& classPart, const std::string& titlePart, bool close) {
    // Two empty parts would fit the very first window, and `close` would then close it.
    if (classPart.empty() && titlePart.empty()) return false;
    struct Search {
        const std::string& classPart;
        const std::string& titlePart;
        HWND found = 0;
    } search{classPart, titlePart};
    // Other programs' windows too.
    EnumWindows(
        [](HWND window, LPARAM parameter) -> BOOL {
            auto& search = *reinterpret_cast<Search*>(parameter);
            char name[256] = {};
            GetClassName(window, name, sizeof name);
            if (!Holds(name, search.classPart) || !Holds(WindowText(window), search.titlePart)) return TRUE;
            search.found = window;
            return FALSE;
        },
        reinterpret_cast<LPARAM>(&search));
    if (search.found && close) {
        // An open menu or mouse capture is cancelled before the window is asked to close. Nothing
        // waits for either message, so true doesn't mean that the window has gone.
        PostMessage(search.found, WM_CANCELMODE, 0, 0);
        PostMessage(search.found, WM_CLOSE, 0, 0);
    }
    return search.found != 0;
}

// --- Registry and environment ---

HKEY FindRegistryRoot(const std::string& root) {
    static const std::map<std::string, HKEY> roots{{"HKCR", HKEY_CLASSES_ROOT},   {"0", HKEY_CLASSES_ROOT},
                                                   {"HKCU", HKEY_CURRENT_USER},   {"1", HKEY_CURRENT_USER},
                                                   {"HKLM", HKEY_LOCAL_MACHINE},  {"2", HKEY_LOCAL_MACHINE},
                                                   {"HKU", HKEY_USERS},           {"3", HKEY_USERS},
                                                   {"HKCC", HKEY_CURRENT_CONFIG}, {"4", HKEY_CURRENT_CONFIG}};
    const auto found = roots.find(root);
    return found == roots.end() ? 0 : found->second;
}

bool IsVariableName(std::string_view name) {
    // The ASCII check comes first because isalnum goes by the locale; the character is unsigned
    // because a negative one would be undefined there.
    const auto fits = [](unsigned char c) { return c < 0x80 && (std::isalnum(c) || c == '_'); };
    return !name.empty() && !std::isdigit(static_cast<unsigned char>(name[0])) &&
           std::ranges::all_of(name, fits);
}

// What an empty variable leaves of a path would mean the keys of all programs. A kind of files has its key at the top of HKCR,
// beside those.
bool DeleteRegistryKey(HKEY root, const std::string& path) {
    constexpr std::string_view ofAll[] = {"AppID",     "Applications", "CLSID",  "Component Categories",
                                          "Interface", "MIME",         "TypeLib"};
    // An empty variable at either end leaves a backslash there, so "Software\" is refused, as is
    // an empty path.
    const bool isWhole = !path.empty() && !path.starts_with('\\') && !path.ends_with('\\');
    const bool isKind = root == HKEY_CLASSES_ROOT &&
                        std::ranges::none_of(ofAll, [&](auto name) { return EqualNoCase(name, path); });
    // Without a backslash only a kind of files passes: "Software" below HKCU is refused, ".abc" in
    // HKCR is deleted, and "CLSID" there is refused.
    const bool isOneOfMany = path.find('\\') != path.npos || isKind;
    return isWhole && isOneOfMany && RegDeleteTree(root, path.c_str()) == 0;
}

}  // namespace installer
