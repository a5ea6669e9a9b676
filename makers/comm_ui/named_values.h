// Named items of a few numbers each, which the user keeps in a settings file.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/types.h"

struct Field {
    const char* label;
    int decimals;  // of what the user sees: with 1, 22 is "2.2"
    int minimum, maximum;
    int preferred;
    std::span<const char* const> choices{};  // texts to choose from, the value is the place of one
};

struct NamedValues {
    std::string name;
    std::vector<int> values;  // one for each field
};

struct NamedList {
    const char* caption;
    const char* section;  // of the settings file
    std::size_t most;
    std::vector<Field> fields;
    std::vector<NamedValues> items{};

    void Read(const char* file);
    bool Write(const char* file) const;
};

std::string ShowNumber(const Field& field, int value);
bool ReadNumber(const Field& field, const std::string& text,
                int& value);  // false: it isn't one, or not in its limits

// Lets the user change the list, and answers which item he has chosen; -1: none. Nothing changes when he cancels.
bool EditNamedList(HWND owner, NamedList& list, LONG& chosen);
