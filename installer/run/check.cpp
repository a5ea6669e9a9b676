// The check before the first statement: what the script can declare, whether its blocks, labels and
// parameters fit.
#include <algorithm>

#include "installer/run/run.h"
#include "installer/script/start.h"
#include "installer/script/statement.h"
#include "installer/statements/vocabulary.h"

namespace installer {

namespace {

class Checker {
  public:
    explicit Checker(const Script& script) : script_(script), variables_(messages_) {
        for (const PredefinedVariable& variable : PredefinedVariables())
            variables_.SetVariable(variable.name, "", caller);
    }

    std::vector<ScriptFault> Check() {
        CheckBlocks();
        CollectLabels();
        DeclarePersistent();
        for (int line = 0; line < script_.Size(); ++line) CheckLine(line);
        CheckWizardLoops();
        std::stable_sort(faults_.begin(), faults_.end(),
                         [](const auto& first, const auto& second) { return first.line < second.line; });
        return std::move(faults_);
    }

  private:
    static constexpr const char* caller = "Compilation";

    void Refuse(int line, const std::string& message) { faults_.push_back({line, message}); }
    void Declare(const std::string& parameter) {
        const std::string name = VariableParameter(parameter).name;
        if (!variables_.VariableExists(name)) variables_.SetVariable(name, "", caller);
    }

    void CheckBlocks() {
        int depth = 0;
        for (int line = 0; line < script_.Size(); ++line) {
            const Flow flow = FlowOf(script_, line);
            if (flow == Flow::If || flow == Flow::WizardLoop) ++depth;
            if (flow == Flow::End && --depth < 0) break;  // it closes nothing, though another may lack
            if (flow == Flow::Label && depth != 0) {
                Refuse(line, "LABEL statements cannot be nested inside loops/conditionals");
            }
        }
        if (depth > 0) Refuse(unbalancedBlocks, "Insufficient END statements");
        if (depth < 0) Refuse(unbalancedBlocks, "Too many END statements");
    }

    // Labels that are switched off can still be gone to.
    void CollectLabels() {
        for (int line = 0; line < script_.Size(); ++line) {
            if (script_.Name(line) != "Label") continue;
            const std::string label = script_.Parameter(line, 1);
            if (std::find(labels_.begin(), labels_.end(), ToUpper(label)) != labels_.end()) {
                Refuse(line, "LABEL re-defined: " + label);
            }
            labels_.push_back(ToUpper(label));
        }
    }

    // What an earlier run has kept is there from the beginning.
    void DeclarePersistent() {
        for (int line = 0; line < script_.Size(); ++line) {
            if (script_.Name(line) != "Set Variable") continue;
            const std::string parameter = script_.Parameter(line, 1);
            if (VariableParameter(parameter).persistent) Declare(parameter);
        }
    }

    void CheckLine(int line) {
        const Statement* statement = FindStatement(script_.Name(line));
        if (script_.IsOff(line) || !statement) return;
        for (std::size_t i = 0; i < statement->parameters.size(); ++i) {
            const Parameter& parameter = statement->parameters[i];
            const std::string value = script_.Parameter(line, static_cast<int>(i) + 1);
            if (value.empty() && parameter.required) Refuse(line, parameter.required);
            if (parameter.kind == Kind::Result || parameter.declares) Declare(value);
            const bool isMissing = parameter.kind == Kind::Variable && !value.empty() &&
                                   !variables_.VariableReferenceValid(value, false);
            if (isMissing) Refuse(line, "Variable not defined: " + value);
        }
        if (!statement->check) return;
        const std::string message = statement->check({script_, line, variables_, labels_});
        if (!message.empty()) Refuse(line, message);
    }

    void CheckWizardLoops() {
        bool isInLoop = false;
        for (int line = 0; line < script_.Size(); ++line) {
            const Flow flow = FlowOf(script_, line);
            if (flow == Flow::End) isInLoop = false;
            const bool fits =
                script_.IsOff(line) || flow == Flow::Nothing || script_.Name(line) == "Display Dialog";
            if (isInLoop && !fits) {
                Refuse(line, "Statements other than DISPLAY DIALOG not allowed inside WIZARD LOOP");
            }
            if (flow == Flow::WizardLoop) isInLoop = true;
        }
    }

    const Script& script_;
    const Messages messages_;
    Variables variables_;
    std::vector<std::string> labels_;
    std::vector<ScriptFault> faults_;
};

}  // namespace

std::vector<ScriptFault> CompileScript(const Script& script) {
    return Checker(script).Check();
}

}  // namespace installer
