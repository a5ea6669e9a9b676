/*
 * Converts between text and exact fractions: it parses measures that a user types into inches,
 * formats inches for display, and takes plain numbers and fractions off the front of a text.
 * Parsing works on a view that shrinks as parts are recognised, first the whole number, then a
 * fraction, then a unit. The taking functions at the end shorten the caller's view in the same
 * way, so calls can follow each other on one text.
 */
#include "kit/settings/values.h"

#include <bit>
#include <charconv>
#include <limits>

#include "kit/module/text.h"

namespace {

// Reads a measure from front to back.
struct Reader {
    std::string_view rest;

    static bool IsDigit(char c) { return c >= '0' && c <= '9'; }
    bool AtDigit() const { return !rest.empty() && IsDigit(rest.front()); }

    void SkipBlanks() {
        while (!rest.empty() && (rest.front() == ' ' || rest.front() == '\t')) rest.remove_prefix(1);
    }
    // Takes the word whole or leaves the text as it was, so alternatives can be tried one after
    // another.
    bool Take(std::string_view word) {
        if (!rest.starts_with(word)) return false;
        rest.remove_prefix(word.size());
        return true;
    }
    // Once the number is above the limit, further digits are skipped but no longer counted. The
    // result therefore stays below about ten times the limit and can't overflow, and the caller
    // still sees that it is too large. Without digits it is 0.
    std::int64_t Digits(std::int64_t limit) {
        std::int64_t number = 0;
        for (; AtDigit(); rest.remove_prefix(1))
            if (number <= limit) number = number * 10 + (rest.front() - '0');
        return number;
    }
};

constexpr std::int64_t longestMeasure = 200000000;

SDKRatC ReadFraction(Reader& reader) {
    std::int64_t value = 0, scale = 1;
    for (; reader.AtDigit(); reader.rest.remove_prefix(1)) {
        // Eight decimals count; later ones are read past, so that the unit behind them is still
        // found.
        if (scale == 100000000) continue;
        value = value * 10 + (reader.rest.front() - '0');
        scale *= 10;
    }
    return {value, scale};
}

// Understands "8.5" or "8,5", "17/2" and "8 1/2"; all three are 17/2.
SDKRatC ReadAmount(Reader& reader, std::int64_t whole) {
    if (reader.Take(".") || reader.Take(",")) return whole + ReadFraction(reader);
    if (reader.Take("/")) return {whole, reader.Digits(longestMeasure)};

    // Looks ahead with a copy. In "8 cm" no digit follows the blank, so the original reader stays
    // where it was and the unit is read next.
    Reader behindBlanks = reader;
    behindBlanks.SkipBlanks();
    if (behindBlanks.rest.size() == reader.rest.size() || !behindBlanks.AtDigit()) return whole;
    reader = behindBlanks;
    const std::int64_t numerator = reader.Digits(longestMeasure);
    // A second number has to be a numerator: "8 5" is an error.
    if (!reader.Take("/")) throw error::NothingThere;
    return whole + SDKRatC(numerator, reader.Digits(longestMeasure));
}

std::optional<int> ReadUnit(Reader& reader) {
    // Millimetres aren't in this list; both callers test for them first.
    if (reader.Take("\"") || reader.Take("in") || reader.Take("Zoll")) return UnitInches;
    if (reader.Take("cm")) return UnitCentimetres;
    if (reader.Take("pt")) return UnitPoints;
    if (reader.Take("pi")) return UnitDots;
    return std::nullopt;
}

}  // namespace

SDKRatC SDKRatC::Parse(std::string_view text, int unit, SDKRatC dotsPerInch, int* named) {
    Reader reader{text};
    reader.SkipBlanks();
    const std::int64_t whole = reader.Digits(longestMeasure);
    // Too large a number gives the limit itself, in inches, without a look at the unit.
    if (whole > longestMeasure) return longestMeasure;

    const SDKRatC amount = ReadAmount(reader, whole);
    reader.SkipBlanks();
    // Returns before `named` is written, so the caller's unit stays as it was.
    if (reader.Take("mm")) return amount / millimetresPerInch;
    const std::optional<int> written = ReadUnit(reader);
    if (written && named) *named = *written;
    // A unit in the text wins over the one passed in, which only serves for bare numbers.
    switch (written.value_or(unit)) {
        // 100/254 is 1/2.54 without rounding: 2.54 cm give exactly one inch.
        case UnitCentimetres: return amount * SDKRatC(100, 254);
        case UnitPoints: return amount / 72;
        // 1700 dots at 200 dpi are 8.5 inches.
        case UnitDots: return amount / dotsPerInch;
        default: return amount;
    }
}

// The unit must stand at the very front; blanks before it aren't skipped.
bool BeginsWithUnit(std::string_view text) {
    Reader reader{text};
    return reader.Take("mm") || ReadUnit(reader);
}

std::string SDKFormatMeasure(SDKRatC inches, int unit) {
    if (unit == UnitCentimetres) return Localised("%gcm", {inches.ToDouble() * 2.54});
    if (unit == UnitPoints) return Localised("%gpt", {inches.ToDouble() * 72});
    if (unit != UnitInches) throw error::NothingThere;

    const std::int64_t whole = inches.Whole();
    const SDKRatC rest = inches - whole;
    if (rest == 0) return std::to_string(whole) + '"';
    const auto isKnown = [](LONG denominator) {  // people read 3/64 and 2/3 inches, not 4/25 or 100/127
        constexpr int finest = 64, simple = 10;
        return denominator > 0 &&
               (denominator <= simple ||
                (denominator <= finest && std::has_single_bit(static_cast<DWORD>(denominator))));
    };
    // Below one inch, 2/3 and 3/64 stay fractions, while 4/25 is shown as 0.16.
    if (whole == 0 && isKnown(rest.denominator)) return ToText(rest) + '"';
    // Behind a whole number only halves, quarters, eighths and so on are used: 17/2 becomes 8 1/2,
    // but 25/3 is written as a decimal.
    if (whole != 0 && rest.denominator > 0 && std::has_single_bit(static_cast<DWORD>(rest.denominator)))
        return std::to_string(whole) + ' ' + ToText(rest) + '"';
    return Localised("%g\"", {inches.ToDouble()});
}

std::string ToText(SDKRatC value) {
    // The denominator must not be 0 here. 34/2 divides evenly and gives "17".
    if (value.numerator % value.denominator == 0) return std::to_string(value.Whole());
    return std::to_string(value.numerator) + '/' + std::to_string(value.denominator);
}

std::optional<std::int64_t> TakeNumber(std::string_view& text) {
    // Leading blanks are gone from the caller's text even if no number follows.
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    std::string_view digits = text;
    // from_chars doesn't accept a plus sign, so it is skipped here.
    if (digits.starts_with('+')) digits.remove_prefix(1);
    std::int64_t number = 0;
    const auto [end, problem] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (problem == std::errc::result_out_of_range)
        number = digits.starts_with('-') ? std::numeric_limits<std::int64_t>::min()
                                         : std::numeric_limits<std::int64_t>::max();
    else if (problem != std::errc())
        return std::nullopt;
    // Measured from the start of `text`, so a skipped plus sign is removed too.
    text.remove_prefix(end - text.data());
    return number;
}

std::optional<SDKRatC> TakeRat(std::string_view& text) {
    const auto numerator = TakeNumber(text);
    if (!numerator || !text.starts_with('/')) return numerator;
    text.remove_prefix(1);
    // A slash with no number behind it counts as a denominator of 1: "3/" gives 3, and the slash
    // is used up.
    return SDKRatC(*numerator, TakeNumber(text).value_or(1));
}
