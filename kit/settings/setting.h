// The settings of a scanner driver, one row each.
//
//     const Setting kestrelSettings[] = {
//         {.name = "Units"},                                                      // a standard setting as it is
//         {.name = "ScanType", .texts = {{2, "Flatbed"}, {4, "ADF (Duplex)"}}},   // ... with texts of our own
//         {.id = 5048, .name = "DFDetectEnable", .choice = choice::List({0, 1})},
//         {.id = 5422, .name = "DFDetectAction", .choice = choice::List({0, 1}), .enabled = IsOn<"DFDetectEnable">},
//         {.id = 1440, .name = "DTCSelection", .keys = {"Window"}, .choice = DtcModes, .declared = HasDtcLibrary},
//         {.name = "EndorserString", .type = TypeAscii, .choice = choice::AnyText("%"), .saved = true},
//     };
//     driver.AddTags(kestrelSettings);
//
// A row whose name is a standard one (standard_settings.h) states only what differs from it. Everything else that a
// setting does is a rule: a small function that many rows may name. rules.h has the ones that every driver needs.
//
//     SDKChoiceBaseC DtcModes(SDKTagBaseC& tag) {
//         return DriverOf<RuvudazDriverC>(tag).hasLibrary ? choice::List({0, 4, 5, 6}) : choice::One(0);
//     }
//
// Rules read other settings through the driver: tag.Other("Mode").GetLong(). They always see the values that the
// application has chosen. A store rule that comes back to its own setting stores the plain value, so rules that set
// each other don't run in circles.
#pragma once

#include <functional>
#include <initializer_list>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <variant>

#include "kit/settings/choice.h"

class SDKTagBaseC;
class SettingOwner;

// A rule for whole numbers, for rationals or for texts, as the setting's type wants it.
template <typename ForLong, typename ForRat, typename ForText>
struct RuleFor {
    constexpr RuleFor() = default;
    constexpr RuleFor(ForLong* rule) : forLong(rule) {}
    constexpr RuleFor(ForRat* rule) : forRat(rule) {}
    constexpr RuleFor(ForText* rule) : forText(rule) {}
    constexpr explicit operator bool() const { return forLong || forRat || forText; }

    ForLong* forLong = nullptr;
    ForRat* forRat = nullptr;
    ForText* forText = nullptr;
};

using Condition = bool (*)(SDKTagBaseC&);
using Action = void (*)(SDKTagBaseC&);
using FetchRule = RuleFor<TagLong(SDKTagBaseC&, int element), SDKRatC(SDKTagBaseC&, int element),
                          std::string(SDKTagBaseC&)>;
using StoreRule = RuleFor<void(SDKTagBaseC&, int element, TagLong), void(SDKTagBaseC&, int element, SDKRatC),
                          void(SDKTagBaseC&, const std::string&)>;
using TextRule = RuleFor<std::string(SDKTagBaseC&, TagLong), std::string(SDKTagBaseC&, SDKRatC),
                         std::string(SDKTagBaseC&, const std::string&)>;

class ChoiceRule {
  public:
    ChoiceRule() {}  // not constexpr: GCC 12 leaves constant rows empty when others of their table aren't
    ChoiceRule(SDKChoiceBaseC choice) : fixed_(std::move(choice)) {}
    ChoiceRule(SDKChoiceBaseC (*rule)(SDKTagBaseC&)) : rule_(rule) {}
    explicit operator bool() const { return rule_ || fixed_; }
    SDKChoiceBaseC operator()(SDKTagBaseC& tag) const {
        return rule_ ? rule_(tag) : fixed_ ? *fixed_ : choice::Any();
    }
    template <typename T>
    T Snap(SDKTagBaseC& tag, T value) const {
        if (rule_) return rule_(tag).Snap(std::move(value));
        return fixed_ ? fixed_->Snap(std::move(value)) : value;
    }

  private:
    SDKChoiceBaseC (*rule_)(SDKTagBaseC&) = nullptr;
    std::optional<SDKChoiceBaseC> fixed_;
};

