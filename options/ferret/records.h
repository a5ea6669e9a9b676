// What the host has handed over, and the options that lie in it.
#pragma once

#include <algorithm>
#include <functional>
#include <optional>

#include "options/ferret.h"
#include "options/shared/log.h"

// Padded with blanks.
template <std::size_t size>
std::string ReadLetters(const char (&letters)[size]) {
    const std::string text(letters, std::find(letters, letters + size, '\0'));
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

struct HostRecords {
    bool hasScanner = false;
    VelmorInquiry inquiry{};
    VelmorRanges ranges{};
    VelmorAbilities abilities{};
    std::optional<VelmorData> data;
    const VelmorHost* host = nullptr;

    bool TakeScanner(const VelmorScanner* scanner);
    void TakeData(const VelmorData* given);

    enum { NoScanner = 1, NoData = 2, NoHost = 4 };
    LONG Missing() const;       // all of them
    LONG FirstMissing() const;  // 0: everything is there

    bool HasBack() const { return abilities.sides > 1 && data && data->back; }
    bool HasClarix() const { return ranges.lastMethod >= VelmorClarix; }
    std::string ScannerName() const { return ReadLetters(inquiry.product); }
    std::string RegistryName() const {  // with the blanks behind it
        return {inquiry.product, std::ranges::find(inquiry.product, '\0')};
    }
};

// --- Options ---

struct SideOptions {
    LONG method = VelmorFixed;
    LONG level = 0;  // as the record has it: one more than on the page, and 0 for VelmorFixed
    LONG threshold = 0;
    LONG fillsBelowShort = 0, fillsBesideSkewed = 0;
    LONG filter = 0;
    LONG tracksBrightness = 0, tracksContrast = 0;
    LONG autoLevel = 0, clarixLevel = 0;  // the page's, for when this method is chosen again
};

enum IndexConfirm : LONG { ConfirmNever, ConfirmAlways, ConfirmOnError };  // the counters, before a scan
enum IndexView : LONG { ViewLines, ViewWords, ViewBytes, ViewVariables };

struct VelmorOptions {
    LONG doubleFeedMode = 0, feedsByHand = 0, skipsLengthControl = 0;
    SideOptions sides[2];
    LONG confirm = ConfirmNever, view = ViewLines, indexMode = 0;  // of the index page
};

void ReadOptions(const HostRecords& records, VelmorOptions& options);
void WriteOptions(const HostRecords& records, const VelmorOptions& options);

// What the scanner can't do becomes something that it can. The back takes its fill colours from the front.
void KeepInRange(const HostRecords& records, VelmorOptions& options, bool checksFirstMethod);

// --- Names in stores ---

enum class OptionStore { Profile, Section };
using VisitOption = std::function<void(const std::string& key, LONG& value)>;

// All that this scanner has.
void VisitOptions(const HostRecords& records, VelmorOptions& options, OptionStore store,
                  const VisitOption& visit);
