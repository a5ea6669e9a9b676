#include "installer/setup/packages/transaction.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/messages.h"
#include "installer/setup/media/archive.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/registry_store.h"
#include "platform/system/security.h"

namespace fs = std::filesystem;

namespace installer {

namespace {

constexpr const char* newMark = ".~new";
constexpr const char* oldMark = ".~old";

std::string UndoJournal() {
    return LinuxPath(InstallerFolder() + "undo.journal");
}
std::string FinishJournal() {
    return LinuxPath(InstallerFolder() + "finish.journal");
}

// --- Files by their paths on this machine ---

[[noreturn]] void FailToWrite(std::string path, int error) {
    if (path.ends_with(newMark)) path.erase(path.rfind(newMark));
    if (error == ENOSPC || error == EDQUOT || error == EFBIG) throw DiskFull(path);
    throw Failure(Message::CannotWrite, path, ErrorFromErrno(error));
}

// On the disk, not just on its way there, when this comes back. It belongs to whoever `owner` belongs to.
void WriteSafely(const std::string& path, std::string_view content, unsigned rights = 0600,
                 const std::string& owner = "") {
    unlink(path.c_str());  // an earlier try, or what somebody else has put there to be written into
    const int number = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    struct stat before;
    const bool isOthers =
        number >= 0 && !owner.empty() && stat(owner.c_str(), &before) == 0 && before.st_uid != geteuid();
    const bool isGiven = isOthers && fchown(number, before.st_uid, before.st_gid) == 0;
    if (number >= 0) fchmod(number, isOthers && !isGiven ? rights | 0600 : rights);
    const Stream file(number < 0 ? nullptr : fdopen(number, "wb"));
    const bool isWritten = file &&
                           std::fwrite(content.data(), 1, content.size(), file.get()) == content.size() &&
                           std::fflush(file.get()) == 0 && fsync(number) == 0;
    if (!isWritten) FailToWrite(path, errno);
}

bool IsThere(const std::string& path) {
    std::error_code none;
    return fs::exists(fs::symlink_status(path, none));
}
void RemoveFile(const std::string& path) {
    unlink(path.c_str());
}
void RemoveEmptyFolder(const std::string& path) {
    rmdir(path.c_str());
}

// Who keeps his settings elsewhere, behind a link, finds them there again. Root follows only links that are his.
std::string PlaceOf(const std::string& path, const ContentFile& content) {
    const std::string place = LinuxPath(path);
    std::error_code none;
    const bool isLinked = content.isPrivate && fs::is_symlink(place, none) && fs::exists(place, none);
    const bool isFollowed = isLinked && (geteuid() != 0 || NobodyElseCanWrite(place));
    return isFollowed ? fs::canonical(place).string() : place;
}

// `path` is the file that this is about.
void Move(const std::string& from, const std::string& to, const std::string& path) {
    if (std::rename(from.c_str(), to.c_str()) != 0) FailToWrite(path, errno);
}

// --- The journal: what was there before ---

std::vector<PackageRow> ReadJournal(const std::string& journal) {
    return ReadRows(ReadWholeFile(journal).value_or(""));
}

PackageRow ValueRow(const RegistryPlace& place) {
    PackageRow row{"value", {place.root, place.key, place.name}};
    if (const auto data = ReadValue(place)) {
        std::string digits;
        for (const unsigned char byte : data->bytes) {
            digits += "0123456789abcdef"[byte >> 4];
            digits += "0123456789abcdef"[byte & 15];
        }
        row.columns.insert(row.columns.end(), {std::to_string(data->type), digits});
    }
    return row;
}

void RestoreValue(const PackageRow& row) {
    std::optional<RegistryData> data;
    if (row.columns.size() > 4) {
        data.emplace(static_cast<DWORD>(std::stoul(row[3])), "");
        for (std::size_t i = 0; i + 1 < row[4].size(); i += 2)
            data->bytes += static_cast<char>(std::stoi(row[4].substr(i, 2), nullptr, 16));
    }
    const RegistryPlace place{row[0], row[1], row[2]};
    if (ReadValue(place) != data) WriteValue(place, data);
}

void RestoreFile(const std::string& place, bool wasThere) {
    if (IsThere(place + oldMark)) {
        fs::rename(place + oldMark, place);
    } else if (!wasThere) {
        RemoveFile(place);
    }
}

// Whether the run has written this value of all users, or without a name: any in this key.
bool IsOwn(const std::vector<PackageRow>& rows, const std::string& path, const std::string* name = nullptr) {
    return std::ranges::any_of(rows, [&, key = ToUpper(path)](const PackageRow& row) {
        return row.kind == "value" && (!name || EqualNoCase(row[2], *name)) &&
               key.ends_with("\\" + ToUpper(row[1]));
    });
}

// `before` becomes as `now`, but for what the run has written: that stays.
void FollowOthers(RegistryKey& before, const RegistryKey& now, const std::vector<PackageRow>& rows,
                  const std::string& path) {
    std::erase_if(before.values, [&](const RegistryValue& value) {
        return !now.FindValue(value.name) && !IsOwn(rows, path, &value.name);
    });
    for (const RegistryValue& value : now.values)
        if (!IsOwn(rows, path, &value.name)) before.SetValue(value);

    const auto isEmpty = [](const RegistryKey& key) { return key.values.empty() && key.keys.empty(); };
    const auto follow = [&](RegistryKey& key, const RegistryKey& newer) {
        FollowOthers(key, newer, rows, path.empty() ? key.name : path + "\\" + key.name);
    };
    for (RegistryKey& key : before.keys) {
        const RegistryKey* const newer = now.FindKey(key.name);
        follow(key, newer ? *newer : RegistryKey());
    }
    std::erase_if(before.keys,
                  [&](const RegistryKey& key) { return isEmpty(key) && !now.FindKey(key.name); });
    for (const RegistryKey& key : now.keys) {
        if (before.FindKey(key.name)) continue;
        RegistryKey added{key.name, {}, {}};
        follow(added, key);
        const bool isForRun = isEmpty(added) && (!isEmpty(key) || IsOwn(rows, path + "\\" + key.name));
        if (!isForRun) before.keys.push_back(std::move(added));
    }
}

// What counts for all users is as before, but for what others have changed meanwhile.
void RestoreSharedRegistry(const std::vector<PackageRow>& rows, bool wasThere) {
    const std::string place = SharedRegistryFile();
    if (wasThere && !IsThere(place + oldMark)) return;  // nothing has been changed yet, or it has been undone
    const auto read = [](const std::string& file) {
        const auto text = ReadWholeFile(file);
        return text ? ParseRegistry(*text) : RegistryKey();
    };
    try {
        const RegistryKey before = read(place + oldMark);
        RegistryKey restored = before;
        FollowOthers(restored, read(place), rows, "");
        if (restored == before) return RestoreFile(place, wasThere);
        if (restored.keys.empty()) {
            RemoveFile(place);
            return RemoveFile(place + oldMark);
        }
        WriteSafely(place + newMark, FormatRegistry(restored), 0644);
        Move(place + newMark, place, place);
        RemoveFile(place + oldMark);
    } catch (const std::runtime_error&) {  // somebody has damaged it, or there is no room
        RemoveFile(place + newMark);
        RestoreFile(place, wasThere);
    }
}

void Undo() {
    const std::vector<PackageRow> rows = ReadJournal(UndoJournal());
    for (const PackageRow& row : rows) {  // first, for it makes room
        if (row.kind == "file") RemoveFile(row[0] + newMark);
    }
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        if (row->kind == "value") RestoreValue(*row);
        if (row->kind == "newkey") DeleteEmptyKey((*row)[0], (*row)[1]);
        if (row->kind == "file") {
            const bool isShared = (*row)[0] == SharedRegistryFile(), wasThere = (*row)[1] == "old";
            isShared ? RestoreSharedRegistry(rows, wasThere) : RestoreFile((*row)[0], wasThere);
        }
        if (row->kind == "newfolder") RemoveEmptyFolder(LinuxPath((*row)[0]));
    }
    RemoveFile(UndoJournal());
}

void CleanUp() {
    const std::vector<PackageRow> rows = ReadJournal(FinishJournal());
    const ForAllUsers scope(IsThere(SharedRegistryFile()));
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        if (row->kind == "file") RemoveFile((*row)[0] + oldMark);
        if (row->kind == "leftkey") DeleteEmptyKey((*row)[0], (*row)[1]);
    }
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        if (row->kind == "leftfolder") RemoveEmptyFolder(LinuxPath((*row)[0]));
    }
    RemoveFile(FinishJournal());
}

}  // namespace

