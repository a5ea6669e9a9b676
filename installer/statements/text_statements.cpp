// Texts and paths that are changed or taken apart where they are kept: in variables.
#include <algorithm>

#include "installer/script/files.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace installer {

// Parameter 1 holds a variable's name here and not a text, so the value is fetched through that
// name. It passes NormalizePath on the way, so a handler that stores it back unchanged still
// writes the normalized form.
static std::string OwnValue(const Call& call) {
    return call.variables.NormalizePath(call.variables.GetVariableRaw(call.VariableName(1)));
}

// Reads and writes the same variable, so the old spelling is gone afterwards.
static void ConvertCase(Call& call) {
    const std::string value = OwnValue(call);
    call.Store(1, call.IsTrue(2) ? ToUpper(value) : ToLower(value));
}

// Does not go through OwnValue: the text is searched as it stands after ExpandNewlines, without
// being normalized as a path. What is stored has its newlines expanded, even if the searched text
// does not occur.
static void ReplaceString(Call& call) {
    const std::string value = ExpandNewlines(call.variables.GetVariableRaw(call.VariableName(1)));
    call.Store(1, ReplaceText(value, call.Text(2), call.Text(3), call.IsTrue(4), call.IsTrue(5)));
}

// --- Two parts of a text ---

namespace {

struct Parts {
    std::string first, second;
};

// The caller must keep `place` and `place + leftOut` within the text, since substr throws beyond
// its end. "a=b" with place 1 and leftOut 1 gives "a" and "b"; without leftOut the second part
// would be "=b".
Parts SplitAt(const std::string& text, std::size_t place, std::size_t leftOut = 0) {
    return {text.substr(0, place), text.substr(place + leftOut)};
}

// Where the text's first or last `count` characters end or begin.
std::size_t PlaceFromStart(const std::string& text, std::int64_t count) {
    // The count goes in steps of CharNext, but the result is an offset in chars, as substr needs
    // it. That way a character of several bytes is not cut in two.
    const char* at = text.c_str();
    // Stops at the end of the text: a count of 9 for "abc" gives 3, and a count of zero or less
    // gives 0.
    for (; count > 0 && *at; --count) at = CharNext(at);
    return at - text.c_str();
}
// The same from the other end. A count beyond the text stops at 0, and a count of zero or less
// gives the text's size.
std::size_t PlaceFromEnd(const std::string& text, std::int64_t count) {
    const char* at = text.c_str() + text.size();
    for (; count > 0 && at > text.c_str(); --count) at = CharPrev(text.c_str(), at);
    return at - text.c_str();
}

// The mode decides how `delimiter` is read: as a text in modes 0 and 1, as a number in modes 2 and
// 3, where anything that is no number counts as 0. "abcdef" with "2" gives "ab" and "cdef" in mode
// 2, "abcd" and "ef" in mode 3. An unknown mode gives two empty parts.
Parts ParseText(const std::string& text, const std::string& delimiter, std::int64_t mode, bool ignoreCase) {
    enum { FirstDelimiter, LastDelimiter, CountFromStart, CountFromEnd };
    const std::int64_t count = ParseNumber(delimiter).value_or(0);
    std::size_t place = 0;
    switch (mode) {
        case FirstDelimiter:
            // The delimiter itself is in neither part: "a.b.c" at "." becomes "a" and "b.c".
            // Without a match all of the text is the first part.
            place = FindText(text, delimiter, ignoreCase);
            return place == text.npos ? Parts{text, ""} : SplitAt(text, place, delimiter.size());
        case LastDelimiter:
            // "a.b.c" becomes "a.b" and "c" here. Without a match all of the text is the second
            // part, the reverse of the case above.
            place = FindLastText(text, delimiter, ignoreCase);
            return place == text.npos ? Parts{"", text} : SplitAt(text, place, delimiter.size());
        case CountFromStart: return SplitAt(text, PlaceFromStart(text, count));
        case CountFromEnd:
            place = PlaceFromEnd(text, count);
            // "abc" with 3 gives two empty parts and not "" and "abc", whereas mode 2 with 3 gives
            // "abc" and "".
            return place == 0 ? Parts() : SplitAt(text, place);  // scripts know it so: all of it is none
        default: return {};
    }
}

std::string Trim(const std::string& text) {
    // Control characters such as tabs and line ends count as blanks too. The cast matters where
    // char is signed: bytes above 0x7F would be negative there and be cut off as blanks.
    const auto isKept = [](char c) { return static_cast<unsigned char>(c) > ' '; };
    const auto first = std::find_if(text.begin(), text.end(), isKept);
    // The search from the end goes no further back than `first`. For a text of blanks alone both
    // ends then meet and the result is empty; without that limit `last` would come before `first`.
    const auto last = std::find_if(text.rbegin(), std::make_reverse_iterator(first), isKept).base();
    return {first, last};
}

}  // namespace

