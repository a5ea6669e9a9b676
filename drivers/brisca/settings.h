// Rules for settings that show and change another one: applications and dialogs know many things under several names.
//
//     {.id = 2171, .name = "BlankSkipOld", .choice = ChoiceOf<"BlankSkip">, .fetch = FetchOther<"BlankSkip">,
//      .store = StoreOther<"BlankSkip">, .viewOf = {"BlankSkip"}},
#pragma once

#include "kit/settings/rules.h"

namespace brisca {

template <SettingName other>
SDKChoiceBaseC ChoiceOf(SDKTagBaseC& tag) {
    return tag.Other(other).GetChoice();
}

template <SettingName other>
bool IsEnabledAs(SDKTagBaseC& tag) {
    return tag.Other(other).IsEnabled();
}

template <SettingName other>
std::string TextOf(SDKTagBaseC& tag, TagLong value) {
    SDKTagBaseC& shown = tag.Other(other);
    const SDKChoiceBaseC choice = shown.GetChoice();
    for (int item = 0; choice.IsList() && item < choice.GetCount(); ++item)
        if (choice.GetLongItem(item) == value) return shown.GetChoiceText(choice, item);
    return std::to_string(value);
}

template <SettingName other>
TagLong FetchOther(SDKTagBaseC& tag, int element) {
    return tag.Other(other).GetLong(element);
}
template <SettingName other>
void StoreOther(SDKTagBaseC& tag, int element, TagLong value) {
    tag.Other(other).SetLong(element, value);
}

template <SettingName other>
std::string FetchOtherText(SDKTagBaseC& tag) {
    return tag.Other(other).GetAscii();
}
template <SettingName other>
void StoreOtherText(SDKTagBaseC& tag, const std::string& text) {
    tag.Other(other).SetAscii(text);
}

// One for both sides.
template <SettingName front, SettingName back>
void StoreBoth(SDKTagBaseC& tag, int element, TagLong value) {
    tag.Other(front).SetLong(element, value);
    tag.Other(back).SetLong(element, value);
}

// A fraction in parts of `parts`: 1/50 is 20 thousandths.
template <SettingName other, int parts>
TagLong FetchParts(SDKTagBaseC& tag, int element) {
    return (tag.Other(other).GetRat(element) * parts).Whole();
}
template <SettingName other, int parts>
void StoreParts(SDKTagBaseC& tag, int element, TagLong value) {
    tag.Other(other).SetRat(element, {value, parts});
}

}  // namespace brisca
