// How a scan runs through a driver. The kit calls these hooks, in this order; a driver overrides what it needs:
//
//     PrepareScan                                     once
//     DevStartBatch                                   once: the scanner wakes up and hears what to scan
//         DevStartWindow                              each side: its sheet is fed, unless it has been already
//         SendWindowTags                              what the page is like
//         DevReadFirst, DevReadNext, DevReadNext ...  its data
//         DevEndWindow
//     DevEndBatch                                     once, after an error too
//
// What a hook throws says how it goes on: error::EndOfData the side is complete, error::NoPage the feeder is empty,
// error::ScanStopped this page is broken off and the scan goes on. Any other error ends the scan, and the user is told.
#pragma once

#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "kit/device/device.h"
#include "kit/scan/messages.h"
#include "kit/scan/scan_thread.h"
#include "kit/settings/setting_owner.h"

// What the scanner does. Called on the scan thread, but for DevPaperReady.
class DevHooks {
  public:
    virtual ~DevHooks() = default;

    virtual void DevStartBatch() {}
    // Once for each side, or for each window that "Window" names. Scan() tells which it is: when the scanner takes all
    // windows of a sheet at once, only the first one (IsSheetStart) feeds.
    virtual void DevStartWindow() {}
    // What the page is like: overriders call the kit's version, then PutTag what is different. Tags that are put before
    // this belong to no page.
    virtual void SendWindowTags() {}
    // The next piece of the side's data; null when the scanner has none yet. With error::EndOfData the last piece may
    // come. ReadPiece does all of it for most scanners (read_piece.h).
    virtual void DevReadFirst(SDKMsgPtr& data) { DevReadNext(data); }
    virtual void DevReadNext(SDKMsgPtr& /*data*/) { throw error::EndOfData; }
    virtual void DevEndWindow() {}
    virtual void DevEndBatch() {}

    // The user has had enough. Both come at most once a scan, before a side begins or while its data comes. The kit goes
    // on reading the side to its end.
    virtual void DevCancel() {}
    virtual void DevStopFeeding() {}  // only where the "Feeder" setting says that the scanner stops by itself

    // Whether paper lies in the feeder. Asked when an application wants to know and the scanner is idle (then on the
    // application's thread), and before a scan that takes the flatbed when the feeder is empty.
    virtual bool DevPaperReady() { return true; }
};

// Does what other hooks do, but for those that are overridden.
class HooksAround : public DevHooks {
  public:
    explicit HooksAround(DevHooks& hooks) : hooks_(hooks) {}
    void DevStartBatch() override { hooks_.DevStartBatch(); }
    void DevStartWindow() override { hooks_.DevStartWindow(); }
    void SendWindowTags() override { hooks_.SendWindowTags(); }
    void DevReadFirst(SDKMsgPtr& data) override { hooks_.DevReadFirst(data); }
    void DevReadNext(SDKMsgPtr& data) override { hooks_.DevReadNext(data); }
    void DevEndWindow() override { hooks_.DevEndWindow(); }
    void DevEndBatch() override { hooks_.DevEndBatch(); }
    void DevCancel() override { hooks_.DevCancel(); }
    void DevStopFeeding() override { hooks_.DevStopFeeding(); }
    bool DevPaperReady() override { return hooks_.DevPaperReady(); }

  private:
    DevHooks& hooks_;
};

using PageStages = std::vector<std::unique_ptr<PageStage>>;

// A driver as its scans see it.
class ScanHooks : public SettingOwner, public DevHooks {
  public:
    ScanHooks();
    ~ScanHooks() override;

    // On the application's thread, before the scan thread starts; settings are those of the scan from here on.
    virtual void PrepareScan() {}
    // What pages pass behind the scanner, in order (page_filter.h, whole_page_stage.h). The kit's own filters are there
    // already, where the settings ask for any; a driver puts its stages before or behind them.
    virtual void AddStages(PageStages& /*stages*/) {}
    PageStages MakeStages();
    virtual void BeforeSheet() {}  // on the scan thread; what it throws ends the scan
    virtual void OnScanThreadEnd() {}

    // Who feeds: the scanner, or with the connection "None" simulated pages.
    virtual DevHooks& Hooks();
    // As they say. Who keeps asking gets the second look with his next question.
    virtual bool IsPaperReady(bool keepsAsking);
    // While sheets are put in, and behind each, a sensor may say once more that there are none. So it is asked again, unless
    // the answer has taken its time.
    static bool LookForPaper(const std::function<bool()>& sensor);
    // A page that the kit draws begins, with this many dots and lines as it is fed. The driver may change that, put tags, or
    // throw what a scanner would report.
    virtual void OnDemoPage(int& /*width*/, int& /*lines*/) {}

    ScanThread& Scan() { return *scan_; }
    bool IsScanning() const override { return scan_->IsRunning(); }

    // Whether the side at hand is mirrored across the paper's way, by the scanner or behind it, before pages are turned.
    virtual bool IsMirrored() { return false; }

    // ---- For hooks

    // The attributes that open each page, from the settings: how the scanner delivers it.
    void PutPageTags();
    void SendWindowTags() override { PutPageTags(); }
    void PutTag(int tag, LONG value) { Scan().Put(std::make_unique<SDKMsgTagLongC>(tag, value)); }
    void PutTag(int tag, Rational value) { Scan().Put(std::make_unique<SDKMsgTagRatC>(tag, value)); }
    void PutTag(int tag, std::string text) {
        Scan().Put(std::make_unique<SDKMsgTagAsciiC>(tag, std::move(text)));
    }
    // What only a stage of this driver has to know of the page, as a type that both know: WholePage::TakeNote.
    template <typename Note>
    void PutNote(Note note) {
        Scan().Put(std::make_unique<SDKMsgNoteC>(std::move(note)));
    }

    // Does `work` again, every half a second, while it fails with one of these errors: for scanners that wake up or
    // warm up. The last error passes when the time is over; a cancelled scan ends with error::Cancelled, a stopped one
    // with error::NoPage, before any sheet moves. While a side is read, wait with Scan().Pause instead: the side is still
    // wanted after a stop.
    template <typename Work>
    void KeepTrying(int milliseconds, std::initializer_list<int> errors, Work work) {
        AskUntilReady({.sleeps = errors, .milliseconds = milliseconds}, work, [this] { WaitAMoment(); });
    }

    // Between two questions to the scanner, in a scan or on the application's thread. Throws error::Cancelled or
    // error::NoPage when the answer isn't wanted any more.
    virtual void WaitAMoment(int milliseconds = 500) const;

    // Lets the application breathe; a negative answer breaks a wait off.
    virtual int Yield() const { return 0; }

  protected:
    DevHooks& SimulatedPages();
    // Three sheets that the kit draws, unless the driver has others.
    virtual std::unique_ptr<DevHooks> MakeSimulatedPages();

  private:
    virtual std::unique_ptr<PageStage> MakeFilters();
    void StopScanAhead() override { scan_->Stop(); }
    int GetPagesAhead() override { return scan_->PagesAhead(); }
    std::unique_ptr<DevHooks> simulatedPages_;  // once they were asked for
    std::unique_ptr<ScanThread> scan_;
};
