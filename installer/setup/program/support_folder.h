// Where a run unpacks its data: the first free "kze1", "kze2" ... in the user's temporary folder. It goes
// when the run is over, and with it those of runs that were killed.
#pragma once

#include <optional>
#include <string>

#include "installer/setup/packages/folder_lock.h"

namespace installer {

class SupportFolder {
  public:
    explicit SupportFolder(const std::string& temporaryFolder);
    ~SupportFolder();
    SupportFolder(const SupportFolder&) = delete;
    SupportFolder& operator=(const SupportFolder&) = delete;

    const std::string& Path() const { return path_; }

  private:
    const std::string start_;  // of all such folders' paths
    std::string path_;
    std::optional<FolderLock> lock_;  // tells others that it is in use
};

}  // namespace installer
