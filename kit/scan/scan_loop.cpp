/*
 * Carries one scan through the device hooks and puts what comes of it into `pages_`. Run calls
 * RunBatch, and again when a single sheet is to be repeated; a batch settles source and sides,
 * starts the device and lets ScanSheets take window after window through ScanWindow and
 * ReadWindow. In the middle of it OnJobSeparator and OnFeedAction leave their wishes in `fate_`,
 * `windowOpen_` and `endRequested_`, or throw. Marks for the next sheet move from `held_` to
 * `due_` at a sheet's end and go out when the next one begins.
 */
#include "kit/scan/scan_loop.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "kit/scan/scan_hooks.h"

namespace {

template <typename Work>
void IgnoringErrors(Work work) {
    try {
        work();
    } catch (int) {
    }
}

}  // namespace

SDKMsgPtr ScanLoop::Run(DevHooks& device, int sides, ScanMode mode) {
    device_ = &device;
    mode_ = mode;
    sidesToGo_ = sides;
    held_.clear();
    if (std::exchange(isSheetTold_, false)) ++sheet_;  // the last scan broke off within it
    mayUseFlatbed_ = pageOpen_ = endRequested_ = toldStop_ = false;
    fate_ = Fate::Read;
    cancelled_.reset();
    deviceStops_ = driver_.GetTagLong(tag::Feeder) & feeder::code::StopsByItself;

    // A second round means that a single sheet is to be scanned again: it gets a new batch, while
    // source, sides and window stay as resolved.
    for (bool resolved = false;; resolved = true) {
        const std::optional<int> failure = RunBatch(resolved);
        if (sidesToGo_ != 0 && fate_ != Fate::ScannedAgain)
            PutDueTags();  // else the sheet that they are for comes in the next scan
        // The order counts: a cancel outranks whatever failed, a real failure outranks a requested
        // end, and a requested end turns an empty feeder into a returned message instead of an
        // exception.
        if (cancelRequested) throw error::Cancelled;
        const bool isLoss = failure && *failure != error::NoPage && *failure != error::ScanStopped;
        // This leaves `isSheetTold_` set, so after a loss at sheet 7 the next Run goes on with 8.
        if (isLoss) TellSheet(sheet_);
        if (endRequested_ && !isLoss) return std::make_unique<SDKMsgErrorC>(error::NoPage, true);
        if (failure) throw *failure;
        if (stopRequested && sidesToGo_ != 0) throw error::NoPage;
        if (fate_ != Fate::ScannedAgain) return std::make_unique<SDKMsgScanDoneC>();
    }
}

// One batch from its start to its end. What went wrong is the result; the device has been left in order.
std::optional<int> ScanLoop::RunBatch(bool resolved) {
    std::optional<int> failure;
    try {
        // Goes round once more when the feeder proves empty: BeginBatch then finds
        // `mayUseFlatbed_` set and turns to the flatbed. DevStartBatch comes again without a
        // DevEndBatch between.
        for (;;) {
            try {
                if (!resolved) BeginBatch();
                StartDevice();
                if (!stopRequested) ScanSheets();  // warming up takes time enough to think again
                break;
            } catch (FeederIsEmpty) {
                resolved = false;
            }
        }
    } catch (int code) {
        failure = code;
    }
    if (windowOpen_) IgnoringErrors([&] { device_->DevEndWindow(); });
    windowOpen_ = false;
    if (batchStarted_) IgnoringErrors([&] { device_->DevEndBatch(); });
    batchStarted_ = false;
    return failure;
}

void ScanLoop::BeginBatch() {
    ResolveScanType();
    manySheets_ = sidesToGo_ == -1 || sidesToGo_ > SidesOfSheet();
    separatorMode_ = static_cast<int>(driver_.GetTagLong(tag::DetectJobSeparator));
}

// ---- Where the paper comes from

void ScanLoop::UseFlatbed() {
    if (mode_ & ScanPageWise) throw error::NoPage;
    mayUseFlatbed_ = false;
    scanType_ = scan_type::Flatbed;
    sidesToGo_ = 1;
}

