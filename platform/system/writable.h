// Files that an application has named for its pages: "page.bmp", or "/dev/null".
#pragma once

#include <optional>
#include <string>
#include <string_view>

// To be asked before paper moves that would be scanned in vain: the folder is there and may be written to, and the name
// isn't a folder's. Folders are the application's business.
bool CanWriteFile(const std::string& path);

// An older file of that name stays until the new one is whole. Devices and pipes take what they get.
bool WriteChosenFile(const std::string& path, std::string_view content);

// A new page file behind those that are there (MakeNumberedFile). What can't be written leaves none.
std::optional<std::string> WriteNumberedFile(const std::string& folder, const char* ending, int& lastNumber,
                                             std::string_view content);
