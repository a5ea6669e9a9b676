#include "platform/system/descriptor.h"

#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <thread>

namespace {

// Some services start programs without them. What anybody prints would stand in the first files that are opened then.
const bool hasStandardStreams = [] {
    int file = 0;
    do file = open("/dev/null", O_RDWR);
    while (file >= 0 && file <= STDERR_FILENO);
    if (file >= 0) close(file);
    return true;
}();

}  // namespace

Descriptor::~Descriptor() {
    if (number_ >= 0) close(number_);
}

bool LockByte(int file, short type, off_t byte, int command) {
    struct flock lock = {.l_type = type, .l_whence = SEEK_SET, .l_start = byte, .l_len = 1, .l_pid = 0};
    int result = 0;
    do result = fcntl(file, command, &lock);
    while (result != 0 && errno == EINTR);
    return command == F_OFD_GETLK ? result == 0 && lock.l_type == F_UNLCK : result == 0;
}

bool LockWholeFile(int file, int milliseconds) {
    constexpr int pause = 2;
    for (;; milliseconds -= pause) {
        if (flock(file, LOCK_EX | LOCK_NB) == 0) return true;
        if (errno == EINTR) continue;
        if (errno != EWOULDBLOCK || milliseconds <= 0) return false;
        // By the machine's own clock, which a test's doesn't move: other processes hold the lock.
        std::this_thread::sleep_for(std::chrono::milliseconds(pause));
    }
}

bool WriteAll(int file, std::span<const std::byte> data, DWORD* done) {
    while (!data.empty()) {
        const ssize_t count = write(file, data.data(), data.size());
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return false;
        if (done) *done += static_cast<DWORD>(count);
        data = data.subspan(static_cast<std::size_t>(count));
    }
    return true;
}
