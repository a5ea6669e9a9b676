/*
 * Moves pages from the scanner to the reader through a chain of threads. The scan thread fills
 * `pages`, each stage reads the queue before it and fills its own, and the reader takes messages
 * from the last queue. Requests go the other way as flags in the loop that the scan thread runs.
 * Errors travel as messages too: the one that ends a scan is its last message, behind the pages
 * that came before it. Start waits for the scan before and clears up after it, so every scan
 * begins with empty queues.
 */
#include "kit/scan/scan_thread.h"

#include <algorithm>
#include <atomic>
#include <system_error>
#include <thread>
#include <vector>

#include "kit/device/device.h"
#include "kit/device/device_claim.h"
#include "kit/module/catch_error.h"
#include "kit/scan/page_repair.h"
#include "kit/scan/scan_hooks.h"
#include "kit/scan/scan_loop.h"
#include "platform/system/sync.h"

// Threads keep references to a stage and its queue, so stages are held by pointer and stay where
// they are while the vector grows.
struct ScanThread::Stage {
    explicit Stage(std::unique_ptr<PageStage> work) : work(std::move(work)) {}
    std::unique_ptr<PageStage> work;
    SDKQueueC output;
    std::thread thread;
};

// `pages` stands before `loop`, which takes a reference to it when it is built.
struct ScanThread::Work {
    explicit Work(ScanHooks& driver) : loop(driver, pages) {}
    PageQueue pages;
    ScanLoop loop;
    std::vector<std::unique_ptr<Stage>> stages;
    std::thread thread;
    bool hasScanCopy = false;
    std::atomic<bool> running = false;  // the scanner is at work; its pages may be read later
};

namespace {

// The error that ends a scan. Readers go on behind "scan stopped", so that can't be it.
SDKMsgPtr EndWith(int code) {
    return std::make_unique<SDKMsgErrorC>(code == error::ScanStopped ? error::General : code);
}

template <typename Work>
std::thread StartThread(Work work) {
    try {
        return std::thread(std::move(work));
    } catch (const std::system_error&) {
        throw error::ThreadFailed;
    }
}

}  // namespace

ScanThread::ScanThread(ScanHooks& driver) : driver_(driver), work_(std::make_unique<Work>(driver)) {}

ScanThread::~ScanThread() {
    Abandon();
}

// Join comes first and only waits: a scan that is still going isn't cancelled by a new one.
void ScanThread::Start(int sides, ScanMode mode) {
    Join();
    const Capabilities& capabilities = driver_.GetCapabilities();
    work_->pages.SetMaxBytes(capabilities.bufferLimit);
    work_->pages.SetReadAhead(capabilities.readAheadWindows);
    // Cleared before a thread starts, so a Cancel or Stop after Start counts for this scan, and
    // one from before is forgotten.
    work_->loop.cancelRequested = work_->loop.stopRequested = false;

    driver_.BeginScanCopy();
    // Set only once the copy exists: if BeginScanCopy throws, Join has none to end.
    work_->hasScanCopy = true;
    try {
        {
            const ScanThreadMark asScanThread(driver_);
            driver_.PrepareScan();
            for (auto& stage : driver_.MakeStages())
                work_->stages.push_back(std::make_unique<Stage>(std::move(stage)));
        }
        StartThreads(sides, mode);
    } catch (...) {
        // StartThreads sets this before the thread exists, so a failure has to take it back.
        work_->running = false;
        work_->pages.Put(std::make_unique<SDKMsgScanDoneC>());  // for the stages that run already
        Join();
        throw;
    }
}

void ScanThread::BeginStack() {
    work_->loop.BeginStack();
}

void ScanThread::StartThreads(int sides, ScanMode mode) {
    work_->loop.runningStages = static_cast<int>(work_->stages.size());
    SDKQueueC* input = &work_->pages;
    for (const auto& stage : work_->stages) {
        stage->output.SetMaxBytes(driver_.GetCapabilities().bufferLimit);
        stage->thread = StartThread([this, &stage = *stage, input] { RunStage(stage, *input); });
        // With two stages: `pages` to the first, its output to the second, whose output is what
        // the reader gets.
        input = &stage->output;
    }
    // Before the thread starts: a short scan could otherwise clear it first and have it set for
    // good afterwards.
    work_->running = true;
    work_->thread = StartThread([this, sides, mode] { Run(sides, mode); });
}

void ScanThread::Run(int sides, ScanMode mode) {
    const ScanThreadMark asScanThread(driver_);
    SDKMsgPtr end;
    const int failure = CatchError([&] {
        WaitForStages();
        const DeviceClaim claim = ClaimPlace(driver_.Device());
        const DeviceUse use(driver_.Device());
        driver_.Device().OnScanThread(true);
        // Caught here and thrown again, so that the device hears OnScanThread(false) after a
        // failure too. The use and the claim end with the lambda, before the reader can see the
        // end message.
        const int code = CatchError([&] { end = work_->loop.Run(driver_.Hooks(), sides, mode); });
        driver_.Device().OnScanThread(false);
        if (code) throw code;
    });
    work_->pages.Put(failure ? EndWith(failure) : std::move(end));
    CatchError([&] { driver_.OnScanThreadEnd(); });
    work_->running = false;
}

