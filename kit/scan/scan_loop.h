// What the scan thread does: batches of sheets, sheets of sides, sides of windows, each through its hooks
// (scan_hooks.h).
#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "kit/scan/queue.h"
#include "kit/scan/scan_thread.h"
#include "kit/scan/side_size.h"
#include "kit/settings/capabilities.h"
#include "platform/system/time.h"
#include "runtime/protocol.h"

class DevHooks;

class ScanLoop {
  public:
    ScanLoop(ScanHooks& driver, SDKQueueC& pages) : driver_(driver), pages_(pages) {}

    // `sides`: -1 until the feeder is empty. Puts the pages that `device` delivers and returns the message that ends the
    // scan, or throws what ended it.
    SDKMsgPtr Run(DevHooks& device, int sides, ScanMode mode);

    // From any thread.
    std::atomic<bool> cancelRequested = false;
    std::atomic<bool> stopRequested = false;
    std::atomic<int> runningStages = 0;

    // For hooks, while Run runs.
    void Note(const SDKMsgC& message) { size_.Note(message); }  // that goes by
    void OnJobSeparator();
    void OnFeedAction();
    void InsertSeparatorPage();
    void ChooseSides();  // as "ScanType" says

    void BeginStack() {
        due_.clear();
    }  // while no scan runs: the next sheet has nothing to do with the last one
    bool IsDuplex() const { return duplex_; }
    bool IsFlatbed() const { return scanType_ == scan_type::Flatbed; }
    bool IsFrontSide() const { return frontSide_; }
    bool IsSheetStart() const { return window_ == 0 || window_ == FirstWindow(); }
    int CurrentWindow() const { return window_; }

  private:
    struct FeederIsEmpty {};  // thrown where the flatbed takes over

    void BeginBatch();
    void ResolveScanType();
    bool TriesFlatbedAfter(int code) const;
    void UseFlatbed();
    void StartDevice();
    void ScanSheets();
    bool ScanWindow();
    bool ReadWindow();
    void PassRequests();
    std::optional<int> RunBatch(bool resolved);
    int NextWindow();
    void AdvanceWindow();
    void SkipSheet();
    void PassNextPage();
    bool EndsAtSheet() const;
    bool ScansBothSides();
    int FirstWindow() const;
    void BeginPage();
    void TellSheet(int sheet);
    void PutDueTags();
    void SetWindow(int window);
    int SidesOfSheet() const { return duplex_ ? 2 : 1; }

    ScanHooks& driver_;
    DevHooks* device_ = nullptr;  // who feeds
    SDKQueueC& pages_;
    std::vector<SDKMsgPtr> held_;  // what this sheet has to say about the next one
    std::vector<SDKMsgPtr> due_;   // ... goes out with that, which may be in another scan

    ScanMode mode_ = ScanBatch;
    int sidesToGo_ = 0;
    int scanType_ = 0;
    int separatorMode_ = 0;
    int sheet_ = 1;             // counted on from scan to scan
    bool isSheetTold_ = false;  // a page had this number, or what was lost
    int window_ = 0;            // 0: the only one; 1, 2 ... of the front; -1, -2 ... of the back
    bool duplex_ = false;
    bool frontSide_ = true;
    bool mayUseFlatbed_ = false;
    bool deviceStops_ = false;  // the scanner ends the feeding by itself when it is asked to
    bool manySheets_ = false;

    enum class Fate { Read, LeftOut, ScannedAgain };

    bool batchStarted_ = false;
    bool pageOpen_ = false;  // its start went out, its end didn't
    bool windowOpen_ = false;
    Fate fate_ = Fate::Read;  // of the window at hand
    bool endRequested_ = false;
    std::optional<Deadline> cancelled_;  // once the scanner has been told: until when a side may go on
    bool toldStop_ = false;
    SideSize size_;
};