// Holds only from ResolveScanType's choice of the feeder until the first window is through, so a
// feeder that runs empty later ends the scan as usual.
bool ScanLoop::TriesFlatbedAfter(int code) const {
    return code == error::NoPage && mayUseFlatbed_ && !stopRequested && !cancelRequested;
}

void ScanLoop::ResolveScanType() {
    scanType_ = static_cast<int>(driver_.GetTagLong(tag::ScanType));
    const TagLong source = driver_.GetTagLong(tag::Feeder);
    if (mayUseFlatbed_) {  // the feeder was tried and is empty
        UseFlatbed();
    } else if (scanType_ == scan_type::Automatic) {
        // With neither source named, or with both but without TellsPaper, the type stays
        // Automatic; in the latter case a single side is scanned.
        if (!(source & feeder::code::Feeder)) {
            if (source & feeder::code::Flatbed) scanType_ = scan_type::Flatbed;
        } else if (!(source & feeder::code::Flatbed)) {
            scanType_ = scan_type::Feeder;
        } else if (!(source & feeder::code::TellsPaper)) {
            sidesToGo_ = 1;
        } else if (source & feeder::code::TriesFeederFirst) {
            mayUseFlatbed_ = true;
            scanType_ = scan_type::Feeder;
        } else if (driver_.IsPaperReady(false)) {
            scanType_ = scan_type::Feeder;
        } else {
            UseFlatbed();
        }
    }
    if (scanType_ == scan_type::Flatbed) sidesToGo_ = 1;
    // Must come before ChooseSides: ScansBothSides reads the setting, which could still say
    // Automatic.
    if (SDKTagBaseC* type = driver_.FindTag(tag::ScanType)) type->SetLong(0, scanType_);
    ChooseSides();
    SetWindow(FirstWindow());
}

// Sheets are scanned whole.
void ScanLoop::ChooseSides() {
    duplex_ = ScansBothSides();
    // 3 sides become 4 in duplex; -1, no limit, stays.
    if (duplex_ && sidesToGo_ != -1) sidesToGo_ += sidesToGo_ % 2;
}

bool ScanLoop::ScansBothSides() {
    const TagLong type = driver_.GetTagLong(tag::ScanType, 0, scanType_);
    return type == scan_type::Duplex || type == scan_type::BackFirst;
}

// ---- Sheets

int ScanLoop::FirstWindow() const {
    return scanType_ == scan_type::BackFirst || scanType_ == scan_type::BackOnly ? -1 : 1;
}

void ScanLoop::StartDevice() {
    // Set first, so that DevEndBatch comes after a failed start too.
    batchStarted_ = true;
    for (;;) {
        try {
            return device_->DevStartBatch();
        } catch (int code) {
            if (code == error::ScanStopped && !cancelRequested) continue;
            if (TriesFlatbedAfter(code)) throw FeederIsEmpty();
            throw;
        }
    }
}

void ScanLoop::ScanSheets() {
    while (sidesToGo_ != 0) {
        if (IsSheetStart()) driver_.BeforeSheet();
        // False with ScannedAgain leaves window and sides as they are, so the next round takes the
        // same window.
        if (ScanWindow()) {
            pages_.Put(std::make_unique<SDKMsgWindowDoneC>());
            AdvanceWindow();
        } else if (fate_ != Fate::ScannedAgain) {
            SkipSheet();
        }
        if (IsSheetStart()) {
            if (fate_ != Fate::ScannedAgain && std::exchange(isSheetTold_, false)) ++sheet_;
            std::ranges::move(std::exchange(held_, {}), std::back_inserter(due_));
            if (endRequested_) PutDueTags();
            ChooseSides();
        }
        if (!pageOpen_) PassNextPage();
        const bool isAgain = fate_ == Fate::ScannedAgain;
        if (isAgain && !manySheets_) return;  // a single sheet gets a batch of its own
        if ((isAgain || IsSheetStart()) && EndsAtSheet()) return;
    }
}

bool ScanLoop::EndsAtSheet() const {
    if (endRequested_) return true;
    // A device that stops by itself is read on until it reports the end or the sides are done, so
    // sheets already on their way still come through.
    return !deviceStops_ && (cancelRequested || stopRequested);
}

