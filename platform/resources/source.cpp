/*
 * Reads scripts and headers, carries out their directives and resolves constants. ReadFile cuts a
 * file into lines of tokens: directives change the shared constants and conditions, script lines
 * are expanded at once into the output, and header lines are collected and then searched for
 * `constexpr` and `enum`. Constants are stored as unresolved tokens and followed only when a
 * script line or an #if uses them. A script therefore sees just the constants that were read
 * before the line in question.
 */
#include "platform/resources/source.h"

#include <algorithm>
#include <fstream>
#include <sstream>

#include "platform/resources/reader.h"

namespace fs = std::filesystem;

std::vector<Token> ScriptSource::Read(const fs::path& script) {
    // Lets scripts and headers ask with #ifdef whether they are being read for resources.
    constants_["RC_INVOKED"] = {Token{.kind = Token::Number, .text = "1"}};
    Tokens output;
    ReadFile(script, false, output);
    return output;
}

void ScriptSource::ReadHeader(const fs::path& header) {
    // Stays empty, since lines of a header never reach the output; what remains of the call is the
    // constants.
    Tokens nothing;
    ReadFile(header, true, nothing);
}

fs::path ScriptSource::Find(const std::string& name, const ScriptPlace& place) {
    // The folder of the file that holds the name comes first, then the given folders in their
    // order; the first match wins.
    std::vector<fs::path> folders{fs::path(place.file).parent_path()};
    folders.insert(folders.end(), folders_.begin(), folders_.end());
    for (const fs::path& folder : folders) {
        // Without "..", so that two ways to write a path give the same entry in the sets of files
        // read.
        const fs::path file = (folder / name).lexically_normal();
        if (!fs::is_regular_file(file)) continue;
        filesRead_.insert(file);
        return file;
    }
    throw ScriptError(place, "there is no file \"" + name + "\"");
}

void ScriptSource::ReadFile(const fs::path& file, bool isHeader, Tokens& output) {
    std::ifstream stream(file, std::ios::binary);
    std::stringstream text;
    text << stream.rdbuf();
    // Asks the file's stream and not `text`: an empty file sets the fail bit of `text` alone and
    // is allowed.
    if (!stream) throw ScriptError({file.string(), 1}, "can't be read");
    filesRead_.insert(file);

    const Tokens tokens = CutTokens(text.str(), file.string());
    // Included files share the stack of conditions, so a file must leave it as high as it was at
    // its start.
    const std::size_t openConditions = conditions_.size();
    Tokens code;  // of a header
    for (std::size_t i = 0; i < tokens.size();) {
        // A line runs up to the next token marked as a line start. After a backslash at the line's
        // end there is no such mark, so a #define may go on.
        std::size_t lineEnd = i + 1;
        while (lineEnd < tokens.size() && !tokens[lineEnd].lineStart) ++lineEnd;
        const Tokens line(tokens.begin() + i, tokens.begin() + lineEnd);
        i = lineEnd;
        if (line[0].Is("#")) {
            // Directives are looked at even where lines don't count, or nested #if and #endif
            // would lose their pairing.
            Directive(line, isHeader, output);
        } else if (std::ranges::count(conditions_, false) == 0) {
            for (const Token& token : line) isHeader ? code.push_back(token) : Expand(token, output);
        }
    }
    if (conditions_.size() != openConditions) throw ScriptError(tokens.back().place, "#endif is missing");
    // Does nothing for a script, whose `code` stays empty.
    ReadConstants(code);
}

void ScriptSource::Directive(const Tokens& line, bool isHeader, Tokens& output) {
    const std::string name = line.size() > 1 ? line[1].text : "";
    const bool counts = std::ranges::count(conditions_, false) == 0;
    if (name == "if" || name == "ifdef" || name == "ifndef") {
        // Inside a block that is left out the condition isn't evaluated, but an entry is still
        // pushed for its #endif to take away.
        conditions_.push_back(counts && Condition(line));
        return;
    }
    if (name == "elif") throw ScriptError(line[0].place, "#elif isn't known here: use #else and #if");
    if (name == "else" || name == "endif") {
        if (conditions_.empty()) throw ScriptError(line[0].place, "#" + name + " without #if");
        // Flipping the innermost entry is enough: lines count only when no entry is false, so an
        // #else within an excluded block stays excluded.
        name == "else" ? conditions_.back().flip() : conditions_.pop_back();
        return;
    }
    if (!counts || name == "pragma" || name.empty()) return;
    if (name == "include") return Include(line, isHeader, output);

    if (name == "define" && line.size() > 2) {
        // `#define NAME` alone stores an empty list: #ifdef finds the name, and Expand puts
        // nothing in its place.
        constants_[line[2].text] = Tokens(line.begin() + 3, line.end());
    } else if (name == "undef" && line.size() > 2) {
        constants_.erase(line[2].text);
    } else {
        throw ScriptError(line[0].place, "can't use #" + name + " here");
    }
}

