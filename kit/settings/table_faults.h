// Finds what is wrong in a driver's table of settings. Each driver's tests should ask, for every model:
//
//     EXPECT_THAT(FindTableFaults(driver), testing::IsEmpty());
#pragma once

#include <map>

#include "kit/settings/setting_owner.h"

// "Sensitivity: its default isn't offered"
inline std::vector<std::string> FindTableFaults(SettingOwner& driver) {
    std::vector<std::string> faults;
    for (SDKTagBaseC& tag : driver.Tags()) {
        const auto complain = [&](const std::string& what) {
            faults.push_back(tag.GetName() + (": " + what));
        };
        if (driver.FindTagByName(tag.GetName()) != &tag) complain("stands twice");
        try {
            if (const int id = tag.GetId(); id && driver.FindTag(id) != &tag)
                complain("has the number of another one");
            const SDKChoiceBaseC choice = tag.GetChoice();
            const bool offersDefault =
                tag.GetType() == TypeAscii
                    ? !choice.IsList() || choice.FindAsciiItem(choice.GetDefaultAscii())
                : choice.IsList() ? choice.Offers(choice.GetDefaultRat())
                                  : choice.Snap(choice.GetDefaultRat()) == choice.GetDefaultRat();
            if (!offersDefault) complain("its default isn't offered");
            for (int item = 0; item < std::min(choice.GetCount(), 100); ++item)
                tag.GetChoiceText(choice, item);
            tag.GetValueText();
            tag.IsVisible();
            tag.IsReadOnly();
        } catch (int code) {  // often a rule that names a setting which the driver doesn't have: -4502
            complain("one of its rules fails with " + std::to_string(code));
        }
    }

    std::map<std::string, std::string> saved, again;
    driver.WriteTags([&](const std::string& key, const std::string& value) { saved[key] = value; });
    for (const std::string& name : driver.ReadTags([&](const std::string& key) { return saved[key]; }))
        faults.push_back(name + ": what it saves can't be loaded");
    driver.WriteTags([&](const std::string& key, const std::string& value) { again[key] = value; });
    for (const auto& [key, value] : again)
        if (saved[key] != value)
            faults.push_back(key + ": is saved as " + saved[key] + " and loaded as " + value);

    // What the user has chosen comes back as well.
    std::vector<std::pair<SDKTagBaseC*, std::string>> chosen;
    for (SDKTagBaseC& tag : driver.Tags())
        if (tag.IsSaved() && !tag.GetChoice().IsAny()) tag.SetValueText(tag.GetChoiceText(RangeMaximum));
    for (SDKTagBaseC& tag : driver.Tags())
        if (tag.IsSaved()) chosen.emplace_back(&tag, tag.GetValueText());
    driver.WriteTags([&](const std::string& key, const std::string& value) { saved[key] = value; });
    driver.ResetTags(0);
    driver.ReadTags([&](const std::string& key) { return saved[key]; });
    for (const auto& [tag, text] : chosen)
        if (const std::string loaded = tag->GetValueText(); loaded != text)
            faults.push_back(tag->GetName() + (": " + text) + " comes back from a file as " + loaded);
    driver.ResetTags(0);
    return faults;
}
