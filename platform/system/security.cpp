#include "platform/system/security.h"

#include <grp.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "platform/system/errors.h"

namespace {

class ServiceManager final : public KernelObject {};

bool IsMemberOf(const char* name) {
    const group* found = getgrnam(name);
    if (!found) return false;
    std::vector<gid_t> groups(static_cast<std::size_t>(std::max(getgroups(0, nullptr), 0)));
    getgroups(static_cast<int>(groups.size()), groups.data());
    return std::ranges::find(groups, found->gr_gid) != groups.end();
}

}  // namespace

bool IsUserInGroup(DWORD group) {
    if (group == GROUP_ADMINISTRATORS) return geteuid() == 0 || IsMemberOf("sudo") || IsMemberOf("wheel");
    return group == GROUP_USERS;
}

BOOL LogonUser(const char*, const char*, const char*, DWORD, DWORD, HANDLE*) {
    return Fail(ERROR_PRIVILEGE_NOT_HELD);
}

BOOL CreateProcessAsUser(HANDLE, const char*, const char*, const SECURITY_ATTRIBUTES*,
                         const SECURITY_ATTRIBUTES*, BOOL, DWORD, const void*, const char*,
                         const STARTUPINFO*, PROCESS_INFORMATION*) {
    return Fail(ERROR_PRIVILEGE_NOT_HELD);
}

HANDLE OpenSCManager(const char* computer, const char*, DWORD) {
    if (computer && *computer) return Fail(ERROR_NOT_SUPPORTED);
    return AddHandle(std::make_shared<ServiceManager>());
}

HANDLE OpenService(HANDLE manager, const char*, DWORD) {
    return Fail(FindHandle<ServiceManager>(manager) ? ERROR_SERVICE_DOES_NOT_EXIST : ERROR_INVALID_HANDLE);
}

BOOL QueryServiceStatus(HANDLE, SERVICE_STATUS*) {
    return Fail(ERROR_INVALID_HANDLE);
}

BOOL StartService(HANDLE, DWORD, const char**) {
    return Fail(ERROR_INVALID_HANDLE);
}

BOOL CloseServiceHandle(HANDLE handle) {
    return FindHandle<ServiceManager>(handle) ? CloseHandle(handle) : Fail(ERROR_INVALID_HANDLE);
}
