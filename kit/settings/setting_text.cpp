// Settings as texts: for dialogs and in settings files.
#include <algorithm>
#include <bit>
#include <cstdlib>

#include "kit/module/catch_error.h"
#include "kit/module/text.h"
#include "kit/settings/setting_owner.h"
#include "kit/settings/standard_settings.h"
#include "platform/system/text.h"
#include "runtime/lw1.h"
#include "runtime/translations.h"

namespace {

// FindItem has to make the text of each item that it compares, which takes long for a wide range.
// Items after the first 10000 aren't looked at; for whole numbers SetValueTextEx still reads the
// digits afterwards.
constexpr int mostComparedItems = 10000;

// The bits under the mask, moved down to bit 0: 0x1234 with mask 0xFF00 gives 0x12. The mask must
// not be 0, which has no lowest bit to shift by; callers take 0 to mean the whole value and test
// for it first.
TagLong Field(TagLong value, unsigned mask) {
    return (value & mask) >> std::countr_zero(mask);
}

// Text without a number counts as 0. Who must tell the two apart calls TakeNumber itself.
TagLong NumberIn(std::string_view text) {
    return TakeNumber(text).value_or(0);
}

}  // namespace

// A function of the row decides alone. Else the first matching entry of its table counts, and
// since anyOther matches whatever comes, it has to stand last. Digits are what remains. Row and
// tag are passed separately so that StandardText can ask the standard row about a driver's tag.
std::string SettingText(const Setting& row, SDKTagBaseC& tag, TagLong value) {
    if (row.text.forLong) return row.text.forLong(tag, value);
    for (const ValueText& text : row.texts)
        if (text.value == value || text.value == anyOther) return Localised(text.text);
    return std::to_string(value);
}

std::string SDKTagBaseC::TextOf(TagLong value) {
    RunningRule running;
    return SettingText(row_, *this, value);
}

std::string SDKTagBaseC::TextOf(SDKRatC value) {
    RunningRule running;
    return row_.text.forRat ? row_.text.forRat(*this, value) : ToText(value);
}

// A mask picks a field of a whole number and shows it as digits, past the row's texts, which name
// whole values. Rational numbers ignore the mask, and texts ignore the element too.
std::string SDKTagBaseC::GetValueText(int element, unsigned mask) {
    if (row_.type == TypeLong)
        return mask ? std::to_string(Field(GetLong(element), mask)) : TextOf(GetLong(element));
    if (row_.type == TypeRational) return TextOf(GetRat(element));

    const std::string text = GetAscii();
    RunningRule running;
    if (row_.text.forText) return row_.text.forText(*this, text);
    // Items of a list and the default are the driver's words and get translated; other text that
    // somebody has entered is shown as it stands.
    const SDKChoiceBaseC choice = GetChoice();
    return choice.IsList() || text == choice.GetDefaultAscii() ? Localised(text) : text;
}

bool SDKTagBaseC::ShowsWhatItWillBe() {
    return row_.type != TypeAscii && !row_.fallback && !IsEnabled();
}

std::string SDKTagBaseC::GetFieldText(unsigned mask) {
    // Declared outside the condition so that restrictions stay lifted until the text is made.
    // Inside the if they would be back before GetValueText runs.
    std::optional<UnrestrictedSettings> all;
    if (ShowsWhatItWillBe()) all.emplace(driver_);
    return GetValueText(0, mask);
}

SDKRatC SDKTagBaseC::GetFieldNumber() {
    std::optional<UnrestrictedSettings> all;
    if (ShowsWhatItWillBe()) all.emplace(driver_);
    return row_.type == TypeRational ? GetRat() : SDKRatC(GetLong());
}

std::string SDKTagBaseC::GetChoiceText(const SDKChoiceBaseC& choice, int item, unsigned mask) {
    // The item number isn't looked at here: the tag's current value stands for the choice.
    if (choice.IsAny()) return GetValueText(0, mask);
    if (row_.type == TypeAscii) return Localised(choice.GetAsciiItem(item));
    if (row_.type == TypeRational) return TextOf(choice.GetRatItem(item));
    const TagLong value = choice.GetLongItem(item);
    return mask ? std::to_string(Field(value, mask)) : TextOf(value);
}

// The entry for anyOther is left out, as it names no single value. Texts that the row makes by a
// function aren't among these.
std::vector<std::string> SDKTagBaseC::GetTableTexts() const {
    std::vector<std::string> texts;
    for (const ValueText& text : row_.texts)
        if (text.value != anyOther) texts.push_back(Localised(text.text));
    return texts;
}

