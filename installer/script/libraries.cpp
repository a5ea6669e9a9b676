// Libraries that run statements, and those that register themselves.
#include "installer/script/files.h"
#include "installer/script/programs.h"
#include "installer/script/texts.h"
#include "platform/com/automation.h"
#include "platform/com/objects.h"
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
    if (!execute) return -1;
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
    } catch (const std::exception&) {  // the plug-in's own; what it had told so far counts
    }
    currentProgress = nullptr;
    return length;
}

// --- Registration ---

static bool RegisterTypeLibrary(const std::string& path, bool registers) {
    if (!FileExists(path)) return false;
    const std::u16string file = Widen(path);
    const std::u16string helpFolder = Widen(FolderOf(path));
    ComPtr<ITypeLib> library;
    if (LoadTypeLib(file.c_str(), library.Out()) < 0) return false;
    if (registers) return RegisterTypeLib(library.Get(), file.c_str(), helpFolder.c_str()) >= 0;
    TLIBATTR* attributes = nullptr;
    if (library->GetLibAttr(&attributes) < 0) return false;
    const HRESULT removed = UnRegisterTypeLib(attributes->guid, attributes->wMajorVerNum,
                                              attributes->wMinorVerNum, attributes->lcid, SYS_WIN32);
    library->ReleaseTLibAttr(attributes);
    return removed >= 0;
}

static bool RegisterExeServer(const std::string& path, bool registers) {
    const std::string line = QuoteArgument(path) + (registers ? " /regserver" : " /unregserver");
    PROCESS_INFORMATION process;
    if (!CreateProcess(nullptr, line.c_str(), nullptr, nullptr, TRUE, 0, nullptr, nullptr, nullptr,
                       &process)) {
        return false;
    }
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
    return true;
}

bool RegisterLibrary(const std::string& path, bool registers) {
    const OleSession session;
    const std::string extension = ToUpper(FileExtNoDot(path));
    if (extension == "TLB") return RegisterTypeLibrary(path, registers);
    if (extension == "EXE") return RegisterExeServer(path, registers);
    try {
        Library library(path);
        const auto entry = library.Find<HRESULT()>(registers ? "DllRegisterServer" : "DllUnregisterServer");
        if (!entry || entry() != 0) return false;
        library.Keep();
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

}  // namespace installer
