// The scanner's own section of setscan.ini, which all programs of the user share. Several may have the driver open at a
// time: each writes only what it has changed itself, so that none puts back what another one has set.
#pragma once

#include <map>
#include <set>
#include <string>

class SDKDriverBaseC;

class SharedSettings {
  public:
    explicit SharedSettings(SDKDriverBaseC& driver) : driver_(driver) {}

    void NoteRead();  // all settings have just been read from there
    void Write();     // throws error::WriteFailed
    void Forget();    // the driver begins anew, maybe with another scanner, which has a section of its own

  private:
    std::set<std::string> DoubleFeedKeys() const;

    SDKDriverBaseC& driver_;
    std::map<std::string, std::string> known_;  // by key, as this program has last read or written them
};
