// A whole setup, described in one readable file: the product, its files and the installation script.
//
//     Title   | Page Counter
//     Version | 1.0
//
//     Define Component | Counter | TRUE | Counts pages.
//     Install Files    | counter readme.txt | Counter | $TARGETDIR$
//     Set Variable     | RESULT |
//     Apply Changes    | | RESULT | $REMOVE$ | FALSE
//     If | RESULT | <> | COMPLETE
//         Terminate with Exit Code | 1
//     End
//
// REMOVE is TRUE when the user removes the product. He knows it by its title, and setups by its "Product Code", a GUID that
// stays the same in all versions; without that row it comes from the title.
//
// One row a line, columns divided by "|"; "#" starts a remark. A value with a "|" stands in quotes ("a|b"), as far as it has
// none there already (-c "ls | wc"). Rows about the product (see description.cpp for their names) may stand anywhere; all
// others are the script's statements (installer/statements/README.md) in their order. "Install Files" names its files, the
// component whose size they count to, and their folder. Behind a "Web Media Block" the files go into an archive of that name,
// which the setup fetches from the block's addresses when it needs them, and which "Web Setup | TRUE" keeps for repairs.
// "Web Password | BLOCK | WORD" encrypts it.
// "Support Files" are pages, texts and what else the script finds in SUPPORTDIR. "Plug-In | Greet | greeter.dll" makes
// "Greet" a statement that this library runs; it stands in front of its first use.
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

// The first of that name; empty when there is none, or as content: throws.
std::string FindIn(const Texts& folders, const std::string& file);
std::string ReadFrom(const Texts& folders, const std::string& file);

// Files are looked for in `folders`, in their order. Throws std::runtime_error with the line that is wrong.
SetupDescription ReadDescription(const std::string& file, const Texts& folders);

// The installation data (".res") and the package (".msi").
void WriteSupportArchive(const std::string& file, const SetupDescription& setup);
void WritePackage(const std::string& file, const SetupDescription& setup);
void WriteWebMedia(const std::string& folder, const SetupDescription& setup);  // "BLOCK.7zip"

// Makes the description one of a patch for what `package` installs, and writes that (".msp").
void WritePatch(const std::string& file, SetupDescription& setup, const std::string& package);

}  // namespace installer
