/*
 * Answers the Windows calls for settings files, and a few without buffers, from parsed files. A
 * read turns the name into a path, takes the parsed file from a cache that all threads share, and
 * asks the user's own file before the one for all users. A write goes through Change, which holds
 * the file's lock from reading the old text until the new one is written, and touches the user's
 * own file alone. Buffers are filled last, by helpers that keep to the lengths and closing zeros
 * of the Windows functions.
 */
#include "platform/system/ini.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <map>

#include "platform/system/cached_file.h"
#include "platform/system/errors.h"
#include "platform/system/ini_file.h"
#include "platform/system/lasting.h"
#include "platform/system/paths.h"
#include "platform/system/registry_store.h"
#include "platform/system/security.h"
#include "platform/system/wide_file.h"

namespace {

// The lock guards the map alone. Entries are shared pointers, so one can be used after the lock is
// released.
struct OpenFiles {
    std::mutex lock;
    std::map<std::string, std::shared_ptr<CachedFile<IniFile>>> byPath;
};

std::string FilePath(const char* fileName) {
    // A name without slash, backslash or colon goes to the Windows folder: "jobs.ini" does,
    // ".\jobs.ini" doesn't.
    const std::string name = fileName;
    return LinuxPath(name.find_first_of("\\/:") == name.npos ? WindowsFolder() + "\\" + name : name);
}

// Failing disks and machines leave zeros behind, which no settings file has.
bool IsDamaged(std::string_view text) {
    return text.find('\0') != text.npos;
}

std::shared_ptr<const IniFile> OpenIni(const std::string& path) {
    static Lasting<OpenFiles> files;
    std::shared_ptr<CachedFile<IniFile>> file;
    {
        // Held for the lookup alone, so that reading one file doesn't keep other threads from
        // theirs.
        const std::lock_guard guard(files->lock);
        auto& known = files->byPath[path];
        if (!known) known = std::make_shared<CachedFile<IniFile>>(path);
        file = known;
    }
    // UTF-16 must be tried before zeros are looked for: its Latin letters hold a zero byte each,
    // and a sound file would count as damaged. Without a text the result is a file without lines.
    return file->Read([&](const std::optional<std::string>& text) {
        // With the next write it becomes UTF-8.
        if (const auto wide = text ? ReadWideFile(*text) : std::nullopt) return IniFile(*wide);
        if (text && IsDamaged(*text))
            std::fprintf(stderr, "%s is damaged: some settings may be missing.\n", path.c_str());
        return IniFile(text.value_or(""));
    });
}

// What all users have of a file; null when that is nothing.
std::shared_ptr<const IniFile> OpenShared(const std::string& path) {
    const std::string shared = SharedIniFile(path);
    const auto file = shared.empty() ? nullptr : OpenIni(shared);
    // What others could write to must not set values for this user, so such a file counts as not
    // there.
    return file && !file->Sections().empty() && NobodyElseCanWrite(shared) ? file : nullptr;
}

// The user's own names come first, then those of the shared file that he doesn't have: A, B and
// shared b, C give A, B, C.
std::vector<std::string> ReadNames(const char* fileName, const auto& list) {
    const std::string path = FilePath(fileName);
    const auto own = OpenIni(path), shared = OpenShared(path);
    std::vector<std::string> names = own ? list(*own) : std::vector<std::string>{};
    // Taken before the loop, so shared names are compared with the user's own and not with each
    // other: a name that stands twice in one file is listed twice.
    const std::size_t count = names.size();
    for (const std::string& name : shared ? list(*shared) : std::vector<std::string>{}) {
        const auto isName = [&](const std::string& known) { return EqualNoCase(known, name); };
        if (std::none_of(names.begin(), names.begin() + static_cast<std::ptrdiff_t>(count), isName))
            names.push_back(name);
    }
    return names;
}

// Cut to the byte: callers take size - 1 as the sign to come back with a larger buffer.
DWORD CopyBytes(std::string_view text, char* buffer, DWORD size) {
    // Without this, size - 1 would wrap round to a huge length.
    if (size == 0) return 0;
    const std::size_t length = text.copy(buffer, size - 1);
    buffer[length] = '\0';
    return static_cast<DWORD>(length);
}

// Texts closed by a zero each, and the list by one more. A list that was cut counts size - 2.
DWORD CopyList(const std::vector<std::string>& texts, char* buffer, DWORD size) {
    // Two closing zeros need two bytes; a smaller buffer gets an empty text, or nothing at all
    // when size is 0.
    if (size < 2) return CopyBytes("", buffer, size);
    std::string list;
    for (const std::string& text : texts) list += text + '\0';
    const std::size_t length = list.copy(buffer, size - 1);
    const bool cut = length < list.size();
    // For "first", "second" the list has 13 characters. Size 14 takes them all, and the last zero
    // goes to index 13. Size 10 takes 9, then indexes 8 and 9 become zeros and 8 is returned.
    buffer[cut ? size - 2 : length] = '\0';
    // An empty list still needs two zeros, hence at least index 1.
    buffer[cut ? size - 1 : std::max<std::size_t>(length, 1)] = '\0';
    return cut ? size - 2 : static_cast<DWORD>(length);
}

std::string ReadValue(const char* section, const char* key, std::string_view fallback, const char* fileName) {
    const std::string path = FilePath(fileName);
    // A key with an empty value counts as found, so a user can blank out what the shared file
    // sets.
    for (const auto open : {OpenIni, OpenShared}) {
        const auto file = open(path);
        const auto value = file ? file->Find(section, key) : std::nullopt;
        if (value) return std::string(WithoutQuotes(*value));
    }
    // Blanks go from the end of the fallback alone: "none  " gives "none". When it is all blanks,
    // npos + 1 is 0 and nothing is left.
    return std::string(fallback.substr(0, fallback.find_last_not_of(' ') + 1));
}

// A line end inside would make lines of its own.
std::string_view FirstLine(std::string_view text) {
    return text.substr(0, text.find_first_of("\r\n"));
}

// Reading takes blanks and a pair of quotes away.
std::string KeptWhole(std::string_view value) {
    // Comparing lengths is enough, since both calls take from the ends only. " No. " would shrink
    // from 5 to 3 characters and gets quotes; "A" with its quotes gets a second pair, of which
    // reading takes one.
    const bool isWhole = WithoutQuotes(TrimBlanks(value)).size() == value.size();
    return isWhole ? std::string(value) : '"' + std::string(value) + '"';
}

BOOL Change(const char* fileName, const auto& change) {
    const std::string path = FilePath(fileName);
    // Must come before the file is read: otherwise a write of another process in between would be
    // overwritten with old content.
    const FileLock lock(path);
    const auto old = OpenIni(path);
    if (!old) return Fail(ERROR_ACCESS_DENIED);
    std::string content = old->Text();
    if (IsDamaged(content)) {
        // The damaged content is kept elsewhere before the zeros go; when that fails, nothing is
        // written.
        if (!SetAside(path, "it holds zeros")) return Fail(ERROR_BADDB);
        std::erase(content, '\0');
    }
    IniFile file(content);
    change(file);
    const std::string text = file.Text();
    // Compared with the old text and not with `content`, so a file freed of zeros is written even
    // if the change did nothing. An unchanged text succeeds without a write.
    return text == old->Text() || lock.Write(text);
}

}  // namespace

