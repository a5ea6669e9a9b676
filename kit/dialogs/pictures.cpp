// Controls that show pictures.
#include <algorithm>

#include "kit/dialogs/busy_animation.h"
#include "kit/dialogs/choice_items.h"
#include "kit/dialogs/control_classes.h"
#include "kit/dialogs/dialog_engine.h"
#include "platform/drawing/gdi.h"
#include "platform/drawing/theme.h"
#include "platform/system/module.h"
#include "platform/system/text.h"
#include "platform/window/input.h"
#include "platform/window/painting.h"

namespace {

// "TotalOrientation,FEED" shows the bitmaps FEED1 to FEED8; each click steps to the next, and so does the space bar where
// its place in the dialog is a tab stop.
class SDKIconC final : public SDKCustCtrlC {
  public:
    using SDKCustCtrlC::SDKCustCtrlC;

  private:
    static constexpr LONG transparentStyle = 0x2;

    HWND CreateInner() override {
        const LONG extended = GetWindowLong(window_, GWL_EXSTYLE);
        isTransparent_ = extended & transparentStyle;
        SetWindowLong(window_, GWL_EXSTYLE, extended & ~transparentStyle);
        const DWORD middle = ~static_cast<DWORD>(GetWindowLong(window_, GWL_STYLE)) & SS_CENTERIMAGE;
        return MakeInner("STATIC", SS_BITMAP | SS_NOTIFY | SS_REALSIZEIMAGE | middle, 0, 0);
    }

    void ShowValue() override {
        std::string name = ToUpper(text_.second.value_or("") + tag_->GetFieldText(text_.mask));
        std::erase(name, ' ');
        if (name == shown_) return;
        const UINT flags = LR_LOADMAP3DCOLORS | (isTransparent_ ? LR_LOADTRANSPARENT : 0);
        SetImage(LoadImage(ThisModule(), name.c_str(), IMAGE_BITMAP, 0, 0, flags));
        shown_ = name;
    }
    void OnCreated() override {
        if (static_cast<DWORD>(GetWindowLong(window_, GWL_STYLE)) & WS_TABSTOP) WatchInner();
    }
    void OnDestroy() override { SetImage(0); }

    LRESULT OnInnerMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_GETDLGCODE) return tag_->GetChoice().GetCount() > 1 ? 0 : DLGC_STATIC;
        if (message == WM_KEYDOWN && wParam == VK_SPACE) return Activate(), 0;
        const LRESULT answer = SDKCustCtrlC::OnInnerMessage(message, wParam, lParam);
        if (message == WM_SETFOCUS || message == WM_KILLFOCUS) InvalidateRect(inner_, nullptr, TRUE);
        if (message == WM_PAINT && GetFocus() == inner_) ShowFocus();
        return answer;
    }

    void ShowFocus() const {
        RECT place;
        GetClientRect(inner_, &place);
        const HDC dc = GetDC(inner_);
        DrawFocus(dc, place);
        ReleaseDC(inner_, dc);
    }

    void SetImage(HANDLE image) const {
        const auto before = static_cast<HANDLE>(SendMessage(inner_, STM_SETIMAGE, IMAGE_BITMAP, image));
        if (before) DeleteObject(before);
    }

    void OnNotification(UINT code) override {
        if (code == STN_CLICKED || code == STN_DBLCLK) Activate();
    }

    void Activate() override {
        const auto item = FindValue(*tag_, text_.mask);
        if (!item) return;
        const auto step = [&] {
            const SDKChoiceBaseC choice = tag_->GetChoice();
            SetValueText(tag_->GetChoiceText(choice, (*item + 1) % choice.GetCount(), text_.mask));
        };
        Change(step, true);  // the focus stays where it is, so whoever has it must look too
    }

    std::string shown_;
    bool isTransparent_ = false;
};

class SDKAnimateC final : public SDKCustCtrlC {
  public:
    using SDKCustCtrlC::SDKCustCtrlC;

  private:
    void ParseText(const std::string&) override {}
    HWND CreateInner() override { return MakeInner(busyAnimationClass, 0, 0, 0); }
    void OnCreated() override { SendMessage(inner_, showFramesMessage, 0, 0); }
    bool CanChange() override { return true; }
};

// "7,DrawLamp": the driver's export draws it and answers its messages.
class SDKImageC final : public SDKCustCtrlC {
  public:
    using SDKCustCtrlC::SDKCustCtrlC;

  private:
    void ParseText(const std::string& text) override {
        number_ = LeadingNumber(text);
        const std::vector<std::string> items = SplitControlText(text, 2);
        if (items.size() > 1) function_ = FindExport<OwnerDrawFunction>(ThisModule(), items[1].c_str());
    }
    void OnCreated() override { Call(WM_CREATE, 0, 0); }
    void OnDestroy() override { Call(WM_DESTROY, 0, 0); }
    void Update() override { InvalidateRect(window_, nullptr, FALSE); }

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        const bool isTabStop = static_cast<DWORD>(GetWindowLong(window_, GWL_STYLE)) & WS_TABSTOP;
        if (message == WM_GETDLGCODE && !isTabStop) return DLGC_STATIC;  // arrow keys pass it by
        if (!function_) return DefWindowProc(window_, message, wParam, lParam);
        if (message == WM_LBUTTONDOWN) SetFocus(window_);
        const LRESULT answer = Call(message, wParam, lParam);
        return message == WM_LBUTTONDOWN ? 0 : answer;
    }

    // A window that isn't drawn counts as drawn: it would be asked for for ever, and so would a message about it come.
    LRESULT Call(UINT message, WPARAM wParam, LPARAM lParam) const {
        if (!function_) return 0;
        try {
            const LRESULT answer = function_(&driver_, number_, window_, message, wParam, lParam);
            if (message == WM_PAINT) ValidateRect(window_, nullptr);
            return answer;
        } catch (...) {
            ValidateRect(window_, nullptr);
            throw;
        }
    }

    int number_ = 0;
    OwnerDrawFunction* function_ = nullptr;
};

}  // namespace

const ControlFactory MakeIcon = MakeControl<SDKIconC>;
const ControlFactory MakeAnimate = MakeControl<SDKAnimateC>;
const ControlFactory MakeOwnerDraw = MakeControl<SDKImageC>;
