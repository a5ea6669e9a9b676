// Unpacking archives, and putting the data of web media blocks in their places.
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <functional>
#include <map>
#include <set>
#include <utility>

#include "installer/script/files.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "installer/setup/media/archive.h"
#include "installer/setup/media/media.h"
#include "installer/setup/media/progress_text.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/held_path.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace fs = std::filesystem;

namespace installer {

namespace {

// Thrown by Report when the progress callback says no. It isn't a std::exception, so that
// ExtractSetupArchive can tell a cancel from a failure.
struct Stopped {};

using Names = std::set<std::string, LessNoCase>;

// Files that only this machine tells apart from another file or a folder, as "LICENSE" and "license/".
Names FindTwins(const std::vector<ArchiveEntry>& entries) {
    // Folders are collected in a pass of their own, because an entry further on may be the first
    // to name one. With "LICENSE" and "license/a.txt", "license" is a folder, and so "LICENSE"
    // becomes a twin.
    Names folders, twins;
    for (const ArchiveEntry& entry : entries) {
        const fs::path path = entry.name;
        // The parent of "docs/" is "docs", but that of "docs" is empty; the bare form therefore
        // has to start with itself.
        const bool isBare = entry.isFolder && path.has_filename();  // without a slash at its end
        for (fs::path folder = isBare ? path : path.parent_path(); !folder.empty();
             folder = folder.parent_path())
            folders.insert(folder);
    }
    std::map<std::string, std::string, LessNoCase> files;
    for (const ArchiveEntry& entry : entries) {
        const std::string& name = entry.name;
        if (entry.isFolder) continue;
        // emplace keeps the first spelling: after "Read.txt", "READ.TXT" is a twin, but a second
        // "Read.txt" isn't. One spelling is enough, since the set ignores case and so finds the
        // other one, too.
        if (files.emplace(name, name).first->second != name || folders.contains(name)) twins.insert(name);
    }
    return twins;
}

// Unpacks one archive in two readings: the first gives the total size and the twins, the second
// writes. It keeps a reference to the job, which has to outlive it.
class Extractor {
  public:
    explicit Extractor(const Extraction& job) : job_(job), top_(LinuxPath(job.folder)) {}

    void Run() {
        // Comes before any folder is made, so an archive that can't be listed leaves nothing
        // behind. Its ArchiveError isn't caught here and gets a text of its own in
        // ExtractSetupArchive.
        const std::vector<ArchiveEntry> entries = ListArchive(job_.archive, job_.password);
        for (const ArchiveEntry& entry : entries) total_ += entry.size;
        twins_ = FindTwins(entries);
        MakeFolder(top_);
        try {
            ExtractAll();
        } catch (const ArchiveError& error) {
            // A fault in the midst of unpacking goes on as its number, Damaged as "#1004".
            // InUsersWords knows it by the "#".
            throw std::runtime_error("#" + std::to_string(static_cast<int>(error.fault)));
        }
    }

  private:
    // On this machine. What is there already may be written in other letter case.
    fs::path PlaceOf(const fs::path& name) const {
        fs::path inside, place = top_;
        // Without keepPaths only the last part counts: "a/b.txt" goes to "b.txt" right in the top
        // folder.
        for (const fs::path& part : job_.keepPaths ? name : name.filename()) {
            if (part.empty()) continue;
            inside /= part;
            // Twins keep the archive's exact spelling; a search that ignores case would lead both
            // to the same place.
            place = twins_.contains(inside.string())
                        ? place / part
                        : fs::path(LinuxPath(place.string() + "\\" + part.string()));
        }
        return place;
    }

    void MakeFolder(const fs::path& folder) const {
        RefuseLinksTo(folder);
        if (!ForceFolder(folder, job_.others))
            throw std::runtime_error("\"" + folder.string() + "\": " + ErrorText(GetLastError()));
    }

