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
    static const Statements rows{
        {.name = "Create IIS Site", .run = ChangeWebServer},
        {.name = "Delete IIS Site", .run = ChangeWebServer},
        {.name = "Control IIS Site", .run = ChangeWebServer},
        {.name = "Create Virtual Folder", .run = ChangeWebServer},
        {.name = "Delete Virtual Folder", .run = ChangeWebServer},
        {.name = "Set IIS Property", .run = ChangeWebServer},
        {.name = "Get IIS Property",  // older scripts name the result first
         .parameters = {yesNo.Declares(), raw, text, text, text, result},
         .run = GetProperty},
        {.name = "Get IIS Site List", .parameters = {result}, .run = GetSiteList},
        {.name = "Get IIS Site Index", .parameters = {text, result}, .run = GetSiteIndex},
        {.name = "IIS Anonymous User", .parameters = {result}, .run = GetSiteList},
    };
    return rows;
}

}  // namespace installer
