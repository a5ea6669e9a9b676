// What combo boxes and list boxes have in common: they list the choices of a setting.
#pragma once

#include "kit/dialogs/choice_items.h"
#include "kit/dialogs/control.h"

class ChoiceListControl : public SDKCustCtrlC {
  protected:
    // The messages of the inner window.
    struct Messages {
        UINT reset, add, find, getChosen, choose, getText, getTextLength;
    };
    ChoiceListControl(const ControlOrigin& origin, const Messages& messages)
        : SDKCustCtrlC(origin), messages_(messages) {}

    void OnCreated() override;
    void Refresh();      // lists the choices, unless they are there already, and marks the value
    void Fill();         // ... in any case
    void StoreChosen();  // takes the marked item

    int GetCount() const { return count_; }
    LRESULT Ask(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
        return SendMessage(inner_, message, wParam, lParam);
    }

  private:
    virtual void ShowUnlisted(const std::string& /*value*/) {}  // the value isn't among the items
    bool MarkValue();
    std::string TextOf(LRESULT item) const;  // "" of none

    const Messages& messages_;
    std::string before_;  // each item, while the user wants to know the settings
    std::optional<SDKChoiceBaseC> listed_;
    int count_ = 0;
};
