/*
 * Keeps the notification icons in one locked table, by window and id, and has changes shown when
 * there is a display. Shell_NotifyIcon changes the table first and turns to the display only if
 * that worked. FindNotifyIcon gives out a copy, which stays valid without the lock.
 */
#include "platform/window/desktop.h"

#include <cstring>
#include <map>
#include <mutex>

#include "platform/system/lasting.h"
#include "platform/window/display.h"
#include "platform/window/notify_window.h"

namespace {

struct NotifyIcons {
    std::mutex lock;
    std::map<std::pair<HWND, UINT>, NOTIFYICONDATA> icons;
};

NotifyIcons& AllIcons() {
    static Lasting<NotifyIcons> icons;
    return *icons;
}

}  // namespace

static BOOL KeepIcon(DWORD message, const NOTIFYICONDATA& icon, int& place) {
    NotifyIcons& all = AllIcons();
    const std::lock_guard guard(all.lock);
    const std::pair key{icon.hWnd, icon.uID};
    if (message == NIM_DELETE) return all.icons.erase(key) > 0;
    // Adding needs a free key and changing needs a known one, so a second NIM_ADD for the same
    // window and id fails.
    if (all.icons.contains(key) != (message == NIM_MODIFY)) return FALSE;
    // Counted before a new icon goes in: the first one added gets 0, the second 1.
    place = static_cast<int>(all.icons.size());
    NOTIFYICONDATA& kept = all.icons[key];
    kept.hWnd = icon.hWnd;
    kept.uID = icon.uID;
    // The flags say which fields the caller has filled in; the others keep their earlier values.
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
    // KeepIcon has let go of the lock by now, so FindNotifyIcon can be called from here on without
    // a deadlock.
    if (Display::Get()) UpdateNotifyWindow(*icon, place);
    return TRUE;
}

std::optional<NOTIFYICONDATA> FindNotifyIcon(HWND window, UINT id) {
    NotifyIcons& all = AllIcons();
    const std::lock_guard guard(all.lock);
    const auto found = all.icons.find({window, id});
    return found == all.icons.end() ? std::nullopt : std::optional(found->second);
}