// "Invoices" and "invoices" may be two. Who has only one may write it either way, and numbers as in other languages:
// "3.5cm" and "3,5 cm".
std::optional<int> SDKTagBaseC::FindItem(const SDKChoiceBaseC& choice, const std::string& text) {
    // Numbers are compared without blanks and with points for commas, so "3,5 cm" becomes "3.5cm".
    // Names stay whole, for a comma or blank may be all that tells two of them apart.
    const auto plain = [&](std::string text) {
        if (row_.type == TypeAscii) return text;
        std::ranges::replace(text, ',', '.');
        std::erase(text, ' ');
        return text;
    };
    const std::string wanted = plain(text);
    std::optional<int> alike;
    for (int item = 0, count = std::min(choice.GetCount(), mostComparedItems); item < count; ++item) {
        const std::string offered = GetChoiceText(choice, item);
        // The exact text wins over an earlier one that differs in case: with "Invoices" as item 0
        // and "invoices" as item 1, "invoices" first notes 0, then returns 1.
        if (offered == text) return item;
        if (!alike && EqualNoCase(plain(offered), wanted)) alike = item;
    }
    return alike;
}

// Programs keep the text of a value. Meanwhile it may not be offered, the language may be another one, or the driver have
// texts of its own in place of the standard ones.
std::optional<TagLong> SDKTagBaseC::FindNamed(const SDKChoiceBaseC& choice, const std::string& text) {
    const Setting* standard = FindStandardSetting(row_.name);
    std::optional<TagLong> value;
    // Offered items come first, then the row's texts, then the standard ones; the test of value
    // keeps the first match. Without a standard setting the row's texts are gone through twice,
    // which changes nothing.
    const auto find = [&](const std::string& name) {
        if (const auto item = FindItem(choice, name)) value = choice.GetLongItem(*item);
        for (const auto& texts : {row_.texts, standard ? standard->texts : row_.texts})
            for (const ValueText& known : texts)
                if (!value && known.value != anyOther && EqualNoCase(Localised(known.text), name))
                    value = known.value;
        return value.has_value();
    };
    if (!FindInAnyLanguage([&] { return find(text); }))
        find(Localised(InEnglish(text)));  // of what was once called so
    return value;
}

// Goes from the most particular reading to the plainest: the row's function, a masked field, an
// offered item, a name from another language or an earlier time, a number. Each step returns once
// it has an answer, so their order decides what an ambiguous text means.
void SDKTagBaseC::SetValueTextEx(int element, const std::string& text, unsigned mask) {
    RunningRule running;
    if (row_.setText) {
        if (IsAccessible()) row_.setText(*this, text);
        return;
    }
    if (mask && row_.type == TypeLong) {
        // With mask 0xFF00 and value 0x1234, "86" (0x56) becomes 0x5600 and the result is 0x5634.
        // The final & cuts off what is too large for the field, so that it can't spill into its
        // neighbours.
        const TagLong field = (NumberIn(text) << std::countr_zero(mask)) & mask;
        return SetLong(element, (GetLong(element) & ~TagLong{mask}) | field);
    }

    const SDKChoiceBaseC choice = GetChoice();
    // Numbers without texts of their own skip the comparison with items and are read as numbers
    // right away.
    const bool hasOwnTexts = row_.type == TypeAscii ? choice.IsList() : row_.text || row_.texts.size();
    if (const auto item = hasOwnTexts ? FindItem(choice, text) : std::nullopt) {
        if (row_.type == TypeAscii) return SetAscii(choice.GetAsciiItem(*item));
        if (row_.type == TypeRational) return SetRat(element, choice.GetRatItem(*item));
        return SetLong(element, choice.GetLongItem(*item));
    }

    // Text that is already an item in its stored form needs no translation and goes on to the
    // plain SetAscii below.
    if (row_.type == TypeAscii && choice.IsList() && !choice.FindAsciiItem(text)) {
        std::optional<int> item;
        if (FindInAnyLanguage([&] { return (item = FindItem(choice, text)).has_value(); }))
            return SetAscii(choice.GetAsciiItem(*item));
        const std::string english = InEnglish(text);  // of what was once called so
        if (choice.FindAsciiItem(english)) return SetAscii(english);
    }
    if (row_.type == TypeLong) {
        if (!hasOwnTexts) return SetLong(element, NumberIn(text));
        if (const auto value = FindNamed(choice, text)) return SetLong(element, *value);
        std::string_view number = text;
        if (const auto value = TakeNumber(number)) return SetLong(element, *value);
        // Unknown words are an error only where a value could have been set.
        if (!IsAccessible()) return;  // nor would a number change it now
        throw error::NothingThere;
    }
    // GetValueText shows the default translated. Turned back here, it is stored as the driver
    // wrote it and stays right when the language changes.
    if (row_.type == TypeAscii)
        return SetAscii(text == Localised(choice.GetDefaultAscii()) ? choice.GetDefaultAscii() : text);
    std::string_view number = text;
    SetRat(element, TakeRat(number).value_or(0));
}

