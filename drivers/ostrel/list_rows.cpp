/*
 * Builds a list control column by column, then row by row, with window messages.
 */
#include "drivers/ostrel/list_rows.h"

#include "kit/module/text.h"
#include "platform/controls/common_controls.h"
#include "platform/window/message.h"

void AddListColumn(HWND list, const char* heading) {
    std::string text = Localised(heading);
    const LVCOLUMN column{.mask = LVCF_TEXT | LVCF_WIDTH, .cx = 100, .pszText = text.data()};
    // An index beyond the last column appends, so columns stand in the order of the calls.
    constexpr int behindAll = 100;
    SendMessage(list, LVM_INSERTCOLUMN, behindAll, reinterpret_cast<LPARAM>(&column));
}

void AddListRow(HWND list, const std::vector<std::string>& texts) {
    // Rows count from 0, so the present count is the new row's index.
    const auto row = static_cast<int>(SendMessage(list, LVM_GETITEMCOUNT, 0, 0));
    for (std::size_t column = 0; column < texts.size(); ++column) {
        std::string text = texts[column];
        const LVITEM item{
            .mask = LVIF_TEXT, .iItem = row, .iSubItem = static_cast<int>(column), .pszText = text.data()};
        // The first text has to create the row before the others can be set in it. A row without
        // texts adds nothing.
        SendMessage(list, column ? LVM_SETITEM : LVM_INSERTITEM, 0, reinterpret_cast<LPARAM>(&item));
        SendMessage(list, LVM_SETCOLUMNWIDTH, column, LVSCW_AUTOSIZE_USEHEADER);
    }
}