// What a disabled setting reads as.
class Fallback {
  public:
    Fallback() = default;
    Fallback(int number) : rat_(number), isSet_(true) {}
    Fallback(SDKRatC number) : rat_(number), isSet_(true) {}
    Fallback(const char* text) : text_(text), isSet_(true) {}
    Fallback(SDKRatC (*rule)(SDKTagBaseC&)) : rule_(rule), isSet_(true) {}
    explicit operator bool() const { return isSet_; }

    SDKRatC Number(SDKTagBaseC& tag) const { return rule_ ? rule_(tag) : rat_; }
    const char* Text() const { return text_; }

  private:
    SDKRatC (*rule_)(SDKTagBaseC&) = nullptr;
    SDKRatC rat_;
    const char* text_ = "";
    bool isSet_ = false;
};

struct ValueText {
    TagLong value;
    const char* text;  // English; shown in the user's language
};
// {anyOther, "Invalid value"} stands last. Without it, a value without a text is shown as a number.
inline constexpr TagLong anyOther = INTPTR_MIN;

inline constexpr int privateId = -1;  // takes a standard setting's number away

// Rows live as long as the program: make them static.
struct Setting {
    int id = 0;  // 0: private to the driver, found by name
    const char* name = nullptr;
    // Rules and dialogs find it, but it is 0 or "" for ever; applications, users and settings files don't see it.
    bool isSilent = false;
    // Which scanner it is: there before one is found, and left as it is when one starts.
    bool isOfConnection = false;
    // Its number follows the side that "Window" selects: while that is both, what it is a key of is stored for both.
    bool followsWindow = false;
    TagType type = TagType{};                   // TypeLong unless it says otherwise
    std::initializer_list<const char*> keys{};  // one value for each value of these settings; {""}: none

    ChoiceRule choice{};
    Fallback fallback{};  // 0 or ""

    Condition declared = nullptr;  // the number is given to the application only while this holds
    Condition enabled = nullptr;   // else it reads as its fallback and ignores what is stored
    Condition visible = nullptr;
    Condition readOnly = nullptr;    // for dialogs; left out: the other side's window is selected
    std::optional<bool> saved{};     // with the settings file; left out: if it has a number
    std::optional<bool> reported{};  // takes the value that a scan reports; left out: yes
    bool isReport = false;           // applications can't set it

    FetchRule fetch{};   // reads this in place of the stored value
    FetchRule device{};  // what the scanner is given in place of what the application chose
    StoreRule store{};   // in place of storing; tag.SetCellLong stores
    // While both sides are edited together, the back gets the value only if this holds.
    Condition alsoBack = nullptr;
    // What else happens when a value was stored, when another one was restored, and after either when it is another one now.
    Action afterStore = nullptr, afterRestore = nullptr, afterChange = nullptr;
    Action reset = nullptr;  // in place of storing the default in every cell
    // Settings that are saved, restored and reset in its place; {""}: none.
    std::initializer_list<const char*> viewOf{};

    std::initializer_list<ValueText> texts{};
    TextRule text{};  // for texts that have to be worked out
    void (*setText)(SDKTagBaseC&, const std::string&) = nullptr;

    int help = 0;  // topic number, if it isn't the id
    std::initializer_list<int>
        companions{};  // dialog items shown and enabled together with the setting's control

    const char* order = nullptr;  // the file with the driver's order of settings (variant.h)
};

// How a row shows a value.
std::string SettingText(const Setting& row, SDKTagBaseC& tag, TagLong value);

// One setting of one driver.
//
// While "Window" is 0 (both sides), a setting with a value for each side is written to both and read from the
// front. A scan works on a copy of all values, taken when it started: scan threads (ScanThreadMark) read and
// write that one. Several may read at a time; what one stores, the others must not touch meanwhile.
//
// A number can be read in five ways:
//     GetCellLong   what is stored
//     FetchLong     ... by the row's fetch rule
//     ChosenLong    ... brought into the choice, or the fallback while it is disabled: what the application has chosen
//     GetLongRaw    ... by the row's device rule: what the scanner is told
//     GetLong       ChosenLong for applications and rules, GetLongRaw for the driver in a scan
class SDKTagBaseC {
  public:
    SDKTagBaseC(SettingOwner& driver, const Setting& row);
    SDKTagBaseC(const SDKTagBaseC&) = delete;
    SDKTagBaseC& operator=(const SDKTagBaseC&) = delete;

