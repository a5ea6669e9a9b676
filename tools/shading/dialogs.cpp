/*
 * Leads the user through an adjustment: the main dialog asks for the paper, a second one asks for
 * confirmation, and a third shows progress while a thread works. Start takes these steps in order
 * and picks the closing words by the result. The thread and the progress dialog share a Work on
 * RunAdjustment's stack: the dialog watches its flag by timer, and the result is read after the
 * thread was joined. The main dialog notes in DWLP_USER that an adjustment has succeeded, which
 * changes what its buttons do.
 */
#include "tools/shading/dialogs.h"

#include <atomic>
#include <thread>

#include "kit/module/catch_error.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/system/module.h"
#include "platform/system/version.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "platform/window/menu.h"
#include "tools/shading/adjustment.h"
#include "tools/shading/resource.h"
#include "tools/shading/texts.h"

namespace {

constexpr char adjustment[] = "Scanner Adjustment";
constexpr char loadPaper[] = "Load the Adjustment Paper and click 'OK'.";

// ---- What all dialogs do

struct ItemText {
    int item;  // 0: the caption
    const char* text;
};

// Translates each text itself, so callers hand over the untranslated ones.
void SetTexts(HWND dialog, std::initializer_list<ItemText> texts) {
    for (const auto& [item, text] : texts)
        SetWindowText(item ? GetDlgItem(dialog, item) : dialog, Translated(text).c_str());
}

void SetIcon(HWND dialog, int item, const char* systemIcon) {
    SendDlgItemMessage(dialog, item, STM_SETICON, LoadIcon(0, systemIcon), 0);
}

// Comes back only when the dialog has ended, with the number given to EndDialog.
INT_PTR Show(int dialog, HWND owner, DLGPROC procedure, LPARAM parameter = 0) {
    return DialogBoxParam(GetModuleHandle(nullptr), MAKEINTRESOURCE(dialog), owner, procedure, parameter);
}

// Any button ends it, with its number.
INT_PTR EndWithButton(HWND dialog, UINT message, WPARAM wParam) {
    // BN_CLICKED is 0, so Enter and Esc, which arrive as IDOK and IDCANCEL, count as clicks too.
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return FALSE;
    EndDialog(dialog, LOWORD(wParam));
    return TRUE;
}

// ---- Question, advice, About

INT_PTR Confirmation(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_INITDIALOG) return EndWithButton(dialog, message, wParam);
    SetTexts(
        dialog,
        {{0, "Confirmation"},
         {WARNING_TEXT,
          "Scanner Adjustment will fail if there is dust attached to the scanner glass.\nIf this occurs, the "
          "existing data will be deleted.\n\nAre you sure you want to execute Scanner Adjustment?"},
         {YES_BUTTON, "&Yes"},
         {NO_BUTTON, "&No"}});
    SetIcon(dialog, QUESTION_ICON, IDI_QUESTION);
    // Taking Close out of the menu also disables the cross in the caption.
    DeleteMenu(GetSystemMenu(dialog, FALSE), SC_CLOSE, MF_BYCOMMAND);
    SetFocus(GetDlgItem(dialog, NO_BUTTON));  // a hasty Enter does no harm
    // FALSE keeps the focus just set. After TRUE, Windows would give it to the first control.
    return FALSE;
}

INT_PTR Advice(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_INITDIALOG) return EndWithButton(dialog, message, wParam);
    SetTexts(dialog,
             {{0, adjustment},
              {IDOK, "OK"},
              {ADVICE_TEXT,
               "Scanner Adjustment is cancelled. Please check the following.\n\n\tClean the scanner glass or "
               "Adjustment Paper.\n\n\tLoad the Adjustment Paper with proper size."}});
    SetIcon(dialog, WARNING_ICON, IDI_WARNING);
    return TRUE;
}

