// The engine for the SCSI scanners OSTREL s15 and s83. There is one in a process: one scanner, one page at a time.
#pragma once

#include <array>
#include <cstdint>

#include "engines/common/ability.h"
#include "engines/common/page_assembler.h"
#include "engines/common/raw_data.h"
#include "engines/common/scan_parameters.h"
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
    void GetToKnow();  // all of it, unless that has happened: some programs call nothing else before
    void ReadAbility(EngineAbility& ability);
    void ReadAbility(EngineAbilityEx& ability);
    int TakeStatus();

    // A page (scan.cpp). Of a sheet that is scanned on both sides, the back waits until the front has ended
    bool HasBackWaiting() const { return isBackWaiting_; }
    bool HasUntouchedBack() const { return isBackWaiting_ && !back_.IsBegun(); }
    void SetTones(std::span<const std::uint8_t> levels, int channel);
    void SetTones(std::span<const std::uint16_t> levels, int channel);
    void SetScanParameter(const EngineScanParam& page);
    void StartScan();
    void ReadScan(std::span<std::uint8_t> buffer);
    void StopScan();
    void EndSheet();  // its back won't be read either

    // One command each (device_open.cpp)
    void SwitchLamp(bool on);
    int ReadLamp();
    bool HasPaper();

    const engine::InquiryData& Scanner() const { return scanner_; }
    int speedMode = 1;
    RawDataRecord LookAtSensor();  // calibration.cpp

  private:
    using ToneTable = std::array<std::uint8_t, 4096>;
    static ToneTable PlainTones();

    void Inquire();
    void CheckLamp();
    void SendMatrix();
    void SendColourCode();
    void StopMixing();
    void LimitResolution();
    void SendWindow();
    void FillWindow(engine::WindowData& window) const;
    int LengthOverAspi() const;
    void SendTones();
    void SendTones(int channel);
    void Calibrate();  // calibration.cpp
    void ReadBlock();

    bool MakesBits() const { return IsBlackAndWhite(page_) && !isAsWanted_; }  // of grey
    bool IsFromFeeder() const {
        const int method = page_.ScanMethod;
        return method == engine::Feeder || (method >= engine::BothSides && method <= 6);
    }
    bool IsDuplex() const { return page_.ScanMethod == engine::BothSides; }

    engine::InquiryData scanner_;
    bool hasFeeder_ = true;

    std::array<ToneTable, 4> tones_ = {PlainTones(), PlainTones(), PlainTones(), PlainTones()};

    EngineScanParam page_;
    int xResolution_ = 0, yResolution_ = 0;  // of the scanner
    bool isAsWanted_ = true;                 // that resolution
    bool mixesColours_ = false;              // the scanner, since a page that wanted it
    PagePlan plan_;
    PageAssembler side_;  // that is being read
    BackSide back_;
    bool hasBackToCome_ = false, isBackWaiting_ = false;
    bool hasFrontEnded_ = false, hasBackEnded_ = false;  // before the page
};

extern Shrew shrew;
