// What the drivers of Brisca's scanners share: the way of a batch through the scanner, the panel beside the application, one
// page where a single one is wanted. A driver gives its tables and its device, and does each step's rest in its own way:
//
//     class PloverDriverC final : public BriscaDriverC {
//       public:
//         PloverDriverC() : BriscaDriverC(ploverPanel) {}
//         void DevStartWindow() override;                      // waits for a sheet and feeds it
//       private:
//         void DefineScanMode() override;                      // what the scanner is told before
//         std::unique_ptr<PageStage> MakeOwnStage() override;  // what the host does with the pages
//         std::unique_ptr<DevHooks> MakeLoggedHooks() override;  // what the log tells of the scan
//     };
#pragma once

#include <memory>
#include <optional>

#include "drivers/brisca/device.h"
#include "drivers/brisca/maker_panel.h"
#include "drivers/brisca/preferences.h"
#include "drivers/brisca/sheet.h"
#include "drivers/brisca/single_page.h"
#include "kit/driver/driver.h"

class BriscaDriverC : public SDKDriverBaseC, public brisca::PreferenceUser {
  public:
    explicit BriscaDriverC(const brisca::PanelKind& panel) : panel_(*this, panel) {}
    BriscaDeviceC& Device() override = 0;
    GeometryFilters GetGeometryFilters() const override { return GeometryFilters::OfDriver; }
    brisca::MakerPanel& Panel() { return panel_; }
    int ReadToneFile(SDKTagBaseC* table, HWND owner);  // that the user of a dialog chooses
    ResultWord MessageProc(UINT message, WPARAM param1, LPARAM param2) override;  // with its line in the log
    LRESULT CallDialogCallback(const std::string& dialog, const char* event, LPARAM data) override;

    // ---- A scan

    DevHooks& Hooks() override;  // while a log is kept, with each step in it
    bool ScansAhead() override { return !GetTagLong("TwainScanMode") && SDKDriverBaseC::ScansAhead(); }
    bool DevPaperReady() override { return !singlePage_.HasEnough() && Device().IsPaperReady(); }
    void OnStackStart() override { beginsStack_ = true; }
    void PrepareScan() override;
    void DevStartBatch() override;
    void DevEndBatch() override;
    void DevCancel() override { DevStopFeeding(); }
    void DevStopFeeding() override;
    void AddStages(PageStages& stages) override;

  protected:
    virtual ResultWord Answer(UINT message, WPARAM param1, LPARAM param2);
    virtual std::unique_ptr<DevHooks> MakeLoggedHooks() = 0;  // scan_log.cpp
    virtual void LogMessage(UINT message, WPARAM param1, LPARAM param2,
                            std::optional<ResultWord> result) = 0;  // message_log.cpp; none: it has just come
    virtual void DefineScanMode() = 0;
    virtual std::unique_ptr<PageStage> MakeOwnStage() = 0;
    virtual brisca::ScanPanel::Buttons TakeButtons() { return panel_.TakeButtons(); }
    virtual void OnNewBatch() {}  // the operator wants one to begin with the next sheet
    virtual void OnSheetFed() {}  // it is on its way, and not scanned yet

    void WakeUp(int milliseconds);  // waits for a scanner that isn't ready yet; throws when it doesn't get so
    void ReadButtons();             // into `pressed_`
    void FeedSheet(bool bothSides);  // and begins to scan it
    void TellCounts();               // with each page
    void NoteFedSheet() { ++fedSheets_; }
    int FedSheets() const { return fedSheets_; }

    brisca::MakerPanel panel_;
    brisca::SinglePage singlePage_;

    // ---- The scan thread's own

    brisca::SheetReader sheet_;
    bool stopsFeeding_ = false;
    struct {
        bool start = false, stop = false;
    } pressed_;               // by the operator, in this batch
    bool beginsJob_ = false;  // the next page

  private:
    std::unique_ptr<DevHooks> loggedHooks_;  // once they were asked for
    bool beginsStack_ = false;
    int scannedPages_ = 0, fedSheets_ = 0;
};
