#include "installer/setup/packages/contents.h"

#include <algorithm>

#include "installer/script/files.h"
#include "installer/script/messages.h"
#include "installer/script/texts.h"
#include "installer/script/variables.h"
#include "platform/system/paths.h"

namespace installer {

namespace {

using Values = std::map<std::string, std::string, LessNoCase>;

// "A" and the statement's identifier
bool IsSwitch(const std::pair<std::string, std::string>& property) {
    constexpr std::size_t length = 9;
    return property.first.size() == length && property.first.starts_with('A') && IsTrueText(property.second);
}

std::string OneLine(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
    return text;
}

// For the desktop's own menus. The program may be one of the console, and it needs to know a root folder that
// isn't the usual one.
std::string ShortcutText(const std::string& name, const std::string& program, const std::string& arguments,
                         const std::string& folder, const std::string& description, bool isSetup) {
    const auto quoted = [](const std::string& word) {
        std::string text = "\"";
        for (const char c : word) {
            if (std::string_view("\"`$\\").find(c) != std::string_view::npos) text += "\\\\";
            text += c;
            if (c == '%') text += c;
        }
        return text + '"';
    };
    std::string command = quoted(LinuxPath(program));
    if (HasOwnRoot()) command = "env " + quoted("SCANNING_ROOT=" + RootFolder()) + " " + command;
    if (!arguments.empty()) command += ' ' + arguments;
    std::string text = "[Desktop Entry]\nType=Application\nIcon=scanner\nName=" + OneLine(name) +
                       "\nExec=" + OneLine(command);
    // Setup has windows, and no place in the menus of those who can't start it.
    text += isSetup ? "\nTryExec=" + LinuxPath(program) : "\nTerminal=true";
    if (!folder.empty()) text += "\nPath=" + LinuxPath(folder);
    if (!description.empty()) text += "\nComment=" + OneLine(description);
    return text + "\n";
}

// --- Variables of the session, as files in "environment.d" have them ---

// "%NAME%" is the value that the variable has already.
std::string WithEarlierValues(const std::string& text) {
    std::string value;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const std::size_t end = text[at] == '%' ? text.find('%', at + 1) : text.npos;
        if (end != text.npos && IsVariableName(text.substr(at + 1, end - at - 1))) {
            value += "${" + text.substr(at + 1, end - at - 1) + "}";
            at = end;
            continue;
        }
        if (std::string_view("\"\\`").find(text[at]) != std::string_view::npos) value += '\\';
        if (text[at] == '$') value += '$';
        if (text[at] != '\r') value += text[at];
    }
    return value;
}

// Folders are named as this machine's programs know them, and "%PATH%;C:\Tools" is a list of such.
std::string SessionValue(const std::string& text) {
    std::string list;
    for (const std::string& part : SplitDelimitedText(text, ';')) {
        const bool isVariable =
            part.size() > 2 && part.find('%', 1) == part.size() - 1 && part.front() == '%';
        if (!isVariable && !IsWholePath(part)) return WithEarlierValues(text);
        list += (list.empty() ? "" : ":") + WithEarlierValues(isVariable ? part : ShownPath(part));
    }
    return list;
}

class Chooser {
  public:
    explicit Chooser(const PackageRun& run) : run_(run) {
        for (const auto& [name, value] : run.properties) values_[name] = ExpandNewlines(value);
        values_["TARGETDIR"] = RemoveBackslash(run.targetFolder);
        if (!run.language.empty()) values_["ProductLanguage"] = LanguageNameToLCID(run.language);
        for (const auto& property : run.properties) {
            if (IsSwitch(property)) switchedOn_.insert(property.first.substr(1));
        }
    }

    void Add(const PackageRow& row) {
        if (!switchedOn_.contains(row[0])) return;
        const auto column = [&](std::size_t number) { return Expand(row[0], row[number]); };
        const bool isWhole = run_.fullInstall;  // else entry points alone, which start setup for the rest
        if (!isWhole && row.kind != "shortcut" && row.kind != "filetype") return;
        if (row.kind == "shortcut") {
            if (isWhole) {
                AddShortcut(row[0], column(1), column(2), column(3), column(4), column(5), column(6));
            } else {
                AddShortcut(row[0], column(1), column(2), run_.keptSetup, "", "", column(6));
            }
        } else if (row.kind == "filetype") {
            AddFileType(column(1), column(2), column(3), isWhole ? column(4) : QuoteArgument(run_.keptSetup));
        } else if (row.kind == "file") {
            contents_.files[Place(column(1), row[2])] = {row[4], row[3] == "program"};
        } else if (row.kind == "folder") {
            if (const std::string folder = column(1); !folder.empty())
                contents_.folders.insert(RemoveBackslash(FilePath(folder, "")));
        } else if (row.kind == "registry") {
            AddValue({Root(row[1]), column(2), column(3)}, row[4], column(5));
        } else if (row.kind == "environment") {
            AddEnvironment(row[1], column(2));
        } else if (row.kind == "ini") {
            const std::string file = column(1), folder = FolderOf(file);
            const std::string path = Place(folder.empty() ? WindowsFolder() : folder, FileNameOf(file));
            contents_.iniValues[{path, OneLine(column(2)), OneLine(column(3))}] = OneLine(column(4));
        } else if (row.kind == "copy") {
            contents_.copies.push_back(
                {Pattern(column(1)), Pattern(AddBackslash(column(2))), EqualNoCase(row[3], "move")});
        } else if (row.kind == "delete") {
            if (IsTrueText(row[2])) contents_.deletions.push_back(Pattern(column(1)));
            if (IsTrueText(row[3])) contents_.leftovers.insert(Pattern(column(1)));
        } else if (row.kind == "absent") {
            contents_.absent.push_back(row[1]);
        } else if (row.kind != "assembly") {
            throw Failure(Message::PackageTooNew, row.kind);
        }
    }

