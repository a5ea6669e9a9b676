/*
 * Starts programs, follows them to their end and lists the processes of this machine, all behind
 * handles. CreateProcess finds the file, sets up descriptors and variables, spawns the program and
 * gives it to a Process, on which a detached thread waits. Exit codes wider than 8 bits travel
 * through a file in memory: ExitProcess writes an ExitRecord in the started program, and
 * WatchUntilEnd reads it in the one that started it. The state of a Process changes under
 * WaitLock.
 */
#include "platform/system/processes.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <sstream>
#include <thread>

#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/loaded_module.h"
#include "platform/system/open_file.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "platform/system/threads.h"
#include "platform/system/waitable.h"

namespace fs = std::filesystem;

namespace {

constexpr HANDLE currentProcess = 0xFFFFFFFD;

// This machine keeps 8 bits of an exit code. A program started by CreateProcess finds a file here in which it
// leaves the whole of it.
constexpr const char* exitCodeVariable = "SCANNING_EXIT_CODE";
// Goes through the file byte for byte, so both programs must agree on its layout. The process
// number tells whose code it is, as programs further down may inherit the variable.
struct ExitRecord {
    pid_t process = 0;
    DWORD code = 0;
};

class Process final : public Waitable {
  public:
    Process(pid_t id, Descriptor exitFile) : id(id), exitFile_(std::move(exitFile)) {}

    void WatchUntilEnd() {
        siginfo_t info = {};
        // Looked at first and taken away later, so that the number stays its own as long as it may get a
        // signal.
        while (waitid(P_PID, static_cast<id_t>(id), &info, WEXITED | WNOWAIT) != 0 && errno == EINTR) {
        }
        ExitRecord record;
        // Reads at a fixed offset, since the position in the file is shared with the started
        // program. A short record or another process's number leaves the system's own code in
        // force.
        const bool told =
            pread(exitFile_, &record, sizeof(record), 0) == sizeof(record) && record.process == id;
        // Ended by a signal, a program gets 128 plus its number: 137 for SIGKILL, which is 9.
        const DWORD code =
            info.si_code == CLD_EXITED ? static_cast<DWORD>(info.si_status) : 128u + info.si_status;
        const WaitLock lock;
        // From here on the number may go to a new process. Kill takes the same lock and looks at
        // ended_ first, so it can't signal a number that was given back.
        waitpid(id, nullptr, WNOHANG);
        // A code that Kill has left takes precedence over what the system reports.
        if (exitCode_ == STILL_ACTIVE) exitCode_ = told ? record.code : code;
        ended_ = true;
        EndWaits();
    }
    BOOL Kill(DWORD exitCode) {
        const WaitLock lock;
        if (ended_) return Fail(ERROR_ACCESS_DENIED);
        if (kill(id, SIGKILL) != 0) return FailWithErrno(errno);
        // Kept for later: ExitCode goes on answering STILL_ACTIVE until the watching thread has
        // seen the end.
        exitCode_ = exitCode;
        return TRUE;
    }
    DWORD ExitCode() const {
        const WaitLock lock;
        return ended_ ? exitCode_ : STILL_ACTIVE;
    }

    const pid_t id;

  private:
    bool IsSignalled(DWORD) const override { return ended_; }

