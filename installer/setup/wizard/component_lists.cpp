/*
 * Shows the product's components in a check list or a tree and takes the user's choices back. In
 * the check list a row's number is the link: rows stand in the order of CheckListComponents. In
 * the tree each node carries its component's index plus one, and the nodes come from titles split
 * at backslashes. Clicks and the space bar are posted to the tree's parent; the choices themselves
 * are made by ToggleComponent and ShowComponentMenu, which change the components and the pictures
 * together. Prepare a control once before it is filled.
 */
#include "installer/setup/wizard/component_lists.h"

#include "installer/script/texts.h"
#include "installer/script/variables.h"
#include "platform/controls/common_controls.h"
#include "platform/drawing/gdi.h"
#include "platform/drawing/theme.h"
#include "platform/window/input.h"
#include "platform/window/menu.h"
#include "platform/window/message.h"
#include "platform/window/window.h"

namespace installer {

namespace {

template <typename Record>
LRESULT Send(HWND window, UINT message, WPARAM wParam, Record& record) {
    // The record isn't const, because some messages have the control write its answer into it.
    return SendMessage(window, message, wParam, reinterpret_cast<LPARAM>(&record));
}

// A list view keeps the number of an item's state picture from bit 12 on: 1 is the empty box and 2
// the checked one, so these are 4096 and 8192.
constexpr UINT stateUnchecked = 1 << 12, stateChecked = 2 << 12;

}  // namespace

// --- Check list ---

void PrepareCheckList(HWND list) {
    SendMessage(list, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_CHECKBOXES | LVS_EX_FULLROWSELECT);
    RECT client;
    GetClientRect(list, &client);
    LVCOLUMN column;
    column.mask = LVCF_WIDTH;
    // Leaves room for the vertical scroll bar, so that its appearance doesn't bring a horizontal
    // one as well.
    column.cx = client.right - GetSystemMetrics(SM_CXVSCROLL);
    Send(list, LVM_INSERTCOLUMN, 0, column);
}

void AddCheckItem(HWND list, const std::string& text, bool checked) {
    // The control's record wants a pointer to text that isn't const, so it gets a copy.
    std::string shown = text;
    LVITEM item;
    item.mask = LVIF_TEXT;
    item.pszText = shown.data();
    // The present count is the index behind the last row, so the new row goes to the end.
    item.iItem = static_cast<int>(SendMessage(list, LVM_GETITEMCOUNT, 0, 0));
    // The mark is set in a second step, at the index the control gives back for the new row.
    CheckItem(list, static_cast<int>(Send(list, LVM_INSERTITEM, 0, item)), checked);
}

void CheckItem(HWND list, int index, bool checked) {
    LVITEM item;
    item.state = checked ? stateChecked : stateUnchecked;
    // Limits the change to the check mark; selection and focus stay as they are.
    item.stateMask = LVIS_STATEIMAGEMASK;
    Send(list, LVM_SETITEMSTATE, static_cast<WPARAM>(index), item);
}

std::string CheckItemText(HWND list, int index) {
    char text[512] = {};
    LVITEM item;
    item.pszText = text;
    // With the closing zero there is room for 511 characters; a longer text is cut.
    item.cchTextMax = sizeof text;
    Send(list, LVM_GETITEMTEXT, static_cast<WPARAM>(index), item);
    return text;
}

std::string CheckedItems(HWND list) {
    std::string checked;
    const int count = static_cast<int>(SendMessage(list, LVM_GETITEMCOUNT, 0, 0));
    // Every text is followed by the mark, the last one too: "A" and "C" give
    // "A$NEWLINE$C$NEWLINE$". With nothing checked the result is empty.
    for (int i = 0; i < count; ++i)
        if (IsItemChecked(list, i)) checked.append(CheckItemText(list, i)).append("$NEWLINE$");
    return checked;
}

bool IsItemChecked(HWND list, int item) {
    return SendMessage(list, LVM_GETITEMSTATE, static_cast<WPARAM>(item), LVIS_STATEIMAGEMASK) ==
           stateChecked;
}

void FillComponentCheckList(HWND list, const Components& components) {
    SendMessage(list, LVM_DELETEALLITEMS, 0, 0);
    for (const int index : components.CheckListComponents()) {
        const Component& component = components.All()[index];
        AddCheckItem(list, component.title, IsTrueText(component.state));
    }
    LVITEM first;
    // Selects the first row and gives it the focus. The check marks lie outside this mask and
    // aren't touched.
    first.state = first.stateMask = LVIS_SELECTED | LVIS_FOCUSED;
    Send(list, LVM_SETITEMSTATE, 0, first);
}

std::string ComponentOfItem(const Components& components, int item) {
    // Has to be the same list in the same order as in FillComponentCheckList, or rows and
    // components no longer match. An index outside it, such as -1 for no selection, gives an empty
    // name.
    const std::vector<int> shown = components.CheckListComponents();
    return item >= 0 && item < std::ssize(shown) ? components.All()[shown[item]].name : "";
}

void ApplyCheckListToComponents(HWND list, Components& components) {
    // All marks are applied before the first is compared, so the second loop sees the states as
    // they are in the end.
    const int count = static_cast<int>(SendMessage(list, LVM_GETITEMCOUNT, 0, 0));
    for (int i = 0; i < count; ++i)
        components.ApplyCheckListToComponents(ComponentOfItem(components, i), IsItemChecked(list, i));
    // A fixed component keeps its state, and its mark goes back to it.
    for (int i = 0; i < count; ++i) {
        const bool isSelected = components.IsComponentSelected(ComponentOfItem(components, i));
        if (isSelected != IsItemChecked(list, i)) CheckItem(list, i, isSelected);
    }
}

// --- Tree ---

HANDLE NextTreeItem(HWND tree, WPARAM relation, HANDLE item) {
    return static_cast<HANDLE>(SendMessage(tree, TVM_GETNEXTITEM, relation, item));
}

namespace {

// Used as indexes into the image list, so the order in which ComponentPictures adds them has to
// match.
enum Picture { Off, On };

constexpr int pictureSize = 16;

// The caller owns the bitmap and has to delete it. `draw` lets the menu have round marks where the
// tree has square ones.
HBITMAP DrawPicture(Picture picture, COLORREF color, decltype(&DrawCheck) draw = DrawCheck) {
    const HBITMAP bitmap = CreateBitmap(pictureSize, pictureSize, 1, 32, nullptr);
    const HDC dc = CreateCompatibleDC(0);
    SelectObject(dc, bitmap);
    const HBRUSH ground = CreateSolidBrush(color);
    const RECT area{0, 0, pictureSize, pictureSize};
    FillRect(dc, &area, ground);
    DeleteObject(ground);
    draw(dc, {1, 1, 1 + MarkSize, 1 + MarkSize}, picture == On ? Mark::Checked : Mark::Empty, {});
    // Frees the bitmap from this device context; as long as it is selected here, no other can
    // select it.
    DeleteDC(dc);
    return bitmap;
}

HIMAGELIST ComponentPictures() {
    // Made at the first call and shared by all trees from then on, so a single tree mustn't
    // destroy it.
    static const HIMAGELIST pictures = [] {
        constexpr COLORREF clear = RGB(254, 254, 254);  // next to the tree's white, for smooth edges
        const HIMAGELIST list = ImageList_Create(pictureSize, pictureSize, ILC_MASK, 2, 1);
        for (const Picture picture : {Off, On}) {
            const HBITMAP bitmap = DrawPicture(picture, clear);
            ImageList_AddMasked(list, bitmap, clear);
            // The image list has its own copy by now.
            DeleteObject(bitmap);
        }
        return list;
    }();
    return pictures;
}

HTREEITEM FindChild(HWND tree, HTREEITEM parent, const std::string& text) {
    // TVI_ROOT is no real node that could be asked for a child, so the top level needs a request
    // of its own. Case is ignored, and 0 means there is no such child.
    HTREEITEM item =
        parent == TVI_ROOT ? NextTreeItem(tree, TVGN_ROOT, 0) : NextTreeItem(tree, TVGN_CHILD, parent);
    while (item && !EqualNoCase(TreeText(tree, item), text)) item = NextTreeItem(tree, TVGN_NEXT, item);
    return item;
}

HTREEITEM AddChild(HWND tree, HTREEITEM parent, std::string text) {
    TVINSERTSTRUCT insert;
    insert.hParent = parent;
    insert.item.mask = TVIF_TEXT;
    insert.item.pszText = text.data();
    return static_cast<HTREEITEM>(Send(tree, TVM_INSERTITEM, 0, insert));
}

void SetPicture(HWND tree, HTREEITEM node, bool on) {
    TVITEM item;
    item.mask = TVIF_IMAGE | TVIF_SELECTEDIMAGE;
    item.hItem = node;
    // Both pictures are set, because a selected node shows the second one.
    item.iImage = item.iSelectedImage = on ? On : Off;
    Send(tree, TVM_SETITEM, 0, item);
}

int ComponentOf(HWND tree, HTREEITEM node) {  // -1: a level without a component of its own
    TVITEM item;
    item.mask = TVIF_PARAM;
    item.hItem = node;
    Send(tree, TVM_GETITEM, 0, item);
    // Nodes are made without a number, so theirs is 0 and becomes -1 here. This is why the indexes
    // are stored one higher: component 0 is kept as 1.
    return static_cast<int>(item.lParam) - 1;
}

}  // namespace

static LRESULT WatchClicks(HWND tree, UINT message, WPARAM wParam, LPARAM lParam) {
    // The tree class's own procedure, looked up once. Subclassing has put this function in its
    // place, so everything else has to be passed on to it.
    static const WNDPROC usual = [] {
        WNDCLASS treeClass;
        GetClassInfo(0, "SysTreeView32", &treeClass);
        return treeClass.lpfnWndProc;
    }();
    // Posted, not sent, so that the tree is done with the click before the parent acts on it. The
    // mouse position goes along, in the tree's coordinates.
    if (message == WM_LBUTTONUP) PostMessage(GetParent(tree), componentClicked, tree, lParam);
    if (message == WM_KEYDOWN && wParam == VK_SPACE)
        return PostMessage(GetParent(tree), componentToggled, tree, 0), 0;
    return CallWindowProc(usual, tree, message, wParam, lParam);
}

HANDLE AddTreePath(HWND tree, const std::string& path) {
    HTREEITEM node = TVI_ROOT;
    for (const std::string& level : SplitDelimitedText(path, '\\')) {
        // Levels that are already there are used again: after "Tools\Editor", the path
        // "Tools\Compiler" finds "Tools" and adds just "Compiler". The result is the node of the
        // last level.
        const HTREEITEM known = FindChild(tree, node, level);
        node = known ? known : AddChild(tree, node, level);
    }
    return node;
}

void PrepareComponentTree(HWND tree) {
    SubclassWindow(tree, WatchClicks);
    SendMessage(tree, TVM_SETIMAGELIST, TVSIL_NORMAL, ComponentPictures());
}

void FillComponentTree(HWND tree, const Components& components) {
    // Deletes all nodes, so the tree can be filled again.
    SendMessage(tree, TVM_DELETEITEM, 0, TVI_ROOT);
    for (const int index : components.TreeComponents()) {
        const Component& component = components.All()[index];
        const HTREEITEM node = AddTreePath(tree, component.title);
        TVITEM item;
        item.mask = TVIF_PARAM;
        item.hItem = node;
        // A node may already be there as a level of an earlier component's path. It gets its own
        // number now, while levels that belong to no component keep 0.
        item.lParam = index + 1;
        Send(tree, TVM_SETITEM, 0, item);
        SetPicture(tree, node, IsTrueText(component.state));
    }
    // Opens the top levels; what lies deeper stays closed.
    for (HTREEITEM top = NextTreeItem(tree, TVGN_ROOT, 0); top; top = NextTreeItem(tree, TVGN_NEXT, top))
        SendMessage(tree, TVM_EXPAND, TVE_EXPAND, top);
    SendMessage(tree, TVM_SELECTITEM, TVGN_CARET, NextTreeItem(tree, TVGN_ROOT, 0));
}

std::string TreeText(HWND tree, HANDLE node) {
    char text[512] = {};
    TVITEM item;
    item.mask = TVIF_TEXT;
    item.hItem = node;
    item.pszText = text;
    item.cchTextMax = sizeof text;
    Send(tree, TVM_GETITEM, 0, item);
    return text;
}

static HANDLE FindTreeText(HWND tree, HANDLE item, const std::string& text) {
    for (; item; item = NextTreeItem(tree, TVGN_NEXT, item)) {
        // Looks at a node, then at all inside it, then at its next sibling, so the first match
        // from the top wins. Unlike FindChild it minds the case.
        if (TreeText(tree, item) == text) return item;
        if (const HANDLE inside = FindTreeText(tree, NextTreeItem(tree, TVGN_CHILD, item), text))
            return inside;
    }
    return 0;
}
void SelectTreeText(HWND tree, const std::string& text) {
    const HANDLE item = FindTreeText(tree, NextTreeItem(tree, TVGN_ROOT, 0), text);
    // If no node has this text, the selection stays as it is.
    if (item) SendMessage(tree, TVM_SELECTITEM, TVGN_CARET, static_cast<LPARAM>(item));
}

std::string TreePath(HWND tree, HANDLE item) {
    // Grows from the node upwards, each parent going in front: "Editor" becomes "Tools\Editor".
    std::string path = TreeText(tree, item);
    while ((item = NextTreeItem(tree, TVGN_PARENT, item))) path = TreeText(tree, item) + "\\" + path;
    return path;
}

std::string ComponentOfNode(HWND tree, HANDLE item, const Components& components) {
    if (!item) return "";
    if (const int index = ComponentOf(tree, item); index >= 0) return components.All()[index].name;
    // A level without a component takes its name from its first child, less the last part:
    // "Tools\Editor" below it gives "Tools". Through several levels one part is cut at each, so
    // names have to be as deep as the tree.
    const std::string part = ComponentOfNode(tree, NextTreeItem(tree, TVGN_CHILD, item), components);
    return part.substr(0, part.rfind('\\'));
}

std::string SelectedComponent(HWND tree, const Components& components) {
    // With nothing selected the node is 0 and the name empty.
    return ComponentOfNode(tree, NextTreeItem(tree, TVGN_CARET, 0), components);
}

// --- The component menu ---

namespace {

// Begins with 1, because the menu returns 0 when it is closed without a choice. The values are the
// menu's command numbers.
enum Choice : UINT { Alone = 1, Entire, Unavailable };

void SetComponentNodeState(HWND tree, HTREEITEM node, bool recurse, bool on, Components& components) {
    // A level without a component has no state to set, but what lies inside is still handled.
    if (const int index = ComponentOf(tree, node); index >= 0) {
        components.SetComponentStateAt(index, on);
        SetPicture(tree, node, on);
    }
    if (!recurse) return;
    for (HTREEITEM child = NextTreeItem(tree, TVGN_CHILD, node); child;
         child = NextTreeItem(tree, TVGN_NEXT, child)) {
        // A fixed child is passed over together with all that is inside it. The node the call
        // begins with isn't checked here.
        if (!components.IsComponentFixed(ComponentOfNode(tree, child, components)))
            SetComponentNodeState(tree, child, true, on, components);
    }
}

void Choose(HWND tree, HTREEITEM node, Choice choice, Components& components) {
    const bool on = choice != Unavailable;
    if (choice != Alone)  // what doesn't show belongs to it, too
        components.ApplyCheckListToComponents(ComponentOfNode(tree, node, components), on);
    SetComponentNodeState(tree, node, choice != Alone, on, components);
    // A part that is switched on needs the levels above it, so these are switched on too, but not
    // the other parts in them: "Tools\Editor" brings "Tools" and leaves "Tools\Compiler" alone.
    // Switching off doesn't change the levels above.
    while (on && (node = NextTreeItem(tree, TVGN_PARENT, node)))
        SetComponentNodeState(tree, node, false, true, components);
    InvalidateRect(tree, nullptr, TRUE);
}

// What holds now. A part without others in it is there as a whole, but that's no choice of its own.
Choice ChoiceOf(const std::string& name, const Components& components) {
    // The backslash keeps similar names apart: "TOOL\" doesn't fit "TOOLBOX\EDITOR".
    const std::string inside = ToUpper(name) + "\\";
    int parts = 0, chosen = 0;
    for (const int index : components.TreeComponents()) {
        const Component& part = components.All()[index];
        if (!ToUpper(part.name).starts_with(inside)) continue;
        ++parts;
        chosen += IsTrueText(part.state);
    }
    // A level without a component counts as on as soon as one part inside it is.
    const bool isOn =
        components.IndexOfComponent(name) < 0 ? chosen > 0 : components.IsComponentSelected(name);
    // With three parts inside, three chosen give Entire and two give Alone, provided the level
    // itself is on. If it is off the answer is Unavailable, whatever its parts say.
    return !isOn ? Unavailable : parts > 0 && chosen == parts ? Entire : Alone;
}

}  // namespace

void ToggleComponent(HWND tree, HANDLE node, Components& components) {
    const bool isOn = components.IsComponentSelected(ComponentOfNode(tree, node, components));
    // Switching on takes in all that is inside, as the menu's second item does. Switching off
    // leaves all of it out.
    Choose(tree, node, isOn ? Unavailable : Entire, components);
}

bool ShowComponentMenu(HWND tree, HANDLE node, POINT at, Components& components, const Messages& messages) {
    const HMENU menu = CreatePopupMenu();
    AppendMenu(menu, MF_STRING, Alone, messages[Message::InstallComponent].c_str());
    AppendMenu(menu, MF_STRING, Entire, messages[Message::InstallEntireComponent].c_str());
    AppendMenu(menu, MF_SEPARATOR, 0, nullptr);
    AppendMenu(menu, MF_STRING, Unavailable, messages[Message::LeaveOutComponent].c_str());
    // Drawn on the menu's own colour, since these bitmaps have no transparent parts. The three
    // items share the two of them, so they are deleted once, after the menu.
    const HBITMAP pictures[] = {DrawPicture(Off, GetSysColor(COLOR_MENU), DrawRadio),
                                DrawPicture(On, GetSysColor(COLOR_MENU), DrawRadio)};
    const Choice present = ChoiceOf(ComponentOfNode(tree, node, components), components);
    for (const Choice item : {Alone, Entire, Unavailable})
        SetMenuItemPicture(menu, item, pictures[item == present ? On : Off]);
    // TPM_RETURNCMD makes the call wait and return the chosen command instead of sending it to the
    // tree. `at` is a place on the screen, not in the tree.
    const auto choice = static_cast<UINT>(
        TrackPopupMenu(menu, TPM_RETURNCMD | TPM_RIGHTBUTTON, at.x, at.y, 0, tree, nullptr));
    DestroyMenu(menu);
    for (const HBITMAP picture : pictures) DeleteObject(picture);
    // Closed without a choice: nothing has been changed, and the caller learns it from the result.
    if (!choice) return false;

    Choose(tree, node, static_cast<Choice>(choice), components);
    return true;
}

}  // namespace installer
