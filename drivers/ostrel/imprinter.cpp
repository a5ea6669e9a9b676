#include "drivers/ostrel/imprinter.h"

#include <algorithm>

#include "kit/module/catch_error.h"
#include "platform/system/text.h"

namespace {

// A counter, three dates and the time.
constexpr ImprintElement elements[] = {
    {ImprintElement::Counter,
     ImprintElement::TakesZero | ImprintElement::TakesWidth | ImprintElement::Wraps |
         ImprintElement::IsLimited,
     0, "#S"},
    {ImprintElement::Date, 5, 1, "dY"},
    {ImprintElement::Date, 6, 2, "dY"},
    {ImprintElement::Date, 2, 3, "dY"},
    {ImprintElement::Time, 1, 0, "T"},
};

// Values of "ImprinterLeadingZeroes".
enum LeadingZeros { Blanks, Zeros, NoWidth };

constexpr std::string_view delimiters("\0/-. ", 5);  // by "ImprinterDateDelim"
constexpr std::string_view writtenDelimiters(" /-._", 5);

constexpr int largestCounter = 999'999'999;
constexpr std::size_t anyLength = std::string::npos;

}  // namespace

SheetImprint::SheetImprint(OstrelDriverC& driver)
    : SheetImprint(driver, driver.GetTagByName("ImprinterFormat").GetAscii()) {}

SheetImprint::SheetImprint(OstrelDriverC& driver, const std::string& format)
    : ImprintText(elements), driver_(driver), places_(*driver.GetTables().imprint) {
    const auto number = [&](const char* setting) { return static_cast<int>(driver.GetTagLong(setting)); };
    const int zeros = number("ImprinterLeadingZeroes");
    value = number("ImprinterInitialValue");
    maximum = largestCounter;
    digits = number("ImprinterCounterDigits");
    isFixed = zeros < NoWidth;
    padsWithZeros = zeros == Zeros;
    delimiter = delimiters[std::clamp<std::size_t>(number("ImprinterDateDelim"), 0, delimiters.size() - 1)];
    usualDate = number("ImprinterDateFormat") + 1;
    isValid_ = Parse(format);
}

// The scanner prints all counters and dates of a line alike: as the settings say, which take over what is written.
bool SheetImprint::Accepts(Item& item, char letter) {
    constexpr int widest = 9;
    if ((item.delimiter && letter != 'Y') || item.width > widest) return false;
    const std::size_t code = item.delimiter ? writtenDelimiters.find(item.delimiter) : 0;
    if (code == std::string_view::npos || !ImprintText::Accepts(item, letter)) return false;
    if (letter == 'Y') {
        if (code) writtenDelimiter_ = static_cast<int>(code);
        if (item.width) writtenDate_ = item.width;
        item.delimiter = 0;
    }
    if (item.Kind() != ImprintElement::Counter) return true;
    writesZeros_ |= std::exchange(item.padsWithZeros, false);
    if (item.width) writtenDigits_ = std::exchange(item.width, 0);
    return true;
}

void SheetImprint::AdoptFormat() {
    driver_.imprintFixes = {};  // settings that are fixed can't be stored
    if (!isValid_) return;
    const auto fix = [&](bool isGiven, const char* setting, int written) {
        if (isGiven) driver_.GetTagByName(setting).SetLong(0, written);
        return isGiven;
    };
    driver_.imprintFixes = {
        .leadingZeros = fix(writesZeros_, "ImprinterLeadingZeroes", Zeros),
        .digits = fix(writtenDigits_ > 0, "ImprinterCounterDigitsDialog", writtenDigits_),
        .dateDelimiter = fix(writtenDelimiter_ > 0, "ImprinterDateDelim", writtenDelimiter_),
        .dateFormat = fix(writtenDate_ > 0, "ImprinterDateFormat", writtenDate_ - 1)};
}

// A number that outgrows its digits gets more of them.
std::string SheetImprint::Line() {
    const auto needed = static_cast<int>(std::to_string(std::min(value, maximum)).size());
    digits = std::max(digits, needed);
    return Render(anyLength).value_or("");
}

// ---- The template

void SheetImprint::Check() {
    if (isValid_) CheckLength();
    Compile();
}

void SheetImprint::CheckLength() {
    if (Widen(Line()).size() > longestImprint) throw error::ImprintTooLong;
}

ImprintTemplate SheetImprint::Compile() {
    if (!isValid_ || Items().empty()) throw error::InvalidImprint;
    ImprintTemplate result;
    for (const Item& item : Items()) {
        switch (item.Kind()) {
            case ImprintElement::Counter: AddPlace(places_.counter, result); break;
            case ImprintElement::Date:
                for (const char part : places_.dates.at(item.element->selector - 1)) AddPlace(part, result);
                break;
            case ImprintElement::Time: AddPlace(places_.time, result); break;
            default: AddText(Widen(item.text), result); break;
        }
    }
    CheckLength();
    result.digits = digits;
    return result;
}

void SheetImprint::AddPlace(char place, ImprintTemplate& result) const {
    if (result.places.size() == places_.most) throw error::TooManyPlaces;
    result.places += place;
}

// Blanks around a text have places of their own.
void SheetImprint::AddText(std::u16string_view text, ImprintTemplate& result) const {
    const bool endsBlank = text.size() > 1 && text.ends_with(u' ');
    if (text.starts_with(u' ')) {
        AddPlace(places_.blank, result);
        text.remove_prefix(1);
    }
    if (endsBlank) text.remove_suffix(1);
    const UINT page = places_.codePage;
    if (page && Widen(Narrow(text, page), page) != text) throw error::InvalidImprint;
    if (places_.messages.size() == 1 && text.size() > places_.longestMessage) throw error::MessageTooLong;
    for (; !text.empty(); text.remove_prefix(std::min(text.size(), places_.longestMessage))) {
        const std::u16string_view message = text.substr(0, places_.longestMessage);
        const auto known = std::ranges::find(result.messages, message);
        const auto index = static_cast<std::size_t>(known - result.messages.begin());
        if (index == places_.messages.size()) throw error::TooManyMessages;
        if (known == result.messages.end()) result.messages.emplace_back(message);
        AddPlace(places_.messages[index], result);
    }
    if (endsBlank) AddPlace(places_.blank, result);
}

// ---- For who is writing the text

std::string SheetImprint::Preview() {
    constexpr int lines = 5;
    if (Items().empty()) return Localised("Invalid String");
    if (const int code = CatchError([this] { Check(); })) {
        const std::string problem = LocalisedText(-code);
        if (code != error::ImprintTooLong) return problem;
        return problem + "\n     " + Narrow(Widen(Line()).substr(0, longestImprint));
    }
    std::string preview = Line();
    for (int line = 1; line < lines; ++line) {
        Advance();
        preview += "\n" + Line();
    }
    return preview;
}
