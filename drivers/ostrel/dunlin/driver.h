// The driver for the production scanners s195, s175, s115 and s943. They make up to four pictures of a sheet by themselves, in
// colour and in black and white of both sides, cropped and straightened.
#pragma once

#include "drivers/ostrel/dunlin/commands.h"
#include "drivers/ostrel/feeder.h"
#include "drivers/ostrel/imprinter.h"

CapabilityTable DunlinModels();  // models.cpp

bool IsSimulatedModel(int model);  // that may stand in for a scanner: simulation.cpp

std::string FromBigEndian(std::span<const std::uint8_t> text);  // as the scanner writes: scan.cpp

// sense.cpp
std::span<const SenseRow<OstrelDeviceC>> DunlinSense();
namespace error {
inline constexpr int NotConfigured = -4800;
inline constexpr int TableDownload = -4803;
inline constexpr int SavesEnergy = -4805;
inline constexpr int LampsAreCold = -4806;
inline constexpr int WarmsForCalibration = -4807;
inline constexpr int WasReset = -4808;
inline constexpr int NoColourFound = -4812;
inline constexpr int TooFewPages = -4813;
inline constexpr int FoldedCorner = -4814;
}  // namespace error

inline constexpr int mostAtOnce = 2'097'152;  // bytes of a picture

// The scanner numbers its cameras: 1 and 2 see front and back in black and white, 3 and 4 in colour or grey.
namespace camera {
inline constexpr int all[] = {1, 2, 3, 4};
constexpr bool IsBack(int camera) {
    return camera % 2 == 0;
}
constexpr bool IsBitonal(int camera) {
    return camera <= 2;
}
}  // namespace camera

class DunlinDriverC final : public OstrelFeederC {
  public:
    DunlinDriverC();

    // device_open.cpp
    CapabilityTable GetCapabilityTable() const override;
    OstrelFeatures Identify() override;
    void OnStart() override;
    struct Identity {
        std::string serialNumber, firmware;
        int bufferMegabytes = 0;
    };
    const Identity& GetIdentity() const { return identity_; }
    std::vector<ScannerFact> Describe() override;

    // configuration.cpp
    void TellEnergySaver(int minutes) override;
    void TellHopper(int sheets) override;

    // Before the first sheet: scan_start.cpp
    void DevStartBatch() override;

    // Each picture: scan.cpp
    void OnStackStart() override;
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndWindow() override;
    void DevEndBatch() override;

    std::string ReadOperatorLog();          // operator_log.cpp
    const char* GetCalibration() override;  // calibration.cpp

    // Without a scanner: simulation.cpp
    void PrepareScan() override;
    void OnDemoPage(int& width, int& lines) override;

    void PrintTestPage() override;  // test_page.cpp

  private:
    // device_open.cpp
    bool SeesColour();
    void ReadSerialNumber();
    void ReadHopper();

    // configuration.cpp
    void SendConfiguration();
    std::uint32_t GetTransportTimeout();
    void FillDetection(dunlin::ScannerConfig& page);
    void FillImprint(dunlin::ScannerConfig& page);
    bool ChangeConfiguration(SDKCmdC::Byte dunlin::ScannerConfig::*field, int value);

    // scan_start.cpp
    void CheckIdentity();
    void StartScanner();

    // cameras.cpp
    int CameraOf(int window);
    int WindowOf(int camera);
    bool ChoosesCamera(int window);    // by colour or by patch sheets, from one sheet to the next
    std::vector<int> WantedCameras();  // in the order in which their pictures come

    // window.cpp
    void SendWindows();
    void FillWindow(dunlin::WindowData& window, int camera);
    void FillArea(dunlin::WindowData& window, int camera);
    void FillBitonal(dunlin::WindowData& window);
    void FillColour(dunlin::WindowData& window, int camera);
    void FillDither(dunlin::WindowData& window);

    // tables.cpp
    void SendColourTables();
    void SendColourTable(std::span<const std::uint8_t> block, int side);
    void SendJpegTables(int camera);

    // scan.cpp
    bool IsWanted(const dunlin::ImageHeader& header);
    void TakeOver(const dunlin::ImageHeader& header);
    void PutFilledLines();
    void OnDoubleFeed() override;
    void LookForFault(const dunlin::ImageHeader& header);
    void TellFault();
    [[noreturn]] void EndOfJob(int code = error::NoPage) override;

    std::vector<CapabilityRow> models_;  // of a scanner that has less than usual
    Identity identity_;
    std::uint32_t widest_ = 14400, longest_ = 31200;  // 1/1200 inch

    // What was wrong with a sheet, until it is told
    struct Fault {
        int error = 0;
        bool endsJob = false;  // else the feeder only stops
    };
    Fault fault_;
    LONG faultySheet_ = 0;

    bool isNewStack_ = true;

    // The picture at hand
    struct Page {
        LONG width = 0, length = 0, resolution = 0, bitsPerPixel = 1, compression = 1;
        bool isStraightened = false, hasColour = false;
        LONG skew = 0, size = 0, number = 0, patch = 0, colourAmount = 0, colourThreshold = 0;
        bool isBack = false;
        std::string imprint;
    };
    Page page_;
    bool isLeftOut_ = false;
    bool isYCbCr_ = false;
    std::vector<std::uint8_t> partPixel_;  // that the last piece ended with
};
