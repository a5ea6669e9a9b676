#include "installer/setup/packages/transaction.h"

#include <fcntl.h>
#include <sys/resource.h>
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
#include "platform/system/held_path.h"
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

[[noreturn]] void FailToWrite(const std::string& path, int error) {
    if (error == ENOSPC || error == EDQUOT || error == EFBIG) throw DiskFull(path);
    throw Failure(Message::CannotWrite, path, ErrorFromErrno(error));
}

// What is to come to `place`, on the disk, not just on its way there, when this comes back. `path` is the file that this is
// about.
void WriteNew(const std::string& place, const std::string& path, std::string_view content,
              unsigned rights = 0600, const std::optional<FileAccess>& owner = {}) {
    const std::string file = place + newMark;
    unlink(file.c_str());  // an earlier try, or what somebody else has put there to be written into
    const int number = open(file.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (number >= 0 && owner && owner->owner != geteuid())
        static_cast<void>(!fchown(number, owner->owner, owner->group));  // only root can
    if (number >= 0) fchmod(number, rights);
    const Stream stream(number < 0 ? nullptr : fdopen(number, "wb"));
    const bool isWritten = stream &&
                           std::fwrite(content.data(), 1, content.size(), stream.get()) == content.size() &&
                           std::fflush(stream.get()) == 0 && fsync(number) == 0;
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

void Move(const std::string& from, const std::string& to, const std::string& path) {
    if (std::rename(from.c_str(), to.c_str()) != 0) FailToWrite(path, errno);
}

// --- The journal: what was there before ---

std::vector<PackageRow> ReadJournal(const std::string& journal) {
    return ReadRows(ReadWholeFile(journal).value_or(""));
}

void RestoreFile(const std::string& place, bool wasThere) {
    if (IsThere(place + oldMark)) {
        fs::rename(place + oldMark, place);
    } else if (!wasThere) {
        RemoveFile(place);
    }
}

// --- The registries: what a run changes in each comes back, value by value, whatever others have written meanwhile ---

struct RegistryRows {
    Registry registry;
    const char *value, *newKey;
};
constexpr RegistryRows registries[] = {{Registry::OfAll, "sharedvalue", "sharednewkey"},
                                       {Registry::OfUser, "value", "newkey"}};

void NoteValues(std::vector<PackageRow>& rows, const Changes& changes) {
    for (const auto& [registry, valueKind, newKeyKind] : registries) {
        const bool isForAll = registry == Registry::OfAll;
        if (isForAll && geteuid() != 0) continue;
        const auto root = ReadRegistry(registry);
        if (!root && !isForAll && !changes.values.empty()) CheckRegistry(ERROR_BADDB);
        for (const auto& [place, data] : changes.values) {
            const std::string path = WholeKeyName(place);
            const bool isWritten = data && (!isForAll || changes.isForAll);
            for (std::size_t end = path.find('\\'); isWritten && end != path.npos;) {
                end = path.find('\\', end + 1);
                const std::string part = path.substr(0, end);
                if (!root || !root->FindKey(part)) rows.push_back({newKeyKind, {part}});
            }
            PackageRow row{valueKind, {place.root, place.key, place.name}};
            const RegistryKey* const key = root ? root->FindKey(path) : nullptr;
            if (const RegistryValue* const value = key ? key->FindValue(place.name) : nullptr)
                std::ranges::copy(AsColumns({value->type, value->data}), std::back_inserter(row.columns));
            rows.push_back(std::move(row));
        }
    }
}

void RemoveIfEmpty(RegistryKey& root, const std::string& path) {
    const std::size_t last = path.rfind('\\');
    RegistryKey* const parent = last == path.npos ? nullptr : root.FindKey(path.substr(0, last));
    if (!parent) return;
    std::erase_if(parent->keys, [&](const RegistryKey& key) {
        return EqualNoCase(key.name, path.substr(last + 1)) && key.keys.empty() && key.values.empty();
    });
}

void RestoreValue(RegistryKey& root, const PackageRow& row) {
    const std::string path = WholeKeyName({row[0], row[1], ""});
    if (auto data = ReadData(row, 3)) {
        root.MakeKey(path).SetValue({row[2], data->type, data->bytes});
    } else if (RegistryKey* const key = root.FindKey(path)) {
        std::erase_if(key->values,
                      [&](const RegistryValue& value) { return EqualNoCase(value.name, row[2]); });
    }
}

void RestoreValues(const std::vector<PackageRow>& rows) {
    for (const auto& [registry, valueKind, newKeyKind] : registries) {
        if (std::ranges::find(rows, valueKind, &PackageRow::kind) == rows.end()) continue;
        const LONG error = ChangeRegistry(registry, [&](RegistryKey& root) -> LONG {
            for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
                if (row->kind == valueKind) RestoreValue(root, *row);
                if (row->kind == newKeyKind) RemoveIfEmpty(root, (*row)[0]);
            }
            return ERROR_SUCCESS;
        });
        CheckRegistry(error);
    }
}

void Undo(HeldFolders& folders) {
    const std::vector<PackageRow> rows = ReadJournal(UndoJournal());
    for (const PackageRow& row : rows) {  // first, for it makes room
        if (row.kind == "file") RemoveFile(folders.Name(row[0]) + newMark);
    }
    RestoreValues(rows);
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        if (row->kind == "file") RestoreFile(folders.Name((*row)[0]), (*row)[1] == "old");
        if (row->kind == "newfolder") RemoveEmptyFolder(folders.Name(LinuxPath((*row)[0])));
    }
    RemoveFile(UndoJournal());
}

