/*
 * Holds bytes that are added in full and then taken back in order, in a vector or, for large
 * sizes, in a temporary file. Begin picks the store, and an invalid file_ means memory. With a
 * file, all Add calls must precede the first Take, since both share one file position.
 */
#include "engines/shrew/back_side.h"

#include <utility>

#include "engines/common/engine_call.h"
#include "platform/system/paths.h"

namespace {

enum Errors { DiskIsFull = 186, NoFile = 250 };
constexpr std::size_t mostInMemory = 8'388'607;

}  // namespace

void BackSide::Begin(std::size_t size) {
    Clear();
    // The announced size alone decides: 8,388,607 bytes stay in memory, 8,388,608 go to the file.
    if (size <= mostInMemory) return;
    path_ = TempFolder() + "\\RearPage.raw";
    file_ = CreateFile(path_.c_str(), GENERIC_READ | GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, 0, 0);
    if (file_ == INVALID_HANDLE_VALUE) throw EngineError{NoFile};
}

void BackSide::Add(std::span<const std::uint8_t> lines) {
    size_ += lines.size();
    if (file_ == INVALID_HANDLE_VALUE) {
        memory_.insert(memory_.end(), lines.begin(), lines.end());
        return;
    }
    DWORD written = 0;
    const auto size = static_cast<DWORD>(lines.size());
    if (!WriteFile(file_, lines.data(), size, &written, nullptr) || written != size)
        throw EngineError{DiskIsFull};
}

std::vector<std::uint8_t> BackSide::Take(std::size_t size) {
    // With 100 bytes added and 90 taken, asking for 64 returns 10, then empty vectors.
    size = std::min(size, size_ - taken_);
    std::vector<std::uint8_t> lines(size);
    if (file_ == INVALID_HANDLE_VALUE) {
        std::copy_n(memory_.begin() + static_cast<std::ptrdiff_t>(taken_), size, lines.begin());
    } else {
        // Writing left the position at the end.
        if (taken_ == 0) SetFilePointer(file_, 0, nullptr, FILE_BEGIN);
        DWORD read = 0;
        if (!ReadFile(file_, lines.data(), static_cast<DWORD>(size), &read, nullptr) || read != size)
            throw EngineError{NoFile};
    }
    taken_ += size;
    return lines;
}

void BackSide::Clear() {
    memory_ = {};
    size_ = taken_ = 0;
    if (file_ == INVALID_HANDLE_VALUE) return;
    // Opened without sharing, the file must be closed before it can be deleted.
    CloseHandle(std::exchange(file_, INVALID_HANDLE_VALUE));
    DeleteFile(path_.c_str());
}
