// A scanner driver for trying out option libraries: it shows their set-up and scans sample paper by it.
//
//     option_host marten --paper "letter, patch:2, letter" --folder pages
#include "options/host/host.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <vector>

#include "platform/system/command_line.h"
#include "platform/window/screen.h"

namespace {

constexpr char helpText[] = R"text(Scans sample paper by what an option library has set up.

  option_host LIBRARY [options]

  --folder FOLDER  where the pages go (otherwise the current folder)
  --paper STACK    what lies in the feeder, such as "letter*2, patch:2, photo"
  --no-setup       scans at once; without a screen it does so anyway
  --help           this text

With ferret and otter also:

  --double NUMBER  this sheet takes the next one along
  --state          tells what is set instead of scanning

With ferret also:

  --fail-once      the first cleaning or calibration fails
)text";

// The message about an unknown library lists the names in this order.
constexpr OptionHost hosts[] = {{"ferret", &RunVelmor}, {"marten", &RunIndexing}, {"otter", &RunParvex}};

// WrongUse is for what the user can put right on the command line, Failed for what goes wrong
// while running.
enum ExitCode : int { Done = 0, Failed = 1, WrongUse = 2 };

HostOptions ReadOptions(const std::vector<std::string>& arguments) {
    HostOptions options;
    const auto takeLibrary = [&](const std::string& word) {
        // Only one library can be named; a second bare word is turned down with false.
        if (!options.library.empty()) return false;
        options.library = word;
        return true;
    };
    const auto takeSheet = [&](const std::string& number) {
        // Text that doesn't begin with a number gives 0.
        options.doubleFeed = std::atoi(number.c_str());
        return true;
    };
    const CommandOption rows[] = {
        {"", takeLibrary},
        {"--folder", &options.folder},
        {"--paper", &options.paper},
        {"--no-setup", [&] { options.showsSetup = false; }},
        {"--double", takeSheet},
        {"--state", &options.showsState},
        {"--fail-once", &options.failsOnce},
    };
    ReadCommandLine(arguments, rows);
    // This has to follow the reading of the command line, since --state can stand anywhere in it.
    // The set-up is shown only if there is a screen and neither --no-setup nor --state was given.
    options.showsSetup &= HasScreen() && !options.showsState;
    return options;
}

void Run(const HostOptions& options) {
    // Without a library on the command line the name is empty and matches no row, so the list of
    // known names answers that case as well.
    const auto* host = std::ranges::find(hosts, options.library, &OptionHost::library);
    if (host == std::end(hosts)) {
        std::string known;
        for (const OptionHost& each : hosts) known += std::string(known.empty() ? "" : ", ") + each.library;
        throw std::invalid_argument("Name an option library. There are: " + known + ".");
    }
    PrepareHostFolder();
    host->run(options);
}

}  // namespace

int main(int count, char** arguments) {
    const std::vector<std::string> all(arguments + 1, arguments + count);
    // Help comes before the arguments are read, so it is given even if others beside it are wrong.
    // The comma makes Done the result, whatever fputs returns.
    if (std::ranges::count(all, "--help")) return std::fputs(helpText, stdout), Done;
    try {
        Run(ReadOptions(all));
        // An invalid_argument is also a std::exception, so its handler must stand before the
        // general one, or wrong use would end with Failed.
        return Done;
    } catch (const std::invalid_argument& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return WrongUse;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return Failed;
    }
}
