/*
 * Turns the text of rules into records by cutting each line from left to right at fixed marks,
 * where a missing mark drops that line alone and the other rules keep the order of the text.
 */
#include "installer/setup/wizard/page_rules.h"

#include <optional>

#include "installer/script/texts.h"

namespace installer {

// What stands before `mark`, which both leave the text; nothing when it isn't there.
static std::optional<std::string> CutAt(std::string_view& text, std::string_view mark) {
    const std::size_t at = text.find(mark);
    if (at == text.npos) return std::nullopt;
    const std::string before(text.substr(0, at));
    text.remove_prefix(at + mark.size());
    return before;
}

static std::optional<PageRule> ParseRule(std::string_view line) {
    constexpr std::size_t opening = 4;  // "IF ("
    if (line.size() < opening) return std::nullopt;
    line.remove_prefix(opening);
    const auto control = CutAt(line, ".");
    // A missing mark is found at npos, the largest value, so the earlier mark decides: "Mode <> a
    // = b" has 4 and 9 and asks for a difference. With neither, the next cut fails.
    const bool equals = line.find(" = ") < line.find(" <> ");
    const auto property = CutAt(line, equals ? " = " : " <> ");
    const auto value = CutAt(line, ")  THEN  ");
    // Only the first dot divides: "Title.Font.Color" gives Title and Font.Color.
    const auto target = CutAt(line, ".");
    const auto targetProperty = CutAt(line, " := ");
    const auto newValue = CutAt(line, ";");
    if (!control || !property || !value || !target || !targetProperty || !newValue) return std::nullopt;
    return PageRule{*control, *property, equals, *value, *target, *targetProperty, *newValue};
}

std::vector<PageRule> ParsePageRules(std::string_view file) {
    std::vector<PageRule> rules;
    for (const std::string& line : SplitLines(file))
        if (auto rule = ParseRule(line)) rules.push_back(std::move(*rule));
    return rules;
}

}  // namespace installer
