/*
 * Loads and frees libraries through the dynamic linker, with counted handles, search folders,
 * entry functions and export tables laid over it. Load turns a name into a canonical path, opens
 * it and gets the handle from ModuleFromAddress, which describes a module at its first mention and
 * enters it in one table for the whole process. Export and path lookups then work from that record
 * without asking the linker. FreeLibrary drops the record when the last counted load is given
 * back. Loading and freeing share one recursive lock; the table has its own, held just for short
 * lookups and changes.
 */
#include <dlfcn.h>
#include <link.h>
#include <sys/auxv.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <utility>

#include "platform/system/debug.h"
#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/loaded_module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/security.h"
#include "platform/system/text.h"

namespace fs = std::filesystem;

namespace {

using ModulePointer = std::shared_ptr<LoadedModule>;
using Describe = void (*)(ModuleDescription&);

struct TableEntry {
    HMODULE handle;
    ModulePointer module;
};

// The table's lock is never held while the dynamic linker works: the linker calls code of modules that asks
// for it.
class ModuleTable {
  public:
    HMODULE FindBase(const void* base) {
        return Find([&](const LoadedModule& module) { return module.base == base; });
    }
    // Compares letter by letter, so callers pass a canonical path, the form that PathOf stores
    // whenever it can be had.
    HMODULE FindPath(const std::string& path) {
        return Find([&](const LoadedModule& module) { return module.path == path; });
    }
    HMODULE FindName(const std::string& name) {
        return Find([&](const LoadedModule& module) {
            return EqualNoCase(fs::path(module.path).filename().string(), name);
        });
    }
    // Two threads may describe the same module at once, since ModuleFromAddress does that without
    // the lock. The second one gets the handle of the first here, and its own record is dropped,
    // so a base address has one handle.
    HMODULE Add(ModulePointer module) {
        const std::lock_guard guard(lock_);
        const auto known =
            std::ranges::find(entries_, module->base, [](auto& entry) { return entry.module->base; });
        if (known != entries_.end()) return known->handle;
        entries_.push_back({AddHandle(module), module});
        return entries_.back().handle;
    }
    void Remove(HMODULE handle) {
        const std::lock_guard guard(lock_);
        std::erase_if(entries_, [&](auto& entry) { return entry.handle == handle; });
        RemoveHandle(handle);
    }

  private:
    HMODULE Find(const auto& fits) {
        const std::lock_guard guard(lock_);
        const auto found = std::ranges::find_if(entries_, [&](auto& entry) { return fits(*entry.module); });
        return found == entries_.end() ? 0 : found->handle;
    }

