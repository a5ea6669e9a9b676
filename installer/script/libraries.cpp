#include "installer/script/libraries.h"

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "platform/com/automation.h"
#include "platform/com/objects.h"
#include "platform/system/errors.h"
#include "platform/system/module.h"
#include "platform/system/processes.h"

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
    TLIBATTR* attributes = nullptr;
    const HRESULT described = library->GetLibAttr(&attributes);
    if (FAILED(described)) return described;
    const HRESULT removed = UnRegisterTypeLib(attributes->guid, attributes->wMajorVerNum,
                                              attributes->wMinorVerNum, attributes->lcid, SYS_WIN32);
    library->ReleaseTLibAttr(attributes);
    return removed;
}

static HRESULT RegisterExeServer(const std::string& path, bool registers) {
    const std::string line = QuoteArgument(path) + (registers ? " /regserver" : " /unregserver");
    PROCESS_INFORMATION process;
    if (!CreateProcess(nullptr, line.c_str(), nullptr, nullptr, TRUE, 0, nullptr, nullptr, nullptr,
                       &process)) {
        return LastFailure();
    }
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
    return S_OK;
}

static HRESULT RegisterServer(const std::string& path, bool registers) {
    Library library(path);
    const auto entry = library.Find<HRESULT()>(registers ? "DllRegisterServer" : "DllUnregisterServer");
    if (!entry) return LastFailure();
    const HRESULT result = entry();
    if (result == S_OK) library.Keep();
    return result;
}

HRESULT RegisterLibrary(const std::string& path, bool registers) {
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
