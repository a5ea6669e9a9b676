/*
 * Drives list boxes, combo boxes, list views and trees through window messages and simulated
 * input, and compares their answers with what the parent window hears. Each test builds its own
 * Parent, which collects notification codes until heard() hands them over, so every call shows
 * only what came since the last one. Handlers in onMessage and onNotify let a test answer the
 * control or record details of an event. The order of steps within a test matters, because later
 * expectations build on the selection and focus left by earlier ones.
 */
#include "platform/controls/test_parent.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// --- Lists ---

std::vector<int> Selected(HWND list) {
    // LB_GETSELCOUNT gives LB_ERR, which is negative, for a list with single selection. The limit
    // of 0 keeps that from turning into a huge size.
    std::vector<int> items(static_cast<std::size_t>(std::max<LRESULT>(Send(list, LB_GETSELCOUNT), 0)));
    Send(list, LB_GETSELITEMS, items.size(), reinterpret_cast<LPARAM>(items.data()));
    return items;
}

// Sorting ignores case and gives Apple, fig, pear. Each item's data is its first letter, which has
// to stay with it when later items are put in front.
TEST(ListBox, KeepsOrderAndData) {
    Parent parent;
    HWND list = parent.add("LISTBOX", "", LBS_SORT | LBS_NOTIFY, 1);
    for (const char* text : {"pear", "Apple", "fig"}) {
        // The data is set right away at the place returned, since the next insertion can move the
        // item: pear goes from 0 to 2.
        LRESULT place = SendText(list, LB_ADDSTRING, text);
        Send(list, LB_SETITEMDATA, static_cast<WPARAM>(place), *text);
    }
    EXPECT_EQ(SendText(list, LB_FINDSTRINGEXACT, "APPLE", static_cast<WPARAM>(-1)), 0);
    EXPECT_EQ(Send(list, LB_GETITEMDATA, 2), 'p');
    EXPECT_EQ(Send(list, LB_GETCURSEL), LB_ERR);
    // A selection made by the program isn't reported, the one made by a key below is.
    Send(list, LB_SETCURSEL, 1);
    EXPECT_THAT(parent.heard(), IsEmpty());
    PressKey(list, VK_DOWN);
    EXPECT_THAT(parent.heard(), ElementsAre(LBN_SELCHANGE));
    // Answers with the number of items left. The deleted item was the selected one, so no
    // selection remains.
    EXPECT_EQ(Send(list, LB_DELETESTRING, 2), 2);
    EXPECT_EQ(Send(list, LB_GETCURSEL), LB_ERR);
}

// From the anchor 1, Shift selects up to 3; Control then removes only 2; a plain click drops
// everything but its own item.
TEST(ListBox, SelectsRangesWithShiftAndSingleItemsWithControl) {
    Parent parent;
    HWND list = parent.add("LISTBOX", "", LBS_EXTENDEDSEL | LBS_NOTIFY, 1);
    for (int i = 0; i < 5; i++) SendText(list, LB_ADDSTRING, "item");
    // Clicks are aimed by the real row height, so the test doesn't depend on the font.
    int row = static_cast<int>(Send(list, LB_GETITEMHEIGHT));
    auto click = [&](int index, WPARAM keys) {
        Mouse(list, WM_LBUTTONDOWN, 5, index * row + 2, keys);
        Mouse(list, WM_LBUTTONUP, 5, index * row + 2, keys);
    };
    click(1, 0);
    click(3, MK_SHIFT);
    EXPECT_THAT(Selected(list), ElementsAre(1, 2, 3));
    click(2, MK_CONTROL);
    EXPECT_THAT(Selected(list), ElementsAre(1, 3));
    click(0, 0);
    EXPECT_THAT(Selected(list), ElementsAre(0));
}

TEST(ListBox, AsksItsParentAboutKeys) {
    Parent parent;
    HWND list = parent.add("LISTBOX", "", LBS_WANTKEYBOARDINPUT | LBS_NOTIFY, 1);
    for (int i = 0; i < 3; i++) SendText(list, LB_ADDSTRING, "item");
    Send(list, LB_SETCURSEL, 0);
    // The answer to WM_VKEYTOITEM by which the parent says that it has dealt with the key itself,
    // so the selection must stay at 0.
    constexpr LRESULT done = -2;
    parent.onMessage = [](UINT message, WPARAM, LPARAM) { return message == WM_VKEYTOITEM ? done : 0; };
    PressKey(list, VK_DOWN);
    EXPECT_EQ(Send(list, LB_GETCURSEL), 0);
    parent.onMessage = nullptr;  // it doesn't care
    // Nobody claims the keys now, and the list moves by itself: 0, 1, 2.
    PressKey(list, VK_DOWN);
    PressKey(list, VK_DOWN);
    EXPECT_EQ(Send(list, LB_GETCURSEL), 2);
}

