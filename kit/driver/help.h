// Context help in a driver's dialogs: F1 and the question mark open the driver's help file at the topic of
// the control.
//
// A control that shows a setting has that setting's topic. Others are registered with AddEntry, or carry a
// help id in the dialog's template.
#pragma once

#include <string>
#include <vector>

#include "platform/types.h"

class SDKDriverBaseC;
class SDKTagBaseC;

class SDKHelpC {
  public:
    bool IsEnabled() const { return enabled_; }
    bool SetEnabled(bool enabled);  // returns the value before

    void AddEntry(int control, int topic) { entries_.push_back({control, topic, nullptr}); }
    void AddEntry(int control, SDKTagBaseC& tag) { entries_.push_back({control, 0, &tag}); }

    // Finds "kestrel_0407.hlp" for a German user, "kestrel.hlp" for an English one. Without a file there is
    // no help.
    void SetHelpFile(const std::string& module, const std::string& otherName);
    const std::string& GetHelpFile() const { return file_; }

    // Takes WM_HELP and WM_CONTEXTMENU, which every dialog of the kit passes on to here.
    bool OnHelpMessage(const SDKDriverBaseC& driver, HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

  private:
    struct Entry {
        int control;
        int topic;
        SDKTagBaseC* tag;
    };
    struct Topic {
        int number = 0;
        std::string name;
    };
    Topic FindTopic(HWND control, SDKTagBaseC* shown) const;

    bool enabled_ = false;
    std::vector<Entry> entries_;
    std::string file_;
};
