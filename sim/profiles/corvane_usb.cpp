// Commands that come through a pipe, with their data behind them, and the answers on their way back.
#include <algorithm>
#include <utility>

#include "sim/profiles/corvane.h"

namespace sim {

namespace {

constexpr std::size_t longCommand = 10;

std::size_t LengthOf(int operation) {
    return operation < 0x20 ? 6 : longCommand;
}

std::size_t DataSent(const Fields& command) {
    constexpr int setWindow = 0x24, send = 0x2A;
    return command.Byte(0) == setWindow || command.Byte(0) == send
               ? static_cast<std::size_t>(command.ThreeBytes(6))
               : 0;
}

std::size_t DataWanted(const Fields& command) {
    constexpr int requestSense = 0x03, mediaCheck = 0x08, inquiry = 0x12, read = 0x28;
    switch (command.Byte(0)) {
        case requestSense:
        case mediaCheck:
        case inquiry: return static_cast<std::size_t>(command.Byte(4));
        case read: return static_cast<std::size_t>(command.ThreeBytes(6));
        default: return 0;
    }
}

}  // namespace

std::size_t CorvaneScanner::WriteRaw(std::span<const std::uint8_t> data, const Patience& patience) {
    const std::lock_guard lock(pipes_);
    pending_.insert(pending_.end(), data.begin(), data.end());
    while (!pending_.empty()) {
        const std::size_t length = model_.hasLongCommands ? longCommand : LengthOf(pending_[0]);
        if (pending_.size() < length) break;
        const std::size_t sent = DataSent(Fields(std::span(pending_).first(length)));
        if (pending_.size() < length + sent) break;
        std::vector<std::uint8_t> command(pending_.begin(),
                                          pending_.begin() + static_cast<std::ptrdiff_t>(length));
        const auto end = pending_.begin() + static_cast<std::ptrdiff_t>(length + sent);
        std::vector<std::uint8_t> bytes(pending_.begin() + static_cast<std::ptrdiff_t>(length), end);
        pending_.erase(pending_.begin(), end);
        command.resize(LengthOf(command[0]));
        Answer(command, bytes, patience.stop);
        if (answers_.empty() && status_ == gone) return 0;
    }
    return data.size();
}

void CorvaneScanner::Answer(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                            const std::stop_token& stop) {
    answers_.clear();
    std::vector<std::uint8_t> answer(DataWanted(Fields(command)));
    const bool sends = !data.empty();
    const ScsiTransfer transfer = sends            ? ScsiTransfer::ToScanner
                                  : answer.empty() ? ScsiTransfer::None
                                                   : ScsiTransfer::FromScanner;
    constexpr std::chrono::seconds patience(20);  // of the computer's USB driver
    const ScsiResult result = Execute({.bytes = command,
                                       .transfer = transfer,
                                       .data = sends ? data : std::span(answer),
                                       .timeout = patience,
                                       .stop = stop});
    status_ = result.aborted || result.adapterStatus ? gone : result.targetStatus;
    if (status_ == gone) return;
    answer.resize(sends ? 0 : result.transferred);
    if (transfer == ScsiTransfer::FromScanner) answers_.push_back(std::move(answer));
    if (model_.hasStatusByte) answers_.push_back({status_});
}

// A short packet ends a read, whatever comes behind it.
std::optional<std::size_t> CorvaneScanner::ReadRaw(std::span<std::uint8_t> data, const Patience&) {
    const std::lock_guard lock(pipes_);
    if (answers_.empty()) return {};
    std::vector<std::uint8_t>& answer = answers_.front();
    const std::size_t size = std::min(data.size(), answer.size());
    std::copy_n(answer.begin(), size, data.begin());
    answer.erase(answer.begin(), answer.begin() + static_cast<std::ptrdiff_t>(size));
    if (answer.empty()) answers_.pop_front();
    return size;
}

// How the last command ended. Those that say it behind the data tell of their buttons.
bool CorvaneScanner::ReadEvent(std::span<std::uint8_t, 8> event, const Patience& patience) {
    std::unique_lock lock(pipes_);
    event[0] = status_;
    if (!model_.hasStatusByte) return true;
    const auto longest = patience.timeout.count() > 0 ? patience.timeout : std::chrono::hours(1);
    if (!buttonPressed_.wait_for(lock, patience.stop, longest, [this] { return button_ != 0; })) return false;
    event[0] = std::exchange(button_, std::uint8_t{0});
    return true;
}

void CorvaneScanner::PressButton(int number) {
    const std::lock_guard lock(pipes_);
    button_ = static_cast<std::uint8_t>(number);
    buttonPressed_.notify_all();
}

}  // namespace sim
