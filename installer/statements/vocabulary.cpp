/*
 * Brings the tables of all statements together in titled groups and finds a statement by its name.
 * The index behind FindStatement, StatementNames and FlowOf is built from the groups at the first
 * lookup and then kept. It holds pointers to the rows and views of their names, so the tables have
 * to stay unchanged and in place as long as the program runs.
 */
#include "installer/statements/vocabulary.h"

#include <unordered_map>

namespace installer {

using Rows = const Statements&();
// A new table needs its function declared here and a row in the groups below; without that row its
// statements are not found.
Rows FlowStatements, ComponentStatements, DialogStatements, PackageStatements, ModeStatements,
    MediaStatements, ApplyStatements, VariableStatements, TextStatements, FileStatements, TextFileStatements,
    FolderStatements, RegistryStatements, MachineStatements, ProgramStatements, AssemblyStatements,
    TaskStatements, SharingStatements, WebServerStatements;

std::span<const StatementGroup> StatementGroups() {
    // Holds only the functions' addresses, so no table is built before somebody calls rows().
    static constexpr StatementGroup groups[] = {
        {"The way through a script", FlowStatements},
        {"Variables", VariableStatements},
        {"Texts and paths in variables", TextStatements},
        {"Pages and messages", DialogStatements},
        {"Components", ComponentStatements},
        {"What is installed", PackageStatements},
        {"Installing and removing", ApplyStatements},
        {"Data from the web, and archives", MediaStatements},
        {"The setup itself", ModeStatements},
        {"Files", FileStatements},
        {"Text files", TextFileStatements},
        {"Folders of the system", FolderStatements},
        {"Registry", RegistryStatements},
        {"The computer", MachineStatements},
        {"Programs", ProgramStatements},
        {"Tasks", TaskStatements},
        {"What others may do", SharingStatements},
        {".NET Framework", AssemblyStatements},
        {"Web server", WebServerStatements},
    };
    return groups;
}

using ByName = std::unordered_map<std::string_view, const Statement*>;

static const ByName& AllStatements() {
    static const ByName all = [] {
        ByName statements;
        // emplace keeps the entry that is already there, so of two statements with the same name
        // the one in the earlier group counts.
        for (const StatementGroup& group : StatementGroups())
            for (const Statement& statement : group.rows()) statements.emplace(statement.name, &statement);
        return statements;
    }();
    return all;
}

// Gives for example "Control IIS Site | site | action", with "..." for a parameter that has no
// name.
std::string FormOf(const Statement& statement) {
    std::string form(statement.name);
    for (const Parameter& parameter : statement.parameters)
        form += std::string(" | ") + (*parameter.name ? parameter.name : "...");
    return form;
}

const Statement* FindStatement(std::string_view name) {
    const auto found = AllStatements().find(name);
    return found == AllStatements().end() ? nullptr : found->second;
}

std::set<std::string_view> StatementNames() {
    std::set<std::string_view> names;
    for (const auto& [name, statement] : AllStatements()) names.insert(name);
    return names;
}

Flow FlowOf(const Script& script, int line) {
    // A line that is off and a name that is unknown both become null here, and so both have no
    // effect on the flow.
    const Statement* const statement = script.IsOff(line) ? nullptr : FindStatement(script.Name(line));
    return statement ? statement->flow : Flow::None;
}

}  // namespace installer
