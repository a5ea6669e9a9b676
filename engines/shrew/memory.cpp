/*
 * Turns the scanner's memory block into a MemoryRecord and back. TurnNumbers walks over the
 * numbers for both directions, so their places are written down only once; the lambdas convert
 * between this machine's order and the block's, which has the high byte first.
 */
#include "engines/shrew/memory.h"

#include <algorithm>
#include <utility>

namespace {

// Both ways, field by field: `Turn` gets each number with its place in the block.
template <typename Record, typename Turn>
void TurnNumbers(Record& record, Turn turn) {
    // Counters take bytes 0 to 15 and words 16 to 43; two bytes and the serial number follow, up
    // to the version at 70.
    std::size_t place = 0;
    for (auto& counter : record.counters) turn(counter, std::exchange(place, place + 4));
    for (auto& word : record.words) turn(word, std::exchange(place, place + 2));
    constexpr std::size_t version = 70;
    turn(record.version, version);
}
constexpr std::size_t bytes = 44, serial = 46;

}  // namespace

MemoryRecord ReadMemory(std::span<const BYTE> block) {
    MemoryRecord record{};
    TurnNumbers(record, [&]<typename Number>(Number& number, std::size_t place) {
        for (std::size_t i = 0; i < sizeof(Number); ++i)
            number = static_cast<Number>(number << 8 | block[place + i]);
    });
    std::copy_n(block.begin() + bytes, 2, record.bytes);
    std::copy_n(block.begin() + serial, 24, record.serial);
    return record;
}

void WriteMemory(const MemoryRecord& record, std::span<BYTE> block) {
    TurnNumbers(record, [&]<typename Number>(const Number& number, std::size_t place) {
        // A DWORD is shifted by 24, 16, 8 and 0. Bytes of the block from 72 on stay as they were.
        for (std::size_t i = 0; i < sizeof(Number); ++i)
            block[place + i] = static_cast<BYTE>(number >> 8 * (sizeof(Number) - 1 - i));
    });
    std::copy_n(record.bytes, 2, block.begin() + bytes);
    std::copy_n(record.serial, 24, block.begin() + serial);
}
