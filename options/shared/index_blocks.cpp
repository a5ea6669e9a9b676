/*
 * Translates between the scanner's byte blocks, the structures that the program works with and the
 * texts of settings files, and puts together the printed index. Two tables hold the layouts:
 * actionBits for the actions of an event, and FieldsOf for the parameters. Reading, writing and
 * the settings texts go through the same table, so a place is changed once for all of them.
 * PrintIndex needs no block; it works on parameters and values that have been read before.
 */
#include "options/shared/index_blocks.h"

#include <algorithm>
#include <cstdlib>

#include "platform/system/fill_in.h"
#include "platform/system/western_text.h"

// --- Actions ---

const std::string_view indexActionNames =
    "Act,InA,RsA,InB,RsB,InC,RsC,InD,RsD,Lev,Mod,StL,StM,StT,StP,RsP,Stp,Drp,nCn,Pn+,Pn-";

namespace {

// Where an action lies within its event. NextMode, for example, is {1, 2, 4}: byte 1, from bit 2
// on, four bits wide, so its mask is 15.
struct ActionBits {
    std::size_t byte;  // of the event's four
    int shift;
    int bits = 1;

    int Mask() const { return (1 << bits) - 1; }
};
// In the order of IndexAction and of indexActionNames; all three must change together. An entry
// left out at the end would be filled with zeros and quietly read bit 0 of byte 0.
constexpr ActionBits actionBits[indexActions] = {
    {3, 7}, {0, 0}, {0, 1}, {0, 2}, {0, 3}, {0, 4}, {0, 5}, {0, 6}, {0, 7}, {1, 0, 2}, {1, 2, 4},
    {2, 0}, {2, 1}, {2, 2}, {2, 3}, {2, 4}, {3, 0}, {3, 1}, {3, 2}, {3, 3}, {3, 4},
};

// Event 3 and byte 1 give place 13. The index isn't checked: an 88-byte block has room for events
// 0 to 21.
std::size_t PlaceOf(int event, const ActionBits& bits) {
    return static_cast<std::size_t>(event) * 4 + bits.byte;
}

}  // namespace

// The shift comes before the mask. With 0x2D in byte 1, the level is 0x2D & 3 = 1 and the mode is
// 0x2D >> 2 & 15 = 11.
IndexActions ReadActions(const IndexControlBlock& block, int event) {
    IndexActions actions;
    for (int i = 0; i < indexActions; ++i)
        actions[i] = block[PlaceOf(event, actionBits[i])] >> actionBits[i].shift & actionBits[i].Mask();
    return actions;
}

void WriteActions(IndexControlBlock& block, int event, const IndexActions& actions) {
    for (int i = 0; i < indexActions; ++i) {
        const ActionBits& bits = actionBits[i];
        BYTE& byte = block[PlaceOf(event, bits)];
        // Clears only the action's own bits, so its neighbours and bits without an action stay. A
        // value that is too large loses its upper bits: 5 as a level becomes 1.
        byte = static_cast<BYTE>((byte & ~(bits.Mask() << bits.shift)) | (actions[i] & bits.Mask())
                                                                             << bits.shift);
    }
}

// Three digits and a comma for each value: ActionsFromText relies on these columns of four.
std::string ActionsAsText(const IndexActions& actions) {
    std::string text;
    for (const LONG value : actions.values) text += (text.empty() ? "" : ",") + FillIn("%03d", {value});
    return text;
}

IndexActions ActionsFromText(const std::string& text) {
    IndexActions actions;
    for (int i = 0; i < indexActions; ++i) {
        // The value of action 9 is looked for at column 36, whatever stands before it; atol stops
        // at the comma. Where the text is too short, the rest of the actions are 0.
        const std::size_t column = static_cast<std::size_t>(i) * 4;
        const long value = column < text.size() ? std::atol(text.c_str() + column) : 0;
        const int mask = actionBits[i].Mask();
        // For single bits anything but 0 counts as 1. Wider values out of range become 0 and
        // aren't cut down: a level may be 0 to 3, so "004" gives 0.
        actions[i] = static_cast<LONG>(mask == 1 ? value != 0 : value >= 0 && value <= mask ? value : 0);
    }
    return actions;
}

// --- Parameters ---

