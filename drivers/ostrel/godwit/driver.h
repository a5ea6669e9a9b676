// The driver for the s755. It sends one raw picture of each side; the host makes up to two images of it, in colour and in
// black and white (drivers/ostrel/imaging/host_images.h).
#pragma once

#include "drivers/ostrel/feeder.h"
#include "drivers/ostrel/godwit/commands.h"
#include "drivers/ostrel/imaging/host_images.h"
#include "drivers/ostrel/imprinter.h"

CapabilityTable GodwitModels();  // models.cpp
ExportTable GodwitDialogs();     // calibration.cpp

// sense.cpp
std::span<const SenseRow<OstrelDeviceC>> GodwitSense();
namespace error {
inline constexpr int NoImage = -4802;
inline constexpr int NoHostLibrary = -4803;
inline constexpr int HostLibraryFailed = -4804;
inline constexpr int SavesEnergy = -4812;
inline constexpr int LampsAreCold = -4813;
inline constexpr int LampsNotReady = -4817;
inline constexpr int LampsUnsteady = -4818;
}  // namespace error

inline constexpr std::size_t mostAtOnce = 2'097'152;  // bytes of a picture
inline constexpr UINT printedPage = 1252;             // the code page of its imprinter

class GodwitDriverC final : public OstrelFeederC {
  public:
    GodwitDriverC();

    // device_open.cpp
    CapabilityTable GetCapabilityTable() const override;
    void OnOpen() override;
    OstrelFeatures Identify() override;
    void OnStart() override;
    std::vector<ScannerFact> Describe() override;
    void AddStages(PageStages& stages) override;
    void OnStackStart() override;
    std::unique_ptr<DevHooks> MakeSimulatedPages() override;  // simulated_pages.cpp

    // configuration.cpp
    void TellEnergySaver(int minutes) override;

    // calibration.cpp
    const char* GetCalibration() override;
    void PrintTestPage() override;

    // Before the first sheet: scan_start.cpp
    void DevStartBatch() override;

    // Each side: scan.cpp
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadFirst(SDKMsgPtr& data) override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndWindow() override;
    void DevEndBatch() override;

  private:
    void DropPicture();  // calibration.cpp

    // device_open.cpp
    void TakeOverAbilities();

    // configuration.cpp
    void SendConfiguration();
    void FillDetection(godwit::ScannerConfig& page);
    void FillPatches(godwit::ScannerConfig& page);
    void FillImprint(godwit::ScannerConfig& page);

    // scan_start.cpp
    void StartLibrary();
    void SendWindows();
    void StartScanner();

    // scan.cpp
    void OnDoubleFeed() override;
    bool SwitchesPictures();  // patch sheets do
    bool IsWanted(const godwit::ImageHeader& header);
    void KeepControlLines(const godwit::ImageHeader& header);
    void TakeOver(const godwit::ImageHeader& header);
    [[noreturn]] void EndOfJob(int code = error::NoPage) override;

    CHostIP library_;
    godwit::InquiryData scanner_;  // what it says that it is
    std::vector<CapabilityRow> models_;
    std::string longest_;  // inches
    int longestUnits_ = 0;
    std::string serialNumber_, firmware_;

    // The job at hand
    BothControlLines controlLines_;
    std::array<bool, 2> isSwitched_{};  // by patch sheets, each side
    int overscan_ = 0;                  // 1/1200 inch

    // The side at hand
    struct Page {
        LONG width = 0, length = 0, resolution = 0, bits = 0;
        LONG number = 0, patch = 0;
        std::string imprint;
    };
    Page page_;
    std::unique_ptr<SDKMsgDataC> picture_;
    std::size_t received_ = 0;
};
