/*
 * Reads the body of a menu, from BEGIN to END, into a tree of MenuItem. ReadMenu calls itself for
 * each POPUP, and every call takes exactly its own BEGIN and END, so the caller goes on right
 * after the submenu.
 */
#include <algorithm>

#include "platform/resources/standard.h"
#include "platform/resources/statements.h"

namespace {

DWORD ReadFlags(ScriptReader& reader) {
    // HELP and MENUBREAK are understood but change nothing.
    constexpr std::pair<std::string_view, DWORD> FLAGS[] = {{"CHECKED", MF_CHECKED},
                                                            {"GRAYED", MF_GRAYED},
                                                            {"INACTIVE", MF_DISABLED},
                                                            {"HELP", 0},
                                                            {"MENUBREAK", 0}};
    DWORD flags = 0;
    // A comma promises a flag, so one at the end of a line is an error. Several flags add up.
    while (reader.Accept(",")) {
        const auto* flag = std::ranges::find_if(FLAGS, [&](auto& row) { return reader.Accept(row.first); });
        if (flag == std::end(FLAGS)) reader.Complain("expected CHECKED, GRAYED or INACTIVE");
        flags |= flag->second;
    }
    return flags;
}

}  // namespace

std::vector<MenuItem> ReadMenu(ScriptReader& reader) {
    std::vector<MenuItem> items;
    reader.ExpectBegin();
    while (!reader.AcceptEnd()) {
        MenuItem& item = items.emplace_back();
        if (reader.Accept("POPUP")) {
            item.text = reader.Text();
            item.flags = ReadFlags(reader) | MF_POPUP;
            // `item` stays valid here, as the inner call fills a vector of its own.
            item.items = ReadMenu(reader);
            continue;
        }
        reader.Expect("MENUITEM");
        // Anything but POPUP must be a MENUITEM, and Expect throws otherwise.
        if (reader.Accept("SEPARATOR")) {
            item.flags = MF_SEPARATOR;
            continue;
        }
        item.text = reader.Text();
        item.id = reader.NumberAfterComma();
        item.flags = ReadFlags(reader);
    }
    return items;
}
