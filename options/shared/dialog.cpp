/*
 * Ties dialogs and pages of property sheets to C++ objects and moves values between bound
 * variables and controls. A window gets its object in Begin, through DWLP_USER, and from then on
 * Receive passes its messages to that object. Show copies the variables to the controls; a change
 * by the user goes through OnCommand to Take, which copies all of them back. isShowing_ keeps the
 * messages that filling causes from being taken for input. The help file, the living pages and the
 * templates are shared by all dialogs.
 */
#include "options/shared/dialog.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <map>
#include <tuple>

#include "options/shared/languages.h"
#include "options/shared/library_files.h"
#include "platform/drawing/gdi.h"
#include "platform/system/files.h"
#include "platform/system/meanwhile.h"
#include "platform/system/text.h"
#include "platform/system/western_text.h"
#include "platform/window/painting.h"

namespace {

std::string helpFile;

// A sheet keeps the record of a page that nobody has opened yet, and doesn't hear when the page goes. So the record has its
// number here, and a template and a title, by which it is found, that stay.
std::map<LPARAM, OptionDialog*> livingPages;
// A std::map doesn't move its entries when others are added, so pointers to a template and to the
// title in its key stay good.
std::map<std::tuple<HMODULE, UINT, std::string>, DialogTemplate> templates;

// Looks first in the module with the texts, then in this library; with neither the template is
// empty.
DialogTemplate FindTemplate(UINT number) {
    const auto found = FindDialog(TextModule(), MAKEINTRESOURCE(number));
    return found ? *found : FindDialog(ThisLibrary(), MAKEINTRESOURCE(number)).value_or(DialogTemplate{});
}

bool IsOfClass(HWND control, const char* name) {
    char found[40] = {};
    GetClassName(control, found, sizeof(found));
    return EqualNoCase(found, name);
}

// --- A value in its control, and back ---

void ShowValue(HWND control, LONG number) {
    // A button is checked for anything but 0. A combo box takes the number as its line from 0, and
    // -1 leaves none selected. Other controls show it in decimal.
    if (IsOfClass(control, "BUTTON")) {
        SendMessage(control, BM_SETCHECK, number != 0, 0);
    } else if (IsOfClass(control, "COMBOBOX")) {
        SendMessage(control, CB_SETCURSEL, static_cast<WPARAM>(number), 0);
    } else {
        SetWindowText(control, std::to_string(number).c_str());
    }
}
void ShowValue(HWND control, bool value) {
    // LONG{value} chooses the overload for numbers; a plain bool would call this function again
    // without end.
    ShowValue(control, LONG{value});
}
void ShowValue(HWND control, const std::string& text) {
    // Setting the same text again would move the caret to the start and send EN_CHANGE while the
    // user types.
    if (WindowText(control) != text) SetWindowText(control, text.c_str());
}

void TakeValue(HWND control, LONG& number) {
    if (IsOfClass(control, "BUTTON")) {
        number = SendMessage(control, BM_GETCHECK, 0, 0) == BST_CHECKED;
    } else if (IsOfClass(control, "COMBOBOX")) {
        const LRESULT line = SendMessage(control, CB_GETCURSEL, 0, 0);
        // Without a selected line the number keeps its value.
        if (line != CB_ERR) number = static_cast<LONG>(line);
    } else {
        constexpr long long smallest = std::numeric_limits<LONG>::min(),
                            largest = std::numeric_limits<LONG>::max();
        // A text without digits gives 0, and what is out of range goes to the nearest limit:
        // 3000000000 becomes 2147483647.
        const long long typed = std::strtoll(WindowText(control).c_str(), nullptr, 10);
        number = static_cast<LONG>(std::clamp(typed, smallest, largest));
    }
}
void TakeValue(HWND control, bool& value) {
    LONG number = 0;
    TakeValue(control, number);
    value = number != 0;
}
void TakeValue(HWND control, std::string& text) {
    text = WindowText(control);
}

}  // namespace

// --- Windows ---

OptionDialog::~OptionDialog() {
    // The sheet may still open a page after its object is gone; then ReceivePage must not find it.
    std::erase_if(livingPages, [this](const auto& page) { return page.second == this; });
    if (!window_) return;
    // From here on messages find no object, so DestroyWindow doesn't call into one that is half
    // destroyed. A page's window is left to its sheet.
    SetWindowLongPtr(window_, DWLP_USER, 0);
    if (isOwnWindow_) DestroyWindow(window_);
}