// Nothing more of this sheet is scanned.
void ScanLoop::SkipSheet() {
    // In duplex, 6 to go at the front become 4 (5 / 2 * 2), and so do 5 at the back (4 / 2 * 2).
    if (sidesToGo_ > 0) sidesToGo_ = (sidesToGo_ - 1) / SidesOfSheet() * SidesOfSheet();
    if (!IsSheetStart()) SetWindow(FirstWindow());
}

// Stages and readers need it between any two pages.
void ScanLoop::PassNextPage() {
    if (runningStages > 0 || sidesToGo_ != 0 || endRequested_)
        pages_.Put(std::make_unique<SDKMsgNextPageC>());
}

// ---- One window. False: it ended without being complete

bool ScanLoop::ScanWindow() {
    fate_ = Fate::Read;
    windowOpen_ = true;
    IgnoringErrors([&] { PassRequests(); });
    try {
        device_->DevStartWindow();
        // Only now, since a page opened before feeding would stand empty when the feeder has no
        // sheet. A page left open by the attempt before is used on.
        if (!std::exchange(pageOpen_, true)) BeginPage();
        if (windowOpen_) device_->SendWindowTags();
    } catch (int code) {
        if (code == error::ScanStopped) throw error::General;
        if (TriesFlatbedAfter(code)) throw FeederIsEmpty();
        throw;
    }
    const bool isRead = fate_ == Fate::Read;
    const bool isComplete = isRead && ReadWindow();
    windowOpen_ = false;
    // Only when the repeat was asked for before reading began. One that cuts the reading short
    // breaks the page off, and the next attempt opens a new one.
    pageOpen_ = !isRead && fate_ == Fate::ScannedAgain;  // the next attempt goes on with it
    if (!isComplete && !pageOpen_) pages_.Put(std::make_unique<SDKMsgErrorC>(error::ScanStopped));
    device_->DevEndWindow();
    mayUseFlatbed_ = false;
    return isComplete;
}

// Which side it is, and what the sheet before had to say about this one.
void ScanLoop::BeginPage() {
    pages_.Put(std::make_unique<SDKMsgWindowStartC>(1));
    pages_.Put(std::make_unique<SDKMsgTagLongC>(tag::Window, window_ == 1 ? 0 : window_));
    // In duplex with one window a side, sheet 5 is told as -5 with the first side and 5 with the
    // second: a positive number marks its last page.
    const bool endsSheet = window_ == 0 || NextWindow() == FirstWindow();
    TellSheet(endsSheet ? sheet_ : -sheet_);
    if (IsSheetStart()) PutDueTags();
}

void ScanLoop::TellSheet(int sheet) {
    isSheetTold_ = true;
    pages_.Put(std::make_unique<SDKMsgTagLongC>(tag::Sheet, sheet));
}

bool ScanLoop::ReadWindow() {
    size_.Begin();
    for (bool isFirst = true; windowOpen_; isFirst = false) {
        PassRequests();
        if (cancelled_ && cancelled_->Passed()) throw error::Cancelled;
        SDKMsgPtr data;
        int code = 0;
        try {
            isFirst ? device_->DevReadFirst(data) : device_->DevReadNext(data);
        } catch (int thrown) {
            code = thrown;
        }
        // Passed on before the code is looked at, since the last piece may come together with
        // EndOfData.
        if (data) {
            size_.Add(To<SDKMsgDataC>(*data));
            pages_.Put(std::move(data));
        }
        if (code == error::EndOfData) return size_.End(), true;
        if (code == error::ScanStopped) return false;
        if (code != 0) throw code;
    }
    return false;
}

// Tells the scanner, once, that the user has had enough.
void ScanLoop::PassRequests() {
    constexpr DWORD longestSide = 10'000;  // milliseconds that a cancelled scan goes on for its page's end
    if (cancelRequested && !cancelled_) {
        // Set before the hook is called, `cancelled_` both keeps DevCancel from coming twice and
        // times the wait that ReadWindow ends with Cancelled.
        cancelled_.emplace(longestSide);
        mayUseFlatbed_ = false;
        device_->DevCancel();
    }
    if (stopRequested && deviceStops_ && !std::exchange(toldStop_, true)) {
        mayUseFlatbed_ = false;
        device_->DevStopFeeding();
    }
}

