// The pages that were left out of the last stack, for people to read: "-R4826_OSKA_SkipLog.txt" in the scanner's folder.
// They were blank, or control sheets.
#pragma once

#include <string>
#include <vector>

#include "platform/system/files.h"

class SkipLog {
  public:
    SkipLog() = default;
    SkipLog(const std::string& folder, const std::string& scanner);  // begins anew; throws error::LogFailed

    explicit operator bool() const { return file_ != nullptr; }

    // Without a file nothing happens.
    void Add(int sheet, bool isFront);  // throws error::LogFailed
    void End();

    struct Page {
        int sheet;
        bool isFront;
    };
    const std::vector<Page>& GetPages() const { return pages_; }

  private:
    Stream file_;
    std::vector<Page> pages_;
};
