// Dialogs without anybody in front of them: tests type, click and answer through the same messages as a user.
//
//     ModalScript script;
//     script.onDialog([](HWND dialog) { ClickControl(GetDlgItem(dialog, IDOK)); });
//     script.answer("Paper jam", IDRETRY);
//     driver.ShowSettings();                    // comes back: the script pressed OK
//     EXPECT_THAT(script.messages(), ElementsAre(Field(&ShownMessage::text, HasSubstr("Paper jam"))));
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/message.h"

struct ShownMessage {
    std::string text;
    std::string caption;
    UINT type = 0;
    int answer = 0;
    WORD language = 0;  // of the buttons; 0: the user's own
};

struct HelpCall {
    HWND window = 0;
    std::string file;
    UINT command = 0;
    UINT_PTR data = 0;
};

// While it lives, it stands for the user of all threads. Scripts nest; the innermost that has an answer gives
// it.
class ModalScript {
  public:
    ModalScript();
    ~ModalScript();
    ModalScript(const ModalScript&) = delete;
    ModalScript& operator=(const ModalScript&) = delete;

    // Message boxes whose text contains `part` are answered with `button`, each rule as often as needed. A
    // box without a rule gets its default button.
    void answer(const std::string& part, int button);
    // ... or by a function; 0 leaves the box to the rules.
    void onMessage(std::function<int(const ShownMessage&)> choose);

    // Called on the dialog's thread whenever a modal dialog has opened and its loop has nothing left to do;
    // first come, first served: each action serves one dialog. A dialog that no action is left for is
    // cancelled.
    void onDialog(std::function<void(HWND dialog)> act);
    // For every modal dialog that has no action of its own.
    void onEveryDialog(std::function<void(HWND dialog)> act);

    // What TrackPopupMenu returns, one after the other; 0 (dismissed) when none is left.
    void chooseMenuItem(UINT id);

    // What the file and folder dialogs give, one after the other; they are cancelled when none is left.
    // Several files are separated by ";". `filter` is the number of the chosen filter, 0 leaves it.
    void chooseFile(const std::string& path, DWORD filter = 0);
    void chooseColor(COLORREF color);

    std::vector<ShownMessage> messages() const;  // so far, in order
    std::vector<HelpCall> helpCalls() const;

    struct State;

  private:
    std::shared_ptr<State> state_;
};

// --- Hands ---

// All of these come back when the window has dealt with it.
void ClickControl(HWND control);                // left button down and up in its middle
void ClickAt(HWND window, int x, int y);        // client coordinates
void PressKey(HWND window, int key);            // VK_...; as typed into that window, dialog keys included
void TypeText(HWND control, const char* text);  // takes the focus first; goes over what is selected

// Runs the thread's messages that wait now, timers that are due included.
void RunWaitingMessages();

// Holds a key down for GetKeyState and GetAsyncKeyState while it lives.
class HoldKey {
  public:
    explicit HoldKey(int key);
    ~HoldKey();
    HoldKey(const HoldKey&) = delete;
    HoldKey& operator=(const HoldKey&) = delete;

  private:
    int key_;
};
