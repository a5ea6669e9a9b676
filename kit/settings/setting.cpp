/*
 * Keeps a setting's values in cells, one for each combination of its key settings' values, and
 * applies the rules of its row on the way in and out. A store goes from SetLong, SetRat or
 * SetAscii through the access check and OnBothSides to Store, which picks the row's rule or the
 * plain cell. A read fetches from the front's cell and then brings the value into the choice.
 * Chains kept per thread tell these steps which key values are pinned, which stores are running
 * and whether a rule is at work. Init has to run once the key settings exist, since it sizes the
 * cells from what they offer.
 */
#include "kit/settings/setting.h"

#include <algorithm>

#include "kit/settings/setting_owner.h"
#include "kit/settings/standard_settings.h"
#include "platform/system/debug.h"

namespace {

constexpr char windowName[] = "Window";

// What each thread is in the middle of. Reading changes nothing that threads share.
thread_local int rulesRunning = 0;
// Head of a chain through KeyValue objects on this thread's stack, the innermost first. They have
// to end in reverse order of their making, or the chain would point to a dead one.
thread_local KeyValue* keyValues = nullptr;
thread_local const class StoreScope* stores = nullptr;

// A setting whose store rule runs.
class StoreScope {
  public:
    explicit StoreScope(const SDKTagBaseC& tag) : tag_(tag), before_(stores) { stores = this; }
    ~StoreScope() { stores = before_; }
    StoreScope(const StoreScope&) = delete;
    StoreScope& operator=(const StoreScope&) = delete;

    // Compares addresses, not names, and searches the whole chain: with A storing into B and B
    // into A again, A is still found behind B.
    static bool IsRunning(const SDKTagBaseC& tag) {
        const StoreScope* scope = stores;
        while (scope && &scope->tag_ != &tag) scope = scope->before_;
        return scope;
    }

  private:
    const SDKTagBaseC& tag_;
    const StoreScope* const before_;
};

}  // namespace

// A counter and not a flag, because rules call other rules: the end of an inner one must not end
// the outer one.
SDKTagBaseC::RunningRule::RunningRule() {
    ++rulesRunning;
}

SDKTagBaseC::RunningRule::~RunningRule() {
    --rulesRunning;
}

// One cell and no keys until Init, so that a setting can be read before its keys are known.
SDKTagBaseC::SDKTagBaseC(SettingOwner& driver, const Setting& row)
    : driver_(driver), row_(WithStandard(row)) {
    live_.cells = Cells(1, EmptyCell());
}

// The alternative chosen here fixes what the cell can hold later: Element throws for another type,
// and the text functions pass over a cell that isn't text.
SDKTagBaseC::Cell SDKTagBaseC::EmptyCell() const {
    if (row_.type == TypeAscii) return std::string();
    if (row_.type == TypeRational) return std::vector<SDKRatC>(1);
    return std::vector<TagLong>(1);
}

// Counts the cells as the product of what the keys offer: a key with 2 values and one with 3 make
// 6. Values stored before are gone afterwards, as the cells are made anew.
void SDKTagBaseC::Init() {
    UnrestrictedSettings all(driver_);
    std::vector<Key> keys;
    std::size_t cells = 1;
    for (const char* name : row_.keys) {
        if (!*name) continue;
        Key key{&Other(name), {}};
        const SDKChoiceBaseC choice = key.tag->GetFullChoice();
        for (int item = 0; item < choice.GetCount(); ++item) key.values.push_back(choice.GetLongItem(item));
        cells *= key.values.size();
        keys.push_back(std::move(key));
    }
    keys_ = std::move(keys);
    live_.cells = Cells(cells, EmptyCell());
}

SDKTagBaseC& SDKTagBaseC::Other(std::string_view name) const {
    if (SDKTagBaseC* tag = driver_.FindTagByName(name)) return *tag;
    OutputDebugString((GetName() + (": " + driver_.DescribeMissing(name)) + "\n").c_str());
    throw error::NoTag;
}

