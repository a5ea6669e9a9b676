// Uses a driver's dialogs as a person would, and finds what they don't keep: OK without a change must change nothing,
// Cancel must take everything back, and what was chosen must be shown, now and when the dialog opens again.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "kit/dialogs/control_states.h"
#include "platform/window/testing.h"

class DialogUse {
  public:
    using ListControls = std::function<std::vector<ControlState>()>;
    using ListSettings = std::function<std::map<std::string, std::string>()>;

    DialogUse(ListControls controls, ListSettings settings);

    // `show` opens the dialog and comes back when it has ended. What is chosen stays.
    std::set<std::string> FindLies(const std::function<void()>& show);
    std::set<std::string> FindChanges(const std::function<void()>& show);  // by OK alone, as settings are now

  private:
    // False: it was open still, and had to be cancelled.
    bool Open(const std::function<void()>& show, int button, const std::function<void()>& use);
    void ChangeAll();
    void Change(const ControlState& control);
    void Compare(const std::map<std::string, std::string>& before, const std::string& what);

    const ListControls controls_;
    const ListSettings settings_;
    ModalScript user_;
    std::set<std::string> lies_;
    bool hasAsked_ = false;  // another dialog opened, which nobody answers
};
