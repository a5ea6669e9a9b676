// What the scan thread does: batches of sheets, sheets of sides, sides of windows.
//
//     DevStartBatch
//         DevStartWindow  SendWindowTags  DevReadFirst  DevReadNext ...  DevEndWindow     one window
//         ...
//     DevEndBatch
//
// The driver's hooks tell by what they throw how it goes on: -4522 the window is complete, -4401 the feeder is empty,
// -4464 the page is broken off but the scan goes on, anything else ends it.
#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "kit/scan/queue.h"
#include "kit/settings/capabilities.h"
#include "runtime/protocol.h"

class SDKDriverBaseC;

class ScanLoop {
  public:
    ScanLoop(SDKDriverBaseC& driver, SDKQueueC& pages) : driver_(driver), pages_(pages) {}

    // `sides`: -1 until the feeder is empty. Puts the pages and returns the message that ends the scan, or throws what
    // ended it.
    SDKMsgPtr Run(int sides, int mode);

    // From any thread.
    std::atomic<bool> cancelRequested = false;
    std::atomic<bool> stopRequested = false;
    std::atomic<int> runningStages = 0;

    // For hooks, while Run runs.
    void OnJobSeparator();
    void OnFeedAction();
    void InsertSeparatorPage();
    bool IsDuplex() const { return duplex_; }
    bool IsFlatbed() const { return scanType_ == scan_type::Flatbed; }
    bool IsFrontSide() const { return frontSide_; }
    bool IsSheetStart() const { return window_ == 0 || window_ == FirstWindow(); }
    int CurrentWindow() const { return window_; }

  private:
    struct FeederIsEmpty {};  // thrown where the flatbed takes over

    void BeginBatch();
    void ResolveScanType();
    bool PaperReady();
    void UseFlatbed();
    void StartDevice();
    void ScanSheets();
    bool ScanWindow();
    bool ReadWindow();
    void PassRequests();
    std::optional<int> RunBatch(bool resolved);
    void AdvanceWindow();
    void SkipSheet();
    void PassNextPage();
    bool EndsAtSheet() const;
    bool ScansBothSides();
    int FirstWindow() const;
    void ReleaseHeldTags();
    void SetWindow(int window);
    void PassWindow(int window);
    int SidesOfSheet() const { return duplex_ ? 2 : 1; }

    SDKDriverBaseC& driver_;
    SDKQueueC& pages_;
    std::vector<SDKMsgPtr> held_;  // go out with the next sheet

    int mode_ = 0;
    int sidesToGo_ = 0;
    int scanType_ = 0;
    int separatorMode_ = 0;
    int window_ = 0;  // 0: the only one; 1, 2 ... of the front; -1, -2 ... of the back
    bool duplex_ = false;
    bool frontSide_ = true;
    bool mayUseFlatbed_ = false;
    bool deviceStops_ = false;  // the scanner ends the feeding by itself when it is asked to
    bool manySheets_ = false;

    bool batchActive_ = false;
    bool batchStarted_ = false;
    bool pageOpen_ = false;  // its start went out, its end didn't
    bool windowOpen_ = false;
    bool windowSkipped_ = false;
    bool restartBatch_ = false;  // the window shall be scanned once more
    bool endRequested_ = false;
    bool toldCancel_ = false;
    bool toldStop_ = false;
};
