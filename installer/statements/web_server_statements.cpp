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
    static const std::vector<Parameter> site{
        text.Localised(1),  // description
        number,             // site; a new one when it is none
        normal,             // address
        normal,             // host name
        number,             // port
        number,             // secure port
        number,             // time-out
        yesNo,              // keeps connections
        yesNo,              // log
        yesNo,              // active pages
        yesNo,              // programs
        yesNo,              // any number of connections
        raw,                // not used
        number,             // most connections
        number,             // size
    };
    static const std::vector<Parameter> folder{
        text.Localised(1),  // folder of the site
        path,               // where it lies
        yesNo,              // source access
        yesNo,              // read
        yesNo,              // write
        yesNo,              // browse
        yesNo,              // log
        yesNo,              // search index
        normal,             // protection|application
        normal,             // programs|version of the active pages
        yesNo,              // has a first page
        text.Localised(2),  // the first page
        text.Localised(3),  // footer
        yesNo,              // for all
        yesNo,              // log-on by the network
        yesNo,              // log-on by name and password
        normal,             // file types
        number,             // site
    };
    static const Statements rows{
        {.name = "Create IIS Site", .parameters = site, .run = ChangeWebServer},
        {.name = "Delete IIS Site", .parameters = {number}, .run = ChangeWebServer},
        {.name = "Control IIS Site", .parameters = {number, number}, .run = ChangeWebServer},
        {.name = "Create Virtual Folder", .parameters = folder, .run = ChangeWebServer},
        {.name = "Delete Virtual Folder", .parameters = {number, normal}, .run = ChangeWebServer},
        {.name = "Set IIS Property",
         .parameters = {yesNo, raw, number, normal, normal, normal},
         .run = ChangeWebServer},
        {.name = "Get IIS Property",  // older scripts name the result first
         .parameters = {yesNo.Declares(), raw, number, normal, normal, result},
         .run = GetProperty},
        {.name = "Get IIS Site List", .parameters = {result}, .run = GetSiteList},
        {.name = "Get IIS Site Index", .parameters = {text.Localised(1), result}, .run = GetSiteIndex},
        {.name = "IIS Anonymous User", .parameters = {result}, .run = GetSiteList},
    };
    return rows;
}

}  // namespace installer