// Both parts are complete before the first Store, so a result variable may be one that the text
// was taken from. If both results name the same variable, the rest is what stays in it.
static void ParseString(Call& call) {
    Parts parts = ParseText(call.Text(1), call.Text(2), call.Number(5), call.IsTrue(7));
    // Trimmed only after the split, so blanks still count as characters in modes 2 and 3.
    if (call.IsTrue(6)) parts = {Trim(parts.first), Trim(parts.second)};
    call.Store(3, parts.first);
    call.Store(4, parts.second);
}

// --- Paths ---

static std::string DriveOf(const std::string& path) {
    // Without a colon find returns npos, and npos + 1 wraps to 0, which gives an empty drive.
    if (!path.starts_with("\\\\")) return path.substr(0, path.find(':') + 1);
    const std::size_t share = path.find('\\', 2);
    // For a network path the drive is the server with its share: \\server\share\folder gives
    // \\server\share. The search starts at 2 to get past the leading backslashes, and a path that
    // ends before or with the share is returned whole.
    return share == path.npos ? path : path.substr(0, path.find('\\', share + 1));
}

static void ExtractPath(Call& call) {
    enum { Name, NameWithoutExtension, Extension, Folder, ParentFolder, Drive, SingleBackslashes };
    const std::string path = OwnValue(call);
    const auto part = [&]() -> std::string {
        switch (call.Number(2)) {
            case Name: return FileNameOf(path);
            case NameWithoutExtension: return FileNameWithoutExt(path);
            case Extension: return FileExtNoDot(path);
            case Folder: return AddBackslash(FolderOf(path));
            // The folder is taken twice. A backslash left at the end of the first result goes
            // before the second step, so that this one starts from a folder's name and not from a
            // separator.
            case ParentFolder: return AddBackslash(FolderOf(RemoveBackslash(FolderOf(path))));
            case Drive: return AddBackslash(DriveOf(path));
            case SingleBackslashes: return ReplaceText(path, "\\\\", "\\", false);
            // An unknown number leaves the path whole, though in the form that OwnValue gave it.
            default: return path;
        }
    };
    call.Store(1, part());
}

static void ConvertPath(Call& call) {
    const std::string path = OwnValue(call);
    // Fails before anything is stored, so the variable keeps its value when neither a file nor a
    // folder is there.
    if (!FileExists(path) && !FolderExists(path)) return call.Fail("There is no \"" + path + "\".");
    call.Store(1, call.IsTrue(2) ? PathForPrograms(path) : path);
}

// The order of a row's parameters is the contract with its handler, which asks for them by
// position, counted from 1. The rows are static because the index of all statements keeps pointers
// to them.
const Statements& TextStatements() {
    static const Parameter own = variable.Required("Variable not defined: ")("VARIABLE");
    static const Statements rows{
        {.name = "Convert Case",
         .does = "The variable's text in capitals or small letters.",
         .parameters = {own, yesNo("to capitals")},
         .run = ConvertCase},
        {.name = "Replace String",
         .does = "Replaces a part of the variable's text.",
         .parameters = {own, text("searched"), text("replacement"), yesNo("in any letter case"),
                        yesNo("everywhere")},
         .run = ReplaceString},
        {.name = "Parse String",
         .does = "Takes a text apart at its first (mode 0) or last (1) delimiter, or that many characters "
                 "from its start (2) or end (3).",
         .parameters = {normal("text"), normal("delimiter or number"), result("FIRST"), result("REST"),
                        number("mode"), yesNo("without blanks"), yesNo("in any letter case")},
         .run = ParseString},
        {.name = "Extract Path",
         .does = "Parts: 0 name, 1 name without extension, 2 extension, 3 folder, 4 the folder around that, "
                 "5 drive.",
         .parameters = {own, number("part")},
         .run = ExtractPath},
        {.name = "Convert Path",
         .does = "The path as other programs of this computer know it, for a text that they read. What "
                 "programs are started with has it so already.",
         .parameters = {own, yesNo("for programs")},
         .run = ConvertPath},
    };
    return rows;
}

}  // namespace installer
