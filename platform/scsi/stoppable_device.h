// A scanner's device file. Calls that wait for the scanner take a stop token, through which Cancel reaches them.
#pragma once

#include <mutex>
#include <stop_token>

#include "platform/system/devices.h"

class StoppableDevice : public Device {
  public:
    void Cancel() override {
        const std::lock_guard lock(lock_);
        stop_.request_stop();
    }

  protected:
    std::stop_token NewStop() {  // for one call
        const std::lock_guard lock(lock_);
        stop_ = std::stop_source();
        return stop_.get_token();
    }

  private:
    std::mutex lock_;  // Cancel comes from another thread
    std::stop_source stop_;
};
