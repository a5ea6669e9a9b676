// The driver for the TK-28, a flatbed with a feeder. Its lamp has to warm up, and its sensor sees less in some columns than
// in others: the driver looks at white lines and tells the scanner what to make of each column.
#pragma once

#include <deque>
#include <memory>

#include "drivers/ruvudaz/tone_curve.h"
#include "kit/device/engine_blocks.h"
#include "kit/device/sti_transport.h"
#include "kit/driver/driver.h"

CapabilityTable NightjarModels();             // models.cpp
std::span<const Setting> NightjarSettings();  // settings.cpp

inline constexpr int usualGamma = 16;  // tenths

namespace error {
inline constexpr int LampNotReady = -4919;
}  // namespace error

class NightjarDeviceC final : public SDKSTIPassthroughC {
  private:
    bool AcceptsDevice(const std::string& name) override { return name.starts_with("TK-28n"); }
    int OnSense(const scsi::SenseData& sense) override;  // sense.cpp
};

class NightjarDriverC final : public SDKDriverBaseC {
  public:
    NightjarDriverC() { AddTags(NightjarSettings()); }
    CapabilityTable GetCapabilityTable() const override { return NightjarModels(); }
    SDKDevC& Device() override { return device_; }
    void OnStart() override;
    Extent<SDKRatC> GetAreaMaximum(Axis axis) override;
    int LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) override;  // tone.cpp

    // Scans (scan.cpp)
    std::unique_ptr<DevHooks> MakeSimulatedPages() override;
    void DevStartBatch() override;
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndWindow() override;
    bool DevPaperReady() override;

  private:
    enum Side { Front, Back };

    void WakeUp();
    int GetThreshold();
    void SetWindow();
    void WaitForLamp(int simulatedWarmUp = 0);  // milliseconds
    void Calibrate();                           // calibration.cpp
    SDKMsgPtr ReadBlock(Side side);

    std::array<ToneTable, 3> MakeToneTables();  // tone.cpp
    void SendToneTables();

    NightjarDeviceC device_;
    engine::InquiryData scanner_;  // what it says that it can do

    std::array<ToneTable, 3> tones_{};  // red, green, blue
    bool needsCalibration_ = false;     // since it was switched on, or since the last batch
    LONG scannedWidth_ = 0, scannedLines_ = 0;
    std::size_t lineBytes_ = 0;
    std::array<std::size_t, 2> left_{};  // bytes of each side that haven't come yet
    std::deque<SDKMsgPtr> held_;         // of the back, while the front is being delivered
};
