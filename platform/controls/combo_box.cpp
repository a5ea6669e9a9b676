// COMBOBOX: a field and a list that drops down from it. The field is an edit, or shows the chosen item.
//
// The list is a window of its own, so that it can lie over the dialog's edge. While it is down it has the
// mouse, and the field keeps the focus.
#include <optional>

#include "platform/controls/classes.h"
#include "platform/controls/list_box.h"

namespace {

constexpr int buttonWidth = 18;
constexpr int fewestRows = 8;  // that a list shows, however low its template made it
constexpr int listId = 1000, editId = 1001;

// What the list tells its field.
enum : UINT { ItemChosen = LBN_SELCHANGE, ItemClicked = 100, Dismissed };

// --- The list ---

class ComboList : public ListBox {
  public:
    using ListBox::ListBox;

  private:
    bool created(const CREATESTRUCT& creation) override {
        combo_ = static_cast<HWND>(reinterpret_cast<std::uintptr_t>(creation.lpCreateParams));
        return ListBox::created(creation);
    }

    bool looksActive() const override { return true; }

    void tell(UINT notification) override {
        SendMessage(combo_, WM_COMMAND, static_cast<WPARAM>(MAKELPARAM(listId, notification)), window());
    }

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_WINDOWPOSCHANGED &&
            reinterpret_cast<const WINDOWPOS*>(lParam)->flags & SWP_SHOWWINDOW)
            mouse_.reset();
        return ListBox::answer(message, wParam, lParam);
    }

    // A list that opens under the mouse hears of it, though nobody has moved it.
    bool rests(POINT at) { return std::exchange(mouse_, at).value_or(at) == at; }

    // The item under the mouse is marked, but chosen only when the button is let go over it.
    void dragged(const MouseEvent& event) override {
        if (!rests(event.at)) mark(event);
    }

    void mark(const MouseEvent& event) {
        int index = rowAt(event.at);
        if (Contains(client(), event.at) && knows(index) && !items_[index].selected) setCurrent(index);
    }

    void pressed(const MouseEvent& event) override {
        RECT area = client();
        if (Contains(area, event.at)) return mark(event);
        RECT bar{area.right, area.top, area.right + GetSystemMetrics(SM_CXVSCROLL), area.bottom};
        if (!has(WS_VSCROLL) || !Contains(bar, event.at)) return tell(Dismissed);
        // The frame doesn't see the mouse while the list has it captured.
        POINT corner{0, 0};
        RECT outer;
        ClientToScreen(window(), &corner);
        GetWindowRect(window(), &outer);
        corner = {corner.x - outer.left, corner.y - outer.top};
        scrolling_ = true;
        PressFrameScrollBar(window(), SB_VERT, Moved(bar, corner.x, corner.y),
                            {event.at.x + corner.x, event.at.y + corner.y});
        scrolling_ = false;
        capture();
    }

    void released(const MouseEvent& event) override {
        mark(event);
        if (Contains(client(), event.at) && knows(rowAt(event.at))) tell(ItemClicked);
    }

    void captureLost() override {
        if (!scrolling_ && IsWindowVisible(window())) tell(Dismissed);
    }

    HWND combo_ = 0;
    bool scrolling_ = false;
    std::optional<POINT> mouse_;  // where it was, since the list was dropped
};

// --- The field ---

class ComboBox : public Control {
  public:
    using Control::Control;

  private:
    LRESULT list(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
        return SendMessage(list_, message, wParam, lParam);
    }
    int current() const { return static_cast<int>(list(LB_GETCURSEL)); }
    // What is marked under the mouse isn't chosen yet.
    int shown() const { return dropped_ ? before_ : current(); }

    bool created(const CREATESTRUCT& creation) override {
        droppedHeight_ = creation.cy;
        DWORD listStyle = LBS_NOTIFY | LBS_NOINTEGRALHEIGHT | WS_POPUP | WS_BORDER | (style() & WS_VSCROLL);
        ShowScrollBar(window(), SB_BOTH, FALSE);  // the style means the list's
        if (has(CBS_SORT)) listStyle |= LBS_SORT;
        list_ = CreateWindowEx(WS_EX_TOOLWINDOW | WS_EX_TOPMOST | WS_EX_NOACTIVATE, comboListClass.name, "",
                               listStyle, 0, 0, 10, 10, window(), 0, 0,
                               reinterpret_cast<void*>(static_cast<std::uintptr_t>(window())));
        if (!has(CBS_DROPDOWNLIST)) makeEdit(creation.lpszName);
        fitHeight();
        return list_ != 0;
    }

    void makeEdit(const char* text) {
        edit_ = CreateWindowEx(0, editClass.name, text, WS_CHILD | WS_VISIBLE | ES_AUTOHSCROLL, 0, 0, 10, 10,
                               window(), editId, 0, nullptr);
        editProcedure = SubclassWindow(edit_, &ReceiveForEdit);
    }

