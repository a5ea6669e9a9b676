// A driver whose settings name a language of its own.
#pragma once

#include "platform/types.h"

// The runtime speaks it while one of the drivers is open, then the program's again.
class DriverLanguage {
  public:
    explicit DriverLanguage(LANGID language);
    ~DriverLanguage();
    DriverLanguage(const DriverLanguage&) = delete;
    DriverLanguage& operator=(const DriverLanguage&) = delete;
};
