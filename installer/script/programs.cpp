#include "installer/script/programs.h"

#include <algorithm>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "platform/system/errors.h"
#include "platform/system/processes.h"
#include "platform/system/security.h"
#include "platform/system/shell.h"
#include "platform/system/sync.h"
#include "platform/system/threads.h"
#include "platform/window/screen.h"
#include "platform/window/window.h"

namespace installer {

static int ExitCode(HANDLE process, bool wait) {
    if (wait) WaitForSingleObject(process, INFINITE);
    DWORD code = STILL_ACTIVE;
    GetExitCodeProcess(process, &code);
    CloseHandle(process);
    return static_cast<int>(code);
}

int ShellExecuteWait(const std::string& file, const std::string& parameters, bool shown, bool wait) {
    SHELLEXECUTEINFO info;
    info.fMask = SEE_MASK_NOCLOSEPROCESS | SEE_MASK_FLAG_NO_UI;
    info.lpVerb = "open";
    info.lpFile = file.c_str();
    info.lpParameters = parameters.c_str();
    info.nShow = shown ? SW_SHOW : SW_HIDE;
    if (!ShellExecuteEx(&info)) {
        info.lpVerb = nullptr;
        if (!ShellExecuteEx(&info)) return -1;
    }
    return info.hProcess ? ExitCode(info.hProcess, wait) : 0;  // documents have no process
}

// "NAME=value" texts, each closed by a zero, and the block by another.
static std::string EnvironmentBlock(const Texts& entries) {
    std::string block;
    for (const std::string& entry : entries) block.append(entry.c_str()).append(1, '\0');
    return block.append(1, '\0');
}

static int LogOnFailure(DWORD error) {
    switch (error) {
        case ERROR_ACCESS_DENIED: return -4;
        case ERROR_PRIVILEGE_NOT_HELD: return -2;
        case ERROR_LOGON_FAILURE: return -3;
        default: return -5;
    }
}
static int StartFailure(DWORD error) {
    switch (error) {
        case ERROR_FILE_NOT_FOUND: return -9;
        case ERROR_PRIVILEGE_NOT_HELD: return -8;
        default: return -10;
    }
}

// Itself and what it has started: many programs are opened by a script.
static std::vector<DWORD> WithChildren(DWORD process) {
    std::vector<DWORD> family{process};
    const HANDLE snapshot = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
    PROCESSENTRY32 entry;
    for (BOOL more = Process32First(snapshot, &entry); more; more = Process32Next(snapshot, &entry))
        if (std::ranges::find(family, entry.th32ParentProcessID) != family.end())
            family.push_back(entry.th32ProcessID);
    CloseHandle(snapshot);
    return family;
}

// A program of this machine opens its window as it likes, so it is changed as soon as it's there.
static void SizeWindow(const PROCESS_INFORMATION& process, int showMode) {
    constexpr int maximised = 2, minimised = 3, minimisedBehind = 4, tries = 50;
    constexpr DWORD step = 100;
    if (showMode < maximised || showMode > minimisedBehind || !HasScreen()) return;
    const bool isLarge = showMode < minimised;
    for (int i = 0; i < tries && !SizeForeignWindows(WithChildren(process.dwProcessId), isLarge); ++i)
        if (WaitForSingleObject(process.hProcess, step) != WAIT_TIMEOUT) return;
}

int RunAsUser(const UserProgram& program) {
    constexpr WORD showModes[] = {SW_SHOW, SW_HIDE, SW_SHOWMAXIMIZED, SW_SHOWMINIMIZED, SW_SHOWMINNOACTIVE};
    constexpr DWORD interactive = 2;
    const std::string line = QuoteArgument(program.program) + " " + program.parameters;
    const std::string variables = EnvironmentBlock(program.environment);
    const void* environment = program.environment.empty() ? nullptr : variables.data();
    const char* folder = program.folder.empty() ? nullptr : program.folder.c_str();

    STARTUPINFO startup;
    startup.dwFlags = STARTF_USESHOWWINDOW;
    const bool isKnown = program.showMode >= 0 && program.showMode < static_cast<int>(std::size(showModes));
    startup.wShowWindow = showModes[isKnown ? program.showMode : 0];
    PROCESS_INFORMATION process;
    if (program.user.empty()) {
        if (!CreateProcess(nullptr, line.c_str(), nullptr, nullptr, FALSE, CREATE_NEW_CONSOLE, environment,
                           folder, &startup, &process)) {
            return -11;
        }
    } else {
        HANDLE token = 0;
        if (!LogonUser(program.user.c_str(), program.domain.c_str(), program.password.c_str(), interactive, 0,
                       &token)) {
            return LogOnFailure(GetLastError());
        }
        const BOOL started = CreateProcessAsUser(token, nullptr, line.c_str(), nullptr, nullptr, FALSE,
                                                 CREATE_NEW_CONSOLE, environment, folder, &startup, &process);
        const DWORD error = GetLastError();
        CloseHandle(token);
        if (!started) return StartFailure(error);
    }
    CloseHandle(process.hThread);
    SizeWindow(process, program.showMode);
    return ExitCode(process.hProcess, program.wait);
}

bool IsProcessRunning(const std::string& name) {
    const HANDLE snapshot = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
    PROCESSENTRY32 entry;
    bool found = false;
    for (BOOL more = Process32First(snapshot, &entry); more && !found;
         more = Process32Next(snapshot, &entry)) {
        const std::string file = FileNameOf(entry.szExeFile);
        found = EqualNoCase(file, name) || EqualNoCase(file + ".exe", name);
    }
    CloseHandle(snapshot);
    return found;
}

int GetServiceState(const std::string& computer, const std::string& service) {
    const HANDLE manager =
        OpenSCManager(computer.empty() ? nullptr : computer.c_str(), nullptr, SC_MANAGER_CONNECT);
    if (!manager) return -1;
    int state = -1;
    if (const HANDLE opened = OpenService(manager, service.c_str(), SERVICE_QUERY_STATUS)) {
        SERVICE_STATUS status;
        if (QueryServiceStatus(opened, &status)) state = static_cast<int>(status.dwCurrentState);
        CloseServiceHandle(opened);
    }
    CloseServiceHandle(manager);
    return state;
}

bool IsServiceRunning(const std::string& service) {
    constexpr int starting = 2, running = 4;
    const int state = GetServiceState("", service);
    return state == starting || state == running;
}

}  // namespace installer
