// Makes one setup program of a description (description.h):
//
//     build_setup [--patch EARLIER-SETUP | --light] DESCRIPTION SETUP-FILE FOLDER...
//
// With --patch it brings only what the earlier setup doesn't have. The script then begins with the rows that are new or have
// changed, "Apply Patch" and "Terminate Install"; behind them stand those of the earlier setup, with what their files hold now.
//
// With --light it makes the data of one that "Run Light Mode Setup" starts, and three kinds of files beside them that have to
// stay there: NAME.res, NAME.msi and, where there are translations, "lang.loc".
//
// The folders hold what the description names, the program "setup" with its libraries beside it, and the front of it all,
// "front.sh", with "needed_libraries": the build's "modules" and "installer/builder" have these.
#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "installer/builder/archive_writer.h"
#include "installer/builder/description.h"
#include "installer/script/programs.h"
#include "installer/script/texts.h"
#include "installer/setup/media/archive.h"
#include "platform/system/files.h"

namespace fs = std::filesystem;
using namespace installer;

// The package of a setup that this program has made.
static std::string PackageIn(const std::string& setup, const std::string& scratch) {
    const std::string file = ReadWholeFile(setup).value_or("");
    WriteWholeFile(scratch, file.substr(std::min(file.find("\x1F\x8B"), file.size())));  // behind its front
    ArchiveReader archive(scratch, "");
    while (const auto entry = archive.Next()) {
        if (entry->name == "setup.msi") return archive.ReadAll();
    }
    throw std::runtime_error("\"" + setup + "\" has no package.");
}

// With its libraries beside it: a setup that has been made may have this name, too.
static std::string FindProgram(const Texts& folders) {
    for (const std::string& folder : folders)
        if (!FindIn({folder}, "setup").empty() && !FindIn({folder}, "libplatform_system.so").empty())
            return folder + "/setup";
    throw std::runtime_error("There is no program \"setup\" with its libraries.");
}

// What the setup program itself needs: its own libraries, and a list of the system's for its front, with their packages.
static void AddLibraries(SetupDescription& setup, const fs::path& program, const Texts& folders,
                         const std::string& scratch) {
    Texts programs{program};
    for (const auto& entry : fs::directory_iterator(program.parent_path())) {
        const std::string name = entry.path().filename();
        if (!name.starts_with("libplatform_") || entry.path().extension() != ".so") continue;
        setup.setupFiles[name] = ReadWholeFile(entry.path().string()).value();
        programs.push_back(entry.path());
    }
    const std::string list = FindIn(folders, "libraries.txt");
    if (list.empty()) {
        std::string arguments =
            QuoteArgument(FindIn(folders, "needed_libraries")) + " " + QuoteArgument(scratch);
        for (const std::string& each : programs) arguments += " " + QuoteArgument(each);
        if (ShellExecuteWait("/bin/sh", arguments, false, true) != 0)
            throw std::runtime_error("What the setup needs from the system can't be found out.");
    }
    setup.setupFiles["libraries.txt"] = ReadWholeFile(list.empty() ? scratch : list).value_or("");
    fs::remove(scratch);
}

static void Build(const std::string& description, const fs::path& file, const Texts& folders,
                  const std::string& earlierSetup) {
    SetupDescription setup = ReadDescription(description, folders);
    const bool isPatch = !earlierSetup.empty();
    const std::string data = file.string() + ".res", package = file.string() + ".msi",
                      packed = file.string() + ".tgz";
    if (isPatch) {
        WriteWholeFile(package, PackageIn(earlierSetup, packed));
        WritePatch(package, setup, package);
    } else {
        WritePackage(package, setup);
    }
    const std::string program = FindProgram(folders);
    AddLibraries(setup, program, folders, packed);
    WriteSupportArchive(data, setup);
    WriteWebMedia(file.parent_path(), setup);

    ArchiveWriter archive(packed);
    archive.Add("setup", ReadWholeFile(program).value() + WritePayload(setup.payload), true);
    archive.Add("setup.res", ReadWholeFile(data).value());
    archive.Add(isPatch ? "setup.msp" : "setup.msi", ReadWholeFile(package).value());
    for (const auto& [name, content] : setup.setupFiles) archive.Add(name, content);
    archive.Close();

    if (!WriteWholeFile(file.string(), ReadFrom(folders, "front.sh") + ReadWholeFile(packed).value()))
        throw std::runtime_error("The setup can't be written.");
    fs::permissions(file, fs::perms{0755});
    for (const std::string& part : {data, package, packed}) fs::remove(part);
}

// For "Run Light Mode Setup": the running setup lends its program, so these are the data alone, with their files beside.
static void BuildLight(const std::string& description, const fs::path& file, const Texts& folders) {
    if (const std::string end = file.extension(); end != "" && end != ".exe")
        throw std::runtime_error("Please name the file without \"" + end +
                                 "\": setups keep other data under such names.");
    const SetupDescription setup = ReadDescription(description, folders);
    const std::string folder = file.parent_path().string() + "/", base = folder + file.stem().string();
    WriteSupportArchive(base + ".res", setup);
    WritePackage(base + ".msi", setup);
    WriteWebMedia(folder, setup);
    bool isWritten = WriteWholeFile(file.string(), WritePayload(setup.payload));
    for (const auto& [name, content] : setup.setupFiles)
        isWritten = WriteWholeFile(folder + name, content) && isWritten;
    if (!isWritten) throw std::runtime_error("The setup can't be written.");
}

int main(int count, char** arguments) {
    const std::string_view option = count > 1 ? arguments[1] : "";
    const bool isPatch = option == "--patch", isLight = option == "--light";
    const int first = isPatch ? 3 : isLight ? 2 : 1;
    if (count < first + 3) {
        std::fputs(
            "Say \"build_setup [--patch EARLIER-SETUP | --light] DESCRIPTION SETUP-FILE FOLDER...\".\n",
            stderr);
        return 2;
    }
    try {
        Texts paths;
        for (int i = first; i < count; ++i) paths.push_back(fs::absolute(arguments[i]));
        const Texts folders(paths.begin() + 2, paths.end());
        if (isLight)
            BuildLight(paths[0], paths[1], folders);
        else
            Build(paths[0], paths[1], folders, isPatch ? fs::absolute(arguments[2]).string() : "");
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
