/*
 * Answers questions about the machine from Linux calls, all but the system version, which is a
 * fixed record that tests can replace. That record is the only state kept here, and it is read and
 * written under its lock. The names of user and computer share CopyName, which also handles
 * buffers that are too small.
 */
#include "platform/system/machine.h"

#include <pwd.h>
#include <sys/sysinfo.h>
#include <unistd.h>

#include <climits>
#include <cstdlib>
#include <cstring>
#include <mutex>

#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/paths.h"

namespace {

struct Answers {
    std::mutex lock;
    OSVERSIONINFO version = {.dwMajorVersion = 5,
                             .dwMinorVersion = 1,
                             .dwBuildNumber = 2600,
                             .dwPlatformId = VER_PLATFORM_WIN32_NT,
                             .szCSDVersion = "Service Pack 3",
                             .wServicePackMajor = 3,
                             .wProductType = VER_NT_WORKSTATION};
};

// Built at the first call, which C++ makes once even with several threads. Lasting never runs the
// destructor, so the lock still works for threads that ask while the process ends.
Answers& TheAnswers() {
    static Lasting<Answers> answers;
    return *answers;
}

// `extra`: 1 when the length told counts the closing zero.
BOOL CopyName(std::string_view name, char* buffer, DWORD* size, DWORD extra) {
    // Has to be read before `*size` gets the length. For "anna", success tells 5 for a user and 4
    // for a computer; failure tells 5 for both, the room needed.
    const DWORD room = *size;
    *size = static_cast<DWORD>(name.size()) + extra;
    if (CopyResult(name, buffer, room) == name.size()) return TRUE;
    *size = static_cast<DWORD>(name.size()) + 1;
    return Fail(ERROR_INSUFFICIENT_BUFFER);
}

}  // namespace

BOOL GetVersionEx(OSVERSIONINFO* version) {
    // Held for the whole copy, so that no caller sees a half-replaced version.
    const std::lock_guard guard(TheAnswers().lock);
    *version = TheAnswers().version;
    return TRUE;
}

void SetVersionForTests(const OSVERSIONINFO& version) {
    const std::lock_guard guard(TheAnswers().lock);
    TheAnswers().version = version;
}

void GetNativeSystemInfo(SYSTEM_INFO* info) {
#if defined(__aarch64__)
    info->wProcessorArchitecture = PROCESSOR_ARCHITECTURE_ARM64;
#else
    info->wProcessorArchitecture = PROCESSOR_ARCHITECTURE_AMD64;
#endif
    info->dwPageSize = static_cast<DWORD>(sysconf(_SC_PAGESIZE));
    info->dwNumberOfProcessors = static_cast<DWORD>(sysconf(_SC_NPROCESSORS_ONLN));
}

void GlobalMemoryStatus(MEMORYSTATUS* status) {
    struct sysinfo info = {};
    sysinfo(&info);
    status->dwTotalPhys = info.totalram * info.mem_unit;
    status->dwAvailPhys = (info.freeram + info.bufferram) * info.mem_unit;
    // With 2 of 8 GB available, 100 - 25 gives a load of 75.
    status->dwMemoryLoad = static_cast<DWORD>(100 - status->dwAvailPhys * 100 / status->dwTotalPhys);
}

BOOL GetUserName(char* buffer, DWORD* size) {
    passwd entry = {};
    passwd* found = nullptr;
    char texts[1024];
    getpwuid_r(geteuid(), &entry, texts, sizeof(texts), &found);
    // An account without an entry is named by its number, such as "1000".
    return CopyName(found ? found->pw_name : std::to_string(geteuid()), buffer, size, 1);
}

std::string ComputerName() {
    char name[256] = "";
    DWORD size = sizeof(name);
    GetComputerName(name, &size);
    return name;
}

BOOL GetComputerName(char* buffer, DWORD* size) {
    char name[HOST_NAME_MAX + 1] = "";
    gethostname(name, sizeof(name));
    return CopyName(name, buffer, size, 0);
}

int MulDiv(int number, int numerator, int denominator) {
    if (denominator == 0) return -1;
    // Two ints multiplied always fit into 64 bits, so only the result needs a range test.
    LONGLONG product = static_cast<LONGLONG>(number) * numerator;
    LONGLONG divisor = denominator;
    if (divisor < 0) {
        product = -product;
        divisor = -divisor;
    }
    // Half the divisor is added away from zero, which needs a positive divisor: 7 / 2 becomes (7 +
    // 1) / 2 = 4, and -7 / 2 becomes (-7 - 1) / 2 = -4.
    const LONGLONG result = (product + (product < 0 ? -divisor : divisor) / 2) / divisor;
    return result > INT_MAX || result < INT_MIN ? -1 : static_cast<int>(result);
}

BOOL ExitWindowsEx(UINT, DWORD) {
    if (HasOwnRoot()) return Fail(ERROR_NOT_SUPPORTED);
    // TRUE only when the command ends with 0.
    return std::system("systemctl reboot </dev/null >/dev/null 2>&1") == 0 || Fail(ERROR_ACCESS_DENIED);
}
