// The one table of all statements, from the files that hold them.
#include <unordered_map>

#include "installer/script/statement.h"

namespace installer {

const Statements& FlowStatements();
const Statements& ComponentStatements();
const Statements& DialogStatements();
const Statements& PackageStatements();
const Statements& ModeStatements();
const Statements& MediaStatements();
const Statements& ApplyStatements();
const Statements& SharingStatements();
const Statements& VariableStatements();
const Statements& TextStatements();
const Statements& FileStatements();
const Statements& TextFileStatements();
const Statements& FolderStatements();
const Statements& RegistryStatements();
const Statements& MachineStatements();
const Statements& ProgramStatements();
const Statements& TaskStatements();
const Statements& WebServerStatements();

using Names = std::unordered_map<std::string_view, const Statement*>;

static const Names& AllStatements() {
    static const Names all = [] {
        Names statements;
        for (const auto rows :
             {FlowStatements, ComponentStatements, DialogStatements, PackageStatements, ModeStatements,
              MediaStatements, ApplyStatements, SharingStatements, VariableStatements, TextStatements,
              FileStatements, TextFileStatements, FolderStatements, RegistryStatements, MachineStatements,
              ProgramStatements, TaskStatements, WebServerStatements}) {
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

}  // namespace installer
