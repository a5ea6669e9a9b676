// Installing, patching and removing the product by its package.
#include "installer/script/files.h"
#include "installer/script/kept_setup.h"
#include "installer/script/statement.h"
#include "installer/script/web_media.h"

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
    for (const std::string& folder :
         {KeptSetup(engine).GetUninstall().folder, engine.setup.ProgramFolder()}) {
        if (!folder.empty() && FileExists(folder + name)) return folder + name;
    }
    const std::string folder = mayAsk ? LocateSources(engine, name) : "";
    return folder.empty() ? "" : folder + name;
}

PackageOutcome RunPackage(Call& call, PackageRun run, int resultParameter) {
    Engine& engine = call.engine;
    if (!run.remove && !engine.notHandedOver.empty()) {
        call.Fail(engine.notHandedOver.begin()->second);
        call.Store(resultParameter, "ERROR");
        return PackageOutcome::Failed;
    }
    const bool mayAsk = run.isPatch || (run.remove && call.variables.IsTrue("MAINTENANCE"));
    run.package = FindPackage(engine, run.isPatch ? engine.PatchFile() : engine.setup.package, mayAsk);
    if (run.package.empty()) {
        call.Fail(Message::SourcesNotFound);
        call.Store(resultParameter, "CANCEL");
        return PackageOutcome::Cancelled;
    }
    if (run.isPatch) run.patchedPackage = KeptSetup(engine).FindFile(".msi");
    engine.AddMsiProperty("MSINTEMP", engine.setup.temporaryFolder);
    run.targetFolder = call.variables.NormalizePath("$TARGETDIR$");
    run.allUsers = call.variables.IsTrue("ALLUSERS");
    run.productCode = engine.product.code;
    run.packageCode = engine.product.revision;
    run.properties = engine.properties;
    run.sourceFolder = engine.dataFolder;
    run.language = engine.translations.Language();
    run.keptSetup = KeptSetup(engine).Folder() + FileNameOf(engine.setup.program);
    run.shortcuts = engine.shortcuts;
    run.fileTypes = engine.fileTypes;
    const std::string& title = engine.product.title;
    run.removal = {.key = "", .first = Messages().Sentence(Message::RemoveProduct, title, 0), .second = ""};
    if (const std::string code = CodeOfLanguage(run.language); !code.empty())
        run.removal.others = {code, engine.messages.Sentence(Message::RemoveProduct, title, 0), ""};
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

// --- The statements ---

bool IsDone(PackageOutcome outcome) {
    return outcome == PackageOutcome::Completed || outcome == PackageOutcome::RebootNeeded;
}

void RemoveProduct(Call& call, PackageRun run) {
    run.fullInstall = false;
    if (!IsDone(RunPackage(call, std::move(run), 2))) return;
    call.engine.exitCode = 0;
    call.engine.skipStateFile = true;
    KeptSetup(call.engine).Remove();
    call.Tell("The product's uninstall entry is removed.");
}

void KeepInstalled(Call& call, bool isAdvertised) {
    const KeptSetup kept(call.engine);
    const std::string advertised = kept.Folder() + "__ad";
    call.engine.skipStateFile = false;
    kept.KeepChoices();
    call.engine.stateWithoutPath = true;
    kept.ReplaceOthers();
    isAdvertised ? ForceFolder(advertised) : RemoveDirectory(advertised.c_str());
    kept.WriteUninstallEntry();
    call.Tell("This setup is kept in \"" + kept.Folder() +
              "\", and the product's uninstall entry leads there.");
}

// The copy of the installer comes first, so that nothing is installed that can't be removed again, and with
// it the choices: whoever goes on after a run that was killed behind the package needs them.
void InstallProduct(Call& call, PackageRun run) {
    Engine& engine = call.engine;
    const KeptSetup kept(engine);
    const std::string folder = kept.Folder();
    if (folder.empty()) {
        call.Fail("The product has no code under which setup could be kept.");
        return call.Store(2, "ERROR");
    }
    const std::string installed = kept.InstalledFolder();
    const bool isNew =
        !engine.host.packages.ProductHasPackageCode(engine.product.code, engine.product.revision) ||
        (!installed.empty() && !EqualNoCase(folder, installed));
    const bool isFirst = engine.host.packages.ProductState(engine.product.code) < 0;
    const bool isAdvertised = !run.fullInstall;
    bool isDone = false;
    try {
        kept.Copy();
        if (!FileExists(kept.File(".dat"))) {
            kept.KeepChoices();
            engine.stateWithoutPath = true;
        }
        isDone = IsDone(RunPackage(call, std::move(run), 2));
        if (isDone) {
            KeepInstalled(call, isAdvertised);
            engine.exitCode = 0;
        }
    } catch (const Failure& fault) {
        if (isDone && isFirst) {  // nothing stays that nobody could remove
            PackageRun back;
            back.remove = true;
            RunPackage(call, std::move(back), 2);
            isDone = false;
        }
        engine.Fail(call.line, fault.what(), engine.messages.TextOf(fault));
        call.Store(2, "ERROR");
    }
    if (!isDone && isNew) RemoveFolderTree(folder);
}

void ApplyChanges(Call& call) {
    Engine& engine = call.engine;
    engine.exitCode = exitCodeNotDone;
    call.KeepOthersOut();
    PackageRun run;
    run.remove = call.IsTrue(3);
    run.fullInstall = !call.IsTrue(4);
    if (engine.product.IsWebSetup()) ProvideWebMedia(engine, "OFFLINE");
    run.remove ? RemoveProduct(call, std::move(run)) : InstallProduct(call, std::move(run));
}

void ApplyPatch(Call& call) {
    call.engine.exitCode = exitCodeNotDone;
    call.KeepOthersOut();
    PackageRun run;
    run.isPatch = true;
    if (!IsDone(RunPackage(call, std::move(run), 1))) return;
    try {
        KeptSetup(call.engine).KeepProperties();  // repairs need them, too
        call.engine.exitCode = 0;
    } catch (const Failure& fault) {
        call.engine.Fail(call.line, fault.what(), call.engine.messages.TextOf(fault));
        call.Store(1, "ERROR");
    }
}

}  // namespace

const Statements& ApplyStatements() {
    static const Statements rows{
        {.name = "Apply Changes",
         .does = "Installs, changes or removes the product as the script has said so far. The answer is "
                 "COMPLETE, CANCEL, ERROR or REBOOT, and LASTERROR says why. The page that \"Display "
                 "Dialog\" has shown before, "
                 "one that doesn't wait, has the progress and the way to cancel.",
         .parameters = {raw("not used"), result("ANSWER"), yesNo("removes"), yesNo("only menu entries")},
         .run = ApplyChanges},
        {.name = "Apply Patch",
         .does = "The same for a setup that is a patch.",
         .parameters = {result("ANSWER")},
         .run = ApplyPatch},
    };
    return rows;
}

}  // namespace installer
