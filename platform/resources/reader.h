// Walks over the tokens of a script: what may follow, numbers, texts, names.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/resources/tokens.h"

class ScriptReader {
  public:
    explicit ScriptReader(std::vector<Token> tokens);

    const Token& Peek(std::size_t ahead = 0) const;
    Token Next();
    bool AtEnd() const { return Peek().kind == Token::End; }

    // Words are found without regard to letter case.
    bool NextIs(std::string_view word) const;
    bool Accept(std::string_view word);
    void Expect(std::string_view word);
    bool AcceptBegin() { return Accept("BEGIN") || Accept("{"); }
    void ExpectBegin();
    bool AcceptEnd();  // complains when the script ends before

    bool NextIsNumber() const;
    std::int64_t Number();
    int Int() { return static_cast<int>(Number()); }
    int NumberAfterComma();

    // Terms joined by "|"; "NOT name" takes a term away from `start`.
    std::uint32_t Style(std::uint32_t start);

    std::string Text();  // texts that follow each other are one
    // A number as "#128", a word in capitals, or a text.
    std::string Name();

    [[noreturn]] void Complain(const std::string& message) const;

  private:
    std::int64_t Operand();
    std::int64_t Binary(std::size_t level);

    std::vector<Token> tokens_;
    std::size_t position_ = 0;
};
