/*
 * Checks and copies option blocks that the host hands over in memory, and keeps such blocks in the
 * registry. There a block is cut into pieces of equal size, one for each value name in the form,
 * and their order is that of the names. A RegistryBlock works out root and path when it is made,
 * but Read and Write need a successful Open or OpenOrCreate first; the destructor closes the key.
 */
#include "options/shared/stored_block.h"

#include "platform/system/memory.h"
#include "platform/system/registry.h"
#include "platform/system/text.h"

OptionBlock* FindOptionBlock(INT_PTR argument) {
    auto* block = reinterpret_cast<OptionBlock*>(argument);
    const bool isUsable = !IsBadReadPtr(block, sizeof(*block)) && !IsBadWritePtr(block, sizeof(*block));
    return isUsable ? block : nullptr;
}

std::vector<char> CopyOf(const OptionBlock& block) {
    constexpr std::size_t memoryPage = 4096;
    const auto* const start = static_cast<const char*>(block.data);
    std::size_t size = start ? block.size : 0;
    // Cuts the end back to a page boundary until the rest can be read. With start 8000 and size
    // 1000 the last byte is 8999, 808 bytes into its page; 192 remain, which end at 8192. std::min
    // keeps the size from going below zero in the first page.
    while (size > 0 && IsBadReadPtr(start, size))
        size -= std::min(size, (reinterpret_cast<std::uintptr_t>(start) + size - 1) % memoryPage + 1);
    return {start, start + size};
}

RegistryBlock::RegistryBlock(std::string place, const std::string& scanner, Form form)
    : form_(std::move(form)) {
    static constexpr struct {
        const char* name;
        HKEY root;
    } roots[] = {{"HKCU", HKEY_CURRENT_USER}, {"HKCR", HKEY_CLASSES_ROOT}, {"HKU", HKEY_USERS}};

    if (place.empty()) place = "HKLM\\Software\\Ebrt\\Special_Opts\\" + scanner;
    place.erase(0, place.find_first_not_of(' '));
    // Without a backslash the whole place is the root's name and the path stays empty.
    const std::size_t end = std::min(place.find('\\'), place.size());
    // HKLM needs no row, as it is what remains when none matches.
    root_ = HKEY_LOCAL_MACHINE;
    for (const auto& row : roots)
        if (EqualNoCase(place.substr(0, end), row.name)) root_ = row.root;
    path_ = end < place.size() ? place.substr(end + 1) : "";
}

RegistryBlock::~RegistryBlock() {
    if (key_) RegCloseKey(key_);
}

bool RegistryBlock::Open() {
    return !RegOpenKeyEx(root_, path_.c_str(), 0, KEY_ALL_ACCESS, &key_);
}

bool RegistryBlock::OpenOrCreate() {
    return Open() || !RegCreateKeyEx(root_, path_.c_str(), 0, nullptr, REG_OPTION_NON_VOLATILE,
                                     KEY_ALL_ACCESS, nullptr, &key_, nullptr);
}

std::optional<std::vector<char>> RegistryBlock::Read() const {
    std::vector<char> block(form_.values.size() * form_.valueBytes);
    char* place = block.data();
    for (const std::string& name : form_.values) {
        // Set anew for each value, because the call overwrites it with the size it found. A value
        // larger than its piece fails, and with it the whole read.
        DWORD size = static_cast<DWORD>(form_.valueBytes);
        if (RegQueryValueEx(key_, name.c_str(), nullptr, nullptr, reinterpret_cast<BYTE*>(place), &size))
            return {};
        place += form_.valueBytes;
    }
    return block;
}

bool RegistryBlock::Write(std::span<const char> block) {
    // A block that is too short is refused before anything is written; bytes beyond the form are
    // ignored.
    bool isWritten = block.size() >= form_.values.size() * form_.valueBytes;
    const char* place = block.data();
    for (std::size_t i = 0; isWritten && i < form_.values.size(); ++i, place += form_.valueBytes)
        isWritten =
            !RegSetValueEx(key_, form_.values[i].c_str(), 0, REG_NONE, reinterpret_cast<const BYTE*>(place),
                           static_cast<DWORD>(form_.valueBytes));
    return isWritten;
}
