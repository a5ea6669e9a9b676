// The Glimmerton 755 feeds single sheets. It speaks to no driver but to its maker's scan object, which writes each page
// into a bitmap file (scanner_object.h); the driver delivers that.
#pragma once

#include "drivers/quail/scanner_object.h"
#include "kit/driver/driver.h"
#include "kit/scan/page_image.h"

CapabilityTable QuailModels();             // models.cpp
std::span<const Setting> QuailSettings();  // settings.cpp

// There is one scanner at most: "USB".
class QuailDeviceC final : public SDKDevC {
  public:
    std::string Place() const override { return IsNoDevice() ? "" : "Glimmerton 755"; }
    void SetConnection(const std::string& text) override;
    void BeginConnections() override { isListed_ = false; }
    bool NextConnection(std::string& text, std::string& description) override;
    bool MatchInquiry(const std::string&, const std::string&, int) override;

  private:
    void Look();

    bool isListed_ = false;
    std::optional<bool> isThere_;  // nothing: nobody has looked yet
};

class QuailDriverC final : public SDKDriverBaseC {
  public:
    QuailDriverC() { AddTags(QuailSettings()); }
    CapabilityTable GetCapabilityTable() const override { return QuailModels(); }
    SDKDevC& Device() override { return device_; }

    void OnStart() override;
    void OnClose() override;

    // scan.cpp
    DevHooks& Hooks() override { return isSimulated_ ? SimulatedPages() : *this; }
    std::unique_ptr<DevHooks> MakeSimulatedPages() override;
    bool DevPaperReady() override;
    void DevStartBatch() override;
    void DevStartWindow() override;
    void SendWindowTags() override;
    void DevReadNext(SDKMsgPtr& data) override;

  private:
    bool IsSwitchedOn(const char* name) const;  // in the settings file, for trying things out
    void WaitForPaper();
    void TakeOver(const std::optional<std::string>& file, int withoutPage);
    ScanRequest GetRequest();

    QuailDeviceC device_;
    ScannerObject scanner_;
    bool isSimulated_ = false;
    PageImage page_;
};

// The file through which pages come, in the user's own folder for such files.
std::string BitmapPath();
