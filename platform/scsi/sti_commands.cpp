/*
 * Tells by length and first word which record an Escape call carries, and turns it into one
 * command for the scanner. RunStiCommand picks a reader, the reader unpacks direction, command
 * bytes, data and timeout, and Run executes them and translates the adapter's and the scanner's
 * status into an StiStatus. The reader then delivers that status in its record's own way: through
 * a pointer, as a SCSI status byte, or in front of the data. Nothing is kept between calls.
 */
#include "platform/scsi/sti_commands.h"

#include <algorithm>
#include <cstring>

#include "platform/scsi/aspi.h"
#include "platform/scsi/sti.h"
#include "platform/system/errors.h"

namespace {

using Bytes = std::span<std::uint8_t>;

ScsiTransfer TransferOf(StiDirection direction) {
    switch (direction) {
        case StiDirection::In: return ScsiTransfer::FromScanner;
        case StiDirection::Out: return ScsiTransfer::ToScanner;
        default: return ScsiTransfer::None;
    }
}

struct Outcome {
    StiStatus status;
    StiCommandEnd end{};
};
constexpr StiCommandEnd unknownRecord{.error = ERROR_INVALID_PARAMETER};

// Reports in two ways: `status` tells how the scanner took the command, while `end.error` is set
// for a command timeout alone. A check condition thus gives status 4 and error 0.
Outcome Run(ScsiUnit& scanner, StiDirection direction, std::span<const std::uint8_t> command, Bytes data,
            DWORD timeout) {
    Outcome outcome;
    StiStatus& status = outcome.status;
    status.status = 1;
    if (direction == StiDirection::Control) return outcome;  // such codes only set up the service itself

    const ScsiResult result = scanner.Execute({.bytes = command,
                                               .transfer = TransferOf(direction),
                                               .data = data,
                                               .timeout = std::chrono::milliseconds(timeout)});
    // Capped so that RunFlat can cut its data at this count.
    outcome.end.returned = static_cast<DWORD>(std::min(result.transferred, data.size()));
    if (result.adapterStatus == aspi::CommandTimeout) outcome.end.error = ERROR_SEM_TIMEOUT;
    if (result.adapterStatus == aspi::SelectionTimeout) {
        status.status = 130;
    } else if (result.targetStatus == aspi::Busy) {
        // Tested before the general case, which would make 4 of it. The other sense bytes stay 0,
        // as IsBusy expects.
        status.status = 5;
        status.sense[0] = aspi::Busy;
    } else if (result.adapterStatus != 0 || result.targetStatus != 0) {
        status.status = 4;
        std::copy_n(result.sense.begin(), result.senseLength, status.sense);
        // Comes after the copy, which would overwrite the mark that IsReserved looks for.
        if (result.targetStatus == aspi::ReservationConflict) status.sense[0] = aspi::ReservationConflict;
    }
    return outcome;
}

// Copies, since the input needn't be aligned for the record. Callers check the size first.
template <typename Record>
Record Load(Bytes input) {
    Record record;
    std::memcpy(static_cast<void*>(&record), input.data(), sizeof record);
    return record;
}

// A length of 12 in a field of 10 gives 10 bytes. The span points into the record, which must
// outlive it.
template <std::size_t room>
std::span<const std::uint8_t> CommandBytes(const BYTE (&command)[room], std::size_t length) {
    return {command, std::min(length, room)};
}

StiCommandEnd RunRequest(ScsiUnit& scanner, const StiRequest& request) {
    const auto [status, end] =
        Run(scanner, request.direction, CommandBytes(request.command, request.commandLength),
            {static_cast<std::uint8_t*>(request.data), request.dataLength}, request.timeout);
    if (request.status) *request.status = status;
    return end;
}

StiCommandEnd RunCoded(ScsiUnit& scanner, DWORD code, const StiCodedRequest& request, Bytes output) {
    const auto [status, end] =
        Run(scanner, static_cast<StiDirection>(code), CommandBytes(request.command, request.commandLength),
            output, request.timeout);
    if (request.status) *request.status = status;
    return end;
}

StiCommandEnd RunSigned(ScsiUnit& scanner, const StiSignedRequest& request) {
    // With both bits set, 0x40 wins.
    const StiDirection direction = request.direction & 0x40   ? StiDirection::In
                                   : request.direction & 0x80 ? StiDirection::Out
                                                              : StiDirection::None;
    const auto [status, end] =
        Run(scanner, direction, CommandBytes(request.command, request.commandLength),
            {static_cast<std::uint8_t*>(request.data), request.dataLength}, request.timeout);
    // Back to a SCSI byte. Status 130 has no counterpart here and becomes a check condition.
    if (request.status)
        *request.status = status.status == 1    ? aspi::Good
                          : status.IsBusy()     ? aspi::Busy
                          : status.IsReserved() ? aspi::ReservationConflict
                                                : aspi::CheckCondition;
    if (request.sense) std::ranges::copy(status.sense, request.sense);
    return end;
}

// A caller takes the answer only when its length is that of all data, so what didn't come is zero.
StiCommandEnd RunFlat(ScsiUnit& scanner, Bytes input, Bytes output) {
    if (input.size() < sizeof(StiFlatHeader) || output.size() < sizeof(StiStatus)) return unknownRecord;
    const auto header = Load<StiFlatHeader>(input);
    const Bytes received = output.subspan(sizeof(StiStatus));
    const Bytes sent = input.subspan(sizeof header);
    const Bytes data = header.direction == StiDirection::In ? received : sent;
    // To read 96 bytes the output must be 68 + 96 = 164 long. A command without data skips the
    // test, as its 4 spare bytes aren't data.
    if (header.direction != StiDirection::None && data.size() != header.dataLength) return unknownRecord;

    const auto [status, end] = Run(scanner, header.direction,
                                   CommandBytes(header.command, header.commandLength), data, header.timeout);
    // If 40 of 96 bytes came, bytes 40 to 95 are cleared.
    if (header.direction == StiDirection::In) std::ranges::fill(data.subspan(end.returned), 0);
    std::memcpy(output.data(), &status, sizeof status);
    return {static_cast<DWORD>(output.size()), end.error};
}

}  // namespace

// The signature is tested first because it holds for any code, then the record that begins with
// its own size, because code 1 also stands for the remaining two. Those begin with a direction
// from 0 to 3, which matches neither test. Between them, an output that isn't empty marks the flat
// form.
StiCommandEnd RunStiCommand(ScsiUnit& scanner, DWORD code, Bytes input, Bytes output) {
    DWORD first = 0;
    if (input.size() >= sizeof first) std::memcpy(&first, input.data(), sizeof first);

    if (input.size() == sizeof(StiSignedRequest) && first == StiSignedRequest::mark)
        return RunSigned(scanner, Load<StiSignedRequest>(input));
    if (input.size() == sizeof(StiCodedRequest) && first == sizeof(StiCodedRequest) && code <= 2)
        return RunCoded(scanner, code, Load<StiCodedRequest>(input), output);
    if (code != sti::Command) return unknownRecord;
    if (!output.empty()) return RunFlat(scanner, input, output);
    if (input.size() == sizeof(StiRequest)) return RunRequest(scanner, Load<StiRequest>(input));
    return unknownRecord;
}
