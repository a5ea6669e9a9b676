// A Brisca scanner whose commands stand in the driver's log, with what was sent or came.
#pragma once

#include "drivers/brisca/device.h"

class LoggedBriscaDeviceC : public BriscaDeviceC {
  public:
    using BriscaDeviceC::BriscaDeviceC;

  protected:
    void OnCommand(const SDKCmdC& command) override;
    void Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Direction direction,
                 std::shared_ptr<void> owner) override;
    int OnSense(const scsi::SenseData& sense) override;

    // `block` is the command's name.
    virtual void LogCommand(const std::string& block, std::span<const std::uint8_t> command,
                            std::span<const std::uint8_t> data);
};