// ---- Conditions

bool SDKTagBaseC::Holds(Condition condition, bool otherwise) {
    RunningRule running;
    return condition ? condition(*this) : otherwise;
}

// Both 0 and privateId end as 0 here, and so does a number whose declared rule doesn't hold at the
// moment. The answer can therefore change while the program runs.
int SDKTagBaseC::GetId() {
    return row_.id > 0 && Holds(row_.declared, true) ? row_.id : 0;
}

bool SDKTagBaseC::IsSaved() {
    return row_.saved ? *row_.saved : GetId() != 0;
}

// For a view, one kept setting among those it shows is enough. Its own row counts only when it is
// no view.
bool SDKTagBaseC::IsKept() {
    bool isKept = false;
    return OnTagsInView([&](SDKTagBaseC& tag) { isKept |= tag.IsKept(); }) ? isKept : IsSaved();
}

std::set<std::string> SDKTagBaseC::KeptNames() {
    std::set<std::string> names;
    if (!OnTagsInView([&](SDKTagBaseC& tag) { names.merge(tag.KeptNames()); })) names = {GetName()};
    return names;
}

bool SDKTagBaseC::SaysWhatIsKept() const {
    return row_.saved || row_.id || row_.isSilent || row_.fetch || row_.store || row_.afterStore ||
           row_.viewOf.size() > 0;
}

// A setting without a value for each side can be changed only where Window is 0, so that it isn't
// edited from one side's window as if it belonged to that side.
bool SDKTagBaseC::IsReadOnly() {
    if (row_.readOnly) return Holds(row_.readOnly, false);
    if (IsKeyedBy(windowName)) return false;
    SDKTagBaseC* window = driver_.FindTagByName(windowName);
    return window && window->ChosenLong(0) != 0;
}

bool SDKTagBaseC::IsKeyedBy(std::string_view name) const {
    return std::ranges::find(row_.keys, name) != row_.keys.end();
}

bool SDKTagBaseC::IsAccessible() {
    return driver_.IsUnrestricted() || IsEnabled();
}

// ---- Both sides at once

SDKTagBaseC::Key* SDKTagBaseC::Sides() {
    const auto isWindow = [](const Key& key) { return std::string_view(key.tag->GetName()) == windowName; };
    const auto sides = std::ranges::find_if(keys_, isWindow);
    return sides == keys_.end() ? nullptr : &*sides;
}

// Null as soon as a KeyValue pins Window to 1 or -1, because ChosenLong answers with the pinned
// value. That keeps stores made inside OnBothSides from spreading to both sides again.
SDKTagBaseC::Key* SDKTagBaseC::BothSides() {
    Key* sides = Sides();
    return sides && sides->tag->ChosenLong(0) == 0 ? sides : nullptr;
}

bool SDKTagBaseC::Key::Has(TagLong value) const {
    return std::ranges::find(values, value) != values.end();
}

template <typename Work>
void SDKTagBaseC::OnBothSides(Work work) {
    // Unrestricted work runs once, in the cell that the keys select now. Whoever wants the others
    // pins the keys first, as ForEachCell does.
    if (driver_.IsUnrestricted()) return work();
    const auto followsWindow = [](const Key& key) {
        return key.tag->row_.followsWindow && !KeyValue::Of(*key.tag);
    };
    // Such a key may have one value for the front and another for the back. Pinning Window, not
    // the key, lets the key answer for each side, and the work reaches the cell belonging to that
    // answer. A key that is pinned itself has one value for both, so it doesn't count here.
    if (std::ranges::any_of(keys_, followsWindow) && Other(windowName).ChosenLong(0) == 0) {
        for (const TagLong side : {1, -1}) {
            const KeyValue selected(Other(windowName), side);
            work();
        }
        return;
    }
    const Key* window = BothSides();
    if (!window || !window->Has(1)) return work();
    for (TagLong side : {1, -1}) {
        if (!window->Has(side)) continue;
        KeyValue selected(*window->tag, side);
        // Asked while the back is pinned, so alsoBack sees the back's values, with the front's
        // already stored.
        if (side == 1 || Holds(row_.alsoBack, true)) work();
    }
}

