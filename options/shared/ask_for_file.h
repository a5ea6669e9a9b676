// Lets the user choose a file to load or to save.
#pragma once

#include <optional>
#include <string>

#include "platform/types.h"

struct FileWish {
    std::string first;                // path that is proposed
    std::string filters;              // "|" ends each part
    const char* extension = nullptr;  // when the user types none
    bool saves = false;
};
struct FileAnswer {
    std::string path;
    std::size_t filter;  // from 0
};
std::optional<FileAnswer> AskForFile(HWND owner, const FileWish& wish);
