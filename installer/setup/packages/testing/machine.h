// The whole machine, as tests compare it before and after: all that lies under the root folder.
#pragma once

#include <filesystem>
#include <fstream>
#include <map>
#include <string>
#include <vector>

#include "platform/system/paths.h"

namespace installer::testing {

using Machine = std::map<std::string, std::string>;  // contents by path

inline Machine Snapshot() {
    Machine files;
    const std::filesystem::path root = RootFolder();
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root)) {
        std::string content = "(folder)";
        if (entry.is_regular_file()) {
            std::ifstream file(entry.path(), std::ios::binary);
            content.assign(std::istreambuf_iterator<char>(file), {});
        }
        files[std::filesystem::relative(entry.path(), root)] = content;
    }
    return files;
}

// What differs, by name: a whole map is no message.
inline std::vector<std::string> Differences(const Machine& before, const Machine& after) {
    std::vector<std::string> names;
    for (const auto& [name, content] : before) {
        if (!after.contains(name)) names.push_back("missing " + name);
    }
    for (const auto& [name, content] : after) {
        const auto old = before.find(name);
        if (old == before.end()) names.push_back("new " + name);
        if (old != before.end() && old->second != content) names.push_back("changed " + name);
    }
    return names;
}

}  // namespace installer::testing
