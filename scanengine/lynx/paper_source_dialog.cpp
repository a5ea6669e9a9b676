/*
 * Shows a modal dialog with a combo box of the offered paper sources and hands back the one
 * picked. A Choice on the caller's stack carries data both ways: its address reaches
 * DialogProcedure with WM_INITDIALOG and stays in DWLP_USER until OK stores the picked bit in it.
 */
#include "scanengine/lynx/paper_source_dialog.h"

#include <algorithm>

#include "platform/controls/controls.h"
#include "platform/system/module.h"
#include "platform/window/dialog.h"

namespace {

struct Choice {
    int offered;
    PaperSource chosen;
};

void FillList(HWND list, const Choice& choice) {
    for (const PaperSourceRow& row : paperSources) {
        if (!(choice.offered & row.bit)) continue;
        const std::string name = EngineText(row.name);
        const LRESULT item = SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(name.c_str()));
        // The bit travels with its item, so reading the pick back doesn't depend on the order of
        // the list.
        SendMessage(list, CB_SETITEMDATA, static_cast<WPARAM>(item), row.bit);
    }
    // The search runs from the last item down to 0, so a source that isn't offered leaves the
    // first one selected.
    LRESULT current = SendMessage(list, CB_GETCOUNT, 0, 0) - 1;
    while (current > 0 && SendMessage(list, CB_GETITEMDATA, static_cast<WPARAM>(current), 0) != choice.chosen)
        --current;
    SendMessage(list, CB_SETCURSEL, static_cast<WPARAM>(std::max<LRESULT>(current, 0)), 0);
}

INT_PTR DialogProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND list = GetDlgItem(dialog, PAPER_SOURCE_LIST);
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(dialog, DWLP_USER, lParam);
        FillList(list, *reinterpret_cast<const Choice*>(lParam));
        return TRUE;
    }
    if (message != WM_COMMAND || (LOWORD(wParam) != IDOK && LOWORD(wParam) != IDCANCEL)) return FALSE;
    const LRESULT item = SendMessage(list, CB_GETCURSEL, 0, 0);
    // In an empty list CB_GETCURSEL gives -1: OK then closes the dialog and leaves the choice as
    // it was.
    if (LOWORD(wParam) == IDOK && item >= 0) {
        auto& choice = *reinterpret_cast<Choice*>(GetWindowLongPtr(dialog, DWLP_USER));
        choice.chosen =
            static_cast<PaperSource>(SendMessage(list, CB_GETITEMDATA, static_cast<WPARAM>(item), 0));
    }
    EndDialog(dialog, LOWORD(wParam));
    return TRUE;
}

}  // namespace

bool ShowPaperSourceDialog(HWND owner, int offered, PaperSource& chosen) {
    Choice choice{offered, chosen};
    const HINSTANCE module = ModuleFromAddress(reinterpret_cast<const void*>(&DialogProcedure));
    const INT_PTR result = DialogBoxParam(module, MAKEINTRESOURCE(PAPER_SOURCE_DIALOG), owner,
                                          DialogProcedure, reinterpret_cast<LPARAM>(&choice));
    // Cancel doesn't write to the Choice, so this copy changes nothing then.
    chosen = choice.chosen;
    return result == IDOK;
}