    void destroyed() override { DestroyWindow(list_); }

    // --- Places ---

    int fieldHeight() const { return lineHeight() + 8; }

    void fitHeight() {
        RECT outer;
        GetWindowRect(window(), &outer);
        SetWindowPos(window(), 0, 0, 0, Width(outer), droppedHeight_,
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    }

    // Whoever sets a height means that of the dropped list.
    void keepClosedHeight(WINDOWPOS& position) {
        if (position.flags & SWP_NOSIZE) return;
        if (position.cy != fieldHeight()) droppedHeight_ = position.cy;
        position.cy = fieldHeight();
    }

    void resized() override {
        const int room = std::max<int>(Width(client()) - buttonWidth - 1, 0);
        if (edit_) MoveWindow(edit_, 1, 1, room, fieldHeight() - 2, TRUE);
    }

    void fontChanged() override {
        list(WM_SETFONT, font());
        if (edit_) SendMessage(edit_, WM_SETFONT, font(), 0);
        fitHeight();
        resized();
    }

    RECT droppedPlace() const {
        RECT outer;
        GetWindowRect(window(), &outer);
        return {outer.left, outer.top, outer.left + std::max<LONG>(droppedWidth_, Width(outer)),
                outer.top + std::max<LONG>(droppedHeight_, Height(outer))};
    }

    RECT listPlace() const {
        RECT field, dropped = droppedPlace();
        GetWindowRect(window(), &field);
        int row = std::max(static_cast<int>(list(LB_GETITEMHEIGHT)), 1);
        int room = std::max<int>((Height(dropped) - Height(field)) / row, fewestRows);
        int height = std::clamp(static_cast<int>(list(LB_GETCOUNT)), 1, room) * row + 2;
        RECT screen = ScreenAt({field.left, field.bottom}, window());
        LONG top = field.bottom;
        if (top + height > screen.bottom) top = std::max<LONG>(field.top - height, screen.top);
        return {dropped.left, top, dropped.right, top + height};
    }

    // --- Dropping down and choosing ---

    void drop() {
        if (dropped_) return;
        command(CBN_DROPDOWN);
        dropped_ = true;
        before_ = opened_ = current();
        passed_ = false;
        if (edit_) openedText_ = WindowText(edit_);
        RECT place = listPlace();
        SetWindowPos(list_, HWND_TOPMOST, place.left, place.top, Width(place), Height(place),
                     SWP_NOACTIVATE | SWP_SHOWWINDOW);
        list(LB_SETTOPINDEX, 0);
        if (before_ >= 0) list(LB_SETCURSEL, static_cast<WPARAM>(before_));
        SetCapture(list_);
        redraw();
    }

    // First whether something was chosen, then that the list is gone.
    void close(bool chosen) {
        if (!chosen && dropped_) list(LB_SETCURSEL, static_cast<WPARAM>(before_));
        if (chosen) showChoice();
        command(chosen ? CBN_SELENDOK : CBN_SELENDCANCEL);
        if (!dropped_) return;
        dropped_ = false;
        if (GetCapture() == list_) ReleaseCapture();
        ShowWindow(list_, SW_HIDE);
        redraw();
        command(CBN_CLOSEUP);
    }

    // What the keys passed on their way isn't chosen either.
    void cancel() {
        bool passed = std::exchange(passed_, false);
        if (passed) before_ = opened_;
        close(false);
        if (!passed) return;
        if (edit_) setEditText(openedText_);
        command(CBN_SELCHANGE);
    }

    void takeClicked() {
        bool changed = current() != before_;
        close(true);
        if (changed) command(CBN_SELCHANGE);
    }

    // By a key: with the list open it stays open.
    void choose(int index) {
        int count = static_cast<int>(list(LB_GETCOUNT));
        index = std::clamp(index, 0, std::max(count - 1, 0));
        if (count == 0 || index == current()) return;
        list(LB_SETCURSEL, static_cast<WPARAM>(index));
        dropped_ ? pass() : close(true);
        command(CBN_SELCHANGE);
    }

    void pass() {
        before_ = current();
        passed_ = true;
        showChoice();
    }

    void showChoice() {
        redraw();
        if (!edit_) return;
        if (int index = current(); index >= 0) setEditText(itemText(index));
    }

    void setEditText(const std::string& text) {
        quiet_ = true;
        SetWindowText(edit_, text.c_str());
        if (GetFocus() == edit_) SendMessage(edit_, EM_SETSEL, 0, -1);
        quiet_ = false;
    }

    std::string itemText(int index) const {
        LRESULT length = list(LB_GETTEXTLEN, static_cast<WPARAM>(index));
        if (length < 0) return {};
        std::string text(static_cast<std::size_t>(length) + 1, 0);
        list(LB_GETTEXT, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(text.data()));
        text.pop_back();
        return text;
    }

    // --- Mouse, keys and focus ---

    bool hasFocus() const { return focused() || (edit_ && GetFocus() == edit_); }

    void pressed(const MouseEvent&) override {
        if (!hasFocus()) takeFocus();
        dropped_ ? close(false) : drop();
    }

    // Not in passing: who scrolls a page doesn't mean to change what lies under the mouse.
    bool wheelTurned(int lines) override {
        if (!hasFocus()) return false;
        if (!dropped_) choose(current() + (lines < 0 ? -1 : 1));
        return true;
    }

    bool keyPressed(int key) override {
        int page = fewestRows - 1;
        switch (key) {
            case VK_F4: dropped_ ? close(true) : drop(); return true;
            case VK_RETURN: return dropped_ && (close(true), true);
            case VK_ESCAPE: return dropped_ && (cancel(), true);
            case VK_UP: choose(current() - 1); return true;
            case VK_DOWN: choose(current() + 1); return true;
            case VK_PRIOR: choose(current() - page); return true;
            case VK_NEXT: choose(current() + page); return true;
            case VK_HOME: return !edit_ && (choose(0), true);
            case VK_END: return !edit_ && (choose(static_cast<int>(list(LB_GETCOUNT)) - 1), true);
            default: return false;
        }
    }

    // Letters look for an item, as in a list.
    void typed(char32_t letter) override { list(WM_CHAR, letter); }

    UINT keysWanted(const MSG* key) override {
        bool closes =
            key && key->message == WM_KEYDOWN && (key->wParam == VK_RETURN || key->wParam == VK_ESCAPE);
        return DLGC_WANTARROWS | DLGC_WANTCHARS | (dropped_ && closes ? DLGC_WANTMESSAGE : 0);
    }

    void focusChanged(bool gained) override {
        if (edit_) {
            if (!gained) return;
            SetFocus(edit_);
            SendMessage(edit_, EM_SETSEL, 0, -1);
            return;
        }
        if (!gained && dropped_) close(false);
        command(gained ? CBN_SETFOCUS : CBN_KILLFOCUS);
    }

    void enabledChanged() override {
        if (edit_) EnableWindow(edit_, enabled());
        if (!enabled() && dropped_) close(false);
    }

    // The edit gives away the keys that belong to the list.
    static LRESULT ReceiveForEdit(HWND edit, UINT message, WPARAM wParam, LPARAM lParam) {
        HWND combo = GetAncestor(edit, GA_PARENT);
        auto self = std::static_pointer_cast<Control>(ControlState(combo));
        if (self && message == WM_KEYDOWN &&
            static_cast<ComboBox&>(*self).keyPressed(static_cast<int>(wParam)))
            return 0;
        if (message == WM_SYSKEYDOWN) return SendMessage(combo, message, wParam, lParam);
        LRESULT result = CallWindowProc(editProcedure, edit, message, wParam, lParam);
        return message == WM_GETDLGCODE ? result | SendMessage(combo, message, wParam, lParam) : result;
    }

    // --- Messages ---

    void hearList(UINT notification) {
        switch (notification) {
            case ItemChosen:  // typed
                dropped_ ? pass() : close(true);
                return command(CBN_SELCHANGE);
            case ItemClicked: return takeClicked();
            case Dismissed:
                if (dropped_) close(false);
                return;
            default: return;
        }
    }

    // Another text than the chosen item's was typed.
    void forgetChoice() {
        if (itemText(current()) == WindowText(edit_)) return;
        list(LB_SETCURSEL, static_cast<WPARAM>(-1));
        before_ = -1;
        passed_ = false;
    }

    void hearEdit(UINT notification) {
        switch (notification) {
            case EN_UPDATE:
                if (quiet_) return;
                forgetChoice();
                return command(CBN_EDITUPDATE);
            case EN_CHANGE:
                if (!quiet_) command(CBN_EDITCHANGE);
                return;
            case EN_SETFOCUS: redraw(); return command(CBN_SETFOCUS);
            case EN_KILLFOCUS:
                redraw();
                if (dropped_) close(false);
                return command(CBN_KILLFOCUS);
            default: return;
        }
    }

    // Messages that the list answers as they are.
    static UINT ForList(UINT message) {
        constexpr UINT pairs[][2] = {
            {CB_ADDSTRING, LB_ADDSTRING},     {CB_GETCOUNT, LB_GETCOUNT},
            {CB_GETCURSEL, LB_GETCURSEL},     {CB_GETLBTEXT, LB_GETTEXT},
            {CB_GETLBTEXTLEN, LB_GETTEXTLEN}, {CB_FINDSTRINGEXACT, LB_FINDSTRINGEXACT},
            {CB_GETITEMDATA, LB_GETITEMDATA}, {CB_SETITEMDATA, LB_SETITEMDATA},
        };
        for (const auto& pair : pairs) {
            if (pair[0] == message) return pair[1];
        }
        return 0;
    }

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (UINT forList = ForList(message)) return list(forList, wParam, lParam);
        switch (message) {
            case CB_RESETCONTENT:
                list(LB_RESETCONTENT);
                before_ = -1;
                if (edit_) setEditText("");
                redraw();
                return 0;
            case CB_SETCURSEL: {
                LRESULT result = list(LB_SETCURSEL, wParam);
                before_ = current();
                if (result < 0 && edit_) setEditText("");
                showChoice();
                return result;
            }
            case CB_SELECTSTRING: {
                LRESULT result = list(LB_SELECTSTRING, wParam, lParam);
                before_ = current();
                if (result >= 0) showChoice();
                return result;
            }

            case CB_SETEDITSEL: {
                auto start = static_cast<std::int16_t>(LOWORD(lParam)),
                     end = static_cast<std::int16_t>(HIWORD(lParam));
                if (!edit_) return CB_ERR;
                SendMessage(edit_, EM_SETSEL, static_cast<WPARAM>(start), end);
                return TRUE;
            }

            case CB_SHOWDROPDOWN:
                if (wParam)
                    drop();
                else if (dropped_)
                    close(true);
                return TRUE;
            case CB_GETDROPPEDCONTROLRECT: *reinterpret_cast<RECT*>(lParam) = droppedPlace(); return TRUE;
            case CB_SETDROPPEDWIDTH: droppedWidth_ = static_cast<LONG>(wParam); return Width(droppedPlace());

            case WM_WINDOWPOSCHANGING:
                keepClosedHeight(*reinterpret_cast<WINDOWPOS*>(lParam));
                return passOn(message, wParam, lParam);
            case WM_COMMAND:
                if (static_cast<HWND>(lParam) == list_) hearList(HIWORD(wParam));
                if (static_cast<HWND>(lParam) == edit_) hearEdit(HIWORD(wParam));
                return 0;
            case WM_SYSKEYDOWN:
                if (wParam != VK_DOWN && wParam != VK_UP) return passOn(message, wParam, lParam);
                dropped_ ? close(true) : drop();
                return 0;
            case WM_SETTEXT:
                if (edit_) SetWindowText(edit_, TextOf(lParam).data());
                return edit_ ? TRUE : CB_ERR;
            case WM_GETTEXT:
                return CopyText(shownText(), reinterpret_cast<char*>(lParam), static_cast<int>(wParam));
            case WM_GETTEXTLENGTH: return static_cast<LRESULT>(shownText().size());
            default: return Control::answer(message, wParam, lParam);
        }
    }

