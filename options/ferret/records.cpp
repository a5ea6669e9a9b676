/*
 * Takes in the host's records and translates between their packed bytes and the plain numbers of
 * `VelmorOptions`. The scanner's records are copied, whereas those with options stay in the host's
 * memory and are read and written there. Tables drive the work: one says which bits of a byte make
 * up an option, the others under which names it is stored and what the scanner must be able to do
 * for it. Options read from elsewhere should pass through `KeepInRange` before `WriteOptions`,
 * which checks nothing itself.
 */
#include "options/ferret/records.h"

#include <algorithm>
#include <bit>

#include "platform/system/debug.h"
#include "platform/system/memory.h"

namespace {

template <typename Record>
bool IsReadable(const Record* record) {
    return record && !IsBadReadPtr(record, sizeof(*record));
}

template <typename Record>
bool IsWritable(Record* record) {
    return record && !IsBadWritePtr(record, sizeof(*record));
}

}  // namespace

// --- Records ---

bool HostRecords::TakeScanner(const VelmorScanner* scanner) {
    // A pointer that can't be read changes nothing, and the answer is whether an earlier scanner
    // is known. A readable record of too low a revision, however, drops the earlier one.
    if (!IsReadable(scanner)) return hasScanner;
    hasScanner = false;
    if (scanner->revision < velmorRevision) {
        OutputDebugString(
            FillIn("ferret Bad Revision! Expected %ld, found %ld\r\n", {velmorRevision, scanner->revision})
                .c_str());
        return false;
    }
    // Each part is copied, or left at its defaults if it can't be read; that alone doesn't turn
    // the scanner down.
    inquiry = IsReadable(scanner->inquiry) ? *scanner->inquiry : VelmorInquiry{};
    ranges = IsReadable(scanner->ranges) ? *scanner->ranges : VelmorRanges{};
    abilities = IsReadable(scanner->abilities) ? *scanner->abilities : VelmorAbilities{};
    return hasScanner = true;
}

void HostRecords::TakeData(const VelmorData* given) {
    data.reset();
    // Front side and device are required, and without them there is no data at all. The other
    // records are optional and become null below, so later code need only test for null.
    if (!IsReadable(given) || !IsWritable(given->front) || !IsWritable(given->device)) return;
    data = *given;
    // Takes the pointer by reference, so that the null lands in `data` and not in a copy.
    const auto keep = [](auto*& record) {
        if (!IsWritable(record)) record = nullptr;
    };
    keep(data->back);
    keep(data->indexParameters);
    keep(data->indexControl);
    keep(data->indexValues);
}

LONG HostRecords::Missing() const {
    return (hasScanner ? 0 : NoScanner) | (data ? 0 : NoData) | (host ? 0 : NoHost);
}

LONG HostRecords::FirstMissing() const {
    // Leaves the lowest bit that is set: 6 & -6 is 2, and 0 stays 0. So the host gets a single
    // reason even if several things are missing.
    return Missing() & -Missing();
}

// --- Options in them ---

namespace {

// Ties an option to its part of a byte. The mask also gives the shift, by the zeros below its
// lowest bit, so its bits must be adjacent.
struct Bits {
    BYTE VelmorSide::*byte;
    LONG SideOptions::*option;
    BYTE mask = 0xFF;
};
// Several rows may share a byte, as with `fill` and `clarix`, provided that their masks don't
// overlap.
constexpr Bits sideBits[] = {
    {&VelmorSide::method, &SideOptions::method},
    {&VelmorSide::level, &SideOptions::level},
    {&VelmorSide::threshold, &SideOptions::threshold},
    {&VelmorSide::fill, &SideOptions::fillsBelowShort, FillBelowShort},
    {&VelmorSide::fill, &SideOptions::fillsBesideSkewed, FillBesideSkewed},
    {&VelmorSide::clarix, &SideOptions::filter, FilterNumber},
    {&VelmorSide::clarix, &SideOptions::tracksBrightness, TrackBrightness},
    {&VelmorSide::clarix, &SideOptions::tracksContrast, TrackContrast},
};

}  // namespace

