// Settings under names: saved, chosen, deleted.

#include "drivers/wendrel/osprey/dialogs.h"
#include "kit/module/catch_error.h"
#include "platform/system/characters.h"
#include "platform/system/trimmed.h"

// Backs the dialogs that save and delete named settings, through functions that PresetDialogs
// exports by name. A question is put by clearing isConfirmed, running an inner dialog and reading
// the flag again: unless Confirm has run meanwhile, the answer is no. Saving asks only before it
// overwrites, deleting through DeletePreset asks each time. After success ShowPreset gets the new
// number, or 0 for none.
static bool IsSure(SDKDriverBaseC* driver, LPARAM window, const char* dialog) {
    Osprey(driver).isConfirmed = false;
    driver->RunInnerDialog(static_cast<HWND>(window), dialog);
    return Osprey(driver).isConfirmed;
}

static LRESULT Confirm(SDKDriverBaseC* driver, LPARAM) {
    Osprey(driver).isConfirmed = true;
    return 0;
}

// Offers the name of the chosen preset, so that saving it again needs no typing; with none chosen
// the field starts blank.
static LRESULT SavePresetStart(SDKDriverBaseC* driver, LPARAM) {
    const bool isSaved = driver->GetTagLong("UiSetting") != 0;
    driver->GetTagByName("UiString")
        .SetAscii(isSaved ? driver->GetTagByName("UiSettingName").GetAscii() : "");
    driver->UpdateControls(true);
    return 0;
}

static LRESULT SavePresetExit(SDKDriverBaseC* driver, LPARAM dialog) {
    constexpr std::size_t longestName = 50;
    PresetList& presets = Osprey(driver).presets;
    const std::string name(Trimmed(driver->GetTagByName("UiString").GetAscii()));
    const int known = presets.Find(name);
    // Looked up first because overwriting adds nothing: a known name can still be saved when the
    // list is full.
    if (!known && std::ssize(presets.Names()) >= PresetList::mostPresets)
        return KeepOpen(driver, dialog,
                        "No more settings can be saved. Delete one that you no longer need, then save again.");
    if (name.empty()) return KeepOpen(driver, dialog, "Input a name.");
    if (CountCharacters(name) > longestName)
        return KeepOpen(driver, dialog, "Please enter no more than 50 characters.");
    // Refused in both forms, as written here and as translated, so the name stays reserved in
    // whatever language the user works.
    if (name == "Temporary" || name == Localised("Temporary"))
        return KeepOpen(driver, dialog, "This name can not be saved. Please use another name.");
    if (known) {
        driver->GetTagByName("MsgString").SetAscii(Localised("The same name already exists! Overwrite?"));
        if (!IsSure(driver, dialog, "WARNINGDIALOG2")) return error::Cancelled;
    }
    int number = 0;
    // If saving throws, number is still 0, so the function must leave before ShowPreset, which
    // would take that as no preset.
    if (CatchError([&] { number = presets.Save(*driver, name); }) != 0)
        return KeepOpen(driver, dialog, "Failed to write file.");
    Osprey(driver).ShowPreset(number);
    return 0;
}

static LRESULT DeleteChosenPreset(SDKDriverBaseC* driver) {
    const auto number = static_cast<int>(driver->GetTagLong("UiSetting"));
    if (number == 0) return -1;
    PresetList& presets = Osprey(driver).presets;
    // Fetched before the deletion, since the message needs it and the number may lead to nothing
    // afterwards.
    const std::string file = presets.FileOf(number);
    if (CatchError([&] { presets.Delete(number); }) != 0) {
        Osprey(driver).ShowMessage(Localised("%s delete error.", {file}).c_str(), "MESSAGEDIALOG",
                                   driver->dialogWindow);
        return -1;
    }
    Osprey(driver).ShowPreset(0);
    driver->UpdateControls(true);
    return 0;
}

// Returns 0 even when the user declines or the deletion fails; a failure is told by messages
// alone.
static LRESULT DeletePreset(SDKDriverBaseC* driver, LPARAM window) {
    driver->GetTagByName("MsgStringNoLoc").SetAscii(driver->GetTagByName("UiSettingName").GetAscii());
    if (IsSure(driver, window, "CONFIRMDIALOG") && DeleteChosenPreset(driver) < 0)
        Osprey(driver).ShowMessage("UI Setting Table delete failed.", "MESSAGEDIALOG",
                                   static_cast<HWND>(window));
    return 0;
}

ExportTable PresetDialogs() {
    return {
        {"CONFIRMDIALOG_exit", Confirm},       {"WARNINGDIALOG2_exit", Confirm},
        {"SAVEDIALOG_start", SavePresetStart}, {"SAVEDIALOG_exit", SavePresetExit},
        {"DeleteFunc", DeletePreset},          {"DelUiPreferenceList", DeleteChosenPreset},
    };
}
