// The installer's own mode, and its end.
#include "installer/script/bootstrap.h"
#include "installer/script/feature_selections.h"
#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/resume.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "platform/system/held_path.h"
#include "platform/system/machine.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/window/dialog.h"

namespace installer {

// --- Mode ---

static void IsSetupInstalled(Call& call) {
    const std::string code = call.Text(1);
    const int state = call.engine.host.packages.ProductState(code);
    // What root has installed for all users is in his own list alone, but registered for them.
    const bool isForAll =
        state < 0 && IsPlainName(code) &&
        ReadRegistryText(HKEY_LOCAL_MACHINE, (uninstallKey + code).c_str(), "UninstallString");
    call.Store(2, BoolToText(state == productInstalled || isForAll));
}

static void Set64BitMode(Call& call) {
    constexpr const char* platforms[] = {"Win32", "ia64", "x64"};
    for (int i = 0; i < 3; ++i) {
        if (call.IsExactlyTrue(i + 1)) call.engine.platform = platforms[i];
    }
}

static void TransformInstance(Call& call) {
    Engine& engine = call.engine;
    if (!call.variables.IsTrue("NEWINSTANCE") || engine.IsPatch()) return;
    engine.product.code = NewGUIDUpper();
    engine.product.revision = NewGUIDUpper();
    Bootstrap(engine);
}

static void SaveSelections(Call& call) {
    const std::string file = call.Text(1);
    RefuseLinksTo(file);
    ForceFolder(FolderOf(file));
    const HeldPath held(LinuxPath(file), HeldPath::ItsName);
    if (!SaveFeatureSelections(call.engine, held.Place(), true, true))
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

// Whoever rolls the setup out silently restarts the computer himself.
static void AskForRestart(Call& call, Message request) {
    constexpr int restartNeeded = 3010;  // as setups use to say it
    Engine& engine = call.engine;
    engine.ended = true;
    call.Fail(request);
    if (engine.silent) {
        if (engine.exitCode == 0) engine.exitCode = restartNeeded;
        return;
    }
    const std::string& text = engine.messages[request];
    if (!HasOwnRoot()) {
        const std::string question = text + "\r\n\r\n" + engine.messages[Message::RestartNow];
        const int answer = engine.wizard().ShowMessage(engine.WizardCaption(), question,
                                                       MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2);
        if (answer != IDYES || ExitWindowsEx(EWX_REBOOT, 0)) return;
    }
    engine.wizard().ShowMessage(engine.WizardCaption(), text, MB_ICONINFORMATION);
}

static void Reboot(Call& call) {
    AskForRestart(call, Message::RestartToComplete);
}

static void RebootAndResume(Call& call) {
    const Setup& setup = call.engine.setup;
    const std::string program = setup.selfExtractor.empty() ? setup.program : setup.selfExtractor;
    std::string command = QuoteArgument(program);
    if (!setup.commandLine.empty()) command += " " + setup.commandLine;
    const std::string name = ResumeName(call.engine.product);
    const bool isNoted =
        !name.empty() && WriteRegistryText(call.engine.ProductRoot(), runKey, name.c_str(), command);
    const bool goesOn = isNoted && StartAtLogOn(call.engine, program);
    AskForRestart(call, goesOn ? Message::RestartToGoOn : Message::RestartAndRunAgain);
}

const Statements& ModeStatements() {
    static const Statements rows{
        {.name = "Is MSI Setup Installed",
         .does = "TRUE when a product is installed.",
         .parameters = {normal("product code"), result.Required()("ANSWER")},
         .run = IsSetupInstalled},
        {.name = "Set 64 Bit Mode",
         .does = "Which registry and folders the following statements see, where a system has several.",
         .parameters = {raw("32 bits"), raw("Itanium"), raw("64 bits")},
         .run = Set64BitMode},
        {.name = "Transform Instance",
         .does = "Installs the product once more, beside the one that is there.",
         .run = TransformInstance},
        {.name = "Save Feature Selections",
         .does = "Keeps the chosen components in a file.",
         .parameters = {path("file")},
         .run = SaveSelections},
        {.name = "Load Feature Selections",
         .does = "Chooses the components that such a file names.",
         .parameters = {path("file")},
         .run = LoadSelections},
        {.name = "Terminate Install", .does = "Ends the script.", .run = Terminate},
        {.name = "Terminate with Exit Code",
         .does = "Ends the script; the code tells whoever has started the setup.",
         .parameters = {text("code")},
         .run = TerminateWithExitCode},
        {.name = "Reboot Computer",
         .does =
             "Ends, and restarts the computer if its user says yes. A silent setup ends with exit code 3010 "
             "instead.",
         .run = Reboot},
        {.name = "Reboot and Resume",
         .does = "The same; the setup goes on when its user has logged on again. Who runs it as root has to "
                 "start it himself.",
         .run = RebootAndResume},
    };
    return rows;
}

}  // namespace installer
