// Driver for the scanners TS-10 (one side) and TS-20 (both sides).
#pragma once

#include "kit/device/sti_transport.h"
#include "kit/driver/driver.h"

extern const CapabilityTable testModels;             // models.cpp
extern const std::span<const Setting> testSettings;  // settings.cpp

class TestDeviceC final : public SDKSTIPassthroughC {
  public:
    // By how many bytes the last read was shorter than asked for.
    std::size_t GetMissing() const { return missing_; }

  private:
    bool AcceptsDevice(const std::string& name) override { return name.starts_with("TS-"); }
    int CheckStatus(int code, const CommandStatus* status) override;  // sense.cpp

    std::size_t missing_ = 0;
};

class TestDriverC final : public SDKDriverBaseC {
  public:
    TestDriverC() { AddTags(testSettings); }
    CapabilityTable GetCapabilityTable() const override { return testModels; }
    SDKDevC& Device() override { return device_; }

    // dialogs.cpp
    void OnHelpReady() override;
    void OnDialogTimer() override;

    // scan.cpp
    void DevStartBatch(int mode) override;
    void DevStartWindow(int mode) override;
    void SendWindowTags() override;
    void DevReadFirst(int mode, SDKMsgPtr& data) override;
    void DevReadNext(int mode, SDKMsgPtr& data) override;
    void DevEndBatch(int mode) override;

  private:
    void CheckReady();
    void SetWindow(int id);
    void ReportSeparator(bool isRead);
    void DrawNext(SDKMsgPtr& data);
    int WindowId();  // as the scanner numbers its sides

    TestDeviceC device_;
    bool isSeparator_ = false;
    static constexpr int fullFeeder = 3;
    int demoSheets_ = fullFeeder;  // left in the feeder of the connection "None"
    int demoRows_ = 0;              // left of its page
};
