// A folder that one process at a time has to itself, until it lets go or ends in whatever way.
#pragma once

#include <cerrno>
#include <string>

#include "platform/system/descriptor.h"

namespace installer {

class FolderLock {
  public:
    explicit FolderLock(const std::string& folder);

    bool IsHeld() const { return error_ == 0; }
    bool IsTaken() const {
        return error_ == EWOULDBLOCK;
    }  // by another process; some file systems have no locks

  private:
    const Descriptor folder_;
    const int error_;
};

}  // namespace installer
