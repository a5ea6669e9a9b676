// Numbers and words in texts that translators have written: FillIn("Page %d of %s", {3, name}).
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

struct TextValue : std::variant<std::int64_t, double, std::string_view> {
    template <std::integral Number>
    TextValue(Number number) : variant(static_cast<std::int64_t>(number)) {}
    TextValue(double number) : variant(number) {}
    TextValue(std::string_view text) : variant(text) {}
    TextValue(const std::string& text) : variant(std::string_view(text)) {}
    TextValue(const char* text) : variant(std::string_view(text)) {}
};

// The values take the places of "%d", "%ld", "%04X", "%p", "%c", "%s", "%03.2lf" and so on, in turn. What a value is decides
// how it's written, so a mistake in a text does no harm. "%%" is a "%"; a place without a value stays as it is.
std::string FillIn(std::string_view text, std::initializer_list<TextValue> values);
