/*
 * Holds a claim named after the scanner's place from one scan to the next, and lets a thread give
 * it up when nobody comes back in time. Hold and Release first empty resting_, which asks that
 * thread to stop and joins it, so that claim_ is theirs alone afterwards.
 */
#include "kit/driver/stack_claim.h"

#include <chrono>
#include <condition_variable>
#include <mutex>

#include "platform/system/time.h"

void StackClaim::Hold(const SDKDevC& device) {
    constexpr int patience = 1000, pause = 20;  // milliseconds
    resting_ = {};
    const std::string place = device.Place();
    if (claim_ || place.empty()) return;
    const std::string name = "Stack " + place;
    for (const Deadline deadline(patience);; Sleep(pause)) {
        DeviceClaim claim(name.c_str());
        if (claim.IsFirst()) {
            claim_ = std::move(claim);
            return;
        }
        if (deadline.Passed()) throw error::DriverBusy;
    }
}

void StackClaim::Rest() {
    if (!claim_) return;
    resting_ = std::jthread([this](const std::stop_token& isWanted) {
        constexpr int longest = 5000;  // milliseconds
        std::mutex lock;
        std::unique_lock guard(lock);
        const std::chrono::nanoseconds time(testclock::RealNanoseconds(longest));
        // The predicate is never true, so only a stop or the time ends the wait, and only the time
        // drops the claim.
        std::condition_variable_any().wait_for(guard, isWanted, time, [] { return false; });
        if (!isWanted.stop_requested()) claim_ = {};
    });
}

void StackClaim::Release() {
    resting_ = {};
    claim_ = {};
}
