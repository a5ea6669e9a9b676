// Sense tables: what a scanner reports, row by row, and the error number that its driver throws for it.
//
//     using sense::any;
//     constexpr SenseRow<KestrelDeviceC> senseRows[] = {
//         {2, 0x80, 0x01, -4429},
//         {2, any, any, -4400},
//         {3, any, {0x06, 0x09}, -4708},                     // a range of qualifiers
//         {6, any, any, -4438, [](KestrelDeviceC& device, int error) { device.ForgetSettings(); return error; }},
//     };
//
//     int KestrelDeviceC::OnSense(const scsi::SenseData& sense) {
//         return sense.ILI ? error::EndOfData : FindSenseError<KestrelDeviceC>(senseRows, sense, *this);
//     }
//
// The first row that fits counts, so a row with `any` stands behind the ones that it backs up.
#pragma once

#include "kit/device/scsi_blocks.h"

struct SenseCodes {
    int first;
    int last;

    constexpr SenseCodes(int code) : SenseCodes(code, code) {}
    constexpr SenseCodes(int first, int last) : first(first), last(last) {}
    constexpr bool Contains(int code) const { return first <= code && code <= last; }
};

namespace sense {
inline constexpr SenseCodes any{0x00, 0xFF};
inline constexpr int unknownError = -4523;  // "An Unknown Error has Occured"
}  // namespace sense

template <typename Driver>
struct SenseRow {
    SenseCodes key;
    SenseCodes code;       // ASC
    SenseCodes qualifier;  // ASCQ
    int error;             // 0: all is well
    // What else happens. It answers the error to report.
    int (*action)(Driver& driver, int error) = nullptr;
};

template <typename Driver>
int FindSenseError(std::span<const SenseRow<Driver>> rows, const scsi::SenseData& sense, Driver& driver) {
    for (const SenseRow<Driver>& row : rows) {
        if (!row.key.Contains(sense.SenseKey) || !row.code.Contains(sense.ExtendedKey) ||
            !row.qualifier.Contains(sense.ExtendedQualifier))
            continue;
        return row.action ? row.action(driver, row.error) : row.error;
    }
    return sense::unknownError;
}
