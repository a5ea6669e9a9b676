#include "engines/common/command_link.h"

#include <new>

#include "platform/system/errors.h"
#include "platform/system/sync.h"
#include "platform/system/time.h"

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

void CommandLink::ReadFormat(engine::CalibrationFormat& format, engine::Read type) {
    Read(engine::ReadCDB(type, formatBytes_, readQualifier_), format.Span().first(formatBytes_));
}

bool CommandLink::GoesOn(DWORD waited) const {
    constexpr DWORD longestBrief = 5000;  // milliseconds
    auto* const ask = goesOn.load();
    const bool isBrief = briefs_ != 0 || briefsOfThread_ != 0;
    return (!isBrief || waited < longestBrief) && (!ask || ask(waited));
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
        if (waited >= longest || !GoesOn(waited)) CancelIo(file);
    }
    const BOOL isDone = hasBegun && GetOverlappedResult(file, &transfer, &done, TRUE);
    CloseHandle(transfer.hEvent);
    return isDone;
}
