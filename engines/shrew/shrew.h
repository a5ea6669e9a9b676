// The engine for the SCSI scanners OSTREL s15 and s83. There is one in a process: one scanner, one page at a time.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engines/common/ability.h"
#include "engines/common/page_lines.h"
#include "engines/shrew/back_side.h"
#include "engines/shrew/device.h"

class Shrew {
  public:
    EngineCalls calls{{.lock = "CV_SCANNER", .patience = 5000, .isBusy = 162, .noMemory = 127}};
    ShrewDevice device;

    // Who it is (device_open.cpp)
    void InitializeDriver();
    void TerminateDriver();
    void InitializeScanner();
    void ReadAbility(EngineAbility& ability);
    void ReadAbility(EngineAbilityEx& ability);
    int TakeStatus();

    // A page (scan.cpp). Of a sheet that is scanned on both sides, the back waits until the front has ended
    bool HasBackWaiting() const { return isBackWaiting_; }
    void SetTones(std::span<const std::uint8_t> levels, int channel);
    void SetTones(std::span<const std::uint16_t> levels, int channel);
    void SetScanParameter(const EngineScanParam& page);
    void StartScan();
    void ReadScan(std::span<std::uint8_t> buffer);
    void StopScan();

    // One command each (maintenance.cpp)
    void SwitchLamp(bool on);
    int ReadLamp();
    bool HasPaper();

    const engine::InquiryData& Scanner() const { return scanner_; }
    int speedMode = 1;

  private:
    struct ToneTable {
        std::array<std::uint8_t, 4096> levels;
        bool operator==(const ToneTable&) const = default;
    };
    static ToneTable PlainTones();

    void Inquire();
    void CheckLamp();
    void SendWindow();
    void FillWindow(engine::WindowData& window) const;
    void SendTones();
    void SendTones(int channel);
    void Calibrate();  // calibration.cpp
    void ReadBlock();
    void MakeLines();

    bool IsColour() const { return page_.ScanMode >= engine::Colour; }
    bool IsDuplex() const { return page_.ScanMethod == engine::BothSides; }

    engine::InquiryData scanner_;
    bool hasFeeder_ = true;

    std::array<ToneTable, 4> tones_ = {PlainTones(), PlainTones(), PlainTones(), PlainTones()};
    std::array<std::optional<ToneTable>, 3> sentTones_;  // since the scanner was found

    EngineScanParam page_;
    int xResolution_ = 0, yResolution_ = 0;
    LineFormat format_;
    std::size_t greenBehind_ = 0, blueBehind_ = 0;  // lines after which these colours see what red has seen

    // Of the side that is being read
    std::size_t linesToRead_ = 0;        // that the scanner still has
    std::size_t linesToMake_ = 0;        // that the caller hasn't got
    std::vector<std::uint8_t> scanned_;  // lines as they came, of which some wait for a later colour
    std::vector<std::uint8_t> ready_;    // lines for the caller
    std::size_t given_ = 0;              // bytes of them
    BackSide back_;
    bool isBackWaiting_ = false;
};

extern Shrew shrew;
