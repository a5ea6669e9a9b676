// Conditions such as  ("TRUE" = "TRUE" and "2" < "3") or "a" <> "b"  from left to right.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace installer {

std::string EvaluateExpression(std::string_view text);  // "TRUE", "FALSE" or "ERROR"
bool ExpressionSyntaxValid(std::string_view text);      // with "$NAME$" in place of values

// By "=", "<>", "<", "<=", ">" or ">="; nothing for another operator.
std::optional<bool> CompareTexts(std::string_view left, std::string_view comparison, std::string_view right);
// The same, but whole numbers follow each other as numbers do: "9" < "10".
std::optional<bool> CompareValues(std::string_view left, std::string_view comparison, std::string_view right);

}  // namespace installer
