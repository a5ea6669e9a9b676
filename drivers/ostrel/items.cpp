/*
 * Moves named items between the driver and the scanner: each method packs an item's name and a
 * length into an ItemCDB and hands it to device_. Items come as fixed blocks, as plain bytes or as
 * bytes behind a length header; ReadWhole builds on both forms of Read, and SetClock on Send.
 */
#include <algorithm>

#include "drivers/ostrel/item_commands.h"

namespace ostrel {

// Blocks go back to the scanner, changed: what was missing once would be zero there for good.
void ScannerItems::Read(std::string_view item, SDKCmdC& block) {
    const auto read = [&] {
        device_.SendCmdReadBlock(ItemCDB(ItemCDB::Read, item, block.GetLength()), block);
    };
    read();
    // A short answer is asked for once more, into the same block; what is still missing then stays
    // missing.
    if (device_.MissingBytes() > 0) read();
}

std::vector<std::uint8_t> ScannerItems::Read(std::string_view item, std::size_t length) {
    std::vector<std::uint8_t> data(length);
    device_.SendCmdRead(ItemCDB(ItemCDB::Read, item, length), data);
    return data;
}

std::vector<std::uint8_t> ScannerItems::ReadWhole(std::string_view item, std::size_t longest) {
    ItemLength length;
    Read(item, length);
    const std::size_t header = length.GetLength();
    // Size counts the header, too. With a header of 4, a Size of 20 and a longest of 10, 14 bytes
    // are read and 10 returned.
    if (length.Size <= header) return {};
    std::vector<std::uint8_t> data = Read(item, std::min<std::size_t>(length.Size, header + longest));
    data.erase(data.begin(), data.begin() + static_cast<std::ptrdiff_t>(header));
    return data;
}

void ScannerItems::Send(std::string_view item, const SDKCmdC& block) {
    device_.SendCmdWriteBlock(ItemCDB(ItemCDB::Send, item, block.GetLength()), block);
}

// No data follows, though the command announces a length of ordersAnnounce_.
void ScannerItems::Order(std::string_view item) {
    device_.SendCmd(ItemCDB(ItemCDB::Send, item, ordersAnnounce_));
}

void ScannerItems::SetClock(std::string_view item, const SYSTEMTIME& time, std::uint32_t length) {
    DateTime clock;
    clock.Size = length;
    clock.Hours = time.wHour;
    clock.Minutes = time.wMinute;
    clock.Month = time.wMonth;
    clock.Day = time.wDay;
    clock.Year = time.wYear;
    device_.Understands([&] { Send(item, clock); });
}

}  // namespace ostrel
