// Scheduled jobs, each a settings file in the folder of tasks and units of systemd (timed_jobs.h).
#include <algorithm>
#include <array>
#include <bit>
#include <filesystem>
#include <sstream>

#include "platform/com/system_classes.h"
#include "platform/com/task_scheduler.h"
#include "platform/com/timed_jobs.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/lasting.h"
#include "platform/system/machine.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace {

constexpr DWORD ERROR_BAD_NETPATH = 53;
constexpr const char* section = "Task";

HRESULT GiveText(std::string_view text, WCHAR** result) {
    const std::u16string wide = Widen(text);
    *result = static_cast<WCHAR*>(CoTaskMemAlloc((wide.size() + 1) * sizeof(WCHAR)));
    if (!*result) return E_OUTOFMEMORY;
    std::copy_n(wide.c_str(), wide.size() + 1, *result);
    return S_OK;
}

std::string TaskFolder() {
    return WindowsFolder() + "\\Tasks";
}

// Empty for a name that would lead out of the folder, or into another line.
std::string TaskPath(const WCHAR* name) {
    const std::string text = name ? Narrow(name) : "";
    const bool isName = !text.empty() && std::ranges::none_of(text, [](unsigned char c) {
        return c < ' ' || std::string_view("\\/:").find(static_cast<char>(c)) != std::string_view::npos;
    });
    if (!isName) return {};
    const std::string extension = text.size() > 4 ? text.substr(text.size() - 4) : "";
    return TaskFolder() + "\\" + text + (EqualNoCase(extension, ".job") ? "" : ".job");
}

std::string NameOf(const std::string& path) {
    return std::filesystem::path(LinuxPath(path)).stem().string();
}

bool Exists(const std::string& path) {
    return GetFileAttributes(path.c_str()) != INVALID_FILE_ATTRIBUTES;
}

class Trigger final : public Object<ITaskTrigger> {
  public:
    // In the file: the record's words as numbers.
    using Words = std::array<WORD, sizeof(TASK_TRIGGER) / sizeof(WORD)>;

    Trigger() = default;
    explicit Trigger(const std::string& text) {
        std::istringstream numbers(text);
        Words words = {};
        for (WORD& word : words) numbers >> word;
        if (numbers && words[0] == sizeof(TASK_TRIGGER)) record_ = std::bit_cast<TASK_TRIGGER>(words);
    }
    std::string Text() const {
        std::string text;
        for (const WORD word : std::bit_cast<Words>(record_)) text += std::to_string(word) + " ";
        return text;
    }

    HRESULT SetTrigger(const TASK_TRIGGER* trigger) override {
        if (!trigger || trigger->cbTriggerSize != sizeof(TASK_TRIGGER)) return E_INVALIDARG;
        record_ = *trigger;
        return S_OK;
    }
    HRESULT GetTrigger(TASK_TRIGGER* trigger) override {
        *trigger = record_;
        return S_OK;
    }

  private:
    TASK_TRIGGER record_;
};

class Task final : public Object<ITask, IPersistFile> {
  public:
    explicit Task(std::string path) : path_(std::move(path)) { Read(); }

  private:
    HRESULT CreateTrigger(WORD* index, ITaskTrigger** trigger) override {
        triggers_.push_back(MakeObject<Trigger>());
        *index = static_cast<WORD>(triggers_.size() - 1);
        return GetTrigger(*index, trigger);
    }
    HRESULT DeleteTrigger(WORD index) override {
        if (index >= triggers_.size()) return E_INVALIDARG;
        triggers_.erase(triggers_.begin() + index);
        return S_OK;
    }
    HRESULT GetTriggerCount(WORD* count) override {
        *count = static_cast<WORD>(triggers_.size());
        return S_OK;
    }
    HRESULT GetTrigger(WORD index, ITaskTrigger** trigger) override {
        *trigger = nullptr;
        if (index >= triggers_.size()) return E_INVALIDARG;
        *trigger = ComPtr<ITaskTrigger>(triggers_[index]).Detach();
        return S_OK;
    }
    HRESULT SetFlags(DWORD flags) override { return flags_ = flags, S_OK; }
    HRESULT GetFlags(DWORD* flags) override { return *flags = flags_, S_OK; }
    HRESULT SetAccountInformation(const WCHAR* account, const WCHAR*) override {
        return Set(account_, account);
    }
    HRESULT GetAccountInformation(WCHAR** account) override { return GiveText(account_, account); }
    HRESULT SetApplicationName(const WCHAR* program) override { return Set(program_, program); }
    HRESULT GetApplicationName(WCHAR** program) override { return GiveText(program_, program); }
    HRESULT SetParameters(const WCHAR* parameters) override { return Set(parameters_, parameters); }
    HRESULT GetParameters(WCHAR** parameters) override { return GiveText(parameters_, parameters); }
    HRESULT SetWorkingDirectory(const WCHAR* folder) override { return Set(folder_, folder); }
    HRESULT GetWorkingDirectory(WCHAR** folder) override { return GiveText(folder_, folder); }