    std::string shownText() const { return edit_ ? WindowText(edit_) : itemText(shown()); }

    // --- Painting ---

    void paint(HDC dc) override {
        RECT area = client();
        area.bottom = std::min<LONG>(area.bottom, fieldHeight());
        Look now = look();
        now.focused = hasFocus();
        now.pressed = dropped_;
        if (edit_) {
            FillRect(dc, &area, GetSysColorBrush(enabled() ? COLOR_WINDOW : COLOR_BTNFACE));
            DrawFieldFrame(dc, area, now);
        } else {
            paintGround(dc, WM_CTLCOLORBTN);
            DrawButtonFace(dc, area, now);
        }
        RECT button = Shrunk(area, 1, 1);
        button.left = button.right - buttonWidth;
        DrawArrow(dc, button, Arrow::Down, now);
        if (edit_ || shown() < 0) return;

        RECT inside{area.left + 6, area.top + 1, button.left, area.bottom - 1};
        SetTextColor(dc, GetSysColor(COLOR_WINDOWTEXT));
        drawLabel(dc, itemText(shown()), inside, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    }

    static inline WNDPROC editProcedure = nullptr;  // the same for all

    HWND list_ = 0;
    HWND edit_ = 0;
    bool dropped_ = false;
    bool quiet_ = false;  // the edit's text is set by us
    int before_ = -1;     // chosen, whatever the mouse marks in the open list
    int opened_ = -1;     // chosen when the list was dropped
    std::string openedText_;
    bool passed_ = false;  // keys have moved on since then
    int droppedHeight_ = 0;
    LONG droppedWidth_ = 0;
};

}  // namespace

const ControlClass comboBoxClass = DescribeControl<ComboBox>("COMBOBOX");
const ControlClass comboListClass = DescribeControl<ComboList>("ComboLBox");
