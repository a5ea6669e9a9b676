/*
 * Asks for a language in a modal dialog and returns the chosen one, or nothing. AskForLanguage
 * keeps a LanguageForm on its stack and hands its address to Procedure, which stores it in
 * DWLP_USER for the later messages. The list shows the languages' own names, so the answer is
 * found by comparing these names again.
 */
#include "installer/setup/wizard/language_form.h"

#include "installer/setup/wizard/form_controls.h"
#include "platform/controls/controls.h"
#include "platform/system/module.h"
#include "platform/window/dialog.h"

namespace installer {

namespace {

struct LanguageForm {
    // Both references are borrowed from AskForLanguage's caller and have to last while the dialog
    // is open.
    const Messages& messages;
    const Texts& languages;
    // Goes in as the preselected language and comes out as the answer.
    std::string chosen;
};

INT_PTR Procedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(dialog, DWLP_USER, lParam);
        const auto& form = *reinterpret_cast<const LanguageForm*>(lParam);
        SetWindowText(dialog, form.messages[Message::SelectLanguage].c_str());
        SetDlgItemText(dialog, LANGUAGE_TEXT, form.messages[Message::WhichLanguage].c_str());
        SetDlgItemText(dialog, IDOK, form.messages[Message::Ok].c_str());
        SetDlgItemText(dialog, IDCANCEL, form.messages[Message::Cancel].c_str());
        const auto send = [&](UINT request, WPARAM first, const std::string& text) {
            return SendDlgItemMessage(dialog, LANGUAGE_LIST, request, first,
                                      reinterpret_cast<LPARAM>(text.c_str()));
        };
        for (const std::string& language : form.languages) send(CB_ADDSTRING, 0, OwnNameOfLanguage(language));
        // -1 searches from the top. When the name isn't found the result is negative, and the
        // first entry is selected instead.
        if (send(CB_SELECTSTRING, static_cast<WPARAM>(-1), OwnNameOfLanguage(form.chosen)) < 0)
            SendDlgItemMessage(dialog, LANGUAGE_LIST, CB_SETCURSEL, 0, 0);
        return TRUE;
    }
    const int command = message == WM_COMMAND ? LOWORD(wParam) : 0;
    if (command != IDOK && command != IDCANCEL) return FALSE;
    auto& form = *reinterpret_cast<LanguageForm*>(GetWindowLongPtr(dialog, DWLP_USER));
    const std::string chosen = WindowText(GetDlgItem(dialog, LANGUAGE_LIST));
    // When no name matches, the preselected language stays. Cancel comes through here too, but
    // then the caller drops the value.
    for (const std::string& language : form.languages)
        if (OwnNameOfLanguage(language) == chosen) form.chosen = language;
    EndDialog(dialog, command);
    return TRUE;
}

}  // namespace

std::optional<std::string> AskForLanguage(const Messages& messages, const Texts& languages,
                                          const std::string& preselected) {
    LanguageForm form{messages, languages, preselected};
    const INT_PTR answer = DialogBoxParam(GetModuleHandle(nullptr), MAKEINTRESOURCE(LANGUAGE_DIALOG), 0,
                                          Procedure, reinterpret_cast<LPARAM>(&form));
    // Anything but IDOK counts as cancelled, also a dialog that couldn't be opened.
    if (answer != IDOK) return std::nullopt;
    return form.chosen;
}

}  // namespace installer
