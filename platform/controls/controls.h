// The standard controls BUTTON, STATIC, EDIT, SCROLLBAR, LISTBOX and COMBOBOX: their styles, messages and
// notifications.
//
// A control tells its parent what happened with WM_COMMAND: id and notification in wParam, its window in
// lParam.
#pragma once

#include "platform/types.h"
#include "platform/window/window_messages.h"

// --- BUTTON ------------------------------------------------------------------------------------------------

inline constexpr DWORD BS_PUSHBUTTON = 0x0;
// The kinds of button are numbers, not bits: BS_AUTOCHECKBOX (3) contains the bits of
// BS_DEFPUSHBUTTON (1) and BS_CHECKBOX (2). To learn the kind, compare style & BS_TYPEMASK with
// one of them; a test with has() would take an auto check box for a plain one.
inline constexpr DWORD BS_DEFPUSHBUTTON = 0x1;
inline constexpr DWORD BS_CHECKBOX = 0x2;
inline constexpr DWORD BS_AUTOCHECKBOX = 0x3;
inline constexpr DWORD BS_RADIOBUTTON = 0x4;
inline constexpr DWORD BS_3STATE = 0x5;
inline constexpr DWORD BS_AUTO3STATE = 0x6;
inline constexpr DWORD BS_GROUPBOX = 0x7;
inline constexpr DWORD BS_AUTORADIOBUTTON = 0x9;
inline constexpr DWORD BS_OWNERDRAW = 0xB;
inline constexpr DWORD BS_TYPEMASK = 0xF;
// From here on each value is a bit above BS_TYPEMASK, so it can be joined to a kind with | without
// changing it: BS_PUSHBUTTON | BS_NOTIFY still has kind 0.
inline constexpr DWORD BS_BITMAP = 0x80;
inline constexpr DWORD BS_TOP = 0x400;
inline constexpr DWORD BS_MULTILINE = 0x2000;
inline constexpr DWORD BS_NOTIFY = 0x4000;

inline constexpr UINT BM_GETCHECK = 0xF0;
inline constexpr UINT BM_SETCHECK = 0xF1;
inline constexpr UINT BM_GETSTATE = 0xF2;
inline constexpr UINT BM_SETSTYLE = 0xF4;
inline constexpr UINT BM_CLICK = 0xF5;
inline constexpr UINT BM_SETIMAGE = 0xF7;

// The first three exclude each other and fill the two lowest bits. BST_PUSHED is a bit of its own,
// so BM_GETSTATE can answer both at once: 5 is a checked button that's held down.
inline constexpr WPARAM BST_UNCHECKED = 0;
inline constexpr WPARAM BST_CHECKED = 1;
inline constexpr WPARAM BST_INDETERMINATE = 2;
inline constexpr WPARAM BST_PUSHED = 4;

// 0, so a click's wParam is just the button's id, the same as that of a chosen menu item.
inline constexpr UINT BN_CLICKED = 0;
inline constexpr UINT BN_DOUBLECLICKED = 5;
inline constexpr UINT BN_SETFOCUS = 6;  // these two only with BS_NOTIFY
inline constexpr UINT BN_KILLFOCUS = 7;

// --- STATIC ------------------------------------------------------------------------------------------------

inline constexpr DWORD SS_LEFT = 0x0;
inline constexpr DWORD SS_CENTER = 0x1;
inline constexpr DWORD SS_RIGHT = 0x2;
inline constexpr DWORD SS_ICON = 0x3;
inline constexpr DWORD SS_BLACKFRAME = 0x7;
inline constexpr DWORD SS_LEFTNOWORDWRAP = 0xC;
inline constexpr DWORD SS_OWNERDRAW = 0xD;
inline constexpr DWORD SS_BITMAP = 0xE;
inline constexpr DWORD SS_ETCHEDHORZ = 0x10;
// Five bits, one more than for buttons, because SS_ETCHEDHORZ (0x10) is a kind too. Masked with
// 0xF it would look like SS_LEFT.
inline constexpr DWORD SS_TYPEMASK = 0x1F;
inline constexpr DWORD SS_NOPREFIX = 0x80;
inline constexpr DWORD SS_NOTIFY = 0x100;
inline constexpr DWORD SS_CENTERIMAGE = 0x200;
inline constexpr DWORD SS_REALSIZEIMAGE = 0x800;
inline constexpr DWORD SS_PATHELLIPSIS = 0x8000;

inline constexpr UINT STM_SETICON = 0x170;  // the setters answer the image before, which is then the caller's
inline constexpr UINT STM_SETIMAGE = 0x172;
inline constexpr UINT STM_GETIMAGE = 0x173;

inline constexpr UINT STN_CLICKED = 0;  // only with SS_NOTIFY
inline constexpr UINT STN_DBLCLK = 1;

// --- EDIT --------------------------------------------------------------------------------------------------
// Positions count bytes of the UTF-8 text; the control never stops inside a letter. The class RICHEDIT is the
// same, and shows the words of a text in Rich Text Format.

