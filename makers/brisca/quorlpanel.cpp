/*
 * Runs the scan panel: drivers register, a panel is made for one of them, and calls from other
 * threads reach it through its window handle. The maps of owners and panels share one lock, which
 * is held only for looking up and changing them, never while a window is made or closed. Calls
 * leave state, pages and buttons in the PanelWindow and post `refresh`, so that drawing happens on
 * the window's own thread. PrescanA keeps its caller waiting while the operator looks at a sheet,
 * and collects the buttons.
 */
#include "makers/brisca/quorlpanel.h"

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "makers/brisca/panel_window.h"
#include "makers/brisca/quorlpanel_items.h"
#include "platform/system/module.h"
#include "platform/system/resources.h"
#include "platform/system/sync.h"
#include "platform/system/threads.h"
#include "platform/system/time.h"
#include "platform/window/dialog.h"

namespace {

// They carry work to the thread that made the window; Windows lets only that one destroy it.
constexpr UINT refresh = WM_APP, destroy = WM_APP + 1;

INT_PTR PanelProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(window, DWLP_USER, lParam);
        reinterpret_cast<PanelWindow*>(lParam)->Open(window);
        return FALSE;  // the application keeps the focus
    }
    auto* panel = reinterpret_cast<PanelWindow*>(GetWindowLongPtr(window, DWLP_USER));
    // Dialogs get some messages before WM_INITDIALOG, when no pointer is stored yet.
    if (!panel) return FALSE;
    switch (message) {
        case refresh: panel->Refresh(); return TRUE;
        case destroy: panel->Close(); return TRUE;
        case WM_HSCROLL: panel->OnSlider(static_cast<HWND>(lParam)); return TRUE;
        case WM_CLOSE: panel->OnCloseButton(); return TRUE;
        case WM_TIMER: panel->CountSheet(); return TRUE;
        case WM_COMMAND: panel->OnItem(LOWORD(wParam), HIWORD(wParam)); return TRUE;
        default: return FALSE;
    }
}

// ---- Who there is

std::mutex lock;  // both
std::map<void*, PanelOwner> owners;
void* newestOwner = nullptr;
// Shared, so that a call which has found its panel can go on using the object after DestroyPanel
// has taken it out.
std::map<HANDLE, std::shared_ptr<PanelWindow>> panels;  // by their windows

// Takes the lock itself, which one thread can't take twice: never call it while holding the lock.
std::shared_ptr<PanelWindow> Find(HANDLE panel) {
    const std::lock_guard hold(lock);
    const auto found = panels.find(panel);
    return found == panels.end() ? nullptr : found->second;
}

// Tab, Enter and letters with Alt work whoever turns the message loop.
LRESULT TakeKeys(int code, WPARAM isTaken, LPARAM lParam) {
    auto& message = *reinterpret_cast<MSG*>(lParam);
    // Only messages that leave the queue count; one that is merely peeked at would otherwise be
    // handled twice.
    if (code >= 0 && isTaken == PM_REMOVE && message.message >= WM_KEYDOWN && message.message <= WM_SYSCHAR) {
        HWND panel = message.hwnd;
        while (panel && !Find(panel)) panel = GetParent(panel);
        if (const auto window = Find(panel)) window->OnKey(message.message, message.wParam);
        // The dialog has dealt with the key. As WM_NULL it does nothing more when the
        // application's loop dispatches it.
        if (panel && IsDialogMessage(panel, &message)) message.message = WM_NULL;
    }
    return CallNextHookEx(0, code, isTaken, lParam);
}

}  // namespace

BOOL SetScannerInfoW(const PanelScannerInfo* info) {
    if (!info || info->size != sizeof(PanelScannerInfo) || !info->callback) return FALSE;
    const std::lock_guard hold(lock);
    // A driver that registers again replaces its entry.
    owners.insert_or_assign(info->driver,
                            PanelOwner{info->driver, info->callback, info->name ? info->name : ""});
    newestOwner = info->driver;
    return TRUE;
}

BOOL DeleteScannerInfo(void* driver) {
    const std::lock_guard hold(lock);
    return owners.erase(driver) != 0;
}

HANDLE CreatePanelExA(const char* settings, void* driver) {
    std::optional<PanelOwner> owner;
    {
        // Copies the owner and lets go of the lock, since making the window runs the panel's own
        // code.
        const std::lock_guard hold(lock);
        if (const auto found = owners.find(driver); found != owners.end()) owner = found->second;
    }
    if (!owner) return 0;
    const auto panel = std::make_shared<PanelWindow>(*owner, settings ? settings : "");
    // The address of a variable in this library leads to its module, where the dialog's template
    // is, not to that of the application.
    const HWND window = CreateDialogParam(ModuleFromAddress(&owners), MAKEINTRESOURCE(SCAN_PANEL), 0,
                                          PanelProcedure, reinterpret_cast<LPARAM>(panel.get()));
    if (!window) return 0;
    // For this thread only: it owns the window and so gets its keys.
    panel->keys = SetWindowsHookEx(WH_GETMESSAGE, TakeKeys, 0, GetCurrentThreadId());
    const std::lock_guard hold(lock);
    panels.emplace(window, panel);
    return window;
}

HANDLE CreatePanelA(const char* settings) {
    void* driver = nullptr;
    {
        // The lock must be free again before CreatePanelExA takes it.
        const std::lock_guard hold(lock);
        driver = newestOwner;
    }
    return CreatePanelExA(settings, driver);
}

