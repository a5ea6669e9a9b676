// Files and folders: what is there, how new it is, and how much room is left.
#include "installer/script/files.h"
#include "installer/script/libraries.h"
#include "installer/script/machine.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "installer/statements/versions.h"
#include "platform/system/files.h"
#include "platform/system/ini_file.h"
#include "platform/system/registry_store.h"

namespace installer {

static void DoesFileExist(Call& call) {
    // Parameter 3 chooses which of the two is looked for. That there is none is an answer and no
    // failure, so Fail isn't called.
    const std::string file = call.Text(2);
    call.Store(1, BoolToText(call.IsTrue(3) ? FileExists(file) : FolderExists(file)));
}

static void GetTemporaryFile(Call& call) {
    char file[MAX_PATH] = {};
    const std::string folder = call.variables.GetVariable("TEMPDIR");
    // With 0 as its number GetTempFileName chooses a free name and makes the file itself, so the
    // name is taken before the script gets it. When it returns 0, nothing is stored.
    if (GetTempFileName(folder.c_str(), "kze", 0, file) == 0) {
        return call.Fail("There can be no file in \"" + folder + "\".");
    }
    call.Store(1, file);
}

static void GetIniSetting(Call& call) {
    const std::string file = call.Text(2);
    const std::string section = call.Text(3);
    const std::string key = call.Text(4);
    // A name without a folder is looked for in the Windows folder: "a.ini" becomes
    // "C:\Windows\a.ini" when that is where Windows lies.
    const std::string path = FolderOf(file).empty() ? WindowsFolder() + "\\" + file : file;
    // A file that can't be read counts as an empty one, so each of its values is an empty text.
    const IniFile settings(FileText(ReadText(path).value_or("")).text);  // in the letters that it has
    const bool isNamed = !section.empty() && !key.empty();
    // The variable is set in any case. Without a section or a key nothing is searched, and the
    // answer is empty, as it is for a key that isn't there.
    call.Store(1, isNamed ? WithoutQuotes(settings.Find(section, key).value_or("")) : "");
}

// --- Versions ---

static void GetVersion(Call& call) {
    const std::string file = call.Text(1);
    const std::optional<FileVersion> found = FindFileVersion(file);
    std::string version;
    for (const WORD part : found.value_or(FileVersion())) {
        version += (version.empty() ? "" : ".") + std::to_string(part);
    }
    call.Store(2, version);
    if (!found) call.Fail("\"" + file + "\" has no version.");
}

static void IsVersionHigher(Call& call) {
    // A file whose version can't be found takes part in the comparison with a default FileVersion;
    // it is no failure here.
    const auto versionOf = [&](int parameter) {
        return FindFileVersion(call.Text(parameter)).value_or(FileVersion());
    };
    const FileVersion other = call.IsTrue(3) ? versionOf(4) : ParseVersion(call.Text(5));
    call.Store(1, BoolToText(versionOf(2) > other));
}

// --- Room ---

static void GetDiskSpace(Call& call) {
    const std::string wanted = call.Text(2);
    // The folder may not have been made yet, so the volume is asked for at the nearest one.
    const std::string folder = NearestFolder(wanted);
    ULARGE_INTEGER free{}, total{};
    // For an empty folder the system isn't asked, and both numbers stay 0. That 0 is stored before
    // Fail, so the script always finds a number. What is free is what this user may still fill,
    // which a quota can make less than the volume has.
    const bool isKnown = !folder.empty() && GetDiskFreeSpaceEx(folder.c_str(), &free, &total, nullptr);
    call.Store(1, std::to_string(call.IsTrue(3) ? free.QuadPart : total.QuadPart));
    if (!isKnown) call.Fail("There is no volume for \"" + wanted + "\".");
}

// --- All files that fit a pattern ---

// Shows where the search is. Nobody knows how long it takes, so the bar fills again and again.
static WalkStep Follow(Progress& progress, const std::stop_token& stop = {}) {
    // The position lives in the function itself and goes from 0 to 100 and then back to 0, as 101
    // % 101 is 0. Progress is held by reference and must outlive the walk. False ends the walk;
    // without a token of its own, as DeleteFiles calls it, a stop is never seen.
    return [&progress, stop, position = 0](const std::string& path) mutable {
        progress.SetProgressValues(path, position);
        position = (position + 1) % 101;
        return !stop.stop_requested();
    };
}

static void FindFiles(Call& call) {
    const std::string mask = call.Text(1);
    const bool recurse = call.IsTrue(2);
    const bool folders = call.IsTrue(3);
    // The parameters are read before the worker begins, which then needs only these copies. It
    // gets the stop token, so that a cancel can end a search over a whole disk.
    const Texts found = call.RunWorker<Texts>([&](std::stop_token stop) {
        return FindAllFiles(mask, recurse, folders, Follow(call.engine.host.progress, stop));
    });
    // Whatever the search has returned is stored first, also when it was stopped; Fail then says
    // that the list can't be relied on to be complete.
    call.Store(4, DelimitedText(found, '|'));
    if (call.IsStopRequested()) call.Fail("The search has been stopped.");
}

static void DeleteFiles(Call& call) {
    const std::string mask = call.Text(1);
    // A variable that turns out empty can shorten a mask until it means a whole drive. This and
    // the links are looked at before the worker starts, so that nothing is gone when one of them
    // refuses.
    if (MeansWholeDrive(mask)) return call.Fail("\"" + mask + "\" names no folder.");
    RefuseLinksTo(FolderOf(mask));
    // Deleting doesn't look at the stop token and runs to its end even after a cancel, so that no
    // half of the files stays behind.
    const Texts left = call.RunWorker<Texts>(
        [&](std::stop_token) { return DeleteAllFiles(mask, Follow(call.engine.host.progress)); },
        WorkEnds::ByItself);
    if (!left.empty()) return call.Fail("\"" + left.front() + "\" can't be deleted.");
    call.Tell("Nothing is left of \"" + mask + "\".");
}

// --- Libraries ---

static void Register(Call& call) {
    call.KeepOthersOut();
    const std::string file = call.Text(1);
    const bool registers = call.IsTrue(2), isForAll = call.variables.IsTrue("ALLUSERS");
    const std::string wanted = registers ? "registered" : "unregistered";
    const bool isProgram = EqualNoCase(FileExtNoDot(file), "exe");  // it registers in a process of its own
    // An administrator who registers for himself alone first takes back what was registered for
    // all. The result doesn't matter, since there may have been nothing. A program is left out, as
    // it would be started once more for this. The braces end the first scope before the next one
    // begins.
    if (registers && !isForAll && !isProgram && IsAdministrator()) {
        const ForAllUsers scope(true);  // who had it from an earlier run has it no more
        RegisterLibrary(file, false);
    }
    // Taking back always goes for all users, whatever ALLUSERS says.
    const ForAllUsers scope(isForAll || !registers);
    const HRESULT result = RegisterLibrary(file, registers);
    // Only 0 counts as success. The answer is stored before Fail, so the script can look at it in
    // either case.
    call.Store(3, BoolToText(result == 0));
    if (result != 0) return call.Fail(WithReason("\"" + file + "\" can't be " + wanted + ".", result));
    call.Tell("\"" + file + "\" is " + wanted + ".");
}

const Statements& FileStatements() {
    // The order of the parameters is what the functions count by: "Check Disk Space" has its BYTES
    // first, hence Store(1), and "free" third, hence IsTrue(3).
    static const Statements rows{
        {.name = "Does File/Folder Exist",
         .does = "TRUE when there is such a file, or such a folder.",
         .parameters = {result("ANSWER"), path("file or folder"), yesNo("is a file")},
         .run = DoesFileExist},
        {.name = "Get Temporary File",
         .does = "Makes an empty file in TEMPDIR.",
         .parameters = {result("FILE")},
         .run = GetTemporaryFile},
        {.name = "Get INI File Settings",
         .does = "A value of a settings file.",
         .parameters = {result("VALUE"), path("file"), normal("section"), normal("key")},
         .run = GetIniSetting},
        {.name = "Get File Version",
         .does = "As in \"1.2.0.0\".",
         .parameters = {path("file"), result("VERSION")},
         .run = GetVersion},
        {.name = "Check File Version",
         .does = "TRUE when a file is newer than another one, or than a version.",
         .parameters = {result("ANSWER"), path("file"), yesNo("than a file"), path("other file"),
                        text("version")},
         .run = IsVersionHigher},
        {.name = "Check Disk Space",
         .does = "The bytes that are free, or all, where a folder lies or will lie.",
         .parameters = {result.Required()("BYTES"), path("folder"), yesNo("free")},
         .run = GetDiskSpace},
        {.name = "Find All Files",
         .does = "A list with \"|\" between its paths.",
         .parameters = {path("files"), yesNo("in subfolders, too"), yesNo("folders, too"),
                        result.Required()("FOUND")},
         .run = FindFiles},
        {.name = "Delete Files Recursive",
         .does = "Deletes them at once, in all subfolders, too. Folders that fit go when they are empty, and "
                 "so do those that are empty only by that.",
         .parameters = {doomed("files")},
         .run = DeleteFiles},
        {.name = "Register Library",
         .does = "Lets a library register its classes, or take them back.",
         .parameters = {path("library"), yesNo("registers"), result("ANSWER")},
         .run = Register},
    };
    return rows;
}

}  // namespace installer