    // Finds the key settings and makes room for a value for each of theirs: all that they offer while
    // settings are unrestricted. Values that a key offers only later have no place: reading there throws
    // -4501.
    void Init();

    SettingOwner& GetDriver() const { return driver_; }
    SDKTagBaseC& Other(std::string_view name) const;  // throws -4502 when the driver has none

    const char* GetName() const { return row_.name; }
    TagType GetType() const { return row_.type; }
    int GetId();  // 0: private
    int GetHelpId() { return row_.help ? row_.help : GetId(); }
    std::initializer_list<int> GetCompanionIds() const { return row_.companions; }
    const char* GetOrder() const { return row_.order; }
    bool HasValues() const { return row_.choice || row_.fetch; }  // some row says what it can be

    bool IsSaved();
    bool IsKept();                // ... or others are in its place
    bool SaysWhatIsKept() const;  // its row does: whether it is saved, or what else becomes of its value
    std::set<std::string> KeptNames();
    bool IsOfConnection() const { return row_.isOfConnection; }
    bool AcceptsReportedValue() const { return row_.reported.value_or(true); }
    bool IsReport() const { return row_.isReport; }
    bool IsEnabled() { return Holds(row_.enabled, true); }
    bool IsVisible() { return Holds(row_.visible, true); }
    bool IsReadOnly();

    SDKChoiceBaseC GetChoice();
    int GetDefaultCount() { return GetChoice().GetDefaultCount(); }

    // An element that isn't there throws -4501. Asked for another type than the setting's, they answer 1 and "" and
    // store nothing, except that SetLong stores into a rational.
    TagLong GetLong(int element = 0);
    TagLong GetLongRaw(int element = 0);
    TagLong ChosenLong(int element = 0);
    SDKRatC GetRat(int element = 0);
    std::string GetAscii();
    void SetLong(int element, TagLong value);
    void SetRat(int element, SDKRatC value);
    void SetAscii(const std::string& text);

    int GetCount();  // of a text: its length + 1
    void SetCount(int count);
    void ForEachElementSetLong(TagLong value);

    TagLong GetDefaultLong() { return row_.fallback.Number(*this).Whole(); }
    SDKRatC GetDefaultRat() { return row_.fallback.Number(*this); }
    std::string GetDisabledAscii() const { return row_.fallback.Text(); }
    void SetToChoice();  // the choice's default
    // ... for all values of the key settings, but only for the present one of `onlyNow`.
    void ResetAllCells(const SDKTagBaseC* onlyNow = nullptr);

    // Settings with several elements as a set of numbers; 0 is an empty place.
    std::vector<TagLong> GetLongs();
    bool HasLongValue(TagLong value);
    void AddLongValue(TagLong value);
    void RemoveLongValue(TagLong value);

    // Texts for the user. A mask picks a bit field of a whole number.
    std::string GetValueText(int element = 0, unsigned mask = 0);
    // For the control that shows it: a number that is switched off shows what it will be, unless its row states a
    // fallback.
    std::string GetFieldText(unsigned mask = 0);
    SDKRatC GetFieldNumber();  // ... and the slider beside it
    std::string GetChoiceText(int item, unsigned mask = 0) { return GetChoiceText(GetChoice(), item, mask); }
    std::string GetChoiceText(const SDKChoiceBaseC& choice, int item,
                              unsigned mask = 0);    // for all items in turn
    std::vector<std::string> GetTableTexts() const;  // of all values that its row names
    // Takes numbers, too. Where values have texts, what is neither throws -4501 and changes nothing.
    void SetValueText(const std::string& text, unsigned mask = 0) { SetValueTextEx(0, text, mask); }
    void SetValueTextEx(int element, const std::string& text, unsigned mask = 0);

    // Settings files: one entry for each value of the key settings, "Brightness(1)" = "128", with an entry
    // "Brightness(1).Length" for several elements. The reader answers nothing for what the file doesn't have.
    using Writer = std::function<void(const std::string& key, const std::string& value)>;
    using Reader = std::function<std::optional<std::string>(const std::string& key)>;
    void WriteText(const Writer& write);
    bool ReadText(const Reader& read);  // false: something in there is no value for this setting