inline constexpr DWORD ES_LEFT = 0x0;
// These are bits and may be joined. ES_LEFT is 0, so it can't be tested for: has(ES_LEFT) is true
// for any style.
inline constexpr DWORD ES_MULTILINE = 0x4;
inline constexpr DWORD ES_UPPERCASE = 0x8;
inline constexpr DWORD ES_LOWERCASE = 0x10;
inline constexpr DWORD ES_PASSWORD = 0x20;
inline constexpr DWORD ES_AUTOVSCROLL = 0x40;
inline constexpr DWORD ES_AUTOHSCROLL = 0x80;
inline constexpr DWORD ES_READONLY = 0x800;
inline constexpr DWORD ES_WANTRETURN = 0x1000;
inline constexpr DWORD ES_NUMBER = 0x2000;

inline constexpr UINT EM_GETSEL = 0xB0;
inline constexpr UINT EM_SETSEL = 0xB1;
inline constexpr UINT EM_GETLINECOUNT = 0xBA;
inline constexpr UINT EM_LINEINDEX = 0xBB;
inline constexpr UINT EM_LINELENGTH = 0xC1;
inline constexpr UINT EM_REPLACESEL = 0xC2;
inline constexpr UINT EM_LIMITTEXT = 0xC5;  // 0: no limit. Set text may be longer.
// A second name for the same number, so a switch can't have a case for both.
inline constexpr UINT EM_SETLIMITTEXT = EM_LIMITTEXT;
inline constexpr UINT EM_UNDO = 0xC7;
inline constexpr UINT EM_SETPASSWORDCHAR = 0xCC;
inline constexpr UINT EM_SETREADONLY = 0xCF;

inline constexpr UINT EN_SETFOCUS = 0x100;
inline constexpr UINT EN_KILLFOCUS = 0x200;
inline constexpr UINT EN_CHANGE = 0x300;  // after painting; also when a program sets the text
inline constexpr UINT EN_UPDATE = 0x400;  // before painting
inline constexpr UINT EN_MAXTEXT = 0x501;
inline constexpr UINT EN_HSCROLL = 0x601;
inline constexpr UINT EN_VSCROLL = 0x602;

// --- SCROLLBAR, and the scroll bars of any window ----------------------------------------------------------

inline constexpr DWORD SBS_HORZ = 0x0;
inline constexpr DWORD SBS_VERT = 0x1;

// Says which bar of a window is meant. A window with two frame bars keeps a range and a position
// for each, so the calls below need it along with the window.
inline constexpr int SB_HORZ = 0;
inline constexpr int SB_VERT = 1;
inline constexpr int SB_CTL = 2;  // the window is a SCROLLBAR itself
inline constexpr int SB_BOTH = 3;

inline constexpr UINT SIF_RANGE = 0x1;
inline constexpr UINT SIF_PAGE = 0x2;
inline constexpr UINT SIF_POS = 0x4;
inline constexpr UINT SIF_DISABLENOSCROLL = 0x8;
inline constexpr UINT SIF_TRACKPOS = 0x10;
// SIF_DISABLENOSCROLL isn't among these, because it is an instruction and no value: it keeps a bar
// that has nothing to scroll in view, disabled, instead of hiding it. Who wants that adds it, as
// the edit does.
inline constexpr UINT SIF_ALL = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_TRACKPOS;

// What fMask leaves out is neither set nor filled in, so a call can change the position and keep
// the range. nMax is itself part of the range, and the page takes its share: the highest position
// is nMax - nPage + 1. With 0 to 99 and a page of 10 that's 90, and a position of 95 becomes 90.
struct SCROLLINFO {
    UINT cbSize = sizeof(SCROLLINFO);
    UINT fMask = 0;
    int nMin = 0;
    int nMax = 0;
    UINT nPage = 0;
    int nPos = 0;
    int nTrackPos = 0;
};

int SetScrollInfo(HWND window, int bar, const SCROLLINFO* info, BOOL redraw);  // answers the position
BOOL GetScrollInfo(HWND window, int bar, SCROLLINFO* info);
int SetScrollPos(HWND window, int bar, int position, BOOL redraw);  // answers the position before
int GetScrollPos(HWND window, int bar);
BOOL SetScrollRange(HWND window, int bar, int minimum, int maximum, BOOL redraw);
BOOL ShowScrollBar(HWND window, int bar, BOOL show);

// The values name the arrows to switch off, one bit for each end, so ESB_DISABLE_BOTH is 1 | 2 and
// enabling both is 0.
inline constexpr UINT ESB_ENABLE_BOTH = 0;
inline constexpr UINT ESB_DISABLE_LTUP = 1;
inline constexpr UINT ESB_DISABLE_RTDN = 2;
inline constexpr UINT ESB_DISABLE_BOTH = 3;
BOOL EnableScrollBar(HWND window, UINT bar, UINT arrows);

inline constexpr UINT SBM_ENABLE_ARROWS = 0xE4;
inline constexpr UINT SBM_SETSCROLLINFO = 0xE9;
inline constexpr UINT SBM_GETSCROLLINFO = 0xEA;

