// The two modules that do the work, and what the source exports of them: its window and other programs drive the scanner
// through it while it's open.
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

OptionalLibrary Load(const char* key, const char* usualName, std::initializer_list<const char*> functions) {
    const std::string path = source.ownFolder + ReadIniText("DS", key, usualName, PrivateFile().c_str());
    Trace(2, TraceAt::Between, "BindScannerModules", path);
    return {path.c_str(), functions};
}

// A file that another program holds is a print job.
bool HasJobs(const std::string& folder, const char* pattern) {
    WIN32_FIND_DATA found;
    const HANDLE search = FindFirstFile((folder + pattern).c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return false;
    bool isBusy = false;
    do {
        const HANDLE file =
            CreateFile((folder + found.cFileName).c_str(), GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0, 0);
        isBusy = file == INVALID_HANDLE_VALUE;
        if (!isBusy) CloseHandle(file);
    } while (!isBusy && FindNextFile(search, &found));
    FindClose(search);
    return isBusy;
}

}  // namespace

bool BindModules() {
    source.imageModule = Load("SCANMODE", "scan_n.dll", {});
    source.scannerModule = Load("TWDSM", "twdsm_n.dll", {"OpenDeviceDriver"});
    return static_cast<bool>(source.scannerModule);
}

void ReleaseModules() {
    source.imageModule = {};
    if (source.scannerModule) CallModule("CloseDeviceDriver");
    source.scannerModule = {};
}

// Parallel ports are shared with printers.
bool SpoolIsIdle() {
    const std::string interface = source.ability.interface;
    for (const char* own : {"SCSI", "IF01", "USB"})
        if (interface.starts_with(own)) return true;
    const std::string spool = SystemFolder() + "\\spool\\printers\\";
    return !HasJobs(spool, "*.SPL") && !HasJobs(spool, "*.SHD") && !HasJobs(TempFolder() + "\\", "*.JNL");
}

}  // namespace twain
