/*
 * Finds a SCSI scanner and carries commands to it, through a device file or through the ASPI
 * library. Run holds the lock and hands each command to RunOnce, which takes the device file when
 * one is open and ASPI otherwise. Both ways note in missing_ how much of a read didn't come, and
 * give the scanner's sense data to Judge, which leaves its numbers in report and throws unless the
 * command was carried out after all. OpenFile or LoadAspi has to succeed before a command can run,
 * and ASPI also needs the adapter and target that Choose or FindTarget sets.
 */
#include "engines/shrew/device.h"

#include "engines/common/ability.h"

#include <algorithm>
#include <string>

#include "platform/system/files.h"

namespace {

enum Errors { NoAspi = 128, NoScanner = 129, NoAdapters = 130, IsTaken = 162 };
constexpr DWORD longestWait = 12'000;  // milliseconds, for a command over ASPI

bool IsOurs(const engine::InquiryData& data) {
    constexpr int scanner = 6;
    const std::string_view product = data.Product.Text();
    return data.PeripheralDeviceType == scanner &&
           (product.starts_with("OSTREL s15") || product.starts_with("OSTREL s83"));
}

// The answer has a status in its second byte and the number of adapters in its lowest. Any status
// but Done counts as no adapters, and the limit of 4 keeps FindTarget's search to 28 addresses.
int CountAdapters(const OptionalLibrary& aspi) {
    constexpr int most = 4;
    const DWORD support = aspi.Find<decltype(GetASPI32SupportInfo)>("GetASPI32SupportInfo")();
    return (support >> 8 & 0xFF) == aspi::Done ? std::min<int>(support & 0xFF, most) : 0;
}

}  // namespace

// ---- Finding one

bool ShrewDevice::OpenFile() {
    constexpr int mostFiles = 50;
    if (isAspiChosen_) return false;
    if (file_ != INVALID_HANDLE_VALUE && !IsThere()) CloseFile();  // another one may have come in its place
    // Tries Scanner0 to Scanner50 and stops at the first that answers as one of ours. A file that
    // is still open and has passed the check above is kept, as the loop then doesn't start.
    for (int number = 0; file_ == INVALID_HANDLE_VALUE && number <= mostFiles; ++number) {
        const std::string path = "\\\\.\\Scanner" + std::to_string(number);
        // RunOnFile hands an OVERLAPPED to its transfers, which needs a file opened with this
        // flag.
        file_ = CreateFile(path.c_str(), GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE,
                           nullptr, OPEN_EXISTING, FILE_FLAG_OVERLAPPED, 0);
        if (file_ == INVALID_HANDLE_VALUE) continue;
        if (!IsThere()) CloseFile();
    }
    return file_ != INVALID_HANDLE_VALUE;
}

// Any EngineError counts as a no, be it a failed command or a device of another make, which
// Inquire refuses.
bool ShrewDevice::IsThere() {
    const Brief brief;
    try {
        engine::InquiryData data;
        Inquire(data);
        return true;
    } catch (const EngineError&) {
        return false;
    }
}

void ShrewDevice::CloseFile() {
    if (file_ != INVALID_HANDLE_VALUE) CloseHandle(std::exchange(file_, INVALID_HANDLE_VALUE));
}

// The members are set only after both checks, so a failed attempt leaves HasAspi false and the
// next call tries again. send_ points into the library, so aspi_ has to stay loaded for as long as
// send_ is used.
void ShrewDevice::LoadAspi() {
    if (aspi_) return;
    OptionalLibrary aspi("wnaspi32.dll", {"GetASPI32SupportInfo", "SendASPI32Command"});
    if (!aspi) throw EngineError{NoAspi};
    if (CountAdapters(aspi) == 0) throw EngineError{NoAdapters};
    send_ = aspi.Find<decltype(SendASPI32Command)>("SendASPI32Command");
    aspi_ = std::move(aspi);
}

void ShrewDevice::Choose(int adapter, int target) {
    LoadAspi();
    // LoadAspi comes first: if it throws, the open file and the earlier choice stay. The file has
    // to be closed because RunOnce would prefer it to ASPI.
    CloseFile();
    isAspiChosen_ = true;
    adapter_ = adapter;
    target_ = target;
}

void ShrewDevice::Forget() {
    adapter_ = target_ = -1;
}

// A scanner that is switched on may bring an adapter with it.
bool ShrewDevice::FindTarget() {
    // Targets 0 to 6; by custom 7 is the adapter's own.
    constexpr int targets = 7;
    const int adapters = CountAdapters(aspi_);
    bool isTaken = false;
    // The loops count in the members themselves, since RunOverAspi takes the address from there.
    // On success they simply stay where the scanner was found.
    for (adapter_ = 0; adapter_ < adapters; ++adapter_) {
        for (target_ = 0; target_ < targets; ++target_) {
            try {
                engine::InquiryData data;
                Inquire(data);
                Run(scsi::TestUnitReadyCDB());
                return true;
            } catch (const EngineError& error) {
                // A scanner that is in use doesn't end the search, as a free one may follow. Only
                // when none is found does the caller hear of it.
                isTaken |= error.number == IsTaken;
            }
        }
    }
    Forget();
    if (isTaken) throw EngineError{IsTaken};
    return false;
}

void ShrewDevice::ReadAddress() {
    ScannerFileAddress address;
    DWORD done = 0;
    // When this fails the address stays unknown and IsChosen false. Commands go through the file
    // all the same, as RunOnFile doesn't use the address.
    if (!DeviceIoControl(file_, scannerfile::GetAddress, nullptr, 0, &address, sizeof(address), &done,
                         nullptr))
        return;
    adapter_ = address.path;
    target_ = address.target;
}

