// Searching folders by patterns.
#include <dirent.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/handles.h"
#include "platform/system/open_file.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace {

// "*bc" against "abcbc": the star first takes "a", "bc" fits, but "bc" is left over. So the star
// takes one more until it has "abc" and the end fits. Going back to the last star is enough,
// because an earlier one that took more would gain nothing.
bool Fits(std::u16string_view name, std::u16string_view pattern) {
    // When a character doesn't fit, the last star takes one more.
    std::size_t at = 0, in = 0, star = pattern.npos, starAt = 0;
    while (at < name.size()) {
        if (in < pattern.size() && pattern[in] == u'*') {
            star = in++;
            starAt = at;
        } else if (in < pattern.size() && (pattern[in] == u'?' || pattern[in] == name[at])) {
            ++in;
            ++at;
        } else if (star != pattern.npos) {
            in = star + 1;
            at = ++starAt;
        } else {
            return false;
        }
    }
    // The name is used up, so whatever is left of the pattern must be stars, which can stand for
    // nothing.
    return pattern.find_first_not_of(u'*', in) == pattern.npos;
}

// A name without a dot counts as if it ended with one: "readme*.*" and "readme." find "readme", too.
bool FitsAsFile(std::string_view name, std::u16string_view pattern) {
    // Only the name is lowered here; the pattern must come in lower case already, as the
    // constructor of FileSearch prepares it.
    const std::u16string letters = Widen(ToLower(name));
    return Fits(letters, pattern) || (letters.find(u'.') == letters.npos && Fits(letters + u'.', pattern));
}

// The names are collected and sorted once, in the constructor, and Next reads each one's status
// when its turn comes. Files made after the start of a search aren't found, while sizes and times
// are as fresh as the call.
class FileSearch final : public HandleObject {
  public:
    FileSearch(std::string folder, std::string_view pattern) : folder_(std::move(folder)) {
        const std::u16string wanted = Widen(ToLower(pattern));
        const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder_.c_str()), closedir);
        // Without a readable folder the list stays empty, and FindFirstFile reports that no file
        // was found.
        if (!entries) return;
        while (const dirent* entry = readdir(entries.get())) {
            // With a backslash, which this machine allows, a name would lead to other folders.
            const std::string_view name = entry->d_name;
            if (name.find('\\') == name.npos && FitsAsFile(name, wanted)) names_.emplace_back(name);
        }
        // readdir promises no order. Names that differ only in case are compared by their bytes,
        // so "A.txt" comes before "a.txt" on every run.
        std::ranges::sort(names_, [](const std::string& first, const std::string& second) {
            return EqualNoCase(first, second) ? first < second : LessNoCase()(first, second);
        });
    }

    bool Next(WIN32_FIND_DATA& data) {
        // Guards `next_`, so two threads that share a handle get different names. The list itself
        // doesn't change after the constructor.
        const std::lock_guard guard(lock_);
        while (next_ < names_.size()) {
            const std::string& name = names_[next_++];
            struct stat status = {};
            DWORD attributes = FILE_ATTRIBUTE_REPARSE_POINT;  // of a link that leads nowhere
            const std::string path = folder_ + "/" + name;
            if (!AttributesOf(path, status, attributes) && lstat(path.c_str(), &status) != 0)
                continue;  // gone meanwhile
            const auto toFileTime = [](const timespec& time) {
                return FileTimeFromUnix(time.tv_sec, time.tv_nsec);
            };
            // stat has no time of creation, so the time of the last change stands in for it. The
            // size is split into halves: 5 GiB, 5368709120 bytes, gives 1 above and 1073741824
            // below.
            data = {.dwFileAttributes = attributes,
                    .ftCreationTime = toFileTime(status.st_mtim),
                    .ftLastAccessTime = toFileTime(status.st_atim),
                    .ftLastWriteTime = toFileTime(status.st_mtim),
                    .nFileSizeHigh = static_cast<DWORD>(status.st_size >> 32),
                    .nFileSizeLow = static_cast<DWORD>(status.st_size)};
            CopyText(name, data.cFileName, sizeof(data.cFileName));
            return true;
        }
        return false;
    }

  private:
    const std::string folder_;
    std::vector<std::string> names_;
    std::mutex lock_;
    std::size_t next_ = 0;
};

}  // namespace

HANDLE FindFirstFile(const char* pattern, WIN32_FIND_DATA* data) {
    const std::string_view whole = pattern ? pattern : "";
    // "data\*.txt" splits after the backslash into the folder "data\" and the pattern "*.txt".
    // Without a separator npos + 1 wraps to 0, and the current folder is searched.
    const std::size_t start = whole.find_last_of("\\/:") + 1;  // 0 without one
    const std::string folder = LinuxPath(start ? whole.substr(0, start) : ".\\");
    struct stat status = {};
    if (stat(folder.c_str(), &status) != 0 || !S_ISDIR(status.st_mode)) {
        SetLastError(ERROR_PATH_NOT_FOUND);
        return INVALID_HANDLE_VALUE;
    }
    auto search = std::make_shared<FileSearch>(folder, whole.substr(start));
    // The first match is read before there is a handle, so a search that finds nothing leaves none
    // behind to close.
    if (!search->Next(*data)) {
        SetLastError(ERROR_FILE_NOT_FOUND);
        return INVALID_HANDLE_VALUE;
    }
    const HANDLE handle = AddHandle(std::move(search));
    // AddHandle answers 0 when the table is full, but callers of this function test for
    // INVALID_HANDLE_VALUE.
    return handle ? handle : INVALID_HANDLE_VALUE;
}

BOOL FindNextFile(HANDLE handle, WIN32_FIND_DATA* data) {
    // The shared pointer keeps the search alive through this call, even if another thread closes
    // the handle meanwhile.
    const auto search = FindHandle<FileSearch>(handle);
    if (!search) return Fail(ERROR_INVALID_HANDLE);
    return search->Next(*data) ? TRUE : Fail(ERROR_NO_MORE_FILES);
}

BOOL FindClose(HANDLE handle) {
    // The kind is checked first, so the handle of another kind of object isn't removed by mistake.
    return FindHandle<FileSearch>(handle) && RemoveHandle(handle) ? TRUE : Fail(ERROR_INVALID_HANDLE);
}
