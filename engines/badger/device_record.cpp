// What the scanner remembers of itself: its serial number and how much it has worked.
#include <algorithm>
#include <cctype>

#include "engines/badger/korvel.h"

using namespace korvel;

namespace {

using Record = std::array<std::uint8_t, deviceBytes>;

Record ReadRecord(Transport& device) {
    Record record;
    device.Receive(ReadDevice, record, ReadDeviceFailed);
    return record;
}

void WriteRecord(Transport& device, const Record& record) {
    device.Send(SetDevice, Bytes(record).first(writtenDeviceBytes), SetDeviceFailed);
}

// A counter has so many words. Each counts down, in tens.
struct CounterPlace {
    std::size_t word, words;
};
constexpr CounterPlace minutesPlace{7, 4}, documentsPlace{11, 32};
constexpr int full = 0xFFFF;

int GetCounter(const Record& record, CounterPlace place) {
    int tens = 0;
    for (std::size_t i = 0; i < place.words; ++i) tens += full - GetWord(record, 2 * (place.word + i));
    return tens * 10;
}

void SetCounter(Record& record, CounterPlace place, int value) {
    if (value < 0) throw Failure{CalledWrongly};
    int tens = static_cast<int>((std::int64_t{value} + 5) / 10);
    for (std::size_t i = 0; i < place.words; ++i) {
        const int part = std::min(tens, full);
        SetWord(record, 2 * (place.word + i), full - part);
        tens -= part;
    }
    if (tens > 0) throw Failure{CalledWrongly};
}

constexpr std::size_t serialDigits = 16;

}  // namespace

Korvel::Counters Korvel::ReadCounters() {
    const Record record = ReadRecord(device);
    return {GetCounter(record, minutesPlace), GetCounter(record, documentsPlace)};
}

void Korvel::SetCounters(Counters counters) {
    Record record = ReadRecord(device);
    SetCounter(record, minutesPlace, counters.minutes);
    SetCounter(record, documentsPlace, counters.documents);
    WriteRecord(device, record);
}

std::string Korvel::ReadSerialNumber() {
    const Record record = ReadRecord(device);
    std::string text;
    for (std::size_t i = 0; i < serialDigits; ++i)
        text += "0123456789ABCDEF"[GetWord(record, i / 4 * 2) >> (12 - i % 4 * 4) & 0xF];
    return text;
}

void Korvel::SetSerialNumber(const std::string& text) {
    const std::string digits = text.substr(0, serialDigits);
    const auto isDigit = [](char letter) { return std::isxdigit(static_cast<unsigned char>(letter)) != 0; };
    if (!std::ranges::all_of(digits, isDigit)) throw Failure{BadSerialNumber};
    Record record = ReadRecord(device);
    for (std::size_t i = 0; i < serialDigits; i += 4) {
        std::string word = digits.size() > i ? digits.substr(i, 4) : "";
        word.resize(4, '0');
        SetWord(record, i / 2, std::stoi(word, nullptr, 16));
    }
    WriteRecord(device, record);
}
