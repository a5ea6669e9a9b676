#include "installer/run/run.h"
#include "installer/script/bootstrap.h"

#include "installer/run/interpreter.h"
#include "installer/script/feature_selections.h"
#include "installer/script/files.h"
#include "installer/script/kept_setup.h"
#include "installer/script/machine.h"
#include "installer/script/resume.h"
#include "installer/script/start.h"
#include "installer/script/texts.h"
#include "platform/system/files.h"
#include "platform/system/registry.h"

namespace installer {

namespace {

// Whatever way the script ends.
class ExitSteps {
  public:
    explicit ExitSteps(Engine& engine) : engine_(engine) {}
    ~ExitSteps() {
        const TraceSection section(engine_.host.log, "    ", "ExitScript");
        engine_.host.wizard.FreeDialogs();
        engine_.host.wizard.HideTrayIcon();
    }
    ExitSteps(const ExitSteps&) = delete;
    ExitSteps& operator=(const ExitSteps&) = delete;

  private:
    Engine& engine_;
};

// Nothing of an earlier run counts.
void ClearState(Engine& engine) {
    const TraceSection section(engine.host.log, "    ", "Variables");
    engine.variables.ClearVariables();
    engine.components.ClearComponents();
    engine.FollowSilentMode(engine.setup.silent);
    for (const auto& [name, size] : engine.product.componentSizes) {
        engine.components.SetComponentSize(name, ParseNumber(size).value_or(0));
    }
}

bool PassesCheck(Engine& engine) {
    const TraceSection section(engine.host.log, "    ", "CompileScript");
    const std::vector<ScriptFault> faults = CompileScript(engine.script);
    for (const auto& [line, message] : faults) {
        const std::string place = line == unbalancedBlocks ? "Script"
                                                           : "Statement " + std::to_string(line + 1) + " \"" +
                                                                 engine.script.Name(line) + "\"";
        engine.host.log.WriteTraceLog("      " + place + ": " + message);
    }
    return faults.empty();
}

// Scripts compare exactly, but people write "REMOVE=true", too.
void InjectCommandLine(Engine& engine) {
    for (const auto& [name, value] : engine.setup.variables) {
        const std::string before = engine.variables.GetVariable(name);
        const bool isYesNo = before == BoolToText(true) || before == BoolToText(false);
        engine.variables.SetVariable(name, isYesNo ? ToUpper(value) : value, commandLineCaller);
    }
}

void ExecuteScript(Engine& engine, const StatementCallback& callback) {
    {
        const TraceSection section(engine.host.log, "    ", "BootStrap");
        if (engine.silent) engine.host.packages.KeepOthersOut({});  // what is installed stays so meanwhile
        Bootstrap(engine);
    }
    if (!FileExists(engine.setup.package) && !engine.IsPatch()) {
        engine.host.log.WriteTraceLog("    There is no package \"" + engine.setup.package + "\".");
        return;
    }
    const ExitSteps exitSteps(engine);
    const TraceSection section(engine.host.log, "    ", "vexo");
    engine.components.DefineComponent(predefinedComponent, "", true);
    SetPredefinedVariables(engine);
    ForgetResume(engine.product);
    if (!ChooseLanguage(engine)) {
        engine.exitCode = exitCodeNotDone;
        return;
    }
    InjectCommandLine(engine);
    Interpreter(engine, callback).Run();
}

// What is installed stays known when its change was cancelled or has failed.
void KeepSelections(const Engine& engine) {
    const KeptSetup kept(engine);
    const bool isUnchanged = engine.variables.IsTrue("MAINTENANCE") && !engine.stateWithoutPath;
    const std::string file = isUnchanged ? kept.FindFile(".dat") : kept.File(".dat");
    if (engine.skipStateFile || file.empty() || engine.variables.PersistedNames().empty()) return;
    const bool isKept = ForceFolder(FolderOf(file)) &&
                        SaveFeatureSelections(engine, file, isUnchanged, engine.stateWithoutPath);
    if (!isKept)
        engine.host.log.WriteTraceLog("  The next run won't find the choices: \"" + file +
                                      "\" can't be written.");
}

}  // namespace

int RunSetupScript(Engine& engine, const StatementCallback& callback) {
    ClearState(engine);
    if (!PassesCheck(engine)) return exitCodeFaultyScript;
    try {
        ExecuteScript(engine, callback);
    } catch (...) {
        KeepSelections(engine);
        throw;
    }
    KeepSelections(engine);
    return engine.exitCode;
}

int RunSetupScript(const Script& script, const Product& product, const Setup& setup, Messages& messages,
                   const Host& host, const StatementCallback& callback) {
    Engine engine(script, product, setup, messages, host);
    return RunSetupScript(engine, callback);
}

}  // namespace installer