std::vector<IndexField> FieldsOf(IndexParameters& parameters) {
    using enum IndexField::Kind;
    // The fields point into this very object, so they must not be used once it is gone, and a copy
    // of it needs fields of its own.
    IndexParameters& p = parameters;
    std::vector<IndexField> fields = {{"ndx_C_PatchLeftX", 0, 4, &p.patchLeft},
                                      {"ndx_C_PatchWidth", 4, 4, &p.patchWidth},
                                      {"ndx_C_PatchLength", 8, 4, &p.patchLength}};
    for (std::size_t i = 0; i < p.counters.size(); ++i) {
        const std::string key = "ndx_P_Cnt[" + std::to_string(i) + "].";
        // The counters start at 12, 24, 36 and 48, and 60 follows with the patch mode. Of each
        // twelve bytes the last has no field, so WriteParameters leaves it alone.
        const std::size_t place = 12 + 12 * i;
        IndexParameters::Counter& counter = p.counters[i];
        fields.push_back({key + "Res", place, 4, &counter.reset});
        fields.push_back({key + "Trg", place + 4, 4, &counter.trigger});
        fields.push_back({key + "Inc", place + 8, 2, &counter.increment});
        fields.push_back({key + "Wdt", place + 10, 1, &counter.digits});
    }
    // From 88 on, the delimiters and formats run from counter D back to A, as PrintIndex prints
    // them.
    const IndexField rest[] = {
        {"ndx_C_PMode", 60, 4, &p.patchMode},
        {"ndx_C_SearchFront", 64, 1, &p.searchesFront},
        {"ndx_C_SearchRear", 65, 1, &p.searchesBack},
        {"ndx_P_Fix", 66, 16, &p.fixedText, Text},
        {"ndx_P_Delim6", 82, 1, &p.flagDelimiter, Letter},
        {"ndx_P_PrintSeqID", 83, 1, &p.sequenceFormat},
        {"ndx_P_PrintLevel", 84, 1, &p.levelFormat},
        {"ndx_P_PrintMode", 85, 1, &p.modeFormat},
        {"ndx_P_PrintFlagM", 86, 1, &p.momentaryFormat},
        {"ndx_P_PrintFlagL", 87, 1, &p.latchedFormat},
        {"ndx_P_Delim5", 88, 4, &p.counters[3].delimiter, Text},
        {"ndx_P_PrintCountD", 92, 1, &p.counters[3].format},
        {"ndx_P_Delim4", 93, 4, &p.counters[2].delimiter, Text},
        {"ndx_P_PrintCountC", 97, 1, &p.counters[2].format},
        {"ndx_P_Delim3", 98, 4, &p.counters[1].delimiter, Text},
        {"ndx_P_PrintCountB", 102, 1, &p.counters[1].format},
        {"ndx_P_Delim2", 103, 4, &p.counters[0].delimiter, Text},
        {"ndx_P_PrintCountA", 107, 1, &p.counters[0].format},
        {"ndx_P_Delim1", 108, 4, &p.fixedDelimiter, Text},
        {"ndx_P_PrintFixText", 112, 1, &p.fixedLetters},
    };
    fields.insert(fields.end(), std::begin(rest), std::end(rest));
    return fields;
}

// A letter is written as the number of its byte, with a sign: 0xE4 gives "-28", and no letter
// gives "0".
std::string IndexField::AsText() const {
    if (kind == Number) return std::to_string(*std::get<LONG*>(value));
    const std::string& text = *std::get<std::string*>(value);
    if (kind == Text) return text;
    return std::to_string(text.empty() ? 0 : static_cast<signed char>(ToWestern(text)[0]));
}

void IndexField::SetText(const std::string& text) {
    const long number = std::atol(text.c_str());
    if (kind == Number) {
        *std::get<LONG*>(value) = static_cast<LONG>(number);
    } else {
        // The cast brings -28 back to the byte 0xE4, and 228 would give the same. 0 or a text
        // without a number means no letter. Texts are taken whole here; WriteText cuts them to the
        // field.
        const std::string letter = number ? FromWestern(std::string(1, static_cast<char>(number))) : "";
        *std::get<std::string*>(value) = kind == Text ? text : letter;
    }
}

