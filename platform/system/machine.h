// What callers ask about the machine, its system and its user.
#pragma once

#include <string>

#include "platform/types.h"

inline constexpr DWORD VER_PLATFORM_WIN32_WINDOWS = 1;
inline constexpr DWORD VER_PLATFORM_WIN32_NT = 2;
inline constexpr BYTE VER_NT_WORKSTATION = 1;

struct OSVERSIONINFO {
    DWORD dwOSVersionInfoSize = sizeof(OSVERSIONINFO);
    DWORD dwMajorVersion = 0;
    DWORD dwMinorVersion = 0;
    DWORD dwBuildNumber = 0;
    DWORD dwPlatformId = 0;
    char szCSDVersion[128] = {};
    WORD wServicePackMajor = 0;
    WORD wServicePackMinor = 0;
    WORD wSuiteMask = 0;
    BYTE wProductType = 0;
    BYTE wReserved = 0;
};

// The version that the system was written for, 5.1 with service pack 3: callers choose their ways by it.
BOOL GetVersionEx(OSVERSIONINFO* version);
void SetVersionForTests(const OSVERSIONINFO& version);

inline constexpr WORD PROCESSOR_ARCHITECTURE_INTEL = 0;
inline constexpr WORD PROCESSOR_ARCHITECTURE_ARM64 = 12;
inline constexpr WORD PROCESSOR_ARCHITECTURE_AMD64 = 9;
struct SYSTEM_INFO {
    WORD wProcessorArchitecture = 0;
    DWORD dwPageSize = 0;
    DWORD dwNumberOfProcessors = 0;
};
void GetNativeSystemInfo(SYSTEM_INFO* info);

struct MEMORYSTATUS {
    DWORD dwLength = sizeof(MEMORYSTATUS);
    DWORD dwMemoryLoad = 0;  // percent
    std::size_t dwTotalPhys = 0;
    std::size_t dwAvailPhys = 0;
};
void GlobalMemoryStatus(MEMORYSTATUS* status);

// `size` is that of the buffer, and the length afterwards: with the closing zero for the user, without for
// the computer.
BOOL GetUserName(char* buffer, DWORD* size);
BOOL GetComputerName(char* buffer, DWORD* size);
std::string ComputerName();

// `product * numerator / denominator`, rounded; -1 when it doesn't fit or the denominator is 0.
int MulDiv(int number, int numerator, int denominator);

inline constexpr UINT EWX_REBOOT = 2;
// Restarts this machine, unless SCANNING_ROOT names another one. False when it refuses: others may be at work.
BOOL ExitWindowsEx(UINT flags, DWORD reason);
