/*
 * Keeps web sites as sections of one settings file and has lighttpd serve each as a unit of its
 * own. A change goes into sites.ini first; Update then writes the site's whole configuration from
 * it, adds the unit if there is none and restarts the site if it runs. Questions about sites are
 * answered from sites.ini too, so the configuration files are output only: what is edited in them
 * by hand is gone after the next change.
 */
#include "installer/statements/web_sites.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <map>

#include "installer/script/files.h"
#include "installer/script/texts.h"
#include "installer/script/variables.h"
#include "platform/com/units.h"
#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/machine.h"
#include "platform/system/paths.h"
#include "platform/system/processes.h"
#include "platform/system/sync.h"
#include "platform/system/text.h"

namespace installer {

namespace {

constexpr const char* serversUser = "www-data";

std::string FindServer() {
    const std::string found = FindProgram("lighttpd");
    return found.empty() ? FindProgram("/usr/sbin/lighttpd") : found;  // where users have no PATH to
}

// Under two names: where a user's own settings file says nothing, that of all users with its name would count.
std::string Folder() {
    return AreForMachine() ? "/etc/scanning/web/" : RootFolder() + "/websites/";
}
std::string SettingsFile() {
    return Folder() + "sites.ini";
}
std::string ConfigurationFile(int site) {
    return Folder() + std::to_string(site) + ".conf";
}
std::string UnitOf(int site) {
    return "scanning-web-" + std::to_string(site) + ".service";
}
std::string UnitFile(int site) {
    return UnitManagers().front().folder + UnitOf(site);
}

bool Control(const std::string& command) {
    return ControlUnits(UnitManagers().front(), command);
}

// Letter case doesn't count, as in all settings files.
bool IsBelow(const std::string& section, const std::string& upper) {
    // The slash takes part in the comparison: "1/Rooms" isn't below "1/Root", and "1/Root" isn't
    // below itself. Callers who want the section too test for equality.
    return EqualNoCase(section.substr(0, upper.size() + 1), upper + "/");
}

// --- The configuration of one site ---

// A text in it has no sign for quotes, backslashes and line ends. What no file is called takes their place.
std::string Quoted(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        const bool isPlain = static_cast<unsigned char>(c) >= ' ' && c != '"' && c != '\\' && c != '\x7F';
        quoted += isPlain ? std::string(1, c) : "\uFFFD";
    }
    return quoted + "\"";
}

std::string QuotedList(const Texts& texts) {
    std::string list;
    for (const std::string& text : texts) list += (list.empty() ? " " : ", ") + Quoted(text);
    return "(" + list + " )";
}

// Inside of a pattern, for these very letters.
std::string Pattern(std::string_view text) {
    // A dot becomes a code, so "v1.2" gives "v1\x2e2". So do quotes and backslashes, and the
    // result can stand between quotes without Quoted.
    std::string pattern;
    for (const char c : text) {
        char code[8];
        std::snprintf(code, sizeof(code), "\\x%02x", static_cast<unsigned char>(c));
        const bool isPlain =
            c < 0 || c == '/' || (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
        pattern += isPlain ? std::string(1, c) : code;
    }
    return pattern;
}

struct Properties {
    std::string section;

    std::string Text(const char* name) const { return ReadWebProperty(section, name).value_or(""); }
    bool Is(const char* name) const { return IsTrueText(Text(name)); }
    // 0 stands for missing, unreadable and out of range alike: 65535 comes back as it is, 65536 as
    // 0. SiteText then leaves the line out.
    int Number(const char* name) const {
        const auto value = ParseNumber(Text(name));
        return value && *value > 0 && *value <= 0xFFFF ? static_cast<int>(*value) : 0;
    }
};

// Files are known by their ends: those of this machine's list, and a folder's own, "htm=text/html,.log=text/plain".
std::string TypesText(const std::string& own) {
    std::map<std::string, std::string> types;  // the server takes none twice, whatever its letter case
    for (const std::string& line : ReadLines("/etc/mime.types").value_or(Texts())) {
        const Texts words = line.starts_with('#') ? Texts() : SplitCommandLine(line);
        for (std::size_t i = 1; i < words.size(); ++i) types[ToLower("." + words[i])] = words[0];
    }
    // After the machine's list, so that a folder's own type replaces the one for the same end.
    for (const std::string& entry : SplitDelimitedText(own)) {
        // In ".log=text/plain" start is 1 and sign 4, which leaves "log"; in "htm=text/html" they
        // are 0 and 3. An entry without a sign is all end; "." and "=text/plain" have none and are
        // skipped.
        const std::size_t start = entry.starts_with('.'), sign = std::min(entry.find('='), entry.size());
        const std::string type = sign < entry.size() ? entry.substr(sign + 1) : "application/octet-stream";
        if (sign > start) types[ToLower("." + entry.substr(start, sign - start))] = type;
    }
    std::string text = "mimetype.assign = (\n";
    for (const auto& [end, type] : types) text += "  " + Quoted(end) + " => " + Quoted(type) + ",\n";
    return text + ")\n";
}

// "127.0.0.1:8080:intranet": the address, which may hold colons itself, the port and the host's name
struct Binding {
    explicit Binding(const std::string& text) {
        const std::size_t second = std::min(text.rfind(':'), text.size());
        const std::size_t first = second ? text.rfind(':', second - 1) : text.npos;
        if (first == text.npos) return;
        if (first > 0) address = text.substr(0, first);
        if (address.find(':') != address.npos && address[0] != '[') address = "[" + address + "]";
        const auto number = ParseNumber(text.substr(first + 1, second - first - 1));
        if (number && *number > 0 && *number <= 0xFFFF) port = static_cast<int>(*number);
        host = text.substr(second + 1);
    }

    std::string address = "127.0.0.1";  // others reach a site only if its script says so
    int port = 80;
    std::string host;
};

// All is closed that no folder opens. Programs don't run here, and nobody is to read them.
constexpr const char* siteText = R"(# Written by setups, from sites.ini.
server.modules = ( "mod_access", "mod_alias", "mod_redirect", "mod_accesslog" )
server.bind = %s
server.port = %d
server.document-root = %s
url.access-deny = ( "" )
static-file.exclude-extensions = ( ".asp", ".aspx", ".asa", ".asax", ".asmx", ".ashx", ".config", ".php", ".pl", ".cgi" )
)";

std::string SiteText(const Properties& site) {
    const Binding binding(site.Text("ServerBindings"));
    const std::string pages = Properties{site.section + "/Root"}.Text("Path");
    std::string text = FillIn(siteText, {Quoted(binding.address), binding.port,
                                         Quoted(pages.empty() ? "/nonexistent" : LinuxPath(pages))});
    if (geteuid() == 0) text += FillIn("server.username = \"%s\"\n", {serversUser});
    if (const int most = site.Number("MaxConnections"))
        text += FillIn("server.max-connections = %d\n", {most});
    if (const int seconds = site.Number("ConnectionTimeout"))
        text += FillIn("server.max-read-idle = %d\nserver.max-keep-alive-idle = %d\n", {seconds, seconds});
    if (!site.Is("AllowKeepAlive")) text += "server.max-keep-alive-requests = 0\n";
    return text + TypesText("");
}

// For "/help" the pattern takes /help and /help/a.htm, but not /helpdesk; for the first folder,
// whose name is empty, it takes every path. The block is left open for FolderText to go on with.
constexpr const char* folderText = R"text($HTTP["url"] =~ "^%s(/|$)" {
  url.access-deny = %s
  index-file.names = %s
  dir-listing.activate = "%s"
  accesslog.use-syslog = "%s"
)text";
// Closes the folder's block and opens one for its bare name: /help is sent on to /help/, so that
// relative links lead into the folder. Both sides of the alias end in a slash, so that what
// follows it is simply appended.
constexpr const char* elsewhereText = R"text(  alias.url = ( %s => %s )
}
$HTTP["url"] =~ "^%s$" {
  url.redirect = ( "" => "${url.path}/" )
)text";

