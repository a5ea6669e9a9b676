#include "kit/driver/help.h"

#include <algorithm>

#include "kit/dialogs/dialog_engine.h"
#include "kit/module/module.h"
#include "platform/system/files.h"
#include "platform/system/ini.h"
#include "platform/system/paths.h"
#include "platform/system/registry.h"
#include "platform/system/sound.h"
#include "platform/system/text.h"
#include "platform/window/dialog.h"
#include "runtime/lw1.h"

namespace {

// [Scanner] SDKHelp.DevMode in setscan.ini: shows which topic would be asked for.
enum DeveloperMode : UINT {
    ShowsTopic = 1,
    AsksForStyle = 2,
    AlwaysContextMenu = 16,
    AlwaysHelpKey = 32,
};

UINT ReadDeveloperMode() {
    return GetPrivateProfileInt("Scanner", "SDKHelp.DevMode", 0, settingsFile);
}

std::string HelpFolder(const std::string& module) {
    std::string folder =
        ReadRegistryText(HKEY_LOCAL_MACHINE, ("SOFTWARE\\Orrinlatt\\" + module).c_str(), "HelpPath")
            .value_or(WindowsFolder() + "\\orrinlt\\help");
    return folder.ends_with('\\') ? folder : folder + '\\';
}

bool Contains(HWND window, POINT point) {
    RECT area;
    return GetWindowRect(window, &area) && point.x >= area.left && point.x < area.right &&
           point.y >= area.top && point.y < area.bottom;
}

bool IsInside(HWND inner, HWND outer) {
    RECT a, b;
    return GetWindowRect(inner, &a) && GetWindowRect(outer, &b) && a.left >= b.left && a.right <= b.right &&
           a.top >= b.top && a.bottom <= b.bottom;
}

bool IsLabel(HWND window) {
    char name[16] = "";
    GetClassName(window, name, sizeof(name));
    return EqualNoCase(name, "Static") || (EqualNoCase(name, "SDKStatic") && GetDlgCtrlID(window) == -1);
}

// The control that the user points at. Frames give way to what they surround, labels to what they name.
HWND FindControl(HWND dialog, HWND window, POINT point) {
    if (window == dialog) {
        POINT inside = point;
        ScreenToClient(dialog, &inside);
        window = ChildWindowFromPoint(dialog, inside);
        constexpr LPARAM frameStyles = 7;
        if (window && window != dialog && GetWindowLongPtr(window, GWL_STYLE) & frameStyles) {
            for (HWND next = GetWindow(window, GW_HWNDNEXT); next; next = GetWindow(next, GW_HWNDNEXT)) {
                if (!IsInside(next, window) || !Contains(next, point)) continue;
                window = next;
                break;
            }
        }
    }
    const HWND around = window ? GetAncestor(window, GA_PARENT) : 0;
    if (window != dialog && around != dialog && IsLabel(window)) window = around;  // a control's own text
    while (window && IsLabel(window) && GetWindowContextHelpId(window) == 0)
        window = GetWindow(window, GW_HWNDNEXT);
    return window;
}

// What the user's help program would be asked for, shown to whoever writes the topics.
UINT ShowToDeveloper(UINT mode, const std::string& file, const std::string& name, int topic, HWND control,
                     UINT command) {
    constexpr char question[] =
        "Yes = help style = WM_CONTEXTMENU\nNo = help style = WM_HELP\nCancel = don't show help";
    const bool asks = mode & AsksForStyle;
    if (!asks && mode & AlwaysContextMenu) command = HELP_CONTEXTMENU;
    if (!asks && mode & AlwaysHelpKey) command = HELP_WM_HELP;
    if (!(mode & (ShowsTopic | AsksForStyle))) return command;

    char text[1024];
    std::snprintf(text, sizeof(text),
                  "%s\n%s\nhwnd     : 0x%08x\n\nControlID: %d\n\nContextID: 0x%x (%d)\n\n%s",
                  file.empty() ? "Simulating help file" : file.c_str(), name.c_str(), control,
                  GetDlgCtrlID(control), topic, topic, asks ? question : "");
    switch (
        MessageBox(control, text, "SDKHelp", MB_ICONINFORMATION | (asks ? MB_YESNOCANCEL : MB_OKCANCEL))) {
        case IDYES: return HELP_CONTEXTMENU;
        case IDNO: return HELP_WM_HELP;
        case IDCANCEL: return 0;
        default: return command;
    }
}

}  // namespace

bool SDKHelpC::SetEnabled(bool enabled) {
    return std::exchange(enabled_, enabled);
}

void SDKHelpC::SetHelpFile(const std::string& module, const std::string& otherName) {
    constexpr LANGID english = 1033;
    std::string path = HelpFolder(module) + (otherName.empty() ? module : otherName);
    if (const LANGID language = LW1_GetLanguageId(); language != 0 && language != english) {
        char suffix[8];
        std::snprintf(suffix, sizeof(suffix), "_%04x", language);
        path += suffix;
    }
    path += ".hlp";
    file_ = GetFileAttributes(path.c_str()) != INVALID_FILE_ATTRIBUTES ? path : "";
    const bool isDeveloper = file_.empty() && ReadDeveloperMode() & ShowsTopic;
    enabled_ = isDeveloper || (enabled_ && !file_.empty());
}

SDKHelpC::Topic SDKHelpC::FindTopic(HWND control, SDKTagBaseC* shown) const {
    Topic topic;
    char text[128] = "";
    GetWindowText(control, text, sizeof(text));
    const auto entry = std::ranges::find(entries_, GetDlgCtrlID(control), &Entry::control);
    if (entry != entries_.end()) {
        topic = entry->tag ? Topic{entry->tag->GetId(), entry->tag->GetName()} : Topic{entry->topic, text};
    } else if (shown) {
        topic = {shown->GetHelpId(), shown->GetName()};
    }
    if (topic.number == 0) topic.number = static_cast<int>(GetWindowContextHelpId(control));
    return topic;
}

bool SDKHelpC::OnHelpMessage(const SDKDriverBaseC& driver, HWND dialog, UINT message, WPARAM wParam,
                             LPARAM lParam) {
    if (!enabled_ || (message != WM_HELP && message != WM_CONTEXTMENU)) return false;
    HWND window = static_cast<HWND>(wParam);
    POINT point{static_cast<std::int16_t>(LOWORD(lParam)), static_cast<std::int16_t>(HIWORD(lParam))};
    if (message == WM_HELP) {
        const auto& info = *reinterpret_cast<const HELPINFO*>(lParam);
        window = info.hItemHandle;
        point = info.MousePos;
    }
    const HWND control = FindControl(dialog, window, point);
    if (!control || GetDlgCtrlID(control) == -1) return false;

    SDKTagBaseC* shown = nullptr;
    for (BoundControl* bound : driver.GetControls()) {
        if ((shown = bound->GetHelpTag(control))) break;
    }
    const Topic topic = FindTopic(control, shown);
    const UINT mode = ReadDeveloperMode();
    if (topic.number == 0) {
        if (mode) MessageBeep(0);
        return false;
    }
    UINT command = HELP_WM_HELP;
    if (mode) command = ShowToDeveloper(mode, file_, topic.name, topic.number, control, command);
    if (command == 0 || file_.empty()) return true;
    const DWORD topics[] = {static_cast<DWORD>(GetDlgCtrlID(control)), static_cast<DWORD>(topic.number), 0,
                            0};
    WinHelp(control, file_.c_str(), command, reinterpret_cast<UINT_PTR>(topics));
    return true;
}