// Typed letters search for the beginning of an item, without regard to case but keeping o and ö
// apart. The same letter twice goes on to the next match and wraps around: from 0, "öö" goes to 4
// and back to 0.
TEST(ListBox, FindsWhatIsTyped) {
    const struct {
        const char* typed;
        // `row` is the selection expected after typing, `chosen` the one before it, with -1 for
        // none. Without a selection the search can find item 0 at once, so a single "ö" gives 0
        // and not 4.
        int row, chosen = 0;
    } cases[] = {{"or", 2}, {"ö", 4}, {"öö", 0}, {"OO", 2}, {"op\b", 1}, {"ö", 0, -1}, {"öö", 4, -1}};
    for (const auto& [typed, row, chosen] : cases) {
        // A new list for each case, so that no typed letters are carried over from the case
        // before.
        Parent parent;
        HWND list = parent.add("LISTBOX", "", LBS_NOTIFY, 1);
        for (const char* text : {"Öl", "oats", "Orange", "opal", "öre"}) SendText(list, LB_ADDSTRING, text);
        Send(list, LB_SETCURSEL, chosen);
        TypeText(list, typed);
        EXPECT_EQ(Send(list, LB_GETCURSEL), row) << typed;
    }
}

// The items keep the order in which they are added: apple is 0, banana 1 and berry 2.
HWND FruitCombo(Parent& parent, DWORD style) {
    HWND combo = parent.add("COMBOBOX", "", style, 1);
    for (const char* text : {"apple", "banana", "berry"}) SendText(combo, CB_ADDSTRING, text);
    return combo;
}

TEST(ComboBox, TellsOfAChoiceBeforeItsListIsGone) {
    Parent parent;
    HWND combo = FruitCombo(parent, CBS_DROPDOWNLIST);
    SetFocus(combo);
    Send(combo, CB_SETCURSEL, 0);
    // Only the focus is reported; CB_SETCURSEL stays silent.
    EXPECT_THAT(parent.heard(), ElementsAre(CBN_SETFOCUS));
    PressKey(combo, VK_DOWN);
    EXPECT_THAT(parent.heard(), ElementsAre(CBN_SELENDOK, CBN_SELCHANGE));

    ClickControl(combo);
    // The dropped list is a window of its own, not a child to be found inside the combo box.
    HWND list = FindWindow("ComboLBox", nullptr);
    ASSERT_TRUE(IsWindowVisible(list));
    ClickAt(list, 5, 2);
    // CBN_SELENDOK has to come before CBN_CLOSEUP, and CBN_SELCHANGE after both.
    EXPECT_THAT(parent.heard(), ElementsAre(CBN_DROPDOWN, CBN_SELENDOK, CBN_CLOSEUP, CBN_SELCHANGE));
    EXPECT_EQ(WindowText(combo), "apple");

    ClickControl(combo);
    Mouse(list, WM_MOUSEMOVE, 5, 25);
    EXPECT_EQ(WindowText(combo), "apple");  // only marked
    PressKey(combo, VK_ESCAPE);
    // Moving the mouse over the list has chosen nothing, so giving up sends no CBN_SELCHANGE.
    EXPECT_THAT(parent.heard(), ElementsAre(CBN_DROPDOWN, CBN_SELENDCANCEL, CBN_CLOSEUP));
    EXPECT_EQ(Send(combo, CB_GETCURSEL), 0);
}

TEST(ComboBox, OpenedByKeyKeepsItsValue) {
    Parent parent;
    HWND combo = FruitCombo(parent, CBS_DROPDOWNLIST);
    Send(combo, CB_SETCURSEL, 0);
    SetFocus(combo);
    PressKey(combo, VK_F4);
    // This move must not count as a choice, or Enter would take the item under the mouse instead
    // of apple.
    Mouse(FindWindow("ComboLBox", nullptr), WM_MOUSEMOVE, 5, 25);  // comes when a list opens under the mouse
    PressKey(combo, VK_RETURN);
    EXPECT_EQ(WindowText(combo), "apple");

    PressKey(combo, VK_F4);
    PressKey(combo, VK_DOWN);
    PressKey(combo, VK_DOWN);
    // Drops what the two arrow keys have reported, so that only the effects of Escape are
    // compared.
    parent.heard();
    PressKey(combo, VK_ESCAPE);
    // Escape brings back the value from before the list was opened. Unlike after a mere mouse
    // move, the selection changes by this, and the parent is told with CBN_SELCHANGE.
    EXPECT_THAT(parent.heard(), ElementsAre(CBN_SELENDCANCEL, CBN_CLOSEUP, CBN_SELCHANGE));
    EXPECT_EQ(WindowText(combo), "apple");
}

