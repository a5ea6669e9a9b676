/*
 * Moves settings between a module and a settings file, one at a time or all together. The module
 * is asked for a setting's type, and by that type its value is turned into text or back. A
 * transfer settles the module's procedure, the path and the section once, and both directions
 * share one walk over the tags. Values for the file are gathered and written together at the end,
 * while a caller's own procedure gets each one as soon as it's taken.
 */
#include "runtime/settings.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <cstring>
#include <optional>

#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "runtime/module.h"

namespace {

struct NamedTag {
    int tag;
    const char* name;
};

// The names are the keys in users' files, and the order is the one in which a full load gives the
// settings to the module, ahead of those without a name.
constexpr NamedTag namedTags[] = {
    {tag::SamplesPerPixel, "SamplesPerPixel"},
    {tag::BitsPerSample, "BitsPerSample"},
    {tag::Dither, "Dither"},
    {tag::Contrast, "Contrast"},
    {tag::Brightness, "Brightness"},
    {tag::PageSize, "PageSize"},
    {tag::ScanOrientation, "ScanOrientation"},
    {tag::DataOrientation, "DataOrientation"},
    {tag::XResolution, "XResolution"},
    {tag::YResolution, "YResolution"},
    {tag::XPosition, "XPosition"},
    {tag::YPosition, "YPosition"},
    {tag::ImageWidth, "ImageWidth"},
    {tag::ImageLength, "ImageLength"},
    {tag::Outline, "Outline"},
    {tag::Emphasis, "Emphasis"},
    {tag::MixedScan, "MixedScan"},
    {tag::KFactor, "KFactor"},
    {tag::Group3Options, "Group3Options"},
    {tag::ScanType, "ScanType"},
};

// What belongs to a page, a device or a program rather than to the user's choice.
constexpr auto neverKept = std::to_array<int>(
    {1283, 1284, 1285, 1288, 1664, 1665, 1666, 1536, 1537, 1538, 1539, 1540, 259,  1287, 266,
     1792, 1793, 1794, 1795, 1298, 1299, 1290, 1293, 1291, 1418, 1483, 1419, 1420, 1473, 1478,
     1421, 1484, 1422, 1423, 1474, 1479, 1424, 1425, 1485, 1426, 1427, 1475, 1480, 1428, 1486,
     1429, 1430, 1476, 1481, 1431, 1470, 1487, 1471, 1472, 1477, 1482, 1368, 1369, 1370, 1371,
     1372, 1373, 1384, 1385, 1386, 1387, 1388, 1389, 1304, 1336, 1352, 1448, 1808, 1809, 1810});

// Given as the default when a key is read, so that a missing key can be told from one with a
// value.
constexpr char notFound[] = "QELTAGNOTFOUND";

const NamedTag* FindName(int tag) {
    const auto* found = std::ranges::find(namedTags, tag, &NamedTag::tag);
    return found == std::end(namedTags) ? nullptr : found;
}

// A module may want settings from a file to come in by another door than the user's.
ModuleRecord SettingsDoor(const ModuleRecord& module) {
    // A copy, so the caller's record keeps its own procedure. The context stays the same, and both
    // doors lead to the same module.
    ModuleRecord door = module;
    const auto* block = static_cast<const SDKHandleBlock*>(module.context);
    if (block && block->settingsProcedure) door.procedure = block->settingsProcedure;
    return door;
}

std::string DefaultFile() {
    return std::string(QelSettingsFolder()) + "\\SETSCAN.INI";
}

std::optional<LONG> WindowOf(const ModuleRecord& module) {
    LONG window = 0;
    for (const int tag : {tag::Window, tag::SubWindow}) {
        // The first of the two tags that the module answers decides. The number is cut to 16 bits
        // with a sign, so 65535 becomes -1.
        if (module.Send(message::GetLong, tag, &window) >= 0) return static_cast<std::int16_t>(window);
    }
    return std::nullopt;
}

std::string WithWindow(const ModuleRecord& module, std::string key) {
    if (const auto window = WindowOf(module)) key += "(" + std::to_string(*window) + ")";
    return key;
}

std::string NumberedKey(const ModuleRecord& module, int tag) {
    return WithWindow(module, "Tag " + std::to_string(tag));
}

// One open settings file as a transfer sees it.
class Transfer {
  public:
    // The file description is held by reference and must outlive the transfer. The section is
    // asked of the module as it was given, not through the settings door.
    Transfer(const ModuleRecord& module, const SettingsFile& file)
        : module_(SettingsDoor(module)),
          file_(file),
          path_(file.path ? file.path : DefaultFile()),
          section_(SettingsSection(module)) {}

    int Load(int tag) const;
    int Save(int tag);
    int LoadAll() const;
    int SaveAll();

  private:
    int Read(const std::string& key, std::string& value) const;
    int Take(int tag);
    int WriteTaken() const;
    int Apply(int tag, int type, const std::string& value) const;
    void LoadPrivate() const;
    template <typename Action>
    int ForEachTag(Action action) const;