// Pins one key per level and does the work at the bottom. Keys with 2 and 3 values give 6 runs;
// with the second as onlyNow it stays unpinned, which leaves 2.
void SDKTagBaseC::ForEachCell(const std::function<void()>& work, const SDKTagBaseC* onlyNow,
                              std::size_t key) {
    if (key == keys_.size()) return work();
    if (keys_[key].tag == onlyNow) return ForEachCell(work, onlyNow, key + 1);
    for (TagLong value : keys_[key].values) {
        KeyValue selected(*keys_[key].tag, value);
        ForEachCell(work, onlyNow, key + 1);
    }
}

// ---- Choice

SDKChoiceBaseC SDKTagBaseC::GetChoice() {
    // A disabled setting offers just its fallback, so lists and defaults agree with what reading
    // it gives.
    if (IsAccessible()) return GetFullChoice();
    RunningRule running;
    return row_.type == TypeAscii ? choice::OneText(GetDisabledAscii()) : choice::One(GetDefaultRat());
}

SDKChoiceBaseC SDKTagBaseC::GetFullChoice() {
    RunningRule running;
    SDKChoiceBaseC choice = row_.choice(*this);
    if (!choice.IsAny()) return choice;
    // Fetched and not read through GetAscii or ChosenLong, which would answer with the fallback
    // while the setting is disabled.
    if (row_.type == TypeAscii) choice.Holds(OnFront([&] { return FetchAscii(); }));
    if (row_.type == TypeLong) choice.Holds(OnFront([&] { return FetchLong(0); }));
    return choice;
}

// ---- Cells

SDKTagBaseC::Values& SDKTagBaseC::InUse() {
    return driver_.UsesScanCopy() ? scan_ : live_;
}

// The first key counts fastest. With values {1, -1} and {2, 4, 6}, the keys at -1 and 6 have
// places 1 and 2, which gives 1 + 2 * 2 = 5, the last of 6 cells. The order of the keys and of
// their values must stay as Init found it, or values would turn up in other cells.
int SDKTagBaseC::GetCellIndex() {
    std::size_t index = 0, factor = 1;
    for (const Key& key : keys_) {
        const auto place = std::ranges::find(key.values, key.tag->ChosenLong(0));
        if (place == key.values.end()) throw error::NothingThere;
        index += factor * (place - key.values.begin());
        factor *= key.values.size();
    }
    return static_cast<int>(index);
}

SDKTagBaseC::Cell& SDKTagBaseC::CurrentCell() {
    // Throws std::out_of_range on a scan copy that hasn't begun, since it has no cells.
    return InUse().cells.at(keys_.empty() ? 0 : GetCellIndex());
}

template <typename T>
T& SDKTagBaseC::Element(int element) {
    auto* elements = std::get_if<std::vector<T>>(&CurrentCell());
    if (!elements || element < 0 || element >= static_cast<int>(elements->size())) throw error::NothingThere;
    return (*elements)[element];
}

// A pinned value stands in for element 0 only; further elements still come from the cell.
TagLong SDKTagBaseC::GetCellLong(int element) {
    const KeyValue* selected = KeyValue::Of(*this);
    return selected && element == 0 ? selected->value : Element<TagLong>(element);
}

// While the setting is pinned, a store to element 0 changes the pinned value and is lost when the
// KeyValue ends.
void SDKTagBaseC::SetCellLong(int element, TagLong value) {
    KeyValue* selected = KeyValue::Of(*this);
    (selected && element == 0 ? selected->value : Element<TagLong>(element)) = value;
}

SDKRatC SDKTagBaseC::GetCellRat(int element) {
    return Element<SDKRatC>(element);
}

void SDKTagBaseC::SetCellRat(int element, SDKRatC value) {
    Element<SDKRatC>(element) = value;
}

