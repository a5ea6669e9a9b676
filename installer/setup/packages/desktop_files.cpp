/*
 * Turns a product's data into what Linux sessions and desktops read: values for environment files,
 * descriptions of kinds of files, refreshed desktop databases, and links or small scripts for
 * terminals. The functions share no state. SessionValue relies on SessionName and
 * WithEarlierValues to write variables in the form that the session expands. RefreshDesktopLists
 * has to run after the files have changed, because it decides by what the folders hold then.
 * ChangeCommands compares two sets of commands and removes an old one only where it is still
 * exactly what was made.
 */
#include "installer/setup/packages/desktop_files.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <span>
#include <string_view>
#include <system_error>

#include "installer/script/files.h"
#include "installer/script/machine.h"
#include "installer/script/programs.h"
#include "installer/script/texts.h"
#include "installer/setup/packages/transaction.h"
#include "platform/system/descriptor.h"
#include "platform/system/files.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace installer {

// --- Variables of the session ---

std::string SessionName(const std::string& name) {
    return EqualNoCase(name, "PATH") ? "PATH" : name;
}

// "%NAME%" is the value that the variable has already.
static std::string WithEarlierValues(const std::string& text) {
    std::string value;
    for (std::size_t at = 0; at < text.size(); ++at) {
        // A "%" without a partner, or with no name up to the next one, is copied as it is. In "100
        // % of %HOME%" the first pair holds " of ", so the search starts again and finds HOME at
        // the second "%".
        const std::size_t end = text[at] == '%' ? text.find('%', at + 1) : text.npos;
        if (end != text.npos && IsVariableName(text.substr(at + 1, end - at - 1))) {
            value += "${" + SessionName(text.substr(at + 1, end - at - 1)) + "}";
            at = end;
            continue;
        }
        // The value stands between double quotes in the file, so these three get a backslash; "$"
        // is doubled, which keeps "$5" from being expanded.
        if (std::string_view("\"\\`").find(text[at]) != std::string_view::npos) value += '\\';
        if (text[at] == '$') value += '$';
        if (text[at] != '\r') value += text[at];
    }
    return value;
}

// What a list that isn't set holds all the same.
static constexpr std::pair<std::string_view, const char*> usualLists[] = {
    {"XDG_DATA_DIRS", "/usr/local/share:/usr/share"}, {"XDG_CONFIG_DIRS", "/etc/xdg"}, {"MANPATH", ""}};

std::string SessionValue(const std::string& text) {
    Texts parts = SplitDelimitedText(text, ';');
    std::erase(parts, "");  // as behind "C:\Tools;"
    if (parts.empty()) return text;
    std::string list;
    bool isOpen = false;  // the next part needs a ":" in front
    for (const std::string& part : parts) {
        const std::string name = part.size() > 2 && part.front() == '%' && part.back() == '%'
                                     ? SessionName(part.substr(1, part.size() - 2))
                                     : "";
        if (!IsVariableName(name)) {
            // One part that is neither a variable nor a whole path makes the text no list at all:
            // "in %path%" becomes "in ${PATH}", and semicolons stay.
            if (!IsWholePath(part)) return WithEarlierValues(text);
            list += (isOpen ? ":" : "") + WithEarlierValues(ShownPath(part));
            isOpen = true;
            continue;
        }
        const auto* const usual =
            std::ranges::find(usualLists, name, &std::pair<std::string_view, const char*>::first);
        // A variable alone needs no colon. One of the usual lists gets its default by ":-", as in
        // "${XDG_DATA_DIRS:-/usr/local/share:/usr/share}", for setting it would otherwise hide the
        // places that hold while it is unset.
        if (parts.size() == 1 || usual != std::end(usualLists)) {
            const std::string other = parts.size() == 1 ? "" : std::string(":-") + usual->second;
            list += (isOpen ? ":${" : "${") + name + other + "}";
            isOpen = true;
        } else {
            // The colon is inside the expansion and goes when the variable is unset:
            // "${PATH:+${PATH}:}" in front of a path, "${PATH:+:${PATH}}" behind one.
            list += isOpen ? "${" + name + ":+:${" + name + "}}" : "${" + name + ":+${" + name + "}:}";
        }
    }
    return list;
}

// --- Kinds of files ---

std::string KnownKind(const std::string& extension) {
    const Texts lines = ReadLines("/usr/share/mime/globs2").value_or(Texts());  // "50:image/tiff:*.tif"
    for (const std::string& line : lines) {
        // For "50:image/tiff:*.tif" this gives 3 and 14. A line without a second colon gives 0 for
        // the pattern, as npos + 1 does, and fails the test below.
        const std::size_t kind = line.find(':') + 1, pattern = line.find(':', kind) + 1;
        if (pattern > kind &&
            EqualNoCase(line.substr(pattern, line.find(':', pattern) - pattern), "*." + extension))
            return line.substr(kind, pattern - 1 - kind);
    }
    return "";
}

