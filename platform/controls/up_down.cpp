// msctls_updown32: two arrows that count up and down, usually for the edit beside them.
#include <vector>

#include "platform/controls/classes.h"
#include "platform/controls/scroll_bar.h"

namespace {

constexpr int width = 17;
constexpr DWORD second = 1000;

// Steps position_ between two limits while an arrow is held or an arrow key goes down, shows the
// number in the buddy and tells the parent through a scroll message. Mouse, timer and keys all end
// in count. With UDS_ARROWKEYS the buddy's window procedure is replaced, so that its keys come
// here first.
class UpDown : public Control {
  public:
    using Control::Control;

  private:
    bool created(const CREATESTRUCT&) override {
        if (has(UDS_AUTOBUDDY)) setBuddy(GetWindow(window(), GW_HWNDPREV));
        return true;
    }

    // --- The buddy ---

    HWND setBuddy(HWND buddy) {
        HWND before = std::exchange(buddy_, buddy);
        if (!IsWindow(buddy)) return before;
        if (has(UDS_ARROWKEYS)) {
            // The property has to be there before the procedure is replaced, as ReceiveForBuddy
            // finds its way back here through it.
            SetProp(buddy, keysProperty, window());
            WNDPROC old = SubclassWindow(buddy, &ReceiveForBuddy);
            // Setting the same buddy twice gives back ReceiveForBuddy itself. Keeping that as the
            // old procedure would make it call itself without end.
            if (old != &ReceiveForBuddy) buddyProcedure_ = old;
        }
        if (has(UDS_ALIGNRIGHT)) standBeside(buddy);
        return before;
    }

    // The arrows take their place from the buddy's.
    void standBeside(HWND buddy) {
        RECT place;
        GetWindowRect(buddy, &place);
        MapWindowPoints(0, parent(), reinterpret_cast<POINT*>(&place), 2);
        // A buddy from 100 to 200 ends at 183, and the arrows fill 183 to 200.
        place.right -= width;
        MoveWindow(buddy, place.left, place.top, Width(place), Height(place), TRUE);
        MoveWindow(window(), place.right, place.top, width, Height(place), TRUE);
    }

    static LRESULT ReceiveForBuddy(HWND buddy, UINT message, WPARAM wParam, LPARAM lParam) {
        HWND arrows = GetProp(buddy, keysProperty);
        // Keeps the control alive while the message is handled, since counting calls into the
        // program. Without a control the buddy falls back on DefWindowProc.
        auto self = std::static_pointer_cast<Control>(ControlState(arrows));
        if (!self) return DefWindowProc(buddy, message, wParam, lParam);
        auto& upDown = static_cast<UpDown&>(*self);
        if (message == WM_KEYDOWN && upDown.keyPressed(static_cast<int>(wParam))) return 0;
        return CallWindowProc(upDown.buddyProcedure_, buddy, message, wParam, lParam);
    }

    // The arrows go first: the buddy must not ask them any more.
    void destroyed() override {
        if (buddyProcedure_ && IsWindow(buddy_)) SubclassWindow(buddy_, buddyProcedure_);
    }

    void writeBuddy() const {
        if (has(UDS_SETBUDDYINT) && IsWindow(buddy_)) SetWindowText(buddy_, written(position_).c_str());
    }

    std::string written(int number) const {
        std::string digits = std::to_string(number);
        if (has(UDS_NOTHOUSANDS)) return digits;
        // The bound keeps a comma from landing in front of the first digit: -123 would want one at
        // 1 and gets none, while -1234567 becomes -1,234,567.
        for (int at = static_cast<int>(digits.size()) - 3; at > (number < 0 ? 1 : 0); at -= 3)
            digits.insert(static_cast<std::size_t>(at), 1, ',');
        return digits;
    }

    // What was typed there since.
    void readBuddy() {
        if (!has(UDS_SETBUDDYINT) || !IsWindow(buddy_)) return;
        std::string digits = WindowText(buddy_);
        std::erase(digits, ',');
        char* end = nullptr;
        long number = std::strtol(digits.c_str(), &end, 10);
        // Text that is empty or goes on after the number leaves the position alone: "1,500" counts
        // as 1500, "12a" as nothing.
        if (!digits.empty() && !*end) position_ = held(number);
    }

    // --- Counting ---

    // The upper limit may be below the lower one: then "up" counts down.
    int held(std::int64_t position) const {
        return static_cast<int>(
            std::clamp<std::int64_t>(position, std::min(low_, high_), std::max(low_, high_)));
    }

    int stepWidth() const {
        DWORD seconds = (GetMessageTime() - pressedAt_) / second;
        int wide = 1;
        // The last row reached wins, so the rows have to be sorted by nSec. With the default ones,
        // 3.4 seconds count as 3 and give steps of 5.
        for (const UDACCEL& row : speeds_) {
            if (row.nSec <= seconds) wide = static_cast<int>(row.nInc);
        }
        return wide;
    }

