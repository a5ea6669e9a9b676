// Texts beside the other controls: labels, values that can't be changed, and links.
#include "kit/dialogs/control_classes.h"
#include "kit/dialogs/drawing.h"
#include "kit/module/module.h"
#include "platform/system/shell.h"
#include "platform/window/input.h"

namespace {

class SDKStaticC final : public SDKCustCtrlC {
  public:
    using SDKCustCtrlC::SDKCustCtrlC;

  private:
    HWND CreateInner() override { return MakeInner("STATIC", label_ ? 0 : SS_NOPREFIX); }

    // "#128" is a text of the string table, "#0" the kit's version, "Shadow?&Shadow:" the label of a setting.
    void ParseText(const std::string& text) override {
        if (text.starts_with('#')) {
            label_ = TextOfNumber(std::abs(LeadingNumber(std::string_view(text).substr(1))));
            return;
        }
        const std::size_t mark = text.find('?');
        text_.tag = text.substr(0, mark);
        if (mark != std::string::npos) label_ = text.substr(mark + 1);
    }

    std::string TextOfNumber(int number) const {
        if (number == 0) return SDKKitVersion();
        char text[128] = "";
        driver_.GetErrorText(-number, text);
        return text;
    }

    void OnCreated() override {
        if (!label_) return;
        const std::string label = Localised(*label_);
        SetTexts(DebugName("Tag#", "Tag[", "]").value_or(label), label);
    }
    void ShowValue() override {
        if (label_) return;
        const std::string value = tag_->GetFieldText(text_.mask);
        SetTexts(DebugName("Tag#", "Tag[", "]").value_or(value), value);
    }
    bool CanChange() override { return !tag_ || IsUsable(); }

    std::optional<std::string> label_;
};

class SDKHotLinkC final : public SDKCustCtrlC {
  public:
    using SDKCustCtrlC::SDKCustCtrlC;

  private:
    void ParseText(const std::string& text) override {
        const std::vector<std::string> items = SplitControlText(text, 2);
        text_.tag = items[0];
        if (items.size() > 1) target_ = items[1];
    }

    HWND CreateInner() override { return MakeInner("STATIC", SS_NOPREFIX); }
    void ShowValue() override { SetTexts(GetValueText(), GetValueText()); }

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override {
        switch (message) {
            case WM_SETFONT: SDKCustCtrlC::OnMessage(message, wParam, lParam); return Underline(), 0;
            case WM_CTLCOLORSTATIC: {
                const LRESULT ground = SDKCustCtrlC::OnMessage(message, wParam, lParam);
                if (IsWindowEnabled(inner_)) SetTextColor(static_cast<HDC>(wParam), RGB(0, 0, 128));
                return ground;
            }
            case WM_SETCURSOR: return SetCursor(LoadCursor(0, IDC_HAND)), TRUE;
            case WM_LBUTTONDOWN:
                if (!target_.empty())
                    ShellExecute(window_, "open", target_.c_str(), nullptr, nullptr, SW_SHOWNORMAL);
                return 0;
            default: return SDKCustCtrlC::OnMessage(message, wParam, lParam);
        }
    }

    void Underline() {
        LOGFONT font;
        if (underlined_ || !GetObject(font_, sizeof(font), &font)) return;
        font.lfUnderline = TRUE;
        underlined_ = GdiObject(CreateFontIndirect(&font));
        SendMessage(inner_, WM_SETFONT, underlined_, TRUE);
    }

    std::string target_;
    GdiObject underlined_;
};

}  // namespace

const ControlFactory MakeStatic = MakeControl<SDKStaticC>;
const ControlFactory MakeHotLink = MakeControl<SDKHotLinkC>;
