/*
 * Counts and hands out the items of a choice, and turns a value that isn't accepted into one that
 * is. The same array serves two forms: a list fills numbers_ from the front up to count_, a range
 * keeps minimum, maximum and step in the first three cells, so the form has to be checked before
 * the cells are read. A choice of anything has one item, which is what Holds put there last. Most
 * builders change a copy; Add and Holds change the choice itself.
 */
#include "kit/settings/choice.h"

#include <algorithm>

namespace {
constexpr int continuousSteps = 1200;  // a range without a step is offered in that many parts
}

ChoiceKind SDKChoiceBaseC::GetKind() const {
    switch (form_) {
        case Form::Range: return ChoiceRange;
        case Form::Any: return ChoiceAny;
        default: return ChoiceList;
    }
}

// Both ends count: 0 to 255 in steps of 5 gives 255 / 5 + 1 = 52 items, and a range without a step
// has 1201.
int SDKChoiceBaseC::GetCount() const {
    if (IsAny()) return 1;
    if (IsList()) return texts_ ? static_cast<int>(texts_->size()) : count_;
    if (Step() == 0) return continuousSteps + 1;
    return static_cast<int>(
        std::clamp<std::int64_t>(((Maximum() - Minimum()) / Step()).Whole() + 1, 1, INT32_MAX));
}

// An empty list throws for the first and the last item too: they become 0 and -1, and neither is
// below a count of 0.
int SDKChoiceBaseC::ItemIndex(int item) const {
    const int count = GetCount();
    if (item == RangeMinimum || item == -1) item = 0;
    if (item == RangeMaximum || item == -2) item = count - 1;
    if (item < 0 || item >= count) throw error::NothingThere;
    return item;
}

SDKRatC SDKChoiceBaseC::GetRatItem(int item) const {
    if (IsAny()) return heldLong_;
    if (texts_) throw error::NothingThere;
    if (IsList()) return numbers_[ItemIndex(item)];

    // Has to come before ItemIndex, which knows no item for the step and would throw.
    if (item == RangeStep || item == -3) return Step();
    const int index = ItemIndex(item);
    if (Step() == 0) return Minimum() + (Maximum() - Minimum()) * SDKRatC(index, continuousSteps);
    return Minimum() + Step() * index;
}

// A setting that accepts anything may hold an address, so that value goes out directly and not by
// way of a fraction.
TagLong SDKChoiceBaseC::GetLongItem(int item) const {
    return IsAny() ? heldLong_ : GetRatItem(item).Whole();
}

const std::string& SDKChoiceBaseC::GetAsciiItem(int item) const {
    if (IsAny()) return heldText_;
    if (!texts_) throw error::NothingThere;
    return (*texts_)[ItemIndex(item)].text;
}

// The result points into the shared texts and is valid as long as some choice still holds them.
const SDKAsciiChoiceItemC* SDKChoiceBaseC::FindAsciiItem(std::string_view text) const {
    if (!texts_) return nullptr;
    const auto item = std::ranges::find(*texts_, text, &SDKAsciiChoiceItemC::text);
    return item == texts_->end() ? nullptr : &*item;
}

// A range offers what Snap leaves alone: with steps of 5 from 0, 100 but not 102. A list has to be
// searched here, since Snap itself asks Offers about lists.
bool SDKChoiceBaseC::Offers(SDKRatC number) const {
    if (!IsList()) return Snap(number) == number;
    const auto end = numbers_.begin() + count_;
    return std::find(numbers_.begin(), end, number) != end;
}

