// How a statement is written: one row and one function. The check, the localisation and the interpreter all
// read the row.
//
//     // statements/file_statements.cpp
//     static void DoesFileExist(Call& call) {
//         const std::string path = call.Text(2);
//         const bool exists = call.IsTrue(3) ? FileExists(path) : FolderExists(path);
//         call.Store(1, BoolToText(exists));
//     }
//
//     const Statements& FileStatements() {
//         static const Statements rows{
//             {.name = "Does File/Folder Exist",
//              .does = "TRUE when there is such a file, or such a folder.",
//              .parameters = {result("ANSWER"), path("file or folder"), yesNo("is a file")},
//              .run = DoesFileExist},
//         };
//         return rows;
//     }
//
// The function that gives the rows stands in statements/vocabulary.cpp. Around each statement the interpreter switches the
// registry view and the folder redirection as the script's 64-bit mode wants them, and back. Whoever writes scripts finds
// it in statements/README.md, which a test makes of the rows.
//
// A statement that changes the computer says so with Tell. One that can't do what it should calls Fail and
// returns, or throws a StatementError: LASTERROR and the log tell it, and the script goes on. A ScriptError
// ends the script.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "installer/script/engine.h"

namespace installer {

// --- Parameters ---

enum class Kind {
    Raw,       // as authored
    Text,      // variables expanded
    Shown,     // the same, for a person to read
    Normal,    // the same, and doubled backslashes made one
    Path,      // a file or folder, see Variables::ExpandPath
    Doomed,    // files or a registry key that go, see Variables::ExpandDoomed
    Command,   // for a command line, see Variables::ExpandCommandLine
    YesNo,     // "TRUE" or "FALSE", see IsTrue
    Number,    // a whole one
    Variable,  // the name of a variable that must be there
    Result,    // the name of a variable that the statement sets, and makes when it's missing; may be empty
};

struct Parameter {
    Kind kind = Kind::Text;
    const char* name = "";           // for who writes scripts, and for the log
    const char* required = nullptr;  // the check's message when it is left empty
    int localised = 0;               // its number among the statement's translated texts, from 1
    bool declares = false;           // counts as a result for the check only
    // For who writes scripts: what is wrong with it.
    std::string (*refuse)(const std::string& value) = nullptr;

    constexpr Parameter operator()(const char* called) const {
        Parameter changed = *this;
        changed.name = called;
        return changed;
    }
    constexpr Parameter Required(const char* message = "Variable required") const {
        Parameter changed = *this;
        changed.required = message;
        return changed;
    }
    constexpr Parameter Localised(int number) const {
        Parameter changed = *this;
        changed.localised = number;
        return changed;
    }
    constexpr Parameter Checked(std::string (*check)(const std::string& value)) const {
        Parameter changed = *this;
        changed.refuse = check;
        return changed;
    }
    constexpr Parameter Declares() const {
        Parameter changed = *this;
        changed.declares = true;
        return changed;
    }
};

inline constexpr Parameter raw{.kind = Kind::Raw};
inline constexpr Parameter text{.kind = Kind::Text};
inline constexpr Parameter shown{.kind = Kind::Shown};
inline constexpr Parameter normal{.kind = Kind::Normal};
inline constexpr Parameter path{.kind = Kind::Path};
inline constexpr Parameter doomed{.kind = Kind::Doomed};
inline constexpr Parameter commandLine{.kind = Kind::Command};
inline constexpr Parameter variable{.kind = Kind::Variable};
inline constexpr Parameter result{.kind = Kind::Result};
inline constexpr Parameter yesNo{.kind = Kind::YesNo};
inline constexpr Parameter number{.kind = Kind::Number};

// --- Rows ---

class Call;

// What the check of one statement can ask.
struct CheckedLine {
    const Script& script;
    int line;
    const Variables& variables;  // those that can be there when the statement runs
    const std::vector<std::string>& labels;

    std::string Parameter(int number) const { return script.Parameter(line, number); }
};

// What the interpreter itself does with a statement.
enum class Flow { None, If, ElseIf, Else, End, WizardLoop, Label, GoTo, Nothing };

struct Statement {
    std::string_view name;  // counts letter for letter
    const char* does = "";
    std::vector<Parameter> parameters = {};
    void (*run)(Call& call) = nullptr;
    std::string (*check)(const CheckedLine& line) = nullptr;  // a message when something is wrong
    Flow flow = Flow::None;

    // For those whose work the package does: "Apply Changes" hands it these parameters, in this order, and this is their row
    // in its table (setup/packages/table.h). "[2]" is the second of these values, "@2" the second parameter as authored.
    std::vector<int> packageValues = {};
    std::vector<const char*> packageRow = {};
};
using Statements = std::vector<Statement>;

// --- A statement at work ---

class Call {
  public:
    Call(Engine& engine, const Statement& statement, int line)
        : engine(engine), variables(engine.variables), statement(statement), line(line) {}

    Engine& engine;
    Variables& variables;
    const Statement& statement;
    const int line;  // from 0

    std::string Raw(int number) const { return engine.script.Parameter(line, number); }
    std::string Text(int number) const;  // as the row says: localised, expanded, normalised
    std::string TextIn(const Translations& language, int number) const;
    bool IsTrue(int number) const { return IsTrueText(Text(number)); }
    bool IsExactlyTrue(int number) const { return Text(number) == "TRUE"; }
    std::int64_t Number(int number) const;  // throws when it is none

    // The variable that a parameter names; empty when the parameter is.
    std::string VariableName(int number) const { return VariableParameter(Raw(number)).name; }
    void CreateResults();  // those that are missing: they are there even when the statement fails
    void Store(int number, std::string_view value);  // nothing when the parameter is empty
    void StoreIn(std::string_view variable, std::string_view value);
    std::string Caller() const { return std::string(statement.name) + " Action"; }

    // Of a new file or folder: nobody else changes the product, whatever the umask.
    OthersUse OthersUseOf(const std::string& path) const;
    // Root starts nothing that others could have changed, but for him who could have changed the setup as well: on a disk
    // that he has brought, or in his folder for downloads. Anything else is a StatementError.
    void RefuseStartOfForeign(const std::string& file) const;

    // The log says what has changed on this computer.
    void Tell(const std::string& what) { engine.host.log.WriteTraceLog("      " + what); }
    // LASTERROR and the log say that this statement failed and why; the script goes on.
    void Fail(const std::string& reason) { engine.Fail(line, reason); }
    void Fail(Message reason) { engine.Fail(line, Messages()[reason], engine.messages[reason]); }

    // Long work on a worker thread; it must end soon after its token says so.
    template <typename Result, typename Work>
    Result RunWorker(const Work& work, WorkEnds ends = WorkEnds::OnCancel) {
        return RunWorkerFor<Result>(engine.wizard(), engine.host.progress, work, ends);
    }
    // Before this computer is changed in several steps. Silent runs have done so at their start.
    void KeepOthersOut() {
        RunWorker<bool>([&](std::stop_token stop) { return engine.host.packages.KeepOthersOut(stop), true; });
    }
    bool IsStopRequested() const { return engine.host.progress.IsCancelled(); }
};

// Before files in a folder are written or go: a StatementError when somebody else's link would lead root elsewhere.
void RefuseLinksTo(const std::string& folder);

// The problem with the system's own reason behind it, as far as it has one. HRESULTs fit too.
std::string WithReason(const std::string& problem, DWORD error);

}  // namespace installer
