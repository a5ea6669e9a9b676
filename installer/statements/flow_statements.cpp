// What the interpreter does itself: blocks, labels and remarks.
#include <algorithm>

#include "installer/script/conditions.h"
#include "installer/script/statement.h"

namespace installer {

// Names the first thing that is wrong, or nothing with an empty text. CompareTexts is asked about
// two empty texts only to learn whether it knows the comparison: any result will do, and no result
// means an unknown one. A missing comparison passes.
static std::string CheckCondition(const CheckedLine& line) {
    const std::string comparison = line.Parameter(2);
    const std::string value = line.Parameter(3);
    if (!line.variables.VariableReferenceValid(value, true)) return "Variable not defined: " + value;
    const bool isKnown = comparison.empty() || CompareTexts("", comparison, "").has_value();
    return isKnown ? "" : "Unknown comparison: " + comparison;
}

// Finds a label whatever its letters, as long as line.labels holds them in capitals: "Again" is
// looked for as "AGAIN". The complaint shows the label as the script has it.
static std::string CheckTarget(const CheckedLine& line) {
    const std::string label = line.Parameter(1);
    const bool isThere =
        std::find(line.labels.begin(), line.labels.end(), ToUpper(label)) != line.labels.end();
    return isThere ? "" : "LABEL undefined: " + label;
}

const Statements& FlowStatements() {
    // Shared by "If" and "Else If", so that both take the same parameters and CheckCondition can
    // count on 2 and 3 in either. It stands before the rows because they copy it.
    static const std::vector<Parameter> condition{variable.Required()("VARIABLE"), raw("comparison"),
                                                  text("value")};
    // No row has a .run: the interpreter acts on .flow alone. Rows that do nothing say
    // Flow::Nothing and don't leave it out, because the test of all statements takes Flow::None
    // without a .run for an unfinished row.
    static const Statements rows{
        {.name = "If",
         .does = "What follows up to \"Else If\", \"Else\" or \"End\" runs when it is so. Comparisons: =, "
                 "<>, <, <=, > and >=.",
         .parameters = condition,
         .check = CheckCondition,
         .flow = Flow::If},
        {.name = "Else If",
         .does = "The same, when nothing before it in this block was so.",
         .parameters = condition,
         .check = CheckCondition,
         .flow = Flow::ElseIf},
        {.name = "Else",
         .does = "What follows runs when nothing before it in this block was so.",
         .flow = Flow::Else},
        {.name = "End", .does = "Ends a block of \"If\" or \"Wizard Loop\".", .flow = Flow::End},
        {.name = "Wizard Loop",
         .does = "The pages up to \"End\", among which the user goes back and forth.",
         .flow = Flow::WizardLoop},
        {.name = "Label", .does = "A place to go to.", .parameters = {raw("label")}, .flow = Flow::Label},
        {.name = "GoTo Label",
         .does = "Goes on at the label.",
         .parameters = {raw("label")},
         .check = CheckTarget,
         .flow = Flow::GoTo},
        {.name = "Comment",
         .does = "Says something to readers.",
         .parameters = {raw("text")},
         .flow = Flow::Nothing},
        {.name = "Ignore", .does = "Does nothing.", .flow = Flow::Nothing},
    };
    return rows;
}

}  // namespace installer
