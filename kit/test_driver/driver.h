// Driver for the scanners TS-10 (one side), TS-20 (both sides) and TS-30 (a flatbed too, and two windows a side).
#pragma once

#include "kit/device/sti_transport.h"
#include "kit/driver/driver.h"

CapabilityTable TestModels();                        // models.cpp
extern const std::span<const Setting> testSettings;  // settings.cpp

class TestDeviceC final : public SDKSTIPassthroughC {
  private:
    bool AcceptsDevice(const std::string& name) override { return name.starts_with("TS-"); }
    int OnSense(const scsi::SenseData& sense) override;  // sense.cpp
};

class TestDriverC final : public SDKDriverBaseC {
  public:
    TestDriverC() { AddTags(testSettings); }
    CapabilityTable GetCapabilityTable() const override { return TestModels(); }
    SDKDevC& Device() override { return device_; }

    // dialogs.cpp
    void OnHelpReady() override;
    void OnDialogTimer() override;

    // scan.cpp
    void DevStartBatch() override;
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadFirst(SDKMsgPtr& data) override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndBatch() override;

  private:
    std::vector<int> WindowsOfSheet();
    void SetWindow(int number);
    void ReportSeparator(bool isRead);

    TestDeviceC device_;
    bool isSeparator_ = false;
};
