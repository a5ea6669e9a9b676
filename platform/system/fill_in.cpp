/*
 * Fills numbers and words into a text with printf-like places, where the value and not the text
 * settles which type is printed. FillIn copies the plain stretches, and at each "%" ReadPlace
 * tells whether a place begins there. Writer then picks the overload for the value's type and
 * builds a form that suits it, for Print or WriteNumber to carry out. The size letters of the text
 * are read past and dropped.
 */
#include "platform/system/fill_in.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

#include "platform/system/numbers.h"

namespace {

// "%-8.3lf": what stands between the sign and the kind, without the size of the caller's type.
struct Place {
    std::string form;
    char kind = 0;
    std::size_t length = 0;
};

// Length 0 when the "%" at the start is no place.
Place ReadPlace(std::string_view text) {
    constexpr std::string_view sizes = "hlLI", kinds = "diuxXpcsfgeE";
    constexpr std::size_t longestForm = 6;
    const std::size_t formEnd = std::min(text.find_first_not_of("0123456789.+-#", 1), text.size());
    const std::size_t end = std::min(text.find_first_not_of(sizes, formEnd), text.size());
    // "%-8.3lf" gives the form "%-8.3", the kind 'f' and the length 7. Six characters, "%"
    // included, also bound the width: "%99999d" is a place, "%100000d" stays text.
    if (end == text.size() || kinds.find(text[end]) == kinds.npos || formEnd > longestForm) return {};
    return {std::string(text.substr(0, formEnd)), text[end], end + 1};
}

template <typename Value>
std::string Print(const std::string& form, Value value) {
    // The first call measures, and an error (a negative result) counts as 0. The second may write
    // one byte more than size(), which is the string's own closing null.
    std::string text(static_cast<std::size_t>(std::max(std::snprintf(nullptr, 0, form.c_str(), value), 0)),
                     '\0');
    std::snprintf(text.data(), text.size() + 1, form.c_str(), value);
    return text;
}

// Columns are as wide as their characters, where printf counts bytes: those that go on with a character get more room.
std::string FormFor(std::string_view text, const std::string& form) {
    const std::size_t start = std::min(form.find_first_not_of("+-#0", 1), form.size());
    const char* const formEnd = form.data() + form.size();
    std::ptrdiff_t width = 0;
    const char* const widthEnd = std::from_chars(form.data() + start, formEnd, width).ptr;
    if (width == 0) return form;
    // "né" has three bytes but two columns, so "%-8" becomes "%-9" and printf adds six spaces, not
    // five.
    width += std::ranges::count_if(text, [](char byte) { return (byte & 0xC0) == 0x80; });
    return form.substr(0, start) + std::to_string(width) + std::string(widthEnd, formEnd);
}

struct Writer {
    const Place& place;
    const bool isFraction = std::string_view("fgeE").find(place.kind) != std::string_view::npos;

    std::string operator()(std::int64_t number) const {
        if (place.kind == 'c') return std::string(1, static_cast<char>(number));
        if (isFraction) return (*this)(static_cast<double>(number));
        if (place.kind == 'p') return Print("%08llX", static_cast<long long>(number));
        const bool isHex = place.kind == 'x' || place.kind == 'X';
        // Integers arrive here as 64 bits, so "ll" fits whatever size the text named. Kinds that
        // aren't hex, 's' among them, end as 'd'.
        return Print(place.form + "ll" + (isHex ? place.kind : 'd'), static_cast<long long>(number));
    }
    std::string operator()(double number) const {
        return WriteNumber((place.form + (isFraction ? place.kind : 'g')).c_str(), number);
    }
    std::string operator()(std::string_view text) const {
        return Print(FormFor(text, place.form) + 's', std::string(text).c_str());
    }
};

}  // namespace

std::string FillIn(std::string_view text, std::initializer_list<TextValue> values) {
    std::string filled;
    auto value = values.begin();
    while (!text.empty()) {
        const std::size_t start = std::min(text.find('%'), text.size());
        filled += text.substr(0, start);
        text.remove_prefix(start);
        if (text.empty()) break;
        const Place place = ReadPlace(text);
        if (place.length > 0 && value != values.end()) {
            // What is written goes to `filled`, not back into `text`, so a "%" inside a value
            // isn't read as a place.
            filled += std::visit(Writer{place}, static_cast<const TextValue::variant&>(*value++));
            text.remove_prefix(place.length);
        } else {
            filled += '%';
            text.remove_prefix(text.starts_with("%%") ? 2 : 1);
        }
    }
    return filled;
}
