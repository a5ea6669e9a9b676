// Data that don't come with the setup program: fetched from the web, or copied from its media, once for each
// block.
#include <algorithm>

#include "installer/script/files.h"
#include "installer/script/kept_setup.h"
#include "installer/script/texts.h"
#include "installer/script/web_media.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"

namespace installer {

namespace {

constexpr int mostExtractions = 10;  // with a wrong password, before the user is asked

class Provider {
  public:
    Provider(Engine& engine, const std::string& block) : engine_(engine), block_(AddBackslash(block)) {}

    void Run() {
        MoveDataFolder();
        const bool isOffline = EqualNoCase(block_, "OFFLINE\\");
        // The setup's own media are used where they are.
        if (isOffline && EqualNoCase(engine_.dataFolder, engine_.setup.sourcesFolder)) return;
        folder_ = engine_.dataFolder + block_;
        const std::string marker = folder_ + engine_.product.revision;
        if (FileExists(marker)) return;
        // Another run would write the same files.
        Wait<bool>([&](std::stop_token stop) { return engine_.host.packages.KeepOthersOut(stop), true; });
        if (FileExists(marker)) return;
        if (FolderExists(folder_)) DeleteFolderContents(folder_, true);
        if (isOffline) {
            CopyOffline();
        } else {
            while (!FetchAndExtract()) {
            }
        }
        ForceFolder(folder_);
        WriteWholeFile(marker, "");
    }

  private:
    // It follows ALLUSERS, which the user may have changed since.
    void MoveDataFolder() {
        if (!engine_.product.IsWebSetup()) return;
        const std::string folder = KeptSetup(engine_).Folder();
        if (folder.empty() || EqualNoCase(folder, engine_.dataFolder)) return;
        ForceFolder(folder);
        for (const std::string& old : ListSubfolders(engine_.dataFolder, false)) {
            CopyFolderTree(old, folder + FileNameOf(old), true);
        }
        engine_.dataFolder = folder;
        engine_.variables.SetVariable("DATADIR", folder, "Web Media");
    }

    template <typename Result, typename Work>
    Result Wait(const Work& work) {
        const Result result = RunWorkerFor<Result>(engine_.wizard(), engine_.host.progress, work);
        if (!engine_.host.progress.IsCancelled()) return result;
        RemoveFolderTree(folder_);
        throw ScriptCancelled();
    }

    void CopyOffline() {
        const std::string beside = FolderOfSetup() + "data\\";
        const std::string source = FolderExists(beside + "offline") ? beside : engine_.setup.sourcesFolder;
        const bool copied = Wait<bool>([&](std::stop_token stop) {
            return engine_.host.media.CopyMedia(source, engine_.dataFolder, stop);
        });
        if (copied) return KeepSelfExtractor();
        RemoveFolderTree(folder_);
        throw ScriptError(engine_.messages[Message::CopyFailed]);
    }

    void KeepSelfExtractor() {
        const std::string folder = FolderNamed(engine_.variables.GetVariable("COPYWEBLOCK"));
        const std::string& program = engine_.setup.selfExtractor;
        if (folder.empty() || program.empty()) return;
        const bool isKept = Wait<bool>([&](std::stop_token stop) {
            return CopyFileIfChanged(program, folder + FileNameOf(program),
                                     [&] { return !stop.stop_requested(); });
        });
        if (!isKept)
            engine_.host.log.WriteTraceLog("      \"" + program + "\" can't be kept in \"" + folder + "\".");
    }

    // False: once more from the beginning.
    bool FetchAndExtract() {
        WebMediaJob job;
        job.archive = engine_.webMedia.archive;
        job.folder = engine_.dataFolder;
        job.addresses = engine_.webMedia.addresses;
        job.password = engine_.webMedia.password;
        job.keepFolder = FolderNamed(engine_.variables.GetVariable("COPYWEBLOCK"));
        job.failed = [this](const std::string& logged, const std::string& shown) {
            engine_.host.log.WriteTraceLog("      " + logged);
            reason_ = shown;
        };
        const std::string beside = LocalArchive();
        job.isLocal = !beside.empty();
        if (job.isLocal) {
            job.archive = beside;
        } else {
            if (FileExists(job.archive) && !IsOfThisVersion(job.archive))  // that one stays
                job.archive = engine_.setup.sourcesFolder + FileNameOf(job.archive);
            Download(job);
        }
        try {
            return Extract(job);
        } catch (...) {
            if (!job.isLocal) engine_.host.media.KeepDownload(job);
            throw;
        }
    }

