/*
 * Shows the modal dialogs that ask what to do after a failed download or extraction, and turns the
 * number each one ends with into a Wizard::Retry. An Ask function fills a form with references to
 * its caller's data; ShowForm passes the form's address on, and it reaches the dialog procedure as
 * the lParam of WM_INITDIALOG. Only the download form changes its caller's data: it writes the
 * proxy back before it ends.
 */
#include "installer/setup/media/retry_forms.h"

#include "installer/setup/media/retry_controls.h"
#include "platform/controls/controls.h"
#include "platform/system/module.h"
#include "platform/window/dialog.h"

namespace installer {

namespace {

constexpr UINT answerTime = 60'000;  // ms

struct ButtonText {
    int button;
    Message message;
};
constexpr ButtonText buttonTexts[] = {
    {IDYES, Message::Yes}, {IDNO, Message::No}, {IDOK, Message::Ok}, {IDCANCEL, Message::Cancel}};

// The forms' texts have the numbers of their messages.
void ShowTexts(HWND dialog, const Messages& messages, Message caption) {
    SetWindowText(dialog, messages[caption].c_str());
    constexpr int first = static_cast<int>(Message::RetryDownload),
                  last = static_cast<int>(Message::LastOfRetryForms);
    // RETRY_FRESH_DOWNLOAD is 1035 and so shows message 35. Both dialogs get the whole range;
    // where one has no control of that number, the call just fails.
    for (int message = first; message <= last; ++message)
        SetDlgItemText(dialog, RETRY_TEXT + message, messages[static_cast<Message>(message)].c_str());
    for (const auto& [button, message] : buttonTexts)
        SetDlgItemText(dialog, button, messages[message].c_str());
}

// Valid only once WM_INITDIALOG has stored the pointer, and only with the type that ShowForm was
// given: the cast checks neither.
template <typename Form>
Form& FormOf(HWND dialog) {
    return *reinterpret_cast<Form*>(GetWindowLongPtr(dialog, DWLP_USER));
}

// Returns only after the dialog has ended, so the form can live on the caller's stack. A dialog
// that can't be created gives 0 or -1, which both callers read as No.
template <typename Form>
INT_PTR ShowForm(int name, HWND owner, DLGPROC procedure, Form& form) {
    const HINSTANCE module = GetModuleHandle(nullptr);
    return DialogBoxParam(module, MAKEINTRESOURCE(name), owner, procedure, reinterpret_cast<LPARAM>(&form));
}

// --- After a download ---

struct ProxyForm {
    const Messages& messages;
    ProxySettings& proxy;
    const std::string& reason;

    struct Field {
        int control;
        std::string ProxySettings::*value;
    };
    static constexpr Field fields[] = {
        {PROXY_SERVER, &ProxySettings::server},
        {PROXY_PORT, &ProxySettings::port},
        {PROXY_USER, &ProxySettings::user},
        {PROXY_PASSWORD, &ProxySettings::password},
    };
};

// Overwrites the caller's settings through the form's reference. A text of more than 255
// characters is cut to fit the buffer.
void TakeProxy(HWND dialog) {
    for (const auto& [control, value] : ProxyForm::fields) {
        char text[256];
        GetDlgItemText(dialog, control, text, sizeof text);
        FormOf<ProxyForm>(dialog).proxy.*value = text;
    }
}

INT_PTR ProxyProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(dialog, DWLP_USER, lParam);
        const auto& form = FormOf<ProxyForm>(dialog);
        ShowTexts(dialog, form.messages, Message::RetryDownload);
        SetDlgItemText(dialog, RETRY_REASON, form.reason.c_str());
        for (const auto& [control, value] : ProxyForm::fields)
            SetDlgItemText(dialog, control, (form.proxy.*value).c_str());
        return TRUE;
    }
    const int command = message == WM_COMMAND ? LOWORD(wParam) : 0;
    // WM_CLOSE has to be caught here: the system's default would turn it into IDCANCEL, which
    // means no.
    if (message == WM_CLOSE || command == IDYES || command == IDOK) {  // the close box tries again
        TakeProxy(dialog);
        EndDialog(dialog, IDYES);
        return TRUE;
    }
    if (command != IDNO && command != IDCANCEL) return FALSE;
    EndDialog(dialog, IDNO);
    return TRUE;
}

// --- After an extraction ---

struct ExtractForm {
    const Messages& messages;
    const std::string& reason;
};

INT_PTR ExtractProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto end = [&] {
        const bool isFresh = IsDlgButtonChecked(dialog, RETRY_FRESH_DOWNLOAD) == BST_CHECKED;
        EndDialog(dialog, static_cast<INT_PTR>(isFresh ? Wizard::Retry::Again : Wizard::Retry::Resume));
        return TRUE;
    };
    const auto chooseFresh = [&] {
        CheckRadioButton(dialog, RETRY_FRESH_DOWNLOAD, RETRY_EXTRACT_AGAIN, RETRY_FRESH_DOWNLOAD);
    };
    if (message == WM_INITDIALOG) {
        const auto& form = *reinterpret_cast<const ExtractForm*>(lParam);
        ShowTexts(dialog, form.messages, Message::RetryExtraction);
        SetDlgItemText(dialog, RETRY_REASON, form.reason.c_str());
        chooseFresh();
        // Counts from the opening of the form; choosing another button doesn't restart it. The
        // timer goes with the dialog.
        SetTimer(dialog, 1, answerTime, nullptr);
        return TRUE;
    }
    if (message == WM_TIMER) {
        // A choice that was clicked but not confirmed with OK is overridden.
        chooseFresh();
        return end();
    }
    if (message != WM_COMMAND) return FALSE;
    if (LOWORD(wParam) == IDOK) return end();
    // The close box arrives as IDCANCEL too, so here, unlike after a download, it means no.
    if (LOWORD(wParam) != IDCANCEL) return FALSE;
    EndDialog(dialog, static_cast<INT_PTR>(Wizard::Retry::No));
    return TRUE;
}

}  // namespace

Wizard::Retry AskDownloadAgain(HWND owner, const Messages& messages, ProxySettings& proxy,
                               const std::string& reason) {
    ProxyForm form{messages, proxy, reason};
    const INT_PTR answer = ShowForm(RETRY_DOWNLOAD_DIALOG, owner, ProxyProcedure, form);
    return answer == IDYES ? Wizard::Retry::Resume : Wizard::Retry::No;
}

Wizard::Retry AskExtractAgain(HWND owner, const Messages& messages, const std::string& reason) {
    const ExtractForm form{messages, reason};
    const INT_PTR answer = ShowForm(RETRY_EXTRACT_DIALOG, owner, ExtractProcedure, form);
    // Only a number that EndDialog was given may be cast, not the 0 or -1 of a dialog that failed.
    return answer > 0 ? static_cast<Wizard::Retry>(answer) : Wizard::Retry::No;
}

}  // namespace installer