    const Descriptor exitFile_;
    bool ended_ = false;
    DWORD exitCode_ = STILL_ACTIVE;
};

std::shared_ptr<Process> FindProcess(HANDLE handle) {
    auto process = FindHandle<Process>(handle);
    if (!process) SetLastError(ERROR_INVALID_HANDLE);
    return process;
}

// A block holds texts that each end in a zero, with an empty one as the last: "A=1\0B=2\0\0" gives
// two. Null stands for this program's own variables.
std::vector<std::string> ReadEnvironment(const void* block) {
    std::vector<std::string> variables;
    if (block) {
        for (auto text = static_cast<const char*>(block); *text; text += std::strlen(text) + 1)
            variables.emplace_back(text);
    } else {
        for (char** entry = environ; *entry; ++entry) variables.emplace_back(*entry);
    }
    // The new program gets an entry of its own. An inherited one would stand before it and be
    // found first.
    std::erase_if(variables, [](const std::string& text) { return text.starts_with(exitCodeVariable); });
    return variables;
}

// The pointers lead into the strings themselves, so `texts` must outlive them unchanged. The null
// at the end is what posix_spawn stops at.
std::vector<char*> Pointers(std::vector<std::string>& texts) {
    std::vector<char*> pointers;
    for (std::string& text : texts) pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

// Reads /proc once, when it is made. Later steps go through that copy, which may name processes
// that have ended since.
class ProcessList final : public KernelObject {
  public:
    ProcessList() {
        std::error_code error;
        for (fs::directory_iterator entry("/proc", error), end; !error && entry != end;
             entry.increment(error)) {
            const std::string number = entry->path().filename().string();
            if (number.find_first_not_of("0123456789") == number.npos)
                Add(entry->path(), std::atoi(number.c_str()));
        }
    }

    bool Next(PROCESSENTRY32& entry) {
        if (next_ == entries_.size()) return Fail(ERROR_NO_MORE_FILES);
        entry = entries_[next_++];
        return true;
    }
    void Restart() { next_ = 0; }

  private:
    void Add(const fs::path& folder, int id) {
        const std::string status = ReadWholeFile((folder / "stat").string()).value_or("");
        // The name stands in parentheses and may contain some itself, so the last one closes it:
        // "42 (a) b) S 1" gives the name "a) b", the state S and the parent 1.
        const std::size_t nameStart = status.find('('), nameEnd = status.rfind(')');
        if (nameEnd == status.npos) return;  // ended meanwhile
        char state = 0;
        PROCESSENTRY32 entry;
        std::istringstream(status.substr(nameEnd + 1)) >> state >> entry.th32ParentProcessID;
        entry.th32ProcessID = static_cast<DWORD>(id);
        std::error_code error;
        // The link is preferred because the kernel cuts the name in "stat" to 15 characters.
        std::string name = fs::read_symlink(folder / "exe", error).filename().string();
        if (error) name = status.substr(nameStart + 1, nameEnd - nameStart - 1);  // another user's
        CopyText(name, entry.szExeFile, sizeof(entry.szExeFile));
        // Z marks a process that has ended and merely waits for its parent to collect the exit
        // code.
        if (state != 'Z') entries_.push_back(entry);
    }

    std::vector<PROCESSENTRY32> entries_;
    std::size_t next_ = 0;
};

}  // namespace

// Tries the name as given in all folders before the other form: "scan.exe" then "scan", or "scan"
// then "scan.exe". A name with a folder is looked for there first and then beside the modules.
std::string FindProgram(const std::string& name) {
    std::vector<std::string> names = {name};
    if (EqualNoCase(fs::path(name).extension().string(), ".exe"))
        names.push_back(name.substr(0, name.size() - 4));
    else
        names.push_back(name + ".exe");

    const std::size_t start = name.find_last_of("\\/:") + 1;  // 0 without a folder
    const std::vector<std::string> folders = start ? std::vector<std::string>{""} : ProgramFolders();
    for (const std::string& candidate : names) {
        std::string file = FindInFolders(folders, candidate);
        // What is installed elsewhere on the old system lies beside the modules here.
        if (file.empty() && start) file = FindInFolders(ModuleFolders(), candidate.substr(start));
        if (!file.empty()) return file;
    }
    return "";
}

BOOL CreateProcess(const char* program, const char* commandLine, const SECURITY_ATTRIBUTES*,
                   const SECURITY_ATTRIBUTES*, BOOL, DWORD flags, const void* environment, const char* folder,
                   const STARTUPINFO* startup, PROCESS_INFORMATION* information) {
    std::vector<std::string> arguments = SplitCommandLine(commandLine ? commandLine : "");
    // Programs expect at least their own name as an argument.
    if (arguments.empty()) arguments.emplace_back(program ? program : "");
    const std::string file = FindProgram(program ? program : arguments[0]);
    if (file.empty()) return Fail(ERROR_FILE_NOT_FOUND);

    // Has no name in any folder, and is closed in other programs that are started meanwhile.
    Descriptor exitFile(memfd_create("exit", MFD_CLOEXEC));
    const bool isAlone = flags & CREATE_WITHOUT_FILES;
    // A program that gets no other files finds the record at 3, so that everything from 4 on can
    // be closed in one go.
    const int kept = isAlone ? STDERR_FILENO + 1 : exitFile;
    std::vector<std::string> variables = ReadEnvironment(environment);
    variables.push_back(std::string(exitCodeVariable) + "=" + std::to_string(kept));

    // The new process carries these actions out in the order in which they are added; several
    // below rely on that.
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    std::vector<Descriptor> screens;  // opened anew, for writing alone: what is typed there is this user's
    for (const int number : {STDOUT_FILENO, STDERR_FILENO}) {
        if (!isAlone || !isatty(number)) continue;
        // Opening it through /proc makes a new access with a mode of its own, where a copy would
        // share the old one and could read as well.
        const std::string screen = "/proc/self/fd/" + std::to_string(number);
        screens.emplace_back(open(screen.c_str(), O_WRONLY | O_NOCTTY | O_CLOEXEC));
        if (screens.back() >= 0) posix_spawn_file_actions_adddup2(&actions, screens.back(), number);
    }
    const int terminal = startup ? startup->terminal : 0;
    if (terminal) {
        // Added after the screens, so that the given terminal wins for the error output.
        for (const int number : {STDIN_FILENO, STDERR_FILENO})
            posix_spawn_file_actions_adddup2(&actions, terminal, number);
    }
    // Must follow the copies above, as `terminal` may itself be number 3, and come before the
    // closing below, which would take `exitFile` away.
    posix_spawn_file_actions_adddup2(&actions, exitFile, kept);  // which lets the new program keep it
    if (isAlone) posix_spawn_file_actions_addclosefrom_np(&actions, kept + 1);
    // The program's file is a whole path already, so changing the folder doesn't affect which one
    // is run.
    if (folder) posix_spawn_file_actions_addchdir_np(&actions, LinuxPath(folder).c_str());
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    if (flags & CREATE_NEW_CONSOLE) {  // away from this terminal, whose user may be another one
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
        if (!terminal) posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    }
    pid_t id = 0;
    // Reports its error as the result, not in errno. The temporary pointer lists last until the
    // call is over.
    const int error = posix_spawn(&id, file.c_str(), &actions, &attributes, Pointers(arguments).data(),
                                  Pointers(variables).data());
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    if (error != 0) return FailWithErrno(error);

    const auto process = std::make_shared<Process>(id, std::move(exitFile));
    // The thread shares ownership, so the object outlives closed handles, and the ended program is
    // collected even when nobody waits for it.
    std::thread([process] { process->WatchUntilEnd(); }).detach();
    // Process and first thread are one here: both handles lead to the same object, and both
    // numbers are the same.
    if (information) {
        const auto number = static_cast<DWORD>(id);
        *information = {AddHandle(process), AddHandle(process), number, number};
    }
    return TRUE;
}

BOOL GetExitCodeProcess(HANDLE handle, DWORD* exitCode) {
    if (handle == currentProcess) return *exitCode = STILL_ACTIVE, TRUE;
    const auto process = FindProcess(handle);
    if (!process) return FALSE;
    *exitCode = process->ExitCode();
    return TRUE;
}

BOOL TerminateProcess(HANDLE handle, DWORD exitCode) {
    // Doesn't come back: the program ends itself in the ordinary way, with its exit handlers.
    if (handle == currentProcess) ExitProcess(exitCode);
    const auto process = FindProcess(handle);
    return process ? process->Kill(exitCode) : FALSE;
}

void ExitProcess(DWORD exitCode) {
    if (const char* number = std::getenv(exitCodeVariable)) {
        const ExitRecord record = {getpid(), exitCode};
        // Text that isn't a number gives 0, which the test below turns away together with the
        // standard descriptors.
        const int file = std::atoi(number);
        // Only the file that was made for this: descriptors without a name of their own.
        struct stat status = {};
        if (file > 2 && fstat(file, &status) == 0 && S_ISREG(status.st_mode) && status.st_nlink == 0)
            static_cast<void>(!pwrite(file, &record, sizeof(record), 0));
    }
    // A code whose low 8 bits are zero mustn't look like success: 256 becomes 1, while 0 stays 0.
    std::exit(exitCode & 0xFF ? static_cast<int>(exitCode & 0xFF) : exitCode != 0);
}

HANDLE GetCurrentProcess() {
    return currentProcess;
}

DWORD GetCurrentProcessId() {
    return static_cast<DWORD>(getpid());
}

HANDLE CreateToolhelp32Snapshot(DWORD flags, DWORD) {
    if (flags != TH32CS_SNAPPROCESS) return Fail(ERROR_NOT_SUPPORTED), INVALID_HANDLE_VALUE;
    return AddHandle(std::make_shared<ProcessList>());
}

BOOL Process32First(HANDLE snapshot, PROCESSENTRY32* entry) {
    const auto list = FindHandle<ProcessList>(snapshot);
    if (!list) return Fail(ERROR_INVALID_HANDLE);
    // Goes back to the start of the same list; /proc isn't read again.
    list->Restart();
    return list->Next(*entry);
}

BOOL Process32Next(HANDLE snapshot, PROCESSENTRY32* entry) {
    const auto list = FindHandle<ProcessList>(snapshot);
    return list ? list->Next(*entry) : Fail(ERROR_INVALID_HANDLE);
}

// Quotes keep blanks together. Backslashes count only in front of a quote: two stand for one, and the odd one
// makes the quote a character.
std::vector<std::string> SplitCommandLine(const std::string& commandLine) {
    std::vector<std::string> arguments;
    // `inside` tells an empty argument from none: a pair of quotes alone begins one and adds
    // nothing to it.
    bool quoted = false, inside = false;
    for (std::size_t at = 0; at < commandLine.size(); ++at) {
        const char character = commandLine[at];
        if (!quoted && (character == ' ' || character == '\t')) {
            inside = false;
            continue;
        }
        if (!inside) arguments.emplace_back();
        inside = true;
        std::string& argument = arguments.back();
        const std::size_t end = std::min(commandLine.find_first_not_of('\\', at), commandLine.size());
        const std::size_t backslashes = end - at;
        // The first argument, the program, is left out of this rule: its backslashes stay as they
        // are, and a quote after them still closes.
        if (backslashes > 0 && end < commandLine.size() && commandLine[end] == '"' && arguments.size() > 1) {
            argument.append(backslashes / 2, '\\');
            if (backslashes % 2) argument += '"';
            // Odd: the quote is used up and skipped. Even: stops before it, so that the next round
            // opens or closes with it. Three backslashes and a quote give one backslash and a
            // quote character.
            at = backslashes % 2 ? end : end - 1;
        } else if (character == '"') {
            quoted = !quoted;
        } else {
            argument += character;
        }
    }
    return arguments;
}

std::string JoinCommandLine(const std::vector<std::string>& arguments) {
    std::string line;
    for (const std::string& argument : arguments) {
        if (!line.empty()) line += ' ';
        // Backslashes alone need no quotes, but an empty argument does, or it would vanish.
        if (!argument.empty() && argument.find_first_of(" \t\"") == argument.npos) {
            line += argument;
            continue;
        }
        line += '"';
        std::size_t backslashes = 0;
        for (const char character : argument) {
            // The run of backslashes is written already; as many again and one more make their
            // number odd. One before a quote becomes three, which read back as one and the quote.
            if (character == '"') line.append(backslashes + 1, '\\');
            backslashes = character == '\\' ? backslashes + 1 : 0;
            line += character;
        }
        // Doubles the backslashes at the end, so that the quote behind them closes the argument
        // instead of joining it.
        line.append(backslashes, '\\').push_back('"');
    }
    return line;
}