// ---- Commands

// The first command after the scanner was switched on only hears of that. A scan begins all the same.
void ShrewDevice::Run(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way) {
    constexpr int unitAttention = 6, scan = 0x1B;
    const std::lock_guard lock(exchange_);
    try {
        RunOnce(command, data, way);
    } catch (const EngineError&) {
        // Only a unit attention is dealt with here: report is emptied, so that TakeStatus won't
        // tell of it, and the command is sent once more. If that fails too, its error goes to the
        // caller.
        if (report.key != unitAttention) throw;
        report = {};
        if (command[0] != scan) RunOnce(command, data, way);
    }
}

void ShrewDevice::RunOnce(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way) {
    const bool isFile = file_ != INVALID_HANDLE_VALUE;
    if (!isFile && !aspi_) throw EngineError{NoScanner};
    isFile ? RunOnFile(command, data, way) : RunOverAspi(command, data, way);
}

// What the scanner says about a command that didn't end well. One may be carried out all the same, with a number rounded.
void ShrewDevice::Judge(const std::uint8_t* sense) {
    constexpr int recovered = 1, isShort = 0x20;
    // The key is the lower half of byte 2, code and qualifier are bytes 12 and 13. If all three
    // are 0, bit 0x20 of byte 2 decides: set, it means that the page has ended, otherwise that no
    // scanner answered properly.
    report = {sense[2] & 0x0F, sense[12], sense[13]};
    if (report == SenseReport{})
        throw EngineError{sense[2] & isShort ? engine::PageHasEnded : int{NoScanner}};
    // This error has no number of its own; report keeps the details until TakeStatus turns them
    // into a status.
    if (report.key != recovered) throw EngineError{};
    report = {};
}

void ShrewDevice::RunOnFile(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way) {
    BYTE status = 0, sense[22] = {};
    ScannerFileCommand record;
    // Indexed by Way, so the order has to follow that enum.
    constexpr DWORD flags[] = {0, scannerfile::DataIn, scannerfile::DataOut};
    record.flags = flags[static_cast<int>(way)];
    record.commandLength = static_cast<BYTE>(command.size());
    record.senseLength = sizeof(sense);
    record.transferLength = static_cast<DWORD>(data.size());
    std::ranges::copy(command, record.command);
    // The driver writes status and sense through these pointers into local variables, so the
    // transfer must be over before this method returns.
    record.status = &status;
    record.sense = sense;
    DWORD done = 0;
    const BOOL isDone = Transfer(file_, done, [&](OVERLAPPED* transfer) {
        return DeviceIoControl(file_, scannerfile::Command, &record, sizeof(record), data.data(),
                               static_cast<DWORD>(data.size()), nullptr, transfer);
    });
    constexpr int statusBits = 0x3F;
    // Set before anything is thrown, so that it also holds after a page has ended. If 60000 of
    // 65535 bytes came, 5535 are missing. The min keeps the subtraction from wrapping below 0.
    missing_ = way == Way::In ? data.size() - std::min<std::size_t>(done, data.size()) : 0;
    if (isDone && (status & statusBits) == scannerfile::Good) return;
    if (!isDone && GetLastError() == ERROR_BUSY) throw EngineError{IsTaken};
    Judge(sense);
}

void ShrewDevice::RunOverAspi(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Way way) {
    // On the heap, not on the stack: when the wait runs out, ASPI may still hold the request, and
    // Abort gets the pointer to it.
    request_ = std::make_unique<AspiRequest>();
    AspiCommand& request = request_->command;
    request.adapter = static_cast<BYTE>(adapter_);
    request.target = static_cast<BYTE>(target_);
    request.flags |= static_cast<BYTE>(way == Way::In ? aspi::DataIn : way == Way::Out ? aspi::DataOut : 0);
    request.flags |= aspi::Residue;
    request.dataLength = static_cast<DWORD>(data.size());
    request.data = data.data();
    request.commandLength = static_cast<BYTE>(command.size());
    request.senseLength = 22;
    std::ranges::copy(command, request.command);
    if (send_(&request) == aspi::Pending && !request_->EndsWithin(longestWait)) {
        AspiRequest::Abort(request_, send_, 5000);
        throw EngineError{NoScanner};
    }
    // Residue asks ASPI to put the number of bytes that weren't transferred back into dataLength.
    missing_ = way == Way::In ? request.dataLength : 0;
    // A read of another length than asked for is no failure here; missing_ tells how much is
    // lacking.
    if (request.status == aspi::Done || (way == Way::In && request.adapterStatus == aspi::OtherLength))
        return;
    if (request.targetStatus == aspi::ReservationConflict) throw EngineError{IsTaken};
    // Only a check condition brings sense data, so there is nothing to judge for any other status.
    if (request.targetStatus != aspi::CheckCondition) throw EngineError{NoScanner};
    Judge(request.sense);
}

void ShrewDevice::Inquire(engine::InquiryData& data) {
    ::Inquire(*this, data);
    // The check comes after data has been filled, so the caller's record has changed even when
    // this throws.
    if (!IsOurs(data)) throw EngineError{NoScanner};
}

void ShrewDevice::SetTimeout(DWORD seconds) {
    DWORD done = 0;
    // Over ASPI this does nothing; there longestWait sets the limit.
    if (file_ != INVALID_HANDLE_VALUE)
        DeviceIoControl(file_, scannerfile::SetTimeout, &seconds, sizeof(seconds), nullptr, 0, &done,
                        nullptr);
}
