#include "installer/script/variables.h"

#include <algorithm>
#include <cctype>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "platform/system/text.h"

namespace installer {

namespace {

constexpr std::string_view persistenceMarker = "$VEXO$VEXO$";

// Whether a "..", or a part of it, has come in by a value. `origins` has a 'v' for each character of one.
bool ClimbsOut(std::string_view path, std::string_view origins) {
    for (std::size_t start = 0; start < path.size();) {
        const std::size_t end = std::min(path.find_first_of("\\/", start), path.size());
        const std::string_view origin = origins.substr(start, end - start);
        if (path.substr(start, end - start) == ".." && origin.find('v') != origin.npos) return true;
        start = end + 1;
    }
    return false;
}

// Whether empty values, which are marked, leave nothing of a name in it, or what fits any.
constexpr char emptyMark = '\v';
bool LosesName(std::string_view path) {
    for (std::size_t start = 0; start < path.size();) {
        const std::size_t end = std::min(path.find_first_of("\\/", start), path.size());
        const std::string_view name = path.substr(start, end - start);
        if (name.find(emptyMark) != name.npos && name.find_first_not_of("\v*?.") == name.npos) return true;
        start = end + 1;
    }
    return false;
}

std::string MergeBackslashes(const std::string& text) {
    const std::string merged = ReplaceText(text, "\\\\", "\\", false);
    return text.starts_with("\\\\") ? "\\" + merged : merged;  // a share's name keeps both
}

// One, not a list of such.
bool IsDrivePath(std::string_view value) {
    return value.find(":\\") == 1 && value.find_first_of("|;\"\r\n") == value.npos;
}

// A new word, or a path within it: "--in=C:\a,C:\b"
bool CanBeginPath(std::string_view line) {
    return line.empty() || std::string_view(" \t\"'=,;:").find(line.back()) != std::string_view::npos;
}

// Where the text itself has a path; behind its end when it has none.
std::size_t FindDrivePath(std::string_view text) {
    for (std::size_t colon = text.find(":\\"); colon != text.npos; colon = text.find(":\\", colon + 1)) {
        const bool isDrive = colon > 0 && std::isalpha(static_cast<unsigned char>(text[colon - 1]));
        if (isDrive && CanBeginPath(text.substr(0, colon - 1))) return colon - 1;
    }
    return text.npos;
}

// What follows a path in a sentence isn't its own.
std::size_t WithoutPunctuation(std::string_view name) {
    constexpr std::string_view marks[] = {".", ",", ":", ";", "!", "?", ")", "“", "”", "’", "»", "«"};
    for (auto mark = std::begin(marks); mark != std::end(marks);) {
        if (!name.ends_with(*mark)) {
            ++mark;
            continue;
        }
        name.remove_suffix(mark->size());
        mark = std::begin(marks);
    }
    return name.size();
}

}  // namespace

std::string UnwrapDollarName(std::string_view text) {
    if (text.size() < 2 || text.front() != '$' || text.find('$', 1) != text.size() - 1) return "";
    return std::string(text.substr(1, text.size() - 2));
}

VariableParameter::VariableParameter(std::string_view text) {
    const std::size_t marker = text.find(persistenceMarker);
    if (marker != std::string_view::npos) {
        persistent = text.substr(marker + persistenceMarker.size()) == "TRUE";
        text = text.substr(0, marker);
    }
    const std::string inner = UnwrapDollarName(text);
    name = ToUpper(inner.empty() ? text : std::string_view(inner));
}

std::string ExpandNewlines(std::string_view text) {
    return ReplaceText(text, "$NEWLINE$", "\r\n");
}
std::string EncodeNewlines(std::string_view text) {
    std::string encoded(text);
    for (const char* lineBreak : {"\r\n", "\n", "\r"}) {
        encoded = ReplaceText(encoded, lineBreak, "$NEWLINE$", false);
    }
    return encoded;
}

const char* BoolToText(bool value) {
    return value ? "TRUE" : "FALSE";
}
bool IsTrueText(std::string_view text) {
    return EqualNoCase(text, "TRUE") || text == "-1";
}

// --- Values ---

void Variables::KeepCommandLineValues(std::set<std::string> names) {
    const std::lock_guard guard(lock_);
    kept_ = std::move(names);
}

int Variables::Find(std::string_view name) const {
    const auto found = places_.find(ToUpper(name));
    return found == places_.end() ? -1 : found->second;
}

void Variables::Assign(int place, std::string_view value, std::string_view caller) {
    Variable& variable = variables_[place];
    if (caller == commandLineCaller || !kept_.contains(variable.name)) variable.value = value;
}

void Variables::SetVariable(std::string_view name, std::string_view value, std::string_view caller) {
    if (name.empty()) return;
    const std::lock_guard guard(lock_);
    const int place = Find(name);
    if (place >= 0) return Assign(place, value, caller);
    variables_.push_back({ToUpper(name), std::string(value)});
    places_.emplace(variables_.back().name, static_cast<int>(variables_.size()) - 1);
}

void Variables::AssignVariable(std::string_view name, std::string_view value, std::string_view caller) {
    const std::lock_guard guard(lock_);
    const int place = Find(name);
    if (place < 0) {
        throw ScriptError(messages_[Message::SetUndefined] + std::string(name));
    }
    Assign(place, value, caller);
}

bool Variables::VariableExists(std::string_view name) const {
    const std::lock_guard guard(lock_);
    return Find(name) >= 0;
}

std::string Variables::GetVariableRaw(std::string_view name) const {
    const std::lock_guard guard(lock_);
    const int place = Find(name);
    if (place < 0) {
        throw ScriptError(messages_[Message::GetUndefined] + std::string(name));
    }
    return variables_[place].value;
}

std::string Variables::GetVariableOrMarker(std::string_view text) const {
    const std::lock_guard guard(lock_);
    const int place = Find(VariableParameter(text).name);
    return place < 0 ? "$VEXONX$" : Expand(variables_[place].value);
}

std::string Variables::GetVariable(std::string_view text) const {
    const std::string value = GetVariableOrMarker(text);
    return value == "$VEXONX$" ? "" : value;
}

bool Variables::IsTrue(std::string_view name) const {
    return IsTrueText(GetVariable(name));
}

bool Variables::VariableReferenceValid(std::string_view text, bool literalAllowed) const {
    const std::string inner = UnwrapDollarName(text);
    if (!inner.empty()) return VariableExists(inner);
    return literalAllowed || VariableExists(text);
}

// --- Texts with variables in them ---

// "$NAME$" from left to right; names that are no variable's stay.
std::string Variables::ReplaceNames(std::string_view text, const AddValue& add, std::string replaced) const {
    std::size_t done = 0;
    std::size_t open = text.find('$');
    while (open != text.npos && replaced.size() <= longestExpansion) {
        const std::size_t close = text.find('$', open + 1);
        if (close == text.npos) break;
        const int place = Find(text.substr(open + 1, close - open - 1));
        if (place < 0) {
            open = close;  // which can begin the next name
            continue;
        }
        replaced += text.substr(done, open - done);
        std::string_view rest = text.substr(close + 1);
        add(replaced, variables_[place].value, rest);
        done = text.size() - rest.size();
        open = text.find('$', done);
    }
    return replaced.append(text.substr(done));
}

// Values can name further variables.
std::string Variables::Expand(std::string text) const {
    const auto addValue = [](std::string& front, const std::string& value, auto) { front += value; };
    for (int round = 0; round < mostRounds && text.size() <= longestExpansion; ++round) {
        std::string expanded = ReplaceNames(ExpandNewlines(text), addValue);
        if (expanded == text) break;
        text = std::move(expanded);
    }
    return text.size() > longestExpansion ? ExpandNewlines(text) : text;
}

std::string Variables::ExpandVariables(std::string_view text) const {
    if (text.find('$') == std::string_view::npos) return std::string(text);
    const std::lock_guard guard(lock_);
    return Expand(std::string(text));
}

std::string Variables::NormalizePath(std::string_view text) const {
    return MergeBackslashes(ExpandVariables(text));
}

std::string Variables::ExpandPath(std::string_view text) const {
    const std::lock_guard guard(lock_);
    std::string origins;
    const std::string path = ReplaceNames(text, [&](std::string& front, const std::string& value, auto) {
        const char origin = front.empty() ? 's' : 'v';  // what begins the path may lead anywhere
        origins.resize(front.size(), 's');
        front += Expand(value);
        origins.resize(front.size(), origin);
    });
    origins.resize(path.size(), 's');
    if (ClimbsOut(path, origins)) {
        throw StatementError("\"" + path + "\" would lead out of the folder that the script means.");
    }
    return MergeBackslashes(path);
}

std::string Variables::ExpandDoomed(std::string_view text) const {
    const std::string path = ExpandPath(text);
    const std::lock_guard guard(lock_);
    const std::string marked = ReplaceNames(text, [&](std::string& front, const std::string& stored, auto) {
        const std::string value = Expand(stored);
        front += value.empty() ? std::string(1, emptyMark) : value;
    });
    if (!LosesName(marked)) return path;
    throw StatementError("\"" + path + "\" would mean more than the script says: a name in it is empty.");
}

// Where the next path begins with a value: "$DIR$a,$DIR$b", but not "$DIR$Smith,$FIRST$".
std::size_t Variables::FindNextPath(std::string_view rest) const {
    for (std::size_t open = rest.find('$', 1); open < rest.size(); open = rest.find('$', open + 1)) {
        const std::string_view name = rest.substr(open + 1);
        const int place = Find(name.substr(0, name.find('$')));
        if (place >= 0 && IsDrivePath(Expand(variables_[place].value))) return open;
    }
    return rest.npos;
}

// Where a path ends that begins behind `line`: with the quotes that it stands in, or with its word, or where a list goes on.
std::size_t Variables::EndOfName(std::string_view line, std::string_view rest) const {
    const std::size_t start = line.find_last_of(" \t\r\n\"'");
    const bool isQuoted = start != line.npos && (line[start] == '"' || line[start] == '\'');
    const std::string ends = isQuoted ? std::string{line[start], '\r', '\n'} : " \t\r\n\"'";
    const std::size_t next = std::min(FindNextPath(rest), FindDrivePath(rest));
    return std::min({rest.find_first_of(ends), next - 1, rest.size()});
}

std::string Variables::ExpandCommandLine(std::string_view text) const {
    const std::lock_guard guard(lock_);
    const auto add = [&](std::string& line, const std::string& stored, std::string_view& rest) {
        std::string value = Expand(stored);
        if (IsDrivePath(value)) {
            const std::size_t end = EndOfName(line, rest);
            value = PathForPrograms(MergeBackslashes(value + Expand(std::string(rest.substr(0, end)))));
            rest.remove_prefix(end);
        }
        if (EndsInQuotes(line) || EndsInQuotes(line + value)) {
            AppendQuoted(line, value, rest.starts_with('"'));
        } else {
            line += value;  // the script hands on several arguments
        }
    };
    std::string line;
    for (;;) {
        const std::size_t path = FindDrivePath(text);
        line = ReplaceNames(text.substr(0, path), add, std::move(line));
        if (path == text.npos) return line;
        const std::string drive(text.substr(path, 3));
        text.remove_prefix(path + drive.size());
        add(line, drive, text);
    }
}

std::string Variables::ExpandForUser(std::string_view text, bool isCaption) const {
    const std::lock_guard guard(lock_);
    const std::string whole = ExpandNewlines(text);
    return ReplaceNames(whole, [&](std::string& front, const std::string& stored, std::string_view& rest) {
        std::string value = Expand(stored);
        if (IsDrivePath(value)) {
            const std::size_t end = WithoutPunctuation(rest.substr(0, EndOfName(front, rest)));
            value = ShownPath(MergeBackslashes(value + Expand(std::string(rest.substr(0, end)))));
            rest.remove_prefix(end);
        }
        front += isCaption ? ReplaceText(value, "&", "&&", false) : value;
    });
}

std::string Variables::ExpandVariablesQuoted(std::string_view text) const {
    const std::lock_guard guard(lock_);
    return ReplaceNames(text, [&](std::string& condition, const std::string& value, auto) {
        condition += '"' + ReplaceText(Expand(value), "\"", "\"\"", false) + '"';
    });
}

// --- The whole table ---

std::string Variables::GetAllVariables() const {
    const std::lock_guard guard(lock_);
    Texts all;
    for (const Variable& variable : variables_) {
        all.push_back(variable.name);
        all.push_back(variable.value);
    }
    return DelimitedText(all);
}

void Variables::SetAllVariables(std::string_view commaText) {
    const Texts all = SplitDelimitedText(commaText);
    const std::lock_guard guard(lock_);
    variables_.clear();
    places_.clear();
    for (std::size_t i = 0; i + 1 < all.size(); i += 2) {
        const int next = static_cast<int>(variables_.size());
        const auto [place, isNew] = places_.emplace(ToUpper(all[i]), next);
        if (isNew) variables_.push_back({place->first, ""});
        variables_[place->second].value = all[i + 1];  // the last one counts
    }
}

void Variables::ClearVariables() {
    const std::lock_guard guard(lock_);
    variables_.clear();
    places_.clear();
    persisted_.clear();
}

void Variables::Persist(std::string_view name) {
    const std::lock_guard guard(lock_);
    std::string upper = ToUpper(name);
    if (std::find(persisted_.begin(), persisted_.end(), upper) == persisted_.end()) {
        persisted_.push_back(std::move(upper));
    }
}

std::vector<std::string> Variables::PersistedNames() const {
    const std::lock_guard guard(lock_);
    return persisted_;
}

}  // namespace installer
