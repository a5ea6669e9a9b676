// A file begins with its type and a header that names the family. A directory of up to 127 entries follows, and then
// what they stand for: the curves, and the table's name in ten languages.
#include "drivers/ostrel/colour_tables.h"

#include <algorithm>
#include <map>
#include <optional>
#include <random>
#include <string_view>

#include "drivers/ostrel/driver.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "runtime/lw1.h"

namespace {

constexpr std::size_t mostTables = 40;
constexpr std::uint8_t fileType = 1;
constexpr std::size_t headerSize = 256, entrySize = 256, mostEntries = 127;
// 1 + 256 + 127 * 256 = 32769: the directory keeps its full size however few entries are used.
constexpr std::size_t directoryStart = 1 + headerSize, dataStart = directoryStart + mostEntries * entrySize;

enum EntryKind : std::uint32_t { Curves = 1, MoreCurves = 3, Names = 4 };
struct Place {  // in an entry
    static constexpr std::size_t Kind = 64, Format = 68, Offset = 72, Length = 76, Checksum = 176;
};

// English has to stay first, since Add takes a table's own name from languages[0]. The two names
// can differ, and the second must be spelt as in languageNumbers, odd as "Portugese" looks.
constexpr struct {
    std::string_view key;      // in the file
    std::string_view runtime;  // how translations are headed
    UINT codePage;
} languages[] = {
    {"English", "English", 1252},
    {"Spanish", "Spanish", 1252},
    {"German", "German", 1252},
    {"French", "French", 1252},
    {"Italian", "Italian", 1252},
    {"Dutch", "Dutch", 1252},
    {"PortugueseBrazilian", "Portugese", 1252},
    {"Japanese", "Japanese", 932},
    {"ChineseTraditional", "TraditionalChinese", 950},
    {"ChineseSimplified", "SimplifiedChinese", 936},
};

constexpr std::u16string_view languageNumbers =
    u"1033=English\r\n1031=German\r\n1034=Spanish\r\n1036=French\r\n1040=Italian\r\n1041=Japanese\r\n1043="
    u"Dutch\r\n"
    u"2070=Portugese\r\n2052=SimplifiedChinese\r\n1028=TraditionalChinese\r\n\r\n";

std::uint32_t DwordAt(std::string_view bytes, std::size_t offset) {
    const auto byte = [&](std::size_t i) {
        // Through an unsigned byte first: where char is signed, 0xFF would become 0xFFFFFFFF and
        // spoil the higher bytes. The lowest byte comes first, so 01 02 00 00 is 513.
        return std::uint32_t{static_cast<std::uint8_t>(bytes[offset + i])};
    };
    return byte(0) | byte(1) << 8 | byte(2) << 16 | byte(3) << 24;
}

// The entries by their kinds, in the file's order; nothing when it isn't whole, or of another family.
using Entries = std::multimap<std::uint32_t, std::string_view>;
std::optional<Entries> ReadEntries(std::string_view file, std::uint32_t family) {
    // The size is tested first, as file[0] and DwordAt read without a check of their own. An
    // unreadable file arrives as an empty one and ends here.
    if (file.size() < dataStart || file[0] != fileType || DwordAt(file, 1) != family) return std::nullopt;
    Entries entries;
    std::size_t dataLength = 0;
    for (std::size_t i = 0; i < mostEntries; ++i) {
        const std::string_view entry = file.substr(directoryStart + i * entrySize, entrySize);
        const std::uint32_t kind = DwordAt(entry, Place::Kind);
        if (kind == 0) break;
        dataLength += DwordAt(entry, Place::Length);
        // Entries of one kind stay in the file's order. The views point into the file's text,
        // which has to outlive the map.
        entries.emplace(kind, entry);
    }
    // The lengths must fill the file exactly: two entries of 1000 and 200 bytes make 33969. One
    // byte more or less and the file is refused.
    return entries.empty() || file.size() != dataStart + dataLength ? std::nullopt : std::optional(entries);
}

std::string_view DataOf(std::string_view file, std::string_view entry) {
    const std::size_t offset = DwordAt(entry, Place::Offset);
    // Offsets count from the start of the file. One past the end gives nothing, and a length that
    // runs over is cut short by substr.
    return offset < file.size() ? file.substr(offset, DwordAt(entry, Place::Length)) : std::string_view();
}

// Of the first one of this kind.
std::string_view DataOf(std::string_view file, const Entries& entries, EntryKind kind) {
    const auto entry = entries.lower_bound(kind);
    // lower_bound stops at a greater kind when this one is missing.
    return entry == entries.end() || entry->first != kind ? std::string_view() : DataOf(file, entry->second);
}

std::optional<std::string_view> FindLine(std::string_view lines, std::string_view key) {
    while (!lines.empty()) {
        const std::size_t end = std::min(lines.find("\r\n"), lines.size());
        const std::string_view line = lines.substr(0, end);
        lines.remove_prefix(std::min(end + 2, lines.size()));
        // The '=' must follow at once, so a longer key with the same beginning isn't taken. An
        // empty name is found as an empty text, while a missing one gives nullopt.
        if (line.starts_with(key) && line.substr(key.size()).starts_with('='))
            return line.substr(key.size() + 1);
    }
    return std::nullopt;
}

std::u16string Translations(std::string_view names) {
    std::u16string block;
    for (const auto& [key, runtime, codePage] : languages)
        if (const auto name = FindLine(names, key))
            block += Widen(runtime) + u"=" + Widen(*name, codePage) + u"\r\n";
    return block + u"\r\n";
}

// The runtime knows texts by their file: with a new name each time it would keep all that this program has ever loaded.
void GiveToRuntime(const std::string& scanner, const std::u16string& translations) {
    constexpr UINT keptFile = 0xABCD;
    // Between 1 and 0xFFFF. With 0 GetTempFileName would choose a new name at each call; another
    // number gives the same name again for the same folder and prefix.
    static const UINT ownFile = std::random_device()() % 0xFFFF + 1;  // programs in containers have the same process numbers
    const bool isKept = ReadSimulated("KeepColorTableLocFile", 0) != 0;
    char path[MAX_PATH];
    GetTempFileName(TempFolder().c_str(), isKept ? "LOC" : scanner.c_str(),
                    isKept ? keptFile : ownFile, path);
    // UTF-16 with its byte order mark; the length written is in bytes, two for each char16_t.
    const std::u16string text = u"\uFEFF" + std::u16string(languageNumbers) + translations;
    if (!WriteWholeFile(path, {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)}))
        return;
    const SDKContextGuardC context;
    LW1_LoadLocalization(path);
    if (!isKept) DeleteFile(path);
}