    const ModuleRecord module_;
    const SettingsFile& file_;
    const std::string path_;
    const std::string section_;
    IniValues taken_;  // from the module, to be written at once
};

int Transfer::Read(const std::string& key, std::string& value) const {
    if (!file_.reader) {
        value = ReadIniText(section_.c_str(), key.c_str(), notFound, path_.c_str());
    } else {
        // Readers fill what they are given; a full buffer may have been too small.
        constexpr std::size_t longestValue = 0x10000;
        // The length starts equal to the size so that the first round runs. A text of 1023
        // characters fills the 1024 bytes with its null, so it's read again with 2048, where it
        // clearly fits. Doubling ends after 65536.
        for (std::size_t size = 1024, length = size; length + 1 >= size && size <= longestValue; size *= 2) {
            value.assign(size, '\0');
            const int result = file_.reader(section_.c_str(), key.c_str(), notFound, value.data(),
                                            static_cast<UINT>(size), path_.c_str());
            if (result < 0) return result;
            // Bounded by the size, in case the reader leaves no null.
            length = strnlen(value.data(), size);
            value.resize(length);
        }
    }
    // An empty value counts as missing, so it leaves the module's setting as it is.
    return value.empty() || value == notFound ? error::NoTag : 0;
}

int Transfer::Apply(int tag, int type, const std::string& value) const {
    if (type == TypeAscii) return module_.Send(message::SetText, tag, value.c_str());
    Rational number;
    const char* rest = QelParseNumber(value.c_str(), &number.numerator);
    // Text without a number counts as a missing setting, which a full load passes over. A rational
    // without its second number is a real error and ends the load.
    if (!rest) return error::NoTag;
    if (type != TypeRational) return module_.Send(message::SetLong, tag, number.numerator);
    while (*rest && !std::isdigit(static_cast<unsigned char>(*rest))) ++rest;
    // For "300/1" the first number leaves "/1", and the loop has moved on to "1". Any separator
    // without digits would do.
    if (!QelParseNumber(rest, &number.denominator)) return error::General;
    return module_.Send(message::SetRational, tag, &number);
}

int Transfer::Load(int tag) const {
    std::string value;
    int result = error::NoTag;
    if (FindName(tag)) result = Read(SettingsKey(module_, tag), value);
    // A named setting may also stand in the file under its number, so "Tag" with the number is
    // tried when the name gives nothing.
    if (result != 0) result = Read(NumberedKey(module_, tag), value);
    if (result != 0) return result;
    WORD type = 0;
    // Asked only once there is a value. The module's type decides how the text is read, as the
    // file doesn't tell it.
    result = module_.Send(message::GetType, tag, &type);
    return result < 0 ? result : Apply(tag, type, value);
}

// Gets the module's value as text and hands it to the saver, or else adds it to the gathered ones.
// Until WriteTaken runs, the file is unchanged.
int Transfer::Take(int tag) {
    WORD type = 0;
    LONG length = 0;
    if (module_.Send(message::GetType, tag, &type) < 0) return error::NoTag;
    std::string value;
    if (type == TypeAscii) {
        if (module_.Send(message::GetCount, tag, &length) < 0) return error::NoTag;
        // At least one byte, so that there is a buffer even for a length of 0, and at most 32767.
        value.resize(std::clamp<LONG>(length, 1, 0x7FFF));
        module_.Send(message::GetText, TagParameter(tag, static_cast<int>(value.size())), value.data());
        // Cuts the buffer at the first null, which would otherwise become part of the value.
        value.resize(std::strlen(value.c_str()));
    } else if (type == TypeRational) {
        Rational number;
        if (module_.Send(message::GetRational, tag, &number) < 0) return error::NoTag;
        value = std::to_string(number.numerator) + "/" + std::to_string(number.denominator);
    } else {
        LONG number = 0;
        if (module_.Send(message::GetLong, tag, &number) < 0) return error::NoTag;
        value = std::to_string(number);
    }
    const std::string key = SettingsKey(module_, tag);
    if (file_.saver) return file_.saver(section_.c_str(), key.c_str(), value.c_str(), path_.c_str());
    taken_.emplace_back(key, value);
    return 0;
}

int Transfer::WriteTaken() const {
    return WriteIniValues(section_.c_str(), taken_, path_.c_str()) ? 0 : error::WriteFailed;
}

int Transfer::Save(int tag) {
    const int result = Take(tag);
    return result < 0 || file_.saver ? result : WriteTaken();
}

// Calls the action for the named tags and then for the others that the module lists. NoTag is
// passed over, since a module needn't have all of the named ones; another failure stops the walk
// and is returned.
template <typename Action>
int Transfer::ForEachTag(Action action) const {
    for (const NamedTag& named : namedTags) {
        const int result = action(named.tag);
        if (result < 0 && ErrorNumber(result) != error::NoTag) return result;
    }
    // Tag 0 stands for the module's own list: its count is the number of tags, and its value at
    // index i is a tag. Without an answer the count stays 0.
    LONG count = 0;
    module_.Send(message::GetCount, 0, &count);
    for (int i = 0; i < count; ++i) {
        LONG tag = 0;
        if (module_.Send(message::GetLong, TagParameter(0, i), &tag) < 0) break;
        if (FindName(tag) || std::ranges::find(neverKept, tag) != neverKept.end()) continue;
        const int result = action(tag);
        if (result < 0 && ErrorNumber(result) != error::NoTag) return result;
    }
    return 0;
}

// Private settings are a list without gaps: what the file holds takes the place of the whole list.
void Transfer::LoadPrivate() const {
    int tag = firstPrivateTag;
    while (tag <= lastPrivateTag && Load(tag) == 0) ++tag;
    // With three entries in the file, 28672 to 28674 are loaded and 28675 is set to empty text. If
    // the file has none, the module's list is left alone; if the range is full, there is no tag
    // behind it to set.
    if (tag > firstPrivateTag && tag <= lastPrivateTag) module_.Send(message::SetText, tag, "");
}

int Transfer::LoadAll() const {
    // Private tags are left to LoadPrivate, because the walk sees just those that the module lists
    // already, and the file may hold more.
    const int result = ForEachTag([&](int tag) { return IsPrivateTag(tag) ? 0 : Load(tag); });
    if (result == 0) LoadPrivate();
    return result;
}

int Transfer::SaveAll() {
    int afterPrivate = firstPrivateTag;
    const int result = ForEachTag([&](int tag) {
        // Ends up one behind the highest private tag that the module lists, or at the first if it
        // lists none.
        if (IsPrivateTag(tag)) afterPrivate = std::max(afterPrivate, tag + 1);
        return Take(tag);
    });
    // A failure returns before anything is written to the file, so the old settings stay whole.
    if (result < 0 || file_.saver) return result;
    // Entries of an earlier, longer list.
    std::string old;
    // If the module has 28672 and 28673 and the file goes on to 28675, then 28674 and 28675 are
    // deleted, as a null value removes the key. Left there, they would be loaded again with the
    // new list.
    for (; Read(NumberedKey(module_, afterPrivate), old) == 0; ++afterPrivate) {
        WritePrivateProfileString(section_.c_str(), NumberedKey(module_, afterPrivate).c_str(), nullptr,
                                  path_.c_str());
    }
    return WriteTaken();
}

}  // namespace