std::string SDKTagBaseC::GetCellAscii() {
    const auto* text = std::get_if<std::string>(&CurrentCell());
    return text ? *text : std::string();
}

void SDKTagBaseC::SetCellAscii(const std::string& text) {
    if (auto* cell = std::get_if<std::string>(&CurrentCell())) *cell = text;
}

KeyValue::KeyValue(SDKTagBaseC& key, TagLong value) : value(value), key_(key), before_(keyValues) {
    keyValues = this;
}

KeyValue::~KeyValue() {
    keyValues = before_;
}

// The innermost pin wins, so a key can be pinned again inside a loop that has already pinned it.
KeyValue* KeyValue::Of(const SDKTagBaseC& key) {
    KeyValue* selected = keyValues;
    while (selected && &selected->key_ != &key) selected = selected->before_;
    return selected;
}

// ---- Reading

TagLong SDKTagBaseC::FetchLong(int element) {
    return row_.fetch.forLong ? row_.fetch.forLong(*this, element) : GetCellLong(element);
}

SDKRatC SDKTagBaseC::FetchRat(int element) {
    return row_.fetch.forRat ? row_.fetch.forRat(*this, element) : GetCellRat(element);
}

std::string SDKTagBaseC::FetchAscii() {
    return row_.fetch.forText ? row_.fetch.forText(*this) : GetCellAscii();
}

TagLong SDKTagBaseC::ChosenLong(int element) {
    if (row_.type != TypeLong) return 1;
    RunningRule running;
    // Before the access check and the choice: a pinned value has to come back unchanged even from
    // a disabled key, or GetCellIndex would find another cell.
    if (const KeyValue* selected = KeyValue::Of(*this); selected && element == 0) return selected->value;
    if (!IsAccessible()) return GetDefaultLong();
    return row_.choice.Snap(*this, OnFront([&] { return FetchLong(element); }));
}

TagLong SDKTagBaseC::GetLong(int element) {
    // Inside a rule even a scan thread gets the chosen value, so rules decide alike in a scan and
    // outside it.
    return rulesRunning == 0 && driver_.IsScanThread() ? GetLongRaw(element) : ChosenLong(element);
}

TagLong SDKTagBaseC::GetLongRaw(int element) {
    // Has to live before the device rule starts: a GetLong of the same setting in there would
    // otherwise call the device rule again, without end.
    RunningRule running;
    return row_.device.forLong ? row_.device.forLong(*this, element) : ChosenLong(element);
}

SDKRatC SDKTagBaseC::GetRat(int element) {
    if (row_.type != TypeRational) return 1;
    RunningRule running;
    if (!IsAccessible()) return GetDefaultRat();
    return row_.choice.Snap(*this, OnFront([&] { return FetchRat(element); }));
}

std::string SDKTagBaseC::GetAscii() {
    if (row_.type != TypeAscii) return {};
    RunningRule running;
    if (!IsAccessible()) return GetDisabledAscii();
    return row_.choice.Snap(*this, OnFront([&] { return FetchAscii(); }));
}

// ---- Storing

template <typename Rule, typename Plain, typename Fetch>
void SDKTagBaseC::Store(bool hasRule, Rule rule, Plain plain, Fetch fetch) {
    // A store from within the setting's own rules ends here, with neither afterStore nor
    // afterChange run a second time.
    if (StoreScope::IsRunning(*this)) return plain();
    StoreScope running(*this);
    const auto storeNow = [&] {
        hasRule ? rule() : plain();
        if (row_.afterStore) row_.afterStore(*this);
    };
    if (!row_.afterChange || driver_.IsUnrestricted()) return storeNow();
    // Compares what is fetched, before the choice touches it, and only after afterStore, whose
    // corrections count as part of the change. The StoreScope still lives when afterChange runs,
    // so that rule may set its own setting.
    const auto before = fetch();
    storeNow();
    if (!(before == fetch())) row_.afterChange(*this);
}

