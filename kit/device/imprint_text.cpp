/*
 * Cuts a user's format into items and prints them as one line for the imprinter. Parse splits it
 * into literal runs, counters and fields, with Accepts tying each field to an element of the
 * driver's table, and fills items_; Render turns these into text through TextOf. The public
 * settings are read when a line is printed, except usualDate, which Accepts reads, so it must be
 * set before Parse. Advance moves the counter on between documents.
 */
#include "kit/device/imprint_text.h"

#include <algorithm>
#include <cctype>
#include <cstdint>

#include "kit/module/text.h"
#include "platform/system/text.h"
#include "platform/system/time.h"

namespace {

constexpr std::size_t mostItems = 60;
// Keeps a written width from overflowing an int: it is cut to 1000 after each digit, so the next
// step reaches 10009 at most.
constexpr int largestWidth = 1000;

char Take(std::string_view& text) {
    const char first = text.front();
    text.remove_prefix(1);
    return first;
}

// "#" and "%" begin something unless they stand twice.
bool BeginsItem(std::string_view rest) {
    return (rest.front() == '#' || rest.front() == '%') && (rest.size() == 1 || rest[1] != rest[0]);
}

// The loop ends as soon as the power of ten exceeds the number, so even a count of 1000 stays in
// range; a number of ten digits needs 10^10, hence the 64 bits. LastDigits(12345, 3) is 12345 %
// 1000, so 345.
int LastDigits(int number, int count) {
    std::int64_t numbers = 1;
    for (; count > 0 && numbers <= number; --count) numbers *= 10;
    return static_cast<int>(number % numbers);
}

std::string TwoDigits(int number) {
    const int last = number % 100;
    return {static_cast<char>('0' + last / 10), static_cast<char>('0' + last % 10)};
}

}  // namespace

// ---- Reading

bool ImprintText::Parse(std::string_view format) {
    items_.clear();
    // A plain "#" takes the table's first counter without a width. It doesn't pass through
    // Accepts, so an override isn't asked about it.
    const auto takesItem = [&] {
        if (!BeginsItem(format)) return ParseLiteral(format);
        if (format.front() == '%') return ParseField(format);
        format.remove_prefix(1);
        const auto counter = std::ranges::find(elements_, ImprintElement::Counter, &ImprintElement::kind);
        if (counter == elements_.end()) return false;
        items_.push_back({.element = &*counter});
        return true;
    };
    int plainCounters = 0;
    while (!format.empty()) {
        // Counted before takesItem, which uses up the front of the format. "%S" doesn't count, so
        // "#, %5S" is fine and "# and #" fails at its second "#".
        plainCounters += BeginsItem(format) && format.front() == '#';
        if (takesItem() && plainCounters <= 1 && items_.size() <= mostItems) continue;
        items_.clear();
        return false;
    }
    // An empty format ends here, too, without items; Render then gives the text for a wrong one.
    return true;
}

bool ImprintText::ParseField(std::string_view& rest) {
    Item item;
    rest.remove_prefix(1);
    if (rest.starts_with('0')) item.padsWithZeros = Take(rest) != 0;
    // A zero isn't part of the number: in "%10S" the width is 1, and '0' is then tried as the
    // letter.
    while (!rest.empty() && '1' <= rest.front() && rest.front() <= '9')
        item.width = std::min(10 * item.width + (Take(rest) - '0'), largestWidth);
    if (!rest.empty() && std::ispunct(static_cast<unsigned char>(rest.front()))) item.delimiter = Take(rest);
    if (rest.empty() || !Accepts(item, Take(rest))) return false;
    items_.push_back(std::move(item));
    return true;
}

bool ImprintText::ParseLiteral(std::string_view& rest) {
    Item item;
    while (!rest.empty() && !BeginsItem(rest)) {
        const char letter = Take(rest);
        // A single "#" or "%" has ended the loop, so one seen here is the first of a pair, and the
        // second is what gets printed.
        const bool standsForNext = letter == '\\' || letter == '#' || letter == '%';
        if (standsForNext && rest.empty()) return false;
        item.text += standsForNext ? Take(rest) : letter;
    }
    items_.push_back(std::move(item));
    return true;
}