// The height given on creation or by SetWindowPos is that of the control with its list open. The
// closed control keeps its own height, so its lower edge stays put while the width changes to 80
// and the dropped height to 200.
TEST(ComboBox, HeightsMeanTheDroppedList) {
    Parent parent;
    HWND combo = parent.add("COMBOBOX", "", CBS_DROPDOWN, 1, {10, 10, 110, 160});
    RECT closed, dropped;
    GetWindowRect(combo, &closed);
    EXPECT_LT(closed.bottom - closed.top, 40);
    SetWindowPos(combo, 0, 0, 0, 80, 200, SWP_NOMOVE | SWP_NOZORDER);
    RECT after;
    GetWindowRect(combo, &after);
    Send(combo, CB_GETDROPPEDCONTROLRECT, 0, reinterpret_cast<LPARAM>(&dropped));
    EXPECT_EQ(after.bottom, closed.bottom);
    EXPECT_EQ(after.right - after.left, 80);
    EXPECT_EQ(dropped.bottom - dropped.top, 200);
}

TEST(ComboBox, TakesTypedTextAndFindsItsBeginning) {
    Parent parent;
    HWND combo = FruitCombo(parent, CBS_DROPDOWN);
    // With CBS_DROPDOWN the text is typed into an edit control, the child of the combo box.
    HWND edit = GetWindow(combo, GW_CHILD);
    Send(combo, CB_SETCURSEL, 0);
    SetFocus(combo);
    TypeText(edit, "x");  // over the selected text
    EXPECT_THAT(parent.heard(), ElementsAre(CBN_SETFOCUS, CBN_EDITUPDATE, CBN_EDITCHANGE));
    EXPECT_EQ(WindowText(combo), "x");
    // Text that was typed is no longer an item of the list, so the selection is gone.
    EXPECT_EQ(Send(combo, CB_GETCURSEL), CB_ERR);
    // The search starts at the top, ignores case and needs only the beginning: banana doesn't fit
    // "BE", berry at 2 does. As the program asked for it, nothing is reported.
    EXPECT_EQ(SendText(combo, CB_SELECTSTRING, "BE", static_cast<WPARAM>(-1)), 2);
    EXPECT_EQ(WindowText(combo), "berry");
    EXPECT_THAT(parent.heard(), IsEmpty());
    PressKey(edit, VK_UP);
    EXPECT_EQ(WindowText(combo), "banana");

    parent.heard();
    ClickAt(combo, 145, 5);
    EXPECT_THAT(parent.heard(), ElementsAre(CBN_DROPDOWN));  // the focus stays where it is
    EnableWindow(combo, FALSE);
    // Disabling the combo box closes its open list as if the choice had been given up.
    EXPECT_THAT(parent.heard(), ElementsAre(CBN_SELENDCANCEL, CBN_CLOSEUP));
}

// --- List view and tree ---

struct ListViewTest : testing::Test {
    HWND make(DWORD style) {
        list = parent.add("SysListView32", "", LVS_REPORT | style, 1, {0, 0, 300, 200});
        LVCOLUMN column;
        column.mask = LVCF_WIDTH;
        column.cx = 50;
        for (WPARAM i = 0; i < 2; i++) Send(list, LVM_INSERTCOLUMN, i, reinterpret_cast<LPARAM>(&column));
        return list;
    }
    LRESULT insert(int index, const char* text, LPARAM data = 0) {
        LVITEM item;
        item.mask = LVIF_TEXT | LVIF_PARAM;
        item.iItem = index;
        // The structure wants a writable pointer even though inserting only copies the text.
        item.pszText = const_cast<char*>(text);
        item.lParam = data;
        return Send(list, LVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item));
    }
    RECT placeOf(int row) {
        // Stays all zero if the row doesn't exist.
        RECT place{};
        Send(list, LVM_GETITEMRECT, static_cast<WPARAM>(row), reinterpret_cast<LPARAM>(&place));
        return place;
    }
    Parent parent;
    HWND list = 0;
};

