/*
 * Gives each kind of control its behaviour, as one row of functions: for notifications, for
 * filling from the page file, for showing a variable's value, for further style bits and for
 * drawing. KindOf finds the row by using the kind as an index. Filling reads the design properties
 * of the control's object; showing comes on top of that and gets a null value when there is none
 * to show. Notifications mostly end in page.Raise with a handler name, and many changes of state
 * go through page.SetProperty. Several controls change their role by their tag, and then take
 * their content from the engine instead of the value.
 */
#include "installer/setup/wizard/control_kinds.h"

#include <algorithm>

#include "installer/script/texts.h"
#include "installer/setup/wizard/component_lists.h"
#include "installer/setup/wizard/folder_choice.h"
#include "installer/setup/wizard/html_view.h"
#include "installer/setup/wizard/page_colors.h"
#include "installer/setup/wizard/pictures.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/drawing/gdi.h"
#include "platform/drawing/rectangles.h"
#include "platform/drawing/theme.h"
#include "platform/system/paths.h"
#include "platform/window/dialog.h"

namespace installer {

namespace {

// SendMessage returns only after the message is handled, so callers may pass pointers to local
// strings and structures.
LRESULT Send(const PageControl& control, UINT message, WPARAM wParam = 0, LPARAM lParam = 0) {
    return SendMessage(control.window, message, wParam, lParam);
}

// The message is LB_ADDSTRING or CB_ADDSTRING, which both take the text in lParam. Each line is
// gone after the loop, which is fine because these controls keep their own copy.
void AddItems(const PageControl& control, UINT message) {
    for (const std::string& line : SplitLines(control.object.Text("Items.Strings")))
        Send(control, message, 0, reinterpret_cast<LPARAM>(line.c_str()));
}

// --- Buttons, and whatever else is only clicked ---

void Click(Page& page, PageControl& control, UINT code) {
    // Static controls report a click as STN_CLICKED, which is 0 like BN_CLICKED, so this serves
    // labels, pictures and shapes as well as buttons.
    if (code == BN_CLICKED) page.Raise(control.onClick, control);
}

// The picture is sent as IMAGE_ICON, so the handle has to be an icon. The button merely refers to
// it; it must outlive its use there.
void FillButton(Page&, PageControl& button) {
    button.picture = PictureOf(button.object);
    if (button.picture) Send(button, BM_SETIMAGE, IMAGE_ICON, button.picture);
}
DWORD ButtonStyle(const PageControl& button) {
    return button.object.IsTrue("Default") ? BS_DEFPUSHBUTTON : 0;
}

void FillBox(Page&, PageControl& box) {
    Send(box, BM_SETCHECK, box.object.IsTrue("Checked") ? BST_CHECKED : BST_UNCHECKED);
}
// Without a value the box keeps the state that FillBox gave it.
void ShowBox(Page& page, PageControl& box, const std::string* value) {
    if (value) page.SetProperty(box, "Checked", IsTrueText(*value) ? "True" : "False");
}

// --- Labels and static texts ---

constexpr int progress = 1;  // the tag of what tells how far the script is

// The styles returned are alternatives, not flags to be joined. Centred and right-aligned statics
// wrap by themselves, so WordWrap matters for left-aligned text alone.
DWORD TextStyle(const PageControl& text) {
    const std::string alignment = text.object.Text("Alignment");
    if (alignment == "taCenter") return SS_CENTER;
    if (alignment == "taRightJustify") return SS_RIGHT;
    return text.object.IsTrue("WordWrap") ? SS_LEFT : SS_LEFTNOWORDWRAP;
}
// A static control reports clicks only with SS_NOTIFY, so a label whose tag is 0 never gets to
// Click.
DWORD LabelStyle(const PageControl& label) {
    return TextStyle(label) | (label.Tag() ? SS_NOTIFY : 0);
}
// What it tells by one of these tags is no caption: "&" stands for itself.
DWORD StaticStyle(const PageControl& text) {
    // Tags 1 to 6 get SS_NOPREFIX; 0 and 7 don't. Without it a told text such as "R&D" would
    // appear as "RD" with the D underlined.
    constexpr int lastTold = 6;
    return TextStyle(text) | (text.Tag() >= progress && text.Tag() <= lastTold ? SS_NOPREFIX : 0);
}
// The value is ignored: with tag 1 the text comes from PROGRESSTEXT, and other static texts stay
// as designed. FitLabel comes last so that it works with the new text.
void ShowStatic(Page& page, PageControl& text, const std::string*) {
    if (text.Tag() != progress) return;
    SetWindowText(text.window, page.engine.variables.GetVariable("PROGRESSTEXT").c_str());
    page.FitLabel(text);
}

// --- Fields ---

void ChangeText(Page& page, PageControl& field, UINT code) {
    if (code == EN_CHANGE) page.Raise(field.onChange, field);
}
// One change of the text raises both handlers, onChange first. A key that leaves the text as it
// was raises neither.
void ChangeMasked(Page& page, PageControl& field, UINT code) {
    if (code != EN_CHANGE) return;
    page.Raise(field.onChange, field);
    page.Raise(field.onKeyUp, field);
}
// Rules can change these.
void FillField(Page&, PageControl& field) {
    // MaxLength counts characters, the limit bytes. A MaxLength of 10 becomes 40, so ten
    // characters fit even if each takes four bytes. A limit of 0 leaves the field at its own
    // maximum.
    constexpr int longestCharacter = 4;  // it counts bytes
    const std::string secret = field.object.Text("PasswordChar");
    // Form files write the NUL character as "#0", meaning that nothing is hidden. That, an empty
    // text and a real NUL all leave the field readable.
    const bool isSecret = !secret.empty() && secret[0] != '\0' && secret != "#0";
    Send(field, EM_SETLIMITTEXT, static_cast<WPARAM>(field.object.Number("MaxLength") * longestCharacter));
    Send(field, EM_SETREADONLY, field.object.IsTrue("ReadOnly"));
    Send(field, EM_SETPASSWORDCHAR, isSecret);
}
DWORD FieldStyle(const PageControl& field) {
    const std::string letters = field.object.Text("CharCase");
    return letters == "ecUpperCase" ? ES_UPPERCASE : letters == "ecLowerCase" ? ES_LOWERCASE : 0;
}
// A null value keeps what the field has. Folder fields get the path in its shown form and no
// expansion of "$NEWLINE$"; in other fields the mark becomes a line break.
void ShowField(Page& page, PageControl& field, const std::string* value) {
    if (!value) return;
    page.SetProperty(field, "Text", page.IsFolderField(field) ? ShownPath(*value) : ExpandNewlines(*value));
}

// Licences and the like by their tags.
void ShowMemo(Page& page, PageControl& memo, const std::string* value) {
    // Tags 1 to 3 ignore the value, even when there is one; with other tags the memo is an
    // ordinary field.
    switch (memo.Tag()) {
        case 1: return page.ShowDocument(memo, "readme");
        case 2: return page.ShowDocument(memo, "license");
        case 3: return page.ShowChosenComponents(memo);
        default: return ShowField(page, memo, value);
    }
}

// --- Lists ---

void ChooseItem(Page& page, PageControl& list, UINT code) {
    // The selection raises onClick, not onChange, as TListBox has only a default click handler.
    // LB_SETCURSEL sends no LBN_SELCHANGE, so a selection made by that message doesn't raise it.
    if (code == LBN_SELCHANGE) page.Raise(list.onClick, list);
}
// The items have to be there before ItemIndex can refer to one. The default of -1 selects none.
void FillList(Page& page, PageControl& list) {
    AddItems(list, LB_ADDSTRING);
    page.SetProperty(list, "ItemIndex", list.object.Text("ItemIndex", "-1"));
}
DWORD ListStyle(const PageControl& list) {
    return (list.object.IsTrue("Sorted") ? LBS_SORT : 0) |
           (list.object.IsTrue("MultiSelect") ? LBS_EXTENDEDSEL : 0);
}
// Serves lists with single and with multiple selection. The value "A$NEWLINE$C" selects both lines
// in a multiple list; in a single one each match replaces the last, which leaves C.
void ShowList(Page&, PageControl& list, const std::string* value) {
    if (!value) return;
    Send(list, LB_SETSEL, FALSE, -1);
    for (const std::string& text : SplitLines(ExpandNewlines(*value))) {
        // Starting at -1 searches from the first item on. The whole text has to match, though not
        // its case; texts that aren't in the list are skipped.
        const LRESULT item =
            Send(list, LB_FINDSTRINGEXACT, static_cast<WPARAM>(-1), reinterpret_cast<LPARAM>(text.c_str()));
        if (item < 0) continue;
        // LB_SETSEL works only with multiple selection and fails with a negative result otherwise,
        // which is the sign to use LB_SETCURSEL.
        if (Send(list, LB_SETSEL, TRUE, item) < 0) Send(list, LB_SETCURSEL, static_cast<WPARAM>(item));
    }
}

// Picking an item raises onClick and typing raises onChange. A box of the drop-down list style has
// no field to type in, so it raises the first alone.
void ChooseInBox(Page& page, PageControl& box, UINT code) {
    if (code == CBN_SELCHANGE) page.Raise(box.onClick, box);
    if (code == CBN_EDITCHANGE) page.Raise(box.onChange, box);
}
// File filters are added after the lines of Items.Strings: with two such lines, the first filter
// has index 2 unless the box sorts.
void FillComboBox(Page&, PageControl& box) {
    AddItems(box, CB_ADDSTRING);
    const std::vector<FileFilter> filters = FileFilters(box.object);
    for (const FileFilter& filter : filters)
        Send(box, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(filter.name.c_str()));
    SetWindowText(box.window, box.designText.c_str());
    // With filters the first item is chosen by default, without them none. The selection comes
    // after the design text because CB_SETCURSEL replaces the text in the field; the other way
    // round, the design text would win.
    const int index = box.object.Number("ItemIndex", filters.empty() ? -1 : 0);
    if (index >= 0) Send(box, CB_SETCURSEL, static_cast<WPARAM>(index));
}
DWORD ComboBoxStyle(const PageControl& box) {
    return (box.object.IsTrue("Sorted") ? CBS_SORT : 0) |
           (box.object.Text("Style") == "csDropDownList" ? CBS_DROPDOWNLIST : CBS_DROPDOWN);
}
// The files are filtered even without a value, since FillComboBox may already have chosen a
// filter.
void ShowComboBox(Page& page, PageControl& box, const std::string* value) {
    if (value) page.SetProperty(box, "Text", *value);
    ShowFilteredFiles(page, box);
}

// --- Lists and trees, of components by their tag ---

void FillCheckList(Page&, PageControl& list) {
    // Items start unchecked here; ShowCheckList sets the marks later. With tag 1 it also fills the
    // list from the components.
    PrepareCheckList(list.window);
    for (const std::string& line : SplitLines(list.object.Text("Items.Strings")))
        AddCheckItem(list.window, line, false);
}
// With tag 1 the engine's components are the source and the value is ignored. The checked items
// are written back so that the variable agrees with the list from the start, before any click. The
// first item's component becomes the selected one, or an empty name if there is none.
void ShowCheckList(Page& page, PageControl& list, const std::string* value) {
    if (list.Tag() == 1) {
        FillComponentCheckList(list.window, page.engine.components);
        page.Write(list, CheckedItems(list.window));
        page.selectedComponent = ComponentOfItem(page.engine.components, 0);
        return;
    }
    if (!value) return;
    // The marks "$NEWLINE$" have to become line breaks before the split, or all names would form
    // one text.
    const Texts checked = SplitLines(ExpandNewlines(*value));
    const int count = static_cast<int>(Send(list, LVM_GETITEMCOUNT));
    // Every item is set, not just those named: with items A, B, C and the value "A$NEWLINE$C",
    // items 0 and 2 are checked and 1 is cleared. Case counts in this comparison.
    for (int i = 0; i < count; ++i)
        CheckItem(list.window, i, std::ranges::find(checked, CheckItemText(list.window, i)) != checked.end());
}

// A tree with tag 1 gets no nodes here, as ShowTree fills it from the components. Otherwise each
// line is a path, and "Paper\A4" also makes "Paper" if it is missing.
void FillTree(Page&, PageControl& tree) {
    if (tree.Tag() == 1) return PrepareComponentTree(tree.window);
    for (const std::string& path : SplitLines(tree.object.Text("Items.Strings")))
        AddTreePath(tree.window, path);
}
// The selected component is read only after filling, when the tree has its nodes.
void ShowTree(Page& page, PageControl& tree, const std::string* value) {
    if (tree.Tag() == 1) {
        FillComponentTree(tree.window, page.engine.components);
        page.selectedComponent = SelectedComponent(tree.window, page.engine.components);
    } else if (value) {
        SelectTreeText(tree.window, *value);
    }
}

// --- Bars ---

int Lowest(const PageControl& bar) {
    // Gauges name their limits MinValue and MaxValue, the other bars Min and Max. The inner call
    // is the fallback: MaxValue 50 without Max gives 50 in Highest, and neither gives 100.
    return bar.object.Number("Min", bar.object.Number("MinValue"));
}
int Highest(const PageControl& bar) {
    return bar.object.Number("Max", bar.object.Number("MaxValue", 100));
}
// The range goes first because a progress bar holds its position within the range: 150 set while
// the range is still 0 to 100 would end at 100, even if the range then grew to 200.
void FillProgress(Page& page, PageControl& bar) {
    Send(bar, PBM_SETRANGE32, static_cast<WPARAM>(Lowest(bar)), Highest(bar));
    page.SetProperty(bar, "Position", bar.object.Text("Position", bar.object.Text("Progress", "0")));
}
// Only a bar with tag 1 follows PROGRESS; others keep their designed position, whatever the value.
void ShowProgress(Page& page, PageControl& bar, const std::string*) {
    if (bar.Tag() == progress)
        page.SetProperty(bar, "Position", page.engine.variables.GetVariable("PROGRESS"));
}
// FALSE and TRUE tell whether to redraw, so the bar is drawn once, when both limits are in place.
void FillTrack(Page& page, PageControl& bar) {
    Send(bar, TBM_SETRANGEMIN, FALSE, Lowest(bar));
    Send(bar, TBM_SETRANGEMAX, TRUE, Highest(bar));
    page.SetProperty(bar, "Position", bar.object.Text("Position", "0"));
}
void ShowTrack(Page& page, PageControl& bar, const std::string* value) {
    if (value) page.SetProperty(bar, "Position", *value);
}
DWORD TrackStyle(const PageControl& bar) {
    return bar.object.Text("Orientation") == "trVertical" ? TBS_VERT : 0;
}
// UDS_NOTHOUSANDS works the opposite way to the property: if Thousands is missing or true the bit
// stays off, and the field shows 1,234 instead of 1234.
DWORD ArrowsStyle(const PageControl& arrows) {
    return (arrows.object.Text("Orientation") == "udHorizontal" ? UDS_HORZ : 0) |
           (arrows.object.IsTrue("Thousands", true) ? 0 : UDS_NOTHOUSANDS) |
           (arrows.object.IsTrue("Wrap") ? UDS_WRAP : 0);
}

// --- Tabs ---

void FillTabs(Page& page, PageControl& tabs) {
    // Tabs follow the order of the page's controls, and only sheets lying directly in this control
    // count.
    for (const PageControl& sheet : page.Controls()) {
        if (sheet.parent != &tabs) continue;
        // The text must be a changeable string, since pszText is no pointer to const, and has to
        // live until the insertion is done.
        std::string title = sheet.object.Text("Caption");
        TCITEM tab;
        tab.mask = TCIF_TEXT;
        tab.pszText = title.data();
        // The count before insertion is the index of the new last tab: 0 for the first sheet, 1
        // for the second. The open sheet's tab is selected with the same number.
        const auto index = static_cast<WPARAM>(Send(tabs, TCM_GETITEMCOUNT));
        Send(tabs, TCM_INSERTITEM, index, reinterpret_cast<LPARAM>(&tab));
        if (page.IsOpen(sheet)) Send(tabs, TCM_SETCURSEL, index);
    }
}

// --- Files, folders and drives ---

void ChooseListed(Page& page, PageControl& list, UINT code) {
    // The folder is opened before the event is raised, so a handler that runs on a double click
    // meets the list at its new place.
    if (code == LBN_DBLCLK) OpenListedFolder(list);
    if (code == LBN_SELCHANGE || code == LBN_DBLCLK) page.Raise(list.onChange, list);
}
void ChooseDrive(Page& page, PageControl& box, UINT code) {
    if (code == CBN_SELCHANGE) page.Raise(box.onChange, box);
}
// An empty value counts like a missing one: both fall back to TARGETDIR, so the control has a
// place to start from.
void ShowChosenPlace(Page& page, PageControl& control, const std::string* value) {
    const bool isSet = value && !value->empty();
    const std::string place = isSet ? *value : page.engine.variables.GetVariable("TARGETDIR");
    ShowPlace(control, SystemPath(LinuxPath(place)));
}

// --- Documents ---

void ClickDocument(Page& page, PageControl& view, UINT code) {
    if (code == HVN_LINK) page.FollowLink(view);
}
void ShowDocument(Page& page, PageControl& view, const std::string*) {
    page.ShowHtml(view);
}
// The message takes the place of the movie, whatever the value.
void ShowMovie(Page& page, PageControl& movie, const std::string*) {
    SetWindowText(movie.window, page.engine.messages[Message::NoMovies].c_str());
}

// --- What is drawn: panels, lines, shapes and pictures ---

void DrawPanel(Page& page, const PageControl& panel, HDC dc, RECT area) {
    // A missing Alignment means centred here, while TextStyle treats it as left. The frame is
    // drawn before the text so that it can't cover it, and DT_VCENTER needs DT_SINGLELINE to work.
    const std::string alignment = panel.object.Text("Alignment", "taCenter");
    const UINT side = alignment == "taCenter"         ? DT_CENTER
                      : alignment == "taRightJustify" ? DT_RIGHT
                                                      : DT_LEFT;
    if (panel.object.Text("BevelOuter", "bvRaised") != "bvNone")
        FrameRect(dc, &area, page.BrushOf(theme::BorderPale));
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, ParseColor(panel.object, "Font.Color", GetSysColor(COLOR_WINDOWTEXT)));
    DrawText(dc, panel.designText.c_str(), -1, &area, DT_SINGLELINE | DT_VCENTER | side);
}

// A box, unless it says that it is a line.
void DrawBevel(Page& page, const PageControl& bevel, HDC dc, RECT area) {
    // A line is the area shrunk to one pixel, then framed. As bottom and right lie just outside a
    // rectangle, "bsBottomLine" in an area from 0 to 20 takes top 19 and fills row 19. "bsSpacer"
    // draws nothing.
    const std::string shape = bevel.object.Text("Shape", "bsBox");
    if (shape == "bsTopLine") area.bottom = area.top + 1;
    if (shape == "bsBottomLine") area.top = area.bottom - 1;
    if (shape == "bsLeftLine") area.right = area.left + 1;
    if (shape == "bsRightLine") area.left = area.right - 1;
    if (shape != "bsSpacer") FrameRect(dc, &area, page.BrushOf(theme::BorderPale));
}

void DrawShape(Page&, const PageControl& control, HDC dc, RECT area) {
    const PageObject& object = control.object;
    const COLORREF fill = ParseColor(object, "Brush.Color", GetSysColor(COLOR_WINDOW));
    const bool isClear = object.Text("Pen.Style") == "psClear";
    const std::string shape = object.Text("Shape", "stRectangle");
    // A clear pen becomes a line in the fill colour, so the outline can't be told from the inside.
    const COLORREF line = isClear ? fill : ParseColor(object, "Pen.Color", RGB(0, 0, 0));
    const int side = std::min(Width(area), Height(area));
    // The suffix covers both "stSquare" and "stRoundSquare". An area of 100 by 40 gives side 40:
    // left moves by 30, and right becomes 70. Right and bottom are taken from the moved corner, so
    // they have to come last.
    if (shape == "stCircle" || shape.ends_with("Square")) {  // in the middle
        area.left += (Width(area) - side) / 2;
        area.top += (Height(area) - side) / 2;
        area = {area.left, area.top, area.left + side, area.top + side};
    }
    if (shape == "stCircle" || shape == "stEllipse") return DrawEllipse(dc, area, fill, line);
    // The corner is at most 6 and never more than half the shorter side: side 40 gives 6, side 8
    // gives 4. Shapes without "stRound" get 0.
    DrawRounded(dc, area, shape.starts_with("stRound") ? std::min(side / 2, 6) : 0, fill, line);
}

// Loaded once on filling and kept in the control, so that DrawPicture needn't load it at each
// painting.
void FillPicture(Page&, PageControl& image) {
    image.picture = PictureOf(image.object);
}
void DrawPicture(Page&, const PageControl& image, HDC dc, RECT area) {
    DrawPagePicture(dc, area, image.object, image.picture);
}

// clang-format off
constexpr ControlKind kinds[] = {
    {Kind::Label,       Click,        nullptr,       nullptr,         LabelStyle},
    {Kind::StaticText,  Click,        nullptr,       ShowStatic,      StaticStyle},
    {Kind::Edit,        ChangeText,   FillField,     ShowField,       FieldStyle},
    {Kind::MaskEdit,    ChangeMasked, FillField,     ShowField,       FieldStyle},
    {Kind::Memo,        ChangeText,   FillField,     ShowMemo,        FieldStyle},
    {Kind::RichText,    ChangeText,   FillField,     ShowMemo,        FieldStyle},
    {Kind::Check,       Click,        FillBox,       ShowBox},
    {Kind::Radio,       Click,        FillBox,       ShowBox},
    {Kind::Button,      Click,        FillButton,    nullptr,         ButtonStyle},
    {Kind::List,        ChooseItem,   FillList,      ShowList,        ListStyle},
    {Kind::CheckList,   Click,        FillCheckList, ShowCheckList},
    {Kind::Combo,       ChooseInBox,  FillComboBox,  ShowComboBox,    ComboBoxStyle},
    {Kind::Group,       Click},
    {Kind::Panel,       Click,        nullptr,       nullptr,         nullptr, DrawPanel},
    {Kind::Picture,     Click,        FillPicture,   nullptr,         nullptr, DrawPicture},
    {Kind::Shape,       Click,        nullptr,       nullptr,         nullptr, DrawShape},
    {Kind::Bevel,       Click,        nullptr,       nullptr,         nullptr, DrawBevel},
    {Kind::Progress,    Click,        FillProgress,  ShowProgress},
    {Kind::Track,       Click,        FillTrack,     ShowTrack,       TrackStyle},
    {Kind::Tabs,        Click,        FillTabs},
    {Kind::Sheet,       Click},
    {Kind::Tree,        Click,        FillTree,      ShowTree},
    {Kind::Html,        ClickDocument, nullptr,      ShowDocument},
    {Kind::Movie,       Click,        nullptr,       ShowMovie},
    {Kind::Arrows,      Click,        nullptr,       nullptr,         ArrowsStyle},
    {Kind::Files,       ChooseListed, nullptr,       ShowChosenPlace},
    {Kind::FolderItems, ChooseListed, nullptr,       ShowChosenPlace},
    {Kind::Folders,     ChooseListed, nullptr,       ShowChosenPlace},
    {Kind::FolderTree,  Click,        nullptr,       ShowChosenPlace},
    {Kind::FolderCombo, ChooseDrive,  nullptr,       ShowChosenPlace},
    {Kind::Drives,      ChooseDrive,  nullptr,       ShowChosenPlace},
    {Kind::Passive,     Click},
};
// clang-format on

constexpr bool AreInOrder() {
    // Each row must stand at the index of its kind, since KindOf doesn't search. Swapping the rows
    // of Files and Folders stops the build.
    for (std::size_t i = 0; i < std::size(kinds); ++i)
        if (static_cast<std::size_t>(kinds[i].kind) != i) return false;
    // The count is measured by Passive, which therefore has to stay the last kind; a new one goes
    // before it, with its row at the same place.
    return std::size(kinds) == static_cast<std::size_t>(Kind::Passive) + 1;
}
static_assert(AreInOrder());

}  // namespace

// The index isn't checked at run time; it relies on the assertion above. The row is constant and
// shared by all controls of the kind. A function in it may be null, as Label has none for filling,
// so callers must test before they call.
const ControlKind& KindOf(const PageControl& control) {
    return kinds[static_cast<std::size_t>(control.type.kind)];
}

}  // namespace installer
