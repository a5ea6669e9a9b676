/*
 * Tells what rights the user has and whether others could change a file, starts programs in
 * another user's name and reports the state of services. LogonUser turns a name and password into
 * a handle, from which CreateProcessAsUser later takes the same user object. Root changes identity
 * directly, while other callers go through su, which gets the password typed on a terminal made
 * for it. A service's handle holds just a name, and systemctl is asked afresh at each query.
 */
#include "platform/system/security.h"

#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <span>
#include <vector>

#include "platform/system/descriptor.h"
#include "platform/system/errors.h"
#include "platform/system/sync.h"

namespace fs = std::filesystem;

namespace {

class ServiceManager final : public KernelObject {};

struct Service final : KernelObject {
    explicit Service(std::string serviceName) : name(std::move(serviceName)) {}
    const std::string name;
};

// Copies what it needs out of the passwd record, because the next getpwnam may overwrite that. The
// password is kept since su asks for it again at each start.
struct User final : KernelObject {
    User(const passwd& user, const char* secret)
        : id(user.pw_uid),
          group(user.pw_gid),
          name(user.pw_name),
          home(user.pw_dir),
          password(secret ? secret : "") {}
    const uid_t id;
    const gid_t group;
    const std::string name, home, password;
};

}  // namespace

// Goes by the effective user, not by who began the program. Groups other than these two, such as
// 546, give false.
bool IsUserInGroup(DWORD group) {
    if (group == GROUP_ADMINISTRATORS) return geteuid() == 0;
    return group == GROUP_USERS;
}

// Walks from the file up to the root folder and stops at the first owner or mode that lets a
// stranger in. A link is examined itself, then its target by a recursive call, and then the
// folders that hold the link.
bool NobodyElseCanWrite(const std::string& linuxPath, unsigned friendly) {
    std::error_code error;
    fs::path path = fs::absolute(linuxPath, error);
    if (error || !fs::exists(path, error)) return false;  // nor does a link lead round in circles
    for (bool isInside = false;; isInside = true, path = path.parent_path()) {
        struct stat file {};
        if (lstat(path.c_str(), &file) != 0) return false;
        if (file.st_uid != 0 && file.st_uid != geteuid() && file.st_uid != friendly) return false;
        if (S_ISLNK(file.st_mode)) {
            if (!NobodyElseCanWrite(path.parent_path() / fs::read_symlink(path, error), friendly))
                return false;
        } else if (file.st_mode & (S_IWGRP | S_IWOTH) && !(isInside && file.st_mode & S_ISVTX)) {
            // Mode 1777 on /tmp passes for /tmp/x but fails when /tmp itself is asked about, since
            // isInside is still false then.
            return false;  // what is ours in a folder like /tmp, others can't replace
        }
        if (path == path.root_path()) return true;
    }
}

// What a program of another user needs of this one's: the language, and the way to the screen.
static std::string EnvironmentForOthers() {
    // Those ending in = match one variable, so LANG= doesn't cover LANGUAGE; LC_ and SCANNING_
    // match whatever begins so.
    constexpr std::string_view names[] = {"PATH=",
                                          "LANG=",
                                          "LANGUAGE=",
                                          "LC_",
                                          "TZ=",
                                          "TERM=",
                                          "DISPLAY=",
                                          "XAUTHORITY=",
                                          "WAYLAND_DISPLAY=",
                                          "XDG_RUNTIME_DIR=",
                                          "DBUS_SESSION_BUS_ADDRESS=",
                                          "SCANNING_"};
    std::string block;
    for (char** entry = environ; *entry; ++entry) {
        const std::string_view text = *entry;
        if (std::ranges::any_of(names, [&](std::string_view name) { return text.starts_with(name); }))
            block.append(text).append(1, '\0');
    }
    // Each entry ends in a zero byte, and this further one ends the block.
    return block.append(1, '\0');
}

// The side of a terminal on which this program sits: what it writes there is typed on the other one.
static Descriptor OpenTerminal(Descriptor& other) {
    Descriptor own(posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC));
    if (own < 0 || grantpt(own) != 0 || unlockpt(own) != 0) return Descriptor();
    char name[64] = "";
    if (ptsname_r(own, name, sizeof(name)) != 0) return Descriptor();
    other = Descriptor(open(name, O_RDWR | O_NOCTTY | O_CLOEXEC));
    termios settings = {};
    if (tcgetattr(other, &settings) != 0) return Descriptor();
    settings.c_iflag = 0;  // a line is all that is typed, whatever its letters
    // Without ISIG no byte of a password raises a signal, and ICANON hands it over at the line's
    // end. ECHO is on at first so that WaitForEcho can see it go off.
    settings.c_lflag = ICANON | ECHO;
    // Otherwise a password holding the erase or end-of-file character would be edited or cut
    // short.
    std::ranges::fill(settings.c_cc, _POSIX_VDISABLE);
    return tcsetattr(other, TCSANOW, &settings) == 0 ? std::move(own) : Descriptor();
}

