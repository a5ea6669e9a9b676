// Statements whose work the product's package does: they switch its rows on and fill them with values, and
// "Apply Changes" installs them.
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
    int count = 0;
    for (const int parameter : call.statement.packageValues) {
        call.engine.AddMsiProperty("P" + header + "_" + std::to_string(++count), call.Text(parameter));
    }
}

static void HandShortcut(Call& call) {
    HandToPackage(call);
    call.engine.shortcuts.push_back({GetCommandHeader(call), call.Text(2), call.Text(4)});
}

static void HandFileType(Call& call) {
    HandToPackage(call);
    call.engine.fileTypes.push_back({call.Raw(1), call.Text(1), call.Text(2)});
}

static std::string CheckDeleteMode(const CheckedLine& line) {
    const bool hasMode = IsTrueText(line.Parameter(3)) || IsTrueText(line.Parameter(4));
    return hasMode ? "" : "At least one delete mode must be selected";
}

const Statements& PackageStatements() {
    constexpr const char* targetMissing =
        "A target folder must be specified for files that are being installed.\rThe value $TARGETDIR$ "
        "represents "
        "the destination folder chosen by the user.";
    static const std::vector<Parameter> shortcut{path,  text.Localised(2), path, text.Localised(4), normal,
                                                 normal};
    static const std::vector<Parameter> service{raw,
                                                normal.Localised(2),
                                                raw,
                                                normal.Localised(4),
                                                path,
                                                normal,
                                                raw,
                                                raw,
                                                normal.Localised(9),
                                                normal.Localised(10),
                                                raw,
                                                raw,
                                                normal,
                                                normal.Localised(14),
                                                normal.Localised(15)};
    static const Statements rows{
        {.name = "Write Registry",
         .parameters = {raw, raw, normal, normal, normal},
         .run = HandToPackage,
         .packageValues = {3, 4, 5}},
        {.name = "Create File Type",
         .parameters = {normal.Localised(1), normal, normal.Localised(3), normal, normal},
         .run = HandToPackage,
         .packageValues = {1, 2, 3, 4, 5}},
        {.name = "Advertised File Type",
         .parameters = {text, text.Localised(2), raw, raw},
         .run = HandFileType},
        {.name = "Create Folder", .parameters = {path}, .run = HandToPackage, .packageValues = {1}},
        {.name = "Create Shortcut",
         .parameters = shortcut,
         .run = HandShortcut,
         .packageValues = {3, 1, 5, 6}},
        {.name = "Advertised Shortcut",
         .parameters = shortcut,
         .run = HandShortcut,
         .packageValues = {3, 1, 5, 6}},
        {.name = "Copy/Move Local Files",
         .parameters = {path, raw, path},
         .run = HandToPackage,
         .packageValues = {1, 3}},
        {.name = "Delete Files",
         .parameters = {path, raw, yesNo, yesNo},
         .run = HandToPackage,
         .check = CheckDeleteMode,
         .packageValues = {1}},
        {.name = "Edit INI File",
         .parameters = {path, raw, raw, normal, normal, normal},
         .run = HandToPackage,
         .packageValues = {1, 4, 5, 6}},
        {.name = "Set Environment", .parameters = {raw, normal}, .run = HandToPackage, .packageValues = {2}},
        {.name = "Install Files",
         .parameters = {raw, raw, path.Required(targetMissing)},
         .run = HandToPackage,
         .packageValues = {3}},
        {.name = "Install Assembly",
         .parameters = {raw, raw, path},
         .run = HandToPackage,
         .packageValues = {3}},
        {.name = "Control Service",
         .parameters = {normal, normal},
         .run = HandToPackage,
         .packageValues = {1, 2}},
        {.name = "Create ODBC DSN", .parameters = {raw}, .run = HandToPackage},
        {.name = "Install ODBC Driver",
         .parameters = {raw, raw, raw, normal},
         .run = HandToPackage,
         .packageValues = {4}},
        {.name = "Install Service",
         .parameters = service,
         .run = HandToPackage,
         .packageValues = {2, 4, 5, 6, 9, 10, 13, 14, 15}},
    };
    return rows;
}

}  // namespace installer
