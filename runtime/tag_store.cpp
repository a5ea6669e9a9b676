/*
 * Keeps the values of declared tags, each with a default and a stack of saved values, and hands
 * them out by number or in the order of declaration. A tag has to be declared before Find gives
 * the entry that the setters fill. Reset, Save, DropSaved and Restore all go through ForEach, so
 * an undeclared number changes nothing. Choices are kept apart, and a tag holds just the number of
 * its choice.
 */
#include "runtime/tag_store.h"

#include <utility>

namespace {

// The first value after the declaration is the default.
void KeepDefault(Tag& tag) {
    if (!std::exchange(tag.hasDefault, true)) tag.fallback = tag.value;
}

}  // namespace

void TagStore::Declare(int tag, int type) {
    if (!tags_.contains(tag)) order_.push_back(tag);
    // A second declaration replaces the whole entry: value, default, choice and saved values are
    // gone, but the tag keeps its place in the order.
    tags_[tag] = Tag{.type = type};
}

Tag* TagStore::Find(int tag) {
    const auto found = tags_.find(tag);
    // Entries of a map don't move, so the pointer stays good while other tags are declared.
    return found == tags_.end() ? nullptr : &found->second;
}

int TagStore::At(int index) const {
    return index >= 0 && index < Count() ? order_[index] : 0;
}

void TagStore::Set(Tag& tag, std::size_t element, Rational value) {
    if (element >= tag.value.numbers.size()) tag.value.numbers.resize(element + 1);
    tag.value.numbers[element] = value;
    KeepDefault(tag);
}

void TagStore::SetText(Tag& tag, std::string_view text) {
    tag.value.text = text;
    KeepDefault(tag);
}

void TagStore::SetAll(Tag& tag, std::vector<Rational> values) {
    tag.value.numbers = std::move(values);
    KeepDefault(tag);
}

template <typename Action>
void TagStore::ForEach(int tag, Action action) {
    for (auto& [number, entry] : tags_) {
        if (tag == 0 || tag == number) action(entry);
    }
}

void TagStore::Reset(int tag) {
    ForEach(tag, [](Tag& entry) { entry.value = entry.fallback; });
}

void TagStore::Save(int tag) {
    ForEach(tag, [](Tag& entry) { entry.saved.push_back(entry.value); });
}

void TagStore::DropSaved(int tag) {
    ForEach(tag, [](Tag& entry) {
        if (!entry.saved.empty()) entry.saved.pop_back();
    });
}

void TagStore::Restore(int tag) {
    ForEach(tag, [](Tag& entry) {
        // With nothing saved, the present value stays.
        if (entry.saved.empty()) return;
        entry.value = std::move(entry.saved.back());
        entry.saved.pop_back();
    });
}

void TagStore::CreateChoice(int kind) {
    choices_.push_back(Choice{.kind = kind});
}

void TagStore::AttachChoice(int tag, int choice) {
    if (Tag* entry = Find(tag)) entry->choice = choice;
}

void TagStore::SetChoiceElement(int choice, int element, LONG value) {
    if (choice < 1 || choice > static_cast<int>(choices_.size())) return;
    Choice& target = choices_[choice - 1];
    switch (element) {
        case RangeMinimum: target.minimum = value; return;
        case RangeMaximum: target.maximum = value; return;
        case RangeStep: target.step = value; return;
    }
    // Writing element 2 of an empty list makes three items, the first two 0.
    if (element >= static_cast<int>(target.items.size())) target.items.resize(element + 1);
    target.items[element] = value;
}

// The pointer leads into `choices_`, so it must not be kept past the next CreateChoice, which may
// move them.
const Choice* TagStore::FindChoice(const Tag& tag) const {
    return tag.choice < 1 || tag.choice > static_cast<int>(choices_.size()) ? nullptr
                                                                            : &choices_[tag.choice - 1];
}
