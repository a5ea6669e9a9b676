#include "installer/setup/wizard/folder_question.h"

#include "platform/window/common_dialogs.h"

namespace installer {

std::optional<std::string> AskForFolder(HWND owner, const std::string& title) {
    BROWSEINFO choice;
    choice.hwndOwner = owner;
    choice.lpszTitle = title.c_str();
    choice.ulFlags = BIF_RETURNONLYFSDIRS | BIF_NEWDIALOGSTYLE;
    const PIDLIST chosen = SHBrowseForFolder(&choice);
    char folder[MAX_PATH] = {};
    const bool isFolder = chosen && SHGetPathFromIDList(chosen, folder);
    ILFree(chosen);
    if (!isFolder) return std::nullopt;
    return folder;
}

}  // namespace installer
