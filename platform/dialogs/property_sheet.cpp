/*
 * Builds a dialog around a tab control and runs other dialogs, the pages, as its children.
 * PropertySheet copies the header's pages into a Sheet, gives up if one lacks a template, and
 * opens the window; WM_INITDIALOG then ties the object to that window, and later messages find it
 * there. Tabs and messages from pages lead to show, which creates a page on first use and swaps it
 * for the one before. Buttons lead to press, which asks the pages through tell before anything
 * closes. The order of pages_ is also the order of the tabs, so one index serves both.
 */
#include "platform/dialogs/property_sheet.h"

#include <optional>
#include <vector>

#include "platform/controls/control.h"
#include "platform/system/errors.h"
#include "platform/system/handles.h"

namespace {

constexpr int buttonWidth = 50, buttonHeight = 14;  // dialog units
constexpr int gap = 4, edge = 7;
constexpr SIZE smallestPage{160, 60};

// Stands behind a page handle and holds its own copy of the record until a sheet takes it over.
struct PageObject : HandleObject {
    explicit PageObject(const PROPSHEETPAGE& page) : record(page) {}
    PROPSHEETPAGE record;
};

// No dialog means that the template wasn't found, and complete then rejects the sheet. The window
// stays 0 until create makes it.
struct Page {
    PROPSHEETPAGE record;
    std::optional<DialogTemplate> dialog;
    std::string title;
    HWND window = 0;
    bool changed = false;
};

// Has to be made with make_shared: Receive calls shared_from_this on the plain pointer that open
// passes along.
class Sheet : public std::enable_shared_from_this<Sheet> {
  public:
    explicit Sheet(const PROPSHEETHEADER& header)
        : flags_(header.dwFlags), callback_(header.pfnCallback), startPage_(header.nStartPage) {
        for (UINT i = 0; i < header.nPages; i++) {
            if (header.dwFlags & PSH_PROPSHEETPAGE) {
                // A handle that isn't found is skipped, so pages_ may hold fewer than nPages
                // entries; begin therefore limits the start page by pages_.
                addPage(header.ppsp[i]);
            } else if (auto page = FindHandle<PageObject>(header.phpage[i])) {
                addPage(page->record);
                RemoveHandle(header.phpage[i]);  // the sheet's own from now on
            }
        }
    }

    // Must be true before open: describe and create use each page's dialog unchecked, and describe
    // takes the font from the first page.
    bool complete() const {
        for (const Page& page : pages_) {
            if (!page.dialog) return false;
        }
        return !pages_.empty();
    }

    HWND open(const PROPSHEETHEADER& header) {
        SheetWindow look{.style = WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_MODALFRAME | DS_SETFONT,
                         .exStyle = WS_EX_CONTROLPARENT};
        // The callback may change the styles, so it runs before describe. WS_CHILD in the result,
        // not a flag in the header, decides whether there are buttons and a margin.
        if (flags_ & PSH_USECALLBACK && callback_)
            callback_(0, PSCB_PRECREATE, reinterpret_cast<LPARAM>(&look));
        isChild_ = look.style & WS_CHILD;
        std::string caption = header.pszCaption ? header.pszCaption : "";
        if (flags_ & PSH_PROPTITLE) caption = "Properties for " + caption;
        return CreateDialogIndirectParam(header.hInstance, describe(caption, look), header.hwndParent,
                                         &Receive, reinterpret_cast<LPARAM>(this));
    }

  private:
    void addPage(const PROPSHEETPAGE& record) {
        Page page{.record = record, .dialog = {}, .title = {}};
        if (record.dwFlags & PSP_DLGINDIRECT) {
            if (record.pResource) page.dialog = *record.pResource;
        } else {
            page.dialog = FindDialog(record.hInstance, record.pszTemplate);
        }
        if (page.dialog) page.title = page.dialog->caption;
        if (record.dwFlags & PSP_USETITLE && record.pszTitle) {
            // A title is either a string or a resource number in the pointer's place, which must
            // not be read as text. A number without a string leaves the tab blank.
            bool numbered = IS_INTRESOURCE(record.pszTitle);
            UINT number = static_cast<UINT>(reinterpret_cast<std::uintptr_t>(record.pszTitle));
            page.title = numbered ? FindString(record.hInstance, number).value_or("") : record.pszTitle;
        }
        pages_.push_back(std::move(page));
    }

    bool hasHelp() const {
        bool wanted = flags_ & PSH_HASHELP;
        for (const Page& page : pages_) wanted |= (page.record.dwFlags & PSP_HASHELP) != 0;
        return wanted;
    }

