// Choices that drop down. With limits in its text ("%9600%XResolution%25") it lists a part of them, and any
// other can be typed.
#include "kit/dialogs/choice_list.h"
#include "kit/dialogs/control_classes.h"
#include "platform/system/sound.h"

namespace {

class SDKComboBoxC final : public ChoiceListControl {
  public:
    explicit SDKComboBoxC(const ControlOrigin& origin) : ChoiceListControl(origin, messages) {}

  private:
    static constexpr Messages messages{CB_RESETCONTENT, CB_ADDSTRING, CB_FINDSTRINGEXACT, CB_GETCURSEL,
                                       CB_SETCURSEL,    CB_GETLBTEXT, CB_GETLBTEXTLEN};
    static constexpr int listHeight = 150;

    bool CanType() const { return text_.divisorsOf || text_.multiplesOf; }

    HWND CreateInner() override {
        return MakeInner("COMBOBOX", (CanType() ? CBS_DROPDOWN : CBS_DROPDOWNLIST) | WS_VSCROLL, 0, CBS_SORT);
    }

    // While the list is down the user is choosing.
    void Update() override {
        if (!isOpen_) SDKCustCtrlC::Update();
    }
    void ShowValue() override {
        if (driver_.IsWholeUpdate() || !isTyped_) Refresh();
    }
    void ShowUnlisted(const std::string& value) override {
        SetWindowText(inner_, value.c_str());
        isTyped_ = false;  // by the user
    }

    // "PageSize,1" is there to choose only while there are two items or more.
    bool CanChange() override {
        const bool needsMore = !CanType() && text_.second && text_.second->starts_with('1');
        return IsUsable() && (!needsMore || GetCount() > 1);
    }

    void OnNotification(UINT code) override {
        if (!tag_) return;
        switch (code) {
            case CBN_SETFOCUS:
                isTyped_ = false;
                Ask(CB_SETEDITSEL, 0, MAKELPARAM(0, 0xFFFF));  // all of it
                return;
            case CBN_EDITCHANGE: isTyped_ = true; return;
            case CBN_KILLFOCUS: Commit(); return;
            case CBN_DROPDOWN:
                Commit();
                Fill();
                isOpen_ = true;
                return;
            case CBN_SELENDOK:
            case CBN_CLOSEUP:
                isOpen_ = false;
                if (Ask(CB_GETCURSEL) >= 0) isTyped_ = false;
                StoreChosen();
                return;
            default: return;
        }
    }

    bool Commit() override {
        if (!CanType() || !std::exchange(isTyped_, false)) return true;
        const std::string typed = WindowText(inner_);
        const auto value = ReadTyped(*tag_, typed);
        const bool isStored = Change([&] {
            if (value) tag_->SetValueText(*value);
        });
        Refresh();
        if (isStored && value && IsSameNumber(typed, GetValueText())) return true;
        Ask(CB_SETEDITSEL, 0, MAKELPARAM(0, 0xFFFF));
        MessageBeep(0);  // the user sees what the setting has instead
        return false;
    }

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        const LRESULT answer = message == WM_SIZE ? 0 : ChoiceListControl::OnMessage(message, wParam, lParam);
        if (message == WM_SIZE || message == WM_SETFONT) FitHeight();
        return answer;
    }

    // The closed box is as high as its font wants it, whatever the template says.
    void FitHeight() const {
        RECT outer, inner;
        GetWindowRect(window_, &outer);
        const int width = outer.right - outer.left;
        MoveWindow(inner_, 0, 0, width, listHeight, TRUE);
        GetWindowRect(inner_, &inner);
        const int height = inner.bottom - inner.top;
        if (height == outer.bottom - outer.top) return;
        SetWindowPos(window_, 0, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    }

    bool isOpen_ = false;
    bool isTyped_ = false;
};

}  // namespace

const ControlFactory MakeComboBox = MakeControl<SDKComboBoxC>;
