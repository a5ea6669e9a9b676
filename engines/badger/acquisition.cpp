/*
 * Keeps the settings of an acquisition unit as the packed record that the device uses, and
 * translates between that record and a profile file. Tables of rows say which key belongs to which
 * byte and bits, and GetField and SetField do the packing for reading and writing alike, so a new
 * setting is one more row. ReadProfile fills the bytes from a file and WriteProfile puts them
 * back. Configuration adds the checksum for sending, and TakeConfiguration checks it on a record
 * that comes in. The two print texts travel only in the profile, not in the record.
 */
#include "engines/badger/acquisition.h"

#include <algorithm>
#include <cstring>

#include "platform/system/ini.h"

namespace {

constexpr char section[] = "ACQ. SETUP";
using Own = Acquisition::Own;

// One number in the record. Fields of up to 8 bits lie inside a single byte; wider ones are a
// whole word, for which the bit position stays 0.
struct Row {
    const char* key;
    int fallback;
    std::size_t at;  // byte
    int bit = 0, bits = 16;
    // With a unit of 2, a profile value of 10 is stored as 5 and comes back as 10; 11 also comes
    // back as 10.
    int unit = 1;  // the record counts in these
};
constexpr Row Byte(const char* key, int fallback, std::size_t at, int unit = 1) {
    return {key, fallback, at, 0, 8, unit};
}
constexpr Row Bit(const char* key, int fallback, std::size_t at, int bit, int bits = 1) {
    return {key, fallback, at, bit, bits};
}

// Rows may share a byte, as those at 0, 8, 60 and 72 do, but their bits must not overlap. The key
// is what the profile contains, so changing its spelling loses the values in existing files.
constexpr Row rows[] = {
    {"Image memory dimension:", 1, Own::HasLargeMemory},
    {"Acquisition Time out", 8, Own::TimeOut},
    Bit("Devices: external reader", 1, 0, 1),
    Bit("Devices: Badge reader", 0, 0, 2),
    Bit("Devices: Endorser", 0, 0, 3),
    Bit("Devices: Ink-Jet printer", 0, 0, 4),
    Bit("Devices: Sorter", 0, 0, 5),
    Bit("Ext.reader: type", 1, 8, 0),
    Bit("Ext.reader: font", 1, 8, 1, 3),
    {"Ext.reader: initial pos.", 0, 10},
    {"Ext.reader: end pos.", 1000, 12},
    Byte("Ext.reader: baud-rate", 3, 14),
    Byte("Ext.reader: parity", 0, 15),
    Byte("Ext.reader: char lenght", 1, 16),
    Byte("Ext.reader: stop-bit", 0, 17),
    Byte("Sorter: Input", 0, 22),
    Byte("Sorter: Algorithm", 0, 23),
    Byte("Sorter: Init.string pos.", 0, 24),
    Byte("Sorter: End string pos.", 0, 25),
    {"Printer: Initial pos.", 0, 48},
    Byte("Printer: Selection", 0, 50),
    Byte("Printer: Double density", 0, 51),
    Byte("Printer: Intensity", 10, 52),
    Byte("Printer: Xpixeld", 6, 53),
    {"Print file:", 0, Own::PrintsText},
    Byte("Printer: long interval (min)", 10, 54, 2),
    Byte("Printer: medium interval (min)", 4, 55),
    Byte("Printer: short interval (sec)", 40, 56, 2),
    {"IMG_Format", 2, Own::ImageFormat},
    {"JPeg_Quality", 20, Own::JpegQuality},
    Bit("Acq: Front only", 0, 60, 0),
    Bit("Acq: Front + Rear", 1, 60, 1),
    Bit("Acq: B/W", 1, 60, 2),
    Bit("Acq: Gray 256 lev.", 0, 60, 3),
    Bit("Acq: CCD speed", 1, 60, 4),
    Bit("Acq: Doc.thickness", 1, 60, 5),
    Byte("Acq: Resolution", 0, 62),
    Byte("Acq: Front B/W threshold", 8, 63),
    Byte("Acq: Rear B/W threshold", 8, 64),
    {"Acq: Img Right", 0, 65},
    {"Acq: Img Left", 1000, 67},
    {"Acq: Img Bottom", 0, Own::Bottom},
    {"Acq: Img Top", 839, Own::Top},
    Bit("RS232: Baud-rate", 3, 72, 0, 3),
    Bit("RS232: Char lenght", 1, 72, 3),
    Bit("RS232: Stop bit", 0, 72, 4),
    Bit("RS232: Parity", 0, 72, 5, 2),
    {"Endorser: position", 100, 76},
    {"Double feed: lenght", 5, 78},
    {"Double feed: threshold", 100, 80},
};

// They have these values whatever the profile says.
constexpr Row fixedRows[] = {
    Bit("MICR: font", 1, 2, 0), {"MICR: initial pos.", 0, 4}, {"MICR: end pos.", 1000, 6}};

struct TextRow {
    const char* key;
    std::size_t at;
};
// The first text fills bytes 26 to 36, so the second begins right behind it.
constexpr TextRow textRows[] = {{"Sorter: STR1", 26}, {"Sorter: STR2", 37}};
constexpr std::size_t textBytes = 11;  // with a zero at the end

constexpr char printText[] = "Print string:", printFile[] = "Print filename:";
constexpr std::size_t longestPrint = 100;

int GetField(std::span<const std::uint8_t> bytes, const Row& row) {
    const int all = row.bits > 8 ? korvel::GetWord(bytes, row.at) : bytes[row.at];
    // Shifts the field down, masks its bits and then applies the unit. A byte of 3 read with bit 1
    // and 3 bits gives 1.
    return (all >> row.bit & ((1 << row.bits) - 1)) * row.unit;
}

// What is too large becomes the largest that the field holds.
void SetField(std::span<std::uint8_t> bytes, const Row& row, int value) {
    const int largest = (1 << row.bits) - 1;
    // Three bits hold at most 7, so 9 becomes 7. Negative values become 0.
    const int fitting = std::clamp(value / row.unit, 0, largest);
    if (row.bits > 8) return korvel::SetWord(bytes, row.at, fitting);
    // Clears only the field's own bits before setting them, so its neighbours in the byte survive.
    bytes[row.at] = static_cast<std::uint8_t>((bytes[row.at] & ~(largest << row.bit)) | fitting << row.bit);
}

}  // namespace

