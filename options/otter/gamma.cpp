/*
 * Computes gamma tables and carries them, singly or as a configuration for both sides, to and from
 * three forms: sections of a profile file, one line of text, and numbered pieces of that text
 * among the options. Writers and readers must agree on keys, field order and marks, so a change to
 * one needs the same change in the other. Load and FromText fill a separate object and replace the
 * current one only when everything was read. The pieces are built on the text form, and a checksum
 * over it tells whether they need reading at all.
 */
#include "options/otter/gamma.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <optional>
#include <span>

#include "platform/system/files.h"
#include "platform/system/fill_in.h"
#include "platform/system/text.h"
#include "platform/system/western_text.h"

namespace {

constexpr std::string_view tableBegin = "{{{StartGT|", tableEnd = "EndGT}}}";
constexpr std::string_view configurationBegin = "{{{StartGC|", configurationEnd = "EndGC}}}";
// Serves as the length of a row and as the number of rows, 16 * 16 = 256 entries.
constexpr std::size_t rowEntries = 16;
constexpr char section[] = "GammaConfig2";

// The cast cuts off instead of rounding. 1.001 * 1000 comes out just below 1001 and would become
// 1000 without the small addition.
LONG Thousandths(double number) {
    return static_cast<LONG>(number * 1000 + 1e-6);  // 2.3 is a bit less than 2.3
}

std::string TellEntries(std::span<const BYTE> entries, std::string_view behindEach) {
    std::string text;
    for (const BYTE entry : entries) text.append(FillIn("0x%02X", {entry})).append(behindEach);
    return text;
}

// Skips the blanks that padded fields have in front, which from_chars doesn't accept. A 0x prefix
// overrules the base, so "  0x1F" gives 31 even with base 10. Empty text and numbers too big for
// LONG give nothing; whatever follows the digits is ignored.
std::optional<LONG> ReadNumber(std::string_view text, int base = 10) {
    const std::size_t start = std::min(text.find_first_not_of(' '), text.size());
    text.remove_prefix(start);
    if (text.starts_with("0x") || text.starts_with("0X")) {
        text.remove_prefix(2);
        base = 16;
    }
    LONG number = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), number, base);
    if (result.ec != std::errc()) return {};
    return number;
}

// Needs a number for each entry and ignores text behind the last one. On failure the entries
// before the bad one are already overwritten, so callers read into a copy if the old table
// matters.
bool ReadEntries(std::string_view text, char separator, std::span<BYTE> entries) {
    for (BYTE& entry : entries) {
        const std::size_t end = std::min(text.find(separator), text.size());
        const std::optional<LONG> number = ReadNumber(text.substr(0, end), 16);
        if (!number) return false;
        entry = static_cast<BYTE>(*number);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return true;
}

// Takes a text apart from its start; after a fault there's nothing left.
class Fields {
  public:
    explicit Fields(std::string_view text) : text_(text) {}

    // After a fault the text is empty, so later calls with a mark to find fail as well. Callers
    // can therefore take several fields in a row and check only the last step.
    bool Take(std::string_view expected) {
        if (!text_.starts_with(expected)) return Fail();
        text_.remove_prefix(expected.size());
        return true;
    }
    // An empty field is valid; only a missing end mark is a fault. The result points into the text
    // given to the constructor, which must live as long.
    std::string_view TakeUntil(std::string_view end) {
        const std::size_t place = text_.find(end);
        if (place == std::string_view::npos) return Fail(), std::string_view();
        const std::string_view field = text_.substr(0, place);
        text_.remove_prefix(place + end.size());
        return field;
    }
    LONG TakeNumber() {
        const std::optional<LONG> number = ReadNumber(TakeUntil("|"));
        if (!number) Fail();
        return number.value_or(0);
    }
    std::string_view Rest() const { return text_; }

  private:
    bool Fail() {
        text_ = {};
        return false;
    }

    std::string_view text_;
};

}  // namespace

// --- One table ---

