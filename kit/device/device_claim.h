// A scanner that one driver has for itself: others who know the name keep away from it, in this program and
// in others.
//
//     if (DeviceClaim::IsTaken("HvtwainMutex0100")) throw inUse;
//     claim = DeviceClaim("HvtwainMutex0100");
//     if (!claim.IsHeldWithin(1000)) throw inUse;
//
// Where the name alone is the claim, whoever made it first has the scanner:
//
//     claim = DeviceClaim("OspreyScanner");
//     if (!claim.IsFirst()) throw inUse;
#pragma once

#include <string>
#include <utility>

#include "kit/device/device.h"
#include "platform/system/errors.h"
#include "platform/system/sync.h"

class DeviceClaim {
  public:
    DeviceClaim() = default;
    explicit DeviceClaim(const char* name) {
        SetLastError(0);
        mutex_ = CreateMutex(nullptr, FALSE, name);
        isFirst_ = GetLastError() != ERROR_ALREADY_EXISTS;
    }
    DeviceClaim(DeviceClaim&& other) noexcept
        : mutex_(std::exchange(other.mutex_, 0)),
          isHeld_(std::exchange(other.isHeld_, false)),
          isFirst_(std::exchange(other.isFirst_, false)) {}
    DeviceClaim& operator=(DeviceClaim other) noexcept {
        std::swap(mutex_, other.mutex_);
        std::swap(isHeld_, other.isHeld_);
        std::swap(isFirst_, other.isFirst_);
        return *this;
    }
    ~DeviceClaim() {
        if (isHeld_) ReleaseMutex(mutex_);
        if (mutex_) CloseHandle(mutex_);
    }

    static bool IsTaken(const char* name) {
        const HANDLE mutex = OpenMutex(SYNCHRONIZE, FALSE, name);
        if (mutex) CloseHandle(mutex);
        return mutex != 0;
    }

    explicit operator bool() const { return mutex_ != 0; }

    // Nobody had the name when this claim was made. Where names can't be shared (a full disk), nobody has any.
    bool IsFirst() const { return isFirst_; }

    bool IsHeldWithin(int milliseconds) {
        const DWORD end = WaitForSingleObject(mutex_, static_cast<DWORD>(milliseconds));
        isHeld_ =
            isHeld_ || end == WAIT_OBJECT_0 || end == WAIT_ABANDONED;  // whoever had it before may have died
        return isHeld_;
    }

  private:
    HANDLE mutex_ = 0;
    bool isHeld_ = false;
    bool isFirst_ = false;
};

// For calls that wait for each other, in whatever program. Where names can't be shared, those of this program do.
inline HANDLE CreateSharedMutex(const char* name) {
    const HANDLE shared = CreateMutex(nullptr, FALSE, name);
    return shared ? shared : CreateMutex(nullptr, FALSE, nullptr);
}

// The kit's own claim, for each scan and each start: two at once would take each other's pages. Where names can't be shared
// (a full disk), it does without.
inline DeviceClaim ClaimPlace(const SDKDevC& device) {
    constexpr int patience = 1000;  // milliseconds, for the end of somebody else's scan
    const std::string place = device.Place();
    if (place.empty()) return {};
    DeviceClaim claim(("Scan " + place).c_str());
    if (claim && !claim.IsHeldWithin(patience)) throw error::DriverBusy;
    return claim;
}
