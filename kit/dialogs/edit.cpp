// A value to type. Arrows step through the choices, a slider drops down from the field.
#include <algorithm>

#include "kit/dialogs/choice_items.h"
#include "kit/dialogs/control_classes.h"
#include "platform/controls/common_controls.h"
#include "platform/system/sound.h"
#include "platform/system/text.h"
#include "platform/window/input.h"
#include "platform/window/painting.h"

namespace {

class SDKEditC final : public SDKCustCtrlC {
  public:
    using SDKCustCtrlC::SDKCustCtrlC;

  private:
    void ParseText(const std::string& text) override {
        SDKCustCtrlC::ParseText(text);
        limit_ = FindMarkup(text, "limit");
        hasArrows_ = FindMarkup(text, "spin").has_value();
        hasSlider_ = FindMarkup(text, "combo").has_value();
        storesEachKey_ = text_.second == "1";
    }

    HWND CreateInner() override { return MakeInner("EDIT", ES_AUTOHSCROLL, WS_EX_CLIENTEDGE); }

    void OnCreated() override {
        const auto make = [&](const char* className, const std::string& text, DWORD style) {
            return CreateWindow(className, text.c_str(), WS_CHILD | WS_VISIBLE | style, 0, 0, 0, 0, window_,
                                0, ThisModule(), nullptr);
        };
        if (hasArrows_) arrows_ = make("msctls_updown32", "", UDS_ARROWKEYS | UDS_NOTHOUSANDS);
        if (arrows_) SendMessage(arrows_, UDM_SETBUDDY, inner_, 0);
        if (hasSlider_) slider_ = make("SDKEditSlider", WindowText(window_), 0);
        WatchInner();
        Arrange();
        SetTextLimit();
    }

    void Arrange() const {
        RECT area;
        GetClientRect(window_, &area);
        const int button = GetSystemMetrics(SM_CXVSCROLL);
        for (const HWND beside : {slider_, arrows_}) {
            if (!beside) continue;
            area.right -= button;
            MoveWindow(beside, area.right, 0, button, area.bottom, TRUE);
        }
        MoveWindow(inner_, 0, 0, area.right, area.bottom, TRUE);
    }

    // "<limit:4>" says how many characters there may be, "<limit>" leaves it to the largest value.
    void SetTextLimit() const {
        if (!limit_ || !tag_) return;
        const int given = LeadingNumber(*limit_);
        SendMessage(inner_, EM_LIMITTEXT, static_cast<WPARAM>(given > 0 ? given : LongestValue()), 0);
    }

    int LongestValue() const {
        constexpr int whenUnknown = 80;
        const SDKChoiceBaseC choice = tag_->GetChoice();
        if (tag_->GetType() == TypeAscii || choice.IsAny()) return whenUnknown;
        const auto length = [&](int item) {
            return tag_->GetType() == TypeRational
                       ? std::to_string(choice.GetLongItem(item)).size()
                       : Widen(tag_->GetChoiceText(choice, item, text_.mask)).size();
        };
        const std::size_t fraction = tag_->GetType() == TypeRational ? std::size(".000") - 1 : 0;
        return static_cast<int>(std::max(length(RangeMinimum), length(RangeMaximum)) + fraction);
    }

    // What the user is typing stays as it is.
    void ShowValue() override {
        const bool rewrites = std::exchange(rewrites_, false);
        if (rewrites || GetFocus() != inner_) {
            const std::string value = tag_->GetFieldText(text_.mask);
            SetTexts(value, value);
            isChanged_ = false;
        }
        if (rewrites) SendMessage(inner_, EM_SETSEL, 0, -1);  // typing replaces it
        if (arrows_) SendMessage(arrows_, UDM_SETRANGE32, 0, std::max(tag_->GetChoice().GetCount() - 1, 1));
        if (arrows_) EnableWindow(arrows_, CanChange());
    }

    void OnNotification(UINT code) override {
        switch (code) {
            case EN_SETFOCUS:
                SendMessage(inner_, EM_SETSEL, 0, -1);
                SetTextLimit();
                return;
            case EN_CHANGE: isChanged_ = true; return;
            case EN_UPDATE:
                if (storesEachKey_ && tag_ && GetFocus() == inner_) Store();
                return;
            case EN_KILLFOCUS: Commit(); return;
            default: return;
        }
    }

    bool Commit() override {
        if (!tag_ || !isChanged_) return true;
        rewrites_ = true;
        const std::string typed = WindowText(inner_);
        if (Store() && ReadTyped(*tag_, typed) && IsSameNumber(typed, GetValueText())) return true;
        MessageBeep(0);  // the user sees what the setting has instead
        return false;
    }

    bool Store() {
        isChanged_ = false;
        return Change([this] {
            if (const auto value = ReadTyped(*tag_, WindowText(inner_))) SetValueText(*value);
        });
    }

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_SIZE) return Arrange(), 0;
        if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(lParam)->code == UDN_DELTAPOS) {
            Step(reinterpret_cast<const NMUPDOWN*>(lParam)->iDelta);
            return TRUE;  // the arrows don't count themselves
        }
        return SDKCustCtrlC::OnMessage(message, wParam, lParam);
    }

    void Step(int distance) {
        if (!CanChange() || !Commit()) return;
        const int count = tag_->GetChoice().GetCount(), item = FindValue(*tag_, text_.mask).value_or(0);
        const int next = std::clamp(item + distance, 0, count - 1);
        if (next == item) {
            MessageBeep(0);
            return;
        }
        rewrites_ = true;
        Change([&] { SetValueText(tag_->GetChoiceText(next, text_.mask)); }, true);
    }

    LRESULT OnInnerMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (!slider_ || message != WM_SYSKEYDOWN || wParam != VK_DOWN)
            return SDKCustCtrlC::OnInnerMessage(message, wParam, lParam);
        return SendMessage(slider_, WM_COMMAND, 0, 0);
    }

    std::optional<std::string> limit_;
    bool hasArrows_ = false;
    bool hasSlider_ = false;
    bool storesEachKey_ = false;
    HWND arrows_ = 0;
    HWND slider_ = 0;
    bool isChanged_ = false;
    bool rewrites_ = false;  // the next update shows the value although the user is in the field
};

}  // namespace

const ControlFactory MakeEdit = MakeControl<SDKEditC>;
