/*
 * Makes the text of desktop entries, which menus and file managers read, and of commands for
 * terminals. Text passes two levels of escaping: Word quotes one word of a command line, Command
 * joins the words, and Entry escapes the whole value for the file. CommandText needs only the
 * first level and undoes its doubled percent signs. Nothing is written to disk here; the callers
 * get text.
 */
#include "installer/script/menu_entry.h"

#include <algorithm>
#include <string_view>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/shell.h"
#include "platform/system/text.h"

namespace installer {

// A line break in a value would end it and make the rest a line of its own. Each character becomes
// one space, so "\r\n" gives two.
std::string OneLine(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
    return text;
}

namespace {

// A value in such a file.
std::string Entry(const std::string& name, const std::string& value) {
    std::string text = name + "=";
    for (const char c : OneLine(value)) text += c == '\\' ? "\\\\" : c == '\t' ? "\\t" : std::string(1, c);
    return text + "\n";
}

std::string Word(const std::string& word, bool isQuoted = true) {
    // An empty word needs its quotes, or it would vanish from the command. Whatever gets a
    // backslash below is also in this list, so it stands in quotes.
    isQuoted = isQuoted || word.empty() || word.find_first_of(" \t\n\"'\\><~|&;$*?#()`") != word.npos;
    std::string text = isQuoted ? "\"" : "";
    for (const char c : word) {
        if (std::string_view("\"`$\\").find(c) != std::string_view::npos) text += '\\';
        // A single percent sign starts a field code such as %f, so "50%" becomes "50%%".
        text.append(c == '%' ? 2 : 1, c);
    }
    return isQuoted ? text + '"' : text;
}

// The program needs to know a root folder that isn't the usual one.
std::string Command(const std::string& program, const std::string& arguments, bool opensFiles) {
    std::string command = Word(program);
    if (HasOwnRoot()) command = "env " + Word("SCANNING_ROOT=" + RootFolder()) + " " + command;
    bool takesFile = false;
    for (const std::string& word : SplitCommandLine(arguments)) {
        // Only a word that is "%1" as a whole stands for the file; without one, the file is added
        // at the end.
        const bool isFile = opensFiles && EqualNoCase(word, "%1");
        command += " " + (isFile ? "%f" : Word(word, false));
        takesFile |= isFile;
    }
    return opensFiles && !takesFile ? command + " %f" : command;
}

}  // namespace

std::string MenuEntryText(const MenuEntry& entry, bool isSetup, bool isDocument) {
    const std::string program = LinuxPath(entry.program);
    std::string text = "[Desktop Entry]\nType=Application\nIcon=scanner\n" + Entry("Name", entry.name);
    text +=
        Entry("Exec", isDocument ? "xdg-open " + Word(IsWebAddress(entry.program) ? entry.program : program)
                                 : Command(program, entry.arguments, !entry.opens.empty()));
    if (isSetup) text += Entry("TryExec", program);  // no place in the menus of those who can't start it
    if (!entry.workingFolder.empty()) text += Entry("Path", LinuxPath(entry.workingFolder));
    if (!entry.opens.empty()) text += "NoDisplay=true\n" + Entry("MimeType", entry.opens + ";");
    if (!entry.description.empty()) text += Entry("Comment", entry.description);
    if (entry.opens.empty()) text += "Categories=Graphics;Scanning;\n";  // where menus sort by them
    // Groups of three: language, name, description. An incomplete last group is left out, and a
    // repeated language keeps its first name.
    const std::vector<std::string>& others = entry.others;
    for (std::size_t i = 0; i + 2 < others.size(); i += 3) {
        const std::string language = "[" + others[i] + "]";
        if (text.find("\nName" + language) != text.npos) continue;  // as another country writes it
        text += Entry("Name" + language, others[i + 1]);
        if (!others[i + 2].empty()) text += Entry("Comment" + language, others[i + 2]);
    }
    return text;
}

bool IsForCommands(const std::string& folder) {
    const std::string place = LinuxPath(folder);
    return place == "/usr/local/bin" || place == HomeFolder() + "/.local/bin";
}

std::string CommandText(const MenuEntry& entry) {
    const bool isFound = !FolderOf(entry.program).empty();
    const std::string program = isFound ? LinuxPath(entry.program) : FindProgram(entry.program);
    if (program.empty() || SplitCommandLine(entry.arguments).empty()) return program;
    // A script knows no field codes, so doubled percent signs become single again. "$@" hands on
    // what was typed after the command's name.
    return "exec " + ReplaceText(Command(program, entry.arguments, false), "%%", "%", false) + " \"$@\"";
}

}  // namespace installer
