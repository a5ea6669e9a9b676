// One scanner at work: the thread that drives it, the stages that its pages pass, and the end where the application
// takes them out.
//
// The application's thread starts a scan and reads. The scan thread runs the driver's hooks (scan_hooks.h) and puts
// what they deliver; it holds a use of the device for as long as it runs. Whatever goes wrong on the way, the
// last message is a scan done or an error, so a reader never waits in vain.
#pragma once

#include <memory>

#include "kit/scan/messages.h"

class ScanHooks;
class SDKQueueC;

// What a scan is for. A page-wise one that finds no paper fails with -4401 where a batch would turn to the flatbed.
enum ScanMode : int { ScanPageWise = 0x1000, ScanBatch = 0x2000 };

// A step that pages take behind the scanner, on a thread of its own: deskewing, filters, barcodes. Returns after it
// has passed on a scan done or an error. What it throws becomes the end of the scan. page_filter.h has one that most
// stages can start from.
class PageStage {
  public:
    virtual ~PageStage() = default;
    virtual void Run(SDKQueueC& input, SDKQueueC& output) = 0;
};

class ScanThread {
  public:
    explicit ScanThread(ScanHooks& driver);
    ~ScanThread();
    ScanThread(const ScanThread&) = delete;
    ScanThread& operator=(const ScanThread&) = delete;

    // Freezes the settings, empties the queues and starts the stages and the thread. `sides` is -1 until the feeder is
    // empty.
    void Start(int sides, ScanMode mode);
    void BeginStack();  // before its first scan

    // The next message for the application. Null when none has come in `milliseconds`; negative: waits for as long as it
    // takes. 0: also what hooks have put while no thread runs.
    SDKMsgPtr Get(int milliseconds = -1);

    // The reader has finished a page: another one may be read ahead.
    void ReleaseWindow();
    int PagesAhead() const;

    // Ends the scan as soon as the scanner lets it, or behind the current sheet.
    void Cancel();
    void Stop();

    // Waits for the scan thread and the stages, and throws away what is left in the queues.
    void Join();
    void Abandon();  // ... whose pages nobody will read
    bool IsRunning() const;

    bool HasPaper(bool keepsAsking);  // asks the scanner, while no scan runs

    // ---- For the driver's hooks

    void Put(SDKMsgPtr message);  // the page's way through the stages begins here

    // Hooks that wait long look at these, or wait with Pause: it throws error::Cancelled as soon as the scan is
    // cancelled.
    bool IsCancelled() const;
    bool IsStopRequested() const;  // no further sheet is wanted
    void Pause(int milliseconds) const;

    void OnJobSeparator();       // a separator sheet came by: does what "DetectJobSep" says
    void OnFeedAction();         // ... what tag 4192 says
    void InsertSeparatorPage();  // an empty page that ends the job
    void OnSidesChanged();       // a hook has changed the scan's "ScanType" before a sheet's first window

    bool IsDuplex() const;
    bool IsFlatbed() const;
    bool IsFrontSide() const;
    bool IsSheetStart() const;  // the first window of a sheet; scanners may scan the others with it
    int CurrentWindow() const;  // 0, or 1 and up for front windows and -1 and down for back ones

  private:
    struct Stage;
    struct Work;

    SDKQueueC& Output();
    void StartThreads(int sides, ScanMode mode);
    void Run(int sides, ScanMode mode);
    void WaitForStages();
    void RunStage(Stage& stage, SDKQueueC& input);

    ScanHooks& driver_;
    std::unique_ptr<Work> work_;
};
