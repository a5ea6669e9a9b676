// Other programs: starting them, closing their windows, and whether they run.
#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/programs.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "platform/system/processes.h"
#include "platform/system/shell.h"
#include "platform/system/threads.h"
#include "platform/window/screen.h"

namespace installer {

static void TellExitCode(Call& call, const std::string& program, int exitCode) {
    const bool isRunning = exitCode == static_cast<int>(STILL_ACTIVE);
    call.Tell("\"" + program + "\" " +
              (isRunning ? "is running." : "has ended with exit code " + std::to_string(exitCode) + "."));
}

// What the setup has just installed is found by its name, unless this computer has a program of that name already.
static std::string WithFolder(const Call& call, const std::string& name) {
    const std::string own = call.variables.NormalizePath("$TARGETDIR$\\" + name);
    const bool isOwn =
        FolderOf(name).empty() && FindProgram(name).empty() && FileExists(own) && !IsDocument(own);
    return isOwn ? own : name;
}

// Where they could put one in a moment, too.
static void RefuseProgramOfOthers(const Call& call, const std::string& program) {
    if (FolderOf(program).empty() || IsWebAddress(program)) return;
    call.RefuseStartOfForeign(program);
    if (const std::string file = FindProgram(program); !file.empty()) call.RefuseStartOfForeign(file);
}

static void RunProgram(Call& call) {
    const std::string program = WithFolder(call, call.Text(1));
    const std::string parameters = call.Text(3);
    const bool shown = !call.IsTrue(2);
    const bool wait = call.IsTrue(4);
    const bool isDocument = !FolderOf(program).empty() && IsDocument(program);
    call.Store(5, "-1");
    if (!isDocument) RefuseProgramOfOthers(call, program);
    call.engine.ShowProgress();
    const int exitCode = call.RunWorker<int>(
        [&](std::stop_token) {
            if (isDocument) return OpenDocument(program) ? 0 : -1;
            return ShellExecuteWait(program, parameters, shown, wait);
        },
        WorkEnds::ByItself);
    call.Store(5, std::to_string(exitCode));
    if (exitCode == -1) return call.Fail("\"" + program + "\" can't be started.");
    TellExitCode(call, program, exitCode);
}

// A line that sets a variable stays one, whatever the value holds; one that is itself a variable can bring
// several.
static Texts ReadEnvironment(const Call& call) {
    Texts entries;
    for (const std::string& line : SplitLines(ExpandNewlines(call.Raw(10)))) {
        const std::string expanded = call.variables.ExpandVariables(line);
        const bool isOne = line.find('=') != line.npos;
        for (const std::string& entry : isOne ? Texts{expanded} : SplitLines(expanded)) {
            entries.push_back(WordForPrograms(entry));
        }
    }
    return entries;
}

static std::string StartFailure(int code) {
    switch (code) {
        case -2:
        case -8: return "this user can't start programs for others";
        case -3: return "user name or password is wrong";
        case -4: return "access is denied";
        case -5: return "the user can't log on";
        case -9: return "there is no such program";
        case -10:
        case -11: return "it can't be started";
        default: return "";
    }
}

static void RunProgramAs(Call& call) {
    UserProgram program;
    program.program = call.Text(1);
    program.folder = call.Text(2);
    program.parameters = call.Text(3);
    program.showMode = static_cast<int>(call.Number(4));
    program.user = call.Text(5);
    program.password = call.Text(6);
    program.domain = call.Text(7);
    program.wait = call.IsTrue(9);
    program.environment = ReadEnvironment(call);
    const std::string inFolder = AddBackslash(program.folder) + program.program;
    if (IsPlainName(program.program) && FileExists(inFolder)) program.program = inFolder;
    call.Store(8, "-4");  // access is denied
    if (program.user.empty()) RefuseProgramOfOthers(call, program.program);

    call.engine.ShowProgress();
    const int exitCode =
        call.RunWorker<int>([&](std::stop_token) { return RunAsUser(program); }, WorkEnds::ByItself);
    call.Store(8, std::to_string(exitCode));
    if (const std::string reason = StartFailure(exitCode); !reason.empty()) {
        return call.Fail("\"" + program.program + "\" didn't run: " + reason + ".");
    }
    TellExitCode(call, program.program, exitCode);
}

// A program can have several windows, and ask before it closes one.
static void TerminateProgram(Call& call) {
    constexpr int tries = 10;
    const std::string title = call.Text(1), className = call.Text(2);
    int asked = 0;
    while (asked < tries && FindTopWindow(className, title, true)) ++asked;
    if (asked == 0 && !(title + className).empty()) CloseForeignWindows(title, className);
}

static void CheckProcess(Call& call) {
    call.Store(2, BoolToText(IsProcessRunning(call.Text(1))));
}

static void CheckService(Call& call) {
    constexpr const char* states[] = {"NOTINSTALLED", "STOPPED",          "STARTING",      "STOPPING",
                                      "RUNNING",      "CONTINUE_PENDING", "PAUSE_PENDING", "PAUSED"};
    const int state = GetServiceState(call.Text(2), call.Text(1));
    call.Store(3, states[state > 0 && state < std::ssize(states) ? state : 0]);
}

const Statements& ProgramStatements() {
    static const Statements rows{
        {.name = "Run Program",  // older scripts name the result where the others say whether to wait
         .does = "Starts a program, or opens a document. Without a folder it comes from PATH, else from the "
                 "installation. Its windows show, hidden or not: one that asks something unseen would wait "
                 "for ever.",
         .parameters = {path("program"), yesNo("hidden"), commandLine("arguments"), yesNo.Declares()("waits"),
                        result("CODE")},
         .run = RunProgram},
        {.name = "Run Program As",
         .does = "Starts a program as another user, with his password unless root runs the setup. Window: 2 "
                 "large, 3 and 4 minimised, else as the program opens it.",
         .parameters = {path("program"), path("working folder"), commandLine("arguments"), number("window"),
                        normal("user"), text("password"), normal("domain"), result("CODE"), yesNo("waits"),
                        raw("environment")},
         .run = RunProgramAs},
        {.name = "Terminate Program",
         .does = "Asks a program to close its windows, by parts of their title and class.",
         .parameters = {text("title"), text("class")},
         .run = TerminateProgram},
        {.name = "Check Process",
         .does = "TRUE when a program of that name runs.",
         .parameters = {normal("program"), result("ANSWER")},
         .run = CheckProcess},
        {.name = "Check Service",
         .does = "RUNNING, STOPPED, STARTING, STOPPING or NOTINSTALLED.",
         .parameters = {normal("service"), normal("computer"), result("STATE")},
         .run = CheckService},
    };
    return rows;
}

}  // namespace installer
