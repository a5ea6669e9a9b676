#include "platform/system/descriptor.h"

#include <unistd.h>

#include <cerrno>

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
