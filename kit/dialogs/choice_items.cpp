/*
 * Translates between a setting's choice and the item numbers and texts that controls work with.
 * Numbers without a mask are looked up by value, in a range by arithmetic alone; with a mask, or
 * for texts, items are compared as the user reads them. Nothing is remembered between calls, so an
 * item number holds only for the choice it was found in. For typed input, ReadTyped comes before
 * the value is stored and IsSameNumber after it.
 */
#include "kit/dialogs/choice_items.h"

#include <algorithm>

#include "kit/module/catch_error.h"
#include "platform/controls/common_controls.h"
#include "platform/system/numbers.h"
#include "platform/system/text.h"

namespace {

// Bounds the walks over item texts and the list itself: ListedItems returns at most 10001 entries,
// these and the last one.
constexpr int mostItems = 10000;

// One fitting limit is enough: with divisorsOf 9600 and multiplesOf 25, 96 passes because 9600 %
// 96 is 0, though it is no multiple of 25. A divisor of 0 fits nothing, which also keeps % from
// dividing by zero.
bool FitsLimits(std::int64_t value, const ControlText& text) {
    const auto divides = [](std::int64_t divisor, std::int64_t number) {
        return divisor != 0 && number % divisor == 0;
    };
    return (text.divisorsOf && divides(value, *text.divisorsOf)) ||
           (text.multiplesOf && divides(*text.multiplesOf, value));
}

std::optional<int> FindNumber(const SDKChoiceBaseC& choice, SDKRatC value) {
    const int count = choice.GetCount();
    if (choice.IsRange()) {
        const SDKRatC first = choice.GetRatItem(RangeMinimum), last = choice.GetRatItem(RangeMaximum);
        if (value < first || last < value) return std::nullopt;
        // A range of a single value would divide by zero below.
        if (first == last) return 0;
        // Rounds to the nearest item, without a walk: 25 in 0 to 100 with 21 items gives 0.25 * 20
        // + 0.5 = 5.5, so item 5.
        return static_cast<int>(((value - first).ToDouble() / (last - first).ToDouble()) * (count - 1) + 0.5);
    }
    for (int item = 0; item < count; ++item)
        if (choice.GetRatItem(item) == value) return item;
    return std::nullopt;
}

bool FitsRange(const SDKChoiceBaseC& choice, TagType type, std::string_view text) {
    if (type == TypeAscii) return false;
    const SDKRatC value =
        type == TypeRational ? TakeRat(text).value_or(0) : SDKRatC(TakeNumber(text).value_or(0));
    const SDKRatC first = choice.GetRatItem(RangeMinimum);
    const std::int64_t step = choice.GetRatItem(RangeStep).Whole();
    // Steps count from the start of the range, not from zero. From 0 to 100 by 5, 25 passes and 27
    // leaves a remainder of 2. A step of 0 or 1 sets no further condition.
    return first <= value && value <= choice.GetRatItem(RangeMaximum) &&
           (step <= 1 || (value - first).Whole() % step == 0);
}

}  // namespace

std::vector<int> ListedItems(const SDKChoiceBaseC& choice, TagType type, const ControlText& text) {
    const bool isLimited = type != TypeAscii && (text.divisorsOf || text.multiplesOf);
    // -1 for an empty choice: then neither the loop nor the line after it adds anything.
    const int last = choice.GetCount() - 1;
    std::vector<int> items;
    for (int item = 0; item < std::min(last, mostItems); ++item)
        if (!isLimited || item == 0 || FitsLimits(choice.GetRatItem(item).Whole(), text))
            items.push_back(item);
    // Added outside the loop, so that the end is there even when the limits or mostItems leave out
    // what comes before it, and is never there twice.
    if (last >= 0) items.push_back(last);
    return items;
}

bool OffersSame(const SDKChoiceBaseC& a, const SDKChoiceBaseC& b) {
    const int count = a.GetCount();
    // The two ! turn the pointers into yes or no: both have texts or neither has, so the
    // comparison below may dereference both.
    if (a.GetKind() != b.GetKind() || count != b.GetCount() || !a.GetTextItems() != !b.GetTextItems())
        return false;
    if (a.GetTextItems())
        return a.GetTextItems() == b.GetTextItems() || *a.GetTextItems() == *b.GetTextItems();
    if (a.IsAny()) return a.GetLongItem(0) == b.GetLongItem(0) && a.GetAsciiItem(0) == b.GetAsciiItem(0);
    const auto sameItem = [&](int item) { return a.GetRatItem(item) == b.GetRatItem(item); };
    // The counts are equal by now, so equal ends settle it without walking through what may be
    // billions of items.
    if (a.IsRange()) return sameItem(0) && sameItem(count - 1);
    for (int item = 0; item < count; ++item)
        if (!sameItem(item)) return false;
    return true;
}

std::optional<int> FindValue(SDKTagBaseC& tag, unsigned mask) {
    const SDKChoiceBaseC choice = tag.GetChoice();
    // A mask leaves only a part of the number, which has to be compared as text. With mask 0xF the
    // value 0x32 reads "2", and so does the item 0x32.
    if (!mask && tag.GetType() != TypeAscii && !choice.IsAny()) {
        return FindNumber(choice, tag.GetType() == TypeRational ? tag.GetRat() : SDKRatC(tag.GetLong()));
    }
    const std::string value = tag.GetValueText(0, mask);
    for (int item = 0, count = std::min(choice.GetCount(), mostItems); item < count; ++item)
        if (tag.GetChoiceText(choice, item, mask) == value) return item;
    return std::nullopt;
}

