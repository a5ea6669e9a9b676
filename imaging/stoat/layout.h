// The data file "idtonra.bin": a header, directories with the places of records, and the records. Numbers are
// little-endian, places count from the start of the file, and 0 means that there is no such record.
//
// Who reads the file and who writes it count the slots of a directory here. Arguments are those of ILumevance; outside
// their lists they are refused with E_INVALIDARG.
#pragma once

#include <bit>
#include <string_view>
#include <type_traits>

#include "imaging/stoat.h"

namespace layout {

inline constexpr std::u16string_view magic = u"Lumevance";  // with its zero
inline constexpr DWORD versionAt = 20;
inline constexpr LONG formatVersion = 1;
inline constexpr DWORD revisionAt = 24;

struct Directory {
    DWORD at;
    DWORD slots;
};
inline constexpr Directory filters{28, 4096};
inline constexpr Directory masks{16412, 64};
inline constexpr Directory reference{16668, 1};
inline constexpr Directory exposureParameters{16672, 1};
inline constexpr DWORD engineNamesAt = 16676;
inline constexpr std::size_t engines = 32;
inline constexpr std::size_t nameBytes = ILumevance::engineNameLength * sizeof(WCHAR);
inline constexpr Directory responses{24868, 512};
inline constexpr Directory contrasts{26916, 4096};
inline constexpr Directory darknesses{43300, 4096};
inline constexpr Directory exposures{59684, 4096};
inline constexpr DWORD recordsAt = 76068;

inline constexpr LONG smallestScale = 25, largestScale = 100;
inline constexpr LONG levels = 7;  // of contrast and of darkness
inline constexpr LONG exposureTables = 14;
inline constexpr LONG responseSize = 256;

DWORD FilterSlot(LONG bits, tag_IQMode mode, tag_IQAdjustment adjustment, float scale);
DWORD MaskSlot(LONG bits, tag_IQMode mode, tag_IQScreen screen);
DWORD ResponseSlot(DWORD engine, LONG bits, tag_IQMode mode, tag_IQScreen screen);
DWORD LevelSlot(DWORD engine, LONG bits, tag_IQMode mode, LONG level);
DWORD ExposureSlot(DWORD engine, LONG bits, tag_IQMode mode, LONG table);

// --- Numbers in the file ---

template <typename Number>
Number FromBytes(const BYTE* bytes) {
    if constexpr (std::is_floating_point_v<Number>) {
        return std::bit_cast<Number>(FromBytes<ULONGLONG>(bytes));
    } else {
        ULONGLONG value = 0;
        for (std::size_t i = sizeof(Number); i-- > 0;) value = value << 8 | bytes[i];
        return static_cast<Number>(value);
    }
}

template <typename Number>
void ToBytes(Number number, BYTE* bytes) {
    if constexpr (std::is_floating_point_v<Number>) {
        ToBytes(std::bit_cast<ULONGLONG>(number), bytes);
    } else {
        for (std::size_t i = 0; i < sizeof(Number); ++i)
            bytes[i] = static_cast<BYTE>(static_cast<ULONGLONG>(number) >> 8 * i);
    }
}

}  // namespace layout