void SDKTagBaseC::StoreLong(int element, TagLong value) {
    Store(
        row_.store.forLong, [&] { row_.store.forLong(*this, element, value); },
        [&] { SetCellLong(element, value); }, [&] { return FetchLong(element); });
}

void SDKTagBaseC::StoreRat(int element, SDKRatC value) {
    Store(
        row_.store.forRat, [&] { row_.store.forRat(*this, element, value); },
        [&] { SetCellRat(element, value); }, [&] { return FetchRat(element); });
}

void SDKTagBaseC::StoreAscii(const std::string& text) {
    Store(
        row_.store.forText, [&] { row_.store.forText(*this, text); }, [&] { SetCellAscii(text); },
        [&] { return FetchAscii(); });
}

// The value isn't checked against the choice here; reading does that. With a choice of {0, 1} and
// no store rule, a 5 stays in the cell and counts again once the choice has room for it. A
// disabled setting drops the value without an error.
void SDKTagBaseC::SetLong(int element, TagLong value) {
    if (row_.type == TypeRational) return SetRat(element, value);
    RunningRule running;
    if (row_.type == TypeLong && IsAccessible()) OnBothSides([&] { StoreLong(element, value); });
}

void SDKTagBaseC::SetRat(int element, SDKRatC value) {
    RunningRule running;
    if (row_.type == TypeRational && IsAccessible()) OnBothSides([&] { StoreRat(element, value); });
}

void SDKTagBaseC::SetAscii(const std::string& text) {
    RunningRule running;
    if (row_.type == TypeAscii && IsAccessible()) OnBothSides([&] { StoreAscii(text); });
}

// ---- Elements

int SDKTagBaseC::GetCellCount() {
    return std::visit([](const auto& elements) { return static_cast<int>(elements.size()); }, CurrentCell());
}

int SDKTagBaseC::GetCount() {
    RunningRule running;
    if (row_.type == TypeAscii) return static_cast<int>(GetAscii().size()) + 1;
    return OnFront([&] { return GetCellCount(); });
}

// Resizes the cells directly, with no rule and no access check. New elements are 0, and those
// beyond a smaller count are lost.
void SDKTagBaseC::SetCount(int count) {
    if (row_.type == TypeAscii) return;
    if (count < 1 || count > mostElements) throw error::NothingThere;
    RunningRule running;
    OnBothSides([&] { std::visit([&](auto& elements) { elements.resize(count); }, CurrentCell()); });
}

void SDKTagBaseC::ForEachElementSetLong(TagLong value) {
    for (int element = 0, count = GetCount(); element < count; ++element) SetLong(element, value);
}

std::vector<TagLong> SDKTagBaseC::GetLongs() {
    std::vector<TagLong> values;
    for (int element = 0, count = GetCount(); element < count; ++element) values.push_back(GetLong(element));
    return values;
}

bool SDKTagBaseC::HasLongValue(TagLong value) {
    return value != 0 && std::ranges::count(GetLongs(), value) != 0;
}

// Fills the first gap and grows only without one: 7 added to {3, 0, 5} gives {3, 7, 5}, and 8
// after that makes a fourth element. Zero and values already there change nothing.
void SDKTagBaseC::AddLongValue(TagLong value) {
    if (value == 0 || HasLongValue(value)) return;
    const int count = GetCount();
    int place = 0;
    while (place < count && GetLong(place) != 0) ++place;
    if (place == count) SetCount(count + 1);
    SetLong(place, value);
}

// Closes the gap and keeps the count: removing 3 from {3, 5, 3, 0} gives {5, 3, 0, 0} and then {5,
// 0, 0, 0}.
void SDKTagBaseC::RemoveLongValue(TagLong value) {
    const int last = GetCount() - 1;
    while (HasLongValue(value)) {  // applications may have stored it twice
        int place = 0;
        while (GetLong(place) != value) ++place;
        for (; place < last; ++place) SetLong(place, GetLong(place + 1));
        SetLong(last, 0);
    }
}