INT_PTR About(HWND dialog, UINT message, WPARAM wParam, LPARAM) {
    if (message != WM_INITDIALOG) return EndWithButton(dialog, message, wParam);
    SetTexts(dialog, {{0, "About"}, {IDOK, "OK"}});
    const auto [major, minor, patch, build] = FindFileVersion(ModulePath(0)).value_or(FileVersion{});
    const std::string text = Translated("Brisca KT-41 Scanner Adjustment Tool") + "\n" +
                             Translated("Version %d.%02d", {major, minor});
    SetDlgItemText(dialog, ABOUT_TEXT, text.c_str());
    return TRUE;
}

// ---- Progress: the scanner's thread works, this one waits

struct Work {
    // Stays Failed if Adjust ends with an exception, because nothing is assigned then.
    AdjustmentResult result = AdjustmentResult::Failed;
    // Written by one thread while the other reads it, hence atomic.
    std::atomic<bool> isDone = false;
    std::thread thread;
};

AdjustmentResult Adjust(HWND dialog) {
    const HWND bar = GetDlgItem(dialog, PROGRESS_BAR);
    // The bar belongs to the dialog's thread, and SendMessage waits until that thread takes the
    // message. It must therefore go on handling messages while this one works, and may not simply
    // wait for it.
    Adjustment adjustment(dialog, [bar] { SendMessage(bar, PBM_STEPIT, 0, 0); });
    const AdjustmentResult result = adjustment.Run();
    if (result != AdjustmentResult::Done || !adjustment.HasRedEmphasis()) return result;

    // The second pass makes the same number of steps, so the bar begins again.
    SendMessage(bar, PBM_SETPOS, 0, 0);
    // With only an OK button, even closing the box gives IDOK. Another answer means that it
    // couldn't be shown, and then the first pass's result stands.
    const int answer =
        MessageBox(dialog, Translated(loadPaper).c_str(), Translated(::adjustment).c_str(), MB_OK);
    return answer == IDOK ? adjustment.RunForRedEmphasis() : result;
}

INT_PTR Progress(HWND dialog, UINT message, WPARAM, LPARAM lParam) {
    constexpr UINT look = 100;  // milliseconds
    switch (message) {
        case WM_INITDIALOG: {
            auto& work = *reinterpret_cast<Work*>(lParam);
            // Only WM_INITDIALOG brings the pointer, so it is kept for the timer.
            SetWindowLongPtr(dialog, DWLP_USER, lParam);
            SetTexts(dialog,
                     {{0, adjustment}, {PROGRESS_TEXT, "Performing Scanner Adjustment. Please wait."}});
            // As many parts as an adjustment has steps, so that each call of `advance` moves the
            // bar by one.
            SendDlgItemMessage(dialog, PROGRESS_BAR, PBM_SETRANGE32, 0, Adjustment::steps);
            SendDlgItemMessage(dialog, PROGRESS_BAR, PBM_SETSTEP, 1, 0);
            work.thread = std::thread([&work, dialog] {
                // An exception that left the thread's function would end the whole program. Once
                // it is caught here, isDone is set in any case, and the dialog can close.
                CatchError([&] { work.result = Adjust(dialog); });
                work.isDone = true;
            });
            // The dialog looks for the end ten times a second, so it closes at most about 100 ms
            // late and stays responsive until then.
            SetTimer(dialog, 1, look, nullptr);
            return TRUE;
        }
        case WM_TIMER:
            if (reinterpret_cast<Work*>(GetWindowLongPtr(dialog, DWLP_USER))->isDone) EndDialog(dialog, IDOK);
            return TRUE;
        default: return FALSE;  // nobody can cancel it
    }
}

AdjustmentResult RunAdjustment(HWND owner) {
    Work work;
    Show(PROGRESS_DIALOG, owner, Progress, reinterpret_cast<LPARAM>(&work));
    // The thread uses `work`, so it must have ended before this returns. If the dialog couldn't be
    // made, no thread was started and there is nothing to join.
    if (work.thread.joinable()) work.thread.join();
    return work.result;
}

