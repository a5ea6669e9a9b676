/*
 * Walks through the tokens of a script for the statement readers. Accept tries a word and moves
 * only if it fits, Expect insists on it, and Number, Style, Text and Name take whole values.
 * Numbers are expressions: Binary climbs through the levels of OPERATORS down to Operand, and
 * Combine does the sums in 64 bits. Whatever doesn't fit ends in a ScriptError with the place of a
 * token.
 */
#include "platform/resources/reader.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "platform/system/characters.h"
#include "platform/system/resource_format.h"

namespace {

bool SameWord(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, PlainUpper, PlainUpper);
}

std::string Shown(const Token& token) {
    if (token.kind == Token::End) return "the end of the script";
    return token.kind == Token::Text ? "\"" + token.text + "\"" : "'" + token.text + "'";
}

// From loose to tight.
constexpr std::array<std::array<std::string_view, 2>, 6> OPERATORS{
    {{"|", "||"}, {"^", "^"}, {"&", "&&"}, {"<<", ">>"}, {"+", "-"}, {"*", "/"}}};

// Both sides have been worked out by now, so 0 && 1 / 0 is still a division by zero.
std::int64_t Combine(const Token& sign, std::int64_t a, std::int64_t b) {
    // The doubled signs come first because the switch looks only at the first character.
    if (sign.text == "||") return a || b;
    if (sign.text == "&&") return a && b;
    if ((sign.text == "<<" || sign.text == ">>") && (b < 0 || b > 31))
        throw ScriptError(sign.place, "shift too far");
    if (sign.text == "/" && b == 0) throw ScriptError(sign.place, "division by zero");
    switch (sign.text[0]) {
        case '|': return a | b;
        case '^': return a ^ b;
        case '&': return a & b;
        case '<': return a << b;
        case '>': return a >> b;
        case '+': return a + b;
        case '-': return a - b;
        case '*': return a * b;
        default: return a / b;
    }
}

}  // namespace

ScriptReader::ScriptReader(std::vector<Token> tokens) : tokens_(std::move(tokens)) {
    Token end;
    // Gives complaints about a script that ends too early the place of its last token.
    if (!tokens_.empty()) end.place = tokens_.back().place;
    tokens_.push_back(end);
}

// Looking too far ahead yields the End token. The constructor adds one, so there is always
// something to return.
const Token& ScriptReader::Peek(std::size_t ahead) const {
    return tokens_[std::min(position_ + ahead, tokens_.size() - 1)];
}

Token ScriptReader::Next() {
    const Token& token = Peek();
    // End is never passed, which keeps position_ within the list.
    if (token.kind != Token::End) ++position_;
    return token;
}

// Quoted text never counts as a word, so a caption "END" doesn't close a dialog.
bool ScriptReader::NextIs(std::string_view word) const {
    return Peek().kind != Token::Text && Peek().kind != Token::End && SameWord(Peek().text, word);
}

bool ScriptReader::Accept(std::string_view word) {
    if (!NextIs(word)) return false;
    ++position_;
    return true;
}

void ScriptReader::Expect(std::string_view word) {
    if (!Accept(word)) Complain("expected '" + std::string(word) + "', found " + Shown(Peek()));
}

void ScriptReader::ExpectBegin() {
    if (!AcceptBegin()) Complain("expected BEGIN, found " + Shown(Peek()));
}

// Throws at the end of the script, so loops that wait for END can't run forever.
bool ScriptReader::AcceptEnd() {
    if (AtEnd()) Complain("END is missing");
    return Accept("END") || Accept("}");
}

bool ScriptReader::NextIsNumber() const {
    return Peek().kind == Token::Number || NextIs("-") || NextIs("~") || NextIs("(");
}

std::int64_t ScriptReader::Number() {
    return Binary(0);
}

// Reads operators of this level and tighter ones, grouping from the left: 10 - 4 - 3 is 3. In 2 +
// 3 * 4 level 4 takes the 2 and gets 12 for the right side from level 5.
std::int64_t ScriptReader::Binary(std::size_t level) {
    if (level == OPERATORS.size()) return Operand();
    std::int64_t value = Binary(level + 1);
    while (NextIs(OPERATORS[level][0]) || NextIs(OPERATORS[level][1])) {
        const Token sign = Next();
        value = Combine(sign, value, Binary(level + 1));
    }
    return value;
}

std::int64_t ScriptReader::Operand() {
    // A sign binds tighter than the operators between numbers and may be repeated.
    if (Accept("-")) return -Operand();
    if (Accept("+")) return Operand();
    if (Accept("~")) return ~Operand();
    if (Accept("!")) return !Operand();
    if (Accept("(")) {
        const std::int64_t value = Number();
        Expect(")");
        return value;
    }
    if (Peek().kind == Token::Word) Complain("unknown name '" + Peek().text + "'");
    if (Peek().kind != Token::Number) Complain("expected a number, found " + Shown(Peek()));

    std::string digits = Next().text;
    std::erase(digits, '\'');
    const bool hexadecimal = digits.starts_with("0x") || digits.starts_with("0X");
    // Only the prefix 0x changes the base; 010 is ten.
    const char* first = digits.data() + (hexadecimal ? 2 : 0);
    std::uint32_t value = 0;
    const auto [rest, error] =
        std::from_chars(first, digits.data() + digits.size(), value, hexadecimal ? 16 : 10);
    // Parsing stops at the first character that is no digit, and only suffixes may remain: 0x10UL
    // is 16, 12ab an error. The token has already been taken, hence the step back for its place.
    if (error != std::errc() || std::string_view(rest).find_first_not_of("uUlL") != std::string_view::npos)
        throw ScriptError(tokens_[position_ - 1].place, "'" + digits + "' is no 32-bit number");
    return value;
}

int ScriptReader::NumberAfterComma() {
    Expect(",");
    return Int();
}

// Binary(1) leaves out the loosest level, so each "|" comes back to this loop and NOT reaches only
// the term after it. From WS_CHILD | WS_VISIBLE, "NOT WS_VISIBLE | WS_BORDER" makes WS_CHILD |
// WS_BORDER.
std::uint32_t ScriptReader::Style(std::uint32_t start) {
    do {
        if (Accept("NOT")) {
            start &= ~static_cast<std::uint32_t>(Binary(1));
        } else {
            start |= static_cast<std::uint32_t>(Binary(1));
        }
    } while (Accept("|"));
    return start;
}

// Neighbouring texts are joined: "a" "b" is read as "ab".
std::string ScriptReader::Text() {
    if (Peek().kind != Token::Text) Complain("expected a text in quotes, found " + Shown(Peek()));
    std::string text;
    while (Peek().kind == Token::Text) text += Next().text;
    return text;
}

std::string ScriptReader::Name() {
    // Numbers are cut to 16 bits: both 5 and 65541 become "#5".
    if (NextIsNumber()) return "#" + std::to_string(Number() & 0xFFFF);
    if (Peek().kind != Token::Word && Peek().kind != Token::Text)
        Complain("expected a name, found " + Shown(Peek()));
    return ResourceKey(Next().text.c_str());
}

// Never returns, and callers count on that. It reports the next token's place, so call it before
// taking the token that is wrong.
void ScriptReader::Complain(const std::string& message) const {
    throw ScriptError(Peek().place, message);
}