void MendBrokenRun() {
    if (IsThere(FinishJournal())) CleanUp();
    if (IsThere(UndoJournal())) Undo();
    RemoveFile(UndoJournal() + newMark);
    // Once nothing is installed any more:
    RemoveEmptyFolder(LinuxPath(InstallerFolder()));
    RemoveEmptyFolder(fs::path(SharedRegistryFile()).parent_path());
}

unsigned RightsOf(const std::string& place) {
    struct stat file;
    return stat(place.c_str(), &file) == 0 ? file.st_mode & 0777 : 0;
}

unsigned RightsFor(const std::string& place, const ContentFile& file, bool isForAll) {
    unsigned rights = isForAll && !file.isPrivate ? 0644 : RightsOf(place) | 0600;
    if (file.isProgram && !file.isPrivate) rights &= 0755;  // nobody else changes programs
    return file.isProgram ? rights | (rights & 0444) >> 2 : rights;
}

void ContentSources::Read(std::map<std::string, std::string> wanted, const Take& take) const {
    const auto give = [&](const std::string& digest, const std::string& content) {
        if (DigestOf(content) != digest) throw Failure(Message::PackageDamaged);
        take(digest, content);
        wanted.erase(digest);
    };
    for (const auto& [digest, text] : texts) {
        if (wanted.contains(digest)) give(digest, text);
    }
    for (const auto& [digest, file] : files) {
        if (wanted.contains(digest)) give(digest, ReadWholeFile(file).value_or(""));
    }
    for (const std::string& package : packages) {
        ArchiveReader archive(package, "");
        while (const auto entry = archive.Next()) {
            if (wanted.contains(entry->name)) give(entry->name, archive.ReadAll());
        }
    }
    if (wanted.empty()) return;
    throw Failure(Message::ContentMissing, wanted.begin()->second);
}

