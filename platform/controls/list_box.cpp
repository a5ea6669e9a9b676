/*
 * Keeps the rows of a list box, each with its text, data and selected flag, and turns mouse, keys
 * and messages into changes of them. User input mostly runs through moveCaret(), which hands over
 * to choose() when only one row can be selected; both tell the parent. Messages reach
 * setCurrent(), setSelected() and the item methods directly through answer(), and these do not
 * notify. caret_ is the row that keys start from, anchor_ the fixed end of a range, with -1 for
 * none yet.
 */
#include "platform/controls/list_box.h"

#include <algorithm>

#include "platform/controls/classes.h"

namespace {

constexpr int textGap = 4;
constexpr int lineGap = 3;  // of a row beside its text
constexpr UINT_PTR scrollTimer = 1;

}  // namespace

// --- Life ---

bool ListBox::created(const CREATESTRUCT&) {
    bars_ = style() & (WS_VSCROLL | WS_HSCROLL);
    // resized() divides by the row height, so it has to be set before the first resize.
    rowHeight_ = lineHeight() + lineGap;
    return true;
}

void ListBox::fontChanged() {
    rowHeight_ = lineHeight() + lineGap;
    resized();
}

void ListBox::resized() {
    // Without LBS_NOINTEGRALHEIGHT only whole rows are shown.
    RECT area = client();
    // A client height of 100 with rows of 16 leaves a rest of 4, which is taken off the outer
    // height so that the borders keep their size. A resize that follows finds no rest and does not
    // trim again. A window no higher than one row is left alone.
    int rest = Height(area) % rowHeight_;
    if (!has(LBS_NOINTEGRALHEIGHT) && rest > 0 && Height(area) > rowHeight_) {
        RECT outer;
        GetWindowRect(window(), &outer);
        SetWindowPos(window(), 0, 0, 0, Width(outer), Height(outer) - rest,
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    setTop(top_);
}

// --- Items ---

int ListBox::sortedPlace(std::string_view text) const {
    std::string wanted(text);
    auto after = std::upper_bound(
        items_.begin(), items_.end(), wanted,
        [](const std::string& a, const Item& b) { return lstrcmpi(a.c_str(), b.text.c_str()) < 0; });
    return static_cast<int>(after - items_.begin());
}

int ListBox::add(std::string_view text) {
    return insert(has(LBS_SORT) ? sortedPlace(text) : count(), text);
}

int ListBox::insert(int index, std::string_view text) {
    if (index < 0) index = count();
    if (index > count()) return LB_ERR;
    items_.insert(items_.begin() + index, {.text = std::string(text)});
    // The caret stays with its item: at row 2, an insertion at 1 moves it to 3. The first item of
    // an empty list leaves it at 0.
    if (index <= caret_ && count() > 1) caret_++;
    updateScrollBars();
    redraw();
    return index;
}

LRESULT ListBox::remove(int index) {
    if (!knows(index)) return LB_ERR;
    items_.erase(items_.begin() + index);
    // Rows behind the removed one move up, and the caret with them. If the caret's own row goes,
    // the caret keeps its number and so lands on the next item, or on the new last one if there is
    // none; an emptied list puts it at 0.
    if (caret_ > index || caret_ >= count()) caret_ = std::max(caret_ - 1, 0);
    setTop(top_);
    return count();
}

void ListBox::reset() {
    items_.clear();
    caret_ = top_ = left_ = 0;
    anchor_ = -1;
    updateScrollBars();
    redraw();
}

// Starts behind the given row, wraps round and tries that row last: with five rows and after = 3
// the order is 4, 0, 1, 2, 3. -1 starts at the top. An empty list never enters the loop, so the
// remainder by count() is not reached.
int ListBox::find(int after, std::string_view text, bool whole) const {
    for (int i = 0; i < count(); i++) {
        int index = (std::max(after, -1) + 1 + i) % count();
        std::string_view candidate = items_[index].text;
        if (!whole) candidate = candidate.substr(0, text.size());
        if (EqualNoCase(candidate, text)) return index;
    }
    return LB_ERR;
}

// --- Selection ---

int ListBox::current() const {
    if (multiple()) return count() ? caret_ : LB_ERR;
    // The caret has a row even when nothing is selected, as after reset(), so with single
    // selection it counts only if that row is selected.
    return knows(caret_) && items_[caret_].selected ? caret_ : LB_ERR;
}

void ListBox::selectRange(int from, int to, bool on) {
    for (int i = std::max(std::min(from, to), 0); i <= std::max(from, to) && i < count(); i++)
        items_[i].selected = on;
    redraw();
}

// An unknown index such as -1 clears the selection and leaves caret and anchor where they were.
void ListBox::setCurrent(int index) {
    selectRange(0, count() - 1, false);
    if (!knows(index)) return;
    items_[index].selected = true;
    caret_ = anchor_ = index;
    show(index);
}

// Index -1 stands for all rows and does not move the caret.
LRESULT ListBox::setSelected(int index, bool on) {
    if (!multiple() || (index != -1 && !knows(index))) return LB_ERR;
    selectRange(index == -1 ? 0 : index, index == -1 ? count() - 1 : index, on);
    if (index != -1) caret_ = index;
    return 0;
}

void ListBox::choose(int index) {
    if (!knows(index)) return;
    // Has to be read before setCurrent(), which selects the row. Choosing the selected row again
    // thus tells the parent nothing.
    bool changed = !items_[index].selected;
    setCurrent(index);
    if (changed) tell(LBN_SELCHANGE);
}

// With keep only the caret moves and the selection stays. Otherwise the selection becomes the
// range from the anchor: with the anchor at 2, extending to 5 selects 2 to 5, and extending to 1
// after that selects 1 and 2.
void ListBox::moveCaret(int index, bool extend, bool keep) {
    if (count() == 0) return;
    index = std::clamp(index, 0, count() - 1);
    if (!multiple()) return choose(index);
    caret_ = index;
    show(index);
    redraw();
    if (keep) return;
    if (!extend || anchor_ < 0) anchor_ = index;
    selectRange(0, count() - 1, false);
    selectRange(anchor_, index, true);
    tell(LBN_SELCHANGE);
}

// --- Mouse ---

void ListBox::pressed(const MouseEvent& event) {
    if (!focused()) takeFocus();
    int index = rowAt(event.at);
    if (event.twice) {
        if (knows(index)) tell(LBN_DBLCLK);
        return;
    }
    capture();
    // Started even when no row was hit; ticked() stops it once the capture is gone.
    SetTimer(window(), scrollTimer, nextRepeat, nullptr);
    if (!knows(index)) return;
    if (!multiple()) return choose(index);
    if (!event.control) return moveCaret(index, event.shift, false);
    caret_ = anchor_ = index;
    items_[index].selected = !items_[index].selected;
    redraw();
    tell(LBN_SELCHANGE);
}

void ListBox::dragged(const MouseEvent& event) {
    if (event.control) return;
    int index = rowAt(event.at);
    // Comparing with the caret avoids a new notice for each small move within one row.
    if (knows(index) && index != caret_) moveCaret(index, true, false);
}

// Scrolls on while the button is held outside the box. The pointer is asked for, as a resting
// mouse sends no moves; inside the box dragged() does the work. moveCaret() limits the row at both
// ends.
void ListBox::ticked(UINT_PTR) {
    if (!captured()) return static_cast<void>(KillTimer(window(), scrollTimer));
    POINT at;
    GetCursorPos(&at);
    ScreenToClient(window(), &at);
    RECT area = client();
    if (at.y >= area.top && at.y < area.bottom) return;
    moveCaret(caret_ + (at.y < area.top ? -1 : 1), true, false);
}

void ListBox::released(const MouseEvent&) {
    KillTimer(window(), scrollTimer);
    release();
}

void ListBox::focusChanged(bool gained) {
    tell(gained ? LBN_SETFOCUS : LBN_KILLFOCUS);
}

// --- Keys ---

// The row before the first one when nothing is chosen yet.
int ListBox::keysFrom() const {
    return current() < 0 && !multiple() ? -1 : caret_;
}

bool ListBox::keyPressed(int key) {
    if (has(LBS_WANTKEYBOARDINPUT)) {
        // -2: the parent has dealt with it, -1: as usual, else the item to go to.
        WPARAM what = static_cast<WPARAM>(MAKELPARAM(static_cast<DWORD>(key), static_cast<DWORD>(caret_)));
        LRESULT wanted = SendMessage(parent(), WM_VKEYTOITEM, what, window());
        if (wanted == -2) return true;
        if (wanted >= 0) return moveCaret(static_cast<int>(wanted), false, false), true;
    }
    std::optional<int> row = rowAfter(key == VK_LEFT ? VK_UP : key == VK_RIGHT ? VK_DOWN : key, keysFrom());
    // Control wins over Shift, because moveCaret() returns on keep before it looks at extend.
    if (row) moveCaret(*row, GetKeyState(VK_SHIFT) < 0, GetKeyState(VK_CONTROL) < 0);
    return row.has_value();
}

void ListBox::typed(char32_t letter) {
    // Space toggles the caret's row without touching the anchor; with single selection it goes on
    // to the search by typing, as does backspace.
    if (letter == ' ' && multiple() && knows(caret_)) {
        items_[caret_].selected = !items_[caret_].selected;
        redraw();
        return tell(LBN_SELCHANGE);
    }
    if (letter < ' ' && letter != '\b') return;
    if (auto row = rowTyped(letter, keysFrom())) moveCaret(*row, false, false);
}

// --- Messages ---

LRESULT ListBox::answer(UINT message, WPARAM wParam, LPARAM lParam) {
    int index = static_cast<int>(wParam);
    switch (message) {
        case LB_ADDSTRING: return add(TextOf(lParam));
        case LB_INSERTSTRING: return insert(index, TextOf(lParam));
        case LB_DELETESTRING: return remove(index);
        case LB_RESETCONTENT: reset(); return 0;
        case LB_GETCOUNT: return count();
        case LB_GETTEXT: return knows(index) ? CopyAll(items_[index].text, lParam) : LB_ERR;
        case LB_GETTEXTLEN: return knows(index) ? static_cast<LRESULT>(items_[index].text.size()) : LB_ERR;
        case LB_GETITEMDATA: return knows(index) ? static_cast<LRESULT>(items_[index].data) : LB_ERR;
        case LB_SETITEMDATA:
            if (!knows(index)) return LB_ERR;
            items_[index].data = static_cast<UINT_PTR>(lParam);
            return 0;
        case LB_FINDSTRING: return find(index, TextOf(lParam), false);
        case LB_FINDSTRINGEXACT: return find(index, TextOf(lParam), true);
        case LB_SELECTSTRING: {
            int found = find(index, TextOf(lParam), false);
            if (found >= 0) setCurrent(found);
            return found;
        }

        case LB_SETCURSEL:
            if (multiple()) return LB_ERR;
            setCurrent(index);
            // LB_ERR is also the answer to -1, although the selection has then been cleared.
            return knows(index) ? index : LB_ERR;
        case LB_GETCURSEL: return current();
        // Here the row comes in lParam and the new state in wParam, the other way round from most
        // messages.
        case LB_SETSEL: return setSelected(static_cast<int>(lParam), wParam != 0);
        case LB_GETSEL: return knows(index) ? items_[index].selected : LB_ERR;
        case LB_GETSELCOUNT:
            if (!multiple()) return LB_ERR;
            return std::count_if(items_.begin(), items_.end(),
                                 [](const Item& item) { return item.selected; });
        case LB_GETSELITEMS: {
            if (!multiple()) return LB_ERR;
            int found = 0;
            // index holds the number of entries the caller's array has room for, so no more are
            // written.
            for (int i = 0; i < count() && found < index; i++) {
                if (items_[i].selected) reinterpret_cast<int*>(lParam)[found++] = i;
            }
            return found;
        }

        case LB_SETTOPINDEX: setTop(index); return 0;
        case LB_GETITEMRECT:
            if (!knows(index)) return LB_ERR;
            *reinterpret_cast<RECT*>(lParam) = placeOf(index);
            return 0;
        case LB_GETITEMHEIGHT: return rowHeight_;
        case LB_SETHORIZONTALEXTENT:
            extent_ = index;
            updateScrollBars();
            return 0;
        default: return Control::answer(message, wParam, lParam);
    }
}

// --- Painting ---

void ListBox::paint(HDC dc) {
    paintGround(dc, WM_CTLCOLORLISTBOX);
    // One row more than rows(), so that a row cut off at the bottom is painted too.
    int last = std::min(top_ + rows() + 1, count());
    for (int i = top_; i < last; i++) paintItem(dc, i);
    // With no row to start from, the focus frame goes round the whole box.
    if (focused() && !knows(keysFrom())) DrawFocus(dc, client());
}

void ListBox::paintItem(HDC dc, int index) {
    const Item& item = items_[index];
    RECT place = placeOf(index);
    bool atCaret = index == caret_ && looksActive();
    COLORREF before = GetTextColor(dc);
    if (item.selected) {
        DrawSelection(dc, place, looksActive());
        if (looksActive()) SetTextColor(dc, GetSysColor(COLOR_HIGHLIGHTTEXT));
    }
    RECT text{place.left + textGap, place.top, place.right, place.bottom};
    drawLabel(dc, item.text, text, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
    // The same DC serves the next row, which must not inherit the highlight colour.
    SetTextColor(dc, before);
    if (atCaret && multiple()) DrawFocus(dc, place);
}

const ControlClass listBoxClass = DescribeControl<ListBox>("LISTBOX");