    HRESULT GetClassID(CLSID* classId) override { return *classId = CLSID_CTask, S_OK; }
    HRESULT IsDirty() override { return S_OK; }
    HRESULT Load(const WCHAR* fileName, DWORD) override {
        const std::string path = Narrow(fileName);
        if (!Exists(path)) return HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND);
        path_ = path;
        Read();
        return S_OK;
    }
    HRESULT Save(const WCHAR* fileName, BOOL remember) override {
        const std::string path = fileName ? Narrow(fileName) : path_;
        if (const HRESULT refused = fileName ? S_OK : Schedule()) return refused;
        if (!WriteWholeFile(path, Content())) return HRESULT_FROM_WIN32(GetLastError());
        if (remember) path_ = path;
        return S_OK;
    }
    HRESULT SaveCompleted(const WCHAR*) override { return S_OK; }
    HRESULT GetCurFile(WCHAR** fileName) override { return GiveText(path_, fileName); }

    HRESULT Schedule() {
        TimedJob job{NameOf(path_), program_, folder_, parameters_, account_, flags_, {}};
        for (const ComPtr<Trigger>& trigger : triggers_) trigger->GetTrigger(&job.triggers.emplace_back());
        return ScheduleJob(job);
    }

    // One line each in the file, so a text can't hold more than one.
    static HRESULT Set(std::string& field, const WCHAR* text) {
        const std::string value = text ? Narrow(text) : "";
        if (value.find_first_of("\r\n") != value.npos) return E_INVALIDARG;
        field = value;
        return S_OK;
    }

    template <typename Visit>
    void EachText(const Visit& visit) {
        visit("Program", program_);
        visit("Parameters", parameters_);
        visit("Folder", folder_);
        visit("Account", account_);
    }

    std::string Content() {
        std::string content = "[" + std::string(section) + "]\r\n";
        // In quotes, which reading takes away: the text may have its own.
        EachText([&](const char* key, const std::string& text) {
            content += std::string(key) + "=\"" + text + "\"\r\n";
        });
        content += "Flags=" + std::to_string(flags_) + "\r\n";
        for (std::size_t i = 0; i < triggers_.size(); ++i)
            content += "Trigger" + std::to_string(i) + "=" + triggers_[i]->Text() + "\r\n";
        return content;
    }

    void Read() {
        const char* file = path_.c_str();
        EachText([&](const char* key, std::string& text) { text = ReadIniText(section, key, "", file); });
        flags_ = GetPrivateProfileInt(section, "Flags", 0, file);
        triggers_.clear();
        for (;;) {
            const std::string key = "Trigger" + std::to_string(triggers_.size());
            const std::string text = ReadIniText(section, key.c_str(), "", file);
            if (text.empty()) break;
            triggers_.push_back(MakeObject<Trigger>(text));
        }
    }

    std::string path_;
    std::string program_;
    std::string parameters_;
    std::string folder_;
    std::string account_;
    DWORD flags_ = 0;
    std::vector<ComPtr<Trigger>> triggers_;
};

class TaskNames final : public Object<IEnumWorkItems> {
  public:
    TaskNames() {
        std::error_code problem;
        for (const auto& entry : std::filesystem::directory_iterator(LinuxPath(TaskFolder()), problem)) {
            if (EqualNoCase(entry.path().extension().string(), ".job"))
                names_.push_back(entry.path().filename());
        }
        std::ranges::sort(names_, LessNoCase());
    }

  private:
    HRESULT Next(DWORD count, WCHAR*** names, DWORD* fetched) override {
        const std::size_t given = std::min<std::size_t>(count, names_.size() - next_);
        *names = given ? static_cast<WCHAR**>(CoTaskMemAlloc(given * sizeof(WCHAR*))) : nullptr;
        for (std::size_t i = 0; i < given; ++i) GiveText(names_[next_++], *names + i);
        if (fetched) *fetched = static_cast<DWORD>(given);
        return given == count ? S_OK : S_FALSE;
    }
    HRESULT Skip(DWORD count) override {
        const std::size_t left = names_.size() - next_;
        next_ += std::min<std::size_t>(count, left);
        return count <= left ? S_OK : S_FALSE;
    }
    HRESULT Reset() override {
        next_ = 0;
        return S_OK;
    }

    std::vector<std::string> names_;
    std::size_t next_ = 0;
};

class TaskScheduler final : public Object<ITaskScheduler> {
    HRESULT SetTargetComputer(const WCHAR* computer) override {
        std::string name = computer ? Narrow(computer) : "";
        name.erase(0, name.find_first_not_of('\\'));
        return name.empty() || EqualNoCase(name, OwnName()) ? S_OK : HRESULT_FROM_WIN32(ERROR_BAD_NETPATH);
    }
    HRESULT GetTargetComputer(WCHAR** computer) override { return GiveText("\\\\" + OwnName(), computer); }

    HRESULT Enum(IEnumWorkItems** items) override {
        *items = MakeObject<TaskNames>().Detach();
        return S_OK;
    }
    HRESULT Activate(const WCHAR* name, REFIID id, IUnknown** job) override {
        *job = nullptr;
        const std::string path = TaskPath(name);
        if (path.empty()) return E_INVALIDARG;
        return Exists(path) ? Open(path, id, job) : HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND);
    }
    HRESULT Delete(const WCHAR* name) override {
        const std::string path = TaskPath(name);
        if (path.empty()) return E_INVALIDARG;
        if (!DeleteFile(path.c_str())) return HRESULT_FROM_WIN32(GetLastError());
        ForgetJob(NameOf(path));
        return S_OK;
    }
    HRESULT NewWorkItem(const WCHAR* name, REFCLSID classId, REFIID id, IUnknown** job) override {
        *job = nullptr;
        const std::string path = TaskPath(name);
        if (path.empty() || classId != CLSID_CTask) return E_INVALIDARG;
        return Exists(path) ? HRESULT_FROM_WIN32(ERROR_FILE_EXISTS) : Open(path, id, job);
    }

    static HRESULT Open(const std::string& path, REFIID id, IUnknown** job) {
        return MakeObject<Task>(path)->QueryInterface(id, reinterpret_cast<void**>(job));
    }
    static std::string OwnName() { return ComputerName(); }
};

}  // namespace

const ComServer& SystemClasses() {
    static Lasting<ComServer> classes(ComServer{
        .classes = {{.id = CLSID_CTaskScheduler, .create = CreateInstance<TaskScheduler>}},
    });
    return *classes;
}