    // The frame around the largest page; tabs above, buttons below.
    DialogTemplate describe(const std::string& caption, const SheetWindow& look) const {
        // Two pages of 100 by 50 units are widened to 160 by 60. The tab control is then 166 by
        // 80, and with margins of 7 and a row of buttons the sheet is 180 by 112.
        SIZE page = smallestPage;
        for (const Page& each : pages_)
            page = {std::max<LONG>(page.cx, each.dialog->width),
                    std::max<LONG>(page.cy, each.dialog->height)};
        constexpr int tabs = 17, border = 3;
        int width = page.cx + 2 * border, height = page.cy + tabs + border;
        int margin = isChild_ ? 0 : edge;

        DialogTemplate sheet;
        sheet.caption = caption;
        sheet.style = look.style;
        sheet.exStyle = look.exStyle;
        // Dialog units depend on the font, so the sheet measures in the same units as its first
        // page.
        sheet.fontName = pages_.front().dialog->fontName;
        sheet.fontSize = pages_.front().dialog->fontSize;
        sheet.width = width + 2 * margin;
        sheet.height = height + 2 * margin + (isChild_ ? 0 : buttonHeight + gap);
        AddControl(sheet, "SysTabControl32", "", WS_TABSTOP | WS_GROUP | WS_CLIPSIBLINGS, IDC_SHEET_TABS,
                   margin, margin, width, height);
        if (isChild_) return sheet;

        struct Button {
            int id;
            const char* text;
        };
        std::vector<Button> buttons = {{IDOK, "OK"}, {IDCANCEL, InUsersLanguage("Cancel", "Abbrechen")}};
        if (!(flags_ & PSH_NOAPPLYNOW))
            buttons.push_back({IDC_SHEET_APPLY, InUsersLanguage("&Apply", "&Übernehmen")});
        if (hasHelp()) buttons.push_back({IDHELP, InUsersLanguage("Help", "Hilfe")});
        int count = static_cast<int>(buttons.size());
        // The row ends flush with the tab control. With three buttons and a width of 166, x starts
        // at 7 + 166 - 150 - 8 = 15 and the last button ends at 173.
        int x = margin + width - count * buttonWidth - (count - 1) * gap;
        for (const Button& button : buttons) {
            DWORD style = (button.id == IDOK ? BS_DEFPUSHBUTTON | WS_GROUP : BS_PUSHBUTTON) |
                          (button.id == IDC_SHEET_APPLY ? WS_DISABLED : 0);
            AddControl(sheet, "BUTTON", button.text, WS_TABSTOP | style, button.id, x, margin + height + gap,
                       buttonWidth, buttonHeight);
            x += buttonWidth + gap;
        }
        return sheet;
    }

    // --- Pages ---

    HWND tabs() const { return GetDlgItem(sheet_, IDC_SHEET_TABS); }

    void begin(HWND sheet) {
        // Comes first, since tabs, create and show all go through sheet_.
        sheet_ = sheet;
        for (Page& page : pages_) {
            TCITEM tab;
            tab.mask = TCIF_TEXT;
            tab.pszText = page.title.data();
            // The index is never below the number of tabs so far, so each tab goes to the end and
            // keeps the index of its page.
            SendMessage(tabs(), TCM_INSERTITEM, pages_.size(), reinterpret_cast<LPARAM>(&tab));
        }
        if (flags_ & PSH_USECALLBACK && callback_) callback_(sheet, PSCB_INITIALIZED, 0);
        for (Page& page : pages_) {
            if (page.record.dwFlags & PSP_PREMATURE) create(page);
        }
        // A start page past the end becomes the last one: 5 of 2 pages gives index 1.
        show(std::min<int>(static_cast<int>(startPage_), static_cast<int>(pages_.size()) - 1));
    }

    // The tab control's area without its tabs, turned from its own coordinates into the sheet's,
    // because pages are children of the sheet and not of the tab control.
    RECT pagePlace() const {
        RECT place;
        GetClientRect(tabs(), &place);
        SendMessage(tabs(), TCM_ADJUSTRECT, FALSE, reinterpret_cast<LPARAM>(&place));
        MapWindowPoints(tabs(), sheet_, reinterpret_cast<POINT*>(&place), 2);
        return place;
    }

