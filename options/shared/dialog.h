// A dialog of an option library: a window of its own, or a page of a sheet. A table says which control shows which value;
// the rest of a class is what happens when somebody changes one.
//
//     class PaperPage final : public OptionDialog {
//       public:
//         explicit PaperPage(Paper& paper) : OptionDialog(1003) {
//             Bind({{16025, &paper.hasLengthCheck}, {16010, &paper.thickness}, {16011, &paper.name}});
//         }
//
//       private:
//         void OnChange(int) override { Enable(16010, ...); }
//     };
//
// Boxes show a bool or a number that isn't 0; lists show a number as their line; fields show numbers and texts.
#pragma once

#include <string>
#include <variant>
#include <vector>

#include "platform/controls/controls.h"
#include "platform/dialogs/property_sheet.h"

class OptionDialog {
    const UINT number_;  // of its template

  public:
    explicit OptionDialog(UINT number) : number_(number) {}
    virtual ~OptionDialog();  // a window that outlives it is empty from then on
    OptionDialog(const OptionDialog&) = delete;
    OptionDialog& operator=(const OptionDialog&) = delete;

    INT_PTR Run(HWND owner);  // what Close was given; -1 when it can't be shown
    bool Open(HWND owner);    // goes on at once
    void Close(INT_PTR result);

    // For a sheet of ours or of the host. A sheet that opens the page after this object has gone shows nothing there.
    PROPSHEETPAGE MakePage();
    // What the sheet has taken over. Pages that nobody has opened count, too.
    bool IsApplied() const { return isApplied_; }
    void AwaitApply() { isApplied_ = !window_; }  // again, once all pages have been taken over

    HWND Window() const { return window_; }
    void Show();  // the values in the controls
    void Take();  // back
    void EnableAll(bool enable);

    // Where F1 and the help buttons lead, for all dialogs. Without such a file they have no such buttons.
    static void SetHelpFile(const std::string& path);
    static const std::string& HelpFile();  // empty when there is none
    static bool HasHelp();

  protected:
    struct Binding {
        int control;
        std::variant<bool*, LONG*, std::string*> value;
    };
    void Bind(std::vector<Binding> bindings) { bindings_ = std::move(bindings); }

    HWND Item(int control) const { return GetDlgItem(window_, control); }
    void Enable(int control, bool enable) const { EnableWindow(Item(control), enable); }
    void Reveal(int control, bool isVisible) const {
        ShowWindow(Item(control), isVisible ? SW_SHOW : SW_HIDE);
    }
    RECT PlaceOf(int control) const;  // in the dialog
    void MoveUp(int control, int way) const;
    void SetText(int control, const std::string& text) const {
        SetDlgItemText(window_, control, text.c_str());
    }
    std::string GetText(int control) const;
    void SetChecked(int box, bool isChecked) const { CheckDlgButton(window_, box, isChecked); }
    bool IsChecked(int box) const { return IsDlgButtonChecked(window_, box) == BST_CHECKED; }
    void SetLine(int list, LONG line) const;
    LONG GetLine(int list) const;  // -1: none
    void SetChoices(int control, const std::vector<std::string>& lines) const;
    void LimitText(int control, int letters) const;
    void KeepPrintable(int field) const;  // takes out what can't be printed; the caret stays where it is
    void MarkChanged() const;             // lets the sheet offer "Apply"
    void ShowHelp(DWORD_PTR controlContext = 0) const;

    UINT helpContext = number_;
    std::string title;  // of the page, in place of its template's

    virtual void OnOpen() {}                   // before the values are shown
    virtual void OnShown() {}                  // after that, each time
    virtual void OnChange(int /*control*/) {}  // its value has been taken
    virtual void OnClick(int /*control*/) {}   // a button or a list that shows none of the values
    virtual void OnActivate() {}               // as the page in front
    // With all values taken; false keeps the dialog open.
    virtual bool OnApply() { return true; }
    virtual bool OnCancel() { return true; }
    // Anything else; true: dealt with, and `answer` is the answer.
    virtual bool OnMessage(UINT /*message*/, WPARAM /*wParam*/, LPARAM /*lParam*/, LRESULT& /*answer*/) {
        return false;
    }

  private:
    static INT_PTR ReceiveDialog(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static INT_PTR ReceivePage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static INT_PTR Receive(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    INT_PTR Begin(HWND window);
    INT_PTR OnCommand(int control, int event);
    INT_PTR OnNotify(const PSHNOTIFY& event);

    std::vector<Binding> bindings_;
    HWND window_ = 0;
    bool isModal_ = false;
    bool isOwnWindow_ = false;
    bool isShowing_ = false;
    bool isApplied_ = true;
};

// --- Sheets ---

// 1 for OK, 2 for Cancel, -1 when it can't be shown.
INT_PTR RunSheet(HWND owner, const std::string& title, const std::vector<OptionDialog*>& pages);
// Inside a dialog, in the place of one of its controls; it goes with the dialog.
HWND OpenSheet(HWND dialog, int frame, const std::vector<OptionDialog*>& pages);
