// The base of all controls that show a setting in a dialog.
//
// A control is two windows: an outer one of the kit's own class, which the dialog template names, and a
// standard control that fills it. The outer one's text says which setting it shows (control_text.h). A class
// states what is special about it and nothing else:
//
//     class SDKRadioC final : public SDKCustCtrlC {
//         using SDKCustCtrlC::SDKCustCtrlC;
//         HWND CreateInner() override { return MakeInner("BUTTON", BS_AUTORADIOBUTTON); }
//         void ShowValue() override { SendMessage(inner_, BM_SETCHECK, GetValueText() == text_.second, 0); }
//         void Activate() override { Change([this] { SetValueText(*text_.second); }); }
//     };
//     const ControlFactory MakeRadio = MakeControl<SDKRadioC>;
//
// and gets a row in the table of control_classes.cpp.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "kit/dialogs/control_text.h"
#include "kit/driver/driver.h"
#include "platform/controls/controls.h"
#include "platform/window/message.h"
#include "platform/window/window.h"

struct ControlOrigin {
    HWND window;  // the outer one
    SDKDriverBaseC& driver;
};

class SDKCustCtrlC : public BoundControl {
  public:
    explicit SDKCustCtrlC(const ControlOrigin& origin) : window_(origin.window), driver_(origin.driver) {}
    virtual ~SDKCustCtrlC() = default;
    SDKCustCtrlC(const SDKCustCtrlC&) = delete;
    SDKCustCtrlC& operator=(const SDKCustCtrlC&) = delete;

    // Brings the control in line with its setting: shown, usable, and with its value. Runs whenever any
    // setting has changed. The companions of the setting, its label for example, follow.
    void Update() override;
    SDKTagBaseC* GetHelpTag(HWND window) override { return Owns(window) ? tag_ : nullptr; }

    virtual void Activate() {}                           // it was clicked
    virtual bool IsPushButton() const { return false; }  // Enter clicks it in place of OK
    // Stores what was typed. False: it can't be stored, and the user knows why.
    virtual bool Commit() { return true; }

    // For check_driver: what its text or its setting's row lacks, though the dialog opens. "": nothing.
    virtual std::string FindFault() const;

    bool Owns(HWND window) const { return window == window_ || IsChild(window_, window); }
    HWND Window() const { return window_; }
    const ControlText& Text() const { return text_; }

    // The window procedure of all control classes.
    static LRESULT SubclassWndProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

  protected:
    // ---- What a class gives, in the order in which it is called

    virtual void ParseText(const std::string& text) { text_ = ParseControlText(text); }
    virtual HWND CreateInner() { return window_; }  // left out: it draws itself in the outer window
    virtual void OnCreated() {}                     // the setting is known; Update comes next
    virtual void ShowValue() {}                     // only while the setting is visible
    virtual bool CanChange() { return IsUsable(); }
    virtual void OnNotification(UINT code);  // from the inner window; left out: Activate at a click
    virtual void OnDestroy() {}
    // Messages of the outer window and, after WatchInner, those that the inner one would get. Both hand on to
    // the base what isn't their own.
    virtual LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam);
    virtual LRESULT OnInnerMessage(UINT message, WPARAM wParam, LPARAM lParam);

    // ---- What it may call

    // A standard control that fills the outer window and has its number. It takes the template's own styles
    // of its kind too, unless `fromTemplate` says which.
    HWND MakeInner(const char* className, DWORD style, DWORD extendedStyle = 0,
                   DWORD fromTemplate = 0xFFFF) const;

    void WatchInner();

    // Changes settings and brings all controls in line. What goes wrong is shown to the user and undone.
    bool Change(const std::function<void()>& change, bool whole = false);

    bool IsUsable();  // the setting can be changed now
    void Show(bool visible, bool enabled) const;
    void ShowCompanions(bool visible) const;

    std::string GetValueText() const { return tag_->GetValueText(0, text_.mask); }
    void SetValueText(const std::string& text) const { tag_->SetValueText(text, text_.mask); }

    // In place of a label while the user wants to know the settings: ("Tag#", "tag[", "]") gives "Tag#257" or
    // "tag[Mode]". Nothing otherwise.
    std::optional<std::string> DebugName(const char* beforeId, const char* beforeName,
                                         const char* afterName) const;
    void SetTexts(const std::string& inner, const std::string& outer) const;  // the outer has the access key

    const HWND window_;
    HWND inner_ = 0;
    HFONT font_ = 0;
    SDKDriverBaseC& driver_;
    SDKTagBaseC* tag_ = nullptr;  // null: the text names none
    ControlText text_;

  private:
    static LRESULT Create(HWND window);
    static LRESULT InnerProc(HWND inner, UINT message, WPARAM wParam, LPARAM lParam);
    static std::shared_ptr<SDKCustCtrlC> Find(HWND window);
    bool BindTag();
    void End();

    std::shared_ptr<SDKCustCtrlC> self_;  // until its window is destroyed
    WNDPROC innerProcedure_ = nullptr;    // the inner window's own, while we watch it
};