// ---- Settings files

std::string SDKTagBaseC::CellName() {
    // The keys' present values are part of the name, as in "XPosition(-1)". Another order of
    // several keys would make other names, and values saved under the old ones wouldn't be found.
    std::string name = row_.name;
    for (const Key& key : keys_) name += '(' + std::to_string(key.tag->ChosenLong(0)) + ')';
    return name;
}

// What a scanner of one side has kept holds for each side of one that has two, and so does what was kept before the setting
// had a value for each.
std::string SDKTagBaseC::KeptCellName(const Reader& read) {
    std::string name = CellName();
    const Key* sides = Sides();
    // Only 0, 1 and -1 go on to the other names; a larger key value has no common cell to fall
    // back on. For -1 the names tried are "Brightness(-1)", "Brightness(0)" and "Brightness".
    if (!sides || std::abs(sides->tag->ChosenLong(0)) > 1 || read(name)) return name;
    const KeyValue bothSides(*sides->tag, 0);
    name = CellName();
    return read(name) ? name : row_.name;
}

// Values as they are stored: what is offered while settings are unrestricted isn't what the user chose from. One that its
// rules can't tell at the moment is left out, so that the others are saved.
void SDKTagBaseC::WriteText(const Writer& write) {
    RunningRule running;
    UnrestrictedSettings all(driver_);
    // The whole text is put together before anything is written, so a failure at a later element
    // leaves no half value in the file.
    const auto writeCell = [&](const std::string& name) {
        std::string values;
        const int count = row_.type == TypeAscii ? 1 : GetCellCount();
        const auto fetch = [&] {
            if (row_.type == TypeAscii) values = FetchAscii();
            for (int element = 0; element < count && row_.type != TypeAscii; ++element) {
                if (element) values += ' ';
                values += row_.type == TypeRational ? ToText(FetchRat(element))
                                                    : std::to_string(FetchLong(element));
            }
        };
        const int failure = CatchError(fetch);
        if (failure == error::OutOfMemory) throw failure;  // else it has none
        if (failure) return;
        if (count != 1) write(name + ".Length", std::to_string(count));
        write(name, values);
    };
    ForEachCell([&] {
        // Named before OnFront runs, from the keys as ForEachCell has set them.
        const std::string name = CellName();
        OnFront([&] { writeCell(name); });
    });
}

// What can't be read as a number, or isn't taken, leaves its element as it is.
bool SDKTagBaseC::ReadText(const Reader& read) {
    RunningRule running;
    UnrestrictedSettings all(driver_);
    const auto storeNumber = [this](int element, std::string_view word) {
        if (row_.type == TypeRational) {
            const auto value = TakeRat(word);
            return value && !CatchError([&] { SetRat(element, *value); });
        }
        const auto value = TakeNumber(word);
        return value && !CatchError([&] { SetLong(element, *value); });
    };
    // Collected with &=, which doesn't stop at the first failure: the remaining elements and cells
    // are still stored.
    bool understood = true;
    ForEachCell([&] {
        const std::string name = KeptCellName(read);
        const std::optional<std::string> text = read(name);
        if (row_.type == TypeAscii) {
            if (text) understood &= !CatchError([&] { SetAscii(*text); });
            return;
        }

        if (const auto length = read(name + ".Length"); length && !length->empty()) {
            const TagLong count = NumberIn(*length);
            // Checked before the cast to int. A count out of range makes the result false and
            // leaves the old count, with which the values are then read.
            const bool isCount = count >= 1 && count <= mostElements;
            if (isCount) SetCount(static_cast<int>(count));
            understood &= isCount;
        }
        std::string_view rest = text ? std::string_view(*text) : std::string_view();
        // The count is asked for after SetCount, so the loop covers the new elements. When there
        // are fewer words than elements, the words run out as empty ones and the rest keep their
        // values.
        for (int element = 0, count = GetCellCount(); element < count; ++element) {
            // With nothing but blanks left, the search gives npos; the minimum turns that into the
            // whole rest, since remove_prefix must not go past the end.
            rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
            const std::string_view word = rest.substr(0, rest.find(' '));
            rest.remove_prefix(word.size());
            understood &= word.empty() || storeNumber(element, word);
        }
    });
    return understood;
}
