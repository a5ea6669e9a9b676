/*
 * Calls into libraries and programs named at run time: plug-ins that answer a statement with text,
 * and servers or type libraries that enter or leave the registry. A plug-in is loaded, asked and
 * unloaded within one call, and its progress comes back through a pointer kept per thread.
 * Registration picks its way by the file's extension, with OLE started around it, and gives an
 * HRESULT. For a server that can't be asked to unregister, the keys are searched for and deleted
 * here.
 */
#include "installer/script/libraries.h"

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "platform/com/automation.h"
#include "platform/com/objects.h"
#include "platform/system/errors.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/registry.h"

namespace installer {

namespace {

class Library {
  public:
    explicit Library(const std::string& path) : module_(LoadLibrary(path.c_str())) {}
    ~Library() {
        if (module_) FreeLibrary(module_);
    }
    Library(const Library&) = delete;
    Library& operator=(const Library&) = delete;

    template <typename Function>
    Function* Find(const char* name) const {
        return module_ ? FindExport<Function>(module_, name) : nullptr;
    }
    void Keep() { module_ = 0; }

  private:
    HMODULE module_;
};

class OleSession {
  public:
    OleSession() { OleInitialize(nullptr); }
    ~OleSession() { OleUninitialize(); }
};

using ProgressCallback = int(int percent, const char* text);
using RunTimeExecute = int(const char* statement, const char* parameters, const char* extra,
                           ProgressCallback*, std::intptr_t context, char* buffer);

// The callback names no caller, but comes on the thread that called the plug-in.
thread_local const PlugInProgress* currentProgress = nullptr;

// Gives 1 when nobody listens, else the listener's answer as 1 or 0. A null text becomes an empty
// one.
int TellProgress(int percent, const char* text) {
    return !currentProgress || !*currentProgress || (*currentProgress)(text ? text : "", percent);
}

}  // namespace

int CallPluginDll(const std::string& statement, const std::string& library, const std::string& parameters,
                  const std::string& extra, std::string& result, const PlugInProgress& progress) {
    constexpr int longestResult = 1 << 26;
    const Library plugIn(library);
    const auto execute = plugIn.Find<RunTimeExecute>("RunTimeExecute");
    if (!execute) return plugInMissing;
    // Holds the address of the caller's function object, so it is cleared before this call
    // returns; an exception ends in the catch below and doesn't skip that.
    currentProgress = &progress;
    int length = -1;
    try {
        const auto call = [&](char* buffer) {
            return execute(statement.c_str(), parameters.c_str(), extra.c_str(), TellProgress, 0, buffer);
        };
        length = call(nullptr);
        if (length < 0 || length > longestResult) {
            length = -1;
        } else {
            // One more than the length, for the terminating zero; the limit of 67,108,864 keeps
            // the sum within an int. The result ends at the first zero, so it can be shorter than
            // the length returned.
            std::string buffer(length + 1, '\0');
            call(buffer.data());
            result = buffer.c_str();
        }
    } catch (...) {  // the plug-in's own; what it had told so far counts
    }
    currentProgress = nullptr;
    return length;
}

// --- Registration ---

static HRESULT LastFailure() {
    // An error of 0 would turn into S_OK and pass for success, so it becomes E_FAIL. Others are
    // wrapped: 5 gives 0x80070005.
    const DWORD error = GetLastError();
    return error == ERROR_SUCCESS ? E_FAIL : HRESULT_FROM_WIN32(error);
}

static HRESULT RegisterTypeLibrary(const std::string& path, bool registers) {
    const std::u16string file = Widen(path);
    const std::u16string helpFolder = Widen(FolderOf(path));
    ComPtr<ITypeLib> library;
    const HRESULT loaded = LoadTypeLib(file.c_str(), library.Out());
    if (FAILED(loaded)) return loaded;
    if (registers) return RegisterTypeLib(library.Get(), file.c_str(), helpFolder.c_str());
    // Removal goes by the identity inside the file, not by its path. The attributes are released
    // only after their last use.
    TLIBATTR* attributes = nullptr;
    const HRESULT described = library->GetLibAttr(&attributes);
    if (FAILED(described)) return described;
    const HRESULT removed = UnRegisterTypeLib(attributes->guid, attributes->wMajorVerNum,
                                              attributes->wMinorVerNum, attributes->lcid, SYS_WIN32);
    library->ReleaseTLibAttr(attributes);
    return removed;
}

// One without a folder comes from where the system looks for programs.
static bool MayRun(const std::string& path) {
    return FolderOf(path).empty() || IsSafeForPrograms(path);
}

static HRESULT RegisterExeServer(const std::string& path, bool registers) {
    if (!MayRun(path)) return HRESULT_FROM_WIN32(ERROR_ACCESS_DENIED);
    const std::string line = QuoteArgument(path) + (registers ? " /regserver" : " /unregserver");
    PROCESS_INFORMATION process;
    if (!CreateProcess(nullptr, line.c_str(), nullptr, nullptr, TRUE, 0, nullptr, nullptr, nullptr,
                       &process)) {
        return LastFailure();
    }
    // Only the handles are closed; the program runs on. S_OK says that it has started, not how its
    // registration ended.
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
    return S_OK;
}

static Texts KeysBelow(const char* path) {
    Texts names;
    HKEY key = 0;
    if (RegOpenKeyEx(HKEY_CLASSES_ROOT, path, 0, KEY_READ, &key) != ERROR_SUCCESS) return names;
    char name[256];
    DWORD size = sizeof name;
    // The number of names so far is the index of the next key. Each call overwrites the size with
    // the length it found, so it is set anew.
    while (RegEnumKeyEx(key, static_cast<DWORD>(names.size()), name, &size, nullptr, nullptr, nullptr,
                        nullptr) == ERROR_SUCCESS) {
        names.emplace_back(name);
        size = sizeof name;
    }
    RegCloseKey(key);
    return names;
}

// Takes back what a library has registered that can't be asked to do so itself. False: there was nothing.
static bool ForgetServer(const std::string& path) {
    bool isFound = false;
    for (const std::string& id : KeysBelow("CLSID")) {
        const std::string key = "CLSID\\" + id + "\\";
        const auto value = [&](const std::string& name) {
            return ReadRegistryText(HKEY_CLASSES_ROOT, (key + name).c_str(), "").value_or("");
        };
        if (!EqualNoCase(LinuxPath(value("InprocServer32")), LinuxPath(path))) continue;
        isFound = true;
        // All values are read before anything is deleted, since they lie below the class key that
        // goes, too. Empty ones are passed over: an empty path would mean the root itself.
        Texts keys{value("ProgID"), value("VersionIndependentProgID"), "Interface\\" + id, key};
        if (const std::string library = value("TypeLib"); !library.empty())
            keys.push_back("TypeLib\\" + library);
        for (const std::string& each : keys)
            if (!each.empty()) RegDeleteTree(HKEY_CLASSES_ROOT, each.c_str());
    }
    return isFound;
}

static HRESULT RegisterServer(const std::string& path, bool registers) {
    const bool isSafe = MayRun(path);
    // Loading already runs the library's own start code, so the check comes before it and a
    // refused path isn't handed over.
    Library library(isSafe ? path : "");
    const auto entry = library.Find<HRESULT()>(registers ? "DllRegisterServer" : "DllUnregisterServer");
    if (!entry) {
        const HRESULT failure = isSafe ? LastFailure() : HRESULT_FROM_WIN32(ERROR_ACCESS_DENIED);
        return !registers && ForgetServer(path) ? S_OK : failure;
    }
    const HRESULT result = entry();
    // After S_OK the library stays loaded, as the destructor then has nothing to free; after any
    // other result it is unloaded.
    if (result == S_OK) library.Keep();
    return result;
}

HRESULT RegisterLibrary(const std::string& path, bool registers) {
    if (path.empty()) return HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND);
    // Declared before the try, so it outlasts whatever library is loaded inside it.
    const OleSession session;
    const std::string extension = ToUpper(FileExtNoDot(path));
    try {
        if (extension == "TLB") return RegisterTypeLibrary(path, registers);
        if (extension == "EXE") return RegisterExeServer(path, registers);
        return RegisterServer(path, registers);
    } catch (...) {  // the library's own
        return E_UNEXPECTED;
    }
}

}  // namespace installer
