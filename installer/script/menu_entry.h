// Files by which this machine starts programs: in its desktops' menus and at log-on.
#pragma once

#include <string>
#include <vector>

namespace installer {

struct MenuEntry {
    std::string folder{}, name{}, program{}, arguments{}, workingFolder{}, description{};
    std::vector<std::string> others{};  // name and description in other languages: "de", ...
    std::string
        opens{};  // a kind of files ("image/tiff"): no entry in the menu, but what a double click on one starts
};

// The desktop shows no entry of the setup itself to those who can't start it, and opens documents with their programs.
std::string MenuEntryText(const MenuEntry& entry, bool isSetup, bool isDocument);

// What terminals start by name lies in these folders: a link in place of an entry, or a script when it has arguments.
bool IsForCommands(const std::string& folder);
std::string CommandText(const MenuEntry& entry);  // the script's line, or the program alone

std::string OneLine(std::string text);

}  // namespace installer
