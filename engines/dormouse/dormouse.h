// The engine for the Pagewright scanners on USB: a flatbed with a feeder and a panel with buttons. There is one in a process:
// one scanner, one page at a time.
#pragma once

#include "engines/common/usb_engine.h"

class Dormouse : public UsbEngine {
  public:
    Dormouse();

    // device_open.cpp
    void InitializeScanner();
    bool LoadFirmware();
    void ReadAbility(EngineAbility& ability);
    void ReadAbility(EngineAbilityEx& ability);
    void SwitchLamp(int state);

    // scan.cpp
    void SetScanParameter(const EngineScanParam& page);
    void SetTones(std::span<const WORD> levels, int channel);
    void SendMatrix(std::span<const int, 9> matrix);  // 1/10000
    void StartScan();
    bool ReadScan(std::span<std::uint8_t> buffer);  // false: the sheet has ended
    void Calibrate();                               // calibration.cpp
    void LoadMotor();                               // motor_table.cpp

    bool isFast = false;

  private:
    void Inquire();
    void CheckPage();
    void PlanPage();
    void SendWindow();
    void CheckLamp();
    void AdjustGains();
    void ResetTones();

    bool hasEnded_ = false;   // before all its lines have come
    bool hasMatrix_ = false;  // for this page
};

extern Dormouse dormouse;