    bool create(Page& page) {
        // A page is created once and keeps its window, and with it what was typed, while other
        // tabs are shown.
        if (page.window) return true;
        PROPSHEETPAGE& record = page.record;
        if (record.dwFlags & PSP_USECALLBACK && record.pfnCallback &&
            !record.pfnCallback(0, PSPCB_CREATE, &record))
            return false;
        // Works on a copy of the template. The page must be a child without a frame, and it loses
        // WS_VISIBLE so that it stays hidden until show has told it PSN_SETACTIVE.
        DialogTemplate dialog = *page.dialog;
        dialog.style &=
            ~(WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_VISIBLE | WS_DISABLED | DS_MODALFRAME);
        dialog.style |= WS_CHILD | DS_CONTROL;
        // The page gets the address of the record inside pages_. It holds because pages_ doesn't
        // grow after the constructor.
        page.window = CreateDialogIndirectParam(record.hInstance, dialog, sheet_, record.pfnDlgProc,
                                                reinterpret_cast<LPARAM>(&record));
        RECT place = pagePlace();
        SetWindowPos(page.window, HWND_TOP, place.left, place.top, Width(place), Height(place),
                     SWP_NOACTIVATE);
        return page.window != 0;
    }

    LRESULT tell(const Page& page, UINT code, LPARAM parameter = 0) const {
        // A page that was never created has nothing to object to: 0 counts as consent. For the
        // others the result is cleared first, so that an answer to an earlier notification isn't
        // taken for this one.
        if (!page.window) return 0;
        PSHNOTIFY event{.hdr = {sheet_, 0, code}, .lParam = parameter};
        SetWindowLongPtr(page.window, DWLP_MSGRESULT, 0);
        return SendMessage(page.window, WM_NOTIFY, 0, reinterpret_cast<LPARAM>(&event));
    }

    Page* current() { return current_ >= 0 ? &pages_[static_cast<std::size_t>(current_)] : nullptr; }

    // The page before may refuse to go.
    bool show(int index) {
        // No notification goes out for the page that is already shown.
        if (index == current_) return true;
        if (index < 0 || index >= static_cast<int>(pages_.size())) return false;
        Page* before = current();
        Page& next = pages_[static_cast<std::size_t>(index)];
        if ((before && tell(*before, PSN_KILLACTIVE)) || !create(next)) {
            // The tab control has already moved to the clicked tab, so it is turned back to the
            // page that stays.
            SendMessage(tabs(), TCM_SETCURSEL, static_cast<WPARAM>(current_), 0);
            return false;
        }
        current_ = index;
        SendMessage(tabs(), TCM_SETCURSEL, static_cast<WPARAM>(index), 0);
        tell(next, PSN_SETACTIVE);
        ShowWindow(next.window, SW_SHOW);
        if (before) ShowWindow(before->window, SW_HIDE);  // the focus goes on to the next page
        if (HWND help = GetDlgItem(sheet_, IDHELP))
            EnableWindow(help, flags_ & PSH_HASHELP || next.record.dwFlags & PSP_HASHELP);
        return true;
    }

    // --- OK, Apply, Cancel ---

    // Every page that was created is asked; one that refuses keeps the sheet open.
    bool apply(bool closing) {
        // Pages are asked in order up to the first refusal, and those before it have then applied
        // already; the next attempt asks them again. PSNRET_INVALID also turns to the refusing
        // page, while PSNRET_INVALID_NOCHANGEPAGE leaves the current one.
        if (current() && tell(*current(), PSN_KILLACTIVE)) return false;
        for (std::size_t i = 0; i < pages_.size(); i++) {
            LRESULT answer = tell(pages_[i], PSN_APPLY, closing);
            if (answer == PSNRET_INVALID) show(static_cast<int>(i));
            if (answer != PSNRET_NOERROR) return false;
        }
        for (Page& page : pages_) page.changed = false;
        updateApply();
        // After Apply the page stays in front, though it was told PSN_KILLACTIVE above, so it is
        // made active again.
        if (!closing && current()) tell(*current(), PSN_SETACTIVE);
        return true;
    }

    bool cancel() {
        // Two rounds, so that no page has been reset when a later one refuses.
        for (const Page& page : pages_) {
            if (tell(page, PSN_QUERYCANCEL)) return false;
        }
        for (const Page& page : pages_) tell(page, PSN_RESET);
        return true;
    }

    void end(INT_PTR result) {
        // A modeless sheet is only hidden here; its owner destroys it. A modal one is destroyed by
        // PropertySheet once its loop ends.
        if (flags_ & PSH_MODELESS) ShowWindow(sheet_, SW_HIDE);
        EndDialog(sheet_, result);
    }

