// What a scroll bar knows, how it looks and how it follows the mouse: shared by the SCROLLBAR control and by
// the bars in the frames of windows.
#pragma once

#include <functional>
#include <optional>

#include "platform/controls/control.h"

struct ScrollBar {
    int minimum = 0;
    int maximum = 0;
    int page = 0;
    int position = 0;
    int tracked = 0;          // where the thumb is while it is dragged
    UINT disabledArrows = 0;  // ESB_...

    int last() const { return std::max(minimum, maximum - std::max(page - 1, 0)); }  // highest position
    bool canScroll() const { return last() > minimum && disabledArrows != ESB_DISABLE_BOTH; }
    int held(int wanted) const { return std::clamp(wanted, minimum, last()); }
    void set(const SCROLLINFO& info);
    void get(SCROLLINFO& info) const;
};

enum class ScrollPart { None, LineUp, PageUp, Thumb, PageDown, LineDown };

void DrawScrollBar(HDC dc, const RECT& place, bool vertical, const ScrollBar& bar, bool enabled,
                   ScrollPart pressed);

// From the press of the mouse button until it is let go. Tells its requests (SB_LINEDOWN ...) with a
// position.
class ScrollDrag {
  public:
    using Request = std::function<void(WORD request, int position)>;
    ScrollDrag(ScrollBar& bar, const RECT& place, bool vertical, POINT at, Request request);

    ScrollPart part() const { return part_; }
    void move(POINT at);
    void repeat();  // the button is still held
    void finish();

  private:
    ScrollBar& bar_;
    RECT place_;
    bool vertical_;
    POINT at_;
    Request request_;
    ScrollPart part_;
    int grip_ = 0;  // where the thumb was taken hold of
};

inline constexpr UINT firstRepeat = 350, nextRepeat = 60;  // ms that a button is held down

// Where a request from a bar leads: for windows that move by lines of their own.
int PositionAfter(const SCROLLINFO& info, WORD request, int line);
