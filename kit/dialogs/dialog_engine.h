// What makes a dialog template of a driver live.
//
// How to write a dialog
//
// 1. Draw it in the driver's resource script. Each control names its setting in its text, and that is all.
// Settings say themselves when they can be changed, so there is nothing to enable by hand.
//
//     SETDIALOG DIALOGEX 0, 0, 220, 90
//     STYLE DS_MODALFRAME | WS_POPUP | WS_CAPTION | WS_SYSMENU
//     CAPTION "Scanner Settings"
//     FONT 8, "MS Shell Dlg"
//     BEGIN
//         CONTROL       "Mode?&Colors:", 1001, "SDKStatic", 0, 7, 9, 55, 9
//         CONTROL       "Mode", 1002, "SDKComboBox", WS_TABSTOP, 65, 7, 85, 14
//         CONTROL       "ScanAhead,1,Scan &ahead", 1003, "SDKCheckBox", WS_TABSTOP, 65, 26, 85, 10
//         CONTROL       "MOREDIALOG,M&ore...", 1004, "SDKPushDlg", WS_TABSTOP, 163, 69, 50, 14
//         DEFPUSHBUTTON "OK", 1, 163, 7, 50, 14
//         PUSHBUTTON    "Cancel", 2, 163, 24, 50, 14
//     END
//
// The order of the controls is that of the Tab key. A label stands right before what it names, so that its
// underlined letter leads there. Radio buttons of one setting stand together; the first has WS_GROUP, and so
// has what follows them. kit/test_driver/testdriver.rc shows how they all look.
//
//     class              text                                shows
//     SDKStatic          "Tag"                               the value
//                        "Tag?&Label:"                       a label that goes grey with the setting
//                        "#129"                              a text of the string table
//     SDKComboBox        "Tag"                               choices
//                        "%9600%XResolution%25"              some of them; others can be typed
//     SDKListBox         the same                            choices
//     SDKCheckList       "Tag"                               settings to switch on and off
//     SDKCheckBox        "Tag,value,&Label"                  on while the setting has the value
//     SDKRadio           "Tag,value,&Label"                  the same
//     SDKPushButton      "Tag,value,&Label"                  sets the value
//     SDKEdit            "Tag"                               a value to type
//                        "Tag,1"                             ... that is stored with each key
//                        "Tag,0,<limit:4><spin>"             ... of 4 characters, with arrows
//                        "Tag,0,<combo>"                     ... with a slider that drops down
//     SDKHScroll         "Tag"                               where the value is among its choices
//     SDKVScroll         "Tag"                               the same
//     SDKHSlider         "Tag,page,tick,thumb"               the same
//     SDKIcon            "Tag,PREFIX"                        the bitmap PREFIXVALUE; a click steps on
//     SDKHotLink         "Tag,http://..."                    a value that opens something
//     SDKPushDlg         "TEMPLATE,&Label,0,Tag"             opens a dialog
//                        "TEMPLATE,&Label,1"                 ... for those who may (DialogShowsRestricted)
//     SDKPushProperties  "PPG_ONE|PPG_TWO,&Label,Tag,Title"  opens a property sheet
//     SDKPushFunc        "Function,&Label,Tag"               calls an export of the driver
//     SDKPreviewButton   "0,&Scan"                           lets the application scan a preview
//     SDKPreview         "1"                                 the page and its areas (kit/preview/preview.h)
//     SDKUpdate          ""                                  an enlarged part of the page
//     SDKOwnerDraw       "7,Function"                        whatever that export draws (OwnerDrawFunction)
//     SDKTimer           "500"                               nothing; asks the scanner every 500 ms
//     SDKAnimate         ""                                  that the scanner is busy
//
// 2. Open it: driver.RunDialog(parent, "SETDIALOG", flags), or by one of the buttons above. The model with
// the number 151 gets "SETDIALOG_151", if there is one. Changes take effect at once; Cancel undoes them.
//
// 3. What settings can't say is done by exports of the driver, named after the dialog and the moment. They
// get the driver and the window:
//
//     SETDIALOG_start       the controls are there
//     SETDIALOG_exit        OK was pressed; -4526 keeps the dialog open
//     SETDIALOG_exitcancel  the dialog has ended in another way; 0 in place of the window
//     PPG_ONE_activate      a page comes
//     PPG_ONE_killactive    a page goes; an answer other than 0 keeps it
//
//     static LRESULT SetupExit(SDKDriverBaseC* driver, LPARAM dialog) { ... }
//     ExportTable ModuleExports() { return {KitExports(), {"SETDIALOG_exit", SetupExit}}; }
//
// A caption "Mode,0" leaves the two sides of a sheet as they are selected; any other dialog edits both
// together. A caption that names a setting shows its value.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "kit/driver/driver.h"
#include "kit/module/catch_error.h"
#include "platform/window/dialog.h"

