// A list of lines with check marks.
#pragma once

#include <string>

#include "platform/types.h"

class EventList {
  public:
    void Attach(HWND list);
    void Add(const std::string& text);
    void Check(int line, bool isChecked);
    bool IsChecked(int line) const;
    void Select(int line);
    std::string GetText(int line) const;

    struct Change {
        int line = -1;
        bool isSelected = false;  // it is the selected one from now on
        bool isChecked = false;   // its mark has changed
    };
    // What a message of its parent tells; nothing while the list is changed from here.
    Change Read(UINT message, LPARAM lParam) const;

  private:
    HWND list_ = 0;
    bool isChanging_ = false;
};
