/*
 * Tells whether a page file could be written, and writes it: ordinary files as a whole, devices
 * and pipes through a stream. Numbered pages are first made empty, which claims the name, and then
 * replaced by their content.
 */
#include "platform/system/writable.h"

#include <unistd.h>

#include <filesystem>

#include "platform/system/files.h"
#include "platform/system/open_file.h"
#include "platform/system/paths.h"

bool CanWriteFile(const std::string& path) {
    std::error_code unreadable;
    const auto file = std::filesystem::weakly_canonical(LinuxPath(path), unreadable);
    if (IsDeviceOrPipe(file)) return access(file.c_str(), W_OK) == 0;
    const auto folder = file.parent_path();
    const bool isThere = folder.empty() || std::filesystem::is_directory(folder, unreadable);
    // An error above leaves an empty path, which has no filename and so ends in a no.
    const bool isFolder = !file.has_filename() || std::filesystem::is_directory(file, unreadable);
    // The folder's rights decide, since WriteWholeFile makes a new file there and renames it.
    return isThere && !isFolder && access(folder.empty() ? "." : folder.c_str(), W_OK) == 0;
}

bool WriteChosenFile(const std::string& path, std::string_view content) {
    if (!IsDeviceOrPipe(LinuxPath(path))) return WriteWholeFile(path, content);
    Stream device = OpenStream(path, "wb");
    return device && std::fwrite(content.data(), content.size(), 1, device.get()) == 1 &&
           std::fclose(device.release()) == 0;
}

std::optional<std::string> WriteNumberedFile(const std::string& folder, const char* ending, int& lastNumber,
                                             std::string_view content) {
    const auto path = MakeNumberedFile(folder, ending, lastNumber);
    if (!path || WriteWholeFile(*path, content)) return path;
    // lastNumber has moved on all the same, so the next page skips this number.
    unlink(path->c_str());
    return std::nullopt;
}
