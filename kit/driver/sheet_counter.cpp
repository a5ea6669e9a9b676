/*
 * Keeps the next number to print for each place in the ini file, and tells a wish that still waits
 * from one that a sheet has used up. Wish packs the number and a running order into the setting's
 * cell; Next compares that order with the latest one used, and otherwise takes the count. Use
 * moves the count on and writes it at once, and what couldn't be written stays in memory until it
 * can be. The lock isn't recursive: IsWished and Use take it themselves, so they are called
 * without it.
 */
#include "kit/driver/sheet_counter.h"

#include <algorithm>
#include <cstdint>

#include "kit/driver/driver.h"
#include "kit/settings/rules.h"
#include "platform/system/ini.h"

namespace {

// What the setting's cell holds: which wish it is, of all that there were, and its number.
constexpr int numberBits = 32;
// Orders begin at 1, since Wish counts up before it packs. A cell with just a small number in it
// gives 0, which is no wish.
TagLong OrderOf(TagLong wish) {
    return wish >> numberBits;
}
// Wish 3 for number 700 is stored as 3 * 2^32 + 700; the cast cuts the 3 off and leaves 700.
TagLong NumberOf(TagLong wish) {
    return static_cast<std::int32_t>(wish);
}

TagLong FetchNext(SDKTagBaseC& tag, int) {
    return DriverOf<SDKDriverBaseC>(tag).Numbers().Next(tag);
}
void StoreWish(SDKTagBaseC& tag, int, TagLong number) {
    DriverOf<SDKDriverBaseC>(tag).Numbers().Wish(tag, number);
}

}  // namespace

Setting NextNumber(Setting row) {
    row.id = tag::NextNumber;
    row.saved = row.reported = false;
    row.fetch = FetchNext;
    row.store = StoreWish;
    row.reset = KeepValue;
    return row;
}

SheetCounter::Place SheetCounter::PlaceOf(SDKTagBaseC& setting) {
    return {driver_.GetModuleScannerName(), setting.CellName()};
}

bool SheetCounter::Store(const Place& place, TagLong next) {
    return WriteIniValues(place.section.c_str(), {{place.key, std::to_string(next)}}, settingsFile);
}

std::optional<TagLong> SheetCounter::ReadNext(const Place& place) {
    const std::string text = ReadIniText(place.section.c_str(), place.key.c_str(), "", settingsFile);
    std::string_view digits = text;
    return TakeNumber(digits);
}

bool SheetCounter::IsWished(SDKTagBaseC& setting) {
    const Place place = PlaceOf(setting);
    const std::lock_guard alone(lock_);
    // With latestUsed 3, wishes 2 and 3 are used up, even if Cancel brings their cell back, and 4
    // still waits.
    return OrderOf(setting.GetCellLong()) > counts_[place].latestUsed;
}

TagLong SheetCounter::Next(SDKTagBaseC& setting) {
    if (IsWished(setting)) return NumberOf(setting.GetCellLong());
    const TagLong first = setting.GetFullChoice().GetDefaultLong();
    const Place place = PlaceOf(setting);
    const std::lock_guard alone(lock_);
    // What couldn't be written is newer than the file. Otherwise the file is read each time, as
    // another program may have counted on.
    const auto unwritten = counts_[place].unwritten;
    return unwritten ? *unwritten : ReadNext(place).value_or(first);
}

void SheetCounter::Wish(SDKTagBaseC& setting, TagLong number) {
    const std::lock_guard alone(lock_);
    // Without the unsigned cast, a negative number would fill the upper half with ones and spoil
    // the order.
    setting.SetCellLong(0, ++wishes_ << numberBits | static_cast<std::uint32_t>(number));
}

void SheetCounter::Use(TagLong next) {
    SDKTagBaseC& setting = driver_.GetTag(tag::NextNumber);
    const Place place = PlaceOf(setting);
    const std::lock_guard alone(lock_);
    Count& count = counts_[place];
    // An older wish may be back in the cell, and must not make a newer, used one count again.
    count.latestUsed = std::max(count.latestUsed, OrderOf(setting.GetCellLong()));
    count.unwritten = next;
    if (Store(place, next)) count.unwritten.reset();
}

void SheetCounter::Use(TagLong next, const std::function<void()>& print) {
    // Asked for before Use, which marks the wish as used and replaces the count.
    const TagLong before = driver_.GetTag(tag::NextNumber).FetchLong();
    Use(next);
    try {
        print();
    } catch (int code) {
        const bool isNone = code == error::NoPage || code == error::Cancelled;
        // The wish stays used, but its number is now the count itself, so the next scan gets it
        // all the same.
        if (isNone || driver_.Device().HasDoneNothing()) Use(before);
        throw;
    }
}

// What nobody has set is only written where it is missing: another program may be counting on.
void SheetCounter::WriteWishes() {
    SDKTagBaseC* setting = driver_.FindTag(tag::NextNumber);
    if (!setting) return;
    setting->WriteText([&](const std::string&, const std::string&) {
        if (IsWished(*setting) || !ReadNext(PlaceOf(*setting))) Use(setting->FetchLong());
    });
    EnsureKept();
}

void SheetCounter::EnsureKept() {
    const std::lock_guard alone(lock_);
    for (auto& [place, count] : counts_) {
        if (!count.unwritten) continue;
        if (!Store(place, *count.unwritten)) throw error::WriteFailed;
        count.unwritten.reset();
    }
}
