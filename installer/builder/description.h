// A whole setup, described in one readable file: the product, its files and the installation script.
//
//     Title         | Document Scanning
//     Support Files | pages/welcome.dfm pages/welcome.dfm.kzef
//
//     Define Component | Scan engine | TRUE | Scans pages into files.
//     Install Files    | lynx.dll wkfiles.dll | Scan engine | $TARGETDIR$
//
// One row a line, columns divided by "|"; "#" starts a remark. A value with a "|" stands in quotes ("a|b"), as far as it has
// none there already (-c "ls | wc"). Rows about the product (see description.cpp
// for their names) may stand anywhere; all others are the script's statements (installer/statements/README.md) in their order. "Install Files"
// names its files, the component whose size they count to, and their folder. Behind a "Web Media Block" the
// files go into an archive of that name, which the setup fetches from the block's addresses when it needs
// them, and which "Web Setup | TRUE" keeps for repairs. "Plug-In | Greet | greeter.dll" makes "Greet" a
// statement that this library runs; it stands in front of its first use.
#pragma once

#include <map>
#include <string>

#include "installer/setup/packages/table.h"
#include "installer/setup/payload/payload.h"

namespace installer {

struct SetupDescription {
    Payload payload;
    PackageTable package;
    std::map<std::string, std::string> contents;  // by digest: the package's files
    std::map<std::string, std::map<std::string, std::string>>
        webMedia;                                     // by block: the files that come later
    std::map<std::string, std::string> supportFiles;  // by name: content
    std::map<std::string, std::string> setupFiles;    // the same for those beside the setup program
};

std::string ReadFrom(const Texts& folders,
                     const std::string& file);  // the first of that name; throws without one

// Files are looked for in `folders`, in their order. Throws std::runtime_error with the line that is wrong.
SetupDescription ReadDescription(const std::string& file, const Texts& folders);

// The installation data (".res") and the package (".msi").
void WriteSupportArchive(const std::string& file, const SetupDescription& setup);
void WritePackage(const std::string& file, const SetupDescription& setup);
void WriteWebMedia(const std::string& folder, const SetupDescription& setup);  // "BLOCK.7zip"

// Makes the description one of a patch for what `package` installs, and writes that (".msp").
void WritePatch(const std::string& file, SetupDescription& setup, const std::string& package);

}  // namespace installer
