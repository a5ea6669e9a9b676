// Buttons that stand for one value of a setting: "ScanAhead,1,Scan &ahead".
#include "kit/dialogs/choice_items.h"
#include "kit/dialogs/control_classes.h"
#include "platform/window/input.h"

namespace {

// Each button carries one value of a setting and writes it when activated. OnCreated takes value
// and label from the control's text, and IsChosen compares that value with the setting's current
// text, so value_ must be filled before anything is shown. Check boxes switch between their value
// and another choice, while radio and push buttons just set theirs. All of them write inside
// Change. Radio buttons also look at their neighbours to decide which one Tab stops at.
class ValueButton : public SDKCustCtrlC {
  protected:
    using SDKCustCtrlC::SDKCustCtrlC;

    void OnCreated() override {
        value_ = Localised(text_.second.value_or(""));
        // Without a third part the value labels the button: "ScanAhead,1,Scan &ahead" shows "Scan
        // &ahead".
        const std::string label = text_.third ? Localised(*text_.third) : value_;
        const auto name = DebugName("Tag#", "[", "]");
        SetTexts(name ? *name + "  Val=" + value_ : label, label);
    }
    // The setting may be usable and still not allow this value, so buttons of one group can differ
    // here.
    bool CanChange() override { return IsUsable() && IsValueAllowed(*tag_, value_, text_.mask); }
    bool IsChosen() const { return GetValueText() == value_; }

    std::string value_;
};

class SDKCheckBoxC final : public ValueButton {
  public:
    using ValueButton::ValueButton;

  private:
    static constexpr UINT toggleMessage = WM_USER + 5;

    // BS_CHECKBOX doesn't flip its own mark on a click; the mark comes from ShowValue and thus
    // from the setting.
    HWND CreateInner() override { return MakeInner("BUTTON", BS_CHECKBOX); }
    void ShowValue() override { SendMessage(inner_, BM_SETCHECK, IsChosen(), 0); }

    void Activate() override {
        // With the choices "0" and "1" and the button's value "1", a chosen box writes "0" and any
        // other state writes "1".
        Change([this] { SetValueText(IsChosen() ? FindOther() : value_); });
    }

    // The first choice beside the button's own; that one again when there is no other.
    std::string FindOther() const {
        const SDKChoiceBaseC choice = tag_->GetChoice();
        for (int item = 0, count = choice.GetCount(); item < count; ++item) {
            const std::string text = tag_->GetChoiceText(choice, item, text_.mask);
            if (text != value_) return text;
        }
        return value_;
    }

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message != toggleMessage) return SDKCustCtrlC::OnMessage(message, wParam, lParam);
        // A sent message reaches disabled windows too, unlike a click. The answer is TRUE either
        // way and doesn't tell whether anything changed.
        if (IsWindowEnabled(window_)) Activate();
        return TRUE;
    }
};

class SDKRadioC final : public ValueButton {
  public:
    using ValueButton::ValueButton;

  private:
    HWND CreateInner() override { return MakeInner("BUTTON", BS_AUTORADIOBUTTON, 0, 0xBF20); }

    void ShowValue() override {
        SendMessage(inner_, BM_SETCHECK, IsChosen(), 0);
        const DWORD style = static_cast<DWORD>(GetWindowLong(window_, GWL_STYLE)) & ~WS_TABSTOP;
        // Each button sets only its own tab stop, so the whole group has to be updated when the
        // value moves.
        SetWindowLong(window_, GWL_STYLE, static_cast<LONG>(style | (IsEntrance() ? WS_TABSTOP : 0)));
    }

    // Tab enters a group at its chosen button, or at the first when none is.
    bool IsEntrance() {
        const SDKRadioC* entrance = nullptr;
        for (BoundControl* control : driver_.GetControls()) {  // the last one of the dialog comes first
            auto* radio = dynamic_cast<SDKRadioC*>(control);
            // A group is the radio buttons of one setting under the same parent window.
            if (!radio || radio->tag_ != tag_ || GetParent(radio->window_) != GetParent(window_)) continue;
            // A button that can't change is no entrance, even if it is the chosen one.
            if (!radio->CanChange()) continue;
            if (radio->IsChosen()) return radio == this;
            // Overwritten on each pass: buttons A, B, C are visited as C, B, A, so A remains when
            // none is chosen.
            entrance = radio;
        }
        return entrance == this;
    }

    void Activate() override {
        SetFocus(inner_);
        Change([this] { SetValueText(value_); });
    }
};

class SDKPushButtonC final : public ValueButton {
  public:
    using ValueButton::ValueButton;

  private:
    HWND CreateInner() override { return MakeInner("BUTTON", BS_PUSHBUTTON, 0, 0); }
    bool IsPushButton() const override { return true; }
    void Activate() override {
        SetFocus(inner_);
        // Pressing again writes the same value; nothing is toggled.
        Change([this] { SetValueText(value_); });
    }
};

}  // namespace

const ControlFactory MakeCheckBox = MakeControl<SDKCheckBoxC>;
const ControlFactory MakeRadio = MakeControl<SDKRadioC>;
const ControlFactory MakePushButton = MakeControl<SDKPushButtonC>;
