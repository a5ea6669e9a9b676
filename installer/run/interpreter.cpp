#include "installer/run/interpreter.h"
#include "installer/script/libraries.h"
#include "installer/script/web_media.h"
#include "installer/statements/vocabulary.h"

#include <algorithm>

#include "installer/script/conditions.h"
#include "installer/script/files.h"
#include "installer/script/kept_setup.h"
#include "installer/script/machine.h"
#include "installer/script/start.h"
#include "installer/script/texts.h"
#include "platform/system/paths.h"

namespace installer {

Interpreter::Interpreter(Engine& engine, const StatementCallback& callback)
    : engine_(engine), script_(engine.script), callback_(callback) {
    for (int line = 0; line < script_.Size(); ++line) {
        if (script_.Name(line) == "Label") labels_.emplace(ToUpper(script_.Parameter(line, 1)), line);
    }
}

void Interpreter::Run() {
    for (int line = 0; line < script_.Size() && !engine_.ended; ++line) {
        if (script_.IsOff(line) || !Begin(line)) continue;
        switch (FlowOf(script_, line)) {
            case Flow::If: line = Condition(line) ? line : ChooseBranch(line); break;
            case Flow::Else:
            case Flow::ElseIf: line = FindBranch(line, true); break;  // the branch before it has run
            case Flow::WizardLoop: line = RunWizardLoop(line); break;
            case Flow::GoTo: line = labels_.at(ToUpper(script_.Parameter(line, 1))); break;
            case Flow::End:
            case Flow::Label:
            case Flow::Nothing: break;
            case Flow::None: RunLine(line); break;
        }
    }
}

bool Interpreter::Begin(int line) {
    constexpr int statementsBetweenMessages = 314;
    if (begun_++ % statementsBetweenMessages == 0) engine_.wizard().HandleMessages();
    Prepare();
    engine_.ended = callback_ && !callback_(line + 1);
    return !engine_.ended;
}

// --- Blocks ---

// "If" VARIABLE COMPARISON VALUE
bool Interpreter::Condition(int line) const {
    const std::string comparison = script_.Parameter(line, 2);
    const std::string left =
        engine_.variables.GetVariable(VariableParameter(script_.Parameter(line, 1)).name);
    const std::string right = engine_.variables.ExpandVariables(script_.Parameter(line, 3));
    return CompareValues(left, comparison.empty() ? "=" : comparison, right).value_or(false);
}

int Interpreter::FindBranch(int line, bool endOnly) const {
    int depth = 0;
    for (++line; line < script_.Size(); ++line) {
        const Flow flow = FlowOf(script_, line);
        if (depth == 0 && flow == Flow::End) return line;
        if (depth == 0 && !endOnly && (flow == Flow::Else || flow == Flow::ElseIf)) return line;
        if (flow == Flow::If || flow == Flow::WizardLoop) ++depth;
        if (flow == Flow::End) --depth;
    }
    return line;
}

int Interpreter::ChooseBranch(int line) {
    do {
        line = FindBranch(line, false);
    } while (line < script_.Size() && FlowOf(script_, line) == Flow::ElseIf && !Condition(line));
    return line;
}

int Interpreter::RunWizardLoop(int line) {
    const int end = FindBranch(line, true);
    std::vector<int> pages;
    for (int page = line + 1; page < end; ++page) {
        if (FlowOf(script_, page) == Flow::None && !script_.IsOff(page)) pages.push_back(page);
    }
    WizardPages& wizard = engine_.Keep<WizardPages>();
    wizard.inLoop = true;
    wizard.direction = WizardPages::Next;
    for (std::size_t at = 0; at < pages.size() && !engine_.ended;) {
        wizard.wasShown = false;
        if (Begin(pages[at])) RunLine(pages[at]);
        if (wizard.direction == WizardPages::Leave) break;
        const bool goesBack = wizard.direction == WizardPages::Back;
        if (goesBack && at > 0) {
            --at;
        } else if (!goesBack || !wizard.wasShown) {
            wizard.direction = WizardPages::Next;  // nothing to show before the first page
            ++at;
        }
    }
    wizard.inLoop = false;
    return end;
}

// --- Statements ---

// Later programs would look for "scanning" elsewhere. Scripts find one form, whoever has chosen the folder.
static void NameTargetFolder(Engine& engine) {
    const std::string target = engine.variables.GetVariable("TARGETDIR");
    if (!target.empty()) engine.variables.SetVariable("TARGETDIR", FolderNamed(target), commandLineCaller);
}

// What follows when a script, or somebody on a page, has changed variables.
struct Consequence {
    std::vector<const char*> variables;
    void (*follow)(Engine&);
};
static const Consequence consequences[] = {
    {{"LOGGED"}, [](Engine& engine) { engine.host.log.SetFile(engine.variables.GetVariable("LOGGED")); }},
    {{"SILENT"}, [](Engine& engine) { engine.FollowSilentMode(engine.variables.IsTrue("SILENT")); }},
    {{"LANGUAGE"}, LoadTranslations},
    {{"TARGETDIR"}, NameTargetFolder},
    {{"ALLUSERS", "TITLE"}, SetCachePlaces},
    {{"TITLE", "VEXOLOGO"}, [](Engine& engine) { engine.wizard().ShowTitle(); }},
    {{"PROGRESS", "PROGRESSTEXT"}, [](Engine& engine) { engine.ShowProgress(); }},
};

void Interpreter::Prepare() {
    SetClock(engine_);
    engine_.variables.SetVariable("ABORT", BoolToText(engine_.host.progress.IsCancelled()), "Cancel State");
    seen_.resize(std::size(consequences));
    for (std::size_t i = 0; i < seen_.size(); ++i) {
        Texts values;
        for (const char* name : consequences[i].variables)
            values.push_back(engine_.variables.GetVariable(name));
        if (values == seen_[i]) continue;
        seen_[i] = std::move(values);
        consequences[i].follow(engine_);
    }
}

void Interpreter::RunLine(int line) {
    const Texts& plugIns = engine_.product.plugIns;
    const bool isPlugIn = std::find(plugIns.begin(), plugIns.end(), script_.Name(line)) != plugIns.end();
    const Statement* statement = FindStatement(script_.Name(line));
    try {
        if (!script_.WebMediaBlock(line).empty()) ProvideWebMedia(engine_, script_.WebMediaBlock(line));
        if (isPlugIn) {
            RunPlugIn(line);
        } else if (statement && statement->run) {
            Call call(engine_, *statement, line);
            call.CreateResults();
            statement->run(call);
        }
    } catch (const StatementError& error) {
        engine_.Fail(line, error.what());
    } catch (const ScriptCancelled& error) {
        engine_.Fail(line, error.what());
        engine_.exitCode = exitCodeNotDone;
        engine_.ended = true;
    } catch (const std::exception& error) {
        engine_.Fail(line, error.what());
        throw ScriptError(error.what());
    }
}

// A plug-in gets all variables and answers with what it made of them.
void Interpreter::RunPlugIn(int line) {
    const std::string file = script_.Name(line) + ".dll";
    std::string folder;
    for (const std::string& place :
         {engine_.setup.supportFolder, KeptSetup(engine_).GetUninstall().folder, engine_.storedDataFolder,
          engine_.setup.ProgramFolder(), engine_.setup.sourcesFolder}) {
        if (folder.empty() && !place.empty() && FileExists(AddBackslash(place) + file))
            folder = AddBackslash(place);
    }
    if (folder.empty()) folder = LocateSources(engine_, file);
    if (folder.empty()) throw ScriptError(engine_.messages[Message::SourcesNotFound]);

    Texts parameters;
    for (int i = 1; i <= script_.ParameterCount(line); ++i) parameters.push_back(script_.Parameter(line, i));
    const std::string variables = engine_.variables.GetAllVariables();
    std::string changed = variables;
    Progress& progress = engine_.host.progress;
    const int length = RunWorkerFor<int>(engine_.wizard(), progress, [&](std::stop_token stop) {
        return CallPluginDll(script_.Name(line), folder + file, variables, DelimitedText(parameters), changed,
                             [&](const std::string& text, int percent) {
                                 progress.SetProgressValues(text, percent, 1, 100);
                                 return !stop.stop_requested();
                             });
    });
    if (length == plugInMissing) {
        const std::string reason =
            "Unable to load plug-in library. Please rebuild your project and make sure all required "
            "plug-ins are installed.";
        engine_.wizard().ShowMessage(engine_.WizardCaption(), reason + "\r\n\r\nAction skipped", 0);
        throw StatementError(reason);
    }
    if (length < 0) throw StatementError("The plug-in \"" + script_.Name(line) + "\" has failed.");
    if (changed.empty()) throw ScriptError(engine_.messages[Message::GeneralFailure]);
    engine_.variables.SetAllVariables(changed);
}

}  // namespace installer
