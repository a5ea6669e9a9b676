/*
 * Drives controls in a parent window and checks what state they end in and which notifications the
 * parent gets, in which order. Apart from the picture test, each test creates a Parent, adds
 * controls to it, and sends them clicks, keys or messages. parent.heard() hands over the
 * notification codes gathered since it was last asked, so each check sees just what came after the
 * one before, and a bare call throws away what isn't of interest. onMessage and onNotify let a
 * test look in, or answer, while a notification is under way.
 */
#include "platform/controls/control.h"
#include "platform/controls/test_parent.h"
#include "platform/system/files.h"
#include "platform/system/module.h"
#include "platform/system/sync.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// --- Buttons ---

TEST(Buttons, ChangeTheirMarkBeforeTheyTell) {
    // Marks expected after the first, second and third click. BS_CHECKBOX stays at 0 since there
    // the program sets the mark; BS_AUTO3STATE goes 0, 1, 2 and back to 0.
    struct {
        const char* name;
        DWORD style;
        std::vector<LRESULT> afterEachClick;
    } cases[] = {
        {"push button", BS_PUSHBUTTON, {0, 0}},
        {"check box left to the program", BS_CHECKBOX, {0, 0}},
        {"check box", BS_AUTOCHECKBOX, {1, 0}},
        {"three states", BS_AUTO3STATE, {1, 2, 0}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        Parent parent;
        HWND button = parent.add("BUTTON", "", test.style, 1);
        LRESULT seen = -1;
        // Asks the button from inside its own WM_COMMAND: a button that told first and changed its
        // mark afterwards would still show the old one here.
        parent.onMessage = [&](UINT message, WPARAM, LPARAM) -> LRESULT {
            if (message == WM_COMMAND) seen = Send(button, BM_GETCHECK);
            return 0;
        };
        for (LRESULT expected : test.afterEachClick) {
            ClickControl(button);
            EXPECT_EQ(seen, expected);
        }
        EXPECT_EQ(parent.heard().size(), test.afterEachClick.size());
        Send(button, BM_SETCHECK, 1);
        EXPECT_THAT(parent.heard(), IsEmpty());
    }
}

TEST(Buttons, LetOneOfAGroupBeChosen) {
    Parent parent;
    std::vector<HWND> radios;
    for (int i = 0; i < 4; i++) {
        // WS_GROUP begins a group that lasts up to the next one: 0, 1 and 2 belong together, 3 is
        // alone.
        DWORD begin = i == 0 || i == 3 ? WS_GROUP : 0;
        radios.push_back(
            parent.add("BUTTON", "", BS_AUTORADIOBUTTON | begin, i, {10, i * 30, 100, i * 30 + 20}));
    }
    Send(radios[3], BM_SETCHECK, 1);
    ClickControl(radios[0]);
    ClickControl(radios[2]);
    std::vector<LRESULT> checks;
    for (HWND radio : radios) checks.push_back(Send(radio, BM_GETCHECK));
    EXPECT_THAT(checks, ElementsAre(0, 0, 1, 1));
}

TEST(Buttons, ArentClickedWhenTheMouseIsLetGoElsewhere) {
    Parent parent;
    HWND button = parent.add("BUTTON", "", BS_PUSHBUTTON | BS_NOTIFY, 1);
    Mouse(button, WM_LBUTTONDOWN, 5, 5);
    EXPECT_TRUE(Send(button, BM_GETSTATE) & BST_PUSHED);
    Mouse(button, WM_MOUSEMOVE, 500, 5);
    EXPECT_FALSE(Send(button, BM_GETSTATE) & BST_PUSHED);
    Mouse(button, WM_LBUTTONUP, 500, 5);
    // Pressing took the focus, which BS_NOTIFY makes the button report; letting go outside added
    // no BN_CLICKED.
    EXPECT_THAT(parent.heard(), ElementsAre(BN_SETFOCUS));
    PressKey(button, VK_SPACE);
    EXPECT_THAT(parent.heard(), ElementsAre(BN_CLICKED));
}

TEST(Static, TakesTheSizeOfItsPictureAndGivesTheOldOneBack) {
    Parent parent;
    HWND picture = parent.add("STATIC", "", SS_BITMAP | SS_NOTIFY, 1);
    HBITMAP first = CreateCompatibleBitmap(0, 30, 20), second = CreateCompatibleBitmap(0, 40, 10);
    EXPECT_EQ(Send(picture, STM_SETIMAGE, IMAGE_BITMAP, first), 0);
    EXPECT_EQ(Send(picture, STM_SETIMAGE, IMAGE_BITMAP, second), first);
    RECT size;
    GetClientRect(picture, &size);
    EXPECT_EQ(size, (RECT{0, 0, 40, 10}));
    ClickControl(picture);
    EXPECT_THAT(parent.heard(), ElementsAre(STN_CLICKED));
    for (HBITMAP bitmap : {first, second}) DeleteObject(bitmap);
}

// --- Edits ---

TEST(Edit, TellsBeforeAndAfterTheNewTextIsSeen) {
    Parent parent;
    HWND edit = parent.add("EDIT", "", ES_AUTOHSCROLL, 1);
    SetWindowText(edit, "ab");
    EXPECT_THAT(parent.heard(), ElementsAre(EN_UPDATE, EN_CHANGE));
    TypeText(edit, "c");
    EXPECT_THAT(parent.heard(), ElementsAre(EN_SETFOCUS, EN_UPDATE, EN_CHANGE));
    // SetWindowText leaves the caret at the start, so the "c" lands in front.
    EXPECT_EQ(WindowText(edit), "cab");
    Send(edit, WM_KILLFOCUS);  // by hand, to have the text taken over
    EXPECT_THAT(parent.heard(), ElementsAre(EN_KILLFOCUS));
}

TEST(Edit, TakesWhatMayBeTyped) {
    struct {
        const char* name;
        DWORD style;
        const char* typed;
        const char* result;
    } cases[] = {
        {"up to its limit in bytes, whole letters only", 0, "1234567é", "1234567"},
        {"digits", ES_NUMBER, "1a2-3", "123"},
        {"capitals", ES_UPPERCASE, "aé", "AÉ"},
        {"one line", 0, "a\rb", "ab"},
        {"several lines", ES_MULTILINE, "a\rb", "a\r\nb"},
        {"nothing", ES_READONLY, "a", ""},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        Parent parent;
        HWND edit = parent.add("EDIT", "", test.style, 1);
        // Eight bytes. "1234567" leaves room for one and "é" needs two, so it's dropped whole
        // instead of cut in half.
        Send(edit, EM_LIMITTEXT, 8);
        // Letters arrive one by one, so ES_NUMBER refuses the "a" and the "-" and takes the digits
        // around them.
        TypeText(edit, test.typed);
        EXPECT_EQ(WindowText(edit), test.result);
        SetWindowText(edit, "longer than the limit");
        EXPECT_EQ(WindowText(edit), "longer than the limit");
        // Keeps "lon", 3 of the 8 bytes, so 5 of the 6 in "<DATE>" fit. It works for the read-only
        // and digits-only rows as well, since EM_REPLACESEL doesn't pass through what typing is
        // checked for.
        Send(edit, EM_SETSEL, 3, -1);
        SendText(edit, EM_REPLACESEL, "<DATE>");
        EXPECT_EQ(WindowText(edit), "lon<DATE");
    }
}

TEST(Edit, OffersAMenu) {
    Parent parent;
    HWND edit = parent.add("EDIT", "page", 0, 1);
    SetFocus(edit);
    ModalScript script;
    // The menu's rows are known by the message that they send. Select all, copy and delete leave
    // an empty edit with "page" on the clipboard; pasting twice gives "pagepage".
    for (UINT choice : {EM_SETSEL, WM_COPY, WM_CLEAR, WM_PASTE, WM_PASTE}) script.chooseMenuItem(choice);
    for (int i = 0; i < 4; i++) Mouse(edit, WM_RBUTTONUP, 3, 3);
    PressKey(edit, VK_APPS);
    EXPECT_EQ(WindowText(edit), "pagepage");
}

TEST(Edit, MovesByWholeLettersInEveryScript) {
    Parent parent;
    // An "e" with a separate accent, an emoji made of three, and a Hebrew letter.
    HWND edit = parent.add("EDIT", "e\u0301👩‍💻ש", ES_AUTOHSCROLL, 1);
    SetFocus(edit);
    Send(edit, EM_SETSEL, 0, 0);
    std::vector<DWORD> stops;
    for (int i = 0; i < 2; i++) {
        PressKey(edit, VK_RIGHT);
        DWORD start = 0;
        Send(edit, EM_GETSEL, reinterpret_cast<WPARAM>(&start), 0);
        stops.push_back(start);
    }
    // In bytes: "e" is 1 and its accent 2, which makes 3. The emoji's two pictures take 4 each and
    // the joiner between them 3, so the second step is 11 long and ends at 14.
    EXPECT_THAT(stops, ElementsAre(3, 14));
    PressKey(edit, VK_BACK);
    EXPECT_EQ(WindowText(edit), "e\u0301ש");
}

TEST(Edit, CutsPastesAndUndoes) {
    Parent parent;
    HWND edit = parent.add("EDIT", "one two", ES_AUTOHSCROLL, 1);
    SetFocus(edit);
    Send(edit, EM_SETSEL, 0, 4);
    Send(edit, WM_CUT);
    EXPECT_EQ(WindowText(edit), "two");
    Send(edit, EM_SETSEL, 3, -1);
    Send(edit, WM_PASTE);
    EXPECT_EQ(WindowText(edit), "twoone ");
    Send(edit, EM_UNDO);
    EXPECT_EQ(WindowText(edit), "two");
    TypeText(edit, "xyz");
    Send(edit, EM_UNDO);
    EXPECT_EQ(WindowText(edit), "two");

    HWND secret = parent.add("EDIT", "secret", ES_PASSWORD, 2);
    Send(secret, EM_SETSEL, 0, -1);
    // Mustn't reach the clipboard. The paste below shows that "one " from the cut is still there.
    Send(secret, WM_COPY);
    Send(edit, EM_SETSEL, 0, -1);
    Send(edit, WM_PASTE);
    EXPECT_EQ(WindowText(edit), "one ");
}

TEST(Edit, CountsItsLines) {
    Parent parent;
    HWND edit = parent.add("EDIT", "first\r\nsecond\r\n", ES_MULTILINE | WS_VSCROLL, 1);
    EXPECT_EQ(Send(edit, EM_GETLINECOUNT), 3);
    EXPECT_EQ(Send(edit, EM_LINEINDEX, 1), 7);
    // Takes a position in the text, not a line number: 8 lies in "second", which has 6 letters.
    EXPECT_EQ(Send(edit, EM_LINELENGTH, 8), 6);
    // Two words of 200 letters, each too wide for the edit. More than ten lines can come about
    // only if it breaks inside words as well.
    SetWindowText(edit, std::string(400, 'w').insert(200, " ").c_str());
    EXPECT_GT(Send(edit, EM_GETLINECOUNT), 10);
}

TEST(Edit, ShowsTheWordsOfRichText) {
    Parent parent;
    HWND edit = parent.add("RICHEDIT", "", ES_MULTILINE | ES_READONLY, 1);
    const char* rich =
        "{\\rtf1\\ansi{\\fonttbl{\\f0 Arial;}}{\\*\\generator x;}\\b Licence\\b0\\par\r\n"
        "Gr\\'fc\\u223?e \\u-10179?\\u-8704? \\{1\\}}";
    SetWindowText(edit, rich);
    EXPECT_EQ(WindowText(edit), "Licence\r\nGrüße 😀 {1}");
    SetWindowText(edit, "plain {text}");
    EXPECT_EQ(WindowText(edit), "plain {text}");
}

// --- Scales ---

TEST(ScrollBar, AsksForStepsAndLeavesThePositionToItsParent) {
    Parent parent;
    HWND bar = parent.add("SCROLLBAR", "", SBS_HORZ, 1, {0, 0, 220, 17});
    SCROLLINFO info{.fMask = SIF_RANGE | SIF_PAGE | SIF_POS, .nMax = 99, .nPage = 10, .nPos = 95};
    EXPECT_EQ(SetScrollInfo(bar, SB_CTL, &info, TRUE), 90);
    ClickAt(bar, 2, 5);
    EXPECT_THAT(parent.heard(), ElementsAre(SB_LINEUP, SB_ENDSCROLL));
    ClickAt(bar, 30, 5);
    EXPECT_THAT(parent.heard(), ElementsAre(SB_PAGEUP, SB_ENDSCROLL));
    EXPECT_EQ(GetScrollPos(bar, SB_CTL), 90);

    int tracked = -1;
    parent.onMessage = [&](UINT message, WPARAM wParam, LPARAM) -> LRESULT {
        if (message == WM_HSCROLL && LOWORD(wParam) == SB_THUMBTRACK) tracked = HIWORD(wParam);
        return 0;
    };
    Mouse(bar, WM_LBUTTONDOWN, 200, 5);
    Mouse(bar, WM_MOUSEMOVE, 17, 5);
    Mouse(bar, WM_LBUTTONUP, 17, 5);
    EXPECT_EQ(tracked, 0);
    EXPECT_THAT(parent.heard(), ElementsAre(SB_THUMBTRACK, SB_THUMBPOSITION, SB_ENDSCROLL));
}

TEST(ScrollBar, InAFrameComesAndGoesWithItsRange) {
    Parent parent;
    RECT before, with;
    GetClientRect(parent.window, &before);
    SetScrollRange(parent.window, SB_VERT, 0, 50, TRUE);
    GetClientRect(parent.window, &with);
    EXPECT_EQ(before.right - with.right, GetSystemMetrics(SM_CXVSCROLL));
    // The answer is the position before. 70 lies past the range and becomes 50.
    EXPECT_EQ(SetScrollPos(parent.window, SB_VERT, 70, TRUE), 0);
    EXPECT_EQ(GetScrollPos(parent.window, SB_VERT), 50);

    RECT outer;
    GetWindowRect(parent.window, &outer);
    // Frame messages carry screen coordinates. Five pixels in from the lower right corner is the
    // arrow.
    LPARAM lowerArrow = MAKELPARAM(static_cast<DWORD>(outer.right - 5), static_cast<DWORD>(outer.bottom - 5));
    parent.heard();
    // Posted and not sent, so that the release is already waiting when the press is dealt with.
    PostMessage(parent.window, WM_NCLBUTTONDOWN, HTVSCROLL, lowerArrow);
    PostMessage(parent.window, WM_LBUTTONUP, 0, 0);
    RunWaitingMessages();
    EXPECT_THAT(parent.heard(), ElementsAre(SB_LINEDOWN, SB_ENDSCROLL));
    SetScrollRange(parent.window, SB_VERT, 0, 0, TRUE);
    GetClientRect(parent.window, &with);
    EXPECT_EQ(before, with);
}

TEST(Trackbar, MovesItselfAndTells) {
    Parent parent;
    HWND bar = parent.add("msctls_trackbar32", "", TBS_AUTOTICKS, 1, {0, 0, 200, 30});
    Send(bar, TBM_SETRANGE, TRUE, MAKELPARAM(0, 255));
    Send(bar, TBM_SETPOS, TRUE, 300);
    EXPECT_EQ(Send(bar, TBM_GETPOS), 255);
    Send(bar, TBM_SETPAGESIZE, 0, 50);
    PressKey(bar, VK_PRIOR);
    EXPECT_EQ(Send(bar, TBM_GETPOS), 205);
    EXPECT_THAT(parent.heard(), ElementsAre(TB_PAGEUP, TB_ENDTRACK));
    // Left of the thumb: the bar goes back one page, 205 - 50, and doesn't jump to the pointer.
    ClickAt(bar, 2, 10);
    EXPECT_EQ(Send(bar, TBM_GETPOS), 155);
}

TEST(UpDown, CountsInItsBuddyUnlessItsParentRefuses) {
    Parent parent;
    // Has to be made before the arrows, as UDS_AUTOBUDDY takes the window that comes before them.
    HWND edit = parent.add("EDIT", "5", ES_NUMBER, 1, {10, 10, 100, 30});
    HWND arrows = parent.add("msctls_updown32", "",
                             UDS_AUTOBUDDY | UDS_SETBUDDYINT | UDS_ALIGNRIGHT | UDS_ARROWKEYS, 2);
    // Upper end in the low word, lower end in the high one: 0 to 6. The second VK_UP below
    // therefore stops at 6.
    Send(arrows, UDM_SETRANGE, 0, MAKELPARAM(6, 0));
    PressKey(edit, VK_UP);
    PressKey(edit, VK_UP);
    EXPECT_EQ(WindowText(edit), "6");
    parent.onNotify = [](const NMHDR& event) -> LRESULT { return event.code == UDN_DELTAPOS; };
    PressKey(edit, VK_DOWN);
    EXPECT_EQ(WindowText(edit), "6");
    parent.onNotify = nullptr;
    // Written past the arrows, which have to read the number from the edit to get from 3 to 2.
    SetWindowText(edit, "3");
    ClickAt(arrows, 5, 17);
    EXPECT_EQ(WindowText(edit), "2");
}

TEST(Progress, StepsRoundAndRoundInWideRanges) {
    Parent parent;
    HWND bar = parent.add("msctls_progress32", "", 0, 1);
    Send(bar, PBM_SETRANGE32, 0, 180000);
    Send(bar, PBM_SETPOS, 179000);
    Send(bar, PBM_SETSTEP, 1500);
    // Answers the position before the step. 179000 + 1500 is 500 past the end, and the overshoot
    // counts from the start again.
    EXPECT_EQ(Send(bar, PBM_STEPIT), 179000);
    EXPECT_EQ(Send(bar, PBM_GETPOS), 500);
}

TEST(Tab, AsksBeforeItChanges) {
    Parent parent;
    HWND tabs = parent.add("SysTabControl32", "", 0, 1);
    char text[] = "Page";
    TCITEM item;
    item.mask = TCIF_TEXT;
    item.pszText = text;
    for (WPARAM i = 0; i < 2; i++) Send(tabs, TCM_INSERTITEM, i, reinterpret_cast<LPARAM>(&item));
    RECT second;
    Send(tabs, TCM_GETITEMRECT, 1, reinterpret_cast<LPARAM>(&second));
    parent.onNotify = [](const NMHDR& event) -> LRESULT { return event.code == TCN_SELCHANGING; };
    ClickAt(tabs, second.left + 5, 5);
    EXPECT_EQ(Send(tabs, TCM_GETCURSEL), 0);
    parent.onNotify = nullptr;
    parent.heard();
    ClickAt(tabs, second.left + 5, 5);
    EXPECT_EQ(Send(tabs, TCM_GETCURSEL), 1);
    EXPECT_THAT(parent.heard(),
                ElementsAre(static_cast<int>(TCN_SELCHANGING), static_cast<int>(TCN_SELCHANGE)));
}

// --- Where the keys go ---

TEST(Focus, IsSeenWhereNothingIsWrittenOrChosen) {
    Parent parent;
    const auto look = [&] {
        const std::string path = testing::TempDir() + "focus.png";
        SaveWindowPicture(parent.window, path);
        return ReadWholeFile(path);
    };
    const std::pair<const char*, DWORD> kinds[] = {
        {"BUTTON", BS_AUTORADIOBUTTON}, {"LISTBOX", 0}, {"SysListView32", LVS_REPORT}, {"SysTreeView32", 0}};
    for (const auto& [name, style] : kinds) {
        const HWND control = parent.add(name, "", style, 1);
        SetFocus(parent.window);
        const auto before = look();
        SetFocus(control);
        EXPECT_TRUE(look() != before) << name;
        DestroyWindow(control);
    }
}

// --- A module's own ---

class Lamp : public Control {
  public:
    using Control::Control;
    void pressed(const MouseEvent&) override { command(7); }
    void paint(HDC) override {}
};

TEST(ModuleControls, AreForTheirModuleAlone) {
    Parent parent;
    const HINSTANCE module = GetModuleHandle(nullptr);
    const auto make = [&](HINSTANCE owner) {
        return CreateWindow("Lamp", "", WS_CHILD | WS_VISIBLE, 0, 0, 20, 20, parent.window, 1, owner,
                            nullptr);
    };
    {
        const ControlClass lamps[] = {DescribeControl<Lamp>("Lamp")};
        const ModuleControls controls(module, lamps);
        HWND lamp = make(module);
        ClickControl(lamp);
        EXPECT_THAT(parent.heard(), ElementsAre(7));
        EXPECT_EQ(make(0), 0u);
        // Must go before controls leaves the scope, since the class goes with it.
        DestroyWindow(lamp);
    }
    EXPECT_EQ(make(module), 0u);
}

// --- Pictures ---

TEST(ImageList, LeavesTheMaskColourOut) {
    HDC dc = CreateCompatibleDC(0);
    HBITMAP strip = CreateCompatibleBitmap(0, 4, 2), sheet = CreateCompatibleBitmap(0, 2, 2);
    SelectObject(dc, strip);
    // The strip holds two pictures of 2 by 2. The first is mask colour throughout; the second has
    // a black right column.
    RECT all{0, 0, 4, 2}, last{3, 0, 4, 2};
    HBRUSH mask = CreateSolidBrush(RGB(0, 128, 128));
    FillRect(dc, &all, mask);
    FillRect(dc, &last, GetStockObject(BLACK_BRUSH));
    HIMAGELIST images = ImageList_Create(2, 2, ILC_MASK, 0, 0);
    EXPECT_EQ(ImageList_AddMasked(images, strip, RGB(0, 128, 128)), 0);
    SelectObject(dc, sheet);
    EXPECT_TRUE(ImageList_Draw(images, 1, dc, 0, 0, ILD_TRANSPARENT));
    EXPECT_FALSE(ImageList_Draw(images, 2, dc, 0, 0, ILD_TRANSPARENT));
    // The mask colour wasn't drawn, so the sheet's own white is still there.
    EXPECT_EQ(GetPixel(dc, 0, 0), RGB(255, 255, 255));
    EXPECT_EQ(GetPixel(dc, 1, 0), RGB(0, 0, 0));
    ImageList_Destroy(images);
    // Before the bitmaps, since one that's selected into a device context can't be deleted.
    DeleteDC(dc);
    for (HGDIOBJ object : {strip, sheet, mask}) DeleteObject(object);
}

}  // namespace
