// Whoever puts the paper in starts the scan at the scanner: by its key, or just by the paper.
#include "drivers/jacana/driver.h"
#include "platform/system/time.h"

using namespace jacana;

bool JacanaDriverC::SeesPaper() {
    ReadStatus status;
    device_.ReadData(FeederStatus, status);
    if (device_.MissingBytes() > 0) throw error::TransportFailed;  // no answer isn't "no paper"
    // An open cover matters only when paper is in. Over an empty feeder it just means "no paper",
    // and the wait goes on.
    if (status.ADFCover && status.Paper) throw error::CoverOpen;
    return status.Paper;
}

int JacanaDriverC::NobodyStarts() {
    return GetTagLong("UseStartButton") == start_mode::Automatic ? error::NoPaperInTime : error::NoStartKey;
}

void JacanaDriverC::WaitForStartKey(int inVain) {
    if (startKeySeen_) return;
    constexpr DWORD longest = 30'000;  // milliseconds
    const bool takesPaper = GetTagLong("UseStartButton") == start_mode::Automatic;
    for (const Deadline deadline(longest);; WaitAMoment()) {
        ReadKeyStatus keys;
        device_.ReadData(KeyStatus, keys);
        // Cancel is looked at before start, so it wins if both are down. Where the caller passed
        // NoPage, HasStartKey turns it into false.
        if (keys.CancelKey) throw inVain == error::NoPage ? inVain : error::CancelKey;
        // The feeder is asked only if the start key is up and paper alone may start the scan.
        startKeySeen_ = keys.StartKey || (takesPaper && SeesPaper());
        if (startKeySeen_) return;
        // Comes last, so that the keys are read at least once.
        if (deadline.Passed()) throw inVain;
    }
}

bool JacanaDriverC::HasStartKey(int inVain) {
    try {
        WaitForStartKey(inVain);
        return true;
    } catch (int code) {
        if (code != error::NoPage) throw;
        return false;
    }
}