class SDKCustCtrlC;

using DialogCallback = LRESULT(SDKDriverBaseC* driver, LPARAM window);  // an export that dialogs call
// An SDKOwnerDraw's window procedure: WM_PAINT is drawn between BeginPaint and EndPaint, the rest is for DefWindowProc.
using OwnerDrawFunction = LRESULT(SDKDriverBaseC* driver, int number, HWND window, UINT message, WPARAM, LPARAM);

// While one lives, front and back are edited together; then the selected one is back.
class BothSides {
  public:
    explicit BothSides(SDKDriverBaseC& driver);
    ~BothSides();
    BothSides(const BothSides&) = delete;
    BothSides& operator=(const BothSides&) = delete;

  private:
    SDKDriverBaseC& driver_;
};

// Goes with each dialog as its creation parameter and lives until the dialog has ended.
struct SDKDialogParamC {
    void KeepSize(HWND dialog);

    SDKDriverBaseC& driver;
    std::string name;  // of the template, without a model's number
    int width = 0;     // of the window when it opened
    int height = 0;
    std::optional<BothSides> bothSides{};
    UINT lastMessage = 0;  // DM_GETDEFID before OK: somebody pressed Enter
};

// The driver whose dialog opened last: controls belong to it from their creation on.
inline thread_local SDKDriverBaseC* currentDriver = nullptr;

// The procedure of every modal dialog.
INT_PTR SDKDialogFunc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// The window classes of the controls, while anybody needs them.
class ControlClasses {
  public:
    ControlClasses();
    ~ControlClasses();
    ControlClasses(const ControlClasses&) = delete;
    ControlClasses& operator=(const ControlClasses&) = delete;
};

// While one lives, the user may work in a dialog in front of the driver's. A driver that has ended meanwhile closes its
// own then, too.
class DialogAround {
  public:
    explicit DialogAround(SDKDriverBaseC& driver) : driver_(driver), window_(driver.dialogWindow) {}
    ~DialogAround();
    DialogAround(const DialogAround&) = delete;
    DialogAround& operator=(const DialogAround&) = delete;

  private:
    SDKDriverBaseC& driver_;
    const HWND window_;
};

// Lets `show` run a dialog: what it changed stays when the answer is 0 and is undone otherwise, unless the
// dialog flags say that it stays. An answer other than 0 and -4526 means that there was no dialog, which the
// user is told.
int RunAsOneChange(SDKDriverBaseC& driver, HWND parent, const std::function<INT_PTR()>& show);

// Shows the templates in `pages` ("PPG_ONE|PPG_TWO") as a property sheet: 0 after OK, and after Cancel too
// unless the driver's dialog flags ask for -4526.
int RunPropertySheet(SDKDriverBaseC& driver, HWND parent, const std::string& pages,
                     const std::string& caption);

// ---- For procedures of dialogs and controls

void TellError(const SDKDriverBaseC& driver, int code);  // unless the user has cancelled, and knows
// What goes wrong is told the user. False: something did.
template <typename Work>
bool Attempt(const SDKDriverBaseC& driver, Work work) {
    const int failure = CatchError(work);
    if (failure) TellError(driver, failure);
    return failure == 0;
}

// The live control that has this number in the dialog; null when there is none.
SDKCustCtrlC* FindControl(const SDKDriverBaseC& driver, int id, HWND dialog);
// What comes before a dialog does what OK is for. Enter presses the button with the focus instead, when that
// is one of the kit's. What is typed in the control with the focus is stored. False: the dialog stays open.
bool PrepareOk(const SDKDriverBaseC& driver, HWND dialog, bool byEnter);
// The template for the driver's model, "NAME_<model>", or the plain name.
std::string DialogVariant(SDKDriverBaseC& driver, const std::string& name);
void ShowHelpStyle(HWND window, bool hasHelp);  // the question mark in the title
