#include "installer/setup/packages/folder_lock.h"

#include <sys/file.h>

#include <cerrno>

#include "platform/system/paths.h"

namespace installer {

static bool Lock(int folder, int operation) {
    while (flock(folder, operation) != 0) {
        if (errno != EINTR) return false;
    }
    return true;
}

FolderLock::FolderLock(const std::string& folder, Mode mode)
    : folder_(open(LinuxPath(folder).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)),
      isHeld_(Lock(folder_, mode == Wait ? LOCK_EX : LOCK_EX | LOCK_NB)) {}

}  // namespace installer
