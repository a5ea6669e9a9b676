// Reads a script with the headers that it includes, and knows the constants defined there.
//
// Scripts share their numbers with the code: besides #define, a header's `constexpr` constants and `enum`
// values count, so `inline constexpr int IDC_GAMMA = 1017;` serves both.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <set>

#include "platform/resources/tokens.h"

class ScriptSource {
  public:
    explicit ScriptSource(std::vector<std::filesystem::path> folders) : folders_(std::move(folders)) {}

    // Returns the script's own tokens, directives carried out and constants resolved to numbers and texts.
    std::vector<Token> Read(const std::filesystem::path& script);
    void ReadHeader(const std::filesystem::path& header);

    // Resolves a file name from a script, beside `beside` first, and notes it for the build.
    std::filesystem::path Find(const std::string& name, const ScriptPlace& place);

    const std::set<std::filesystem::path>& FilesRead() const { return filesRead_; }

  private:
    using Tokens = std::vector<Token>;

    void ReadFile(const std::filesystem::path& file, bool isHeader, Tokens& output);
    void Directive(const Tokens& line, bool isHeader, Tokens& output);
    void Include(const Tokens& line, bool isHeader, Tokens& output);
    bool Condition(const Tokens& line);
    void ReadConstants(const Tokens& tokens);
    void ReadEnum(const Tokens& tokens, std::size_t& position);
    void Expand(const Token& token, Tokens& output, int depth = 0) const;

    std::vector<std::filesystem::path> folders_;
    std::map<std::string, Tokens> constants_;
    std::set<std::filesystem::path> filesRead_;
    std::set<std::filesystem::path> headersRead_;
    std::vector<bool> conditions_;  // of the #if blocks that are open: whether their lines count
};
