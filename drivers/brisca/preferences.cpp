/*
 * Keeps sets of settings under names, a registry key for each, and lets users choose, save and
 * delete them. PreferenceStore handles the keys and reads the list anew each time; what goes into
 * a key or comes out of it is left to the driver as a PreferenceUser. The chosen name lies in the
 * cell of UserPreference, and an empty one means none. ApplyPreference() checks the key, has the
 * driver read it and then writes the name, in this order, because restored settings may run
 * ForgetPreference() and empty the cell.
 */
#include "drivers/brisca/preferences.h"

#include <algorithm>

#include "kit/module/text.h"
#include "kit/settings/standard_settings.h"
#include "platform/system/characters.h"
#include "platform/system/text.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/window.h"

namespace brisca {

std::vector<std::string> ListKeys(const std::string& path) {
    std::vector<std::string> names;
    HKEY key = 0;
    if (RegOpenKeyEx(HKEY_CURRENT_USER, path.c_str(), 0, KEY_READ, &key) != 0) return names;
    char name[3 * 255 + 1];  // as long as a key's may be, in any script
    // RegEnumKeyEx overwrites size with the length of the name it found. Each round has to set it
    // back to the whole buffer, or a longer name after a short one would fail and end the list.
    for (DWORD index = 0, size = sizeof(name);
         RegEnumKeyEx(key, index, name, &size, nullptr, nullptr, nullptr, nullptr) == 0;
         ++index, size = sizeof(name))
        names.emplace_back(name, size);
    RegCloseKey(key);
    return names;
}

std::vector<std::string> PreferenceStore::Names() const {
    std::vector<std::string> names = ListKeys(path_);
    // Names that are too long go first, so they don't use up places: with room for 3, such a key
    // between B and C still leaves A, B and C.
    std::erase_if(names, [&](const std::string& name) { return CountCharacters(name) > longestName_; });
    if (names.size() > most_) names.resize(most_);
    return names;
}

bool PreferenceStore::Has(const std::string& name) const {
    // The registry takes names without regard to case, so Night and night are one key.
    return std::ranges::any_of(Names(), [&](const std::string& other) { return EqualNoCase(name, other); });
}

bool PreferenceStore::SaveAs(HWND owner, const std::string& name, const Work& write) const {
    const auto tell = [&](const std::string& text, UINT buttons) {
        return MessageBox(owner, text.c_str(), Localised("Save User Preference").c_str(),
                          buttons | MB_ICONWARNING);
    };
    // A backslash would make a key below another key, which Names() wouldn't list under that name.
    if (name.empty() || CountCharacters(name) > longestName_ || name.find('\\') != std::string::npos)
        return tell(Localised("Invalid name."), MB_OK), false;
    // Overwriting adds no key, so the limit is checked for new names only.
    if (Has(name)) {
        const std::string question =
            Localised("The '%s' setting already exists.\n\nDo you want to overwrite it?", {name});
        if (tell(question, MB_YESNO) != IDYES) return false;
    } else if (Names().size() >= most_) {
        return tell(Localised("You cannot save more than %d settings.", {most_}), MB_OK), false;
    }
    const LONG failure = WriteRegistryAtOnce([&] { return write(KeyOf(name)); });
    if (failure) tell(Localised("Could not save user preference. (Code %d)", {failure}), MB_OK);
    return failure == 0;
}

bool PreferenceStore::Delete(HWND owner, const std::string& name) const {
    const std::string caption = Localised("Confirm User Preference Delete");
    const std::string question = Localised("Are you sure you want to delete '%s'?", {name});
    if (MessageBox(owner, question.c_str(), caption.c_str(), MB_YESNO | MB_ICONWARNING) != IDYES)
        return false;
    const LONG failure = RegDeleteTree(HKEY_CURRENT_USER, KeyOf(name).c_str());
    if (failure)
        MessageBox(owner, Localised("Could not delete the specified setting. (Code %d)", {failure}).c_str(),
                   caption.c_str(), MB_OK | MB_ICONWARNING);
    return failure == 0;
}

// ---- Rules

namespace {

PreferenceUser& UserOf(SettingOwner& driver) {
    // Throws std::bad_cast for a driver that doesn't derive from PreferenceUser.
    return dynamic_cast<PreferenceUser&>(driver);
}

LONG CheckKey(const std::string& path) {
    HKEY key = 0;
    const LONG failure = RegOpenKeyEx(HKEY_CURRENT_USER, path.c_str(), 0, KEY_READ, &key);
    if (!failure) RegCloseKey(key);
    return failure;
}

}  // namespace

SDKChoiceBaseC Preferences(SDKTagBaseC& tag) {
    std::vector<SDKAsciiChoiceItemC> names{{""}};
    for (const std::string& name : UserOf(tag.GetDriver()).PreferencesOfUser().Names())
        names.push_back({name});
    return choice::TextList(std::move(names));
}

// Another program may have deleted it since it was offered.
void ApplyPreference(SDKTagBaseC& tag, const std::string& name) {
    PreferenceUser& user = UserOf(tag.GetDriver());
    const std::string key = user.PreferencesOfUser().KeyOf(name);
    // With no name there is nothing to look for. After a failure the cell keeps the earlier name
    // and no setting has been touched; the message appears only while a dialog runs.
    if (const LONG failure = name.empty() ? 0 : CheckKey(key)) {
        if (tag.GetDriver().State().dialogRunning)
            MessageBox(GetActiveWindow(),
                       Localised("Could not load the specified setting. (Code %d)", {failure}).c_str(), "",
                       MB_OK | MB_ICONWARNING);
        return;
    }
    if (!name.empty()) user.ReadPreference(key);
    tag.SetCellAscii(name);
}

bool CanAddPreference(SDKTagBaseC& tag) {
    const PreferenceStore preferences = UserOf(tag.GetDriver()).PreferencesOfUser();
    return preferences.Names().size() < preferences.Most();
}

bool HasPreference(SDKTagBaseC& tag) {
    return !tag.Other("UserPreference").GetAscii().empty();
}

void ForgetPreference(SDKTagBaseC& tag) {
    SDKTagBaseC& preference = tag.Other("UserPreference");
    if (!preference.GetCellAscii().empty()) preference.SetCellAscii("");
}

std::vector<Setting> Noticed(std::vector<Setting> rows, bool (*isKept)(const Setting& row), Action changed) {
    for (Setting& row : rows) {
        // The standard's parts come first, since a fetch or an afterChange among them counts in
        // the test below. Rows that have either are left as they are.
        row = WithStandard(row);
        if (!row.fetch && !row.afterChange && isKept(row)) row.afterChange = changed;
    }
    return rows;
}

// ---- Dialog

namespace {

constexpr int nameField = 1700;

HWND Window(LPARAM dialog) {
    return static_cast<HWND>(dialog);
}

std::string TypedName(HWND dialog) {
    char text[256] = "";
    GetDlgItemText(dialog, nameField, text, sizeof(text));
    const std::string_view typed = text;
    const std::size_t first = std::min(typed.find_first_not_of(' '), typed.size());
    // Blanks around the name are cut off. For a field with just 3 blanks, first is 3 and the
    // length wraps round to a huge number, which substr() limits to what is there: the result is
    // empty, and SaveAs() refuses it.
    return std::string(typed.substr(first, typed.find_last_not_of(' ') + 1 - first));
}

}  // namespace

static LRESULT PreferenceStart(SDKDriverBaseC* driver, LPARAM dialog) {
    SetDlgItemText(Window(dialog), nameField, driver->GetTagByName("UserPreference").GetAscii().c_str());
    return 0;
}

static LRESULT PreferenceExit(SDKDriverBaseC* driver, LPARAM dialog) {
    const std::string name = TypedName(Window(dialog));
    PreferenceUser& user = UserOf(*driver);
    const auto write = [&](const std::string& key) { return user.WritePreference(key); };
    if (!user.PreferencesOfUser().SaveAs(Window(dialog), name, write)) return error::Cancelled;
    // Straight into the cell: the settings are already those just saved, so ApplyPreference()
    // needn't read them back.
    driver->GetTagByName("UserPreference").SetCellAscii(name);
    return 0;
}

static LRESULT DeletePreference(SDKDriverBaseC* driver, LPARAM button) {
    SDKTagBaseC& preference = driver->GetTagByName("UserPreference");
    // The dialog is the button's parent. The name is taken away only when its key is gone.
    if (UserOf(*driver).PreferencesOfUser().Delete(GetParent(Window(button)), preference.GetAscii()))
        preference.SetCellAscii("");
    return 0;
}

ExportTable PreferenceDialogs() {
    return {{"PREFERENCEDIALOG_start", PreferenceStart},
            {"PREFERENCEDIALOG_exit", PreferenceExit},
            {"SDKDeletePreference", DeletePreference}};
}

}  // namespace brisca
