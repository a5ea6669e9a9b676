/*
 * Lets the user choose which actions follow each event. A list holds one line for each event, with
 * a check mark where there are actions, and three pages edit actions_, the actions of the selected
 * line. Each change on a page goes through store_ to StorePages, which writes it into the control
 * block and sets the check mark. saved_ keeps the last actions of each event that were not empty,
 * so that clearing a check mark can be undone by setting it again. ShowEvent is the way back from
 * the block to the pages.
 */
#include "options/marten/rules.h"

#include <algorithm>
#include <functional>

#include "options/marten/event_list.h"
#include "options/marten/resource.h"
#include "options/shared/dialog.h"
#include "options/shared/languages.h"

namespace {

// --- Pages: the actions of one event ---

class ActionPage : public OptionDialog {
  public:
    ActionPage(UINT number, IndexActions& actions, std::function<void()> tell)
        : OptionDialog(number), actions_(actions), tell_(std::move(tell)) {}
    // The state is kept as well as applied, because OnShown has to apply it again whenever the
    // page is shown.
    void SetEnabled(bool isEnabled) {
        isEnabled_ = isEnabled;
        EnableAll(isEnabled);
    }

  protected:
    void OnShown() override { EnableAll(isEnabled_); }
    void OnChange(int) override { tell_(); }

    // Switched on, one switches the other off.
    void Exclude(int control, int other, int action) {
        // Does nothing unless both are on, so both may be off. The box and the action behind it
        // are cleared together, so that the call of tell_ that follows stores what the page shows.
        if (!IsChecked(control) || !IsChecked(other)) return;
        SetChecked(other, false);
        actions_[action] = 0;
    }

    IndexActions& actions_;
    const std::function<void()> tell_;

  private:
    bool isEnabled_ = true;
};

class CountingPage final : public ActionPage {
  public:
    CountingPage(IndexActions& actions, std::function<void()> tell)
        : ActionPage(PAGE_COUNTING, actions, std::move(tell)) {
        std::vector<Binding> bindings;
        // The numbers of the controls and of the actions must both be consecutive and in the same
        // order. With four counters, i runs from 0 to 7.
        for (int i = 0; i < 2 * indexCounters; ++i)
            bindings.push_back({INCREMENT_COUNTER_A + i, &actions[IncrementCounter + i]});
        Bind(std::move(bindings));
    }
};

class FlagPage final : public ActionPage {
  public:
    FlagPage(IndexActions& actions, std::function<void()> tell)
        : ActionPage(PAGE_FLAGS, actions, std::move(tell)) {
        // For the level and the mode, the box says whether there is one to set and the list says
        // which.
        Bind({{MOMENTARY_FLAG, &actions[SetMomentaryFlag]},
              {LATCHED_FLAG, &actions[SetLatchedFlag]},
              {LATCHED_FLAG_OFF, &actions[ResetLatchedFlag]},
              {LEVEL_BOX, &actions[SetLevel]},
              {LEVELS, &actions[NextLevel]},
              {MODE_BOX, &actions[SetMode]},
              {MODES, &actions[NextMode]}});
    }

  private:
    void OnOpen() override {
        std::vector<std::string> levels, modes;
        for (int i = 0; i < 4; ++i) levels.push_back(Text(TEXT_LEVEL, {i}));
        for (int i = 0; i < indexModes; ++i) modes.push_back(Text(TEXT_MODE, {i + 1}));
        SetChoices(LEVELS, levels);
        SetChoices(MODES, modes);
    }
    // The box that was just clicked wins, so the control decides which of the two is cleared.
    // tell_ comes after that, or both actions would be stored.
    void OnChange(int control) override {
        if (control == LATCHED_FLAG) Exclude(LATCHED_FLAG, LATCHED_FLAG_OFF, ResetLatchedFlag);
        if (control == LATCHED_FLAG_OFF) Exclude(LATCHED_FLAG_OFF, LATCHED_FLAG, SetLatchedFlag);
        tell_();
    }
};

class DevicePage final : public ActionPage {
  public:
    DevicePage(IndexActions& actions, std::function<void()> tell)
        : ActionPage(PAGE_DEVICE, actions, std::move(tell)) {
        Bind({{STOP_SCANNING, &actions[StopScanning]},
              {DISCARD_SHEET, &actions[DiscardSheet]},
              {KEEP_COUNTERS, &actions[KeepCounters]},
              {ENDORSER_ON, &actions[EndorserOn]},
              {ENDORSER_OFF, &actions[EndorserOff]}});
    }

