// The dialog for named items: the list, and the fields of the item that is marked in it.
#include <algorithm>

#include "makers/comm_ui/comm_ui.h"
#include "makers/comm_ui/named_values.h"
#include "platform/controls/controls.h"
#include "platform/system/characters.h"
#include "platform/system/language_file.h"
#include "platform/system/locale.h"
#include "platform/system/runtime_file.h"
#include "platform/system/trimmed.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

namespace {

enum Control : int { ItemList = 100, ItemName = 101, SaveItem = 102, DeleteItem = 103, FirstField = 110 };

std::string InUsersLanguage(const char* text) {
    static const auto texts = LanguageFile::Read(FindRuntimeFile("TarqScnCommUI.loc"));
    const std::string* translated = texts ? texts->Find(text, GetUserDefaultLangID()) : nullptr;
    return translated ? *translated : text;
}

DialogTemplate MakeTemplate(const NamedList& list) {
    constexpr int margin = 7, listWidth = 94, labelWidth = 62, fieldWidth = 62, rowHeight = 18;
    constexpr int labels = margin + listWidth + 9, fields = labels + labelWidth,
                  buttons = fields + fieldWidth + 9;
    DialogTemplate dialog;
    dialog.caption = InUsersLanguage(list.caption);
    dialog.style = DS_MODALFRAME | DS_CENTER | WS_POPUP | WS_CAPTION | WS_SYSMENU;
    dialog.fontName = "MS Shell Dlg";
    dialog.fontSize = 8;
    dialog.width = buttons + 57 + margin;
    const int rows = static_cast<int>(list.fields.size()) + 1;
    dialog.height = static_cast<short>(std::max(110, rows * rowHeight + 38));

    AddControl(dialog, "LISTBOX", "", LBS_NOTIFY | WS_BORDER | WS_VSCROLL | WS_TABSTOP, ItemList, margin,
               margin, listWidth, dialog.height - 2 * margin);
    int y = margin;
    const auto addField = [&](const char* label, int id, bool isChosen) {
        AddControl(dialog, "STATIC", InUsersLanguage(label), 0, IDC_STATIC, labels, y + 2, labelWidth - 3, 9);
        if (isChosen)
            AddControl(dialog, "COMBOBOX", "", CBS_DROPDOWNLIST | WS_TABSTOP, id, fields, y, fieldWidth, 120);
        else
            AddControl(dialog, "EDIT", "", ES_AUTOHSCROLL | WS_BORDER | WS_TABSTOP, id, fields, y, fieldWidth,
                       13);
        y += rowHeight;
    };
    addField("&Name:", ItemName, false);
    for (std::size_t i = 0; i < list.fields.size(); ++i)
        addField(list.fields[i].label, FirstField + static_cast<int>(i), !list.fields[i].choices.empty());
    const auto addButton = [&](const char* text, int id, int x, int top, int width, DWORD style) {
        AddControl(dialog, "BUTTON", InUsersLanguage(text), style | WS_TABSTOP, id, x, top, width, 14);
    };
    const int last = dialog.height - margin - 14;
    addButton("&Save", SaveItem, labels, last, 57, BS_PUSHBUTTON);
    addButton("&Delete", DeleteItem, fields + fieldWidth - 57, last, 57, BS_PUSHBUTTON);
    addButton("OK", IDOK, buttons, margin, 57, BS_DEFPUSHBUTTON | WS_GROUP);
    addButton("Cancel", IDCANCEL, buttons, margin + 17, 57, BS_PUSHBUTTON);
    return dialog;
}

struct ListDialog {
    NamedList& list;
    LONG chosen;
    HWND window = 0;
    std::vector<std::string> shown{};  // by the fields, before somebody typed

    HWND Item(int id) const { return GetDlgItem(window, id); }

    std::string TextOf(int id) const {
        char text[256] = "";
        GetDlgItemText(window, id, text, sizeof(text));
        return text;
    }

    void FillChoices() const {
        for (std::size_t i = 0; i < list.fields.size(); ++i)
            for (const char* choice : list.fields[i].choices)
                SendMessage(Item(FirstField + static_cast<int>(i)), CB_ADDSTRING, 0,
                            reinterpret_cast<LPARAM>(InUsersLanguage(choice).c_str()));
    }

    void ShowValue(const Field& field, int control, int value) const {
        if (field.choices.empty())
            SetDlgItemText(window, control, ShowNumber(field, value).c_str());
        else
            SendMessage(Item(control), CB_SETCURSEL, static_cast<WPARAM>(value), 0);
    }

