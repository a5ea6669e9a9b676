/*
 * Installs, repairs, patches and removes products, one run at a time, and answers questions about
 * what is installed. RunMsiInstall first makes an OnlyRun, which waits for the lock and mends a
 * broken run, then a Run. That one compares the old state with the contents it wants, plans the
 * changes, checks folders and foreign files, and only then starts a Transaction. Failures travel
 * as exceptions up to RunMsiInstall, which turns them into an outcome and its texts.
 */
#include "installer/setup/packages/packages.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "installer/script/files.h"
#include "installer/script/programs.h"
#include "installer/setup/media/archive.h"
#include "installer/setup/packages/desktop_files.h"
#include "installer/setup/packages/folder_lock.h"
#include "installer/setup/packages/plan.h"
#include "installer/setup/packages/run_messages.h"
#include "installer/setup/packages/services.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "platform/window/dialog.h"

namespace installer {

namespace {

constexpr int productUnknown = -1;
constexpr int productAdvertised = 1;

constexpr DWORD pause = 50;  // ms, between looks at whether others have finished

// One run at a time on this machine; what an earlier one has left undone is put right first.
class OnlyRun {
  public:
    OnlyRun() {
        for (;; Sleep(pause)) {
            lock_.emplace(WindowsFolder());  // a folder that is there anyway
            // Only a lock that somebody else holds is waited for. Where the file system has no
            // locks, the run goes on without one.
            if (!lock_->IsTaken()) break;
            if (Progress::isInterrupted) throw RunCancelled();
        }
        // Needs the lock: without it, an unfinished run could be that of another process still at
        // work.
        MendBrokenRun();
    }

  private:
    std::optional<FolderLock> lock_;
};

// Lives for one call of Execute. `old_` stays as it was found, while `product_` starts as its copy
// and becomes what the list is to say afterwards.
class Run {
  public:
    Run(const PackageRun& run, RunMessages& messages) : run_(run), messages_(messages) {}

    void Execute() {
        if (const auto installed = FindInstalled()) old_ = *installed;
        product_ = old_;
        product_.code = Code();
        if (run_.remove && old_.code.empty()) {  // an earlier removal may have been broken off behind this
            messages_.Tell(RunMessage::ActionStart, "The product isn't installed, nothing to remove");
            return;
        }
        run_.remove ? UseRoom() : ReadPackage();
        for (const std::string& remark : wanted_.remarks) messages_.Tell(RunMessage::ActionData, remark);
        wanted_.isForAll = run_.allUsers;
        // try_emplace keeps the answer of the first run. A repair would find a service stopped by
        // the product itself and take that for its earlier state.
        for (const auto& [service, action] : wanted_.controls)
            if (action != "delete") product_.services.try_emplace(service, IsServiceRunning(service));
        changes_ = PlanChanges(old_, product_, wanted_, sources_, run_.remove);
        for (const std::string& pattern : changes_.unsafe)
            messages_.Tell(RunMessage::ActionData, pattern + ": stays, for others can write there, too");
        // The checks and the question come before Change, so a refusal has nothing to undo.
        RefuseUnsafeFolders();
        TellWhatOthersLack();
        AskForForeignFiles();
        Change();
    }

    const std::string& Problem() const { return problem_; }  // that didn't keep the run from its end

  private:
    std::string Code() const {
        return run_.productCode.empty() ? OpenPackage(run_.package).productCode : run_.productCode;
    }

    // What was damaged is written anew by an installation.
    std::optional<InstalledProduct> FindInstalled() const {
        // A removal can't do without the list and passes the failure on. An installation moves the
        // damaged file aside, over an earlier ".damaged" one, and goes on as if nothing were
        // installed.
        try {
            return FindProduct(Code());
        } catch (const Failure& fault) {
            if (run_.remove) throw;
            const std::string file = ProductFile(Code()), kept = file + ".damaged";
            messages_.Tell(RunMessage::ActionData,
                           "\"" + file + "\" is damaged and kept as \"" + kept + "\"");
            MoveFileEx(file.c_str(), kept.c_str(), MOVEFILE_REPLACE_EXISTING);
            return std::nullopt;
        }
    }

