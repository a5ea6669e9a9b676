// The list of LISTBOX, which is also the one that a COMBOBOX drops down.
#pragma once

#include <vector>

#include "platform/controls/row_view.h"
#include "platform/window/message.h"

class ListBox : public RowView {
  public:
    using RowView::RowView;

  protected:
    struct Item {
        std::string text;
        UINT_PTR data = 0;
        bool selected = false;
    };

    virtual void tell(UINT notification) {
        if (has(LBS_NOTIFY)) command(notification);
    }
    virtual bool looksActive() const { return focused(); }

    int count() const { return static_cast<int>(items_.size()); }
    bool knows(int index) const { return index >= 0 && index < count(); }
    bool multiple() const { return has(LBS_EXTENDEDSEL); }

    bool created(const CREATESTRUCT& creation) override;
    void resized() override;
    void fontChanged() override;
    void focusChanged(bool gained) override;
    void pressed(const MouseEvent& event) override;
    void dragged(const MouseEvent& event) override;
    void released(const MouseEvent& event) override;
    void ticked(UINT_PTR timer) override;
    bool keyPressed(int key) override;
    void typed(char32_t letter) override;
    UINT keysWanted(const MSG*) override { return DLGC_WANTARROWS | DLGC_WANTCHARS; }
    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override;
    void paint(HDC dc) override;

    // --- Items ---
    int insert(int index, std::string_view text);
    int add(std::string_view text);
    LRESULT remove(int index);
    void reset();
    int find(int after, std::string_view text, bool whole) const;
    int sortedPlace(std::string_view text) const;

    // --- Selection ---
    int current() const;                      // of a single selection; -1: none
    void setCurrent(int index);               // by a program or key: no notification
    LRESULT setSelected(int index, bool on);  // -1: all
    void selectRange(int from, int to, bool on);
    void moveCaret(int index, bool extend, bool keep);  // by a person
    void choose(int index);                             // selects and notifies
    int keysFrom() const;

    int rowCount() const override { return count(); }
    std::string rowText(int row) const override { return items_[row].text; }
    int contentWidth() const override { return extent_; }
    void paintItem(HDC dc, int index);

    std::vector<Item> items_;
    int caret_ = 0;    // the item that the keyboard acts on
    int anchor_ = -1;  // where an extended selection began
    int extent_ = 0;   // width that can be scrolled over
};
