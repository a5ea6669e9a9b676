#include "drivers/brisca/logged_device.h"

#include "drivers/brisca/trace.h"

void LoggedBriscaDeviceC::Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                                  Direction direction, std::shared_ptr<void> owner) {
    if (!brisca::IsLogging()) return BriscaDeviceC::Execute(command, data, direction, std::move(owner));
    const auto log = [](const std::string& text) { brisca::Log("SCSI: " + text); };
    log(brisca::ToHex(command));
    if (direction == Direction::Out) log("> " + brisca::ToHex(data));
    try {
        BriscaDeviceC::Execute(command, data, direction, std::move(owner));
    } catch (int code) {
        log("throw " + std::to_string(code));
        throw;
    }
    if (direction == Direction::In) log("< " + brisca::ToHex(data));
}