// Needs data. Without a back side the options of side 1 keep their bits from before.
void ReadOptions(const HostRecords& records, VelmorOptions& options) {
    const VelmorData& data = *records.data;
    options.doubleFeedMode = data.device->doubleFeedMode;
    options.feedsByHand = data.device->feedsByHand;
    options.skipsLengthControl = data.device->skipsLengthControl;
    const VelmorSide* sides[] = {data.front, data.back};
    for (int side = 0; side < 2; ++side) {
        // With a mask of 0x0C, a byte of 0x2B gives 0x08, shifted by 2 to the value 2.
        for (const Bits& bits : sideBits)
            if (sides[side])
                options.sides[side].*bits.option =
                    (sides[side]->*bits.byte & bits.mask) >> std::countr_zero(bits.mask);
        // A byte can hold numbers beyond the last method; these count as `VelmorFixed`.
        if (options.sides[side].method > VelmorClarix) options.sides[side].method = VelmorFixed;
    }
}

void WriteOptions(const HostRecords& records, const VelmorOptions& options) {
    const VelmorData& data = *records.data;
    data.device->doubleFeedMode = static_cast<BYTE>(options.doubleFeedMode);
    data.device->feedsByHand = static_cast<BYTE>(options.feedsByHand);
    data.device->skipsLengthControl = static_cast<BYTE>(options.skipsLengthControl);
    VelmorSide* sides[] = {data.front, data.back};
    for (int side = 0; side < 2; ++side) {
        for (const Bits& bits : sideBits) {
            if (!sides[side]) continue;
            BYTE& byte = sides[side]->*bits.byte;
            const LONG value = options.sides[side].*bits.option << std::countr_zero(bits.mask);
            // Replaces only the bits of this option, since others may live in the same byte. With
            // a mask of 0x0C, writing 1 to 0x2B gives 0x23 | 0x04 = 0x27.
            byte = static_cast<BYTE>((byte & ~bits.mask) | (value & bits.mask));
        }
    }
}

void KeepInRange(const HostRecords& records, VelmorOptions& options, bool checksFirstMethod) {
    // Falls back to 0, not to the nearest end: with a largest value of 2, a 3 becomes 0.
    const auto reset = [](LONG& value, LONG largest) {
        if (value < 0 || value > largest) value = 0;
    };
    reset(options.doubleFeedMode, records.abilities.lastDoubleFeedMode);
    reset(options.skipsLengthControl, 1);
    reset(options.feedsByHand, 1);
    reset(options.confirm, ConfirmOnError);
    reset(options.view, ViewVariables);
    reset(options.indexMode, indexModes - 1);
    for (SideOptions& side : options.sides) {
        reset(side.method, VelmorClarix);
        if (checksFirstMethod) side.method = std::max<LONG>(side.method, records.ranges.firstMethod);
        side.method = std::min<LONG>(side.method, records.ranges.lastMethod);
        // The level ranges are looked up by method below, so the number must be a real one even if
        // the host's limits aren't.
        side.method =
            std::clamp<LONG>(side.method, VelmorFixed, VelmorClarix);  // whatever the host's record says
        if (side.method == VelmorFixed) {
            side.level = 0;
        } else {
            const auto& range = records.ranges.levels[side.method - VelmorAuto];
            // `std::clamp` needs its ends in order; if the range is reversed, the level becomes
            // `range.first`.
            side.level = std::clamp<LONG>(side.level, range.first, std::max(range.first, range.last));
        }
        side.threshold = std::clamp<LONG>(side.threshold, 0, 255);
        // Neither more than the scanner has nor more than the bits in the record can carry.
        reset(side.filter, std::min<LONG>(records.abilities.clarixFilters, FilterNumber));
    }
    // Filling is one choice for both sides, and the front decides.
    options.sides[1].fillsBelowShort = options.sides[0].fillsBelowShort;
    options.sides[1].fillsBesideSkewed = options.sides[0].fillsBesideSkewed;
}