    void ExtractAll() {
        ArchiveReader reader(job_.archive, job_.password);
        // Once all files are there, and the inner ones first, so that nothing is written through one.
        std::map<std::string, std::string> links;
        while (const std::optional<ArchiveEntry> entry = reader.Next()) {
            const fs::path place = PlaceOf(entry->name);
            if (!entry->link.empty()) {
                links[place] = entry->link;
            } else if (!entry->copyOf.empty()) {
                const fs::path other = PlaceOf(entry->copyOf);
                // Links are made only at the end, so there is no file to read yet: a copy of a
                // link becomes a link to the same target.
                if (const auto link = links.find(other); link != links.end()) {
                    links[place] = link->second;
                    continue;
                }
                // The content comes from the file already unpacked, as the reader only goes
                // forward. So the entry that is copied has to stand earlier in the archive.
                const auto content = ReadWholeFile(HeldPath(other).Place());
                if (!content)
                    throw std::runtime_error("The archive lacks \"" + entry->copyOf + "\", which is \"" +
                                             entry->name + "\", too.");
                std::span left(*content);
                // The first call gives the whole content and leaves an empty span, which the next
                // call returns as the end.
                WriteFile(*entry, place, [&] { return std::as_bytes(std::exchange(left, {})); });
            } else if (!entry->isFolder) {
                WriteFile(*entry, place, [&] { return reader.Read(); });
            } else if (job_.keepPaths) {
                MakeFolder(place);
            }
        }
        // The map is sorted, and "a" comes before "a/b"; backwards, the inner link is made first.
        // Without keepPaths links are left out.
        for (auto link = links.rbegin(); link != links.rend(); ++link)
            if (job_.keepPaths) MakeLink(link->first, link->second);
    }

    void MakeLink(const fs::path& path, const std::string& target) const {
        MakeFolder(path.parent_path());
        const HeldPath held(path, HeldPath::ItsName);
        const char* const place = held.Place().c_str();
        if (ClimbsOut(fs::path(held.Place()).parent_path(), target))
            throw std::runtime_error("\"" + path.string() + "\" would lead out of its folder.");
        if (job_.overwrites) unlink(place);
        // EEXIST isn't a failure: without overwrites, what is there stays, and a folder in this
        // place can't be unlinked anyway.
        if (symlink(target.c_str(), place) != 0 && errno != EEXIST)
            throw std::runtime_error(ErrorText(ErrorFromErrno(errno)));
    }

    // Up from where the link really is: links that are there already may have led to it.
    bool ClimbsOut(const fs::path& around, const fs::path& target) const {
        // canonical needs folders that exist, and throws otherwise; MakeFolder has run for both by
        // now.
        const fs::path top = fs::canonical(top_);
        fs::path reached = fs::canonical(around);
        if (*target.begin() != "..") return false;
        for (auto part = target.begin(); part != target.end() && *part == ".."; ++part)
            reached = reached.parent_path();
        // With the top /opt/app and a link in /opt/app/a/b, "../../x" reaches /opt/app, all parts
        // of the top match, and it stays inside. One more ".." reaches /opt, the comparison stops
        // at "app", and the link is refused.
        return std::ranges::mismatch(top, reached).in1 != top.end();
    }

    using ReadBlock = std::function<std::span<const std::byte>()>;  // none at the end

    void WriteFile(const ArchiveEntry& entry, const fs::path& path, const ReadBlock& read) {
        // Before anything is touched, so that a cancel also works at empty files, for which Copy
        // never reports.
        Report(path);
        MakeFolder(path.parent_path());
        const HeldPath held(path, HeldPath::ItsName);
        const std::string& place = held.Place();
        if (FileExists(place)) {
            // The place of a twin has its exact spelling. If LinuxPath answers with another one,
            // the file found is the other twin, which must be neither replaced nor taken for this
            // one.
            if (twins_.contains(entry.name) && LinuxPath(place) != place)
                throw std::runtime_error("\"" + entry.name +
                                         "\" differs from another file in letter case alone.");
            // The file that stays counts as success. Its bytes aren't added to done_, so the
            // percentage can end below 100.
            if (!job_.overwrites) return;
            SetFileAttributes(HeldPath(path).Place().c_str(), FILE_ATTRIBUTE_NORMAL);
            DeleteFile(place.c_str());
        }
        // The "x" demands a new file: if something has taken the name since the check, opening
        // fails instead of writing into it.
        Stream file = OpenStream(place, "wbx");
        if (!file) throw std::runtime_error(ErrorText(GetLastError()));
        try {
            Copy(read, file.get(), path);
            if (entry.isProgram) AllowStart(fileno(file.get()));
            SetOthersUse(fileno(file.get()), job_.others);
        } catch (...) {
            // Stopped comes through here as well, so a cancel leaves no partial file either. Files
            // completed earlier stay.
            file.reset();
            DeleteFile(place.c_str());  // half a file is worse than none
            throw;
        }
    }

