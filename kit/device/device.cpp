/*
 * Gives the base device its behaviour without a scanner: it offers "None" once a listing, reads
 * zeros, throws negative codes and counts uses under a lock that the same thread may take again.
 */
#include "kit/device/device.h"

#include <algorithm>

#include "platform/window/input.h"
#include "runtime/protocol.h"

bool SDKDevC::NextConnection(std::string& text, std::string& description) {
    if (noneOffered_) return false;
    noneOffered_ = true;
    text = "None";
    description = "n/a";
    return true;
}

bool SDKDevC::WantsSimulatedConnection() {
    // GetKeyState is negative while a key is held down.
    return GetKeyState(VK_SHIFT) < 0 && GetKeyState(VK_CONTROL) < 0;
}

int SDKDevC::Read(std::span<std::uint8_t> buffer) {
    std::ranges::fill(buffer, 0);
    return 0;
}

int SDKDevC::CheckStatus(int code, const CommandStatus*) {
    if (code < 0) throw code;
    return code;
}

void SDKDevC::LockedCall() {
    const std::lock_guard lock(deviceLock_);
    LockedWork();
    ++uses_;
}

void SDKDevC::ReleaseUse() {
    const std::lock_guard lock(deviceLock_);
    if (--uses_ == 0) LastUseReleased();
    if (uses_ < 0) throw error::UseCount;
}
