#include "drivers/ruvudaz/device.h"

#include <algorithm>
#include <charconv>

#include "runtime/protocol.h"

using namespace ruvudaz;

bool RuvudazDeviceC::AcceptsDevice(const std::string& name) {
    const auto isBeginning = [&](std::string_view own) { return name.starts_with(own); };
    return std::ranges::any_of(habits_.models, isBeginning, &ScannerModel::name);
}

// A letter and a number behind it, which counts on from 0 with each letter.
int FirmwareLevel(std::string_view revision) {
    if (revision.size() < 4 || revision[1] < 'A' || revision[1] > 'Z') return 0;
    int number = 0;
    std::from_chars(revision.data() + 2, revision.data() + revision.size(), number);
    return (revision[1] - 'A') << 8 | number;
}

// ---- Commands that need patience

void RuvudazDeviceC::WaitUntilReady(bool alsoWarm) {
    try {
        AskUntilReady({.news = {error::NotReady, error::UnitAttention}, .attempts = 3},
                      [&] { alsoWarm ? AwaitReady() : SendCmd(TestUnitReadyCDB()); });
    } catch (int code) {
        if (code != error::NotReady) throw;  // the lamp may still be cold
    }
}

void RuvudazDeviceC::Reserve() {
    SendCmd(ReserveUnitCDB());
    isReserved_ = true;
}

void RuvudazDeviceC::Release() {
    if (isReserved_.exchange(false)) SendCmd(ReleaseUnitCDB());
}

void RuvudazDeviceC::Diagnose(std::string_view text, SDKCmdC& answer) {
    Diagnose({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}, answer.Span());
}

void RuvudazDeviceC::Diagnose(std::span<const std::uint8_t> question, std::span<std::uint8_t> answer) {
    const TimeoutScope patient(*this, 30000);
    SendCmdWrite(SendDiagCDB(), question);
    SendCmdRead(ReceiveDiagCDB(answer.size()), answer);
}

// ---- Reading

// A failure without a reason brought nothing, so the data is asked for once more.
RuvudazDeviceC::Piece RuvudazDeviceC::ReadImage(int side, std::span<std::uint8_t> buffer,
                                                std::shared_ptr<void> owner) {
    const std::lock_guard alone(CommandLock());  // until it is known how much has come
    const int failures = silentFailures_;
    try {
        SendCmdRead(ReadCDB(ImageData, buffer.size(), side), buffer, std::move(owner));
    } catch (int code) {
        if (code != error::ShortRead) throw;
        return {ReceivedOf(buffer.size()), true};
    }
    return {silentFailures_ == failures ? ReceivedOf(buffer.size()) : 0, false};
}

void RuvudazDeviceC::ReadStatus(HardwareStatus& status) {
    SendCmdReadBlock(GetHardwareStatusCDB(status.GetLength()), status);
}

int RuvudazDeviceC::GetImprinterStatus(std::uint8_t* ink) {
    if (!hasImprinter) return 0;
    HardwareStatus status;
    status.INKE = 1;  // of the connection "None"
    status.InkRemaining = 50;
    try {
        if (!IsNoDevice()) ReadStatus(status);
    } catch (int) {
        return 0;
    }
    if (ink) *ink = static_cast<std::uint8_t>(status.InkRemaining | status.INKE << 7);
    return status.ErrorCode;
}

void RuvudazDeviceC::SelectMode(const ModePage& page) {
    SendCmdWriteBlock(ModeSelectCDB(page.GetLength()), page);
}
