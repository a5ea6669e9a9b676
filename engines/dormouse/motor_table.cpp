// The motor speeds up along a ramp: a table of times that fall from the first step to the last.
#include <numeric>

#include "engines/dormouse/dormouse.h"

namespace {

constexpr int motorTable = 0x6C;

struct MotorTableData : SDKCmdC {
    MotorTableData() : SDKCmdC("MotorTableData") {}
    Word Length{this, "Length"};
    Word Offset{this, "Offset"};
    Dword TimeUnit{this, "TimeUnit"};
    Dword Divisor{this, "Divisor"};
    Word First{this, "First"};
    Word Last{this, "Last"};
    Byte IsLoaded{this, "IsLoaded"};
    Byte Count{this, "Count"};
    Reserved reserved18{this, 6};
};

// Each step comes nearer to the last time by the same part of what is left.
std::vector<int> MakeRamp(int first, int last, double part) {
    constexpr std::size_t longest = 999;
    std::vector<int> ramp{first};
    for (double time = first; ramp.back() != last && ramp.size() < longest;) {
        time -= (time - last) * part;
        ramp.push_back(static_cast<int>(time + 0.5));
    }
    return ramp;
}

// The part with which the ramp has the wanted length, or comes closest to it.
std::vector<int> FindRamp(int first, int last, std::size_t length) {
    constexpr double closeEnough = 0.0001;
    double low = 0.001, high = 1;
    std::vector<int> ramp;
    while (high - low > closeEnough) {
        const double part = (low + high) / 2;
        ramp = MakeRamp(first, last, part);
        if (ramp.size() == length) break;
        (ramp.size() > length ? low : high) = part;
    }
    return ramp;
}

std::vector<std::uint8_t> MakeTable(const MotorTableData& data) {
    constexpr int longestTime = 255;
    const std::size_t length = data.Length;
    std::vector<int> ramp = FindRamp(data.First, data.Last, length - data.Offset + 1);
    ramp.resize(length, data.Last);
    // The whole way takes a multiple of the scanner's own time.
    const std::uint32_t unit = data.TimeUnit, divisor = data.Divisor;
    const std::uint64_t sum = std::accumulate(ramp.begin(), ramp.end(), std::uint64_t{0}) * unit;
    int missing =
        sum % divisor
            ? static_cast<int>(std::min<std::uint64_t>((divisor - sum % divisor) / unit, longestTime))
            : 0;
    std::vector<std::uint8_t> table;
    for (int time : ramp) {
        const int more = std::min(missing, longestTime - time);
        missing -= more;
        table.push_back(static_cast<std::uint8_t>(time + more - 1));
    }
    return table;
}

}  // namespace

void Dormouse::LoadMotor() {
    constexpr int badTable = 123;
    for (int number = 0, count = 1; number < count; ++number) {
        MotorTableData data;
        link.Read(engine::ReadCDB(static_cast<engine::Read>(motorTable), data.GetLength()), data.Span());
        count = data.Count;
        if (count == 0) return;
        constexpr int longest = 999, longestTime = 255;
        if (data.First < data.Last || data.First > longestTime || data.Last == 0 ||
            data.Offset >= data.Length || data.Length > longest || data.TimeUnit == 0 || data.Divisor == 0)
            throw EngineError{badTable};
        if (!data.IsLoaded) link.Send(motorTable, MakeTable(data), number);
    }
}
