/*
 * Keeps a log of errors and two other files for technicians, all behind one switch, which Begin
 * reads from the registry and which starts as false, so that nothing is written before Begin has
 * run.
 */
#include "engines/dormouse/notes.h"

#include <atomic>
#include <cstdio>

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"

namespace notes {

namespace {

constexpr char settings[] = "Software\\TamselData\\TWAIN";
std::atomic<bool> areWanted = false;

std::string LogFile() {
    return Folder() + "debug.txt";
}

}  // namespace

void Begin() {
    constexpr long longest = 0x80000;
    areWanted = ReadRegistryNumber(HKEY_LOCAL_MACHINE, settings, "DEBUGLEVEL").value_or(0) != 0;
    if (!areWanted) return;
    const Stream log = OpenStream(LogFile(), "ab");
    // Opened for appending, a stream needn't stand at the end before its first write, so ftell
    // comes behind the seek. A log of more than 524288 bytes is emptied by opening it anew for
    // writing.
    if (log && std::fseek(log.get(), 0, SEEK_END) == 0 && std::ftell(log.get()) > longest)
        OpenStream(LogFile(), "wb");
}

std::string Folder() {
    std::string folder = ReadRegistryText(HKEY_LOCAL_MACHINE, settings, "SAVEPATH").value_or("");
    if (folder.empty()) folder = WindowsFolder();
    if (!folder.ends_with('\\')) folder += '\\';
    return folder;
}

void AddError(int number) {
    if (!areWanted) return;
    SYSTEMTIME now;
    GetLocalTime(&now);
    if (const Stream log = OpenStream(LogFile(), "ab"))
        std::fprintf(log.get(), "%04d-%02d-%02d %02d:%02d:%02d  error %d\r\n", now.wYear, now.wMonth,
                     now.wDay, now.wHour, now.wMinute, now.wSecond, number);
}

void KeepFactors(const SampleFile& factors) {
    if (areWanted) factors.Write(TempFolder() + "\\KF1555\\table.data");
}

void BeginScan() {
    if (areWanted) WriteWholeFile(TempFolder() + "\\KFM1\\firmImage.raw", "");
}

}  // namespace notes
