#include "drivers/ostrel/imprinter.h"

#include <algorithm>

#include "platform/system/text.h"

namespace {

// Values of "ImprinterLeadingZeroes".
enum LeadingZeros { Blanks, Zeros, NoWidth };

constexpr std::string_view delimiters("\0/-. ", 5);  // by "ImprinterDateDelim"
constexpr std::string_view writtenDelimiters(" /-._", 5);

constexpr std::size_t anyLength = std::string::npos;

// Takes note of what the fields of a text fix.
class FormatReader : public ImprintText {
  public:
    using ImprintText::ImprintText;

    int digits = 0;
    bool hasZeros = false;
    int delimiterCode = 0;
    int dateSelector = 0;

  private:
    bool Accepts(Item& item, char letter) override {
        constexpr int widest = 9;
        if ((item.delimiter && letter != 'Y') || item.width > widest) return false;
        const std::size_t code = item.delimiter ? writtenDelimiters.find(item.delimiter) : 0;
        if (code == std::string_view::npos || !ImprintText::Accepts(item, letter)) return false;
        if (letter == 'S') {
            hasZeros = item.padsWithZeros;
            digits = item.width;
        }
        if (letter == 'Y') {
            delimiterCode = static_cast<int>(code);
            dateSelector = item.width;
        }
        return true;
    }
};

}  // namespace

SheetImprint::SheetImprint(OstrelDriverC& driver) : ImprintText(driver.GetTables().imprint) {
    constexpr int largestCounter = 999'999'999;
    const auto number = [&](const char* setting) { return static_cast<int>(driver.GetTagLong(setting)); };
    const int zeros = number("ImprinterLeadingZeroes");
    value = number("ImprinterInitialValue");
    maximum = largestCounter;
    ImprintText::digits = number("ImprinterCounterDigits");
    isFixed = zeros < NoWidth;
    padsWithZeros = zeros == Zeros;
    delimiter = delimiters[std::clamp<std::size_t>(number("ImprinterDateDelim"), 0, delimiters.size() - 1)];
    usualDate = number("ImprinterDateFormat") + 1;
    isValid_ = Parse(driver.GetTagByName("ImprinterFormat").GetAscii());
}

// What a counter prints that has outgrown its digits is the scanner's affair.
std::string SheetImprint::Line() const {
    if (!isValid_) throw error::InvalidImprint;
    const std::string line = Render(anyLength).value_or("");
    if (Widen(line).size() > longestImprint) throw error::ImprintTooLong;
    return line;
}

ImprintTemplate SheetImprint::Compile(const ImprintPlaces& places) const {
    ImprintTemplate result;
    const auto add = [&](char place) {
        if (result.places.size() == places.most) throw error::TooManyPlaces;
        result.places += place;
    };
    const auto addMessage = [&](std::u16string_view text) {
        const auto known = std::ranges::find(result.messages, text);
        const auto index = static_cast<std::size_t>(known - result.messages.begin());
        if (index == places.messages.size()) throw error::TooManyMessages;
        if (known == result.messages.end()) result.messages.emplace_back(text);
        add(places.messages[index]);
    };
    const auto addText = [&](std::u16string_view text) {
        const bool endsBlank = text.size() > 1 && text.ends_with(u' ');
        if (text.starts_with(u' ')) {
            add(places.blank);
            text.remove_prefix(1);
        }
        if (endsBlank) text.remove_suffix(1);
        if (places.messages.size() == 1 && text.size() > places.longestMessage) throw error::MessageTooLong;
        for (; !text.empty(); text.remove_prefix(std::min(text.size(), places.longestMessage)))
            addMessage(text.substr(0, places.longestMessage));
        if (endsBlank) add(places.blank);
    };
    for (const Item& item : Items()) {
        switch (item.Kind()) {
            case ImprintElement::Counter: add(places.counter); break;
            case ImprintElement::Date:
                std::ranges::for_each(places.dates.at(item.element->selector - 1), add);
                break;
            case ImprintElement::Time: add(places.time); break;
            default: addText(Widen(item.text)); break;
        }
    }
    return result;
}

void AdoptImprintFormat(OstrelDriverC& driver, const std::string& format) {
    driver.imprintFixes = {};  // settings that are fixed can't be stored
    FormatReader reader(driver.GetTables().imprint);
    reader.usualDate = 1;
    if (!reader.Parse(format)) return;
    const auto fix = [&](bool isGiven, const char* setting, int value) {
        if (isGiven) driver.GetTagByName(setting).SetLong(0, value);
        return isGiven;
    };
    driver.imprintFixes = {
        .leadingZeros = fix(reader.hasZeros, "ImprinterLeadingZeroes", Zeros),
        .digits = fix(reader.digits > 0, "ImprinterCounterDigitsDialog", reader.digits),
        .dateDelimiter = fix(reader.delimiterCode > 0, "ImprinterDateDelim", reader.delimiterCode),
        .dateFormat = fix(reader.dateSelector > 0, "ImprinterDateFormat", reader.dateSelector - 1)};
}

std::string PreviewImprint(OstrelDriverC& driver, const ImprintPlaces& places) {
    constexpr int lines = 5;
    SheetImprint imprint(driver);
    const auto first = imprint.Items().empty() ? std::nullopt : imprint.Render(anyLength);
    if (!first) return Localised("Invalid String");
    const std::u16string characters = Widen(*first);
    if (characters.size() > longestImprint)
        return LocalisedText(-error::ImprintTooLong) + "\n     " +
               Narrow(characters.substr(0, longestImprint));
    try {
        imprint.Compile(places);
    } catch (int code) {
        return LocalisedText(-code);
    }
    std::string preview = *first;
    for (int line = 1; line < lines; ++line) {
        imprint.Advance();
        if (const auto next = imprint.Render(anyLength)) preview += "\n" + *next;
    }
    return preview;
}