  private:
    // Works as on the flag page: the endorser cannot be told to go on and off at the same event.
    void OnChange(int control) override {
        if (control == ENDORSER_ON) Exclude(ENDORSER_ON, ENDORSER_OFF, EndorserOff);
        if (control == ENDORSER_OFF) Exclude(ENDORSER_OFF, ENDORSER_ON, EndorserOn);
        tell_();
    }
};

// --- What is to be forgotten ---

class ResetDialog final : public OptionDialog {
  public:
    ResetDialog(const std::string& event, LONG mode)
        : OptionDialog(DIALOG_RESET), event_(event), mode_(mode) {
        Bind({{RESET_EVENT, &ofEvent}, {RESET_EVENTS, &ofAllEvents}, {RESET_MODE, &ofMode}});
    }

    // Public so that Reset can read the answer after Run. The smallest reset is chosen at first.
    bool ofEvent = true, ofAllEvents = false, ofMode = false;

  private:
    void OnOpen() override {
        SetText(RESET_EVENT, Text(TEXT_RESET_EVENT, {'"' + event_ + '"'}));
        SetText(RESET_MODE, Text(TEXT_RESET_MODE, {'"' + std::to_string(mode_ + 1) + '"'}));
    }

    const std::string event_;
    const LONG mode_;
};

// --- The dialog ---

class RuleDialog final : public OptionDialog {
  public:
    // Starts saved_ from the block, so that actions present at the start can come back even if no
    // page has touched them.
    explicit RuleDialog(const IndexRules& rules) : OptionDialog(DIALOG_RULES), rules_(rules) {
        for (int event = 0; event < indexEvents; ++event) Saved(event) = ReadActions(rules.control, event);
        helpContext = 0;
    }

  private:
    void OnOpen() override;
    void OnClick(int button) override;
    bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& answer) override;

    IndexActions& Saved(int event) { return saved_[static_cast<std::size_t>(event)]; }
    static bool HasAny(const IndexActions& actions);
    void ShowEvent(int event);
    std::string FindObstacle(int event) const;
    void StorePages();
    void SwitchEvent(int event);
    void Reset();

    // The struct must outlive the dialog. Being const does not protect the blocks, because its
    // members are references; they are written through it.
    const IndexRules& rules_;
    std::array<IndexActions, indexEvents> saved_;  // what comes back with a check mark
    int event_ = 0;
    // The pages hold pointers to its elements, so another event is shown by assigning to it.
    IndexActions actions_;  // of that event
    EventList list_;

    // Stands before the pages, which copy it when they are made.
    const std::function<void()> store_ = [this] { StorePages(); };
    CountingPage countingPage_{actions_, store_};
    FlagPage flagPage_{actions_, store_};
    DevicePage devicePage_{actions_, store_};
};

void RuleDialog::OnOpen() {
    SetWindowText(Window(), Text(TEXT_RULES_CAPTION, {rules_.mode + 1}).c_str());
    OpenSheet(Window(), SHEET_PLACE, {&countingPage_, &flagPage_, &devicePage_});
    Reveal(BUTTON_HELP, HasHelp());
    Enable(BUTTON_APPLY, false);
    list_.Attach(Item(EVENTS));
    for (int event = 0; event < indexEvents; ++event) {
        list_.Add(Text(TEXT_EVENTS + static_cast<UINT>(event)));
        list_.Check(event, HasAny(Saved(event)));
    }
    // Opens on the first event that has actions, or on the first of all when none has. saved_
    // still equals the block at this point.
    const auto first = std::ranges::find_if(saved_, &RuleDialog::HasAny);
    const int event = first == saved_.end() ? 0 : static_cast<int>(first - saved_.begin());
    list_.Select(event);
    ShowEvent(event);
}

// The level and the mode count only together with their boxes.
bool RuleDialog::HasAny(const IndexActions& actions) {
    IndexActions boxes = actions;
    // HasActions is left out because StorePages derives it from this very answer; otherwise it
    // would keep an empty event alive. NextLevel = 2 with SetLevel = 0 thus counts as nothing,
    // while SetLevel alone is enough.
    boxes[HasActions] = boxes[NextLevel] = boxes[NextMode] = 0;
    return boxes != IndexActions{};
}