DWORD GetPrivateProfileString(const char* section, const char* key, const char* fallback, char* buffer,
                              DWORD size, const char* fileName) {
    if (!section) return CopyList(ReadIniSections(fileName), buffer, size);
    if (!key) return CopyList(ReadIniKeys(section, fileName), buffer, size);
    return CopyBytes(ReadValue(section, key, fallback ? fallback : "", fileName), buffer, size);
}

UINT GetPrivateProfileInt(const char* section, const char* key, INT fallback, const char* fileName) {
    const std::string text = ReadValue(section, key, "", fileName);
    // An empty text stands for a missing key and an empty value alike.
    if (text.empty()) return static_cast<UINT>(fallback);
    std::string_view digits = TrimBlanks(text);
    const bool negative = digits.starts_with('-');
    if (negative || digits.starts_with('+')) digits.remove_prefix(1);
    const bool hexadecimal = digits.starts_with("0x") || digits.starts_with("0X");
    if (hexadecimal) digits.remove_prefix(2);
    UINT value = 0;
    // Stops at the first character that is no digit: "64 KB" gives 64. Without digits, or when the
    // number is too large, value stays 0, not the fallback.
    std::from_chars(digits.data(), digits.data() + digits.size(), value, hexadecimal ? 16 : 10);
    // Unsigned arithmetic wraps, so 0 - 12 becomes -12 again once the caller casts it to int.
    return negative ? 0 - value : value;
}

BOOL WritePrivateProfileString(const char* section, const char* key, const char* value,
                               const char* fileName) {
    if (!section) return TRUE;  // asks to write at last what was kept back; nothing ever is
    return Change(fileName, [&](IniFile& file) {
        if (!key) {
            file.RemoveSection(section);
        } else if (!value) {
            file.Remove(section, key);
        } else {
            // The value gets no quotes here, unlike in WriteIniValues: blanks around it are lost
            // when it is read.
            file.Set(FirstLine(section), FirstLine(key), FirstLine(value));
        }
    });
}

bool WriteIniValues(const char* section, const IniValues& values, const char* fileName) {
    return Change(fileName, [&](IniFile& file) {
        for (const auto& [key, value] : values)
            file.Set(FirstLine(section), FirstLine(key), KeptWhole(FirstLine(value)));
    });
}

std::string ReadIniText(const char* section, const char* key, const std::string& fallback,
                        const char* fileName) {
    return ReadValue(section, key, fallback, fileName);
}

std::vector<std::string> ReadIniKeys(const char* section, const char* fileName) {
    return ReadNames(fileName, [&](const IniFile& file) { return file.Keys(section); });
}

std::vector<std::string> ReadIniSections(const char* fileName) {
    return ReadNames(fileName, [](const IniFile& file) { return file.Sections(); });
}

std::string SharedIniFile(const std::string& linuxPath) {
    // Has to come first, as the cut below relies on the path beginning with the root folder.
    if (!IsBelowRoot(linuxPath)) return "";
    const std::string registry = SharedRegistryFile();
    // In lower case, so that all spellings of a name lead to one shared file. The part cut off
    // behind the root folder brings its own slash.
    return registry.substr(0, registry.rfind('/')) + ToLower(linuxPath.substr(RootFolder().size()));
}
