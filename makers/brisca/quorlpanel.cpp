#include "makers/brisca/quorlpanel.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <iterator>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "makers/brisca/quorlpanel_items.h"
#include "platform/controls/common_controls.h"
#include "platform/controls/controls.h"
#include "platform/system/fill_in.h"
#include "platform/system/ini.h"
#include "platform/system/module.h"
#include "platform/system/resources.h"
#include "platform/window/dialog.h"
#include "platform/window/input.h"

namespace {

constexpr int brightnessSetting = 1282, normalBrightness = 128, brightest = 255;
constexpr int sidesSetting = 1300, frontSide = 3, bothSides = 4;
constexpr int resolutionSetting = 282, resolutions[] = {100, 200, 240, 300};
constexpr UINT refresh = WM_APP, destroy = WM_APP + 1;

struct Scanner {
    PanelCallback* callback;
    std::string name;
};

// Lives on the thread that made it. Others change what is atomic here and have the window look at it.
class Panel {
  public:
    Panel(void* driver, const Scanner& scanner, std::string settings)
        : driver_(driver), scanner_(scanner), settings_(std::move(settings)) {}

    void Open(HWND window) {
        window_ = window;
        SetWindowText(window, scanner_.name.c_str());
        constexpr struct {
            int item;
            const char* text;
        } texts[] = {{PANEL_BRIGHTNESS_TEXT, "Brightness:"},
                     {PANEL_START, "&Start"},
                     {PANEL_STOP, "S&top"},
                     {PANEL_NEW_BATCH, "&New batch"},
                     {PANEL_SIDES, "&Both sides"},
                     {PANEL_RESOLUTION_TEXT, "Dots an inch:"}};
        for (const auto& [item, text] : texts) SetDlgItemText(window, item, Translated(text).c_str());
        SendDlgItemMessage(window, PANEL_BRIGHTNESS, TBM_SETRANGE, FALSE, MAKELONG(1, brightest));
        for (const int resolution : resolutions)
            SendDlgItemMessage(window, PANEL_RESOLUTION, CB_ADDSTRING, 0,
                               reinterpret_cast<LPARAM>(std::to_string(resolution).c_str()));
        RestorePlace();
        Refresh();
    }
    void Close() const {
        RECT place;
        if (GetWindowRect(window_, &place)) {
            WritePlace("Left", place.left);
            WritePlace("Top", place.top);
        }
        DestroyWindow(window_);
    }

    void Refresh() const {
        const int now = state;
        const bool isWaiting = now == PanelWaiting, isReady = now == PanelReady;
        const char* status = isWaiting              ? "Put in the next sheets, then press Start."
                             : now == PanelScanning ? "Scanning ..."
                             : isReady              ? "Ready."
                                                    : "The scanner is busy.";
        SetDlgItemText(window_, PANEL_STATUS, Translated(status).c_str());
        SetDlgItemText(window_, PANEL_PAGES, FillIn(Translated("Pages: %d"), {pages.load()}).c_str());
        Enable(PANEL_START, isWaiting);
        Enable(PANEL_STOP, isWaiting || now == PanelScanning);
        Enable(PANEL_NEW_BATCH, isWaiting || now == PanelScanning);

        const LONG brightness = Ask(PanelReadSetting, brightnessSetting);
        SendDlgItemMessage(window_, PANEL_BRIGHTNESS, TBM_SETPOS, TRUE,
                           brightness > 0 ? brightness : normalBrightness);
        Enable(PANEL_BRIGHTNESS, Ask(PanelOffersSetting, brightnessSetting) > 0);
        if (GetDlgItem(window_, PANEL_SIDES)) RefreshPage();
    }
    void OnItem(int item, int news) {
        switch (item) {
            case PANEL_SIDES: {
                const bool isOn = SendDlgItemMessage(window_, item, BM_GETCHECK, 0, 0) == BST_CHECKED;
                Ask(PanelWriteSetting, sidesSetting, isOn ? bothSides : frontSide);
                return;
            }
            case PANEL_RESOLUTION: {
                const LRESULT chosen = SendDlgItemMessage(window_, item, CB_GETCURSEL, 0, 0);
                if (news == CBN_SELCHANGE && chosen >= 0)
                    Ask(PanelWriteSetting, resolutionSetting, resolutions[chosen]);
                return;
            }
            case PANEL_START: buttons |= PanelStart; return;
            case PANEL_STOP: buttons |= PanelStop; return;
            case PANEL_NEW_BATCH: buttons |= PanelNewBatch; return;
        }
    }
    void OnBrightness() const {
        Ask(PanelWriteSetting, brightnessSetting,
            SendDlgItemMessage(window_, PANEL_BRIGHTNESS, TBM_GETPOS, 0, 0));
    }
    // Nobody could answer a scan that waits, once the panel is out of sight.
    void OnCloseButton() {
        if (state != PanelReady) buttons |= PanelStop;
        ShowWindow(window_, SW_HIDE);
    }

    std::atomic<int> state = PanelReady, pages = 0;
    std::atomic<int> buttons = 0;  // pressed since somebody asked

  private:
    void RefreshPage() const {
        const bool isDuplex = Ask(PanelReadSetting, sidesSetting) == bothSides;
        SendDlgItemMessage(window_, PANEL_SIDES, BM_SETCHECK, isDuplex ? BST_CHECKED : BST_UNCHECKED, 0);
        const auto* now = std::ranges::find(resolutions, Ask(PanelReadSetting, resolutionSetting));
        SendDlgItemMessage(window_, PANEL_RESOLUTION, CB_SETCURSEL,
                           static_cast<WPARAM>(now == std::end(resolutions) ? -1 : now - resolutions), 0);
        Enable(PANEL_SIDES, Ask(PanelOffersSetting, sidesSetting) > 0);
        Enable(PANEL_RESOLUTION, Ask(PanelOffersSetting, resolutionSetting) > 0);
    }

