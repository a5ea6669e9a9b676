// What a product has on the machine, or is to have by its package and the installation script.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "installer/script/host.h"
#include "installer/setup/packages/registry_values.h"
#include "installer/setup/packages/table.h"
#include "platform/system/text.h"

namespace installer {

struct FileAccess {
    unsigned owner, group, rights;  // as chown and chmod have them
};

struct ContentFile {
    std::string digest;
    bool isProgram = false;
    bool isPrivate = false;  // for whom it was before, or its user alone, even in a product for all users
    std::optional<FileAccess> source{};  // of a private file whose content it has: whoever can read that one
};

struct IniPlace {
    std::string file, section, key;
};

struct LocalFiles {  // that are on the machine already
    std::string pattern;
    std::string target;  // a folder, with its closing backslash
    bool isMove = false;
};

struct ServiceControl {
    std::string service, action;  // "start", "stop" or "delete"
};

// For terminals: their files, and what they start.
using Commands = std::map<std::string, std::string, LessNoCase>;

struct Contents {
    bool isForAll = false;  // all users may read the files and start the programs
    std::map<std::string, ContentFile, LessNoCase> files;
    std::set<std::string, LessNoCase> folders;  // stay even when they are empty
    std::map<RegistryPlace, RegistryData, ByPlace> values;
    std::map<IniPlace, std::string, ByPlace> iniValues;
    std::vector<LocalFiles> copies;
    std::vector<ServiceControl> controls;
    Commands commands;
    Texts deletions;                              // patterns, for now
    std::set<std::string, LessNoCase> leftovers;  // patterns, for the product's removal
    std::map<std::string, std::string> texts;     // by digest: files that the package has no content for
    Texts remarks;  // for the log: what this machine can't do, or needs more for
};

// The rows that the script has switched on in this run; when there are none, those of earlier runs.
Contents ChooseContents(const PackageTable& table, const PackageRun& run);

}  // namespace installer