// Who asks for a password switches the echo off before he does, and on again when he has it. Some accounts need none.
static bool WaitForEcho(int terminal, bool isOn, HANDLE process) {
    // The wait on the process is both the pause and the check whether it has ended: 1000 tries of
    // 10 ms are about ten seconds. After that, or once the process is gone, the answer is false.
    constexpr DWORD step = 10;
    constexpr int tries = 1000;
    termios settings = {};
    for (int i = 0; i < tries && tcgetattr(terminal, &settings) == 0; ++i) {
        if (isOn == ((settings.c_lflag & ECHO) != 0)) return true;
        if (WaitForSingleObject(process, step) != WAIT_TIMEOUT) break;
    }
    return false;
}

// This machine's su lets whoever knows a user's password start programs in his name. It asks for it on a terminal alone,
// so that the password is on no command line. The program itself doesn't see this terminal.
static BOOL StartWithPassword(const User& user, const std::vector<std::string>& words, DWORD flags,
                              const void* environment, const char* folder, PROCESS_INFORMATION* information) {
    // su hands the words to this shell as arguments, the first as $0. From /bin/sh, -c and "exit
    // 42" it thus runs /bin/sh -c "exit 42"; the quotes keep words with spaces whole.
    constexpr const char* withoutTerminal = R"(exec "$0" "$@" </dev/null 2>&1)";
    std::vector<std::string> line{"/usr/bin/su", "--shell=/bin/sh", "--command", withoutTerminal,
                                  "--",          user.name};
    line.insert(line.end(), words.begin(), words.end());
    STARTUPINFO startup;
    Descriptor other;
    const Descriptor own = OpenTerminal(other);
    startup.terminal = other;
    if (own < 0) return Fail(ERROR_PRIVILEGE_NOT_HELD);
    if (!CreateProcess(nullptr, JoinCommandLine(line).c_str(), nullptr, nullptr, FALSE,
                       flags | CREATE_NEW_CONSOLE | CREATE_WITHOUT_FILES, environment, folder, &startup,
                       information)) {
        return FALSE;
    }
    // Typed before the echo goes off, the password would show on the terminal. If the echo stays
    // on, nothing is typed at all.
    if (WaitForEcho(own, false, information->hProcess)) {
        const std::string typed = user.password + "\n";
        WriteAll(own, std::as_bytes(std::span(typed)));
        // Returning closes the terminal, so su gets time to read the line first. TRUE then means
        // only that su was started, not that it took the password.
        WaitForEcho(own, true, information->hProcess);
    }
    return TRUE;
}

// Has su run a shell that only exits with 42. A refused password ends su with a code of its own,
// and a code that can't be fetched stays 0, so both give false.
static bool IsPasswordRight(const User& user) {
    constexpr DWORD yes = 42;  // su's own codes are others
    const std::string variables = EnvironmentForOthers();
    PROCESS_INFORMATION process;
    if (!StartWithPassword(user, {"/bin/sh", "-c", "exit " + std::to_string(yes)}, 0, variables.data(), "/",
                           &process)) {
        return false;
    }
    WaitForSingleObject(process.hProcess, INFINITE);
    DWORD code = 0;
    GetExitCodeProcess(process.hProcess, &code);
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
    return code == yes;
}

BOOL LogonUser(const char* name, const char*, const char* password, DWORD, DWORD, HANDLE* token) {
    const passwd* const found = name && *name ? getpwnam(name) : nullptr;
    if (!found) return Fail(ERROR_LOGON_FAILURE);
    const auto user = std::make_shared<User>(*found, password);
    // Root and the user himself pass unchecked. The test by su comes last because it has to start
    // a process and wait for it.
    if (geteuid() != 0 && geteuid() != user->id && !IsPasswordRight(*user)) return Fail(ERROR_LOGON_FAILURE);
    *token = AddHandle(user);
    return *token != 0;
}

