// Packed data, and setups that run without a program of their own.
#include <filesystem>

#include "installer/script/appended_data.h"
#include "installer/script/files.h"
#include "installer/script/programs.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace installer {

// What the following statements take their data from.
static void SetWebMediaBlock(Call& call) {
    const std::string name = call.Raw(1);
    const Setup& setup = call.engine.setup;
    const std::string& folder = setup.mediaFolder.empty() ? setup.sourcesFolder : setup.mediaFolder;
    call.engine.webMedia = {SplitLines(call.Text(2)), AddBackslash(folder) + name + ".7zip",
                            call.engine.product.WebMediaPassword(name)};
}

static std::string CheckWebMediaBlock(const CheckedLine& line) {
    const std::string name = line.Parameter(1);
    if (name.empty()) return "";
    if (line.Parameter(2).empty()) return "Web Media Block must have at least one download URL";
    return IsPlainName(name) ? "" : "Web Media Block name must be a legal file name";
}

static void ExtractArchive(Call& call) {
    ArchiveJob job;
    job.archive = call.Text(1);
    job.folder = call.Text(2);
    job.password = call.Text(4);
    job.answerConflicts = call.IsTrue(5);
    job.keepPaths = call.IsTrue(6);
    job.others = call.OthersUseOf(job.folder);
    const auto error = call.RunWorker<std::string>(
        [&](std::stop_token stop) { return call.engine.host.media.ExtractArchive(job, stop); });
    call.Store(3, error.empty() ? "SUCCESS" : error);
    if (!error.empty()) call.Fail(error);
}

// The engine's libraries, beside a data file for as long as this lives. What had their names comes back.
class LentLibraries {
  public:
    LentLibraries(const Setup& setup, const std::string& folder) {
        std::error_code unknown;
        if (std::filesystem::equivalent(LinuxPath(setup.ProgramFolder()), LinuxPath(folder), unknown)) return;
        for (const std::string& file : setup.Libraries()) {
            copies_.push_back(folder + FileNameOf(file));
            MoveFile(copies_.back().c_str(), (copies_.back() + ".nox").c_str());
            ReplaceFile(file, copies_.back());
        }
    }
    ~LentLibraries() {
        for (const std::string& copy : copies_) {
            DeleteFile(copy.c_str());
            MoveFile((copy + ".nox").c_str(), copy.c_str());
        }
    }
    LentLibraries(const LentLibraries&) = delete;
    LentLibraries& operator=(const LentLibraries&) = delete;

  private:
    Texts copies_;
};

// Puts the engine in front of a data file for as long as that setup runs, and so waits for its end in any
// case.
static void RunLightModeSetup(Call& call) {
    const std::string file = call.Text(1), parameters = call.Text(3);
    call.Store(2, "-1");
    call.RefuseStartOfForeign(file);
    if (!AppendToStub(call.engine.setup.program, file))
        return call.Fail("\"" + file + "\" can't be made a setup program.");
    call.engine.ShowProgress();
    const int exitCode = call.RunWorker<int>(
        [&](std::stop_token) {
            const LentLibraries libraries(call.engine.setup, FolderOf(file));
            return ShellExecuteWait(file, parameters, true, true);
        },
        WorkEnds::ByItself);
    DeleteFile(file.c_str());
    MoveFile((file + ".nox").c_str(), file.c_str());
    call.Store(2, std::to_string(exitCode));
    if (exitCode == -1) return call.Fail("\"" + file + "\" can't be started.");
    call.Tell("\"" + file + "\" has ended with exit code " + std::to_string(exitCode) + ".");
}

const Statements& MediaStatements() {
    static const Statements rows{
        {.name = "Web Media Block",
         .does = "The files of the following \"Install Files\" come from the first of these addresses that "
                 "answers, up to the end of its branch (Else, End), the next block or one without a name.",
         .parameters = {raw("block"), text("addresses")},
         .run = SetWebMediaBlock,
         .check = CheckWebMediaBlock},
        {.name = "Extract 7Zip Archive",
         .does = "Unpacks an archive of any usual kind. The answer is SUCCESS or what went wrong.",
         .parameters = {path("archive"), path("folder"), result("ANSWER"), text("password"),
                        yesNo("replaces files"), yesNo("keeps folders")},
         .run = ExtractArchive},
        {.name = "Run Light Mode Setup",
         .does = "Runs a setup that comes without a program of its own, and waits for its end.",
         .parameters = {path("file"), result("CODE"), commandLine("arguments"), yesNo("not used")},
         .run = RunLightModeSetup},
    };
    return rows;
}

}  // namespace installer
