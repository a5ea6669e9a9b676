/*
 * Ties the class names that controls bear in page files to what stands for them here: a kind, a
 * window class, a base style and the handler names used when the page names none. All of it is one
 * constant table, which FindControlClass searches by name. The kind found there is later the index
 * by which KindOf picks the functions that fill, show and draw the control, so a row decides both
 * looks and behaviour.
 */
#include "installer/setup/wizard/control_classes.h"

#include "installer/setup/wizard/html_view.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/system/text.h"
#include "platform/window/window.h"

namespace installer {

namespace {

// These sets build on one another: a bit added to stop reaches all but drawn, and one added to
// field reaches lines, list and tree.
constexpr DWORD stop = WS_TABSTOP;
constexpr DWORD field = stop | WS_BORDER;
// ES_WANTRETURN lets Enter start a new line in the field instead of pressing the default button.
constexpr DWORD lines = field | WS_VSCROLL | ES_MULTILINE | ES_WANTRETURN | ES_AUTOVSCROLL;
// Without LBS_NOTIFY a list box reports neither selection nor double click, and ChooseItem and
// ChooseListed would never act.
constexpr DWORD list = field | WS_VSCROLL | LBS_NOTIFY | LBS_NOINTEGRALHEIGHT;
// No box type is set here. CBS_DROPDOWN is 2 and CBS_DROPDOWNLIST is 3, so both OR-ed together
// give 3: a row that names the latter stays a list without typing.
constexpr DWORD drop = stop | WS_VSCROLL | CBS_AUTOHSCROLL;
constexpr DWORD tree = field | TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS;
// SS_OWNERDRAW is a type of static control, not a flag, so it can't be joined with SS_CENTER or
// SS_RIGHT; DrawPanel aligns its text itself.
constexpr DWORD drawn = SS_OWNERDRAW | SS_NOTIFY | WS_CLIPSIBLINGS;  // other controls may lie on it

// Name, kind, window class, style; handlers of OnChange, OnClick (OnMouseUp), OnKeyUp.
constexpr PageControlClass classes[] = {
    {"TLabel", Kind::Label, "STATIC", 0, nullptr, "Label1Click"},
    {"TStaticText", Kind::StaticText, "STATIC", 0},
    {"TEdit", Kind::Edit, "EDIT", field | ES_AUTOHSCROLL, "Edit1Change"},
    {"TMaskEdit", Kind::MaskEdit, "EDIT", field | ES_AUTOHSCROLL, "MaskEdit1Change", nullptr,
     "MaskEdit1KeyUp"},
    {"TMemo", Kind::Memo, "EDIT", lines, "Memo1Change"},
    {"TRichEdit", Kind::RichText, "RICHEDIT", lines, "RichEdit1Change"},
    {"TRzCheckBox", Kind::Check, "BUTTON", stop | BS_AUTOCHECKBOX | BS_MULTILINE, nullptr, "CheckBox1Click"},
    {"TRzRadioButton", Kind::Radio, "BUTTON", stop | BS_AUTORADIOBUTTON | BS_MULTILINE, nullptr,
     "RadioButton1Click"},
    {"TButton", Kind::Button, "BUTTON", stop, nullptr, "Button1Click"},
    {"TBitBtn", Kind::Button, "BUTTON", stop, nullptr, "BitBtn1Click"},
    {"TSpeedButton", Kind::Button, "BUTTON", 0, nullptr, "SpeedButton1Click"},
    {"TRzBmpButton", Kind::Button, "BUTTON", stop, nullptr, "RzBmpButton1Click"},
    {"TListBox", Kind::List, "LISTBOX", list, nullptr, "ListBox1Click"},
    {"TCheckListBox", Kind::CheckList, "SysListView32",
     field | LVS_REPORT | LVS_NOCOLUMNHEADER | LVS_SINGLESEL | LVS_SHOWSELALWAYS, "CheckListBox1ClickCheck",
     "CheckListBox1Click"},
    {"TComboBox", Kind::Combo, "COMBOBOX", drop, "ComboBox1Change", "ComboBox1Click"},
    {"TGroupBox", Kind::Group, "BUTTON", BS_GROUPBOX},
    {"TPanel", Kind::Panel, "STATIC", drawn},
    {"TImage", Kind::Picture, "STATIC", drawn, nullptr, "Image1Click"},
    {"TShape", Kind::Shape, "STATIC", drawn, nullptr, "Shape1MouseUp"},
    {"TBevel", Kind::Bevel, "STATIC", drawn},
    {"TGauge", Kind::Progress, "msctls_progress32", 0},
    {"TProgressBar", Kind::Progress, "msctls_progress32", 0},
    {"TTrackBar", Kind::Track, "msctls_trackbar32", stop | TBS_AUTOTICKS, "TrackBar1Change"},
    {"TPageControl", Kind::Tabs, "SysTabControl32", stop | WS_CLIPSIBLINGS},
    {"TTabSheet", Kind::Sheet, nullptr, 0},
    {"TTreeView", Kind::Tree, "SysTreeView32", tree, "TreeView1Change", "TreeView1MouseUp", "TreeView1KeyUp"},
    {"THTMLViewer", Kind::Html, htmlViewClass, stop | WS_VSCROLL},
    {"TFlashFrame", Kind::Movie, "STATIC", SS_CENTER | SS_CENTERIMAGE},
    {"TFileListBox", Kind::Files, "LISTBOX", list, "FileListBox1Change"},
    {"TDirectoryListBox", Kind::Folders, "LISTBOX", list, "DirectoryListBox1Change"},
    {"TDriveComboBox", Kind::Drives, "COMBOBOX", drop | CBS_DROPDOWNLIST, "DriveComboBox1Change"},
    {"TFilterComboBox", Kind::Combo, "COMBOBOX", drop | CBS_DROPDOWNLIST, "ComboBox1Change",
     "ComboBox1Click"},
    {"TPTShellTree", Kind::FolderTree, "SysTreeView32", tree, "PTShellTree1Change"},
    {"TPTShellList", Kind::FolderItems, "LISTBOX", list, "PTShellList1Change"},
    {"TPTShellCombo", Kind::FolderCombo, "COMBOBOX", drop | CBS_DROPDOWNLIST, "PTShellCombo1Change"},
    {"TUpDown", Kind::Arrows, "msctls_updown32", UDS_ARROWKEYS | UDS_SETBUDDYINT},
    {"TAnimate", Kind::Passive, nullptr, 0},
    {"TRzFormShape", Kind::Passive, nullptr, 0},
    {"TVistaGlass", Kind::Passive, nullptr, 0},  // no desktop here has a frame of glass
};

}  // namespace

// Case is ignored, so "tbutton" finds "TButton". The result points into the constant table: it
// stays valid throughout and must not be freed. Null means that the name is unknown, which a
// caller has to test for.
const PageControlClass* FindControlClass(std::string_view name) {
    // This has to be a reference, as the address of a copy would be dead after the return.
    for (const PageControlClass& each : classes)
        if (EqualNoCase(each.name, name)) return &each;
    return nullptr;
}

}  // namespace installer