// ---- The main dialog

enum MainResult { ClosedWhenDone = 1, Ended = 3 };
// Windows uses the lowest four bits of a system command for itself, so the number has to be a
// multiple of 16.
constexpr UINT aboutCommand = 16;

void Start(HWND dialog) {
    // Anything but Yes ends the tool, also Esc or a dialog that couldn't be shown.
    if (Show(CONFIRMATION_DIALOG, dialog, Confirmation) != YES_BUTTON) {
        EndDialog(dialog, Ended);
        return;
    }
    switch (RunAdjustment(dialog)) {
        case AdjustmentResult::Done:
            SetTexts(dialog, {{PROMPT_TEXT, "Scanner Adjustment is completed."}, {IDCANCEL, "Close"}});
            ShowWindow(GetDlgItem(dialog, IDOK), SW_HIDE);
            SetFocus(GetDlgItem(dialog, IDCANCEL));
            // From now on OK and Close find the work done. The return leaves the dialog open,
            // while the other results go on to EndDialog.
            SetWindowLongPtr(dialog, DWLP_USER, TRUE);
            return;
        case AdjustmentResult::NotWhite: Show(ABORT_DIALOG, dialog, Advice); break;
        case AdjustmentResult::Failed:
            MessageBox(dialog, Translated("Scanner Adjustment is cancelled.").c_str(),
                       Translated(adjustment).c_str(), MB_OK | MB_ICONSTOP);
    }
    EndDialog(dialog, Ended);
}

INT_PTR Main(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_INITDIALOG: {
            SetTexts(dialog, {{0, adjustment}, {PROMPT_TEXT, loadPaper}, {IDOK, "OK"}, {IDCANCEL, "Cancel"}});
            const HICON icon = LoadIcon(GetModuleHandle(nullptr), MAKEINTRESOURCE(TOOL_ICON));
            for (const WPARAM size : {ICON_SMALL, ICON_BIG}) SendMessage(dialog, WM_SETICON, size, icon);
            const HMENU menu = GetSystemMenu(dialog, FALSE);
            AppendMenu(menu, MF_SEPARATOR, 0, nullptr);
            AppendMenu(menu, MF_STRING, aboutCommand, Translated("Abo&ut...").c_str());
            return TRUE;
        }
        case WM_SYSCOMMAND:
            // FALSE leaves the menu's other commands, such as moving and closing, to Windows.
            if (wParam != aboutCommand) return FALSE;
            Show(ABOUT_DIALOG, dialog, About);
            return TRUE;
        case WM_POWERBROADCAST:  // the computer stays awake as long as the tool is open
            // Refused only when Windows asks for permission and the lowest bit of lParam says that
            // the user may be involved.
            if (wParam != PBT_APMQUERYSUSPEND || !(lParam & 1)) return FALSE;
            // A dialog procedure's return value only says that the message was handled. The answer
            // itself goes into DWLP_MSGRESULT.
            SetWindowLongPtr(dialog, DWLP_MSGRESULT, BROADCAST_QUERY_DENY);
            return TRUE;
        case WM_COMMAND: {
            // A new dialog has 0 here, and Start sets it after a success.
            const bool isDone = GetWindowLongPtr(dialog, DWLP_USER) != 0;
            // The number tells a close after success from a cancel. The next line then returns,
            // since this wasn't OK.
            if (LOWORD(wParam) == IDCANCEL) EndDialog(dialog, isDone ? ClosedWhenDone : IDCANCEL);
            if (LOWORD(wParam) != IDOK) return TRUE;
            if (isDone)
                EndDialog(dialog, Ended);
            else
                Start(dialog);
            return TRUE;
        }
        default: return FALSE;
    }
}

}  // namespace

void ShowAdjustmentDialog() {
    Show(MAIN_DIALOG, 0, Main);
}
