// Programs: starting them, their exit codes, the list of those that run, and the command line.
#pragma once

#include <string>
#include <vector>

#include "platform/system/handles.h"
#include "platform/types.h"

inline constexpr DWORD CREATE_NEW_CONSOLE = 0x0010;
// This machine's programs get all files that are open here; with this one only the three standard ones.
inline constexpr DWORD CREATE_WITHOUT_FILES = 0x4000'0000;
inline constexpr DWORD STARTF_USESHOWWINDOW = 0x0001;

struct STARTUPINFO {
    DWORD cb = sizeof(STARTUPINFO);
    char* lpDesktop = nullptr;
    char* lpTitle = nullptr;
    DWORD dwFlags = 0;
    WORD wShowWindow = 0;
    int terminal = 0;  // this machine's: a file that the program reads from, and where it writes its errors
};

struct PROCESS_INFORMATION {
    HANDLE hProcess = 0;
    HANDLE hThread = 0;
    DWORD dwProcessId = 0;
    DWORD dwThreadId = 0;
};

// The program's file here, whose name may lack the ".exe". Without a folder it is looked for in ProgramFolders, and what
// isn't where it is said to be, too, where modules are. Empty when there is none.
std::string FindProgram(const std::string& name);

// `program` or the first word of the command line names the program, as FindProgram finds it. The command line is split
// by the usual rules for quotes and backslashes and never seen by a shell. `environment` holds "NAME=value" texts, closed
// by an empty one; null hands on the caller's.
BOOL CreateProcess(const char* program, const char* commandLine, const SECURITY_ATTRIBUTES* processSecurity,
                   const SECURITY_ATTRIBUTES* threadSecurity, BOOL inheritHandles, DWORD flags,
                   const void* environment, const char* folder, const STARTUPINFO* startup,
                   PROCESS_INFORMATION* information);

// STILL_ACTIVE while it runs. The full 32 bits of programs that end by ExitProcess, else the 8 of this
// machine.
BOOL GetExitCodeProcess(HANDLE process, DWORD* exitCode);
BOOL TerminateProcess(HANDLE process, DWORD exitCode);

// Hands the full code to the program that started this one. A code other than 0 never ends as 0.
[[noreturn]] void ExitProcess(DWORD exitCode);

HANDLE GetCurrentProcess();  // a pseudo handle that means this process
DWORD GetCurrentProcessId();

inline constexpr DWORD TH32CS_SNAPPROCESS = 2;
struct PROCESSENTRY32 {
    DWORD dwSize = sizeof(PROCESSENTRY32);
    DWORD th32ProcessID = 0;
    DWORD th32ParentProcessID = 0;
    char szExeFile[MAX_PATH] = {};  // the file name without its folder
};
HANDLE CreateToolhelp32Snapshot(DWORD flags, DWORD processId);
BOOL Process32First(HANDLE snapshot, PROCESSENTRY32* entry);
BOOL Process32Next(HANDLE snapshot, PROCESSENTRY32* entry);  // ERROR_NO_MORE_FILES after the last

std::vector<std::string> SplitCommandLine(const std::string& commandLine);
// With quotes where they are needed.
std::string JoinCommandLine(const std::vector<std::string>& arguments);
