// An installation script as the build tool leaves it, and what else it tells about the product.
#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/system/text.h"

namespace installer {

using Texts = std::vector<std::string>;
using Pairs = std::vector<std::pair<std::string, std::string>>;

// The lists that stand in the payload. The first three and the last run side by side, one entry a statement.
struct ScriptLists {
    Texts names;
    Texts identifiers;              // the keys of the parameters
    Texts flags;                    // "C": switched off
    std::vector<Texts> parameters;  // identifier, parameter 1, parameter 2 ..., next identifier ...
    Texts webMediaBlocks;           // what must be there before the statement runs; empty: nothing
};

class Script {
  public:
    explicit Script(ScriptLists lists);

    int Size() const { return static_cast<int>(lists_.names.size()); }
    const std::string& Name(int line) const { return lists_.names[line]; }
    const std::string& Identifier(int line) const;
    const std::string& WebMediaBlock(int line) const;
    bool IsOff(int line) const;
    int ParameterCount(int line) const;
    std::string Parameter(int line, int number) const;  // from 1; empty when the statement has no such one

  private:
    struct Place {
        int list = -1;
        std::size_t first = 0;
        int count = 0;
    };
    ScriptLists lists_;
    std::map<std::string, Place, LessNoCase> places_;  // of each identifier's parameters
};

// What the payload tells about the product.
struct Product {
    std::string code;      // GUID, also the name of its uninstall entry
    std::string revision;  // GUID of the package, also the name of the cache folder
    std::string title;
    std::string company;
    std::string contact;
    std::string helpLink;
    std::string updateLink;
    std::string comments;
    std::string version;
    Texts plugIns;            // names of the statements that plug-in libraries run
    Pairs webMediaPasswords;  // block name, or "offline" for all that have none; password
    int mediaMode = 0;        // 2: a web setup; 3: as one file
    Pairs componentSizes;     // component, bytes
    Texts placements;         // archive, file in it, folder for it; and so on
    bool asksLanguage = false;
    std::string defaultLanguage;
    Pairs commandHeaders;     // identifier of 8 hexadecimal digits, statement index
    Pairs compilerVariables;  // what "#NAME#" stands for

    bool IsWebSetup() const { return mediaMode == 2; }  // keeps its data in the cache folder
    std::string WebMediaPassword(const std::string& block) const;
};

}  // namespace installer