bool ScriptSource::Condition(const Tokens& line) {
    if (line.size() < 3) throw ScriptError(line[0].place, "#" + line[1].text + " needs a condition");
    if (line[1].text == "ifdef") return constants_.contains(line[2].text);
    if (line[1].text == "ifndef") return !constants_.contains(line[2].text);

    Tokens condition;
    for (std::size_t i = 2; i < line.size(); ++i) {
        // Handled before Expand, which would replace the name by its value. Both `defined NAME`
        // and `defined(NAME)` are taken; `i` ends on the last token used.
        if (!line[i].Is("defined")) {
            Expand(line[i], condition);
            continue;
        }
        const bool bracket = i + 1 < line.size() && line[i + 1].Is("(");
        i += bracket ? 2 : 1;
        const bool known = i < line.size() && constants_.contains(line[i].text);
        condition.push_back({.kind = Token::Number, .text = known ? "1" : "0", .place = line[0].place});
        i += bracket;
    }
    // Words left after the expansion are unknown names and count as 0, as in the C preprocessor.
    for (Token& token : condition) {
        if (token.kind == Token::Word) token = {.kind = Token::Number, .text = "0", .place = token.place};
    }
    return ScriptReader(condition).Number() != 0;
}

// Headers of the compiler's own library (<string>) are left out.
void ScriptSource::Include(const Tokens& line, bool isHeader, Tokens& output) {
    std::string name;
    // A name in angle brackets comes as several tokens, such as "<", "sub", "/", "x.h", ">", and
    // is joined again.
    for (std::size_t i = 2; i < line.size(); ++i) name += line[i].text;
    if (name.starts_with('<')) {
        if (isHeader) return;
        name = name.substr(1, name.size() - 2);
    }
    const fs::path file = Find(name, line[0].place);
    const bool isHeaderFile = file.extension() == ".h";
    if (isHeaderFile && !headersRead_.insert(file).second) return;
    ReadFile(file, isHeader || isHeaderFile, output);
}

// `inline constexpr UINT EDGE_SUNKEN = BDR_SUNKENOUTER | BDR_SUNKENINNER;`
void ScriptSource::ReadConstants(const Tokens& tokens) {
    for (std::size_t i = 0; i < tokens.size(); ++i) {
        if (tokens[i].Is("enum")) ReadEnum(tokens, i);
        if (!tokens[i].Is("constexpr")) continue;
        std::string name;
        // The last word before "=" is the name: in `constexpr UINT EDGE = 1;` EDGE replaces UINT.
        // A "(", "{" or ";" that comes first ends the search without a constant, as with
        // functions.
        while (++i < tokens.size() && tokens[i].text.find_first_of("=;({") == std::string::npos) {
            if (tokens[i].kind == Token::Word) name = tokens[i].text;
        }
        if (i == tokens.size() || !tokens[i].Is("=")) continue;
        Tokens value;
        while (++i < tokens.size() && !tokens[i].Is(";")) value.push_back(tokens[i]);
        constants_[name] = value;
    }
}

// `enum Controls { IDC_FIRST = 100, IDC_SECOND };`
void ScriptSource::ReadEnum(const Tokens& tokens, std::size_t& position) {
    while (position < tokens.size() && !tokens[position].Is("{") && !tokens[position].Is(";")) ++position;
    if (position == tokens.size() || tokens[position].Is(";")) return;
    Tokens next{{.kind = Token::Number, .text = "0"}};
    while (++position < tokens.size() && !tokens[position].Is("}")) {
        const std::string name = tokens[position].text;
        Tokens value;
        while (++position < tokens.size() && !tokens[position].Is(",") && !tokens[position].Is("}")) {
            if (!tokens[position].Is("=")) value.push_back(tokens[position]);
        }
        constants_[name] = value.empty() ? next : value;
        // An enumerator without a value is stored as the name before it plus 1: after `A = 5, B` B
        // is the tokens A + 1, worked out when used.
        next = {{.kind = Token::Word, .text = name},
                {.kind = Token::Sign, .text = "+"},
                {.kind = Token::Number, .text = "1"}};
        if (position < tokens.size() && tokens[position].Is("}")) return;
    }
}

void ScriptSource::Expand(const Token& token, Tokens& output, int depth) const {
    const auto constant = token.kind == Token::Word ? constants_.find(token.text) : constants_.end();
    // The limit on the depth ends the recursion of a name that leads back to itself; the word is
    // then left as it is.
    if (constant == constants_.end() || depth > 50) {
        output.push_back(token);
        return;
    }
    // Brackets keep a value of several tokens together: with SECOND as FIRST + 1, `SECOND * 2`
    // must not become FIRST + 1 * 2. A single token stays bare, so a text remains a text.
    const bool brackets = constant->second.size() > 1;
    if (brackets) output.push_back({.kind = Token::Sign, .text = "(", .place = token.place});
    for (Token part : constant->second) {
        // Faults are told where the constant is used, not where it was defined.
        part.place = token.place;
        Expand(part, output, depth + 1);
    }
    if (brackets) output.push_back({.kind = Token::Sign, .text = ")", .place = token.place});
}
