// A folder that one process at a time has to itself, until it lets go or ends in whatever way.
#pragma once

#include <string>

#include "platform/system/descriptor.h"

namespace installer {

class FolderLock {
  public:
    enum Mode { Wait, Try };
    explicit FolderLock(const std::string& folder, Mode mode = Wait);

    bool IsHeld() const { return isHeld_; }

  private:
    const Descriptor folder_;
    const bool isHeld_;
};

}  // namespace installer