BOOL DestroyPanel(HANDLE panel) {
    const auto found = Find(panel);
    if (!found) return FALSE;
    UnhookWindowsHookEx(found->keys);
    // Waits until the window's thread has closed the panel. The lock is taken only afterwards:
    // that thread may need it in Find meanwhile, and both would wait for ever.
    SendMessage(panel, destroy, 0, 0);
    const std::lock_guard hold(lock);
    return panels.erase(panel) != 0;
}

BOOL ShowPanel(HANDLE panel, int mode) {
    if (!Find(panel)) return FALSE;
    ShowWindow(panel, mode ? SW_SHOWNOACTIVATE : SW_HIDE);
    return TRUE;
}

HWND GetWindowHandle(HANDLE panel) {
    return Find(panel) ? panel : 0;
}

BOOL SetPanelState(HANDLE panel, int state) {
    const auto found = Find(panel);
    if (!found) return FALSE;
    // The same state again needs no new drawing.
    if (found->state.exchange(state) == state) return TRUE;
    if (state == PanelWaiting) found->buttons &= ~PanelStart;  // that was for the sheets before
    return PostMessage(panel, refresh, 0, 0);
}

int GetPanelState(HANDLE panel, int what) {
    const auto found = Find(panel);
    if (!found) return 0;
    // Reading empties the buttons in one step, so a press is reported once and none gets lost in
    // between: Start and "New batch" give 0x50000, the next call 0.
    return what == 0 ? found->state.load() : found->buttons.exchange(0);
}

LONG NotifyPanel(HANDLE panel, int news, LPARAM value, LPARAM) {
    const auto found = Find(panel);
    if (!found) return -1;
    // Other news changes nothing here; the panel is just refreshed.
    if (news == PanelPagesScanned) found->pages = static_cast<int>(value);
    PostMessage(panel, refresh, 0, 0);
    return 0;
}

BOOL IsPrescanChecked(HANDLE panel) {
    const auto found = Find(panel);
    return found && found->showsFirst;
}

BOOL GetCountOnlyStatus(HANDLE panel) {
    const auto found = Find(panel);
    return found && found->countsOnly;
}

// ---- A sheet that the operator looks at

namespace {

// While it lives, the panel shows the sheet.
class Showing {
  public:
    // Marks the picture as outdated, so that the first round of PrescanA fetches one. Old presses
    // of Start and Undo are dropped, but a Stop remains and ends the look.
    Showing(HANDLE panel, PanelWindow& window) : panel_(panel), window_(window) {
        window.side = 0;
        window.isSeen = false;
        window.isOutdated = true;
        window.buttons &= ~(PanelStart | PanelUndo);
    }
    // Runs however PrescanA ends, errors of the callback included.
    ~Showing() {
        window_.isShowing = false;
        SetPanelState(panel_, PanelScanning);
    }
    Showing(const Showing&) = delete;
    Showing& operator=(const Showing&) = delete;

  private:
    const HANDLE panel_;
    PanelWindow& window_;
};

}  // namespace

// Asks again and again, with 50 ms between rounds, and handles no messages itself: on the panel's
// own thread the buttons would be dead.
LONG PrescanA(HANDLE panel, PrescanCallback* callback, void* context) {
    constexpr int breath = 50;  // milliseconds
    // An application that doesn't look after its windows has no operator there.
    const Deadline untilSeen(10'000);
    const auto window = Find(panel);
    if (!window || !IsWindowVisible(panel)) return PrescanNoPanel;
    const Showing showing(panel, *window);
    for (;; Sleep(breath)) {
        // The mark is cleared before the request, so a change made during it brings another round
        // with a new picture.
        if (window->isOutdated.exchange(false)) {
            const BITMAPINFO* picture = nullptr;
            const LONG sides = callback(context, PrescanPicture, window->side, &picture);
            if (sides < 0) return sides;
            window->sides = sides;
            if (picture) window->TakePicture(picture);
            window->isShowing = true;
            // Set directly, as SetPanelState would drop a Start that was pressed since the look
            // began.
            window->state = PanelWaiting;
            PostMessage(panel, refresh, 0, 0);
        }
        if (!window->isSeen && untilSeen.Passed()) return PrescanNoPanel;
        const LONG elsewhere = callback(context, PrescanButtons, 0, nullptr);
        if (elsewhere < 0) return elsewhere;
        window->buttons |= static_cast<int>(elsewhere);
        // Takes these three and leaves "New batch" for GetPanelState. If several were pressed,
        // Stop goes before Undo and Undo before Start.
        const int pressed = window->buttons.fetch_and(~(PanelStart | PanelStop | PanelUndo));
        if (pressed & PanelStop) return PrescanStopped;
        if (pressed & PanelUndo) return PrescanUndone;
        if (pressed & PanelStart) return 0;
    }
}

// The names by which drivers and applications find the functions.
ExportTable ModuleExports() {
    return {
        {"SetScannerInfoW", SetScannerInfoW},
        {"DeleteScannerInfo", DeleteScannerInfo},
        {"CreatePanelExA", CreatePanelExA},
        {"CreatePanelA", CreatePanelA},
        {"DestroyPanel", DestroyPanel},
        {"ShowPanel", ShowPanel},
        {"GetWindowHandle", GetWindowHandle},
        {"SetPanelState", SetPanelState},
        {"GetPanelState", GetPanelState},
        {"NotifyPanel", NotifyPanel},
        {"GetCountOnlyStatus", GetCountOnlyStatus},
        {"IsPrescanChecked", IsPrescanChecked},
        {"PrescanA", PrescanA},
    };
}
