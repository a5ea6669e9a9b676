// Property sheets: dialog templates of the driver as pages of one window. They are one change of the settings
// together, and each page may refuse OK or Cancel.
#include "platform/dialogs/property_sheet.h"

#include <deque>

#include "kit/dialogs/dialog_engine.h"
#include "platform/controls/common_controls.h"
#include "platform/system/meanwhile.h"
#include "platform/system/text.h"
#include "platform/window/wait_cursor.h"
#include "runtime/lw1.h"

namespace {

class SettingsSheet;

struct SheetPage {
    SettingsSheet& sheet;
    std::string name;     // its callbacks are found by it
    std::string variant;  // of the template, for the driver's model
};

// The pages that a list names, up to the first empty name.
std::vector<std::string> SplitPages(std::string_view list) {
    std::vector<std::string> names;
    while (!list.empty() && list.front() != '|') {
        const std::size_t end = std::min(list.find('|'), list.size());
        names.emplace_back(list.substr(0, end));
        list.remove_prefix(std::min(end + 1, list.size()));
    }
    return names;
}

// "%1" stands for the chosen scanner, "%s" for its name.
std::string MakeCaption(SDKDriverBaseC& driver, std::string caption) {
    const std::size_t place = caption.find('%');
    if (place == std::string::npos || place + 1 == caption.size()) return caption;
    const auto textOf = [](SDKTagBaseC* tag) { return tag ? tag->GetValueText() : std::string(); };
    std::string name = textOf(driver.FindTag(tag::ScannerId));
    if (caption[place + 1] == '1') {
        const std::string chosen = textOf(driver.FindTagByName("Config_1"));
        name = EqualNoCase(chosen, "no devices found") ? name + " <Simulated>" : chosen;
    }
    return caption.replace(place, 2, name);
}

class SettingsSheet {
  public:
    SettingsSheet(SDKDriverBaseC& driver, const std::string& pages) : driver_(driver) {
        for (const std::string& name : SplitPages(pages))
            pages_.push_back({*this, name, DialogVariant(driver, name)});
    }

    INT_PTR Run(HWND parent, const std::string& caption) {
        std::vector<PROPSHEETPAGE> records;
        for (SheetPage& page : pages_) {
            records.push_back({.hInstance = ThisModule(),
                               .pszTemplate = page.variant.c_str(),
                               .pfnDlgProc = PageProcedure,
                               .lParam = reinterpret_cast<LPARAM>(&page)});
        }
        PROPSHEETHEADER header;
        header.dwFlags = PSH_PROPSHEETPAGE | PSH_NOAPPLYNOW | PSH_USECALLBACK;
        header.hwndParent = parent;
        header.hInstance = ThisModule();
        header.pszCaption = caption.c_str();
        header.nPages = static_cast<UINT>(records.size());
        header.ppsp = records.data();
        header.pfnCallback = OnSheetCreated;
        const Meanwhile begins(opening, this);
        const INT_PTR end = PropertySheet(&header);
        return end < 0 && window_ ? 0 : end;  // a program that ends takes its sheets along
    }

  private:
    // ---- The window around the pages

    static int OnSheetCreated(HWND window, UINT, LPARAM) {
        if (window) opening->Begin(window);
        return 0;
    }

    void Begin(HWND window) {
        window_ = window;
        driver_.dialogWindow = window;
        ShowHelpStyle(window, driver_.Help().IsEnabled());
        const HWND tabs = GetDlgItem(window, IDC_SHEET_TABS);
        for (WPARAM tab = 0; tab < pages_.size(); ++tab) {
            char text[512] = "";
            TCITEM item{.mask = TCIF_TEXT, .pszText = text, .cchTextMax = sizeof(text)};
            SendMessage(tabs, TCM_GETITEM, tab, reinterpret_cast<LPARAM>(&item));
            std::string localised = Localised(text);
            item.pszText = localised.data();
            SendMessage(tabs, TCM_SETITEM, tab, reinterpret_cast<LPARAM>(&item));
        }
        SetWindowLongPtr(window, GWLP_USERDATA, reinterpret_cast<LPARAM>(this));
        procedure_ = SubclassWindow(window, WindowProcedure);
    }

