/*
 * Turns values into the global memory blocks that TWAIN calls containers, and reads such blocks
 * back. On the way out a byte vector is built up front to back, the item type first, and Put
 * copies it into a block that the application frees. On the way in Take copies the block, and the
 * readers answer with nothing unless type and length fit. In between numbers are doubles whatever
 * their type, so the type alone decides how many bytes an item has.
 */
#include "twain/vole/containers.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

#include "platform/system/fill_in.h"
#include "platform/system/memory.h"
#include "twain/vole/refused.h"
#include "twain/vole/source.h"

namespace twain {

namespace {

using Bytes = std::vector<BYTE>;

// Indexed by the TWTY_ number, from TWTY_INT8 = 0 to TWTY_STR255 = 12, so the order is fixed. A
// type beyond the table has size 0, which ItemAt takes as unreadable.
std::size_t SizeOf(TW_UINT16 type) {
    constexpr std::size_t sizes[] = {1, 2, 4, 1, 2, 4, 2, 4, 16, 34, 66, 130, 256};
    return type < std::size(sizes) ? sizes[type] : 0;
}

template <typename Record>
void Append(Bytes& bytes, const Record& record) {
    const auto* data = reinterpret_cast<const BYTE*>(&record);
    bytes.insert(bytes.end(), data, data + sizeof(record));
}

// Records lie in memory packed to 2 bytes: each is copied, never looked at in its place.
template <typename Record>
Record At(std::span<const BYTE> bytes, std::size_t offset = 0) {
    Record record{};
    // Bytes that are cut off read as zero instead of failing, so callers check the length where a
    // zero would mislead them.
    if (offset + sizeof(record) <= bytes.size()) std::memcpy(&record, bytes.data() + offset, sizeof(record));
    return record;
}

void AppendItem(Bytes& bytes, TW_UINT16 type, const Value& value) {
    // Whatever is appended below, the item ends here: resize fills a short text with zeros and
    // cuts a number down. 300 goes in as eight bytes, low ones first, and as TWTY_UINT16 keeps 2C
    // 01.
    const std::size_t end = bytes.size() + SizeOf(type);
    if (const auto* text = std::get_if<std::string>(&value)) {
        // Two bytes stay free for closing zeros: a TWTY_STR32 of 34 bytes takes 32 characters.
        bytes.insert(bytes.end(), text->begin(),
                     text->begin() + std::ssize(text->substr(0, SizeOf(type) - 2)));
    } else if (const auto* frame = std::get_if<Frame>(&value)) {
        Append(bytes, ToFrame(*frame));
    } else if (type == TWTY_FIX32) {
        Append(bytes, ToFix32(std::get<double>(value)));
    } else {
        Append(bytes, static_cast<std::int64_t>(std::get<double>(value)));
    }
    bytes.resize(end);
}

// Negative numbers go out a little too high: they mustn't rise each time an application gives back what it got.
double Rounded(double value) {
    // -0.5 goes out as -32767/65536 and would come back as -0.49998; three decimals make it -0.5
    // again.
    constexpr double parts = 1000;
    return std::round(value * parts) / parts;
}

std::optional<Value> ItemAt(std::span<const BYTE> bytes, std::size_t offset, TW_UINT16 type) {
    const std::size_t size = SizeOf(type);
    if (size == 0 || offset + size > bytes.size()) return {};
    const std::span<const BYTE> item = bytes.subspan(offset, size);
    switch (type) {
        case TWTY_INT8: return static_cast<double>(At<std::int8_t>(item));
        case TWTY_UINT8: return static_cast<double>(At<std::uint8_t>(item));
        case TWTY_INT16: return static_cast<double>(At<TW_INT16>(item));
        case TWTY_UINT16:
        case TWTY_BOOL: return static_cast<double>(At<TW_UINT16>(item));
        case TWTY_INT32: return static_cast<double>(At<TW_INT32>(item));
        case TWTY_UINT32: return static_cast<double>(At<TW_UINT32>(item));
        case TWTY_FIX32: return Rounded(FromFix32(At<TW_FIX32>(item)));
        case TWTY_FRAME: return FromFrame(At<TW_FRAME>(item));
        default: return std::string(item.begin(), std::ranges::find(item, 0));
    }
}

void Put(TW_CAPABILITY& to, TW_UINT16 container, const Bytes& bytes) {
    const HGLOBAL handle = GlobalAlloc(GHND, bytes.size());
    void* const memory = handle ? GlobalLock(handle) : nullptr;
    // Thrown before anything is written to the capability, so a failed answer leaves it as it was.
    if (!memory) throw Refused{TWCC_LOWMEMORY};
    std::memcpy(memory, bytes.data(), bytes.size());
    GlobalUnlock(handle);
    to.ConType = container;
    to.hContainer = handle;
}

Bytes Take(const TW_CAPABILITY& from) {
    const auto* const memory = static_cast<const BYTE*>(GlobalLock(from.hContainer));
    if (!memory) return {};
    // GlobalSize may be more than was asked for, so the copy can have bytes behind the container;
    // readers test for too few, not for an exact length.
    const Bytes bytes(memory, memory + GlobalSize(from.hContainer));
    GlobalUnlock(from.hContainer);
    return bytes;
}

// A value that isn't among the items gives 0, so the index in an enumeration then points at its
// first item.
TW_UINT32 PositionOf(const Value& value, const Values& items) {
    const auto found = std::ranges::find(items, value);
    return found == items.end() ? 0 : static_cast<TW_UINT32>(found - items.begin());
}

}  // namespace

TW_FIX32 ToFix32(double value) {
    // The upper 16 bits are the whole part, the lower ones the fraction: 1.5 becomes 98304, that
    // is 1 and 32768. The cast cuts towards zero, so the added half can leave a negative number
    // 1/65536 too high.
    const auto whole = static_cast<std::int64_t>(value * 65536 + 0.5);
    return {static_cast<TW_INT16>(whole >> 16), static_cast<TW_UINT16>(whole)};
}

double FromFix32(TW_FIX32 value) {
    return value.Whole + value.Frac / 65536.0;
}

TW_FRAME ToFrame(const Frame& frame) {
    return {ToFix32(frame.left), ToFix32(frame.top), ToFix32(frame.right), ToFix32(frame.bottom)};
}

Frame FromFrame(const TW_FRAME& frame) {
    return {FromFix32(frame.Left), FromFix32(frame.Top), FromFix32(frame.Right), FromFix32(frame.Bottom)};
}

namespace {

// Applications differ in what they make of an answer: the log has it.
void TraceItem(const std::string& name, const Value& value) {
    if (const auto* const text = std::get_if<std::string>(&value))
        Trace(2, TraceAt::Between, name, *text);
    else if (const auto* const number = std::get_if<double>(&value))
        Trace(2, TraceAt::Between, name, FillIn("%g", {*number}));
}
void TraceOneValue(const TW_CAPABILITY& to, TW_UINT16 type, const Value& value) {
    Trace(2, TraceAt::Between, "BuildUpOneValue", to.Cap);
    if (const auto* const frame = std::get_if<Frame>(&value)) {
        TraceItem("Frame->Left", frame->left);
        TraceItem("Frame->Top", frame->top);
        TraceItem("Frame->Right", frame->right);
        TraceItem("Frame->Bottom", frame->bottom);
        return;
    }
    TraceItem(type == TWTY_BOOL    ? "BOOL->Item"
              : type == TWTY_FIX32 ? "FIX32->Item"
              : type == TWTY_STR32 ? "STR32->Item"
                                   : "UINT16/INT16->Item",
              value);
}

}  // namespace

void PutOneValue(TW_CAPABILITY& to, TW_UINT16 type, const Value& value) {
    TraceOneValue(to, type, value);
    Bytes bytes;
    Append(bytes, type);
    AppendItem(bytes, type, value);
    bytes.resize(std::max<std::size_t>(bytes.size(), 6));  // the item has 32 bits at least
    Put(to, TWON_ONEVALUE, bytes);
}

void PutEnumeration(TW_CAPABILITY& to, TW_UINT16 type, const Values& items, const Value& current,
                    const Value& fallback) {
    Bytes bytes;
    Append(bytes, type);
    Append(bytes, static_cast<TW_UINT32>(items.size()));
    // Positions, not values, counted from 0. The head is 14 bytes long, and the items follow
    // without gaps: three of TWTY_UINT16 make 20 bytes in all.
    Append(bytes, PositionOf(current, items));
    Append(bytes, PositionOf(fallback, items));
    for (const Value& item : items) AppendItem(bytes, type, item);
    Put(to, TWON_ENUMERATION, bytes);
}

void PutArray(TW_CAPABILITY& to, TW_UINT16 type, const Values& items) {
    Bytes bytes;
    Append(bytes, type);
    Append(bytes, static_cast<TW_UINT32>(items.size()));
    for (const Value& item : items) AppendItem(bytes, type, item);
    Put(to, TWON_ARRAY, bytes);
}

void PutRange(TW_CAPABILITY& to, TW_UINT16 type, RangeOf range, double current, double fallback) {
    Trace(2, TraceAt::Between, "BuildUpRangeType", to.Cap);
    TraceItem("pRange->MinValue", range.minimum);
    TraceItem("pRange->MaxValue", range.maximum);
    TraceItem("pRange->StepSize", range.step);
    TraceItem("pRange->DefaultValue", fallback);
    TraceItem("pRange->CurrentValue", current);
    Bytes bytes;
    Append(bytes, type);
    for (const double value : {range.minimum, range.maximum, range.step, fallback, current}) {
        AppendItem(bytes, type, value);
        // After the type the numbers start at 2, 6, 10, 14 and 18. A first TWTY_UINT16 ends at 4,
        // and (4 + 1) / 4 * 4 + 2 makes it 6; a four-byte one already ends at 6 and stays.
        bytes.resize((bytes.size() + 1) / 4 * 4 + 2);  // each has 32 bits
    }
    Put(to, TWON_RANGE, bytes);
}

std::optional<Value> TakeOneValue(const TW_CAPABILITY& from, TW_UINT16 type) {
    const Bytes bytes = Take(from);
    // There is no conversion: TWTY_INT16 isn't taken where TWTY_UINT16 is expected, even for a
    // number that both can hold.
    return At<TW_UINT16>(bytes) == type ? ItemAt(bytes, 2, type) : std::nullopt;
}

std::optional<TakenItems> TakeEnumeration(const TW_CAPABILITY& from, TW_UINT16 type) {
    constexpr std::size_t head = 14;
    const Bytes bytes = Take(from);
    const auto count = At<TW_UINT32>(bytes, 2), current = At<TW_UINT32>(bytes, 6);
    if (At<TW_UINT16>(bytes) != type || count == 0 || current >= count) return {};
    // The first test keeps the subtraction from wrapping round, and dividing keeps a huge count
    // from overflowing. A block of 19 bytes has room for (19 - 14) / 2 = 2 items of TWTY_UINT16,
    // so a count of 3 is refused.
    if (bytes.size() < head || (bytes.size() - head) / SizeOf(type) < count) return {};
    TakenItems taken{.items = {}, .current = current};
    for (std::size_t i = 0; i < count; ++i)
        taken.items.push_back(*ItemAt(bytes, head + i * SizeOf(type), type));
    return taken;
}

std::optional<TakenRange> TakeRange(const TW_CAPABILITY& from, TW_UINT16 type) {
    const Bytes bytes = Take(from);
    if (At<TW_UINT16>(bytes) != type || bytes.size() < sizeof(TW_RANGE)) return {};
    const auto number = [&](std::size_t at) {
        const auto item = ItemAt(bytes, at, type);
        return item && std::holds_alternative<double>(*item) ? std::get<double>(*item) : 0;
    };
    // The current value comes last, at byte 18; the default at 14 is left out.
    return TakenRange{{number(2), number(6), number(10)}, number(18)};
}

}  // namespace twain