INT_PTR OptionDialog::Run(HWND owner) {
    isModal_ = true;
    return DialogBoxIndirectParam(ThisLibrary(), FindTemplate(number_), owner, &ReceiveDialog,
                                  reinterpret_cast<LPARAM>(this));
}

bool OptionDialog::Open(HWND owner) {
    isModal_ = false;
    isOwnWindow_ = CreateDialogIndirectParam(ThisLibrary(), FindTemplate(number_), owner, &ReceiveDialog,
                                             reinterpret_cast<LPARAM>(this)) != 0;
    return isOwnWindow_;
}

void OptionDialog::Close(INT_PTR result) {
    isModal_ ? EndDialog(window_, result) : DestroyWindow(window_);
}

PROPSHEETPAGE OptionDialog::MakePage() {
    static LPARAM lastPage = 0;
    // Numbers aren't used twice, so an old record can't lead to a later object, even one at the
    // same address.
    livingPages[++lastPage] = this;
    const auto kept = templates.insert_or_assign({TextModule(), number_, title}, FindTemplate(number_)).first;
    PROPSHEETPAGE page;
    page.dwFlags = PSP_DLGINDIRECT | (HasHelp() ? PSP_HASHELP : 0) | (title.empty() ? 0 : PSP_USETITLE);
    page.pszTitle = std::get<std::string>(kept->first).c_str();
    page.hInstance = ThisLibrary();
    page.pResource = &kept->second;
    page.pfnDlgProc = &ReceivePage;
    page.lParam = lastPage;
    return page;
}

INT_PTR OptionDialog::ReceiveDialog(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    return message == WM_INITDIALOG ? reinterpret_cast<OptionDialog*>(lParam)->Begin(window)
                                    : Receive(window, message, wParam, lParam);
}

INT_PTR OptionDialog::ReceivePage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_INITDIALOG) return Receive(window, message, wParam, lParam);
    // For a page lParam is the sheet's record, and the number is in the record's own lParam. If
    // the object is gone, the page's window stays without one and Receive ignores its messages.
    const auto page = livingPages.find(reinterpret_cast<PROPSHEETPAGE*>(lParam)->lParam);
    return page == livingPages.end() ? TRUE : page->second->Begin(window);
}

INT_PTR OptionDialog::Begin(HWND window) {
    window_ = window;
    isApplied_ = false;
    // Comes before OnOpen, so that messages which OnOpen causes find the object.
    SetWindowLongPtr(window, DWLP_USER, reinterpret_cast<INT_PTR>(this));
    {
        const Meanwhile showing(isShowing_, true);
        OnOpen();
    }
    Show();
    return TRUE;
}

INT_PTR OptionDialog::Receive(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* dialog = reinterpret_cast<OptionDialog*>(GetWindowLongPtr(window, DWLP_USER));
    if (!dialog) return FALSE;
    LRESULT answer = 0;
    // The dialog's own handler goes first. Windows wants only TRUE from here and finds the real
    // answer in DWLP_MSGRESULT.
    if (dialog->OnMessage(message, wParam, lParam, answer)) {
        SetWindowLongPtr(window, DWLP_MSGRESULT, answer);
        return TRUE;
    }
    switch (message) {
        case WM_COMMAND: return dialog->OnCommand(LOWORD(wParam), HIWORD(wParam));
        case WM_NOTIFY: return dialog->OnNotify(*reinterpret_cast<const PSHNOTIFY*>(lParam));
        case WM_HELP: dialog->ShowHelp(reinterpret_cast<const HELPINFO*>(lParam)->dwContextId); return TRUE;
        case WM_DESTROY:
            dialog->window_ = 0;
            dialog->isOwnWindow_ = false;
            dialog->isApplied_ = true;
            return FALSE;
        default: return FALSE;
    }
}

// --- Events ---

INT_PTR OptionDialog::OnCommand(int control, int event) {
    // Filling a control can send the same events as typing. Were they handled, Take would read
    // controls that aren't filled yet over the variables.
    if (isShowing_) return FALSE;
    const bool isBound = std::ranges::count(bindings_, control, &Binding::control) > 0;
    if (isBound) {
        const bool isChange =
            event == BN_CLICKED || event == EN_CHANGE || event == CBN_SELCHANGE || event == CBN_EDITCHANGE;
        if (!isChange) return FALSE;
        Take();
        MarkChanged();
        OnChange(control);
        return TRUE;
    }
    if (event != BN_CLICKED && event != CBN_SELCHANGE) return FALSE;
    if (control == IDOK) {
        Take();
        // OnApply and OnCancel can refuse, and the dialog then stays open.
        if (OnApply()) Close(IDOK);
    } else if (control == IDCANCEL) {
        if (OnCancel()) Close(IDCANCEL);
    } else {
        OnClick(control);
    }
    return TRUE;
}

