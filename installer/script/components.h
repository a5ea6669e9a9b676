// The parts of the product that the user chooses. "\" in a name divides levels; letter case doesn't matter.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "installer/script/script.h"

namespace installer {

inline constexpr const char* predefinedComponent = "VEXO-PREDEF-COMPONENT";  // always chosen, never shown

struct Component {
    std::string name;  // as the script has it, whatever the language
    std::string description;
    std::string state;    // "TRUE", "FALSE", or empty when nothing has been said yet
    std::string title{};  // the name in the user's language, with as many levels
};

class Components {
  public:
    int IndexOfComponent(std::string_view name) const;  // -1: none
    std::string NameOf(const std::string& nameOrTitle) const;
    const std::vector<Component>& All() const { return lists_.components; }

    void DefineComponent(const std::string& name, const std::string& description, bool selected,
                         const std::string& title = "");  // empty: the name
    void DeleteComponent(std::string_view name);
    void SetComponentState(std::string_view name, bool selected);
    void SetComponentStateAt(int index, bool selected);
    void SetHidden(std::string_view name, bool hidden);
    void SetFixed(std::string_view name, bool fixed);  // the user can't change the choice
    void ClearComponents();

    bool IsComponentSelected(std::string_view name) const;
    bool IsComponentDeleted(std::string_view name) const;
    bool IsComponentHidden(std::string_view name) const;
    bool IsComponentFixed(std::string_view name) const;
    bool IsComponentOrParentHidden(std::string_view name) const;
    bool IsComponentOrParentFixed(std::string_view name) const;
    std::string GetComponentDescription(std::string_view name) const;

    std::int64_t GetComponentSize(std::string_view name) const;
    void SetComponentSize(const std::string& name, std::int64_t bytes);
    void AddComponentSize(const std::string& name, std::int64_t bytes);

    std::int64_t SelectedSpace() const;
    std::int64_t RequiredSpace() const { return SelectedSpace() - spaceCounted; }
    std::int64_t spaceCounted = 0;  // what an earlier installation takes already

    // For the wizard: how large a component is with all in it, and the titles of those that are chosen. One that is
    // chosen with all in it stands for these.
    std::int64_t SizeWithParts(std::string_view name) const;
    Texts ChosenParts() const;
    // Its check list and tree: those that show, by index.
    std::vector<int> CheckListComponents() const;
    std::vector<int> TreeComponents() const;
    // Copies a component's mark to itself and those below it, as far as the user may change them.
    void ApplyCheckListToComponents(std::string_view name, bool checked);

    // What the feature-selection file holds.
    struct Lists {
        std::vector<Component> components;
        Texts deleted, hidden, fixed, sizes;  // sizes: name, bytes, name, bytes ...
    };
    const Lists& GetLists() const { return lists_; }
    void SetLists(Lists lists) { lists_ = std::move(lists); }

  private:
    Lists lists_;
};

}  // namespace installer
