// BUTTON: push buttons, check boxes, radio buttons and group boxes.
#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/drawing/images.h"

namespace {

constexpr int markGap = 6;  // between a mark or picture and its text

class Button : public Control {
  public:
    using Control::Control;

  private:
    DWORD type() const { return style() & BS_TYPEMASK; }
    bool isPush() const { return type() == BS_PUSHBUTTON || type() == BS_DEFPUSHBUTTON; }
    bool isRadio() const { return type() == BS_RADIOBUTTON || type() == BS_AUTORADIOBUTTON; }
    bool isPicture() const { return has(BS_BITMAP); }  // without its text
    bool isGroupBox() const { return type() == BS_GROUPBOX; }
    bool isOwnerDrawn() const { return type() == BS_OWNERDRAW; }

    // --- Clicks ---

    void setPushed(bool pushed) {
        if (pushed_ == pushed) return;
        pushed_ = pushed;
        redraw();
    }

    void setCheck(WPARAM check) {
        if (check_ == check) return;
        check_ = check;
        // Tab goes to the chosen one of a group.
        if (isRadio())
            SetWindowLong(window(), GWL_STYLE,
                          static_cast<LONG>(check ? style() | WS_TABSTOP : style() & ~WS_TABSTOP));
        redraw();
    }

    void click() {
        switch (type()) {
            case BS_AUTOCHECKBOX: setCheck(check_ == BST_UNCHECKED ? BST_CHECKED : BST_UNCHECKED); break;
            case BS_AUTO3STATE: setCheck((check_ + 1) % 3); break;
            case BS_AUTORADIOBUTTON: chooseInGroup(); break;
            default: break;
        }
        command(BN_CLICKED);
    }

    // The others of the group go out.
    void chooseInGroup() {
        HWND dialog = parent();
        HWND other = GetNextDlgGroupItem(dialog, window(), FALSE);
        for (int i = 0; other && other != window() && i < 1000; i++) {
            if (SendMessage(other, WM_GETDLGCODE, 0, 0) & DLGC_RADIOBUTTON) {
                SendMessage(other, BM_SETCHECK, BST_UNCHECKED, 0);
            }
            other = GetNextDlgGroupItem(dialog, other, FALSE);
        }
        setCheck(BST_CHECKED);
    }

    void pressed(const MouseEvent& event) override {
        if (isGroupBox()) return;
        if (event.twice && (isOwnerDrawn() || isRadio() || has(BS_NOTIFY))) return command(BN_DOUBLECLICKED);
        if (!focused()) takeFocus();
        capture();
        setPushed(true);
    }

    void dragged(const MouseEvent& event) override { setPushed(Contains(client(), event.at)); }

    void released(const MouseEvent&) override {
        if (!captured()) return;
        bool inside = pushed_;
        setPushed(false);
        release();
        if (inside) click();
    }

    void captureLost() override { setPushed(false); }

    bool keyPressed(int key) override {
        if (key != VK_SPACE || isGroupBox()) return false;
        setPushed(true);
        return true;
    }

    void keyReleased(int key) override {
        if (key != VK_SPACE || !pushed_ || captured()) return;
        setPushed(false);
        click();
    }

    void focusChanged(bool gained) override {
        if (!gained) setPushed(false);
        if (has(BS_NOTIFY)) command(gained ? BN_SETFOCUS : BN_KILLFOCUS);
    }

    void enabledChanged() override { setPushed(false); }

    void textChanged() override { redraw(); }

    UINT keysWanted(const MSG*) override {
        if (isGroupBox()) return DLGC_STATIC;
        if (isRadio()) return DLGC_BUTTON | DLGC_RADIOBUTTON;
        if (type() == BS_DEFPUSHBUTTON) return DLGC_BUTTON | DLGC_DEFPUSHBUTTON;
        return isPush() ? DLGC_BUTTON | DLGC_UNDEFPUSHBUTTON : DLGC_BUTTON;
    }

    LRESULT answer(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
            case BM_GETCHECK: return static_cast<LRESULT>(check_);
            case BM_SETCHECK: setCheck(std::min(wParam, BST_INDETERMINATE)); return 0;
            case BM_GETSTATE: return static_cast<LRESULT>(check_ | (pushed_ ? BST_PUSHED : 0));
            case BM_SETSTYLE:
                SetWindowLong(window(), GWL_STYLE,
                              static_cast<LONG>((style() & 0xFFFF0000) | LOWORD(wParam)));
                return 0;
            case BM_CLICK:
                if (enabled()) click();
                return 0;
            case BM_SETIMAGE: redraw(); return std::exchange(image_, static_cast<HANDLE>(lParam));
            case WM_NCHITTEST: return isGroupBox() ? HTTRANSPARENT : passOn(message, wParam, lParam);
            default: return Control::answer(message, wParam, lParam);
        }
    }

    // --- Painting ---

    Look buttonLook() const {
        Look now = look();
        now.pressed = pushed_;
        now.chosen = type() == BS_DEFPUSHBUTTON;
        return now;
    }

    UINT textFormat(UINT side) const {
        return side | (has(BS_MULTILINE) ? DT_WORDBREAK : DT_SINGLELINE | DT_VCENTER);
    }

