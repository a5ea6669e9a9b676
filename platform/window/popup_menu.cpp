// Menus on the screen: one window for each open level.
#include <algorithm>
#include <optional>

#include "platform/drawing/gdi.h"
#include "platform/drawing/images.h"
#include "platform/drawing/rectangles.h"
#include "platform/window/control_hooks.h"
#include "platform/window/input.h"
#include "platform/window/keyboard.h"
#include "platform/window/menu_object.h"
#include "platform/window/message.h"

namespace {

constexpr char menuClass[] = "#32768";
constexpr int rowHeight = 22;
constexpr int separatorHeight = 7;
constexpr int markWidth = 22;
constexpr int none = -1;

// One open menu window. It shares ownership of its menu, so the entries last as long as the level
// shows them.
struct Level {
    std::shared_ptr<Menu> menu;
    HWND window = 0;
    int hot = none;
};

// Whether the entry can be chosen. Others may still be highlighted, but choose() passes them over.
bool IsOpen(const MenuEntry& entry) {
    return !entry.separator && !(entry.state & (MF_GRAYED | MF_DISABLED));
}

// Painting, measuring, finding the row under the mouse and placing a submenu all add up these
// heights, so a change here keeps them in step.
int HeightOf(const MenuEntry& entry) {
    return entry.separator ? separatorHeight : rowHeight;
}

void PaintEntry(HDC dc, const MenuEntry& entry, const RECT& row, bool hot) {
    if (entry.separator) {
        // One pixel high, in the middle of the seven: three above it and three below.
        const RECT line{row.left + markWidth, row.top + 3, row.right - 4, row.top + 4};
        FillRect(dc, &line, GetSysColorBrush(COLOR_BTNSHADOW));
        return;
    }
    if (hot) FillRect(dc, &row, GetSysColorBrush(COLOR_HIGHLIGHT));
    SetTextColor(dc, GetSysColor(!IsOpen(entry) ? COLOR_GRAYTEXT
                                 : hot          ? COLOR_HIGHLIGHTTEXT
                                                : COLOR_MENUTEXT));
    RECT mark{row.left, row.top, row.left + markWidth, row.bottom};
    // A picture takes the place of the check mark. One 16 pixels wide stands (22 - 16) / 2 = 3
    // pixels in.
    if (entry.picture) {
        const SIZE size = ImageSize(entry.picture);
        DrawImage(dc, {mark.left + (markWidth - size.cx) / 2, mark.top + (rowHeight - size.cy) / 2},
                  entry.picture);
    } else if (entry.state & MF_CHECKED) {
        DrawText(dc, "\u2713", -1, &mark, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    }
    RECT text{row.left + markWidth, row.top, row.right - markWidth, row.bottom};
    DrawText(dc, entry.text.c_str(), -1, &text, DT_LEFT | DT_VCENTER | DT_SINGLELINE);
    RECT arrow{row.right - markWidth, row.top, row.right, row.bottom};
    if (entry.popUp) DrawText(dc, "\u203A", -1, &arrow, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

void Paint(HWND window, const Level& level) {
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(window, &paint);
    RECT client;
    GetClientRect(window, &client);
    FillRect(dc, &client, GetSysColorBrush(COLOR_MENU));
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    SetBkMode(dc, TRANSPARENT);
    int top = 0;
    for (std::size_t i = 0; i < level.menu->entries.size(); ++i) {
        const MenuEntry& entry = level.menu->entries[i];
        PaintEntry(dc, entry, {0, top, client.right, top + HeightOf(entry)},
                   static_cast<int>(i) == level.hot);
        top += HeightOf(entry);
    }
    EndPaint(window, &paint);
}

LRESULT HandleMenuWindow(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    // Empty until open() has stored the level, so messages sent during creation go to the default
    // handling. Mouse and keys are not dealt with here: MenuLoop::run takes them before they are
    // dispatched.
    const auto level = reinterpret_cast<const Level*>(GetWindowLongPtr(window, GWLP_USERDATA));
    if (message == WM_PAINT && level) {
        Paint(window, *level);
        return 0;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

// The size inside the border. A text 80 pixels wide gives 80 + 44 + 8 = 132; one of 40 gives 92
// and is raised to the least width of 100.
SIZE MeasureMenu(const Menu& menu) {
    SIZE size{100, 0};
    const HDC dc = GetDC(0);
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    for (const MenuEntry& entry : menu.entries) {
        RECT text{};
        DrawText(dc, entry.text.c_str(), -1, &text, DT_SINGLELINE | DT_CALCRECT);
        size.cx = std::max(size.cx, text.right + 2 * markWidth + 8);
        size.cy += HeightOf(entry);
    }
    ReleaseDC(0, dc);
    return size;
}

// Runs the open levels; the last one has the keyboard.
class MenuLoop {
  public:
    explicit MenuLoop(HWND owner) : owner_(owner) {
        static std::once_flag once;
        // The class is registered once for the process, however many menus are opened and from
        // whichever thread.
        std::call_once(once, [] {
            WNDCLASS menu;
            menu.style = CS_GLOBALCLASS;
            menu.lpfnWndProc = HandleMenuWindow;
            menu.hCursor = LoadCursor(0, IDC_ARROW);
            menu.lpszClassName = menuClass;
            RegisterClass(&menu);
        });
    }
    ~MenuLoop() { closeTo(0); }
    MenuLoop(const MenuLoop&) = delete;
    MenuLoop& operator=(const MenuLoop&) = delete;

    // Opens one more level at the given corner and makes it the last. A missing or empty menu
    // opens nothing; if it was the first, run() ends at once with 0.
    void open(HMENU handle, POINT corner, UINT flags) {
        const auto menu = FindHandle<Menu>(handle);
        if (!menu || menu->entries.empty()) return;
        const SIZE size = MeasureMenu(*menu);
        RECT place{0, 0, size.cx, size.cy};
        constexpr DWORD style = WS_POPUP | WS_BORDER;
        AdjustWindowRect(&place, style, FALSE);
        const int width = Width(place);
        const int height = Height(place);
        // The width already includes the border, so the outer edge meets the corner. Centred on
        // 500, a window 132 wide begins at 434.
        if (flags & TPM_RIGHTALIGN) corner.x -= width;
        if (flags & TPM_CENTERALIGN) corner.x -= width / 2;
        if (flags & TPM_BOTTOMALIGN) corner.y -= height;
        place =
            KeptInside(ScreenAt(corner, owner_), {corner.x, corner.y, corner.x + width, corner.y + height});
        // Forgets the mouse position, so that the first move heard after opening does not count as
        // one.
        mouse_.reset();
        auto level = std::make_unique<Level>(menu);
        level->window = CreateWindowEx(WS_EX_TOPMOST | WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE, menuClass, "",
                                       style, place.left, place.top, width, height, owner_, 0, 0, nullptr);
        // Stored before the window is shown, because painting needs the level.
        SetWindowLongPtr(level->window, GWLP_USERDATA, reinterpret_cast<LPARAM>(level.get()));
        ShowWindow(level->window, SW_SHOWNOACTIVATE);
        levels_.push_back(std::move(level));
        // The first level keeps the capture, however many are open. run() takes its loss as the
        // sign that something else has taken over, and ends.
        SetCapture(levels_.front()->window);
    }

    // Handles messages until an entry is chosen, the menu is dismissed, the capture is lost or no
    // message comes. Returns the id of the chosen entry, or 0 without a choice.
    UINT run() {
        MSG message;
        while (!levels_.empty() && !done_ && GetCapture() == levels_.front()->window &&
               GetInnerMessage(message)) {
            if (message.message >= WM_MOUSEFIRST && message.message <= WM_MOUSELAST)
                handleMouse(message);
            else if (message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN)
                handleKey(message) || TranslateMessage(&message);
            else if (message.message == WM_CHAR || message.message == WM_SYSCHAR)
                handleLetter(message);
            else
                DispatchMessage(&message);
        }
        ReleaseCapture();
        return chosen_;
    }

  private:
    void closeTo(std::size_t count) {
        while (levels_.size() > count) {
            // The window goes before its level does, since it holds a plain pointer to it.
            DestroyWindow(levels_.back()->window);
            levels_.pop_back();
        }
    }

    // Highlights an entry and closes the levels beyond it, which belonged to the entry that was
    // hot before. If the entry is hot already, its open submenu stays.
    void heat(std::size_t level, int entry) {
        if (levels_[level]->hot == entry) return;
        closeTo(level + 1);
        levels_[level]->hot = entry;
        InvalidateRect(levels_[level]->window, nullptr, FALSE);
    }

    // Acts on the hot entry: a plain one ends the loop with its id, one with a submenu opens it.
    void choose(std::size_t level) {
        const int hot = levels_[level]->hot;
        if (hot == none) return;
        const MenuEntry& entry = levels_[level]->menu->entries[static_cast<std::size_t>(hot)];
        if (!IsOpen(entry)) return;
        if (!entry.popUp) {
            chosen_ = entry.id;
            done_ = true;
        } else if (level + 1 == levels_.size()) {
            RECT place;
            GetWindowRect(levels_[level]->window, &place);
            int top = place.top;
            // Adds up the rows above to put the submenu level with its entry. Below an ordinary
            // row and a separator that is 22 + 7 = 29 pixels down.
            for (int i = 0; i < hot; ++i)
                top += HeightOf(levels_[level]->menu->entries[static_cast<std::size_t>(i)]);
            open(entry.popUp, {place.right - 3, top}, 0);
        }
    }

    void handleMouse(const MSG& message) {
        // A menu that opens under the mouse hears of it, though nobody has moved it.
        const bool rests = std::exchange(mouse_, message.pt).value_or(message.pt) == message.pt;
        // After a level has opened there is no earlier position, so the first message compares as
        // equal and merely records where the mouse is. Buttons are heeded even when it rests.
        if (message.message == WM_MOUSEMOVE && rests) return;
        // From the innermost level outwards, because a submenu lies over the edge of the one that
        // opened it.
        for (std::size_t level = levels_.size(); level-- > 0;) {
            POINT point = message.pt;
            ScreenToClient(levels_[level]->window, &point);
            RECT client;
            GetClientRect(levels_[level]->window, &client);
            if (!Contains(client, point)) continue;
            const auto& entries = levels_[level]->menu->entries;
            int top = 0;
            std::size_t row = 0;
            // Stops at the last row, so the index stays valid even for a point below it. With rows
            // of 22, 7 and 22 pixels, y = 30 passes 22 and 29 and ends at row 2.
            while (row + 1 < entries.size() && point.y >= top + HeightOf(entries[row]))
                top += HeightOf(entries[row++]);
            heat(level, entries[row].separator ? none : static_cast<int>(row));
            // Submenus open as soon as the mouse is over them; other entries wait for the left
            // button to be released.
            if (message.message == WM_LBUTTONUP || entries[row].popUp) choose(level);
            return;
        }
        // Pressing a button outside all levels dismisses the menu. Releasing one there does not.
        if (message.message == WM_LBUTTONDOWN || message.message == WM_RBUTTONDOWN) done_ = true;
    }

    void handleLetter(const MSG& message) {
        if (message.lParam & keyRepeats) return;  // it has opened the menu
        const std::size_t last = levels_.size() - 1;
        const auto& entries = levels_[last]->menu->entries;
        // The first entry with the letter wins. If it is disabled it is highlighted, but not
        // chosen.
        const auto reached = std::ranges::find_if(
            entries, [=](const MenuEntry& entry) { return HasAccessKey(entry.text, message.wParam); });
        if (reached == entries.end()) return;
        heat(last, static_cast<int>(reached - entries.begin()));
        choose(last);
    }

    bool handleKey(const MSG& message) {
        const WPARAM key = message.wParam;
        const std::size_t last = levels_.size() - 1;
        const auto& entries = levels_[last]->menu->entries;
        const int count = static_cast<int>(entries.size());
        // Going up is going forward by one less than the count, which avoids negative remainders:
        // with five entries, 1 becomes (1 + 4) % 5 = 0.
        const int step = key == VK_UP ? count - 1 : 1;
        switch (key) {
            case VK_UP:
            case VK_DOWN: {
                // With nothing hot, Up starts from 0 and so wraps to the last entry, while Down
                // starts from -1 and reaches 0.
                int next = levels_[last]->hot == none && key == VK_UP ? 0 : levels_[last]->hot;
                // Skips separators, and gives up after one full round so that a menu of nothing
                // else cannot hold it forever.
                for (int i = 0; i < count; ++i) {
                    next = (next + step) % count;
                    if (!entries[static_cast<std::size_t>(next)].separator) break;
                }
                heat(last, next);
                return true;
            }
            case VK_RIGHT:
            case VK_RETURN: choose(last); return true;
            case VK_LEFT:
                // Left closes a submenu but leaves the first level open; Escape and Alt end the
                // menu from there.
                if (last > 0) closeTo(last);
                return true;
            case VK_ESCAPE:
            case VK_MENU:
                if (last > 0)
                    closeTo(last);
                else
                    done_ = true;
                return true;
        }
        return false;
    }

    HWND owner_;
    // Held by pointer because each window keeps the address of its level, which must not change
    // when the list grows.
    std::vector<std::unique_ptr<Level>> levels_;
    std::optional<POINT> mouse_;  // where it was, since the last level opened
    UINT chosen_ = 0;
    bool done_ = false;
};

}  // namespace

// Returns once the menu is over; the loop's destructor then closes whatever levels are still open,
// the innermost first.
UINT ChooseFromMenu(HMENU menu, POINT corner, UINT flags, HWND owner) {
    MenuLoop loop(owner);
    loop.open(menu, corner, flags);
    return loop.run();
}
