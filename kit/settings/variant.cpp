/*
 * Builds tables of settings from layers of rows that name just what differs. InOrder first fixes
 * the list of names, then fills each row from the driver's own parts and last from the pool; the
 * first source that gives a field wins. Vary begins with a finished table instead and lays its
 * changes over that. Both match rows by name and leave the merging of two rows to Completed.
 */
#include "kit/settings/variant.h"

#include <algorithm>

#include "kit/settings/standard_settings.h"
#include "platform/system/debug.h"

namespace {

// A field that tests false counts as left out, so whatever the row itself gives stays.
template <typename T>
void Inherit(T& field, const T& base) {
    if (!field) field = base;
}

// A list can't be tested like the other fields, so an empty one counts as left out. The copy
// shares the elements of `base`, which must therefore outlive the row.
template <typename T>
void Inherit(std::initializer_list<T>& field, const std::initializer_list<T>& base) {
    if (field.size() == 0) field = base;
}

// Compares the texts of the names, not their addresses. Gives the end of `rows` when no row has
// the name.
auto Find(auto& rows, std::string_view name) {
    return std::ranges::find(rows, name, [](const Setting& row) { return std::string_view(row.name); });
}

// The names that an entry of an order stands for. A run with a typing mistake stays as it is: a setting that no row knows, of
// which check_driver tells.
std::span<const char* const> Opened(const char* const& entry) {
    const std::string_view text = entry;
    const std::size_t dots = text.find("...");
    if (dots == text.npos) return {&entry, 1};
    const auto order = StandardOrder();
    const auto first = std::find(order.begin(), order.end(), text.substr(0, dots));
    // Searching from `first` on means that a run written backwards isn't found. An unknown first
    // name ends here too, since `first` is then already the end.
    const auto last = std::find(first, order.end(), text.substr(dots + 3));
    if (last != order.end()) return {first, last + 1};
    OutputDebugString(("The usual order of settings has no run \"" + std::string(text) + "\"\n").c_str());
    return {&entry, 1};
}

}  // namespace

Setting Completed(const Setting& row, const Setting& base) {
    Setting all = row;
    // One text and a list of texts exclude each other: a row with `texts` doesn't take the base's
    // `text`, and one with a `text`, its own or inherited, doesn't take the base's `texts`.
    if (all.texts.size() == 0) Inherit(all.text, base.text);
    if (!all.text) Inherit(all.texts, base.texts);
    Inherit(all.id, base.id);
    Inherit(all.isOfConnection, base.isOfConnection);
    Inherit(all.followsWindow, base.followsWindow);
    Inherit(all.type, base.type);
    Inherit(all.keys, base.keys);
    Inherit(all.choice, base.choice);
    Inherit(all.fallback, base.fallback);
    Inherit(all.declared, base.declared);
    Inherit(all.enabled, base.enabled);
    Inherit(all.visible, base.visible);
    Inherit(all.readOnly, base.readOnly);
    Inherit(all.saved, base.saved);
    Inherit(all.reported, base.reported);
    Inherit(all.isReport, base.isReport);
    Inherit(all.fetch, base.fetch);
    Inherit(all.device, base.device);
    Inherit(all.store, base.store);
    Inherit(all.alsoBack, base.alsoBack);
    Inherit(all.afterStore, base.afterStore);
    Inherit(all.afterRestore, base.afterRestore);
    Inherit(all.afterChange, base.afterChange);
    Inherit(all.reset, base.reset);
    Inherit(all.viewOf, base.viewOf);
    Inherit(all.setText, base.setText);
    Inherit(all.help, base.help);
    Inherit(all.companions, base.companions);
    return all;
}

std::vector<Setting> InOrder(std::span<const char* const> order,
                             std::initializer_list<std::span<const Setting>> parts,
                             std::span<const Setting> pool, const std::source_location& place) {
    std::vector<Setting> rows;
    const auto add = [&](const char* name) { rows.push_back({.name = name, .order = place.file_name()}); };
    // By reference, because for an entry without dots Opened returns a span over the entry itself.
    for (const char* const& entry : order)
        for (const char* name : Opened(entry)) add(name);
    // Own rows that the order doesn't name go to the end. The pool adds no names, it just
    // completes those already here.
    for (const auto part : parts)
        for (const Setting& row : part)
            if (Find(rows, row.name) == rows.end()) add(row.name);

    const auto complete = [&](std::span<const Setting> table) {
        for (Setting& row : rows)
            if (const auto base = Find(table, row.name); base != table.end()) {
                // Completed doesn't carry this flag over, so it is merged first: a row is silent
                // as soon as one of its sources is.
                row.isSilent |= base->isSilent;
                row = Completed(row, *base);
            }
    };
    // The order of these calls is the precedence: a field filled by an earlier part is no longer
    // empty for a later one or for the pool.
    for (const auto part : parts) complete(part);
    complete(pool);
    return rows;
}

std::vector<Setting> Vary(std::span<const Setting> table, std::span<const Setting> changes,
                          std::initializer_list<std::string_view> without) {
    std::vector<Setting> rows(table.begin(), table.end());
    for (Setting& row : rows)
        if (std::ranges::find(without, row.name) != without.end()) row.isSilent = true;

    // A changed row keeps its place in the table. Two changes with one name add up, the later one
    // winning.
    for (const Setting& change : changes) {
        const auto row = Find(rows, change.name);
        if (row == rows.end())
            rows.push_back(change);
        else
            *row = Completed(change, *row);
    }
    return rows;
}
