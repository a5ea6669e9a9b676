/*
 * Takes control texts apart. ParseControlText first splits at the commas, then peels mask and
 * limits off the first item until the setting's name is left. FindMarkup works on the whole text
 * by itself, so options stay in the second or third item too. Nothing here reports an error:
 * numbers that can't be read become 0.
 */
#include "kit/dialogs/control_text.h"

#include <algorithm>
#include <charconv>

#include "platform/system/text.h"

namespace {

unsigned ReadMask(std::string_view digits) {
    // from_chars knows no "0x", so the prefix goes first: "0xF0" is read as "F0", 240. Reading
    // stops at the first character that is no hex digit.
    if (digits.starts_with('0')) digits.remove_prefix(1);
    if (digits.starts_with('x') || digits.starts_with('X')) digits.remove_prefix(1);
    unsigned mask = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), mask, 16);
    return mask;
}

// Cuts the text off at the character and gives what stood behind it.
std::optional<std::string_view> CutAt(std::string_view& text, char character) {
    const std::size_t place = text.find(character);
    if (place == std::string_view::npos) return std::nullopt;
    const std::string_view rest = text.substr(place + 1);
    text = text.substr(0, place);
    return rest;
}

}  // namespace

int LeadingNumber(std::string_view text) {
    int number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

std::vector<std::string> SplitControlText(std::string_view text, std::size_t most) {
    std::vector<std::string> items;
    // Leaves room for the rest: with most = 3, "A,B,C,D" is cut twice and gives "A", "B" and
    // "C,D".
    while (items.size() + 1 < most) {
        const auto rest = CutAt(text, ',');
        if (!rest) break;
        items.emplace_back(text);
        text = *rest;
    }
    items.emplace_back(text);
    return items;
}

ControlText ParseControlText(std::string_view text) {
    ControlText parsed;
    std::vector<std::string> items = SplitControlText(text, 3);
    if (items.size() > 1) parsed.second = std::move(items[1]);
    if (items.size() > 2) parsed.third = std::move(items[2]);

    std::string_view name = items[0];
    if (const auto mask = CutAt(name, '|')) parsed.mask = ReadMask(*mask);
    // The leading limit must go before the trailing one is looked for, as both use the percent
    // sign. "%9600%XResolution%25" gives 9600, leaves "XResolution%25", and then gives 25.
    if (const std::size_t end = name.find('%', 1); name.starts_with('%') && end != std::string_view::npos) {
        parsed.divisorsOf = LeadingNumber(name.substr(1));
        name.remove_prefix(end + 1);
    }
    if (const auto limit = CutAt(name, '%')) parsed.multiplesOf = LeadingNumber(*limit);
    parsed.tag = name;
    return parsed;
}

std::optional<std::string> FindMarkup(std::string_view text, std::string_view name, int skipped) {
    for (; skipped > 0; --skipped) {
        const std::size_t comma = text.find(',');
        // With fewer commas than asked for, the search begins behind the last one there is.
        if (comma == std::string_view::npos) break;
        text.remove_prefix(comma + 1);
    }
    while (const auto markup = CutAt(text, '<')) {
        text = *markup;
        if (!EqualNoCase(text.substr(0, name.size()), name)) continue;
        std::string_view value = text.substr(name.size());
        // Without a closing bracket the value runs to the end of the text.
        value = value.substr(0, value.find('>'));
        return std::string(value.starts_with(':') ? value.substr(1) : "");
    }
    return std::nullopt;
}