    // The table that holds: the package's, or that of its last patch.
    void ReadPackage() {
        PackageTable table = OpenPackage(run_.package);
        const std::string packageCode = run_.packageCode.empty() ? table.packageCode : run_.packageCode;
        product_.isAdvertised = !run_.fullInstall;
        sources_.packages = {run_.package};
        AddWebMedia();
        // A patch needs the very package that is installed. Another package drops the earlier
        // patches, and the same package again, as in a repair, is read through the table of its
        // last patch.
        if (run_.isPatch) {
            if (!EqualNoCase(table.packageCode, old_.packageCode))
                throw Failure(Message::PatchForOtherVersion);
            KeepPatch();
        } else if (!EqualNoCase(packageCode, old_.packageCode)) {
            product_.patches.clear();  // the new version has all of them
            product_.packageCode = packageCode;
        } else if (!product_.patches.empty()) {
            table = OpenPackage(product_.patches.back());
        }
        product_.title = table.title;
        product_.version = table.version;
        wanted_ = ChooseContents(table, run_);
        sources_.texts = wanted_.texts;
        for (const std::string& patch : product_.patches) {
            // The new patch isn't in its place yet, so its digest comes from the file that was
            // given. As wanted files, the kept patches are planned and copied like the product's
            // others.
            const std::string& file = patch == newPatch_ ? run_.package : patch;
            sources_.packages.push_back(file);
            wanted_.files[patch] = {DigestOfFile(file), false};
        }
        if (!run_.patchedPackage.empty()) sources_.packages.push_back(run_.patchedPackage);
    }

    // Blocks that have been unpacked hold contents too.
    void AddWebMedia() {
        if (run_.sourceFolder.empty()) return;
        for (const std::string& file : FindAllFiles(AddBackslash(run_.sourceFolder) + "*.*", true, false))
            sources_.files[FileNameOf(file)] = file;
    }

    // Repairs need it later.
    void KeepPatch() {
        // With two patches kept, the third one ends in ".3.msp".
        newPatch_ =
            InstallerFolder() + product_.code + "." + std::to_string(product_.patches.size() + 1) + ".msp";
        sources_.files[DigestOfFile(run_.package)] = run_.package;
        product_.patches.push_back(newPatch_);
    }

    void RefuseUnsafeFolders() const {
        std::set<std::string, LessNoCase> folders;
        // Programs whose content is among the generated texts don't count here. One unsafe folder
        // ends the run, while shared ones lead to a single warning that names the first.
        for (const auto& [path, file] : wanted_.files)
            if (file.isProgram && !wanted_.texts.contains(file.digest)) folders.insert(FolderOf(path));
        for (const std::string& folder : folders)
            if (!IsSafeForPrograms(folder)) throw UnsafeFolder(folder);
        if (const auto shared = std::ranges::find_if(folders, SharesFolder); shared != folders.end())
            messages_.Warn(Failure(Message::OthersShareFolder, NearestThere(*shared)));
    }

    void TellWhatOthersLack() const {
        if (!wanted_.isForAll || HasOwnRoot()) return;
        // Who find the settings beside their registry.
        const auto isForOthers = [&](const std::string& path) {
            return std::ranges::any_of(wanted_.iniValues, [&](const auto& value) {
                return EqualNoCase(value.first.file, path) && !SharedIniFile(LinuxPath(path)).empty();
            });
        };
        // An empty digest stands for a file that goes away, which nobody needs to hear of.
        for (const auto& [path, file] : changes_.files)
            if (!file.digest.empty() && !isForOthers(path) && IsBelowRoot(LinuxPath(path)) &&
                FolderOf(path) != InstallerFolder())
                messages_.Tell(RunMessage::ActionData,
                               path + ": only this user will have it, for everybody's drive C: is his own");
    }

    void AskForForeignFiles() {
        if (changes_.foreignFiles.empty()) return;
        std::string names;
        for (const std::string& file : changes_.foreignFiles) names += "\r" + ShownPath(file);
        const Failure refusal(Message::ForeignFiles, names);
        const int answer = messages_.AskWhether(refusal, Message::ReplaceForeignFiles);
        // "No" cancels the run, and any answer but "Yes", such as the 0 of a silent run, makes it
        // fail with the list of files.
        if (answer == IDNO) throw RunCancelled();
        if (answer != IDYES) throw refusal;  // nobody is there to ask
    }

