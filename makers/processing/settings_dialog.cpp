/*
 * Builds a dialog in memory from an engine's parameters and shows it modally. Layout, Fill and
 * Take share one numbering: a parameter's position in the list gives its control ids, so the list
 * must not change while the dialog is open. Fill shows the current values, and Take writes the
 * chosen ones back, on OK only.
 */
#include "makers/processing/settings_dialog.h"

#include <algorithm>

#include "platform/controls/controls.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"
#include "runtime/lw1.h"

namespace {

constexpr int margin = 7, controlWidth = 190, firstControl = 100, controlsEach = 100;

// Choice 3 of parameter 2 is control 303. More than 100 choices would run into the next
// parameter's ids; starting at 100 keeps clear of IDOK and IDCANCEL.
int ControlOf(std::size_t parameter, std::size_t choice = 0) {
    return static_cast<int>(firstControl + parameter * controlsEach + choice);
}

// The rows of a dialog from the top down.
class Layout {
  public:
    Layout() {
        template_.caption = "Filter Settings";
        template_.style = DS_MODALFRAME | DS_CENTER | WS_POPUP | WS_CAPTION | WS_SYSMENU;
        template_.fontName = "MS Shell Dlg";
        template_.fontSize = 8;
        // Rows on the left, a gap of 9, and a column of buttons 50 wide on the right: 263 dialog
        // units.
        template_.width = margin + controlWidth + 9 + 50 + margin;
    }

    // A list to choose from.
    void AddChoice(const Parameter& parameter, int id) {
        AddControl(template_, "STATIC", parameter.label + std::string(":"), 0, IDC_STATIC, margin, y_ + 2, 80,
                   9);
        // The height of 60 includes the list when dropped down; closed, the box fits the 19 units
        // that a row takes.
        AddControl(template_, "COMBOBOX", "", CBS_DROPDOWNLIST | WS_TABSTOP, id, margin + 84, y_,
                   controlWidth - 84, 60);
        y_ += 19;
    }

    // A box for each bit, in two columns.
    void AddMask(const Parameter& parameter, std::size_t index) {
        // Rounded up, so five choices make three rows: three boxes on the left and two on the
        // right.
        const int rows = static_cast<int>(parameter.choices.size() + 1) / 2;
        AddControl(template_, "BUTTON", parameter.label, BS_GROUPBOX, IDC_STATIC, margin, y_, controlWidth,
                   17 + 13 * rows);
        for (int i = 0; i < static_cast<int>(parameter.choices.size()); ++i) {
            // Boxes run down the first column, then the second: with three rows, box 3 is in
            // column 1, row 0, at x = 99.
            const int x = margin + 8 + i / rows * 84, width = i < rows ? 82 : 95;
            AddControl(template_, "BUTTON", parameter.choices[i].text,
                       BS_AUTOCHECKBOX | WS_TABSTOP | (i == 0 ? WS_GROUP : 0), ControlOf(index, i), x,
                       y_ + 12 + i % rows * 13, width, 10);
        }
        // The group box is 17 + 13 * rows high; the other 7 units are the gap below it.
        y_ += 24 + 13 * rows;
    }

    // To be called once, after the last row: it adds the buttons each time, and the height depends
    // on where the rows ended.
    const DialogTemplate& Finish() {
        const int x = template_.width - margin - 50;
        AddControl(template_, "BUTTON", "OK", BS_DEFPUSHBUTTON | WS_TABSTOP | WS_GROUP, IDOK, x, margin, 50,
                   14);
        AddControl(template_, "BUTTON", "Cancel", BS_PUSHBUTTON | WS_TABSTOP, IDCANCEL, x, margin + 17, 50,
                   14);
        // Both buttons need 31 units, 14 each and 3 between them, even if there are few rows or
        // none.
        template_.height = std::max(y_, 2 * margin + 31);
        return template_;
    }