// Why nothing can come of it; empty when it can.
std::string RuleDialog::FindObstacle(int event) const {
    // Read anew each time, as Reset can clear the parameters while the dialog is open. Events
    // before LevelSet need a side that is searched.
    const IndexParameters parameters = ReadParameters(rules_.parameters);
    if (event < LevelSet && !parameters.searchesFront && !parameters.searchesBack)
        return Text(TEXT_NO_SEARCH);
    // Negative for events that are no counter's, which must be ruled out before the cast to an
    // unsigned index. CounterTriggered + 2 gives 2, the counter 'C'.
    const int counter = event - CounterTriggered;
    if (counter >= 0 && !parameters.counters[static_cast<std::size_t>(counter)].digits)
        return Text(TEXT_NO_COUNTER, {std::string(1, static_cast<char>('A' + counter))});
    return "";
}

void RuleDialog::ShowEvent(int event) {
    event_ = event;
    // Must be filled before the pages are shown, since their controls are bound to it. An obstacle
    // disables the pages but leaves the actions visible and stored.
    actions_ = ReadActions(rules_.control, event);
    const std::string obstacle = FindObstacle(event);
    SetText(EVENT_MEANING, Text(TEXT_EVENT_MEANINGS + static_cast<UINT>(event)));
    SetText(WHY_DISABLED, obstacle);
    for (ActionPage* page : std::initializer_list<ActionPage*>{&countingPage_, &flagPage_, &devicePage_}) {
        page->Show();
        page->SetEnabled(obstacle.empty());
    }
}

void RuleDialog::StorePages() {
    const bool hasAny = HasAny(actions_);
    actions_[HasActions] = hasAny;
    // An empty set is not remembered. If the user switches off two actions one by one, the second
    // stays in saved_, and a click on the check mark brings it back.
    if (hasAny) Saved(event_) = actions_;
    WriteActions(rules_.control, event_, actions_);
    list_.Check(event_, hasAny);
    Enable(BUTTON_APPLY, true);
}

// Its check mark was clicked: the actions go, and come back.
void RuleDialog::SwitchEvent(int event) {
    const bool isOn = list_.IsChecked(event);
    // The actions have to be saved before the next line overwrites them with zeros.
    if (!isOn) Saved(event) = ReadActions(rules_.control, event);
    WriteActions(rules_.control, event, isOn ? Saved(event) : IndexActions{});
    // Nothing was saved for this event, so there is nothing to switch on and the mark goes off
    // again.
    if (isOn && !HasAny(Saved(event))) list_.Check(event, false);
    if (event == event_) ShowEvent(event);
    Enable(BUTTON_APPLY, true);
}

bool RuleDialog::OnMessage(UINT message, WPARAM, LPARAM lParam, LRESULT&) {
    const EventList::Change change = list_.Read(message, lParam);
    // The selection is handled first, so that SwitchEvent finds the line already shown and
    // refreshes the pages. A line below 0 means that the message was not for the list.
    if (change.isSelected) ShowEvent(change.line);
    if (change.isChecked) SwitchEvent(change.line);
    return change.line >= 0;
}

void RuleDialog::OnClick(int button) {
    if (button == BUTTON_RESET) Reset();
    if (button == BUTTON_HELP) ShowHelp();
    if (button == BUTTON_APPLY) {
        // StorePages enables Apply, so the button can be disabled only after it.
        StorePages();
        ShowEvent(event_);
        Enable(BUTTON_APPLY, false);
    }
}

void RuleDialog::Reset() {
    ResetDialog choice(list_.GetText(event_), rules_.mode);
    if (choice.Run(Window()) != IDOK) return;
    if (choice.ofMode) {
        // Resetting the mode clears the parameters too, not just the actions. The caller has to
        // read them again.
        rules_.control.fill(0);
        rules_.parameters.fill(0);
    } else {
        for (int event = 0; event < indexEvents; ++event)
            if (choice.ofAllEvents || event == event_) WriteActions(rules_.control, event, {});
    }
    // The marks are set from the block, which now holds the truth. saved_ is left alone, so a
    // click on a mark can still bring back actions that were reset.
    for (int event = 0; event < indexEvents; ++event)
        list_.Check(event, HasAny(ReadActions(rules_.control, event)));
    ShowEvent(event_);
    Enable(BUTTON_APPLY, true);
}

}  // namespace

void RunRuleDialog(HWND owner, const IndexRules& rules) {
    // The button that closed the dialog is not reported. A caller that needs to know about changes
    // compares the blocks before and after.
    RuleDialog(rules).Run(owner);
}
