// Sites and folders of the web server that comes with other systems. Here there is none to set up.
#include "installer/script/statement.h"

namespace installer {

static void ChangeWebServer(Call& call) {
    call.Fail("This computer has no web server that setup can administer.");
}

static void GetSiteList(Call& call) {
    call.Store(1, "");
    ChangeWebServer(call);
}
static void GetSiteIndex(Call& call) {
    call.Store(2, "0");
    ChangeWebServer(call);
}
static void GetProperty(Call& call) {
    call.Store(6, "!ERROR!");
    ChangeWebServer(call);
}

const Statements& WebServerStatements() {
    constexpr const char* absent = "For the web server of other systems; fails here.";
    static const Parameter site = number("site");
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
    static const Statements rows{
        {.name = "Create IIS Site", .does = absent, .parameters = newSite, .run = ChangeWebServer},
        {.name = "Delete IIS Site", .does = absent, .parameters = {site}, .run = ChangeWebServer},
        {.name = "Control IIS Site",
         .does = absent,
         .parameters = {site, number("action")},
         .run = ChangeWebServer},
        {.name = "Create Virtual Folder", .does = absent, .parameters = folder, .run = ChangeWebServer},
        {.name = "Delete Virtual Folder",
         .does = absent,
         .parameters = {site, normal("folder")},
         .run = ChangeWebServer},
        {.name = "Set IIS Property",
         .does = absent,
         .parameters = {yesNo("of the site"), raw("not used"), site, normal("folder"), normal("property"),
                        normal("value")},
         .run = ChangeWebServer},
        {.name = "Get IIS Property",  // older scripts name the result first
         .does = absent,
         .parameters = {yesNo.Declares()("of the site"), raw("not used"), site, normal("folder"),
                        normal("property"), result("VALUE")},
         .run = GetProperty},
        {.name = "Get IIS Site List", .does = absent, .parameters = {result("SITES")}, .run = GetSiteList},
        {.name = "Get IIS Site Index",
         .does = absent,
         .parameters = {text.Localised(1)("description"), result("SITE")},
         .run = GetSiteIndex},
        {.name = "IIS Anonymous User", .does = absent, .parameters = {result("USER")}, .run = GetSiteList},
    };
    return rows;
}

}  // namespace installer
