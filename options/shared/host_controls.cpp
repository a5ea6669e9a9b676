/*
 * Finds the host's controls by their window properties and returns their handles in the table's
 * order. FindHostControls has Visit called for the windows below the sheet, and Visit enters each
 * match in its row's place. The outcome is logged before it is checked for gaps.
 */
#include "options/shared/host_controls.h"

#include <algorithm>

#include "platform/window/window.h"

namespace {

struct Search {
    std::span<const HostControl> table;
    std::vector<HWND> found;
};

// A window that carries several properties is the first of them; of several windows with one property the last counts.
BOOL Visit(HWND window, LPARAM parameter) {
    auto& [table, found] = *reinterpret_cast<Search*>(parameter);
    const auto row =
        std::ranges::find_if(table, [&](const HostControl& each) { return GetProp(window, each.property); });
    if (row != table.end()) found[static_cast<std::size_t>(row - table.begin())] = window;
    return TRUE;
}

}  // namespace

std::vector<HWND> FindHostControls(HWND sheet, std::span<const HostControl> table, ebvLog& log, DWORD kind) {
    Search search{table, std::vector<HWND>(table.size())};
    // Reaches the windows inside the pages, too, not just the sheet's direct children.
    EnumChildWindows(sheet, &Visit, reinterpret_cast<LPARAM>(&search));
    const std::vector<HWND>& found = search.found;
    for (std::size_t i = 0; i < table.size(); ++i)
        log.Write(kind, "%-26s %2d 0x%08X ", {table[i].name, i, found[i]});
    for (std::size_t i = 0; i < table.size(); ++i) {
        // A control that is missing but not needed stays null in the result.
        if (found[i] || !table[i].isNeeded) continue;
        log.Write(kind, "0x%08X is not a window! Sync. disabled!", {found[i]});
        return {};
    }
    return found;
}
