#include "platform/window/desktop.h"

#include <cstring>
#include <map>
#include <mutex>

#include "platform/system/handles.h"
#include "platform/system/lasting.h"
#include "platform/system/paths.h"
#include "platform/system/text.h"
#include "platform/window/display.h"
#include "platform/window/message.h"
#include "platform/window/notify_window.h"
#include "platform/window/window.h"

namespace {

constexpr DWORD WS_EX_ACCEPTFILES = 0x00000010;

struct Drop : HandleObject {
    std::vector<std::string> files;
};

struct NotifyIcons {
    std::mutex lock;
    std::map<std::pair<HWND, UINT>, NOTIFYICONDATA> icons;
};

NotifyIcons& AllIcons() {
    static Lasting<NotifyIcons> icons;
    return *icons;
}

}  // namespace

void DragAcceptFiles(HWND window, BOOL accept) {
    const DWORD style = static_cast<DWORD>(GetWindowLong(window, GWL_EXSTYLE));
    SetWindowLong(window, GWL_EXSTYLE,
                  static_cast<LONG>(accept ? style | WS_EX_ACCEPTFILES : style & ~WS_EX_ACCEPTFILES));
}

bool DropFiles(HWND window, const std::vector<std::string>& files) {
    if (!(static_cast<DWORD>(GetWindowLong(window, GWL_EXSTYLE)) & WS_EX_ACCEPTFILES)) return false;
    const auto drop = std::make_shared<Drop>();
    for (const std::string& file : files) drop->files.push_back(SystemPath(file));
    return PostMessage(window, WM_DROPFILES, AddHandle(drop), 0);
}

UINT DragQueryFile(HDROP handle, UINT index, char* buffer, UINT size) {
    const auto drop = FindHandle<Drop>(handle);
    if (!drop) return 0;
    if (index == 0xFFFFFFFF) return static_cast<UINT>(drop->files.size());
    if (index >= drop->files.size()) return 0;
    const std::string& file = drop->files[index];
    return buffer ? static_cast<UINT>(CopyText(file, buffer, static_cast<int>(size)))
                  : static_cast<UINT>(file.size());
}

void DragFinish(HDROP drop) {
    RemoveHandle(drop);
}

static BOOL KeepIcon(DWORD message, const NOTIFYICONDATA& icon, int& place) {
    NotifyIcons& all = AllIcons();
    const std::lock_guard guard(all.lock);
    const std::pair key{icon.hWnd, icon.uID};
    if (message == NIM_DELETE) return all.icons.erase(key) > 0;
    if (all.icons.contains(key) != (message == NIM_MODIFY)) return FALSE;
    place = static_cast<int>(all.icons.size());
    NOTIFYICONDATA& kept = all.icons[key];
    kept.hWnd = icon.hWnd;
    kept.uID = icon.uID;
    if (icon.uFlags & NIF_MESSAGE) kept.uCallbackMessage = icon.uCallbackMessage;
    if (icon.uFlags & NIF_ICON) kept.hIcon = icon.hIcon;
    if (icon.uFlags & NIF_TIP) std::memcpy(kept.szTip, icon.szTip, sizeof kept.szTip);
    if (icon.uFlags & NIF_INFO) {
        std::memcpy(kept.szInfo, icon.szInfo, sizeof kept.szInfo);
        std::memcpy(kept.szInfoTitle, icon.szInfoTitle, sizeof kept.szInfoTitle);
        kept.uTimeout = icon.uTimeout;
        kept.dwInfoFlags = icon.dwInfoFlags;
    }
    return TRUE;
}

BOOL Shell_NotifyIcon(DWORD message, const NOTIFYICONDATA* icon) {
    int place = 0;
    if (!KeepIcon(message, *icon, place)) return FALSE;
    if (Display::Get()) UpdateNotifyWindow(*icon, place);
    return TRUE;
}

std::optional<NOTIFYICONDATA> FindNotifyIcon(HWND window, UINT id) {
    NotifyIcons& all = AllIcons();
    const std::lock_guard guard(all.lock);
    const auto found = all.icons.find({window, id});
    return found == all.icons.end() ? std::nullopt : std::optional(found->second);
}
