#include "platform/system/registry_store.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <mutex>

#include "platform/system/cached_file.h"
#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/paths.h"
#include "platform/system/security.h"

namespace {

// What code finds on a machine where nothing was ever installed.
constexpr std::string_view START_CONTENT = R"(Registry 1
[HKEY_LOCAL_MACHINE\SOFTWARE\Microsoft\Windows\CurrentVersion]
"ProgramFilesDir"="C:\\Program Files"
"CommonFilesDir"="C:\\Program Files\\Common Files"
[HKEY_LOCAL_MACHINE\SOFTWARE\Microsoft\Windows\CurrentVersion\Uninstall]
[HKEY_LOCAL_MACHINE\SOFTWARE\Microsoft\Windows NT\CurrentVersion]
"RegisteredOwner"=""
"RegisteredOrganization"=""
[HKEY_LOCAL_MACHINE\SOFTWARE\Classes]
[HKEY_CURRENT_USER\Software]
[HKEY_USERS\.DEFAULT]
; end
)";
constexpr std::string_view EMPTY = "; end";

struct Store {
    std::string path;
    std::string_view startContent;
    CachedFile<RegistryKey> file{path};
};

Store& OwnStore() {
    static Lasting<Store> store(RootFolder() + "/registry.txt", START_CONTENT);
    return *store;
}

Store& SharedStore() {
    static Lasting<Store> store((HasOwnRoot() ? RootFolder() : "/etc") + "/scanning/registry.txt", EMPTY);
    return *store;
}

struct Damage {
    std::string fault;
    RegistryKey rest;  // what can be read
};

std::shared_ptr<const RegistryKey> Read(Store& store) {
    return store.file.Read([&](const std::optional<std::string>& text) {
        std::string fault;
        RegistryKey root = ParseRegistry(text ? *text : store.startContent, &fault);
        if (!fault.empty()) throw Damage{fault, std::move(root)};
        return root;
    });
}

std::shared_ptr<const RegistryKey> ReadLocked(Store& store, const FileLock& lock) {
    try {
        return Read(store);
    } catch (Damage& damage) {
        damage.rest.FillUp(ParseRegistry(store.startContent));
        if (SetAside(store.path, damage.fault)) lock.Write(FormatRegistry(damage.rest));
    }
    try {
        return Read(store);
    } catch (const Damage&) {
        return nullptr;  // it couldn't be moved
    }
}

std::shared_ptr<const RegistryKey> ReadOwn() {
    try {
        return Read(OwnStore());
    } catch (const Damage&) {
        const FileLock lock(OwnStore().path);
        return ReadLocked(OwnStore(), lock);
    }
}

// Null when there is none that can be trusted.
std::shared_ptr<const RegistryKey> ReadShared() {
    try {
        return NobodyElseCanWrite(SharedStore().path) ? Read(SharedStore()) : nullptr;
    } catch (const Damage&) {
        return nullptr;
    }
}

// Both in one, as long as they stay the same.
struct Merged {
    std::mutex lock;
    std::shared_ptr<const RegistryKey> own, shared, both;
};
Lasting<Merged> merged;

LONG Change(Store& store, const std::function<LONG(RegistryKey&)>& change) {
    const FileLock lock(store.path);
    const auto old = ReadLocked(store, lock);
    if (!old) return ERROR_BADDB;
    RegistryKey root = *old;
    if (const LONG error = change(root)) return error;
    if (root == *old || lock.Write(FormatRegistry(root))) return ERROR_SUCCESS;
    const DWORD error = GetLastError();
    return static_cast<LONG>(error == ERROR_FILE_NOT_FOUND ? ERROR_ACCESS_DENIED
                                                           : error);  // no folder for it
}

bool HasValues(const RegistryKey& key) {
    return !key.values.empty() || std::ranges::any_of(key.keys, HasValues);
}

// Everybody may read it; once it says nothing it goes away.
LONG ChangeShared(const std::function<LONG(RegistryKey&)>& change) {
    bool isNeeded = true;
    const LONG error = Change(SharedStore(), [&](RegistryKey& root) {
        const LONG result = change(root);
        std::erase_if(root.keys, [](const RegistryKey& key) { return key.name != "HKEY_LOCAL_MACHINE"; });
        isNeeded = HasValues(root);
        return result;
    });
    const std::filesystem::path file = SharedStore().path;
    std::error_code ignored;
    if (!isNeeded) std::filesystem::remove(file, ignored);
    if (!std::filesystem::remove(file.parent_path(), ignored)) {  // refused while something is in it
        std::filesystem::permissions(file.parent_path(), std::filesystem::perms{0755}, ignored);
        std::filesystem::permissions(file, std::filesystem::perms{0644}, ignored);
    }
    return error;
}

std::atomic<int> countsForAll = 0;

}  // namespace

std::shared_ptr<const RegistryKey> ReadRegistry() {
    const auto own = ReadOwn();
    const auto shared = ReadShared();
    if (!own || !shared) return own;
    const std::lock_guard guard(merged->lock);
    if (merged->own != own || merged->shared != shared) {
        auto both = std::make_shared<RegistryKey>(*own);
        both->FillUp(*shared);
        merged->own = own;
        merged->shared = shared;
        merged->both = std::move(both);
    }
    return merged->both;
}

LONG ChangeRegistry(const std::function<LONG(RegistryKey&)>& change) {
    const LONG own = Change(OwnStore(), change);
    if (!ForAllUsers::Counts()) return own;
    const LONG shared = ChangeShared(change);
    const auto isMissing = [](LONG error) { return error == static_cast<LONG>(ERROR_FILE_NOT_FOUND); };
    return isMissing(shared) || (own && !isMissing(own)) ? own : shared;  // one of both may have it
}

std::shared_ptr<const RegistryKey> ReadRegistry(Registry which) {
    return which == Registry::OfUser ? ReadOwn() : ReadShared();
}

LONG ChangeRegistry(Registry which, const std::function<LONG(RegistryKey&)>& change) {
    return which == Registry::OfUser ? Change(OwnStore(), change) : ChangeShared(change);
}

std::string OwnRegistryFile() {
    return OwnStore().path;
}
std::string SharedRegistryFile() {
    return SharedStore().path;
}

ForAllUsers::ForAllUsers(bool wanted) : wanted_(wanted && geteuid() == 0) {
    if (wanted_) ++countsForAll;
}

ForAllUsers::~ForAllUsers() {
    if (wanted_) --countsForAll;
}

bool ForAllUsers::Counts() {
    return countsForAll > 0;
}
