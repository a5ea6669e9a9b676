// Values of capabilities, and the containers in which applications get and give them.
#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "twain/twain.h"

namespace twain {

struct Frame {  // in the units of the moment
    double left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const Frame&) const = default;
};

using Value = std::variant<double, std::string, Frame>;
using Values = std::vector<Value>;

TW_FIX32 ToFix32(double value);
double FromFix32(TW_FIX32 value);
TW_FRAME ToFrame(const Frame& frame);
Frame FromFrame(const TW_FRAME& frame);

struct RangeOf {
    double minimum = 0, maximum = 0, step = 1;
};

// They set ConType and hContainer, which the application frees. TWCC_LOWMEMORY is thrown without memory.
void PutOneValue(TW_CAPABILITY& to, TW_UINT16 type, const Value& value);
void PutEnumeration(TW_CAPABILITY& to, TW_UINT16 type, const Values& items, const Value& current,
                    const Value& fallback);
void PutArray(TW_CAPABILITY& to, TW_UINT16 type, const Values& items);
void PutRange(TW_CAPABILITY& to, TW_UINT16 type, RangeOf range, double current, double fallback);

// What an application gives. Empty when it's of another type, cut off or no memory at all.
std::optional<Value> TakeOneValue(const TW_CAPABILITY& from, TW_UINT16 type);
struct TakenItems {
    Values items;
    std::size_t current = 0;
};
std::optional<TakenItems> TakeEnumeration(const TW_CAPABILITY& from, TW_UINT16 type);
struct TakenRange {
    RangeOf range;
    double current = 0;
};
std::optional<TakenRange> TakeRange(const TW_CAPABILITY& from, TW_UINT16 type);

}  // namespace twain