    void SaveValues();       // on a stack
    void DropSavedValues();  // throws -4501 when nothing is saved
    // The same. Answers whether values are other ones now: then FollowChange is for the caller to call.
    bool RestoreValues();
    void FollowChange();
    void BeginScanCopy();
    void EndScanCopy();

    // For rules: the setting's own values, without choice and conditions.
    TagLong GetCellLong(int element = 0);
    SDKRatC GetCellRat(int element = 0);
    std::string GetCellAscii();
    void SetCellLong(int element, TagLong value);
    void SetCellRat(int element, SDKRatC value);
    void SetCellAscii(const std::string& text);
    TagLong FetchLong(int element = 0);
    SDKRatC FetchRat(int element = 0);
    std::string FetchAscii();
    void StoreLong(int element, TagLong value);
    void StoreRat(int element, SDKRatC value);
    void StoreAscii(const std::string& text);

    SDKChoiceBaseC GetFullChoice();  // as if it were enabled
    bool IsKeyedBy(std::string_view name) const;
    int GetCellIndex();
    std::string CellName();  // its key in settings files

  private:
    static constexpr int mostElements = 0xFFFF;  // messages name an element with 16 bits

    // While one lives, values are those that the application has chosen, also for a scan thread.
    struct RunningRule {
        RunningRule();
        ~RunningRule();
    };
    using Cell = std::variant<std::vector<TagLong>, std::vector<SDKRatC>, std::string>;
    using Cells = std::vector<Cell>;
    struct Values {
        Cells cells{};
        std::vector<Cells> saved{};
    };
    struct Key {
        SDKTagBaseC* tag;
        std::vector<TagLong> values;
        bool Has(TagLong value) const;
    };

    Values& InUse();
    Cell EmptyCell() const;
    Cell& CurrentCell();
    template <typename T>
    T& Element(int element);
    bool Holds(Condition condition, bool otherwise);
    bool IsAccessible();
    bool ShowsWhatItWillBe();
    Key* Sides();      // the key "Window", if it is one
    Key* BothSides();  // ... while it is 0
    template <typename Work>
    auto OnFront(Work work);
    template <typename Work>
    void OnBothSides(Work work);
    void ForEachCell(const std::function<void()>& work, const SDKTagBaseC* onlyNow = nullptr,
                     std::size_t key = 0);
    template <typename Work>
    bool OnTagsInView(Work work);
    template <typename Rule, typename Plain, typename Fetch>
    void Store(bool hasRule, Rule rule, Plain plain, Fetch fetch);
    std::string TextOf(TagLong value);
    std::string TextOf(SDKRatC value);
    std::optional<int> FindItem(const SDKChoiceBaseC& choice, const std::string& text);
    std::optional<TagLong> FindNamed(const SDKChoiceBaseC& choice, const std::string& text);
    std::string KeptCellName(const Reader& read);
    int GetCellCount();

    SettingOwner& driver_;
    const Setting row_;
    std::vector<Key> keys_;
    Values live_;
    Values scan_;
};

// Lets a key setting have a value for a moment, to reach the cells that belong to it:
//
//     KeyValue back(tag.Other("Window"), -1);
//     tag.SetCellLong(0, value);
//
// Only this thread sees it. No rule of the key setting runs, and its own value is back at the end.
class KeyValue {
  public:
    KeyValue(SDKTagBaseC& key, TagLong value);
    ~KeyValue();
    KeyValue(const KeyValue&) = delete;
    KeyValue& operator=(const KeyValue&) = delete;

    // The one that counts for this thread, or null.
    static KeyValue* Of(const SDKTagBaseC& key);

    TagLong value;

  private:
    const SDKTagBaseC& key_;
    KeyValue* const before_;
};

template <typename Work>
auto SDKTagBaseC::OnFront(Work work) {
    const Key* window = BothSides();
    if (!window || !window->Has(1)) return work();
    KeyValue front(*window->tag, 1);
    return work();
}

// The driver that a rule's setting belongs to, with what it knows of its scanner.
template <typename Driver>
Driver& DriverOf(const SDKTagBaseC& tag) {
    return static_cast<Driver&>(tag.GetDriver());
}