void CleanUp(HeldFolders& folders) {
    const std::vector<PackageRow> rows = ReadJournal(FinishJournal());
    const ForAllUsers scope(true);
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        if (row->kind == "file") RemoveFile(folders.Name((*row)[0]) + oldMark);
        if (row->kind == "leftkey") DeleteEmptyKey((*row)[0], (*row)[1]);
    }
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        if (row->kind == "leftfolder") RemoveEmptyFolder(folders.Name(LinuxPath((*row)[0])));
    }
    RemoveFile(FinishJournal());
}

}  // namespace

std::string HeldFolders::Name(const std::string& place) {
    const fs::path path = place, folder = path.parent_path();
    return folders_.try_emplace(folder, folder).first->second.Place() + "/" + path.filename().string();
}

void MendBrokenRun(HeldFolders folders) {
    if (IsThere(FinishJournal())) CleanUp(folders);
    if (IsThere(UndoJournal())) Undo(folders);
    RemoveFile(UndoJournal() + newMark);
    // Once nothing is installed any more:
    RemoveEmptyFolder(LinuxPath(InstallerFolder()));
}

FileAccess AccessOf(const std::string& place) {
    struct stat file;
    return stat(place.c_str(), &file) == 0 ? FileAccess{file.st_uid, file.st_gid, file.st_mode & 0777}
                                           : FileAccess{geteuid(), getegid(), 0};
}

unsigned RightsFor(const std::string& place, const ContentFile& file, bool isForAll) {
    const FileAccess before = file.source ? *file.source : AccessOf(place);
    unsigned rights = isForAll && !file.isPrivate ? 0644 : before.rights | 0600;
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
        if (wanted.empty()) return;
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

// Each is held where others can write.
static void AllowOpenFolders(rlim_t count) {
    constexpr rlim_t others = 256;
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = std::max(files.rlim_cur, std::min(files.rlim_max, count + others));
    setrlimit(RLIMIT_NOFILE, &files);
}

static void RefuseLinkOfOthers(const std::string& folder) {
    const std::string link = LinkOfOthers(folder);
    if (!link.empty()) throw Failure(Message::FileInTheWay, link);
}

Transaction::Transaction(const Changes& changes) : changes_(changes) {
    AllowOpenFolders(changes.files.size());
    ForceFolder(InstallerFolder());
    const std::set<std::string, LessNoCase> newFolders = MissingFolders(changes);
    try {
        for (const std::string& folder : newFolders) {
            if (IsThere(LinuxPath(folder))) throw Failure(Message::FileInTheWay, folder);
            RefuseLinkOfOthers(folder);
        }
        // The folders come first: only in them it is certain which files other spellings of a name mean.
        WriteJournal(newFolders);
        for (const std::string& folder : newFolders) {
            // Nobody else changes the programs there, whatever the user's umask.
            if (!ForceFolder(folder, {.canRead = changes.isForAll, .cantWrite = true}))
                throw Failure(Message::CannotMakeFolder, folder, GetLastError());
        }
        for (const auto& [path, content] : changes.files) {
            RefuseLinkOfOthers(FolderOf(path));
            const std::string place = LinuxPath(content.isPrivate ? FileBehind(path) : path);
            const std::string held = folders_.Name(place);
            if (fs::is_directory(held)) throw Failure(Message::FolderInTheWay, path);
            for (const char* mark : {newMark, oldMark})
                if (IsThere(held + mark)) throw Failure(Message::FileInTheWay, SystemPath(place + mark));
            files_.push_back({place, held, content, IsThere(held)});
        }
        WriteJournal(newFolders);
    } catch (...) {
        MendBrokenRun(std::move(folders_));
        throw;
    }
}

Transaction::~Transaction() {
    if (isFinished_) return;
    try {
        MendBrokenRun(std::move(folders_));
    } catch (const std::exception&) {  // the journal is still there for the next run
    }
}

void Transaction::WriteJournal(const std::set<std::string, LessNoCase>& newFolders) {
    std::vector<PackageRow> rows;
    for (const std::string& folder : newFolders) rows.push_back({"newfolder", {folder}});
    for (const File& file : files_) rows.push_back({"file", {file.place, file.isThere ? "old" : "new"}});
    NoteValues(rows, changes_);
    for (const std::string& folder : changes_.leftFolders) rows.push_back({"leftfolder", {folder}});
    for (const RegistryPlace& key : changes_.leftKeys) rows.push_back({"leftkey", {key.root, key.key}});
    WriteNew(UndoJournal(), UndoJournal(), WriteRows(rows));
    fs::rename(UndoJournal() + newMark, UndoJournal());
}

// Whose the file is that has the name now, unless somebody has put it there to get another one's content.
static std::optional<FileAccess> OwnerToBe(const std::string& place, const ContentFile& file) {
    const FileAccess present = AccessOf(place);
    const bool isKept = file.isPrivate && (!file.source || file.source->owner == present.owner);
    return isKept ? std::optional(present) : std::nullopt;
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
            const unsigned rights = RightsFor(file.held, file.content, changes_.isForAll);
            WriteNew(file.held, file.place, content, rights, OwnerToBe(file.held, file.content));
        }
    });
}

void Transaction::Apply(const Step& step) {
    for (const File& file : files_) {
        if (file.content.digest.empty()) step(SystemPath(file.place));
        if (file.isThere) Move(file.held, file.held + oldMark, file.place);
        if (!file.content.digest.empty()) Move(file.held + newMark, file.held, file.place);
    }
    for (const Changes::Value& value : changes_.values) {
        const ForAllUsers scope(!value.data || changes_.isForAll);  // what goes, goes for all
        WriteValue(value.place, value.data);
    }
}

void Transaction::Finish() {
    fs::rename(UndoJournal(), FinishJournal());
    isFinished_ = true;
    MendBrokenRun(std::move(folders_));
}

}  // namespace installer
