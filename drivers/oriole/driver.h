// The Valdo PV-3688: a flatbed that may have a feeder, and a unit that turns its sheets.
#pragma once

#include "drivers/oriole/protocol.h"
#include "kit/driver/driver.h"

std::span<const Setting> OrioleSettings();  // settings.cpp

class OrioleDriverC final : public SDKDriverBaseC {
  public:
    OrioleDriverC() { AddTags(OrioleSettings()); }
    CapabilityTable GetCapabilityTable() const override;  // models.cpp
    SDKDevC& Device() override { return device_; }
    bool CheckModel() override;
    bool HasFeeder(unsigned) override { return hasFeeder_; }
    std::string GetFilterPipe() override;

    // scan.cpp
    bool DevPaperReady() override;
    void DevStartBatch() override;
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadNext(SDKMsgPtr& data) override;
    void DevEndBatch() override;
    void DevCancel() override { isCancelled_ = true; }

  private:
    bool Has(Source source, bool ScannerStatus::*unit);  // driver.cpp
    bool SeesPaper();
    void FeedSheet();
    void StartPage();
    struct PaperSize {
        int width, length;  // tenths of a millimetre
    };
    PaperSize DetectSize();
    PageParameters GetParameters();
    void SendTables(const PageParameters& page);

    OrioleDeviceC device_;
    bool hasFeeder_ = true, hasDuplex_ = true;

    Source source_ = Source::Glass;
    bool isLoaded_ = false;  // a sheet is on its way through the feeder
    bool isCancelled_ = false;
    PageParameters page_;
};
