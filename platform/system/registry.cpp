#include "platform/system/registry.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <utility>

#include "platform/system/errors.h"
#include "platform/system/handles.h"
#include "platform/system/registry_store.h"

namespace {

std::atomic<bool> refuseWrites = false;

// An open key is a path: every call looks at the registry as it is then.
struct OpenKey : HandleObject {
    OpenKey(std::string keyPath, DWORD keyAccess) : path(std::move(keyPath)), access(keyAccess) {}
    const std::string path;
    const DWORD access;
};

constexpr std::pair<HKEY, const char*> ROOTS[] = {
    {HKEY_CLASSES_ROOT, "HKEY_LOCAL_MACHINE\\SOFTWARE\\Classes"},
    {HKEY_CURRENT_USER, "HKEY_CURRENT_USER"},
    {HKEY_LOCAL_MACHINE, "HKEY_LOCAL_MACHINE"},
    {HKEY_USERS, "HKEY_USERS"},
    {HKEY_CURRENT_CONFIG, "HKEY_LOCAL_MACHINE\\SYSTEM\\CurrentControlSet\\Hardware Profiles\\Current"}};

std::shared_ptr<const OpenKey> FindOpenKey(HKEY key) {
    const auto* const root = std::ranges::find(ROOTS, key, &std::pair<HKEY, const char*>::first);
    if (root != std::end(ROOTS)) return std::make_shared<OpenKey>(root->second, KEY_ALL_ACCESS);
    return FindHandle<OpenKey>(key);
}

std::string Join(const std::string& path, const char* subKey) {
    return subKey && *subKey ? path + "\\" + subKey : path;
}

// The file has a line for each key, so a name can't hold the end of one.
bool IsKeyPath(std::string_view path) {
    return std::ranges::none_of(path, [](unsigned char c) { return c < ' '; });
}

LONG Open(const std::string& path, DWORD access, HKEY* result) {
    *result = AddHandle(std::make_shared<OpenKey>(path, access));
    return *result ? ERROR_SUCCESS : ERROR_NO_SYSTEM_RESOURCES;
}

// Lets `look` see the open key as it is now.
LONG Look(HKEY key, const auto& look) {
    const auto open = FindOpenKey(key);
    if (!open) return ERROR_INVALID_HANDLE;
    const auto root = ReadRegistry();
    if (!root) return ERROR_BADDB;
    const RegistryKey* const found = root->FindKey(open->path);
    return found ? look(*found) : ERROR_KEY_DELETED;
}

thread_local RegistryKey* openChange = nullptr;  // that WriteRegistryAtOnce collects

LONG Change(const std::function<LONG(RegistryKey&)>& change) {
    if (refuseWrites) return ERROR_ACCESS_DENIED;
    return openChange ? change(*openChange) : ChangeRegistry(change);
}

LONG ChangeValues(HKEY key, const std::function<LONG(RegistryKey&)>& change) {
    constexpr DWORD GENERIC_OR_ALL = 0x52000000;  // GENERIC_WRITE, GENERIC_ALL, MAXIMUM_ALLOWED
    const auto open = FindOpenKey(key);
    if (!open) return ERROR_INVALID_HANDLE;
    if (!(open->access & (KEY_SET_VALUE | GENERIC_OR_ALL))) return ERROR_ACCESS_DENIED;
    const auto seen = ReadRegistry();
    if (seen && !seen->FindKey(open->path)) return ERROR_KEY_DELETED;
    // The user may see a key that only the registry for all users has.
    return Change([&](RegistryKey& root) { return change(root.MakeKey(open->path)); });
}

// Tells the value's size and copies it as far as the caller wants it.
LONG CopyValue(const RegistryValue& value, DWORD* type, BYTE* data, DWORD* size) {
    if (type) *type = value.type;
    if (!size) return data ? ERROR_INVALID_PARAMETER : ERROR_SUCCESS;
    const std::size_t needed = value.data.size() + IsRegistryText(value.type);
    const bool fits = *size >= needed;
    *size = static_cast<DWORD>(needed);
    if (!data) return ERROR_SUCCESS;
    if (!fits) return ERROR_MORE_DATA;
    std::memcpy(data, value.data.c_str(), needed);
    return ERROR_SUCCESS;
}

LONG CopyName(const std::string& name, char* buffer, DWORD* size) {
    if (name.size() >= *size) return ERROR_MORE_DATA;
    std::memcpy(buffer, name.c_str(), name.size() + 1);
    *size = static_cast<DWORD>(name.size());
    return ERROR_SUCCESS;
}

LONG DeleteKey(HKEY key, const char* subKey, bool withKeysInside) {
    const auto open = FindOpenKey(key);
    if (!open) return ERROR_INVALID_HANDLE;
    std::string path = Join(open->path, subKey);
    while (path.ends_with('\\')) path.pop_back();
    const std::size_t last = path.rfind('\\');
    if (last == path.npos) return ERROR_ACCESS_DENIED;  // a root
    return Change([&](RegistryKey& root) -> LONG {
        const RegistryKey* const found = root.FindKey(path);
        if (!found) return ERROR_FILE_NOT_FOUND;
        if (!found->keys.empty() && !withKeysInside) return ERROR_ACCESS_DENIED;
        auto& siblings = root.FindKey(path.substr(0, last))->keys;
        siblings.erase(siblings.begin() + (found - siblings.data()));
        return ERROR_SUCCESS;
    });
}

DWORD Longest(const auto& items, const auto& length) {
    std::size_t longest = 0;
    for (const auto& item : items) longest = std::max<std::size_t>(longest, length(item));
    return static_cast<DWORD>(longest);
}

std::optional<RegistryValue> ReadValue(HKEY root, const char* path, const char* name) {
    const auto open = FindOpenKey(root);
    const auto registry = ReadRegistry();
    const RegistryKey* const key = open && registry ? registry->FindKey(Join(open->path, path)) : nullptr;
    const RegistryValue* const value = key ? key->FindValue(name) : nullptr;
    return value ? std::optional(*value) : std::nullopt;
}

bool WriteValue(HKEY root, const char* path, const RegistryValue& value) {
    const auto open = FindOpenKey(root);
    if (!open) return false;
    // What is registered for all users already stays theirs: a copy would outlive it.
    const auto present = ReadValue(root, path, value.name.c_str());
    const bool isSo = present && present->type == value.type && present->data == value.data;
    if (isSo && !ForAllUsers::Counts()) return true;
    const std::string key = Join(open->path, path);
    return IsKeyPath(key) && Change([&](RegistryKey& registry) -> LONG {
                                 registry.MakeKey(key).SetValue(value);
                                 return ERROR_SUCCESS;
                             }) == ERROR_SUCCESS;
}

}  // namespace