    // The user's own copy of the setup, not where it has unpacked itself.
    std::string FolderOfSetup() const {
        const std::string unpacker = engine_.variables.GetVariable("SFXPATH");
        return AddBackslash(unpacker.empty() ? engine_.setup.ProgramFolder() : unpacker);
    }

    std::string LocalArchive() const {
        const std::string beside = FolderOfSetup();
        // Downloads go to "data" then.
        const bool isUnpacked = EqualNoCase(beside, engine_.setup.ProgramFolder());
        const std::string data = isUnpacked ? "" : beside + "data";
        const Texts& spoiled = engine_.spoiledArchives;
        for (const std::string& folder : {engine_.setup.mediaFolder, data, beside}) {
            const std::string archive = AddBackslash(folder) + FileNameOf(engine_.webMedia.archive);
            const bool isSpoiled =
                std::find(spoiled.begin(), spoiled.end(), ToUpper(archive)) != spoiled.end();
            if (folder.empty() || isSpoiled || !FileExists(archive)) continue;
            if (IsOfThisVersion(archive)) return archive;
            engine_.host.log.WriteTraceLog("      \"" + archive + "\" belongs to another version.");
        }
        return "";
    }

    bool IsOfThisVersion(const std::string& archive) const {
        Texts statements;
        for (const auto& [header, line] : engine_.product.commandHeaders)
            if (const auto index = static_cast<int>(ParseNumber(line).value_or(-1));
                EqualNoCase(engine_.script.WebMediaBlock(index), RemoveBackslash(block_)))
                statements.push_back(header);
        return engine_.host.packages.IsInArchive(engine_.setup.package, statements, archive,
                                                 engine_.webMedia.password);
    }

    void Download(WebMediaJob& job) {
        job.title = engine_.messages[Message::Downloading] + RemoveBackslash(block_);
        for (;;) {
            job.proxy = engine_.proxy;
            job.resume = resume_;
            const bool done = Wait<bool>(
                [&](std::stop_token stop) { return engine_.host.media.DownloadWebMedia(job, stop); });
            if (done) return;
            const Wizard::Retry answer = engine_.wizard().AskDownloadAgain(engine_.proxy, reason_);
            if (answer == Wizard::Retry::No) throw ScriptError(engine_.messages[Message::DownloadFailed]);
            resume_ = answer == Wizard::Retry::Resume;
        }
    }

    bool Extract(WebMediaJob& job) {
        job.title = engine_.messages[Message::Extracting] + RemoveBackslash(block_);
        for (int attempt = 1;; ++attempt) {
            const ExtractResult result = Wait<ExtractResult>(
                [&](std::stop_token stop) { return engine_.host.media.ExtractWebMedia(job, stop); });
            if (result == ExtractResult::Done) return true;
            RemoveFolderTree(folder_);
            if (result == ExtractResult::WrongPassword && attempt < mostExtractions) continue;

            // What nobody wants to keep would spoil the next run, too.
            const bool isUnwanted = engine_.silent && !job.isLocal;
            if (isUnwanted) DeleteFile(job.archive.c_str());
            const Wizard::Retry answer =
                isUnwanted && resume_ ? Wizard::Retry::Again : engine_.wizard().AskExtractAgain(reason_);
            if (answer == Wizard::Retry::No) throw ScriptError(engine_.messages[Message::ExtractFailed]);
            if (answer == Wizard::Retry::Resume) continue;
            if (job.isLocal) {
                engine_.spoiledArchives.push_back(ToUpper(job.archive));
            } else {
                DeleteFile(job.archive.c_str());
            }
            resume_ = false;
            return false;
        }
    }

    Engine& engine_;
    const std::string block_;
    std::string folder_;
    bool resume_ = true;
    std::string reason_;  // why the last attempt came to nothing, for the user
};

}  // namespace

void ProvideWebMedia(Engine& engine, const std::string& blockFolder) {
    if (engine.variables.IsTrue("REMOVE")) return;
    if (!IsPlainName(RemoveBackslash(blockFolder))) {
        throw ScriptError("Web Media Block name must be a legal file name");
    }
    Provider(engine, blockFolder).Run();
}

std::string LocateSources(Engine& engine, const std::string& file) {
    while (const auto folder = engine.wizard().AskFolder(engine.messages[Message::LocateSources])) {
        for (const std::string& place : {AddBackslash(*folder), AddBackslash(*folder) + "data\\"}) {
            if (FileExists(place + file)) return place;
        }
    }
    return "";
}

}  // namespace installer
