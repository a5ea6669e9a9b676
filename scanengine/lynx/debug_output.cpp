/*
 * Sends a note to the log file, the debugger or a message box, as DebugMode says. The mode is read
 * anew for each note, so a change counts from the next one on. Unless the mode is off, a note
 * first waits up to a second for its turn among the processes, through a named mutex.
 */
#include "scanengine/lynx/debug_output.h"

#include <filesystem>

#include "platform/system/debug.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "platform/window/dialog.h"

namespace {

constexpr char settingsFile[] = "DebugOutput.ini";

enum Mode : UINT { Off = 0, LogFile = 1, Debugger = 2, Box = 3 };

// Several processes may write into one log.
class LogTurn {
  public:
    LogTurn() : mutex_(CreateMutex(nullptr, FALSE, "DebugOutputMutex")), isMine_(Wait()) {}
    ~LogTurn() {
        if (isMine_) ReleaseMutex(mutex_);
        CloseHandle(mutex_);
    }
    LogTurn(const LogTurn&) = delete;
    LogTurn& operator=(const LogTurn&) = delete;

  private:
    bool Wait() const {
        // An abandoned mutex counts as won too: the process that held it has ended, and it must be
        // released like any other.
        const DWORD ended = WaitForSingleObject(mutex_, 1000);
        return ended == WAIT_OBJECT_0 || ended == WAIT_ABANDONED;
    }

    // It stands before isMine_, whose Wait() already needs the handle.
    const HANDLE mutex_;
    const bool isMine_;
};

// A log that has grown too large begins anew.
void WriteLog(const std::string& text) {
    const std::string path = TempFolder() + "\\DebugOutput.log";
    const UINT largest = GetPrivateProfileInt("Options", "MaxLogSize", 1'000'000, settingsFile);
    std::error_code missing;
    const auto size = std::filesystem::file_size(LinuxPath(path), missing);
    // With the usual limit a log of 1,000,001 bytes is emptied, while one of 1,000,000 grows on.
    const Stream log = OpenStream(path, !missing && size > largest ? "w" : "a");
    if (log) std::fprintf(log.get(), "%s\n", text.c_str());
}

}  // namespace

void WriteDebugOutput(const std::string& text) {
    const UINT mode = GetPrivateProfileInt("Options", "DebugMode", Off, settingsFile);
    if (mode == Off) return;
    const LogTurn turn;
    if (mode == LogFile) WriteLog(text);
    if (mode == Debugger) OutputDebugString(text.c_str());
    if (mode == Box) MessageBox(0, text.c_str(), "DebugOutput Window", MB_ICONEXCLAMATION);
}
