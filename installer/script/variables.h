// The script's variables: named texts that statements, wizard pages and worker threads share.
//
// Names count without regard to letter case. Texts anywhere in a script refer to them as "$NAME$", and their
// values may do so again.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "installer/script/messages.h"

namespace installer {

// What ends the script. The text is for the user.
struct ScriptError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The user has cancelled: the script ends without a message.
struct ScriptCancelled : std::runtime_error {
    ScriptCancelled() : std::runtime_error("cancelled by the user") {}
};

// What ends one statement: it fails, and the script goes on.
struct StatementError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

inline constexpr std::string_view commandLineCaller = "Inject Override Command Line";

class Variables {
  public:
    explicit Variables(const Messages& messages) : messages_(messages) {}

    // What the command line sets keeps its value against every other caller.
    void KeepCommandLineValues(std::set<std::string> names);

    // `caller` says who sets: a statement's name with " Action", "Compilation", "Initialization" ...
    void SetVariable(std::string_view name, std::string_view value, std::string_view caller);
    void AssignVariable(std::string_view name, std::string_view value,
                        std::string_view caller);  // must exist

    bool VariableExists(std::string_view name) const;
    std::string GetVariableRaw(std::string_view name) const;       // as stored; throws when it isn't there
    std::string GetVariable(std::string_view text) const;          // "$NAME$" or NAME, expanded; else empty
    std::string GetVariableOrMarker(std::string_view text) const;  // "$VEXONX$" for an unknown one
    bool IsTrue(std::string_view name) const;                      // false for an unknown one

    // Whether a parameter that names a variable names one that is there.
    bool VariableReferenceValid(std::string_view text, bool literalAllowed) const;

    // --- Texts with variables in them ---

    std::string ExpandVariables(std::string_view text) const;

    std::string NormalizePath(std::string_view text) const;  // the same, and doubled backslashes become one

    // For paths that are opened or made. A value behind the beginning stays below the folder that the script
    // has put there: one that climbs out with ".." is a StatementError.
    std::string ExpandPath(std::string_view text) const;

    // For those of files and keys that go. A variable that stands for a whole name and holds nothing is a StatementError.
    std::string ExpandDoomed(std::string_view text) const;

    // For command lines. What the script has put in quotes stays one argument, whatever the values hold, and
    // no value changes how the rest is taken apart. Paths are named as this machine's programs know them.
    std::string ExpandCommandLine(std::string_view text) const;

    // For a person to read: folders are named as he knows them. In captions an "&" marks a key; there each one of a value is
    // doubled, which stands for itself.
    std::string ExpandForUser(std::string_view text, bool isCaption = false) const;

    // For conditions: each value in quotes.
    std::string ExpandVariablesQuoted(std::string_view text) const;

    // --- The whole table ---

    std::string GetAllVariables() const;  // "NAME,value,NAME,value", quoted where needed
    void SetAllVariables(std::string_view commaText);
    void ClearVariables();

    // Those that the feature-selection file keeps for the next run.
    void Persist(std::string_view name);
    std::vector<std::string> PersistedNames() const;

  private:
    struct Variable {
        std::string name;
        std::string value;
    };
    // Adds a variable's value to what stands in front of it; `rest` is what the text has behind it, and loses what is added
    // with the value.
    using AddValue =
        std::function<void(std::string& front, const std::string& value, std::string_view& rest)>;

    // With the lock held:
    int Find(std::string_view name) const;  // -1: none
    void Assign(int place, std::string_view value, std::string_view caller);
    std::string ReplaceNames(std::string_view text, const AddValue& add, std::string replaced = {}) const;
    std::string Expand(std::string text) const;
    std::size_t FindNextPath(std::string_view rest) const;
    std::size_t EndOfName(std::string_view line, std::string_view rest) const;

    const Messages& messages_;
    mutable std::mutex lock_;
    std::vector<Variable> variables_;  // in the order of their creation
    std::map<std::string, int, std::less<>> places_;
    std::vector<std::string> persisted_;
    std::set<std::string> kept_;
};

// "$NAME$" gives "NAME", anything else nothing.
std::string UnwrapDollarName(std::string_view text);

// A parameter that names a variable: NAME or "$NAME$", perhaps with "$VEXO$VEXO$TRUE" behind it, which marks
// it as one that the next run finds again.
struct VariableParameter {
    explicit VariableParameter(std::string_view text);
    std::string name;
    bool persistent = false;
};

std::string ExpandNewlines(std::string_view text);  // "$NEWLINE$" to a line break
std::string EncodeNewlines(std::string_view text);  // and back, from any kind of line break

const char* BoolToText(bool value);      // "TRUE" or "FALSE"
bool IsTrueText(std::string_view text);  // "TRUE" in any letter case, or "-1"

}  // namespace installer
