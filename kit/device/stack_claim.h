// A scanner belongs to one application from the first sheet of a stack to the last, however long somebody looks at a page in
// between. Who holds the claim lets go when the feeder is empty, when the application has had enough, or with its program.
#pragma once

#include "kit/device/device_claim.h"
#include "platform/system/time.h"

class StackClaim {
  public:
    // `place`: where the scanner is connected; empty: anywhere, for everybody. Throws error::DriverBusy when another
    // application has it.
    void Hold(const std::string& place) {
        constexpr int patience = 1000, pause = 20;  // milliseconds
        if (claim_ || place.empty()) return;
        const std::string name = "Stack " + place;
        for (const Deadline deadline(patience);; Sleep(pause)) {
            DeviceClaim claim(name.c_str());
            if (claim.IsFirst()) {
                claim_ = std::move(claim);
                return;
            }
            if (deadline.Passed()) throw error::DriverBusy;
        }
    }
    void Release() { claim_ = {}; }

  private:
    DeviceClaim claim_;
};
