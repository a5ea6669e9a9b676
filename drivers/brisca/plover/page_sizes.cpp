/*
 * Keeps a list of page sizes in the user's part of the registry, one key for each size under the
 * path of its scanner. Nothing is held in memory: each question reads the list anew through Read,
 * so changes by another driver are seen at once. Register puts the model's sizes at the front,
 * Save adds the user's own behind them, and Delete moves up what follows. The order lies in the
 * "Index" values, which Write needs and Read may find missing.
 */
#include "drivers/brisca/plover/page_sizes.h"

#include <algorithm>
#include <cctype>

#include "drivers/brisca/preferences.h"
#include "platform/system/errors.h"
#include "platform/system/text.h"

PageSizeStore::PageSizeStore(const std::string& scanner)
    : path_("Software\\Brisca Electronics Inc.\\" + scanner + "\\PageSize") {}

int PageSizeStore::MostSizes() {
    // Read once for the whole program; a later change has no effect until it starts again.
    static const int most = ReadDriverNumber("CustomPageSizeMaxCount", 100);
    return most;
}

static bool ReadSwitch(const std::string& path, const char* name) {
    // Stays 0 if the value is missing, so an absent key or value means no.
    BYTE value = 0;
    DWORD size = sizeof(value);
    HKEY key = 0;
    if (RegOpenKeyEx(HKEY_CURRENT_USER, path.c_str(), 0, KEY_READ, &key) != 0) return false;
    RegQueryValueEx(key, name, nullptr, nullptr, &value, &size);
    RegCloseKey(key);
    return value != 0;
}

std::vector<PageSizeStore::Entry> PageSizeStore::Read() const {
    std::vector<Entry> entries;
    for (const std::string& name : brisca::ListKeys(path_)) {
        const std::string key = KeyOf(name);
        const auto number = [&](const char* value) {
            return ReadRegistryNumber(HKEY_CURRENT_USER, key.c_str(), value);
        };
        // A missing measure becomes 0, and the entry is then left out below.
        const DWORD width = number("Width").value_or(0), length = number("Length").value_or(0);
        const bool isCustom = ReadSwitch(key, "Custom"), isTurned = ReadSwitch(key, "Rotation");
        if (width == 0 || length == 0 || isTurned) continue;  // a VM-46 takes no page sideways
        entries.push_back({name, UnpackRatio(static_cast<LONG>(width)),
                           UnpackRatio(static_cast<LONG>(length)), isCustom, number("Index")});
    }
    // One entry without an index leaves the order as the registry gives it. Otherwise false sorts
    // before true: a model's size with index 2 comes before a custom one with index 0.
    if (std::ranges::all_of(entries, [](const Entry& entry) { return entry.index.has_value(); }))
        std::ranges::stable_sort(entries, {},
                                 [](const Entry& entry) { return std::pair(entry.isCustom, *entry.index); });
    return entries;
}

LONG PageSizeStore::Write(const Entry& entry, int units) const {
    HKEY key = 0;
    // Opens the key if it is there already, so an entry of the same name is overwritten.
    if (const LONG failure = RegCreateKey(HKEY_CURRENT_USER, KeyOf(entry.name).c_str(), &key)) return failure;
    LONG failure = 0;
    const auto write = [&](const char* name, DWORD type, const auto& value) {
        // After the first failure nothing more is written, and that failure is the answer.
        if (failure == 0)
            failure = RegSetValueEx(key, name, 0, type, reinterpret_cast<const BYTE*>(&value), sizeof(value));
    };
    write("Width", REG_DWORD, static_cast<DWORD>(PackRatio(entry.width)));
    write("Length", REG_DWORD, static_cast<DWORD>(PackRatio(entry.length)));
    write("Units", REG_DWORD, static_cast<DWORD>(units));
    write("Custom", REG_BINARY, static_cast<BYTE>(entry.isCustom));
    write("Rotation", REG_BINARY, BYTE{0});
    // Callers have to give an index; it isn't tested here.
    write("Index", REG_DWORD, *entry.index);
    RegCloseKey(key);
    return failure;
}

// "A4" and the like are told in centimetres.
static int UsualUnits(const std::string& name) {
    const bool isMetric = name.size() > 1 && name[0] >= 'A' && name[0] <= 'C' &&
                          std::isdigit(static_cast<unsigned char>(name[1]));
    return isMetric ? UnitCentimetres : UnitInches;
}

void PageSizeStore::Register(std::span<const PageSizeItem> sizes) const {
    const std::vector<Entry> there = Read();
    for (DWORD index = 0; const PageSizeItem& size : sizes) {
        // The place in the list counts as well: a size that is there with another index, or as a
        // custom one, is written anew.
        const bool isThere = std::ranges::any_of(there, [&](const Entry& entry) {
            return entry.name == size.name && entry.index == index && !entry.isCustom;
        });
        if (!isThere) Write({size.name, size.width, size.length, false, index}, UsualUnits(size.name));
        ++index;
    }
}

bool PageSizeStore::Has(const std::string& name) const {
    return std::ranges::any_of(Read(), [&](const Entry& entry) { return EqualNoCase(entry.name, name); });
}

bool PageSizeStore::IsOfModel(const std::string& name) const {
    return std::ranges::any_of(Read(), [&](const Entry& entry) {
        return !entry.isCustom &&
               (EqualNoCase(entry.name, name) || EqualNoCase(Localised(entry.name.c_str()), name));
    });
}

bool PageSizeStore::IsCustom(const std::string& name) const {
    return std::ranges::any_of(
        Read(), [&](const Entry& entry) { return entry.isCustom && EqualNoCase(entry.name, name); });
}

LONG PageSizeStore::Save(const std::string& name, Rational width, Rational length, int units) const {
    if (name.empty()) return ERROR_INVALID_PARAMETER;
    // Indexes start at 0, so with four sizes there the new one gets 4, the end of the list.
    return Write({name, width, length, true, static_cast<DWORD>(Read().size())}, units);
}

// Those behind it close the gap.
LONG PageSizeStore::Delete(const std::string& name) const {
    const std::string key = KeyOf(name);
    // Read before the key goes, as its index goes with it. With 1 deleted, 2 and 3 become 1 and 2.
    const auto deleted = ReadRegistryNumber(HKEY_CURRENT_USER, key.c_str(), "Index");
    if (const LONG failure = RegDeleteKey(HKEY_CURRENT_USER, key.c_str())) return failure;
    for (const Entry& entry : Read())
        if (deleted && entry.index && *entry.index > *deleted)
            WriteRegistryNumber(HKEY_CURRENT_USER, KeyOf(entry.name).c_str(), "Index", *entry.index - 1);
    return 0;
}

LONG PageSizeStore::DeleteAll() const {
    return RegDeleteTree(HKEY_CURRENT_USER, path_.c_str());
}
