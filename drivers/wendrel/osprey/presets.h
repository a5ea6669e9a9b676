// Settings that the user has saved under names: "UI_0001.ini" and so on in the scanner's folder. Gaps are closed; one that stays
// hides nothing.
#pragma once

#include <string>
#include <vector>

#include "platform/system/files.h"

class SDKDriverBaseC;

class PresetList {
  public:
    static constexpr int mostPresets = 50;

    void Open(const std::string& folder);  // finds what is there
    const std::vector<std::string>& Names() const { return names_; }
    int Find(std::string_view name) const;  // its number, from 1 on; 0: there is none

    // Each throws error::WriteFailed when the disk doesn't let it.
    int Save(SDKDriverBaseC& driver,
             const std::string& name);  // in place of one with that name; answers its number
    void Delete(int number);            // those behind it move up

    int Load(SDKDriverBaseC& driver, int number);  // answers its number now; 0: it is gone
    std::string FileOf(int number) const;

  private:
    class Change {  // keeps other programs out, and knows what they have done before
      public:
        explicit Change(PresetList& list);

      private:
        const FileLock lock_;
    };

    std::string PathOf(int file) const;
    void CloseGaps();

    std::string folder_;
    std::vector<std::string> names_;
    std::vector<int> files_;  // their numbers
};