INT_PTR OptionDialog::OnNotify(const PSHNOTIFY& event) {
    const auto answer = [&](LRESULT result) {
        SetWindowLongPtr(window_, DWLP_MSGRESULT, result);
        return TRUE;
    };
    switch (event.hdr.code) {
        case PSN_SETACTIVE: OnActivate(); return answer(0);
        case PSN_KILLACTIVE: Take(); return answer(0);
        case PSN_APPLY:
            Take();
            // Set before OnApply, which can thus see it, and taken back when the page refuses.
            isApplied_ = true;
            if (OnApply()) return answer(PSNRET_NOERROR);
            isApplied_ = false;
            return answer(PSNRET_INVALID);
        // TRUE would stop the cancelling, so the result is turned round.
        case PSN_QUERYCANCEL: return answer(!OnCancel());
        case PSN_HELP: ShowHelp(); return answer(0);
        default: return FALSE;
    }
}

void OptionDialog::MarkChanged() const {
    SendMessage(GetParent(window_), PSM_CHANGED, static_cast<WPARAM>(window_), 0);
}

// --- Values ---

void OptionDialog::Show() {
    if (!window_) return;
    {
        const Meanwhile showing(isShowing_, true);
        for (const Binding& binding : bindings_)
            std::visit([&](auto* value) { ShowValue(Item(binding.control), *value); }, binding.value);
    }
    // Stands outside the block above, so events that OnShown causes are handled like the user's.
    OnShown();
}

void OptionDialog::Take() {
    if (!window_) return;
    for (const Binding& binding : bindings_)
        std::visit([&](auto* value) { TakeValue(Item(binding.control), *value); }, binding.value);
}

void OptionDialog::EnableAll(bool enable) {
    for (HWND control = window_ ? GetWindow(window_, GW_CHILD) : 0; control;
         control = GetWindow(control, GW_HWNDNEXT))
        EnableWindow(control, enable);
}

std::string OptionDialog::GetText(int control) const {
    return WindowText(Item(control));
}

RECT OptionDialog::PlaceOf(int control) const {
    RECT place;
    GetWindowRect(Item(control), &place);
    MapWindowPoints(0, window_, reinterpret_cast<POINT*>(&place), 2);
    return place;
}