std::string WholeKeyName(HKEY root, std::string_view path) {
    const auto open = FindOpenKey(root);
    return open ? Join(open->path, std::string(path).c_str()) : "";
}

LONG RegOpenKeyEx(HKEY key, const char* subKey, DWORD, DWORD access, HKEY* result) {
    if (!result) return ERROR_INVALID_PARAMETER;
    *result = 0;
    const auto open = FindOpenKey(key);
    if (!open) return ERROR_INVALID_HANDLE;
    const auto root = ReadRegistry();
    if (!root) return ERROR_BADDB;
    const std::string path = Join(open->path, subKey);
    return root->FindKey(path) ? Open(path, access, result) : ERROR_FILE_NOT_FOUND;
}

LONG RegCreateKeyEx(HKEY key, const char* subKey, DWORD, const char*, DWORD, DWORD access, void*,
                    HKEY* result, DWORD* disposition) {
    const LONG opened = RegOpenKeyEx(key, subKey, 0, access, result);
    if (disposition) *disposition = REG_OPENED_EXISTING_KEY;
    const bool isMissing = opened == ERROR_FILE_NOT_FOUND;
    if (!isMissing && (opened || !ForAllUsers::Counts())) return opened;  // others may lack what root has

    const std::string path = Join(FindOpenKey(key)->path, subKey);
    if (!IsKeyPath(path)) return ERROR_INVALID_NAME;
    bool created = false;
    const LONG error = Change([&](RegistryKey& root) -> LONG {
        created = !root.FindKey(path);
        root.MakeKey(path);
        return ERROR_SUCCESS;
    });
    if (error) return error;
    if (!isMissing) return ERROR_SUCCESS;
    if (disposition && created) *disposition = REG_CREATED_NEW_KEY;
    return Open(path, access, result);
}

LONG RegCreateKey(HKEY key, const char* subKey, HKEY* result) {
    return RegCreateKeyEx(key, subKey, 0, nullptr, REG_OPTION_NON_VOLATILE, KEY_ALL_ACCESS, nullptr, result,
                          nullptr);
}

LONG RegCloseKey(HKEY key) {
    if (key >= HKEY_CLASSES_ROOT) return ERROR_SUCCESS;
    return FindHandle<OpenKey>(key) && RemoveHandle(key) ? ERROR_SUCCESS : ERROR_INVALID_HANDLE;
}

LONG RegQueryValueEx(HKEY key, const char* name, DWORD*, DWORD* type, BYTE* data, DWORD* size) {
    return Look(key, [&](const RegistryKey& found) -> LONG {
        const RegistryValue* const value = found.FindValue(name ? name : "");
        return value ? CopyValue(*value, type, data, size) : ERROR_FILE_NOT_FOUND;
    });
}