std::string FolderText(const Properties& site, const Properties& folder, const std::string& name) {
    // Who has to give his name stays outside: the server knows nobody's password. No path would mean the whole disk.
    const std::string path = RemoveBackslash(folder.Text("Path"));
    const bool isOpen = !path.empty() && folder.Is("AccessRead") && folder.Is("AuthAnonymous");
    const bool isLogged = site.Text("LogType") == "1" && !site.Is("DontLog") && !folder.Is("DontLog");
    const auto answer = [](bool isOn) { return isOn ? "enable" : "disable"; };
    const Texts first =
        folder.Is("EnableDefaultDoc") ? SplitDelimitedText(folder.Text("DefaultDoc")) : Texts();
    // The closed answer is written out as well, since an inner folder would otherwise take over
    // the outer one's. The empty text is the end of every path and denies them all; the empty list
    // lifts that.
    std::string text = FillIn(folderText, {Pattern(name), isOpen ? "( )" : "( \"\" )", QuotedList(first),
                                           answer(folder.Is("EnableDirBrowsing")), answer(isLogged)});
    // Has to come before elsewhereText, which ends this block; after it the types would land in
    // the one for the redirection.
    if (const std::string types = folder.Text("MimeMap"); !types.empty()) text += TypesText(types);
    if (!name.empty())
        text += FillIn(elsewhereText, {Quoted(name + "/"), Quoted(LinuxPath(path) + "/"), Pattern(name)});
    return text + "}\n";
}

