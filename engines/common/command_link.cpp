/*
 * Builds the commands for typed reads and sends, which go out through the Run that each engine
 * supplies, and deals with answers that come short. Transfer is for engines that talk to a device
 * file: it waits in short steps, and between them GoesOn decides whether the command may last. A
 * Brief, as HasPaper holds one, shortens that wait through counters that GoesOn looks at.
 */
#include "engines/common/command_link.h"

#include <new>

#include "platform/system/errors.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"

namespace {

constexpr int shortRead = 157;  // an error

}  // namespace

thread_local std::atomic<int> CommandLink::briefsOfThread_ = 0;

std::vector<std::uint8_t> CommandLink::Read(int type, std::size_t length, std::optional<int> qualifier) {
    std::vector<std::uint8_t> data(length);
    if (length != 0)
        Read(engine::ReadCDB(static_cast<engine::Read>(type), length, qualifier.value_or(readQualifier_)),
             data);
    return data;
}

void CommandLink::Send(int type, std::span<const std::uint8_t> data, int qualifier) {
    std::vector<std::uint8_t> copy(data.begin(), data.end());
    Write(engine::SendCDB(static_cast<engine::Send>(type), copy.size(), qualifier), copy);
}

// Only the first formatBytes_ bytes are filled; the rest of the block stays as the caller left it.
void CommandLink::ReadFormat(engine::CalibrationFormat& format, engine::Read type) {
    Read(engine::ReadCDB(type, formatBytes_, readQualifier_), format.Span().first(formatBytes_));
}

std::vector<std::uint8_t> CommandLink::ReadLines(std::size_t lineBytes, std::size_t length, bool& hasEnded) {
    if (hasEnded) return {};
    std::vector<std::uint8_t> lines(length);
    try {
        Read(engine::ReadCDB(engine::Read::Image, length, readQualifier_), lines);
        if (MissingBytes() != 0) throw EngineError{shortRead};
    } catch (const EngineError& error) {
        if (error.number != engine::PageHasEnded) throw;
        hasEnded = true;
        // Cuts off a line that came in part: of 1000 bytes 350 are missing, so with lines of 300
        // bytes 650 / 300 = 2 lines stay, 600 bytes.
        lines.resize((length - MissingBytes()) / lineBytes * lineBytes);
    }
    return lines;
}

// Sheets that are pushed in or move up let go of its sensor for a moment: "none" is believed when it's said twice. Behind
// the last sheet both the engine and its program ask, and only the first one waits.
bool CommandLink::HasPaper() {
    constexpr DWORD longestBounce = 200, soon = 1000;  // milliseconds
    const Brief brief;
    const auto ask = [&] {
        std::uint8_t paper[1] = {};
        Read(engine::MediaCheckCDB(), paper);
        if (MissingBytes() != 0) throw EngineError{shortRead};
        return paper[0] != 0;
    };
    if (ask()) {
        isEmpty_.reset();
        return true;
    }
    // A "none" that was said twice holds for a second, so the next caller asks once and goes
    // without the pause.
    if (isEmpty_ && !isEmpty_->Passed()) return false;
    Sleep(longestBounce);
    if (ask()) return true;
    isEmpty_.emplace(soon);
    return false;
}

bool CommandLink::GoesOn(DWORD waited) const {
    constexpr DWORD longestBrief = 5000;  // milliseconds
    auto* const ask = goesOn.load();
    const bool isBrief = briefs_ != 0 || briefsOfThread_ != 0;
    if (isBrief && waited >= longestBrief) return false;
    // Set before the program is asked, so that its calls into the engine from there are refused as
    // busy.
    const EngineCalls::Asking asking;
    return !ask || ask(waited);
}

BOOL CommandLink::Transfer(HANDLE file, DWORD& done, const std::function<BOOL(OVERLAPPED* transfer)>& begin,
                           DWORD longest) const {
    constexpr DWORD pause = 100;  // milliseconds
    OVERLAPPED transfer;
    transfer.hEvent = CreateEvent(nullptr, TRUE, FALSE, nullptr);
    if (!transfer.hEvent) throw std::bad_alloc();
    const DWORD start = GetTickCount();
    const bool hasBegun = begin(&transfer) || GetLastError() == ERROR_IO_PENDING;
    while (hasBegun && WaitForSingleObject(transfer.hEvent, pause) == WAIT_TIMEOUT) {
        const DWORD waited = GetTickCount() - start;
        // The loop goes on after a cancel: `transfer` and its event are in use until the system
        // reports the end, and leaving earlier would let it write into a dead stack frame.
        if (waited >= longest || !GoesOn(waited)) CancelIo(file);
    }
    const BOOL isDone = hasBegun && GetOverlappedResult(file, &transfer, &done, TRUE);
    CloseHandle(transfer.hEvent);
    return isDone;
}
