// Sense tables: what a scanner reports, row by row, and the error number that its driver throws for it.
//
//     using sense::any;
//     constexpr SenseRow<RuvudazDeviceC> senseRows[] = {
//         {2, 0x80, 0x01, -4429},
//         {2, any, any, -4400},
//         {3, any, {0x06, 0x09}, -4708},                     // a range of qualifiers
//         {6, any, any, -4438, [](RuvudazDeviceC& device, int error) { device.ForgetSettings(); return error; }},
//     };
//
//     int RuvudazDeviceC::OnSense(const scsi::SenseData& sense) {
//         return sense.ILI ? error::EndOfData : FindSenseError<RuvudazDeviceC>(senseRows, sense, *this);
//     }
//
// The first row that fits counts, so a row with `any` stands behind the ones that it backs up. Reports that mean the
// same for all scanners need no row (UsualSense), and drivers of a family share theirs:
//
//     static const auto rows = OwnRowsFirst<HeronDeviceC>({{3, 0x80, 0x07, doubleFeed}});
//     static const auto rows = OwnRowsFirst<EgretDeviceC>({{3, any, 0x80, scratched}}, FamilySense());
#pragma once

#include <vector>

#include "platform/scsi/scsi_blocks.h"
#include "runtime/protocol.h"

struct SenseCodes {
    int first;
    int last;

    constexpr SenseCodes(int code) : SenseCodes(code, code) {}
    constexpr SenseCodes(int first, int last) : first(first), last(last) {}
    constexpr bool Contains(int code) const { return first <= code && code <= last; }
};

namespace sense {
inline constexpr SenseCodes any{0x00, 0xFF};
inline constexpr int unknownError = -4523;       // "An Unknown Error has Occured"
void TellUnknown(const scsi::SenseData& sense);  // in the trace (SCANNING_DEBUG=1)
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
    sense::TellUnknown(sense);
    return sense::unknownError;
}

// What the standard says.
template <typename Driver>
std::span<const SenseRow<Driver>> UsualSense() {
    using sense::any;
    static constexpr SenseRow<Driver> rows[] = {
        {2, 0x3A, any, error::NoPage},         {2, any, any, error::NotReady},
        {3, 0x3A, any, error::NoPage},         {3, 0x3B, any, error::PaperJam},
        {4, any, any, error::ScannerHardware}, {5, any, any, error::InvalidCommand},
        {6, any, any, error::UnitAttention},
    };
    return rows;
}

template <typename Driver>
std::vector<SenseRow<Driver>> OwnRowsFirst(
    std::initializer_list<SenseRow<Driver>> own,
    std::type_identity_t<std::span<const SenseRow<Driver>>> others = UsualSense<Driver>()) {
    std::vector<SenseRow<Driver>> rows(own);
    rows.insert(rows.end(), others.begin(), others.end());
    return rows;
}
