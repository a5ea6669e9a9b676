/*
 * Looks files and libraries up along a list of candidate paths, built anew from the registry on
 * each call, and takes the first that exists or loads. A bare name gets its candidates from
 * Places, while a name with a backslash is its own only candidate. NeedMakerLibrary rests on
 * LoadMakerLibrary and turns a failure into a message box and a thrown number.
 */
#include "drivers/brisca/maker_files.h"

#include <cstdio>
#include <vector>

#include "drivers/brisca/trace.h"
#include "kit/module/module.h"
#include "kit/module/text.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/window/dialog.h"

namespace brisca {

namespace {

constexpr char makersKey[] = "SOFTWARE\\Brisca Electronics Inc.\\Shared Files";
constexpr char systemKey[] = "SOFTWARE\\Microsoft\\Windows\\CurrentVersion";

std::string ReadText(const char* key, const char* name) {
    return ReadRegistryText(HKEY_LOCAL_MACHINE, key, name).value_or("");
}

// In the maker's own places.
std::vector<std::string> Places(const std::string& name) {
    std::vector<std::string> places;
    const auto add = [&](const std::string& folder, const std::string& path) {
        // A registry value that is absent reads as "" and its place is dropped. Otherwise "\\" +
        // name would remain, a path from the root of the current drive.
        if (!folder.empty()) places.push_back(folder + path);
    };
    add(ReadText(makersKey, name.c_str()), "");
    add(ReadText(makersKey, ""), "\\" + name);
    add(ReadText(systemKey, "ProgramFilesDir"), "\\Brisca Electronics\\Shared Files\\" + name);
    add(ReadText(systemKey, "CommonFilesDir"), "\\Brisca Electronics\\" + name);
    return places;
}

bool IsPath(const std::string& name) {
    return name.find('\\') != std::string::npos;
}

}  // namespace

std::optional<std::string> FindMakerFile(const std::string& name) {
    std::vector<std::string> places{name};
    if (!IsPath(name)) {
        places = Places(name);
        places.push_back(FolderOf(ModulePath(ThisModule())) + name);
    }
    for (const std::string& place : places)
        if (FileExists(place)) return place;
    return std::nullopt;
}

HMODULE LoadMakerLibrary(const std::string& name) {
    std::vector<std::string> places;
    if (!IsPath(name)) places = Places(name);
    std::erase_if(places, [](const std::string& place) { return !FileExists(place); });
    // Added after the filter, so a bare name reaches LoadLibrary even when FileExists doesn't know
    // it; the loader then searches its own folders.
    places.push_back(name);
    HMODULE library = 0;
    for (std::size_t i = 0; !library && i < places.size(); ++i) {
        library = LoadLibrary(places[i].c_str());
        Log("LoadLibrary(\"%s\") return 0x%08x", {places[i], library});
    }
    return library;
}

namespace {

[[noreturn]] void Complain(const std::string& text, int code) {
    Log(text);
    MessageBox(0, text.c_str(), "", MB_OK | MB_ICONWARNING | MB_TOPMOST);
    throw code;
}

}  // namespace

OptionalLibrary NeedMakerLibrary(const char* name, const std::vector<const char*>& functions) {
    const HMODULE module = LoadMakerLibrary(name);
    if (!module)
        Complain(Localised("A required .DLL file, %s, was not found. %u", {name, GetLastError()}),
                 error::MakerLibraryMissing);
    OptionalLibrary library(module, {});
    for (const char* function : functions) {
        // The first function that is missing ends the check, so the message names that one only.
        if (!GetProcAddress(module, function))
            Complain(Localised("Illegal library : %s(%s) %u", {name, function, GetLastError()}),
                     error::MakerFunctionMissing);
    }
    return library;
}

std::string FindHelpFile(const std::string& name, int language) {
    constexpr int primary = 0x3FF, english = 9;
    const std::string folder = ReadText(systemKey, "ProgramFilesDir");
    // From the exact language to its primary one to English: 0x0C07 tries the folders "0c07",
    // "0007" and "0009".
    for (const int wanted : {language, language & primary, english}) {
        char code[8];
        std::snprintf(code, sizeof(code), "%04x", static_cast<unsigned>(wanted));
        const std::string path = folder + "\\Brisca Electronics\\Help\\" + code + "\\" + name + ".HLP";
        if (FileExists(path)) return path;
    }
    // The last resort isn't checked, so callers get a path even where no such file exists.
    return FolderOf(ModulePath(ThisModule())) + name + ".HLP";
}

}  // namespace brisca
