// The window behind AskForFilesToOpen, AskForFileToSave and AskForFolder. For platform/dialogs alone.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "platform/types.h"

struct FileQuestion {
    enum Kind { Open, Save, Folder } kind = Open;
    std::string title;
    std::string prompt;  // above the list, for folders
    std::string folder;  // Linux paths; empty: where something was chosen last
    std::string name;
    std::vector<std::pair<std::string, std::string>> filters;  // "Text files", "*.txt;*.log"
    std::size_t filter = 0;                                    // also the chosen one
    std::string extension;                                     // for names without one
    bool several = false;
    bool mustExist = false;
    bool askBeforeReplacing = false;
    bool askBeforeCreating = false;
};

// The chosen files or the folder; empty when it is cancelled.
std::vector<std::string> AskForFiles(HWND owner, FileQuestion& question);
