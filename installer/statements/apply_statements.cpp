// Installing, patching and removing the product by its package, and what setup keeps of it for later.
#include <algorithm>

#include "installer/script/feature_selections.h"
#include "installer/script/files.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "installer/script/web_media.h"
#include "platform/system/errors.h"
#include "platform/system/files.h"
#include "platform/system/registry.h"

namespace installer {

namespace {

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
        call.Fail(Message::SourcesNotFound);
        call.Store(resultParameter, "CANCEL");
        return PackageOutcome::Cancelled;
    }
    engine.AddMsiProperty("MSINTEMP", engine.setup.temporaryFolder);
    run.targetFolder = call.variables.NormalizePath("$TARGETDIR$");
    run.allUsers = call.variables.IsTrue("ALLUSERS");
    run.productCode = engine.product.code;
    run.packageCode = engine.product.revision;
    run.properties = engine.properties;
    run.sourceFolder = engine.dataFolder;
    run.language = engine.translations.Language();
    run.keptSetup = engine.CacheFolder() + FileNameOf(engine.setup.program);
    run.shortcuts = engine.shortcuts;
    run.fileTypes = engine.fileTypes;
    PackageError error;
    const auto outcome = call.RunWorker<PackageOutcome>(
        [&](std::stop_token stop) { return engine.host.packages.RunMsiInstall(run, error, stop); });
    if (outcome == PackageOutcome::Failed) {
        engine.Fail(call.line, error.text, error.translated);
    } else {
        call.variables.SetVariable("LASTERROR", error.text, call.Caller());
    }
    if (outcome == PackageOutcome::RebootNeeded)
        call.variables.SetVariable("REBOOTCOMPUTER", "TRUE", call.Caller());
    call.Store(resultParameter, OutcomeText(outcome));
    return outcome;
}

// --- The cache folder: a copy of the installer, by which the product is changed and removed later ---

void WriteInstance(const Engine& engine, const std::string& cache) {
    WriteWholeFile(cache + "instance.dat", JoinLines({engine.product.code, engine.product.revision,
                                                      engine.variables.GetVariable("TITLE")}));
}
Texts ReadInstance(const std::string& cache) {
    Texts instance;  // without a cache there is none, whatever the current folder holds
    if (!cache.empty()) instance = ReadLines(cache + "instance.dat").value_or(Texts());
    instance.resize(3);
    return instance;
}

// Older versions say whose a copy is only once it is whole; but their script names the product.
bool IsKeptFor(const Engine& engine, const std::string& cache) {
    const std::string &code = engine.product.code, instance = cache + "instance.dat";
    if (code.empty() || FileExists(instance)) return !code.empty() && ReadInstance(cache)[0] == code;
    const auto program = ReadWholeFile(cache + FileNameOf(engine.setup.program));
    return program && program->find(code) != program->npos;
}

// Those of all versions and users, also of runs that were killed.
Texts KeptInstallers(const Engine& engine) {
    Texts folders = engine.CacheFolders();
    folders.push_back(engine.InstalledCacheFolder());
    for (const bool allUsers : {true, false}) {
        for (const std::string& folder : ListSubfolders(GetAppDataFolder(allUsers), false))
            if (IsKeptFor(engine, folder + "\\")) folders.push_back(folder + "\\");
    }
    std::erase(folders, "");
    return folders;
}

void CopyInstaller(const Engine& engine, const std::string& cache) {
    WriteInstance(engine, cache);  // first: whoever finds half a copy knows whose it is
    const std::string folder = engine.setup.ProgramFolder();
    const std::string base = engine.setup.BaseName();
    Texts files = engine.setup.Libraries();
    files.insert(files.end(), {engine.setup.program, engine.setup.package, folder + base + ".res",
                               folder + "lang.loc", folder + "setup.bmp"});
    for (const std::string& file : files) {
        const std::string copy = cache + FileNameOf(file);
        const bool isWanted = FileExists(file) && !EqualNoCase(file, copy);
        if (isWanted && !(ForceFolder(cache) && ReplaceFile(file, copy)))
            throw Failure(Message::CannotWrite, copy, GetLastError());
    }
}

