// A Brisca scanner whose commands stand in the driver's log, with what was sent or came.
#pragma once

#include <string>

#include "drivers/brisca/device.h"

class LoggedBriscaDeviceC : public BriscaDeviceC {
  public:
    using BriscaDeviceC::BriscaDeviceC;

  protected:
    void OnCommand(const SDKCmdC& command) override;
    void OnBlock(const SDKCmdC& data) override;
    void Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Direction direction,
                 std::shared_ptr<void> owner) override;
    int OnSense(const scsi::SenseData& sense) override;

    struct Sent {
        std::string name, dataName;  // of its blocks; empty: it has none
        std::span<const std::uint8_t> command, data;
        Direction direction;
    };
    // Before it is sent, so that the log tells of one that never comes back, and behind it.
    virtual void LogBefore(const Sent& sent);
    virtual void LogAfter(const Sent& sent);
    virtual void LogSense(std::span<const std::uint8_t> sense);
};
