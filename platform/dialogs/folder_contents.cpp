/*
 * Gathers what a file dialog shows: places to start from, the entries of one folder, and their
 * order and texts. ReadFolder filters names while it walks the folder and returns the entries as
 * the file system gives them; Sort then orders that vector in place. The file system queries take
 * an error_code, so trouble leads to a shorter list or to zeros instead of an exception. Nothing
 * is kept between calls.
 */
#include "platform/dialogs/folder_contents.h"

#include <fnmatch.h>
#include <mntent.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>

#include "platform/system/paths.h"
#include "platform/system/shell.h"
#include "platform/system/text.h"
#include "platform/window/control_hooks.h"

namespace fs = std::filesystem;

namespace {

bool Matches(const std::string& name, const std::string& patterns) {
    for (std::size_t start = 0; start <= patterns.size();) {
        // Without another semicolon find gives npos. Left so, end + 1 would wrap to 0 and the loop
        // would start over; with "*.txt;*.log" the ends are 5 and 11, and start 12 ends it.
        const std::size_t end = std::min(patterns.find(';', start), patterns.size());
        const std::string pattern = patterns.substr(start, end - start);
        // fnmatch wants a real dot for "*.*", which would drop names like "Makefile".
        if (pattern == "*.*" || fnmatch(pattern.c_str(), name.c_str(), FNM_CASEFOLD) == 0) return true;
        start = end + 1;
    }
    // An empty list has tried one empty pattern by now, which fits no name, so "no filter" is
    // decided here.
    return patterns.empty();
}

std::time_t ToTime(fs::file_time_type time) {
    const auto system = std::chrono::file_clock::to_sys(time);
    return std::chrono::system_clock::to_time_t(std::chrono::time_point_cast<std::chrono::seconds>(system));
}

}  // namespace

// Where desktops and people put the disks that they plug in, and shares.
static std::vector<fs::path> MountedDisks() {
    std::vector<fs::path> disks;
    const std::unique_ptr<FILE, decltype(&endmntent)> mounts(setmntent("/proc/self/mounts", "r"), endmntent);
    mntent entry{};
    // The strings of entry lie in this buffer and are overwritten by the next call, hence the copy
    // in folder.
    char texts[4096];
    while (mounts && getmntent_r(mounts.get(), &entry, texts, sizeof texts)) {
        const std::string folder = entry.mnt_dir;
        const auto liesIn = [&](const char* place) { return folder.starts_with(place); };
        // The slash at the end asks for something below: "/mnt/data" counts, "/mnt" itself
        // doesn't.
        if (std::ranges::any_of(std::array{"/media/", "/run/media/", "/mnt/"}, liesIn))
            disks.emplace_back(folder);
    }
    return disks;
}

std::vector<Place> GetPlaces() {
    std::vector<Place> places;
    const auto add = [&places](const std::string& name, const fs::path& folder) {
        std::error_code unknown;
        if (!name.empty() && fs::is_directory(folder, unknown)) places.push_back({name, folder});
    };
    add(InUsersLanguage("Home", "Persönlicher Ordner"), HomeFolder());
    constexpr std::pair<const char*, const char*> usual[] = {{"DESKTOP", "Desktop"},
                                                             {"DOCUMENTS", "Documents"},
                                                             {"DOWNLOAD", "Downloads"},
                                                             {"PICTURES", "Pictures"}};
    for (const auto& [kind, name] : usual) {
        const fs::path folder = UsersFolder(kind, name);
        add(folder.filename(), folder);  // who wants none has "$HOME/" there, without a name
    }
    // Not looked at: a share whose server is gone would let the dialog wait.
    for (const fs::path& disk : MountedDisks()) places.push_back({disk.filename(), disk});
    add("Computer", "/");
    return places;
}

std::vector<FolderEntry> ReadFolder(const fs::path& folder, const std::string& patterns, bool foldersOnly) {
    std::vector<FolderEntry> entries;
    // A folder that can't be read gives an empty list, and an error on the way ends the list
    // early.
    std::error_code failed;
    for (auto file = fs::directory_iterator(folder, failed); !failed && file != fs::directory_iterator();
         file.increment(failed)) {
        std::error_code unknown;
        FolderEntry entry{.name = file->path().filename(), .isFolder = file->is_directory(unknown)};
        if (entry.name.starts_with('.')) continue;
        if (!entry.isFolder && (foldersOnly || !Matches(entry.name, patterns))) continue;
        if (!entry.isFolder) entry.size = file->file_size(unknown);
        // A failed file_size returns the largest number there is, as for a link that leads
        // nowhere.
        if (unknown) entry.size = 0;
        const fs::file_time_type changed = file->last_write_time(unknown);
        if (!unknown) entry.changed = ToTime(changed);
        entries.push_back(std::move(entry));
    }
    return entries;
}

void Sort(std::vector<FolderEntry>& entries, FolderOrder order, bool descending) {
    // Ordering by name first lets the stable sort below keep that order among equal sizes or
    // times, also when descending.
    std::ranges::sort(entries, LessNoCase(), &FolderEntry::name);
    const auto before = [order](const FolderEntry& a, const FolderEntry& b) {
        if (order == FolderOrder::Size) return a.size < b.size;
        return order == FolderOrder::Changed && a.changed < b.changed;
    };
    // before() is false for any pair when ordering by name, so the direction has to be made here.
    if (order == FolderOrder::Name && descending) std::ranges::reverse(entries);
    std::ranges::stable_sort(entries, [&](const FolderEntry& a, const FolderEntry& b) {
        if (a.isFolder != b.isFolder) return a.isFolder;
        // Swapping the arguments keeps equal entries equal; negating before() would not be a valid
        // ordering.
        return descending ? before(b, a) : before(a, b);
    });
}

fs::path ParentFolder(const fs::path& folder) {
    return folder.has_relative_path() ? folder.parent_path() : folder;
}

std::string FolderEntry::sizeText() const {
    if (isFolder) return "";
    constexpr std::uintmax_t kilobyte = 1024, megabyte = kilobyte * kilobyte;
    // Rounded up, so 1 byte is "1 KB" and 1025 bytes are "2 KB". From 10 MB on it is rounded down.
    if (size < 10 * megabyte) return std::to_string((size + kilobyte - 1) / kilobyte) + " KB";
    return std::to_string(size / megabyte) + " MB";
}

std::string FolderEntry::timeText() const {
    std::tm parts{};
    char text[32] = "";
    // Zero means that ReadFolder got no time, and gives an empty text.
    if (changed && localtime_r(&changed, &parts)) std::strftime(text, sizeof text, "%Y-%m-%d %H:%M", &parts);
    return text;
}