namespace {

// Fields of one or two bytes are never negative: FF is 255. Only four bytes can fill the sign bit,
// so FF FF FF FE is -2. Collecting in a DWORD keeps the shifts unsigned.
LONG ReadNumber(std::span<const BYTE> bytes) {
    DWORD number = 0;
    for (const BYTE byte : bytes) number = number << 8 | byte;
    return static_cast<LONG>(number);
}

// Goes from the last byte to the first. What doesn't fit is lost: 258 in two bytes is 01 02, but
// 300 in one byte becomes 44.
void WriteNumber(std::span<BYTE> bytes, LONG number) {
    for (std::size_t i = bytes.size(); i-- > 0; number >>= 8) bytes[i] = static_cast<BYTE>(number);
}

// Ends at the first zero or at the end of the field, so a text that fills its field needs no zero.
std::string ReadText(std::span<const BYTE> bytes) {
    return FromWestern(std::string(bytes.begin(), std::ranges::find(bytes, 0)));
}

// The fixed text has a zero behind it, delimiters need none.
void WriteText(std::span<BYTE> bytes, const std::string& text) {
    // Converted first, because the limit counts bytes in the block. The whole field is then zeroed
    // so that nothing of a longer old text stays behind.
    const std::string letters = ToWestern(text);
    std::ranges::fill(bytes, 0);
    // Of a fixed text at most 15 letters go into its 16 bytes; a delimiter can use all four.
    std::copy_n(letters.begin(), std::min(letters.size(), bytes.size() > 4 ? bytes.size() - 1 : bytes.size()),
                bytes.begin());
}

}  // namespace

IndexParameters ReadParameters(const IndexParameterBlock& block) {
    IndexParameters parameters;
    for (const IndexField& field : FieldsOf(parameters)) {
        const std::span bytes = std::span(block).subspan(field.place, field.bytes);
        if (field.kind == IndexField::Number) {
            *std::get<LONG*>(field.value) = ReadNumber(bytes);
        } else {
            *std::get<std::string*>(field.value) = ReadText(bytes);
        }
    }
    return parameters;
}

void WriteParameters(IndexParameterBlock& block, const IndexParameters& parameters) {
    // FieldsOf hands out pointers that can be written through, so it can't take the const
    // original.
    IndexParameters copy = parameters;
    for (const IndexField& field : FieldsOf(copy)) {
        const std::span bytes = std::span(block).subspan(field.place, field.bytes);
        if (field.kind == IndexField::Number) {
            WriteNumber(bytes, *std::get<LONG*>(field.value));
        } else {
            WriteText(bytes, *std::get<std::string*>(field.value));
        }
    }
}

// --- The counters ---

namespace {

// The sequence takes bytes 0 to 3 and the four counters 4 to 19. Byte 21 is neither read nor
// written.
constexpr std::size_t countersPlace = 4, levelPlace = 20, momentaryPlace = 22, latchedPlace = 23;

std::size_t PlaceOfCounter(std::size_t counter) {
    return countersPlace + 4 * counter;
}

}  // namespace

IndexValues ReadValues(const IndexValueBlock& block) {
    const std::span bytes(block);
    IndexValues values{.sequence = ReadNumber(bytes.first(4)),
                       .level = block[levelPlace],
                       .isMomentary = block[momentaryPlace] != 0,
                       .isLatched = block[latchedPlace] != 0};
    for (std::size_t i = 0; i < values.counters.size(); ++i)
        values.counters[i] = ReadNumber(bytes.subspan(PlaceOfCounter(i), 4));
    return values;
}

// The mode is dropped, so after writing and reading back it is 0 until the caller sets it.
void WriteValues(IndexValueBlock& block, const IndexValues& values) {
    const std::span bytes(block);
    WriteNumber(bytes.first(4), values.sequence);
    for (std::size_t i = 0; i < values.counters.size(); ++i)
        WriteNumber(bytes.subspan(PlaceOfCounter(i), 4), values.counters[i]);
    block[levelPlace] = static_cast<BYTE>(values.level);
    block[momentaryPlace] = values.isMomentary;
    block[latchedPlace] = values.isLatched;
}

// --- The printed index ---

