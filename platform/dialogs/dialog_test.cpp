/*
 * Runs dialogs and message boxes as a user would, by keys and clicks, and checks their results.
 * One template and one handler serve the dialog tests, and the handler notes each button's command
 * in a shared list. A modal call returns only when its dialog has ended, so a test first gives a
 * ModalScript what to do, then opens the dialog, and compares the result and the commands
 * afterwards.
 */
#include "platform/window/dialog.h"

#include <gmock/gmock.h>

#include <thread>

#include "platform/controls/controls.h"
#include "platform/dialogs/shown_dialogs.h"
#include "platform/system/errors.h"
#include "platform/window/message_queue.h"
#include "platform/window/testing.h"

namespace {

using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;

enum Item { Name = 100, Duplex, Simplex, Front, Back, More, Disabled };

// Adds WS_VISIBLE to each control, so the styles in the template name only what sets a control
// apart.
DialogItem Control(const char* className, const char* text, DWORD style, int id, int x, int y, int width,
                   int height) {
    return {.className = className,
            .text = text,
            .style = WS_VISIBLE | style,
            .id = id,
            .x = x,
            .y = y,
            .width = width,
            .height = height};
}

// The order of the items is the order of Tab, and the label stands right before its field so that
// its access key leads there. Front and Back form one group, which ends at Duplex with the next
// WS_GROUP. The group box has WS_TABSTOP, too, yet Tab is expected to pass over it.
DialogTemplate SettingsTemplate() {
    DialogTemplate box;
    box.caption = "Scanner settings";
    box.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_MODALFRAME | WS_VISIBLE;
    box.width = 200;
    box.height = 110;
    box.fontName = "MS Shell Dlg";
    box.fontSize = 8;
    box.items = {
        Control("STATIC", "&Name of the batch:", 0, -1, 7, 9, 70, 8),
        Control("EDIT", "", WS_BORDER | WS_TABSTOP | ES_AUTOHSCROLL, Name, 80, 7, 113, 13),
        Control("BUTTON", "Sides", BS_GROUPBOX | WS_TABSTOP, -1, 7, 26, 186, 38),
        Control("BUTTON", "&Front", BS_AUTORADIOBUTTON | WS_GROUP | WS_TABSTOP, Front, 14, 38, 60, 10),
        Control("BUTTON", "&Back", BS_AUTORADIOBUTTON, Back, 14, 50, 60, 10),
        Control("BUTTON", "&Duplex", BS_AUTOCHECKBOX | WS_GROUP | WS_TABSTOP, Duplex, 90, 38, 80, 10),
        Control("BUTTON", "&More...", WS_GROUP | WS_TABSTOP, More, 7, 89, 50, 14),
        Control("BUTTON", "OK", BS_DEFPUSHBUTTON | WS_TABSTOP, IDOK, 89, 89, 50, 14),
        Control("BUTTON", "Cancel", WS_TABSTOP, IDCANCEL, 143, 89, 50, 14),
    };
    return box;
}

// ShowSettings empties it. Dialogs that a test creates without ShowSettings add their commands to
// the same list.
std::vector<int> commands;

INT_PTR HandleSettings(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        EXPECT_EQ(static_cast<HWND>(wParam), GetDlgItem(dialog, Name));
        EXPECT_NE(SendMessage(GetDlgItem(dialog, Name), WM_GETFONT, 0, 0), 0);
        // The modeless dialogs in these tests pass 0, and their field stays empty.
        if (lParam) SetDlgItemText(dialog, Name, reinterpret_cast<const char*>(lParam));
        return TRUE;
    }
    // An edit control sends WM_COMMAND for its changes as well. Only clicks are to be noted.
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return FALSE;
    commands.push_back(LOWORD(wParam));
    // OK and Cancel give different results, so a test can tell how the dialog ended. The negative
    // one also shows that such results come through unchanged.
    if (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL)
        EndDialog(dialog, LOWORD(wParam) == IDOK ? 1 : -4526);
    return TRUE;
}

INT_PTR ShowSettings(HWND owner = 0) {
    commands.clear();
    return DialogBoxIndirectParam(0, SettingsTemplate(), owner, HandleSettings,
                                  reinterpret_cast<LPARAM>("Invoices"));
}

int FocusedItem() {
    return GetDlgCtrlID(GetFocus());
}