    bool TakeValue(const Field& field, int control, int& value) const {
        if (field.choices.empty()) return ReadNumber(field, TextOf(control), value);
        value = static_cast<int>(SendMessage(Item(control), CB_GETCURSEL, 0, 0));
        return true;
    }

    void Show() {
        SendMessage(Item(ItemList), LB_RESETCONTENT, 0, 0);
        for (const NamedValues& item : list.items)
            SendMessage(Item(ItemList), LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(item.name.c_str()));
        SendMessage(Item(ItemList), LB_SETCURSEL, static_cast<WPARAM>(chosen), 0);
        ShowMarked();
    }

    void ShowMarked() {
        chosen = static_cast<LONG>(SendMessage(Item(ItemList), LB_GETCURSEL, 0, 0));
        const bool isMarked = 0 <= chosen && chosen < std::ssize(list.items);
        if (!isMarked) chosen = -1;
        SetDlgItemText(window, ItemName, isMarked ? list.items[chosen].name.c_str() : "");
        for (std::size_t i = 0; i < list.fields.size(); ++i) {
            const int value = isMarked ? list.items[chosen].values[i] : list.fields[i].preferred;
            ShowValue(list.fields[i], FirstField + static_cast<int>(i), value);
        }
        EnableWindow(Item(DeleteItem), isMarked);
        shown = Typed();
    }

    std::vector<std::string> Typed() const {
        std::vector<std::string> texts{TextOf(ItemName)};
        for (std::size_t i = 0; i < list.fields.size(); ++i)
            texts.push_back(TextOf(FirstField + static_cast<int>(i)));
        return texts;
    }

    bool Refuse(const std::string& text, int control) const {
        MessageBox(window, text.c_str(), InUsersLanguage(list.caption).c_str(), MB_OK | MB_ICONWARNING);
        SetFocus(Item(control));
        return false;
    }

    bool Save() {
        NamedValues item{std::string(Trimmed(TextOf(ItemName))), {}};
        if (item.name.empty() || CountCharacters(item.name) > longestCommUIName)
            return Refuse(InUsersLanguage("Please enter a name of up to 33 characters."), ItemName);
        for (std::size_t i = 0; i < list.fields.size(); ++i) {
            const Field& field = list.fields[i];
            const int control = FirstField + static_cast<int>(i);
            if (!TakeValue(field, control, item.values.emplace_back()))
                return Refuse(InUsersLanguage("Please enter a number between these two:") + " " +
                                  ShowNumber(field, field.minimum) + " - " + ShowNumber(field, field.maximum),
                              control);
        }
        auto same = std::ranges::find(list.items, item.name, &NamedValues::name);
        if (same == list.items.end()) {
            if (list.items.size() == list.most) return Refuse(InUsersLanguage("The list is full."), ItemList);
            same = list.items.emplace(same);
        }
        *same = std::move(item);
        chosen = static_cast<LONG>(same - list.items.begin());
        Show();
        return true;
    }

    void Delete() {
        if (chosen < 0) return;
        list.items.erase(list.items.begin() + chosen);
        chosen = -1;
        Show();
    }

    bool OnCommand(int id, int event) {
        switch (id) {
            case ItemList:
                if (event == LBN_SELCHANGE) ShowMarked();
                return true;
            case SaveItem: Save(); return true;
            case DeleteItem: Delete(); return true;
            case IDOK:  // what was typed counts, saved or not
                if (Typed() == shown || Save()) EndDialog(window, id);
                return true;
            case IDCANCEL: EndDialog(window, id); return true;
            default: return false;
        }
    }
};

INT_PTR DialogProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(window, DWLP_USER, lParam);
        auto& dialog = *reinterpret_cast<ListDialog*>(lParam);
        dialog.window = window;
        dialog.FillChoices();
        dialog.Show();
        if (!dialog.list.items.empty()) return TRUE;
        SetFocus(dialog.Item(ItemName));  // for the first one
        return FALSE;
    }
    if (message != WM_COMMAND) return FALSE;
    return reinterpret_cast<ListDialog*>(GetWindowLongPtr(window, DWLP_USER))
        ->OnCommand(LOWORD(wParam), HIWORD(wParam));
}

}  // namespace

bool EditNamedList(HWND owner, NamedList& list, LONG& chosen) {
    NamedList edited = list;
    ListDialog dialog{edited, chosen};
    if (DialogBoxIndirectParam(0, MakeTemplate(list), owner, DialogProcedure,
                               reinterpret_cast<LPARAM>(&dialog)) != IDOK)
        return false;
    list = std::move(edited);
    chosen = dialog.chosen;
    return true;
}