    std::mutex lock_;
    std::vector<TableEntry> entries_;
};

ModuleTable& Table() {
    static Lasting<ModuleTable> table;
    return *table;
}

// One thread at a time loads or frees; it may do so again from within.
std::recursive_mutex& LoadingLock() {
    static Lasting<std::recursive_mutex> lock;
    return *lock;
}

// Null for a null address and for one that lies in no loaded module.
const void* BaseOf(const void* address) {
    Dl_info info{};
    return address && dladdr(address, &info) ? info.dli_fbase : nullptr;
}

// The kernel hands over the address of the program's own headers, which lie inside its image; so
// dladdr yields the program's base whichever module asks.
const void* ProgramBase() {
    static const void* const base = BaseOf(reinterpret_cast<const void*>(getauxval(AT_PHDR)));
    return base;
}

// Asks the module for its description, or leaves it as it was when the module has none.
// RTLD_NOLOAD gives a handle to what is in memory already and brings nothing in.
void ReadDescription(LoadedModule& module) {
    void* scope =
        module.base == ProgramBase() ? RTLD_DEFAULT : dlopen(module.path.c_str(), RTLD_NOW | RTLD_NOLOAD);
    // RTLD_DEFAULT is itself a null pointer in glibc, so null means failure only for modules other
    // than the program.
    if (scope == nullptr && module.base != ProgramBase()) return;
    void* const describe = dlsym(scope, "DescribeModule");
    // Gives back the reference that dlopen added even with RTLD_NOLOAD; kept, it would hold the
    // library in memory after the last FreeLibrary.
    if (scope != RTLD_DEFAULT) dlclose(scope);
    if (BaseOf(describe) != module.base) return;  // that of another module, which this one is linked with
    reinterpret_cast<Describe>(describe)(module.description);
    module.resources = ListResources(module.description.resources);
}

// The linker's own name for the program needn't be a usable path, so that one is read from /proc.
// When no canonical form can be had, the path stays as it was found.
std::string PathOf(const void* base, const char* name) {
    std::error_code error;
    const fs::path path = base == ProgramBase() ? fs::read_symlink("/proc/self/exe", error) : fs::path(name);
    const fs::path whole = fs::canonical(path, error);
    return error ? path.string() : whole.string();
}

bool HasFolder(std::string_view name) {
    return name.find_first_of("\\/:") != name.npos;
}

// Only a dot behind the last folder counts: "C:\a.b\other" becomes "C:\a.b\other.dll". A dot at
// the end asks for a name without extension, so "other." becomes "other".
std::string WithExtension(const char* fileName) {
    std::string name = fileName;
    const std::size_t start = name.find_last_of("\\/:") + 1;  // 0 without one
    const std::size_t dot = name.find('.', start);
    if (dot == name.npos) return name + ".dll";
    if (name.back() == '.') name.pop_back();
    return name;
}

// The first folder that has the file wins. The canonical result gives a file one spelling, however
// it was reached, and that is what the table compares.
std::string FindFile(const std::vector<std::string>& folders, const std::string& name) {
    std::error_code error;
    for (const std::string& folder : folders) {
        const std::string path = LinuxPath(SystemPath(folder) + "\\" + name);
        if (fs::is_regular_file(path, error)) return fs::canonical(path, error).string();
    }
    return "";
}

HMODULE Refuse(DWORD error) {
    SetLastError(error);
    return 0;
}

// A module without an entry function agrees to everything.
bool CallEntry(HMODULE handle, const LoadedModule& module, DWORD reason) {
    return !module.description.entry || module.description.entry(handle, reason, nullptr);
}

// True while this thread takes a library out of memory.
thread_local bool unloads = false;

// The old value is put back instead of false because unloads nest: when a destructor of one
// library frees another, the inner call must leave the flag set for the rest of the outer one.
void Unload(void* library) {
    const bool outer = std::exchange(unloads, true);
    dlclose(library);
    unloads = outer;
}

struct StaticObject {
    void (*destroy)(void*);
    void* object;
};

struct StaticObjects {
    std::mutex lock;
    std::map<const void*, std::vector<StaticObject>> byModule;
};

StaticObjects& AllStaticObjects() {
    static Lasting<StaticObjects> objects;
    return *objects;
}

// An application that has other versions of these in itself shows them to the linker before ours. Modules then look into what
// they were built with first. Otherwise they don't: an allocator or a tool in front of the C library is meant for them, too. Nor
// where it has operators new and delete of its own: memory goes from the modules to the platform and back.
int LinkMode() {
    struct Origin {
        const char* function;
        const char* library;
        // Looks at the first definition that the linker finds and compares the name of its file.
        // With a libjpeg built into the application and visible to the linker, that is the
        // application's own file, so the answer is true. A function that isn't found at all counts
        // as false.
        bool IsOther() const {
            Dl_info found{};
            const void* const address = dlsym(RTLD_DEFAULT, function);
            return address && dladdr(address, &found) && fs::path(found.dli_fname).filename() != library;
        }
    };
    constexpr Origin ours[] = {{"jpeg_std_error", "libjpeg.so.62"}, {"TIFFOpen", "libtiff.so.6"}};
    constexpr Origin operators{"_ZdlPv", "libstdc++.so.6"};
    const bool isMixed = std::ranges::any_of(ours, &Origin::IsOther) && !operators.IsOther();
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    constexpr int ownFirst = 0;  // they refuse the other
#else
    constexpr int ownFirst = RTLD_DEEPBIND;
#endif
    return isMixed ? ownFirst : 0;
}

HMODULE Load(const char* fileName, const void* caller) {
    if (!fileName || !*fileName) return Refuse(ERROR_INVALID_PARAMETER);
    const std::lock_guard guard(LoadingLock());
    const std::string name = WithExtension(fileName);
    // A bare name is met by a loaded module before the disk is searched. A name with a folder has
    // to go by its path, since modules in different folders may share a file name.
    HMODULE handle = HasFolder(name) ? 0 : Table().FindName(name);
    std::string path;
    if (!handle) {
        path = FindModuleFile(name, caller);
        if (path.empty()) return Refuse(ERROR_MOD_NOT_FOUND);
        handle = Table().FindPath(path);
    }
    if (handle) {
        // Also counts modules that are in the table without having been opened here, such as the
        // program itself.
        ++FindModule(handle)->loads;
        return handle;
    }

    void* const library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL | LinkMode());
    if (!library) {
        OutputDebugString((std::string(dlerror()) + "\n").c_str());
        return Refuse(ERROR_BAD_EXE_FORMAT);
    }
    link_map* map = nullptr;
    dlinfo(library, RTLD_DI_LINKMAP, &map);
    // The dynamic section lies inside the library, so its address leads to the right module.
    // Static objects that asked for their module during dlopen have entered it already; then this
    // finds the same handle.
    handle = ModuleFromAddress(map->l_ld);
    const ModulePointer module = FindModule(handle);
    module->library = library;
    // Set before the entry function runs, so that a LoadLibrary of the module from within its own
    // entry counts on from 1.
    module->loads = 1;
    if (CallEntry(handle, *module, DLL_PROCESS_ATTACH)) return handle;
    Table().Remove(handle);
    Unload(library);
    return Refuse(ERROR_DLL_INIT_FAILED);
}

