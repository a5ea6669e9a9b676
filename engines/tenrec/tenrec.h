// The engine for a flatbed on USB with a feeder and a film holder. There is one in a process: one scanner, one page at a
// time. While it scans, all others hear that it's busy.
#pragma once

#include <array>
#include <atomic>

#include "engines/common/usb_engine.h"

class Tenrec : public UsbEngine {
  public:
    Tenrec();

    // device_open.cpp
    void InitializeScanner();
    void ReadAbility(EngineAbility& ability);
    void ReadAbility(EngineAbilityEx& ability);
    void SwitchLamp(bool on);
    void CheckLamp();  // throws unless it's ready

    // scan.cpp
    void SetScanParameter(const EngineScanParam& page);
    void SetTones(std::span<const std::uint8_t> levels, int channel);
    void StartScan();
    void ReadScan(std::span<std::uint8_t> buffer);
    void StopScan();
    void GiveGainsBack();
    void Calibrate();  // calibration.cpp

    // What the sensor saw at the last calibration: pixel by pixel, 16 bits
    std::span<const std::uint32_t> White() const { return white_; }
    std::span<const std::uint32_t> Dark() const { return dark_; }

    // Unless it says that something is wrong.
    void ExpectReady() { link.Run(scsi::TestUnitReadyCDB()); }
    void FeedPaper() {
        ExpectReady();
        UsbEngine::FeedPaper();
    }

    std::atomic<bool> isFast = true;
    std::atomic<bool> isTesting = false;  // by the maker

  private:
    void PlanPage();
    void SendWindow();
    void AdjustGains();
    void SendGains(const std::array<std::uint8_t, 3>& steps);
    void ResetTones();

    bool isKnown_ = false;                      // what it can do
    bool hasEnded_ = false;                     // the sheet, before all its lines have come
    std::optional<std::array<int, 9>> matrix_;  // 1/10000
    // Red, green and blue, as the scanner has found them for itself; empty while it has them
    std::optional<std::array<std::uint8_t, 3>> foundGains_;

    std::vector<std::uint32_t> white_, dark_;
};

extern Tenrec tenrec;
