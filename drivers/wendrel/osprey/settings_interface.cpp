// Presets, the imprinter, and what only dialogs show.
#include "drivers/wendrel/osprey/settings.h"

using namespace choice;
using namespace osprey::rules;

namespace {

// ---- Presets: 0 stands for settings that nobody has saved

SDKChoiceBaseC Presets(SDKTagBaseC& tag) {
    // With three saved presets the choice is 0 to 3. Unrestricted access gets the full range up to
    // mostPresets, however many there are at the moment.
    return Range(0, IsUnrestricted(tag) ? PresetList::mostPresets
                                        : static_cast<int>(Osprey(tag).presets.Names().size()));
}
// Numbers start at 1 and the names at index 0, so preset 2 is names[1]. Zero, negative numbers and
// those past the last name all give the text for unsaved settings. std::ssize keeps the comparison
// signed; with an unsigned size a negative number would be turned into a huge one.
std::string PresetText(SDKTagBaseC& tag, TagLong number) {
    const auto& names = Osprey(tag).presets.Names();
    const bool isSaved = 0 < number && number <= std::ssize(names);
    return isSaved ? names[static_cast<std::size_t>(number - 1)] : Localised("Temporary");
}
// Runs after the number is stored, so GetLong gives the new one. 0 is handed on as well.
void ChoosePreset(SDKTagBaseC& tag) {
    Osprey(tag).UsePreset(static_cast<int>(tag.GetLong()));
}
// The name is looked up from the number at each call, so the two can't disagree after a preset is
// chosen.
std::string FetchPresetName(SDKTagBaseC& tag) {
    return PresetText(tag, tag.Other("UiSetting").GetLong());
}
// Settings files have the name: numbers change when another preset is deleted.
void StorePresetName(SDKTagBaseC& tag, const std::string& name) {
    // While a preset is being used the name is ignored, so that storing it can't select another
    // number in the middle. Otherwise the name is turned into a number and only shown: UsePreset
    // isn't called from here.
    OspreyDriverC& driver = Osprey(tag);
    if (!driver.isUsingPreset) driver.ShowPreset(driver.presets.Find(name));
}

// ---- The imprinter

SDKChoiceBaseC Imprinters(SDKTagBaseC& tag) {
    // 1 is the imprinter behind and 0 the one before. Without one behind the value is fixed at 0;
    // with only that one it is fixed at 1; with both the user can choose.
    if (!Has<&Features::hasImprinterBehind>(tag)) return One(0);
    return Has<&Features::hasImprinterBefore>(tag) ? List({0, 1}) : One(1);
}

}  // namespace

// "UiSettingName" has no id and is saved, while "UiSetting" has one and isn't, so both must say so
// against the rule that the id decides. The delete button depends on "UiSetting" because number 0
// has nothing to delete. The examples in the help lines are sums that must fit the steps named
// beside them: 10 + 5 * 2.40 = 22 and 10 + 5 * 3.46 = 27.3. Members within a row have to stay in
// the order of their declaration in Setting, or the designated initialisers don't compile.
std::span<const Setting> InterfaceSettings() {
    // clang-format off
    static const Setting settings[] = {
        {.name = "UiSettingName", .type = TypeAscii, .choice = Any(), .saved = true, .fetch = FetchPresetName,
         .store = StorePresetName},
        {.id = 1800, .name = "UiSetting", .choice = Presets, .saved = false, .afterStore = ChoosePreset, .text = PresetText},
        {.name = "UiString", .type = TypeAscii, .choice = AnyText(""), .saved = false},
        {.name = "DelBtnEnabled", .choice = List({0, 1}), .enabled = IsOn<"UiSetting">, .saved = false},
        {.name = "SaveBtnEnabled", .choice = List({0, 1}), .saved = false},
        {.name = "CustomFuncEnabled", .choice = List({0, 1}), .saved = false},
        {.name = "CustomSizeUnit", .choice = List({0, 1}), .saved = false},
        {.name = "UISaveFileVersion", .choice = One(2), .saved = false},

        {.name = "ImprinterType", .choice = Imprinters, .enabled = IsOn<"ImprinterEnabled">},
        {.name = "ImprinterStep", .fallback = 1},
        {.name = "ImprinterOrient", .fallback = 2},
        {.id = 5370, .name = "ImprinterAutoIncrement"},
        {.id = 1815, .name = "ImprinterDocStart", .choice = Range(1, 9999999), .fallback = 1, .enabled = IsOn<"ImprinterEnabled">},
        {.id = 5086, .name = "LastPageEndorser", .type = TypeAscii, .choice = Any(), .saved = false, .isReport = true},
        {.name = "ImprinterHelpLine1", .choice = One(0), .saved = false, .texts = {{anyOther, "1 is equivalent to 2.40 mm (Orientation:90,270)."}}},
        {.name = "ImprinterHelpLine2", .choice = One(0), .saved = false, .texts = {{anyOther, "(For example) 5 = 10mm + 5 * 2.40mm = 22mm"}}},
        {.name = "ImprinterHelpLine3", .choice = One(0), .saved = false, .texts = {{anyOther, "1 is equivalent to 3.46 mm (Orientation:0 ,180)."}}},
        {.name = "ImprinterHelpLine4", .choice = One(0), .saved = false, .texts = {{anyOther, "(For example) 5 = 10mm + 5 * 3.46mm = 27.3mm"}}},

        {.name = "ScsiVersion", .type = TypeAscii, .choice = Any(), .saved = false, .reset = KeepValue},
        {.name = "MsgStringNoLoc", .type = TypeAscii, .choice = Any(), .saved = false, .reset = KeepValue},
        {.name = "DebugStr_1", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_2", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_3", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_4", .type = TypeAscii, .choice = Any(), .saved = false},
        {.name = "DebugStr_5", .type = TypeAscii, .choice = Any(), .saved = false},
        {.id = 1824, .name = "ContextLines", .choice = One(3), .saved = false},
        {.id = 1826, .name = "EnhancedJBIG", .choice = One(0), .saved = false},
    };
    // clang-format on
    return settings;
}
