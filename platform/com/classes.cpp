// Classes: where they are found, and the modules that bring them.
#include "platform/com/classes.h"

#include <map>
#include <mutex>

#include "platform/com/apartment.h"
#include "platform/com/error_info.h"
#include "platform/com/objects.h"
#include "platform/com/system_classes.h"
#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/text.h"

namespace {

struct ServerModules {
    std::recursive_mutex lock;  // a module's own code may need another class while it is asked for one
    // The key is the path as the registry gives it, even if LoadServer took the file from another
    // folder. Spellings that differ only in case share an entry.
    std::map<std::string, HMODULE, LessNoCase> byPath;
};
Lasting<ServerModules> modules;

std::string ServerKey(REFCLSID classId) {
    return "CLSID\\" + GuidText(classId) + "\\InprocServer32";
}

// Of several installations the one that this program has its platform from goes first: builds don't mix. A user's own entry
// outlives the installation that it came from; another one may be elsewhere.
HMODULE LoadServer(const std::string& path) {
    // The address of a variable in this module tells which module this code runs in, and so which
    // folder is its own.
    const std::string name = FileNameOf(path), own = FolderOf(ModulePath(ModuleFromAddress(&modules)));
    HMODULE module = 0;
    // With "C:\Old\a.dll" registered, this tries a.dll in the own folder, then the registered
    // path, then the bare name, which leaves the search to LoadLibrary. The first success ends the
    // attempts.
    for (const std::string& file : {own + name, path, name})
        if (!module) module = LoadLibrary(file.c_str());
    return module;
}

}  // namespace

HRESULT LoadServerClass(REFCLSID classId, REFIID id, void** result) {
    const auto path = ReadRegistryText(HKEY_CLASSES_ROOT, ServerKey(classId).c_str(), "");
    if (!path || path->empty()) return REGDB_E_CLASSNOTREG;
    // Held until the module has answered, so that CoFreeUnusedLibraries in another thread can't
    // unload it between the lookup and the call.
    const std::lock_guard guard(modules->lock);
    auto known = modules->byPath.find(*path);
    if (known == modules->byPath.end()) {
        const HMODULE module = LoadServer(*path);
        // A failed load isn't remembered; the next request tries again.
        if (!module) return HRESULT_FROM_WIN32(GetLastError());
        known = modules->byPath.emplace(*path, module).first;
    }
    const auto getClass = FindExport<HRESULT(REFCLSID, REFIID, void**)>(known->second, "DllGetClassObject");
    return getClass ? getClass(classId, id, result) : HRESULT_FROM_WIN32(ERROR_PROC_NOT_FOUND);
}

void CoFreeUnusedLibraries() {
    const std::lock_guard guard(modules->lock);
    std::erase_if(modules->byPath, [](const auto& entry) {
        const auto canUnload = FindExport<HRESULT()>(entry.second, "DllCanUnloadNow");
        // The order matters: a module is freed only after it has agreed, and its entry goes only
        // after it was freed. One without DllCanUnloadNow stays loaded. An erased one is loaded
        // again at the next request for its class.
        return canUnload && canUnload() == S_OK && FreeLibrary(entry.second);
    });
}

static HRESULT FindClass(REFCLSID classId, DWORD context, REFIID id, void** factory) {
    const auto current = Apartment::Current();
    if (!current) return CO_E_NOTINITIALIZED;
    // System classes come before the registry, so an entry there can't replace one that answers
    // here, and the context isn't looked at for them.
    if (SUCCEEDED(GetServerClass(SystemClasses(), moduleObjects, classId, id, factory))) return S_OK;

    const auto server = ReadRegistryText(HKEY_CLASSES_ROOT, ServerKey(classId).c_str(), "");
    if (!server || !(context & CLSCTX_INPROC_SERVER)) return REGDB_E_CLASSNOTREG;
    const auto model = ReadRegistryText(HKEY_CLASSES_ROOT, ServerKey(classId).c_str(), "ThreadingModel");
    const auto home = Apartment::ForModel(model ? model->c_str() : nullptr);
    // A class whose model fits the caller's apartment is used directly, with no detour through
    // another thread.
    if (home == current) return LoadServerClass(classId, id, factory);

    // This answer remains when the home apartment has ended and Call never runs the action.
    HRESULT result = RPC_E_DISCONNECTED;
    SharedObject shared;
    // The class is loaded in its home and put into a SharedObject there, as a plain IUnknown. The
    // interface that the caller wants is asked for afterwards, in the caller's own thread.
    // Capturing by reference works because Call waits for the action.
    home->Call([&] {
        ComPtr<IUnknown> found;
        result = LoadServerClass(classId, IUnknown::iid, reinterpret_cast<void**>(found.Out()));
        shared = SharedObject(found.Get());
    });
    return FAILED(result) ? result : shared.Get()->QueryInterface(id, factory);
}

// A program without a home to keep its settings in, for example, gets an answer, too.
HRESULT CoGetClassObject(REFCLSID classId, DWORD context, void*, REFIID id, void** factory) {
    *factory = nullptr;
    HRESULT result = S_OK;
    const HRESULT caught =
        AnswerErrors(GUID_NULL, [&] { result = FindClass(classId, context, id, factory); });
    // `caught` goes first: if FindClass was left by an exception, `result` still says S_OK.
    return FAILED(caught) ? caught : result;
}

HRESULT CoCreateInstance(REFCLSID classId, IUnknown* outer, DWORD context, REFIID id, void** object) {
    *object = nullptr;
    ComPtr<IClassFactory> factory;
    const HRESULT result = CoGetClassObject(classId, context, nullptr, IClassFactory::iid,
                                            reinterpret_cast<void**>(factory.Out()));
    return FAILED(result) ? result : factory->CreateInstance(outer, id, object);
}

static std::optional<CLSID> FindClassId(const std::string& name) {
    if (name.empty()) return std::nullopt;
    auto text = ReadRegistryText(HKEY_CLASSES_ROOT, (name + "\\CLSID").c_str(), "");
    if (!text) {
        // A name without a class of its own may point to its current version: "App.Engine" with
        // CurVer "App.Engine.2" leads to "App.Engine.2\CLSID". Only one such step is followed.
        const auto current = ReadRegistryText(HKEY_CLASSES_ROOT, (name + "\\CurVer").c_str(), "");
        if (current) text = ReadRegistryText(HKEY_CLASSES_ROOT, (*current + "\\CLSID").c_str(), "");
    }
    return text ? GuidFromText(*text) : std::nullopt;
}

HRESULT CLSIDFromProgID(const WCHAR* progId, CLSID* classId) {
    std::optional<CLSID> found;
    const HRESULT caught =
        AnswerErrors(GUID_NULL, [&] { found = FindClassId(progId ? Narrow(progId) : ""); });
    *classId = found.value_or(GUID_NULL);
    return FAILED(caught) ? caught : found ? S_OK : CO_E_CLASSSTRING;
}

// Objects in this process run from the start.
HRESULT OleRun(IUnknown* object) {
    return object ? S_OK : E_INVALIDARG;
}
