// Settings under names: saved, chosen, put in order.
#include <map>

#include "drivers/ruvudaz/driver.h"
#include "kit/dialogs/dialog_engine.h"
#include "platform/window/dialog.h"

namespace {

// Control characters, which people don't type into settings. Names and values must contain
// neither, as nothing escapes them.
constexpr char betweenSettings = '\x1E', betweenNameAndValue = '\x1F';

// Every setting ends with its separator, the last one too: two settings A=1 and B=2 become A, 1F,
// 1, 1E, B, 1F, 2, 1E.
std::string PackSettings(RuvudazDriverC& driver) {
    std::string all;
    driver.SaveSettings([&](const std::string& name, const std::string& value) {
        all += name + betweenNameAndValue + value + betweenSettings;
    });
    return all;
}

// The map holds views into the packed text, which must stay unchanged until LoadSettings()
// returns. If a name comes twice, the later value counts.
void ApplySettings(RuvudazDriverC& driver, std::string_view all) {
    std::map<std::string_view, std::string_view> values;
    while (!all.empty()) {
        const std::string_view setting = all.substr(0, all.find(betweenSettings));
        // Without a middle separator the whole piece is the name and its value is empty. For A,
        // 1F, 1 the middle is 1, the value starts at 2, and four characters are removed with the
        // closing separator.
        const std::size_t middle = std::min(setting.find(betweenNameAndValue), setting.size());
        values[setting.substr(0, middle)] = setting.substr(std::min(middle + 1, setting.size()));
        all.remove_prefix(std::min(setting.size() + 1, all.size()));
    }
    driver.LoadSettings([&](const std::string& name) -> std::optional<std::string> {
        const auto value = values.find(name);
        // A setting that the profile doesn't know is answered with nothing, which differs from a
        // stored empty value.
        if (value == values.end()) return {};
        return std::string(value->second);
    });
}

std::string GetChosen(SDKDriverBaseC* driver) {
    return driver->GetTagByName("Profiles").GetAscii();
}

// The description follows.
void Choose(SDKDriverBaseC* driver, const std::string& name) {
    // Cleared before the name is set; the other way round, it would wipe what the name brings.
    driver->GetTagByName("ProfileDescription").SetAscii("");
    driver->GetTagByName("Profiles").SetAscii(name);
}

// The direction is a template argument, so each button gets a plain function. The controls are
// updated only when MoveProfile() answers 0, its success.
template <ProfileListC::Direction direction>
LRESULT Move(SDKDriverBaseC* driver) {
    if (Ruvudaz(driver).dialogs.Profiles().MoveProfile(GetChosen(driver), direction) == 0)
        driver->UpdateControls(false);
    return 0;
}

}  // namespace

static constexpr int title = 507;

static void Warn(const std::string& text, LPARAM window) {
    MessageBox(static_cast<HWND>(window), text.c_str(), LocalisedText(title).c_str(), MB_OK | MB_ICONWARNING);
}

// "No" is the default button, so a hasty Enter replaces or deletes nothing.
static bool IsSure(int question, LPARAM window) {
    return MessageBox(static_cast<HWND>(window), LocalisedText(question).c_str(),
                      LocalisedText(title).c_str(), MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES;
}

static LRESULT ProfilesStart(SDKDriverBaseC* driver, LPARAM) {
    Ruvudaz(driver).dialogs.Profiles().Refresh();
    // Choosing the same name again renews its description after the list has been refreshed.
    Choose(driver, GetChosen(driver));
    return 0;
}

static LRESULT ProfilesCancel(SDKDriverBaseC* driver, LPARAM) {
    Attempt(*driver, [&] { Ruvudaz(driver).dialogs.Profiles().UndoMoves(); });
    return 0;
}

// Each refusal returns Cancelled before anything is stored, so the profiles stay as they were.
static LRESULT ProfileSaveExit(SDKDriverBaseC* driver, LPARAM dialog) {
    constexpr int noText = 505;
    const std::string name = driver->GetTagByName("NewProfileName").GetAscii();
    if (name.empty()) {
        Warn(LocalisedText(noText), dialog);
        return error::Cancelled;
    }
    constexpr int replaceIt = 510, noRoom = 511;
    ProfileListC& profiles = Ruvudaz(driver).dialogs.Profiles();
    if (profiles.Find(name) && !IsSure(replaceIt, dialog)) return error::Cancelled;
    // Only a new name needs room. With the list full, saving under a name that is already there
    // still works once the user agrees.
    if (!profiles.Find(name) && std::ssize(profiles.Get()) >= ProfileListC::mostOffered) {
        Warn(LocalisedText(noRoom, {ProfileListC::mostOffered}), dialog);
        return error::Cancelled;
    }
    const std::string description = driver->GetTagByName("NewProfileDescription").GetAscii();
    // Packs the settings as they are now, at the moment of saving.
    profiles.AddProfile({name, description, PackSettings(Ruvudaz(driver))});
    Choose(driver, name);
    return 0;
}

static LRESULT ProfileUse(SDKDriverBaseC* driver, LPARAM) {
    RuvudazDriverC& ruvudaz = Ruvudaz(driver);
    const Profile* profile = ruvudaz.dialogs.Profiles().Find(GetChosen(driver));
    // With nothing chosen, or a name that isn't in the list, the settings stay untouched.
    if (!profile) return 0;
    ApplySettings(ruvudaz, profile->settings);
    // Comes after the settings have been applied, since the dialog is to show the new values.
    ShowSettingsInDialog(ruvudaz);
    driver->UpdateControls(true);
    return 0;
}

static LRESULT ProfileDelete(SDKDriverBaseC* driver, LPARAM button) {
    constexpr int deleteIt = 509;
    ProfileListC& profiles = Ruvudaz(driver).dialogs.Profiles();
    // Looks for the profile first, so that nobody is asked about one that doesn't exist.
    if (!profiles.Find(GetChosen(driver)) || !IsSure(deleteIt, button)) return 0;
    // If the deletion fails, the choice and the controls stay as they are.
    if (profiles.DeleteProfile(GetChosen(driver)) != 0) return 0;
    Choose(driver, GetChosen(driver));
    driver->UpdateControls(true);
    return 0;
}

static LRESULT ProfileMoveUp(SDKDriverBaseC* driver, LPARAM) {
    return Move<ProfileListC::Up>(driver);
}
static LRESULT ProfileMoveDown(SDKDriverBaseC* driver, LPARAM) {
    return Move<ProfileListC::Down>(driver);
}

ExportTable ProfileDialogs() {
    return {
        {"DLG_PROFILES_start", ProfilesStart},
        {"DLG_PROFILES_exitcancel", ProfilesCancel},
        {"DLG_PROFILESAVE_exit", ProfileSaveExit},
        {"ProfileUse", ProfileUse},
        {"ProfileDelete", ProfileDelete},
        {"ProfileMoveUp", ProfileMoveUp},
        {"ProfileMoveDown", ProfileMoveDown},
    };
}