    static LRESULT WindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        auto& sheet = *reinterpret_cast<SettingsSheet*>(GetWindowLongPtr(window, GWLP_USERDATA));
        const bool byEnter = std::exchange(sheet.lastMessage_, message) == DM_GETDEFID;
        const bool cancels = message == WM_CLOSE || (message == WM_COMMAND && wParam == IDCANCEL);
        if (message == WM_COMMAND && wParam == IDOK && !sheet.Accept(byEnter)) return 0;
        if (cancels) Attempt(sheet.driver_, [&] { sheet.AskPages("exitcancel"); });
        return CallWindowProc(sheet.procedure_, window, message, wParam, lParam);
    }

    // False: the sheet doesn't hear of it.
    bool Accept(bool byEnter) {
        bool goesOn = false;
        Attempt(driver_, [&] {
            if (!PrepareOk(driver_, window_, byEnter)) return;
            AskPages("exit");
            goesOn = true;
        });
        return goesOn;
    }

    // All are asked, even when one has refused already. Shift closes the sheet all the same.
    void AskPages(const char* event) {
        const WaitCursor wait;
        isRefused_ = false;
        for (const SheetPage& page : pages_)
            isRefused_ |= driver_.CallDialogCallback(page.name, event, 0) != 0;
        if (GetKeyState(VK_SHIFT) < 0) isRefused_ = false;
    }

    // ---- Its pages

    static INT_PTR PageProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        if (message == WM_INITDIALOG) {
            SetWindowLongPtr(window, GWLP_USERDATA, reinterpret_cast<const PROPSHEETPAGE*>(lParam)->lParam);
        }
        const auto* page = reinterpret_cast<const SheetPage*>(GetWindowLongPtr(window, GWLP_USERDATA));
        if (!page) return FALSE;
        SettingsSheet& sheet = page->sheet;
        INT_PTR answer = FALSE;
        Attempt(sheet.driver_, [&] { answer = sheet.OnPageMessage(*page, window, message, wParam, lParam); });
        return answer;
    }

    INT_PTR OnPageMessage(const SheetPage& page, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        switch (message) {
            case WM_INITDIALOG: {
                const SDKContextGuardC context;
                LW1_LocalizeWindow(window);
                driver_.CallDialogCallback(page.name, "start", static_cast<LPARAM>(window));
                return FALSE;
            }
            case WM_NOTIFY: {
                const UINT code = reinterpret_cast<const NMHDR*>(lParam)->code;
                SetWindowLongPtr(window, DWLP_MSGRESULT, Hear(page, window, code));
                return TRUE;
            }
            case WM_HELP:
            case WM_CONTEXTMENU:
                return driver_.Help().OnHelpMessage(driver_, window, message, wParam, lParam);
            default: return FALSE;
        }
    }

    LRESULT Hear(const SheetPage& page, HWND window, UINT code) {
        switch (code) {
            case PSN_APPLY:
            case PSN_QUERYCANCEL: return isRefused_ ? PSNRET_INVALID_NOCHANGEPAGE : PSNRET_NOERROR;
            case PSN_SETACTIVE:
                driver_.CallDialogCallback(page.name, "activate", static_cast<LPARAM>(window));
                driver_.UpdateControls(true);
                return 0;
            case PSN_KILLACTIVE:
                return driver_.CallDialogCallback(page.name, "killactive", static_cast<LPARAM>(window)) != 0;
            default: return 0;
        }
    }

    // The system's callback doesn't say whose it is.
    static inline thread_local SettingsSheet* opening = nullptr;

    SDKDriverBaseC& driver_;
    std::deque<SheetPage> pages_;
    HWND window_ = 0;
    WNDPROC procedure_ = nullptr;
    UINT lastMessage_ = 0;
    bool isRefused_ = false;
};

}  // namespace

int RunPropertySheet(SDKDriverBaseC& driver, HWND parent, const std::string& pages,
                     const std::string& caption) {
    if (GetKeyState(VK_SHIFT) < 0 && GetKeyState(VK_CONTROL) < 0) driver.debugNames = true;
    const int end = RunAsOneChange(driver, parent, [&]() -> INT_PTR {
        const INT_PTR answer = SettingsSheet(driver, pages).Run(parent, MakeCaption(driver, caption));
        return answer > 0 ? 0 : answer == 0 ? error::Cancelled : answer;
    });
    driver.UpdateControls(true);
    return end != 0 && driver.State().dialogFlags & DialogReportsCancel ? error::Cancelled : 0;
}