TEST(Dialog, RunsByKeyboard) {
    ModalScript script;
    script.onDialog([](HWND dialog) {
        EXPECT_EQ(FocusedItem(), Name);
        TypeText(GetFocus(), "é 7");  // over the selected text
        EXPECT_EQ(WindowText(GetFocus()), "é 7");
        PressKey(GetFocus(), VK_TAB);
        EXPECT_EQ(FocusedItem(), Front);
        // The arrow stays within the group and clicks the radio button it reaches, which is why
        // Back is the first command in the list below.
        PressKey(GetFocus(), VK_DOWN);
        EXPECT_EQ(FocusedItem(), Back);
        EXPECT_TRUE(IsDlgButtonChecked(dialog, Back));
        PressKey(GetFocus(), VK_TAB);
        EXPECT_EQ(FocusedItem(), Duplex);
        PressKey(GetFocus(), VK_SPACE);
        EXPECT_TRUE(IsDlgButtonChecked(dialog, Duplex));
        PressKey(GetFocus(), VK_TAB);
        EXPECT_EQ(FocusedItem(), More);
        PressKey(GetFocus(), VK_RETURN);  // the focused button, not OK
        {
            const HoldKey shift(VK_SHIFT);
            PressKey(GetFocus(), VK_TAB);
        }
        EXPECT_EQ(FocusedItem(), Duplex);
        // Moves the focus without the dialog's help. Enter must still find that More is the button
        // to press.
        SetFocus(GetDlgItem(dialog, More));
        PressKey(GetFocus(), VK_RETURN);
        {
            const HoldKey alt(VK_MENU);
            PressKey(GetFocus(), 'N');  // the label leads to its field
        }
        EXPECT_EQ(FocusedItem(), Name);
        EXPECT_TRUE(SaveWindowPicture(dialog, testing::TempDir() + "settings.png"));
        // The name field is no push button, so Enter goes to the default button, OK.
        PressKey(GetFocus(), VK_RETURN);
    });
    EXPECT_EQ(ShowSettings(), 1);
    EXPECT_THAT(commands, ElementsAre(Back, Duplex, More, More, IDOK));
}

// What a display reports, on the way to the buttons.
TEST(Dialog, PressesOneButtonHoweverLongAKeyIsHeld) {
    ModalScript script;
    script.onDialog([](HWND dialog) {
        SetDlgItemText(dialog, More, "&Ändern...");
        SetFocus(GetDlgItem(dialog, More));
        const auto press = [](InputEvent::Kind kind, WPARAM value) {
            // The repeated key comes first and must do nothing. Only the fresh one after it
            // counts, so each call of press adds one command.
            for (const bool repeats : {true, false}) {
                MessageQueue::Current().postInput(
                    {.kind = kind, .point = {}, .value = value, .repeats = repeats});
                // Each event is dealt with before the next is posted.
                RunWaitingMessages();
            }
        };
        press(InputEvent::KeyDown, VK_RETURN);
        {
            const HoldKey alt(VK_MENU);
            // The focus is on More already, and it is the only control with this key, so the
            // search has to come round to where it began. The small letter must match the capital
            // Ä.
            press(InputEvent::Text, U'ä');
        }
        press(InputEvent::KeyDown, VK_ESCAPE);
    });
    EXPECT_EQ(ShowSettings(), -4526);
    EXPECT_THAT(commands, ElementsAre(More, More, IDCANCEL));
}

TEST(Dialog, DisablesItsOwnerAndComesBackCancelled) {
    const HWND owner = CreateDialogIndirectParam(0, SettingsTemplate(), 0, HandleSettings, 0);
    ModalScript script;
    script.onDialog([&](HWND dialog) {
        EXPECT_FALSE(IsWindowEnabled(owner));
        EXPECT_EQ(GetActiveWindow(), dialog);
        // Set from inside the running script, it is meant for the dialog opened on the next line,
        // whose owner is this one.
        script.onDialog([](HWND inner) { ClickControl(GetDlgItem(inner, IDOK)); });
        EXPECT_EQ(ShowSettings(dialog), 1);
        EXPECT_TRUE(IsWindowEnabled(dialog));
        PressKey(dialog, VK_ESCAPE);
    });
    EXPECT_EQ(ShowSettings(owner), -4526);
    EXPECT_EQ(ShowSettings(owner), -4526);  // nobody scripted this one: it is cancelled
    EXPECT_TRUE(IsWindowEnabled(owner));
    // Once the modal dialogs are gone, the owner must be usable and active again, with the focus
    // on the control that had it.
    EXPECT_EQ(GetActiveWindow(), owner);
    EXPECT_EQ(FocusedItem(), Name);
    DestroyWindow(owner);
}

