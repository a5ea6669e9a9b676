// What a settings file says, taken apart once and again only after somebody, in whatever process, has written
// it.
#pragma once

#include <sys/stat.h>

#include <ctime>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "platform/system/files.h"

// A look at a file tells whether it was written since. A file that was written just before the look doesn't
// count as known: the clock that stamps it may not have ticked between two writes.
class FileStamp {
  public:
    FileStamp() = default;
    explicit FileStamp(const std::string& linuxPath) {
        struct stat info {};
        if (stat(linuxPath.c_str(), &info) != 0) return;
        constexpr std::int64_t TICK = 20'000'000;
        timespec now{};
        clock_gettime(CLOCK_REALTIME, &now);
        exists_ = true;
        file_ = info.st_ino;
        size_ = info.st_size;
        written_ = Nanoseconds(info.st_mtim);
        changed_ = Nanoseconds(info.st_ctim);
        settled_ = Nanoseconds(now) - std::max(written_, changed_) > TICK;
    }

    bool Exists() const { return exists_; }
    bool Shows(const FileStamp& later) const {
        return exists_ == later.exists_ && (settled_ || !exists_) && file_ == later.file_ &&
               size_ == later.size_ && written_ == later.written_ && changed_ == later.changed_;
    }

  private:
    static std::int64_t Nanoseconds(const timespec& time) {
        return time.tv_sec * 1'000'000'000 + time.tv_nsec;
    }

    bool exists_ = false;
    bool settled_ = false;
    ino_t file_ = 0;
    off_t size_ = 0;
    std::int64_t written_ = 0;
    std::int64_t changed_ = 0;
};

// Keeps a damaged file under another name, for whoever can mend it, and says so. Under the file's lock; false
// when it can't be moved.
bool SetAside(const std::string& linuxPath, const std::string& fault);

template <typename Content>
class CachedFile {
  public:
    explicit CachedFile(std::string linuxPath) : path_(std::move(linuxPath)) {}

    // `parse` gets the file's text, or no value when there is no file. Null when the file can't be read.
    std::shared_ptr<const Content> Read(const auto& parse) {
        const std::lock_guard guard(lock_);
        const FileStamp now(path_);
        if (content_ && stamp_.Shows(now)) return content_;
        const std::optional<std::string> text = ReadWholeFile(path_);
        if (!text && FileStamp(path_).Exists()) return nullptr;
        content_ = std::make_shared<const Content>(parse(text));
        stamp_ = now;
        return content_;
    }

  private:
    const std::string path_;
    std::mutex lock_;
    FileStamp stamp_;
    std::shared_ptr<const Content> content_;
};
