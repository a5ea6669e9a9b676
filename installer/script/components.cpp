#include "installer/script/components.h"

#include <algorithm>

#include "installer/script/texts.h"
#include "installer/script/variables.h"

namespace installer {

static Texts::iterator FindName(Texts& names, std::string_view name) {
    return std::find_if(names.begin(), names.end(),
                        [&](const auto& each) { return EqualNoCase(each, name); });
}
static bool Holds(const Texts& names, std::string_view name) {
    return std::any_of(names.begin(), names.end(), [&](const auto& each) { return EqualNoCase(each, name); });
}
static void Remove(Texts& names, std::string_view name) {
    if (const auto found = FindName(names, name); found != names.end()) names.erase(found);
}

// The names in the flat list of names and sizes.
static int SizeEntry(const Texts& sizes, std::string_view name) {
    for (std::size_t i = 0; i + 1 < sizes.size(); i += 2) {
        if (EqualNoCase(sizes[i], name)) return static_cast<int>(i);
    }
    return -1;
}

int Components::IndexOfComponent(std::string_view name) const {
    const auto& all = lists_.components;
    const auto found =
        std::find_if(all.begin(), all.end(), [&](const auto& each) { return EqualNoCase(each.name, name); });
    return found == all.end() ? -1 : static_cast<int>(found - all.begin());
}

std::string Components::NameOf(const std::string& nameOrTitle) const {
    const auto& all = lists_.components;
    const auto found =
        std::ranges::find_if(all, [&](auto& each) { return EqualNoCase(each.title, nameOrTitle); });
    return IndexOfComponent(nameOrTitle) >= 0 || found == all.end() ? nameOrTitle : found->name;
}

void Components::DefineComponent(const std::string& name, const std::string& description, bool selected,
                                 const std::string& title) {
    const std::string& shown = title.empty() ? name : title;
    if (SizeEntry(lists_.sizes, name) < 0) AddComponentSize(name, 0);
    const int index = IndexOfComponent(name);
    if (index < 0) {
        lists_.components.push_back({name, description, BoolToText(selected), shown});
        return;
    }
    Remove(lists_.deleted, name);
    Component& component = lists_.components[index];
    component.description = description;
    component.title = shown;
    if (component.state.empty()) component.state = BoolToText(selected);
}

void Components::DeleteComponent(std::string_view name) {
    if (IndexOfComponent(name) >= 0 && !IsComponentDeleted(name)) lists_.deleted.emplace_back(name);
}

void Components::SetComponentState(std::string_view name, bool selected) {
    SetComponentStateAt(IndexOfComponent(name), selected);
}
void Components::SetComponentStateAt(int index, bool selected) {
    if (index < 0 || index >= static_cast<int>(lists_.components.size())) return;
    lists_.components[index].state = BoolToText(selected);
}

void Components::SetHidden(std::string_view name, bool hidden) {
    if (!hidden) return Remove(lists_.hidden, name);
    if (IndexOfComponent(name) >= 0 && !IsComponentHidden(name)) lists_.hidden.emplace_back(name);
}
void Components::SetFixed(std::string_view name, bool fixed) {
    if (!fixed) return Remove(lists_.fixed, name);
    if (IndexOfComponent(name) >= 0 && !IsComponentFixed(name)) lists_.fixed.emplace_back(name);
}

void Components::ClearComponents() {
    lists_ = {.components = {}, .deleted = {}, .hidden = {}, .fixed = {}, .sizes = std::move(lists_.sizes)};
}

bool Components::IsComponentSelected(std::string_view name) const {
    const int index = IndexOfComponent(name);
    return index >= 0 && !IsComponentDeleted(name) && IsTrueText(lists_.components[index].state);
}
bool Components::IsComponentDeleted(std::string_view name) const {
    return Holds(lists_.deleted, name);
}
bool Components::IsComponentHidden(std::string_view name) const {
    return Holds(lists_.hidden, name);
}
bool Components::IsComponentFixed(std::string_view name) const {
    return Holds(lists_.fixed, name);
}

// The component itself, then all that it lies in.
static bool HoldsAnyLevel(const Texts& names, std::string_view name) {
    while (!Holds(names, name)) {
        const std::size_t level = name.rfind('\\');
        if (level == std::string_view::npos) return false;
        name = name.substr(0, level);
    }
    return true;
}
bool Components::IsComponentOrParentHidden(std::string_view name) const {
    return HoldsAnyLevel(lists_.hidden, name);
}
bool Components::IsComponentOrParentFixed(std::string_view name) const {
    return HoldsAnyLevel(lists_.fixed, name);
}

std::string Components::GetComponentDescription(std::string_view name) const {
    const int index = IndexOfComponent(name);
    return index < 0 ? "" : lists_.components[index].description;
}

std::int64_t Components::GetComponentSize(std::string_view name) const {
    const int entry = SizeEntry(lists_.sizes, name);
    return entry < 0 ? 0 : ParseNumber(lists_.sizes[entry + 1]).value_or(0);
}
void Components::SetComponentSize(const std::string& name, std::int64_t bytes) {
    const int entry = SizeEntry(lists_.sizes, name);
    if (entry < 0) return AddComponentSize(name, bytes);
    lists_.sizes[entry + 1] = std::to_string(bytes);
}
void Components::AddComponentSize(const std::string& name, std::int64_t bytes) {
    lists_.sizes.push_back(name);
    lists_.sizes.push_back(std::to_string(bytes));
}

std::int64_t Components::SelectedSpace() const {
    std::int64_t space = 0;
    for (const Component& component : lists_.components) {
        if (IsComponentSelected(component.name)) space += GetComponentSize(component.name);
    }
    return space;
}

// --- For the wizard ---

static bool BelongsTo(std::string_view name, std::string_view whole) {
    return (ToUpper(name) + "\\").starts_with(ToUpper(whole) + "\\");
}

std::int64_t Components::SizeWithParts(std::string_view name) const {
    std::int64_t size = 0;
    for (const Component& part : lists_.components) {
        if (BelongsTo(part.name, name) && !IsComponentDeleted(part.name)) size += GetComponentSize(part.name);
    }
    return size;
}

Texts Components::ChosenParts() const {
    Texts chosen, titles;
    const std::vector<int> shown = TreeComponents();
    for (const int index : shown) {
        const std::string& name = lists_.components[index].name;
        const bool isTold = std::ranges::any_of(chosen, [&](auto& whole) { return BelongsTo(name, whole); });
        const bool isWhole = std::ranges::all_of(shown, [&](int other) {
            const Component& part = lists_.components[other];
            return IsTrueText(part.state) || !BelongsTo(part.name, name);
        });
        if (!isWhole || isTold) continue;
        chosen.push_back(name);
        titles.push_back(lists_.components[index].title);
    }
    return titles;
}

std::vector<int> Components::CheckListComponents() const {
    std::vector<int> shown = TreeComponents();
    std::erase_if(shown,
                  [&](int index) { return lists_.components[index].name.find('\\') != std::string::npos; });
    return shown;
}

std::vector<int> Components::TreeComponents() const {
    std::vector<int> shown;
    for (int i = 0; i < static_cast<int>(lists_.components.size()); ++i) {
        const std::string& name = lists_.components[i].name;
        const bool isHidden = EqualNoCase(name, predefinedComponent) || IsComponentDeleted(name) ||
                              IsComponentOrParentHidden(name);
        if (!isHidden) shown.push_back(i);
    }
    return shown;
}

void Components::ApplyCheckListToComponents(std::string_view name, bool checked) {
    for (Component& component : lists_.components) {
        if (BelongsTo(component.name, name) && !IsComponentOrParentFixed(component.name))
            component.state = BoolToText(checked);
    }
}

}  // namespace installer
