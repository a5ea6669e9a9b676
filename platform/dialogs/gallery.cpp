// Every standard control in a few tabs. With a folder as its argument it saves a picture of each tab and
// ends.
#include <cstdio>
#include <functional>
#include <string>
#include <vector>

#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog_faults.h"
#include "platform/dialogs/property_sheet.h"
#include "platform/drawing/gdi.h"
#include "platform/window/dialog.h"
#include "platform/window/testing.h"

namespace {

// Each set contains the one before. WS_GROUP begins a group that lasts until the next item with
// that style; arrow keys stay inside it, and automatic radio buttons switch each other off there.
constexpr DWORD shown = WS_VISIBLE | WS_CHILD, stop = shown | WS_TABSTOP, group = stop | WS_GROUP;

// Sizes and positions are in dialog units, which follow the font. All pages share this size, so
// items have to fit into 290 by 170.
DialogTemplate Page(const char* title, std::vector<DialogItem> items) {
    DialogTemplate page;
    page.caption = title;
    page.style = WS_CHILD | DS_CONTROL | DS_SETFONT;
    page.fontName = "MS Shell Dlg";
    page.fontSize = 8;
    page.width = 290;
    page.height = 170;
    page.items = std::move(items);
    return page;
}

// The fill functions find items by id, so an id has to be unique on its page but may come again on
// another. Those with -1 are never addressed.
DialogItem Item(const char* className, const char* text, DWORD style, int id, int x, int y, int width,
                int height) {
    DialogItem item;
    item.className = className;
    item.text = text;
    item.style = style;
    item.id = id;
    item.x = x;
    item.y = y;
    item.width = width;
    item.height = height;
    return item;
}

// For messages whose lParam is the address of a text or structure. SendNumber takes the ones where
// it is a plain value or a handle.
LRESULT Send(HWND page, int id, UINT message, WPARAM wParam = 0, const void* lParam = nullptr) {
    return SendDlgItemMessage(page, id, message, wParam, reinterpret_cast<LPARAM>(lParam));
}

LRESULT SendNumber(HWND page, int id, UINT message, WPARAM wParam, LPARAM lParam) {
    return SendDlgItemMessage(page, id, message, wParam, lParam);
}

// --- Buttons ---

DialogTemplate Buttons() {
    // Front opens the radio group, Back and Both belong to it because they lack WS_GROUP, and
    // Deskew closes it by opening the next. The order of the items therefore matters: one with
    // WS_GROUP among the three would split the choice. The SS_ICON items stay empty until
    // FillButtons sends them their icons.
    return Page("Buttons",
                {
                    Item("BUTTON", "Sides", shown | BS_GROUPBOX, -1, 7, 5, 130, 62),
                    Item("BUTTON", "&Front", group | BS_AUTORADIOBUTTON, 10, 15, 17, 110, 11),
                    Item("BUTTON", "&Back", shown | BS_AUTORADIOBUTTON, 11, 15, 31, 110, 11),
                    Item("BUTTON", "Bo&th (no duplex unit)", shown | BS_AUTORADIOBUTTON | WS_DISABLED, 12, 15,
                         45, 110, 11),
                    Item("BUTTON", "Clean up", shown | BS_GROUPBOX, -1, 150, 5, 133, 62),
                    Item("BUTTON", "&Deskew", group | BS_AUTOCHECKBOX, 13, 158, 17, 110, 11),
                    Item("BUTTON", "Remove &holes", stop | BS_AUTO3STATE, 14, 158, 31, 110, 11),
                    Item("BUTTON", "Crop", stop | BS_AUTOCHECKBOX | WS_DISABLED, 15, 158, 45, 110, 11),
                    Item("BUTTON", "&Scan", group | BS_DEFPUSHBUTTON, 16, 7, 78, 60, 14),
                    Item("BUTTON", "&Preview...", stop, 17, 73, 78, 60, 14),
                    Item("BUTTON", "Calibrate", stop | WS_DISABLED, 18, 139, 78, 60, 14),
                    Item("BUTTON", "On &line", stop | BS_AUTOCHECKBOX | BS_PUSHLIKE, 19, 205, 78, 60, 14),
                    Item("STATIC",
                         "A longer text that explains what the buttons above do, and goes on in a second "
                         "line when the first is full.",
                         shown, -1, 7, 102, 192, 26),
                    Item("STATIC", "In the middle", shown | SS_CENTER, -1, 7, 134, 90, 10),
                    Item("STATIC", "At the right", shown | SS_RIGHT, -1, 105, 134, 90, 10),
                    Item("STATIC", "Can't be changed now", shown | WS_DISABLED, -1, 7, 148, 120, 10),
                    Item("STATIC", "", shown | SS_ETCHEDHORZ, -1, 7, 98, 276, 1),
                    Item("STATIC", "", shown | SS_ICON, 20, 205, 104, 20, 20),
                    Item("STATIC", "", shown | SS_ICON, 21, 230, 104, 20, 20),
                    Item("STATIC", "", shown | SS_ICON, 22, 255, 104, 20, 20),
                    Item("STATIC", "", shown | SS_ICON, 23, 205, 130, 20, 20),
                });
}

void FillButtons(HWND page) {
    SendNumber(page, 10, BM_SETCHECK, BST_CHECKED, 0);
    SendNumber(page, 13, BM_SETCHECK, BST_CHECKED, 0);
    // Possible because 14 is a BS_AUTO3STATE box; the third state shows neither yes nor no.
    SendNumber(page, 14, BM_SETCHECK, BST_INDETERMINATE, 0);
    SendNumber(page, 15, BM_SETCHECK, BST_CHECKED, 0);
    // Instance 0 asks for the system's predefined icons. These are shared, so nobody here destroys
    // them.
    SendNumber(page, 20, STM_SETICON, LoadIcon(0, IDI_INFORMATION), 0);
    SendNumber(page, 21, STM_SETICON, LoadIcon(0, IDI_WARNING), 0);
    SendNumber(page, 22, STM_SETICON, LoadIcon(0, IDI_ERROR), 0);
    SendNumber(page, 23, STM_SETICON, LoadIcon(0, IDI_QUESTION), 0);
}

// --- Texts and choices ---

DialogTemplate Fields() {
    constexpr DWORD edit = stop | WS_BORDER | ES_AUTOHSCROLL;
    // Order matters here too. UDS_AUTOBUDDY makes the up-down control take the item just before it
    // as its partner, so 13 has to follow edit field 12; UDS_ALIGNRIGHT then places it at that
    // field's edge, whatever position is given. A label's underlined letter likewise leads to the
    // next item that can take the focus. The height of 80 for the combo boxes includes the list
    // that drops down.
    return Page(
        "Fields",
        {
            Item("STATIC", "&Name:", shown, -1, 7, 9, 50, 10),
            Item("EDIT", "Größe 210 × 297 mm", edit, 10, 60, 7, 95, 13),
            Item("STATIC", "Pass&word:", shown, -1, 7, 27, 50, 10),
            Item("EDIT", "secret", edit | ES_PASSWORD, 11, 60, 25, 95, 13),
            Item("STATIC", "&Copies:", shown, -1, 7, 45, 50, 10),
            Item("EDIT", "12", edit | ES_NUMBER, 12, 60, 43, 45, 13),
            Item("msctls_updown32", "",
                 shown | UDS_ALIGNRIGHT | UDS_AUTOBUDDY | UDS_ARROWKEYS | UDS_SETBUDDYINT, 13, 0, 0, 10, 10),
            Item("STATIC", "Read only:", shown, -1, 7, 63, 50, 10),
            Item("EDIT", "שלום, привет, مرحبا", edit | ES_READONLY, 14, 60, 61, 95, 13),
            Item("STATIC", "Disabled:", shown, -1, 7, 81, 50, 10),
            Item("EDIT", "nothing to do here", edit | WS_DISABLED, 15, 60, 79, 95, 13),
            Item("STATIC", "&Remarks:", shown, -1, 7, 97, 50, 10),
            Item("EDIT",
                 "The first line\r\nA second one that is rather long and has to go on "
                 "below\r\nThird\r\nFourth\r\nFifth\r\nSixth\r\nSeventh",
                 stop | WS_BORDER | WS_VSCROLL | ES_MULTILINE | ES_WANTRETURN | ES_AUTOVSCROLL, 16, 7, 108,
                 148, 52),
            Item("STATIC", "Reso&lution:", shown, -1, 165, 9, 48, 10),
            Item("COMBOBOX", "", stop | WS_VSCROLL | CBS_DROPDOWNLIST, 20, 215, 7, 68, 80),
            Item("STATIC", "Pa&ge size:", shown, -1, 165, 27, 48, 10),
            Item("COMBOBOX", "", stop | WS_VSCROLL | CBS_DROPDOWN, 21, 215, 25, 68, 80),
            Item("STATIC", "Disabled:", shown, -1, 165, 45, 48, 10),
            Item("COMBOBOX", "", stop | CBS_DROPDOWNLIST | WS_DISABLED, 22, 215, 43, 68, 80),
            Item("LISTBOX", "", stop | WS_BORDER | WS_VSCROLL | LBS_NOTIFY, 23, 165, 63, 57, 97),
            Item("LISTBOX", "", stop | WS_BORDER | WS_VSCROLL | LBS_EXTENDEDSEL, 24, 226, 63, 57, 97),
        });
}

void FillFields(HWND page) {
    for (const char* text : {"100 dpi", "150 dpi", "200 dpi", "300 dpi", "400 dpi", "600 dpi"}) {
        Send(page, 20, CB_ADDSTRING, 0, text);
        Send(page, 22, CB_ADDSTRING, 0, text);
    }
    for (const char* text : {"A3", "A4", "A5", "Letter", "Legal"}) Send(page, 21, CB_ADDSTRING, 0, text);
    // Indexes count from zero and the lists aren't sorted, so 3 is "300 dpi" and, in the next
    // line, 1 is "A4".
    SendNumber(page, 20, CB_SETCURSEL, 3, 0);
    SendNumber(page, 21, CB_SETCURSEL, 1, 0);
    SendNumber(page, 22, CB_SETCURSEL, 0, 0);
    // Twenty rows are more than fit: a line of text takes about 8 dialog units and the boxes are
    // 97 high, so the scroll bars get something to do.
    for (int i = 1; i <= 20; i++) {
        std::string text = "Job " + std::to_string(i);
        Send(page, 23, LB_ADDSTRING, 0, text.c_str());
        Send(page, 24, LB_ADDSTRING, 0, text.c_str());
    }
    SendNumber(page, 23, LB_SETCURSEL, 2, 0);
    // First and last index, both included: "Job 2" to "Job 4". The next message takes its
    // arguments the other way round, the state first and then the index, and adds "Job 6", which
    // leaves a gap in the selection.
    SendNumber(page, 24, LB_SELITEMRANGEEX, 1, 3);
    SendNumber(page, 24, LB_SETSEL, TRUE, 5);
    // The upper limit goes into the low word and the lower one into the high word, so this is 1 to
    // 99. Swapped, the arrows would count backwards.
    SendNumber(page, 13, UDM_SETRANGE, 0, MAKELPARAM(99, 1));
}

// --- Scales ---

DialogTemplate Scales() {
    // The up-down controls 19 and 20 have no UDS_AUTOBUDDY, unlike the one in Fields, and so stand
    // alone in the size given here.
    return Page(
        "Scales",
        {
            Item("STATIC", "&Brightness", shown, -1, 7, 7, 100, 10),
            Item("msctls_trackbar32", "", stop | TBS_AUTOTICKS, 10, 7, 18, 130, 20),
            Item("STATIC", "Con&trast", shown, -1, 7, 42, 100, 10),
            Item("msctls_trackbar32", "", stop | TBS_NOTICKS, 11, 7, 53, 130, 16),
            Item("msctls_trackbar32", "", stop | TBS_AUTOTICKS | TBS_BOTH | WS_DISABLED, 12, 7, 73, 130, 24),
            Item("msctls_trackbar32", "", stop | TBS_VERT | TBS_AUTOTICKS, 13, 150, 7, 24, 90),
            Item("SCROLLBAR", "", stop | SBS_HORZ, 14, 7, 105, 130, 11),
            Item("SCROLLBAR", "", stop | SBS_VERT, 15, 185, 7, 11, 90),
            Item("SCROLLBAR", "", stop | SBS_VERT | WS_DISABLED, 16, 203, 7, 11, 90),
            Item("msctls_progress32", "", shown, 17, 7, 126, 130, 10),
            Item("msctls_progress32", "", shown | PBS_VERTICAL, 18, 225, 7, 11, 90),
            Item("msctls_updown32", "", shown, 19, 245, 7, 12, 20),
            Item("msctls_updown32", "", shown | UDS_HORZ, 20, 262, 7, 21, 12),
        });
}

void FillScales(HWND page) {
    for (int id : {10, 11, 12, 13}) {
        // Here the minimum is the low word, the reverse of UDM_SETRANGE. The range goes before the
        // position because a position is limited to the range in force when it arrives.
        SendNumber(page, id, TBM_SETRANGE, TRUE, MAKELPARAM(0, 20));
        SendNumber(page, id, TBM_SETPOS, TRUE, 12);
    }
    for (int id : {14, 15, 16}) {
        // A page of 20 in 0 to 100 makes the thumb about a fifth of the track. The furthest
        // position is then 100 - 20 + 1 = 81, so 30 lies well inside.
        SCROLLINFO info{.fMask = SIF_ALL, .nMax = 100, .nPage = 20, .nPos = 30};
        SetScrollInfo(GetDlgItem(page, id), SB_CTL, &info, TRUE);
    }
    // No range is set, so the usual one of 0 to 100 holds and 65 is 65 percent.
    for (int id : {17, 18}) SendNumber(page, id, PBM_SETPOS, 65, 0);
}

// --- Lists ---

DialogTemplate Lists() {
    return Page(
        "Lists",
        {
            Item("SysListView32", "", stop | WS_BORDER | LVS_REPORT | LVS_SHOWSELALWAYS, 10, 7, 7, 160, 75),
            Item("SysListView32", "", stop | WS_BORDER | LVS_REPORT | LVS_NOCOLUMNHEADER | LVS_SINGLESEL, 11,
                 7, 88, 160, 72),
            Item("SysTreeView32", "", stop | WS_BORDER | TVS_HASBUTTONS | TVS_LINESATROOT | TVS_SHOWSELALWAYS,
                 12, 175, 7, 108, 75),
            Item("SysTreeView32", "", stop | WS_BORDER | TVS_HASBUTTONS | TVS_CHECKBOXES, 13, 175, 88, 108,
                 72),
        });
}

// The mask names the fields that count; without LVCF_FMT the alignment would be ignored. The width
// is in pixels, not in dialog units like the page. The cast is needed because the same structure
// also serves for reading titles back.
void AddColumn(HWND page, int id, int index, const char* title, int width, int format = LVCFMT_LEFT) {
    LVCOLUMN column;
    column.mask = LVCF_TEXT | LVCF_WIDTH | LVCF_FMT;
    column.pszText = const_cast<char*>(title);
    column.cx = width;
    column.fmt = format;
    Send(page, id, LVM_INSERTCOLUMN, static_cast<WPARAM>(index), &column);
}

// Rows have to be added from 0 upwards, since an index beyond the end is not kept as a gap. An
// empty list of texts adds no row.
void AddRow(HWND page, int id, int row, const std::vector<std::string>& texts) {
    for (int i = 0; i < static_cast<int>(texts.size()); i++) {
        LVITEM item;
        item.mask = LVIF_TEXT;
        item.iItem = row;
        item.iSubItem = i;
        item.pszText = const_cast<char*>(texts[static_cast<std::size_t>(i)].c_str());
        // Column 0 creates the row, and the further columns set texts in it, so the loop has to
        // begin with 0. LVM_SETITEMTEXT takes the row as wParam, while LVM_INSERTITEM reads it
        // from the structure and wants 0 there.
        Send(page, id, i ? LVM_SETITEMTEXT : LVM_INSERTITEM, static_cast<WPARAM>(i ? row : 0), &item);
    }
}

// The result is the handle to pass as parent for the next level; TVI_ROOT stands for the top.
HTREEITEM AddBranch(HWND page, int id, HTREEITEM parent, const char* text) {
    TVINSERTSTRUCT item;
    item.hParent = parent;
    item.item.mask = TVIF_TEXT;
    item.item.pszText = const_cast<char*>(text);
    return static_cast<HTREEITEM>(Send(page, id, TVM_INSERTITEM, 0, &item));
}

void FillLists(HWND page) {
    AddColumn(page, 10, 0, "File", 110);
    AddColumn(page, 10, 1, "Pages", 50, LVCFMT_RIGHT);
    AddColumn(page, 10, 2, "State", 80);
    // The first value says which style bits may change, the second what they become, so other
    // extended styles stay as they are.
    SendNumber(page, 10, LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_FULLROWSELECT, LVS_EX_FULLROWSELECT);
    // The first row is "Invoice 1001", 1 page, "Waiting"; the second "Invoice 1002", 4 pages,
    // "Sent". Rows 0, 3, 6 and 9 are the waiting ones.
    for (int i = 0; i < 12; i++)
        AddRow(
            page, 10, i,
            {"Invoice " + std::to_string(1001 + i), std::to_string(3 * i + 1), i % 3 ? "Sent" : "Waiting"});
    // This list hides its header but still needs a column, because the report view shows its rows
    // in columns.
    AddColumn(page, 11, 0, "", 200);
    SendNumber(page, 11, LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_CHECKBOXES, LVS_EX_CHECKBOXES);
    // Each row has a single text, picked by i. The bound has to match the number of names, as the
    // index isn't checked.
    for (int i = 0; i < 4; i++)
        AddRow(page, 11, i,
               {std::vector<std::string>{"Endorser", "Patch codes", "Double feed alarm",
                                         "Blank pages"}[static_cast<std::size_t>(i)]});
    LVITEM state;
    state.state = LVIS_SELECTED | LVIS_FOCUSED;
    // With the same bits in the mask, selection and focus are both set and nothing else changes.
    // It goes to row 2, "Invoice 1003".
    state.stateMask = state.state;
    Send(page, 10, LVM_SETITEMSTATE, 2, &state);
    // A check box is kept as the number of a state image, from bit 12 on: 1 is empty and 2 is
    // checked. The new mask limits the change to those bits, and it goes to row 1, "Patch codes".
    // The row and LVS_EX_CHECKBOXES have to be there already.
    state.state = 2 << 12;
    state.stateMask = LVIS_STATEIMAGEMASK;
    Send(page, 11, LVM_SETITEMSTATE, 1, &state);

    for (int id : {12, 13}) {
        HTREEITEM scanner = AddBranch(page, id, TVI_ROOT, "Scanner");
        HTREEITEM feeder = AddBranch(page, id, scanner, "Feeder");
        AddBranch(page, id, feeder, "Rollers");
        AddBranch(page, id, feeder, "Paper sensor");
        AddBranch(page, id, scanner, "Lamp");
        HTREEITEM server = AddBranch(page, id, TVI_ROOT, "Server");
        AddBranch(page, id, server, "Queue");
        // Expanding comes after the branches are added, since an item without children has nothing
        // to open. "Server" stays closed, so "Queue" is hidden at first and both states can be
        // seen.
        SendNumber(page, id, TVM_EXPAND, TVE_EXPAND, static_cast<LPARAM>(scanner));
        SendNumber(page, id, TVM_EXPAND, TVE_EXPAND, static_cast<LPARAM>(feeder));
        SendNumber(page, id, TVM_SELECTITEM, TVGN_CARET, static_cast<LPARAM>(feeder));
    }
}

// --- All of them in a property sheet ---

using Fill = void (*)(HWND page);

// One procedure serves all the pages. WM_INITDIALOG brings the address of the page's
// PROPSHEETPAGE, whose lParam carries the fill function that main put there; the items exist by
// then, so it can address them. FALSE leaves other messages to the default handling, and TRUE lets
// the dialog choose the first focus.
INT_PTR ReceiveForPage(HWND page, UINT message, WPARAM, LPARAM lParam) {
    if (message != WM_INITDIALOG) return FALSE;
    auto record = reinterpret_cast<const PROPSHEETPAGE*>(lParam);
    reinterpret_cast<Fill>(record->lParam)(page);
    return TRUE;
}

}  // namespace

