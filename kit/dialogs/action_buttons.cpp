// Buttons that do something: open a dialog or a property sheet, call a function of the driver, or scan a
// preview.
#include "kit/dialogs/control.h"
#include "kit/dialogs/dialog_engine.h"
#include "platform/drawing/gdi.h"
#include "platform/system/module.h"
#include "platform/window/input.h"

namespace {

class ActionButton : public SDKCustCtrlC {
  protected:
    using SDKCustCtrlC::SDKCustCtrlC;

    HWND CreateInner() override { return MakeInner("BUTTON", BS_PUSHBUTTON, 0, 0); }
    bool IsPushButton() const override { return true; }
    bool CanChange() override { return tag_ ? IsUsable() : !driver_.IsScanning(); }

    // `items` are those of the control's text, the label second.
    void ReadItems(std::vector<std::string> items, std::size_t tagItem) {
        items.resize(std::max<std::size_t>(4, items.size()));
        action_ = items[0];
        label_ = items[1];
        text_.tag = items[tagItem];
    }

    void OnCreated() override {
        const std::string label = Localised(label_.empty() ? action_ : label_);
        SetTexts(DebugName("Tag#", "tag[", "]").value_or(label), label);
    }

    std::string action_;  // the first item: what the button is for
    std::string label_;
};

// "MOREDIALOG,M&ore...,1,Tag"
class SDKPushDlgC final : public ActionButton {
  public:
    using ActionButton::ActionButton;

  private:
    void ParseText(const std::string& text) override {
        ReadItems(SplitControlText(text, 4), 3);
        const std::vector<std::string> items = SplitControlText(text, 3);
        isRestricted_ = items.size() == 3 && items[2] == "1";
    }

    void Update() override {
        if (!isRestricted_ || driver_.State().dialogFlags & DialogShowsRestricted)
            return ActionButton::Update();
        Show(false, false);
    }
    bool CanChange() override { return !action_.empty() && (!tag_ || IsUsable()); }

    void Activate() override {
        SetFocus(inner_);
        driver_.RunInnerDialog(window_, action_);
    }

    bool isRestricted_ = false;
};

// "PPG_ONE|PPG_TWO,&Label,Tag,Properties for %s"
class SDKPushPropertiesC final : public ActionButton {
  public:
    using ActionButton::ActionButton;

  private:
    void ParseText(const std::string& text) override {
        const std::vector<std::string> items = SplitControlText(text, 4);
        ReadItems(items, 2);
        if (items.size() == 4) caption_ = items[3];
    }
    bool CanChange() override { return !action_.empty() && (!tag_ || IsUsable()); }

    void Activate() override {
        SetFocus(inner_);
        RunPropertySheet(driver_, GetParent(window_), action_, Localised(caption_));
    }

    std::string caption_ = "Properties for %s";
};

// "SDKDefaultFunc,&Default,Tag". With BS_BITMAP the label names a picture.
class SDKPushFuncC final : public ActionButton {
  public:
    using ActionButton::ActionButton;

  private:
    using ButtonFunction = LRESULT(SDKDriverBaseC*, LPARAM window);

    void ParseText(const std::string& text) override {
        ReadItems(SplitControlText(text, 3), 2);
        function_ = FindExport<ButtonFunction>(ThisModule(), action_.c_str());
    }
    HWND CreateInner() override { return MakeInner("BUTTON", BS_PUSHBUTTON, 0, BS_BITMAP); }

    void OnCreated() override {
        if (!(GetWindowLong(window_, GWL_STYLE) & static_cast<LONG>(BS_BITMAP)))
            return ActionButton::OnCreated();
        picture_ = LoadImage(ThisModule(), label_.c_str(), IMAGE_BITMAP, 0, 0,
                             LR_LOADMAP3DCOLORS | LR_LOADTRANSPARENT);
        SendMessage(inner_, BM_SETIMAGE, IMAGE_BITMAP, picture_);
    }
    void OnDestroy() override {
        if (picture_) DeleteObject(picture_);
    }
    bool CanChange() override { return function_ && ActionButton::CanChange(); }

    void Activate() override {
        SetFocus(inner_);
        Change([this] { function_(&driver_, static_cast<LPARAM>(window_)); }, true);
    }

    ButtonFunction* function_ = nullptr;
    HANDLE picture_ = 0;
};

// "0,&Scan": the application scans a preview with that number.
class SDKPreviewButtonC final : public ActionButton {
  public:
    using ActionButton::ActionButton;

  private:
    using PreviewCallback = ResultWord(SDKHandleBlock*, HWND button, int number);

    void ParseText(const std::string& text) override {
        const std::vector<std::string> items = SplitControlText(text, 2);
        action_ = items[0];
        if (items.size() > 1) label_ = items[1];
    }
    bool CanChange() override { return true; }

    void Activate() override {
        SetFocus(inner_);
        auto* callback =
            reinterpret_cast<PreviewCallback*>(driver_.GetTagByName("PreviewCallback").GetLong());
        if (!callback) return;
        if (const ResultWord result = callback(driver_.block, window_, LeadingNumber(action_)); result < 0)
            ShowError(result);
        driver_.previewIsOld = true;
        driver_.UpdateControls(true);
    }
};

}  // namespace

std::shared_ptr<SDKCustCtrlC> MakePushDlg(const ControlOrigin& origin) {
    return std::make_shared<SDKPushDlgC>(origin);
}
std::shared_ptr<SDKCustCtrlC> MakePushProperties(const ControlOrigin& origin) {
    return std::make_shared<SDKPushPropertiesC>(origin);
}
std::shared_ptr<SDKCustCtrlC> MakePushFunc(const ControlOrigin& origin) {
    return std::make_shared<SDKPushFuncC>(origin);
}
std::shared_ptr<SDKCustCtrlC> MakePreviewButton(const ControlOrigin& origin) {
    return std::make_shared<SDKPreviewButtonC>(origin);
}