// ---- Resetting and saving

void SDKTagBaseC::SetToChoice() {
    const SDKChoiceBaseC choice = GetChoice();
    if (choice.KeepsValue()) return;
    if (row_.type == TypeAscii) return SetAscii(choice.GetDefaultAscii());
    // Before the values, since storing to an element that isn't there throws.
    SetCount(choice.GetDefaultCount());
    for (int element = 0; element < choice.GetDefaultCount(); ++element) {
        if (row_.type == TypeRational)
            SetRat(element, choice.GetDefaultRat());
        else
            SetLong(element, choice.GetDefaultLong());
    }
}

// True means that the named settings stand in for this one and the caller must leave its own cells
// alone, even if the driver has none of them. Names it doesn't have are passed over.
template <typename Work>
bool SDKTagBaseC::OnTagsInView(Work work) {
    if (row_.viewOf.size() == 0 || !**row_.viewOf.begin()) return false;
    for (const char* name : row_.viewOf)
        if (SDKTagBaseC* tag = driver_.FindTagByName(name)) work(*tag);
    return true;
}

void SDKTagBaseC::ResetAllCells(const SDKTagBaseC* onlyNow) {
    RunningRule running;
    if (row_.reset) return row_.reset(*this);
    // The settings behind a view are reset in all their cells; onlyNow isn't handed on to them.
    if (OnTagsInView([](SDKTagBaseC& tag) { tag.ResetAllCells(); })) {
        if (row_.type != TypeAscii) SetCount(GetChoice().GetDefaultCount());  // of a table that others hold
        return;
    }

    // Lets disabled settings get their defaults too, and keeps each store in the one cell that
    // ForEachCell has pinned. afterChange doesn't run meanwhile.
    UnrestrictedSettings all(driver_);
    ForEachCell(
        [&] {
            try {
                SetToChoice();
            } catch (int) {
                // The other cells shall have their defaults all the same.
            }
        },
        onlyNow);
}

void SDKTagBaseC::SaveValues() {
    if (OnTagsInView([](SDKTagBaseC& tag) { tag.SaveValues(); })) return;
    Values& values = InUse();
    values.saved.push_back(values.cells);
}

bool SDKTagBaseC::RestoreValues() {
    bool changes = false;
    if (OnTagsInView([&](SDKTagBaseC& tag) { changes |= tag.RestoreValues(); })) return changes;
    Values& values = InUse();
    if (values.saved.empty()) throw error::NothingThere;
    Cells saved = std::move(values.saved.back());
    // Taken off the stack even if it no longer fits, so that saves and restores stay in pairs.
    values.saved.pop_back();
    // Another scanner, started since, may have other sides or modes: there is nothing to go back to then.
    changes = saved.size() == values.cells.size() && saved != values.cells;
    if (changes) values.cells = std::move(saved);
    return changes;
}

// RestoreValues puts cells back without running a rule. This makes up for it, afterRestore first,
// so that afterChange finds its work done.
void SDKTagBaseC::FollowChange() {
    if (OnTagsInView([](SDKTagBaseC& tag) { tag.FollowChange(); })) return;
    RunningRule running;
    for (const Action follow : {row_.afterRestore, row_.afterChange})
        if (follow) OnBothSides([&] { follow(*this); });
}

void SDKTagBaseC::DropSavedValues() {
    if (OnTagsInView([](SDKTagBaseC& tag) { tag.DropSavedValues(); })) return;
    Values& values = InUse();
    if (values.saved.empty()) throw error::NothingThere;
    values.saved.pop_back();
}

// Starts with an empty stack of saved values: a scan can't restore what was saved outside it.
void SDKTagBaseC::BeginScanCopy() {
    scan_ = {.cells = live_.cells};
}

// Values that the scan stored in its copy end here and don't reach the live ones.
void SDKTagBaseC::EndScanCopy() {
    scan_ = {};
}
