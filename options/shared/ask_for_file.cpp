/*
 * Shows the system's dialog for opening or saving a file and gives back the path and the chosen
 * filter, or nothing without a path.
 */
#include "options/shared/ask_for_file.h"

#include <algorithm>

#include "platform/dialogs/common_dialogs.h"

std::optional<FileAnswer> AskForFile(HWND owner, const FileWish& wish) {
    std::string filters = wish.filters;
    // The list needs two zeros at its end: the last "|" and the one from c_str().
    std::ranges::replace(filters, '|', '\0');
    OPENFILENAME choice{.hwndOwner = owner,
                        .lpstrFilter = filters.c_str(),
                        .Flags = OFN_HIDEREADONLY | (wish.saves ? OFN_OVERWRITEPROMPT : OFN_FILEMUSTEXIST),
                        .lpstrDefExt = wish.extension};
    std::string path;
    if (wish.saves) {
        path = AskForFileToSave(choice, wish.first);
    } else if (const auto files = AskForFilesToOpen(choice, wish.first); !files.empty()) {
        path = files.front();
    }
    if (path.empty()) return {};
    // The dialog counts filters from 1.
    return FileAnswer{path, choice.nFilterIndex - 1};
}