    Contents Take() { return std::move(contents_); }

  private:
    // [1] is the statement's first value, [NAME] a property.
    std::string Expand(const std::string& statement, const std::string& text) const {
        std::string expanded;
        std::size_t done = 0;
        for (std::size_t open = text.find('['); open != text.npos; open = text.find('[', open + 1)) {
            const std::size_t close = text.find(']', open);
            if (close == text.npos) break;
            const std::string name = text.substr(open + 1, close - open - 1);
            auto value = values_.find(ParseNumber(name) ? "P" + statement + "_" + name : name);
            if (value == values_.end()) continue;
            expanded.append(text, done, open - done).append(value->second);
            done = close + 1;
        }
        return expanded.append(text, done);
    }

    static std::string FilePath(const std::string& folder, const std::string& name) {
        std::string path = AddBackslash(SystemPath(LinuxPath(folder))) + name;
        for (std::size_t twice; (twice = path.find("\\\\", 1)) != path.npos;) path.erase(twice, 1);
        return path;
    }

    static std::string Place(const std::string& folder, const std::string& name) {
        if (folder.empty() || !IsPlainName(name)) throw Failure(Message::NoPlaceForFile, name);
        return FilePath(folder, name);
    }

    // What an empty value leaves of "[1]\*.*" means the whole drive.
    static std::string Pattern(const std::string& path) {
        const std::string folder = FolderOf(path);
        if (folder.empty() || folder == "\\") throw Failure(Message::NoFolderNamed, path);
        return FilePath(folder, FileNameOf(path));
    }

    std::string Root(const std::string& root) const {
        return root != "HKMU" ? root : run_.allUsers ? "HKLM" : "HKCU";
    }

    // Menus show what lies in their own folder: a name alone, as STARTMENU, is one in it.
    std::string ShortcutFolder(const std::string& folder) const {
        return IsWholePath(folder) ? folder : GetMenuFolder(run_.allUsers) + folder;
    }

    void AddValue(const RegistryPlace& place, const std::string& type, const std::string& value) {
        if (type != "number") return static_cast<void>(contents_.values[place] = RegistryText(value));
        const std::int64_t number = ParseNumber(value).value_or(-1);
        if (number < 0 || number > 0xFFFFFFFF) throw Failure(Message::NoNumber, value);
        contents_.values[place] = RegistryNumber(static_cast<DWORD>(number));
    }

    void AddShortcut(const std::string& statement, const std::string& folder, std::string name,
                     const std::string& program, const std::string& arguments, const std::string& startFolder,
                     std::string description) {
        for (const PackageText& text : run_.shortcuts) {
            if (!EqualNoCase(text.key, statement)) continue;
            name = text.first;
            description = text.second;
        }
        const std::string content = ShortcutText(name, program, arguments, startFolder, description,
                                                 LinuxPath(program) == LinuxPath(run_.keptSetup));
        const std::string digest = DigestOf(content);
        contents_.files[Place(ShortcutFolder(folder), name + ".desktop")] = {digest, true};
        contents_.texts[digest] = content;
    }

    // For all programs of the next session: this user's, or everybody's.
    void AddEnvironment(const std::string& name, const std::string& value) {
        if (!IsVariableName(name)) return contents_.absent.push_back("Set Environment \"" + name + "\"");
        const bool isShared = run_.allUsers && !HasOwnRoot();
        const std::string home = isShared ? "" : HomeFolder();
        if (!isShared && home.empty()) throw Failure(Message::NoHomeFolder, name);
        const std::string content = name + "=\"" + SessionValue(value) + "\"\n";
        const std::string digest = DigestOf(content);
        const std::string folder = isShared ? "/etc/environment.d" : home + "/.config/environment.d";
        contents_.files[Place(folder, name + ".conf")] = {digest, false, !isShared};
        contents_.texts[digest] = content;
    }

    void AddFileType(std::string type, std::string description, const std::string& extension,
                     const std::string& command) {
        for (const PackageText& text : run_.fileTypes) {
            if (!EqualNoCase(text.key, type)) continue;
            type = text.first;
            description = text.second;
            break;
        }
        const std::size_t name = extension.find_first_not_of('.');  // "pag" and ".pag" are the same
        if (name != extension.npos) AddValue({"HKCR", "." + extension.substr(name), ""}, "text", type);
        AddValue({"HKCR", type, ""}, "text", description);
        if (!command.empty()) AddValue({"HKCR", type + "\\shell\\open\\command", ""}, "text", command);
    }

    const PackageRun& run_;
    Values values_;
    std::set<std::string, LessNoCase> switchedOn_;
    Contents contents_;
};

}  // namespace

Contents ChooseContents(const PackageTable& table, const PackageRun& run) {
    Chooser chooser(run);
    for (const PackageRow& row : table.rows) chooser.Add(row);
    return chooser.Take();
}

}  // namespace installer