int main(int count, char** arguments) {
    // Both arrays go by the same index, so a new page needs its entry at the same place in each.
    // The templates have to outlive the sheet, because the pages merely point to them.
    const DialogTemplate templates[] = {Buttons(), Fields(), Scales(), Lists()};
    const Fill fills[] = {FillButtons, FillFields, FillScales, FillLists};
    std::vector<PROPSHEETPAGE> pages;
    for (std::size_t i = 0; i < std::size(templates); i++) {
        PROPSHEETPAGE page;
        // Says that pResource holds a template in memory, instead of the name of a resource.
        page.dwFlags = PSP_DLGINDIRECT;
        page.pResource = &templates[i];
        page.pfnDlgProc = &ReceiveForPage;
        page.lParam = reinterpret_cast<LPARAM>(fills[i]);
        pages.push_back(page);
    }
    PROPSHEETHEADER header;
    header.dwFlags = PSH_PROPSHEETPAGE;
    header.pszCaption = "Controls";
    header.nPages = static_cast<UINT>(pages.size());
    // Taken after the loop, as push_back may move the pages to another address.
    header.ppsp = pages.data();
    // Without an argument the sheet is simply shown. A negative result means that it couldn't be
    // opened, and becomes exit code 1.
    if (count < 2) return PropertySheet(&header) < 0;

    ModalScript script;
    // PropertySheet doesn't return before the sheet is closed, so what is to happen with the open
    // sheet has to be set up beforehand.
    script.onDialog([&](HWND sheet) {
        // The argument "out" gives "out/controls" as the beginning of the path. What CheckPages
        // reports is printed and doesn't affect the exit code.
        for (const std::string& fault : CheckPages(sheet, arguments[1] + std::string("/controls")))
            std::puts(fault.c_str());
        // Closes the sheet as its Cancel button would; without it PropertySheet below would go on
        // waiting for a user.
        SendMessage(sheet, PSM_PRESSBUTTON, PSBTN_CANCEL, 0);
    });
    return PropertySheet(&header) < 0;
}