namespace {

// With 8 digits, 42 becomes "00000042" when padded with zeros, and six blanks go before or behind
// it when aligned. A number longer than its width isn't cut. A missing value stands as 0 in the
// formats of fixed width.
std::string PrintNumber(LONG format, LONG digits, std::optional<LONG> value) {
    const int width = static_cast<int>(digits);
    const std::string number = std::to_string(value.value_or(0));
    // The difference is kept at 0 or above while it is still signed; as a size, a negative one
    // would be huge.
    const std::string room(
        static_cast<std::size_t>(std::max<int>(width - static_cast<int>(number.size()), 0)), ' ');
    switch (format) {
        case Unformatted: return value ? number : "?";
        case RightAligned: return room + number;
        case LeftAligned: return number + room;
        case ZeroPadded: return std::string(room.size(), '0') + number;
        default: return "";
    }
}

struct PrintedFlag {
    std::string text;
    bool hasDelimiter;
};

// The formats: letter or nothing; letter or the delimiter alone; letter or a blank; "1" or "0".
PrintedFlag PrintFlag(LONG format, char letter, std::optional<bool> value) {
    // A missing value counts as set, so that the preview shows the letter. Only format 1, which
    // can print nothing at all, gives a "?".
    const bool isSet = value.value_or(true);
    switch (format) {
        case 1:
            return value ? PrintedFlag{isSet ? std::string(1, letter) : "", isSet} : PrintedFlag{"?", true};
        case 2: return {isSet ? std::string(1, letter) : "", true};
        case 3: return {std::string(1, isSet ? letter : ' '), true};
        case 4: return {isSet ? "1" : "0", true};
        default: return {"", false};
    }
}

}  // namespace

// With the delimiter "-", a zero-padded sequence 17, a left-aligned level 2, no mode and both
// flags set in format 1, the index begins "00000017-2 -M-L". The counters' part follows.
std::string PrintIndex(const IndexParameters& parameters, const std::optional<IndexValues>& values) {
    const auto valueOf = [&](LONG IndexValues::*field) {
        return values ? std::optional((*values).*field) : std::nullopt;
    };
    std::string index;
    const auto addNumber = [&](LONG format, LONG digits, std::optional<LONG> value) {
        index += PrintNumber(format, digits, value);
        if (format != NotPrinted) index += parameters.flagDelimiter;
    };
    addNumber(parameters.sequenceFormat, 8, valueOf(&IndexValues::sequence));
    addNumber(parameters.levelFormat, 2, valueOf(&IndexValues::level));
    addNumber(parameters.modeFormat, 2, valueOf(&IndexValues::mode));

    const PrintedFlag momentary = PrintFlag(parameters.momentaryFormat, 'M',
                                            values ? std::optional(values->isMomentary) : std::nullopt);
    index += momentary.text + (momentary.hasDelimiter ? parameters.flagDelimiter : "");
    // No flag delimiter goes behind this flag, since the delimiter of counter D comes next.
    index +=
        PrintFlag(parameters.latchedFormat, 'L', values ? std::optional(values->isLatched) : std::nullopt)
            .text;

    // From D down to A. A counter without digits prints no number, but its delimiter still
    // appears.
    for (std::size_t i = parameters.counters.size(); i-- > 0;) {
        const IndexParameters::Counter& counter = parameters.counters[i];
        index += counter.delimiter;
        if (counter.digits)
            index += PrintNumber(counter.format, counter.digits,
                                 values ? std::optional(values->counters[i]) : std::nullopt);
    }
    return index + parameters.fixedDelimiter;
}

bool HasVariableLength(const IndexParameters& parameters) {
    const auto& p = parameters;
    // The flags can be tested together with the numbers because their format 1, letter or nothing,
    // has the same value as Unformatted. These are also the places where PrintIndex puts a "?".
    const std::array formats = {p.sequenceFormat, p.levelFormat, p.modeFormat, p.momentaryFormat,
                                p.latchedFormat};
    return std::ranges::count(formats, Unformatted) > 0 ||
           std::ranges::any_of(p.counters, [](const IndexParameters::Counter& counter) {
               // Without digits the counter isn't printed, so its format doesn't matter.
               return counter.digits > 0 && counter.format == Unformatted;
           });
}

std::string PrintedFixedText(const IndexParameters& parameters) {
    const std::string letters = ToWestern(parameters.fixedText);
    // Counted in the converted form, as in the block. A negative count gives no text, and one
    // beyond the end gives all of it.
    return FromWestern(
        letters.substr(0, static_cast<std::size_t>(std::max<LONG>(parameters.fixedLetters, 0))));
}
