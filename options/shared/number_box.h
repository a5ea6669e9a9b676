// A number in a field with a scroll bar beside it: each follows the other.
//
//     class PaperPage : public OptionDialog {
//         void OnOpen() override { thickness_.Attach(Window(), 16022, 16020, {0, 100}); }
//         void OnShown() override { thickness_.Set(paper_.thickness); }
//         bool OnMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT&) override {
//             if (!thickness_.Receive(message, wParam, lParam)) return false;
//             paper_.thickness = thickness_.Get();
//             return true;
//         }
//         NumberBox thickness_;
//     };
#pragma once

#include <string>

#include "platform/types.h"

class NumberBox {
  public:
    struct Range {
        LONG smallest;
        LONG largest;
        LONG pages = 6;  // clicks beside the thumb from one end to the other
        // Shown with two decimals. The bar has 1.00 in its middle, and no page goes across it.
        bool isHundredths = false;
        char decimalSign = '.';
        bool keepsLast = false;  // in place of what can't be taken, which becomes 1.00 otherwise
    };

    void Attach(HWND dialog, int bar, int field, Range range);
    void Set(LONG value);
    LONG Get() const { return value_; }

    // A message of the dialog; true when it has changed the number.
    bool Receive(UINT message, WPARAM wParam, LPARAM lParam);

  private:
    bool Scroll(WORD request, int position);
    bool TakeText();
    bool TidyText();
    LONG PageFrom(LONG value, int direction) const;
    std::string AsText(LONG value) const;
    int PlaceOf(LONG value) const;
    LONG ValueAt(int place) const;
    void ShowPlace() const;

    HWND bar_ = 0;
    HWND field_ = 0;
    Range range_{0, 0};
    LONG value_ = 0;
    bool isWriting_ = false;
};
