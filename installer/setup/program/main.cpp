/*
 * Turns the process's arguments into one setup run, and the run's result into the exit code of the
 * process. A call for help is answered before anything on the disk is touched. After that HOME and
 * the root folder are put in order, a run with pages is refused where there is no screen, and the
 * signal handlers are set before the run begins. An exception that gets out of all this is printed
 * to the error stream and ends the process with 11.
 */
#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <filesystem>

#include "installer/script/worker.h"
#include "installer/setup/program/command_line.h"
#include "installer/setup/program/start_up.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/window/screen.h"

// Ctrl+C, a log-out or a kill: what has begun is undone first.
static void EndOnSignals() {
    // The handler just sets a flag, since very little else is allowed inside a signal handler. The
    // work under way has to look at the flag and stop by itself.
    for (const int number : {SIGINT, SIGTERM, SIGHUP})
        std::signal(number, [](int) { installer::Progress::isInterrupted = true; });
}

static constexpr const char* usage =
    "Without options the setup leads through its pages. Else:\n"
    "  /s                 installs without questions, or changes what is installed\n"
    "  /s REMOVE=TRUE     removes it without questions\n"
    "  TARGETDIR=FOLDER   where it goes\n"
    "  ALLUSERS=TRUE      for all users of this computer; FALSE: for you alone\n"
    "  /l=FILE            writes down what happens\n"
    "Without questions it ends with 0 when all is done, and with 3010 (194 to a shell)\n"
    "when the computer has to be restarted.\n";

int main(int count, char** arguments) try {
    // Starts behind the program's name, as ParseCommandLine and RunSetup expect it.
    const installer::Texts list(arguments + 1, arguments + count);
    if (std::ranges::find(list, "--help") != list.end()) {
        std::fputs(usage, stdout);
        return 0;
    }
    // The 1 overwrites a HOME that is already set. This has to come before the folders below are
    // made.
    setenv("HOME", HomeFolder().c_str(), 1);            // "sudo -E" brings somebody else's
    std::filesystem::create_directories(RootFolder());  // says itself why there is none
    // Parsed here for this one question; RunSetup parses the same list again. "/update" isn't
    // silent, so it needs a screen too.
    if (!installer::ParseCommandLine(list).silent && !HasScreen()) {
        std::fputs(
            "The setup's pages need a screen, and none can be opened. \"/s\" installs without questions.\n",
            stderr);
        return installer::RuntimeErrorExit;
    }
    EndOnSignals();
    // ExitProcess takes the whole number, while a shell sees its low eight bits: 3010 is 11 * 256
    // + 194, hence the 194 in the usage text. RunSetup has returned by then, so the run's objects
    // are already destroyed.
    ExitProcess(static_cast<DWORD>(installer::RunSetup(ModulePath(0), list)));
} catch (const std::filesystem::filesystem_error& error) {
    // Without a folder for the system's files there are no windows either.
    std::fprintf(stderr, "The setup can't start: the folder \"%s\" can't be created. %s.\n",
                 error.path1().c_str(), error.code().message().c_str());
    return installer::RuntimeErrorExit;
} catch (const std::exception& error) {
    std::fprintf(stderr, "The setup can't start: %s\n", error.what());
    return installer::RuntimeErrorExit;
}
