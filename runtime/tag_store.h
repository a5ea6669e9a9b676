// The settings that the runtime keeps for a module which leaves them to it: declared tags with their values,
// defaults and choices.
#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "runtime/protocol.h"

// Numbers and texts share one shape; a whole number is itself over 1.
struct TagValue {
    std::vector<Rational> numbers;
    std::string text;
};

struct Tag {
    int type = TypeLong;
    int choice = 0;  // 0: any value
    bool hasDefault = false;
    TagValue value{};
    TagValue fallback{};
    std::vector<TagValue> saved{};
};

struct Choice {
    int kind = ChoiceAny;
    LONG minimum = 0;
    LONG maximum = 0;
    LONG step = 0;
    std::vector<LONG> items{};
};

class TagStore {
  public:
    void Declare(int tag, int type);
    Tag* Find(int tag);
    int Count() const { return static_cast<int>(order_.size()); }
    int At(int index) const;  // tags in the order of their declaration; 0 past the end

    void Set(Tag& tag, std::size_t element, Rational value);
    void SetText(Tag& tag, std::string_view text);
    void SetAll(Tag& tag, std::vector<Rational> values);

    void Reset(int tag);  // 0: all, here and below
    void Save(int tag);
    void DropSaved(int tag);
    void Restore(int tag);

    void CreateChoice(int kind);  // they are numbered from 1 on
    void AttachChoice(int tag, int choice);
    void SetChoiceElement(int choice, int element, LONG value);
    const Choice* FindChoice(const Tag& tag) const;

  private:
    template <typename Action>
    void ForEach(int tag, Action action);

    std::map<int, Tag> tags_;
    std::vector<int> order_;
    std::vector<Choice> choices_;
};
