// Image processing as a stage that pages pass behind the scanner: each is collected in memory, turned,
// cleaned and straightened, and goes on with the codes that were found on it.
#pragma once

#include "kit/driver/driver.h"

class FilterPipe final : public PageStage {
  public:
    FilterPipe(SDKDriverBaseC& driver, std::string modules) : driver_(driver), modules_(std::move(modules)) {}
    void Run(SDKQueueC& input, SDKQueueC& output) override;

  private:
    SDKDriverBaseC& driver_;
    const std::string modules_;  // GetFilterPipe's answer
};
