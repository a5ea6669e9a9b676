// A device file that umockdev plays. What programs do with it goes to an OpenFile, one for each time that it is opened.
#pragma once

#include <umockdev.h>

#include <atomic>
#include <chrono>
#include <cstdint>
#include <cstring>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>

namespace sim {

// Bytes of the calling program. What is put there arrives when its call ends.
class CallerMemory {
  public:
    explicit CallerMemory(UMockdevIoctlData* memory) : memory_(memory, g_object_unref) {}  // takes it over

    std::span<const std::uint8_t> Bytes() const {
        return {memory_->data, static_cast<std::size_t>(memory_->data_len)};
    }
    std::uintptr_t Address() const { return memory_->client_addr; }  // there

    struct Gone {};  // with its program, which was killed in the middle of a call

    // What a pointer in it leads to.
    CallerMemory Pointed(std::size_t offset, std::size_t length) const {
        UMockdevIoctlData* const there = umockdev_ioctl_data_resolve(memory_.get(), offset, length, nullptr);
        if (!there) throw Gone();
        return CallerMemory(there);
    }
    void Point(std::size_t offset, const CallerMemory& there) const {
        umockdev_ioctl_data_set_ptr(memory_.get(), offset, there.memory_.get());
    }

    template <typename Value>
    Value Get(std::size_t offset = 0) const {
        Value value;
        std::memcpy(&value, Bytes().subspan(offset, sizeof value).data(), sizeof value);
        return value;
    }
    void PutBytes(std::size_t offset, std::span<const std::uint8_t> bytes) const {
        umockdev_ioctl_data_update(memory_.get(), offset, const_cast<guint8*>(bytes.data()),
                                   static_cast<int>(bytes.size()));
    }
    template <typename Value>
    void Put(std::size_t offset, Value value) const {
        PutBytes(offset, {reinterpret_cast<const std::uint8_t*>(&value), sizeof value});
    }

  private:
    std::shared_ptr<UMockdevIoctlData> memory_;
};

// How a call ends.
struct CallEnd {
    std::size_t result = 0;
    int error = 0;
};

class OpenFile {
  public:
    virtual ~OpenFile() = default;
    virtual CallEnd Control(unsigned long code, const CallerMemory& argument) = 0;
    // Nothing: bytes go to the file itself.
    virtual std::optional<CallEnd> Write(const CallerMemory&) { return {}; }
    virtual std::optional<CallEnd> Read(const CallerMemory&) { return {}; }

    std::shared_ptr<const std::atomic<bool>> isThere;  // the device: plugged in again, it is another one

  protected:
    // Of a call for something that isn't there yet: umockdev lets a program do one thing at a time.
    static constexpr std::chrono::milliseconds glance{2};
};

// There for as long as it lives. `devices` describe it and what it belongs to as umockdev_testbed_add_from_string wants it.
class DeviceFile {
  public:
    using Open = std::function<std::unique_ptr<OpenFile>()>;
    DeviceFile(UMockdevTestbed* kernel, std::string path, const std::string& devices, Open open);
    ~DeviceFile();
    DeviceFile(const DeviceFile&) = delete;
    DeviceFile& operator=(const DeviceFile&) = delete;

    const std::string& Path() const { return path_; }  // "/dev/sg0"

  private:
    UMockdevTestbed* const kernel_;
    const std::string path_;
    std::string place_;  // below /sys
    const std::shared_ptr<std::atomic<bool>> isThere_ = std::make_shared<std::atomic<bool>>(true);
};

}  // namespace sim