TEST_F(ListViewTest, GivesBackTextsAndData) {
    make(0);
    insert(0, "second", 22);
    // Inserting at 0 moves "second" to row 1, where its data 22 is looked for below.
    EXPECT_EQ(insert(0, "first", 11), 0);
    char text[20];
    LVITEM item;
    item.iSubItem = 1;
    item.pszText = const_cast<char*>("column two");
    Send(list, LVM_SETITEMTEXT, 1, reinterpret_cast<LPARAM>(&item));
    item.pszText = text;
    // The limit includes the terminating zero: 7 leaves room for the six letters of "column", and
    // 6 is returned.
    item.cchTextMax = 7;
    EXPECT_EQ(Send(list, LVM_GETITEMTEXT, 1, reinterpret_cast<LPARAM>(&item)), 6);
    EXPECT_STREQ(text, "column");
    item.mask = LVIF_PARAM;
    item.iItem = 1;
    EXPECT_TRUE(Send(list, LVM_GETITEM, 0, reinterpret_cast<LPARAM>(&item)));
    EXPECT_EQ(item.lParam, 22);
    Send(list, LVM_SETCOLUMNWIDTH, 1, MAKELPARAM(static_cast<DWORD>(LVSCW_AUTOSIZE_USEHEADER), 0));
    // The last column gets the room that the first one leaves: 300 - 50 = 250.
    EXPECT_EQ(Send(list, LVM_GETCOLUMNWIDTH, 1), 250);
}

// The second click changes row 0 twice, because the selection is cleared before the focus is
// taken. Only then does row 2 get both.
TEST_F(ListViewTest, TellsOldAndNewStateOfEachItem) {
    make(LVS_SINGLESEL);
    for (int i = 0; i < 3; i++) insert(i, "row");
    // Row, old state and new state of each change, in the order of arrival.
    std::vector<std::tuple<int, UINT, UINT>> changes;
    parent.onNotify = [&](const NMHDR& event) -> LRESULT {
        const auto& change = reinterpret_cast<const NMLISTVIEW&>(event);
        if (event.code == LVN_ITEMCHANGED)
            changes.emplace_back(change.iItem, change.uOldState, change.uNewState);
        return 0;
    };
    ClickAt(list, 20, placeOf(0).top + 3);
    ClickAt(list, 20, placeOf(2).top + 3);
    constexpr UINT both = LVIS_SELECTED | LVIS_FOCUSED;
    EXPECT_THAT(changes, ElementsAre(std::tuple(0, 0, both), std::tuple(0, both, LVIS_FOCUSED),
                                     std::tuple(0, LVIS_FOCUSED, 0), std::tuple(2, 0, both)));
    EXPECT_EQ(Send(list, LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVNI_SELECTED), 2);
}

TEST_F(ListViewTest, SwitchesCheckMarks) {
    make(0);
    // Set before the row is inserted, which therefore starts with an empty mark; the first click
    // has to check it and the second to clear it.
    Send(list, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_CHECKBOXES);
    insert(0, "row");
    // At x = 8 the click lands on the check mark, not on the text.
    ClickAt(list, 8, placeOf(0).top + 5);
    EXPECT_EQ(Send(list, LVM_GETITEMSTATE, 0, LVIS_STATEIMAGEMASK), 2 << 12);
    ClickAt(list, 8, placeOf(0).top + 5);
    EXPECT_EQ(Send(list, LVM_GETITEMSTATE, 0, LVIS_STATEIMAGEMASK), 1 << 12);
}

TEST(TreeView, OpensWhatIsChosenAndMovesOutOfWhatIsClosed) {
    Parent parent;
    HWND tree = parent.add("SysTreeView32", "", TVS_HASBUTTONS, 1, {0, 0, 200, 200});
    auto add = [&](HTREEITEM under, LPARAM data) {
        TVINSERTSTRUCT item;
        item.hParent = under;
        item.item.mask = TVIF_PARAM;
        item.item.lParam = data;
        return static_cast<HTREEITEM>(Send(tree, TVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item)));
    };
    HTREEITEM root = add(TVI_ROOT, 1), child = add(root, 2), leaf = add(child, 3);
    std::vector<LPARAM> chosen;
    parent.onNotify = [&](const NMHDR& event) -> LRESULT {
        if (event.code == TVN_SELCHANGED)
            chosen.push_back(reinterpret_cast<const NMTREEVIEW&>(event).itemNew.lParam);
        return 0;
    };
    // The leaf lies two levels down in branches that nobody has opened; choosing it has to work
    // all the same.
    Send(tree, TVM_SELECTITEM, TVGN_CARET, leaf);
    EXPECT_EQ(Send(tree, TVM_GETNEXTITEM, TVGN_PARENT, leaf), child);
    Send(tree, TVM_EXPAND, TVE_COLLAPSE, root);
    // Closing the root would hide the chosen leaf, so the selection moves up to the root: first 3,
    // then 1.
    EXPECT_THAT(chosen, ElementsAre(3, 1));
    // The right arrow opens the root again, and the down arrow then reaches its child, whose data
    // is 2.
    PressKey(tree, VK_RIGHT);
    PressKey(tree, VK_DOWN);
    EXPECT_EQ(chosen.back(), 2);
    // Deleting the root takes everything below it along, so no item is left.
    Send(tree, TVM_DELETEITEM, 0, root);
    EXPECT_EQ(Send(tree, TVM_GETCOUNT), 0);
}

}  // namespace
