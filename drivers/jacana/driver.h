// The driver for the VK-38: a flatbed with a feeder for both sides. Scans may wait for its start key, and its endorser
// prints a line of text on each sheet.
#pragma once

#include "drivers/jacana/commands.h"
#include "kit/device/sti_transport.h"
#include "kit/driver/driver.h"

std::vector<CapabilityRow> JacanaModels(unsigned feederWord);  // models.cpp
std::span<const Setting> JacanaSettings();                     // settings.cpp

namespace error {
inline constexpr int NotReadyAlone = -4750;  // somebody has to look after it
inline constexpr int PoweredOn = -4749;
inline constexpr int OtherDriver = -4752;
inline constexpr int NoStartKey = -4754;
inline constexpr int CancelKey = -4755;
inline constexpr int NoPaperInTime = -4770;
inline constexpr int WidthsDiffer = -4769;  // of front and back
inline constexpr int InvalidEndorserText = -4771;
inline constexpr int EndorserMisplaced = -4774;
inline constexpr int EndorserTextTooLong = -4778;
}  // namespace error

// Values of "UseStartButton".
namespace start_mode {
inline constexpr int Manual = 0;
inline constexpr int StartKey = 2;
inline constexpr int Automatic = 3;  // as soon as paper lies in the feeder
}  // namespace start_mode

class JacanaDeviceC final : public SDKSTIPassthroughC {
  public:
    JacanaDeviceC() : SDKSTIPassthroughC({.record = StiRecord::Signed}) {}

  private:
    bool AcceptsDevice(const std::string& name) override { return name.starts_with("VK-38"); }
    int OnSense(const scsi::SenseData& sense) override;  // sense.cpp
};

class JacanaDriverC final : public SDKDriverBaseC {
  public:
    JacanaDriverC() { AddTags(JacanaSettings()); }
    CapabilityTable GetCapabilityTable() const override { return models_; }
    SDKDevC& Device() override { return device_; }

    // device_open.cpp
    void OnStart() override;
    void OnClose() override;
    void ReloadPageSizes() override;
    bool CheckModel() override;
    void Diagnose();  // the scanner tests itself, for several seconds
    bool HasEndorser() const { return hasEndorser_; }
    bool HasProcessor() const { return hasProcessor_; }  // it works on the image by itself

    // Before the first sheet: scan_start.cpp
    void PrepareScan() override;
    void DevStartBatch() override;
    bool DevPaperReady() override;

    // Each side: scan.cpp
    void DevStartWindow() override;
    void SendWindowTags() override;
    bool IsMirrored() override { return IsOn("Mirror"); }
    bool CountsPartsFromPage() const override { return true; }
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndWindow() override;
    void DevEndBatch() override;
    void DevCancel() override { batch_.isStopping = true; }
    void DevStopFeeding() override { batch_.isStopping = true; }

    // imprinter.cpp
    ResultWord DownloadEndorser(LPARAM) override;
    std::string GetEndorserText();  // as it will be on the next sheet
    void TestEndorser();            // prints the scanner's own pattern on a sheet
    void ResetInkCounter();

    // dialogs.cpp
    int LoadGammaFile(SDKTagBaseC* data, SDKTagBaseC* length, HWND owner) override;
    int LoadDitherFile(SDKTagBaseC* data, SDKTagBaseC* length, SDKTagBaseC* width, HWND owner) override;

  private:
    static constexpr unsigned simulatedFeeder = 0x07BD;  // of the connection "None": it has everything
    enum class EndorserMode { Off, BeforeScan, AfterGoodScan };

    bool IsOn(std::string_view setting) { return GetTagLong(setting) != 0; }
    bool WaitsForKey() { return GetTagLong("UseStartButton") != start_mode::Manual; }

    void ClaimScanner();  // device_open.cpp

    // start_key.cpp
    bool SeesPaper();
    int NobodyStarts();  // the error
    // `inVain`: the error when nobody presses it in time. Behind a sheet that is error::NoPage: the batch is complete.
    void WaitForStartKey(int inVain);
    bool HasStartKey(int inVain);  // false: nobody wants another stack

    // scan_start.cpp
    void WakeUp();
    void Reserve();
    void Release();
    void SendMode(const scsi::ModePage& page);
    void SendModes();
    void SendImageModes();
    bool MeasuresSheets();
    bool FeedsAhead();
    void DetectWidth();
    void StartFeeding();
    void SendDithers();
    void SendTones();

    // window.cpp
    struct ScannedArea {  // dots, as it lies in the scanner
        TagLong left, top, width, length;
        SDKRatC xResolution, yResolution;
    };
    struct Halftone {
        int composition = 0, code = 0, number = 0;
    };

    ScannedArea GetScannedArea();  // moved by what the scanner is out
    void SendWindow();
    void FillSide(jacana::WindowDescriptor& window, int side);
    void FillWindow(jacana::WindowDescriptor& window);
    std::uint32_t GetThreshold();
    int GetDither();
    Halftone GetHalftone();
    void FillSections(jacana::WindowDescriptor& window);
    void FillChannels(jacana::WindowDescriptor& window);

    // scan.cpp
    template <typename Work>
    void OnStack(Work work);
    void ReadScanned(SDKMsgPtr& data);
    void PutJpegHeader(SDKMsgDataC& first);
    void EndSide();
    void EndWithPaper(int lines);
    void FillUp(SDKMsgPtr& data);
    void HoldBack(SDKMsgPtr& data);
    bool FillUpCoded(int lines);  // false: the page stays as it is
    void Eject();

    // imprinter.cpp
    EndorserMode GetEndorserMode();
    void SendEndorserSetup();
    TagLong GetEndorserOffset();
    enum class Imprint { OnNextSheet, OnThisSheet, None };
    void SendEndorserText(Imprint imprint);
    void CountImprint(const std::function<void()>& print);

    JacanaDeviceC device_;
    std::vector<CapabilityRow> models_ = JacanaModels(simulatedFeeder);
    bool hasEndorser_ = true;
    bool hasProcessor_ = true;

    bool isReserved_ = false;
    bool startKeySeen_ = false;
    bool goesOn_ = false;  // the last batch was asked for some sheets only, and the next ones belong to them

    struct Batch {
        bool isStopping = false;
        bool hasStarted = false;
        bool feederIsEmpty = false;
        LONG detectedWidth = 0;  // dots; 0: it wasn't asked for
    };
    Batch batch_;

    struct Side {
        std::size_t lineBytes = 0;  // of what isn't compressed
        std::size_t expected = 0;   // bytes that a page must have; 0: it ends where its data end
        std::size_t received = 0;
        std::vector<std::uint8_t> coded;  // of a page in Group 4 that may have to be filled up
        std::size_t mostCoded = 0;        // bytes that it can have; 0: it is none
        SDKMsgPtr first;                  // was read to see that there is a sheet
        bool hasEnded = false;            // the scanner has no more of it
        bool isComplete = false;
        bool isGood = false;
    };
    Side side_;

    int printedCharacters_ = 0;  // since the ink cartridge was replaced
    bool knowsInk_ = false;
    bool hasWarnedOfInk_ = false;
    bool hasSheet_ = false;    // unless the feeder turns out to be empty
    bool hasPrinted_ = false;  // on this sheet
    bool printsTest_ = false;
};
