// The driver of the Brisca VM-46, a scanner for cheques and cards: both sides, the line of magnetic ink as text, sorting
// by it into two pockets, print on the sheet.
//
//     scan.cpp        sheet by sheet
//     scan_mode.cpp   what the scanner is told before
//     imaging/        what the host does with the pages
//     settings*.cpp   a file for each subject
//
// What all Brisca scanners have in common is in drivers/brisca.
#pragma once

#include "drivers/brisca/device.h"
#include "drivers/brisca/sheet.h"
#include "kit/driver/driver.h"

CapabilityTable PloverModels();             // models.cpp
std::span<const Setting> PloverSettings();  // settings.cpp

class PloverDeviceC final : public BriscaDeviceC {
  private:
    bool AcceptsDevice(const std::string& name) override;
};

class PloverDriverC final : public SDKDriverBaseC {
  public:
    PloverDriverC() { AddTags(PloverSettings()); }
    CapabilityTable GetCapabilityTable() const override { return PloverModels(); }
    PloverDeviceC& Device() override { return device_; }

    // ---- A scan (scan.cpp)

    void DevStartBatch() override;
    bool DevPaperReady() override { return device_.HasPaper(); }
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndBatch() override;
    void DevCancel() override;
    void DevStopFeeding() override;

    std::vector<std::unique_ptr<PageStage>> MakeStages() override;

  private:
    // scan_mode.cpp
    void DefineScanMode();
    void SetWindow(brisca::WindowNumber number);
    SIZE GetScannedDots();
    brisca::LineLayout GetLineLayout();

    PloverDeviceC device_;

    // ---- The scan thread's own

    brisca::SheetReader sheet_;
    bool stopsFeeding_ = false;
};
