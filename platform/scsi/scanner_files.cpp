/*
 * Makes scanners reachable as device files. 128 names are registered before main runs, and opening
 * one looks up the scanner that has that number at that moment. Control sends each request to one
 * of three handlers. Command, the main one, turns the caller's record into a ScsiCommand, runs it
 * on the scanner's device and translates the outcome into a Windows error or a status byte with
 * sense data. Each open file keeps its own timeout and a hold on its device, and both the device
 * and the hold are exchanged when the scanner was unplugged and is back.
 */
#include "platform/scsi/scanner_files.h"

#include <algorithm>
#include <cstring>

#include "platform/scsi/aspi.h"
#include "platform/scsi/scanners.h"
#include "platform/scsi/stoppable_device.h"
#include "platform/system/errors.h"

namespace {

constexpr int fileCount = 128;  // callers probe as many numbers

class ScannerFile final : public StoppableDevice {
  public:
    explicit ScannerFile(AttachedScanner scanner) : scanner_(std::move(scanner)) {}

    Result Control(DWORD code, std::span<const std::byte> input, std::span<std::byte> output) override {
        switch (code) {
            case scannerfile::Command: return Command(input, output);
            case scannerfile::SetTimeout: return SetTimeout(input);
            case scannerfile::GetAddress: return GetAddress(output);
            default: return {ERROR_INVALID_FUNCTION, 0};
        }
    }

  private:
    Result Command(std::span<const std::byte> input, std::span<std::byte> output) {
        ScannerFileCommand record;
        // A longer input passes, and what lies behind the record is ignored.
        if (input.size() < sizeof record) return {ERROR_INVALID_PARAMETER, 0};
        std::memcpy(&record, input.data(), sizeof record);

        // The length byte can say up to 255, but the record has room for 16: a 20 is cut to 16.
        const std::size_t commandLength =
            std::min<std::size_t>(record.commandLength, std::size(record.command));
        // Never more than the caller's buffer holds: 65536 wanted with 4096 bytes of output moves
        // 4096.
        const std::size_t dataLength = std::min<std::size_t>(record.transferLength, output.size());
        // DataIn wins when both flags are set; with neither, no data moves.
        const ScsiTransfer transfer = record.flags & scannerfile::DataIn    ? ScsiTransfer::FromScanner
                                      : record.flags & scannerfile::DataOut ? ScsiTransfer::ToScanner
                                                                            : ScsiTransfer::None;
        const ScsiCommand command{.bytes = {record.command, commandLength},
                                  .transfer = transfer,
                                  .data = {reinterpret_cast<std::uint8_t*>(output.data()), dataLength},
                                  .timeout = timeout_,
                                  .stop = NewStop()};
        ScsiResult result = scanner_.device->Execute(command);
        // Nobody answered at that address, so the scanner may have been plugged in anew. The
        // command is repeated once at most, and only if another device has taken its place; its
        // spans still point to the record and the output.
        if (result.adapterStatus == aspi::SelectionTimeout && FindAgain())
            result = scanner_.device->Execute(command);
        // The order counts: a stopped command is reported as such whatever its statuses say, and
        // the two causes with errors of their own must come before the general test of the
        // adapter's status.
        if (result.aborted) return {ERROR_OPERATION_ABORTED, 0};
        if (result.adapterStatus == aspi::CommandTimeout) return {ERROR_SEM_TIMEOUT, 0};
        if (result.targetStatus == aspi::ReservationConflict)
            return {ERROR_BUSY, 0};  // somebody has it for himself
        if (result.adapterStatus != 0) return {ERROR_NOT_READY, 0};

        // A scanner that refuses a command still yields ERROR_SUCCESS; the caller learns of it
        // from this byte. With sense data it is 0x84, without 0x04.
        BYTE status = scannerfile::Good;
        if (result.targetStatus != 0) {
            const std::size_t senseLength = std::min<std::size_t>(record.senseLength, result.senseLength);
            if (record.sense) std::copy_n(result.sense.begin(), senseLength, record.sense);
            status = senseLength > 0 ? scannerfile::Error | scannerfile::SenseValid : scannerfile::Error;
        }
        if (record.status) *record.status = status;
        return {ERROR_SUCCESS, static_cast<DWORD>(result.transferred)};
    }

    // Passes the present device along, so that the search doesn't return the very one that failed.
    // The hold belongs to a device and is therefore taken anew.
    bool FindAgain() {
        if (scanner_.bus != ScannerBus::Scsi) return false;
        auto device = FindReplacement(scanner_.address, scanner_.device);
        if (!device) return false;
        scanner_.device = std::move(device);
        hold_ = scanner_.device->Hold();
        return true;
    }

    // Holds for the commands that follow on this open file, not for other files of the same
    // scanner.
    Result SetTimeout(std::span<const std::byte> input) {
        DWORD seconds = 0;
        if (input.size() < sizeof seconds) return {ERROR_INVALID_PARAMETER, 0};
        std::memcpy(&seconds, input.data(), sizeof seconds);
        timeout_ = std::chrono::seconds(seconds);
        return {};
    }

    // Fills 144 bytes, zero behind the first three. A scanner that isn't on a SCSI bus reports 0,
    // 0, 0.
    Result GetAddress(std::span<std::byte> output) const {
        ScannerFileAddress address;
        if (output.size() < sizeof address) return {ERROR_INSUFFICIENT_BUFFER, 0};
        address.path = static_cast<BYTE>(scanner_.address.adapter);
        address.target = static_cast<BYTE>(scanner_.address.target);
        address.unit = static_cast<BYTE>(scanner_.address.unit);
        std::memcpy(output.data(), &address, sizeof address);
        return {ERROR_SUCCESS, sizeof address};
    }

    AttachedScanner scanner_;
    // Must stand behind scanner_: members are initialised in this order, and the hold comes from
    // its device.
    std::shared_ptr<const void> hold_ = scanner_.device->Hold();
    std::chrono::seconds timeout_{60};
};

// Numbers count what is left without the USB scanners: of SCSI, USB, Network, number 1 is the
// network one. The list is made anew at each opening, so a number can come to mean another
// scanner, while open files keep theirs.
std::shared_ptr<Device> OpenScannerFile(std::size_t number) {
    std::vector<AttachedScanner> scanners = ListScanners();
    std::erase_if(scanners, [](const AttachedScanner& scanner) { return scanner.bus == ScannerBus::Usb; });
    if (number < scanners.size()) return std::make_shared<ScannerFile>(scanners[number]);
    SetLastError(ERROR_FILE_NOT_FOUND);
    return nullptr;
}

// Known before anybody asks for a scanner, so that programs find them with CreateFile alone.
const bool registered = [] {
    // Registers names only; no scanner is looked for until one is opened.
    for (int number = 0; number < fileCount; ++number)
        RegisterDevice("Scanner" + std::to_string(number), [number] { return OpenScannerFile(number); });
    return true;
}();

}  // namespace