// Two tools of this machine bring the program into the user's name and home. It gets nothing else that is open or said here.
BOOL CreateProcessAsUser(HANDLE token, const char* program, const char* commandLine,
                         const SECURITY_ATTRIBUTES* processSecurity,
                         const SECURITY_ATTRIBUTES* threadSecurity, BOOL inheritHandles, DWORD flags,
                         const void* environment, const char* folder, const STARTUPINFO* startup,
                         PROCESS_INFORMATION* information) {
    const auto user = FindHandle<User>(token);
    if (!user) return Fail(ERROR_INVALID_HANDLE);
    std::vector<std::string> words = SplitCommandLine(commandLine ? commandLine : "");
    if (words.empty()) words.emplace_back(program ? program : "");
    words[0] = FindProgram(program ? program : words[0]);
    if (words[0].empty()) return Fail(ERROR_FILE_NOT_FOUND);
    const std::string start = access(user->home.c_str(), X_OK) == 0 ? user->home : "/";
    if (!folder) folder = start.c_str();
    // Declared out here because `environment` may point into it until the program is started.
    std::string variables;
    if (user->id != geteuid()) {
        flags |= CREATE_WITHOUT_FILES;
        if (!environment) environment = (variables = EnvironmentForOthers()).data();
        if (geteuid() != 0) return StartWithPassword(*user, words, flags, environment, folder, information);
        // env sets the three variables and runs setpriv, which changes the ids and runs the
        // program. For user and group 1000 the line ends in --reuid=1000 --regid=1000
        // --init-groups and the program's words. --init-groups gives him his own further groups in
        // place of root's.
        const std::vector<std::string> before{"/usr/bin/env",
                                              "HOME=" + user->home,
                                              "USER=" + user->name,
                                              "LOGNAME=" + user->name,
                                              "/usr/bin/setpriv",
                                              "--reuid=" + std::to_string(user->id),
                                              "--regid=" + std::to_string(user->group),
                                              "--init-groups"};
        words.insert(words.begin(), before.begin(), before.end());
    }
    return CreateProcess(nullptr, JoinCommandLine(words).c_str(), processSecurity, threadSecurity,
                         inheritHandles, flags, environment, folder, startup, information);
}

HANDLE OpenSCManager(const char* computer, const char*, DWORD) {
    if (computer && *computer) return Fail(ERROR_NOT_SUPPORTED);
    return AddHandle(std::make_shared<ServiceManager>());
}

// "active", "inactive" ...; empty when there is no such service.
static std::string AskForState(const std::string& service) {
    // The name goes into a shell command between single quotes, and none of these characters can
    // end them. An empty name, or one with a space, gets an empty answer before a shell is
    // started.
    const bool isName = !service.empty() && std::ranges::all_of(service, [](unsigned char c) {
        return std::isalnum(c) ||
               std::string_view(":-_.@").find(static_cast<char>(c)) != std::string_view::npos;
    });
    if (!isName) return "";
    for (const std::string whose : {"--system", "--user"}) {
        const std::string command =
            "systemctl " + whose + " show --property=LoadState,ActiveState -- '" + service + "' 2>/dev/null";
        const std::unique_ptr<std::FILE, int (*)(std::FILE*)> answer(popen(command.c_str(), "r"), pclose);
        char loaded[40] = "", active[40] = "";
        const bool isTold =
            answer && std::fscanf(answer.get(), "LoadState=%39s ActiveState=%39s", loaded, active) == 2;
        // systemctl also answers for a name that it doesn't know, with ActiveState=inactive.
        // Without this test such a name would pass for a stopped service.
        if (isTold && std::string_view(loaded) == "loaded") return active;
    }
    return "";
}

HANDLE OpenService(HANDLE manager, const char* name, DWORD) {
    if (!FindHandle<ServiceManager>(manager)) return Fail(ERROR_INVALID_HANDLE);
    auto service = std::make_shared<Service>(name ? name : "");
    return AskForState(service->name).empty() ? Fail(ERROR_SERVICE_DOES_NOT_EXIST)
                                              : AddHandle(std::move(service));
}

// A failed service counts as stopped and a reloading one as running. If it has gone since
// OpenService, or its state isn't listed, the call fails and leaves `status` as it was.
BOOL QueryServiceStatus(HANDLE handle, SERVICE_STATUS* status) {
    constexpr std::pair<const char*, DWORD> states[] = {{"inactive", 1},     {"failed", 1}, {"activating", 2},
                                                        {"deactivating", 3}, {"active", 4}, {"reloading", 4}};
    const auto service = FindHandle<Service>(handle);
    if (!service || !status) return Fail(ERROR_INVALID_HANDLE);
    const std::string state = AskForState(service->name);
    const auto* const known = std::ranges::find(states, state, &std::pair<const char*, DWORD>::first);
    if (known == std::end(states)) return Fail(ERROR_SERVICE_DOES_NOT_EXIST);
    status->dwCurrentState = known->second;
    return TRUE;
}

BOOL CloseServiceHandle(HANDLE handle) {
    const bool isOne = FindHandle<ServiceManager>(handle) || FindHandle<Service>(handle);
    return isOne ? CloseHandle(handle) : Fail(ERROR_INVALID_HANDLE);
}