TEST(Dialog, LeavesTheKeysOfAModelessOneToIt) {
    const HWND preview = CreateDialogIndirectParam(0, SettingsTemplate(), 0, HandleSettings, 0);
    ModalScript script;
    script.onDialog([&](HWND dialog) {
        SetFocus(GetDlgItem(preview, More));
        // Posted before the Cancel command, so it is handled while the modal dialog still runs.
        // The press must show up as the preview's More and must not set off the modal dialog's OK,
        // which would end it with 1.
        PostMessage(GetFocus(), WM_KEYDOWN, VK_RETURN, 1);
        PostMessage(dialog, WM_COMMAND, IDCANCEL, 0);
    });
    EXPECT_EQ(ShowSettings(), -4526);
    EXPECT_THAT(commands, ElementsAre(More, IDCANCEL));
    DestroyWindow(preview);
}

TEST(Dialog, FailsWithoutTemplateOrControl) {
    EXPECT_EQ(DialogBoxParam(0, "NOSUCHDIALOG", 0, HandleSettings, 0), -1);
    EXPECT_NE(GetLastError(), ERROR_SUCCESS);
    WNDCLASS refusing;
    refusing.lpszClassName = "Refusing";
    // Answering WM_CREATE with -1 refuses the window, so the class exists but its controls can't
    // be made.
    refusing.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
        return message == WM_CREATE ? -1 : DefWindowProc(window, message, wParam, lParam);
    };
    RegisterClass(&refusing);
    for (const char* className : {"NoSuchClass", "Refusing"}) {
        DialogTemplate broken = SettingsTemplate();
        broken.items.push_back(Control(className, "", 0, 1, 0, 0, 1, 1));
        // Cleared for each round, so the error found afterwards comes from this call.
        SetLastError(ERROR_SUCCESS);
        EXPECT_EQ(DialogBoxIndirectParam(0, broken, 0, HandleSettings, 0), -1);
        EXPECT_NE(GetLastError(), ERROR_SUCCESS);
        EXPECT_NE(ErrorText(GetLastError()), "") << className;
        // The modeless call reports failure with a zero handle, where the modal one gives -1.
        EXPECT_EQ(CreateDialogIndirectParam(0, broken, 0x12345678, HandleSettings, 0), 0u);
    }
}

TEST(MessageBox, IsAnsweredByScriptsOnAnyThread) {
    ModalScript script;
    // Meant for the box whose text contains "jam", though that one is opened by another thread.
    script.answer("jam", IDRETRY);
    std::thread scan(
        [] { EXPECT_EQ(MessageBox(0, "Paper jam", nullptr, MB_RETRYCANCEL | MB_DEFBUTTON2), IDRETRY); });
    scan.join();
    // No answer is set for this text, so the default button counts, here the second one, No.
    EXPECT_EQ(MessageBox(0, "Go on?", "Scanner", MB_YESNO | MB_DEFBUTTON2), IDNO);
    EXPECT_EQ(MessageBox(0x12345678, "Lost", "Scanner", MB_OK), 0);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_WINDOW_HANDLE);
    // The box with the invalid owner was not shown and is missing here. A null caption has become
    // "Error".
    EXPECT_THAT(script.messages(), ElementsAre(Field(&ShownMessage::caption, "Error"),
                                               Field(&ShownMessage::text, HasSubstr("Go"))));
}

TEST(MessageBox, AnswersItselfWhenNobodyCan) {
    testing::internal::CaptureStderr();
    // Without a script the box returns its default button at once and leaves its text on stderr.
    EXPECT_EQ(MessageBox(0, "Toner low", "Scanner", MB_OKCANCEL), IDOK);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Scanner: Toner low\n");
}

TEST(MessageBox, FitsItsText) {
    ModalScript script;
    script.onDialog([](HWND box) {
        EXPECT_TRUE(SaveWindowPicture(box, testing::TempDir() + "message.png"));
        PressKey(box, VK_ESCAPE);
    });
    // Has a line break of its own and a sentence too long for one line, so the picture shows both
    // kinds of break.
    const char* text =
        "The scanner's cover is open.\nClose it, and the scan goes on with the page that was in the feeder "
        "when it was opened. Cancel ends the batch.";
    EXPECT_EQ(ShowMessageBox(0, {text, "Scanner", MB_OKCANCEL | MB_ICONEXCLAMATION}), IDCANCEL);
}

}  // namespace