// The result counts in GetFullChoice, that of FindValue in GetChoice; the two must not be mixed.
std::optional<int> FindValueWhileOff(SDKTagBaseC& tag) {
    const SDKChoiceBaseC all = tag.GetFullChoice();
    if (tag.GetType() == TypeAscii || all.IsAny()) return std::nullopt;
    return FindNumber(all, tag.GetFieldNumber());
}

bool IsValueAllowed(SDKTagBaseC& tag, const std::string& value, unsigned mask) {
    const SDKChoiceBaseC choice = tag.GetChoice();
    if (choice.IsRange() && !mask) return FitsRange(choice, tag.GetType(), value);
    if (choice.IsAny() && !mask) return true;
    // Compares what the user reads, capitals included: where 7 is shown as "Blue", "Blue" is
    // allowed and "7" is not. With a mask, ranges come here too.
    for (int item = 0, count = std::min(choice.GetCount(), mostItems); item < count; ++item)
        if (tag.GetChoiceText(choice, item, mask) == value) return true;
    return false;
}

static std::string_view UnitIn(std::string_view text) {
    // Without a digit find_last_of gives npos, and npos + 1 wraps to 0, so the whole text stays.
    text.remove_prefix(text.find_last_of("0123456789") + 1);
    // When nothing but blanks is left the search gives npos, which min cuts to the length: the
    // unit is empty.
    text.remove_prefix(std::min(text.find_first_not_of(" \t./"), text.size()));
    return text;
}

// "100 ft" would be taken as inches, "-3" as none, and "8 1" is a fraction that isn't finished. `shown` has a unit that people
// of another language know.
static bool IsMeasure(std::string_view text, std::string_view shown) {
    const std::size_t number = text.find_first_of("0123456789");
    // Only blanks and a dot may stand before the first digit: ".5" passes, "-3" doesn't.
    if (number != text.npos && number != text.find_first_not_of(" \t.")) return false;
    // Parsed only to see whether it fails; the number itself is dropped.
    if (CatchError([&] { SDKRatC::Parse(text, UnitInches, 1); })) return false;
    const std::string_view wanted = UnitIn(text);
    if (wanted.empty() || wanted == UnitIn(shown)) return true;
    return BeginsWithUnit(wanted) || wanted.starts_with("dpi");
}

// Beyond the range, numbers may have a meaning of their own for applications.
static std::string InRange(const SDKChoiceBaseC& choice, TagType type, const std::string& text) {
    std::string_view rest = text;
    const auto number = TakeNumber(rest);
    // Text left over after the number means that it isn't a plain number, and it is handed on
    // unchanged.
    const bool isNumber = type == TypeLong && choice.IsRange() && number && rest.empty();
    return isNumber ? std::to_string(choice.Snap(static_cast<TagLong>(*number))) : text;
}

std::optional<std::string> ReadTyped(SDKTagBaseC& tag, std::string text) {
    // Has to come before IsMeasure, which parses the text: "8,5" is checked and returned as "8.5".
    if (tag.GetType() == TypeRational) std::ranges::replace(text, ',', '.');
    if (tag.GetType() == TypeRational && !IsMeasure(text, tag.GetValueText())) return std::nullopt;
    if (tag.GetType() == TypeAscii) return text;
    const SDKChoiceBaseC choice = tag.GetChoice();
    // A single digit is enough to be taken as a number here. Anything else must match the text of
    // an item, whatever its capitals.
    if (text.find_first_of("0123456789") != text.npos) return InRange(choice, tag.GetType(), text);
    for (int item = 0, count = std::min(choice.GetCount(), mostItems); item < count; ++item)
        if (EqualNoCase(tag.GetChoiceText(choice, item), text)) return text;
    return std::nullopt;
}

bool IsSameNumber(const std::string& typed, const std::string& taken) {
    const auto numberIn = [](const std::string& text) -> std::optional<double> {
        std::size_t length = 0;
        const double number = ReadNumber(text, &length);
        // The whole text must be the number. "8.50" and "8.5" are therefore the same, while "8.5
        // in" gives nothing and isn't compared.
        return text.empty() || length < text.size() ? std::nullopt : std::optional(number);
    };
    const auto wanted = numberIn(typed), got = numberIn(taken);
    return !wanted || !got || *wanted == *got;
}

int StepThrough(int item, int count, const ScrollStep& step) {
    int wanted = item;
    switch (step.request) {
        case TB_LINEUP: wanted = item - 1; break;
        case TB_LINEDOWN: wanted = item + 1; break;
        case TB_PAGEUP: wanted = item - step.page; break;
        case TB_PAGEDOWN: wanted = item + step.page; break;
        case TB_THUMBPOSITION:
        case TB_THUMBTRACK: wanted = step.thumb; break;
        case TB_TOP: wanted = step.first; break;
        case TB_BOTTOM: wanted = count - 1; break;
        default: break;
    }
    // The inner max keeps the upper bound from falling to -1 with no items, which std::clamp
    // doesn't permit; the answer is 0 then. Other requests, such as TB_ENDTRACK, leave the item
    // where it is.
    return std::clamp(wanted, 0, std::max(count - 1, 0));
}