// A positive way goes up: top 50 and way 12 give 38.
void OptionDialog::MoveUp(int control, int way) const {
    const RECT place = PlaceOf(control);
    SetWindowPos(Item(control), 0, place.left, place.top - way, 0, 0,
                 SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void OptionDialog::SetLine(int list, LONG line) const {
    SendMessage(Item(list), CB_SETCURSEL, static_cast<WPARAM>(line), 0);
}

LONG OptionDialog::GetLine(int list) const {
    return static_cast<LONG>(SendMessage(Item(list), CB_GETCURSEL, 0, 0));
}

void OptionDialog::SetChoices(int control, const std::vector<std::string>& lines) const {
    const HWND list = Item(control);
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    const HDC dc = GetDC(list);
    // The lines must be measured in the list's own font, not in the one a fresh DC has. The old
    // font goes back before the DC is released.
    const HFONT before = SelectObject(dc, static_cast<HFONT>(SendMessage(list, WM_GETFONT, 0, 0)));
    LONG widest = 0;
    for (const std::string& line : lines) {
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
        SIZE size = {};
        GetTextExtentPoint32(dc, line.c_str(), static_cast<int>(line.size()), &size);
        widest = std::max<LONG>(widest, size.cx);
    }
    SelectObject(dc, before);
    ReleaseDC(list, dc);
    // Leaves room for the scroll bar and both edges: a widest line of 120, a bar of 17 and edges
    // of 2 make 120 + 17 + 4 = 141.
    const LONG rest = GetSystemMetrics(SM_CXVSCROLL) + 2 * GetSystemMetrics(SM_CXEDGE);
    SendMessage(list, CB_SETDROPPEDWIDTH, static_cast<WPARAM>(widest + rest), 0);
}

void OptionDialog::LimitText(int control, int letters) const {
    SendMessage(Item(control), EM_LIMITTEXT, static_cast<WPARAM>(letters), 0);
}

void OptionDialog::KeepPrintable(int field) const {
    std::u16string text = Widen(GetText(field));
    // Control letters go, and so does what Narrow can only give as "?" in the western code page; a
    // real "?" has to be excepted.
    const auto cantBePrinted = [](char16_t letter) {
        return letter < ' ' || letter == 0x7F ||
               (letter != '?' && Narrow({&letter, 1}, westernCodePage) == "?");
    };
    // Stopping when nothing was removed also ends the round if the new text brings EN_CHANGE and,
    // through OnChange, a second call.
    if (!std::erase_if(text, cantBePrinted)) return;
    // Setting the text loses the caret's place, so it is read before and put back after.
    DWORD start = 0, end = 0;
    SendMessage(Item(field), EM_GETSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
    SetText(field, Narrow(text));
    SendMessage(Item(field), EM_SETSEL, start, end);
}

// --- Help ---

void OptionDialog::SetHelpFile(const std::string& path) {
    // A path without a file clears the old one; MakePage then leaves out PSP_HASHELP and ShowHelp
    // does nothing.
    helpFile = GetFileAttributes(path.c_str()) == INVALID_FILE_ATTRIBUTES ? "" : path;
}

const std::string& OptionDialog::HelpFile() {
    return helpFile;
}

bool OptionDialog::HasHelp() {
    return !helpFile.empty();
}

void OptionDialog::ShowHelp(DWORD_PTR controlContext) const {
    if (!HasHelp()) return;
    if (controlContext) {
        WinHelp(window_, helpFile.c_str(), HELP_CONTEXTPOPUP, controlContext);
    } else {
        WinHelp(window_, helpFile.c_str(), HELP_CONTEXT, helpContext);
    }
}

// --- Sheets ---

namespace {

std::vector<PROPSHEETPAGE> MakePages(const std::vector<OptionDialog*>& dialogs) {
    std::vector<PROPSHEETPAGE> pages;
    for (OptionDialog* dialog : dialogs) pages.push_back(dialog->MakePage());
    return pages;
}

PROPSHEETHEADER MakeSheet(HWND owner, const std::vector<PROPSHEETPAGE>& pages) {
    PROPSHEETHEADER sheet;
    sheet.dwFlags = PSH_PROPSHEETPAGE;
    sheet.hwndParent = owner;
    sheet.hInstance = ThisLibrary();
    sheet.nPages = static_cast<UINT>(pages.size());
    // This is only a pointer, so the pages have to live until PropertySheet has returned.
    sheet.ppsp = pages.data();
    return sheet;
}

// Called before the sheet is created, when its style can still be changed. It becomes a child
// window without a frame, and WS_EX_CONTROLPARENT lets the Tab key go into it.
int LieInside(HWND, UINT message, LPARAM lParam) {
    if (message == PSCB_PRECREATE)
        *reinterpret_cast<SheetWindow*>(lParam) = {WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT};
    return 0;
}

}  // namespace

INT_PTR RunSheet(HWND owner, const std::string& title, const std::vector<OptionDialog*>& pages) {
    const std::vector<PROPSHEETPAGE> records = MakePages(pages);
    PROPSHEETHEADER sheet = MakeSheet(owner, records);
    sheet.pszCaption = title.c_str();
    const INT_PTR result = PropertySheet(&sheet);
    // PropertySheet gives 0 for a cancelled sheet; other results, also -1 for an error, go
    // through.
    return result == 0 ? IDCANCEL : result;
}

HWND OpenSheet(HWND dialog, int frame, const std::vector<OptionDialog*>& pages) {
    const std::vector<PROPSHEETPAGE> records = MakePages(pages);
    PROPSHEETHEADER sheet = MakeSheet(dialog, records);
    sheet.dwFlags |= PSH_MODELESS | PSH_USECALLBACK;
    sheet.pfnCallback = &LieInside;
    // A modeless sheet gives its window, not a result. The control called frame only marks the
    // place: the sheet gets its corner but not its size, and the control is hidden.
    const HWND window = static_cast<HWND>(PropertySheet(&sheet)), place = GetDlgItem(dialog, frame);
    RECT area;
    GetWindowRect(place, &area);
    MapWindowPoints(0, dialog, reinterpret_cast<POINT*>(&area), 2);
    ShowWindow(place, SW_HIDE);
    SetWindowPos(window, place, area.left, area.top, 0, 0,
                 SWP_NOSIZE | SWP_NOACTIVATE);  // and in its tab order
    return window;
}
