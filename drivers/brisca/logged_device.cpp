#include "drivers/brisca/logged_device.h"

#include "drivers/brisca/trace.h"
#include "platform/system/fill_in.h"

using brisca::Log, brisca::ToHex;

namespace {

thread_local const char *lastName = "", *lastDataName = "";

void LogBytes(const std::string& name, std::span<const std::uint8_t> bytes) {
    if (!bytes.empty()) Log("SCSI: " + (name.empty() ? "" : name + ": ") + ToHex(bytes));
}

}  // namespace

void LoggedBriscaDeviceC::OnCommand(const SDKCmdC& command) {
    lastName = command.GetName();
    BriscaDeviceC::OnCommand(command);
}

void LoggedBriscaDeviceC::OnBlock(const SDKCmdC& data) {
    lastDataName = data.GetName();
}

void LoggedBriscaDeviceC::Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data,
                                  Direction direction, std::shared_ptr<void> owner) {
    const Sent sent{std::exchange(lastName, ""), std::exchange(lastDataName, ""), command, data, direction};
    if (!brisca::IsLogging()) return BriscaDeviceC::Execute(command, data, direction, std::move(owner));
    LogBefore(sent);
    try {
        BriscaDeviceC::Execute(command, data, direction, std::move(owner));
    } catch (int code) {
        LogAfter(sent);
        Log(FillIn("%s; throw %d", {sent.name, code}));
        throw;
    }
    LogAfter(sent);
}

int LoggedBriscaDeviceC::OnSense(const scsi::SenseData& sense) {
    if (brisca::IsLogging()) LogSense(sense.Span());
    return BriscaDeviceC::OnSense(sense);
}

void LoggedBriscaDeviceC::LogBefore(const Sent& sent) {
    LogBytes(sent.name, sent.command);
    if (sent.direction == Direction::Out) LogBytes(sent.dataName, sent.data);
}

void LoggedBriscaDeviceC::LogAfter(const Sent& sent) {
    if (sent.direction == Direction::In) LogBytes(sent.dataName, sent.data);
}

void LoggedBriscaDeviceC::LogSense(std::span<const std::uint8_t> sense) {
    Log("SCSI: RequestSense: 03 00 00 00 0E 00");
    LogBytes("SenseData", sense);
}