    void paint(HDC dc) override {
        if (isGroupBox()) return paintGroupBox(dc);
        if (isOwnerDrawn()) return paintByOwner(dc);
        if (isPush()) return paintPush(dc);
        paintMarked(dc);
    }

    void paintPush(HDC dc) {
        RECT area = client();
        paintGround(dc, WM_CTLCOLORBTN);
        DrawButtonFace(dc, area, buttonLook());
        if (focused())
            DrawRounded(dc, Shrunk(area, 1, 1), 2,
                        buttonLook().pressed ? theme::ButtonPressed : theme::AccentPale, theme::Accent);
        RECT inside = Shrunk(area, 4, 2);
        if (image_) paintImage(dc, inside);
        if (image_ && isPicture()) return;
        SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
        drawLabel(dc, text(), middleOf(dc, inside), textFormat(DT_CENTER));
    }

    // The text has its place beside the picture, or on it when there is no room.
    void paintImage(HDC dc, RECT& inside) const {
        SIZE size = ImageSize(image_);
        std::string label = isPicture() ? "" : text();
        RECT needed{};
        DrawText(dc, label.c_str(), -1, &needed, DT_CALCRECT | DT_SINGLELINE);
        LONG beside = label.empty() ? 0 : markGap + Width(needed);
        if (size.cx + beside > Width(inside)) beside = 0;
        POINT at{inside.left + (Width(inside) - size.cx - beside) / 2,
                 inside.top + (Height(inside) - size.cy) / 2};
        DrawImage(dc, at, image_);
        if (beside) inside = {at.x + size.cx + markGap, inside.top, at.x + size.cx + beside, inside.bottom};
    }

    // A text of several lines stands in the middle too.
    RECT middleOf(HDC dc, RECT place) const {
        if (!has(BS_MULTILINE)) return place;
        RECT needed = place;
        std::string label = text();
        int height = DrawText(dc, label.c_str(), -1, &needed, DT_CALCRECT | DT_WORDBREAK);
        place.top += std::max<LONG>((Height(place) - height) / 2, 0);
        return place;
    }

    void paintMarked(HDC dc) {
        paintGround(dc, WM_CTLCOLORSTATIC);
        RECT area = client(), mark = area, label = area;
        mark.right = mark.left + MarkSize;
        label.left = mark.right + markGap;
        constexpr Mark marks[] = {Mark::Empty, Mark::Checked, Mark::Mixed};
        isRadio() ? DrawRadio(dc, mark, marks[check_], buttonLook())
                  : DrawCheck(dc, mark, marks[check_], buttonLook());
        std::string caption = text();
        if (caption.empty()) {
            RECT around = Shrunk(mark, -2, (Height(area) - MarkSize) / 2 - 2);
            if (focused()) DrawFocus(dc, Intersection(area, around));
            return;
        }
        drawLabel(dc, caption, middleOf(dc, label), textFormat(DT_LEFT));
        if (!focused()) return;

        RECT needed = label;
        DrawText(dc, caption.c_str(), -1, &needed,
                 DT_CALCRECT | (has(BS_MULTILINE) ? DT_WORDBREAK : DT_SINGLELINE));
        LONG top = area.top + std::max<LONG>((Height(area) - Height(needed)) / 2, 0);
        RECT around{label.left - 2, top, std::min(label.left + Width(needed) + 2, area.right),
                    top + Height(needed)};
        DrawFocus(dc, around);
    }

    // Only line and text: what stands in the box are its neighbours.
    void paintGroupBox(HDC dc) {
        RECT area = client();
        std::string caption = text();
        TEXTMETRIC metrics;
        GetTextMetrics(dc, &metrics);
        RECT label{area.left + 9, area.top, area.right - 9, area.top + metrics.tmHeight};
        RECT needed = label;
        DrawText(dc, caption.c_str(), -1, &needed, DT_CALCRECT | DT_SINGLELINE);
        label.right = std::min(label.right, needed.right);

        RECT box = area;
        box.top += caption.empty() ? 0 : metrics.tmHeight / 2;
        FrameRect(dc, &box, GetSysColorBrush(COLOR_3DLIGHT));
        if (caption.empty()) return;
        auto ground = static_cast<HBRUSH>(SendMessage(parent(), WM_CTLCOLORSTATIC, dc, window()));
        RECT gap = Shrunk(label, -3, 0);
        FillRect(dc, &gap, ground);
        SetBkMode(dc, TRANSPARENT);
        drawLabel(dc, caption, label, DT_SINGLELINE);
    }

    void paintByOwner(HDC dc) {
        paintGround(dc, WM_CTLCOLORBTN);
        UINT state = (pushed_ ? ODS_SELECTED : 0) | (focused() ? ODS_FOCUS : 0);
        DrawByParent(dc, client(), {window(), ODT_BUTTON, 0, state});
    }

    WPARAM check_ = BST_UNCHECKED;
    bool pushed_ = false;
    HANDLE image_ = 0;  // belongs to the caller
};

}  // namespace

const ControlClass buttonClass = DescribeControl<Button>("BUTTON");