void ScanLoop::SetWindow(int window) {
    // Kept apart, as `window_` becomes 0 where the setting is missing or has a single choice.
    frontSide_ = window >= 0;
    SDKTagBaseC* setting = driver_.FindTag(tag::Window);
    if (!setting || setting->GetChoice().GetCount() == 1) window = 0;
    if (setting) setting->SetLong(0, window);
    window_ = window;
}

int ScanLoop::NextWindow() {
    if (window_ == 0) return 0;
    const int count = static_cast<int>(
        driver_.GetTagLong(window_ < 0 ? tag::WindowCountBack : tag::WindowCountFront, 0, 1));
    const int side = window_ > 0 ? 1 : -1;
    // With two windows in front and one behind, duplex runs 1, 2, -1, 1; the front alone runs 1,
    // 2, 1.
    if (std::abs(window_) < count) return window_ + side;
    return ScansBothSides() ? -side : side;
}

void ScanLoop::AdvanceWindow() {
    const int next = NextWindow();
    // 1 or -1 opens a side and 0 is one by itself, so going from 1 to 2 counts nothing, while 2 to
    // -1 does.
    const bool isSideDone = std::abs(next) <= 1;
    if (isSideDone && sidesToGo_ > 0) --sidesToGo_;
    SetWindow(next);
}

void ScanLoop::PutDueTags() {
    for (SDKMsgPtr& message : std::exchange(due_, {})) {
        if (const auto* const number = As<SDKMsgTagLongC>(*message)) {
            if (SDKTagBaseC* setting = driver_.FindTag(number->tag)) setting->SetLong(0, number->value);
        }
        pages_.Put(std::move(message));
    }
}

// ---- What hooks report in the middle of it

void ScanLoop::OnJobSeparator() {
    enum { Nothing, MarkNextSheet, DropSheet, MarkAndEnd, DropAndEnd, BreakOff, BreakOffAndEnd };
    if (separatorMode_ < MarkNextSheet || separatorMode_ > BreakOffAndEnd) return;
    auto mark = std::make_unique<SDKMsgTagLongC>(tag::JobSeparatorDetected, 1);
    if (separatorMode_ == MarkNextSheet || separatorMode_ == MarkAndEnd)
        held_.push_back(std::move(mark));
    else
        pages_.Put(std::move(mark));

    const bool isDropped = separatorMode_ == DropSheet || separatorMode_ == DropAndEnd;
    if (isDropped && fate_ == Fate::Read) fate_ = Fate::LeftOut;
    endRequested_ = endRequested_ || separatorMode_ == MarkAndEnd || separatorMode_ == DropAndEnd ||
                    separatorMode_ == BreakOffAndEnd;
    if (separatorMode_ >= BreakOff) throw error::ScanStopped;
}

void ScanLoop::OnFeedAction() {
    enum { BeginAgain = 2, EndBatch = 3, EndNow = 4 };
    switch (driver_.GetTagLong(tag::FeedMode, 0, 1)) {
        case BeginAgain:
            // Ends ReadWindow's loop after the current piece, or skips SendWindowTags when it
            // comes during the feed.
            windowOpen_ = false;
            fate_ = Fate::ScannedAgain;
            break;
        case EndBatch: endRequested_ = true; break;
        case EndNow:
            // Put at once, since the exception skips the move to `due_` and the next Run clears
            // `held_`.
            for (SDKMsgPtr& message : std::exchange(held_, {})) pages_.Put(std::move(message));
            throw error::NoPage;
        default: break;
    }
}

void ScanLoop::InsertSeparatorPage() {
    // Behind the last sheet there is nothing to separate. Without a limit, -1 never matches, so
    // the page is put each time.
    if (sidesToGo_ == (scanType_ == scan_type::Duplex ? 2 : 1)) return;
    pages_.Put(std::make_unique<SDKMsgWindowStartC>(1));
    pages_.Put(std::make_unique<SDKMsgTagLongC>(tag::JobSeparatorDetected, 1));
    pages_.Put(std::make_unique<SDKMsgErrorC>(error::ScanStopped));
    pages_.Put(std::make_unique<SDKMsgNextPageC>());
}
