/*
 * Puts a driver's settings through what a user and a settings file would do with them, and returns
 * each complaint as a line of text. It looks for settings that must exist, inspects each one by
 * itself, then saves them all to a map in memory and loads them back, first as they stand and then
 * with chosen values. Work on the single settings runs in a loop that catches errors per setting,
 * so a failing rule becomes one more complaint and the rest are still checked. The driver's
 * settings are changed on the way and are reset at the end.
 */
#include "kit/settings/table_faults.h"

#include <algorithm>
#include <map>

#include "kit/module/catch_error.h"
#include "platform/system/debug.h"

namespace {

class TableCheck {
  public:
    explicit TableCheck(SettingOwner& driver) : driver_(driver) {}

    std::vector<std::string> Run() {
        FindMissingRows();
        ForTags([this](SDKTagBaseC& tag) { CheckRow(tag); });
        CheckSavedValues();
        for (const TagLong window : {0, 1}) CheckChosenValues(window);
        // Empties the list, so an object is good for a single run.
        return std::move(faults_);
    }

  private:
    using File = std::map<std::string, std::string>;

    void Complain(const SDKTagBaseC& tag, const std::string& what) {
        // Captured debug text may end in line feeds; they are cut so that a complaint stays tidy
        // at its end. Text of nothing but line feeds becomes empty, because npos + 1 is 0.
        const std::string fault = tag.GetName() + (": " + what.substr(0, what.find_last_not_of('\n') + 1));
        // Loading happens several times in a run and can fail the same way each time, so a
        // repeated line is dropped.
        if (std::ranges::find(faults_, fault) == faults_.end()) faults_.push_back(fault);
    }

    // A rule that fails often names a setting which the driver doesn't have: -4502.
    template <typename Work>
    void ForTags(Work work) {
        for (SDKTagBaseC& tag : driver_.Tags()) {
            // A new capture for each setting keeps the debug text of one out of the complaint
            // about the next.
            const DebugCapture trace;
            if (const int code = CatchError([&] { work(tag); }))
                Complain(tag, "one of its rules fails with " + std::to_string(code) + ". " + trace.Text());
        }
    }

    void FindMissingRows() {
        const auto isModel = [model = driver_.State().model](const CapabilityRow& row) {
            return row.entry == Capability::ModelSection && row.number == model;
        };
        // A model of -1 skips this test.
        if (driver_.State().model != -1 && std::ranges::none_of(driver_.GetCapabilityTable(), isModel))
            faults_.push_back("no row of the driver's models has this number");
        for (const char* name :
             {"Mode", "SamplesPerPixel", "BitsPerSample", "PhotoMetric", "Compression", "FillOrder",
              "XResolution", "YResolution", "PageSize", "ImageWidth", "ImageLength"})
            if (!driver_.FindTagByName(name))
                faults_.push_back(std::string(name) + ": isn't there, but every page needs it");
    }

    void CheckRow(SDKTagBaseC& tag) {
        // The lookup by name gives one setting per name, so of two with the same name at least one
        // gets a different object back.
        if (driver_.FindTagByName(tag.GetName()) != &tag) Complain(tag, "stands twice");
        if (!tag.HasValues())
            Complain(tag, std::string("no row says what it can be; ") +
                              (tag.GetOrder() ? tag.GetOrder() : "its table") + " just names it");
        // An id of 0 counts as having no number and isn't compared.
        if (const int id = tag.GetId(); id && driver_.FindTag(id) != &tag)
            Complain(tag, "has the number of another one");
        const SDKChoiceBaseC choice = tag.GetChoice();
        // A text default is looked up only when the choice is a list; other text choices pass.
        // Numbers are always compared with the choice.
        const bool offersDefault = tag.GetType() == TypeAscii
                                       ? !choice.IsList() || choice.FindAsciiItem(choice.GetDefaultAscii())
                                       : choice.Offers(choice.GetDefaultRat());
        if (!offersDefault) Complain(tag, "its default isn't offered");
        // The results of these calls don't matter. They are made so that a rule which throws does
        // it here, where ForTags turns it into a complaint. Long choices are tried for their first
        // 100 items only.
        for (int item = 0; item < std::min(choice.GetCount(), 100); ++item) tag.GetChoiceText(choice, item);
        tag.GetValueText();
        tag.IsVisible();
        tag.IsReadOnly();
    }