LONG RegSetValueEx(HKEY key, const char* name, DWORD, DWORD type, const BYTE* data, DWORD size) {
    if (size > 0 && !data) return ERROR_INVALID_PARAMETER;
    std::string bytes(reinterpret_cast<const char*>(data), size);
    if (IsRegistryText(type) && bytes.ends_with('\0')) bytes.pop_back();
    return ChangeValues(key, [&](RegistryKey& found) -> LONG {
        found.SetValue({name ? name : "", type, bytes});
        return ERROR_SUCCESS;
    });
}

LONG RegDeleteValue(HKEY key, const char* name) {
    return ChangeValues(key, [&](RegistryKey& found) -> LONG {
        const RegistryValue* const value = found.FindValue(name ? name : "");
        if (!value) return ERROR_FILE_NOT_FOUND;
        found.values.erase(found.values.begin() + (value - found.values.data()));
        return ERROR_SUCCESS;
    });
}

LONG RegDeleteKey(HKEY key, const char* subKey) {
    return DeleteKey(key, subKey, false);
}

LONG RegDeleteTree(HKEY key, const char* subKey) {
    return DeleteKey(key, subKey, true);
}

LONG RegEnumKeyEx(HKEY key, DWORD index, char* name, DWORD* nameSize, DWORD*, char* className,
                  DWORD* classSize, void*) {
    return Look(key, [&](const RegistryKey& found) -> LONG {
        if (index >= found.keys.size()) return ERROR_NO_MORE_ITEMS;
        if (className && classSize && *classSize > 0) *className = '\0';
        if (classSize) *classSize = 0;
        return CopyName(found.keys[index].name, name, nameSize);
    });
}

LONG RegEnumValue(HKEY key, DWORD index, char* name, DWORD* nameSize, DWORD*, DWORD* type, BYTE* data,
                  DWORD* size) {
    return Look(key, [&](const RegistryKey& found) -> LONG {
        if (index >= found.values.size()) return ERROR_NO_MORE_ITEMS;
        const RegistryValue& value = found.values[index];
        const LONG error = CopyName(value.name, name, nameSize);
        return error ? error : CopyValue(value, type, data, size);
    });
}

LONG RegQueryInfoKey(HKEY key, char* className, DWORD* classSize, DWORD*, DWORD* subKeys,
                     DWORD* longestSubKey, DWORD* longestClass, DWORD* values, DWORD* longestValueName,
                     DWORD* longestValue, DWORD* securitySize, void*) {
    return Look(key, [&](const RegistryKey& found) -> LONG {
        const auto tell = [](DWORD* place, std::size_t number) {
            if (place) *place = static_cast<DWORD>(number);
        };
        const auto nameSize = [](const auto& item) { return item.name.size(); };
        if (className && classSize && *classSize > 0) *className = '\0';
        tell(classSize, 0);
        tell(subKeys, found.keys.size());
        tell(longestSubKey, Longest(found.keys, nameSize));
        tell(longestClass, 0);
        tell(values, found.values.size());
        tell(longestValueName, Longest(found.values, nameSize));
        tell(longestValue, Longest(found.values, [](auto& value) {
                 return value.data.size() + IsRegistryText(value.type);
             }));
        tell(securitySize, 0);
        return ERROR_SUCCESS;
    });
}

std::optional<std::string> ReadRegistryText(HKEY root, const char* path, const char* name) {
    const auto value = ReadValue(root, path, name);
    return value && IsRegistryText(value->type) ? std::optional(value->data.c_str()) : std::nullopt;
}

std::optional<DWORD> ReadRegistryNumber(HKEY root, const char* path, const char* name) {
    const auto value = ReadValue(root, path, name);
    if (!value || value->type != REG_DWORD || value->data.size() != sizeof(DWORD)) return std::nullopt;
    DWORD number = 0;
    std::memcpy(&number, value->data.data(), sizeof(number));
    return number;
}

bool WriteRegistryText(HKEY root, const char* path, const char* name, const std::string& text) {
    return WriteValue(root, path, {name, REG_SZ, text});
}

bool WriteRegistryNumber(HKEY root, const char* path, const char* name, DWORD number) {
    return WriteValue(root, path,
                      {name, REG_DWORD, {reinterpret_cast<const char*>(&number), sizeof(number)}});
}

LONG WriteRegistryAtOnce(const std::function<LONG()>& write) {
    return Change([&](RegistryKey& root) {
        struct Collecting {
            explicit Collecting(RegistryKey& root) : before(std::exchange(openChange, &root)) {}
            ~Collecting() { openChange = before; }
            RegistryKey* const before;
        } const collecting(root);
        return write();
    });
}

void RefuseRegistryWrites(bool refuse) {
    refuseWrites = refuse;
}