    void Change() {
        // Problems with services don't stop the run; the last one ends up in `problem_` and is
        // reported beside the outcome.
        ServiceChanges services(old_, product_, wanted_.controls, run_.remove,
                                [&](const std::string& problem) {
                                    messages_.Tell(RunMessage::Error, problem);
                                    problem_ = problem;
                                });
        // Declared behind `services` and therefore destroyed before it: when an exception passes,
        // the files are back before the services are dealt with.
        Transaction transaction(changes_);
        // New files are written while the services still run and the old files are in place, which
        // keeps the time between Stop and Start short.
        while (!WriteNewFiles(transaction)) {
        }
        services.Stop();
        messages_.StartAction(run_.remove ? "Removing files and settings" : "Putting all in its place",
                              static_cast<std::int64_t>(changes_.files.size()));
        transaction.Apply([&](const std::string& path) { messages_.Step(path); });
        ChangeCommands(old_.commands, wanted_.commands,
                       [&](const std::string& problem) { messages_.Tell(RunMessage::ActionData, problem); });
        messages_.BeginLastSteps();
        std::set<std::string, LessNoCase> folders;
        for (const auto& [path, file] : changes_.files) folders.insert(FolderOf(path));
        RefreshDesktopLists(folders, old_.folders);
        services.Start();
        // Until here an exception leaves the transaction unfinished, and its end puts everything
        // back.
        transaction.Finish();
        services.Finish();
    }

    // False: the user has made room, and wants to try again.
    bool WriteNewFiles(Transaction& transaction) {
        const bool hasNew = std::ranges::any_of(
            changes_.files, [](const auto& change) { return !change.second.digest.empty(); });
        if (!hasNew) return true;
        messages_.StartAction("Copying new files", static_cast<std::int64_t>(changes_.files.size()));
        try {
            transaction.WriteNewFiles(sources_, [&](const std::string& path) { messages_.Step(path); });
            return true;
        } catch (const DiskFull& error) {
            messages_.Tell(RunMessage::OutOfDiskSpace, error.what());
            // "Retry" makes Change call this again with the same transaction; any other answer
            // passes the failure on.
            if (messages_.Ask(Message::OutOfDiskSpace, error.what(), MB_RETRYCANCEL) == IDRETRY) return false;
            throw;
        }
    }

