// Roller cleaning and white calibration: a dialog for each while the scanner does it, and when it was last done, which
// stands in the host's KVT.INI.
#pragma once

#include <array>

#include "options/ferret/records.h"
#include "platform/system/time.h"

enum class Service { Cleaning, Calibration };

struct ServiceHistory {
    SYSTEMTIME last{.wYear = 2000, .wMonth = 1, .wDay = 1};
    LONG lastSeconds = 0;
    LONG allSeconds = 0;
    LONG times = 0;
};

class Maintenance {
  public:
    Maintenance(const HostRecords& records, ebvLog& log) : records_(records), log_(log) {}

    void ReadHistories();
    const ServiceHistory& History(Service service) const {
        return histories_[static_cast<std::size_t>(service)];
    }
    void Note(Service service, LONG seconds);  // that it has been done just now

    bool Has(Service service) const;
    void Run(Service service, HWND owner);
    std::string TellLast(Service service) const;
    std::string TellLastTime(Service service) const;

  private:
    const HostRecords& records_;
    ebvLog& log_;
    std::array<ServiceHistory, 2> histories_;
};
