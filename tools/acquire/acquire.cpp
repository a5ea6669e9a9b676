// Scans into bitmap files without a driver: a small program that shows how others call the scanner engines.
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "platform/scsi/closed_files.h"
#include "platform/system/command_line.h"
#include "platform/system/page_memory.h"
#include "platform/system/paths.h"
#include "platform/system/writable.h"
#include "tools/acquire/badger_scan.h"
#include "tools/acquire/twain_scan.h"

namespace {

namespace fs = std::filesystem;

const char helpText[] = R"text(Scans what lies in the scanner, each side into a bitmap file of its own.

  acquire ENGINE [options]

  ENGINE           the library that knows the scanner: shrew (SCSI), tenrec or dormouse (USB), badger (cheques);
                   or twain, for the TWAIN source of this computer

  --folder FOLDER  where the files go; it is made when it isn't there (otherwise the current folder)
  --grey           in gray, and
  --colour         in color, instead of black and white
  --dpi NUMBER     dots per inch, 300 unless you say otherwise (cheques: 100 or 200)
  --glass          what lies on the glass, instead of the sheets in the feeder
  --both-sides     both sides of each sheet
  --settings       opens the window of the TWAIN source first
  --help           this text
)text";

struct Options {
    ScanWish wish;
    std::string folder = ".";
    bool wantsHelp = false;
};

// Text that doesn't begin with a number becomes 0 in atoi, falls below the lowest value and is
// refused with the same message.
int ReadResolution(const std::string& text) {
    constexpr int lowest = 50, highest = 1200;
    const int number = std::atoi(text.c_str());
    if (number < lowest || number > highest)
        throw std::invalid_argument("\"" + text + "\" isn't a number of dots from 50 to 1200.");
    return number;
}

// Rules that involve two options are checked after all words are read, since options may come in
// any order. What breaks them is thrown as invalid_argument, which main answers with the hint at
// --help and the exit code 2.
Options ReadOptions(const std::vector<std::string>& arguments) {
    Options options;
    ScanWish& wish = options.wish;
    // 0 means that no resolution was given. The default depends on the engine, which may not be
    // known yet.
    wish.dotsPerInch = 0;
    // Refuses a word with a dash, so a mistyped option isn't taken for an engine, and refuses a
    // second engine.
    const auto takeEngine = [&](const std::string& word) {
        if (word.starts_with("-") || !wish.engine.empty()) return false;
        wish.engine = word;
        return true;
    };
    const auto takeResolution = [&](const std::string& text) {
        wish.dotsPerInch = ReadResolution(text);
        return true;
    };
    const CommandOption rows[] = {
        {"", takeEngine},
        {"--folder", &options.folder},
        {"--grey", [&] { wish.bits = 8; }},
        {"--colour", [&] { wish.bits = 24; }},
        {"--dpi", takeResolution},
        {"--glass", &wish.fromGlass},
        {"--both-sides", &wish.bothSides},
        {"--settings", &wish.showsSettings},
        {"--help", &options.wantsHelp},
    };
    ReadCommandLine(arguments, rows);
    // Help needs no engine.
    if (wish.engine.empty() && !options.wantsHelp) throw std::invalid_argument("Which engine?");
    const bool wantsCheques = wish.engine == "badger";
    // A plain "acquire badger" gets 200, one of the two resolutions that SetUp accepts; 300 would
    // be refused there.
    if (wish.dotsPerInch == 0) wish.dotsPerInch = wantsCheques ? 200 : 300;
    if (wish.showsSettings && wish.engine != "twain")
        throw std::invalid_argument("Only TWAIN sources have a window for settings.");
    if (wish.fromGlass && wish.bothSides) throw std::invalid_argument("The glass sees one side only.");
    return options;
}

fs::path Save(const PixelRows& page, int dotsPerInch, const fs::path& folder) {
    static int lastNumber = 0;
    // Size and packing are given the same flag; change both together, or the buffer won't fit what
    // is written into it.
    PageBytes bytes(PackedDibSize(page, true));
    PackDib(page, dotsPerInch, true, bytes);
    const auto path = WriteNumberedFile(folder.string(), "bmp", lastNumber,
                                        {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    if (!path) throw std::runtime_error("No page can be written into \"" + folder.string() + "\".");
    return *path;
}

// Picks the function for the engine and gives it a callback that saves each page as it comes.
// Pages that were saved before an error stay in the folder.
int Scan(const Options& options) {
    // With an error code, exists() answers false instead of throwing, so this message is the one
    // that is shown.
    if (std::error_code closed; !fs::exists(RootFolder(), closed))
        throw std::runtime_error("The folder \"" + RootFolder() + "\" can't be created.");
    fs::create_directories(options.folder);
    int pages = 0;
    bool isCancelled = false;
    // Names other than these two go to ScanWithEngine. The three functions must keep one
    // signature, or this choice doesn't compile.
    const auto scan = options.wish.engine == "badger"  ? ScanCheques
                      : options.wish.engine == "twain" ? ScanWithTwain
                                                       : ScanWithEngine;
    const auto save = [&](const PixelRows& page, int dotsPerInch) {
        const fs::path path = Save(page, dotsPerInch, options.folder);
        const char* kind = page.bits == 1 ? "black and white" : page.bits == 24 ? "color" : "gray";
        // The count goes up after Save has returned, so a page that couldn't be written isn't
        // counted.
        std::printf("Page %d: %s, %d x %d pixels, %s\n", ++pages, path.lexically_normal().c_str(), page.width,
                    page.lines, kind);
        // Into a pipe, output would otherwise wait in the buffer; this way each page is reported
        // when it is done.
        std::fflush(stdout);
    };
    try {
        scan(options.wish, save);
    } catch (const Cancelled&) {
        // Cancelling isn't a failure: the pages so far are counted, and even with none the program
        // returns 0.
        isCancelled = true;
    }
    if (pages == 0 && !isCancelled) throw std::runtime_error("There was no paper in the scanner.");
    std::printf("%d page%s scanned.\n", pages, pages == 1 ? "" : "s");
    return 0;
}

}  // namespace

// Exit codes are 0 for success or help, 1 for a failed scan and 2 for a wrong command line.
int main(int count, char** arguments) {
    constexpr int failed = 1, wrongUse = 2;
    try {
        const Options options = ReadOptions({arguments + 1, arguments + count});
        if (!options.wantsHelp) return Scan(options);
        std::fputs(helpText, stdout);
        return 0;
    } catch (const std::invalid_argument& error) {
        // This handler has to stand before the one for std::exception, from which invalid_argument
        // descends.
        std::fprintf(stderr, "%s \"acquire --help\" lists what there is.\n", error.what());
        return wrongUse;
    } catch (const std::exception& error) {
        const std::string command = CommandThatOpensScanner();
        // If no scanner was found but there is a command that would open one, the missing right is
        // the likelier cause, so just the command is shown. Other errors are printed in either
        // case, and so is NoScanner when there is no such command.
        const bool isReached = !dynamic_cast<const NoScanner*>(&error);
        if (isReached || command.empty()) std::fprintf(stderr, "%s\n", error.what());
        if (!command.empty())
            std::fprintf(stderr, "You are not allowed to use this scanner. This command allows it:\n%s\n",
                         command.c_str());
        return failed;
    }
}
