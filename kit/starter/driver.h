// The smallest good driver: copy this folder to begin another one. Its scanners are TS-10 and TS-20.
#pragma once

#include "kit/device/sti_transport.h"
#include "kit/driver/driver.h"

CapabilityTable StarterModels();             // models.cpp
std::span<const Setting> StarterSettings();  // settings.cpp

class StarterDeviceC final : public SDKSTIPassthroughC {
  private:
    bool AcceptsDevice(const std::string& name) override { return name.starts_with("TS-"); }
    int OnSense(const scsi::SenseData& sense) override;  // sense.cpp
};

class StarterDriverC final : public SDKDriverBaseC {
  public:
    StarterDriverC() { AddTags(StarterSettings()); }
    CapabilityTable GetCapabilityTable() const override { return StarterModels(); }
    SDKDevC& Device() override { return device_; }

    // scan.cpp
    void DevStartBatch() override;
    void DevStartWindow() override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndBatch() override;

  private:
    std::span<const std::uint8_t> WindowsOfSheet();
    void SetWindow(int number);

    StarterDeviceC device_;
};
