// Choices as controls offer them: the items of a list, where the value stands among them, steps from there.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "kit/dialogs/control_text.h"
#include "kit/settings/setting.h"

// The items that a list shows: with limits in the control's text only the ends and what fits them. Endless
// ranges are cut off, so that no dialog waits for them.
std::vector<int> ListedItems(const SDKChoiceBaseC& choice, TagType type, const ControlText& text);

// Both offer the same. Equal texts count, not who holds them.
bool OffersSame(const SDKChoiceBaseC& a, const SDKChoiceBaseC& b);

// The item that the setting has now; nothing when its choice doesn't offer that.
std::optional<int> FindValue(SDKTagBaseC& tag, unsigned mask);

// The item, among all of them, whose number the setting shows while it is switched off.
std::optional<int> FindValueWhileOff(SDKTagBaseC& tag);

// Whether a button may set this value.
bool IsValueAllowed(SDKTagBaseC& tag, const std::string& value, unsigned mask);

// What was typed, as the setting reads it; nothing when it is neither a number nor one of the choices, which
// would be read as 0. Measures may have a decimal comma.
std::optional<std::string> ReadTyped(SDKTagBaseC& tag, std::string text);

// False: the setting has taken another number than the typed one. What isn't a plain number counts as the same.
bool IsSameNumber(const std::string& typed, const std::string& taken);

// Where a scroll bar or a slider wants to go with SB_... or TB_..., which mean the same.
struct ScrollStep {
    int request;
    int thumb = 0;  // where it was moved to
    int page = 1;
    int first = 0;  // where "to the top" leads
};
int StepThrough(int item, int count, const ScrollStep& step);
