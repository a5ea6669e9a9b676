// Rules that the settings of all drivers share.
//
//     .enabled = IsOn<"DFDetectEnable">
//     .enabled = Is<"ScanType", 3, 4>
//     .enabled = All<Not<IsOn<"Cropping">>, IsBitonal>
//     .afterStore = ResetArea
#pragma once

#include <algorithm>

#include "kit/settings/setting_owner.h"

// What the scanner can do: Can(tag).feederWord.
inline const Capabilities& Can(SDKTagBaseC& tag) {
    return tag.GetDriver().GetCapabilities();
}

template <std::size_t size>
struct SettingName {
    constexpr SettingName(const char (&name)[size]) { std::copy_n(name, size, text); }
    constexpr operator std::string_view() const { return {text, size - 1}; }
    char text[size];
};

// Another setting has one of these values.
template <SettingName name, TagLong... values>
bool Is(SDKTagBaseC& tag) {
    const TagLong value = tag.Other(name).GetLong();
    return ((value == values) || ...);
}

template <SettingName name>
bool IsOn(SDKTagBaseC& tag) {
    return tag.Other(name).GetLong() != 0;
}

template <Condition... conditions>
bool All(SDKTagBaseC& tag) {
    return (conditions(tag) && ...);
}

template <Condition... conditions>
bool AnyOf(SDKTagBaseC& tag) {
    return (conditions(tag) || ...);
}

template <Condition condition>
bool Not(SDKTagBaseC& tag) {
    return !condition(tag);
}

inline bool Always(SDKTagBaseC&) {
    return true;
}
inline bool Never(SDKTagBaseC&) {
    return false;
}
inline void KeepValue(SDKTagBaseC&) {}  // .reset: the setting stays as it is

inline bool IsBitonal(SDKTagBaseC& tag) {
    return tag.GetDriver().IsImageType(BitonalImage);
}
inline bool IsGrey(SDKTagBaseC& tag) {
    return tag.GetDriver().IsImageType(GreyImage);
}
inline bool IsColour(SDKTagBaseC& tag) {
    return tag.GetDriver().IsImageType(ColourImage);
}
// Whether an application or a dialog leaves the user this image type: for lists that name it in another way.
inline bool OffersImageType(SDKTagBaseC& tag, TagLong samples, TagLong bits) {
    return tag.Other("Mode").GetChoice().Offers(samples << 8 | bits);
}

inline bool InDialog(SDKTagBaseC& tag) {
    return tag.GetDriver().State().dialogRunning;
}
inline bool IsUnrestricted(SDKTagBaseC& tag) {
    return tag.GetDriver().IsUnrestricted();
}

// The scan area goes back to the whole page.
inline void ResetArea(SDKTagBaseC& tag) {
    tag.GetDriver().ResetInchAreaTags();
}

// ---- Settings that show another one, and store there (SameAs, below)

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
    return tag.Other(other).GetChoiceText(choice::One(value), 0);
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
void StoreInAll(SDKTagBaseC& tag, int, TagLong value) {  // in each of its elements
    tag.Other(other).ForEachElementSetLong(value);
}

// A switch and a text as one setting, for applications: "" switches off, and the text stays.
template <SettingName isOn, SettingName text>
std::string FetchIfOn(SDKTagBaseC& tag) {
    return IsOn<isOn>(tag) ? tag.Other(text).GetAscii() : "";
}
template <SettingName isOn, SettingName text>
void StoreIfAny(SDKTagBaseC& tag, const std::string& value) {
    tag.Other(isOn).SetLong(0, !value.empty());
    if (!value.empty()) tag.Other(text).SetAscii(value);
}

// .afterStore, for the switch of an imprinter: who ticks it and has no text yet finds the counter there. Otherwise an empty
// text prints nothing, and uses up no number.
template <SettingName text, SettingName counter>
void OfferCounter(SDKTagBaseC& tag) {
    SDKTagBaseC& printed = tag.Other(text);
    if (InDialog(tag) && tag.GetLong() && printed.GetAscii().empty()) printed.SetAscii(counter.text);
}

template <SettingName other>
std::string FetchOtherText(SDKTagBaseC& tag) {
    return tag.Other(other).GetAscii();
}
template <SettingName other>
void StoreOtherText(SDKTagBaseC& tag, const std::string& text) {
    tag.Other(other).SetAscii(text);
}

// Another setting under a second name. The row states what differs, its type too:
//
//     SameAs<"EndorserIncStep">({.name = "EndorserIncStepDlg", .enabled = Prints})
//
// A row with texts or other lists of its own is written out in full: here they would end with the call.
template <SettingName other>
Setting SameAs(Setting row) {
    static const std::initializer_list<const char*> itself = {other.text};
    const bool isText = row.type == TypeAscii;
    static const Setting plain;
    row.texts = plain.texts;
    row.keys = plain.keys;
    row.companions = plain.companions;
    row.viewOf = itself;
    if (!row.choice) row.choice = ChoiceOf<other>;
    if (!row.fetch) row.fetch = isText ? FetchRule(FetchOtherText<other>) : FetchRule(FetchOther<other>);
    if (!row.store) row.store = isText ? StoreRule(StoreOtherText<other>) : StoreRule(StoreOther<other>);
    if (!isText && !row.text) row.text = TextOf<other>;
    return row;
}