// --- LISTBOX -----------------------------------------------------------------------------------------------

inline constexpr DWORD LBS_NOTIFY = 0x1;
inline constexpr DWORD LBS_SORT = 0x2;
inline constexpr DWORD LBS_NOINTEGRALHEIGHT = 0x100;
inline constexpr DWORD LBS_WANTKEYBOARDINPUT = 0x400;
inline constexpr DWORD LBS_EXTENDEDSEL = 0x800;

// Below 0 because 0 is a valid index, that of the first row. Compare it as a signed number.
inline constexpr LRESULT LB_ERR = -1;
inline constexpr UINT LB_ADDSTRING = 0x180;
inline constexpr UINT LB_INSERTSTRING = 0x181;
inline constexpr UINT LB_DELETESTRING = 0x182;
inline constexpr UINT LB_RESETCONTENT = 0x184;
inline constexpr UINT LB_SETSEL = 0x185;
inline constexpr UINT LB_SETCURSEL = 0x186;
inline constexpr UINT LB_GETSEL = 0x187;
inline constexpr UINT LB_GETCURSEL = 0x188;
inline constexpr UINT LB_GETTEXT = 0x189;
inline constexpr UINT LB_GETTEXTLEN = 0x18A;
inline constexpr UINT LB_GETCOUNT = 0x18B;
inline constexpr UINT LB_SELECTSTRING = 0x18C;
inline constexpr UINT LB_FINDSTRING = 0x18F;
inline constexpr UINT LB_GETSELCOUNT = 0x190;
inline constexpr UINT LB_GETSELITEMS = 0x191;
inline constexpr UINT LB_SETHORIZONTALEXTENT = 0x194;
inline constexpr UINT LB_SETTOPINDEX = 0x197;
inline constexpr UINT LB_GETITEMRECT = 0x198;
inline constexpr UINT LB_GETITEMDATA = 0x199;
inline constexpr UINT LB_SETITEMDATA = 0x19A;
inline constexpr UINT LB_GETITEMHEIGHT = 0x1A1;
inline constexpr UINT LB_FINDSTRINGEXACT = 0x1A2;

// These numbers have meaning only together with the class: 4 is LBN_SETFOCUS from a list box and
// CBN_KILLFOCUS from a combo box, 5 is LBN_KILLFOCUS or CBN_EDITCHANGE. A parent has to look at
// the id or the window first.
inline constexpr UINT LBN_SELCHANGE = 1;
inline constexpr UINT LBN_DBLCLK = 2;
inline constexpr UINT LBN_SETFOCUS = 4;
inline constexpr UINT LBN_KILLFOCUS = 5;

// --- COMBOBOX ----------------------------------------------------------------------------------------------
// The height given at creation is that of the control with its list dropped; the window itself has the closed
// height.

inline constexpr DWORD CBS_DROPDOWN = 0x2;
// Contains the bit of CBS_DROPDOWN (2), so has(CBS_DROPDOWN) is true for both kinds. Ask for
// CBS_DROPDOWNLIST to tell them apart.
inline constexpr DWORD CBS_DROPDOWNLIST = 0x3;
inline constexpr DWORD CBS_AUTOHSCROLL = 0x40;
inline constexpr DWORD CBS_SORT = 0x100;

inline constexpr LRESULT CB_ERR = -1;
inline constexpr UINT CB_SETEDITSEL =
    0x142;  // start and end in lParam's words; start -1 clears the selection
inline constexpr UINT CB_ADDSTRING = 0x143;
inline constexpr UINT CB_GETCOUNT = 0x146;
inline constexpr UINT CB_GETCURSEL = 0x147;
inline constexpr UINT CB_GETLBTEXT = 0x148;
inline constexpr UINT CB_GETLBTEXTLEN = 0x149;
inline constexpr UINT CB_RESETCONTENT = 0x14B;
inline constexpr UINT CB_SELECTSTRING = 0x14D;
inline constexpr UINT CB_SETCURSEL = 0x14E;  // sends no notification
inline constexpr UINT CB_SHOWDROPDOWN = 0x14F;
inline constexpr UINT CB_GETITEMDATA = 0x150;
inline constexpr UINT CB_SETITEMDATA = 0x151;
inline constexpr UINT CB_GETDROPPEDCONTROLRECT = 0x152;
inline constexpr UINT CB_FINDSTRINGEXACT = 0x158;
inline constexpr UINT CB_SETDROPPEDWIDTH = 0x160;

inline constexpr UINT CBN_SELCHANGE = 1;
inline constexpr UINT CBN_SETFOCUS = 3;
inline constexpr UINT CBN_KILLFOCUS = 4;
inline constexpr UINT CBN_EDITCHANGE = 5;
inline constexpr UINT CBN_EDITUPDATE = 6;
inline constexpr UINT CBN_DROPDOWN = 7;
inline constexpr UINT CBN_CLOSEUP = 8;
inline constexpr UINT CBN_SELENDOK = 9;
inline constexpr UINT CBN_SELENDCANCEL = 10;
