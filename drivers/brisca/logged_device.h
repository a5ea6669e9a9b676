// A Brisca scanner whose commands stand in the driver's log.
#pragma once

#include "drivers/brisca/device.h"

class LoggedBriscaDeviceC : public BriscaDeviceC {
  public:
    using BriscaDeviceC::BriscaDeviceC;

  protected:
    void Execute(std::span<const std::uint8_t> command, std::span<std::uint8_t> data, Direction direction,
                 std::shared_ptr<void> owner) override;
};
