// Installing, patching and removing the product by its package, and what setup keeps of it for later.
#include <algorithm>

#include "installer/script/feature_selections.h"
#include "installer/script/files.h"
#include "installer/script/start.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/registry.h"

namespace installer {

namespace {

constexpr int webMedia = 2;

const char* OutcomeText(PackageOutcome outcome) {
    switch (outcome) {
        case PackageOutcome::Cancelled: return "CANCEL";
        case PackageOutcome::Completed: return "COMPLETE";
        case PackageOutcome::RebootNeeded: return "REBOOT";
        case PackageOutcome::Failed: break;
    }
    return "ERROR";
}

// --- The package ---

// Where the package is, or empty when the user can't show it either.
std::string FindPackage(Engine& engine, const std::string& package, bool mayAsk) {
    if (FileExists(package)) return package;
    const std::string name = FileNameOf(package);
    for (const std::string& folder : {engine.GetUninstall().folder, engine.setup.ProgramFolder()}) {
        if (!folder.empty() && FileExists(folder + name)) return folder + name;
    }
    const std::string folder = mayAsk ? LocateSources(engine, name) : "";
    return folder.empty() ? "" : folder + name;
}

PackageOutcome RunPackage(Call& call, PackageRun run, int resultParameter) {
    Engine& engine = call.engine;
    const bool mayAsk = run.isPatch || (run.remove && call.variables.IsTrue("MAINTENANCE"));
    run.package = FindPackage(engine, run.isPatch ? engine.PatchFile() : engine.setup.package, mayAsk);
    if (run.package.empty()) {
        call.Fail(engine.messages[Message::SourcesNotFound]);
        call.Store(resultParameter, "CANCEL");
        return PackageOutcome::Cancelled;
    }
    engine.AddMsiProperty("MSINTEMP", engine.setup.temporaryFolder);
    run.targetFolder = call.variables.NormalizePath("$TARGETDIR$");
    run.allUsers = call.variables.IsTrue("ALLUSERS");
    run.productCode = engine.product.code;
    run.packageCode = engine.product.revision;
    run.newInstance = engine.newInstance;
    run.platform = engine.platform;
    run.properties = engine.properties;
    run.journal = engine.journal;
    run.sourceFolder = engine.dataFolder;
    run.language = engine.translations.Language();
    if (!run.language.empty()) {
        run.shortcuts = engine.shortcuts;
        run.fileTypes = engine.fileTypes;
    }
    std::string error;
    const auto outcome = call.RunWorker<PackageOutcome>(
        [&](std::stop_token stop) { return engine.host.packages.RunMsiInstall(run, error, stop); });
    if (outcome == PackageOutcome::Failed) {
        call.Fail(error);
    } else {
        call.variables.SetVariable("LASTERROR", error, call.Caller());
    }
    if (outcome == PackageOutcome::RebootNeeded)
        call.variables.SetVariable("REBOOTCOMPUTER", "TRUE", call.Caller());
    call.Store(resultParameter, OutcomeText(outcome));
    return outcome;
}

// --- The cache folder: a copy of the installer, by which the product is changed and removed later ---

void CopyInstaller(const Engine& engine, const std::string& cache) {
    const std::string folder = engine.setup.ProgramFolder();
    const std::string base = engine.setup.BaseName();
    Texts files{engine.setup.program, engine.setup.package, folder + base + ".res",
                folder + "kze.lib",   folder + "lang.loc",  folder + "setup.bmp"};
    for (const std::string& library : FindAllFiles(folder + "lib*.so", false, false))
        files.push_back(library);
    for (const std::string& file : files) {
        const std::string copy = cache + FileNameOf(file);
        if (FileExists(file) && !EqualNoCase(file, copy)) ReplaceFile(file, copy);
    }
}

void KeepInstaller(Engine& engine, const std::string& cache) {
    ForceFolder(cache);
    CopyInstaller(engine, cache);
    SaveFeatureSelections(engine, engine.CacheFile(".dat"), false, true);
    engine.stateWithoutPath = true;

    Texts journal;
    for (const auto& [name, value] : engine.journal) journal.insert(journal.end(), {name, value});
    WriteWholeFile(engine.CacheFile(".par"), JoinLines(journal));
    const std::string language = engine.variables.GetVariable("LANGUAGE");
    if (language.empty()) {
        DeleteFile(engine.CacheFile(".lan").c_str());
    } else {
        WriteWholeFile(engine.CacheFile(".lan"), JoinLines({language}));
    }
    if (engine.product.mediaMode == webMedia)
        WriteWholeFile(cache + FileNameWithoutExt(engine.setup.package), "");
    WriteWholeFile(cache + "instance.dat",
                   JoinLines({engine.product.code, engine.product.revision, engine.product.title}));
}

// That of the version which is being replaced; empty when there is none.
std::string OldCacheFolder(const Engine& engine) {
    const HKEY root = engine.variables.IsTrue("ALLUSERS") ? HKEY_LOCAL_MACHINE : HKEY_CURRENT_USER;
    return ReadRegistryText(root, (instancesKey + engine.product.code).c_str(), "").value_or("");
}

// What is in use is put aside and goes at the next restart.
void RemoveInstaller(const Engine& engine, const std::string& cache) {
    if (RemoveFolderTree(cache)) return;
    const std::string parent = FolderOf(RemoveBackslash(cache));
    int number = 0;
    while (FolderExists(parent + "~" + std::to_string(number))) ++number;
    const std::string aside = parent + "~" + std::to_string(number);
    if (!MoveFile(RemoveBackslash(cache).c_str(), aside.c_str())) return;
    DeleteFileOnReboot(aside + "\\" + FileNameOf(engine.setup.program));
    DeleteFileOnReboot(aside + "\\kze.lib");
    DeleteFileOnReboot(aside);
}

// --- The uninstall entry ---

void WriteUninstallEntry(const Engine& engine, const std::string& cache) {
    const Product& product = engine.product;
    const std::string title = engine.variables.GetVariable("TITLE");
    const std::string program = cache + FileNameOf(engine.setup.program);
    const HKEY root = engine.variables.IsTrue("ALLUSERS") ? HKEY_LOCAL_MACHINE : HKEY_CURRENT_USER;
    WriteRegistryText(root, (uninstallKey + product.code).c_str(), "UninstallString", program);
    const std::pair<const char*, std::string> values[] = {
        {"DisplayIcon", program},
        {"DisplayName", title},
        {"UninstallString", QuoteArgument(program) + " REMOVE=TRUE MODIFY=FALSE"},
        {"ModifyPath", program},
        {"Publisher", product.company},
        {"Contact", product.contact},
        {"HelpLink", product.helpLink},
        {"URLUpdateInfo", product.updateLink},
        {"Comments", product.comments},
        {"InstallLocation", engine.variables.GetVariable("TARGETDIR")},
    };
    for (const auto& [name, value] : values) {
        WriteRegistryText(root, (uninstallKey + title).c_str(), name, value);
    }
    WriteRegistryText(root, (instancesKey + product.code).c_str(), "", cache);
}

void RemoveUninstallEntry(const Engine& engine) {
    const std::string title = engine.variables.GetVariable("TITLE");
    for (const HKEY root : {HKEY_LOCAL_MACHINE, HKEY_CURRENT_USER}) {
        // An empty name would mean the keys of all products.
        if (IsPlainName(title)) RegDeleteTree(root, (uninstallKey + title).c_str());
        if (!IsPlainName(engine.product.code)) continue;
        RegDeleteTree(root, (uninstallKey + engine.product.code).c_str());
        RegDeleteTree(root, (instancesKey + engine.product.code).c_str());
        // The kit's own keys go with its last product; those with others below them are refused.
        for (std::string key = RemoveBackslash(instancesKey); !EqualNoCase(key, "SOFTWARE");
             key = RemoveBackslash(FolderOf(key))) {
            if (RegDeleteKey(root, key.c_str()) != ERROR_SUCCESS) break;
        }
    }
}

// --- The statements ---

void ApplyChanges(Call& call) {
    Engine& engine = call.engine;
    PackageRun run;
    run.dialogForm = engine.setup.supportFolder + call.Text(1) + ".dfm";
    run.remove = call.IsTrue(3);
    const bool isAdvertised = !run.remove && call.IsTrue(4);
    run.fullInstall = !run.remove && !isAdvertised;
    const bool removes = run.remove;
    if (engine.product.mediaMode == webMedia) ProvideWebMedia(engine, "OFFLINE");
    const PackageOutcome outcome = RunPackage(call, std::move(run), 2);
    if (outcome != PackageOutcome::Completed && outcome != PackageOutcome::RebootNeeded) return;

    const std::string cache = engine.CacheFolder();
    engine.skipStateFile = removes;
    if (removes) RemoveUninstallEntry(engine);
    if (cache.empty()) return call.Fail("The product has no code under which setup could be kept.");
    if (removes) return RemoveInstaller(engine, cache);
    const std::string replaced = OldCacheFolder(engine);
    KeepInstaller(engine, cache);
    if (!replaced.empty() && !EqualNoCase(replaced, cache)) RemoveFolderTree(replaced);
    if (isAdvertised) {
        ForceFolder(cache + "__ad");
    } else {
        RemoveDirectory((cache + "__ad").c_str());
    }
    WriteUninstallEntry(engine, cache);
}

void ApplyPatch(Call& call) {
    PackageRun run;
    run.isPatch = true;
    RunPackage(call, std::move(run), 1);
}

}  // namespace

const Statements& ApplyStatements() {
    static const Statements rows{
        {.name = "Apply Changes", .parameters = {text, result, yesNo, yesNo}, .run = ApplyChanges},
        {.name = "Apply Patch", .parameters = {result}, .run = ApplyPatch},
    };
    return rows;
}

}  // namespace installer
