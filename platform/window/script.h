// Where scripts of tests take the user's place. For platform/window alone.
#pragma once

#include <optional>

#include "platform/system/time.h"
#include "platform/window/testing.h"

bool IsScripted();
// No value without a script.
std::optional<int> ScriptedAnswer(const ShownMessage& message);
std::optional<UINT> ScriptedMenuChoice();
struct ChosenFile {
    std::string path;  // empty: cancelled
    DWORD filter = 0;
};
std::optional<ChosenFile> ScriptedFile();
std::optional<COLORREF> ScriptedColor();  // CLR_INVALID: cancelled
void KeepHelpCall(const HelpCall& call);

// One modal dialog's turn. Without a script and without a display it is cancelled.
class ScriptedTurn {
  public:
    explicit ScriptedTurn(HWND dialog) : dialog_(dialog) {}

    // Called when the dialog has nothing left to do; true when the script did something.
    bool act();
    // How long to wait for messages. A dialog that a script leaves open for too long is ended.
    DWORD patience() const;

  private:
    bool cancelUnanswerable();

    HWND dialog_;
    bool acted_ = false;
    Deadline longest_{60000};
};
