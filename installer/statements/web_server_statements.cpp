// Web sites and their folders, served by this machine's lighttpd.
#include <algorithm>

#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "installer/statements/web_sites.h"

namespace installer {

// A script goes on without a web server, and nothing has failed.
static bool CanServe(Call& call) {
    // Comes before whatever reads or changes sites in the handlers below. It uses Tell and not
    // Fail, so the script's author learns the reason while the statement counts as done.
    if (HasWebServer()) return true;
    call.Tell("This computer has no web server that setup can use; the package \"lighttpd\" brings one.");
    return false;
}

// `isDone` is what the changing functions return. A change that did not work is only told and does
// not make the statement fail.
static void TellChange(Call& call, int site, bool isDone) {
    call.Tell("Web site " + std::to_string(site) +
              (isDone ? " is changed." : ": that failed; the system's journal may say why."));
}

// The site's number stands at a different place in different statements: first, third or
// eighteenth.
static int SiteOf(const Call& call, int parameter) {
    return static_cast<int>(call.Number(parameter));
}

// As a property; empty when the script leaves it to the server.
static std::string NumberText(const Call& call, int parameter) {
    // Looks at the text first, since to_string could not give an empty property.
    return call.Text(parameter).empty() ? "" : std::to_string(call.Number(parameter));
}

static void CreateSite(Call& call) {
    if (!CanServe(call)) return;
    constexpr std::int64_t most = 0xFFFF;
    // Read as a text, because "auto" is allowed besides a number.
    const auto wanted = ParseNumber(call.Text(2));
    // "12" means site 12, whether it exists or not. "auto", "0" and "70000" all lead to a new
    // number, as only 1 to 65535 is accepted.
    const int site = wanted && *wanted > 0 && *wanted <= most ? static_cast<int>(*wanted) : NewSiteNumber();
    // Both bindings have the form address:port:host and share address and host. Port 80 and host
    // "shop" without an address give ":80:shop"; a port left out leaves nothing between the two
    // colons.
    const std::string address = call.Text(3) + ":", host = ":" + call.Text(4);
    const bool isLogged = call.IsTrue(9);
    // "-1" stands for any number of connections and takes precedence over the limit in parameter
    // 14.
    IniValues properties{{"ServerComment", call.Text(1)},
                         {"ServerBindings", address + NumberText(call, 5) + host},
                         {"SecureBindings", address + NumberText(call, 6) + host},
                         {"ConnectionTimeout", NumberText(call, 7)},
                         {"AllowKeepAlive", BoolToText(call.IsTrue(8))},
                         {"LogType", isLogged ? "1" : "0"},
                         {"MaxConnections", call.IsTrue(12) ? "-1" : NumberText(call, 14)},
                         {"ServerSize", NumberText(call, 15)}};
    // Only sent when the site is logged; otherwise the LogType of 0 above has to do.
    if (isLogged) properties.emplace_back("DontLog", "FALSE");
    // Does not ask HasWebSection first, unlike the other handlers that change something, because
    // this one also makes the site.
    TellChange(call, site, ChangeWebSection(site, SectionOfSite(site), properties));
}

static void DeleteSite(Call& call) {
    if (!CanServe(call)) return;
    const int site = SiteOf(call, 1);
    // A site that does not exist is passed over without a message, so a script can delete it
    // twice.
    if (HasWebSection(SectionOfSite(site)))
        TellChange(call, site, DeleteWebSection(site, SectionOfSite(site)));
}

static void ControlSite(Call& call) {
    if (!CanServe(call)) return;
    // The order is that of the script's action numbers, 0 to 3, which serve as the index.
    constexpr SiteControl controls[] = {SiteControl::Start, SiteControl::Stop, SiteControl::Pause,
                                        SiteControl::Continue};
    const int site = SiteOf(call, 1);
    const std::int64_t action = call.Number(2);
    if (!HasWebSection(SectionOfSite(site))) return;
    // Checked before the array is read. Any other number, such as 4 or -1, starts the site.
    const bool isKnown = action >= 0 && action < std::ssize(controls);
    TellChange(call, site, ControlWebSite(site, isKnown ? controls[action] : SiteControl::Start));
}

static void GetSiteList(Call& call) {
    // Emptied before the check, so that without a web server the script does not find an older
    // value here.
    call.Store(1, "");
    if (!CanServe(call)) return;
    std::string names;
    // The separator is the text $NEWLINE$ itself and not a line break: sites "A" and "B" give
    // "A$NEWLINE$B". A site without a description adds an empty name.
    for (const int site : WebSites())
        names += (names.empty() ? "" : "$NEWLINE$") +
                 ReadWebProperty(SectionOfSite(site), "ServerComment").value_or("");
    call.Store(1, names);
}

static void GetSiteIndex(Call& call) {
    // The answer for all cases without a match, stored first so that it also holds without a web
    // server.
    call.Store(2, "0");
    if (!CanServe(call)) return;
    const std::string name = call.Text(1);
    // The first match ends the search, so if several sites share a name, the one that WebSites
    // lists first counts. A site that has no description at all matches no name, not even an empty
    // one.
    for (const int site : WebSites())
        if (ReadWebProperty(SectionOfSite(site), "ServerComment") == name)
            return call.Store(2, std::to_string(site));
}

// "protection|application"
static std::pair<std::string, std::string> Halves(const std::string& text) {
    // Without a bar the whole text is the first half and the second is empty. Only the first bar
    // divides, so any further ones stay in the second half.
    const std::size_t end = std::min(text.find('|'), text.size());
    // The limit matters when there is no bar: `end` is the text's size then, and substr throws for
    // a start beyond it.
    return {text.substr(0, end), text.substr(std::min(end + 1, text.size()))};
}

static void CreateFolder(Call& call) {
    if (!CanServe(call)) return;
    // The site comes last here, in parameter 18, after everything that describes the folder.
    const int site = SiteOf(call, 18);
    // A folder is only made in a site that exists; otherwise nothing happens and nothing is told.
    if (!HasWebSection(SectionOfSite(site))) return;
    const auto [protection, application] = Halves(call.Text(9));
    // Only the half before the bar counts, and it is a level: 0 allows no programs, 1 scripts, 2
    // or more also allows executing. "1|4.0" therefore sets AccessScript alone.
    const std::int64_t programs = ParseNumber(Halves(call.Text(10)).first).value_or(0);
    const std::string footer = call.Text(13), section = SectionOfFolder(site, call.Text(1));
    const auto answer = [&](int parameter) { return BoolToText(call.IsTrue(parameter)); };
    // Parameter 7 asks whether to log while the property says not to, so it is the one answer that
    // is turned round.
    IniValues properties{{"Path", call.Text(2)},
                         {"AccessSource", answer(3)},
                         {"AccessRead", answer(4)},
                         {"AccessWrite", answer(5)},
                         {"EnableDirBrowsing", answer(6)},
                         {"DontLog", BoolToText(!call.IsTrue(7))},
                         {"ContentIndexed", answer(8)},
                         {"AccessScript", BoolToText(programs > 0)},
                         {"AccessExecute", BoolToText(programs > 1)},
                         {"EnableDefaultDoc", answer(11)},
                         {"DefaultDoc", call.Text(12)},
                         {"EnableDocFooter", BoolToText(!footer.empty())},
                         {"AuthAnonymous", answer(14)},
                         {"AuthNTLM", answer(15)},
                         {"AuthBasic", answer(16)}};
    // Footer, application and file types are only sent when the script gives them, so that no
    // empty value goes out under these names.
    if (!footer.empty()) properties.emplace_back("DefaultDocFooter", footer);
    if (!application.empty()) properties.emplace_back("AppPoolId", application);
    // The number before the bar decides about this second use of the application's name: "2|Shop"
    // sends it as AppPoolId and AppFriendlyName, "0|Shop" as AppPoolId alone.
    if (ParseNumber(protection).value_or(0) > 0) properties.emplace_back("AppFriendlyName", application);
    if (const std::string types = call.Text(17); !types.empty()) {
        // The new types go behind those that the section already has, joined by a comma, because
        // the property is written as a whole and would otherwise lose them.
        const std::string before = ReadWebProperty(section, "MimeMap").value_or("");
        properties.emplace_back("MimeMap", before.empty() ? types : before + "," + types);
    }
    // All properties go out in one call, so there is one message for the folder and not one for
    // each value.
    TellChange(call, site, ChangeWebSection(site, section, properties));
}

static void DeleteFolder(Call& call) {
    if (!CanServe(call)) return;
    const int site = SiteOf(call, 1);
    const std::string section = SectionOfFolder(site, call.Text(2));
    // As with a site, a folder that is not there is passed over in silence.
    if (HasWebSection(section)) TellChange(call, site, DeleteWebSection(site, section));
}

// Parameter 1 chooses between the site itself and one of its folders; for the site the folder's
// name in parameter 4 is not read. Setting and getting share this, so both rows have to keep these
// parameters in the same places.
static std::string SectionWithProperty(const Call& call) {
    const int site = SiteOf(call, 3);
    return call.IsTrue(1) ? SectionOfSite(site) : SectionOfFolder(site, call.Text(4));
}

static void SetProperty(Call& call) {
    if (!CanServe(call)) return;
    const std::string section = SectionWithProperty(call), name = call.Text(5);
    // A property's name must be made of one or more plain letters and digits; with any other name
    // the statement does nothing and tells nothing. The ranges are written out because isalnum
    // depends on the locale and is undefined for negative chars.
    const bool isName = !name.empty() && std::ranges::all_of(name, [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
    });
    // Only changes sections that exist. A misspelt folder does not make a new one.
    if (isName && HasWebSection(section))
        TellChange(call, SiteOf(call, 3), ChangeWebSection(SiteOf(call, 3), section, {{name, call.Text(6)}}));
}

static void GetProperty(Call& call) {
    const std::string none = "!ERROR!";
    // Stored first, so it also stays as the answer without a web server. A property that exists
    // but is empty gives an empty text, which a script can tell from this one.
    call.Store(6, none);
    if (CanServe(call))
        call.Store(6, ReadWebProperty(SectionWithProperty(call), call.Text(5)).value_or(none));
}

// Does not ask CanServe, so the variable is set on a computer without a web server too.
static void GetAnonymousUser(Call& call) {
    call.Store(1, WebServersUser());
}

const Statements& WebServerStatements() {
    // Has to stand before `folder`, which takes a copy of it as its last entry.
    static const Parameter site = number("site");
    // CreateSite asks for these by position. The entry that is not used holds place 13, so that
    // the most connections stay at 14 and the size at 15.
    static const std::vector<Parameter> newSite{text.Localised(1)("description"),
                                                normal("site"),  // a new one when it is no number
                                                normal("address"),
                                                normal("host name"),
                                                number("port"),
                                                number("secure port"),
                                                number("time-out"),
                                                yesNo("keeps connections"),
                                                yesNo("log"),
                                                yesNo("active pages"),
                                                yesNo("programs"),
                                                yesNo("any number of connections"),
                                                raw("not used"),
                                                number("most connections"),
                                                number("size")};
    // Eighteen entries in the order in which CreateFolder counts them; one more in the middle
    // would shift each number after it there.
    static const std::vector<Parameter> folder{text.Localised(1)("folder"),
                                               path("where it lies"),
                                               yesNo("source access"),
                                               yesNo("read"),
                                               yesNo("write"),
                                               yesNo("browse"),
                                               yesNo("log"),
                                               yesNo("search index"),
                                               normal("protection|application"),
                                               normal("programs|version of the active pages"),
                                               yesNo("has a first page"),
                                               text.Localised(2)("first page"),
                                               text.Localised(3)("footer"),
                                               yesNo("for all"),
                                               yesNo("log-on by the network"),
                                               yesNo("log-on by name and password"),
                                               normal("file types"),
                                               site};
    // Scripts are matched by these names, so a changed name makes the statement unknown to scripts
    // that already use it.
    static const Statements rows{
        {.name = "Create IIS Site",
         .does = "Makes a web site, or changes the one with that number; \"auto\" makes another one each "
                 "time, also in an upgrade. \"Control IIS Site\" starts it. It needs the package "
                 "\"lighttpd\"; without it these statements do nothing. Without an address it answers this "
                 "computer alone. Secure ports, log-ons and pages that are programs are only kept, for \"Get "
                 "IIS Property\".",
         .parameters = newSite,
         .run = CreateSite},
        {.name = "Delete IIS Site",
         .does = "Stops and removes a web site, but none of its files.",
         .parameters = {site},
         .run = DeleteSite},
        {.name = "Control IIS Site",
         .does = "Actions: 0 start, 1 stop, 2 pause, 3 continue.",
         .parameters = {site, number("action")},
         .run = ControlSite},
        {.name = "Create Virtual Folder",
         .does = "Shows a folder in a web site, or its first one without a name. It stays closed unless it "
                 "may be read by all, without a log-on.",
         .parameters = folder,
         .run = CreateFolder},
        {.name = "Delete Virtual Folder",
         .does = "Shows it no longer.",
         .parameters = {site, normal("folder")},
         .run = DeleteFolder},
        {.name = "Set IIS Property",
         .does = "Changes what the statements above have set, or keeps a value: ServerComment, "
                 "ServerBindings, Path, AccessRead.",
         .parameters = {yesNo("of the site"), raw("not used"), site, normal("folder"), normal("property"),
                        normal("value")},
         .run = SetProperty},
        {.name = "Get IIS Property",  // older scripts name the result first
         .does = "Such a value, or !ERROR!.",
         .parameters = {yesNo.Declares()("of the site"), raw("not used"), site, normal("folder"),
                        normal("property"), result("VALUE")},
         .run = GetProperty},
        {.name = "Get IIS Site List",
         .does = "The names of all sites, a line each.",
         .parameters = {result("SITES")},
         .run = GetSiteList},
        {.name = "Get IIS Site Index",
         .does = "The number of the site with that name, or 0.",
         .parameters = {text.Localised(1)("description"), result("SITE")},
         .run = GetSiteIndex},
        {.name = "IIS Anonymous User",
         .does = "The account under which web sites read their files.",
         .parameters = {result("USER")},
         .run = GetAnonymousUser},
    };
    return rows;
}

}  // namespace installer
