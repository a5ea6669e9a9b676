#include "platform/system/writable.h"

#include <unistd.h>

#include <filesystem>

#include "platform/system/paths.h"

bool CanWriteFile(const std::string& path) {
    std::error_code unreadable;
    const auto file = std::filesystem::weakly_canonical(LinuxPath(path), unreadable);
    const auto folder = file.parent_path();
    const bool isThere = folder.empty() || std::filesystem::is_directory(folder, unreadable);
    const bool isFolder = !file.has_filename() || std::filesystem::is_directory(file, unreadable);
    return isThere && !isFolder && access(folder.empty() ? "." : folder.c_str(), W_OK) == 0;
}
