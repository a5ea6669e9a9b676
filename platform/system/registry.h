// The registry: keys with typed values, kept for all of a user's processes under the root folder.
//
// A write is there as a whole or not at all, whatever ends the process, and processes that write at the same
// time lose nothing. Key and value names are found without regard to letter case and keep their order. Calls
// answer 0 or an error number.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "platform/types.h"

inline constexpr HKEY HKEY_CLASSES_ROOT = 0x80000000;
inline constexpr HKEY HKEY_CURRENT_USER = 0x80000001;
inline constexpr HKEY HKEY_LOCAL_MACHINE = 0x80000002;
inline constexpr HKEY HKEY_USERS = 0x80000003;
inline constexpr HKEY HKEY_CURRENT_CONFIG = 0x80000005;

inline constexpr DWORD REG_NONE = 0;
inline constexpr DWORD REG_SZ = 1;
inline constexpr DWORD REG_EXPAND_SZ = 2;
inline constexpr DWORD REG_BINARY = 3;
inline constexpr DWORD REG_DWORD = 4;
inline constexpr DWORD REG_MULTI_SZ = 7;

inline constexpr DWORD KEY_SET_VALUE = 0x0002;
inline constexpr DWORD KEY_READ = 0x20019;
inline constexpr DWORD KEY_WRITE = 0x20006;
inline constexpr DWORD KEY_ALL_ACCESS = 0xF003F;
inline constexpr DWORD KEY_WOW64_64KEY = 0x0100;  // both views show the same keys here

inline constexpr DWORD REG_CREATED_NEW_KEY = 1;
inline constexpr DWORD REG_OPENED_EXISTING_KEY = 2;
inline constexpr DWORD REG_OPTION_NON_VOLATILE = 0;

LONG RegOpenKeyEx(HKEY key, const char* subKey, DWORD options, DWORD access, HKEY* result);

// Makes all missing levels.
LONG RegCreateKeyEx(HKEY key, const char* subKey, DWORD reserved, const char* className, DWORD options,
                    DWORD access, void* security, HKEY* result, DWORD* disposition);
LONG RegCreateKey(HKEY key, const char* subKey, HKEY* result);
LONG RegCloseKey(HKEY key);

// `size` comes back as the value's size, a text's closing zero included. ERROR_MORE_DATA when the buffer is
// too small.
LONG RegQueryValueEx(HKEY key, const char* name, DWORD* reserved, DWORD* type, BYTE* data, DWORD* size);
LONG RegSetValueEx(HKEY key, const char* name, DWORD reserved, DWORD type, const BYTE* data, DWORD size);
LONG RegDeleteValue(HKEY key, const char* name);

// Refuses a key with sub-keys. An empty name means the opened key itself.
LONG RegDeleteKey(HKEY key, const char* subKey);
LONG RegDeleteTree(HKEY key, const char* subKey);

// ERROR_NO_MORE_ITEMS past the last one. Sizes count characters without the closing zero when they come back.
LONG RegEnumKeyEx(HKEY key, DWORD index, char* name, DWORD* nameSize, DWORD* reserved, char* className,
                  DWORD* classSize, void* lastWrite);
LONG RegEnumValue(HKEY key, DWORD index, char* name, DWORD* nameSize, DWORD* reserved, DWORD* type,
                  BYTE* data, DWORD* size);
LONG RegQueryInfoKey(HKEY key, char* className, DWORD* classSize, DWORD* reserved, DWORD* subKeys,
                     DWORD* longestSubKey, DWORD* longestClass, DWORD* values, DWORD* longestValueName,
                     DWORD* longestValue, DWORD* securitySize, void* lastWrite);

// --- In one call; `path` lies below `root` ---

std::optional<std::string> ReadRegistryText(HKEY root, const char* path,
                                            const char* name);  // REG_SZ, REG_EXPAND_SZ
std::optional<DWORD> ReadRegistryNumber(HKEY root, const char* path, const char* name);  // REG_DWORD
bool WriteRegistryText(HKEY root, const char* path, const char* name, const std::string& text);
bool WriteRegistryNumber(HKEY root, const char* path, const char* name, DWORD number);

// What `write` writes in this way is there as a whole or not at all. It answers 0, or an error: then nothing is kept.
LONG WriteRegistryAtOnce(const std::function<LONG()>& write);

// Lets every following write of this process fail with ERROR_ACCESS_DENIED, as for a user without rights.
void RefuseRegistryWrites(bool refuse);