Acquisition Acquisition::ReadProfile(const char* file) {
    Acquisition result;
    // Fixed fields come from their fallbacks and the file isn't asked, so TakeConfiguration
    // accepts a record made from any profile.
    for (const Row& row : fixedRows) SetField(result.bytes_, row, row.fallback);
    for (const Row& row : rows)
        SetField(result.bytes_, row,
                 static_cast<int>(GetPrivateProfileInt(section, row.key, row.fallback, file)));
    // The field is a whole byte and would hold far more than the highest resolution there is.
    if (result.Resolution() > korvel::configuration::High) result.SetResolution(korvel::configuration::High);
    for (const TextRow& row : textRows) {
        // At most ten characters, so the copy never reaches the eleventh byte, the place of the
        // final zero.
        const std::string text = ReadIniText(section, row.key, "", file).substr(0, textBytes - 1);
        std::ranges::copy(text, result.bytes_.begin() + static_cast<std::ptrdiff_t>(row.at));
    }
    // The colons pick the key at the top of the file; without them the member of the same name
    // would be meant.
    result.printText = ReadIniText(section, ::printText, "", file).substr(0, longestPrint);
    result.printFile = ReadIniText(section, ::printFile, "", file).substr(0, longestPrint);
    return result;
}

// Takes a record whole or not at all: if the sum or a fixed field is wrong, nothing has changed
// yet. The span must hold a complete record, with the sum in its last two bytes.
bool Acquisition::TakeConfiguration(std::span<const std::uint8_t> record) {
    constexpr std::size_t sum = korvel::configurationBytes - 2;
    if (korvel::GetWord(record, sum) != korvel::Sum(record.first(sum))) return false;
    if (std::ranges::any_of(fixedRows, [&](const Row& row) { return GetField(record, row) != row.fallback; }))
        return false;
    std::ranges::copy(record, bytes_.begin());
    return true;
}

bool Acquisition::WriteProfile(const char* file) const {
    IniValues values;
    // Fixed values are written too, although ReadProfile doesn't read them back.
    for (const std::span<const Row> table : {std::span<const Row>(fixedRows), std::span<const Row>(rows)})
        for (const Row& row : table) values.emplace_back(row.key, std::to_string(GetField(bytes_, row)));
    for (const TextRow& row : textRows) {
        const char* text = reinterpret_cast<const char*>(bytes_.data() + row.at);
        // The limit matters for a record from outside, whose text may fill all eleven bytes
        // without a zero.
        values.emplace_back(row.key, std::string(text, strnlen(text, textBytes)));
    }
    values.emplace_back(::printText, printText);
    values.emplace_back(::printFile, printFile);
    return WriteIniValues(section, values, file);
}

std::array<std::uint8_t, korvel::configurationBytes> Acquisition::Configuration() const {
    constexpr std::size_t sum = korvel::configurationBytes - 2;
    std::array<std::uint8_t, korvel::configurationBytes> record{};
    // Stops before the sum, which is worked out anew because the fields may have changed since the
    // bytes were taken over.
    std::copy_n(bytes_.begin(), sum, record.begin());
    korvel::SetWord(record, sum, korvel::Sum(std::span(record).first(sum)));
    return record;
}
