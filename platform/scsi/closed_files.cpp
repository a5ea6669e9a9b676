/*
 * Remembers device files that this user wasn't allowed to open and builds a shell command that
 * hands the first of them over. The set is shared by the process, and both functions hold its lock
 * throughout.
 */
#include "platform/scsi/closed_files.h"

#include <cerrno>
#include <mutex>
#include <set>

#include "platform/system/descriptor.h"
#include "platform/system/lasting.h"
#include "platform/system/machine.h"

namespace {

struct ClosedFiles {
    std::mutex lock;
    std::set<std::string> paths;
};

ClosedFiles& State() {
    static Lasting<ClosedFiles> state;
    return *state;
}

// It may have been opened meanwhile, or be gone.
bool IsClosed(const std::string& path) {
    // Only a refusal for lack of rights counts; a path that fails otherwise is forgotten at the
    // next query.
    return Descriptor(open(path.c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC)) < 0 && errno == EACCES;
}

}  // namespace

void NoteClosedFile(const std::string& path) {
    const std::lock_guard lock(State().lock);
    State().paths.insert(path);
}

std::string CommandThatOpensScanner() {
    const std::lock_guard lock(State().lock);
    std::set<std::string>& paths = State().paths;
    std::erase_if(paths, [](const std::string& path) { return !IsClosed(path); });
    if (paths.empty()) return "";
    char user[257] = "";
    // Room for 256 characters and the terminating zero.
    DWORD size = sizeof user;
    GetUserName(user, &size);
    return std::string("sudo chown ") + user + " " + *paths.begin();
}