std::set<std::string, LessNoCase> MissingFolders(const Changes& changes) {
    std::set<std::string, LessNoCase> missing;
    const auto add = [&](std::string folder) {
        for (; !folder.empty() && !FolderExists(folder); folder = RemoveBackslash(FolderOf(folder))) {
            if (!missing.insert(folder).second) break;
        }
    };
    for (const std::string& folder : changes.folders) add(RemoveBackslash(folder));
    for (const auto& [path, content] : changes.files) {
        if (!content.digest.empty()) add(RemoveBackslash(FolderOf(path)));
    }
    missing.erase(RemoveBackslash(InstallerFolder()));
    return missing;
}

std::set<RegistryPlace, ByPlace> MissingKeys(const Changes& changes) {
    std::set<RegistryPlace, ByPlace> missing;
    for (const Changes::Value& value : changes.values) {
        if (!value.data) continue;
        for (const std::string& key : MissingKeys(value.place)) missing.insert({value.place.root, key, ""});
    }
    return missing;
}

// --- The steps ---

Transaction::Transaction(const Changes& changes) : changes_(changes) {
    ForceFolder(InstallerFolder());
    const std::set<std::string, LessNoCase> newFolders = MissingFolders(changes);
    try {
        for (const std::string& folder : newFolders)
            if (IsThere(LinuxPath(folder))) throw Failure(Message::FileInTheWay, folder);
        // The folders come first: only in them it is certain which files other spellings of a name mean.
        WriteJournal(newFolders);
        for (const std::string& folder : newFolders) {
            if (!ForceFolder(folder)) throw Failure(Message::CannotMakeFolder, folder, GetLastError());
            // Nobody else changes the programs there, whatever the user's umask.
            changes.isForAll
                ? fs::permissions(LinuxPath(folder), fs::perms{0755})
                : fs::permissions(LinuxPath(folder), fs::perms::group_write | fs::perms::others_write,
                                  fs::perm_options::remove);
        }
        for (const auto& [path, content] : changes.files) {
            const std::string place = PlaceOf(path, content);
            if (fs::is_directory(place)) throw Failure(Message::FolderInTheWay, path);
            for (const char* mark : {newMark, oldMark})
                if (IsThere(place + mark)) throw Failure(Message::FileInTheWay, SystemPath(place + mark));
            files_.push_back({place, content, IsThere(place)});
        }
        WriteJournal(newFolders);
        if (const auto registry = ReadWholeFile(SharedRegistryFile()); registry && geteuid() == 0) {
            const std::string place = SharedRegistryFile();
            WriteSafely(place + newMark, *registry, RightsOf(place));
            Move(place + newMark, place + oldMark, place);
        }
    } catch (...) {
        MendBrokenRun();
        throw;
    }
}

