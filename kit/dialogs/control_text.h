// The language of control texts: what a control of a dialog template says in its window text.
//
//     "Mode"                                the setting that the control shows
//     "BrightnessAuto,0,Manual"             ... with a value and a label
//     "Flags|0xF0"                          ... of which it shows the bits of a mask
//     "%9600%XResolution%25"                ... with limits: divisors of 9600 and multiples of 25
//     "EndorserIncStart,0,<limit:4><spin>"  ... with options
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct ControlText {
    std::string tag{};                    // empty: the control shows no setting
    std::optional<std::string> second{};  // between the first comma and the second
    std::optional<std::string> third{};   // all that follows
    unsigned mask = 0;                    // 0: the whole value
    std::optional<int> divisorsOf{};
    std::optional<int> multiplesOf{};
};

ControlText ParseControlText(std::string_view text);

// The items that are there between commas; the last one takes the rest, commas included.
std::vector<std::string> SplitControlText(std::string_view text, std::size_t most);

// The value of an option, "" when it has none, nothing when the text doesn't have it. Options may stand
// behind the first `skipped` commas.
std::optional<std::string> FindMarkup(std::string_view text, std::string_view name, int skipped = 2);

// The number in front of a text, 0 when there is none.
int LeadingNumber(std::string_view text);