    File Save() {
        File file;
        ForTags([&](SDKTagBaseC& tag) {
            const auto write = [&](const std::string& key, const std::string& value) { file[key] = value; };
            if (tag.IsSaved()) tag.WriteText(write);
        });
        return file;
    }

    void Load(const File& file) {
        const auto read = [&](const std::string& key) -> std::optional<std::string> {
            const auto found = file.find(key);
            return found == file.end() ? std::nullopt : std::optional(found->second);
        };
        ForTags([&](SDKTagBaseC& tag) {
            if (tag.IsSaved() && !tag.ReadText(read)) Complain(tag, "what it saves can't be loaded");
        });
    }

    void CheckSavedValues() {
        const File saved = Save();
        Load(saved);
        // Compares only keys that both saves wrote, since a setting may stop or start being saved
        // once others are loaded.
        for (const auto& [key, value] : Save())
            if (const auto before = saved.find(key); before != saved.end() && before->second != value)
                faults_.push_back(key + ": is saved as " + before->second + " and loaded as " + value);
    }

    // What the user has chosen comes back as well, for both sides or for the front alone.
    void CheckChosenValues(TagLong window) {
        SelectWindow(window);
        ForTags([=](SDKTagBaseC& tag) {
            // With window 0 every saved setting gets a new value; with window 1 only those keyed
            // by the window do, as the others have no separate value for it.
            const bool isMeant = tag.IsSaved() && (window == 0 || tag.IsKeyedBy("Window"));
            if (isMeant && !tag.GetChoice().IsAny()) tag.SetValueText(tag.GetChoiceText(RangeMaximum));
        });
        // Must be taken before the reset, which wipes the chosen values.
        const auto chosen = ListSavedValues();
        const File saved = Save();
        // Without this reset, a value that the file failed to bring back would still be in place
        // and look as if it had been loaded.
        driver_.ResetTags(0);
        Load(saved);
        const auto loaded = ListSavedValues();
        // Position i means the same setting and side in both lists, because ListSavedValues adds
        // an entry for every setting, in the order of Tags().
        for (std::size_t i = 0; i < chosen.size(); ++i)
            if (const auto& [tag, text] = chosen[i]; text != loaded[i].second)
                Complain(*tag, text + " comes back from a file as " + loaded[i].second);
        driver_.ResetTags(0);
    }

    std::vector<std::pair<SDKTagBaseC*, std::string>> ListSavedValues() {  // of both sides
        std::vector<std::pair<SDKTagBaseC*, std::string>> values;
        for (const TagLong side : {-1, 1}) {
            SelectWindow(side);
            for (SDKTagBaseC& tag : driver_.Tags()) {
                // Added before the text is asked for: a setting that isn't saved or that throws
                // keeps an empty text, and the positions still match.
                values.emplace_back(&tag, "");
                CatchError([&] {
                    if (tag.IsSaved()) values.back().second = tag.GetValueText();
                });
            }
        }
        return values;
    }

    void SelectWindow(TagLong window) {
        // A driver without this setting has no sides to choose from, and the call does nothing.
        if (SDKTagBaseC* tag = driver_.FindTagByName("Window")) tag->SetLong(0, window);
    }

    SettingOwner& driver_;
    std::vector<std::string> faults_;
};

}  // namespace

// The settings come back reset, so a caller that still needs their values must keep them
// beforehand.
std::vector<std::string> FindTableFaults(SettingOwner& driver) {
    return TableCheck(driver).Run();
}
