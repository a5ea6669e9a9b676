#include "drivers/brisca/logged_device.h"

#include "drivers/brisca/trace.h"
#include "platform/system/fill_in.h"

using brisca::Log, brisca::ToHex;

namespace {

thread_local const char* lastBlock = "";

}  // namespace

void LoggedBriscaDeviceC::OnCommand(const SDKCmdC& command) {
    lastBlock = command.GetName();
    BriscaDeviceC::OnCommand(command);
}

void LoggedBriscaDeviceC::Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                                  Direction direction, std::shared_ptr<void> owner) {
    if (!brisca::IsLogging()) return BriscaDeviceC::Execute(command, data, direction, std::move(owner));
    const std::string block = std::exchange(lastBlock, "");
    if (direction != Direction::In) LogCommand(block, command, data);
    try {
        BriscaDeviceC::Execute(command, data, direction, std::move(owner));
    } catch (int code) {
        if (direction == Direction::In) LogCommand(block, command, data);
        Log(FillIn("%s; throw %d", {block, code}));
        throw;
    }
    if (direction == Direction::In) LogCommand(block, command, data);
}

int LoggedBriscaDeviceC::OnSense(const scsi::SenseData& sense) {
    if (brisca::IsLogging()) Log("SENSE:" + ToHex(sense.Span()));
    return BriscaDeviceC::OnSense(sense);
}

void LoggedBriscaDeviceC::LogCommand(const std::string& block, std::span<const std::uint8_t> command,
                                     std::span<const std::uint8_t> data) {
    Log("SCSI: " + block + ": " + ToHex(command));
    if (!data.empty()) Log("SCSI: " + ToHex(data));
}
