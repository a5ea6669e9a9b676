#include "installer/script/conditions.h"

#include "installer/script/texts.h"

namespace installer {

namespace {

// Reads a condition from its start; what can't be read gives no value.
class Reader {
  public:
    explicit Reader(std::string_view text) : rest_(text) {}

    std::optional<bool> Group() {
        if (!Take('(')) return std::nullopt;
        const std::optional<bool> value = List();
        return value && Take(')') ? value : std::nullopt;
    }
    bool AtEnd() {
        SkipBlanks();
        return rest_.empty();
    }

  private:
    static constexpr int deepest = 1000;

    void SkipBlanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(' '), rest_.size())); }

    bool Take(char expected) {
        SkipBlanks();
        if (!rest_.starts_with(expected)) return false;
        rest_.remove_prefix(1);
        return true;
    }

    std::string_view Word() {
        SkipBlanks();
        const std::string_view word = rest_.substr(0, rest_.find_first_of(" \""));
        rest_.remove_prefix(word.size());
        return word;
    }

    std::optional<std::string> Operand() {
        if (!Take('"')) return std::nullopt;
        std::string operand;
        while (!rest_.empty()) {
            const char c = rest_.front();
            rest_.remove_prefix(1);
            if (c == '"' && !rest_.starts_with('"')) return operand;
            if (c == '"') rest_.remove_prefix(1);  // two stand for one
            operand += c;
        }
        return std::nullopt;
    }

    std::optional<bool> Comparison() {
        const std::optional<std::string> left = Operand();
        if (!left) return std::nullopt;
        const std::string_view comparison = Word();
        const std::optional<std::string> right = Operand();
        return right ? CompareTexts(*left, comparison, *right) : std::nullopt;
    }

    std::optional<bool> Primary() {
        SkipBlanks();
        if (!rest_.starts_with('(')) return Comparison();
        if (++depth_ > deepest) return std::nullopt;
        const std::optional<bool> value = Group();
        --depth_;
        return value;
    }

    std::optional<bool> List() {
        std::optional<bool> value = Primary();
        while (value && !AtEnd() && !rest_.starts_with(')')) {
            const std::string_view word = Word();
            const std::optional<bool> next = Primary();
            if (!next || (word != "and" && word != "or")) return std::nullopt;
            value = word == "and" ? *value && *next : *value || *next;
        }
        return value;
    }

    std::string_view rest_;
    int depth_ = 0;
};

}  // namespace

template <typename Value>
static std::optional<bool> Compare(Value left, std::string_view comparison, Value right) {
    if (comparison == "=") return left == right;
    if (comparison == "<>") return left != right;
    if (comparison == "<") return left < right;
    if (comparison == "<=") return left <= right;
    if (comparison == ">") return left > right;
    if (comparison == ">=") return left >= right;
    return std::nullopt;
}

std::optional<bool> CompareTexts(std::string_view left, std::string_view comparison, std::string_view right) {
    return Compare(left, comparison, right);
}

std::optional<bool> CompareValues(std::string_view left, std::string_view comparison,
                                  std::string_view right) {
    const bool isForOrder = comparison != "=" && comparison != "<>";
    const std::optional<std::int64_t> first = ParseNumber(left);
    const std::optional<std::int64_t> second = ParseNumber(right);
    return isForOrder && first && second ? Compare(*first, comparison, *second)
                                         : Compare(left, comparison, right);
}

std::string EvaluateExpression(std::string_view text) {
    const std::string whole = "(" + std::string(text) + ")";
    Reader reader(whole);
    const std::optional<bool> value = reader.Group();
    if (!value || !reader.AtEnd()) return "ERROR";
    return *value ? "TRUE" : "FALSE";
}

bool ExpressionSyntaxValid(std::string_view text) {
    return EvaluateExpression(ReplaceText(text, "$", "\"")) != "ERROR";
}

}  // namespace installer