void KeepChoices(Engine& engine, const std::string& cache) {
    SaveFeatureSelections(engine, engine.CacheFile(".dat"), false, true);
    engine.stateWithoutPath = true;

    Texts properties;
    for (const auto& [name, value] : engine.properties) properties.insert(properties.end(), {name, value});
    WriteWholeFile(engine.CacheFile(".par"), JoinLines(properties));
    const std::string language = engine.variables.GetVariable("LANGUAGE");
    if (language.empty()) {
        DeleteFile(engine.CacheFile(".lan").c_str());
    } else {
        WriteWholeFile(engine.CacheFile(".lan"), JoinLines({language}));
    }
    WriteInstance(engine, cache);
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
    const HKEY root = engine.ProductRoot();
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

void RemoveUninstallEntry(const Engine& engine, const std::string& title) {
    const bool isNamed = title.find_first_not_of('\\') != title.npos;  // else all products' keys would go
    for (const HKEY root : {HKEY_LOCAL_MACHINE, HKEY_CURRENT_USER}) {
        if (isNamed) RegDeleteTree(root, (uninstallKey + title).c_str());
        if (!IsPlainName(engine.product.code)) continue;
        RegDeleteTree(root, (uninstallKey + engine.product.code).c_str());
        RegDeleteTree(root, (instancesKey + engine.product.code).c_str());
        // The kit's own keys go with its last product; those with others below them are refused.
        for (std::string key = RemoveBackslash(instancesKey); !EqualNoCase(key, "SOFTWARE");
             key = RemoveBackslash(FolderOf(key))) {
            const LONG error = RegDeleteKey(root, key.c_str());
            if (error != ERROR_SUCCESS && error != ERROR_FILE_NOT_FOUND) break;
        }
    }
}

// --- The statements ---

bool IsDone(PackageOutcome outcome) {
    return outcome == PackageOutcome::Completed || outcome == PackageOutcome::RebootNeeded;
}

void RemoveProduct(Call& call, PackageRun run) {
    Engine& engine = call.engine;
    run.fullInstall = false;
    if (!IsDone(RunPackage(call, std::move(run), 2))) return;
    engine.skipStateFile = true;
    // What is installed may come from another version, or be there for other users.
    const std::string installed = engine.InstalledCacheFolder();
    if (const std::string title = ReadInstance(installed)[2]; !title.empty())
        RemoveUninstallEntry(engine, title);
    RemoveUninstallEntry(engine, call.variables.GetVariable("TITLE"));
    call.Tell("The product's uninstall entry is removed.");
    for (const std::string& cache : KeptInstallers(engine)) RemoveInstaller(engine, cache);
}

// The copy of the installer comes first, so that nothing is installed that can't be removed again, and with
// it the choices: whoever goes on after a run that was killed behind the package needs them.
void InstallProduct(Call& call, PackageRun run) {
    Engine& engine = call.engine;
    const std::string cache = engine.CacheFolder();
    if (cache.empty()) {
        call.Fail("The product has no code under which setup could be kept.");
        return call.Store(2, "ERROR");
    }
    const std::string installed = engine.InstalledCacheFolder();
    const bool isNew =
        !engine.host.packages.ProductHasPackageCode(engine.product.code, engine.product.revision) ||
        (!installed.empty() && !EqualNoCase(cache, installed));
    const bool isAdvertised = !run.fullInstall;
    bool isDone = false;
    try {
        CopyInstaller(engine, cache);
        if (!FileExists(engine.CacheFile(".dat"))) KeepChoices(engine, cache);
        isDone = IsDone(RunPackage(call, std::move(run), 2));
    } catch (const Failure& fault) {
        engine.Fail(call.line, fault.what(), engine.messages.TextOf(fault));
        call.Store(2, "ERROR");
    }
    if (!isDone) {
        if (isNew) RemoveFolderTree(cache);
        return;
    }
    const std::string replaced = engine.InstalledCacheFolder();
    const std::string replacedTitle = ReadInstance(replaced)[2];
    engine.skipStateFile = false;
    KeepChoices(engine, cache);
    for (const std::string& other : KeptInstallers(engine)) {
        if (!EqualNoCase(other, cache)) RemoveFolderTree(other);
    }
    if (isAdvertised) {
        ForceFolder(cache + "__ad");
    } else {
        RemoveDirectory((cache + "__ad").c_str());
    }
    // The version before may have had another title, or other users.
    if (!replaced.empty()) RemoveUninstallEntry(engine, replacedTitle);
    WriteUninstallEntry(engine, cache);
    call.Tell("This setup is kept in \"" + cache + "\", and the product's uninstall entry leads there.");
}

void ApplyChanges(Call& call) {
    Engine& engine = call.engine;
    call.KeepOthersOut();
    PackageRun run;
    run.remove = call.IsTrue(3);
    run.fullInstall = !call.IsTrue(4);
    if (engine.product.IsWebSetup()) ProvideWebMedia(engine, "OFFLINE");
    run.remove ? RemoveProduct(call, std::move(run)) : InstallProduct(call, std::move(run));
}

void ApplyPatch(Call& call) {
    call.KeepOthersOut();
    PackageRun run;
    run.isPatch = true;
    RunPackage(call, std::move(run), 1);
}

}  // namespace

const Statements& ApplyStatements() {
    static const Statements rows{
        {.name = "Apply Changes",
         .does = "Installs, changes or removes the product as the script has said so far. The answer is "
                 "COMPLETE, CANCEL, "
                 "ERROR or REBOOT, and LASTERROR says why.",
         .parameters = {raw("page"), result("ANSWER"), yesNo("removes"), yesNo("only menu entries")},
         .run = ApplyChanges},
        {.name = "Apply Patch",
         .does = "The same for a setup that is a patch.",
         .parameters = {result("ANSWER")},
         .run = ApplyPatch},
    };
    return rows;
}

}  // namespace installer
