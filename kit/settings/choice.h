// Which values a setting accepts at this moment, and which one is its default: any value, the items of a
// list, a single value, or a range with a step.
//
// A choice is a plain value. It is worked out anew whenever someone asks, from the capabilities and from
// other settings, so it holds its numbers in place and shares its texts.
//
//     choice::List({0, 1, 2})           default: the first one
//     choice::List({0, 1, 2}, 1)        default: 1
//     choice::One(8)
//     choice::Range(0, 255)             default: the minimum
//     choice::Range(0, 255, 5, 100)     step 5, default 100
//     choice::Range(0, 255).Elements(256)
//     choice::Any()                     a reset leaves the value alone; Any(0) and AnyText("%") go back to theirs
//     choice::TextList({{"None"}, {"Bold", 1}})
#pragma once

#include <array>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "kit/settings/values.h"

using TagLong = INT_PTR;  // settings may hold an address, such as the yield procedure

struct SDKAsciiChoiceItemC {
    std::string text;
    LONG value = 0;
    LONG flag = 0;
    const char* setting = nullptr;  // what the item stands for in a list of settings to switch on and off
    bool operator==(const SDKAsciiChoiceItemC&) const = default;
};

using TextItems = std::shared_ptr<const std::vector<SDKAsciiChoiceItemC>>;

class SDKChoiceBaseC {
  public:
    static constexpr std::size_t capacity = 56;  // numbers in a list

    ChoiceKind GetKind() const;
    bool IsList() const { return form_ == Form::List; }
    bool IsRange() const { return form_ == Form::Range; }
    bool IsAny() const { return form_ == Form::Any; }

    // Items are numbered from 0; RangeMinimum and RangeMaximum name the first and the last, RangeStep the
    // step of a range. Throws -4501 for an item that isn't there, and for a text of numbers or a number of
    // texts.
    int GetCount() const;
    SDKRatC GetRatItem(int item) const;
    TagLong GetLongItem(int item) const;
    const std::string& GetAsciiItem(int item) const;
    const SDKAsciiChoiceItemC* FindAsciiItem(std::string_view text) const;  // null: none has that text
    const TextItems& GetTextItems() const { return texts_; }

    TagLong GetDefaultLong() const { return IsAny() ? defaultLong_ : default_.Whole(); }
    SDKRatC GetDefaultRat() const { return default_; }
    const std::string& GetDefaultAscii() const { return defaultText_; }
    int GetDefaultCount() const { return elements_; }  // how many elements the setting has

    // The nearest step of a range; what a list doesn't have becomes the default.
    TagLong Snap(TagLong value) const;
    SDKRatC Snap(SDKRatC value) const;
    std::string Snap(std::string text) const;

    // Builders, for use behind the functions of namespace choice.
    SDKChoiceBaseC Elements(int count) const;  // the same choice for a setting of several elements
    SDKChoiceBaseC Default(SDKRatC value) const;
    SDKChoiceBaseC Default(const std::string& text) const;
    SDKChoiceBaseC Without(LONG number) const;  // the first one left becomes the default
    void Add(SDKRatC number);                   // appends to a list; throws -4433 when it is full
    bool Offers(SDKRatC number) const;
    bool KeepsValue() const { return keepsValue_; }

    static SDKChoiceBaseC MakeAny(bool keepsValue, TagLong value, std::string text);
    void Holds(TagLong value);  // what a setting that accepts anything has now: its one item
    void Holds(std::string text);
    static SDKChoiceBaseC MakeList(TextItems items, const std::string& preferred);
    static SDKChoiceBaseC MakeRange(SDKRatC minimum, SDKRatC maximum, SDKRatC step, SDKRatC preferred);

  private:
    enum class Form : std::uint8_t { List, Range, Any };

    int ItemIndex(int item) const;
    SDKRatC Minimum() const { return numbers_[0]; }
    SDKRatC Maximum() const { return numbers_[1]; }
    SDKRatC Step() const { return numbers_[2]; }

    Form form_ = Form::List;
    bool keepsValue_ = false;
    int count_ = 0;
    int elements_ = 1;
    std::array<SDKRatC, capacity> numbers_;  // of a list; of a range minimum, maximum and step
    TextItems texts_;                        // of a list of texts
    SDKRatC default_;
    std::string defaultText_;
    TagLong defaultLong_ = 0;  // this and what follows: of a setting that accepts anything
    TagLong heldLong_ = 0;
    std::string heldText_;
};

namespace choice {

template <typename Numbers>
SDKChoiceBaseC ListOf(const Numbers& numbers) {  // a vector of numbers; an empty one leaves 0
    SDKChoiceBaseC list;
    for (const auto& number : numbers) list.Add(number);
    if (list.GetCount() == 0) list.Add(0);
    return list;
}
inline SDKChoiceBaseC List(std::initializer_list<SDKRatC> numbers) {
    return ListOf(numbers);
}
inline SDKChoiceBaseC List(std::initializer_list<SDKRatC> numbers, SDKRatC preferred) {
    return ListOf(numbers).Default(preferred);
}
inline SDKChoiceBaseC One(SDKRatC number) {
    return List({number});
}
inline SDKChoiceBaseC OneText(std::string text) {
    return SDKChoiceBaseC::MakeList(
        std::make_shared<const std::vector<SDKAsciiChoiceItemC>>(1, SDKAsciiChoiceItemC{text}), text);
}
inline SDKChoiceBaseC Range(SDKRatC minimum, SDKRatC maximum, SDKRatC step, SDKRatC preferred) {
    return SDKChoiceBaseC::MakeRange(minimum, maximum, step, preferred);
}
inline SDKChoiceBaseC Range(SDKRatC minimum, SDKRatC maximum) {
    return Range(minimum, maximum, 1, minimum);
}
inline SDKChoiceBaseC Any() {
    return SDKChoiceBaseC::MakeAny(true, 0, {});
}
inline SDKChoiceBaseC Any(TagLong value) {
    return SDKChoiceBaseC::MakeAny(false, value, {});
}
inline SDKChoiceBaseC AnyText(std::string text) {
    return SDKChoiceBaseC::MakeAny(false, 0, std::move(text));
}
inline SDKChoiceBaseC TextList(TextItems items) {
    const std::string preferred = items->empty() ? std::string() : items->front().text;
    return SDKChoiceBaseC::MakeList(std::move(items), preferred);
}
inline SDKChoiceBaseC TextList(std::vector<SDKAsciiChoiceItemC> items) {
    return TextList(std::make_shared<const std::vector<SDKAsciiChoiceItemC>>(std::move(items)));
}

}  // namespace choice