  private:
    DialogTemplate template_;
    int y_ = margin;
};

void Fill(HWND dialog, const std::vector<Parameter>& parameters) {
    for (std::size_t i = 0; i < parameters.size(); ++i) {
        // Stays 0 for masks, which have boxes instead, and for parameters without a label, which
        // have no control.
        const HWND list = parameters[i].label && !parameters[i].isMask ? GetDlgItem(dialog, ControlOf(i)) : 0;
        for (std::size_t choice = 0; choice < parameters[i].choices.size(); ++choice) {
            const auto [text, value] = parameters[i].choices[choice];
            if (parameters[i].isMask) {
                CheckDlgButton(dialog, ControlOf(i, choice),
                               parameters[i].value & value ? BST_CHECKED : BST_UNCHECKED);
            } else if (list) {
                SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(Translated(text).c_str()));
                // The list isn't sorted, so positions in it match those in choices, as Take
                // expects. A value that matches no choice leaves nothing selected.
                if (value == parameters[i].value) SendMessage(list, CB_SETCURSEL, choice, 0);
            }
        }
    }
}

void Take(HWND dialog, std::vector<Parameter>& parameters) {
    for (std::size_t i = 0; i < parameters.size(); ++i) {
        Parameter& parameter = parameters[i];
        if (!parameter.label) continue;
        if (!parameter.isMask) {
            const LRESULT chosen = SendMessage(GetDlgItem(dialog, ControlOf(i)), CB_GETCURSEL, 0, 0);
            // With nothing selected the answer is CB_ERR, which is negative, and the old value
            // stays.
            if (chosen >= 0) parameter.value = parameter.choices[chosen].value;
            continue;
        }
        // Built anew from the boxes: with 1 and 4 checked out of 1, 2 and 4 it becomes 5. Bits
        // that have no box are lost.
        parameter.value = 0;
        for (std::size_t choice = 0; choice < parameter.choices.size(); ++choice)
            if (IsDlgButtonChecked(dialog, ControlOf(i, choice)))
                parameter.value |= parameter.choices[choice].value;
    }
}

INT_PTR DialogProcedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // Kept for WM_COMMAND, which doesn't bring the pointer along.
        SetWindowLongPtr(dialog, DWLP_USER, lParam);
        LW1_LocalizeWindow(dialog);
        Fill(dialog, *reinterpret_cast<std::vector<Parameter>*>(lParam));
        return TRUE;
    }
    // Esc and the close box arrive as IDCANCEL, too, so they need no case of their own.
    if (message != WM_COMMAND || (LOWORD(wParam) != IDOK && LOWORD(wParam) != IDCANCEL)) return FALSE;
    if (LOWORD(wParam) == IDOK)
        Take(dialog, *reinterpret_cast<std::vector<Parameter>*>(GetWindowLongPtr(dialog, DWLP_USER)));
    // The id becomes the result of DialogBoxIndirectParam, and so tells Show's caller whether OK
    // or Cancel was chosen.
    EndDialog(dialog, LOWORD(wParam));
    return TRUE;
}

}  // namespace

// PDF417 can't be read by these engines, so it isn't offered either.
HRESULT SettingsDialog::Show(IFilter* filter, std::int16_t, LONG* result) {
    const auto engine = ComPtr(filter).As<IEngine>();
    if (!engine) return E_NOINTERFACE;
    // A reference to the engine's own list: OK changes the engine directly, Cancel leaves it as it
    // was.
    std::vector<Parameter>& parameters = engine->Parameters();
    Layout layout;
    // Parameters without a label get no row but keep their index, so ids still match in Fill and
    // Take.
    for (std::size_t i = 0; i < parameters.size(); ++i) {
        if (parameters[i].isMask)
            layout.AddMask(parameters[i], i);
        else if (parameters[i].label)
            layout.AddChoice(parameters[i], ControlOf(i));
    }
    *result = static_cast<LONG>(DialogBoxIndirectParam(0, layout.Finish(), GetActiveWindow(), DialogProcedure,
                                                       reinterpret_cast<LPARAM>(&parameters)));
    return S_OK;
}
