// What the functions of the libraries here have in common: each reads a list, and may let the user work on it.
#pragma once

#include "makers/comm_ui/named_values.h"
#include "platform/system/text.h"

enum EditResult : int { Done = 0, Failed = 1 };

// `take` fills an item of the caller's from the numbers. Without `chosen` he only wants to know the list.
template <typename List, typename Take>
int EditList(HWND owner, const char* file, NamedList list, List* result, LONG* chosen, Take take) {
    if (!file || !result) return Failed;
    list.Read(file);
    if (chosen && EditNamedList(owner, list, *chosen) && !list.Write(file)) return Failed;
    result->count = static_cast<LONG>(list.items.size());
    for (std::size_t i = 0; i < list.items.size(); ++i) {
        CopyText(list.items[i].name, result->items[i].name, sizeof(result->items[i].name));
        take(list.items[i].values, result->items[i]);
    }
    return Done;
}