    static void AllowStart(int file) {
        struct stat status;
        // The mask drops the file type from st_mode and keeps the permissions: 0644 becomes 0744.
        // A failure is ignored, since the content is complete all the same.
        if (fstat(file, &status) == 0) fchmod(file, (status.st_mode & 07777) | S_IXUSR);
    }

    void Copy(const ReadBlock& read, std::FILE* file, const fs::path& path) {
        for (auto block = read(); !block.empty(); block = read()) {
            if (std::fwrite(block.data(), 1, block.size(), file) != block.size())
                throw std::runtime_error(ErrorText(ErrorFromErrno(errno)));
            done_ += static_cast<std::int64_t>(block.size());
            Report(path);
        }
        // A full disk may show only when the buffer is written out. Closing the stream would hide
        // that; here it still leads to the deletion in WriteFile.
        if (std::fflush(file) != 0) throw std::runtime_error(ErrorText(ErrorFromErrno(errno)));
    }

    void Report(const fs::path& path) const {
        if (job_.progress && !job_.progress(path.filename(), PercentOf(done_, total_))) throw Stopped();
    }

    const Extraction& job_;
    const fs::path top_;
    Names twins_;
    std::int64_t total_ = 0;
    std::int64_t done_ = 0;
};

// Callers compare these texts to tell the faults apart, so a changed text changes what
// ExtractWebMedia and InUsersWords decide.
const char* FaultText(ArchiveFault fault) {
    switch (fault) {
        case ArchiveFault::NotFound: return "The archive file was not found";
        case ArchiveFault::IllegalPath: return "Illegal path used in a wildcard expression";
        case ArchiveFault::NotReadable: return archiveNotReadable;
        case ArchiveFault::ProgramMissing:
            return "The archive is encrypted: please install the package \"7zip\", and try again";
        case ArchiveFault::RefusedEntry:
        case ArchiveFault::Damaged: break;
    }
    return "General failure opening archive";
}

}  // namespace

// Returns the reason for a failure, and an empty text on success. ArchiveError has to be caught
// before std::exception, from which it derives, or its fault would be lost.
std::string ExtractSetupArchive(const Extraction& extraction) {
    try {
        Extractor(extraction).Run();
        return "";
    } catch (const ArchiveError& error) {
        return error.fault == ArchiveFault::RefusedEntry ? error.what() : FaultText(error.fault);
    } catch (const Stopped&) {
        return "The extraction was cancelled.";
    } catch (const std::exception& error) {
        return error.what();
    }
}

bool SetupMedia::ShowFile(const std::string& title, const std::string& file, int percent,
                          const std::stop_token& stop) {
    progress_.SetProgressValues(title + ProgressText(messages_, file, percent), percent);
    // False makes Extractor::Report throw Stopped, and ends the loop in CopyMedia.
    return !stop.stop_requested();
}

std::string SetupMedia::ExtractArchive(const ArchiveJob& job, std::stop_token stop) {
    return ExtractSetupArchive({
        .archive = job.archive,
        .folder = job.folder,
        .password = job.password,
        .keepPaths = job.keepPaths,
        .overwrites = job.answerConflicts,
        .others = job.others,
        .progress = [&](const std::string& file, int percent) { return ShowFile("", file, percent, stop); },
    });
}

// --- Web media blocks: an archive "NAME.7zip" holds a folder NAME ---

std::string SetupMedia::InUsersWords(const std::string& error) const {
    const bool isDamaged = error == archiveNotReadable || error == FaultText(ArchiveFault::Damaged) ||
                           error.starts_with('#');  // in the middle of it
    return isDamaged ? messages_[Message::PackageDamaged] : messages_.ReasonText(error);
}

ExtractResult SetupMedia::ExtractWebMedia(const WebMediaJob& job, std::stop_token stop) {
    const std::string name = FileNameWithoutExt(job.archive), folder = AddBackslash(job.folder);
    // A folder of its own: only what belongs to the block counts, whatever else the archive brings.
    const std::string temporary = folder + name + ".~new\\", unpacked = temporary + name;
    const std::string title = job.title + "\r";
    RemoveFolderTree(temporary);  // of a run that was killed
    std::string error = ExtractSetupArchive({
        .archive = job.archive,
        .folder = temporary,
        .password = job.password,
        .progress = [&](const std::string& file,
                        int percent) { return ShowFile(title, file, percent, stop); },
    });
    // PlaceFiles goes first, because it takes the files for other folders out of the unpacked
    // tree; only the rest is copied to the block's own folder.
    const bool isPlaced = error.empty() && PlaceFiles(name, unpacked + "\\", folder) &&
                          CopyFolderTree(unpacked, folder + name, true);
    // Read before the temporary folder is removed, as that can change the last error.
    if (error.empty() && !isPlaced) error = ErrorText(GetLastError());
    RemoveFolderTree(temporary);
    if (!error.empty()) {
        if (job.failed) job.failed("\"" + FileNameOf(job.archive) + "\": " + error, InUsersWords(error));
        // An unreadable archive and a wrong password share this text, so both end as
        // WrongPassword.
        return error == archiveNotReadable ? ExtractResult::WrongPassword : ExtractResult::Failed;
    }
    const std::string& keep = job.keepFolder;
    const bool isKept =
        keep.empty() || CopyFileIfChanged(job.archive, AddBackslash(keep) + FileNameOf(job.archive),
                                          [&] { return !stop.stop_requested(); });
    // A cancel while the archive is being kept counts as Failed although the block is in place,
    // and the archive isn't deleted.
    if (stop.stop_requested()) return ExtractResult::Failed;
    // Not being able to keep the archive is only logged, with no text to show, and the result is
    // still Done.
    if (!isKept && job.failed) job.failed("\"" + job.archive + "\" can't be kept in \"" + keep + "\".", "");
    if (!job.isLocal) DeleteFile(job.archive.c_str());
    return ExtractResult::Done;
}

// The files that other blocks' folders need; one that goes to several places is copied from its first.
bool SetupMedia::PlaceFiles(const std::string& archive, const std::string& unpacked,
                            const std::string& folder) {
    std::map<std::string, std::string, LessNoCase> placed;
    const Texts& placements = product_.placements;
    // The list is flat, three texts for each placement: archive, file in it, target folder. Six
    // texts are two placements; an incomplete rest at the end is ignored.
    for (std::size_t i = 0; i + 2 < placements.size(); i += 3) {
        if (!EqualNoCase(placements[i], archive)) continue;
        const std::string& file = placements[i + 1];
        const std::string target = folder + AddBackslash(placements[i + 2]) + FileNameOf(file);
        ForceFolder(FolderOf(target));
        const auto first = placed.find(file);
        // For a file that goes to A and B, the first round takes it from the unpacked tree,
        // deletes it there and remembers A. The second copies from A, which stays.
        const std::string& source = first == placed.end() ? unpacked + file : first->second;
        // The same placement listed twice would otherwise replace the file with itself.
        if (EqualNoCase(source, target)) continue;
        if (!ReplaceFile(source, target)) return false;
        if (first != placed.end()) continue;
        DeleteFile(source.c_str());
        placed.emplace(file, target);
    }
    return true;
}

// --- The data beside the setup program ---

bool SetupMedia::CopyMedia(const std::string& source, const std::string& folder, std::stop_token stop) {
    progress_.SetProgressValues("$IGNORE$", 0);
    std::string start = AddBackslash(source);
    // The source may also be a folder beside "offline", such as "data"; then its parent is the
    // start.
    if (!FolderExists(start + "offline")) start = FolderOf(RemoveBackslash(start));
    const std::string offline = start + "offline\\";
    const std::string merged = start + "mergemod\\";
    const std::string target = AddBackslash(folder);

    std::vector<std::pair<std::string, std::string>> files;
    // Cutting off only the start keeps the folder's name: "offline\a.cab" goes to "offline\a.cab"
    // in the target. Below, "mergemod\b.msm" loses its folder and goes to "b.msm".
    for (const std::string& file : FindAllFiles(offline + "*.*", true, false))
        files.emplace_back(file, target + file.substr(start.size()));
    for (const std::string& file : FindAllFiles(merged + "*.*", true, false))
        files.emplace_back(file, target + file.substr(merged.size()));

    std::int64_t done = 0;
    for (const auto& [file, copy] : files) {
        // Counts files, not bytes, and before each copy: four files show 0, 25, 50 and 75 percent.
        const int percent = PercentOf(done++, static_cast<std::int64_t>(files.size()));
        if (!ShowFile("", FileNameOf(file), percent, stop)) return false;
        ForceFolder(FolderOf(copy));
        const auto goesOn = [&] { return !stop.stop_requested(); };
        // A file that is there already is kept without a comparison, so a repeated run copies only
        // what is still absent.
        if (!FileExists(copy) && !CopyFileWhile(goesOn, file.c_str(), copy.c_str(), TRUE)) return false;
    }
    return true;
}

}  // namespace installer