// --- Names in stores ---

namespace {

using Needs = bool (*)(const HostRecords& records);
constexpr Needs clarix = [](const HostRecords& records) { return records.HasClarix(); };
constexpr Needs index = [](const HostRecords& records) { return records.abilities.hasIndex != 0; };

template <typename Options>
struct OptionName {
    LONG Options::*option;
    const char* profile;
    const char* section;  // "%c" is the side; a section has names without it once, for both
    // An option whose test fails is skipped by `VisitOptions`, whatever the visitor does.
    Needs isThere = [](const HostRecords&) { return true; };
};

constexpr OptionName<VelmorOptions> deviceNames[] = {
    {&VelmorOptions::doubleFeedMode, "opt_D_DFMode_B", "D_DFMode_B",
     [](const HostRecords& records) { return records.abilities.lastDoubleFeedMode != 0; }},
    {&VelmorOptions::feedsByHand, "opt_D_Manual", "D_Manual",
     [](const HostRecords& records) { return records.abilities.canFeedByHand != 0; }},
    {&VelmorOptions::skipsLengthControl, "opt_D_NoLCtrl", "D_NoLCtrl",
     [](const HostRecords& records) { return records.abilities.canSkipLengthControl != 0; }}};

// `autoLevel` and `clarixLevel` have no row in `sideBits`, so they survive only in the stores and
// in `VelmorOptions`.
constexpr OptionName<SideOptions> sideNames[] = {
    {&SideOptions::fillsBelowShort, "opt_%c_FillColor", "D_FC"},
    {&SideOptions::fillsBesideSkewed, "opt_%c_DeskewFillColor", "D_DFC"},
    {&SideOptions::method, "opt_%c_IP1", "%c_IP1"},
    {&SideOptions::level, "opt_%c_IP2", "%c_IP2"},
    {&SideOptions::threshold, "opt_%c_Threshold", "%c_Threshold"},
    {&SideOptions::autoLevel, "dlg_%c_TSave", "%c_DlgTSave"},
    {&SideOptions::clarixLevel, "dlg_%c_DSave", "%c_DlgDSave"},
    {&SideOptions::filter, "opt_%c_VelmorClarixmode", "%c_Clarix", clarix},
    {&SideOptions::tracksBrightness, "opt_%c_VelmorBTracker", "%c_Btrack", clarix},
    {&SideOptions::tracksContrast, "opt_%c_VelmorDTracker", "%c_Dtrack", clarix}};

constexpr OptionName<VelmorOptions> indexNames[] = {
    {&VelmorOptions::confirm, "dlg_X_iConfirm", "X_iConfirm", index},
    {&VelmorOptions::view, "dlg_X_iView", "X_iView", index},
    {&VelmorOptions::indexMode, "dlg_X_iMode", "X_iMode", index}};

}  // namespace

// The visitor gets the option itself, not a copy, so the same walk can serve to load and to save.
void VisitOptions(const HostRecords& records, VelmorOptions& options, OptionStore store,
                  const VisitOption& visit) {
    const auto visitAll = [&](const auto& names, auto& values, char side) {
        for (const auto& name : names) {
            const std::string_view key = store == OptionStore::Profile ? name.profile : name.section;
            // "%c_IP1" is visited as "F_IP1" and "B_IP1", but "D_FC" only with the front. In the
            // profile both sides have names of their own.
            const bool isRepeated = side == 'B' && key.find("%c") == std::string_view::npos;
            if (name.isThere(records) && !isRepeated) visit(FillIn(key, {side}), values.*name.option);
        }
    };
    visitAll(deviceNames, options, '\0');
    visitAll(sideNames, options.sides[0], 'F');
    if (records.HasBack()) visitAll(sideNames, options.sides[1], 'B');
    visitAll(indexNames, options, '\0');
}
