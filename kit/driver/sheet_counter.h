// The numbers that an imprinter prints. A number counts when a sheet may have it, whatever becomes of the scan: none is printed
// twice, and none is used up where nothing was fed.
//
// They belong to the scanner, whoever scans: the next one stands in its section of setscan.ini, and nowhere else. Setting 1412
// shows it:
//
//     NextNumber({.name = "ImprinterStart", .choice = Range(1, 9999999)})
//
// What somebody stores there is a wish for the next scan. Cancel takes it back like any other change, until a sheet has had
// that number. From then on the count holds, whatever older wish comes back.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "kit/settings/setting.h"

class SDKDriverBaseC;

namespace tag {
inline constexpr int NextNumber = 1412;
}  // namespace tag

class SheetCounter {
  public:
    explicit SheetCounter(SDKDriverBaseC& driver) : driver_(driver) {}

    // For the scan's hooks: sheets may have the numbers before this one. On disk at once, for whoever scans next.
    void Use(TagLong next);
    // ... as soon as `print` begins, whatever becomes of it, unless the scanner refuses or there is no sheet.
    void Use(TagLong next, const std::function<void()>& print);
    void EnsureKept();  // throws error::WriteFailed when that didn't work, and still doesn't

    void WriteWishes();  // with the other settings; throws error::WriteFailed

    // For the setting
    TagLong Next(SDKTagBaseC& setting);
    void Wish(SDKTagBaseC& setting, TagLong number);

  private:
    struct Place {  // in setscan.ini
        std::string section, key;
        auto operator<=>(const Place&) const = default;
    };
    struct Count {
        TagLong latestUsed = 0;            // wish
        std::optional<TagLong> unwritten;  // the next number
    };

    Place PlaceOf(SDKTagBaseC& setting);
    bool IsWished(SDKTagBaseC& setting);
    static std::optional<TagLong> ReadNext(const Place& place);
    static bool Store(const Place& place, TagLong next);

    SDKDriverBaseC& driver_;
    std::mutex lock_;
    TagLong wishes_ = 0;  // so far
    std::map<Place, Count> counts_;
};

Setting NextNumber(Setting row);