bool ImprintText::Accepts(Item& item, char letter) {
    using enum ImprintElement::Kind;
    const auto isNumber = [](const ImprintElement& element) {
        return element.kind == Counter || element.kind == Value;
    };
    // A number's width is free, while for a date or time the number must be the element's
    // selector. Without a number a date whose selector is usualDate fits, too.
    const auto isMeant = [&](const ImprintElement& element) {
        if (!element.letters || std::string_view(element.letters).find(letter) == std::string_view::npos)
            return false;
        return isNumber(element) || element.selector == item.width ||
               (item.width == 0 && element.kind == Date && element.selector == usualDate);
    };
    const auto element = std::ranges::find_if(elements_, isMeant);
    if (element == elements_.end()) return false;
    // Points into the driver's table, which therefore has to outlive the items.
    item.element = &*element;
    // The format of a date or time is a layout number, so the flags below are tested for counters
    // and values only.
    if (!isNumber(*element)) return true;
    const bool takesWidth = element->format & ImprintElement::TakesWidth;
    const bool takesZero = takesWidth && element->format & ImprintElement::TakesZero;
    return (takesWidth || item.width == 0) && (takesZero || !item.padsWithZeros);
}

// ---- Printing

std::optional<std::string> ImprintText::Render(std::size_t longest) const {
    if (items_.empty()) return Localised("Invalid Format String");
    // Read once for the whole line, so that all its dates and times agree.
    SYSTEMTIME now;
    GetLocalTime(&now);
    std::string line;
    for (const Item& item : items_) {
        // With ' ' as separator, "No." and "42" become "No. 42", and "No. " gets no second space.
        if (separator && !line.empty() && line.back() != separator) line += separator;
        const auto text = TextOf(item, now);
        if (!text) return {};
        line += *text;
    }
    // Measured after widening, as the line may have more bytes than characters.
    if (Widen(line).size() > longest) return {};
    return line;
}

std::optional<std::string> ImprintText::TextOf(const Item& item, const SYSTEMTIME& now) const {
    if (!item.element) return item.text;
    switch (item.element->kind) {
        case ImprintElement::Counter: {
            const int number = Number();
            const bool isTooLarge = item.element->format & ImprintElement::IsLimited && number > maximum;
            if (number < 0 || isTooLarge) return {};
            // Only a written width cuts: 12345 as "%3S" gives "345", but with just isFixed and 3
            // digits NumberText refuses it.
            const bool isCut = item.element->format & ImprintElement::TurnsOver && item.width != 0;
            return NumberText(item, std::to_string(isCut ? LastDigits(number, item.width) : number));
        }
        case ImprintElement::Value: {
            const std::string text = GetValue(*item.element);
            const bool isNumber = std::ranges::all_of(text, [](char c) { return '0' <= c && c <= '9'; });
            if (!isNumber && !(item.element->format & ImprintElement::IsPlainText)) return {};
            return NumberText(item, text);
        }
        case ImprintElement::Date: return DateText(item, now);
        case ImprintElement::Time: {
            const std::string minutes = TwoDigits(now.wHour) + ':' + TwoDigits(now.wMinute);
            return item.element->format == 2 ? minutes + ':' + TwoDigits(now.wSecond) : minutes;
        }
        default: return item.text;
    }
}

// One limited counter that wraps is enough to make the shared value begin again with 1, however
// far it is past maximum. The value itself stays until Advance, which counts on from the 1
// printed.
int ImprintText::Number() const {
    const auto wraps = [](const ImprintElement& element) {
        constexpr int both = ImprintElement::IsLimited | ImprintElement::Wraps;
        return element.kind == ImprintElement::Counter && (element.format & both) == both;
    };
    return value > maximum && std::ranges::any_of(elements_, wraps) ? 1 : value;
}

std::optional<std::string> ImprintText::NumberText(const Item& item, std::string number) const {
    const bool hasWidth = item.width != 0 || isFixed;
    const auto width = static_cast<std::size_t>(item.width != 0 ? item.width : std::max(digits, 0));
    if (!hasWidth) return number;
    if (number.size() > width) return {};
    const bool isText = item.element->format & ImprintElement::IsPlainText;
    const bool hasZeros = !isText && (item.padsWithZeros || padsWithZeros);
    return number.insert(0, width - number.size(), hasZeros ? '0' : ' ');
}

std::string ImprintText::DateText(const Item& item, const SYSTEMTIME& now) const {
    static constexpr const char* months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                             "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    const std::string day = TwoDigits(now.wDay), month = TwoDigits(now.wMonth), year = TwoDigits(now.wYear);
    const std::string longYear = std::to_string(now.wYear);
    const auto joined = [&](const std::string& first, const std::string& second, const std::string& third) {
        const char between = item.delimiter ? item.delimiter : delimiter;
        const std::string part = between ? std::string(1, between) : std::string();
        return first + part + second + part + third;
    };
    switch (item.element->format) {
        case 1: return joined(year, month, day);
        case 2: return joined(longYear, month, day);
        case 3: return joined(month, day, year);
        // The clamp keeps the index within the twelve names. This layout uses neither delimiter.
        case 4: return day + ' ' + months[std::clamp<int>(now.wMonth, 1, 12) - 1] + "., " + longYear;
        case 5: return joined(month, day, longYear);
        default: return joined(day, month, longYear);
    }
}