void GammaTable::SetLinear() {
    std::iota(entries.begin(), entries.end(), BYTE{0});
    type = LinearTable;
}

void GammaTable::SetInverted() {
    // Counts up from the back: entries[255] becomes 0 and entries[0] becomes 255.
    std::iota(entries.rbegin(), entries.rend(), BYTE{0});
    type = InvertedTable;
}

void GammaTable::SetZero() {
    entries.fill(0);
    type = ZeroTable;
}

// Checks all numbers before it changes anything, so false leaves the table as it was. The negated
// comparisons also refuse NaN. Kept takes over the numbers and the type but leaves the entries
// alone.
bool GammaTable::ComputeFunction(double newGamma, double newBlackLevel, LONG newVariant) {
    enum Variant : LONG { Kept, Plain, Clipped, Offset, Stretched };
    constexpr double white = 255, part = 0.00392156862745098;
    if (newVariant < Kept || newVariant > Stretched) return false;
    if (!(newGamma >= 0.001 && newGamma <= 9.999) || !(newBlackLevel >= 0 && newBlackLevel <= white))
        return false;
    gamma = newGamma, blackLevel = newBlackLevel, variant = newVariant;
    type = FunctionTable;
    for (std::size_t i = 0; variant != Kept && i < entries.size(); ++i) {
        // With black level 55, level 155 stays 155 for Plain and Clipped, becomes 100 for Offset
        // and 100 / 200 * 255 = 127.5 for Stretched. Level 40 becomes 0 for all but Plain.
        double level = static_cast<double>(i);
        if (variant == Clipped && level < blackLevel) level = 0;
        if (variant >= Offset) level = std::max(level - blackLevel, 0.0);
        // At black level 255 the divisor would be 0, so every level counts as white there.
        if (variant == Stretched) level = blackLevel == white ? white : level / (white - blackLevel) * white;
        entries[i] = static_cast<BYTE>(std::pow(level * part, 1 / gamma) * white);
    }
    return true;
}

void GammaTable::WriteSection(CProfile& profile) const {
    profile.Write("GTType", type);
    profile.Write("GTName", name);
    profile.Write("GTGamma", Thousandths(gamma));
    // Fractions of the black level are lost here: 12.7 is stored as 12.
    profile.Write("GTBW", static_cast<LONG>(blackLevel));
    profile.Write("GTVariant", variant);
    for (std::size_t row = 0; row < rowEntries; ++row) {
        std::string text = TellEntries(std::span(entries).subspan(row * rowEntries, rowEntries), ",");
        text.pop_back();
        profile.Write(FillIn("%02d", {row + 1}), text);
    }
}

// Linear, inverted, zero and function tables are computed anew and their stored rows ignored; only
// user and file tables need the sixteen rows. A bad row returns false with the table half changed,
// which is why Load reads into a copy.
bool GammaTable::ReadSection(const CProfile& profile) {
    type = profile.Read<LONG>("GTType");
    name = profile.ReadText("GTName");
    gamma = profile.Read<LONG>("GTGamma") * 0.001;
    blackLevel = profile.Read<LONG>("GTBW");
    variant = profile.Read<LONG>("GTVariant");
    switch (type) {
        case FunctionTable: ComputeFunction(gamma, blackLevel, variant); return true;
        case LinearTable: SetLinear(); return true;
        case InvertedTable: SetInverted(); return true;
        case ZeroTable: SetZero(); return true;
        case UserTable:
        case FileTable: break;
        default: return true;
    }
    for (std::size_t row = 0; row < rowEntries; ++row)
        if (!ReadEntries(profile.ReadText(FillIn("%02d", {row + 1})), ',',
                         std::span(entries).subspan(row * rowEntries, rowEntries)))
            return false;
    return true;
}

// FromText splits at "|", so a file name or name with a bar in it can't be read back.
std::string GammaTable::ToText() const {
    return std::string(tableBegin) + TellEntries(entries, " ") +
           FillIn("|%2ld|%10ld|%10ld|%2ld|%s|%s|",
                  {type, Thousandths(gamma), static_cast<LONG>(blackLevel), variant, fileName, name}) +
           std::string(tableEnd);
}

