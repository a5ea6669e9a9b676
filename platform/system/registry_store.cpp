#include "platform/system/registry_store.h"

#include <stdexcept>

#include "platform/system/cached_file.h"
#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/paths.h"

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

struct Store {
    const std::string path = RootFolder() + "/registry.txt";
    CachedFile<RegistryKey> file{path};
};

Store& TheStore() {
    static Lasting<Store> store;
    return *store;
}

struct Damage : std::runtime_error {
    using std::runtime_error::runtime_error;
};

std::shared_ptr<const RegistryKey> ReadStore() {
    return TheStore().file.Read([](const std::optional<std::string>& text) {
        try {
            return ParseRegistry(text ? *text : START_CONTENT);
        } catch (const std::runtime_error& error) {
            throw Damage(error.what());
        }
    });
}

std::shared_ptr<const RegistryKey> ReadLocked() {
    try {
        return ReadStore();
    } catch (const Damage& damage) {
        SetAside(TheStore().path, damage.what());
    }
    try {
        return ReadStore();
    } catch (const Damage&) {
        return nullptr;  // it couldn't be moved
    }
}

}  // namespace

std::shared_ptr<const RegistryKey> ReadRegistry() {
    try {
        return ReadStore();
    } catch (const Damage&) {
        const FileLock lock(TheStore().path);
        return ReadLocked();
    }
}

LONG ChangeRegistry(const std::function<LONG(RegistryKey&)>& change) {
    const FileLock lock(TheStore().path);
    const auto old = ReadLocked();
    if (!old) return ERROR_BADDB;
    RegistryKey root = *old;
    if (const LONG error = change(root)) return error;
    return root == *old || lock.Write(FormatRegistry(root)) ? ERROR_SUCCESS
                                                            : static_cast<LONG>(GetLastError());
}
