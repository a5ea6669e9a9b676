// Users, rights and background services.
#pragma once

#include "platform/system/processes.h"
#include "platform/types.h"

inline constexpr DWORD GROUP_ADMINISTRATORS = 544;
inline constexpr DWORD GROUP_USERS = 545;
inline constexpr DWORD GROUP_GUESTS = 546;
inline constexpr DWORD GROUP_POWER_USERS = 547;

// The only administrator is root: others may become it, but their programs can do no more for that. Everybody is a user.
bool IsUserInGroup(DWORD group);
// What this user may trust: a file or folder that is there and his alone or root's, with all folders and links on the way
// to it. `friendly` is one more account that he trusts.
bool NobodyElseCanWrite(const std::string& linuxPath, unsigned friendly = 0);

// Root may run programs as any user, and needs no password for it. Others need that of the user whose program it is to be,
// else they get ERROR_LOGON_FAILURE. Without a folder a program begins at the user's home.
BOOL LogonUser(const char* user, const char* domain, const char* password, DWORD type, DWORD provider,
               HANDLE* token);
BOOL CreateProcessAsUser(HANDLE token, const char* program, const char* commandLine,
                         const SECURITY_ATTRIBUTES* processSecurity,
                         const SECURITY_ATTRIBUTES* threadSecurity, BOOL inheritHandles, DWORD flags,
                         const void* environment, const char* folder, const STARTUPINFO* startup,
                         PROCESS_INFORMATION* information);

inline constexpr DWORD SC_MANAGER_CONNECT = 1;
inline constexpr DWORD SERVICE_QUERY_STATUS = 4;
struct SERVICE_STATUS {
    DWORD dwCurrentState = 0;  // 1 stopped ... 4 running ... 7 paused
};

// Services are those of systemd, the computer's and the user's. Only their state is told. On other computers the
// manager isn't reached.
HANDLE OpenSCManager(const char* computer, const char* database, DWORD access);
HANDLE OpenService(HANDLE manager, const char* name, DWORD access);
BOOL QueryServiceStatus(HANDLE service, SERVICE_STATUS* status);
BOOL CloseServiceHandle(HANDLE handle);
