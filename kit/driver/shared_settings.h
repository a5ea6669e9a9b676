// The scanner's own section of setscan.ini, which all programs of the user share. Several may have the driver open at a
// time: each writes only what it has changed itself, so that none puts back what another one has set or counted.
#pragma once

#include <map>
#include <mutex>
#include <string>

#include "kit/settings/setting.h"
#include "platform/system/ini.h"

class SDKDriverBaseC;

class SharedSettings {
  public:
    explicit SharedSettings(SDKDriverBaseC& driver) : driver_(driver) {}

    void NoteRead();  // all settings have just been read from there
    void Write();     // throws error::WriteFailed

    void Forget();  // the driver begins anew, maybe with another scanner, which has a section of its own
    // The counters of sheets go on where the last program left them, unless this one has set another number since.
    void RecallCounters();

    // At once, for whoever scans next. From any thread.
    void Keep(SDKTagBaseC& tag);
    void EnsureKept();  // throws error::WriteFailed when that didn't work, and still doesn't

  private:
    using Texts = std::map<std::string, std::string>;  // by key

    void ForAll(const SDKTagBaseC::Writer& write);
    bool Store(const IniValues& values);
    Texts& Unwritten();

    SDKDriverBaseC& driver_;
    std::mutex lock_;
    Texts known_;                             // as this program has last read or written them
    std::map<std::string, Texts> unwritten_;  // by section: the latest that Keep couldn't write
};
