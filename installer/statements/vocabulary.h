// The one table of all statements, from the files that hold them.
#pragma once

#include <set>
#include <span>
#include <string>
#include <string_view>

#include "installer/script/statement.h"

namespace installer {

struct StatementGroup {
    const char* title;
    const Statements& (*rows)();
};
std::span<const StatementGroup> StatementGroups();

const Statement* FindStatement(std::string_view name);  // null for an unknown name
std::string FormOf(const Statement& statement);         // as scripts write it: "Label | label"
std::set<std::string_view> StatementNames();
Flow FlowOf(const Script& script, int line);  // None for a line that is switched off

}  // namespace installer
