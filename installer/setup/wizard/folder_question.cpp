/*
 * Lets the user pick a folder in the shell's dialog and returns its path, or nothing if there is
 * none. While the question is open, the process works in the nearest existing folder to the
 * suggested one.
 */
#include "installer/setup/wizard/folder_question.h"

#include "installer/script/files.h"
#include "platform/dialogs/common_dialogs.h"
#include "platform/system/paths.h"

namespace installer {

namespace {

// The question begins in the current folder.
class CurrentFolder {
  public:
    explicit CurrentFolder(const std::string& folder) {
        GetCurrentDirectory(sizeof before_, before_);
        // The current folder belongs to the whole process, so the destructor puts the old one
        // back.
        if (!folder.empty()) SetCurrentDirectory(folder.c_str());
    }
    ~CurrentFolder() { SetCurrentDirectory(before_); }
    CurrentFolder(const CurrentFolder&) = delete;
    CurrentFolder& operator=(const CurrentFolder&) = delete;

  private:
    char before_[MAX_PATH] = {};
};

}  // namespace

std::optional<std::string> AskForFolder(HWND owner, const std::string& title, const std::string& start) {
    // Needs its name: a temporary would end with this line, before the dialog opens.
    const CurrentFolder current(NearestFolder(start));
    BROWSEINFO choice;
    choice.hwndOwner = owner;
    choice.lpszTitle = title.c_str();
    choice.ulFlags = BIF_RETURNONLYFSDIRS | BIF_NEWDIALOGSTYLE;
    const PIDLIST chosen = SHBrowseForFolder(&choice);
    char folder[MAX_PATH] = {};
    const bool isFolder = chosen && SHGetPathFromIDList(chosen, folder);
    // The list belongs to the caller and is freed once the path has been read.
    ILFree(chosen);
    if (!isFolder) return std::nullopt;
    return folder;
}

}  // namespace installer
