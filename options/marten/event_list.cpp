/*
 * Drives a list view with check boxes through window messages and turns its change notifications
 * into a line number and two flags. Attach comes first, since the other methods send to the window
 * it keeps. Lines are added and ticked under a flag that makes Read ignore the notifications this
 * causes, while Select leaves the flag alone, so that its change reaches the parent like the
 * user's own.
 */
#include "options/marten/event_list.h"

#include "platform/controls/common_controls.h"
#include "platform/system/meanwhile.h"
#include "platform/window/message.h"
#include "platform/window/window.h"

void EventList::Attach(HWND list) {
    list_ = list;
    SendMessage(list, LVM_SETEXTENDEDLISTVIEWSTYLE, 0, LVS_EX_CHECKBOXES | LVS_EX_FULLROWSELECT);
    RECT area;
    GetClientRect(list, &area);
    LVCOLUMN column{.mask = LVCF_WIDTH, .cx = static_cast<int>(area.right)};
    SendMessage(list, LVM_INSERTCOLUMN, 0, reinterpret_cast<LPARAM>(&column));
}

void EventList::Add(const std::string& text) {
    const Meanwhile changing(isChanging_, true);
    std::string copy = text;
    LVITEM item{.mask = LVIF_TEXT, .iItem = static_cast<int>(SendMessage(list_, LVM_GETITEMCOUNT, 0, 0))};
    item.pszText = copy.data();
    SendMessage(list_, LVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item));
}

void EventList::Check(int line, bool isChecked) {
    const Meanwhile changing(isChanging_, true);
    // State image 1 is the empty box and 2 the ticked one, counted from bit 12: false gives
    // 0x1000, true 0x2000.
    LVITEM item{.state = isChecked ? 2U << 12 : 1U << 12, .stateMask = LVIS_STATEIMAGEMASK};
    SendMessage(list_, LVM_SETITEMSTATE, static_cast<WPARAM>(line), reinterpret_cast<LPARAM>(&item));
}

bool EventList::IsChecked(int line) const {
    return SendMessage(list_, LVM_GETITEMSTATE, static_cast<WPARAM>(line), LVIS_STATEIMAGEMASK) == 2 << 12;
}

void EventList::Select(int line) {
    LVITEM item{.state = LVIS_SELECTED | LVIS_FOCUSED, .stateMask = LVIS_SELECTED | LVIS_FOCUSED};
    SendMessage(list_, LVM_SETITEMSTATE, static_cast<WPARAM>(line), reinterpret_cast<LPARAM>(&item));
}

std::string EventList::GetText(int line) const {
    char text[200] = {};
    LVITEM item{.pszText = text, .cchTextMax = sizeof(text)};
    SendMessage(list_, LVM_GETITEMTEXT, static_cast<WPARAM>(line), reinterpret_cast<LPARAM>(&item));
    return text;
}

EventList::Change EventList::Read(UINT message, LPARAM lParam) const {
    if (message != WM_NOTIFY || isChanging_) return {};
    const auto& event = *reinterpret_cast<const NMLISTVIEW*>(lParam);
    if (event.hdr.hwndFrom != list_ || event.hdr.code != LVN_ITEMCHANGED) return {};
    // Keeps the bits that differ: ticking a line gives 0x3000. A line that loses its selection has
    // the bit here but not in uNewState.
    const UINT changed = event.uOldState ^ event.uNewState;
    return {event.iItem, (changed & event.uNewState & LVIS_SELECTED) != 0,
            (changed & LVIS_STATEIMAGEMASK) != 0};
}
