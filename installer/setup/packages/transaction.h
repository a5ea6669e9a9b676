// Changes to files, folders and the registry that happen as a whole or not at all, whatever ends the process.
//
// Everything new is written beside its place first ("NAME.~new"), so a full disk shows before anything has
// changed. Then what is there is put aside ("NAME.~old") and the new takes its place. A journal says from the
// start how to undo all this; renaming it is the moment from which the changes hold.
#pragma once

#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "installer/setup/packages/products.h"
#include "platform/system/held_path.h"

namespace installer {

struct DiskFull : std::runtime_error {  // tells the file's path alone
    using std::runtime_error::runtime_error;
};

struct Changes {
    struct Value {
        RegistryPlace place;
        std::optional<RegistryData> data;  // none: the value goes away
    };
    std::map<std::string, ContentFile, LessNoCase> files;  // those without a digest go away
    std::vector<Value> values;
    Texts folders;  // to be there
    bool isForAll = false;
    Texts foreignFiles;  // among those above: the user's own, to be asked about
    Texts unsafe;        // patterns whose files stay: where others can write, root deletes none
    // Removed at the end if they are empty by then.
    std::set<std::string, LessNoCase> leftFolders;
    std::set<RegistryPlace, ByPlace> leftKeys;
};

// Where the new files' contents are, by digest.
struct ContentSources {
    std::map<std::string, std::string> texts;
    std::map<std::string, std::string> files;
    Texts packages;

    // Gives each wanted content once. `wanted` has a file for each digest, to name it when there is no
    // content.
    using Take = std::function<void(const std::string& digest, const std::string& content)>;
    void Read(std::map<std::string, std::string> wanted, const Take& take) const;
};

// What a file may be used for and by whom: now (one that isn't there is ours, and without rights), and once it is changed.
FileAccess AccessOf(const std::string& place);
unsigned RightsFor(const std::string& place, const ContentFile& file, bool isForAll);

// Folders and keys that aren't there yet, from the top down.
std::set<std::string, LessNoCase> MissingFolders(const Changes& changes);
std::set<RegistryPlace, ByPlace> MissingKeys(const Changes& changes);

// From the first look on, whatever others put in their places.
class HeldFolders {
  public:
    std::string Name(const std::string& place);  // of a file or folder in one of them

  private:
    std::map<std::string, HeldPath> folders_;
};

// Undoes or finishes what an ended process has left behind. Throws when that isn't possible yet.
void MendBrokenRun(HeldFolders folders = {});

class Transaction {
  public:
    explicit Transaction(const Changes& changes);
    ~Transaction();  // undoes what hasn't been finished
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;

    // `step` is told each file's path before something happens to it; it may throw. After DiskFull it can be
    // tried again.
    using Step = std::function<void(const std::string& path)>;
    void WriteNewFiles(const ContentSources& sources, const Step& step);
    void Apply(const Step& step);  // told of those that go away
    void Finish();

  private:
    struct File {
        std::string place;  // a path of this machine
        std::string held;   // the same in its folder, to work with
        ContentFile content;
        bool isThere;
    };

    void WriteJournal(const std::set<std::string, LessNoCase>& newFolders);

    const Changes& changes_;
    HeldFolders folders_;
    std::vector<File> files_;
    bool isFinished_ = false;
};

}  // namespace installer