// "_Name@8" and "Name@8" -> "Name"
std::string_view PlainName(std::string_view name) {
    // Just digits may follow the sign: "Name@x" stays whole. Without a sign an underscore belongs
    // to the name, so "_Name" isn't taken for "Name".
    const std::size_t sign = name.rfind('@');
    if (sign == name.npos || name.find_first_not_of("0123456789", sign + 1) != name.npos) return name;
    name = name.substr(0, sign);
    return name.starts_with('_') ? name.substr(1) : name;
}

}  // namespace

// The linker sends modules here when they announce a static object that wants to be destroyed. That happens when they
// are unloaded, but not when the program ends: its other threads may still be scanning with them. The C library's own
// list would do for the first, but the program's end goes through it, too, and frees what an unloading thread still reads.
extern "C" int __wrap___cxa_atexit(void (*destroy)(void*), void* object, void* module) {
    StaticObjects& all = AllStaticObjects();
    const std::lock_guard guard(all.lock);
    all.byModule[module].push_back({destroy, object});
    return 0;
}

// Works through the module's objects from the last made to the first, but only while this thread
// is in Unload. At the program's end the flag is false and they stay.
void DestroyStaticObjects(const void* module) {
    if (!unloads) return;
    StaticObjects& all = AllStaticObjects();
    std::unique_lock guard(all.lock);
    // The lock is open while a destructor runs, as that may register or destroy objects itself,
    // and is taken again before the list is looked at. The reference stays good meanwhile because
    // a map doesn't move its entries when others come or go.
    for (auto& objects = all.byModule[module]; !objects.empty(); guard.lock()) {
        const StaticObject last = objects.back();
        objects.pop_back();
        guard.unlock();
        last.destroy(last.object);
    }
    all.byModule.erase(module);
}

ExportTable::ExportTable(std::initializer_list<ExportTable> tables) {
    for (const ExportTable& table : tables) rows.insert(rows.end(), table.rows.begin(), table.rows.end());
}

// Handle 0 stands for the running program. Callers that must not touch the program, such as
// FreeLibrary, have to sort out 0 beforehand.
std::shared_ptr<LoadedModule> FindModule(HMODULE module) {
    auto found = FindHandle<LoadedModule>(module ? module : GetModuleHandle(nullptr));
    if (!found) SetLastError(ERROR_INVALID_HANDLE);
    return found;
}

// The caller's folder goes before the others. An address that belongs to no module gives handle 0,
// and so the program's folder.
std::string FindModuleFile(const std::string& name, const void* caller) {
    std::vector<std::string> folders = ModuleFolders();
    if (const auto module = FindModule(ModuleFromAddress(caller)))
        folders.insert(folders.begin(), fs::path(module->path).parent_path().string());
    if (HasFolder(name)) {
        const fs::path path = LinuxPath(name);
        std::error_code error;
        if (fs::is_regular_file(path, error)) return fs::canonical(path, error).string();
        // A file asked for in the system folder but not found there may lie in one of the module
        // folders, so those are searched for its bare name. Other folders are taken at their word.
        if (!fs::equivalent(path.parent_path(), LinuxPath(SystemFolder()), error)) return "";
        return FindFile(folders, path.filename().string());
    }
    return FindFile(folders, name);
}

