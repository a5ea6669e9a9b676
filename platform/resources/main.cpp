// rc [-I folder]... script output
//
// Compiles a resource script. Beside the output it writes a list of the files that the script took in
// (output.d), by which the build knows when to do it again.
#include <fstream>
#include <iostream>

#include "platform/resources/statements.h"

namespace fs = std::filesystem;

namespace {

void WriteFile(const fs::path& file, const auto& content) {
    std::ofstream stream(file, std::ios::binary);
    stream.write(reinterpret_cast<const char*>(content.data()), static_cast<std::streamsize>(content.size()));
    stream.close();
    if (!stream) throw std::runtime_error("can't write " + file.string());
}

std::string Dependencies(const fs::path& output, const std::set<fs::path>& files) {
    std::string text = output.string() + ":";
    for (const fs::path& file : files) {
        text += " \\\n ";
        for (const char c : file.string()) text += c == ' ' ? std::string("\\ ") : std::string(1, c);
    }
    return text + "\n";
}

void Compile(const std::vector<std::string>& arguments) {
    std::vector<fs::path> folders;
    std::vector<fs::path> files;
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        if (arguments[i] == "-I" && i + 1 < arguments.size()) {
            folders.push_back(arguments[++i]);
        } else {
            files.push_back(arguments[i]);
        }
    }
    if (files.size() != 2) throw std::runtime_error("usage: rc [-I folder]... script output");

    ScriptSource source(folders);
    source.ReadHeader(source.Find("platform/resources/standard.h", {files[0].string(), 1}));
    WriteFile(files[1], CompileScript(source, files[0]));
    WriteFile(files[1].string() + ".d", Dependencies(files[1], source.FilesRead()));
}

}  // namespace

int main(int count, char** arguments) {
    try {
        Compile({arguments + 1, arguments + count});
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
