// The driver for s85, s95, s00 and s10: feeders, the last two with a glass. They send one raw picture of each side, and
// everything else is done on the host (drivers/ostrel/imaging/host_images.h).
#pragma once

#include "drivers/ostrel/driver.h"
#include "drivers/ostrel/imaging/host_images.h"
#include "kit/device/engine_blocks.h"

CapabilityTable FulmarModels();             // models.cpp
std::span<const Setting> FulmarSettings();  // settings.cpp

// sense.cpp
std::span<const SenseRow<OstrelDeviceC>> FulmarSense();
namespace error {
inline constexpr int NoHostLibrary = -4804;
}  // namespace error

class FulmarDriverC final : public OstrelDriverC {
  public:
    FulmarDriverC();

    // device_open.cpp
    CapabilityTable GetCapabilityTable() const override;
    OstrelFeatures Identify() override;
    void TellEnergySaver(int minutes) override;
    std::vector<ScannerFact> Describe() override;  // memory.cpp

    void AddStages(PageStages& stages) override;
    void OnStackStart() override { sheetsOfBatch_ = 0; }

    // Before the first sheet: scan_start.cpp
    void DevStartBatch() override;
    bool DevPaperReady() override;

    // Each side: scan.cpp
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndWindow() override;
    void DevEndBatch() override;

  private:
    enum Side { Front, Back };

    void TakeOverAbilities();
    void ReadMemory(engine::MemoryData& memory);  // memory.cpp
    void StampFirstScan();

    // scan_start.cpp
    void AskWhetherReady();
    void WakeUp();
    void SetWindow();
    int LongestSheet();
    void SetOverscan();
    void WaitForLamp();
    void ReadControlLines();
    void StartFeeding();

    // scan.cpp
    Side CurrentSide() { return Scan().IsFrontSide() ? Front : Back; }
    bool TakesLargePieces() { return device_.IsHighSpeed(); }
    void ReadSheet();
    std::size_t ReadBlock(SDKMsgDataC& picture, std::size_t begin);
    void CheckDoubleFeed();

    CHostIP library_;
    engine::InquiryData scanner_;  // what it says that it can do
    std::vector<CapabilityRow> models_;
    std::string widest_, longest_;  // inches
    std::string firmware_, serialNumber_;
    bool isStamped_ = false;  // with the date of its first scan

    // The job at hand: how the scanner sends each side
    LONG resolution_ = 0, way_ = 0, width_ = 0, lines_ = 0, bits_ = 0, overscan_ = 0;
    std::size_t lineBytes_ = 0;
    BothControlLines controlLines_;
    int sheets_ = 0;
    int sheetsOfBatch_ = 0;

    // The sheet at hand
    std::array<std::unique_ptr<SDKMsgDataC>, 2> pictures_;  // raw, by side
    bool isDoubleFeed_ = false;
};
