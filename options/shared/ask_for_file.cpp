#include "options/shared/ask_for_file.h"

#include <algorithm>

#include "platform/system/text.h"
#include "platform/window/common_dialogs.h"

std::optional<FileAnswer> AskForFile(HWND owner, const FileQuestion& question) {
    std::string filters = question.filters;
    std::ranges::replace(filters, '|', '\0');
    char path[MAX_PATH] = {};
    CopyText(question.first, path, sizeof(path));
    OPENFILENAME choice;
    choice.hwndOwner = owner;
    choice.lpstrFilter = filters.c_str();
    choice.lpstrFile = path;
    choice.nMaxFile = sizeof(path);
    choice.lpstrDefExt = question.extension;
    choice.Flags = OFN_HIDEREADONLY | (question.saves ? OFN_OVERWRITEPROMPT : OFN_FILEMUSTEXIST);
    if (!(question.saves ? GetSaveFileName(&choice) : GetOpenFileName(&choice))) return {};
    return FileAnswer{path, choice.nFilterIndex - 1};
}
