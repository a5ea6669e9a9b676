// Makes one setup program of a description (description.h):
//
//     build_setup DESCRIPTION SETUP-FILE FOLDER...
//
// The folders hold what the description names, the program "setup" and the front of it all, "front.sh".
#include <cstdio>
#include <filesystem>

#include "installer/builder/archive_writer.h"
#include "installer/builder/description.h"
#include "installer/script/messages.h"
#include "platform/system/files.h"

namespace fs = std::filesystem;
using namespace installer;

static std::string Read(const Texts& folders, const std::string& name) {
    for (const std::string& folder : folders) {
        if (auto content = ReadWholeFile(folder + "/" + name)) return std::move(*content);
    }
    throw std::runtime_error("There is no file \"" + name + "\".");
}

static void Build(const std::string& description, const fs::path& file, const Texts& folders) {
    const SetupDescription setup = ReadDescription(description, folders);
    const std::string data = file.string() + ".res", package = file.string() + ".msi",
                      packed = file.string() + ".tgz";
    WriteSupportArchive(data, setup);
    WritePackage(package, setup);
    WriteWebMedia(file.parent_path(), setup);

    ArchiveWriter archive(packed);
    archive.Add("setup", Read(folders, "setup") + WritePayload(setup.payload), true);
    archive.Add("setup.res", ReadWholeFile(data).value());
    archive.Add("setup.msi", ReadWholeFile(package).value());
    for (const auto& [name, content] : setup.setupFiles) archive.Add(name, content);
    archive.Close();

    if (!WriteWholeFile(file.string(), Read(folders, "front.sh") + ReadWholeFile(packed).value()))
        throw std::runtime_error("The setup can't be written.");
    fs::permissions(file, fs::perms{0755});
    for (const std::string& part : {data, package, packed}) fs::remove(part);
}

int main(int count, char** arguments) {
    if (count < 4) {
        std::fputs("Say \"build_setup DESCRIPTION SETUP-FILE FOLDER...\".\n", stderr);
        return 2;
    }
    try {
        Texts paths;
        for (int i = 1; i < count; ++i) paths.push_back(fs::absolute(arguments[i]));
        Build(paths[0], paths[1], Texts(paths.begin() + 2, paths.end()));
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