std::string KindText(const std::string& kind, const std::string& description, const std::string& extension) {
    const auto plain = [](const std::string& text) {
        std::string escaped;
        for (const char c : text)
            escaped += c == '&' ? "&amp;" : c == '<' ? "&lt;" : c == '"' ? "&quot;" : std::string(1, c);
        return escaped;
    };
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
           "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n  <mime-type "
           "type=\"" +
           plain(kind) + "\">\n    <comment>" + plain(description) + "</comment>\n    <glob pattern=\"*." +
           plain(extension) + "\"/>\n  </mime-type>\n</mime-info>\n";
}

// --- The desktop's lists ---

static bool Holds(const std::string& folder, const char* pattern) {
    return !FindAllFiles(folder + pattern, false, false).empty();
}

// The lists are as readable as their folder, whatever the user's umask, and nobody else changes what opens files.
static void Refresh(const char* tool, const std::string& folder) {
    // The tool inherits this mask. A folder with 0755 gives 022, one with 0700 gives 077, so the
    // lists of a private folder stay private.
    const mode_t mask = umask(022 | (~AccessOf(LinuxPath(folder)).rights & 0777));
    ShellExecuteWait(tool, QuoteArgument(LinuxPath(folder)), false, true);
    umask(mask);
}

void RefreshDesktopLists(const Folders& changed, const Folders& own) {
    for (const std::string& folder : changed) {
        if (folder.ends_with("\\applications\\")) {
            // `changed` has closing backslashes, `own` has none. The tool is skipped only when the
            // product's own folder holds no more entries; then its cache goes, too.
            if (Holds(folder, "*.desktop") || !own.contains(RemoveBackslash(folder)))
                Refresh("update-desktop-database", folder);
            else
                DeleteFile((folder + "mimeinfo.cache").c_str());
        }
        if (!folder.ends_with("\\mime\\packages\\")) continue;
        // Two levels up: from "...\mime\packages\" to "...\mime", where the tool puts its lists
        // beside the packages.
        const std::string around = RemoveBackslash(FolderOf(RemoveBackslash(folder)));
        if (Holds(folder, "*.xml") || !own.contains(around)) {
            Refresh("update-mime-database", around);
            continue;
        }
        for (const std::string& list : ListSubfolders(around, false))
            if (!EqualNoCase(list + "\\", folder)) RemoveFolderTree(list);
        DeleteFolderContents(around, false);
    }
}

// --- Commands for terminals ---

// Of a command with arguments; others are links to their programs.
static std::string ScriptOf(const std::string& command) {
    return command.starts_with("exec ") ? "#!/bin/sh\n" + command + "\n" : "";
}

static bool IsCommand(const std::string& place, const std::string& command) {
    std::error_code error;
    const bool isLink = std::filesystem::is_symlink(place, error);
    if (const std::string script = ScriptOf(command); !script.empty())
        return !isLink && ReadWholeFile(ExactPath(place)) == script;
    return isLink && std::filesystem::read_symlink(place, error) == command;
}

static std::error_code MakeCommand(const std::string& place, const std::string& command) {
    std::error_code error;
    const std::string script = ScriptOf(command);
    if (script.empty()) {
        std::filesystem::create_symlink(command, place, error);
        return error;
    }
    // O_EXCL fails on whatever is there, even a dangling link, so nothing is overwritten. The
    // fchmod gives 0755 despite the umask.
    const Descriptor file(open(place.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0755));
    const bool isWritten =
        file >= 0 && fchmod(file, 0755) == 0 && WriteAll(file, std::as_bytes(std::span(script)));
    return isWritten ? error : std::error_code(errno, std::generic_category());
}

void ChangeCommands(const Commands& before, const Commands& after,
                    const std::function<void(const std::string& problem)>& tell) {
    for (const auto& [link, program] : after)
        ForceFolder(FolderOf(link), {.canRead = true, .cantWrite = true});
    HeldFolders folders;
    std::error_code error;
    const auto isThere = [&](const std::string& file, const std::string& command) {
        return IsCommand(folders.Name(LinuxPath(file)), command);
    };
    // Old commands go first, so that a changed one finds its place free. What somebody has altered
    // since doesn't match and stays.
    for (const auto& [file, command] : before) {
        const auto now = after.find(file);
        const bool isKept = now != after.end() && now->second == command;
        if (!isKept && isThere(file, command)) std::filesystem::remove(folders.Name(LinuxPath(file)), error);
    }
    for (const auto& [file, command] : after) {
        // A command in the product's own program folder would be a link to itself, in the place of
        // the program.
        if (isThere(file, command) || LinuxPath(file) == command) continue;
        error = MakeCommand(folders.Name(LinuxPath(file)), command);
        if (error) tell("There is no command \"" + ShownPath(file) + "\": " + error.message());
    }
}

}  // namespace installer
