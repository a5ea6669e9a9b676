// Buttons that open a dialog or a property sheet, call a function of the driver, or scan a preview.
#include "kit/dialogs/control_classes.h"
#include "kit/dialogs/dialog_engine.h"
#include "kit/dialogs/drawing.h"
#include "platform/system/module.h"
#include "platform/window/input.h"

namespace {

// Turns a control's text into a push button and does what its first item says. ParseText splits
// the text into action, label and the setting's name, OnCreated puts the label on the button, and
// Activate opens the dialog or property sheet, calls the exported function or asks the application
// for a preview. CanChange decides whether the button can be used: it follows its setting if it
// has one, and the base class otherwise bars it only during a scan. Each Activate takes the focus
// to the inner button before it does anything else.
class ActionButton : public SDKCustCtrlC {
  protected:
    using SDKCustCtrlC::SDKCustCtrlC;

    HWND CreateInner() override { return MakeInner("BUTTON", BS_PUSHBUTTON, 0, 0); }
    bool IsPushButton() const override { return true; }
    bool CanChange() override { return tag_ ? IsUsable() : !driver_.IsScanning(); }

    // `items` are those of the control's text, the label second.
    void ReadItems(std::vector<std::string> items, std::size_t tagItem) {
        // Missing items become empty strings, so the fixed indices up to 3 stay valid however
        // short the text is.
        items.resize(std::max<std::size_t>(4, items.size()));
        action_ = items[0];
        label_ = items[1];
        text_.tag = items[tagItem];
    }

    void OnCreated() override {
        // A button without a label shows the name of its action.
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
        // Only a third item of exactly "1" restricts the button.
        isRestricted_ = items.size() == 3 && items[2] == "1";
    }

    void Update() override {
        // A restricted button shows only if the driver's dialogs have this flag. Otherwise it and
        // its companions are hidden, and the base class's Update is left out.
        if (!isRestricted_ || driver_.State().dialogFlags & DialogShowsRestricted)
            return ActionButton::Update();
        Show(false, false);
        ShowCompanions(false);
    }
    // Unlike the base class this doesn't ask whether the driver is scanning, so a button without a
    // setting works even then, as long as it names a dialog.
    bool CanChange() override { return !action_.empty() && (!tag_ || IsUsable()); }

    std::string FindFault() const override {
        // Looks for the name that DialogVariant makes of the action, not for the action as
        // written. An empty action is no fault; CanChange merely keeps such a button from being
        // used.
        if (action_.empty() || FindDialog(ThisModule(), DialogVariant(driver_, action_).c_str())) return "";
        return "\"" + label_ + "\" opens " + action_ + ", which the driver's resource script doesn't have";
    }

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
        // Without a fourth item the default caption stays.
        if (items.size() == 4) caption_ = items[3];
    }
    bool CanChange() override { return !action_.empty() && (!tag_ || IsUsable()); }

    void Activate() override {
        SetFocus(inner_);
        // The sheet gets the dialog as its window, not the button.
        RunPropertySheet(driver_, GetParent(window_), action_, Localised(caption_));
    }

    std::string caption_ = "Properties for %s";
};

// "SDKDefaultFunc,&Default,Tag". With BS_BITMAP the label names a picture.
class SDKPushFuncC final : public ActionButton {
  public:
    using ActionButton::ActionButton;

  private:
    void ParseText(const std::string& text) override {
        ReadItems(SplitControlText(text, 3), 2);
        // Looked up once, here. If nothing of that name is exported the pointer stays null, which
        // CanChange and FindFault both rely on.
        function_ = FindExport<DialogCallback>(ThisModule(), action_.c_str());
    }
    HWND CreateInner() override { return MakeInner("BUTTON", BS_PUSHBUTTON, 0, BS_BITMAP); }

    void OnCreated() override {
        // The style of the outer window decides. With BS_BITMAP the base class's OnCreated is
        // skipped, as the label is then a resource name and no text to show.
        if (!(GetWindowLong(window_, GWL_STYLE) & static_cast<LONG>(BS_BITMAP)))
            return ActionButton::OnCreated();
        // Sizes of 0 without LR_DEFAULTSIZE load the picture as large as it is. A button doesn't
        // take over the image it is given, so `picture_` has to keep it for as long as the control
        // lives.
        picture_ = GdiObject(LoadImage(ThisModule(), label_.c_str(), IMAGE_BITMAP, 0, 0,
                                       LR_LOADMAP3DCOLORS | LR_LOADTRANSPARENT));
        SendMessage(inner_, BM_SETIMAGE, IMAGE_BITMAP, picture_);
    }
    bool CanChange() override { return function_ && ActionButton::CanChange(); }
    std::string FindFault() const override {
        if (function_) return "";
        return "\"" + label_ + "\" calls " + action_ + ", which the driver's ModuleExports don't have";
    }

    void Activate() override {
        SetFocus(inner_);
        const auto call = [this] {
            // A negative result is an error code and leaves the call as an exception. Zero and
            // above count as success.
            if (const LRESULT result = function_(&driver_, static_cast<LPARAM>(window_)); result < 0)
                throw static_cast<int>(result);
        };
        Change(call, true);
    }

    DialogCallback* function_ = nullptr;
    GdiObject picture_;
};

// "0,&Scan": the application scans a preview with that number. Where it scans none, there is no button.
class SDKPreviewButtonC final : public ActionButton {
  public:
    using ActionButton::ActionButton;

  private:
    using PreviewCallback = ResultWord(SDKHandleBlock*, HWND button, int number);

    // This button has no setting, so it fills action and label itself instead of calling
    // ReadItems.
    void ParseText(const std::string& text) override {
        const std::vector<std::string> items = SplitControlText(text, 2);
        action_ = items[0];
        if (items.size() > 1) label_ = items[1];
    }
    // The callback is looked up anew at each update, so the button can come and go with it.
    void Update() override { Show(FindCallback(), FindCallback()); }

    PreviewCallback* FindCallback() const {
        SDKTagBaseC* callback = driver_.FindTagByName("PreviewCallback");
        // The setting carries the function's address as a number; 0 becomes a null pointer and
        // means that there is none.
        return callback ? reinterpret_cast<PreviewCallback*>(callback->GetLong()) : nullptr;
    }

    void Activate() override {
        SetFocus(inner_);
        PreviewCallback* callback = FindCallback();
        if (!callback) return;
        Attempt(driver_, [&] {
            const ResultWord result = callback(driver_.block, window_, LeadingNumber(action_));
            if (result < 0) throw result;
        });
        // Counted up before the controls update, so that they already find the new number.
        ++driver_.previewChange;
        driver_.UpdateControls(true);
    }
};

}  // namespace

const ControlFactory MakePushDlg = MakeControl<SDKPushDlgC>;
const ControlFactory MakePushProperties = MakeControl<SDKPushPropertiesC>;
const ControlFactory MakePushFunc = MakeControl<SDKPushFuncC>;
const ControlFactory MakePreviewButton = MakeControl<SDKPreviewButtonC>;
