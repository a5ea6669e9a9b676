// What the file dialog lists: the folders to begin with, and what is in one. For platform/window alone.
#pragma once

#include <cstdint>
#include <ctime>
#include <filesystem>
#include <string>
#include <vector>

struct Place {
    std::string name;
    std::filesystem::path folder;
};
// The user's own folders, mounted disks, and the whole computer.
std::vector<Place> GetPlaces();

struct FolderEntry {
    std::string name;
    bool isFolder = false;
    std::uintmax_t size = 0;
    std::time_t changed = 0;

    std::string sizeText() const;  // empty for folders
    std::string timeText() const;
};

// Names that begin with a dot stay hidden. Patterns are those of a filter, "*.txt;*.log"; folders pass them
// all.
std::vector<FolderEntry> ReadFolder(const std::filesystem::path& folder, const std::string& patterns,
                                    bool foldersOnly);

enum class FolderOrder { Name, Size, Changed };
// Folders always come first.
void Sort(std::vector<FolderEntry>& entries, FolderOrder order, bool descending);

// The folder itself at the top.
std::filesystem::path ParentFolder(const std::filesystem::path& folder);
