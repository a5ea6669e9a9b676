// Folders and files that other programs look up in the registry, and the trace log. Where the registry can't be written a
// settings file takes its place.
#include "platform/system/registry.h"

#include <fstream>

#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

// Keeps text and number settings under one machine-wide registry key and appends trace lines to a
// log. A failed write switches to an ini file, and while substituteIni names it, reads go there
// too, until a later write reaches the registry. WriteSetting also refreshes subKey and
// traceLevel, so both keep their starting values until the first write.
constexpr char baseKey[] = "Software\\TamselData\\TWAIN";

int traceLevel = 0;
std::string subKey;         // REGPATH
std::string substituteIni;  // while the registry refuses writes

// REGPATH stays directly under the base key because subKey itself is read from it.
std::string KeyOf(const std::string& name) {
    return subKey.empty() || name == "REGPATH" ? baseKey : baseKey + ("\\" + subKey);
}

void UseSubstitute() {
    std::string folder = ReadSetting("SAVEPATH");
    // Drops the closing backslash that SAVEPATH is stored with: "d:\scans\" becomes "d:\scans".
    // It's added again when the path is written to the ini file.
    if (!folder.empty()) folder.pop_back();
    if (folder.empty()) folder = "c:\\temp";
    CreateDirectory(folder.c_str(), nullptr);
    substituteIni = folder + "\\twain32.ini";
    WritePrivateProfileString("TWAIN", "SAVEPATH", (folder + "\\").c_str(), substituteIni.c_str());
}

}  // namespace

std::string ReadSetting(const char* name) {
    // SAVEPATH comes from the registry even now, as the ini file's own folder is derived from it.
    if (!substituteIni.empty() && std::string_view(name) != "SAVEPATH")
        return ReadIniText("TWAIN", name, "", substituteIni.c_str());
    return ReadRegistryText(HKEY_LOCAL_MACHINE, KeyOf(name).c_str(), name).value_or("");
}

int ReadNumber(const char* name) {
    if (!substituteIni.empty())
        return static_cast<int>(GetPrivateProfileInt("TWAIN", name, 0, substituteIni.c_str()));
    return static_cast<int>(ReadRegistryNumber(HKEY_LOCAL_MACHINE, KeyOf(name).c_str(), name).value_or(0));
}

// The result tells whether the registry took the text; on false it went to the ini file instead.
bool WriteSetting(const char* name, const std::string& text) {
    HKEY key = 0;
    bool isWritten = RegCreateKeyEx(HKEY_LOCAL_MACHINE, KeyOf(name).c_str(), 0, nullptr,
                                    REG_OPTION_NON_VOLATILE, KEY_WRITE, nullptr, &key, nullptr) == 0;
    if (isWritten) {
        isWritten = RegSetValueEx(key, name, 0, REG_EXPAND_SZ, reinterpret_cast<const BYTE*>(text.c_str()),
                                  static_cast<DWORD>(text.size() + 1)) == 0;
        RegCloseKey(key);
    }
    if (isWritten) {
        substituteIni.clear();
    } else {
        if (substituteIni.empty()) UseSubstitute();
        WritePrivateProfileString("TWAIN", name, text.c_str(), substituteIni.c_str());
    }
    // Looked up after the write, so a write made while subKey is empty lands in the base key, and
    // later ones below it.
    if (subKey.empty()) subKey = ReadSetting("REGPATH");
    traceLevel = ReadNumber("DEBUGLEVEL");
    return isWritten;
}

void Trace(int level, TraceAt at, const std::string& text, const std::string& value, bool isWell) {
    if (level > traceLevel || source.userFolder.empty()) return;
    // Indexed by the value of TraceAt, so the order has to match that type.
    constexpr const char* prefixes[] = {"In ", "Out", "   "};
    std::ofstream log(LinuxPath(source.userFolder + "tamseltwn.txt"), std::ios::app | std::ios::binary);
    log << prefixes[static_cast<int>(at)] << "  " << isWell << ": " << text << " : " << value << "\r\n";
}

void Trace(int level, TraceAt at, const std::string& text, int number, bool isWell) {
    Trace(level, at, text, std::to_string(number) + " ", isWell);
}

void Trace(int level, const char* record, std::initializer_list<std::pair<const char*, int>> fields) {
    // Tested here as well, so that no strings are built for a trace that is switched off.
    if (level > traceLevel) return;
    for (const auto& [name, value] : fields)
        Trace(level, TraceAt::Between, std::string(record) + name, value);
}

std::string PrivateFile() {
    return source.ownFolder + "ostrel32.ini";
}
std::string WindowFile() {
    return source.ownFolder + "advui.ini";
}
std::string SettingsFile() {
    return source.userFolder + "cvscan32.ini";
}
std::string ApplicationsFile() {
    return source.userFolder + "apsetup.ini";
}

}  // namespace twain
