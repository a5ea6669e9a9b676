// The button at the end of an edit from which a slider drops down.
#include "kit/dialogs/control_classes.h"
#include "kit/dialogs/dialog_engine.h"
#include "platform/controls/common_controls.h"
#include "platform/drawing/gdi.h"
#include "platform/window/input.h"
#include "platform/window/painting.h"

namespace {

class SDKEditSliderC final : public SDKCustCtrlC {
  public:
    using SDKCustCtrlC::SDKCustCtrlC;

  private:
    // Its text is that of the edit: "Brightness,<combo:20>", the number is the length of the slider's thumb.
    void ParseText(const std::string& text) override {
        text_ = ParseControlText(text);
        if (const int length = LeadingNumber(FindMarkup(text, "combo").value_or("")); length > 0)
            thumb_ = length;
        sliderText_ = text.substr(0, text.find(',')) + ",,," + std::to_string(thumb_);
    }

    HWND CreateInner() override { return MakeInner("BUTTON", BS_OWNERDRAW, 0, 0); }

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_DRAWITEM) return Draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)), TRUE;
        if (message == WM_COMMAND && lParam == 0) return Activate(), 0;  // the edit asks for it
        return SDKCustCtrlC::OnMessage(message, wParam, lParam);
    }

    static void Draw(const DRAWITEMSTRUCT& item) {
        RECT area = item.rcItem;
        const UINT pushed = item.itemState & ODS_SELECTED ? DFCS_PUSHED : 0;
        const UINT inactive = item.itemState & ODS_DISABLED ? DFCS_INACTIVE : 0;
        DrawFrameControl(item.hDC, &area, DFC_SCROLL, DFCS_SCROLLCOMBOBOX | pushed | inactive);
    }

    void Activate() override {
        if (!IsUsable()) return;
        RECT edit;
        GetWindowRect(GetParent(window_), &edit);
        const int height = thumb_ + 4 * GetSystemMetrics(SM_CXEDGE) + 1;
        SetFocus(GetParent(window_));
        currentDriver = &driver_;
        CreateWindowEx(WS_EX_CLIENTEDGE | WS_EX_WINDOWEDGE, "SDKHSlider", sliderText_.c_str(),
                       WS_POPUP | WS_VISIBLE | TBS_BOTH | TBS_NOTICKS, edit.left, edit.bottom,
                       edit.right - edit.left, height, window_, 0, ThisModule(), nullptr);
    }

    int thumb_ = 16;
    std::string sliderText_;
};

}  // namespace

const ControlFactory MakeEditSlider = MakeControl<SDKEditSliderC>;