    LONG Ask(int request, LPARAM value = 0, LPARAM argument = 0, char* text = nullptr) const {
        return scanner_.callback(driver_, argument, request, value, text);
    }
    std::string Translated(const char* english) const {
        char text[256] = "";
        std::strncpy(text, english, sizeof(text) - 1);
        Ask(PanelTranslate, 0, 0, text);
        return text;
    }
    void Enable(int item, bool enable) const { EnableWindow(GetDlgItem(window_, item), enable); }

    void RestorePlace() const {
        constexpr int none = -1;
        const auto read = [&](const char* key) {
            return static_cast<int>(GetPrivateProfileInt("Panel", key, none, settings_.c_str()));
        };
        if (const int left = read("Left"), top = read("Top"); left != none && top != none)
            SetWindowPos(window_, 0, left, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
    void WritePlace(const char* key, LONG value) const {
        WritePrivateProfileString("Panel", key, std::to_string(std::max(value, LONG{0})).c_str(),
                                  settings_.c_str());
    }

    void* const driver_;
    const Scanner scanner_;
    const std::string settings_;
    HWND window_ = 0;
};

INT_PTR PanelProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtr(window, DWLP_USER, lParam);
        reinterpret_cast<Panel*>(lParam)->Open(window);
        return FALSE;  // the application keeps the focus
    }
    auto* panel = reinterpret_cast<Panel*>(GetWindowLongPtr(window, DWLP_USER));
    if (!panel) return FALSE;
    switch (message) {
        case refresh: panel->Refresh(); return TRUE;
        case destroy: panel->Close(); return TRUE;
        case WM_HSCROLL: panel->OnBrightness(); return TRUE;
        case WM_CLOSE: panel->OnCloseButton(); return TRUE;
        case WM_COMMAND: panel->OnItem(LOWORD(wParam), HIWORD(wParam)); return TRUE;
        default: return FALSE;
    }
}

// ---- Who there is

std::mutex lock;  // both
std::map<void*, Scanner> scanners;
std::map<HANDLE, std::shared_ptr<Panel>> panels;  // by their windows

std::shared_ptr<Panel> Find(HANDLE panel) {
    const std::lock_guard hold(lock);
    const auto found = panels.find(panel);
    return found == panels.end() ? nullptr : found->second;
}

}  // namespace

BOOL SetScannerInfoW(const PanelScannerInfo* info) {
    if (!info || info->size != sizeof(PanelScannerInfo) || !info->callback) return FALSE;
    const std::lock_guard hold(lock);
    scanners.insert_or_assign(info->driver, Scanner{info->callback, info->name ? info->name : ""});
    return TRUE;
}

BOOL DeleteScannerInfo(void* driver) {
    const std::lock_guard hold(lock);
    return scanners.erase(driver) != 0;
}

HANDLE CreatePanelExA(const char* settings, void* driver) {
    std::optional<Scanner> scanner;
    {
        const std::lock_guard hold(lock);
        if (const auto found = scanners.find(driver); found != scanners.end()) scanner = found->second;
    }
    if (!scanner) return 0;
    const auto panel = std::make_shared<Panel>(driver, *scanner, settings ? settings : "");
    const HWND window = CreateDialogParam(ModuleFromAddress(&scanners), MAKEINTRESOURCE(SCAN_PANEL), 0,
                                          PanelProcedure, reinterpret_cast<LPARAM>(panel.get()));
    if (!window) return 0;
    const std::lock_guard hold(lock);
    panels.emplace(window, panel);
    return window;
}

BOOL DestroyPanel(HANDLE panel) {
    const auto found = Find(panel);
    if (!found) return FALSE;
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
    if (found->state.exchange(state) == state) return TRUE;
    if (state == PanelWaiting) found->buttons &= ~PanelStart;  // that was for the sheets before
    return PostMessage(panel, refresh, 0, 0);
}

int GetPanelState(HANDLE panel, int what) {
    const auto found = Find(panel);
    if (!found) return 0;
    return what == 0 ? found->state.load() : found->buttons.exchange(0);
}

LONG NotifyPanel(HANDLE panel, int news, LPARAM value, LPARAM) {
    const auto found = Find(panel);
    if (!found) return -1;
    if (news == PanelPagesScanned) found->pages = static_cast<int>(value);
    PostMessage(panel, refresh, 0, 0);
    return 0;
}

const ModuleExport moduleExports[] = {
    {"SetScannerInfoW", 0, ExportedFunction(&SetScannerInfoW)},
    {"DeleteScannerInfo", 0, ExportedFunction(&DeleteScannerInfo)},
    {"CreatePanelExA", 0, ExportedFunction(&CreatePanelExA)},
    {"DestroyPanel", 0, ExportedFunction(&DestroyPanel)},
    {"ShowPanel", 0, ExportedFunction(&ShowPanel)},
    {"GetWindowHandle", 0, ExportedFunction(&GetWindowHandle)},
    {"SetPanelState", 0, ExportedFunction(&SetPanelState)},
    {"GetPanelState", 0, ExportedFunction(&GetPanelState)},
    {"NotifyPanel", 0, ExportedFunction(&NotifyPanel)},
};
const std::size_t moduleExportCount = std::size(moduleExports);