// A fault in any field empties the rest, so the check for the end mark catches it. The entries are
// taken as they stand, not computed from type and gamma.
bool GammaTable::FromText(std::string_view text) {
    GammaTable table;
    Fields fields(text);
    if (!fields.Take(tableBegin) || !ReadEntries(fields.TakeUntil("|"), ' ', table.entries)) return false;
    table.type = fields.TakeNumber();
    table.gamma = fields.TakeNumber() * 0.001;
    table.blackLevel = fields.TakeNumber();
    table.variant = fields.TakeNumber();
    table.fileName = fields.TakeUntil("|").substr(0, MAX_PATH - 1);
    table.name = fields.TakeUntil("|");
    if (!fields.Take(tableEnd)) return false;
    *this = std::move(table);
    return true;
}

// --- All of them ---

namespace {

// Judges the text alone, not whether the file exists. A colon may stand only in second place, as
// in "C:\a.ini"; a slash or a blank in front is refused.
bool IsFileName(std::string_view path) {
    return !path.empty() && path.size() <= MAX_PATH && path[0] != ' ' &&
           path.find_first_of("\"/<>|*?") == path.npos &&
           (path.size() < 2 || path.find(':', 2) == path.npos) && path[0] != ':';
}

// Numbers of a configuration in its file.
template <typename Configuration, typename Visit>
void VisitNumbers(Configuration& gamma, const Visit& visit) {
    // Load and Save both come through here, so their keys can't drift apart.
    visit("GCSyncSides", gamma.syncSides);
    visit("GCSplitColF", gamma.sides[0].splitColours);
    visit("GCSplitColB", gamma.sides[1].splitColours);
    visit("GCSrcTypeF", gamma.sides[0].sourceType);
    visit("GCSrcTypeB", gamma.sides[1].sourceType);
}

// "GTNo00" to "GTNo13", for the tables in use.
template <typename Configuration, typename Visit>
bool VisitTables(Configuration& gamma, const Visit& visit) {
    for (int i = 0; i < 2 * GammaConfiguration::colours; ++i) {
        const int side = i / GammaConfiguration::colours, colour = i % GammaConfiguration::colours;
        // Bit i of the mask belongs to table i. With four colours, i = 6 is side 1, colour 2: bit
        // 0x40 and "GTNo12". The first visit that returns false ends the walk.
        if (gamma.mask >> i & 1 &&
            !visit(FillIn("GTNo%d%d", {side, colour}), gamma.sides[side].tables[colour]))
            return false;
    }
    return true;
}

}  // namespace

// Tables that the other one uses win; names, path and numbers stay ours. Masks 0x0F and 0x11 give
// 0x1F, with table 0 taken from the other.
GammaConfiguration GammaConfiguration::Merge(const GammaConfiguration& other) const {
    GammaConfiguration merged = *this;
    for (std::size_t i = 0; i < sides.size() * colours; ++i)
        if (other.mask >> i & 1)
            merged.sides[i / colours].tables[i % colours] = other.sides[i / colours].tables[i % colours];
    merged.mask |= other.mask;
    return merged;
}

bool GammaConfiguration::Load() {
    CProfile profile(path, section);
    if (profile.Read<LONG>("GCVersion") != currentVersion) return false;
    // Starts as a copy, so the path and the tables outside the mask survive. The numbers are read
    // before VisitTables, which selects other sections of the profile.
    GammaConfiguration loaded = *this;
    loaded.name = profile.ReadText("GCName");
    loaded.description = profile.ReadText("GCDesc");
    loaded.mask = profile.Read<BYTE>("GCMask");
    VisitNumbers(loaded, [&](const char* key, LONG& number) { number = profile.Read<LONG>(key); });
    const bool isWhole = VisitTables(loaded, [&](const std::string& place, GammaTable& table) {
        profile.Select(path, place);
        return table.ReadSection(profile);
    });
    if (isWhole) *this = std::move(loaded);
    return isWhole;
}

