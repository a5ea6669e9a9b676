// Statements whose work the product's package does: they switch its rows on and fill them with values, and
// "Apply Changes" installs them.
#include "installer/script/machine.h"
#include "installer/script/start.h"
#include "installer/script/statement.h"

namespace installer {

// The package knows each statement by an identifier of its own.
static std::string GetCommandHeader(const Call& call) {
    const std::string index = std::to_string(call.line);
    for (const auto& [header, line] : call.engine.product.commandHeaders) {
        if (line == index) return header;
    }
    throw ScriptError("Unable to obtain command headers. Please rebuild your project.");
}

static void HandToPackage(Call& call) {
    const std::string header = GetCommandHeader(call);
    call.engine.SwitchOnInPackage(header);
    call.engine.notHandedOver.erase(header);
    int count = 0;
    try {
        for (const int parameter : call.statement.packageValues) {
            call.engine.AddMsiProperty("P" + header + "_" + std::to_string(++count), call.Text(parameter));
        }
    } catch (const StatementError& error) {
        call.engine.notHandedOver[header] = error.what();
        throw;
    }
}

// Others who use the computer see it in their own language.
static void HandShortcut(Call& call) {
    HandToPackage(call);
    PackageText texts{GetCommandHeader(call), call.Text(2), call.Text(4)};
    for (const std::string& name : Languages(call.engine)) {
        const std::string code = CodeOfLanguage(name);
        Translations language(call.engine.product.compilerVariables);
        language.Load(call.engine.setup.supportFolder, name);
        if (code.empty()) continue;
        texts.others.insert(texts.others.end(), {code, call.TextIn(language, 2), call.TextIn(language, 4)});
    }
    call.engine.shortcuts.push_back(std::move(texts));
}

static void HandFileType(Call& call) {
    HandToPackage(call);
    call.engine.fileTypes.push_back({call.Raw(1), call.Text(1), call.Text(2)});
}

static std::string CheckDeleteMode(const CheckedLine& line) {
    const bool hasMode = IsTrueText(line.Parameter(3)) || IsTrueText(line.Parameter(4));
    return hasMode ? "" : "At least one delete mode must be selected";
}

static std::string RefuseRoot(const std::string& root) {
    return root == "HKMU" || FindRegistryRoot(root) ? "" : "The registry has no part \"" + root + "\".";
}
static std::string RefuseKind(const std::string& kind) {
    const bool isKnown = kind == "text" || kind == "number";
    return isKnown ? "" : "The registry's values are \"text\" or \"number\", not \"" + kind + "\".";
}
static std::string RefuseVariable(const std::string& name) {
    return IsVariableName(name) ? "" : "\"" + name + "\" is no name for a variable of the environment.";
}

static std::string RefuseUnused(const std::string& value) {
    return "\"" + value + "\" stands where services have no value here.";
}

static std::string RefuseAction(const std::string& action) {
    const std::string known = ToLower(action);
    const bool isKnown = known == "start" || known == "stop" || known == "delete";
    return isKnown ? ""
                   : "Services can \"start\" and \"stop\", or \"delete\" takes them away, not \"" + action +
                         "\".";
}

const Statements& PackageStatements() {
    constexpr const char* targetMissing =
        "A target folder must be specified for files that are being installed.\rThe value $TARGETDIR$ "
        "represents the destination folder chosen by the user.";
    constexpr Parameter unused = raw.Checked(RefuseUnused)("not used");
    // clang-format off
    static const std::vector<Parameter> shortcut{
        path("folder"), text.Localised(2)("name"), path("program"), text.Localised(4)("description"),
        commandLine("arguments"), normal("working folder")};
    static const std::vector<Parameter> service{
        unused, normal.Localised(2)("name"), unused, normal.Localised(4)("description"), path("program"),
        normal("arguments"), unused, unused, normal.Localised(9)("account"), normal.Localised(10)("earlier services"),
        unused, unused, unused, unused, unused};
    // clang-format on
    static const Statements rows{
        {.name = "Write Registry",
         .does = "A value of the product. Roots: HKLM, HKCU, HKCR, HKU, HKCC, or HKMU for all users or this "
                 "one. Kinds: text, number.",
         .parameters = {raw.Checked(RefuseRoot)("root"), raw.Checked(RefuseKind)("kind"), normal("key"),
                        normal("name"), normal("value")},
         .run = HandToPackage,
         .packageValues = {3, 4, 5},
         .packageRow = {"registry", "@1", "[1]", "[2]", "@2", "[3]"}},
        {.name = "Create File Type",
         .does = "What opens the files with an extension, or does with them what the verb says: open, edit, "
                 "print.",
         .parameters = {normal.Localised(1)("type"), normal("extension"), normal.Localised(3)("description"),
                        normal("verb"), normal("command")},
         .run = HandToPackage,
         .packageValues = {1, 2, 3, 4, 5},
         .packageRow = {"filetype", "[1]", "[3]", "[2]", "[5]", "[4]"}},
        {.name = "Advertised File Type",
         .does = "The same, there before the product is.",
         .parameters = {text("type"), text.Localised(2)("description"), raw("extension"), raw("command")},
         .run = HandFileType,
         .packageRow = {"filetype", "@1", "@2", "@3", "@4"}},
        {.name = "Create Folder",
         .does = "A folder that stays when it is empty.",
         .parameters = {path("folder")},
         .run = HandToPackage,
         .packageValues = {1},
         .packageRow = {"folder", "[1]"}},
        {.name = "Create Shortcut",
         .does = "An entry in the desktop's menu or in a folder; in \"/usr/local/bin\" and the user's "
                 "\".local/bin\" a command for terminals.",
         .parameters = shortcut,
         .run = HandShortcut,
         .packageValues = {3, 1, 5, 6},
         .packageRow = {"shortcut", "[2]", "@2", "[1]", "[3]", "[4]", "@4"}},
        {.name = "Advertised Shortcut",
         .does = "The same, there before the product is.",
         .parameters = shortcut,
         .run = HandShortcut,
         .packageValues = {3, 1, 5, 6},
         .packageRow = {"shortcut", "[2]", "@2", "[1]", "[3]", "[4]", "@4"}},
        {.name = "Copy/Move Local Files",
         .does = "Files that are on the computer already.",
         .parameters = {path("files"), raw("copy or move"), path("folder")},
         .run = HandToPackage,
         .packageValues = {1, 3},
         .packageRow = {"copy", "[1]", "[2]", "@2"}},
        {.name = "Delete Files",
         .does = "Files that go when the product comes, or when it is removed.",
         .parameters = {doomed("files"), raw("not used"), yesNo("at installation"), yesNo("at removal")},
         .run = HandToPackage,
         .check = CheckDeleteMode,
         .packageValues = {1},
         .packageRow = {"delete", "[1]", "@3", "@4"}},
        {.name = "Edit INI File",
         .does = "A value in a settings file; what else is in there stays.",
         .parameters = {path("file"), raw("not used"), raw("not used"), normal("section"), normal("key"),
                        normal("value")},
         .run = HandToPackage,
         .packageValues = {1, 4, 5, 6},
         .packageRow = {"ini", "[1]", "[2]", "[3]", "[4]"}},
        {.name = "Set Environment",
         .does = "A variable for all programs of the next session. \"%PATH%;$TARGETDIR$\" adds a folder to "
                 "one that is there.",
         .parameters = {raw.Checked(RefuseVariable)("name"), commandLine("value")},
         .run = HandToPackage,
         .packageValues = {2},
         .packageRow = {"environment", "@1", "[1]"}},
        {.name = "Install Files",
         .does = "Files that come with the setup. Their size counts to the component.",
         .parameters = {raw("files"), raw("component"), path.Required(targetMissing)("folder")},
         .run = HandToPackage,
         .packageValues = {3}},
        {.name = "Install Assembly",
         .does = "The same for assemblies.",
         .parameters = {raw("files"), raw("component"), path("folder")},
         .run = HandToPackage,
         .packageValues = {3}},
        {.name = "Control Service",
         .does =
             "Starts or stops a service of systemd, or deletes it: \"start\", \"stop\", \"delete\". What is "
             "to stop does so before files change. When the product is removed, the service runs or doesn't "
             "run as before. Root's setup changes those of the computer, others their user's own; LASTERROR "
             "tells what couldn't be done.",
         .parameters = {normal("service"), normal.Checked(RefuseAction)("action")},
         .run = HandToPackage,
         .packageValues = {1, 2},
         .packageRow = {"control", "[1]", "[2]"}},
        {.name = "Create ODBC DSN",
         .does =
             "A data source for programs that use unixODBC: for everybody when the product is for all users. "
             "Its settings have \";\" between them.",
         .parameters = {raw("data source"), raw("driver"), raw("settings")},
         .run = HandToPackage,
         .packageRow = {"datasource", "@1", "@2", "@3"}},
        {.name = "Install ODBC Driver",
         .does = "A driver of unixODBC, whose libraries come by \"Install Files\". For a single user it is "
                 "there for the product's own data sources alone.",
         .parameters = {raw("driver"), raw("library"), raw("library of its settings"), normal("folder")},
         .run = HandToPackage,
         .packageValues = {4},
         .packageRow = {"odbcdriver", "@1", "@2", "@3", "[1]"}},
        {.name = "Install Service",
         .does =
             "A program that runs in the background from now on: with the computer when root installs it, "
             "else while its user is logged on. Root's may name the account that it runs as, and services "
             "that start before it, with blanks between them.",
         .parameters = service,
         .run = HandToPackage,
         .packageValues = {2, 4, 5, 6, 9, 10, 13, 14, 15},
         .packageRow = {"service", "[1]", "[2]", "[3]", "[4]", "[5]", "[6]"}},
    };
    return rows;
}

}  // namespace installer
