#include "installer/statements/vocabulary.h"

#include <unordered_map>

namespace installer {

using Rows = const Statements&();
Rows FlowStatements, ComponentStatements, DialogStatements, PackageStatements, ModeStatements,
    MediaStatements, ApplyStatements, VariableStatements, TextStatements, FileStatements, TextFileStatements,
    FolderStatements, RegistryStatements, MachineStatements, ProgramStatements, AssemblyStatements,
    TaskStatements, SharingStatements, WebServerStatements;

using ByName = std::unordered_map<std::string_view, const Statement*>;

static const ByName& AllStatements() {
    static const ByName all = [] {
        ByName statements;
        for (Rows* const rows :
             {FlowStatements, ComponentStatements, DialogStatements, PackageStatements, ModeStatements,
              MediaStatements, ApplyStatements, VariableStatements, TextStatements, FileStatements,
              TextFileStatements, FolderStatements, RegistryStatements, MachineStatements, ProgramStatements,
              AssemblyStatements, TaskStatements, SharingStatements, WebServerStatements}) {
            for (const Statement& statement : rows()) statements.emplace(statement.name, &statement);
        }
        return statements;
    }();
    return all;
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
    const Statement* const statement = script.IsOff(line) ? nullptr : FindStatement(script.Name(line));
    return statement ? statement->flow : Flow::None;
}

}  // namespace installer