Transaction::~Transaction() {
    if (isFinished_) return;
    try {
        MendBrokenRun();
    } catch (const std::exception&) {  // the journal is still there for the next run
    }
}

void Transaction::WriteJournal(const std::set<std::string, LessNoCase>& newFolders) {
    std::vector<PackageRow> rows;
    for (const std::string& folder : newFolders) rows.push_back({"newfolder", {folder}});
    for (const File& file : files_) rows.push_back({"file", {file.place, file.isThere ? "old" : "new"}});
    for (const RegistryPlace& key : MissingKeys(changes_)) rows.push_back({"newkey", {key.root, key.key}});
    for (const Changes::Value& value : changes_.values) rows.push_back(ValueRow(value.place));
    for (const std::string& folder : changes_.leftFolders) rows.push_back({"leftfolder", {folder}});
    for (const RegistryPlace& key : changes_.leftKeys) rows.push_back({"leftkey", {key.root, key.key}});
    // What counts for all users comes back before this user's own values.
    const std::string shared = SharedRegistryFile();
    if (geteuid() == 0) rows.push_back({"file", {shared, IsThere(shared) ? "old" : "new"}});
    WriteSafely(UndoJournal() + newMark, WriteRows(rows));
    fs::rename(UndoJournal() + newMark, UndoJournal());
}

void Transaction::WriteNewFiles(const ContentSources& sources, const Step& step) {
    std::multimap<std::string, const File*> places;
    std::map<std::string, std::string> wanted;
    for (const File& file : files_) {
        if (file.content.digest.empty()) continue;
        places.emplace(file.content.digest, &file);
        wanted.emplace(file.content.digest, SystemPath(file.place));
    }
    sources.Read(std::move(wanted), [&](const std::string& digest, const std::string& content) {
        const auto [first, last] = places.equal_range(digest);
        for (auto each = first; each != last; ++each) {
            const File& file = *each->second;
            step(SystemPath(file.place));
            const unsigned rights = RightsFor(file.place, file.content, changes_.isForAll);
            WriteSafely(file.place + newMark, content, rights, file.content.isPrivate ? file.place : "");
        }
    });
}

void Transaction::Apply(const Step& step) {
    for (const File& file : files_) {
        if (file.content.digest.empty()) step(SystemPath(file.place));
        if (file.isThere) Move(file.place, file.place + oldMark, file.place);
        if (!file.content.digest.empty()) Move(file.place + newMark, file.place, file.place);
    }
    const bool hadOthers = IsThere(SharedRegistryFile());
    for (const Changes::Value& value : changes_.values) {
        const ForAllUsers scope(value.data ? changes_.isForAll : hadOthers);  // what goes, goes for all
        WriteValue(value.place, value.data);
    }
}

void Transaction::Finish() {
    fs::rename(UndoJournal(), FinishJournal());
    isFinished_ = true;
    MendBrokenRun();
}

}  // namespace installer