bool GammaConfiguration::Save() {
    static constexpr std::pair<const char*, const char*> descriptions[] = {
        {"----1-----", "Description of Configuration\n"},
        {"GCName", "Any textstring up to 32 characters"},
        {"GCDesc", "Any textstring"},
        {"GCMask", "Used-Tables-BitMask Blue-Green-Red-Gray for B/F (BB BG BR BA FB FG FR FA)"},
        {"GCSyncSides", "int, 1=same Tables for both sides, 0=use different ones"},
        {"GCSplitColF", "1=different Tables for RGB on Front, 0=one for all colors"},
        {"GCSplitColB", "1=different Tables for RGB on Back, 0=one for all colors"},
        {"GCSrcTypeF", "Front G-Type 0=User,1=File,2=Function,3=Linear,4=Invers,Zero"},
        {"GCSrcTypeB", "Back G-Type 0=User,1=File,2=Function,3=Linear,4=Invers,Zero"},
        {"----2-----", "Description of Tables GT00 to GT08\n"},
        {"GTType", "G-Type 0=User,1=File,2=Function,3=Linear,4=Invers,Zero"},
        {"GTName", "Any textstring up to 32 characters"},
        {"GTGamma", "Gamma Value real number [0.001,...,9,999], otherwise defaulted to 1.0"},
        {"GTBW", "Black Level real number [0.0,...,255.0], otherwise defaulted to 0.0"},
        {"GTVariant", "Integer number of function type 1-4, otherwise 1"},
        {"01 to 16", "Uppercase Hex Ints: 16 lines of the gamma table Gamma(0),...,Gamma(255)"}};
    // False can also mean that there was nothing to save.
    if (!modified || !IsFileName(path)) return false;
    if (!FileExists(path)) {  // the empty lines can't be written later
        std::string lines = "[Descriptions]\r\n";
        for (const auto& [key, text] : descriptions)
            lines.append(key).append("=").append(text).append("\r\n");
        WriteWholeFile(path, lines);
    }
    CProfile profile(path, "Descriptions");
    for (const auto& [key, text] : descriptions) profile.Write(key, text);
    if (!profile.Flush()) return false;

    profile.Select(path, section);
    profile.Write("GCVersion", currentVersion);
    profile.Write("GCName", name);
    profile.Write("GCDesc", description);
    profile.Write("GCMask", mask);
    VisitNumbers(*this, [&](const char* key, LONG number) { profile.Write(key, number); });
    // Stays true if a section can't be flushed, so the next Save tries again. After a failure the
    // remaining tables aren't written.
    modified =
        !profile.Flush() || !VisitTables(*this, [&](const std::string& place, const GammaTable& table) {
            profile.Select(path, place);
            table.WriteSection(profile);
            return profile.Flush();
        });
    return !modified;
}

std::string GammaConfiguration::ToText() const {
    std::string text = std::string(configurationBegin) +
                       FillIn("%4ld|0x%02X|%2ld|%2ld|%2ld|%2ld|%2ld|%s|%s|%s",
                              {currentVersion, mask, syncSides, sides[0].splitColours, sides[1].splitColours,
                               sides[0].sourceType, sides[1].sourceType, path, name, description});
    // All tables go in, whatever the mask says; FromText expects every one.
    for (const Side& side : sides)
        for (const GammaTable& table : side.tables) text += '|' + table.ToText();
    return text.append("|").append(configurationEnd);
}

