#include "platform/system/devices.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <thread>

#include "platform/system/errors.h"
#include "platform/system/lasting.h"
#include "platform/system/open_file.h"
#include "platform/system/paths.h"
#include "platform/system/sync.h"
#include "platform/system/text.h"

namespace {

struct DeviceTable {
    std::mutex lock;
    std::map<std::string, DeviceOpener, LessNoCase> openers;
};

DeviceTable& Table() {
    static Lasting<DeviceTable> table;
    return *table;
}

// One handle of a device. Overlapped transfers run on a thread of its own, which starts with the first of
// them.
class DeviceHandle final : public OpenFile {
  public:
    DeviceHandle(std::shared_ptr<Device> device, Descriptor claim, bool overlapped)
        : claim_(std::move(claim)), device_(std::move(device)), overlapped_(overlapped) {}

    ~DeviceHandle() override {
        Cancel();
        {
            const std::lock_guard guard(lock_);
            ends_ = true;
        }
        changed_.notify_all();
        if (worker_.joinable()) worker_.join();
    }

    DWORD Read(std::span<std::byte> buffer, DWORD& done, OVERLAPPED* overlapped) override {
        return Do([=, this] { return device_->Read(buffer); }, done, overlapped);
    }
    DWORD Write(std::span<const std::byte> data, DWORD& done, OVERLAPPED* overlapped) override {
        return Do([=, this] { return device_->Write(data); }, done, overlapped);
    }
    DWORD Control(DWORD code, std::span<const std::byte> input, std::span<std::byte> output, DWORD& done,
                  OVERLAPPED* overlapped) override {
        if (device_->IsCancel(code)) {
            const DWORD error = Cancel();
            if (overlapped) EndTransfer(*overlapped, error, 0);
            return error;
        }
        return Do([=, this] { return device_->Control(code, input, output); }, done, overlapped);
    }

    DWORD Cancel() override {
        std::unique_lock guard(lock_);
        std::deque<Transfer> waiting;
        waiting.swap(waiting_);
        for (const Transfer& transfer : waiting)
            EndTransfer(*transfer.overlapped, ERROR_OPERATION_ABORTED, 0);
        // The device may just be about to begin, so it's told until it has stopped.
        while (busy_) {
            guard.unlock();
            device_->Cancel();
            guard.lock();
            changed_.wait_for(guard, std::chrono::milliseconds(5), [this] { return !busy_; });
        }
        return 0;
    }

  private:
    using Action = std::function<Device::Result()>;
    struct Transfer {
        Action action;
        OVERLAPPED* overlapped;
    };

    DWORD Do(Action action, DWORD& done, OVERLAPPED* overlapped) {
        if (!overlapped || !overlapped_) {
            const std::lock_guard guard(deviceLock_);
            const Device::Result result = action();
            done = result.count;
            if (overlapped) EndTransfer(*overlapped, result.error, result.count);
            return result.error;
        }
        if (overlapped->hEvent) ResetEvent(overlapped->hEvent);
        std::atomic_ref(overlapped->Internal) = ERROR_IO_PENDING;
        {
            const std::lock_guard guard(lock_);
            waiting_.push_back({std::move(action), overlapped});
            if (!worker_.joinable()) worker_ = std::thread(&DeviceHandle::Work, this);
        }
        changed_.notify_all();
        return ERROR_IO_PENDING;
    }

    void Work() {
        std::unique_lock guard(lock_);
        for (;;) {
            changed_.wait(guard, [this] { return ends_ || !waiting_.empty(); });
            if (ends_) return;
            const Transfer transfer = std::move(waiting_.front());
            waiting_.pop_front();
            busy_ = true;
            guard.unlock();
            Device::Result result;
            {
                const std::lock_guard deviceGuard(deviceLock_);
                result = transfer.action();
            }
            guard.lock();
            EndTransfer(*transfer.overlapped, result.error, result.count);
            busy_ = false;
            changed_.notify_all();
        }
    }

    const Descriptor claim_;
    const std::shared_ptr<Device> device_;
    const bool overlapped_;
    std::mutex deviceLock_;
    std::mutex lock_;
    std::condition_variable changed_;
    std::deque<Transfer> waiting_;
    bool busy_ = false;
    bool ends_ = false;
    std::thread worker_;
};

// Devices have no file of their own, so a file of their name is what openers claim. Where there can't be any, as where all can
// only be read, nobody is kept away.
Descriptor ClaimDevice(const std::string& name, DWORD share) {
    const std::string folder = RootFolder() + "/devices";
    const bool hasFolder = mkdir(folder.c_str(), 0700) == 0 || errno == EEXIST;
    std::string file = ToLower(name);
    std::ranges::replace(file, '/', '-');
    Descriptor claim(open((folder + "/" + file).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    if (claim < 0 && (!hasFolder || errno == EROFS))
        return Descriptor(memfd_create(file.c_str(), MFD_CLOEXEC));
    if (claim < 0) return FailWithErrno(errno), Descriptor();
    if (!LockByte(claim, share == 0 ? F_WRLCK : F_RDLCK, 0))
        return Fail(ERROR_SHARING_VIOLATION), Descriptor();
    return claim;
}

}  // namespace

Device::Result Device::Read(std::span<std::byte>) {
    return {.error = ERROR_INVALID_FUNCTION};
}

Device::Result Device::Write(std::span<const std::byte>) {
    return {.error = ERROR_INVALID_FUNCTION};
}

Device::Result Device::Control(DWORD, std::span<const std::byte>, std::span<std::byte>) {
    return {.error = ERROR_INVALID_FUNCTION};
}

void RegisterDevice(const std::string& name, DeviceOpener opener) {
    const std::lock_guard guard(Table().lock);
    Table().openers[name] = std::move(opener);
}

std::shared_ptr<OpenFile> OpenDevice(const std::string& name, DWORD share, DWORD flags) {
    DeviceOpener opener;
    {
        const std::lock_guard guard(Table().lock);
        const auto found = Table().openers.find(name);
        if (found == Table().openers.end()) return Fail(ERROR_FILE_NOT_FOUND), nullptr;
        opener = found->second;
    }
    auto claim = ClaimDevice(name, share);
    if (claim < 0) return nullptr;
    auto device = opener();
    if (!device) return nullptr;
    return std::make_shared<DeviceHandle>(std::move(device), std::move(claim), flags & FILE_FLAG_OVERLAPPED);
}

BOOL GetOverlappedResult(HANDLE, OVERLAPPED* overlapped, DWORD* done, BOOL wait) {
    const std::atomic_ref state(overlapped->Internal);
    while (state == ERROR_IO_PENDING) {
        if (!wait) return Fail(ERROR_IO_INCOMPLETE);
        Sleep(1);
    }
    *done = static_cast<DWORD>(overlapped->InternalHigh);
    return state == 0 ? TRUE : Fail(static_cast<DWORD>(state));
}
