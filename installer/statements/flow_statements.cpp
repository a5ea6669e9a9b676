// What the interpreter does itself: blocks, labels and remarks.
#include <algorithm>

#include "installer/script/conditions.h"
#include "installer/script/statement.h"

namespace installer {

static std::string CheckCondition(const CheckedLine& line) {
    const std::string comparison = line.Parameter(2);
    const std::string value = line.Parameter(3);
    if (!line.variables.VariableReferenceValid(value, true)) return "Variable not defined: " + value;
    const bool isKnown = comparison.empty() || CompareTexts("", comparison, "").has_value();
    return isKnown ? "" : "Unknown comparison: " + comparison;
}

static std::string CheckTarget(const CheckedLine& line) {
    const std::string label = line.Parameter(1);
    const bool isThere =
        std::find(line.labels.begin(), line.labels.end(), ToUpper(label)) != line.labels.end();
    return isThere ? "" : "LABEL undefined: " + label;
}

const Statements& FlowStatements() {
    static const std::vector<Parameter> condition{variable.Required(), raw, text};
    static const Statements rows{
        {.name = "If", .parameters = condition, .check = CheckCondition, .flow = Flow::If},
        {.name = "Else If", .parameters = condition, .check = CheckCondition, .flow = Flow::ElseIf},
        {.name = "Else", .flow = Flow::Else},
        {.name = "End", .flow = Flow::End},
        {.name = "Wizard Loop", .flow = Flow::WizardLoop},
        {.name = "Label", .parameters = {raw}, .flow = Flow::Label},
        {.name = "GoTo Label", .parameters = {raw}, .check = CheckTarget, .flow = Flow::GoTo},
        {.name = "Comment", .parameters = {raw}, .flow = Flow::Nothing},
        {.name = "Ignore", .flow = Flow::Nothing},
    };
    return rows;
}

}  // namespace installer