// Later blocks win over earlier ones, and the order rests on that: the site closes everything, its
// folders open theirs, and the host comes last. For "1/Root/help" the folder's name is "/help",
// for "1/Root" it is empty.
std::string ConfigurationOf(int site) {
    const std::string section = SectionOfSite(site), root = section + "/Root";
    Texts folders;
    for (const std::string& each : ReadIniSections(SettingsFile().c_str()))
        if (EqualNoCase(each, root) || IsBelow(each, root)) folders.push_back(each);
    std::ranges::sort(folders);  // the inner ones last: they count
    std::string text = SiteText({section});
    for (const std::string& folder : folders)
        text += FolderText({section}, {folder}, folder.substr(root.size()));
    // A site with a host's name denies requests for other names, even in open folders. "intranet"
    // and "INTRANET:8080" both pass, because browsers add an unusual port.
    const std::string host = Binding(ReadWebProperty(section, "ServerBindings").value_or("")).host;
    if (!host.empty())
        text +=
            "$HTTP[\"host\"] !~ \"(?i)^" + Pattern(host) + "(:[0-9]+)?$\" { url.access-deny = ( \"\" ) }\n";
    return text;
}

// The colon keeps the manager from replacing dollar signs in the paths by variables. -D keeps the
// server in the foreground, so that the process the manager started is the server itself.
constexpr const char* serviceText = R"([Unit]
Description=Web site %d
After=network.target
[Service]
ExecStart=:%s -D -f %s
[Install]
WantedBy=%s
)";

// Stops at the first step that fails. The manager has to read its units again before it can enable
// the new one; enabling alone doesn't start the site.
bool WriteService(int site) {
    const std::string file = UnitFile(site);
    const std::string text =
        FillIn(serviceText, {site, QuotedInUnit(FindServer()), QuotedInUnit(ConfigurationFile(site)),
                             UnitManagers().front().target});
    return WriteWholeFile(file, text) && chmod(file.c_str(), 0644) == 0 && Control("daemon-reload") &&
           Control("enable " + UnitOf(site));
}