    const PackageRun& run_;
    RunMessages& messages_;
    InstalledProduct old_, product_;
    std::string newPatch_;
    Contents wanted_;
    ContentSources sources_;
    Changes changes_;
    std::string problem_;
};

std::string WithoutStop(std::string text) {
    // When there is nothing but stops and spaces, npos + 1 is 0 and the whole text goes.
    text.erase(text.find_last_not_of(" .") + 1);
    return text;
}

const char* InWords(PackageOutcome outcome) {
    switch (outcome) {
        case PackageOutcome::Cancelled: return "cancelled by the user, all is as before";
        case PackageOutcome::Completed: return "completed";
        case PackageOutcome::RebootNeeded: return "completed, the computer has to be restarted";
        case PackageOutcome::Failed: break;
    }
    return "failed, all is as before";
}

}  // namespace

SetupPackages::SetupPackages(const Messages& messages, Progress& progress, TraceLog& log, AskUser ask)
    : messages_(messages), progress_(progress), log_(log), ask_(std::move(ask)) {}

static std::optional<InstalledProduct> Find(TraceLog& log, const std::string& code) {
    try {
        const OnlyRun run;
        return FindProduct(code);
    } catch (const RunCancelled&) {
        return std::nullopt;
    } catch (const std::exception& error) {
        log.WriteTraceLog(std::string("      The list of products can't be read: ") + error.what());
        return std::nullopt;
    }
}

int SetupPackages::ProductState(const std::string& productCode) {
    const auto product = Find(log_, productCode);
    if (!product) return productUnknown;
    return product->isAdvertised ? productAdvertised : productInstalled;
}

bool SetupPackages::ProductHasPackageCode(const std::string& code, const std::string& package) {
    const auto product = Find(log_, code);
    return product && EqualNoCase(product->packageCode, package);
}

bool SetupPackages::IsInArchive(const std::string& package, const Texts& statements,
                                const std::string& archive, const std::string& password) {
    // A row asks for its file only if its statement is among `statements`. When the archive or the
    // package can't be read, the answer is true as well.
    try {
        std::set<std::string> contents;
        for (const ArchiveEntry& entry : ListArchive(archive, password))
            contents.insert(FileNameOf(entry.name));
        return std::ranges::all_of(OpenPackage(package).rows, [&](const PackageRow& row) {
            const bool isWanted =
                row.kind == "file" && std::ranges::find(statements, row[0]) != statements.end();
            return !isWanted || contents.contains(row[4]);
        });
    } catch (const std::exception&) {
        return true;
    }
}

static constexpr const char* runsMark = "SCANNING_SETUP_RUNS";  // for setups that this one's script starts

// The list of products has its own lock, which others need to read it.
void SetupPackages::KeepOthersOut(std::stop_token stop) {
    ForceFolder(SystemFolder());
    // Nothing to do when the lock is held already, when a setup further up holds it, or when the
    // folder can't be made.
    if (changes_ || std::getenv(runsMark) || !FolderExists(SystemFolder())) return;
    for (bool isTold = false;; isTold = true) {
        changes_.emplace(SystemFolder());
        if (!changes_->IsTaken()) break;
        // Must be empty on the way out, for LetOthersIn takes a value here as the sign that this
        // process has set the mark.
        changes_.reset();
        if (stop.stop_requested() || Progress::isInterrupted) return;
        if (!isTold) {
            progress_.SetProgressValues(messages_[Message::OtherSetupRuns], 0);
            std::fprintf(stderr, "%s\n", messages_[Message::OtherSetupRuns].c_str());
        }
        Sleep(pause);
    }
    // Programs started from here inherit it. Without it, a setup that the script starts would wait
    // for this one, which waits for its end.
    setenv(runsMark, "1", 1);
}

void SetupPackages::LetOthersIn() {
    if (changes_) unsetenv(runsMark);
    changes_.reset();
}

SetupPackages::~SetupPackages() {
    LetOthersIn();
}

PackageOutcome SetupPackages::RunMsiInstall(const PackageRun& run, PackageError& error,
                                            std::stop_token stop) {
    RunMessages messages(messages_, progress_, log_, ask_, std::move(stop));
    messages.Tell(RunMessage::Initialize, run.package);
    PackageOutcome outcome = PackageOutcome::Completed;
    error = {};
    try {
        // Declared before the Run, so the lock is let go only after the Run has ended.
        const OnlyRun only;
        Run changes(run, messages);
        changes.Execute();
        error.text = changes.Problem();
    } catch (const RunCancelled&) {
        // DiskFull has to come before std::exception, or the user would get a second box after the
        // one in WriteNewFiles.
        outcome = PackageOutcome::Cancelled;
    } catch (const DiskFull& fault) {  // the user knows
        outcome = PackageOutcome::Failed;
        const std::string file = std::string(": ") + fault.what();
        error = {Messages()[Message::OutOfDiskSpace] + file, messages_[Message::OutOfDiskSpace] + file};
    } catch (const std::exception& fault) {
        outcome = PackageOutcome::Failed;
        // The user reads that the package is damaged, while the log and the first text keep the
        // exact fault.
        const bool isDamaged = dynamic_cast<const ArchiveError*>(&fault);
        const std::string text = isDamaged ? messages_[Message::PackageDamaged] : messages_.TextOf(fault);
        error = {WithoutStop(fault.what()), WithoutStop(text)};
        messages.Tell(RunMessage::Error, fault.what());
        messages.Ask(Message::Error, text);
    }
    progress_.EndLastSteps();
    messages.Tell(RunMessage::Terminate, InWords(outcome));
    return outcome;
}

std::vector<Assembly> SetupPackages::ListAssemblies(const std::string& package) {
    std::vector<Assembly> assemblies;
    try {
        for (const PackageRow& row : OpenPackage(package).rows) {
            if (row.kind == "assembly") assemblies.push_back({row[1], row[2]});
        }
    } catch (const std::exception& error) {
        log_.WriteTraceLog("      \"" + package + "\" can't be read: " + error.what());
    }
    return assemblies;
}

}  // namespace installer