TagLong SDKChoiceBaseC::Snap(TagLong value) const {
    if (IsAny()) return value;
    // A value wider than LONG can't be in a list. Without the comparison it could be cut down to a
    // number that is.
    if (IsList()) return value == static_cast<LONG>(value) && Offers(value) ? value : GetDefaultLong();

    const TagLong minimum = Minimum().Whole(), maximum = Maximum().Whole(), step = Step().Whole();
    if (value <= minimum) return minimum;
    if (value >= maximum) return maximum;
    // Also keeps a step of 0, or one below 1 whose whole part is 0, from becoming a divisor.
    if (step <= 1) return value;
    // Half a step is added to round to the nearest: from 0 in steps of 5, 102 gives 104 / 5 = 20
    // steps, so 100, and 103 gives 105. The maximum caps the result where it isn't on a step: with
    // 0, 11 and 4, 10 would become 12.
    return std::min(minimum + step * ((value + step / 2 - minimum) / step), maximum);
}

SDKRatC SDKChoiceBaseC::Snap(SDKRatC value) const {
    if (IsAny()) return value;
    if (IsList()) return Offers(value) ? value : default_;

    if (value <= Minimum()) return Minimum();
    if (Maximum() <= value) return Maximum();
    if (Step() == 0) return value;
    const SDKRatC step = Minimum() + Step() * ((value - Minimum() + Step() / 2) / Step()).Whole();
    return step < Maximum() ? step : Maximum();
}

std::string SDKChoiceBaseC::Snap(std::string text) const {
    return !texts_ || FindAsciiItem(text) ? text : defaultText_;
}

void SDKChoiceBaseC::Add(SDKRatC number) {
    if (count_ == static_cast<int>(capacity)) throw error::General;
    // The first number becomes the default, and later ones leave it as it is.
    if (count_ == 0) default_ = number;
    numbers_[count_++] = number;
}

void SDKChoiceBaseC::Holds(TagLong value) {
    heldLong_ = value;
    // The default follows the value, so a reset to it changes nothing.
    if (keepsValue_) defaultLong_ = value;
}

void SDKChoiceBaseC::Holds(std::string text) {
    // Must copy before the next line moves the text away.
    if (keepsValue_) defaultText_ = text;
    heldText_ = std::move(text);
}

SDKChoiceBaseC SDKChoiceBaseC::Elements(int count) const {
    SDKChoiceBaseC choice = *this;
    choice.elements_ = count;
    return choice;
}

SDKChoiceBaseC SDKChoiceBaseC::Default(SDKRatC value) const {
    SDKChoiceBaseC choice = *this;
    choice.default_ = value;
    return choice;
}

SDKChoiceBaseC SDKChoiceBaseC::Default(const std::string& text) const {
    SDKChoiceBaseC choice = *this;
    choice.defaultText_ = text;
    return choice;
}

// Starts from an empty choice, so the number of elements is 1 again. The result may have no items;
// the caller has to deal with that.
SDKChoiceBaseC SDKChoiceBaseC::Without(LONG number) const {
    SDKChoiceBaseC left;
    for (int item = 0; item < count_; ++item)
        if (numbers_[item] != SDKRatC(number)) left.Add(numbers_[item]);
    return left;
}

SDKChoiceBaseC SDKChoiceBaseC::MakeAny(bool keepsValue, TagLong value, std::string text) {
    SDKChoiceBaseC choice;
    choice.form_ = Form::Any;
    choice.keepsValue_ = keepsValue;
    choice.default_ = value;
    choice.defaultLong_ = value;
    choice.defaultText_ = std::move(text);
    return choice;
}

SDKChoiceBaseC SDKChoiceBaseC::MakeList(TextItems items, const std::string& preferred) {
    SDKChoiceBaseC choice;
    choice.texts_ = std::move(items);
    choice.defaultText_ = preferred;
    return choice;
}

SDKChoiceBaseC SDKChoiceBaseC::MakeRange(SDKRatC minimum, SDKRatC maximum, SDKRatC step, SDKRatC preferred) {
    SDKChoiceBaseC choice;
    choice.form_ = Form::Range;
    choice.numbers_[0] = minimum;
    choice.numbers_[1] = maximum;
    choice.numbers_[2] = step;
    choice.default_ = preferred;
    return choice;
}
