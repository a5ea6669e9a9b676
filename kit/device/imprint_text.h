// What an imprinter prints on each document: text with a counter, the date and the time in it.
//
// A driver names what its users may write, and by which letters:
//
//     constexpr ImprintElement elements[] = {
//         {ImprintElement::Counter, ImprintElement::TakesWidth | ImprintElement::TakesZero, 0, "S"},
//         {ImprintElement::Date, 5, 1, "Y"},
//         {ImprintElement::Date, 2, 2, "Y"},
//         {ImprintElement::Time, 1, 0, "T"},
//     };
//     ImprintText text(elements);
//     text.value = 42;
//     if (wanted.empty()) return;  // an empty text is told as a wrong one, on paper, too
//     if (!text.Parse(wanted)) throw invalidText;  // "Paid %05S on %2Y"
//     const auto line = text.Render(40);  // "Paid 00042 on 2004/05/25"; nothing: it is longer, or the counter is
//     text.Advance();
//
// "#" is the counter, too, once in a text. Otherwise "%" begins a field: "0" for leading zeros, a number, a punctuation
// character, and the letter. The number is the counter's width or, where several elements share a letter, the selector
// of one of them. "##", "%%" and a backslash before any character print the character itself.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct ImprintElement {
    enum Kind { Text, Counter, Date, Time, Value };
    // `format` of a counter or value.
    enum CounterFormat {
        TakesZero = 1,     // leading zeros may be written; only together with TakesWidth
        TakesWidth = 8,    // a width may be written
        Wraps = 16,        // behind the largest number it begins again with 1
        IsLimited = 32,    // ... else there it ends
        IsPlainText = 64,  // a value that isn't a number
        TurnsOver = 128    // shows its last digits where a width has no room for all
    };

    Kind kind;
    int format;  // of a date: 1 YY/MM/DD, 2 YYYY/MM/DD, 3 MM/DD/YY, 4 "25 May., 2004", 5 MM/DD/YYYY, 6 DD/MM/YYYY;
                 // of a time: 1 HH:MM, 2 HH:MM:SS
    int selector;
    const char* letters;
};

class ImprintText {
  public:
    struct Item {
        const ImprintElement* element = nullptr;  // null: `text` as it stands
        std::string text{};
        int width = 0;  // 0: none was written
        bool padsWithZeros = false;
        char delimiter = 0;

        ImprintElement::Kind Kind() const { return element ? element->kind : ImprintElement::Text; }
    };

    explicit ImprintText(std::span<const ImprintElement> elements) : elements_(elements) {}
    virtual ~ImprintText() = default;

    bool Parse(std::string_view format);  // false: there is no such field; nothing is left then
    // The text of this moment. Nothing: it has more characters than that, or a number doesn't fit its width.
    std::optional<std::string> Render(std::size_t longest) const;
    void Advance() { value = Number() + step; }  // behind each document

    const std::vector<Item>& Items() const { return items_; }  // for who builds a scanner's own template

    int value = 0;
    int step = 1;
    int maximum = 0;
    int digits = 0;  // of a counter whose width isn't written, if it `isFixed`
    bool isFixed = false;
    bool padsWithZeros = false;
    int usualDate = 0;     // the selector that counts when none is written
    char delimiter = '/';  // of dates that don't write one of their own: "%2-Y"; 0: none
    char separator = 0;    // between the items

  protected:
    // Finds the element of a field whose other parts are in the item. Drivers may refuse some or take note of them.
    virtual bool Accepts(Item& item, char letter);
    virtual std::string GetValue(const ImprintElement& /*value*/) const { return {}; }

  private:
    bool ParseField(std::string_view& rest);
    bool ParseLiteral(std::string_view& rest);
    int Number() const;  // the counter as it is printed
    std::optional<std::string> TextOf(const Item& item, const struct SYSTEMTIME& now) const;
    std::optional<std::string> NumberText(const Item& item, std::string number) const;
    std::string DateText(const Item& item, const struct SYSTEMTIME& now) const;

    const std::span<const ImprintElement> elements_;
    std::vector<Item> items_;
};