    void count(bool up) {
        // First, so that a number typed in the meantime is the one counted from.
        readBuddy();
        // The sign follows the limits: with low 100 and high 0, up gives -1.
        NMUPDOWN step{.hdr = {}, .iPos = position_, .iDelta = stepWidth() * ((high_ >= low_) == up ? 1 : -1)};
        if (notify(UDN_DELTAPOS, step)) return;
        // Added in 64 bits so that a step at the edge of int can't overflow before held brings it
        // back.
        std::int64_t wanted = std::int64_t{step.iPos} + step.iDelta;  // both may have been changed
        int next = held(wanted);
        // A difference means a limit was overrun. From 10 in a range of 0 to 10, one step up wants
        // 11, is held at 10 and goes on at 0.
        if (has(UDS_WRAP) && wanted != next)
            next = next == std::max(low_, high_) ? std::min(low_, high_) : std::max(low_, high_);
        if (next != position_) {
            position_ = next;
            writeBuddy();
        }
        SendMessage(parent(), has(UDS_HORZ) ? WM_HSCROLL : WM_VSCROLL,
                    static_cast<WPARAM>(MAKELPARAM(SB_THUMBPOSITION, static_cast<DWORD>(position_))),
                    window());
    }

    int setPosition(int position) {
        int before = std::exchange(position_, held(position));
        writeBuddy();
        return before;
    }

    // --- Mouse and keys ---

    RECT half(bool up) const {
        // Up is the right half when horizontal, the upper one otherwise. A height of 21 divides at
        // 10.
        RECT area = client();
        if (has(UDS_HORZ))
            (up ? area.left : area.right) = (area.left + area.right) / 2;
        else
            (up ? area.bottom : area.top) = (area.top + area.bottom) / 2;
        return area;
    }

    void pressed(const MouseEvent& event) override {
        pressed_ = Contains(half(true), event.at) ? 1 : -1;
        // stepWidth measures from here, so it has to be set before the first count.
        pressedAt_ = GetMessageTime();
        if (IsWindow(buddy_) && GetFocus() != buddy_) SetFocus(buddy_);
        capture();
        SetTimer(window(), 1, firstRepeat, nullptr);
        redraw();
        count(pressed_ > 0);
    }
    void ticked(UINT_PTR timer) override {
        SetTimer(window(), timer, nextRepeat, nullptr);
        if (pressed_) count(pressed_ > 0);
    }
    void released(const MouseEvent&) override { release(); }
    // The timer ends here and not in released, so that losing the capture in any other way stops
    // the counting too.
    void captureLost() override {
        KillTimer(window(), 1);
        pressed_ = 0;
    }

    // Usually the buddy has the keys.
    UINT keysWanted(const MSG*) override { return has(WS_TABSTOP) ? DLGC_WANTARROWS : DLGC_STATIC; }
    bool keyPressed(int key) override {
        if (key != VK_UP && key != VK_DOWN) return false;
        // Starts anew with each key message, so a key held down stays at the step for 0 seconds.
        pressedAt_ = GetMessageTime();
        count(key == VK_UP);
        return true;
    }

    // --- Messages ---

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        auto setRange = [&](int low, int high) { low_ = low, high_ = high; };
        auto word = [](WORD value) { return static_cast<std::int16_t>(value); };
        switch (message) {
            // Two signed 16-bit halves with the upper limit in the low one; 0xFFFB is -5.
            case UDM_SETRANGE: setRange(word(HIWORD(lParam)), word(LOWORD(lParam))); return 0;
            case UDM_SETRANGE32: setRange(static_cast<int>(wParam), static_cast<int>(lParam)); return 0;
            case UDM_SETPOS32: return setPosition(static_cast<int>(lParam));
            case UDM_SETBUDDY: return setBuddy(static_cast<HWND>(wParam));
            case UDM_SETACCEL: {
                auto rows = reinterpret_cast<const UDACCEL*>(lParam);
                if (wParam == 0 || !rows) return FALSE;
                speeds_.assign(rows, rows + wParam);
                return TRUE;
            }
            default: return Control::answer(message, wParam, lParam);
        }
    }

    void paint(HDC dc) override {
        paintGround(dc, WM_CTLCOLORBTN);
        for (bool up : {true, false}) {
            RECT part = half(up);
            Look now{.disabled = !enabled(), .pressed = pressed_ == (up ? 1 : -1)};
            DrawButtonFace(dc, part, now);
            if (has(UDS_HORZ))
                DrawArrow(dc, part, up ? Arrow::Right : Arrow::Left, now);
            else
                DrawArrow(dc, part, up ? Arrow::Up : Arrow::Down, now);
        }
        if (focused()) DrawFocus(dc, client());
    }

    static constexpr char keysProperty[] = "UpDownKeys";

    int low_ = 100, high_ = 0, position_ = 0;
    int pressed_ = 0;  // 1: up, -1: down
    DWORD pressedAt_ = 0;
    HWND buddy_ = 0;
    WNDPROC buddyProcedure_ = nullptr;
    std::vector<UDACCEL> speeds_ = {{0, 1}, {2, 5}, {5, 20}};
};

}  // namespace

const ControlClass upDownClass = DescribeControl<UpDown>("msctls_updown32");
