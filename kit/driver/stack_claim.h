// A scanner belongs to one application from the first sheet of a stack to the last, also between two scans. Who doesn't come
// back for the next sheet within a few seconds has left it.
#pragma once

#include <thread>

#include "kit/device/device_claim.h"

class StackClaim {
  public:
    void Hold(const SDKDevC& device);  // throws error::DriverBusy when another application has it
    void Rest();                       // until the next Hold
    void Release();

  private:
    DeviceClaim claim_;  // nobody touches it while `resting_` runs
    std::jthread resting_;
};