std::string SettingsSection(const ModuleRecord& module) {
    char name[260] = "", scanner[260] = "";
    module.Send(message::GetErrorText, static_cast<DWORD>(MakeResult(-128, 0)), name);
    // The first word of the module's text is the section. If there is none, the name of the open
    // module takes its place.
    std::string section(name, std::strcspn(name, " "));
    const auto open = Module::Of(module.context);
    if (section.empty() && open) section = open->Name();
    // One byte less than the buffer, which starts as zeros, so the identifier ends with a null.
    const WPARAM scannerId = TagParameter(tag::ScannerId, sizeof(scanner) - 1);
    if (module.Send(message::GetText, scannerId, scanner) < 0 || !*scanner) return section;
    return section + "-" + scanner;
}

std::string SettingsKey(const ModuleRecord& module, int tag) {
    const NamedTag* named = FindName(tag);
    return named ? WithWindow(module, named->name) : NumberedKey(module, tag);
}

ResultWord LoadAllSettings(const ModuleRecord& module, const SettingsFile& file) {
    return Transfer(module, file).LoadAll();
}

ResultWord SaveAllSettings(const ModuleRecord& module, const SettingsFile& file) {
    return Transfer(module, file).SaveAll();
}

ResultWord QelTransferTag(ModuleRecord* module, SettingsReader reader, const char* file, int tag, BOOL save,
                          SettingsWriter writer) {
    if (!module) return MakeResult(error::BadParameter, 0);
    SettingsFile settings{.reader = reader, .path = file};
    if (writer) {
        settings.saver = [writer](const char* section, const char* key, const char* value, const char* path) {
            // The writer takes the value first and the section and key after it, so the arguments
            // change places here.
            return writer(value, section, key, path);
        };
    }
    Transfer transfer(*module, settings);
    return save ? transfer.Save(tag) : transfer.Load(tag);
}

const char* QelSettingsFolder() {
    // Static, so the pointer stays valid after the call, and the folder is looked up once.
    static const std::string folder = WindowsFolder();
    return folder.c_str();
}

// Returns the place behind the number, so that Apply can go on from there: "300/1" gives 300 and
// "/1". Leading spaces, a plus sign or a number too large for a LONG give null, and the caller's
// number is unchanged.
const char* QelParseNumber(const char* text, LONG* number) {
    if (!text || !number) return nullptr;
    const char* end = text + std::strlen(text);
    const auto parsed = std::from_chars(text, end, *number);
    return parsed.ec == std::errc{} ? parsed.ptr : nullptr;
}
