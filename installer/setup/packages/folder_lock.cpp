/*
 * Opens the folder and tries for an exclusive flock without waiting, keeping errno if that fails.
 */
#include "installer/setup/packages/folder_lock.h"

#include <sys/file.h>

#include "platform/system/paths.h"

namespace installer {

FolderLock::FolderLock(const std::string& folder)
    : folder_(open(LinuxPath(folder).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)),
      error_(flock(folder_, LOCK_EX | LOCK_NB) == 0 ? 0 : errno) {}

}  // namespace installer
