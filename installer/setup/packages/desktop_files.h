// What this machine's sessions and desktops read of an installed product, beside its menu entries.
#pragma once

#include <functional>
#include <set>
#include <string>

#include "installer/setup/packages/contents.h"
#include "platform/system/text.h"

namespace installer {

// Other systems don't tell "Path" from PATH; sessions here do, and find no program without it.
std::string SessionName(const std::string& name);
// A variable's value as files in "environment.d" have it. Folders are named as this machine's programs know them, and
// "%PATH%;C:\Tools" is a list of such. It has no empty entry, which would be the current folder, when the variable isn't set yet.
std::string SessionValue(const std::string& text);

// "image/tiff" of "tif"; empty for a kind of files that nobody knows here.
std::string KnownKind(const std::string& extension);
// The file that makes one known.
std::string KindText(const std::string& kind, const std::string& description, const std::string& extension);

// Desktops look for kinds of files, and for what opens them, in lists that their own tools make of what lies in these folders.
// What was made for the removed product alone, as `own` says, loses the lists, too.
using Folders = std::set<std::string, LessNoCase>;
void RefreshDesktopLists(const Folders& changed, const Folders& own);

// Terminals find a product's programs by links and scripts. They are a convenience: none takes the place of what is
// there, and one that can't be made is told and missing.
void ChangeCommands(const Commands& before, const Commands& after,
                    const std::function<void(const std::string& problem)>& tell);

}  // namespace installer