// No paper moves for one that can't begin.
void ScanThread::WaitForStages() {
    SDKQueueC* input = &work_->pages;
    for (const auto& stage : work_->stages) {
        input->WaitForConsumer();
        input = &stage->output;
    }
    // A stage that has failed still reads its input to empty it, so waiting for consumers isn't
    // enough; the count tells.
    if (work_->loop.runningStages < std::ssize(work_->stages)) throw error::Cancelled;
}

// A stage that fails takes the scan's end upon itself: it stops the scanner and throws away what still comes, but for the
// sheets' counts.
void ScanThread::RunStage(Stage& stage, SDKQueueC& input) {
    const ScanThreadMark asScanThread(driver_);
    const int code = CatchError([&] { stage.work->Run(input, stage.output); });
    // Counted down before the loop below reads, or WaitForStages could take this stage for a
    // working one.
    --work_->loop.runningStages;
    if (code == 0) return;
    Cancel();
    while (!input.HasEnded()) {
        const bool isLost = CatchError([&] {
            SDKMsgPtr message = input.Get();
            if (EndsPage(*message)) ReleaseWindow();
            if (IsSheetCount(*message)) stage.output.Put(std::move(message));
        });
        if (isLost) work_->pages.Release();  // it may have been a page's end, which the scanner waits for
    }
    stage.output.Put(EndWith(code));
}

SDKQueueC& ScanThread::Output() {
    return work_->stages.empty() ? work_->pages : work_->stages.back()->output;
}

SDKMsgPtr ScanThread::Get(int milliseconds) {
    return Output().Get(milliseconds);
}

void ScanThread::ReleaseWindow() {
    // Read-ahead is counted in the scanner's own queue, whichever queue the reader takes its
    // messages from.
    work_->pages.ReleaseWindow();
}

// After a stop, a sheet that the scanner is just drawing in counts too: whoever waits for the last page doesn't miss it.
int ScanThread::PagesAhead() const {
    const bool mayBeFeeding = work_->loop.stopRequested && work_->running;
    return std::max(work_->pages.GetWindowCount(), mayBeFeeding ? 1 : 0);
}

void ScanThread::Cancel() {
    work_->loop.cancelRequested = true;
}

void ScanThread::Stop() {
    work_->loop.stopRequested = true;
}

// Stages end when the scan's end reaches them, so the scan thread is joined first. A second call
// finds nothing left to do, and the exchange ends each copy once.
void ScanThread::Join() {
    if (work_->thread.joinable()) work_->thread.join();
    for (const auto& stage : work_->stages) {
        if (stage->thread.joinable()) stage->thread.join();
    }
    work_->stages.clear();
    work_->pages.Reset();
    if (std::exchange(work_->hasScanCopy, false)) driver_.EndScanCopy();
}

void ScanThread::Abandon() {
    if (!work_->thread.joinable()) return;
    Cancel();
    // Without a reader, threads may be waiting at the queues. They are released after Cancel, so
    // the scan thread finds the flag when it goes on.
    work_->pages.Release();
    for (const auto& stage : work_->stages) stage->output.Release();
    Join();
}

bool ScanThread::IsRunning() const {
    return work_->running;
}

// The question is one for the scan thread: this one stands in for it. Flatbeds scan what lies there once.
bool ScanThread::HasPaper(bool keepsAsking) {
    if (driver_.GetTagLong(tag::ScanType) == scan_type::Flatbed) return false;
    struct ScanCopy {
        explicit ScanCopy(SettingOwner& driver) : driver(driver) { driver.BeginScanCopy(); }
        ~ScanCopy() { driver.EndScanCopy(); }
        SettingOwner& driver;
    };
    const ScanCopy copy(driver_);
    const ScanThreadMark asScanThread(driver_);
    // A Stop from the last scan would still be set and make hooks give up asking.
    work_->loop.stopRequested = false;
    return driver_.IsPaperReady(keepsAsking);
}

// ---- For the driver's hooks

void ScanThread::Put(SDKMsgPtr message) {
    // Noted first, because Put takes the message away.
    work_->loop.Note(*message);
    work_->pages.Put(std::move(message));
}

bool ScanThread::IsCancelled() const {
    return work_->loop.cancelRequested;
}

bool ScanThread::IsStopRequested() const {
    return work_->loop.stopRequested;
}

void ScanThread::Pause(int milliseconds) const {
    // 120 ms become sleeps of 50, 50 and 20, with a look at the flag before each and after the
    // last. 0 or less only looks.
    constexpr int breath = 50;
    for (;; milliseconds -= breath) {
        if (IsCancelled()) throw error::Cancelled;
        if (milliseconds <= 0) return;
        Sleep(static_cast<DWORD>(std::min(milliseconds, breath)));
    }
}

void ScanThread::OnJobSeparator() {
    work_->loop.OnJobSeparator();
}
void ScanThread::OnFeedAction() {
    work_->loop.OnFeedAction();
}
void ScanThread::InsertSeparatorPage() {
    work_->loop.InsertSeparatorPage();
}
void ScanThread::OnSidesChanged() {
    work_->loop.ChooseSides();
}

bool ScanThread::IsDuplex() const {
    return work_->loop.IsDuplex();
}
bool ScanThread::IsFlatbed() const {
    return work_->loop.IsFlatbed();
}
bool ScanThread::IsFrontSide() const {
    return work_->loop.IsFrontSide();
}
bool ScanThread::IsSheetStart() const {
    return work_->loop.IsSheetStart();
}
int ScanThread::CurrentWindow() const {
    return work_->loop.CurrentWindow();
}
