// Rules for settings that show and change other ones in another way: applications and dialogs know many things under
// several names.
#pragma once

#include "kit/settings/rules.h"

namespace brisca {

// .readOnly: rests in dialogs while it can't act, or another side's settings are shown. Applications may set it beforehand.
template <Condition acts>
bool RestsUnless(SDKTagBaseC& tag) {
    return !acts(tag) || IsOn<"Window">(tag);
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
SDKRatC PartsOf(SDKTagBaseC& tag) {  // .fallback
    return FetchParts<other, parts>(tag, 0);
}
template <SettingName other, int parts>
void StoreParts(SDKTagBaseC& tag, int element, TagLong value) {
    tag.Other(other).SetRat(element, {value, parts});
}

}  // namespace brisca
