// Message boxes and sounds.
#include <algorithm>
#include <array>
#include <cstdio>

#include "platform/controls/controls.h"
#include "platform/dialogs/shown_dialogs.h"
#include "platform/drawing/gdi.h"
#include "platform/system/errors.h"
#include "platform/system/languages.h"
#include "platform/system/locale.h"
#include "platform/window/dialog.h"
#include "platform/window/display.h"
#include "platform/window/script.h"

namespace {

// In which messages are asked; others see English.
constexpr WORD languages[] = {LANG_ENGLISH,    LANG_GERMAN, LANG_FRENCH, LANG_SPANISH,
                              LANG_PORTUGUESE, LANG_KOREAN, LANG_ARABIC};

// The names stand in the order of languages, so a column found there is an index here. A row with
// fewer names ends in nulls, which Name replaces with English.
struct Button {
    int id;
    const char* names[std::size(languages)];

    const char* Name(WORD language) const {
        // Only the primary language counts, so Swiss German finds the column of German. A language
        // that isn't listed gives column 7, one past the last name, and falls back to English; so
        // does French for abortIt, whose column 2 is null.
        const auto column = std::ranges::find(languages, PRIMARYLANGID(language)) - languages;
        const char* const name = column < std::ssize(names) ? names[column] : nullptr;
        return name ? name : names[0];
    }
};

// clang-format off
constexpr Button ok{IDOK, {"OK", "OK", "OK", "Aceptar", "OK", "확인", "موافق"}};
constexpr Button cancel{IDCANCEL, {"Cancel", "Abbrechen", "Annuler", "Cancelar", "Cancelar", "취소", "إلغاء"}};
constexpr Button retry{IDRETRY, {"&Retry", "&Wiederholen", "&Réessayer", "&Reintentar", "&Repetir", "다시 시도", "إعادة المحاولة"}};
constexpr Button yes{IDYES, {"&Yes", "&Ja", "&Oui", "&Sí", "&Sim", "예", "نعم"}};
constexpr Button no{IDNO, {"&No", "&Nein", "&Non", "&No", "&Não", "아니요", "لا"}};
constexpr Button abortIt{IDABORT, {"&Abort", "&Abbrechen"}};
constexpr Button ignore{IDIGNORE, {"&Ignore", "&Ignorieren"}};
// clang-format on

// By the low four bits of the type.
const std::vector<Button>& ButtonsOf(UINT type) {
    // The order is that of the MB_ values from MB_OK, 0, to MB_RETRYCANCEL, 5, so no set may be
    // moved. A value from 6 to 15 shows a lone OK.
    static const std::array<std::vector<Button>, 6> sets = {
        {{ok}, {ok, cancel}, {abortIt, retry, ignore}, {yes, no, cancel}, {yes, no}, {retry, cancel}}};
    const std::size_t set = type & 0xF;
    return sets[set < sets.size() ? set : 0];
}

int DefaultButton(UINT type) {
    const auto& buttons = ButtonsOf(type);
    // Bits 8 to 11 count the default button from 0. MB_YESNOCANCEL | MB_DEFBUTTON2 is 0x103: set
    // 3, index 1, IDNO. An index past the end is held to the last button, so MB_OK with
    // MB_DEFBUTTON3 still gives IDOK.
    return buttons[std::min<std::size_t>(type >> 8 & 0xF, buttons.size() - 1)].id;
}

const char* IconOf(UINT type) {
    switch (type & 0xF0) {
        case MB_ICONHAND: return IDI_HAND;
        case MB_ICONQUESTION: return IDI_QUESTION;
        case MB_ICONEXCLAMATION: return IDI_EXCLAMATION;
        case MB_ICONASTERISK: return IDI_ASTERISK;
    }
    return nullptr;
}

// Dialog units
constexpr int margin = 8;
constexpr int widestText = 260;
constexpr int buttonWidth = 50;
constexpr int buttonHeight = 14;
constexpr int iconSize = 22;

// Answers dialog units: 4 to the base width, 8 to the base height. With a base of 8 by 16 pixels,
// lines break at 260 * 8 / 4 = 520 pixels, and a text of 100 by 32 pixels becomes 54 by 18 units.
// The divisions round down; the units added at the end make up for it.
SIZE MeasureText(const char* text) {
    const LONG base = GetDialogBaseUnits();
    const int cx = LOWORD(static_cast<DWORD>(base));
    const int cy = HIWORD(static_cast<DWORD>(base));
    RECT rect{0, 0, widestText * cx / 4, 0};
    const HDC dc = GetDC(0);
    // Layout draws the text with SS_NOPREFIX, so an ampersand must be measured as a character here
    // too.
    DrawText(dc, text, -1, &rect, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX | DT_EXPANDTABS);
    ReleaseDC(0, dc);
    return {rect.right * 4 / cx + 4, rect.bottom * 8 / cy + 2};
}

DialogTemplate Layout(const ShownMessage& message) {
    const char* const text = message.text.c_str();
    const UINT type = message.type;
    const WORD language = message.language ? message.language : GetUserDefaultLangID();
    const auto& buttons = ButtonsOf(type);
    const SIZE size = MeasureText(text);
    const char* icon = IconOf(type);
    const int textLeft = margin + (icon ? iconSize + margin : 0);
    const int buttonsWidth = static_cast<int>(buttons.size()) * (buttonWidth + 4) - 4;
    const int textHeight = std::max<int>(size.cy, icon ? iconSize : 0);

    DialogTemplate box;
    box.caption = message.caption;
    box.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_MODALFRAME | DS_CENTER | WS_VISIBLE;
    if (type & (MB_TOPMOST | MB_SYSTEMMODAL)) box.exStyle = WS_EX_TOPMOST;
    box.width = std::max(textLeft + size.cx, margin + buttonsWidth) + margin;
    box.height = margin + textHeight + margin + buttonHeight + margin;
    // The icon has to be added first, since HandleMessageBox finds it as the first child of the
    // box.
    if (icon) AddControl(box, "STATIC", "", SS_ICON, -1, margin, margin, iconSize, iconSize);
    AddControl(box, "STATIC", text, SS_NOPREFIX, -1, textLeft, margin + (textHeight - size.cy) / 2, size.cx,
               size.cy);
    int x = (box.width - buttonsWidth) / 2;
    for (const Button& button : buttons) {
        const DWORD look = button.id == DefaultButton(type) ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON;
        AddControl(box, "BUTTON", button.Name(language), WS_TABSTOP | look, button.id, x,
                   box.height - margin - buttonHeight, buttonWidth, buttonHeight);
        x += buttonWidth + 4;
    }
    return box;
}

INT_PTR HandleMessageBox(HWND box, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        const UINT type = static_cast<UINT>(lParam);
        if (const char* icon = IconOf(type))
            SendMessage(GetWindow(box, GW_CHILD), STM_SETICON, LoadIcon(0, icon), 0);
        // The focus is set here, so FALSE goes back to keep the dialog manager from moving it to
        // the first control with WS_TABSTOP.
        SendMessage(box, WM_NEXTDLGCTL, GetDlgItem(box, DefaultButton(type)), TRUE);
        return FALSE;
    }
    if (message != WM_COMMAND) return FALSE;
    // Escape and the close box need something to stand for: Cancel, or OK when that is all there is.
    const int id = LOWORD(wParam);
    // An id that has a control ends the box with that id. Escape sends IDCANCEL: a Yes/No or
    // Abort/Retry/Ignore box has no such button and stays open.
    if (GetDlgItem(box, id))
        EndDialog(box, id);
    else if (id == IDCANCEL && !GetDlgItem(box, IDYES) && !GetDlgItem(box, IDABORT))
        EndDialog(box, IDOK);
    return TRUE;
}

}  // namespace

int MessageBox(HWND owner, const char* text, const char* caption, UINT type) {
    return MessageBoxEx(owner, text, caption, type, 0);
}

int MessageBoxEx(HWND owner, const char* text, const char* caption, UINT type, WORD language) {
    if (owner && !IsWindow(owner)) {
        SetLastError(ERROR_INVALID_WINDOW_HANDLE);
        return 0;
    }
    const ShownMessage message{text ? text : "", caption ? caption : "Error", type, DefaultButton(type),
                               language};
    // Asked before the display is looked for, so a scripted answer counts with or without one.
    if (const auto answer = ScriptedAnswer(message)) return *answer;
    if (!Display::Get()) {
        std::fprintf(stderr, "%s: %s\n", message.caption.c_str(), message.text.c_str());
        return message.answer == IDRETRY ? IDCANCEL : message.answer;  // or it would be tried for ever
    }
    return ShowMessageBox(owner, message);
}

int ShowMessageBox(HWND owner, const ShownMessage& message) {
    // The texts are already in the template; HandleMessageBox needs only the type again, for the
    // icon and the default button.
    const DialogTemplate box = Layout(message);
    return static_cast<int>(DialogBoxIndirectParam(0, box, owner, HandleMessageBox, message.type));
}
