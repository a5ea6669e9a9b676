/*
 * Collects the texts of the settings that the module's dialogs name. The dialog items lead to the
 * settings, and each setting gives the texts of its table and then those of its choice. A text can
 * come more than once.
 */
#include "kit/dialogs/choice_texts.h"

#include <algorithm>
#include <set>

#include "kit/dialogs/control_text.h"
#include "kit/module/catch_error.h"
#include "platform/system/resources.h"

// A set, because several controls may show the same setting.
static std::set<SDKTagBaseC*> SettingsInDialogs(SDKDriverBaseC& driver) {
    std::set<SDKTagBaseC*> settings;
    for (const std::string& name : DialogNames(ThisModule())) {
        const auto dialog = FindDialog(ThisModule(), name.c_str());
        for (const DialogItem& item : dialog.value().items)
            if (SDKTagBaseC* tag = driver.FindTagByName(ParseControlText(item.text).tag))
                settings.insert(tag);
    }
    return settings;
}

std::vector<std::string> ChoiceTexts(SDKDriverBaseC& driver) {
    // Must live until the return, so that it covers the calls of GetChoice and GetChoiceText
    // below.
    const UnrestrictedSettings all(driver);
    constexpr int most = 100;  // longer lists are numbers
    std::vector<std::string> texts;
    for (SDKTagBaseC* tag : SettingsInDialogs(driver)) {
        std::ranges::move(tag->GetTableTexts(), std::back_inserter(texts));
        // An error ends the work on this setting only: what it has given so far stays, and the
        // next one follows.
        CatchError([&] {
            const SDKChoiceBaseC choice = tag->GetChoice();
            if (choice.IsAny()) return;
            for (int item = 0; item < std::min(choice.GetCount(), most); ++item)
                texts.push_back(tag->GetChoiceText(choice, item));
        });
    }
    return texts;
}