// The order is the order of the search: the program's folder, SCANNING_MODULES, the system folder,
// then the one from the registry.
std::vector<std::string> ModuleFolders() {
    std::vector<std::string> folders{fs::path(FindModule(0)->path).parent_path().string()};
    const char* const named = std::getenv("SCANNING_MODULES");
    std::string_view rest = named ? named : "";
    while (!rest.empty()) {
        // Empty items are skipped: "a::b" gives "a", then a step over the lone colon, then "b".
        // Both minimums keep the last item, which has no colon behind it, within the text.
        const std::size_t end = std::min(rest.find(':'), rest.size());
        if (end > 0) folders.emplace_back(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    folders.push_back(LinuxPath(SystemFolder()));
    // The setup has put its modules there, for programs that lie elsewhere.
    const auto installed = ReadRegistryText(
        HKEY_LOCAL_MACHINE, "SYSTEM\\CurrentControlSet\\Control\\Session Manager\\KnownDLLs", "DllDirectory");
    const std::string folder = installed ? LinuxPath(*installed) : "";
    // What is loaded runs with the program's rights, so for root this folder counts only if
    // NobodyElseCanWrite agrees.
    const bool isTrusted = geteuid() != 0 || NobodyElseCanWrite(folder);
    if (!folder.empty() && isTrusted) folders.push_back(folder);
    return folders;
}

HMODULE LoadLibrary(const char* fileName) {
    // The return address lies in the calling module and is how its folder is found. It must be
    // taken here; inside Load it could point to this function.
    return Load(fileName, __builtin_return_address(0));
}

BOOL FreeLibrary(HMODULE handle) {
    const std::lock_guard guard(LoadingLock());
    const ModulePointer module = handle ? FindModule(handle) : nullptr;
    // 0 is refused first, since FindModule would take it for the program. A count of 0 means that
    // there is no load to give back.
    if (!module || module->loads == 0) return Fail(ERROR_INVALID_HANDLE);
    // Without a library there is nothing that Load has opened, so the count falls but the module
    // stays in memory and in the table.
    if (--module->loads > 0 || !module->library) return TRUE;
    CallEntry(handle, *module, DLL_PROCESS_DETACH);
    // The module's own last words may still ask for it, so it stays known until it is gone.
    Unload(module->library);
    Table().Remove(handle);
    return TRUE;
}

// Neither loads nor counts, so the handle is good only as long as somebody else keeps the module
// loaded.
HMODULE GetModuleHandle(const char* fileName) {
    if (!fileName) return ModuleFromAddress(reinterpret_cast<const void*>(getauxval(AT_PHDR)));
    const std::string name = WithExtension(fileName);
    std::error_code error;
    const HMODULE handle = HasFolder(name) ? Table().FindPath(fs::canonical(LinuxPath(name), error).string())
                                           : Table().FindName(name);
    return handle ? handle : Refuse(ERROR_MOD_NOT_FOUND);
}

// Enters modules that the linker brought in by itself, too. Their loads aren't counted here; Load
// sets the count for what it opens.
HMODULE ModuleFromAddress(const void* address) {
    Dl_info info{};
    if (!address || !dladdr(address, &info)) return Refuse(ERROR_MOD_NOT_FOUND);
    if (const HMODULE known = Table().FindBase(info.dli_fbase)) return known;
    const auto module = std::make_shared<LoadedModule>();
    module->base = info.dli_fbase;
    module->path = PathOf(info.dli_fbase, info.dli_fname);
    ReadDescription(*module);
    return Table().Add(module);
}

FARPROC GetProcAddress(HMODULE handle, const char* name) {
    const ModulePointer module = FindModule(handle);
    if (!module) return nullptr;
    const auto& exports = module->description.exports;
    auto found = exports.end();
    if (IS_INTRESOURCE(name)) {
        const int ordinal = static_cast<int>(reinterpret_cast<std::uintptr_t>(name));
        // Rows without a number hold 0, so a search for 0 would hit the first of them. A null name
        // arrives here as 0 as well.
        if (ordinal > 0) found = std::ranges::find(exports, ordinal, &ModuleExport::ordinal);
    } else {
        found = std::ranges::find(exports, std::string_view(name), &ModuleExport::name);
        // The exact name goes first, so a row that spells out "_Name@8" is preferred to a plain
        // "Name" when the decorated form is asked for.
        if (found == exports.end())
            found =
                std::ranges::find(exports, PlainName(name), [](auto& row) { return PlainName(row.name); });
    }
    if (found != exports.end()) return found->function;
    SetLastError(ERROR_PROC_NOT_FOUND);
    return nullptr;
}

std::string ModulePath(HMODULE handle) {
    const ModulePointer module = FindModule(handle);
    return module ? SystemPath(module->path) : "";
}

DWORD GetModuleFileName(HMODULE handle, char* buffer, DWORD size) {
    const std::string path = ModulePath(handle);
    if (path.empty() || size == 0) return 0;
    // The terminating null needs room, too: a path of 20 characters in a buffer of 10 is cut to 9,
    // returns 9 and sets the error. A size of 0 leaves the buffer untouched.
    if (path.size() >= size) SetLastError(ERROR_INSUFFICIENT_BUFFER);
    const std::size_t length = path.copy(buffer, size - 1);
    buffer[length] = '\0';
    return static_cast<DWORD>(length);
}
