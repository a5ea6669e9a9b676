/*
 * Reads the body of a VERSIONINFO statement and packs it. ReadVersion first fills the fixed part
 * from the fields before BEGIN, then ReadBlocks walks through the nested blocks and ReadValue
 * turns each value into bytes. Everything meets in one flat map from path to bytes, with the fixed
 * part under a lone backslash, and PackVersion makes the resource from it.
 */
#include <algorithm>

#include "platform/resources/statements.h"
#include "platform/system/version.h"

namespace {

// Copies the object's memory as it is, so it suits plain numbers and structures without pointers.
template <typename Value>
void AppendValue(Bytes& bytes, const Value& value) {
    const ByteView view = std::as_bytes(std::span(&value, 1));
    bytes.insert(bytes.end(), view.begin(), view.end());
}

// a, b, c, d; missing ones are 0.
void ReadFour(ScriptReader& reader, DWORD& high, DWORD& low) {
    DWORD numbers[4] = {};
    numbers[0] = static_cast<DWORD>(reader.Number());
    for (int i = 1; i < 4 && reader.Accept(","); ++i) numbers[i] = static_cast<DWORD>(reader.Number());
    // Checked before packing, where a larger number would spill into its neighbour. A small
    // negative one is caught too, as -1 becomes 0xFFFFFFFF. `1, 2, 3, 4` gives high 0x00010002 and
    // low 0x00030004.
    if (std::ranges::max(numbers) > 0xFFFF) reader.Complain("a version's numbers end at 65535");
    high = numbers[0] << 16 | numbers[1];
    low = numbers[2] << 16 | numbers[3];
}

Bytes ReadValue(ScriptReader& reader) {
    Bytes value;
    if (reader.Peek().kind == Token::Text) {
        const std::string text = reader.Text();
        // Ends with exactly one zero, whether the script writes it or not: "1.0" and "1.0\0" both
        // give 31 2E 30 00.
        const ByteView view = std::as_bytes(
            std::span(text.c_str(), text.find('\0') == text.npos ? text.size() + 1 : text.find('\0') + 1));
        value.assign(view.begin(), view.end());
        return value;
    }
    do {
        // Numbers are 16 bits wide: `0x409, 1200` gives 09 04 B0 04.
        AppendValue(value, static_cast<WORD>(reader.Number()));
    } while (reader.Accept(","));
    return value;
}

void ReadBlocks(ScriptReader& reader, const std::string& path, std::map<std::string, Bytes>& values) {
    reader.ExpectBegin();
    while (!reader.AcceptEnd()) {
        const bool block = reader.Accept("BLOCK");
        if (!block) reader.Expect("VALUE");
        // The path grows with each level: VALUE "b" in BLOCK "a" is stored as \a\b. A path that
        // comes again replaces the earlier value, and an empty block leaves no entry.
        const std::string name = path + "\\" + reader.Text();
        if (block) {
            ReadBlocks(reader, name, values);
        } else {
            reader.Accept(",");
            values[name] = ReadValue(reader);
        }
    }
}

}  // namespace

Bytes ReadVersion(ScriptReader& reader) {
    VS_FIXEDFILEINFO fixed{};
    fixed.dwSignature = 0xFEEF04BD;
    fixed.dwStrucVersion = 0x00010000;
    const std::pair<std::string_view, DWORD*> fields[] = {{"FILEFLAGSMASK", &fixed.dwFileFlagsMask},
                                                          {"FILEFLAGS", &fixed.dwFileFlags},
                                                          {"FILEOS", &fixed.dwFileOS},
                                                          {"FILETYPE", &fixed.dwFileType},
                                                          {"FILESUBTYPE", &fixed.dwFileSubtype}};
    // Fields may come in any order, and those left out stay 0. BEGIN is only looked at, because
    // ReadBlocks expects to consume it.
    while (!reader.NextIs("BEGIN") && !reader.NextIs("{")) {
        if (reader.Accept("FILEVERSION")) {
            ReadFour(reader, fixed.dwFileVersionMS, fixed.dwFileVersionLS);
        } else if (reader.Accept("PRODUCTVERSION")) {
            ReadFour(reader, fixed.dwProductVersionMS, fixed.dwProductVersionLS);
        } else {
            // The test itself consumes the word when it matches, and the search stops there, so no
            // second word is taken.
            const auto* field =
                std::ranges::find_if(fields, [&](auto& row) { return reader.Accept(row.first); });
            if (field == std::end(fields)) reader.Complain("expected FILEVERSION, PRODUCTVERSION or BEGIN");
            *field->second = static_cast<DWORD>(reader.Number());
        }
    }
    std::map<std::string, Bytes> values;
    // Copies the structure, so it has to come after the loop that writes through the pointers in
    // `fields`.
    AppendValue(values["\\"], fixed);
    ReadBlocks(reader, "", values);
    return PackVersion(values);
}
