/*
 * Reads a driver's settings and open controls as plain text, so that what a dialog shows can be
 * compared with what the driver holds. ListControls goes from each bound control to its setting
 * and to the inner window that takes the input, and has FindOther pick a text that would change
 * it. FindControlFaults asks the same controls for their faults, while ListSettings leaves
 * controls aside and goes through the settings themselves.
 */
#include "kit/dialogs/control_states.h"

#include <algorithm>

#include "kit/dialogs/choice_items.h"
#include "kit/dialogs/control.h"

static std::string FindOther(SDKTagBaseC& tag, const ControlText& text, const std::string& value) {
    const SDKChoiceBaseC choice = tag.GetChoice();
    if (choice.IsAny()) return {};
    // In a list of 0, 1 and 2 that shows "2", the last item is tried first and equals the value,
    // so "0" is the answer. A range of ten items tries items[5], then the first.
    const std::vector<int> items = ListedItems(choice, tag.GetType(), text);
    // The ends of a range may be of no use: an area that begins at the paper's far edge.
    for (const int item : {choice.IsRange() ? items[items.size() / 2] : items.back(), items.front()})
        if (const std::string other = tag.GetChoiceText(choice, item, text.mask); other != value)
            return other;
    return {};
}

std::vector<ControlState> ListControls(SDKDriverBaseC& driver) {
    std::vector<ControlState> controls;
    for (BoundControl* bound : driver.GetControls()) {
        auto* control = dynamic_cast<SDKCustCtrlC*>(bound);
        SDKTagBaseC* tag = control ? control->GetHelpTag(control->Window()) : nullptr;
        const HWND inner = control ? GetWindow(control->Window(), GW_CHILD) : 0;
        if (!tag || !inner || control->IsPushButton() || !IsWindowVisible(inner) || !IsWindowEnabled(inner))
            continue;
        const unsigned mask = control->Text().mask;
        // Value and other text are both made with the control's mask, otherwise the comparison in
        // FindOther would mix whole values with masked ones.
        ControlState state{inner, tag->GetName(), tag->GetValueText(0, mask), {}, tag->IsKept()};
        state.other = FindOther(*tag, control->Text(), state.value);
        controls.push_back(std::move(state));
    }
    return controls;
}

std::vector<std::string> FindControlFaults(SDKDriverBaseC& driver) {
    std::vector<std::string> faults;
    for (BoundControl* bound : driver.GetControls())
        if (const auto* control = dynamic_cast<SDKCustCtrlC*>(bound))
            if (const std::string fault = control->FindFault();
                !fault.empty() && std::ranges::find(faults, fault) == faults.end())
                faults.push_back(fault);
    return faults;
}

std::map<std::string, std::string> ListSettings(SDKDriverBaseC& driver, bool onlyKept) {
    std::map<std::string, std::string> settings;
    const auto keep = [&](const std::string& name, const std::string& value) { settings[name] = value; };
    for (SDKTagBaseC& tag : driver.Tags()) {
        if (onlyKept && !tag.IsKept()) continue;
        const SDKChoiceBaseC choice = tag.GetChoice();
        // A setting with at most one choice gets a single entry under its plain name; the others
        // write their own entries through keep. A name that comes twice keeps the later value.
        const bool isChosen = choice.IsAny() || choice.GetCount() > 1;
        isChosen ? tag.WriteText(keep) : keep(tag.GetName(), tag.GetValueText());
    }
    return settings;
}