bool GammaConfiguration::FromText(std::string_view text) {
    GammaConfiguration read;
    Fields fields(text);
    if (!fields.Take(configurationBegin)) return false;
    // Read only to get past it; unlike Load, this takes any number.
    fields.TakeNumber();  // the version
    read.mask = static_cast<BYTE>(fields.TakeNumber());
    for (LONG* number : {&read.syncSides, &read.sides[0].splitColours, &read.sides[1].splitColours,
                         &read.sides[0].sourceType, &read.sides[1].sourceType})
        *number = fields.TakeNumber();
    read.path = fields.TakeUntil("|");
    read.name = fields.TakeUntil("|");
    const std::size_t tables =
        fields.Rest().find("|" + std::string(tableBegin));  // "|" stands in descriptions, too
    if (tables == std::string_view::npos) return false;
    read.description = fields.Rest().substr(0, tables);
    // Steps over the bar, so that the rest begins with the first table's mark.
    fields = Fields(fields.Rest().substr(tables + 1));
    for (Side& side : read.sides) {
        for (GammaTable& table : side.tables) {
            // Without an end mark, find gives npos and adding 8 wraps round to 7. Those 7
            // characters are too short for the begin mark, so FromText refuses them.
            const std::string_view record =
                fields.Rest().substr(0, fields.Rest().find(tableEnd) + tableEnd.size());
            if (!table.FromText(record) || !fields.Take(record) || !fields.Take("|")) return false;
        }
    }
    if (!fields.Take(configurationEnd)) return false;
    *this = std::move(read);
    return true;
}

// Each letter counts times its place from 0: "abc" gives 0 + 98 + 198 = 296. The signed cast makes
// bytes from 0x80 up count alike whether or not char is signed. The result is at most 65534.
DWORD GammaConfiguration::Checksum() const {
    DWORD sum = 0, place = 0;
    for (const char letter : ToText()) sum += static_cast<DWORD>(static_cast<signed char>(letter)) * place++;
    return sum % 65535;
}

// --- In pieces ---

namespace {

constexpr char checksumKey[] = "opt_G_CRC", piecesKey[] = "opt_G_CCLines", pieceKey[] = "opt_G_GC%03ld",
               lastPieceKey[] = "opt_G_GCLast";
constexpr std::string_view opening = "«", closing = "»";  // they keep blanks at the ends

}  // namespace

// The first piece has the highest number.
void GammaConfiguration::WriteOptions(const WriteOption& write) const {
    constexpr std::size_t pieceLength = 200;  // in characters
    const std::u16string text = Widen(ToText());
    // Lengths count UTF-16 units. A text of 450 gives two pieces and a rest of 50: the first 200
    // go to opt_G_GC001, the next to opt_G_GC000 and the rest to opt_G_GCLast.
    const std::size_t pieces = text.size() / pieceLength, rest = text.size() % pieceLength;
    write(checksumKey, std::to_string(Checksum()));
    write(piecesKey, std::to_string(pieces));
    for (std::size_t i = 0; i < pieces; ++i) {
        const std::string piece =
            std::string(opening)
                .append(Narrow(std::u16string_view(text).substr(i * pieceLength, pieceLength)))
                .append(closing);
        write(FillIn(pieceKey, {pieces - 1 - i}), ToWesternStore(piece));
    }
    if (rest) write(lastPieceKey, Narrow(std::u16string_view(text).substr(pieces * pieceLength)));
}

bool GammaConfiguration::ReadOptions(const ReadOption& read) {
    const auto readNumber = [&](const char* key, LONG missing) {
        std::string text;
        return read(key, text) ? ReadNumber(text).value_or(missing) : missing;
    };
    // An equal sum means that this configuration is already the stored one, and the pieces aren't
    // read. A missing or unreadable sum becomes -1, which Checksum can't give.
    if (readNumber(checksumKey, -1) == static_cast<LONG>(Checksum())) return true;
    std::string all, piece;
    // Counts down as WriteOptions does, so the pieces join in their order; the first missing one
    // ends the loop.
    for (LONG left = readNumber(piecesKey, 0); left > 0 && read(FillIn(pieceKey, {left - 1}), piece);
         --left) {
        piece = FromWestern(piece);
        // The marks are removed only where they stand, so a piece without them is taken whole.
        if (piece.starts_with(opening)) piece.erase(0, opening.size());
        if (piece.ends_with(closing)) piece.erase(piece.size() - closing.size());
        all += piece;
    }
    if (read(lastPieceKey, piece)) all += piece;
    return FromText(all);
}
