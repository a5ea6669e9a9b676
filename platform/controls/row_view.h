// Rows of one height that can be scrolled: what lists and trees have in common.
#pragma once

#include "platform/controls/scroll_bar.h"

class RowView : public Control {
  public:
    using Control::Control;

  protected:
    virtual int rowCount() const = 0;
    virtual std::string rowText(int row) const = 0;  // by which it is found
    virtual int contentWidth() const { return 0; }   // 0: as wide as the window
    virtual int headerHeight() const { return 0; }

    void scrolled(int bar, WORD request, int position) override;
    bool wheelTurned(int lines) override {
        setTop(top_ + lines);
        return true;
    }

    int rows() const;             // whole ones that can be seen
    int rowAt(POINT at) const;    // -1: none
    RECT placeOf(int row) const;  // as wide as the content
    void setTop(int row);
    void show(int row);  // scrolls as little as needed
    void updateScrollBars();
    // Where a key leads from a row, always to one that is there; no value for keys that don't move.
    std::optional<int> rowAfter(int key, int from) const;
    // The row that begins with what is being typed, looked for from a row on; no value when there is none.
    std::optional<int> rowTyped(char32_t letter, int from);

    // Pictures in rows; a list may be missing.
    static int PictureWidth(HIMAGELIST list);  // with room after it
    static int PictureHeight(HIMAGELIST list);
    static void DrawPicture(HDC dc, HIMAGELIST list, int index, const RECT& row, LONG left);

    int rowHeight_ = 16;
    int top_ = 0;     // the first row that can be seen
    int left_ = 0;    // pixels scrolled to the right
    DWORD bars_ = 0;  // WS_VSCROLL, WS_HSCROLL: the bars that may come

  private:
    std::u32string typed_;
    DWORD typedTime_ = 0;
};
