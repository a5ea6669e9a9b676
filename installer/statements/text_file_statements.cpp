// Text files, read line by line over several statements and written a line at a time.
#include <fcntl.h>
#include <unistd.h>

#include <filesystem>

#include "installer/script/files.h"
#include "installer/script/statement.h"
#include "installer/script/texts.h"
#include "platform/system/files.h"
#include "platform/system/held_path.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"

namespace installer {

namespace {

// The one that is being read, until its end, or until another is read or it is written.
struct OpenTextFile {
    std::string path;  // empty: none
    Texts lines;
    std::size_t next = 0;

    bool Is(const std::string& other) const { return !path.empty() && EqualNoCase(path, other); }
    bool AtEnd() const { return next == lines.size(); }
    std::string RestOfLines() {
        std::string rest = lines[next++];
        while (!AtEnd()) rest += "$NEWLINE$" + lines[next++];
        return rest;
    }
};

}  // namespace

static void ReadTextFile(Call& call) {
    constexpr std::string_view allLines = "#READALL\\";
    const std::string authored = call.Raw(1);
    const bool readsAll = authored.starts_with(allLines);
    const std::string path =
        call.variables.ExpandPath(readsAll ? authored.substr(allLines.size()) : authored);

    OpenTextFile& file = call.engine.Keep<OpenTextFile>();
    if (!file.Is(path)) {
        const std::optional<Texts> lines = ReadLines(path);
        file = {path, lines.value_or(Texts())};
        if (!lines) call.Fail("\"" + path + "\" can't be read.");
    }
    if (!file.AtEnd()) call.Store(2, readsAll ? file.RestOfLines() : file.lines[file.next++]);
    call.Store(3, BoolToText(file.AtEnd()));
    if (file.AtEnd()) file = {};
}

// What others keep to themselves isn't whole yet.
static bool IsTaken(const std::string& path) {
    const HANDLE file = CreateFile(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                                   OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, 0);
    if (file == INVALID_HANDLE_VALUE) return true;
    CloseHandle(file);
    return false;
}

// As the file has them. Scripts of this machine can't start with the ones that new files get.
static std::string_view LineEndOf(std::string_view text) {
    const std::size_t end = text.find('\n');
    const bool isPlain = end == text.npos ? text.starts_with("#!") : end == 0 || text[end - 1] != '\r';
    return isPlain ? "\n" : "\r\n";
}

// In its place: a file that is there keeps its owner, its rights and its other names. All the room is taken first, so that
// a full disk doesn't cost what was there.
static bool WriteText(const std::string& path, const std::string& content, bool isNew, OthersUse others) {
    const std::int64_t before = GetFileSize64(path);
    if (isNew) DeleteFile(path.c_str());  // a link that leads nowhere
    const Stream file = OpenStream(path, isNew ? "wbx" : "rb+");
    if (!file) return false;
    const int number = fileno(file.get());
    if (isNew) SetOthersUse(number, others);
    const auto size = static_cast<off_t>(content.size());
    if (size > before && posix_fallocate(number, 0, size) != 0) {
        std::error_code ignored;
        std::filesystem::resize_file(path, static_cast<std::uintmax_t>(before), ignored);
        if (isNew) DeleteFile(path.c_str());
        return false;
    }
    return std::fwrite(content.data(), 1, content.size(), file.get()) == content.size() &&
           std::fflush(file.get()) == 0 && ftruncate(number, size) == 0;
}

static void WriteTextFile(Call& call) {
    const std::string path = call.Text(1);
    RefuseLinksTo(path);
    if (OpenTextFile& file = call.engine.Keep<OpenTextFile>(); file.Is(path)) file = {};

    const OthersUse others = call.OthersUseOf(path);
    if (!FileExists(path)) ForceFolder(FolderOf(path), others);
    const HeldPath held(LinuxPath(path));
    const std::string& place = held.Place();
    const bool isNew = !FileExists(place);
    const std::optional<std::string> before = isNew || IsTaken(place) ? std::nullopt : ReadText(place);
    if (!before && !isNew) return call.Fail("\"" + path + "\" can't be read and stays as it is.");
    const std::string line = call.Text(2);
    FileText file(before.value_or(""));
    Texts lines = SplitLines(file.text);
    lines.insert(call.IsTrue(3) ? lines.begin() : lines.end(), line);
    file.text = ReplaceText(JoinLines(lines), "\r\n", LineEndOf(isNew ? line : file.text), false);
    const std::optional<std::string> content = file.Bytes();
    if (!content) return call.Fail("\"" + path + "\" has no letters for \"" + line + "\".");
    if (!isNew) SetFileAttributes(place.c_str(), FILE_ATTRIBUTE_NORMAL);
    if (!WriteText(place, *content, isNew, others)) return call.Fail("\"" + path + "\" can't be written.");
}

const Statements& TextFileStatements() {
    static const Statements rows{
        {.name = "Read from Text File",
         .does = "The next line. With \"#READALL\\\" in front of the file, all of them.",
         .parameters = {raw("file"), result("LINE"), result("AT END")},
         .run = ReadTextFile},
        {.name = "Write to Text File",
         .does = "Adds a line.",
         .parameters = {path("file"), text("line"), yesNo("at the beginning")},
         .run = WriteTextFile},
    };
    return rows;
}

}  // namespace installer
