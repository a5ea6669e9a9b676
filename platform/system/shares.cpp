/*
 * Keeps the machine's network shares as text values under one registry key, the share's name as
 * value name and its folder as text, so adding and deleting a share only changes the registry.
 */
#include "platform/system/errors.h"
#include "platform/system/net.h"
#include "platform/system/registry.h"

namespace {

constexpr char SHARES[] = R"(SYSTEM\CurrentControlSet\Services\LanmanServer\Shares)";

}  // namespace

DWORD NetShareAdd(const char*, DWORD level, const void* share, DWORD* wrongParameter) {
    if (wrongParameter) *wrongParameter = 0;
    if (level != 2 || !share) return ERROR_NOT_SUPPORTED;
    const auto& info = *static_cast<const SHARE_INFO_2*>(share);
    if (!info.shi2_netname || !*info.shi2_netname || !info.shi2_path) return ERROR_INVALID_PARAMETER;
    // The check comes before the write, so a name already in use keeps its folder.
    if (ReadRegistryText(HKEY_LOCAL_MACHINE, SHARES, info.shi2_netname)) return NERR_DuplicateShare;
    return WriteRegistryText(HKEY_LOCAL_MACHINE, SHARES, info.shi2_netname, info.shi2_path)
               ? NERR_Success
               : ERROR_ACCESS_DENIED;
}

DWORD NetShareDel(const char*, const char* name, DWORD) {
    HKEY shares = 0;
    // A key that can't be opened counts as a share that isn't there, whatever the reason.
    if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, SHARES, 0, KEY_SET_VALUE, &shares)) return NERR_NetNameNotFound;
    const LONG error = RegDeleteValue(shares, name);
    RegCloseKey(shares);
    return error == static_cast<LONG>(ERROR_FILE_NOT_FOUND) ? NERR_NetNameNotFound
                                                            : static_cast<DWORD>(error);
}