    void updateApply() {
        bool any = false;
        for (const Page& page : pages_) any |= page.changed;
        // Without an Apply button, as inside another window or with PSH_NOAPPLYNOW, only the marks
        // are kept.
        if (HWND button = GetDlgItem(sheet_, IDC_SHEET_APPLY)) EnableWindow(button, any);
    }

    void setChanged(HWND window, bool changed) {
        for (Page& page : pages_) {
            if (page.window == window) page.changed = changed;
        }
        updateApply();
    }

    void press(int button) {
        switch (button) {
            case IDOK:
                if (apply(true)) end(accepted);
                return;
            case IDCANCEL:
                // Cancel can't take back what Apply has done, so after a successful Apply the
                // caller still gets 1.
                if (cancel()) end(applied_ ? accepted : cancelled);
                return;
            case IDC_SHEET_APPLY: applied_ |= apply(false); return;
            case IDHELP:
                if (current()) tell(*current(), PSN_HELP);
                return;
            default: return;
        }
    }

    // --- Messages ---

    static INT_PTR Receive(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_INITDIALOG) {
            // Modal or not, the sheet lives as long as its window.
            auto sheet = reinterpret_cast<Sheet*>(lParam)->shared_from_this();
            ControlState(window) = sheet;
            sheet->begin(window);
            return TRUE;
        }
        // Messages before WM_INITDIALOG find no sheet and are left unhandled. The local pointer
        // keeps the object alive until the message is done, even if the window goes meanwhile.
        auto sheet = std::static_pointer_cast<Sheet>(ControlState(window));
        return sheet && sheet->receive(message, wParam, lParam);
    }

    bool answer(LRESULT result) const {
        // A dialog procedure's own result only says whether the message was handled; the value for
        // the sender goes through DWLP_MSGRESULT.
        SetWindowLongPtr(sheet_, DWLP_MSGRESULT, result);
        return true;
    }

    bool receive(UINT message, WPARAM wParam, LPARAM lParam) {
        switch (message) {
            case WM_COMMAND:
                if (HIWORD(wParam) == BN_CLICKED) press(LOWORD(wParam));
                return true;
            case WM_CLOSE: press(IDCANCEL); return true;
            case WM_NOTIFY: {
                const NMHDR& event = *reinterpret_cast<const NMHDR*>(lParam);
                if (event.idFrom != static_cast<UINT_PTR>(IDC_SHEET_TABS) || event.code != TCN_SELCHANGE)
                    return false;
                show(static_cast<int>(SendMessage(tabs(), TCM_GETCURSEL, 0, 0)));
                return true;
            }
            case WM_DESTROY:
                // Pages that were never created get their release call too.
                for (Page& page : pages_) {
                    if (page.record.dwFlags & PSP_USECALLBACK && page.record.pfnCallback)
                        page.record.pfnCallback(0, PSPCB_RELEASE, &page.record);
                }
                return false;

            case PSM_SETCURSEL: return answer(show(static_cast<int>(wParam)));
            case PSM_CHANGED: setChanged(static_cast<HWND>(wParam), true); return true;
            case PSM_UNCHANGED: setChanged(static_cast<HWND>(wParam), false); return true;
            case PSM_APPLY: return answer(apply(false));
            case PSM_GETCURRENTPAGEHWND: return answer(current() ? current()->window : 0);
            default: return false;
        }
    }

    static constexpr INT_PTR accepted = 1, cancelled = 0;

    DWORD flags_;
    PFNPROPSHEETCALLBACK callback_;
    UINT startPage_;
    bool isChild_ = false;
    std::vector<Page> pages_;
    HWND sheet_ = 0;
    // Stays -1 until a page has been shown; current then gives null.
    int current_ = -1;
    bool applied_ = false;
};

}  // namespace

INT_PTR PropertySheet(const PROPSHEETHEADER* header) {
    if (!header) return -1;
    auto sheet = std::make_shared<Sheet>(*header);
    if (!sheet->complete()) {
        SetLastError(ERROR_RESOURCE_NAME_NOT_FOUND);
        return -1;
    }
    // From WM_INITDIALOG on the window shares ownership of the sheet, so a modeless one outlives
    // this function.
    HWND window = sheet->open(*header);
    if (!window) return -1;
    if (header->dwFlags & PSH_MODELESS) {
        ShowWindow(window, SW_SHOW);
        return window;
    }
    INT_PTR result = RunModalDialog(window);
    DestroyWindow(window);
    return result;
}