std::vector<std::string> FindFiles(const std::string& folder, const std::string& pattern) {
    std::vector<std::string> files;
    WIN32_FIND_DATA found;
    const HANDLE search = FindFirstFile((folder + pattern).c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return files;
    do files.push_back(folder + found.cFileName);
    while (FindNextFile(search, &found));
    FindClose(search);
    return files;
}

// Those that the driver has beside it, and the user's own.
std::array<std::vector<std::string>, 2> FindTables(const std::string& name) {
    constexpr char pattern[] = "*.TVRLUT";
    // The user's files come second, so in Add a table of his replaces the driver's of the same
    // name.
    return {FindFiles(FolderOf(ModulePath(ThisModule())), name + "-" + pattern),
            FindFiles(WindowsFolder() + "\\orrinlt\\colortbl\\" + name + "\\", pattern)};
}

}  // namespace

void ColourTables::Load(const ColourTableFolder& folder, bool skipsDamaged) {
    tables_.clear();
    std::u16string translations;
    for (const std::vector<std::string>& files : FindTables(folder.folder))
        for (const std::string& path : files)
            if (!Add(path, folder.family, translations) && !skipsDamaged) break;
    if (!tables_.empty()) GiveToRuntime(folder.folder, translations);
    // Sorted only now, so the ids follow the order of loading and not that of the names.
    std::ranges::sort(tables_, {}, &ColourTable::name);
}

// False means only that the file isn't whole or is of another family. Tables without a name or
// curves, or beyond the limit, are passed over with true, so they don't stop Load.
bool ColourTables::Add(const std::string& path, int family, std::u16string& translations) {
    const std::string file = ReadWholeFile(path).value_or("");
    const auto entries = ReadEntries(file, static_cast<std::uint32_t>(family));
    if (!entries) return false;
    const std::string_view names = DataOf(file, *entries, Names), curves = DataOf(file, *entries, Curves);
    const auto name = FindLine(names, languages[0].key);
    ColourTable read;
    if (curves.size() >= ColourTable::size) read.data.assign(curves.begin(), curves.end());
    constexpr std::uint32_t forScanners = 3;
    for (const auto& [kind, entry] : *entries) {
        if ((kind != Curves && kind != MoreCurves) || DwordAt(entry, Place::Format) != forScanners) continue;
        // The checksum is that of the first block taken; kinds come in rising order, so Curves go
        // before MoreCurves.
        if (read.blocks.empty())
            std::ranges::copy(entry.substr(Place::Checksum, read.checksum.size()), read.checksum.begin());
        const std::string_view block = DataOf(file, entry);
        read.blocks.emplace_back(block.begin(), block.end());
    }
    if (!name || name->empty() || (read.data.empty() && read.blocks.empty())) return true;

    read.name = Narrow(Widen(*name, languages[0].codePage));
    const auto same = std::ranges::find(tables_, read.name, &ColourTable::name);
    // Forty tables are the limit, but one of a known name may still replace its predecessor.
    if (same == tables_.end() && tables_.size() == mostTables) return true;
    // New ids run from 0x40 to 0x67: the size is at most 39 here and never reaches the bit 0x40. A
    // replacement keeps the id of the table before it.
    read.id = same == tables_.end() ? 0x40 | static_cast<int>(tables_.size()) : same->id;
    if (same == tables_.end())
        tables_.push_back(std::move(read));
    else
        *same = std::move(read);
    translations += Translations(names);
    return true;
}

// Null for an unknown name; otherwise a pointer into tables_, which the next Load makes invalid.
const ColourTable* ColourTables::Find(const std::string& name) const {
    const auto table = std::ranges::find(tables_, name, &ColourTable::name);
    return table == tables_.end() ? nullptr : &*table;
}
