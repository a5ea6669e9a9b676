// Menus as data; popup_menu.cpp shows them.
#include "platform/window/menu.h"

#include <algorithm>

#include "platform/system/errors.h"
#include "platform/system/languages.h"
#include "platform/system/locale.h"
#include "platform/window/control_hooks.h"
#include "platform/window/display.h"
#include "platform/window/menu_object.h"
#include "platform/window/message.h"
#include "platform/window/script.h"

namespace {

constexpr UINT stateBits = MF_GRAYED | MF_DISABLED | MF_CHECKED;

// By position, or by number through all pop-ups below.
MenuEntry* FindEntry(HMENU handle, UINT item, bool byPosition) {
    const auto menu = FindHandle<Menu>(handle);
    if (!menu) return nullptr;
    if (byPosition) return item < menu->entries.size() ? &menu->entries[item] : nullptr;
    for (MenuEntry& entry : menu->entries) {
        if (!entry.popUp && entry.id == item) return &entry;
        if (MenuEntry* inside = entry.popUp ? FindEntry(entry.popUp, item, false) : nullptr) return inside;
    }
    return nullptr;
}

MenuEntry MakeEntry(UINT flags, UINT_PTR id, const char* text) {
    MenuEntry entry;
    entry.separator = flags & MF_SEPARATOR;
    entry.state = flags & stateBits;
    if (flags & MF_POPUP)
        entry.popUp = static_cast<HMENU>(id);
    else
        entry.id = static_cast<UINT>(id);
    if (text && !entry.separator) entry.text = text;
    return entry;
}

bool EraseEntry(Menu& menu, const MenuEntry* entry) {
    const auto found =
        std::ranges::find_if(menu.entries, [&](const MenuEntry& other) { return &other == entry; });
    if (found != menu.entries.end()) {
        const HMENU popUp = found->popUp;
        menu.entries.erase(found);
        if (popUp) DestroyMenu(popUp);
        return true;
    }
    return std::ranges::any_of(menu.entries, [&](const MenuEntry& other) {
        const auto popUp = other.popUp ? FindHandle<Menu>(other.popUp) : nullptr;
        return popUp && EraseEntry(*popUp, entry);
    });
}

}  // namespace

HMENU CreateMenu() {
    return AddHandle(std::make_shared<Menu>());
}

HMENU CreatePopupMenu() {
    return CreateMenu();
}

BOOL IsMenu(HMENU handle) {
    return FindHandle<Menu>(handle) != nullptr;
}

BOOL DestroyMenu(HMENU handle) {
    const auto menu = FindHandle<Menu>(handle);
    if (!menu) return FALSE;
    RemoveHandle(handle);
    for (const MenuEntry& entry : menu->entries)
        if (entry.popUp) DestroyMenu(entry.popUp);
    return TRUE;
}

BOOL AppendMenu(HMENU handle, UINT flags, UINT_PTR id, const char* text) {
    const auto menu = FindHandle<Menu>(handle);
    if (menu) menu->entries.push_back(MakeEntry(flags, id, text));
    return menu != nullptr;
}

BOOL DeleteMenu(HMENU handle, UINT item, UINT flags) {
    const MenuEntry* entry = FindEntry(handle, item, flags & MF_BYPOSITION);
    return entry && EraseEntry(*FindHandle<Menu>(handle), entry);
}

BOOL SetMenuItemPicture(HMENU handle, UINT item, HBITMAP picture) {
    MenuEntry* entry = FindEntry(handle, item, false);
    if (entry) entry->picture = picture;
    return entry != nullptr;
}

BOOL EnableMenuItem(HMENU handle, UINT item, UINT flags) {
    MenuEntry* entry = FindEntry(handle, item, flags & MF_BYPOSITION);
    if (!entry) return -1;
    constexpr UINT bits = MF_GRAYED | MF_DISABLED;
    const UINT before = entry->state & bits;
    entry->state = (entry->state & ~bits) | (flags & bits);
    return static_cast<BOOL>(before);
}

UINT GetMenuState(HMENU handle, UINT item, UINT flags) {
    const MenuEntry* entry = FindEntry(handle, item, flags & MF_BYPOSITION);
    return entry ? entry->state | (entry->separator ? MF_SEPARATOR : 0) : 0xFFFFFFFF;
}

// --- System menus ---

const char* InUsersLanguage(const char* english, const char* german) {
    return PRIMARYLANGID(GetUserDefaultLangID()) == LANG_GERMAN ? german : english;
}

HMENU GetSystemMenu(HWND handle, BOOL revert) {
    const auto window = FindWindowObject(handle);
    if (!window) return 0;
    const std::lock_guard guard(WindowLock());
    if (revert) {
        DestroyMenu(std::exchange(window->systemMenu, 0));
        return 0;
    }
    if (window->systemMenu) return window->systemMenu;
    const HMENU menu = window->systemMenu = CreatePopupMenu();
    const auto add = [menu](UINT command, const char* english, const char* german) {
        AppendMenu(menu, MF_STRING, command, InUsersLanguage(english, german));
    };
    add(SC_RESTORE, "&Restore", "&Wiederherstellen");
    add(SC_MOVE, "&Move", "&Verschieben");
    add(SC_SIZE, "&Size", "&Größe ändern");
    add(SC_MINIMIZE, "Mi&nimize", "Mi&nimieren");
    add(SC_MAXIMIZE, "Ma&ximize", "Ma&ximieren");
    AppendMenu(menu, MF_SEPARATOR, 0, nullptr);
    add(SC_CLOSE, "&Close", "S&chließen");
    return menu;
}

// --- Choosing ---

BOOL TrackPopupMenu(HMENU menu, UINT flags, int x, int y, int, HWND window, const RECT*) {
    if (!IsMenu(menu)) {
        SetLastError(ERROR_INVALID_HANDLE);
        return FALSE;
    }
    UINT chosen = 0;
    if (const auto scripted = ScriptedMenuChoice())
        chosen = *scripted;
    else if (Display::Get())
        chosen = ChooseFromMenu(menu, {x, y}, flags, window);
    if (flags & TPM_RETURNCMD) return static_cast<BOOL>(chosen);
    if (chosen) PostMessage(window, WM_COMMAND, chosen, 0);
    return TRUE;
}
