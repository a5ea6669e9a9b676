#include "drivers/sparrow/image_list.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>

#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "runtime/lw1.h"

namespace {

// All numbers as long as the longest that a name may have.
std::string WithLongNumbers(const std::string& path) {
    constexpr std::size_t longest = 20;
    const auto isDigit = [](char letter) { return letter >= '0' && letter <= '9'; };
    std::string result;
    for (auto at = path.begin(); at != path.end();) {
        const auto end = std::find_if_not(at, path.end(), isDigit);
        const auto digits = static_cast<std::size_t>(end - at);
        if (digits > 0 && digits < longest) result.append(longest - digits, '0');
        const auto next = std::find_if(end, path.end(), isDigit);
        result.append(at, next);
        at = next;
    }
    return result;
}

// A settings file or a user may name one of the folder's files.
std::string FolderMeantBy(std::string path) {
    while (path.size() > 1 && (path.ends_with('\\') || path.ends_with('/'))) path.pop_back();
    const DWORD attributes = GetFileAttributes(path.c_str());
    if (attributes != INVALID_FILE_ATTRIBUTES && !(attributes & FILE_ATTRIBUTE_DIRECTORY))
        path.erase(std::min(path.find_last_of("\\/"), path.size()));
    return path;
}

std::string EverythingIn(const std::string& folder) {
    return folder + (folder.ends_with('\\') || folder.ends_with('/') ? "*.*" : "\\*.*");
}

class Search {
  public:
    explicit Search(const std::string& pattern)
        : number_(LW1_FindFirst(pattern.c_str(), FILE_ATTRIBUTE_DIRECTORY, &found)) {}
    ~Search() { LW1_FindClose(number_); }
    Search(const Search&) = delete;
    Search& operator=(const Search&) = delete;

    bool Succeeded() const { return number_ >= 0; }
    bool Next() { return LW1_FindNext(number_, &found) >= 0; }
    FoundFile found{};

  private:
    const LONG number_;
};

// Hidden files and what file managers keep for themselves are nobody's documents.
bool CanBeDocument(const std::string& name) {
    constexpr const char* bookkeeping[] = {"Thumbs.db", "desktop.ini"};
    return !name.starts_with('.') &&
           std::ranges::none_of(bookkeeping, [&](const char* file) { return EqualNoCase(name, file); });
}

void Collect(const std::string& folder, bool withSubfolders, std::vector<std::string>& files) {
    Search search(EverythingIn(folder));
    if (!search.Succeeded()) return;
    do {
        const std::string name = search.found.name;
        const DWORD attributes = search.found.attributes;
        if (!CanBeDocument(name) || (attributes & FILE_ATTRIBUTE_DEVICE)) continue;
        const std::string path = folder + "\\" + name;
        if (!(attributes & FILE_ATTRIBUTE_DIRECTORY)) {
            files.push_back(path);
        } else if (withSubfolders &&
                   !(attributes & FILE_ATTRIBUTE_REPARSE_POINT)) {  // a link may lead back here
            Collect(path, withSubfolders, files);
        }
    } while (search.Next());
}

}  // namespace

void ImageList::Set(std::size_t index, std::string name) {
    if (index >= names_.size()) names_.resize(index + 1);
    names_[index] = std::move(name);
}

const std::string& ImageList::At(std::size_t index) const {
    static const std::string empty;
    return index < names_.size() ? names_[index] : empty;
}

std::size_t ImageList::Count() const {
    return static_cast<std::size_t>(std::ranges::find(names_, std::string()) - names_.begin());
}

void ImageList::RemoveIf(const std::function<bool(const std::string& name)>& isUnwanted) {
    std::erase_if(names_, isUnwanted);
}

bool CanBePage(const std::string& file) {
    constexpr const char* notes[] = {".txt", ".md", ".csv", ".xml", ".json", ".htm", ".html", ".log", ".ini"};
    const std::string ending = file.substr(std::min(file.rfind('.'), file.size()));
    return std::ranges::none_of(notes, [&](const char* note) { return EqualNoCase(ending, note); });
}

bool CanBeListed(const std::string& folder) {
    return !folder.empty() && Search(EverythingIn(FolderMeantBy(folder))).Succeeded();
}

// Not every file system knows it. When the file was written tells nearly as much.
std::int64_t BirthOf(const std::string& file) {
    struct statx status {};
    if (statx(AT_FDCWD, LinuxPath(file).c_str(), 0, STATX_BTIME | STATX_MTIME, &status) != 0) return 0;
    const auto& time = status.stx_mask & STATX_BTIME ? status.stx_btime : status.stx_mtime;
    return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

// "scan2" comes before "scan10".
ImageList ListFolder(const std::string& folder, bool withSubfolders) {
    std::vector<std::string> files;
    Collect(FolderMeantBy(folder), withSubfolders, files);
    std::vector<std::pair<std::string, std::string>> sorted;
    for (std::string& file : files) sorted.emplace_back(WithLongNumbers(file), std::move(file));
    std::ranges::sort(sorted, [](const auto& one, const auto& other) {
        const int order = lstrcmp(one.first.c_str(), other.first.c_str());
        return order != 0 ? order < 0 : lstrcmp(one.second.c_str(), other.second.c_str()) < 0;
    });
    ImageList list;
    for (std::size_t i = 0; i < sorted.size(); ++i) list.Set(i, std::move(sorted[i].second));
    return list;
}