// An existing unit stays as it is, for it names only the configuration's path and not its
// contents. try-restart leaves a stopped site stopped.
bool Update(int site) {
    return WriteWholeFile(ConfigurationFile(site), ConfigurationOf(site)) &&
           (FileExists(UnitFile(site)) || WriteService(site)) && Control("try-restart " + UnitOf(site));
}

}  // namespace

bool HasWebServer() {
    return !FindServer().empty();
}

std::string WebServersUser() {
    if (!HasWebServer()) return "";
    char name[256] = "";
    DWORD size = sizeof(name);
    GetUserName(name, &size);
    return geteuid() == 0 ? serversUser : name;
}

std::vector<int> WebSites() {
    std::vector<int> sites;
    for (const std::string& section : ReadIniSections(SettingsFile().c_str()))
        if (const auto number = ParseNumber(section)) sites.push_back(static_cast<int>(*number));
    return sites;
}

// The lowest free number: with sites 1 and 3 it is 2. Nothing is reserved, so asking twice gives
// the same number until a property is written.
int NewSiteNumber() {
    int number = 1;
    while (HasWebSection(SectionOfSite(number))) ++number;
    return number;
}

std::string SectionOfSite(int site) {
    return std::to_string(site);
}

// The slash is written only when a name follows: "/docs\help/" becomes "1/Root/docs/help" for site
// 1, and an empty folder or "/" becomes "1/Root".
std::string SectionOfFolder(int site, const std::string& folder) {
    std::string section = SectionOfSite(site) + "/Root";
    bool isNew = true;
    for (const char c : folder) {
        const bool isSlash = c == '/' || c == '\\';
        if (!isSlash && isNew) section += '/';
        if (!isSlash) section += c;
        isNew = isSlash;
    }
    return section;
}

bool HasWebSection(const std::string& section) {
    return !ReadIniKeys(section.c_str(), SettingsFile().c_str()).empty();
}

std::optional<std::string> ReadWebProperty(const std::string& section, const std::string& name) {
    const std::string none = "\n";  // as no value is
    const std::string value = ReadIniText(section.c_str(), name.c_str(), none, SettingsFile().c_str());
    return value == none ? std::nullopt : std::optional(value);
}

bool ChangeWebSection(int site, const std::string& section, const IniValues& properties) {
    IniValues lines;
    for (const auto& [name, value] : properties) {
        std::string line;  // as scripts write it, who will read it
        for (const std::string& part : SplitLines(value)) line += (line.empty() ? "" : "$NEWLINE$") + part;
        lines.emplace_back(name, line);
    }
    return ForceFolder(Folder()) && WriteIniValues(section.c_str(), lines, SettingsFile().c_str()) &&
           Update(site);
}

bool DeleteWebSection(int site, const std::string& section) {
    const std::string file = SettingsFile();
    for (const std::string& each : ReadIniSections(file.c_str()))
        if (EqualNoCase(each, section) || IsBelow(each, section))
            WritePrivateProfileString(each.c_str(), nullptr, nullptr, file.c_str());
    // For a folder the rest of the site is written anew; for the site itself Update would bring
    // back the files that are about to go.
    if (section != SectionOfSite(site)) return Update(site);
    // Before the unit's file goes, as the manager needs it to disable the site. A failure is kept
    // for the answer, and the files go all the same.
    const bool isGone = Control("disable --now " + UnitOf(site));
    unlink(UnitFile(site).c_str());
    unlink(ConfigurationFile(site).c_str());
    return Control("daemon-reload") && isGone;
}

bool ControlWebSite(int site, SiteControl control) {
    const std::string unit = UnitOf(site);
    if (control == SiteControl::Stop) return Control("stop " + unit);
    // A service can't pause, but its process can.
    const char* const signal = control == SiteControl::Pause ? "STOP " : "CONT ";
    if (!Control("start " + unit)) return false;
    constexpr DWORD start = 500;  // milliseconds; by then it has given up if another server has its port
    Sleep(start);
    return Control("is-active " + unit) && Control(std::string("kill --signal=") + signal + unit);
}

}  // namespace installer
