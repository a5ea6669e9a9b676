// The installer's own mode, its end, and what other tools do for the product.
#include "installer/script/feature_selections.h"
#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/programs.h"
#include "installer/script/start.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "platform/system/machine.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"

namespace installer {

// --- Mode ---

static void IsSetupInstalled(Call& call) {
    const bool isInstalled = call.engine.host.packages.ProductState(call.Text(1)) == productInstalled;
    call.Store(2, BoolToText(isInstalled));
}

static void Set64BitMode(Call& call) {
    constexpr const char* platforms[] = {"Win32", "ia64", "x64"};
    for (int i = 0; i < 3; ++i) {
        if (call.Text(i + 1) == "TRUE") call.engine.platform = platforms[i];
    }
}

static void TransformInstance(Call& call) {
    Engine& engine = call.engine;
    if (!call.variables.IsTrue("NEWINSTANCE") || engine.IsPatch()) return;
    engine.product.code = NewGUIDUpper();
    engine.product.revision = NewGUIDUpper();
    engine.newInstance = true;
    Bootstrap(engine);
}

static void SaveSelections(Call& call) {
    const std::string file = call.Text(1);
    if (!SaveFeatureSelections(call.engine, file, true, true))
        call.Fail("\"" + file + "\" can't be written.");
}

static void LoadSelections(Call& call) {
    LoadFeatureSelections(call.engine, call.Text(1), true, false);
}

// --- The end of the run ---

static void Terminate(Call& call) {
    call.engine.ended = true;
}

static void TerminateWithExitCode(Call& call) {
    call.engine.exitCode = static_cast<int>(call.Number(1));
    call.engine.ended = true;
}

static void Reboot(Call& call) {
    call.engine.ended = true;
    if (!ExitWindowsEx(EWX_REBOOT, 0)) call.Fail("The computer can't be restarted.");
}

static void RebootAndResume(Call& call) {
    const Setup& setup = call.engine.setup;
    std::string command = QuoteArgument(setup.selfExtractor.empty() ? setup.program : setup.selfExtractor);
    if (!setup.commandLine.empty()) command += " " + setup.commandLine;
    const HKEY root = call.variables.IsTrue("ALLUSERS") ? HKEY_LOCAL_MACHINE : HKEY_CURRENT_USER;
    if (!WriteRegistryText(root, runKey, ResumeName(call.engine.product).c_str(), command)) {
        call.Fail("Setup can't be made to continue after the restart.");
    }
    Reboot(call);
}

// --- Tools of the .NET Framework, in both versions that products may need ---

static void RunFrameworkTool(Call& call, const std::string& tool, const std::string& parameters) {
    bool found = false;
    for (const char* version : {"v2.0.50727", "v1.1.4322"}) {
        const std::string program = WindowsFolder() + "\\Microsoft.NET\\Framework\\" + version + "\\" + tool;
        if (!FileExists(program)) continue;
        found = true;
        call.RunWorker<int>(
            [&](std::stop_token stop) { return ShellExecuteWait(program, parameters, false, true, stop); });
    }
    if (!found) call.Fail("This computer has no \"" + tool + "\".");
}

static void GenerateNativeImages(Call& call) {
    RunFrameworkTool(call, "ngen.exe", "install " + QuoteArgument(call.Text(1)));
}
static void RunInstallerClass(Call& call) {
    RunFrameworkTool(call, "installutil.exe", (call.IsTrue(2) ? " " : "/u ") + QuoteArgument(call.Text(1)));
}
static void RegisterAssembly(Call& call) {
    RunFrameworkTool(call, "regasm.exe", QuoteArgument(call.Text(1)) + " /silent");
}
static void RemoveAssemblies(Call& call) {
    for (const auto& [name, version] : call.engine.host.packages.ListAssemblies(call.engine.setup.package)) {
        RunFrameworkTool(call, "installutil.exe", "/u " + QuoteArgument(name + ",Version=" + version));
    }
}

const Statements& ModeStatements() {
    static const Statements rows{
        {.name = "Is MSI Setup Installed",
         .parameters = {normal, result.Required()},
         .run = IsSetupInstalled},
        {.name = "Set 64 Bit Mode", .parameters = {raw, raw, raw}, .run = Set64BitMode},
        {.name = "Transform Instance", .run = TransformInstance},
        {.name = "Save Feature Selections", .parameters = {path}, .run = SaveSelections},
        {.name = "Load Feature Selections", .parameters = {path}, .run = LoadSelections},
        {.name = "Terminate Install", .run = Terminate},
        {.name = "Terminate with Exit Code", .parameters = {text}, .run = TerminateWithExitCode},
        {.name = "Reboot Computer", .run = Reboot},
        {.name = "Reboot and Resume", .run = RebootAndResume},
        {.name = "Generate Native Images", .parameters = {path}, .run = GenerateNativeImages},
        {.name = "Run .NET Installer Class", .parameters = {path, yesNo}, .run = RunInstallerClass},
        {.name = "Register Assembly", .parameters = {path}, .run = RegisterAssembly},
        {.name = "Remove Assemblies", .run = RemoveAssemblies},
    };
    return rows;
}

}  // namespace installer
