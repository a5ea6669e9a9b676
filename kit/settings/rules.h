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
inline bool InDialog(SDKTagBaseC& tag) {
    return tag.GetDriver().State().dialogRunning;
}
inline bool IsUnrestricted(SDKTagBaseC& tag) {
    return tag.GetDriver().State().unrestricted;
}

// The scan area goes back to the whole page.
inline void ResetArea(SDKTagBaseC& tag) {
    tag.GetDriver().ResetInchAreaTags();
}
