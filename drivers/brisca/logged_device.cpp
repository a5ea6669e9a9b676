#include "drivers/brisca/logged_device.h"

#include "drivers/brisca/trace.h"
#include "platform/system/fill_in.h"

using brisca::Log, brisca::ToHex;

namespace {

// Commands are shown to the trace by name just before they are executed as bytes.
thread_local const char* lastBlock = "";
void (*usualTrace)(int, const SDKCmdC&) = nullptr;

void RememberBlock(int level, const SDKCmdC& block) {
    constexpr int commands = 2;
    if (level == commands && brisca::IsLogging()) lastBlock = block.GetName();
    usualTrace(level, block);
}

}  // namespace

LoggedBriscaDeviceC::LoggedBriscaDeviceC(const StillImageHabits& habits) : BriscaDeviceC(habits) {
    static const bool isHeard = [] {
        usualTrace = std::exchange(SDKCmdC::trace, RememberBlock);
        return true;
    }();
    static_cast<void>(isHeard);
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
