#include "drivers/wendrel/device.h"

#include <algorithm>
#include <mutex>

#include "kit/module/catch_error.h"
#include "platform/system/sync.h"
#include "platform/system/text.h"
#include "platform/system/time.h"

using namespace wendrel;

void WendrelDeviceC::SetConnection(const std::string& text) {
    isNetwork_ = ToLower(text).starts_with("net");
    SDKSTIPassthroughC::SetConnection(text);
}

bool WendrelDeviceC::AcceptsDevice(const std::string& name) {
    const auto isName = [&](std::string_view own) {
        if (!own.ends_with('*')) return EqualNoCase(name, own);
        own.remove_suffix(1);
        return EqualNoCase(std::string_view(name).substr(0, own.size()), own);
    };
    return std::ranges::any_of(
        habits_.models, [&](const ScannerModel& model) { return std::ranges::any_of(model.names, isName); });
}

// Dialogs don't wait for ever when the scanner is held by somebody else.
void WendrelDeviceC::Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                             Direction direction, std::shared_ptr<void> owner) {
    std::unique_lock turn(CommandLock(), std::defer_lock);
    if (!IsNoDevice() && !turn.try_lock()) {
        const std::lock_guard next(waiting_);
        // The thread sanitizer doesn't know the lock behind try_lock_for, and the clock of try_lock_until can be set.
        for (const Deadline limit(5000); !turn.try_lock(); Sleep(1))
            if (limit.Passed()) throw error::DeviceHeld;
    }
    SDKSTIPassthroughC::Execute(command, data, direction, std::move(owner));
}

// ---- Commands that need patience

template <typename Work>
static void NoticingLostConnections(Work work) {
    const int code = CatchError(work);
    if (code != 0) throw code == error::NoSense ? error::ConnectionLost : code;
}

void WendrelDeviceC::WaitUntilReady() {
    const auto ask = [&] { AwaitReady(); };
    CatchError(ask);  // it may only tell what happened since the last time
    NoticingLostConnections([&] {
        AskUntilReady({.sleeps = {error::ScannerNotReady},
                       .milliseconds = 60'000,
                       .news = {error::PowerOn, error::Unknown},
                       .pause = 50},
                      ask);
    });
}

void WendrelDeviceC::ReadAttentively(const SDKCmdC& command, SDKCmdC& data) {
    NoticingLostConnections([&] {
        AskUntilReady({.news = {error::PowerOn}, .pause = 0}, [&] { SendCmdReadBlock(command, data); });
    });
    // No answer is neither "no paper" nor "has nothing of all that".
    if (MissingBytes() >= data.GetLength()) throw error::TransportFailed;
}

bool WendrelDeviceC::HasDocument() {
    PaperSizeData paper;
    ReadAttentively(ReadDataCDB(PaperSize, paper.GetLength()), paper);
    return paper.DExist;
}

void WendrelDeviceC::ForgetWindows() {
    SendCmd(SetWindowCDB());
}

// ---- Reading

WendrelDeviceC::Piece WendrelDeviceC::ReadImage(int page, int window, std::span<std::uint8_t> buffer,
                                                std::shared_ptr<void> owner) {
    { const std::lock_guard afterOthers(waiting_); }  // or one read after the other leaves them no moment
    const std::lock_guard alone(CommandLock());       // until it is known how much has come
    try {
        SendCmdRead(ReadDataCDB(ImageData, buffer.size(), page, window), buffer, std::move(owner));
    } catch (int code) {
        const bool isShort = code == error::ShortRead || code == error::ShortAtEndOfMedium;
        const bool isMediumEnd = code == error::EndOfMedium || code == error::ShortAtEndOfMedium;
        if (!isShort && !isMediumEnd) throw;
        return {buffer.size() - std::min(residue_, buffer.size()), true, isMediumEnd};
    }
    return {ReceivedOf(buffer.size()), false, false};
}

std::size_t WendrelDeviceC::GetReadLength() {
    constexpr std::size_t usual = 64512, fast = 261120;
    return std::min(IsHighSpeed() ? fast : usual, GetMaxTransferLength());
}
